/*
 * Drives a serial line as a non-blocking descriptor whose waits are polls in short slices, so that
 * a cancel is noticed. Init opens, locks and sets up the line; a failure on the way leaves its
 * reason in errno for NoteOpenFailure. What arrives goes through ReadMore into one buffer, from
 * which Await, Take and recibe serve their callers. A negative device_ means closed, and Cierra
 * brings the object back to that state.
 */
#include "devices/ports/TRscombase.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <system_error>
#include <thread>

#include "base/SerialDevices.h"
#include "devices/ports/TListaPuertosCOMM.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfigPuertos.h"

namespace {

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

constexpr int kPortWithoutSpeed = -100;
constexpr int kUsualBaud = 9600;
constexpr int kTransmissionErrorNumber = 1234;
constexpr int kSendTimeOut = 10'000;  // without any byte taken
constexpr int kSlice = 50;            // between two looks at a cancel

constexpr std::pair<int, speed_t> kSpeeds[] = {
    {110, B110},       {300, B300},       {600, B600},       {1200, B1200},    {2400, B2400},
    {4800, B4800},     {9600, B9600},     {19200, B19200},   {38400, B38400},  {57600, B57600},
    {115200, B115200}, {230400, B230400}, {460800, B460800}, {921600, B921600}};

// Rounded up, so that 0.4 ms left polls for 1 ms instead of spinning at 0. A time already past
// gives 0, because poll takes a negative time as no limit.
int MillisecondsUntil(Clock::time_point end) {
    const auto left = std::chrono::ceil<milliseconds>(end - Clock::now()).count();
    return int(std::clamp<long long>(left, 0, INT_MAX));
}

bool MayTryAgain() { return errno == EAGAIN || errno == EINTR; }

}  // namespace

// The table follows the order of TXErrorRScom::Type. A negative type turns into a huge size_t and
// gets the default text.
void TXErrorRScom::GetString(DString& description) const {
    constexpr const char* kTexts[] = {"Ya conectado",
                                      "",
                                      "Error de Windows:",
                                      "Error en la recepcion",
                                      "Error, puerto cerrado!",
                                      "Error, en la transmision!",
                                      ""};
    description = size_t(type) < std::size(kTexts) ? kTexts[type] : "Error default";
    if (text.strlen()) description << (description.strlen() ? " " : "") << text;
    if (lastError) description << " lasterror= " << lastError;
}

TXErrorRScom TRscombase::LostPort() const {
    const char* text = PtrIdiomaDef->Comunicaciones[22102];  // "The connection to %s has been lost. Check..."
    return {TXErrorRScom::Lost, DString().Dsprintf(text, path_.c_str())};
}

void TRscombase::Verifica_Conectado() const {
    if (device_ < 0 && port_ != PORT_Track) throw TXErrorRScom{TXErrorRScom::Closed};
}

void TRscombase::Verifica_Desconectado() const {
    if (device_ >= 0) throw TXErrorRScom{TXErrorRScom::AlreadyOpen};
}

// ---- Opening and closing

bool TRscombase::Create_File(int port) {
    ListaPuertosCOM->Recalcula();
    path_ = "";
    ListaPuertosCOM->GetStrPort(port, path_);
    // O_NONBLOCK keeps open from waiting for a carrier and lets an empty read answer EAGAIN;
    // O_NOCTTY keeps the line from becoming the controlling terminal.
    const int opened = open(path_, O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (opened < 0) return false;
    if (flock(opened, LOCK_EX | LOCK_NB)) {
        close(opened);
        errno = EBUSY;
        return false;
    }
    // Stored before the next step can fail, so that Cierra in Init closes it.
    device_ = opened;
    if (tcgetattr(device_, &settings_)) return false;
    ioctl(device_, TIOCEXCL);
    settings_.c_cflag =
        (settings_.c_cflag & ~tcflag_t(CSIZE | PARENB | CSTOPB | CRTSCTS)) | CS8 | CREAD | CLOCAL;
    settings_.c_iflag = settings_.c_oflag = settings_.c_lflag = 0;
    // With VMIN at 0 an empty read would answer 0, which ReadMore takes for a lost port.
    settings_.c_cc[VMIN] = 1;
    settings_.c_cc[VTIME] = 0;
    return true;
}

void TRscombase::NoteOpenFailure(int reason) {
    const bool needsRights = reason == EACCES || reason == EPERM;
    refused = needsRights || reason == EBUSY;
    unlikely = !path_.strlen() || (needsRights && IsBuiltInPort(path_.c_str()));
    if (!path_.strlen()) {
        openFailure = PtrIdiomaDef->Comunicaciones[22100];  // "there is no such serial port"
        return;
    }
    openFailure = DString(path_) << ": " << std::generic_category().message(reason).c_str();
    // "... the group dialout"
    if (needsRights) openFailure << ". " << PtrIdiomaDef->Comunicaciones[22101];
}

bool TRscombase::Init(int port, unsigned long baud, bool raise) {
    Verifica_Desconectado();
    refused = unlikely = false;
    const bool hasSpeed = port != kPortWithoutSpeed && port != PORT_Track;
    if (!Create_File(port) || !SetParametros(hasSpeed ? int(baud) : kUsualBaud)) {
        // Reads errno before Cierra, whose calls may overwrite it.
        NoteOpenFailure(errno);
        Cierra();
        if (raise) throw TXErrorRScom{TXErrorRScom::CannotOpen, openFailure};
        return false;
    }
    port_ = port;
    if (hasSpeed) SetBuffers();
    return true;
}

bool TRscombase::SetParametros(int baud) {
    const auto* known = std::ranges::find(kSpeeds, baud, &std::pair<int, speed_t>::first);
    // An unknown speed makes no system call, so the reason that Init reads is set beforehand.
    errno = EINVAL;
    if (known == std::end(kSpeeds) || cfsetspeed(&settings_, known->second)) return false;
    tcdrain(device_);
    Vacia_Buffers();
    if (tcsetattr(device_, TCSANOW, &settings_)) return false;
    baud_ = unsigned(baud);
    return true;
}

void TRscombase::Vacia_Buffers() {
    if (device_ >= 0) tcflush(device_, TCIFLUSH);
    Consume(input_.size());
}

// May be called again on a closed port. port_ and baud_ stay, and Reabre opens with them.
void TRscombase::Cierra() {
    Vacia_Buffers();
    if (device_ < 0) return;
    tcdrain(device_);
    ioctl(device_, TIOCNXCL);
    flock(device_, LOCK_UN);
    close(std::exchange(device_, -1));
}

void TRscombase::Reabre() {
    constexpr int kClosed = 3000, kSettling = 1000;
    Cierra();
    Pause(kClosed);
    Init(port_, baud_, true);
    Pause(kSettling);
    Vacia_Buffers();
}

// ---- Waiting

void TRscombase::Pause(int ms) const {
    const auto end = Clock::now() + milliseconds(ms);
    while (!Interrupted() && Clock::now() < end)
        std::this_thread::sleep_until(std::min(end, Clock::now() + milliseconds(kSlice)));
}

// False: the time is up.
bool TRscombase::WaitFor(short events, int timeOut) const {
    // True can also mean a hang-up or an error, which poll reports unasked; the read or write that
    // follows finds out. An interruption answers false, like the end of the time. That end is
    // tested after the poll, so a time of 0 still looks once.
    const auto end = Clock::now() + milliseconds(timeOut);
    while (!Interrupted()) {
        pollfd watched{device_, events, 0};
        if (poll(&watched, 1, std::min(MillisecondsUntil(end), kSlice)) > 0) return true;
        if (Clock::now() >= end) break;
    }
    return false;
}

// ---- Sending

void TRscombase::Arregla_tx(std::string& out, const char* bytes, int length) {
    out.assign(bytes, length < 0 ? std::strlen(bytes) : size_t(length));
}

bool TRscombase::transmit(const char* bytes, int length, bool raise) {
    Verifica_Conectado();
    std::string framed;
    Arregla_tx(framed, bytes, length);
    // write may take only a part. Each part taken starts the ten seconds anew, so a slow line can
    // still send a long text.
    for (std::string_view rest = framed; !rest.empty();) {
        const ssize_t sent = write(device_, rest.data(), rest.size());
        if (sent > 0) {
            rest.remove_prefix(size_t(sent));
        } else if (const bool lost = !MayTryAgain(); lost || !WaitFor(POLLOUT, kSendTimeOut)) {
            if (!raise) return false;
            throw lost ? LostPort() : TXErrorRScom{TXErrorRScom::Transmission, {}, kTransmissionErrorNumber};
        }
    }
    return true;
}

// ---- Receiving

bool TRscombase::ReadMore(int timeOut) {
    Verifica_Conectado();
    const auto end = Clock::now() + milliseconds(timeOut);
    while (WaitFor(POLLIN, MillisecondsUntil(end))) {
        char bytes[4096];
        const ssize_t got = read(device_, bytes, sizeof bytes);
        if (got < 0 && MayTryAgain()) {
            if (Clock::now() >= end) break;
            continue;
        }
        if (got <= 0) throw LostPort();
        // Cut before the new bytes are added, so up to 65536 + 4096 can be pending.
        if (Pending().size() > kMostPending) Consume(Pending().size() - kMostPending);
        // The consumed front is erased only here: a view from Pending outlives Consume, but not
        // ReadMore.
        input_.erase(0, std::exchange(consumed_, 0)).append(bytes, size_t(got));
        return true;
    }
    return false;
}

bool TRscombase::Await(size_t count, int timeOut) {
    // The time starts anew with each arrival, so bytes that trickle in can take longer than
    // timeOut in all.
    while (Pending().size() < count)
        if (!ReadMore(timeOut)) return false;
    return true;
}

std::string TRscombase::Take(size_t count, int timeOut) {
    Await(count, timeOut);
    std::string bytes(Pending().substr(0, count));
    Consume(count);
    return bytes;
}

int TRscombase::recibe(long timeOut, DString& text, int count) {
    Verifica_Conectado();
    // A larger count could lose its oldest bytes to the limit in ReadMore.
    const size_t wanted = std::min(size_t(count < 0 ? defaultCount : count), kMostPending);
    try {
        // With a timeOut of 1000 this can last two seconds, one for the first byte and one for the
        // rest. A count of 0 doesn't wait.
        if (wanted && Await(1, int(timeOut))) {
            const auto end = Clock::now() + milliseconds(timeOut);
            while (Pending().size() < wanted && Clock::now() < end && ReadMore(MillisecondsUntil(end))) {
            }
        }
    } catch (const TXErrorRScom&) {  // counts as silence
    }
    // More may have come than was wanted; the surplus stays pending for the next call.
    const int received = int(std::min(wanted, Pending().size()));
    text.Incre_A(received + 1, false);
    char* const bytes = (text[received] = 0, &text[0]);
    Consume(Pending().copy(bytes, size_t(received)));
    return received;
}

int TRscombase::transrec(const char* command, DString& reply, long timeOut, int length, int count) {
    // Older bytes would pass for the start of the reply. A failure to send is thrown, while a line
    // lost during the reply only shortens it.
    Vacia_Buffers();
    transmit(command, length, true);
    return recibe(timeOut, reply, count);
}

// The temporary object closes the port again at once. A port that this program holds open itself
// also answers false, since the lock belongs to each opening.
bool Puerto_Disponible(int port) { return TRscombase().Init(port, kUsualBaud, false); }
