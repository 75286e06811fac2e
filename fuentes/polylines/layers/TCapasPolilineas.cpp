/*
 * Keeps the tree of layers: finding, adding, moving and removing them. Each list owns its layers
 * and each layer may own a further list, so the searches and visits recurse downwards, while
 * GetCapasMain, GetMapa and GetPolilineas climb through `padre`. That link must therefore be right
 * whenever a layer changes lists, which AddLayer and TakeLayersOf see to. Free ids are chosen
 * against the whole tree, and the feature set is known to the top list alone.
 */
#include "polylines/layers/TCapasPolilineas.h"

#include "files/translations/TIdiomaDef.h"
#include "polylines/layers/MapOfLayers.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

constexpr const char* kPoiRoot = "POIs";

// Goes down into the sublayers of one layer before trying the next, and stops at the first match.
// Null when nothing matches.
template <class Matches>
const TCapaPolilineas* FindLayer(const TCapasPolilineas& list, const Matches& matches) {
    for (const TCapaPolilineas& layer : list.lista) {
        if (matches(layer)) return &layer;
        if (layer.subcapas)
            if (const TCapaPolilineas* found = FindLayer(*layer.subcapas, matches)) return found;
    }
    return nullptr;
}

// A null colour leaves the present one. The opacity becomes 0 to 255, cut off rather than rounded:
// 0.5 gives 127. The night style is copied last, so it takes all the changes made to the day
// style.
void Style(TCapaPolilineas& layer, bool visible, float farLimit, const TColorIG* colour, const TColorIG* fill,
           float opacity) {
    layer.bits.visible = visible;
    layer.zoom_dist = farLimit;
    layer.UpdateEscalasMPix();
    if (colour) layer.attr_dia.color = *colour;
    if (fill) layer.attr_dia.color_relleno = *fill;
    layer.attr_dia.alfa = int16_t(TruncInt(opacity * 255));
    layer.attr_noche = layer.attr_dia;
}

}  // namespace

// ---- Languages

void TListaIdiomasCapas::Lee_Header(const DString& text) {
    lista = text;
    // Stays 0, the first language, if the program's own isn't in the list. With "English,Deutsch"
    // and a German program it becomes 1.
    idioma = 0;
    const TPalabrasStr names(text, ",");
    for (int i = 0; i < names.Numero; i++)
        if (!Dstrcmpi(names[i], TIdiomaDef::Nombre_Idioma())) idioma = i;
}

// A name without a bar, or with one at its very start, is left alone. For "Roads|Carreteras"
// language 1 gives "Carreteras", and language 2, which has no part, falls back to "Roads".
void TListaIdiomasCapas::FiltraPDA(DString& name) const {
    if (name.strchr('|') < 1) return;
    const TPalabrasStr parts(std::as_const(name), "|");
    name = parts[idioma >= 0 && idioma < parts.Numero ? idioma : 0];
    name.Saca_EspaciosTabs_AntesDespues();
}

void TListaIdiomasCapas::Filtra(DString& name, DString& whole) const {
    // Must come first, since the filter cuts `name` down to one language.
    whole = name;
    FiltraPDA(name);
}

// ---- Any list

TCapasPolilineas::TCapasPolilineas(TElementoGPS* parent, bool isLevelTable)
    : TElementoGPS(OBJ_LayerList, parent), es_clase(isLevelTable) {}

// The layers are destroyed after this body, together with `lista`. Without a parent they can't
// reach back into a list that is half gone.
TCapasPolilineas::~TCapasPolilineas() {
    for (TCapaPolilineas& layer : lista) layer.padre = nullptr;
}

// Copies everything into a separate list before emptying this one, because `other` may be this
// list or lie below it. Only the layers change: `fija`, `es_clase` and `featureSet` stay.
TCapasPolilineas& TCapasPolilineas::operator=(const TCapasPolilineas& other) {
    TCapasPolilineas copy(nullptr, es_clase);
    for (const TCapaPolilineas& layer : other.lista) copy.AddLayer(layer.idcapa) = layer;
    Vacia();
    TakeLayersOf(copy);
    return *this;
}

void TCapasPolilineas::Vacia() { lista.Vacia(); }

void TCapasPolilineas::TakeLayersOf(TCapasPolilineas& other) {
    // Taking from itself would add to the list while walking it, and then empty it.
    if (&other == this) return;
    other.lista.Expande();
    for (TCapaPolilineas& layer : other.lista) {
        layer.padre = this;
        lista.Anyade(layer);
    }
    // Empties the list without deleting, as the layers now belong to this one.
    other.lista.Vacia(false);
}

const TCapaPolilineas* TCapasPolilineas::Busca(int id) const {
    return FindLayer(*this, [&](const TCapaPolilineas& layer) { return layer.idcapa == id; });
}

TCapaPolilineas* TCapasPolilineas::Busca(int id) {
    return const_cast<TCapaPolilineas*>(std::as_const(*this).Busca(id));
}

std::unordered_map<int, TCapaPolilineas*> TCapasPolilineas::ById() const {
    std::unordered_map<int, TCapaPolilineas*> layers;
    // try_emplace keeps the first layer of an id that occurs twice, the same one that Busca gives.
    ForEachLayer([&](TCapaPolilineas& layer) { layers.try_emplace(layer.idcapa, &layer); });
    return layers;
}

// Doesn't look into sublayers, so -1 doesn't mean that the id is free.
int TCapasPolilineas::CapaId_to_Index(int id) const {
    for (int i = 0; i < lista.Numero(); i++)
        if (lista[i].idcapa == id) return i;
    return -1;
}

int TCapasPolilineas::BuscaId(const char* name, int notFound) const {
    const TCapaPolilineas* found =
        FindLayer(*this, [&](const TCapaPolilineas& layer) { return !layer.nombre.Strcmp(name); });
    return found ? found->idcapa : notFound;
}

int TCapasPolilineas::BuscaId_o_Anyade(const char* name) {
    const int id = BuscaId(name, -1);
    return id != -1 ? id : Anyade(name, true, 0, nullptr, nullptr, 1, -1);
}

void TCapasPolilineas::GetListaCapasInt(VectorS<int>& ids) const {
    ForEachLayer([&](const TCapaPolilineas& layer) { ids.Anyade(layer.idcapa); });
}

// Looks for a layer outside the range, both ends of which are allowed. An empty list passes.
bool TCapasPolilineas::Verifica_Rango_idcapas(int lowest, int highest) const {
    return !FindLayer(
        *this, [&](const TCapaPolilineas& layer) { return layer.idcapa < lowest || layer.idcapa > highest; });
}

// Climbs while the parents are layers or lists and remembers the last list met. From a sublayer's
// list that leads over the layer to the list holding it, and ends below the map.
TCapasPolilineas* TCapasPolilineas::GetCapasMain() {
    TCapasPolilineas* top = this;
    for (TElementoGPS* e = padre; e && (e->Tipo() == OBJ_Layer || e->Tipo() == OBJ_LayerList); e = e->padre)
        if (e->Tipo() == OBJ_LayerList) top = static_cast<TCapasPolilineas*>(e);
    return top;
}

TMapaVectorialBase* TCapasPolilineas::GetMapa() {
    for (TElementoGPS* e = GetPadre(); e; e = e->GetPadre())
        if (auto* map = dynamic_cast<MapOfLayers*>(e)) return map->VectorData();
    return nullptr;
}

// Lists of sublayers don't need `featureSet`, since it is read from the top one.
TCjtoPolilineasCoords* TCapasPolilineas::GetPolilineas() { return GetCapasMain()->featureSet; }

// Takes the direct sublayers of a layer named "POIs", at whatever depth that lies, but not the one
// with the name excluded here.
void TCapasPolilineas::GetCategoriesPOIS(VectorP<TElementoGPS>& categories) {
    ForEachLayer([&](TCapaPolilineas& layer) {
        const TCapaPolilineas* above = layer.GetCapaMadre();
        if (above && !above->nombre.Strcmp(kPoiRoot) && layer.nombre.Strcmp("POI no seleccionable"))
            categories.Anyade(layer);
    });
}

TCapaPolilineas& TCapasPolilineas::AddLayer(int id) {
    TCapaPolilineas& layer = lista[lista.Anyade(new TCapaPolilineas(this, es_clase))];
    layer.idcapa = id;
    return layer;
}

void TCapasPolilineas::Anyade(int id, bool visible, float farLimit, const TColorIG* colour,
                              const TColorIG* fill, float opacity) {
    Style(AddLayer(id), visible, farLimit, colour, fill, opacity);
}

int TCapasPolilineas::Anyade(const char* name, bool visible, float farLimit, const TColorIG* colour,
                             const TColorIG* fill, float opacity, int id) {
    // A layer of that name anywhere below is returned as it is, and the style passed in is not
    // applied to it.
    if (const int known = BuscaId(name, 0)) return known;
    TCapaPolilineas& layer = AddLayer(id < 0 ? CreaTipoUser() : id);
    layer.nombre = name;
    Style(layer, visible, farLimit, colour, fill, opacity);
    return layer.idcapa;
}

// Asks the top list, so an id made for a sublayer doesn't clash with one elsewhere in the tree.
// With 1, 2 and 4 taken the result is 3.
int TCapasPolilineas::CreaTipoUser() {
    const auto taken = GetCapasMain()->ById();
    int id = 1;
    while (taken.contains(id)) id++;
    return id;
}

// Tries its own layers first, then those of each sublayer list. False when the layer isn't in this
// tree.
bool TCapasPolilineas::EliminaCapa(TCapaPolilineas* layer) {
    if (lista.EliminaP(layer)) return true;
    for (TCapaPolilineas& own : lista)
        if (own.subcapas && own.subcapas->EliminaCapa(layer)) return true;
    return false;
}

// Relies on up-to-date `num_entidades`. Sublayers are cleared first, so a layer without features
// that loses its last sublayer goes too: with two empty sublayers that makes 3 removed.
int TCapasPolilineas::EliminaCapasVacias() {
    int removed = 0;
    // Runs backwards, because a removal shifts the layers behind it.
    for (int i = lista.Numero() - 1; i >= 0; i--) {
        TCapaPolilineas& layer = lista[i];
        if (layer.subcapas) removed += layer.subcapas->EliminaCapasVacias();
        if (layer.subcapas && layer.subcapas->TieneHijos()) continue;
        // A layer that has features stays, but loses its empty list.
        layer.subcapas.reset();
        if (layer.num_entidades) continue;
        lista.Elimina(i);
        removed++;
    }
    return removed;
}

// At most one layer in the tree ends up active, and it is made visible. Null leaves none active.
TCapasPolilineas* TCapasPolilineas::SetCapaActiva(TCapaPolilineas* active) {
    ForEachLayer([&](TCapaPolilineas& layer) {
        layer.activa = &layer == active;
        if (layer.activa) layer.bits.visible = true;
    });
    return this;
}

int TCapasPolilineas::GetNumCapaActiva(bool firstIfNone, bool inSublayers) const {
    for (const TCapaPolilineas& layer : lista)
        if (layer.activa) return layer.idcapa;
    // The layers of this list went first. The recursion passes false, since otherwise a sublist
    // with nothing active would answer with its first layer and end the search.
    for (const TCapaPolilineas& layer : lista)
        if (inSublayers && layer.subcapas)
            if (const int id = layer.subcapas->GetNumCapaActiva(false, true); id > 0) return id;
    return !firstIfNone ? -1 : lista.Numero() ? lista[0].idcapa : 0;
}

void TCapasPolilineas::Reset_num_entidades() {
    ForEachLayer([](TCapaPolilineas& layer) { layer.num_entidades = 0; });
}

// ---- The top list

TCapasPolilineasMain& TCapasPolilineasMain::operator=(const TCapasPolilineasMain& other) {
    idiomas = other.idiomas;
    // The layers are about to be replaced, so what was known of their transparency no longer
    // holds.
    transparencia32 = kNotKnown;
    TCapasPolilineas::operator=(other);
    return *this;
}

// With `onlyRoot` it looks for "POIs" in this very list and appends that layer itself, not its
// categories. Nothing is appended if there is none.
void TCapasPolilineasMain::GetCategoriesPOIS(VectorP<TElementoGPS>& categories, bool onlyRoot) {
    if (!onlyRoot) return GetCategoriesPOIS(categories);
    for (TCapaPolilineas& layer : lista)
        if (!layer.nombre.Strcmp(kPoiRoot)) return void(categories.Anyade(layer));
}
