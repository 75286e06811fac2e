#pragma once
#include <memory>
#include <span>
#include <vector>

#include "elements/TElementoGPS.h"
#include "geo/index/BoxIndex.h"
#include "geo/math/Vector3D.h"
#include "geo/positions/TRectCoordf.h"
#include "polylines/feature/ETipoPolil.h"
#include "polylines/feature/TAttrLines.h"
#include "polylines/feature/TDatosBuscarPunto.h"
#include "polylines/feature/TExtRoutingInfo.h"
#include "polylines/layers/LayerRef.h"

class FeatureList;
class TCapasPolilineas;
class TCjtoPolilineasCoords;
class TDatosShapeDBF;
class TFicheroZKV;
class Tgpc_polygon;
class TPolilinea3D;
class TPolilinea3Drel;
class TRuta;
struct TPolilinea9;

// How many vertices each ring of a polygon with islands has, its closing one included.
struct TPolyCounts {
    VectorF<int> counts;
    int explicitas = 0;  // 1: they were given; 0: found from repeated vertices, and found anew after changes

    int SumaHasta(int = 0) const;  // of all
    void Incre(int n);             // so many rings more
};

// The modes of TPolilineaCoords::Pinta.
enum FeaturePaintMode : int {
    PAINT_Normal = 0,
    PAINT_Editing = 1,  // with its vertices
    PAINT_Highlighted = 2,
    PAINT_Editing3D = 23,
    PAINT_FillOnly = 24,  // as a polygon, whatever its kind
    PAINT_Arrow = 25,     // the last four vertices are an arrowhead
};

// What is done with two polygons.
enum PolygonOperation : int { POLY_Union = 0, POLY_Difference = 1, POLY_Intersection = 2 };

// A feature: a line, a polygon with its islands, or a point, of a vector map, a drawing or a route.
//
// Who changes `puntos` himself calls TeModifique afterwards, or VerticesChanged when nobody is to be told;
// after filling a new feature, Crea_Rects is enough. A place is inside a polygon when an odd number of its
// rings surround it. The optional records are null until they are needed. Lengths are metres, headings
// radians, and projections are named by their handles. One thread uses a feature at a time.
class TPolilineaCoords : public TElementoGPS {
public:
    static constexpr uint8_t kNoLevel = 255;
    static constexpr uint8_t kKilometreValues = 2;  // of `tipo_dato_aux`; -1: a vertex has none
    static constexpr long long kFindPlace = -2;     // as the index of Click_Edit
    enum Winding : uint8_t { UnknownWinding = 0, CounterClockwise = 4, Clockwise = 8 };

    VectorQ<TPuntoCoord> puntos{2, 2, true, true};
    ETipoPolil tipo = POLIL__LINEA;
    uint8_t nivel = kNoLevel;  // 0 to 9: one of the set's levels
    int8_t sentido = 0;        // one-way: positive along the vertices, negative against them
    uint8_t polygon_gl = UnknownWinding;
    int capa_id = 0;
    LayerRef capa;  // the layer of that id
    std::unique_ptr<TDatosShapeDBF> datos_dbf;
    std::unique_ptr<TExtRoutingInfo> ext_routing;
    std::unique_ptr<TPolyCounts> poly_counts;
    std::unique_ptr<TAttrFont> attr_font;
    std::unique_ptr<TAttrLines> attr_lines;
    int id_origen = -1;      // in the map or network that it came from
    int64_t roadNumber = 0;  // by which the networks of its map know it, wherever it stands; 0: they don't
    uint8_t tipo_dato_aux = 0;

    // What follows from the vertices.
    bool proy_error = false;
    unsigned short proy_puntos = 0;  // the projection of `puntos_proy`
    TRectCoordi rect;
    VectorQ<vector2D> puntos_proy{2, 2, true, true};  // empty, or one for each vertex
    std::unique_ptr<VectorQ<float>> longitudes;       // from the first vertex to each
    float longitud = 0;                               // after Calcula_Longitud

    explicit TPolilineaCoords(TElementoGPS* parent = nullptr);
    TPolilineaCoords(const TPolilineaCoords& other);             // as CopyExactly, without a parent
    TPolilineaCoords& operator=(const TPolilineaCoords& other);  // as Asigna
    ~TPolilineaCoords() override;

    // ---- Members and copies (TPolilineaCoords.cpp) ----
    TAttrLines& Act_AttrLines();  // these create the record when it is missing
    TAttrFont& Act_AttrFont();
    TExtRoutingInfo& RoutingInfo();
    // Records that the other one lacks stay, and so do the vertices when the range is empty. -1: to the end.
    void Asigna(const TPolilineaCoords& other, int first, int last);
    void Asigna_Atributos(const TPolilineaCoords& other);  // neither rings nor routing
    void CopyExactly(const TPolilineaCoords& other);       // all but parent and table row
    void Vacia() override;                                 // the vertices
    bool Clonate(TParamsClonate& p) const override;
    size_t MemoriaUsada() override;
    double Altura_Defecto() const;  // its base, else the first vertex's altitude
    bool IsArea() const { return tipo == POLIL__POLIGONO || tipo == POLIL__POLIGTRANGS; }
    bool IsClosedKind() const { return tipo == POLIL__POLIGONO || tipo == POLIL__LINEA_CERRADA; }
    TCjtoPolilineasCoords* OwnerSet() const;  // that lists it, or null
    void TeModifique(TeModifiqueParam* p = nullptr) override;
    void VerticesChanged();  // forgets what followed from them, and makes `rect` anew

    // ---- Vertices and rings (Rings.cpp). Changes keep the ring counts right, and tell nobody ----
    std::span<TPuntoCoord> Vertices();  // valid until their number changes
    std::span<const TPuntoCoord> Vertices() const;
    void AddVertex(TPuntoCoord p) { puntos.Anyade() = p; }               // while building: the counts stay
    void SetVertices(std::span<const TPuntoCoord> vertices);             // one ring; they may not be its own
    void InsertVertices(int at, std::span<const TPuntoCoord> vertices);  // into the ring of the one before
    void RemoveVertices(int first, int count);
    void SetRings(std::span<const int> counts);  // empty ones are left out; one ring needs no counts
    // visit(first, count); all vertices are in one, whatever the counts
    template <class Visit>
    void ForEachRing(Visit visit) const;
    std::vector<TPuntoCoord> ClosedRings() const;  // the vertices, for formats that tell rings by their ends
    void CalculaPolyCounts(bool = false);
    void PolyCounts_NewIsland();  // after the last vertex of each ring
    void Elimina_Islas();
    bool Complex_Segmento_Singular(int i, bool withStart) const;  // the vertex ends a ring
    bool Complex_Punto_Doble(int i, int& twin) const;  // it begins or ends one; twin: the end of that ring

    // ---- Projection and extent (Projection.cpp) ----
    bool Calcula_Puntos_Proy(unsigned short projection, bool force = false);
    bool Project(const TProyeccion& projection);    // the same, quicker for many features
    void UseProjection(unsigned short projection);  // for what follows; nothing is computed yet
    // Of a long projected line: box k holds the vertices from k * kChunkSize to (k + 1) * kChunkSize.
    static constexpr int kChunkSize = 64;
    std::span<const IndexBox> Chunks() const;
    void Crea_Rects();
    bool Incre_Extremos(TRectCoord& r) override;
    bool Incre_Extremos2(TRectCoordProy& r) override;
    double Calcula_Escala() const;  // pixels per metre at which its vertices can be told apart
    void GetPointXY(int i, vector2D& p, bool projected) const;  // else degrees
    void GetPointXYZ(int i, vector3D& p, bool projected) const;
    void Exporta_vector3d(TPolilinea3Drel& target, const TProyeccion& projection, double leastStep);
    int Importa_vector3d(const TPolilinea3D& source, const TProyeccion& projection);
    void Importa_Polilinea9(const TPolilinea9& source, const TProyeccion& projection, int datum);

    // ---- Areas (Areas.cpp) ----
    double Area(int = 0) const;  // square metres; positive when the first ring runs clockwise
    bool Punto_Interior(const TPuntoCoord& p, float = 0) override;
    void Calcula_polygon_gl();
    void Set_polygon_gl(char winding);                               // reverses it when it runs the other way
    bool Unifica_Poligonos(TPolilineaCoords& other, int operation);  // in `proy_puntos`; a PolygonOperation
    bool Exporta_GPC(Tgpc_polygon& polygon, const TProyeccion& projection) const;  // false: not all vertices
    int Importa_GPC(const Tgpc_polygon& polygon, const TProyeccion& projection);   // -> rings

    // ---- Searches (Search.cpp) ----
    bool Localiza_Punto_Polilinea(const TPuntoCoord& p, TDatosBuscarPunto& search);
    bool Localiza_Punto_Polilinea(const vector2D& projected, TDatosBuscarPunto& search);  // after CalcDistMax
    // However far: a segment, or else the first or last vertex.
    bool Localiza_Segmento_Polilinea(const TPuntoCoord& p, int& segment, int& vertex, double,
                                     unsigned short projection, TPuntoCoord* = nullptr);
    int Numero_Intersecciones_Proy(const vector3D& a, const vector3D& b) const;
    bool Contact(TPolilineaCoords& other);  // one of its vertices lies within 5 m

    // ---- Along the line (Measures.cpp) ----
    float Calcula_Longitud(bool withAltitudes = false);
    double Perimeter() const;  // in metres; each ring is closed, whether or not its last vertex is the first
    void Calcula_Longitud_Tramos(unsigned short projection = 0);
    double Longitud_Tramo(int from, int to) const;  // after Calcula_Longitud_Tramos
    double RumboPunto(int fromEnd, float distance) const;
    // `before` and `after` are the path's points beyond its ends: the heading turns smoothly.
    bool Extrapola_Posicion(float distance, TPuntoCoord& position, float& heading, const TPuntoCoord& before,
                            const TPuntoCoord& after);
    void CopiaTramoA(TPolilineaCoords& target, float from, float to);  // appends
    bool Get_Coords_Pk(double kilometre, TPuntoCoord& position);
    bool Get_Coords_Prop_Geocoding(float fraction, bool, TPuntoCoord& position);
    bool KilometrePostAt(int vertex, int& post, double& metresPast) const;  // of a road, in prototype mode
    void SetTipoDatoAux(int kind);

    // ---- On the ground of a 3D view (Projection.cpp). Its heights are kept beside the vertices, which are
    // saved with their own altitudes ----
    // Those without an altitude lie there; `all`: the others too. `lift`: so many metres above.
    void ShowOnGround(TAltServer& heights, bool all, float lift = 0);
    TPuntoCoord ShownVertex(int i) const;
    float ShownAltitude(int i) const {
        const float altitude =
            ground_ && size_t(i) < ground_->altitudes.size() ? ground_->altitudes[size_t(i)] : puntos[i].alt;
        return TAttrLines::IsAltitude(altitude) ? altitude : 0;
    }

    // ---- Changes of the whole line (Reshaping.cpp) ----
    void Invertir();
    void Quitar_Puntos_Repetidos();
    void Anyade_Puntos_Final(const TPolilineaCoords& other);
    void Anyade_Puntos_Inicio(const TPolilineaCoords& other);
    bool Anyade_Flecha(const TPolilineaCoords* other, int dropped);  // in place of its last vertices
    void Anyade_Arco(const TPuntoCoord& centre, bool clockwise, double radius, double fromDegrees,
                     double toDegrees);
    void Anyade_Arco(const TPuntoCoord& centre, bool clockwise, const TPuntoCoord& from,
                     const TPuntoCoord& to);
    void Separate_Por(int from, TPolilineaCoords& other, int to);  // moves what lies between; -1: the rest
    void Crea_Dos_Partidas(TPolilineaCoords& a, TPolilineaCoords& b, int k) const;
    void Crea_Tres_Partidas(TPolilineaCoords& a, TPolilineaCoords& b, TPolilineaCoords& c, int k1,
                            int k2) const;
    bool CreatePolygonDegreesStr(const DString& text);  // "lon,lat,lon,lat..."
    void Importa_Poligono_Ruta(const TRuta& route);     // in convert/Conversions.cpp
    bool Desplaza_Todo(const vector2D& metres, float up, float, const TDifTemps&) override;
    void Efectua_Offset(const vector3D& metres);
    void Cambia_Datums_Todo(int from, int to) override;
    void Set_Altura_Todos(double altitude, double top);
    void ApoyaSuelo(TAltServer& heights, int* pending) override;
    bool Valida(DString& error) override;
    // The tolerance is in the projection's units. True: the polygon is too small to be worth keeping.
    bool Reduccion_Douglas_Peucker(const TProyeccion& projection, double tolerance, double smallArea);
    void DetallaRectasInsertando(double longestSegment);

    // ---- With the mouse (Editing.cpp) ----
    // Inserts a vertex after `index`, which then names it.
    int Click_Edit(TPuntoCoord& p, long long& index, TElementoGPS*, DString&,
                   unsigned short projection) override;
    void Pinta_Drag(IDCcoord& dc, const TPointIG& cursor, int vertex, int) override;
    bool Desplaza_a(TPuntoCoord& p, int vertex, EMoveFlags flags) override;
    bool Localiza_SubObjeto(const TPointIG& pixel, IDCcoord& dc, int& index) override;
    bool Elimina_SubObjeto(int vertex) override;
    bool Selecciona_Puntos_Rect(const TRectIG& r, IDCcoord& dc);  // marks those inside; true: all are
    void Busca_Estremos_Puntos_Rect(const TRectIG& r, int& first, int& last, IDCcoord& dc);
    // A freehand stroke of pixels with altitudes, from a vertex (-1: from between two) to `end`. Polygons
    // take a PolygonOperation.
    void Incluye_Polilinea_Dragada(VectorP<vector3D>& stroke, IDCcoord& dc, int vertex, const TPointIG& end,
                                   int operation);
    bool GetEditStringParam(int vertex, DString& label, DString& value);  // its kilometre value
    void SetEditStringParam(int vertex, const DString& value);
    bool Asocia_Icono(const TDibIGyMask& icon, long long, const TPuntoCoord&) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    int PuedeCopiarCortarPegarBorrar() override;
    bool Inserta_Hijo(TElementoGPS&, TParamsInsertaHijo&, DString&) override { return false; }
    bool Saca_Hijo(TElementoGPS&) override { return false; }

    // ---- Fields and names (FeatureFields.cpp) ----
    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& values) override;
    void Nom__Elemento(DString& text) override;  // `nombre` is "name|telephone|description|address"
    DString LabelText() const;                   // ... each on a line
    void Hint_Elemento(THintElementoParams& p) override;
    bool Str_Hint(DString& text);  // the height of a contour line
    void ExtraePrefixNomSuffix(DString& prefix, DString& name, DString& suffix) const;
    void Lee_Atributos_DBF(TCapasPolilineas* layers);  // TableAttributes.cpp; layers named there are added

    // ---- Files (Records.cpp). Readers answer false for a cut or damaged record ----
    bool Lee_Fitx(TFicheroZKV& file, EProyeccion form);  // kind and vertices
    void Guarda_Fitx(TFicheroZKV& file, EProyeccion form) const;
    bool Lee_Fitx_Polig(TFicheroZKV& file, EProyeccion form, int version);  // with the attributes
    void Guarda_Fitx_Polig(TFicheroZKV& file, EProyeccion form, int version) const;
    static void Guarda_Fitx_AttrLines(TFicheroZKV& file, const TAttrLines& attributes, int = 0);
    bool GravaStream(TFicheroStreamElementoGPS& s) override;
    bool LeeStream(TFicheroStreamElementoGPS& s) override;

    // ---- Painting (paint/) ----
    // `mode`: a FeaturePaintMode. The vertices from `firstSelected` to `lastSelected` are selected, -1: none,
    // or only the first. `layerStyle` null: its layer's. `check`: heeds its scale limit. 1: it was drawn.
    int Pinta(IDCcoord& dc, int mode, int firstSelected, int lastSelected, const TAttrLines* layerStyle,
              bool check);
    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* selection) override;
    int Pinta_Poligono(IDCcoord& dc, const TAttrLines* layerStyle, int mode);
    // A vertex's marker, unless it would touch the previous one. `state`: 0 none, 1 plain, 2 selected.
    void Pinta_Punto(IDCcoord& dc, int i, int state, bool withAltitude, TPointIG& previous);
    bool Polilinea_Visible(IDCcoord& dc) const;  // by its own scale limit
    void Pinta_Info_ExtRouting(IDCcoord& dc, const TPointIG* points, int n, int width);
    void Pinta_Restriccion(IDCcoord& dc, bool atStart, const TPointIG* points, int n, int width, int id);

private:
    friend FeatureList;
    bool ProjectNow(const TProyeccion& projection, unsigned short handle, bool force);
    void MeasureSegments();

    struct Ground {
        unsigned models;  // GroundHeights::Changes(); 0 while some are still being read
        std::vector<float> altitudes;
    };

    std::unique_ptr<std::vector<IndexBox>> chunks_;
    std::unique_ptr<Ground> ground_;
    FeatureList* list_ = nullptr;
    int64_t order_ = 0;  // grows with its position in that list
};

template <class Visit>
void TPolilineaCoords::ForEachRing(Visit visit) const {
    const int total = int(Vertices().size());
    int first = 0;
    for (int ring = 0; poly_counts && ring < poly_counts->counts.Numero(); ring++) {
        const int count = std::min(poly_counts->counts[ring], total - first);
        if (count <= 0) continue;
        visit(first, count);
        first += count;
    }
    if (first < total) visit(first, total - first);
}
