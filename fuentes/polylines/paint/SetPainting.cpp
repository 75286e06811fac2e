/*
 * Paints a set of polylines into a context, and its selected feature on request. Pinta collects
 * the features that touch the visible ground, drops those the filter hides, projects the rest and
 * paints them in list order through one FeaturePainter. Roads with outlines are painted in two
 * passes where the set is ordered by layers. The names are handed to MapNames as a callback, to be
 * drawn when the picture is complete.
 */
#include "base/threads/Parallel.h"
#include "canvas/IDCcoord.h"
#include "drawing/MapNames.h"
#include "geo/projections/DateLine.h"
#include "polylines/layers/TCapasPolilineasGlobal.h"
#include "polylines/paint/FeaturePainter.h"
#include "polylines/set/ShownFilter.h"
#include "polylines/set/TCjtoPolilineasCoords.h"

namespace {

using Features = std::span<TPolilineaCoords* const>;
using Stroke = FeaturePainter::Stroke;

// The first picture of a large set projects it on all cores.
void ProjectAhead(Features features, const TProyeccion& projection) {
    constexpr size_t kRunLength = 4096;
    // Below 16384 features threads aren't used. The middle feature is a sample for the whole: if
    // it has projected points, this isn't the first picture.
    if (features.size() < 4 * kRunLength || features[features.size() / 2]->puntos_proy.Numero()) return;
    ParallelRuns(features.size(), kRunLength, [&](size_t begin, size_t end) {
        for (TPolilineaCoords* feature : features.subspan(begin, end - begin)) {
            // Repairing a vertex would change the set's index.
            if (std::ranges::all_of(feature->Vertices(), &TPuntoCoord::Verifica_NoAberrante))
                feature->Project(projection);
        }
    });
}

// In list order. A view across the 180th meridian reaches beyond its longitude, and has features at either
// edge of the world.
std::vector<TPolilineaCoords*> FeaturesIn(FeatureList& list, const TRectCoordi& ground) {
    constexpr int64_t kLimit = TPuntoCoord::Limit;
    std::vector<TPolilineaCoords*> seen = list.Touching(ground);
    if (GoesRoundTheWorld(ground) || (ground.w >= -kLimit && ground.e <= kLimit)) return seen;
    // A view from 170 to 190 degrees also asks for -190 to -170, where features of the far side
    // are stored.
    const int64_t turn = ground.e > kLimit ? -2 * kLimit : 2 * kLimit;
    const std::vector<TPolilineaCoords*> others =
        list.Touching({int32_t(ground.w + turn), ground.s, int32_t(ground.e + turn), ground.n});
    seen.insert(seen.end(), others.begin(), others.end());
    // Sorting by rank restores the painting order, and puts a feature found on both sides next to
    // its double for std::unique.
    std::ranges::sort(seen, {},
                      [](const TPolilineaCoords* feature) { return FeatureList::RankOf(*feature); });
    seen.erase(std::unique(seen.begin(), seen.end()), seen.end());
    return seen;
}

}  // namespace

void TCjtoPolilineasCoords::Pinta(IDCcoord& dc) {
    if (!dc.Proyeccion()) return;
    const TProyeccion& projection = *dc.Proyeccion();
    const float scale = float(dc.EscalaMpix());
    // Shared, because the callback at the end needs the painter and its collected labels after
    // this method has returned.
    const auto painter = std::make_shared<FeaturePainter>(dc);
    ShownFilter filter(*this, scale);
    std::vector<TPolilineaCoords*> seen = FeaturesIn(lineas, painter->GroundInSight());
    // Filtering comes first, so that hidden features cost no projection.
    std::erase_if(seen, [&](TPolilineaCoords* feature) { return !filter.Shows(*feature); });
    ProjectAhead(seen, projection);

    std::erase_if(seen, [&](TPolilineaCoords* feature) { return !feature->Project(projection); });

    // In a map that is ordered by layers, roads join where they meet: all outlines lie below all insides.
    const auto styleOf = [](const TPolilineaCoords& feature) {
        const TCapaPolilineas* layer = feature.capa;
        return layer ? layer->AttrLines() : nullptr;
    };
    const auto isCased = [&](const TPolilineaCoords& feature) {
        const TAttrLines* const style = styleOf(feature);
        return ordenado_por_capa && style && style->estilo_linea == FeaturePainter::kCasedRoad;
    };
    // An area or a point ends a run of roads: outlines painted ahead of it would be covered by it,
    // though their roads come later in the list.
    const auto isLine = [](const TPolilineaCoords& feature) {
        return !feature.IsArea() && feature.puntos.Numero() > 1;
    };
    // `joined` is the end of the run whose outlines are painted. For road, river, road, lake, road
    // it becomes 3: outlines of 0 and 2, then the inside of 0, the river, the inside of 2 and the
    // lake. The road at 4 starts a new run. A cased style on something that isn't a line leaves
    // `joined` at `next`, and it is painted whole.
    for (size_t next = 0, joined = 0; next < seen.size(); next++) {
        TPolilineaCoords& feature = *seen[next];
        const bool cased = isCased(feature);
        if (cased && joined <= next)
            for (joined = next; joined < seen.size() && isLine(*seen[joined]); joined++)
                if (isCased(*seen[joined]))
                    painter->Paint(*seen[joined], styleOf(*seen[joined]), {.stroke = Stroke::Outline});
        painter->Paint(feature, styleOf(feature),
                       {.stroke = cased && next < joined ? Stroke::Inside : Stroke::Whole});
    }
    MapNames::WhenAllIsPainted(dc, [painter] { painter->PaintLabels(); });
}

void TCjtoPolilineasCoords::Pinta__Sels(IDCcoord& dc, int mode) {
    SetFont_Puntos(dc);
    TPolilineaCoords* feature = Selected();
    if (!feature) return;
    // If the layer may not be painted or isn't found, the selection is still drawn, with whatever
    // this style then holds.
    TAttrLines style;
    if (CapasGlobal.EsPintable(0, feature->capa_id, style))
        if (const TCapaPolilineas* layer = LayerOf(*feature)) style = *layer->AttrLines();
    feature->Pinta(dc, mode, punto_ini_sel, punto_fin_sel, &style, true);
}

void TCjtoPolilineasCoords::SetFont_Puntos(IDCcoord& dc) {
    dc.SetFont(fuente_puntos);
    dc.SetTextColor(TColoresIG::Black);
    dc.SetBkColor(TColoresIG::White);
    dc.SetPen(TColoresIG::Black);
}
