/*
 * Changes the painting order of a set's features, and removes, merges or simplifies what styles
 * them. Each sort gives every feature a number, lets SortedPositions list the old positions by it
 * and hands that list to Reorder, which takes the selection and the table's rows along. Removing a
 * layer or merging its sublayers ends in TeModifique, which binds and counts the features anew.
 * The style operations change only the features' own attributes, not the layers.
 */
#include <unordered_set>

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

// The positions by growing key; equal ones stay in order.
template <class Key>
std::vector<int> SortedPositions(TCjtoPolilineasCoords& set, Key key) {
    // The position is the second half of each pair, so it decides between equal keys and a plain
    // sort is enough.
    std::vector<std::pair<double, int>> keyed;
    for (int i = 0; i < set.Numero(); i++)
        if (set.lineas.Existe(i)) keyed.emplace_back(key(set[i]), i);
    std::ranges::sort(keyed);
    const auto positions = std::views::values(keyed);
    return {positions.begin(), positions.end()};
}

template <class T>
void DropIfEqual(T& own, const T& layers, const T& unset) {
    if (own == layers) own = unset;
}

}  // namespace

void TCjtoPolilineasCoords::Reordena_Poligonos(int order) {
    // Negated, large values sort first: 500 and 20 become -500 and -20. Values up to 1 all become
    // 0 and so come last, painted on top, in their former order.
    const auto largestFirst = [](double value) { return value > 1 ? -value : 0; };
    if (order == ByArea)
        Reorder(SortedPositions(*this, [&](TPolilineaCoords& f) {
            return largestFirst(f.tipo == POLIL__POLIGONO ? std::abs(f.Area()) : 0);
        }));
    if (order == ByDimension)
        Reorder(SortedPositions(
            *this, [&](TPolilineaCoords& f) { return largestFirst(LayerOf(f) ? f.capa->dim : 0); }));
    // The south comes first; a feature without vertices gets the lowest key and precedes all
    // others.
    if (order == ByLatitude)
        Reorder(SortedPositions(
            *this, [](TPolilineaCoords& f) { return f.puntos.Numero() ? f.puntos[0].lat : -HUGE_VAL; }));
}

void TCjtoPolilineasCoords::SortPoligonsByLayer(TMonitorProc* monitor) {
    // "Sorting by layers"
    if (monitor) monitor->Process = PtrIdiomaDef->DudazUZI[24280];
    if (!TMonitorProc::HayStop(monitor)) TMonitorProc::Start(monitor, 1);
    OrdenarPoligs_Por_Capa();
    TMonitorProc::Incre(monitor);
}

void TCjtoPolilineasCoords::OrdenarPoligs_Por_Capa(TMonitorProc*) {
    std::unordered_map<int, size_t> ranks;  // ids without a layer follow, each in a run too
    // An id takes the next free rank when first met and keeps it: layers 7 and 3 get 0 and 1, then
    // an unlisted id 9 gets 2.
    const auto rank = [&](int id) { return double(ranks.try_emplace(id, ranks.size()).first->second); };
    capas.ForEachLayer([&](const TCapaPolilineas& layer) { rank(layer.idcapa); });
    Reorder(SortedPositions(*this, [&](TPolilineaCoords& f) { return rank(f.capa_id); }));
    ordenado_por_capa = true;
}

void TCjtoPolilineasCoords::Elimina_Capa(TCapaPolilineas* layer, bool withFeatures) {
    if (!layer) return;
    const bool level = layer->es_clase;
    // The ids are collected before EliminaCapa, so that the loop below needn't read the layer
    // after its removal.
    std::unordered_set<int> gone{layer->idcapa};
    if (layer->subcapas)
        layer->subcapas->ForEachLayer([&](const TCapaPolilineas& l) { gone.insert(l.idcapa); });
    (level ? niveles : capas).EliminaCapa(layer);
    if (withFeatures) {
        lineas.DropIndex();
        // Positions hold while gaps are left, so the loop can go on counting; CloseGaps then moves
        // everything once.
        for (int i = 0; i < Numero(); i++)
            if (lineas.Existe(i) && gone.contains(level ? lineas[i].nivel : lineas[i].capa_id))
                RemoveLeavingGap(i);
        CloseGaps();
    }
    TeModifique();
}

void TCjtoPolilineasCoords::Fusiona_Subcapas(TCapaPolilineas& layer) {
    if (!layer.subcapas) return;
    const auto sublayers = layer.subcapas->ById();
    for (TPolilineaCoords& feature : lineas)
        if (sublayers.contains(feature.capa_id)) feature.capa_id = layer.idcapa;
    layer.subcapas->Vacia();
    layer.subcapas.reset();
    TeModifique();
}

int TCjtoPolilineasCoords::EliminaCapasVacias() {
    Crea_Rects();
    return capas.EliminaCapasVacias();
}

void TCjtoPolilineasCoords::Modifica_Todo_Por_Capa() {
    for (TPolilineaCoords& feature : lineas) {
        // Moving it out leaves the feature without a line style; only an altitude is carried over
        // into a new one.
        const std::unique_ptr<TAttrLines> former = std::move(feature.attr_lines);
        feature.attr_font.reset();
        if (former && TAttrLines::IsAltitude(former->altura)) feature.Act_AttrLines().altura = former->altura;
    }
}

void TCjtoPolilineasCoords::DropStylesOfLayers() {
    constexpr TAttrLines unset;
    const auto layers = capas.ById();
    for (TPolilineaCoords& feature : lineas) {
        const auto layer = feature.attr_lines ? layers.find(feature.capa_id) : layers.end();
        if (layer == layers.end()) continue;
        TAttrLines& own = *feature.attr_lines;
        const TAttrLines& day = layer->second->attr_dia;
        const auto drop = [&](auto... members) {
            (DropIfEqual(own.*members, day.*members, unset.*members), ...);
        };
        drop(&TAttrLines::color, &TAttrLines::color_relleno, &TAttrLines::estilo_relleno,
             &TAttrLines::estilo_linea, &TAttrLines::alfa, &TAttrLines::ancho_pix, &TAttrLines::ancho_metros,
             &TAttrLines::icono);
        if (own == unset && !own.icono) feature.attr_lines.reset();
    }
}
