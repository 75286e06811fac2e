#pragma once
#include "polylines/layers/TCapasPolilineas.h"

// The top list of the layers of a map or feature set, and its files: "vlay" as text, "vlayb" as the block
// that other files embed. What can't be read leaves the layers as they are.
class TCapasPolilineasMain : public TCapasPolilineas {
public:
    static constexpr uint8_t kNotKnown = 255;

    TStringNomFitx nombre_fitx;  // of the layer file that several maps share; see TGestorCapas
    int num_usos = 0;            // by so many maps
    TStringNomFitx path_iconos;
    TListaIdiomasCapas idiomas;
    uint8_t transparencia32 = kNotKnown;

    explicit TCapasPolilineasMain(TElementoGPS* parent = nullptr) : TCapasPolilineas(parent, false) {}
    TCapasPolilineasMain& operator=(const TCapasPolilineasMain& other);  // layers and languages

    bool HasTransparency32();
    void SetPathIcons(const char* folder);  // and loads its pictures
    using TCapasPolilineas::GetCategoriesPOIS;
    void GetCategoriesPOIS(VectorP<TElementoGPS>& categories, bool onlyRoot);

    // ---- Files. `icons`: a pack of symbols to be loaded, may be null ----
    bool Lee(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) override;
    bool LeeX(const TStringNomFitx& name, DString& error, const char* icons, TMonitorProc* monitor);
    bool GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc*, const char*) override;
    void GuardaL(TFicheroZKV& file, int version, const char* sharedName, int codepage);  // 0: the newest
    bool LeeL(TFicheroZKV& file, DString& error, const char* icons, TMonitorProc* monitor, bool withoutIcons);
    bool SmellNameL(TFicheroZKV& file, DString&, TStringNomFitx& sharedName);  // the position stays
    void SkipAllL(TFicheroZKV& file);
    bool Lee_IMP(TFicheroZKV& file, const char* icons);  // a section "<Layers>"
    bool Lee_vlay_Str(const char* text);                 // false: it holds no layers

    // ---- Global types ----
    enum LinkMode { LinkByType = 0, LinkByGarminCode = 2 };
    TCapasPolilineasMain* Linka(int mode, TMonitorProc* monitor);
    TCapasPolilineasMain* LinkaGarmin() { return Linka(LinkByGarminCode, nullptr); }
    bool UsaCapasGlobal() const { return true; }

    // ---- In the data tree ----
    void Obten_Campos_Props(TCampos&) override {}
    bool Campo_Global_Editable(TEnumCampo) const override { return false; }
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo, TValCampo&, DString&) override { return false; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    int PuedeCopiarCortarPegarBorrar() override;
    void TeModifique(TeModifiqueParam* p = nullptr) override;
};
