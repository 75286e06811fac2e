#pragma once
#include <functional>

#include "drawing/TFontIG.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccion.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "polylines/set/FeatureList.h"

class TShapesDBFParser;
struct TDibujoVectorial;
struct TFuncDivisibleParams;
struct TLabelCoord;
struct TMatriz3;

// Features that are shown and edited together, with the layers that style them: what a vector map holds.
//
// Later features are painted over earlier ones. A reader fills `lineas` and calls Crea_Rects once. From then
// on the operations here and a feature's TeModifique keep extent, layers and index right at a cost that
// doesn't grow with the set; the set's own TeModifique and Crea_Rects walk over all. With a table, feature i
// has row i; where the table can't be written, each keeps the row that it had. Scales are metres per pixel.
// One thread uses a set at a time.
class TCjtoPolilineasCoords : public TElementoGPS {
public:
    static constexpr int kLevelCount = 10;

    // What is being edited; -1: nothing.
    int linea_sel = -1;
    int segmento_ins = -1;                       // takes the next clicked vertex
    int punto_ini_sel = -1, punto_fin_sel = -1;  // the last one below 1: only the first
    int punto_ancla = -1;                        // where a selection with Shift starts
    int punto_arrastre = -1;                     // follows the mouse

    FeatureList lineas{*this};
    TRectCoord extremos;
    TCapasPolilineasMain capas;
    TCapasPolilineas niveles;
    TProyeccion proyeccion;
    std::unique_ptr<TShapesDBFParser> dbf;  // of a shapefile
    bool ordenado_por_capa = false;  // the outlines of a layer's roads are painted before their insides
    TFontIG fuente_puntos;

    // Asked while a plug-in fills the set, when given. False: the line is dropped, the turn ban refused.
    std::function<bool(TCjtoPolilineasCoords&, TPolilineaCoords&)> acceptLine;
    std::function<bool(TCjtoPolilineasCoords&, int, int, int)> acceptRestriction;

    explicit TCjtoPolilineasCoords(TElementoGPS* parent = nullptr);
    ~TCjtoPolilineasCoords() override;

    // ---- Members (TCjtoPolilineasCoords.cpp) ----
    int Numero() const override { return lineas.Numero(); }
    TPolilineaCoords* ElemN(int i) override { return &lineas[i]; }
    TPolilineaCoords& operator[](int i) { return lineas[i]; }
    const TPolilineaCoords& operator[](int i) const { return lineas[i]; }
    int Busca_Polilinea(const TElementoGPS* e) const;  // -1: absent; it may be gone
    int Busca_Polilinea_Id(int roadId) const;
    TPolilineaCoords& NewFeature();         // at the end, to be filled by a reader; it has no table row
    int Anyade(TPolilineaCoords& feature);  // takes it over, and gives it a row; -> its position
    int Anyade_Label(const TLabelCoord& label);
    void Append(const TCjtoPolilineasCoords& other);  // copies, with the layers that are new
    void Elimina(int i);
    void EliminaP(TPolilineaCoords* feature);
    void Vacia() override;
    void SetType(char kind);
    bool Puede_Nuevos_Poligonos() const;  // a shapefile holds one kind
    bool Puede_Nuevas_Lineas() const;
    bool Puede_Nuevos_Puntos() const;
    bool TakesKind(ETipoPolil kind) const;

    void Crea_Rects(TMonitorProc* monitor = nullptr);     // also binds the layers, adding missing ones
    TCapaPolilineas* LayerOf(TPolilineaCoords& feature);  // binds it anew when its layer has gone
    void MoveToLayer(TPolilineaCoords& feature, int id);
    void TeModifique(TeModifiqueParam* p = nullptr) override;
    // TeModifique, when the counts of the layers are right
    void FeatureChanged(TeModifiqueParam* p = nullptr);
    bool Incre_Extremos(TRectCoord& r) override;
    void Cambia_Datums_Todo(int from, int to) override;
    double Calcula_Escala() const;  // pixels per metre
    bool Calcula_Puntos_Proy(unsigned short projection);
    void Transforma_Puntos_Matrix(const TMatriz3& matrix, const TProyeccion* projection);

    bool TieneHijos() const override { return Numero() > 0; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    int BuscaPosHijo(const TElementoGPS* e) const override { return Busca_Polilinea(e); }
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    // A set is used up. False: a shapefile can't hold a feature of it, and nothing has changed.
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    void SetPadre(TElementoGPS* parent) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& values) override;
    TElementoGPS* CreaElementoToCopy(const char*) override { return nullptr; }
    bool GravaStream(TFicheroStreamElementoGPS& s) override;
    bool LeeStream(TFicheroStreamElementoGPS&) override { return false; }
    size_t MemoriaUsada() override;

    // ---- Searches (SetSearch.cpp) ----
    // The selected feature first. `tolerance`: metres; negative: the user's pixels. -> idx_poli, -1: none.
    long long Localiza_Polilinea(const TPuntoCoord& p, TDatosBuscarPunto& search, float tolerance,
                                 float scale);
    bool Localiza_Punto_Polilinea(const TPuntoCoord& p, TDatosBuscarPunto& search);  // on feature idx_poli
    bool Localiza_Interior_Poligono(const TPuntoCoord& p, long long& index);         // the topmost
    bool Busca_Objetos_en(const TPuntoCoord& p, float scale, VectorP<TElementoGPS>& found) override;
    void Localiza_Polilinea_Rect(const TRectIG& r, int& line, int& first, int& last, IDCcoord& dc);
    bool Lineas_Interseccionables(int a, int b) const;  // all but contours of different heights

    // ---- Editing (SetEditing.cpp). `line` and `vertex` of a click: what to snap to, or -1 ----
    TPolilineaCoords* Selected();
    void ResetEditing();
    void Nueva_Linea(const TPuntoCoord& p, bool withPoint, IDCcoord& dc, double altitude, ETipoPolil kind);
    void DeseleccionaLinea(IDCcoord& dc);
    void DeseleccionaPunto(IDCcoord& dc);
    void Set_Modo_Edit_Polilinea(int line, int vertex, IDCcoord& dc);
    void Set_Modo_Edit_Polilinea_Shift(int line, int vertex, IDCcoord& dc);
    void Set_Modo_Edit_Polilinea_Rect(const TRectIG& r, IDCcoord& dc);
    void Pinta_Nivel_Over(IDCcoord& dc, const TPointIG& mouse, bool show, int line, int vertex,
                          bool dragging);
    bool Click_Mover_Linea(const TPointIG& mouse, int line, int vertex, IDCcoord& dc, bool snapToItself);
    bool Click_Crecer_Linea(const TPuntoCoord& p, int line, int vertex, IDCcoord& dc, bool snapToItself);
    bool Click_Crecer_Linea_Insert(const TPuntoCoord& p, int line, IDCcoord& dc, bool snapToItself);
    void Incluye_Polilinea_Dragada(VectorP<vector3D>& stroke, IDCcoord& dc, const TPointIG& end,
                                   int operation);
    int Parte_Linea(int line, int vertex);  // -> the position of the new piece, -1: none
    int Parte_Poligono(int line, int vertex1, int vertex2);
    void Enviar_Select_Atras();
    void Enviar_Select_Delante();
    void Invertir_Select();
    void Exec_VarnoPort_Draw(const DString& commands);  // DrawCommands.cpp

    // ---- Painting (paint/SetPainting.cpp) ----
    void Pinta(IDCcoord& dc);
    void Pinta__Sels(IDCcoord& dc, int mode);
    void SetFont_Puntos(IDCcoord& dc);

    // ---- Order and layers (SetOrder.cpp). Equal features keep their order ----
    enum Order { ByArea = 1, ByDimension = 2, ByLatitude = 3 };
    void Reordena_Poligonos(int order);
    void SortPoligonsByLayer(TMonitorProc* monitor);
    void OrdenarPoligs_Por_Capa(TMonitorProc* = nullptr);
    void Elimina_Capa(TCapaPolilineas* layer, bool withFeatures);
    void Fusiona_Subcapas(TCapaPolilineas& layer);
    int EliminaCapasVacias();
    void Modifica_Todo_Por_Capa();  // features lose their own styles
    void DropStylesOfLayers();  // ... only what repeats the layer's day style: after a plug-in has read them

    // ---- Joining and cutting (SetJoining.cpp) ----
    // Joins `other` (-1: the nearest line) to the end `vertex`. -> the line's new position, or with
    // `onlyFind` the partner's; -1: there is none. `keepSlots`: the caller calls CloseGaps afterwards.
    int Une_Lineas(int line, int vertex, bool onlyFind, bool keepSlots, int other);
    static bool FuncPolyUnibles(const TPolilineaCoords& a, const TPolilineaCoords& b);
    // Into the first. Polygons take a PolygonOperation, and the others stay; joined lines leave the set.
    void Unifica_Poligonos(const int* positions, int count, int operation);
    void Simplifica_Mapa(double tolerance, TMonitorProc& monitor, unsigned short projection);
    void Recorta_Por_Polilineas_Nuevas(const TPolilineaCoords& line, TCjtoPolilineasCoords& off,
                                       TCjtoPolilineasCoords& along, unsigned short projection);
    // Labels give their names to the first nameless feature near them, and go. Layers -1: any.
    void Vincular_Etiqutas_Entidades(int targetLayer, int labelLayer, bool skipKilometres, double metres);

    // Removing many: positions hold until CloseGaps, which takes the selection and the table's rows along.
    void RemoveLeavingGap(int i);
    void CloseGaps();
    void PutBack(std::span<const FeatureList::Ranked> features);  // see there
    void MoveFeature(int from, int to);

    // ---- Cleaning a road network (CleaningPasses.cpp); a cancel stops between features ----
    using Pass = void (*)(void* set, TMonitorProc&, TFuncDivisibleParams&);
    void Divide_y_Venceras(Pass pass, TFuncDivisibleParams& params, TMonitorProc& monitor, DString text);
    void Fusiona_Lineas_Seguidas(TMonitorProc& monitor, TFuncDivisibleParams& params);
    void Elimina_Rotondas(TMonitorProc& monitor, TFuncDivisibleParams& params);
    void Elimina_Tramos_Cortos(TMonitorProc& monitor, TFuncDivisibleParams& params);
    void Calcula_Extremos_Frontera(TMonitorProc& monitor, TFuncDivisibleParams& params);
    void Unifica_Poligonos(TMonitorProc& monitor, TFuncDivisibleParams& params);
    static void Fusiona_Lineas_Seguidas(void* set, TMonitorProc& monitor, TFuncDivisibleParams& params);
    static void Elimina_Rotondas(void* set, TMonitorProc& monitor, TFuncDivisibleParams& params);
    static void Elimina_Tramos_Cortos(void* set, TMonitorProc& monitor, TFuncDivisibleParams& params);
    static void Calcula_Extremos_Frontera(void* set, TMonitorProc& monitor, TFuncDivisibleParams& params);
    static void Unifica_Poligonos(void* set, TMonitorProc& monitor, TFuncDivisibleParams& params);

    // ---- Drawings (convert/TDibujoVectorial.cpp) ----
    // Appends the features and replaces the layers; call Crea_Rects then. `layer`: for all, -1: their own.
    bool Lee_Dibujo_Vectorial(const TDibujoVectorial& drawing, const TProyeccion& projection, int datum,
                              TMonitorProc* monitor, int layer, DString& error);
    // False: a vertex has no place in the projection, or it was cancelled.
    [[nodiscard]] bool Guarda_Dibujo_Vectorial(TDibujoVectorial& drawing, const TProyeccion& projection,
                                               int datum, TMonitorProc* monitor, DString& error) const;
    void AlignRows();  // row i of a writable table becomes that of feature i

private:
    void AttachRow(TPolilineaCoords& feature, int position);
    void Reorder(std::span<const int> positions);
    void UpdateExtent();
    void Uncount(TPolilineaCoords& feature);
    int Split(int line, int from, int to);
    void SendSelected(int position);

    bool rowsInOrder_ = true;
};
