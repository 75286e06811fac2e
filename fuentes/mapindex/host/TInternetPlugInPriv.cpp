/*
 * Lets plug-ins download through the program's own HTTP client. The constructor publishes
 * Func_DownloadHTTP with this object as context; each request then gets its own client and ends in
 * a file or in the plug-in's buffer. Only the user agent is shared between requests, under a
 * mutex.
 */
#include "mapindex/host/TInternetPlugInPriv.h"

#include "files/markup/ErrorPage.h"
#include "net/TInternetZKV.h"

namespace {

constexpr int kLongestReplyText = 98, kLongestError = 90;
constexpr long long kLongestFile = 64 << 20;  // bytes; a tile has some hundred thousand, one of heights more

void CopyText(const DString& text, char* to, int most) {
    // `to` needs room for `most` characters plus the terminator; a negative `most` still writes
    // the terminator.
    to[text.View().copy(to, size_t(std::max(most, 0)))] = '\0';
}

bool IntoFile(TInternetZKV& client, TInternetPlugInData& request, DString& error, TMonitorProc* monitor) {
    DString name, type, page;
    if (!client.DescargaHTTP_ZKV_File(request.url, TStringNomFitx(request.file), error, monitor, &name, &type,
                                      false, &page)) {
        // If the server sent a page with its refusal, its sentence is added to the error.
        const std::string reason = page.strlen() ? SentenceOfErrorPage(page.View()) : "";
        if (!reason.empty()) error << ": " << reason.c_str();
        return false;
    }
    CopyText(name, request.suggestedName, kLongestReplyText);
    CopyText(type, request.contentType, kLongestReplyText);
    return true;
}

bool IntoBuffer(TInternetZKV& client, TInternetPlugInData& request, DString& error, TMonitorProc* monitor) {
    DString reply;
    if (!request.buffer || !client.DescargaHTTP_ZKV_Str(request.url, reply, error, monitor)) return false;
    CopyText(reply, request.buffer, request.capacity);
    return true;
}

}  // namespace

TInternetPlugInPriv::TInternetPlugInPriv() {
    Download = Func_DownloadHTTP;
    context = this;
}

DString TInternetPlugInPriv::AgentFor(const TInternetPlugInData& request) {
    const std::lock_guard lock(mutex_);
    // An agent given once stays for later requests that bring none.
    if (VARNO_HAS(&request, TInternetPlugInData, userAgent) && request.userAgent && *request.userAgent)
        userAgent_ = DString(request.userAgent);
    // A copy made under the lock, so another thread's change can't touch it.
    return userAgent_;
}

int TInternetPlugInPriv::Func_DownloadHTTP(void* self, TInternetPlugInData* request) {
    TInternetZKV client;
    client.longestFile = kLongestFile;
    client.userAgent = static_cast<TInternetPlugInPriv*>(self)->AgentFor(*request);
    auto* monitor = static_cast<TMonitorProc*>(request->monitor ? request->monitor->hostMonitor : nullptr);
    DString error;
    if ((request->toFile ? IntoFile : IntoBuffer)(client, *request, error, monitor)) return 1;
    CopyText(error, request->error, kLongestError);
    return 0;
}
