/*
 * Copies features, creates their optional records on demand and passes on the news of a change.
 * Asigna merges: records that the source lacks stay as they are in the target, whereas CopyExactly
 * drops them. Both set the vertices first, then call VerticesChanged, and only then copy the
 * attributes. TeModifique is the step after an edit: it refreshes derived data and tells the
 * database record, the parent or the owning set.
 */
#include "polylines/feature/TPolilineaCoords.h"

#include "formats/dbf/TDatosShapeDBF.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

template <class Record>
Record& Ensure(std::unique_ptr<Record>& record) {
    if (!record) record = std::make_unique<Record>();
    return *record;
}

template <class Record>
void CopyOrDrop(std::unique_ptr<Record>& own, const std::unique_ptr<Record>& other) {
    own = other ? std::make_unique<Record>(*other) : nullptr;
}

// All attributes that aren't records of their own.
void CopyPlainAttributes(TPolilineaCoords& to, const TPolilineaCoords& from) {
    to.tipo = from.tipo;
    to.capa_id = from.capa_id;
    to.capa = from.capa;
    to.nivel = from.nivel;
    to.sentido = from.sentido;
    to.nombre = from.nombre;
    to.bits.visible = from.bits.visible;
    // In a set that has `news`, a feature keeps its own `id_origen`.
    if (const TCjtoPolilineasCoords* set = to.OwnerSet(); !set || !set->lineas.news)
        to.id_origen = from.id_origen;
    if (!to.roadNumber) to.roadNumber = from.roadNumber;  // a deleted road that returns is the same
    to.longitud = from.longitud;
}

}  // namespace

bool TAttrLines::operator==(const TAttrLines& o) const {
    return color == o.color && color_relleno == o.color_relleno && estilo_linea == o.estilo_linea &&
           estilo_relleno == o.estilo_relleno && ancho_pix == o.ancho_pix && ancho_metros == o.ancho_metros &&
           alfa == o.alfa && altura == o.altura && altura_techo == o.altura_techo && max_mpix == o.max_mpix;
}

TPolilineaCoords::TPolilineaCoords(TElementoGPS* parent) : TElementoGPS(OBJ_Polyline, parent) {}

TPolilineaCoords::TPolilineaCoords(const TPolilineaCoords& other) : TPolilineaCoords() { CopyExactly(other); }

TPolilineaCoords& TPolilineaCoords::operator=(const TPolilineaCoords& other) {
    Asigna(other, -1, -1);
    return *this;
}

TPolilineaCoords::~TPolilineaCoords() {
    // The record points back at its feature and must not go on doing so once that is gone.
    if (datos_dbf) datos_dbf->padre = nullptr;
}

TAttrLines& TPolilineaCoords::Act_AttrLines() { return Ensure(attr_lines); }
TAttrFont& TPolilineaCoords::Act_AttrFont() { return Ensure(attr_font); }
TExtRoutingInfo& TPolilineaCoords::RoutingInfo() { return Ensure(ext_routing); }

void TPolilineaCoords::Asigna(const TPolilineaCoords& other, int first, int last) {
    // SetVertices empties the points before it reads the new ones, so assigning a part of itself
    // needs a copy.
    if (&other == this) return Asigna(TPolilineaCoords(other), first, last);
    const std::span<const TPuntoCoord> all = other.Vertices();
    const int count = int(all.size());
    first = std::max(first, 0);
    // `last` is inclusive, and negative means up to the end: 2 to 5 takes four vertices.
    if (last < 0 || last >= count) last = count - 1;
    if (last >= first) SetVertices(all.subspan(first, last - first + 1));

    // Has to follow SetVertices, which drops the rings.
    CopyOrDrop(poly_counts, other.poly_counts);
    if (poly_counts && last >= first && puntos.Numero() != count) {
        std::vector<int> kept;
        other.ForEachRing(
            [&](int from, int n) { kept.push_back(std::min(from + n, last + 1) - std::max(from, first)); });
        SetRings(kept);
    }
    VerticesChanged();
    Asigna_Atributos(other);
    if (other.ext_routing) RoutingInfo() = *other.ext_routing;
}

void TPolilineaCoords::Asigna_Atributos(const TPolilineaCoords& other) {
    CopyPlainAttributes(*this, other);
    if (other.attr_lines) Act_AttrLines() = *other.attr_lines;
    if (other.attr_font) Act_AttrFont() = *other.attr_font;
    if (datos_dbf && other.datos_dbf) datos_dbf->Asigna(*other.datos_dbf);
    // The length copied from the other feature holds only for the same number of vertices; 0
    // discards it.
    if (puntos.Numero() != other.puntos.Numero()) longitud = 0;
    Crea_Rects();
}

void TPolilineaCoords::CopyExactly(const TPolilineaCoords& other) {
    if (&other == this) return;
    SetVertices(other.Vertices());
    // Sets `longitud` to 0, so it must come before the attributes, which bring the other's length.
    VerticesChanged();
    CopyPlainAttributes(*this, other);
    CopyOrDrop(poly_counts, other.poly_counts);
    CopyOrDrop(attr_lines, other.attr_lines);
    CopyOrDrop(attr_font, other.attr_font);
    CopyOrDrop(ext_routing, other.ext_routing);
    tipo_dato_aux = other.tipo_dato_aux;
    if (!proy_puntos) proy_puntos = other.proy_puntos;
}

void TPolilineaCoords::Vacia() {
    puntos.Vacia();
    proy_puntos = 0;
    VerticesChanged();
}

bool TPolilineaCoords::Clonate(TParamsClonate& p) const {
    if (p.tipo != OBJ_Polyline || !p.destino) return false;
    auto& copy = static_cast<TPolilineaCoords&>(*p.destino);
    // Plain assignment, so attribute records that only the destination has survive.
    copy = *this;
    copy.tipo_dato_aux = tipo_dato_aux;
    // A destination with its own record has already received the values in the assignment;
    // otherwise it gets a detached one tied to the copy.
    if (datos_dbf && !copy.datos_dbf) copy.datos_dbf = datos_dbf->Detached(&copy);
    return true;
}

// With what its first picture adds: files of maps tell it, and are the same before and after.
size_t TPolilineaCoords::MemoriaUsada() {
    return sizeof *this + puntos.Numero() * (sizeof(TPuntoCoord) + sizeof(vector2D));
}

double TPolilineaCoords::Altura_Defecto() const {
    // The feature's own altitude comes first, then that of its first vertex, and without vertices
    // the mark for none.
    if (attr_lines && TAttrLines::IsAltitude(attr_lines->altura)) return attr_lines->altura;
    return puntos.Existe(0) ? puntos[0].alt : TAttrLines::kNoAltitude;
}

TCjtoPolilineasCoords* TPolilineaCoords::OwnerSet() const { return list_ ? &list_->set : nullptr; }

void TPolilineaCoords::VerticesChanged() {
    // What was derived from the old vertices is dropped here; only the rectangles are rebuilt at
    // once. The rings aren't touched: callers see to them.
    puntos_proy.Vacia();
    chunks_.reset();
    ground_.reset();
    proy_error = false;
    polygon_gl = UnknownWinding;
    longitud = 0;
    if (longitudes) longitudes->Vacia();
    Crea_Rects();
}

void TPolilineaCoords::TeModifique(TeModifiqueParam* p) {
    VerticesChanged();
    // Rings are only brought up to date where some are recorded already; a feature without them
    // isn't searched here.
    if (poly_counts && poly_counts->counts.Numero()) CalculaPolyCounts();
    // Comes after the refresh, so that the area is that of the new vertices and rings; its sign is
    // dropped.
    if (datos_dbf) datos_dbf->Elem_Modificado(std::abs(Area()));
    // A parent that saves the feature itself ends the matter: neither the set nor the base class
    // is told.
    if (padre && padre->SaveElement(this)) return;

    TCjtoPolilineasCoords* set = OwnerSet();
    // Only a writable feature whose parent is its own set is marked as modified and reported
    // there; others take the general way.
    if (!set || padre != set || bits.solo_lectura) return TElementoGPS::TeModifique(p);
    bits.modificado = true;
    set->LayerOf(*this);
    set->FeatureChanged(p);
}
