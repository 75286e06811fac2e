// The products' files go from the working folder to the targets.
#include <sys/stat.h>

#include <filesystem>
#include <set>

#include "StorageElements/TStorageElementDruvel_Pocket.h"
#include "base/ErrorTexts.h"
#include "base/FolderServices.h"
#include "base/TRegistra.h"
#include "files/TFicheroZKV.h"
#include "files/archives/ArchiveReader.h"
#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/VolumeFiles.h"
#include "install/Phase.h"
#include "install/TManagerComm.h"
#include "install/Texts.h"

namespace downloader {

namespace {

constexpr char kMaps[] = "/documents/Maps/", kData[] = "/documents/Data/", kRadars[] = "/documents/Radars/";
constexpr char kStaging[] = ".installing";  // hidden, so that nobody takes what lies there for a map

bool IsOnPhone(const DevicePath& path) { return path.starts_with("FTP1:"); }

// The folder that a file goes to. "": there is none, or the path leads out of it.
DevicePath GetinstallPath(const TInstallDevice& target, const TProductLink& link) {
    const std::string_view path = link.installPath.View();
    for (const auto& [prefix, folder] :
         {std::pair(kMaps, &target.maps), {kData, &target.data}, {kRadars, &target.radars}})
        if (path.starts_with(prefix)) {
            const std::string_view relative = path.substr(std::strlen(prefix));
            // For "/documents/Maps/Alps/North.vmap" the relative part is "Alps/North.vmap" and
            // "Alps/" is kept. Without a slash rfind gives npos, which plus 1 wraps to 0, so the
            // folder itself is meant.
            return Below(*folder, relative.substr(0, relative.rfind('/') + 1));
        }
    return {};
}

// What the disk of a folder, which may not exist yet, is told from others by.
std::string DiskOf(DevicePath folder) {
    // A phone counts as one disk. For other folders the nearest parent that exists tells the
    // device number, since a folder that is still to be made will lie on its parent's disk.
    if (IsOnPhone(folder)) return "FTP1:";
    struct stat facts {};
    while (stat(folder.c_str(), &facts) != 0 && !folder.empty()) folder = Above(folder);
    return std::to_string(facts.st_dev);
}

// Not on a unit that has been unplugged: its name would then lead to the computer's own disk.
bool MakeFolder(const DevicePath& folder, DString& error) {
    const std::string volume = VolumeOf(folder);
    if ((volume.empty() || IsFolder(VolumeRoot(volume))) && TFitxUtils::Crea_Carpeta(folder.c_str()))
        return true;
    error << "Can't create path " << folder.c_str();
    return false;
}

bool FitsFormat(const DevicePath& folder, long long size, DString& error) {
    if (IsOnPhone(folder) || FitsVolumeFormat((folder + "/").c_str(), size)) return true;
    error << std::strerror(EFBIG);
    return false;
}

DString NoRoom(long long freeKb, long long requiredKb) {
    const auto size = [](long long kb) {
        return std::string(TFitxUtils::Get_Text_Smart_Size(double(kb), true).View());
    };
    return Text("Txt.MgrComm.Err.Installing.NoSpaceDevice", {size(freeKb), size(requiredKb)});
}

}  // namespace

bool TManagerComm::HasSize(const DevicePath& file, long long size) {
    return IsFile(file) && TFitxUtils::Tamanyo_Archivo_b(file.c_str()) == size;
}

// ---- What is there

// Nobody makes maps on a unit, and a map finds its tiles by their names.
static bool MayHoldOwnFiles(const TInstallDevice& target, const DevicePath& folder) {
    const bool isMapOfUnit = target.device && folder.starts_with(target.maps);
    return !isMapOfUnit && folder.find("_RTMAP") == folder.npos;
}

// Gives the path where a file lies or would go; the checks and the copying both ask here, so that
// they agree on it. A dated map may first be led to the folder of its older edition; then, where
// the user may keep files of his own, installed_ has the last word.
DevicePath TManagerComm::PlaceIn(const TInstallDevice& target, const DevicePath& folder,
                                 const std::string& relative, long long size, const DevicePath& source) {
    const bool mayLieElsewhere = manageOldVersions && Edition::Of(LastName(relative));
    // try_emplace lists the folder only on the first request; later ones use the kept listing,
    // which Supersede brings up to date.
    const DevicePath place = mayLieElsewhere
                                 ? contents_.try_emplace(folder, folder).first->second.PlaceOf(relative)
                                 : folder + "/" + relative;
    if (!MayHoldOwnFiles(target, Above(place))) return place;
    return installed_.PlaceFor(place.c_str(), size, IsOnPhone(folder) ? "" : source.c_str()).c_str();
}

bool TManagerComm::CheckZipFilesInstalled(const TInstallDevice& target, const DevicePath& archive,
                                          long long size, const DevicePath& folder, TMonitorProc* monitor) {
    // What the archive holds is known only from the downloaded file. Without it, or with one of
    // the wrong size, the archive counts as not installed, even if its files are in place.
    const auto directory = HasSize(archive, size) ? vMultipleFiles.Directory(archive.c_str()) : nullptr;
    return directory && std::ranges::all_of(directory->Entradas(), [&](const ArchiveEntry& entry) {
               return !TMonitorProc::HayStop(monitor) &&
                      (entry.IsFolder() ||
                       HasSize(PlaceIn(target, folder, entry.Nombre.c_str(), entry.Tamanyo), entry.Tamanyo));
           });
}

bool TManagerComm::IsInstalled(const TInstallDevice& target, const TProduct& product,
                               const TProductLink& link, TMonitorProc* monitor) {
    const DevicePath folder = GetinstallPath(target, link);
    if (link.IsArchive())
        return CheckZipFilesInstalled(target, LocalFile(product, link), link.size, folder, monitor);
    if (HasSize(PlaceIn(target, folder, link.fileName.c_str(), link.size), link.size)) return true;
    // An overview map does its work in either memory of a device.
    if (!link.optional || !target.device || target.device->Identity().IsTablet()) return false;
    return std::ranges::any_of(target.device->Layout().maps, [&](const DevicePath& maps) {
        // Only a copy of the target is changed, so that GetinstallPath and PlaceIn look in the
        // other memory while the files still go to the chosen one.
        TInstallDevice other = target;
        other.maps = maps;
        return HasSize(PlaceIn(other, GetinstallPath(other, link), link.fileName.c_str(), link.size),
                       link.size);
    });
}

// Marks what each product and link still needs, and returns the bytes of the optional files to
// fetch. WriteThisFile goes by the toInstall set here. A link name is looked up on the targets
// once, at its first appearance; a later product with the same name takes over the result. A
// target with no folder for a link has no say in it.
long long TManagerComm::CheckDownloadFilesDevices(std::span<const TInstallDevice> targets,
                                                  std::span<TProduct> products, TMonitorProc* monitor) {
    // Listings from an earlier run may no longer match the disk.
    contents_.clear();
    long long optional = 0;
    std::map<std::string, std::pair<bool, bool>> known;  // by name: every target has it, some has it
    for (TProduct& product : products) {
        product.installed = false;
        for (TProductLink& link : product.links) {
            const auto [entry, isNew] = known.try_emplace(link.name.c_str(), true, false);
            auto& [everywhere, somewhere] = entry->second;
            for (const TInstallDevice& target : targets) {
                if (!isNew || TMonitorProc::HayStop(monitor) || GetinstallPath(target, link).empty())
                    continue;
                const bool installed = IsInstalled(target, product, link, monitor);
                everywhere = everywhere && installed;
                somewhere = somewhere || installed;
            }
            const bool here = HasSize(LocalFile(product, link), link.size);
            link.toInstall = !everywhere;
            link.toDownload = !everywhere && !here;
            product.installed = product.installed || somewhere;
            // A file of 80 MB in two products adds 80 MB, not 160.
            if (isNew && link.toDownload && link.optional) optional += link.size;
        }
    }
    return optional;
}

// Tells how much room each disk of the target needs. New files of 300 and 200 MB and, when
// reinstalling, present ones of 400 and 100 MB make 900 MB: the new ones add up, while of the
// replaced ones only the largest counts, since they are written one after the other. For an
// archive the packed size is taken; InstallArchive checks the unpacked one.
std::vector<DiskNeed> TManagerComm::InstallSizeRequired(const TInstallDevice& target,
                                                        std::span<const TProduct> products) {
    contents_.clear();
    struct Need {
        DevicePath folder;
        long long added = 0, replaced = 0;  // the old file stays until the new one is whole
    };
    std::map<std::string, Need> disks;
    std::set<std::string> counted;
    for (const TProduct& product : products)
        for (const TProductLink& link : product.links) {
            const DevicePath folder = GetinstallPath(target, link);
            if (folder.empty() || !WriteThisFile(link) || !counted.insert(link.name.c_str()).second) continue;
            Need& need = disks[DiskOf(folder)];
            need.folder = folder;
            if (!IsInstalled(target, product, link, nullptr))
                need.added += link.size;
            else if (reinstall)
                need.replaced = std::max(need.replaced, link.size);
        }
    std::vector<DiskNeed> needs;
    for (const auto& [disk, need] : disks) needs.push_back({need.folder, need.added + need.replaced});
    return needs;
}

// ---- Putting it there

// While it lives, no other downloader of this user touches the files that both would write.
class TManagerComm::Working {
public:
    Working(TManagerComm& client, TMonitorProc* monitor) : client_(client) {
        constexpr int kRetryMs = 200;
        client.busy = true;
        if (!TFitxUtils::Crea_Carpeta(client.workingFolder_.c_str())) return;
        std::error_code error;
        // Links are resolved, so that two paths to one folder ask for the same lock.
        const std::string folder = std::filesystem::canonical(client.workingFolder_, error);
        while (!error && !(lock_ = FolderLock::TryLock(folder.c_str()))) {
            if (monitor) monitor->Process = Text("Txt.MgrDevices.Txt.Wait");
            if (!TMonitorProc::Sleep(monitor, kRetryMs)) return;
        }
    }
    Working(const Working&) = delete;
    ~Working() { client_.busy = false; }

private:
    TManagerComm& client_;
    std::unique_ptr<FolderLock> lock_;
};

// Fetches the product's files, then installs them on each target with room. A failure on one
// target doesn't keep the others from being served; a failed download does, since nothing is
// installed from an incomplete set. The result is true only if every target got everything, so a
// target without room, or no target at all, makes it false.
bool TManagerComm::InstallProduct(std::span<TInstallDevice> targets, const TProduct& product, DString& error,
                                  TMonitorProc* monitor) {
    const Working working(*this, monitor);
    installed_ = {};  // another downloader may have been at work
    const auto hasRoom = [](const TInstallDevice& target) { return target.hasRoom; };
    const bool some = std::ranges::any_of(targets, hasRoom);
    if (some && product.links.empty())
        AddLine(error, Text("Txt.MgrComm.Err.Products.NoProductLinks", {product.name.c_str()}));
    bool all = some;
    if (some && !DownloadFiles(targets, product, error, monitor)) return false;
    for (TInstallDevice& target : targets) {
        target.message = target.hasRoom ? DString() : NoRoom(target.free, target.required);
        allHaveRoom = allHaveRoom && target.hasRoom;
        if (target.hasRoom && InstallOn(target, product, monitor)) continue;
        all = false;
        if (target.message.strlen()) AddLine(error, DString(target.message) << " " << target.name);
    }
    return all;
}

bool TManagerComm::InstallOn(TInstallDevice& target, const TProduct& product, TMonitorProc* monitor) {
    bool all = true;
    for (const TProductLink& link : product.links) {
        if (TMonitorProc::HayStop(monitor)) return false;
        const DevicePath folder = GetinstallPath(target, link), source = LocalFile(product, link);
        const DevicePath place = Below(folder, link.fileName.View());
        // Below gives the folder itself for an empty name, and nothing for one that leads out of
        // it.
        if (place.empty() || place == folder) {
            target.message = Text("Txt.MgrComm.Err.Products.BadPath");
            all = false;
            continue;
        }
        // What is wanted anew is written even if it is there; everything else only if it is to be
        // written and the target still lacks it.
        if (!IsWantedAnew(link) && (!WriteThisFile(link) || IsInstalled(target, product, link, monitor)))
            continue;

        Phase phase(monitor, Text("Txt.MgrComm.InstallProduct.Installing")
                                 << target.name << " " << link.fileName);
        DString reason;
        const bool done = link.IsArchive()
                              ? InstallArchive(target, source, folder, reason, &phase)
                              : InstallFile(target, source, folder, link.fileName.c_str(), reason, &phase);
        // Saved after each link, failed or not: an archive that stops halfway may already have put
        // files in place, and the record must know them.
        installed_.Save();
        RegistraComun(DString(" Copy ok=")
                      << done << " . " << source.c_str() << " --> " << folder.c_str() << " " << reason);
        if (!done) target.message = reason;
        all = all && done;
    }
    return all;
}

bool TManagerComm::InstallFile(const TInstallDevice& target, const DevicePath& source,
                               const DevicePath& folder, const std::string& relative, DString& error,
                               TMonitorProc* monitor) {
    const long long size = TFitxUtils::Tamanyo_Archivo_b(source.c_str());
    const DevicePath place = PlaceIn(target, folder, relative, size, source);
    if (!MakeFolder(Above(place), error) || !FitsFormat(Above(place), size, error)) return false;
    if (IsOnPhone(place)) {
        if (!TFitxUtils::Copy(source.c_str(), place.c_str(), error, true, monitor)) return false;
    } else {
        constexpr int kReading = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary,
                      kWhole = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe;
        TFicheroZKV from, to;
        if (!from.Abre(source.c_str(), kReading, &error) || !to.Abre(place.c_str(), kWhole, &error))
            return false;
        const bool copied = from.CopyFileData(to, size, monitor);
        // CierraEx comes first in the condition, as the file must be closed after a failed copy
        // too; it is told whether the data is complete.
        if (!to.CierraEx(copied, &error) || !copied) return false;
    }
    // Only a file that is in place is noted, and only then may older editions go; a failed copy
    // leaves them.
    installed_.Note(place.c_str());
    Supersede(target, folder, place);
    return true;
}

// All of it is unpacked beside the target's files, and then takes their places: one flush of the disk serves
// thousands of files.
bool TManagerComm::InstallArchive(const TInstallDevice& target, const DevicePath& archive,
                                  const DevicePath& folder, DString& error, TMonitorProc* monitor) {
    ArchiveReader reader;
    if (!reader.Abre(archive.c_str(), error)) return false;
    if (const DString& unsafe = reader.Directory()->BadName(); unsafe.strlen()) {
        error << archive.c_str() << ": unsafe file name " << unsafe;
        return false;
    }
    std::vector<const ArchiveEntry*> files;
    long long unpacked = 0, freeKb = 0;
    for (const ArchiveEntry& entry : reader.Directory()->Entradas())
        if (!entry.IsFolder()) files.push_back(&entry), unpacked += entry.Tamanyo;
    // On a phone nothing is staged: each entry is copied on its own by InstallFile, and the first
    // failure ends it.
    if (IsOnPhone(folder))
        return std::ranges::all_of(files, [&](const ArchiveEntry* file) {
            return InstallFile(target, archive + "!" + file->Nombre.c_str(), folder, file->Nombre.c_str(),
                               error, monitor);
        });

    // Both sides are in KB: 5,000,000 bytes >> 10 are 4882. If the free room can't be told, the
    // unpacking goes ahead.
    if (TFitxUtils::Disk_Free(folder.c_str(), freeKb) && unpacked >> 10 > freeKb)
        return Fail(error, NoRoom(freeKb, unpacked >> 10));
    // Within the target folder, so that the moves later stay on one disk and needn't copy the
    // data.
    const DevicePath staging = folder + "/" + kStaging;
    const auto remove = [](const DevicePath* path) { TFitxUtils::Borra_Carpeta(path->c_str()); };
    remove(&staging);  // a killed run may have left it
    // Removes the staging folder on every return from here on, early ones included. It is declared
    // after `staging`, which it points to, and so goes before it.
    const std::unique_ptr<const DevicePath, decltype(remove)> atTheEnd(&staging, remove);
    std::set<DevicePath> made;
    const auto makeFolderOf = [&](const DevicePath& file) {
        return !made.insert(Above(file)).second || MakeFolder(Above(file), error);
    };
    TMonitorProc::Start(monitor, int(files.size()));
    // Until this loop is through, the files already installed are untouched; an error or a stop
    // here leaves the old state.
    for (const ArchiveEntry* file : files) {
        const DevicePath staged = staging + "/" + file->Nombre.c_str();
        if (!FitsFormat(folder, file->Tamanyo, error) || !makeFolderOf(staged) ||
            !reader.Extract(*file, staged.c_str(), error, monitor) || !TMonitorProc::Incre(monitor))
            return false;
    }
    // The data must be on the disk before the moves: otherwise a power cut could leave a new name
    // with no contents where a whole file was.
    FlushVolume(folder.c_str());
    for (const ArchiveEntry* file : files) {
        const DevicePath staged = staging + "/" + file->Nombre.c_str();
        // Asked only now, one file at a time, since each Supersede may change the listing that
        // PlaceIn goes by.
        const DevicePath place = PlaceIn(target, folder, file->Nombre.c_str(), file->Tamanyo, staged);
        if (!makeFolderOf(place)) return false;
        if (!TFitxUtils::Move_File(staged.c_str(), place.c_str())) {
            error << "Can't write " << place.c_str();
            return false;
        }
        installed_.Note(place.c_str());
        Supersede(target, folder, place);
    }
    // Brings the moves to the disk before InstallOn saves the record of them.
    FlushVolume(folder.c_str());
    return true;
}

void TManagerComm::Supersede(const TInstallDevice& target, const DevicePath& folder,
                             const DevicePath& current) {
    // A listing exists only if PlaceIn has met a dated name in this folder; without one there is
    // no older edition to look for. An undated file removes nothing and only joins the list.
    if (const auto known = contents_.find(folder); manageOldVersions && known != contents_.end())
        known->second.Supersede(current, installed_, MayHoldOwnFiles(target, Above(current)));
}

}  // namespace downloader
