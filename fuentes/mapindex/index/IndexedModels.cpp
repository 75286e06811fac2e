// The elevation models of the index.
#include "elements/lifetime/TTablaLinksElemGPS.h"
#include "mapindex/index/TDemIndex.h"
#include "mapindex/index/TIndiceMapas.h"

namespace {

using ModelEntry = std::shared_ptr<TDemIndex>;

// A binary search for the first model not below the name, which is also where a new one belongs.
// The list must be sorted by name.
auto PlaceOf(const std::vector<ModelEntry>& models, const TStringNomFitx& file) {
    return std::ranges::partition_point(
        models, [&](const ModelEntry& model) { return model->nombre.Strcmp(file) < 0; });
}

}  // namespace

// Needed after the list was filled in any other order, since PlaceOf relies on it.
void IndexContents::SortModels() {
    std::ranges::sort(models, [](const ModelEntry& a, const ModelEntry& b) { return *a < *b; });
}

ModelEntry IndexContents::Model(const TStringNomFitx& file) const {
    const auto found = PlaceOf(models, file);
    // The search gives only a place; the names must be identical to count as found.
    return found != models.end() && (*found)->nombre.View() == file.View() ? *found : nullptr;
}

TDemIndex* TIndiceMapas::BuscaDEMNom(const TStringNomFitx& file) const { return contents_.Model(file).get(); }

TElementoGPS* TIndiceMapas::BuscaChartDemNom(const TStringNomFitx& file) const {
    if (TChartIndex* map = BuscaChartNom(file)) return map;
    return BuscaDEMNom(file);
}

void TIndiceMapas::Anyade_Chart_Lista_DEMs(const TStringNomFitx& file) {
    const auto entry = std::make_shared<TDemIndex>();
    // A file that can't be read leaves the index as it was.
    if (DString ignored; !entry->LeeSinAlturas(file, ignored)) return;
    entry->nombre = file;
    // The changes go into a copy, which Adopt takes over when it is complete.
    IndexContents changed = contents_;
    if (const ModelEntry old = contents_.Model(file)) {
        // The new entry takes over the link to the opened model, and is registered for it in its
        // own right.
        if ((entry->loaded = old->loaded)) TTablaLinksElemGPS::Linka(entry.get(), entry->loaded);
        std::erase(changed.models, old);
    }
    // The place is sought after the old entry is gone, as erasing shifts positions.
    changed.models.insert(PlaceOf(changed.models, file), entry);
    Adopt(std::move(changed));
}

// One that is clearly finer wins; of those that are alike, the one that needs less memory.
int TIndiceMapas::Busca_Mejor_DEM(const TPuntoCoord& point, bool skipIgnored) const {
    constexpr double kCoarsest = 5000, kFiner = 0.9, kCoarser = 1.1;
    int best = -1;
    double cell = kCoarsest;
    long long memory = 0;
    for (int i = 0; i < ModelCount(); i++) {
        const TDemIndex& model = Model(i);
        if ((skipIgnored && model.ignored) || !model.extent.filled || !model.extent.Punto_Interior(point))
            continue;
        // With a best cell of 30, one of 26 wins outright (below 27), while one of 32 (below 33)
        // needs less memory to win. The first model must be below 4500, as nothing is less than
        // the initial memory of 0.
        if (model.meanCell < kFiner * cell ||
            (model.meanCell < kCoarser * cell && model.Tamanyo_Memoria() < memory))
            best = i, cell = model.meanCell, memory = model.Tamanyo_Memoria();
    }
    return best;
}

int TIndiceMapas::Busca_Mejor_DEM(const TRectCoord& rect, bool skipIgnored) const {
    // Only the centre of the rectangle counts.
    return rect.filled ? Busca_Mejor_DEM(rect.Centro(), skipIgnored) : -1;
}
