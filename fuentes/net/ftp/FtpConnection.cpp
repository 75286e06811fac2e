#include "net/ftp/FtpConnection.h"

#include "base/TMonitorProc.h"

namespace {

constexpr int kUsualPort = 21, kSilenceMs = 60'000, kBriefMs = 150;
constexpr int kBlockBytes = 256 * 1024;
constexpr size_t kLongestLine = 8192, kCodeLength = 3;

// Lends a socket a monitor.
class Watching {
public:
    Watching(TSocketZKV& socket, const TMonitorProc* monitor)
        : socket_(socket), former_(std::exchange(socket.monitor, monitor)) {}
    Watching(const Watching&) = delete;
    ~Watching() { socket_.monitor = former_; }

private:
    TSocketZKV& socket_;
    const TMonitorProc* const former_;
};

// Of "227 Entering Passive Mode (h1,h2,h3,h4,p1,p2)"; 0 when it is something else.
int PassivePort(const std::string& reply) {
    unsigned high = 0, low = 0;
    const size_t numbers = reply.find_first_of("0123456789", kCodeLength);
    if (numbers == reply.npos || sscanf(&reply[numbers], "%*u,%*u,%*u,%*u,%u,%u", &high, &low) != 2) return 0;
    return high <= UINT8_MAX && low <= UINT8_MAX ? int(high << 8 | low) : 0;
}

}  // namespace

bool FtpConnection::Send(const char* verb, std::string_view argument) {
    if (argument.find_first_of("\r\n") != argument.npos || argument.size() > kLongestLine) {
        reply_ = "This name can't be sent to the server";
        return false;
    }
    const std::string line = verb + std::string(argument.empty() ? "" : " ").append(argument) + "\r\n";
    DString error;
    if (control_.Send(line.data(), int(line.size()), error, kSilenceMs)) return true;
    reply_ = error.c_str();
    control_.Close();
    return false;
}

bool FtpConnection::ReadLine(int timeout) {
    size_t end;
    while ((end = pending_.find('\n')) == pending_.npos) {
        std::array<char, kLongestLine> block;
        int count = block.size();
        DString error;
        if (pending_.size() > kLongestLine || !control_.Recv(block.data(), count, error, timeout) || !count)
            return false;
        pending_.append(block.data(), size_t(count));
    }
    reply_ = pending_.substr(0, end - (end && pending_[end - 1] == '\r'));
    pending_.erase(0, end + 1);
    return true;
}

bool FtpConnection::ReadReply(int timeout) {
    if (!ReadLine(timeout)) return false;
    if (reply_.size() <= kCodeLength || reply_[kCodeLength] != '-') return true;
    for (const std::string last = reply_.substr(0, kCodeLength) + ' '; !reply_.starts_with(last);)
        if (!ReadLine(kSilenceMs)) return false;
    return true;
}

bool FtpConnection::Expect(EReply kind) {
    if (ReadReply(patienceMs_ ? patienceMs_ : kSilenceMs)) {
        if (reply_.starts_with("421"))
            control_.Close();  // the server ends it, mostly as it was silent for long
        return reply_.starts_with(kind);
    }
    reply_ = "The server doesn't answer";
    control_.Close();
    return false;
}

bool FtpConnection::Command(const char* verb, std::string_view argument, EReply kind) {
    for (; owedReplies_ > 0; owedReplies_--) Expect(Done);
    if (!Send(verb, argument)) return false;
    const bool expected = Expect(kind);
    // No other command is answered so: it is the late second reply to an abort.
    const bool late =
        std::exchange(abortOpen_, false) && (reply_.starts_with("225") || reply_.starts_with("226"));
    return late ? Expect(kind) : expected;
}

bool FtpConnection::FtpConnect(const char* host, int port) {
    const DString name = host;
    const int colon = name.Cuenta_Caracter(':') == 1 ? name.strchr(':') : -1;
    if (port <= 0 && colon >= 0) port = name.SubString(colon + 1).atoi();
    control_.host = colon < 0 ? name : name.SubString(0, colon);
    control_.port = port > 0 ? port : kUsualPort;
    pending_.clear();
    owedReplies_ = 0;
    DString error;
    if (control_.Connect(error) && Expect(Done)) return true;
    control_.Close();
    return false;
}

bool FtpConnection::FtpLogin(const char* user, const char* password) {
    return Command("USER", user, MoreWanted) ? Command("PASS", password) : reply_.starts_with(Done);
}

void FtpConnection::FtpQuit() {
    if (Connected() && Send("QUIT", {})) ReadReply(kBriefMs);
    control_.Close();
}

bool FtpConnection::FtpPwd(std::string& path) {
    if (!Command("PWD")) return false;
    path.clear();
    for (size_t i = reply_.find('"'); i != reply_.npos && ++i < reply_.size(); path += reply_[i])
        if (reply_[i] == '"' && reply_[++i] != '"') return true;  // a quote within the name is doubled
    return false;
}

bool FtpConnection::FtpSize(const char* path, long long& size) {
    return Command("TYPE", std::string{Binary}) && Command("SIZE", path) &&
           sscanf(reply_.c_str(), "%*d %lld", &size) == 1 && size >= 0;
}

bool FtpConnection::FtpTime(const char* path, long long& time) {
    return Command("MDTM", path) && sscanf(reply_.c_str(), "%*d %lld", &time) == 1;
}

bool FtpConnection::FtpAllowDiskSpace(int kb) {
    return Command("ALLO", std::to_string(kb) + "000") && reply_ == "200 OK";
}

bool FtpConnection::FtpAccess(const char* verb, const char* path, EMode mode, long long offset,
                              TSocketZKV& data) {
    if (!Command("TYPE", std::string{mode}) || !Command("PASV")) return false;
    data.host = control_.PeerAddress();
    data.port = PassivePort(reply_);
    DString error;
    return data.port && data.Connect(error) &&
           (offset <= 0 || Command("REST", std::to_string(offset), MoreWanted)) && Command(verb, path, Begun);
}

bool FtpConnection::FtpCloseD(TSocketZKV& data) {
    data.Close();
    return Expect(Done);
}

// The transfer's own reply is sure to come; not every server sends a second one, to the abort.
void FtpConnection::Abort(TSocketZKV& data) {
    const bool sent = Send("ABOR", {});
    data.Close();
    if (!sent) return;
    if (!ReadReply(kBriefMs)) owedReplies_++;
    abortOpen_ = owedReplies_ || !ReadReply(kBriefMs);
}

bool FtpConnection::Receive(TSocketZKV& data, const Sink& sink) {
    std::vector<char> block(kBlockBytes);
    DString error;
    for (int count; !TMonitorProc::HayStop(data.monitor) &&
                    data.Recv(block.data(), count = kBlockBytes, error, kSilenceMs);) {
        if (data.PeerClosed()) return FtpCloseD(data);
        if (!count) break;
        if (sink({block.data(), size_t(count)})) continue;
        Abort(data);
        return true;
    }
    Abort(data);
    return false;
}

bool FtpConnection::FtpDir_ZKV(const Sink& sink) {
    TSocketZKV data;
    return FtpAccess("LIST", "", Ascii, 0, data) && Receive(data, sink);
}

bool FtpConnection::FtpGet_ZKV(const Sink& sink, const char* path, long long offset,
                               const TMonitorProc* monitor) {
    TSocketZKV data;
    const Watching watchControl(control_, monitor), watchData(data, monitor);
    return *path && FtpAccess("RETR", path, Binary, offset, data) && Receive(data, sink);
}

bool FtpConnection::FtpPut_ZKV(const Source& source, const char* path, const TMonitorProc* monitor) {
    TSocketZKV data;
    const Watching watchControl(control_, monitor), watchData(data, monitor);
    if (!*path || !FtpAccess("STOR", path, Binary, 0, data)) return false;
    std::vector<char> block(kBlockBytes);
    DString error;
    for (int count; !TMonitorProc::HayStop(monitor) && (count = source(block)) >= 0;) {
        if (!count) return FtpCloseD(data);
        if (!data.Send(block.data(), count, error, kSilenceMs)) break;
    }
    Abort(data);
    return false;
}
