/*
 * Lets an elevation model's index entry act for the real model in the data tree: it opens the
 * model, finds it when something else has opened it, and passes a close on to it.
 */
#include "mapindex/index/TDemIndex.h"

#include "elements/FindOpenFile.h"
#include "files/Warning_VarnoGPS.h"
#include "mapindex/index/TChartIndex.h"

TDemIndex::TDemIndex() {
    bits.tipo = OBJ_IndexedMap;
    bits.visible = false;
}

bool TDemIndex::Load() {
    constexpr int kLinkWarning = 24005;
    if (loaded) {
        Warning_VarnoGPS(kLinkWarning, "TDemIndex::Load elemL!=NULL", 1);
        return true;
    }
    const RefElemento self = this;  // a scan may drop it meanwhile
    TStringNomFitx file = nombre;
    TElementoGPS* opened = padre ? GetMain()->LoadElement(file, nullptr, nullptr, this) : nullptr;
    // The entry is written to only while it still exists; the answer comes from `opened`, a local
    // that outlives it.
    if (self) loaded = opened, bits.visible = false;
    return opened != nullptr;
}

TElementoGPS* TDemIndex::Opened() const {
    if (TElementoGPS* own = loaded) return own;
    return FindOpenFile(padre, nombre);
}

bool TDemIndex::UnLoad() {
    if (TElementoGPS* open = Opened()) return open->UnLoad();
    bits.visible = false;
    return true;
}

int TDemIndex::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    return SetMenuPopupIndex(menu, flags, *this);
}
