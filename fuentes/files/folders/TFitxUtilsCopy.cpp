/*
 * Deletes, copies and moves files and folders, on the disk and on an FTP server, and hands out
 * disk copies of what lies in archives. Copy is the way for one file: the folder copies list the
 * tree first and then call it file by file, and Move_File falls back on it where a rename won't
 * do. IsFtp tells on which side a name lies, and DiskPath makes a disk name fit for system calls.
 * A failure comes back as false, with its reason appended to the caller's error where there is
 * one. Sources are deleted last, once their copy has succeeded.
 */
#include <unistd.h>
#include <cerrno>
#include <filesystem>

#include "base/System.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "files/TFicheroZKV.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/io/Belongings.h"
#include "files/io/DiskPath.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "files/translations/Told.h"

// Copying, moving and deleting files and folders.

namespace fs = std::filesystem;
using Nom = TStringNomFitx;

static bool IsFtp(const Nom& f, DString* remote = nullptr) {
    return TFicheroZKV_FTP::SmellFTPPath_ZKV(f, remote);
}

static const char* Cancelled() { return Told("Operation canceled"); }

// The comma operator makes the result false whatever the appending yields, so a caller can add the
// reason and fail in a single return.
static bool Refuse(DString& error, const char* why, const char* name) {
    return error << Told(why) << " " << name, false;
}

// Deleting

bool TFitxUtils::Remove_Directory(const Nom& folder) {
    // rmdir takes an empty folder and fails on one with content, which stays whole. Borra_Carpeta
    // empties a folder first.
    DString remote, error;
    if (IsFtp(folder, &remote)) return FtpTurn()->DeleteDir(remote, error);
    return rmdir(DiskPath(folder).c_str()) == 0;
}

// unlink removes a symbolic link itself and leaves the file it points to. A file that isn't there
// gives false.
bool TFitxUtils::Delete_File(const Nom& f) {
    DString remote, error;
    if (IsFtp(f, &remote)) return FtpTurn().Delete(remote, error);
    return unlink(DiskPath(f).c_str()) == 0;
}

bool TFitxUtils::Delete_Files(const Nom& pattern) {
    // Neither a folder's name nor an empty one asks for all that is there.
    if (pattern.strlen() == 0 || Verifica_Existencia_Carpeta(pattern)) return false;
    // `has` makes a pattern without matches a failure. Delete_File stands before `&& ok`, so one
    // file that can't be deleted doesn't keep the later ones from being tried.
    bool has = false, ok = true;
    for (TIteradorFitx it(pattern); it.Siguiente();)
        if (!it.IsFolder) has = true, ok = Delete_File(it) && ok;
    return has && ok;
}

// Works depth first, as a folder can go only when it is empty. The first failure or a cancel ends
// it, and what was deleted until then stays deleted.
static bool DeleteOnDisk(const fs::path& folder, DString& error, TMonitorProc* monitor) {
    std::error_code ec;
    for (fs::directory_iterator it(folder, ec); !ec && it != fs::directory_iterator(); it.increment(ec)) {
        if (TMonitorProc::HayStop(monitor)) return error << Cancelled(), false;
        // The loop ends on `ec`, so what happens to a single entry is kept apart from the state of
        // the listing.
        std::error_code itsOwn;
        // symlink_status doesn't follow links: a link to a folder is removed as a link, and the
        // content of that folder isn't touched.
        if (it->symlink_status(itsOwn).type() == fs::file_type::directory) {
            if (!DeleteOnDisk(it->path(), error, monitor)) return false;
        } else if (!fs::remove(it->path(), itsOwn)) {
            return Refuse(error, "Can't delete", it->path().c_str());
        }
        TMonitorProc::Incre(monitor);
    }
    // An error while listing skips the removal and is reported for the folder, together with a
    // removal that failed.
    if (!ec) fs::remove(folder, ec);
    if (ec) Refuse(error, "Can't delete", folder.c_str());
    return !ec;
}

static bool DeleteByFtp(const Nom& folder, DString& error, TMonitorProc* monitor) {
    VectorS<DString> names;
    // The turn is a temporary that ends with this condition, so none is held while the calls below
    // take their own.
    if (!FtpTurn(monitor).Lista(folder, names)) return Refuse(error, "Unknown path", folder);
    for (const DString& n : names) {
        if (TMonitorProc::HayStop(monitor)) return error << Cancelled(), false;
        // A folder is listed with a leading "/": "/DCIM" gives isFolder true and, with one
        // character skipped, the name "DCIM".
        const bool isFolder = n[0] == '/';
        const DString name = n.c_str() + isFolder;
        // "." and ".." would lead the recursion back into this folder or up into its parent.
        if (name == "" || name == "." || name == "..") continue;
        const Nom f = Nom(folder) << name;
        if (isFolder ? !DeleteByFtp(f, error, monitor) : !TFitxUtils::Delete_File(f)) return false;
    }
    return TFitxUtils::Remove_Directory(folder);
}

bool TFitxUtils::Borra_Carpeta(const Nom& folder, DString& error, TMonitorProc* monitor) {
    if (IsFtp(folder)) return DeleteByFtp(folder, error, monitor);
    // A final "/" makes the system follow a link, so it has to go before the test for one below.
    // The root keeps its single "/" and is refused later.
    std::string path = DiskPath(folder);
    while (path.size() > 1 && path.back() == '/') path.pop_back();
    std::error_code ec;
    // Where the folder is a link, the link goes and the folder behind it stays.
    if (fs::is_symlink(path, ec)) return fs::remove(path, ec);
    if (path == "/" || !fs::is_directory(path, ec)) return Refuse(error, "Unknown path", folder);
    return DeleteOnDisk(path, error, monitor);
}

bool TFitxUtils::Borra_Carpeta(const Nom& folder) {
    DString error;
    return Borra_Carpeta(folder, error, nullptr);
}

// Copying

// One on a device is on its disk before it counts: the cable is pulled next.
static bool CopyData(const Nom& from, const Nom& to, DString& error, TMonitorProc* monitor) {
    const bool onDevice = !IsFtp(to) && VolumeOfPath(DiskPath(to).c_str()).strlen();
    TFicheroZKV source, target;
    if (!source.Abre(from, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, nullptr, monitor))
        return Refuse(error, "Can't open file to read", from);
    if (!target.Abre(to,
                     TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | (onDevice ? TFicheroZKV::MF_Safe : 0)))
        return Refuse(error, "Can't open file to write", to);
    const bool ok = source.CopyFileData(target, source.FileSize64(), monitor);
    DString reason;
    // The target is closed after a failed copy too, and is told so by `ok`. After a good one the
    // close itself can still fail, which counts as a failed copy.
    if (!target.CierraEx(ok, &reason) || !ok) {
        // A cancel replaces the reason given by the close. The general text is for the case that
        // nobody gave one.
        if (TMonitorProc::HayStop(monitor)) reason = Cancelled();
        if (!reason.strlen()) reason.Dsprintf(Told("Error copying %s to %s"), from.c_str(), to.c_str());
        return error << reason, false;
    }
    std::error_code ec;  // a copy keeps the date
    // The date is an extra: errors in reading or setting it land in `ec` and don't make the copy
    // fail.
    const auto date = fs::last_write_time(DiskPath(from), ec);
    if (!ec) fs::last_write_time(DiskPath(to), date, ec);
    return true;
}

// Chooses between three ways: an upload, a download, and CopyData for the rest. The rest includes
// server to server, and a source that is found by Verifica_Existencia_Archivo but not at its disk
// path.
bool TFitxUtils::Copy(const Nom& from, const Nom& to, DString& error, bool overwrite, TMonitorProc* monitor) {
    if (!Verifica_Existencia_Archivo(from)) return Refuse(error, "File not found", from);
    // A target that may not be overwritten counts as done, so the copy of a folder goes on with
    // its next file.
    if (!overwrite && Verifica_Existencia_Archivo(to)) return true;
    if (TMonitorProc::HayStop(monitor)) return error << Cancelled(), false;
    DString remote;
    TMonitorProc::Start(monitor, 100);
    if (IsFtp(to, &remote) && !IsFtp(from) && fs::exists(DiskPath(from))) {
        FtpTurn turn(monitor, 100);
        return turn->Envia_Archivo(Nom(DiskPath(from).c_str()), remote, error, turn.Monitor(), false);
    }
    if (IsFtp(from, &remote) && !IsFtp(to)) {
        // The download goes to a name of its own, such as "a.gpx.$$$", and takes the real one when
        // it is complete. A broken transfer thus leaves a former target as it was.
        Nom partial = Nom(DiskPath(to).c_str());
        partial.Texto() << ".$$$";
        FtpTurn turn(monitor, 100);
        const bool ok =
            turn->Descarga_Archivo(remote, partial, error, turn.Monitor(), nullptr) && Move_File(partial, to);
        // Also reached when the download succeeded but the rename didn't.
        if (!ok) Delete_File(partial);
        return ok;
    }
    return CopyData(from, to, error, monitor);
}

bool TFitxUtils::CopyFileEx_ZKV(const Nom& from, const Nom& to, TMonitorProc* monitor, DString& error) {
    return Copy(from, to, error, true, monitor);
}

// The unnamed flag has no effect: an existing target is overwritten whatever is passed.
bool TFitxUtils::Copy_File(const Nom& from, const Nom& to, bool) {
    DString error;
    return Copy(from, to, error, true);
}

bool TFitxUtils::Backup_File(const Nom& from, const Nom& copy) {
    // Equal size is taken as an up-to-date copy; the contents aren't compared.
    if (Verifica_Existencia_Archivo(copy) && Tamanyo_Archivo_b(copy) == Tamanyo_Archivo_b(from)) return true;
    return Copy_File(from, copy);
}

// Shows "%s" of the format as this name.
static void Reveal(DStringMPcs& text, const char* format, const Nom& name) {
    // The name is put in by replacement, not by printf, so a "%" in a file name does no harm.
    DString t = format;
    t.Sustituye("%s", name.c_str());
    text = t;
}

// Whether `to` lies in `from` or is the same folder.
static bool IsInsideItself(const Nom& from, const Nom& to) {
    // weakly_canonical resolves links and "..", and accepts a path whose end doesn't exist yet.
    // The comparison goes by path parts: "/maps/es/old" lies in "/maps/es", but "/maps/esp"
    // doesn't, though its text begins alike.
    std::error_code ec;
    const fs::path outside = fs::weakly_canonical(DiskPath(from), ec),
                   inside = fs::weakly_canonical(DiskPath(to), ec);
    return !ec &&
           std::mismatch(outside.begin(), outside.end(), inside.begin(), inside.end()).first == outside.end();
}

static bool CopyTree(const Nom& from, const Nom& to, DString& error, bool overwrite, TMonitorProc* monitor,
                     const char* fileFormat, const char* pattern) {
    // The tree is listed in full before its first entry is copied. That gives the monitor its
    // total, and a cancel or an unreadable folder ends the work before any of them is written.
    std::vector<std::pair<Nom, bool>> all;
    const auto note = [&](const Nom& f, bool isFolder) {
        // The pattern chooses among files. Folders are noted regardless, so they are made in the
        // target even if no file in them matches.
        if (isFolder || !pattern || MatchesPattern(f.nom_fitx_ext(), pattern)) all.emplace_back(f, isFolder);
        // True ends the walk, so a cancel takes effect during the listing.
        return TMonitorProc::HayStop(monitor);
    };
    Nom unreadable;
    WalkFolder(from, true, true, note, &unreadable);
    if (TMonitorProc::HayStop(monitor)) return error << Cancelled(), false;
    if (unreadable.strlen() > 0) return Refuse(error, "Can't read folder", unreadable);
    TMonitorProc::Start(monitor, static_cast<int>(all.size()));
    // Joining a one-letter name counts the separator in: "/maps" becomes "/maps/x", 7 - 1 = 6, and
    // "/maps/es/a.map" from position 6 on is "es/a.map".
    const int common = (Nom(from) << "x").strlen() - 1;
    for (const auto& [f, isFolder] : all) {
        const Nom target = Nom(to) << f.c_str() + common;
        if (monitor && fileFormat) Reveal(monitor->Detail, fileFormat, f);
        TMonitorProcHijo child(monitor, 1);
        // The walk notes a folder before its content, so it is made before the files that go into
        // it.
        if (isFolder && !TFitxUtils::Crea_Carpeta(target)) return Refuse(error, "Can't create path", target);
        if (!isFolder && !TFitxUtils::Copy(f, target, error, overwrite, monitor ? &child : nullptr))
            return false;
        // Copy answers true for an existing file without looking at the monitor, so a cancel is
        // checked here as well.
        if (TMonitorProc::HayStop(monitor)) return error << Cancelled(), false;
    }
    return true;
}

bool TFitxUtils::Copy_Carpeta(const Nom& from, const Nom& to, DString& error, bool overwrite,
                              TMonitorProc* monitor, const char* fileFormat, const char* headerFormat) {
    // Both folders must exist, and the content of `from` goes straight into `to`, not into a
    // sub-folder named after it. XCopy makes its target folder itself.
    for (const Nom& folder : {from, to})
        if (!Verifica_Existencia_Carpeta(folder)) return Refuse(error, "Unknown path", folder);
    if (!IsFtp(from) && !IsFtp(to) && IsInsideItself(from, to))
        return Refuse(error, "Can't copy a folder into itself", to);
    if (monitor && headerFormat) Reveal(monitor->Process, headerFormat, from);
    const bool ok = CopyTree(from, to, error, overwrite, monitor, fileFormat, nullptr);
    if (monitor && fileFormat) monitor->Detail = "";
    return ok;
}

bool TFitxUtils::XCopy(const Nom& from, const Nom& to, DString& error, bool overwrite, TMonitorProc* monitor,
                       const char* pattern) {
    // A single file goes into `to` under its own name if that is a folder; otherwise `to` is its
    // new name. The pattern isn't applied to it.
    if (Verifica_Existencia_Archivo(from))
        return Copy(from, Verifica_Existencia_Carpeta(to) ? Nom(to) << from.nom_fitx_ext() : to, error,
                    overwrite, monitor);
    if (!Verifica_Existencia_Carpeta(from)) return Refuse(error, "Unknown path", from);
    if (!IsFtp(from) && !IsFtp(to) && IsInsideItself(from, to))
        return Refuse(error, "Can't copy a folder into itself", to);
    // Made after the test above, so a refused copy leaves no new folder behind.
    if (!Crea_Carpeta(to)) return Refuse(error, "Can't create path", to);
    // For MatchesPattern "*.*" demands a dot, which would leave out a file such as "README". Here
    // it means all, as an empty pattern does.
    if (pattern && (!*pattern || std::strcmp(pattern, "*.*") == 0)) pattern = nullptr;
    return CopyTree(from, to, error, overwrite, monitor, nullptr, pattern);
}

// Moving

bool TFitxUtils::Move_File(const Nom& from, const Nom& to) {
    // Tries a rename first, which moves no data. Copying and then deleting is for moves between
    // disk and server, between file systems, or where the server didn't rename.
    DString source, target;
    const bool isOnPhone = IsFtp(from, &source), goesToPhone = IsFtp(to, &target);
    const bool ftp = isOnPhone || goesToPhone;
    if (isOnPhone && goesToPhone) {
        if (source.View() == target.View() || FtpTurn().Rename(source, target)) return true;
        // Its copy would be the file itself; on many phones also under a name with other capitals.
        if (source.Strcmpi(target) == 0) return false;
    }
    if (!ftp) {
        if (rename(DiskPath(from).c_str(), DiskPath(to).c_str()) == 0) return true;
        // EXDEV means that the two names lie on different file systems, which a copy can bridge.
        // Any other error ends the move with the source in place.
        if (errno != EXDEV) return false;
        // One file can be reached under two mounts. Copying it would write it onto itself, and the
        // delete below would then remove the only one.
        if (std::error_code ec; fs::equivalent(DiskPath(from), DiskPath(to), ec)) return true;
        DString line("TFitxUtils::Move_File Error EXDEV (hay que copiar) src <");
        RegistraComun(line << from << "> dst <" << to << ">");
    }
    DString error;
    if (Verifica_Existencia_Carpeta(from)) return XCopy(from, to, error, true) && Borra_Carpeta(from);
    // The source is given up only for a target of the same size.
    if (!Copy(from, to, error, true) || Tamanyo_Archivo_b(from) != Tamanyo_Archivo_b(to)) return false;
    // Has to come before the delete, while both files are there.
    if (!ftp) TakeBelongings(DiskPath(from), DiskPath(to));
    return Delete_File(from);
}

// Copies out of archives: "extr_", a hash of the full name, "_" and the file's name.

bool TFitxUtils::ExtractFile(Nom& name, const char* folder) {
    // `name` is question and answer: what is on the server or the disk keeps its name, and an
    // entry of an archive gets that of its copy in `folder`.
    std::error_code ec;
    if (IsFtp(name) || fs::exists(DiskPath(name), ec)) return Verifica_Existencia_Archivo(name);
    Nom file;
    ArchiveEntry entry;
    if (!vMultipleFiles.Busca(name, file, entry)) return false;
    // The hash of the full name keeps entries apart that share a file name in different archives
    // or folders. It is cut to 32 bits, so the prefix has 5 + 8 + 1 = 14 characters and fits.
    char prefix[24];
    std::snprintf(prefix, sizeof prefix, "extr_%08x_",
                  static_cast<unsigned>(std::hash<std::string>()(name.c_str())));
    const Nom copy = Nom(folder) << (DString(prefix) << name.nom_fitx_ext());
    const fs::path old = copy.c_str();
    // An earlier copy serves again if it has the entry's size and is newer than the archive. Once
    // the archive is replaced by a later one, the entry is extracted anew.
    const bool isUsable = fs::exists(old, ec) &&
                          static_cast<long long>(fs::file_size(old, ec)) == entry.Tamanyo &&
                          fs::last_write_time(old, ec) > fs::last_write_time(file.c_str(), ec);
    DString error;
    if (!isUsable && !(Crea_Carpeta(Nom(folder)) && vMultipleFiles.Extract(name, copy, error))) return false;
    name = copy;
    return true;
}

void TFitxUtils::EmptyExtractedFiles(const char* folder) {
    // The eight "?" stand for the eight hex digits that ExtractFile writes, so files with other
    // names in the folder are left alone.
    for (TIteradorFitx it(Nom(folder) << "extr_????????_*"); it.Siguiente();)
        if (!it.IsFolder) Delete_File(it);
}
