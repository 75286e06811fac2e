#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/DString.h"

class TMonitorProc;

// The one way of the program to a web server: one request, streamed in both directions.
//
// Only http and https, and never from https to http. Certificates are checked against the system's store.
// Connections are kept for later transfers of any thread. Run blocks, and notices a cancel within 50 ms.
class HttpTransfer {
public:
    // The request
    DString url, userAgent;
    std::vector<std::string> headers;  // whole lines
    bool mayBeCompressed = false;      // on the way; `receive` gets it unpacked
    long long bodySize = -1;           // 0 or more: a POST
    // Fills `to` with the body's bytes from a position on; false: they can't be read.
    std::function<bool(long long position, char* to, size_t size)> readBody;
    // The reply's body, piece by piece, unless the status is 400 or above. False ends the transfer.
    std::function<bool(std::string_view bytes)> receive;

    // Progress, in bytes
    TMonitorProc* monitor = nullptr;
    long long alreadyHere = 0;    // of a resumed download
    long long expectedSize = -1;  // for servers that don't tell

    // False with a reason; with none after a cancel, or when `receive` or `readBody` refused.
    bool Run(DString& error);

    // The reply; status and headers are known from the first call of `receive` on.
    int Status() const { return status_; }
    std::string Header(std::string_view name) const;  // by its name in small letters; "" when absent
    const std::string& ErrorPage() const { return errorPage_; }  // the body of a status of 400 or above
    DString MimeType() const;
    DString SuggestedName() const;  // without folders
    bool WorthAnotherTry() const { return worthAnotherTry_; }

private:
    struct Callbacks;

    void Prepare(void* handle);
    bool Explain(int result, const char* detail, DString& error);

    int status_ = 0;
    std::vector<std::pair<std::string, std::string>> replyHeaders_;
    std::string errorPage_, finalUrl_;
    long long sent_ = 0;
    void* handle_ = nullptr;
    bool refused_ = false, downgraded_ = false, worthAnotherTry_ = false;
};

// While one lives, no transfer asks a server again that was waited for in vain. Files name the same one
// often.
class WaitOnce {
public:
    WaitOnce();
    WaitOnce(const WaitOnce&) = delete;
    ~WaitOnce();
};

bool IsWebAddress(std::string_view text);  // begins with "http://" or "https://", in any letter case
DString HostOf(const char* url);           // without user and port; "" when it is no address
// Whether the host is one of the placeholders that lead nowhere; then with a text that says what to do.
bool LeadsNowhere(const char* host, DString* error = nullptr);
DString NameServerIn(const char* setting);  // the advice that follows

// Sets the monitor's position and total, scaled down where they outgrow it, and "1.50 (MB)/3.00 (MB)" as its
// detail. A total below the position is unknown.
void ShowTransferProgress(TMonitorProc* monitor, long long position, long long total);
