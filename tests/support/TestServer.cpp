/*
 * Runs servers for tests, either as child processes or on threads of the test itself.
 * ServerProcess forks a program and polls its port until it answers. TcpServer accepts on one
 * thread and gives each connection another, where the callback talks through a Connection that
 * buffers what it has received. HttpServer builds on it: each connection loops over reading a
 * request, recording it, asking the callback and writing the reply. Shutting the sockets down is
 * what wakes blocked threads, so that the destructors can join them.
 */
#include "support/TestServer.h"

#include <arpa/inet.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <sstream>
#include <utility>

namespace {

sockaddr_in Loopback(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(uint16_t(port));
    return address;
}

// Binding to port 0 lets the kernel choose, and getsockname then tells which port it was. The
// caller owns the returned socket, which is bound but not yet listening.
int BindFreePort(int& port) {
    const int s = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address = Loopback(0);
    socklen_t size = sizeof address;
    if (bind(s, reinterpret_cast<sockaddr*>(&address), size) != 0) abort();
    getsockname(s, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
    return s;
}

// Tests by really connecting, so the server sees a short connection without data.
bool Listens(int port) {
    const int s = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const sockaddr_in address = Loopback(port);
    const bool connected = connect(s, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(s);
    return connected;
}

// Returns false when the connection ends before a whole head has come, which ends the loop in
// Serve().
bool ReadRequest(Connection& connection, HttpRequest& request) {
    std::istringstream head(connection.ReadUntil("\r\n\r\n"));
    std::string line;
    if (!(head >> request.method >> request.target) || !std::getline(head, line)) return false;
    // The name runs to ':' and the value to '\r', then head.get() eats the '\n'. "Host: a" is
    // stored as "host" with "a". The closing blank line has no ':', so the name takes the rest and
    // the second getline fails, ending the loop.
    for (std::string name; std::getline(head, name, ':') && std::getline(head, line, '\r'); head.get()) {
        std::ranges::transform(name, name.begin(), [](unsigned char c) { return char(tolower(c)); });
        request.headers[name] = line.erase(0, line.find_first_not_of(' '));
    }
    // Such a client may hold its body back until it gets this answer, so it has to go out before
    // the body is read.
    if (request.headers.contains("expect")) connection.Write("HTTP/1.1 100 Continue\r\n\r\n");
    if (request.headers.contains("content-length"))
        request.body = connection.Read(std::stoul(request.headers["content-length"]));
    return true;
}

}  // namespace

int FreePort() {
    int port = 0;
    // The socket is closed at once so that another program can bind the port itself.
    close(BindFreePort(port));
    return port;
}

std::string ServerProgram(const std::string& path) { return BUILD_FOLDER "/servers/" + path; }

ServerProcess::ServerProcess(std::vector<std::string> command, int port) {
    // 3000 tries with pauses of 10 ms give the server about 30 seconds to start listening.
    constexpr int kTries = 3000, kPauseMicroseconds = 10'000;
    // execvp wants a null-terminated array of pointers. They point into the words of command,
    // which live until the constructor ends.
    std::vector<char*> arguments;
    for (std::string& word : command) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    pid_ = fork();
    if (!pid_) {
        // The child leads a process group of its own, so that the destructor can reach whatever it
        // starts in turn. The death signal ends it too when the test dies without running
        // destructors.
        setpgid(0, 0);
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        execvp(arguments[0], arguments.data());
        // Reached only when execvp fails. _exit skips the exit handlers and buffered output
        // inherited from the test process.
        _exit(127);
    }
    for (int i = 0; i < kTries && !(ready_ = Listens(port)); i++) {
        // Anything but 0 means that there is no running child to wait for any more, so ready_
        // stays false without using up the tries.
        if (waitpid(pid_, nullptr, WNOHANG) != 0) return;
        usleep(kPauseMicroseconds);
    }
}

ServerProcess::~ServerProcess() {
    if (pid_ <= 0) return;
    // A negative number addresses the whole group; waitpid then collects the leader so that no
    // zombie remains.
    kill(-pid_, SIGKILL);
    waitpid(pid_, nullptr, 0);
}

bool Connection::Fill() {
    std::array<char, 16384> block;
    const ssize_t count = recv(socket_, block.data(), block.size(), 0);
    if (count > 0) pending_.append(block.data(), size_t(count));
    return count > 0;
}

// Bytes beyond count stay for the next call: with "abcdefg" pending, Read(5) returns "abcde" and
// leaves "fg".
std::string Connection::Read(size_t count) {
    while (pending_.size() < count && Fill()) continue;
    std::string bytes = pending_.substr(0, count);
    pending_.erase(0, count);
    return bytes;
}

std::string Connection::ReadSome() {
    if (pending_.empty()) Fill();
    return std::exchange(pending_, {});
}

std::string Connection::ReadUntil(const std::string& end) {
    size_t at;
    while ((at = pending_.find(end)) == pending_.npos)
        if (!Fill()) return {};
    // For "ab\r\n\r\ncd" the end is found at 2, so 2 + 4 = 6 bytes are taken and "cd" stays as the
    // start of the body.
    return Read(at + end.size());
}

bool Connection::Write(const std::string& bytes) {
    // MSG_NOSIGNAL turns a peer that has gone into a failed send, where SIGPIPE would end the test
    // program.
    return send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL) == ssize_t(bytes.size());
}

TcpServer::TcpServer(std::function<void(Connection&)> serve) : serve_(std::move(serve)) {
    listener_ = BindFreePort(port_);
    listen(listener_, SOMAXCONN);
    acceptor_ = std::thread([this] { Accept(); });
}

TcpServer::~TcpServer() {
    // The order matters: shutdown wakes accept4, and after the join nobody else changes clients_.
    // Shutting down each client ends its blocked recv, so that the joins in ~Client, run as the
    // list is destroyed, can finish.
    shutdown(listener_, SHUT_RDWR);
    acceptor_.join();
    close(listener_);
    for (const Client& client : clients_) shutdown(client.socket, SHUT_RDWR);
}

TcpServer::Client::~Client() {
    // The thread uses the socket until its end, so the number may be closed, and reused by the
    // system, only after the join.
    thread.join();
    close(socket);
}

void TcpServer::Accept() {
    for (int socket; (socket = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;) {
        connections_++;
        // Clients that are done are dropped here, so a long test doesn't pile up threads and
        // sockets. A std::list keeps the other elements in place, which the references held by
        // running threads depend on.
        clients_.remove_if([](const Client& client) -> bool { return client.served; });
        Client& client = clients_.emplace_back(socket);
        client.thread = std::thread([this, &client] {
            Connection connection(client.socket);
            serve_(connection);
            // The peer learns of the end now; the socket itself is closed only when the Client is
            // destroyed.
            shutdown(client.socket, SHUT_RDWR);
            client.served = true;
        });
    }
}

// server_ is the last member, so its threads start after the callback and mutexes exist and are
// joined before those go.
HttpServer::HttpServer(std::function<HttpReply(const HttpRequest&)> answer)
    : answer_(std::move(answer)), server_([this](Connection& c) { Serve(c); }) {}

std::string HttpServer::Url(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(server_.Port()) + path;
}

std::vector<HttpRequest> HttpServer::Requests() const {
    const std::lock_guard lock(recording_);
    return requests_;
}

HttpReply HttpServer::Answer(const HttpRequest& request) {
    {
        const std::lock_guard lock(recording_);
        requests_.push_back(request);
    }
    // A second mutex serialises the callback while recording_ is free, so the callback may itself
    // call Requests().
    const std::lock_guard lock(answering_);
    return answer_(request);
}

void HttpServer::Serve(Connection& connection) {
    for (HttpRequest request; ReadRequest(connection, request); request = {}) {
        const HttpReply reply = Answer(request);
        std::string text = "HTTP/1.1 " + std::to_string(reply.status) + " Reply\r\n";
        for (const std::string& line : reply.headers) text += line + "\r\n";
        text += "Content-Length: " + std::to_string(reply.body.size()) + "\r\n\r\n";
        // A HEAD reply announces the length of the body but leaves the body out.
        if (!connection.Write(request.method == "HEAD" ? text : text + reply.body)) return;
    }
}
