#pragma once
#include "dem3d/grid/Tdem.h"
#include "elements/lifetime/RefElemento.h"

// An elevation model of the index: its header without its heights. It stands for the model in the data tree,
// where its tick opens and closes the real one.
//
// A worker may make one; once it is in an index it belongs to the main thread, but for its name.
class TDemIndex : public Tdem {
public:
    TDemIndex();

    bool Load() override;
    bool UnLoad() override;
    void DesvinculaLink(TElementoGPS*) override { loaded = nullptr; }
    bool Visible_Modificable() override { return true; }
    void Visible_Modificado() override { Opened() ? UnLoad() : Load(); }
    bool IsLoadChecked() const override { return Opened(); }
    bool IsVisible() override { return IsLoadChecked(); }
    bool CanShowCloseX() const override { return IsLoadChecked(); }
    bool EsSoloParaIndice() const { return true; }
    bool PermisoBorrarArchivo() override { return true; }
    void Nom__Elemento(DString& text) override { text = nombre.nom_fitx_ext(); }
    void Hint_Elemento(THintElementoParams& params) override { params.texto = nombre.nom_fitx_ext(); }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

    TElementoGPS* Opened() const;  // the model, whoever opened it

    RefElemento loaded;    // the model that was opened from it
    bool ignored = false;  // by automatic searches
};
