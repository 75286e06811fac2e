#pragma once
#include <atomic>
#include <span>

#include "install/TInstallDevice.h"
#include "install/TProduct.h"

class TMonitorProc;

namespace downloader {

// A newer downloader, as the service offers it.
struct TUpdateOffer {
    DString url, version, digest;  // the package's address, its number, its MD5 in hexadecimal
    long long size = 0;
};

// The client of the installation service: it asks for the account's products, and brings their files to the
// targets.
//
// All of it belongs on a worker, one call at a time. A cancelled monitor ends any wait within a moment, and
// the error text is then empty or to be ignored. Neither passwords, tokens nor what is said to the service
// are ever logged.
class TManagerComm {
public:
    TManagerComm();

    // ---- The user's answers, set between the jobs
    bool installOptional = true;     // files that a product can do without
    bool reinstall = false;          // files that are there already
    bool manageOldVersions = true;   // last year's edition of a map goes
    bool optionalOffered = false;    // some product has such a file
    std::atomic<bool> busy = false;  // an installation is under way
    bool allHaveRoom = true;         // no target was too small for a product

    // ---- Requests. False: with the reason, in the user's language.
    bool Server_Login_Check(const DString& user, const DString& password, DString& token, DString& session,
                            const DString& language, DString& error, TMonitorProc* monitor);
    bool Server_User_Products(const DString& session, const DString& token, TUserInfo& user,
                              std::vector<TProduct>& products, const DString& language, DString& error,
                              TMonitorProc* monitor);
    bool Version_Check(TUpdateOffer& offer, DString& error, TMonitorProc* monitor);  // true: there is one

    // ---- Installing
    // Only looks: clears the marks of files that every target has, and answers the size of the missing
    // optional ones.
    long long CheckDownloadFilesDevices(std::span<const TInstallDevice> targets,
                                        std::span<TProduct> products);
    long long InstallSizeRequired(const TInstallDevice& target, std::span<const TProduct> products) const;
    // On every target that has room. The reasons of all failures are appended, a line each.
    bool InstallProduct(std::span<TInstallDevice> targets, const TProduct& product, DString& error,
                        TMonitorProc* monitor);

    // ---- Itself
    // Fetches the package and puts its programs in place. True: they run from the next start on.
    bool Auto_Update(const TUpdateOffer& offer, DString& error, TMonitorProc* monitor);

    const TStringNomFitx& WorkingFolder() const { return workingFolder_; }  // with its final "/"

private:
    TStringNomFitx workingFolder_;
};

}  // namespace downloader
