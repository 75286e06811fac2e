/*
 * Gives a layer its name, its copies and its way up the tree. GetCapasMain, GetMapa and
 * GetPolilineas ask the list in `padre`, which climbs further, so a layer outside a list gets null
 * from them. Copying sends the plain attributes through Asigna_Atributos and the sublayers through
 * the assignment of their list, while the parent link and the shared cell stay with each object.
 * LayerRef shares that cell, and the destructor writes null into it.
 */
#include "polylines/layers/TCapaPolilineas.h"

#include "drawing/bitmaps/TDibIGyMask.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/layers/TCapasPolilineas.h"

namespace {

// The names of the built-in ids are a series of texts, in this order.
constexpr int kNamedIds[] = {1000,  101,   3000,  3001,  3002,  3010,  3020,  3030,  3090,
                             3040,  3050,  3060,  3070,  4000,  5000,  6000,  7000,  8001,
                             9000,  10000, 10010, 10020, 10031, 10032, 10033, 10034, 10040,
                             10050, 10060, 11000, 12000, 13000, 15000, 16000};

// Null also when the parent is something other than a list, so callers needn't check the type
// before the cast.
TCapasPolilineas* ListOf(const TCapaPolilineas& layer) {
    return layer.padre && layer.padre->Tipo() == OBJ_LayerList ? static_cast<TCapasPolilineas*>(layer.padre)
                                                               : nullptr;
}

}  // namespace

// The position in kNamedIds is the position in the series of texts: 5000 stands at index 14 and
// takes the text 14 places after the first. The two must be extended together. An id outside the
// table, such as 9999, gives null.
const char* GetNombreCapa(ECapas id) {
    const int* place = std::ranges::find(kNamedIds, id);
    // "Layer 1000"
    return place == std::end(kNamedIds) ? nullptr
                                        : TIdiomaDefGPS::Layers(0).Next(int(place - kNamedIds)).c_str();
}

// Leaves `text` as it was when the id has no name.
bool GetNombreCapa(ECapas id, DString& text) {
    const char* name = GetNombreCapa(id);
    if (name) text = name;
    return name;
}

LayerRef::LayerRef(TCapaPolilineas* layer) {
    if (layer) cell_ = layer->self_;
}

TCapaPolilineas::TCapaPolilineas(TElementoGPS* parent, bool isLevel)
    : TElementoGPS(OBJ_Layer, parent), es_clase(isLevel), self_(std::make_shared<TCapaPolilineas*>(this)) {}

// The copy starts without a parent and with a cell of its own, so references to `other` don't
// follow it.
TCapaPolilineas::TCapaPolilineas(const TCapaPolilineas& other) : TCapaPolilineas(nullptr, other.es_clase) {
    *this = other;
}

// The cell may outlive the layer through its other owners, so it is set to null before anything is
// torn down. The sublayers go next, while the members of this layer still exist.
TCapaPolilineas::~TCapaPolilineas() {
    *self_ = nullptr;
    subcapas.reset();
}

TCapaPolilineas& TCapaPolilineas::operator=(const TCapaPolilineas& other) {
    if (&other == this) return *this;
    Asigna_Atributos(other);
    altura = other.altura;
    // Holding the old sublayers until the return keeps `other` alive if it is among them.
    const std::unique_ptr<TCapasPolilineas> former = std::move(subcapas);  // `other` may be one of them
    if (other.subcapas) Sublayers() = *other.subcapas;
    return *this;
}

void TCapaPolilineas::Asigna_Atributos(const TCapaPolilineas& other) {
    idcapa = other.idcapa;
    nombre = other.nombre;
    nombre_idiomas = other.nombre_idiomas;
    attr_dia = other.attr_dia;
    attr_noche = other.attr_noche;
    activa = other.activa;
    zoom_prox = other.zoom_prox;
    zoom_dist = other.zoom_dist;
    velocidad = other.velocidad;
    fitx_icono = other.fitx_icono;
    clase_ruta = other.clase_ruta;
    etiquetar = other.etiquetar;
    dim = other.dim;
    bits.visible = other.bits.visible;
    tipo_global = other.tipo_global;
    ver_subcapas = other.ver_subcapas;
    opciones_relleno = other.opciones_relleno;
    // The pixel scales aren't copied but follow from the limits just set, so this has to come
    // after them.
    UpdateEscalasMPix();
}

// Reaches sublayers at all depths. Each keeps its id, names and active mark: with the parent's id,
// its features would no longer find it.
void TCapaPolilineas::Imponer_Props_a_Hijos() {
    if (!subcapas) return;
    subcapas->ForEachLayer([&](TCapaPolilineas& layer) {
        const auto own = std::tuple(layer.idcapa, DString(layer.nombre), layer.nombre_idiomas, layer.activa);
        layer.Asigna_Atributos(*this);
        std::tie(layer.idcapa, layer.nombre, layer.nombre_idiomas, layer.activa) = own;
    });
}

// The new list gets this layer as its parent, which the climbs to the top and to the map depend
// on.
TCapasPolilineas& TCapaPolilineas::Sublayers() {
    if (!subcapas) subcapas = std::make_unique<TCapasPolilineas>(this);
    return *subcapas;
}

TCapasPolilineas* TCapaPolilineas::GetCapasMain() const {
    return ListOf(*this) ? ListOf(*this)->GetCapasMain() : nullptr;
}

// Skips the list in between. For a layer of the top list, what lies above is no layer, and the
// result is null.
TCapaPolilineas* TCapaPolilineas::GetCapaMadre() const {
    TElementoGPS* above = ListOf(*this) ? padre->padre : padre;
    return above && above->Tipo() == OBJ_Layer ? static_cast<TCapaPolilineas*>(above) : nullptr;
}

// The layer itself counts too, not just those above it.
bool TCapaPolilineas::EsCapaIdoParents(int id) const {
    for (const TCapaPolilineas* layer = this; layer; layer = layer->GetCapaMadre())
        if (layer->idcapa == id) return true;
    return false;
}

TMapaVectorialBase* TCapaPolilineas::GetMapa() { return ListOf(*this) ? ListOf(*this)->GetMapa() : nullptr; }

TCjtoPolilineasCoords* TCapaPolilineas::GetPolilineas() {
    return ListOf(*this) ? ListOf(*this)->GetPolilineas() : nullptr;
}

const char* TCapaPolilineas::Nom__Elemento() const {
    if (!nombre.strlen()) return GetNombreCapa(ECapas(idcapa));
    const char* translated = TIdiomaDef::Sustituye_Id_Idioma_Fast(nombre);
    return translated ? translated : nombre.c_str();
}

// Maps have many layers of one name, such as those for kinds of restaurants. Here they differ.
void TCapaPolilineas::Nom__Elemento(DString& text) {
    text = Nom__Elemento();
    // A layer named only by its id gets no number.
    const TCapasPolilineas* const all = nombre.strlen() ? GetCapasMain() : nullptr;
    if (!all) return;
    // `same` counts the layers of this name in tree order, and `own` keeps the count reached at
    // this one. Three layers called "Bar" show as "Bar", "Bar (2)" and "Bar (3)".
    int same = 0, own = 0;
    all->ForEachLayer([&](const TCapaPolilineas& layer) {
        if (layer.nombre == nombre) same++;
        if (&layer == this) own = same;
    });
    if (own > 1) text << " (" << own << ")";
}

// Leaves out the number, so layers of one name compare as equal.
DString TCapaPolilineas::StrForComparations() const { return Nom__Elemento(); }

// Each layer counts without its sublayers, so adding up the whole tree counts no feature twice.
int TCapaPolilineas::NumEntidadesEnHijos() const {
    int total = 0;
    if (subcapas) subcapas->ForEachLayer([&](const TCapaPolilineas& layer) { total += layer.num_entidades; });
    return total;
}
