#pragma once
#include <atomic>
#include <functional>
#include <list>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

// Servers on free ports of loopback, for the length of a test.

int FreePort();

// A program of a package in cmake/packages-servers.txt, by its path in the package ("usr/sbin/nginx").
std::string ServerProgram(const std::string& path);

// A server that is another program. It is ready when it listens on `port`, and is killed with its children.
class ServerProcess {
public:
    ServerProcess(std::vector<std::string> command, int port);
    ServerProcess(const ServerProcess&) = delete;
    ServerProcess& operator=(const ServerProcess&) = delete;
    ~ServerProcess();

    bool Ready() const { return ready_; }

private:
    int pid_ = -1;
    bool ready_ = false;
};

// One connection, as the server sees it. Reads give less, or nothing, once the peer or the server has ended.
class Connection {
public:
    explicit Connection(int socket) : socket_(socket) {}

    std::string Read(size_t count);
    std::string ReadSome();
    std::string ReadUntil(const std::string& end);  // with the end; "" when it never comes
    bool Write(const std::string& bytes);

private:
    bool Fill();

    int socket_;
    std::string pending_;
};

// A stand-in within the test: `serve` runs for each connection, on a thread of its own.
class TcpServer {
public:
    explicit TcpServer(std::function<void(Connection&)> serve);
    TcpServer(const TcpServer&) = delete;
    TcpServer& operator=(const TcpServer&) = delete;
    ~TcpServer();

    int Port() const { return port_; }
    int Connections() const { return connections_; }

private:
    struct Client {
        int socket;
        std::atomic<bool> served = false;
        std::thread thread = {};
        ~Client();
    };
    void Accept();

    std::function<void(Connection&)> serve_;
    int listener_ = -1, port_ = 0;
    std::atomic<int> connections_ = 0;
    std::list<Client> clients_;
    std::thread acceptor_;
};

struct HttpRequest {
    std::string method, target, body;            // the target as it was sent: path and query
    std::map<std::string, std::string> headers;  // names in small letters
};

struct HttpReply {
    std::string body;
    int status = 200;
    std::vector<std::string> headers = {};  // whole lines, without their end
};

// A stand-in for a web service. `answer` is called for one request at a time.
class HttpServer {
public:
    explicit HttpServer(std::function<HttpReply(const HttpRequest&)> answer);

    std::string Url(const std::string& path = "") const;  // "http://127.0.0.1:PORT" and the path
    std::vector<HttpRequest> Requests() const;            // all so far
    int Connections() const { return server_.Connections(); }

private:
    HttpReply Answer(const HttpRequest& request);
    void Serve(Connection& connection);

    std::function<HttpReply(const HttpRequest&)> answer_;
    std::mutex answering_;
    mutable std::mutex recording_;
    std::vector<HttpRequest> requests_;
    TcpServer server_;
};
