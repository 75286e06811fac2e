/*
 * Gives blocking calls with a timeout over a non-blocking TCP socket. A call tries the system
 * function at once and, when it would block, waits in WaitFor, which looks at the monitor between
 * short polls so that a cancel takes effect quickly. Connect comes first; Send and the reading
 * calls fail on a closed socket. RecvE and RecibeTodo are built on the plain Recv and differ in
 * how they decide that a reply has ended.
 */
#include "net/TSocketZKV.h"

#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "net/http/HttpTransfer.h"

namespace {

constexpr int kConnectMs = 15'000, kCancelCheckMs = 50, kPauseMs = 100, kChunkBytes = 10'000;
constexpr size_t kLongestReply = 64 << 20;

bool MustWait() { return errno == EAGAIN || errno == EINTR; }

}  // namespace

// False covers both the end of the time and a cancel. A timeout of 120 ms polls for up to 50, 50
// and 20 ms, then looks once more; 0 or less waits until the socket is ready or the monitor stops
// it.
bool TSocketZKV::WaitFor(short events, int timeout) const {
    using namespace std::chrono;
    const auto end = steady_clock::now() + milliseconds(timeout);
    while (!TMonitorProc::HayStop(monitor)) {
        const long long left =
            timeout > 0 ? ceil<milliseconds>(end - steady_clock::now()).count() : kCancelCheckMs;
        pollfd wait{socket_, events, 0};
        if (poll(&wait, 1, int(std::clamp<long long>(left, 0, kCancelCheckMs))) > 0) return true;
        if (left <= 0) break;
    }
    return false;
}

bool TSocketZKV::Connect(DString& error) {
    if (Connected()) return Fail(error, "Socket Already opened!");
    if (LeadsNowhere(host, &error)) return false;
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_socktype = SOCK_STREAM;
    if (getaddrinfo(host, std::to_string(uint16_t(port)).c_str(), &wanted, &found) != 0)
        return Fail(error, "Error: Host not found er=0");
    for (const addrinfo* a = found; a && !Connected(); a = a->ai_next) {
        socket_ = socket(a->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
        int failure = connect(socket_, a->ai_addr, a->ai_addrlen) == 0 ? 0 : errno;
        socklen_t size = sizeof failure;
        // Writable just means that the attempt is over; SO_ERROR says how, with 0 for success. On
        // a timeout `failure` stays EINPROGRESS, so the socket is closed and the next address gets
        // its turn.
        if (failure == EINPROGRESS && WaitFor(POLLOUT, kConnectMs))
            getsockopt(socket_, SOL_SOCKET, SO_ERROR, &failure, &size);
        if (failure) Close();
    }
    freeaddrinfo(found);
    if (!Connected()) return Fail(error, "Error connect: SOCKET_ERROR ");
    const int on = 1;
    setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    peerClosed_ = false;
    return true;
}

void TSocketZKV::Close() {
    if (Connected()) close(std::exchange(socket_, -1));
}

DString TSocketZKV::PeerAddress() const {
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    std::array<char, NI_MAXHOST> text{};
    if (getpeername(socket_, reinterpret_cast<sockaddr*>(&address), &size) == 0)
        getnameinfo(reinterpret_cast<sockaddr*>(&address), size, text.data(), text.size(), nullptr, 0,
                    NI_NUMERICHOST);
    return text.data();
}

bool TSocketZKV::Send(const char* bytes, int size, DString& error, int timeout) {
    if (!Connected()) return Fail(error, "Socket Closed in send!");
    for (int done = 0; done < size;) {
        // May take a part of the bytes, so the loop goes on from `done`. Without MSG_NOSIGNAL, a
        // peer that has closed would raise SIGPIPE, which ends the program by default.
        const ssize_t sent = send(socket_, bytes + done, size_t(size - done), MSG_NOSIGNAL);
        if (sent >= 0)
            done += int(sent);
        else if (!MustWait())
            return Fail(error, "Error send: SOCKET_ERROR");
        else if (!WaitFor(POLLOUT, timeout))
            return Fail(error, "TimeOut in TCP Send");
    }
    return true;
}

// `count` goes in as the room and comes out as the bytes received. Zero with true means a timeout,
// a cancel or a closed peer; peerClosed_ marks the last.
bool TSocketZKV::Recv(char* bytes, int& count, DString& error, int timeout) {
    const int room = std::exchange(count, 0);
    if (!Connected()) return Fail(error, "Socket Closed in recv!");
    while (room > 0) {
        const ssize_t received = recv(socket_, bytes, size_t(room), 0);
        if (received >= 0) {
            count = int(received);
            peerClosed_ = !received;
            break;
        }
        if (!MustWait()) return Fail(error, "Error recv: SOCKET_ERROR");
        if (!WaitFor(POLLIN, timeout)) break;
    }
    return true;
}

bool TSocketZKV::Recv(DString& text, int& count, DString& error, int timeout) {
    std::string bytes(size_t(std::max(count, 0)), '\0');
    const bool done = Recv(bytes.data(), count, error, timeout);
    text.Set(bytes.data(), count);
    return done;
}

bool TSocketZKV::RecvE(DString& text, int& count, DString& error, int timeout, const char* terminator) {
    if (!terminator || !*terminator) return Recv(text, count, error, timeout);
    // Adds to what `text` held before, and `count` ends as the length of it all. A timeout or a
    // closed peer also ends the loop, with true, so the terminator may be missing.
    do {
        DString chunk;
        if (!Recv(chunk, count = kChunkBytes, error, timeout)) return false;
        if (size_t((text << chunk).strlen()) > kLongestReply) return Fail(error, "error in RecvE");
    } while (count && !text.View().ends_with(terminator));
    count = text.strlen();
    return true;
}

bool TSocketZKV::RecibeTodo(DString& text, int& count, DString& error, int timeout) {
    count = 0;
    if (!Connected()) return Fail(error, "Socket Closed in RecibeTodo!");
    std::string reply;
    std::array<char, kChunkBytes> chunk;
    // The caller's timeout holds for the first piece; after it, 100 ms of silence counts as the
    // end of the reply. The 1 just lets the loop begin.
    for (int size = 1; size && reply.size() < kLongestReply; timeout = kPauseMs) {
        if (!Recv(chunk.data(), size = kChunkBytes, error, timeout)) return false;
        reply.append(chunk.data(), size_t(size));
    }
    count = int(reply.size());
    text.Set(reply.data(), count);
    return count > 0;
}
