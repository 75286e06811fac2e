/*
 * Keeps an index entry for a map file and links it to the element opened from it. Settle prepares
 * the entry for searching: it derives the image key, the backdrop flag and the box from the file
 * names and the extent, which must be filled in before. Load opens the file through the main
 * window and remembers the result; Opened also finds it if it was opened another way, and UnLoad
 * closes whichever Opened returns.
 */
#include "mapindex/index/TChartIndex.h"

#include "commands/Commands.h"
#include "elements/FindOpenFile.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"

namespace {
constexpr int kLinkWarning = 24004;
}

TChartIndex::TChartIndex() : TMapa(nullptr, OBJ_IndexedMap) { bits.visible = false; }

std::string TChartIndex::KeyOf(const TStringNomFitx& name) {
    // Only the file name is put in lower case, the folders keep theirs. "Maps/x/../A.PNG" becomes
    // "Maps/a.png".
    TStringNomFitx slashed = name;
    slashed.Arregla_dir_carac();
    DString bare = slashed.nom_fitx_ext();  // map files name their image in any letter case
    bare.A_Minusculas();
    slashed.Set_nom_fitx_ext(bare);
    return std::filesystem::path(slashed.c_str()).lexically_normal();
}

void TChartIndex::Settle() {
    // For edges that bend, and for another datum.
    constexpr double kMarginShare = 0.1, kLeastMargin = 0.02;
    // For maps without a usable extent: they turn up in each search by box, and the exact tests
    // decide.
    constexpr IndexBox kEverywhere{-360, -180, 360, 180};
    bits.visible = false;
    if (imageFile.strlen()) {
        TStringNomFitx path = imageFile;
        path.Set_Path_del_Fitx(nombre);
        imageKey = KeyOf(path);
    }
    backdrop = TStringNomFitx(nombre).Resta_Path(TStringNomFitx::Ret_Path_Exe());
    box = kEverywhere;
    if (TRectCoord extent; !worldMap && Incre_Extremos(extent) && extent.filled) {
        extent.Exporta_LatLon84(box.minX, box.minY, box.maxX, box.maxY);
        // A map of 2 by 1 degrees gets 0.02 + 0.2 = 0.22 degrees on all sides.
        const double margin =
            kLeastMargin + kMarginShare * std::max(box.maxX - box.minX, box.maxY - box.minY);
        box = {box.minX - margin, box.minY - margin, box.maxX + margin, box.maxY + margin};
        constexpr double kDateLine = 180;
        // Tested with the margin included: an east edge at 179.9 plus 0.22 already passes the date
        // line.
        if (!box.Valid() || box.minX < -kDateLine || box.maxX > kDateLine) box = kEverywhere;
    }
}

bool TChartIndex::Load() {
    if (loaded) {
        Warning_VarnoGPS(kLinkWarning, "TChartIndex::Load elemL!=NULL", 1);
        return true;
    }
    // After the loading, members may be touched only if this reference still holds. The result is
    // returned either way.
    const RefElemento self = this;  // a scan may replace it meanwhile
    TStringNomFitx file = nombre;
    TElementoGPS* opened = padre ? GetMain()->LoadElement(file, nullptr, nullptr, this) : nullptr;
    if (self) loaded = opened, bits.visible = false;
    return opened != nullptr;
}

TElementoGPS* TChartIndex::Opened() const {
    // The direct link goes first; the search by name finds a file that was opened without this
    // entry.
    if (TElementoGPS* own = loaded) return own;
    return FindOpenFile(padre, nombre);
}

bool TChartIndex::UnLoad() {
    if (TElementoGPS* open = Opened()) return open->UnLoad();
    // Nothing to close counts as success, with a warning.
    Warning_VarnoGPS(kLinkWarning, "TChartIndex::UpLoad elemL==NULL", 1);
    bits.visible = false;
    return true;
}

void TChartIndex::Pinta_Elemento(IDCcoord& idc, TParamsSubTDib*, TTElementoGPS_Sels* selection) {
    Pinta_Marcos(idc, selection ? int(selection->flags_pintar) : 0);
}

int TChartIndex::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    return SetMenuPopupIndex(menu, flags, *this);
}

bool SetMenuPopupIndex(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, TElementoGPS& entry) {
    if (flags & CME_OnlyElement) return false;
    // Outside the tree the menu stays short, and names the file because no selected node shows
    // which map is meant.
    if (!(flags & CME_Tree)) {
        menu.Anyade_Comanda(CMD_OpenThisMap, true,
                            DString(PtrIdiomaDef->Mapas[104])
                                << ": \"" << entry.nombre.nom_fitx_ext() << "\"");  // "Open map"
        menu.Anyade_Comanda(CMD_FramesOfMapZones);
        menu.Anyade_Comanda(CMD_FramesOfIndexedMaps);
        return true;
    }
    // Offered only if the index hangs directly below a device.
    if (TElementoGPS* index = entry.padre; index && index->padre && index->padre->Tipo() == OBJ_Device)
        menu.Anyade_Comanda(CMD_FindMapsOfThisFolder);
    menu.Anyade_Comanda(CMD_OpenThisMap, true);
    for (const TComandasVarnoGPS id : {CMD_ZoomToElement, CMD_Properties, CMD_ShowInFileBrowser})
        menu.Anyade_Comanda(id);
    TElementoGPS::Anyade_Command_Popup_SendTo(menu, &entry, OBJ_None);
    menu.Anyade_Comanda(CMD_DeleteFromDisk);
    return true;
}
