#pragma once
#include <string>

#include "elements/lifetime/RefElemento.h"
#include "geo/index/BoxIndex.h"
#include "maps/element/TMapa.h"

// A map of the index: its calibration without its content. It stands for the map in the data tree, where its
// tick opens and closes the real one, and it paints the map's frame.
//
// A worker may make one; once it is in an index it belongs to the main thread, but for its name, `fileDate`
// and `imageKey`, which never change.
class TChartIndex : public TMapa {
public:
    TChartIndex();

    void Settle();  // after its header or record is read: finds `box` and `imageKey`
    static std::string KeyOf(const TStringNomFitx& path);  // the same for all spellings of a path

    bool Load() override;
    bool UnLoad() override;
    void DesvinculaLink(TElementoGPS*) override { loaded = nullptr; }
    void Visible_Modificado() override { Opened() ? UnLoad() : Load(); }
    bool IsLoadChecked() const override { return Opened(); }
    bool IsVisible() override { return IsLoadChecked(); }
    bool CanShowCloseX() const override { return IsLoadChecked(); }
    bool EsSoloParaIndice() const override { return true; }
    bool PermisoBorrarArchivo() override { return true; }
    int PuedeCopiarCortarPegarBorrar() override { return 0; }
    bool TieneHijos() const override { return false; }
    void Pinta_Elemento(IDCcoord& idc, TParamsSubTDib*, TTElementoGPS_Sels* selection) override;
    void Hint_Elemento(THintElementoParams& params) override { params.texto = nombre.nom_fitx_ext(); }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

    TElementoGPS* Opened() const;  // the map, whoever opened it

    RefElemento loaded;    // the map that was opened from it
    IndexBox box;          // degrees; it holds the map with room to spare
    std::string imageKey;  // of its image's whole path; empty: it has none
};

// of a map or model
bool SetMenuPopupIndex(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, TElementoGPS& entry);
