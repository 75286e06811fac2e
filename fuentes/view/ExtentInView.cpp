/*
 * Gathers the box around a set of elements. Their plain boxes are merged first; if the result
 * crosses the date line, BoxOnDateLine goes through the elements again, down to points, lines and
 * children where needed, with longitudes counted eastwards. When that finds them close together,
 * its sides replace those of the merged box; otherwise the merged box stands.
 */
#include "view/ExtentInView.h"

#include <algorithm>

#include "geo/projections/DateLine.h"
#include "maps/element/TMapa.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TVolGPS.h"
#include "tracks/sections/TTramoTrack.h"
#include "vectormaps/ExtractBounds.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "waypoints/TBalizasBase.h"

namespace {

bool IsWide(const TRectCoord& box) { return box.filled && CrossesDateLine(box.ExtremoSW(), box.ExtremoNE()); }

// Grows around what lies near the 180th meridian. All answer false as soon as something lies farther off.
class BoxOnDateLine {
public:
    // A place without coordinates is passed over. Places at 179 and -179 degrees count as 179 and
    // 181, so the box between them is 2 degrees wide and not 358.
    bool Add(const TPuntoCoord& place) {
        if (!place.Rellenado()) return true;
        const TPuntoCoord p = CountedEastwards(place);
        if (!low_.Rellenado()) low_ = high_ = p;
        low_.lon = std::min(low_.lon, p.lon), high_.lon = std::max(high_.lon, p.lon);
        low_.lat = std::min(low_.lat, p.lat), high_.lat = std::max(high_.lat, p.lat);
        return high_.lon - low_.lon <= kWidestOnDateLine;
    }

    bool Add(TElementoGPS& e) {
        TRectCoord own;
        if (!e.Incre_Extremos(own) || !own.filled) return true;
        // A box that doesn't cross the line is told by its corners; a wide one says too little, so
        // the element's own points or children are added instead.
        if (!IsWide(own)) return Add(own.ExtremoSW()) && Add(own.ExtremoNE());
        if (auto* track = dynamic_cast<TVolGPS*>(&e)) return AddPoints(*track, 0, track->puntos.Numero() - 1);
        if (auto* section = dynamic_cast<TTramoTrack*>(&e))
            return AddPoints(*section->track, section->first, section->last);
        if (auto* line = dynamic_cast<TPolilineaCoords*>(&e)) return AddAll(line->Vertices());
        if (auto* waypoint = dynamic_cast<TBaliza*>(&e))
            return Add(waypoint->Coord) && (!waypoint->Polilinea || Add(*waypoint->Polilinea));
        if (auto* list = dynamic_cast<TBalizasBase*>(&e)) return AddAll(*list);
        if (auto* lines = dynamic_cast<TCjtoPolilineasCoords*>(&e)) return AddAll(lines->lineas);
        if (auto* map = dynamic_cast<TMapa*>(&e)) {
            TCjtoPolilineasCoords* const lines = map->vectorMap ? map->vectorMap->GetPolilineas() : nullptr;
            return lines && Add(*lines);
        }
        VectorP<TElementoGPS> children(10, 10, false);
        // A wide element with no children to look into fails, and the merged box stays.
        return e.ObtenHijos_Adv(children, nullptr) > 0 && AddAll(children);
    }

    // The places give latitude and longitude; the altitudes stay those of the merged box.
    void ReplaceSides(TRectCoord& box) const {
        TPuntoCoord sw = low_, ne = high_;
        sw.alt = box.SW.alt, ne.alt = box.NE.alt;
        if (low_.Rellenado()) box = {sw, ne};
    }

private:
    template <class Range>
    bool AddAll(Range&& range) {
        for (auto& each : range)
            if (!Add(each)) return false;
        return true;
    }

    bool AddPoints(const TVolGPS& track, int first, int last) {
        if (last < first) return false;  // only its summary is known
        // Points without a valid fix or with an aberrant place are skipped; if nothing has been
        // gathered by the end, the answer is false.
        for (int i = first; i <= last; i++)
            if (const TPuntVol& p = track.puntos[i];
                p.Estado.valid_fix && p.Coord.Verifica_NoAberrante() && !Add(p.Coord))
                return false;
        return low_.Rellenado();
    }

    TPuntoCoord low_, high_;
};

}  // namespace

TRectCoord ExtentInView(std::span<TElementoGPS* const> elements) {
    TRectCoord all;
    for (TElementoGPS* e : elements) {
        const auto* const map = dynamic_cast<const TMapa*>(e);
        // Bounds that ExtractBounds finds for the map's name take the place of the extent that the
        // map itself reports.
        if (const auto bounds = map ? ExtractBounds(map->nombre) : std::nullopt)
            all.Incrementa(*bounds);
        else
            e->Incre_Extremos(all);
    }
    BoxOnDateLine together;
    if (IsWide(all) && std::ranges::all_of(elements, [&](TElementoGPS* e) { return together.Add(*e); }))
        together.ReplaceSides(all);
    return all;
}
