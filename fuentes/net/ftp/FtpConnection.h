#pragma once
#include <functional>
#include <span>
#include <string>

#include "net/TSocketZKV.h"

// The control connection to an FTP server (RFC 959), and the transfers through it, all passive.
//
// Failures are false; FtpLastResponse tells why. Names with line ends are refused, and data connections go to
// the server's own address whatever it says. A connection that has lost step with its server closes itself.
class FtpConnection {
public:
    enum EMode : char { Ascii = 'A', Binary = 'I' };
    // Takes what was received. False: no more is wanted.
    using Sink = std::function<bool(std::span<const char> bytes)>;
    // Fills the block and answers with how much: 0 at the end, -1 to give up.
    using Source = std::function<int(std::span<char> block)>;

    bool FtpConnect(const char* host, int port);  // port 0: the usual one, or what follows the host's ":"
    bool FtpLogin(const char* user, const char* password);
    void FtpQuit();
    void Watch(const TMonitorProc* monitor) { control_.monitor = monitor; }  // ends any wait when cancelled
    void WaitAtMost(int ms) { patienceMs_ = ms; }                            // for a reply; 0: as usual
    bool Connected() const { return control_.Connected(); }
    bool Answers() const { return Connected() && !owedReplies_; }  // as far as it has been asked
    const char* FtpLastResponse() const { return reply_.c_str(); }

    bool FtpSite(const char* command) { return Command("SITE", command); }
    bool FtpMkdir(const char* path) { return Command("MKD", path); }
    bool FtpChdir(const char* path) { return Command("CWD", path); }
    bool FtpRmdir(const char* path) { return Command("RMD", path); }
    bool FtpDelete(const char* path) { return Command("DELE", path); }
    bool FtpRename(const char* path, const char* to) {
        return Command("RNFR", path, MoreWanted) && Command("RNTO", to);
    }
    bool FtpPwd(std::string& path);
    bool FtpSize(const char* path, long long& size);
    bool FtpTime(const char* path, long long& time);  // of the last change, as YYYYMMDDhhmmss
    bool FtpAllowDiskSpace(int kb);

    // A transfer that the sink cuts short has succeeded; one that the monitor cancels hasn't.
    bool FtpDir_ZKV(const Sink& sink);  // the long listing of the current folder
    bool FtpGet_ZKV(const Sink& sink, const char* path, long long offset, const TMonitorProc* monitor);
    bool FtpPut_ZKV(const Source& source, const char* path, const TMonitorProc* monitor);

private:
    enum EReply : char { Begun = '1', Done = '2', MoreWanted = '3' };

    bool Send(const char* verb, std::string_view argument);
    bool ReadLine(int timeout);
    bool ReadReply(int timeout);
    bool Expect(EReply kind);
    bool Command(const char* verb, std::string_view argument = {}, EReply kind = Done);
    bool FtpAccess(const char* verb, const char* path, EMode mode, long long offset, TSocketZKV& data);
    bool Receive(TSocketZKV& data, const Sink& sink);
    bool FtpCloseD(TSocketZKV& data);
    void Abort(TSocketZKV& data);

    TSocketZKV control_;
    std::string pending_, reply_;
    int patienceMs_ = 0;
    int owedReplies_ = 0;     // to transfers that were cut short, and not yet read
    bool abortOpen_ = false;  // one more may come, or not
};
