#pragma once
#include "elements/TElementoGPS_Singleton.h"
#include "elements/attachments/TContenedor.h"
#include "elements/lifetime/ElementLinks.h"

// The files attached to an element, shown by panels as an element with a field for each, ten at most: a name
// that is typed attaches, replaces or, when it is cleared, removes a file.
//
// Each field of a window has one, shown for one container after the other (StandIns). It shows nothing once
// the element is gone.
class TContenedorManager : public TElementoGPS_Singleton {
public:
    static TContenedorManager* GetGlobalContenedorManager(TElementoGPS* parent, bool editable);
    static TContenedorManager* GetGlobalContenedorManager2();  // shows `own`, and changes nothing

    void SetContenedor(bool editable) { editable_ = editable; }
    void AddFile(const TStringNomFitx& name, bool alreadyRun);

    TContenedor own{nullptr};

    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString& error) override;
    bool Campo_Global_Editable(TEnumCampo) const override { return editable_; }
    bool PropiedadDeleteable(TEnumCampo field) override { return File(field); }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;
    bool PropsGotoParentOk() override { return GetPadre(); }
    TElementoGPS* GetPadre() override;
    int PuedeEmpilarPropUndo(TEnumCampo) override { return 3; }

private:
    TContenedorManager() = default;
    TContenedor* Contenedor(bool create = false);  // null: the element has none
    TFitxCont* File(TEnumCampo field);

    ElementNumber owner_ = 0;
    bool loose_ = false;  // shows `own`
    bool editable_ = false;
};
