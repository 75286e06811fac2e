#pragma once
#include <string>

#include "base/DString.h"
#include "base/TStringNomFitx.h"

class HttpTransfer;
class TMonitorProc;

// The web client: downloads into a text or a file, posts forms, uploads files.
//
// All calls block, report to a monitor that may be null, and stop when it is cancelled; the error text is
// then empty. A status of 400 or above fails with "HTTP " and the number, and its page is the reply text.
// Replies kept in memory end at 64 MB. A file that is replaced stays whole until the new one is complete. One
// thread at a time; clients are cheap, and share their connections.
class TInternetZKV {
public:
    enum EDownloadMode {
        ToText = 0,
        ToFile = 1,
        ToFileResumable = 2,  // through NAME.part, which a later download of the same file goes on with
    };

    explicit TInternetZKV(const char* = "", const char* = "", void* = nullptr) {}

    DString userAgent;          // empty: the program's
    long long longestFile = 0;  // bytes that a reply may bring into a file; 0: any, as its user sees it grow
    int status = 0;             // of the last reply; 0: none came

    bool InitProxy(DString&);  // whether a network can be reached

    // One try.
    bool DescargaHTTP_ZKV(const char* url, EDownloadMode mode, DString& text, const TStringNomFitx& file,
                          DString& error, TMonitorProc* monitor, DString* suggestedName = nullptr,
                          DString* mimeType = nullptr, long long expectedSize = -1);
    bool DescargaHTTP_ZKV_Str(const char* url, DString& text, DString& error,
                              TMonitorProc* monitor = nullptr);
    bool DownloadBytes(const char* url, std::string& bytes, DString& error, TMonitorProc* monitor = nullptr,
                       DString* mimeType = nullptr);  // they may hold zeros

    // Up to three tries, where another one could go better.
    bool DescargaHTTP_ZKV_File(const char* url, const TStringNomFitx& file, DString& error,
                               TMonitorProc* monitor = nullptr, DString* suggestedName = nullptr,
                               DString* mimeType = nullptr, bool resumable = false, DString* text = nullptr,
                               long long expectedSize = -1);

    // `form` and `fields` are "a=1&b=2", sent as they are.
    bool Post_HTTP_ZKV_Str(const char* url, const char* form, DString& reply, DString& error,
                           TMonitorProc* monitor = nullptr);
    bool Sube_Fichero_HTTP(const char* url, const TStringNomFitx& file, const DString& fields,
                           const DString& fileField, DString& reply, DString& error,
                           TMonitorProc* monitor = nullptr);

    // A slow process; `record` is a TDownloadData.
    static bool FuncDownloadData(void* record, DString& error, TMonitorProc* monitor);

    static bool Separa_URL(const char* url, DString& host, DString& path);  // true: https
    static bool Fichero_es_404(const TStringNomFitx& file);  // a small error page, or unreadable

private:
    HttpTransfer Transfer(const char* url, TMonitorProc* monitor) const;
    bool Run(HttpTransfer& transfer, DString& error);
    bool RunIntoMemory(HttpTransfer& transfer, std::string& reply, DString& error);
    bool RunIntoText(HttpTransfer& transfer, DString& reply, DString& error);
    bool RunIntoFile(HttpTransfer& transfer, const TStringNomFitx& file, DString& error);
    bool RunResumable(HttpTransfer& transfer, const TStringNomFitx& file, DString& error);
    bool TooLong(long long size) const { return longestFile && size > longestFile; }
    bool RD_New_Try(DString& error, int tries, TMonitorProc* monitor) const;

    bool newTry_ = false;
};

// Whether the host answers its test page. It may carry scheme and port; without a scheme, https.
bool IsInternetAlvailable(const char* host, DString& error);
