/*
 * Joins two ends of a pseudo terminal: the test reads and writes `device_`, while the program
 * opens the port by its path. `port_` is this object's own hold on that port, through which it
 * also looks at the speed and the bytes not yet read.
 */
#include "support/PseudoTerminal.h"

#include <fcntl.h>
#include <poll.h>
#include <stdlib.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <utility>

PseudoTerminal::PseudoTerminal() : device_(posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC)) {
    if (device_ < 0 || grantpt(device_) || unlockpt(device_)) abort();
    path_ = ptsname(device_);
    port_ = open(path_.c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC);
    // Raw mode turns off echo, line editing and the changing of line ends, so binary data passes
    // too.
    termios mode{};
    tcgetattr(port_, &mode);
    cfmakeraw(&mode);
    tcsetattr(port_, TCSANOW, &mode);
}

bool PseudoTerminal::Write(const std::string& bytes) {
    constexpr int kLongestWaitMs = 5000;
    pollfd wait{device_, POLLOUT, 0};
    // Anything beside POLLOUT, such as a hang-up, counts as failure, and so does a write of only a
    // part.
    return poll(&wait, 1, kLongestWaitMs) > 0 && wait.revents == POLLOUT &&
           write(device_, bytes.data(), bytes.size()) == ssize_t(bytes.size());
}

std::string PseudoTerminal::Read(size_t count, int ms) {
    std::string bytes(count, '\0');
    size_t filled = 0;
    // The wait starts anew after each piece, so a slow but steady sender can hold this much longer
    // than `ms`.
    for (pollfd wait{device_, POLLIN, 0}; filled < count && poll(&wait, 1, ms) > 0;) {
        const ssize_t n = read(device_, bytes.data() + filled, count - filled);
        if (n <= 0) break;
        filled += size_t(n);
    }
    bytes.resize(filled);
    return bytes;
}

std::string PseudoTerminal::ReadUntil(const std::string& end, int ms) {
    std::string bytes;
    // One byte at a time, so that whatever follows `end` stays for the next read.
    for (std::string next; !bytes.ends_with(end) && !(next = Read(1, ms)).empty();) bytes += next;
    return bytes;
}

int PseudoTerminal::Baud() const {
    constexpr std::pair<speed_t, int> kRates[] = {{B1200, 1200},   {B2400, 2400},     {B4800, 4800},
                                                  {B9600, 9600},   {B19200, 19200},   {B38400, 38400},
                                                  {B57600, 57600}, {B115200, 115200}, {B230400, 230400}};
    termios mode{};
    tcgetattr(port_, &mode);
    for (const auto& [code, rate] : kRates)
        if (code == cfgetospeed(&mode)) return rate;
    // A speed that the table lacks gives 0.
    return 0;
}

bool PseudoTerminal::Heard() const {
    int waiting = 0;
    return ioctl(port_, FIONREAD, &waiting) == 0 && waiting == 0;
}

void PseudoTerminal::Unplug() {
    // The exchange makes a second call do nothing, such as the destructor's after a test has
    // unplugged.
    if (device_ >= 0) close(std::exchange(device_, -1));
}

PseudoTerminal::~PseudoTerminal() {
    Unplug();
    close(port_);
}
