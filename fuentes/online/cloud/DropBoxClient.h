#pragma once
#include <atomic>
#include <vector>

#include "base/TStringNomFitx.h"
#include "net/http/OAuth.h"

class CJSON;
class TMonitorProc;
struct TDownloadData;

struct DropBoxAccountInfo {
    DString referralLink, displayName, country, email;
    long long uid = 0;
    long long shared = 0, quota = 0, normal = 0;  // bytes
};

struct DropBoxFileInfo {
    DString path, root, modified, hash, icon, mimeType;
    DString size;  // as the service words it
    long long bytes = 0;
    bool thumbExists = false, isDir = false;
    std::vector<DropBoxFileInfo> contents;  // of a folder
};

// The client of the cloud storage: version 1 of its interface, signed with OAuth 1.0. Hosts, key and secret
// are settings (settings/HostSettings.h).
//
// Each request shows the wait window, unless a worker makes it. `retry`: once more after a status 403. A
// status 400 or 401 leaves the client unauthorised. Tokens change on the main thread only.
class DropBoxClient {
public:
    DropBoxClient(const DString& token, const DString& tokenSecret);

    bool Unauthorised() const { return unauthorised_; }

    // The three steps of an authorisation; in the second the user visits the address.
    bool ClientAuth(DString& token, DString& tokenSecret, DString& error, bool retry = true);
    void GetAuthorizeUrl(DString& address) const;
    bool GetAccessToken(DString& token, DString& tokenSecret, DString& error);

    bool GetAccountInfo(DropBoxAccountInfo& info, DString& error, bool retry = true);
    bool GetMedadata(const char* path, DropBoxFileInfo& info, DString& error, bool retry = true,
                     TMonitorProc* monitor = nullptr);
    bool GetFile(const char* path, const char* file, DString& error, bool retry = true);
    bool SendFile(const char* name, const char* file, DString& error, bool retry);  // into the root folder
    bool SendFile(const TStringNomFitx& file, DString& error);                      // under its own name

private:
    bool Request(TDownloadData& request, CJSON& reply, DString& error, bool retry,
                 TMonitorProc* monitor = nullptr);
    bool GetResponse(TDownloadData& request, CJSON& reply, DString& error, TMonitorProc* monitor) const;
    bool RequestToken(const char* path, DString& token, DString& tokenSecret, DString& error, bool retry);
    bool Authorised(DString& error) const;

    OAuth signer_;
    std::atomic<bool> unauthorised_;
};
