// The products' files come to the working folder.
#include <cstdlib>

#include "base/System.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "install/BuildRecord.h"
#include "install/Phase.h"
#include "install/TManagerComm.h"
#include "install/Texts.h"
#include "net/NetOptions.h"
#include "net/TInternetZKV.h"

namespace downloader {

namespace {

// So that nothing on the way answers with an old copy.
DString WithRandomSuffix(const DString& url) {
    constexpr int kLetters = 10;
    DString random;
    random.RandomText(kLetters);
    // An address without a query gets "?" and the random text; one such as "maps?id=3" gets "&"
    // instead, so that its query stays valid.
    return DString(url) << (url.strchr('?') < 0 ? "?" : "&") << random;
}

DString ProgressText(long long bytes, long long total) {
    constexpr int kBytesPerKb = 1024;
    // With the total unknown only the bytes so far are told: 2,500,000 become 2441 KB.
    if (!total) return Text("Txt.MgrComm.Transferred1", {std::to_string(bytes / kBytesPerKb)});
    DString number, unit, ofNumber, ofUnit;  // "1.50 (MB)"
    TFitxUtils::Get_Text_Smart_Size(double(bytes)).Separa_en_Dos_Por(number, unit, ' ');
    TFitxUtils::Get_Text_Smart_Size(double(total)).Separa_en_Dos_Por(ofNumber, ofUnit, ' ');
    return Text("Txt.MgrComm.Transferred2", {number.c_str(), unit.c_str(), ofNumber.c_str(), ofUnit.c_str()});
}

}  // namespace

TManagerComm::TManagerComm() : workingFolder_(GetSystemFolders(kCommonFolder).cache.c_str()) {
    workingFolder_ += "/viwdata";
    NetOptions.ProgressText = ProgressText;
}

// An archive lies in the working folder itself, so products that share it find one copy; other
// files go below the product's number, 7 giving "prodId7". An empty result means that the name is
// empty or leads out of the folder.
DevicePath TManagerComm::LocalFile(const TProduct& product, const TProductLink& link) const {
    const DevicePath folder =
        link.IsArchive() ? workingFolder_ : workingFolder_ + "/prodId" + std::to_string(product.id);
    const DevicePath file = Below(folder, link.fileName.View());
    return file == folder ? "" : file;
}

// Map descriptions are fetched and written each time, whatever lies there; the rest only when
// reinstalling, optional files excepted.
bool TManagerComm::IsWantedAnew(const TProductLink& link) const {
    return link.IsMapDescription() || (reinstall && !link.optional);
}

bool TManagerComm::WriteThisFile(const TProductLink& link) const {
    return IsWantedAnew(link) || (link.toInstall && (!link.optional || installOptional));
}

// Goes on to the other links after a failure, so that one run gathers their errors; only a stop
// ends it early. A link is fetched if it is wanted anew, or if it is to be written, isn't in the
// working folder at its right size, and a target with room lacks it.
bool TManagerComm::DownloadFiles(std::span<const TInstallDevice> targets, const TProduct& product,
                                 DString& error, TMonitorProc* monitor) {
    bool all = true;
    for (const TProductLink& link : product.links) {
        if (TMonitorProc::HayStop(monitor)) return false;
        const DevicePath local = LocalFile(product, link);
        // Another product may just have brought the same file.
        const auto lacksIt = [&](const TInstallDevice& target) {
            return target.hasRoom && !IsInstalled(target, product, link, monitor);
        };
        if (local.empty()) {
            AddLine(error, Text("Txt.MgrComm.Err.Products.BadPath"));
            all = false;
        } else if (IsWantedAnew(link) || (WriteThisFile(link) && !HasSize(local, link.size) &&
                                          std::ranges::any_of(targets, lacksIt))) {
            // The call stands before `all`, or the first failure would keep the later files from
            // being fetched.
            all = FuncDownloadFile({link.url, local, link.size}, error, monitor) && all;
        }
    }
    return all;
}

// Fetches one file and returns true only if it is whole: its size is within the tolerance and, for
// a zip, its contents pass the check. Any failure adds a line to `error`.
bool TManagerComm::FuncDownloadFile(const Fetching& file, DString& error, TMonitorProc* monitor) {
    const TStringNomFitx local = file.local.c_str();
    const auto failed = [&](const DString& reason) {
        const std::string detail = reason.strlen() ? std::string("\r\n") + reason.c_str() : "";
        AddLine(error, Text("Txt.MgrComm.Err.DownloadFile", {LastName(file.local) + detail}));
        RegistraComun(DString("TManagerComm::FuncDownloadFile . strError=") << error);
        return false;
    };
    if (!TFitxUtils::Crea_Carpeta(local, true)) {
        AddLine(error, Text("Txt.MgrComm.Err.DownloadFile.CreatingFolder"));
        RegistraComun(("TManagerComm::FuncDownloadFile - carpeta destino=" + Above(file.local)).c_str());
        return false;
    }
    {
        Phase phase(monitor, Text("Txt.MgrComm.DownloadFile.Downloading"));
        DString reason;
        if (!TInternetZKV().DescargaHTTP_ZKV_File(WithRandomSuffix(file.url), local, reason, &phase, nullptr,
                                                  nullptr, true, nullptr, file.size))
            return failed(reason);
    }
    bool whole = std::abs(TFitxUtils::Tamanyo_Archivo_b(local) - file.size) <= file.tolerance;
    if (whole && Es_Extension_Zip(local)) {
        Phase phase(monitor, Text("Txt.MgrComm.DownloadFile.Uncompressing") << " " << local.nom_fitx_ext());
        whole = Verifica_ZIP(local, &phase);
    }
    // A broken file of the right size would pass HasSize in the next run and not be fetched again,
    // so it goes.
    if (!whole && !TMonitorProc::HayStop(monitor)) TFitxUtils::Delete_File(local);
    return whole || failed("");
}

}  // namespace downloader
