/*
 * Keeps the ordered list of models that answer for the ground, and a spatial index over it. `own_`
 * and `layers_` are the sources; `all_` is rebuilt from them by Actu_Lista_Refs, which also sets
 * each model's `listedIn` and ends in IndexExtents. Changes to `own_` pass through ListsChanged,
 * which goes by way of the maps when there are any. Models call back through `listedIn` when they
 * load another grid or are destroyed, so pointers in `all_` must stay alive until the next
 * rebuild.
 */
#include "dem3d/relief/TRelieves.h"

#include <algorithm>

#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "maps/element/MapConstants.h"
#include "maps/mapset/TCjtoCharts.h"

namespace {

// With the cell that a grid answers beyond its border, and room for sides that bend.
IndexBox BoxOf(const Tdem& grid) {
    constexpr double kBendShare = 0.02, kMetresOfDegree = 111000, kLeastCosine = 0.01;
    // With no known extent the box takes in the whole globe, so the model is asked everywhere and
    // not missed.
    if (!grid.extent.filled) return {-360, -180, 360, 180};
    const IndexBox box{grid.extent.SW.x, grid.extent.SW.y, grid.extent.NE.x, grid.extent.NE.y};
    // Taken at the latitude farthest from the equator, where a degree of longitude is shortest and
    // the margin in degrees must be widest.
    const double cosine = std::cos(std::max(std::abs(box.minY), std::abs(box.maxY)) * M_PI / 180);
    const double bend = grid.projection.GetUsaMetros() ? kBendShare * (box.maxX - box.minX) : 0;
    // Two cells turned into degrees: 30 m at latitude 60 gives 60 / 111000 / 0.5, about 0.0011.
    // The least cosine keeps the division bounded at the poles. A grid in metres that is 5 degrees
    // wide gets 0.1 more for its bend.
    const double margin = bend + 2 * grid.meanCell / kMetresOfDegree / std::max(cosine, kLeastCosine);
    return {box.minX - margin, box.minY - margin, box.maxX + margin, box.maxY + margin};
}

}  // namespace

TRelieves::TRelieves(TElementoGPS* parent, TCjtoCharts* maps)
    : TElementoGPS(OBJ_ElevationModelSet, parent), maps_(maps) {
    nombre = "Relleus";
    bits.visible = true;
    // Even an empty set gets a built index and a version of its own.
    IndexExtents();
}

TRelieves::~TRelieves() {
    // The own models are destroyed after this body, and the layers may live on; neither may call
    // Forget on a set that is going away.
    for (TRelieve* relief : all_) relief->listedIn = nullptr;
    for (const auto& relief : own_) relief->padre = nullptr;
}

// ---- The lists

bool TRelieves::Anyade(TRelieve* relief, int index) {
    // On false the caller still owns the model. One already in `own_` is refused, as it would
    // otherwise be deleted twice.
    if (!relief || index < -1 || index > OwnCount() || Busca_Elemento_GPS(*relief)) return false;
    relief->SetPadre(this);
    relief->CalcTipoMapa();
    own_.emplace(index < 0 ? own_.end() : own_.begin() + index, relief);
    // The sort overrides `index` except among equal cells: a 50 m model put at 0 before 30 and 90
    // ends up between them.
    Reordena_Petit_Gran();
    ListsChanged();
    return true;
}

void TRelieves::Elimina(int index) {
    // For a moment two pointers own the model. Saca_Hijo releases the one in `own_`, so it is
    // deleted once, at the end of this scope. A bad index gives null.
    const std::unique_ptr<TRelieve> relief(ElemN(index));
    if (relief) Saca_Hijo(*relief);
}

void TRelieves::Vacia() {
    // Keeps the models alive until the lists have been rebuilt, because the rebuild still writes
    // to `listedIn` of those it drops.
    const auto closed = std::exchange(own_, {});
    ListsChanged();
}

bool TRelieves::Saca_Hijo(TElementoGPS& child) {
    const auto found = std::ranges::find(own_, &child, &std::unique_ptr<TRelieve>::get);
    if (found == own_.end()) return false;
    // Released before the erase, which would otherwise delete the model; from here on it belongs
    // to the caller.
    found->release();
    own_.erase(found);
    ListsChanged();
    return true;
}

void TRelieves::SetMapLayers(std::vector<TRelieve*> layers) {
    layers_ = std::move(layers);
    Actu_Lista_Refs();
}

void TRelieves::Forget(TRelieve& gone) {
    std::erase(layers_, &gone);
    Actu_Lista_Refs();
}

// Reorders `own_` alone; `all_` follows at the next rebuild. A model without a grid has cell 0 and
// comes first.
void TRelieves::Reordena_Petit_Gran() { std::ranges::stable_sort(own_, {}, &TRelieve::MeanCell); }

// The maps paint its own models, and hand it their layers anew.
void TRelieves::ListsChanged() { maps_ ? maps_->Actu_Relieves() : Actu_Lista_Refs(); }

void TRelieves::Actu_Lista_Refs() {
    const std::vector<TRelieve*> before = std::exchange(all_, {});
    // Cleared for all and then set again for those still listed, so a model that dropped out ends
    // with null.
    for (TRelieve* relief : before) relief->listedIn = nullptr;
    for (const auto& relief : own_) all_.push_back(relief.get());
    all_.insert(all_.end(), layers_.begin(), layers_.end());
    for (TRelieve* relief : all_) relief->listedIn = this;
    // Counts only a change of members or order. The index is built anew regardless, since a model
    // may have another grid or place.
    changes_ += all_ != before;
    IndexExtents();
}

void TRelieves::Swap(int a, int b) {
    if (!Existe(a) || !Existe(b)) return;
    // Only `all_` is touched, so the next rebuild from the two sources undoes the swap.
    std::swap(all_[size_t(a)], all_[size_t(b)]);
    IndexExtents();
}

void TRelieves::IndexExtents() {
    // Shared by all sets and atomic, so two sets that build at the same time still get different
    // numbers.
    static std::atomic<unsigned> lastVersion = 0;
    std::vector<BoxIndex::Entry> entries;
    // The id is the position in `all_`, with gaps for models without a grid: if the second of
    // three has none, the ids are 0 and 2.
    for (size_t i = 0; i < all_.size(); i++)
        if (all_[i]->grid) entries.push_back({BoxOf(*all_[i]->grid), i});
    extents_.Build(entries);
    version_ = ++lastVersion;
}

TRelieve* TRelieves::operator[](int index) const {
    constexpr int kPointerList = 1, kBadIndex = 7;
    if (!Existe(index)) Error_Vectores_DG_i(kPointerList, kBadIndex);
    return all_[size_t(index)];
}

TRelieve* TRelieves::Busca_Relieve(const TStringNomFitx& file) const {
    // Searches the map layers too; of several with the same name, the first in order is returned.
    const auto found =
        std::ranges::find_if(all_, [&](const TRelieve* relief) { return relief->nombre == file; });
    return found == all_.end() ? nullptr : *found;
}

void TRelieves::CancelaFiltros() {
    for (TRelieve* relief : all_)
        if (relief->grid) relief->grid->CancelaFiltros();
}

// ---- As an element

int TRelieves::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (const auto& relief : own_) children.Anyade(relief.get());
    return children.Numero();
}

bool TRelieves::Busca_Elemento_GPS(const TElementoGPS& element) const {
    // Map layers are not found here, since they are not children of the set.
    return &element == this ||
           std::ranges::any_of(own_, [&](const auto& relief) { return relief.get() == &element; });
}

bool TRelieves::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& params, DString&) {
    // A child that is no TRelieve becomes null in the cast, and Anyade refuses null.
    return !params.copia && Anyade(dynamic_cast<TRelieve*>(&child));
}

void TRelieves::Cambia_Datums_Todo(int from, int to) {
    // Layers are left out; the boxes are then rebuilt because the shift moves the extents they
    // came from.
    for (const auto& relief : own_) relief->Cambia_Datums_Todo(from, to);
    IndexExtents();
}

bool TRelieves::Incre_Extremos(TRectCoord& rect) {
    // Layers count here as well. The result is true even if no model had an extent to add.
    for (TRelieve* relief : all_) relief->Incre_Extremos(rect);
    return true;
}

TDibIG* TRelieves::GetIcon(int& icon, TStringNomFitx& file) {
    icon = ICON_Elevation;
    file = "";
    return nullptr;
}

void TRelieves::Obten_Campos_Props(TCampos& fields) { fields.Anyade(CAMPO_NumberOfReliefs); }

bool TRelieves::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) {
    value = {};
    if (field != CAMPO_NumberOfReliefs) return false;
    // Without the map layers, so it can be less than Numero().
    value.valor = OwnCount();
    Prepara_String_Campo(field, value, params);
    return true;
}

int TRelieves::PuedeCopiarCortarPegarBorrar() { return kMayPaste; }

int TRelieves::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    for (const TComandasVarnoGPS command :
         {CMD_OpenElevations, CMD_ListOfElevationModels, CMD_CloseAllElevationModels, CMD_Properties})
        menu.Anyade_Comanda(command);
    return true;
}
