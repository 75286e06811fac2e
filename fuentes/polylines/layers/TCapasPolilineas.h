#pragma once
#include <unordered_map>

#include "polylines/layers/TCapaPolilineas.h"

class TCapasPolilineasGlobal;

// The languages in which the layers of a file are named.
struct TListaIdiomasCapas {
    DString lista;   // their names, separated by ","
    int idioma = 0;  // the program's among them

    void Lee_Header(const DString& text);
    void Guarda_Header(DString& text) const { text = lista; }
    void FiltraPDA(DString& name) const;  // "Roads|Carreteras" becomes the part in that language
    void Filtra(DString& name, DString& whole) const;
};

// An ordered list of layers, which it owns: those of a map, or the sublayers of a layer.
//
// Searches take the whole tree below it, each layer before its sublayers, and give the first match. A failed
// read of a block leaves the list as it was. Main thread only.
class TCapasPolilineas : public TElementoGPS {
public:
    static constexpr int kDeepestNesting = 64;  // that is read from a file

    VectorQ<TCapaPolilineas> lista;
    bool es_clase = false;                        // a table of levels
    bool usa_tipos_globales = false;              // Linka loads the global types first
    bool fija = false;                            // of a fast map: layers can't be added or removed
    TCjtoPolilineasCoords* featureSet = nullptr;  // that has it as a member

    explicit TCapasPolilineas(TElementoGPS* parent = nullptr, bool isLevelTable = false);
    TCapasPolilineas& operator=(const TCapasPolilineas& other);  // the layers
    ~TCapasPolilineas() override;

    // ---- Finding (TCapasPolilineas.cpp) ----
    // visit(TCapaPolilineas&), over the whole tree
    template <class Visit>
    void ForEachLayer(Visit&& visit) const;
    TCapaPolilineas* Busca(int id);
    const TCapaPolilineas* Busca(int id) const;
    std::unordered_map<int, TCapaPolilineas*> ById() const;  // for who looks up many
    int CapaId_to_Index(int id) const;                       // in this very list; -1
    int BuscaId(const char* name, int notFound) const;
    int BuscaId_o_Anyade(const char* name);
    void GetListaCapasInt(VectorS<int>& ids) const;  // appends
    bool Verifica_Rango_idcapas(int lowest, int highest) const;
    TCapasPolilineas* GetCapasMain();  // the top of its tree
    TMapaVectorialBase* GetMapa();
    TCjtoPolilineasCoords* GetPolilineas();
    void GetCategoriesPOIS(VectorP<TElementoGPS>& categories);  // appends

    // ---- Adding and removing. Colours may be null; the opacity runs from 0 to 1 ----
    TCapaPolilineas& AddLayer(int id);
    void Anyade(int id, bool visible, float farLimit, const TColorIG* colour, const TColorIG* fill,
                float opacity);
    // -> its id, also when there is one of that name already. id -1: a free one.
    int Anyade(const char* name, bool visible, float farLimit, const TColorIG* colour, const TColorIG* fill,
               float opacity, int id);
    int CreaTipoUser();  // the lowest free id
    bool EliminaCapa(TCapaPolilineas* layer);
    int EliminaCapasVacias();  // -> how many
    void Vacia() override;
    void TakeLayersOf(TCapasPolilineas& other);  // behind its own
    TCapasPolilineas* SetCapaActiva(TCapaPolilineas* layer);
    int GetNumCapaActiva(bool firstIfNone, bool inSublayers) const;  // -1: none
    void Reset_num_entidades();

    // ---- Drawing (LayerLook.cpp) ----
    bool EsPintable(float scale, int id) const;  // true when this very list has no such layer
    bool EsPintable(float scale, int id, TAttrLines& style) const;
    float GetFarZoomLevel() const;
    bool CalcHayTransparency32() const;
    void LoadIcons();
    void SetAllVisible();
    void ResetVisible2();
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;

    // ---- Files (LayerBlocks.cpp, LayerText.cpp). Version 0: the newest ----
    void GuardaL(TFicheroZKV& file, int version, int codepage);
    bool LeeL(TFicheroZKV& file, DString& error, const char* icons, TListaIdiomasCapas& languages,
              TMonitorProc* monitor, bool withoutIcons);
    void Guarda_IMP(TFicheroZKV& file, int level, const TListaIdiomasCapas* languages) const;
    static void Guarda_Styles(TFicheroZKV& file, const TListaIdiomasCapas& languages);
    bool Lee_IMP(TFicheroZKV& file, const char* icons, TListaIdiomasCapas& languages, bool = false);
    void Lee_Styles(TFicheroZKV& file, TListaIdiomasCapas& languages);
    bool GravaStream(TFicheroStreamElementoGPS& s) override;
    bool LeeStream(TFicheroStreamElementoGPS& s) override;
    TStringNomFitx Get_Nom_Guardar_Como() const override;
    TCapasPolilineas* LinkaCapasGlobal(TCapasPolilineasGlobal& types, int mode);

    // ---- In the data tree (LayerTree.cpp) ----
    void Nom__Elemento(DString& text) override;
    bool TieneHijos() const override { return lista.Numero() > 0; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo&, DString&) override;  // a list is used up
    bool Saca_Hijo(TElementoGPS& child) override;
    bool Desplaza_Orden_hijo(TElementoGPS* child, int steps) override;
    int Dragable(int kind, int) override;
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    bool Get_Lista_Campo(IDCcoord*, TEnumCampo, VectorP<TValCampo>& values) override;  // all layers, by id
    size_t MemoriaUsada() override;
};

template <class Visit>
void TCapasPolilineas::ForEachLayer(Visit&& visit) const {
    for (const TCapaPolilineas& layer : lista) {
        visit(const_cast<TCapaPolilineas&>(layer));
        if (layer.subcapas) layer.subcapas->ForEachLayer(visit);
    }
}
