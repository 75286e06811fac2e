#pragma once
#include <memory>

#include "drawing/TPenIG.h"
#include "elements/TElementoGPS.h"
#include "polylines/feature/TAttrLines.h"
#include "polylines/layers/LayerRef.h"

class TCapasPolilineas;
class TCjtoPolilineasCoords;
class TFicheroZKV;
class TMapaVectorialBase;
class TParserDBF;
struct TListaIdiomasCapas;

// Ids of layers that have a name without being given one.
enum ECapas : int {
    LAYER_Contours = 5000,
    LAYER_NotSet = 9000,
    LAYER_Covered = 9999,  // nameless: what Simplifica_Mapa found to lie on other features
};
const char* GetNombreCapa(ECapas id);  // null: it has none
bool GetNombreCapa(ECapas id, DString& text);

inline constexpr const char* str_tipos_routing[] = {  // by `clase_ruta`
    "Not used in routing",
    "Road / Street",
    "Highways",
    "Roundabouts",
    "Ferry",
    "Walking",
    "Toll",
    "Backroad"};

// A layer: the name, the day and night styles and the scale limits of the features that carry its id.
//
// Its parent is the list that holds it; it may own a list of sublayers. It is drawn only where all layers
// above it are. Scales are metres per pixel. Call UpdateEscalasMPix after changing a limit. Main thread only.
class TCapaPolilineas : public TElementoGPS {
public:
    int idcapa = LAYER_NotSet;
    DString nombre_idiomas;  // the name in all languages, separated by "|"; `nombre` is the current one
    bool activa = false;     // new features go into it
    TAttrLines attr_dia{.estilo_linea = 0, .ancho_pix = 1, .ancho_metros = 0};
    TAttrLines attr_noche = attr_dia;
    TAttrFont attr_font;
    float zoom_prox = 0, zoom_dist = 0;  // drawn between these scales; 0: no limit

    // What follows from the limits: pixels per metre, also with `shift_pixmi` fractional bits.
    float pixm_prox = 0, pixm_dist = 0;
    int pixmi_prox = 0, pixmi_dist = 0, shift_pixmi = 0;
    bool hay_zoom = false, hay_prox = false, hay_dist = false;

    DString fitx_icono;
    float velocidad = 0;     // of its roads, metres per second
    uint8_t clase_ruta = 0;  // see str_tipos_routing
    bool es_clase = false;   // a level: has only a name and limits
    uint8_t etiquetar = 1;   // points show their names
    int enlace_global = 0;
    int tipo_global = -1;
    int num_entidades = 0;  // without those of sublayers; the feature set counts them
    std::unique_ptr<TCapasPolilineas> subcapas;
    bool ver_subcapas = true;      // in the data tree
    int codigo_hex[2] = {-1, -1};  // where a fast map has its first feature: cell; level and position
    int opciones_relleno = 0;
    float altura = 0;      // of its buildings
    bool visible2 = true;  // cleared by the rules that mix maps
    int16_t dim = 11;      // the tens: 0 points, 1 lines, 2 polygons
    VectorS<int> codigos_garmin{0, 4};
    TBrushIG brush;  // of the current style; see UpdateBrush
    TPenIG pen;

    explicit TCapaPolilineas(TElementoGPS* parent = nullptr, bool isLevel = false);
    TCapaPolilineas(const TCapaPolilineas& other);
    TCapaPolilineas& operator=(const TCapaPolilineas& other);  // with its sublayers
    ~TCapaPolilineas() override;

    // ---- Its place, name and copies (TCapaPolilineas.cpp) ----
    void Asigna_Atributos(const TCapaPolilineas& other);
    void Imponer_Props_a_Hijos();
    TCapasPolilineas& Sublayers();  // creates the list
    TCapasPolilineas* GetCapasMain() const;
    TCapaPolilineas* GetCapaMadre() const;
    bool EsCapaIdoParents(int id) const;
    TMapaVectorialBase* GetMapa();
    TCjtoPolilineasCoords* GetPolilineas();
    void Nom__Elemento(DString& text) override;
    const char* Nom__Elemento() const;  // null: none. Valid until the next call
    DString StrForComparations() const override;
    int NumEntidadesTotal() const { return num_entidades + NumEntidadesEnHijos(); }
    int NumEntidadesEnHijos() const;

    // ---- Whether and how it is drawn (LayerLook.cpp) ----
    bool EsPintable(float scale, int shift) const;          // the limits count 2^shift times
    bool EsPintable(float scale, TAttrLines& style) const;  // true: `style` takes the current one
    bool EsPintablePixM(float pixelsPerMetre, int shift) const;
    bool EsPintablePixMi(int pixelsPerMetre, int shift);  // with `shift` fractional bits
    void UpdateEscalasMPix();
    const TAttrLines* AttrLines() const;  // the current style: of the day or the night
    TAttrLines* AttrLinesModif();
    float Get_grosor_m(bool inherit) const;  // -1: none
    void UpdateBrush();
    DString GetPathPois() const;
    void Load_Icon();
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool Pinta_Descripcion_Listas(IDC& dc, const TRectIG& r) override;
    double GetHeightOnTreeView() override;
    bool HideElement() override;
    bool Visible_Modificable() override { return true; }
    void Visible_Modificado() override { TeModifique(); }

    // ---- Files (LayerBlocks.cpp, LayerText.cpp, TCapasPolilineasGlobal.cpp) ----
    void GuardaL(TFicheroZKV& file, int version, int codepage);
    bool LeeL(TFicheroZKV& file, int version, DString& error, const char* icons,
              TListaIdiomasCapas& languages, TMonitorProc* monitor, bool withoutIcons);
    bool Lee_IMP(const DString& line, const char* icons, TListaIdiomasCapas& languages);
    void Lee_DBF(TParserDBF& table, int record);
    bool GravaStream(TFicheroStreamElementoGPS& s) override;  // its features
    bool LeeStream(TFicheroStreamElementoGPS& s) override;

    // ---- Fields (LayerFields.cpp) ----
    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& values) override;

    // ---- In the data tree (LayerTree.cpp) ----
    bool TieneHijos() const override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    TTipoObjetoGPS Tipo_Obj_Hijo() const override { return OBJ_Polyline; }
    // A layer, a feature, or a track, which is deleted once it has become lines.
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    bool Desplaza_Orden_hijo(TElementoGPS* child, int steps) override;
    int Dragable(int kind, int) override;
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    int PuedeCopiarCortarPegarBorrar() override;
    TElementoGPS* CreaElementoToCopy(const char*) override;
    void TeModifique(TeModifiqueParam* p = nullptr) override;
    size_t MemoriaUsada() override;

private:
    friend LayerRef;
    std::shared_ptr<TCapaPolilineas*> self_;
    std::unique_ptr<TDibIGyMask> icono_activa;  // the icon, tinted
    const TDibIGyMask* tintedFrom_ = nullptr;
};
