/*
 * Finds 3D objects by file name in a list that also remembers failures, and takes flat pictures
 * from them. A request scans the list, then reads the named file, and last looks below the symbols
 * folder for the same name. FlatIcon uses that same lookup and passes the object's picture on to
 * CacheBMP, so Config and CacheBMP must exist by then.
 */
#include "dem3d/objects/TCache3DI.h"

#include <algorithm>

#include "dem3d/objects/TObjeto3D.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/folders/TFitxUtils.h"
#include "settings/TConfig.h"

TCache3DI Cache3DI;

namespace {

std::unique_ptr<TObjeto3D> Read(const TStringNomFitx& file) {
    auto object = std::make_unique<TObjeto3D>();
    if (DString ignored; !object->Lee(file, ignored)) return nullptr;
    return object;
}

std::unique_ptr<TObjeto3D> ReadAmongSymbols(const TStringNomFitx& file) {
    TStringNomFitx folder = "3D", found;
    folder.Set_Path_ExeD("symbols");
    return Busca_Archivo_Carpetas(DString(folder) << "/", file.nom_fitx_ext(), found) ? Read(found) : nullptr;
}

}  // namespace

// Defined here, where TObjeto3D is complete, because the vector's unique_ptr must be able to
// delete it.
TCache3DI::TCache3DI() = default;
TCache3DI::~TCache3DI() = default;

TObjeto3D* TCache3DI::Carga_DIB(const TStringNomFitx& file) {
    if (!file.strlen()) return nullptr;
    const auto known = std::ranges::find_if(entries_, [&](const TElemCache3DI& e) { return e.file == file; });
    if (known != entries_.end()) return known->object.get();
    std::unique_ptr<TObjeto3D> object = Read(file);
    // Stored under the name asked for, even when found elsewhere. Pointers already handed out
    // survive the vector's growth, since only the unique_ptrs move.
    entries_.push_back({file, object ? std::move(object) : ReadAmongSymbols(file)});
    return entries_.back().object.get();
}

TDibIG* TCache3DI::FlatIcon(const TStringNomFitx& file) {
    TObjeto3D* object = Carga_DIB(file);
    if (!object) object = Carga_DIB(Config->TiempoReal.Nom_3DIcon_MovingMap_Anim.c_str());
    const TDibIGyMask* icon = object ? object->GetIcon2D() : nullptr;
    // The symbols' own cache also knows what the user reads beside it.
    return icon ? CacheBMP->Carga_DIB_TDibIG(icon->nom_fitx, *icon) : nullptr;
}

void TCache3DI::IncreInfoEstado(TEstadoTexturas& state) const {
    for (const TElemCache3DI& entry : entries_)
        if (entry.object) entry.object->IncreInfoEstado(state);
}
