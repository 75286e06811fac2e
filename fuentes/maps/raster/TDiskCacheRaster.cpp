/*
 * Keeps downloaded map tiles on disk, each as an image file and a small text note that share a
 * name; the note holds the original extension and a mark of the source. NewFile takes in a tile
 * and ReadFile finds it again by viewer, level and position, while Keep moves it to a folder of
 * its own, outside the size budget. The space used and the oldest files are known from a walk
 * through the folder and updated between walks. Methods that change the files hold `crit_disco`,
 * which is locked again by nested calls and so must allow that to the same thread.
 */
#include "maps/raster/TDiskCacheRaster.h"

#include <filesystem>

#include "base/TMonitorProc.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/io/DiskPath.h"
#include "settings/TConfig.h"

TDiskCacheRaster& DiskCacheRaster = *new TDiskCacheRaster;  // never destroyed: readers may outlive main

namespace {

constexpr double kMaxAgeSeconds = 30 * 24 * 3600;
constexpr size_t kOldestRemembered = 100, kDeletedAtOnce = 11;
constexpr char kNoteExtension[] = "extt", kImageExtension[] = "exti", kMissingExtension[] = "xxxx";

TStringNomFitx Folder() { return Config->Directorios.CacheWebMaps.d_str(); }

TStringNomFitx WithExtension(TStringNomFitx name, const char* extension) {
    name.Cambia_Ext(extension);
    return name;
}

// Viewer "map", level 3, x 12 and y 7 give "map-3-12-7.extt" in the cache folder.
TStringNomFitx NoteName(const TStringNomFitx& viewerName, int level, int x, int y) {
    DString bare = viewerName.nom_fitx_sinext();
    bare << "-" << level << "-" << x << "-" << y << "." << kNoteExtension;
    TStringNomFitx name = Folder();
    name << bare;
    return name;
}

TStringNomFitx KeptFolder() {
    TStringNomFitx folder = Folder();
    folder.Set_Final_Slash();
    folder << "kept/";
    return folder;
}

// The mark goes in front as eight hexadecimal digits, so kept tiles of sources that share a viewer
// name but not a mark can lie side by side.
TStringNomFitx KeptName(const TStringNomFitx& note, unsigned sourceMark) {
    TStringNomFitx name = KeptFolder();
    name << DString().Dsprintf("%08x-%s", sourceMark, note.nom_fitx_ext().c_str());
    return name;
}

// Decides what the walks may delete, so other files in the folder are left alone. Three groups of
// a dash and digits are taken off the end: "map-3-12-7" passes, while "map-12-7" is down to "map"
// at the third round and fails.
bool IsTileFile(const TStringNomFitx& file) {
    if (!file.es_extension(kNoteExtension) && !file.es_extension(kImageExtension)) return false;
    const DString bare = file.nom_fitx_sinext();
    std::string_view name = bare.View();
    for (int number = 0; number < 3; number++) {
        const size_t dash = name.find_last_not_of("0123456789");
        if (dash == name.npos || dash + 1 == name.size() || name[dash] != '-') return false;
        name = name.substr(0, dash);
    }
    return true;
}

// False: cancelled.
template <class Visit>
bool EachTileFile(TStringNomFitx folder, TMonitorProc* monitor, Visit visit) {
    folder.Set_Final_Slash();
    for (TIteradorFitx file(folder, monitor); file.Siguiente();)
        if (!file.IsFolder && IsTileFile(file)) visit(static_cast<const TStringNomFitx&>(file));
    return !TMonitorProc::HayStop(monitor);
}

DString NoteText(const DString& extension, unsigned sourceMark) {
    DString text;
    return text.Dsprintf("%s;%08x", extension.c_str(), sourceMark);
}

// The extension that the note holds; empty unless it is a plain one, and the tile this source's. Notes
// without a mark come from earlier versions.
DString ReadNote(const TStringNomFitx& name, unsigned sourceMark) {
    TFicheroZKV file;
    DString note;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text) || !file.get_linea_CR(note)) return {};
    const DString extension = note.SubString(0, note.strchr(';'));
    // The extension becomes part of a file name and of the reading options, so nothing but letters
    // and digits is accepted.
    const bool plain = std::ranges::all_of(extension.View(), [](unsigned char c) { return std::isalnum(c); });
    const bool itsOwn = note.View().ends_with(';') || note == NoteText(extension, sourceMark);
    return plain && itsOwn ? extension : DString();
}

}  // namespace

// The mark is a checksum of the definition's content, not of its name, so that tiles stored for
// another definition under the same name can be told apart.
unsigned TDiskCacheRaster::SourceMark(const TStringNomFitx& viewerName) {
    constexpr long long kTelling = 1 << 16;  // bytes: definitions are shorter
    unsigned mark = 0;
    viewerName.FileCrc32(mark, FCA_Compute, nullptr, 0,
                         std::min(TFitxUtils::Tamanyo_Archivo_b(viewerName), kTelling));
    return mark;
}

bool TDiskCacheRaster::ReadFile(const TStringNomFitx& viewerName, unsigned sourceMark, int level, int x,
                                int y, TDibIGformat& image, TStringNomFitx& cacheName,
                                int viewerHeight) const {
    const TStringNomFitx note = NoteName(viewerName, level, x, y);
    // The kept copy is tried first. If neither can be read, `cacheName` ends as the ordinary name
    // with the extension that stands for a missing tile.
    for (const TStringNomFitx& name : {KeptName(note, sourceMark), note}) {
        cacheName = name;
        const DString extension = ReadNote(name, sourceMark);
        DString error, options;
        // The stored image has a neutral extension, so its format has to be told from the note.
        // The second attempt looks for a file that still has its original extension.
        options << "/ftype=" << extension;
        if (extension.strlen() && (image.Lee(WithExtension(name, kImageExtension), error, nullptr, options) ||
                                   image.Lee(WithExtension(name, extension), error))) {
            image.SetYDirection(viewerHeight > 0);
            return true;
        }
    }
    cacheName.Cambia_Ext(kMissingExtension);
    return false;
}

bool TDiskCacheRaster::HayFile(const TStringNomFitx& viewerName, int level, int x, int y) const {
    return TFitxUtils::Verifica_Existencia_Archivo(NoteName(viewerName, level, x, y));
}

void TDiskCacheRaster::NewFile(const TStringNomFitx& stored, unsigned sourceMark, TMonitorProc* monitor) {
    const std::lock_guard lock(crit_disco);
    // Measured before the move: under its original extension the new file isn't taken for a tile
    // yet. Afterwards it would be counted by the walk and again below.
    if (medir) Mide_Tamanyo_Cache_Ocupado(monitor);
    const long long size = TFitxUtils::Tamanyo_Archivo_b(stored);
    if (size <= 0 || !TFitxUtils::Move_File(stored, WithExtension(stored, kImageExtension))) return;
    kb_ocupados += size / 1024;

    // The note is written after the image is in place, since ReadFile goes by the note and would
    // otherwise find a tile without its image.
    TFicheroZKV note;
    if (note.Abre(WithExtension(stored, kNoteExtension),
                  TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_WithoutBom)) {
        note.fprintf("%s", NoteText(stored.extension(), sourceMark).c_str());
        note.CierraEx();
    }
    KeepWithinBudget(monitor);
}

bool TDiskCacheRaster::Keep(const TStringNomFitx& viewerName, unsigned sourceMark, int level, int x, int y) {
    const TStringNomFitx note = NoteName(viewerName, level, x, y),
                         image = WithExtension(note, kImageExtension);
    const TStringNomFitx kept = KeptName(note, sourceMark), keptImage = WithExtension(kept, kImageExtension);
    const std::lock_guard lock(crit_disco);
    // A tile that is already kept, with a note that fits and an image that isn't empty, only gets
    // a new date. Otherwise the image is moved before the note, so that a kept note doesn't appear
    // ahead of its image.
    if (!ReadNote(kept, sourceMark).strlen() || !TFitxUtils::Tamanyo_Archivo_b(keptImage)) {
        const long long size = TFitxUtils::Tamanyo_Archivo_b(image);
        if (!ReadNote(note, sourceMark).strlen() || !TFitxUtils::Crea_Carpeta(KeptFolder()) ||
            !TFitxUtils::Move_File(image, keptImage) || !TFitxUtils::Move_File(note, kept))
            return false;
        // Kept files don't count towards the budget. They also leave `oldest_`, or
        // KeepWithinBudget would later subtract their size a second time.
        kb_ocupados -= size / 1024;
        std::erase_if(oldest_, [&](const auto& file) { return file.fitx == image || file.fitx == note; });
    }
    for (const TStringNomFitx& file : {kept, keptImage}) {  // its 30 days begin now
        std::error_code failed;
        std::filesystem::last_write_time(DiskPath(file), std::filesystem::file_time_type::clock::now(),
                                         failed);
    }
    return true;
}

void TDiskCacheRaster::KeepWithinBudget(TMonitorProc* monitor) {
    if (kb_ocupados / 1024 <= Config->Directorios.MaxCacheWebMaps) return;
    // With too few files remembered, this call only measures again, which refills the list;
    // deleting is left to a later call. A full list of 100 lasts for nine rounds of 11.
    if (oldest_.size() < kDeletedAtOnce) return Mide_Tamanyo_Cache_Ocupado(monitor);
    for (size_t i = 0; i < kDeletedAtOnce; i++) {
        // Entries are single files, so an image and its note may go in different rounds. ReadFile
        // treats the half that is left as a missing tile.
        TFitxUtils::Delete_File(oldest_.front().fitx);
        kb_ocupados -= oldest_.front().tamanyo / 1024;
        oldest_.pop_front();
    }
}

void TDiskCacheRaster::Mide_Tamanyo_Cache_Ocupado(TMonitorProc* monitor) {
    const std::lock_guard lock(crit_disco);
    kb_ocupados = 0;
    oldest_.clear();
    TTempsUTC now;
    now.Set_Ahora();
    // False for a file whose date can't be read or that was too old and is now deleted. An old
    // file that can't be deleted stays, and is counted.
    const auto stays = [&](const TStringNomFitx& file, TTempsUTC& changed) {
        if (!TFitxUtils::Obten_Fecha(file, changed)) return false;
        return now - changed <= kMaxAgeSeconds || !TFitxUtils::Delete_File(file);
    };
    if (medir)  // once a run: a full cache is measured often
        EachTileFile(KeptFolder(), monitor, [&](const TStringNomFitx& file) {
            TTempsUTC changed;
            stays(file, changed);
        });
    // A cancelled walk leaves `medir` set, so the next NewFile measures again instead of relying
    // on a partial sum. The kept folder must come first, as its condition reads the old value.
    medir = !EachTileFile(Folder(), monitor, [&](const TStringNomFitx& file) {
        TTempsUTC changed;
        if (!stays(file, changed)) return;
        const TFileDateCacheRaster tile{file, changed.Segs1970(), TFitxUtils::Tamanyo_Archivo_b(file)};
        kb_ocupados += tile.tamanyo / 1024;
        // The list stays sorted by date, oldest in front. Beyond 100 entries the newest one drops
        // out, so whatever the order of the walk, the oldest files remain.
        oldest_.insert(std::ranges::lower_bound(oldest_, tile.fecha, {}, &TFileDateCacheRaster::fecha), tile);
        if (oldest_.size() > kOldestRemembered) oldest_.pop_back();
    });
}

void TDiskCacheRaster::Vacia_Disk_Cache() {
    const std::lock_guard lock(crit_disco);
    for (const TStringNomFitx& folder : {Folder(), KeptFolder()})
        EachTileFile(folder, nullptr, [](const TStringNomFitx& file) { TFitxUtils::Delete_File(file); });
    // Measuring again brings the sum and `oldest_` in line with what is really left, including
    // files that couldn't be deleted.
    Mide_Tamanyo_Cache_Ocupado(nullptr);
}
