#include "maps/raster/TDiskCacheRaster.h"

#include "base/TMonitorProc.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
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

TStringNomFitx NoteName(const TStringNomFitx& viewerName, int level, int x, int y) {
    DString bare = viewerName.nom_fitx_sinext();
    bare << "-" << level << "-" << x << "-" << y << "." << kNoteExtension;
    TStringNomFitx name = Folder();
    name << bare;
    return name;
}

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
bool EachTileFile(TMonitorProc* monitor, Visit visit) {
    TStringNomFitx folder = Folder();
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
    const bool plain = std::ranges::all_of(extension.View(), [](unsigned char c) { return std::isalnum(c); });
    const bool itsOwn = note.View().ends_with(';') || note == NoteText(extension, sourceMark);
    return plain && itsOwn ? extension : DString();
}

}  // namespace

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
    cacheName = NoteName(viewerName, level, x, y);
    const DString extension = ReadNote(cacheName, sourceMark);
    DString error, options;
    options << "/ftype=" << extension;
    if (extension.strlen() &&
        (image.Lee(WithExtension(cacheName, kImageExtension), error, nullptr, options) ||
         image.Lee(WithExtension(cacheName, extension), error))) {
        image.SetYDirection(viewerHeight > 0);
        return true;
    }
    cacheName.Cambia_Ext(kMissingExtension);
    return false;
}

bool TDiskCacheRaster::HayFile(const TStringNomFitx& viewerName, int level, int x, int y) const {
    return TFitxUtils::Verifica_Existencia_Archivo(NoteName(viewerName, level, x, y));
}

void TDiskCacheRaster::NewFile(const TStringNomFitx& stored, unsigned sourceMark, TMonitorProc* monitor) {
    const std::lock_guard lock(crit_disco);
    if (medir) Mide_Tamanyo_Cache_Ocupado(monitor);
    const long long size = TFitxUtils::Tamanyo_Archivo_b(stored);
    if (size <= 0 || !TFitxUtils::Move_File(stored, WithExtension(stored, kImageExtension))) return;
    kb_ocupados += size / 1024;

    TFicheroZKV note;
    if (note.Abre(WithExtension(stored, kNoteExtension),
                  TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_WithoutBom)) {
        note.fprintf("%s", NoteText(stored.extension(), sourceMark).c_str());
        note.CierraEx();
    }
    KeepWithinBudget(monitor);
}

void TDiskCacheRaster::KeepWithinBudget(TMonitorProc* monitor) {
    if (kb_ocupados / 1024 <= Config->Directorios.MaxCacheWebMaps) return;
    if (oldest_.size() < kDeletedAtOnce) return Mide_Tamanyo_Cache_Ocupado(monitor);
    for (size_t i = 0; i < kDeletedAtOnce; i++) {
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
    medir = !EachTileFile(monitor, [&](const TStringNomFitx& file) {
        TTempsUTC changed;
        if (!TFitxUtils::Obten_Fecha(file, changed)) return;
        if (now - changed > kMaxAgeSeconds) return void(TFitxUtils::Delete_File(file));
        const TFileDateCacheRaster tile{file, changed.Segs1970(), TFitxUtils::Tamanyo_Archivo_b(file)};
        kb_ocupados += tile.tamanyo / 1024;
        oldest_.insert(std::ranges::lower_bound(oldest_, tile.fecha, {}, &TFileDateCacheRaster::fecha), tile);
        if (oldest_.size() > kOldestRemembered) oldest_.pop_back();
    });
}

void TDiskCacheRaster::Vacia_Disk_Cache() {
    const std::lock_guard lock(crit_disco);
    EachTileFile(nullptr, [](const TStringNomFitx& file) { TFitxUtils::Delete_File(file); });
    Mide_Tamanyo_Cache_Ocupado(nullptr);
}
