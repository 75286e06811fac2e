/*
 * Carries out one web request with libcurl and turns its outcome into a status, headers and an
 * error text. Run checks the address, borrows a set of connections, lets Prepare set the options
 * and then drives the transfer. Meanwhile the callbacks move the bytes and set status_, refused_
 * and downgraded_, which Explain reads afterwards, so it must come after the transfer. Two stores,
 * each behind its mutex, are shared by the transfers of all threads: idle connection sets, and
 * servers that lately kept someone waiting.
 */
#include "net/http/HttpTransfer.h"

#include <curl/curl.h>

#include <map>
#include <mutex>

#include "base/DecimalMark.h"
#include "base/Platform.h"
#include "base/TMonitorProc.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"
#include "net/NetOptions.h"

namespace {

// The duration as a whole has no limit. Slowness ends a transfer only when it stays below 1 byte
// per second for kSilentSeconds, so a large file gets through on a slow line.
constexpr long kConnectSeconds = 15, kSilentSeconds = 60, kMostRedirects = 20, kBufferBytes = 512 * 1024;
constexpr int kCancelCheckMs = 50;
constexpr int kFirstErrorStatus = 400, kRequestTimeout = 408, kFirstServerError = 500;
// 1 << 20 is 1048576 bytes. An error page is held in memory as a whole, and Receive ends the
// transfer when it grows beyond this.
constexpr size_t kLongestErrorPage = 1 << 20;
constexpr char kDefaultUserAgent[] = "VarnoGPS/7.5";

// Changes ASCII letters only, whatever the locale, and leaves the bytes of UTF-8 sequences alone.
// The length stays the same, so a position found in the small copy also fits the original;
// SuggestedName relies on that.
std::string Small(std::string_view text) {
    std::string small(text);
    for (char& c : small)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return small;
}

// The result is a view into `text`, which must outlive it. With " a b " the first and last
// positions are 1 and 3, so 3 + 1 - 1 = 3 characters are kept: "a b".
std::string_view Trimmed(std::string_view text, std::string_view blanks = " \t\r\n") {
    const size_t first = text.find_first_not_of(blanks);
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(blanks) + 1 - first);
}

// Empty when libcurl can't parse the address or the part is absent. The text belongs to libcurl,
// so it is copied before it is freed.
DString PartOfUrl(const char* url, CURLUPart part, unsigned how = CURLU_URLDECODE) {
    const std::unique_ptr<CURLU, void (*)(CURLU*)> parsed(curl_url(), curl_url_cleanup);
    char* text = nullptr;
    if (curl_url_set(parsed.get(), CURLUPART_URL, url, CURLU_ALLOW_SPACE) ||
        curl_url_get(parsed.get(), part, &text, how))
        return {};
    const DString copy = text;
    curl_free(text);
    return copy;
}

// The library's open connections belong to a set of transfers, which serves one thread at a time. Each
// transfer borrows a set; the one given back last is lent first, so that its connections are used again.
class Connections {
public:
    Connections() {
        // The static lets the library start once, whichever thread comes first, and before any
        // handle is made. Its result stays for the later constructors.
        static const CURLcode kStarted = curl_global_init(CURL_GLOBAL_DEFAULT);
        const std::lock_guard lock(Idle().mutex);
        if (Idle().sets.empty()) {
            // When the library didn't start, the set stays null. Perform then fails at its first
            // call with CURLE_FAILED_INIT, and the destructor puts nothing into the pool.
            set_ = kStarted == CURLE_OK ? curl_multi_init() : nullptr;
            return;
        }
        set_ = Idle().sets.back();
        Idle().sets.pop_back();
    }
    Connections(const Connections&) = delete;
    ~Connections() {
        const std::lock_guard lock(Idle().mutex);
        // Sets are kept, not closed, so the pool grows to the largest number of transfers that ran
        // at the same time.
        if (set_) Idle().sets.push_back(set_);
    }

    CURLcode Perform(CURL* transfer, TMonitorProc* monitor) {
        if (curl_multi_add_handle(set_, transfer)) return CURLE_FAILED_INIT;
        // This stands when the loop ends without a message from the library: after a cancel, or
        // when the set itself reports an error.
        CURLcode result = CURLE_ABORTED_BY_CALLBACK;
        for (int running = 1; !TMonitorProc::HayStop(monitor) && !curl_multi_perform(set_, &running);) {
            // The set is lent to one transfer at a time, so the first message is the end of this
            // one. `running` merely takes the library's counts here; the loop doesn't test it.
            if (const CURLMsg* end = curl_multi_info_read(set_, &running)) {
                result = end->data.result;
                break;
            }
            // Returns as soon as a socket has something to do, and after 50 ms at the latest, so
            // that the loop looks at the cancel again.
            curl_multi_poll(set_, nullptr, 0, kCancelCheckMs, nullptr);
            TMonitorProc::Incre(monitor, 0);  // the window of who waits goes on
        }
        // The handle must leave the set before Run destroys it, while its connection stays behind
        // for the next transfer. The result was copied above because the library's message doesn't
        // survive this call.
        curl_multi_remove_handle(set_, transfer);
        return result;
    }

private:
    struct Pool {
        std::mutex mutex;
        std::vector<CURLM*> sets;
    };
    static Pool& Idle() {
        static Pool& pool = *new Pool;  // outlives the threads that are still reading at the program's end
        return pool;
    }

    CURLM* set_;
};

// Servers that couldn't be found or reached a moment ago. A map asks them for tiles by the hundreds, and each
// would wait anew. One host may have several, by their ports.
class Unreachable {
public:
    // On a hit the caller gets the reason of the earlier failure without any network traffic. Age
    // counts only while no WaitOnce lives.
    static bool Knows(const char* url, DString& error) {
        const std::lock_guard lock(Servers().mutex);
        const auto found = Servers().byName.find(NameOf(url));
        if (found == Servers().byName.end() || (!Servers().kept && IsOld(*found))) return false;
        error = found->second.reason;
        return true;
    }
    static void Add(const char* url, const DString& reason) {
        const std::lock_guard lock(Servers().mutex);
        Servers().byName[NameOf(url)] = {GetTickCount(), reason};
    }
    static void Keep(int more) {
        const std::lock_guard lock(Servers().mutex);
        // While `kept` is above 0 nobody looks at the age. Entries that have already expired must
        // therefore go before the first keeper is counted, or they would be valid again.
        if (!Servers().kept) std::erase_if(Servers().byName, IsOld);
        Servers().kept += more;
    }

private:
    static constexpr unsigned kForgottenAfterMs = 3000;

    struct Failure {
        unsigned tick;
        DString reason;
    };
    struct Memory {
        std::mutex mutex;
        std::map<std::string, Failure> byName;
        int kept = 0;
    };
    static bool IsOld(const std::pair<const std::string, Failure>& server) {
        // Unsigned subtraction stays right when the tick count wraps to 0: from 4294967000 to 704
        // it gives 1000 ms.
        return GetTickCount() - server.second.tick > kForgottenAfterMs;
    }
    static Memory& Servers() {
        static Memory& memory = *new Memory;  // as the pool above
        return memory;
    }
    static std::string NameOf(const char* url) {
        // The default port is filled in, so an http address without a port and one with port 80
        // share an entry, while https on the same host has its own under 443.
        return (HostOf(url) << ':' << PartOfUrl(url, CURLUPART_PORT, CURLU_DEFAULT_PORT)).c_str();
    }
};

// Who is refused learns it at once, and may try again.
bool WaitedInVain(CURLcode result, CURL* handle, unsigned ms) {
    constexpr unsigned kLongMs = 1000;
    double answered = 0;
    curl_easy_getinfo(handle, CURLINFO_STARTTRANSFER_TIME, &answered);
    // A name that isn't found counts at once. A failed connection or a timeout counts only when no
    // byte of a reply came and more than 1000 ms went by: a refusal after 20 ms is not remembered,
    // a connection attempt given up after 15 s is.
    return result == CURLE_COULDNT_RESOLVE_HOST ||
           ((result == CURLE_COULDNT_CONNECT || result == CURLE_OPERATION_TIMEDOUT) && answered <= 0 &&
            ms > kLongMs);
}

void UseProxy(CURL* handle) {
    const ProxySettings proxy = NetOptions.Proxy ? NetOptions.Proxy() : ProxySettings();
    // Without a host of its own the transfer keeps libcurl's default, which follows environment
    // variables such as https_proxy. The library copies the strings it is given here, so the local
    // settings may go.
    if (!proxy.host.strlen()) return;
    curl_easy_setopt(handle, CURLOPT_PROXY, proxy.host.c_str());
    curl_easy_setopt(handle, CURLOPT_PROXYPORT, long(proxy.port));
    if (!proxy.user.strlen()) return;
    curl_easy_setopt(handle, CURLOPT_PROXYUSERNAME, proxy.user.c_str());
    curl_easy_setopt(handle, CURLOPT_PROXYPASSWORD, proxy.password.c_str());
}

void AppendSize(DString& text, long long bytes) {
    constexpr long long kKb = 1024, kMb = kKb * kKb, kGb = kMb * kKb;
    // The unit changes only above its size: 1572864 bytes give "1.50 (MB)", but exactly 1048576
    // still give "1024.00 (KB)".
    const auto [unit, name] = bytes > kGb   ? std::pair{kGb, "GB"}
                              : bytes > kMb ? std::pair{kMb, "MB"}
                                            : std::pair{kKb, "KB"};
    text << WithDecimalMark(DString().Dsprintf("%.2f (%s)", double(bytes) / double(unit), name));
}

}  // namespace

// libcurl calls these from within Perform, on the thread of Run. The unnamed size parameter is the
// size of one item, which is 1, so the next one counts bytes. Header and Receive end the transfer
// by returning another number than they were given.
struct HttpTransfer::Callbacks {
    static size_t Header(char* bytes, size_t, size_t size, HttpTransfer* t) {
        const std::string_view line(bytes, size);
        if (line.starts_with("HTTP/")) {  // each redirect begins anew
            t->replyHeaders_.clear();
            // In "HTTP/1.1 404 Not Found" the blank is at 8, and atoi skips it and reads 404.
            // Without a blank, min turns npos into the line's length, and the status becomes 0.
            t->status_ = std::atoi(std::string(line.substr(std::min(line.find(' '), size))).c_str());
        } else if (const size_t colon = line.find(':'); colon != line.npos) {
            const auto& [name, value] =
                t->replyHeaders_.emplace_back(Small(line.substr(0, colon)), Trimmed(line.substr(colon + 1)));
            const char* from = nullptr;
            curl_easy_getinfo(t->handle_, CURLINFO_EFFECTIVE_URL, &from);
            // The effective address is that of the server now answering, so each step of a chain
            // of redirects is compared with the one before it. A relative location has no "http:"
            // and passes.
            t->downgraded_ = name == "location" && t->status_ / 100 == 3 &&
                             Small(value).starts_with("http:") && from && Small(from).starts_with("https:");
        }
        // Ending the transfer at this header keeps the library from following it, so no request
        // goes out unencrypted.
        return t->downgraded_ ? 0 : size;
    }

    static size_t Receive(char* bytes, size_t, size_t size, HttpTransfer* t) {
        if (TMonitorProc::HayStop(t->monitor)) return 0;  // a fast server leaves no other moment for it
        // The body of an error goes to errorPage_ and not to `receive`, so a server's error page
        // can't end up in the file of a download.
        if (t->status_ >= kFirstErrorStatus)
            return t->errorPage_.append(bytes, size).size() > kLongestErrorPage ? 0 : size;
        // Without `receive` the bytes are dropped and the transfer goes on. refused_ tells Explain
        // that the caller ended it and needs no error text.
        t->refused_ = t->receive && !t->receive({bytes, size});
        return t->refused_ ? 0 : size;
    }

    static size_t Send(char* to, size_t, size_t room, HttpTransfer* t) {
        // With a body of 100 bytes, 90 of them sent and room for 64, the size is 10. After the
        // last byte it is 0, which tells the library that the body is complete, and readBody isn't
        // called.
        const size_t size = size_t(std::min<long long>(room, t->bodySize - t->sent_));
        t->refused_ = size && !t->readBody(t->sent_, to, size);
        t->sent_ += size;
        return t->refused_ ? CURL_READFUNC_ABORT : size;
    }

    static int Rewind(HttpTransfer* t, curl_off_t position, int) {
        // The library goes back when it has to send the body again, for instance after a redirect.
        // readBody gets a position each time, so it must be able to deliver earlier parts once
        // more.
        t->sent_ = position;
        return CURL_SEEKFUNC_OK;
    }

    static int Progress(HttpTransfer* t, curl_off_t toReceive, curl_off_t received, curl_off_t toSend,
                        curl_off_t sent) {
        // The reply takes precedence over the body sent. A resumed download counts what was there
        // before: 1000 bytes here, 500 of 2000 received, shows 1500 of 3000. A size of 0 from the
        // library means unknown, and expectedSize takes its place.
        if (received)
            ShowTransferProgress(t->monitor, t->alreadyHere + received,
                                 toReceive ? t->alreadyHere + toReceive : t->expectedSize);
        else if (sent)
            ShowTransferProgress(t->monitor, sent, toSend);
        return 0;
    }
};

void HttpTransfer::Prepare(void* handle) {
    handle_ = handle;
    // curl_easy_setopt takes variable arguments and can't convert them, so each value must already
    // have the option's exact type: long for plain numbers, curl_off_t for the _LARGE ones.
    const auto set = [handle](CURLoption option, auto value) { curl_easy_setopt(handle, option, value); };
    set(CURLOPT_URL, url.c_str());
    set(CURLOPT_USERAGENT, userAgent.strlen() ? userAgent.c_str() : kDefaultUserAgent);
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    set(CURLOPT_FOLLOWLOCATION, 1L);
    set(CURLOPT_MAXREDIRS, kMostRedirects);
    set(CURLOPT_CONNECTTIMEOUT, kConnectSeconds);
    set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    set(CURLOPT_LOW_SPEED_TIME, kSilentSeconds);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_QUICK_EXIT, 1L);  // a cancel doesn't wait for the name service
    set(CURLOPT_BUFFERSIZE, kBufferBytes);
    // The variable replaces the library's default certificate file; an empty one counts as not
    // set.
    if (const char* store = getenv("SSL_CERT_FILE"); store && *store) set(CURLOPT_CAINFO, store);
    if (mayBeCompressed) set(CURLOPT_ACCEPT_ENCODING, "");
    UseProxy(handle);

    // The callbacks get this object's address, so it must not move or go away while Run is at
    // work.
    for (CURLoption data :
         {CURLOPT_HEADERDATA, CURLOPT_WRITEDATA, CURLOPT_READDATA, CURLOPT_SEEKDATA, CURLOPT_XFERINFODATA})
        set(data, this);
    set(CURLOPT_HEADERFUNCTION, Callbacks::Header);
    set(CURLOPT_WRITEFUNCTION, Callbacks::Receive);
    set(CURLOPT_XFERINFOFUNCTION, Callbacks::Progress);
    set(CURLOPT_NOPROGRESS, long(!monitor));
    // A negative size leaves the library's default, a GET. A size of 0 is still a POST, with an
    // empty body.
    if (bodySize < 0) return;
    set(CURLOPT_POST, 1L);
    set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(bodySize));
    set(CURLOPT_READFUNCTION, Callbacks::Send);
    set(CURLOPT_SEEKFUNCTION, Callbacks::Rewind);
}

bool HttpTransfer::Run(DString& error) {
    // Changes the member itself, so the checks, the request and the error texts below see the same
    // address.
    url.URLEncode();
    if (!IsWebAddress(url.View())) {
        error = "Only http and https addresses can be opened";
        return false;
    }
    if (LeadsNowhere(HostOf(url), &error) || Unreachable::Knows(url, error)) return false;

    // Declared before the handle and therefore destroyed after it: the set returns to the pool
    // only when this transfer's handle is gone.
    Connections connections;
    const std::unique_ptr<CURL, void (*)(CURL*)> handle(curl_easy_init(), curl_easy_cleanup);
    // "Expect:" without a value removes the header with which libcurl would wait for the server's
    // consent before a larger body. It also gives the list its head, which the appends below leave
    // unchanged, so their results needn't be kept.
    std::unique_ptr<curl_slist, void (*)(curl_slist*)> lines(curl_slist_append(nullptr, "Expect:"),
                                                             curl_slist_free_all);
    for (const std::string& line : headers) curl_slist_append(lines.get(), line.c_str());
    std::array<char, CURL_ERROR_SIZE> detail{};
    Prepare(handle.get());
    curl_easy_setopt(handle.get(), CURLOPT_HTTPHEADER, lines.get());
    curl_easy_setopt(handle.get(), CURLOPT_ERRORBUFFER, detail.data());

    const unsigned start = GetTickCount();
    const CURLcode result = connections.Perform(handle.get(), monitor);
    const char* last = nullptr;
    curl_easy_getinfo(handle.get(), CURLINFO_EFFECTIVE_URL, &last);
    // The address belongs to the handle and is copied before that goes. It must be set before
    // Explain, which names its host in the error text.
    finalUrl_ = last ? last : url.c_str();
    const bool done = Explain(result, detail[0] ? detail.data() : curl_easy_strerror(result), error);
    // After redirects the server at the end of the chain is remembered, not the one asked first.
    if (WaitedInVain(result, handle.get(), GetTickCount() - start))
        Unreachable::Add(finalUrl_.c_str(), error);
    return done;
}

// What a user meets who is offline is told in his language; `detail` is the library's own text.
static DString Reason(int result, const std::string& url, const char* detail) {
    switch (result) {
        case CURLE_COULDNT_RESOLVE_HOST:
            // "The server %s can't be found. Is this computer online?"
            return DString().Dsprintf(PtrIdiomaDef->DudazUZI[21009], HostOf(url.c_str()).c_str());
        case CURLE_COULDNT_CONNECT:
        // The library reports the limit on silence as a timeout too, so a server that stops in the
        // middle of a reply gets the same text.
        case CURLE_OPERATION_TIMEDOUT:
            // "The server %s doesn't answer."
            return DString().Dsprintf(PtrIdiomaDef->DudazUZI[21010], HostOf(url.c_str()).c_str());
        default:
            return detail;
    }
}

bool HttpTransfer::Explain(int result, const char* detail, DString& error) {
    // The order counts. A refusal or a cancel also appears as a library error, but must stay
    // without a text. The status comes before the result, because an error page that is too long
    // ends the transfer and the status tells more. A cancel after a complete reply doesn't spoil
    // it.
    if (refused_ || (result != CURLE_OK && TMonitorProc::HayStop(monitor))) return false;
    if (status_ >= kFirstErrorStatus) {
        error.Dsprintf("HTTP %d", status_);
        // 503 and 408 may pass with time; 404 is taken as final.
        worthAnotherTry_ = status_ >= kFirstServerError || status_ == kRequestTimeout;
        return false;
    }
    if (result == CURLE_OK) return true;
    error = downgraded_ ? DString("The server leads from https to http, which isn't safe")
                        : Reason(result, finalUrl_, detail);
    // Left out are the failures that the same request would meet again, such as a bad certificate
    // or too many redirects. A lost connection is worth another try.
    worthAnotherTry_ = !downgraded_ && result != CURLE_PEER_FAILED_VERIFICATION &&
                       result != CURLE_URL_MALFORMAT && result != CURLE_TOO_MANY_REDIRECTS &&
                       result != CURLE_UNSUPPORTED_PROTOCOL;
    return false;
}

std::string HttpTransfer::Header(std::string_view name) const {
    // When a header came several times, the first one counts. Only the last reply of a chain of
    // redirects is searched, as each status line clears the list.
    for (const auto& [itsName, value] : replyHeaders_)
        if (itsName == name) return value;
    return {};
}

DString HttpTransfer::MimeType() const {
    const std::string type = Header("content-type");
    // "Text/HTML; charset=utf-8" becomes "text/html". Without a semicolon the whole value is
    // taken.
    return Small(Trimmed(type.substr(0, type.find(';')))).c_str();
}

DString HttpTransfer::SuggestedName() const {
    constexpr std::string_view kKey = "filename=";
    const std::string disposition = Header("content-disposition");
    const size_t at = Small(disposition).find(kKey);
    // The key is looked for in a small copy, but the name is cut from the original and keeps its
    // letter case. Without the key, the path of the final address gives the name.
    if (at == disposition.npos) return PlainFileName(PartOfUrl(finalUrl_.c_str(), CURLUPART_PATH).View());
    const std::string_view name = std::string_view(disposition).substr(at + kKey.size());
    // A quoted name ends at its closing quote, so "a;b.gpx" in quotes keeps its semicolon: the
    // quote is found at 8, and trimming takes the opening one away. An unquoted name ends at the
    // semicolon.
    return PlainFileName(
        Trimmed(name.substr(0, name.starts_with('"') ? name.find('"', 1) : name.find(';')), " \""));
}

// A count and not a flag, so several may live at once, nested or on different threads.
WaitOnce::WaitOnce() { Unreachable::Keep(1); }
WaitOnce::~WaitOnce() { Unreachable::Keep(-1); }

bool IsWebAddress(std::string_view text) {
    // The sizeof counts the closing zero too, so 9 characters are copied: enough for the longer
    // prefix, without copying a long address.
    const std::string start = Small(text.substr(0, sizeof "https://"));
    return start.starts_with("http://") || start.starts_with("https://");
}

DString HostOf(const char* url) { return PartOfUrl(url, CURLUPART_HOST); }

DString NameServerIn(const char* setting) {
    return DString(PtrIdiomaDef->DudazUZI[21005]) << ' ' << setting;  // "Name one in this setting:"
}

bool LeadsNowhere(const char* host, DString* error) {
    if (!Small(host).ends_with(".invalid")) return false;
    if (!error) return true;
    *error = PtrIdiomaDef->DudazUZI[21004];  // "No server is set up for this service: "%s" leads nowhere."
    error->Sustituye("%s", host);
    const DString setting = NetOptions.SettingOfHost ? NetOptions.SettingOfHost(host) : DString();
    if (setting.strlen()) *error << ' ' << NameServerIn(setting);
    return true;
}

void ShowTransferProgress(TMonitorProc* monitor, long long position, long long total) {
    if (!monitor) return;
    const bool known = total >= position;
    // Position and total are divided by the same number, so their proportion stays. For 3000000000
    // of 6000000000 the scale is 2 + 1 = 3, which gives 1000000000 of 2000000000. The added 1
    // keeps the scale above 0 and the results within an int.
    const long long scale = std::max(position, total) / INT_MAX + 1;
    monitor->Numero = known ? int(total / scale) : 0;
    monitor->Position = int(position / scale);
    if (NetOptions.ProgressText) {
        monitor->Detail = NetOptions.ProgressText(position, known ? total : 0);
        return;
    }
    DString detail;
    AppendSize(detail, position);
    if (known) AppendSize(detail << "/", total);
    monitor->Detail = detail;
}
