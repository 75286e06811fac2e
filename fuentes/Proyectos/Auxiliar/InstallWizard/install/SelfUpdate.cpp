// The downloader keeps itself new.
#include <filesystem>

#include "base/FolderServices.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "install/BuildRecord.h"
#include "install/Programs.h"
#include "install/SharedSettings.h"
#include "install/TManagerComm.h"

namespace downloader {

namespace {

constexpr long long kTolerance = 100'000;  // bytes: what counts is the digest

DString NamedLike(const DString& url, const DString& package) {
    const int query = url.strchr('?'), end = query < 0 ? url.strlen() : query;
    return url.SubString(0, url.SubString(0, end).strchr_inv('/') + 1) << package;
}

}  // namespace

bool TManagerComm::Auto_Update(const TUpdateOffer& offer, DString& error, TMonitorProc* monitor) {
    const auto install = [&](const DString& url, const DString& name) {
        const DevicePath local = Below(workingFolder_, PlainFileName(name.View()).View());
        DString digest;
        TFitxUtils::Delete_File(local.c_str());
        const bool fetched = FuncDownloadFile({url, local, offer.size, kTolerance}, error, monitor);
        const bool genuine =
            fetched && TStringNomFitx(local.c_str()).FileMd5(digest) && !digest.Strcmpi(offer.digest);
        const bool installed = genuine && InstallPackage(local.c_str(), error);
        RegistraComun(DString("TManagerComm::Auto_Update . ")
                      << name << " . downloaded=" << fetched << " . genuine=" << genuine
                      << " . installed=" << installed << " . " << error);
        TFitxUtils::Delete_File(local.c_str());
        return installed;
    };
    if (!offer.url.View().starts_with("https://")) {
        RegistraComun(DString("TManagerComm::Auto_Update . not over https: ") << offer.url);
        return false;
    }
    // Two at once would write the same files. This run then goes on with the programs that are there.
    std::error_code missing;
    TFitxUtils::Crea_Carpeta(workingFolder_.c_str());
    const auto alone = FolderLock::TryLock(std::filesystem::canonical(workingFolder_, missing).c_str());
    if (!alone) {
        RegistraComun("TManagerComm::Auto_Update . another downloader is at work");
        return false;
    }
    // The first program's own package comes once for each version. There is only one digest: where it belongs
    // to the other package, that one is taken.
    if (SharedValue(keys::kVersionStep1).atoi64() < offer.version.atoi64()) {
        const DString name = DString(Varno_GPS_InstallWizard_Setup_step1) << offer.version << Varno_GPS_pkg;
        if (install(NamedLike(offer.url, name), name))
            return SetSharedValue(keys::kVersionStep1, offer.version), true;
    }
    error = "";
    const DString& name = Varno_GPS_InstallWizard_Setup_step2;
    return !TMonitorProc::HayStop(monitor) && install(NamedLike(offer.url, name), name);
}

}  // namespace downloader
