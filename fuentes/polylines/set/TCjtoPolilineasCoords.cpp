/*
 * Keeps a set of features consistent while they are added, removed, reordered and moved between
 * layers. Four things have to agree: the positions in `lineas`, each feature's layer pointer with
 * the layer's count, the extent, and the table's rows. Single changes adjust them through LayerOf,
 * Uncount and AttachRow and end in FeatureChanged; Crea_Rects and TeModifique rebuild bindings,
 * counts and extent from the layer ids. Removals and reorderings finish with AlignRows, once the
 * positions are final.
 */
#include "polylines/set/TCjtoPolilineasCoords.h"

#include "base/TMonitorProc.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TDiccionarioZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "geo/math/Matrices.h"
#include "geo/positions/Distances.h"
#include "geo/projections/TListaProyecciones.h"
#include "polylines/set/TLabelCoord.h"

namespace {

enum class Shape { Point, Line, Area };

// Every kind that is neither a point nor one of the three areas counts as a line, contours
// included.
Shape ShapeOf(ETipoPolil kind) {
    if (kind == POLIL__PUNTO) return Shape::Point;
    const bool area = kind == POLIL__POLIGONO || kind == POLIL__POLIGTRANGS || kind == POLIL__AREA_PLUGIN;
    return area ? Shape::Area : Shape::Line;
}

}  // namespace

TCjtoPolilineasCoords::TCjtoPolilineasCoords(TElementoGPS* parent)
    : TElementoGPS(OBJ_PolylineSet, parent), niveles(nullptr, true) {
    capas.featureSet = niveles.featureSet = this;
    SetPadre(parent);
    // The levels exist from the start, with ids 0 to 9 and their number as name, because
    // ShownFilter asks for each of them.
    for (int level = 0; level < kLevelCount; level++) niveles.AddLayer(level).nombre = DString() << level;
    if (ListaProyecciones) proyeccion.Set_Proyeccion(PROY_UTM);
    fuente_puntos.Create("Arial", 12, 1, false);
}

// The members are destroyed after this body; without this the layer lists would still point to a
// parent, or to this set while it is being taken apart.
TCjtoPolilineasCoords::~TCjtoPolilineasCoords() { capas.padre = niveles.padre = nullptr; }

void TCjtoPolilineasCoords::SetPadre(TElementoGPS* parent) {
    padre = parent;
    // Without a parent the set itself stands in, so both lists have one until the destructor
    // clears it.
    capas.padre = niveles.padre = parent ? parent : this;
}

// ---- Members

int TCjtoPolilineasCoords::Busca_Polilinea(const TElementoGPS* e) const {
    // Only addresses are compared and `e` is never read, which is why it may already be deleted.
    // The selected feature is tried first, as it saves the walk.
    if (lineas.Existe(linea_sel) && &lineas[linea_sel] == e) return linea_sel;
    for (int i = Numero() - 1; i >= 0; i--)
        if (lineas.Existe(i) && &lineas[i] == e) return i;
    return -1;
}

int TCjtoPolilineasCoords::Busca_Polilinea_Id(int roadId) const {
    for (int i = 0; i < Numero(); i++)
        if (lineas.Existe(i) && lineas[i].ext_routing && lineas[i].ext_routing->id == roadId) return i;
    return -1;
}

TPolilineaCoords& TCjtoPolilineasCoords::NewFeature() {
    return lineas[lineas.Anyade(new TPolilineaCoords(this))];
}

int TCjtoPolilineasCoords::Anyade(TPolilineaCoords& feature) {
    feature.padre = this;
    // A pointer left from another set names a layer that isn't ours; cleared, it makes LayerOf
    // look the id up here and count the feature once.
    feature.capa = nullptr;
    const int position = lineas.Anyade(feature);
    LayerOf(feature);
    feature.Incre_Extremos(extremos);
    // This has to come before the foreign cells are dropped below, since AttachRow copies them
    // into the new row.
    if (dbf) AttachRow(feature, position);
    // It was of another table, whose cells are in this one now.
    if (feature.datos_dbf && (!dbf || feature.datos_dbf->parser != dbf.get())) feature.datos_dbf.reset();
    return position;
}

void TCjtoPolilineasCoords::AttachRow(TPolilineaCoords& feature, int position) {
    auto row = std::make_unique<TDatosShapeDBF>(&feature);
    // While rows match features, the new row goes to the feature's position, but not beyond the
    // end: position 7 in a table of 5 rows becomes row 5. Otherwise it is appended. On failure the
    // feature keeps the data it had.
    if (dbf->NuevoDatosShape(*row, rowsInOrder_ ? std::min(position, dbf->Numero()) : dbf->Numero()) < 0)
        return;
    const std::unique_ptr<TDatosShapeDBF> former = std::exchange(feature.datos_dbf, std::move(row));
    if (former && former->parser == dbf.get()) return;
    if (former) feature.datos_dbf->Asigna(*former);
    // Only the part of the name before the first bar goes into the table: "Main road|wide" gives
    // "Main road". An empty name writes nothing.
    const int details = feature.nombre.strchr('|');
    const DString name = details < 0 ? DString(feature.nombre) : feature.nombre.SubString(0, details);
    if (name.strlen()) feature.datos_dbf->SetFirstName(name);
}

void TCjtoPolilineasCoords::AlignRows() {
    if (!dbf) return;
    // Lists the row that each feature has now, or -1 for none. After the second of three features
    // has gone this is 0, 2, which differs from 0, 1, so KeepRows has to rearrange the table; a
    // list already in order costs no rewriting.
    std::vector<int> rows;
    for (const TPolilineaCoords& feature : lineas)
        rows.push_back(feature.datos_dbf && feature.datos_dbf->parser == dbf.get() ? feature.datos_dbf->record
                                                                                   : -1);
    rowsInOrder_ =
        std::ranges::equal(rows, std::views::iota(0, std::max(dbf->Numero(), 0))) || dbf->KeepRows(rows);
    // The table couldn't be rearranged, so the features keep their record numbers and AttachRow
    // appends from now on.
    if (!rowsInOrder_) return;
    int record = 0;
    for (TPolilineaCoords& feature : lineas) {
        if (!feature.datos_dbf) feature.datos_dbf = std::make_unique<TDatosShapeDBF>(&feature);
        dbf->GetDatosShape(record++, *feature.datos_dbf);
    }
}

int TCjtoPolilineasCoords::Anyade_Label(const TLabelCoord& label) {
    TPolilineaCoords& point = NewFeature();
    point.tipo = POLIL__PUNTO;
    point.nombre = label.texto;
    point.capa_id = label.capa_id;
    point.AddVertex(label);
    point.Crea_Rects();
    return Numero() - 1;
}

void TCjtoPolilineasCoords::Append(const TCjtoPolilineasCoords& other) {
    // A layer whose id is already here keeps its own style; the copied features simply join it.
    const auto known = capas.ById();
    for (const TCapaPolilineas& layer : other.capas.lista)
        if (!known.contains(layer.idcapa)) capas.AddLayer(layer.idcapa) = layer;
    // The count is taken beforehand, so appending a set to itself ends too.
    for (int i = 0, count = other.Numero(); i < count; i++)
        if (other.lineas.Existe(i)) NewFeature().CopyExactly(other[i]);
    TeModifique();
}

void TCjtoPolilineasCoords::Uncount(TPolilineaCoords& feature) {
    TCapaPolilineas* layer = std::exchange(feature.capa, {});
    // A layer of another set is left alone, and a count that was reset meanwhile doesn't fall
    // below 0.
    if (layer && layer->num_entidades > 0 && layer->GetPolilineas() == this) layer->num_entidades--;
}

// Takes the feature out without deleting it; the caller owns it afterwards.
bool TCjtoPolilineasCoords::Saca_Hijo(TElementoGPS& child) {
    if (child.Tipo() != OBJ_Polyline) return false;
    auto& feature = static_cast<TPolilineaCoords&>(child);
    const int position = lineas.Busca_Numero(&feature);
    if (position < 0) return false;
    if (position == linea_sel) ResetEditing();
    // The later features move down by one: with 5 selected, removing 2 makes it 4.
    if (position < linea_sel) linea_sel--;
    Uncount(feature);
    lineas.Eliminado_Objeto(position);
    // The cells are detached before AlignRows, which no longer lists this feature's row.
    if (feature.datos_dbf) feature.datos_dbf = feature.datos_dbf->Detached(&feature);
    AlignRows();
    return true;
}

void TCjtoPolilineasCoords::Elimina(int i) {
    TPolilineaCoords* feature = &lineas[i];
    // The parent is asked first. When it reports the deletion as done, the feature must not be
    // touched again and only the rows remain to be put right.
    if (padre && padre->DeleteElement(feature, 0)) return AlignRows();
    Saca_Hijo(*feature);
    delete feature;
    FeatureChanged();
}

void TCjtoPolilineasCoords::EliminaP(TPolilineaCoords* feature) {
    if (const int position = Busca_Polilinea(feature); position >= 0) Elimina(position);
}

// The other features keep their positions, so a loop can remove many. The table's rows don't match
// until CloseGaps has run.
void TCjtoPolilineasCoords::RemoveLeavingGap(int i) {
    if (!lineas.Existe(i)) return;
    if (i == linea_sel) ResetEditing();
    Uncount(lineas[i]);
    lineas.Elimina_sinDesp(i);
}

void TCjtoPolilineasCoords::CloseGaps() {
    // Positions are about to change, so the selection is remembered by address and looked up again
    // afterwards.
    const TPolilineaCoords* selected = Selected();
    lineas.Compacta();
    linea_sel = lineas.Busca_Numero(selected);
    AlignRows();
}

// `positions` names the old positions in their new order: 2, 0, 1 puts the third feature first.
void TCjtoPolilineasCoords::Reorder(std::span<const int> positions) {
    const TPolilineaCoords* selected = Selected();
    lineas.Reorder(positions);
    linea_sel = lineas.Busca_Numero(selected);
    AlignRows();
}

void TCjtoPolilineasCoords::PutBack(std::span<const FeatureList::Ranked> features) {
    const TPolilineaCoords* selected = Selected();
    lineas.PutBack(features);
    linea_sel = lineas.Busca_Numero(selected);
    AlignRows();
}

void TCjtoPolilineasCoords::Vacia() {
    // Editing ends while the selected feature still exists. The zoom levels aren't emptied.
    ResetEditing();
    lineas.Vacia();
    capas.Vacia();
    extremos.Vacia();
    ordenado_por_capa = false;
}

void TCjtoPolilineasCoords::SetType(char kind) {
    for (TPolilineaCoords& feature : lineas) feature.tipo = ETipoPolil(kind);
}

bool TCjtoPolilineasCoords::TakesKind(ETipoPolil kind) const {
    // The first feature decides for a shapefile, by shape and not by exact kind, so lines and
    // contours mix. An empty shapefile takes anything, and so does a set whose parent has another
    // extension.
    return !padre || !padre->nombre.es_extension("shp") || !lineas.Existe(0) ||
           ShapeOf(lineas[0].tipo) == ShapeOf(kind);
}

bool TCjtoPolilineasCoords::Puede_Nuevos_Poligonos() const { return TakesKind(POLIL__POLIGONO); }
bool TCjtoPolilineasCoords::Puede_Nuevas_Lineas() const { return TakesKind(POLIL__LINEA); }
bool TCjtoPolilineasCoords::Puede_Nuevos_Puntos() const { return TakesKind(POLIL__PUNTO); }

// ---- Layers and extent

TCapaPolilineas* TCjtoPolilineasCoords::LayerOf(TPolilineaCoords& feature) {
    TCapaPolilineas* layer = feature.capa;
    // The pointer is good only if the id still matches and the layer hangs in this set's own tree.
    // Otherwise the feature is counted out of the old layer and into the new one; with no layer of
    // that id the result is null.
    if (layer && layer->idcapa == feature.capa_id && layer->GetCapasMain() == &capas) return layer;
    Uncount(feature);
    feature.capa = layer = capas.Busca(feature.capa_id);
    if (layer) layer->num_entidades++;
    return layer;
}

void TCjtoPolilineasCoords::MoveToLayer(TPolilineaCoords& feature, int id) {
    // The id changes first; the mismatch with the bound layer is what makes LayerOf bind anew.
    feature.capa_id = id;
    LayerOf(feature);
}

void TCjtoPolilineasCoords::UpdateExtent() {
    extremos.Vacia();
    extremos.Incrementa(lineas.Extent());
}

void TCjtoPolilineasCoords::Crea_Rects(TMonitorProc* monitor) {
    auto layers = capas.ById();
    // Counts start from 0 and are raised once per feature, so calling this again doesn't add up.
    capas.Reset_num_entidades();
    for (TPolilineaCoords& feature : lineas) {
        // An unknown id puts a null entry in the map, and the reference fills it with the new
        // layer. Further features with that id find it and don't add another.
        TCapaPolilineas*& layer = layers[feature.capa_id];
        if (!layer) (layer = &capas.AddLayer(feature.capa_id))->nombre = DString("Layer-") << feature.capa_id;
        if (feature.capa != layer) feature.capa = layer;
        layer->num_entidades++;
        feature.Crea_Rects();
        if (TMonitorProc::HayStop(monitor)) break;
    }
    UpdateExtent();
}

void TCjtoPolilineasCoords::TeModifique(TeModifiqueParam* p) {
    // Unlike Crea_Rects this adds no layers and leaves the features' own boxes alone; a feature
    // whose id has no layer is bound to null.
    const auto layers = capas.ById();
    capas.Reset_num_entidades();
    for (TPolilineaCoords& feature : lineas) {
        const auto found = layers.find(feature.capa_id);
        TCapaPolilineas* layer = found == layers.end() ? nullptr : found->second;
        if (feature.capa != layer) feature.capa = layer;
        if (layer) layer->num_entidades++;
    }
    UpdateExtent();
    // The base is told last, when bindings, counts and extent are already right.
    TElementoGPS::TeModifique(p);
}

// Nothing is recounted here, so whoever calls it must have bound or uncounted the changed features
// already.
void TCjtoPolilineasCoords::FeatureChanged(TeModifiqueParam* p) {
    lineas.PrepareEdits();
    UpdateExtent();
    TElementoGPS::TeModifique(p);
}

bool TCjtoPolilineasCoords::Incre_Extremos(TRectCoord& r) {
    r.Incrementa(extremos);
    return Numero() || extremos.filled;
}

void TCjtoPolilineasCoords::Cambia_Datums_Todo(int from, int to) {
    // All vertices are about to move, so the index of their old places goes first.
    lineas.DropIndex();
    for (TPolilineaCoords& feature : lineas) feature.Cambia_Datums_Todo(from, to);
    UpdateExtent();
}

double TCjtoPolilineasCoords::Calcula_Escala() const {
    constexpr double kPixelsPerSegment = 3, kOfPoints = 1000;
    double length = 0;
    size_t segments = 0;
    bool points = false;
    for (const TPolilineaCoords& feature : lineas) {
        const std::span<const TPuntoCoord> vertices = feature.Vertices();
        points |= vertices.size() == 1;
        for (size_t i = 1; i < vertices.size(); i++, segments++)
            length += Distancia(vertices[i - 1], vertices[i]);
    }
    // Without segments there is no mean to divide by: single points get a fixed scale, an empty
    // set gets 1.
    if (!segments) return points ? kOfPoints : 1;
    const double mean = length / double(segments);
    // The mean segment shall take 3 pixels: 30 metres give 0.1 pixels per metre. A mean near 0, as
    // with repeated vertices, would make the scale explode.
    return mean < 0.000001 ? 1 : kPixelsPerSegment / mean;
}

bool TCjtoPolilineasCoords::Calcula_Puntos_Proy(unsigned short projection) {
    if (!projection) return false;
    const TProyeccionStock plane(projection);
    for (TPolilineaCoords& feature : lineas) feature.Project(plane);
    return true;
}

void TCjtoPolilineasCoords::Transforma_Puntos_Matrix(const TMatriz3& matrix, const TProyeccion* projection) {
    if (!projection) return;
    lineas.DropIndex();
    for (TPolilineaCoords& feature : lineas) {
        if (!feature.Project(*projection)) continue;
        // Each vertex goes from the plane through the matrix and back to coordinates. One that has
        // no way back stays where it was.
        for (int i = 0; i < feature.puntos.Numero(); i++)
            if (TPuntoCoord moved;
                projection->Proyeccion_a_Coords(matrix * feature.puntos_proy[i], moved, -1))
                feature.puntos[i].Set_xy_i({moved.lon, moved.lat});
        feature.VerticesChanged();
    }
    // The boxes, and with them the extent, still describe the old places until this runs.
    Crea_Rects();
}

// ---- As an element

int TCjtoPolilineasCoords::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (TPolilineaCoords& feature : lineas) children.Anyade(feature);
    return children.Numero();
}

bool TCjtoPolilineasCoords::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this || Busca_Polilinea(&e) >= 0;
}

bool TCjtoPolilineasCoords::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    if (p.copia || &child == this) return false;
    // All kinds are checked before anything is moved, so a refusal leaves both sides unchanged.
    bool fits = true;
    if (const auto* single = dynamic_cast<const TPolilineaCoords*>(&child)) fits = TakesKind(single->tipo);
    if (const auto* set = dynamic_cast<const TCjtoPolilineasCoords*>(&child))
        for (const TPolilineaCoords& feature : set->lineas) fits &= TakesKind(feature.tipo);
    if (!fits) {
        error = PtrIdiomaDef->Mapas[22400];  // "This shapefile holds another kind of shapes..."
        return false;
    }
    const auto take = [&](TPolilineaCoords& feature) {
        feature.UseProjection(static_cast<unsigned short>(proyeccion.GetHandle()));
        feature.Crea_Rects();
        // The layer has to exist before Anyade, whose LayerOf would otherwise bind the feature to
        // null.
        if (!capas.Busca(feature.capa_id))
            capas.AddLayer(feature.capa_id).nombre = DString("Layer-") << feature.capa_id;
        Anyade(feature);
    };
    if (child.Tipo() == OBJ_Polyline) {
        auto& feature = static_cast<TPolilineaCoords&>(child);
        // It is already a member: binding it to its layer is enough, and a second entry would make
        // it owned twice.
        if (feature.OwnerSet() == this) return LayerOf(feature), true;
        if (feature.OwnerSet()) feature.OwnerSet()->Saca_Hijo(feature);
        take(feature);
    } else if (child.Tipo() == OBJ_PolylineSet) {
        // Takes ownership of the incoming set, which is deleted at the end of this block. Until
        // then its table lives on, so that AttachRow can still copy cells from it.
        const std::unique_ptr<TCjtoPolilineasCoords> other(static_cast<TCjtoPolilineasCoords*>(&child));
        std::vector<TPolilineaCoords*> features;
        for (TPolilineaCoords& feature : other->lineas) features.push_back(&feature);
        // Lets go of the features without deleting them; the pointers collected above are now
        // their only holders.
        other->lineas.Vacia(false);
        for (TPolilineaCoords* feature : features) take(*feature);
    } else {
        return false;
    }
    FeatureChanged();
    return true;
}

bool TCjtoPolilineasCoords::Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& values) {
    if (field == CAMPO_PhotoZoomLevel) return niveles.Get_Lista_Campo(dc, field, values);
    return field == CAMPO_LineLayer && capas.Get_Lista_Campo(dc, field, values);
}

bool TCjtoPolilineasCoords::GravaStream(TFicheroStreamElementoGPS& s) {
    constexpr int kGpxStream = 3, kVersion = 22;
    if (s.formato == kGpxStream) return false;
    TDiccionarioZKV options;
    options.Lee_Lineas(s.opciones);
    const DString layer = options["layer"];
    // The features are chosen before writing because their number precedes them in the file. With
    // "layer" given as 4 only features of layer 4 are chosen; left empty, all are.
    std::vector<const TPolilineaCoords*> chosen;
    for (const TPolilineaCoords& feature : lineas)
        if (!layer.strlen() || feature.capa_id == layer.atoi()) chosen.push_back(&feature);

    TFicheroZKV& file = *s.fichero;
    file << kVersion;
    capas.GuardaL(file, 0, nullptr, 0);
    file << int(chosen.size());
    for (const TPolilineaCoords* feature : chosen) {
        feature->Guarda_Fitx_Polig(file, PROY_LatLon, kVersion);
        // A cancel leaves an incomplete file, with fewer features than the number written; the
        // caller learns it from the false.
        if (s.monitor && !s.monitor->Incre()) return false;
    }
    return true;
}

size_t TCjtoPolilineasCoords::MemoriaUsada() {
    size_t bytes = 0;
    for (TPolilineaCoords& feature : lineas) bytes += feature.MemoriaUsada();
    return bytes;
}
