/*
 * Installs an unpacked package on a device and can take back or finish an installation that was
 * cut short. Run saves the user's files, sets the old program aside if it can, copies the new one
 * with each file read back, and then moves the user's folders over. A mark file beside the program
 * carries the state between runs: while it says "copying", Recover goes back to the old program;
 * once it says "moving", Recover goes forward. Each change to the device must therefore come after
 * the mark that announces it. Update_SD_Version is a separate, simpler path that replaces one
 * folder on a card.
 */
#include "StorageElements/update/Installation.h"

#include "StorageElements/TStorageElementBase.h"
#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/VolumeFiles.h"
#include "files/translations/TIdiomaDef.h"

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kStaging = "temp";  // in a package: the files for the volumes' roots
// These names are the user's own within the program folder. The same list decides what is backed
// up and put back, what EmptyProgram spares and what a package may not replace, so a new name here
// changes all of these.
constexpr const char* kUserFiles[] = {
    "gps.ini",      "historics.gwpt",   "MyDestinations.gwpt", "default.cjt", "indexmap.dat",
    "indexmap.ini", "varnogps_log.txt", "varnogps_log.OLD",    "temp",        "InternalData"};
// The first line of the mark; the others name the folders that are to move over.
constexpr std::string_view kCopying = "copying", kMoving = "moving";
constexpr int kTries = 2;

// The mark lies beside the program folder and not in it, so it outlasts the renaming and deleting
// of that folder.
DevicePath Mark(const DevicePath& program) { return program + "_updating"; }

// Writes the step on the first line and one folder name on each line after it, for instance
// "moving", "DruvelData", "maps". The folder above is flushed too, so that the mark is on the disk
// before the step that relies on it.
bool WriteMark(const DevicePath& program, std::string_view step, const DevicePaths& kept) {
    std::string text(step);
    for (const std::string& folder : kept) text += "\n" + folder;
    const bool written = WriteSmallFile(Mark(program), text);
    FlushFolder(Above(program).c_str());
    return written;
}

bool Rename(const DevicePath& from, const DevicePath& to) {
    std::error_code failed;
    fs::rename(from, to, failed);
    FlushFolder(Above(to).c_str());
    return !failed;
}

// Succeeds when there is nothing to delete, so callers need not look first. An empty path and the
// root of a volume are refused, because a path that was put together wrongly would otherwise clear
// a whole volume.
bool Delete(const DevicePath& path) {
    if (path.empty() || path == VolumeRoot(VolumeOf(path))) return false;
    return IsFolder(path) ? TFitxUtils::Borra_Carpeta(path.c_str())
                          : !IsFile(path) || TFitxUtils::Delete_File(path.c_str());
}

// Collects the names before anything is done with them, so callers may delete or rename entries as
// they go through the list. A folder that is missing or can't be read gives an empty list, the
// same as an empty folder.
std::vector<std::string> NamesIn(const DevicePath& folder) {
    std::vector<std::string> names;
    std::error_code failed;
    for (fs::directory_iterator entry(folder, failed), end; !failed && entry != end; entry.increment(failed))
        names.push_back(entry->path().filename());
    return names;
}

// What the new program has brought under the same names gives way.
bool MoveOver(const DevicePath& from, const DevicePath& to) {
    if (from.empty() || to.empty()) return false;
    // A source that is gone counts as moved. Recover can thus repeat a move that was cut short and
    // pass over what had already arrived.
    if (!IsFolder(from) && !IsFile(from)) return true;
    // Only two folders are merged, entry by entry, and what just the new one holds stays. In every
    // other case the target is deleted and the source takes its place by one rename.
    if (!IsFolder(from) || !IsFolder(to)) return Delete(to) && Rename(from, to);
    return std::ranges::all_of(
        NamesIn(from), [&](const auto& name) { return MoveOver(from + "/" + name, Below(to, name)); });
}

// Takes out of the package what the device already has as a file, so that the later copy can't
// overwrite it. Folders are walked through and not dropped whole: if the device has maps/a and the
// package maps/a and maps/b, only maps/b is left to copy.
void DropExisting(const DevicePath& inPackage, const DevicePath& onDevice) {
    if (IsFile(onDevice)) Delete(inPackage);
    for (const std::string& name : NamesIn(inPackage))
        DropExisting(inPackage + "/" + name, Below(onDevice, name));
}

// A file or a folder; each file is read back.
bool CopyChecked(const DevicePath& from, const DevicePath& to, DString& error, TMonitorProc* monitor) {
    // A stop by the user returns false and leaves `error` as it was, so an empty error can mean
    // that nothing failed.
    if (TMonitorProc::HayStop(monitor)) return false;
    if (IsFolder(from)) {
        const std::vector<std::string> names = NamesIn(from);
        TMonitorProcHijo part(monitor, 1);
        part.Numero = int(names.size()), part.Position = 0;
        if (to.empty() || !TFitxUtils::Crea_Carpeta(to.c_str()))
            return error = Filled(PtrIdiomaDef->DudazUZI[51], {to}),  // "The file %s can't be written."
                   false;                                             // "The file %s can't be written."
        const bool copied = std::ranges::all_of(names, [&](const auto& name) {
            return CopyChecked(from + "/" + name, Below(to, name), error, &part);
        });
        FlushFolder(to.c_str());
        return copied;
    }
    if (monitor) monitor->Detail = Filled(PtrIdiomaDef->DudazUZI[122], {LastName(to)});  // "Saving %s"
    // A copy counts only when the MD5 sums of both files agree. A copy that fails or differs is
    // made once more before the error is reported.
    for (int tries = 0; tries < kTries && !to.empty(); tries++)
        if (DString original, copy; TFitxUtils::Copy_File(from.c_str(), to.c_str()) &&
                                    TStringNomFitx(from.c_str()).FileMd5(original) &&
                                    TStringNomFitx(to.c_str()).FileMd5(copy) && original == copy)
            return TMonitorProc::Incre(monitor), true;
    error = Filled(PtrIdiomaDef->DudazUZI[51], {to});  // "The file %s can't be written."
    return false;
}

}  // namespace

bool Installation::IsBrokenOff(const DevicePath& program) {
    return !program.empty() && IsFile(Mark(program));
}

// With "moving", the new program is whole and the named folders are moved over to it. With any
// other mark, the old program replaces whatever stands in its place. The mark is deleted last, so
// if a step fails or the device is cut off, the next call starts again from the same mark.
bool Installation::Recover(const DevicePath& program) {
    if (!IsBrokenOff(program)) return true;
    const std::string mark = SmallFile(Mark(program));
    const DevicePath old = OldProgram(program);
    if (mark.starts_with(kMoving)) {
        // The first line is the step itself and is dropped. A name that PlainFileName would change
        // is skipped, so that a damaged mark can't lead the move out of the program folder.
        for (const auto line : std::views::split(mark, '\n') | std::views::drop(1))
            if (const std::string name(line.begin(), line.end());
                PlainFileName(name).View() == name && !MoveOver(Below(old, name), Below(program, name)))
                return false;
    } else if (IsFolder(old)) {
        if (!Delete(program) || !Rename(old, program)) return false;
        RegistraComun(
            "TStorageElementDruvel_Pocket::ManageBackupCopyApp . Error updating Druvel. Version rolledback");
    }
    return Delete(Mark(program));
}

// The folder for Mostel is laid out from the root of the volume, the others from the program
// folder. ManageBackupCopyApp chooses its target to match, so the two must be changed together.
DevicePath Installation::Software() const {
    return Below(package, device.Is("Lunaro")    ? "Lunaro"
                          : device.Is("Solbrin") ? "zelnav"
                          : device.Is("Mostel")  ? "SDMMC"
                                                 : "Druvel");
}

// The version is the last part of the path and a plain number, as in NAME/FOLDER/253. BackUp
// relies on this when it looks for the newest backup among the neighbouring folders.
DevicePath Installation::BackupFolder() const {
    return Below(backups, PlainFileName(device.name).c_str() + ("/" + device.identity.FolderName() + "/") +
                              std::to_string(device.identity.Version_Programa_100()));
}

// Files that don't exist are passed over and don't count as failures. Lunaro, Solbrin and Farlow
// leave out InternalData, in both directions, as this method serves for the backup and for the
// return.
bool Installation::copy_user_files_monitor(const DevicePath& from, const DevicePath& to, DString& error,
                                           TMonitorProc* monitor) const {
    const bool ownInternalData = device.Is("Lunaro") || device.Is("Solbrin") || device.Is("Farlow");
    if (to.empty() || !TFitxUtils::Crea_Carpeta(to.c_str()))
        return Fail(error, Filled(PtrIdiomaDef->DudazUZI[51], {to}));  // "The file %s can't be written."
    return std::ranges::all_of(kUserFiles, [&](std::string_view name) {
        const DevicePath file = Below(from, name);
        return (ownInternalData && name == "InternalData") || (!IsFile(file) && !IsFolder(file)) ||
               CopyChecked(file, Below(to, name), error, monitor);
    });
}

// `userFiles` becomes the folder that they return from.
bool Installation::BackUp(DevicePath& userFiles, DString& error, TMonitorProc* monitor) const {
    // A reinstallation takes the highest version whose backup holds a gps.ini, and makes no new
    // one. With folders 99, 247 and 253, of which 253 has no gps.ini, it takes 247; the names are
    // compared as numbers, since as text "99" would win. If none fits, a backup is made as usual.
    if (reinstall) {
        int newest = -1;
        for (const std::string& name : NamesIn(Above(BackupFolder())))
            if (const DevicePath earlier =
                    Below(Above(BackupFolder()), name + "/" + LastName(device.prg_dir));
                IsFile(Below(earlier, "gps.ini")) && std::atoi(name.c_str()) > newest)
                newest = std::atoi(name.c_str()), userFiles = earlier;
        if (newest >= 0) return true;
    }
    userFiles = Below(BackupFolder(), LastName(device.prg_dir));
    return copy_user_files_monitor(device.prg_dir, userFiles, error, monitor);
}

// The entries of the program folder that hold the user's data. None at all: it holds them itself, or nobody
// knows where they are.
std::optional<DevicePaths> Installation::KeptFolders(const DevicePath& program) const {
    // Run neither sets aside nor empties the program folder when it gets no list, so doubt about
    // where the data lies leads to an installation in place.
    if (device.identity.unitType.empty()) return {};
    DevicePaths kept = {"DruvelData"};
    for (const DevicePath& folder : device.UserFolders()) {
        if (!LiesIn(folder, program)) continue;
        if (folder.size() == program.size()) return {};
        // Only the first folder below the program counts, because it is moved whole: for the
        // program /P/Druvel, the user folder /P/Druvel/maps/eu gives "maps". A name that comes up
        // twice does no harm, as the second move finds nothing left.
        const std::string inside = folder.substr(program.size() + 1);
        kept.push_back(inside.substr(0, inside.find('/')));
    }
    return kept;
}

// Returns false when the old program can't be set aside, and the program then stays where it was.
// Run takes that as no error and installs over it.
bool Installation::ManageBackupDoBackup(const DevicePath& program, const DevicePaths& kept) const {
    // The free space must exceed 2.7 times the package, as the old and the new program lie side by
    // side for a while: a package of 100000 KB needs more than 270000 KB.
    constexpr double kRoomForBoth = 2.7;
    const DevicePath old = OldProgram(program);
    // One that somebody else has left with data in it stays.
    if (std::ranges::any_of(kept, [&](const auto& name) { return IsFolder(Below(old, name)); }) ||
        !Delete(old))
        return false;
    long long freeKb = 0;
    if (!IsFolder(program) || !TFitxUtils::Disk_Free(program.c_str(), freeKb) ||
        double(freeKb) <= kRoomForBoth * double(packageKb))
        return false;
    // The mark comes before the renaming. The other way round, a device cut off between the two
    // would have no program in its place and nothing to tell Recover about the old one.
    if (WriteMark(program, kCopying, kept) && Rename(program, old)) return true;
    Delete(Mark(program));
    return false;
}

// Serves a reinstallation that couldn't set the old program aside. Capitals don't matter in the
// comparison, so a folder "MAPS" is spared for the kept name "maps".
void Installation::EmptyProgram(const DevicePath& program, const DevicePaths& kept) const {
    for (const std::string& name : NamesIn(program)) {
        const auto same = [&](std::string_view other) { return Capitals(other) == Capitals(name); };
        if (!same(DeviceIdentity::kFile) && std::ranges::none_of(kept, same) &&
            std::ranges::none_of(kUserFiles, same))
            Delete(program + "/" + name);
    }
}

bool Installation::ManageBackupCopyApp(const DevicePath& program, const DevicePath& userFiles, DString& error,
                                       TMonitorProc* monitor) const {
    const DevicePath target = device.Is("Mostel") ? VolumeRoot(VolumeOf(program)) : program;
    // The package replaces none of the user's files that are in place.
    const DevicePath ownInPackage = Below(Software(), device.prg_dir.substr(target.size()));
    // "temp" is left in the package although it is among the user's names, because
    // ExtraInstallation still takes its files from there.
    for (const char* name : kUserFiles)
        if (name != kStaging) DropExisting(Below(ownInPackage, name), Below(device.prg_dir, name));
    // A user folder that contains the program is left out here. Otherwise the old program's files
    // would count as the user's, and their new versions would be dropped from the package.
    for (const DevicePath& folder : device.UserFolders())
        if (LiesIn(folder, target) && !LiesIn(program, folder))
            DropExisting(Below(Software(), folder.substr(target.size())), folder);
    // Once the program is set aside, the device's identity file is in the old folder and has to be
    // copied back from there. In an installation in place it never leaves, and the package's own
    // is just dropped.
    const DevicePath identity =
        Below(IsBrokenOff(program) && program == device.prg_dir ? OldProgram(program) : device.prg_dir,
              DeviceIdentity::kFile);
    if (IsFile(identity)) Delete(Below(ownInPackage, DeviceIdentity::kFile));
    if (!CopyChecked(Software(), target, error, monitor)) return false;
    const DevicePath ownIdentity = Below(device.prg_dir, DeviceIdentity::kFile);
    return (!IsFile(identity) || identity == ownIdentity ||
            CopyChecked(identity, ownIdentity, error, monitor)) &&
           (userFiles.empty() || copy_user_files_monitor(userFiles, device.prg_dir, error, monitor));
}

bool Installation::Run(DString& error, TMonitorProc* monitor) {
    constexpr int kSteps = 6;
    const DevicePath program = device.ProgramFolder();
    // A program folder that is the root of a volume is refused, since setting it aside or emptying
    // it would take in everything else on that volume.
    if (NamesIn(Software()).empty() || program.empty() || VolumeOf(program).empty() ||
        program == VolumeRoot(VolumeOf(program)))
        return Fail(error, PtrIdiomaDef->DudazUZI[293]);  // "What the service offers is no software for..."
    TMonitorProc::Start(monitor, kSteps);
    DevicePath userFiles;
    // The backup comes before the first change to the device, so a failure here can simply return.
    if (!unattended && !BackUp(userFiles, error, monitor)) return false;

    const std::optional<DevicePaths> kept = KeptFolders(program);
    const bool setAside = !unattended && kept && ManageBackupDoBackup(program, *kept);
    if (!setAside && reinstall && kept) EmptyProgram(program, *kept);
    // Writing "moving" is the turning point. If the copy fails before it, Recover puts the old
    // program back; after it, the Recover below moves the user's folders. Without a mark both
    // calls do nothing.
    if (!ManageBackupCopyApp(program, userFiles, error, monitor) ||
        (setAside && !WriteMark(program, kMoving, *kept)))
        return Recover(program), false;
    // "The file %s can't be written."
    if (!Recover(program)) return Fail(error, Filled(PtrIdiomaDef->DudazUZI[51], {program}));
    // From here on the new program is in place, so failures are only logged or told in `notice`,
    // and Run still succeeds.
    ExtraInstallation();
    // This deletes the old folder and so has to wait until Recover has moved the user's folders
    // out of it.
    if (setAside) ManageBackupCopyToPC(OldProgram(program), monitor);
    return true;
}

void Installation::ExtraInstallation() const {
    constexpr int kWithExtras = 253, kWithIcons = 270;
    const bool tolvane = device.Is("Tolvane"), pelmira = device.identity.IsPelmira();
    if (version < kWithExtras || (!tolvane && !pelmira && !device.Is("Brisko"))) return;
    const DevicePath staging = Below(Below(package, "Druvel"), kStaging);
    const auto place = [&](const std::string& from, const DevicePath& folder, const char* name) {
        const DevicePath source = Below(staging, from), target = Below(folder, name);
        if (IsFile(source) && TFitxUtils::Copy_File(source.c_str(), target.c_str())) return true;
        RegistraComun(
            ("Update Druvel. ExtraInstallation() . Error Copy . src=" + source + " . dst=" + target).c_str());
        return false;
    };
    // A Pelmira product of another name has its own folder in the package: a product "X1" gives
    // "X1/Storage Card/" and "X1/SD/", while "Pelmira" itself gives no prefix.
    const std::string model =
        pelmira && device.identity.product != "Pelmira" ? device.identity.product + "/" : "";
    const std::string memory = tolvane   ? "Nand flash/"
                               : pelmira ? model + "Storage Card/"
                                         : "Brisko/",
                      card = model + "SD/";
    if (!tolvane) place("update.xml", Above(device.prg_dir), "update.xml");
    // Tolvane gets these from 253 on, the others from 270: version 260 on a Brisko brings
    // update.xml but no icon to the memory.
    if (tolvane || version >= kWithIcons)
        for (const char* name : {"Autorun.inf", "ico_Druvel.ico"})
            place(memory + name, Above(device.prg_dir), name);
    if (device.sd_dir.empty()) return;
    place(card + "Autorun.inf", Above(device.sd_dir), "Autorun.inf");
    // The general icon stands in when the one for the card can't be copied, under the same target
    // name. The first success ends the loop.
    for (const char* icon : {"ico_Druvel_SD.ico", "ico_Druvel.ico"})
        if (place(card + icon, Above(device.sd_dir), "ico_Druvel_SD.ico")) break;
}

// The old program is deleted only if no copy was wanted or the copy succeeded. After a failed copy
// it stays on the device, and the user gets a notice.
void Installation::ManageBackupCopyToPC(const DevicePath& old, TMonitorProc* monitor) {
    if (DString error;
        keepOldProgram && !CopyChecked(old, Below(BackupFolder(), LastName(old)), error, monitor))
        notice = PtrIdiomaDef->Menu[999];  // "The old program could not be copied to the..."
    // "The folder %s could not be deleted."
    else if (!Delete(old))
        notice = Filled(PtrIdiomaDef->Menu[1124], {old});
}

bool Installation::Update_SD_Version(DString& error, TMonitorProc* monitor) {
    const DevicePath software = Below(package, "Druvel"),
                     target = device.Get_Device_Path(device.updateSource);
    DevicePaths precious = device.UserFolders();
    precious.push_back(device.prg_dir);
    // Asks in both directions, because the target is deleted whole: it may neither contain a
    // folder of the user or the program, nor lie within one.
    const auto touched = [&](const DevicePath& folder) {
        return LiesIn(folder, target) || LiesIn(target, folder);
    };
    if (NamesIn(software).empty() || target.empty() || std::ranges::any_of(precious, touched) ||
        !Delete(target))
        return false;
    TMonitorProc::Start(monitor, 1);
    if (CopyChecked(software, target, error, monitor)) return true;
    Delete(target);  // the unit would install half a program
    return false;
}
