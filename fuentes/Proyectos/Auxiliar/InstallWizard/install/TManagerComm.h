#pragma once
#include <atomic>
#include <map>
#include <span>

#include "files/folders/FetchedFiles.h"
#include "install/Editions.h"
#include "install/TInstallDevice.h"
#include "install/TProduct.h"

class TMonitorProc;

namespace downloader {

// A newer downloader, as the service offers it.
struct TUpdateOffer {
    DString url, version, digest;  // the package's address, its number, its MD5 in hexadecimal
    long long size = 0;
};

struct DiskNeed {
    DevicePath folder;  // one on that disk
    long long bytes;
};

// The client of the installation service: it asks for the account's products, and brings their files to the
// targets.
//
// All of it belongs on a worker, one call at a time. A cancelled monitor ends any wait within a moment; the
// error text then says nothing. Neither passwords, tokens nor what is said to the service are ever logged.
//
// What is downloaded stays in the working folder, for the next target and the next run.
class TManagerComm {
public:
    TManagerComm();

    // ---- The user's answers, set between the jobs
    bool installOptional = true;     // files that a product can do without
    bool reinstall = false;          // files that are there already
    bool manageOldVersions = true;   // last year's edition of a map goes
    std::atomic<bool> busy = false;  // an installation is under way
    bool allHaveRoom = true;         // no target was too small for a product

    // ---- Requests (ServiceRequests.cpp). False: with the reason, in the user's language.
    bool Server_Login_Check(const DString& user, const DString& password, DString& token, DString& session,
                            const DString& language, DString& error, TMonitorProc* monitor);
    bool Server_User_Products(const DString& session, const DString& token, TUserInfo& user,
                              std::vector<TProduct>& products, const DString& language, DString& error,
                              TMonitorProc* monitor);
    bool Version_Check(TUpdateOffer& offer, DString& error, TMonitorProc* monitor);  // true: there is one

    // ---- Installing
    // Only looks: marks the files that every target has, and the products of which something is there.
    // Answers the size of the optional files that would have to be downloaded.
    long long CheckDownloadFilesDevices(std::span<const TInstallDevice> targets, std::span<TProduct> products,
                                        TMonitorProc* monitor);
    // What the products take on each disk of the target. Looks at its folders anew.
    std::vector<DiskNeed> InstallSizeRequired(const TInstallDevice& target,
                                              std::span<const TProduct> products);
    // On every target that has room. Each failure appends a line.
    bool InstallProduct(std::span<TInstallDevice> targets, const TProduct& product, DString& error,
                        TMonitorProc* monitor);

    // ---- Itself (SelfUpdate.cpp)
    // Fetches the package and puts its programs in place. True: they run from the next start on.
    bool Auto_Update(const TUpdateOffer& offer, DString& error, TMonitorProc* monitor);

    TStringNomFitx WorkingFolder() const { return (workingFolder_ + "/").c_str(); }

private:
    class Working;
    struct Fetching {
        DString url;
        DevicePath local;
        long long size;           // announced
        long long tolerance = 0;  // bytes that it may differ by
    };

    // Downloading.cpp
    DevicePath LocalFile(const TProduct& product, const TProductLink& link) const;  // "": refused
    bool DownloadFiles(std::span<const TInstallDevice> targets, const TProduct& product, DString& error,
                       TMonitorProc* monitor);
    bool FuncDownloadFile(const Fetching& file, DString& error, TMonitorProc* monitor);
    bool IsWantedAnew(const TProductLink& link) const;  // even where it is already
    bool WriteThisFile(const TProductLink& link) const;

    // Installing.cpp
    static bool HasSize(const DevicePath& file, long long size);
    // Never that of a file of the user's own: see FetchedFiles.
    DevicePath PlaceIn(const TInstallDevice& target, const DevicePath& folder, const std::string& relative,
                       long long size, const DevicePath& source = "");
    bool IsInstalled(const TInstallDevice& target, const TProduct& product, const TProductLink& link,
                     TMonitorProc* monitor);
    bool CheckZipFilesInstalled(const TInstallDevice& target, const DevicePath& archive, long long size,
                                const DevicePath& folder, TMonitorProc* monitor);
    bool InstallOn(TInstallDevice& target, const TProduct& product, TMonitorProc* monitor);
    bool InstallFile(const TInstallDevice& target, const DevicePath& source, const DevicePath& folder,
                     const std::string& relative, DString& error, TMonitorProc* monitor);
    bool InstallArchive(const TInstallDevice& target, const DevicePath& archive, const DevicePath& folder,
                        DString& error, TMonitorProc* monitor);
    void Supersede(const TInstallDevice& target, const DevicePath& folder, const DevicePath& current);

    DevicePath workingFolder_;
    std::map<DevicePath, FolderContents> contents_;  // of the targets' folders, for one job
    FetchedFiles installed_;
};

}  // namespace downloader
