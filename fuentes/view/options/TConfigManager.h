#pragma once
#include <vector>

#include "elements/TElementoGPS.h"
#include "view/options/TCampoConfigBase.h"

class TItemXML;

// A page of the options: an element whose fields are settings, so that the data tree and the property panel
// show it like any other. The pages and their rows come from "options.vxml"; data/options.vxml tells how it
// is written.
//
// Rows and sub-pages may have a condition, such as "i2==3&&i4" or "S1". "i2" is the value of the page's
// second row, "I1" that of the row before this one; "s" and "S" compare texts. "0" hides, and what isn't
// understood shows. No blanks.
class TConfigManager : public TElementoGPS {
public:
    TConfigManager(TElementoGPS* parent, TVisor_VarnoGPS_Comun* view);
    ~TConfigManager() override;

    bool Lee_XML(const TItemXML& item);  // true
    void CreaCampoId();                  // the field under which its parent lists it

    TConfigManager* RetornaPaginaId(const DString& id);  // below this one; it becomes a top page. Or null.
    void SetSearchFilter(const DString& filter);         // in capitals, "": shows all
    void SetByDefault();
    void ReTranslate();

    TCampoConfigBase* BuscaProperty(TEnumCampo field) const;  // here or below, or null
    TCampoConfigBase* BuscaPropertyC(TEnumCampo field) const { return BuscaProperty(field); }
    bool EvaluaVisibleEx(const DString& condition, int pos);  // of the row at that place; -1: of a page
    const VectorP<TCampoConfigBase>& Rows() const { return rows_; }
    VectorP<TConfigManager>& Paginas() { return pages_; }
    const DString& Id() const { return id_; }

    void Nom__Elemento(DString& text) override;
    void Vacia() override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) override;
    TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo field) override;
    bool PropsGotoParentOk() override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool TieneHijos() const override { return pages_.Numero() > 0; }
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values) override;
    bool Get_DataField_List(TEnumCampo field, TstringConfig*& setting, TstringConfigRtng*& profile) override;
    TEnumTipoMagnitudes Magnitud_Campo(TEnumCampo field) const override;
    int GetComandaCampo(TEnumCampo field, DString& parameter) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    int PuedeEmpilarPropUndo(TEnumCampo) override { return 0; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;
    bool PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& background, TColorIG& ink, TEnumCampo field,
                        TValCampo* val, bool withText) override;
    bool PropiedadDeleteable(TEnumCampo field) override;
    void TeModifique(TeModifiqueParam*) override {}  // nothing to be saved

protected:
    TVisor_VarnoGPS_Comun* const view_;
    bool mayGoUp_ = true;  // the panel may go to the page above

private:
    bool EvaluaVisible(const DString& term, int pos);
    void ReadRow(const TItemXML& item);
    void Lee_Pagina(const TItemXML& item);

    // One entry of the page, in the order of the definitions: one of the two.
    struct Entry {
        TCampoConfigBase* fila;
        TConfigManager* page;
    };
    VectorP<TCampoConfigBase> rows_{10, 10};
    VectorP<TConfigManager> pages_{10, 10};
    std::vector<Entry> order_;
    DString id_;
    int icon_ = -1;  // among the elements'
    DString name_;   // before its translation
    DString condition_;
    TEnumCampo field_ = kNoField;
};

// The root of the options.
class TConfigManagerMain : public TConfigManager {
public:
    explicit TConfigManagerMain(TVisor_VarnoGPS_Comun* view);

    static void GetXMLOptionsPath(TStringNomFitx& name);
    bool Load_XML(DString& error);  // "options.vxml"
    void Load_Idiomas();            // only the choice of the language

    void Nom__Elemento(DString& text) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;

    bool restartGps = false;  // a changed setting needs it, once the window closes
};
