#include "devices/ports/TRscombase.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <thread>

#include "settings/TConfig.h"

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr int kPortWithoutSpeed = -100;
constexpr int kUsualBaud = 9600;
constexpr int kTransmissionErrorNumber = 1234;
constexpr milliseconds kSendTimeOut{10'000};  // without any byte taken

constexpr std::pair<int, speed_t> kSpeeds[] = {
    {110, B110},       {300, B300},       {600, B600},       {1200, B1200},    {2400, B2400},
    {4800, B4800},     {9600, B9600},     {19200, B19200},   {38400, B38400},  {57600, B57600},
    {115200, B115200}, {230400, B230400}, {460800, B460800}, {921600, B921600}};

// False: the time is up.
bool WaitFor(int device, short events, Clock::time_point end) {
    for (;;) {
        pollfd watched{device, events, 0};
        const auto left = std::chrono::ceil<milliseconds>(end - Clock::now()).count();
        const int ready = poll(&watched, 1, int(std::clamp<long long>(left, 0, INT_MAX)));
        if (ready >= 0 || errno != EINTR) return ready > 0;
    }
}

bool MayTryAgain() { return errno == EAGAIN || errno == EINTR; }

}  // namespace

void TXErrorRScom::GetString(DString& description) const {
    constexpr const char* kTexts[] = {"Ya conectado",           "",
                                      "Error de Windows:",      "Error en la recepcion",
                                      "Error, puerto cerrado!", "Error, en la transmision!"};
    description = size_t(type) < std::size(kTexts) ? kTexts[type] : "Error default";
    if (text.strlen()) description << " " << text;
    if (lastError) description << " lasterror= " << lastError;
}

void TRscombase::Verifica_Conectado() const {
    if (device_ < 0 && port_ != PUERTO_Track) throw TXErrorRScom{TXErrorRScom::Closed};
}

void TRscombase::Verifica_Desconectado() const {
    if (device_ >= 0) throw TXErrorRScom{TXErrorRScom::AlreadyOpen};
}

bool TRscombase::Create_File([[maybe_unused]] int port) {
    // TODO(devices): the path is ListaPuertosCOM->GetStrPort(port), which ends in this setting
    device_ = open(Config->Com.DescripcionPuerto.d_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (device_ < 0 || tcgetattr(device_, &settings_)) return false;
    settings_.c_cflag |= CS8 | CREAD | CLOCAL;
    settings_.c_iflag = settings_.c_oflag = settings_.c_lflag = 0;
    settings_.c_cc[VMIN] = 1;
    settings_.c_cc[VTIME] = 0;
    Vacia_Buffers();
    return SetParametros(kUsualBaud);
}

bool TRscombase::Init(int port, unsigned long baud, bool raise) {
    Verifica_Desconectado();
    const bool hasSpeed = port != kPortWithoutSpeed && port != PUERTO_Track;
    if (!Create_File(port) || (hasSpeed && !SetParametros(int(baud)))) {
        Cierra();
        if (raise) throw TXErrorRScom{TXErrorRScom::CannotOpen};
        return false;
    }
    port_ = port;
    baud_ = baud;
    if (hasSpeed) SetBuffers();
    return true;
}

bool TRscombase::SetParametros(int baud) {
    const auto* known = std::ranges::find(kSpeeds, baud, &std::pair<int, speed_t>::first);
    return known != std::end(kSpeeds) && !cfsetspeed(&settings_, known->second) &&
           !tcsetattr(device_, TCSANOW, &settings_);
}

void TRscombase::Vacia_Buffers() {
    if (device_ >= 0) tcflush(device_, TCIOFLUSH);
}

void TRscombase::Cierra() {
    Vacia_Buffers();
    if (device_ >= 0) close(std::exchange(device_, -1));
}

void TRscombase::Reabre() {
    constexpr std::chrono::seconds kClosed{3}, kSettling{1};
    Cierra();
    std::this_thread::sleep_for(kClosed);
    Init(port_, baud_, true);
    std::this_thread::sleep_for(kSettling);
    Vacia_Buffers();
}

void TRscombase::Arregla_tx(std::string& out, const char* bytes, int length) {
    out.assign(bytes, length < 0 ? std::strlen(bytes) : size_t(length));
}

bool TRscombase::transmit(const char* bytes, int length, bool raise) {
    Verifica_Conectado();
    std::string framed;
    Arregla_tx(framed, bytes, length);
    for (std::string_view rest = framed; !rest.empty();) {
        const ssize_t sent = write(device_, rest.data(), rest.size());
        if (sent > 0) {
            rest.remove_prefix(size_t(sent));
        } else if (!MayTryAgain() || !WaitFor(device_, POLLOUT, Clock::now() + kSendTimeOut)) {
            if (raise) throw TXErrorRScom{TXErrorRScom::Transmission, {}, kTransmissionErrorNumber};
            return false;
        }
    }
    return true;
}

int TRscombase::recibe(long timeOut, DString& text, int count) {
    Verifica_Conectado();
    if (count < 0) count = defaultCount;
    text.Incre_A(count + 1, false);
    char* const bytes = (text[count] = 0, &text[0]);
    int received = 0;
    auto end = Clock::now() + milliseconds(timeOut);
    while (received < count && WaitFor(device_, POLLIN, end)) {
        const ssize_t got = read(device_, bytes + received, size_t(count - received));
        if (got < 0 && MayTryAgain()) continue;
        if (got <= 0) break;
        if (!received) end = Clock::now() + milliseconds(timeOut);
        received += int(got);
        if (Clock::now() >= end) break;
    }
    bytes[received] = 0;
    return received;
}

int TRscombase::transrec(const char* command, DString& reply, long timeOut, int length, int count) {
    Vacia_Buffers();
    transmit(command, length, true);
    return recibe(timeOut, reply, count);
}

bool Puerto_Disponible(int port) { return TRscombase().Init(port, kUsualBaud, false); }
