// What lies under the mouse.
#include <algorithm>
#include <ranges>
#include <span>

#include "canvas/IDCcoord.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/FileCollection.h"
#include "document/operations/SelectedOnTop.h"
#include "geo/plane/Segments.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "routing/guidance/NavigationSymbols.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Measures lines against a pixel. Only those that pass near it are projected.
class LinePicker {
public:
    // Turns the square around the pixel into a box of longitudes and latitudes, against which
    // lines can be tested without projecting them. Pixel (100, 50) with a reach of 4 has corners
    // at x 96 and 104, y 46 and 54.
    LinePicker(const IDCcoord& idc, const TPointIG& pixel, float reach)
        : idc_(idc), pixel_(pixel.vec2D()), best_(reach) {
        for (const float dx : {-reach, reach})
            for (const float dy : {-reach, reach}) {
                TPuntoCoord corner;
                // If one corner has no coordinates the box can't be relied on, and every line is
                // projected instead.
                bounded_ &= idc.cvar_inv(vector2D(pixel.x + dx, pixel.y + dy), corner);
                lon_.Add(WithinHalfTurn(corner).lon);
                lat_.Add(corner.lat);
            }
        bounded_ &= lon_.high - lon_.low < TPuntoCoord::Limit;  // not so on the 180th meridian
    }

    // A hit also lowers best_, so each later line has to beat all those before it. The order of
    // the calls thus decides between equals.
    bool IsNearer(const TPuntoCoord& a, const TPuntoCoord& b) {
        bool nearer = false;
        ForEachSideOfDateLine(a, b,
                              [&](const auto& from, const auto& to) { nearer |= IsNearerPart(from, to); });
        return nearer;
    }
    float Best() const { return best_; }  // pixels

private:
    bool IsNearerPart(const TPuntoCoord& a, const TPuntoCoord& b) {
        if (bounded_ && !MayPassNear(a, b)) return false;
        vector2D from, to;
        // A part with an end that can't be projected counts as not hit.
        if (!idc_.cvar(a, from) || !idc_.cvar(b, to)) return false;
        const double distance = Distancia_Punto_Segmento(pixel_, from, to, nullptr);
        // Strictly less: of two lines equally far the first one measured stays, and one at exactly
        // the reach isn't hit.
        if (distance < 0 || distance >= best_) return false;
        best_ = float(distance);
        return true;
    }

    struct Span {
        // Starting inverted, the span takes both its ends from the first value added.
        double low = HUGE_VAL, high = -HUGE_VAL;
        void Add(double v) { low = std::min(low, v), high = std::max(high, v); }
        bool Touches(double a, double b, double margin) const {
            // Two ranges overlap when each begins before the other ends. Ends 10 and 12 with
            // margin 3 reach from 7 to 15: that touches a span from 14 to 20, but not one from 16
            // to 20.
            return std::min(a, b) - margin <= high && std::max(a, b) + margin >= low;
        }
    };

    // A straight line on the screen bends away from the box of its ends, by less than its length.
    bool MayPassNear(const TPuntoCoord& a, const TPuntoCoord& b) const {
        // The sum of both differences is never less than the straight distance, so the margin errs
        // on the wide side: differences of 3 and 4 give 7, not 5.
        const double length = std::abs(double(a.lon) - b.lon) + std::abs(double(a.lat) - b.lat);
        return lon_.Touches(a.lon, b.lon, length) && lat_.Touches(a.lat, b.lat, length);
    }

    const IDCcoord& idc_;
    const vector2D pixel_;
    Span lon_, lat_;
    bool bounded_ = true;
    float best_;
};

// Measures the way from waypoint leg to the next one, which has to exist. A path of fewer than two
// points draws no line, so the straight one is used.
bool IsNearerLeg(LinePicker& picker, const IDCcoord& idc, TRuta& route, int leg) {
    const TPolilineaCoords* path = route[leg].Polilinea.get();
    if (!path || path->puntos.Numero() < 2)
        return picker.IsNearer(PlaceShown(idc, route[leg]), PlaceShown(idc, route[leg + 1]));
    bool nearer = false;
    // All pieces are measured even after a hit, so that the picker ends with the least distance of
    // the whole leg.
    for (int i = 1; i < path->puntos.Numero(); i++)
        nearer |= picker.IsNearer(path->ShownVertex(i - 1), path->ShownVertex(i));
    return nearer;
}

// Of a way by road only the end is painted, and what can't be seen covers nothing.
bool IsHiddenTurn(const TBalizasBase& list, int waypoint) {
    const auto* const route = dynamic_cast<const TRuta*>(&list);
    // In a road route of five waypoints, numbers 0 to 3 are hidden and only number 4 is not.
    return route && route->EsRutaOnRoad() && list.Existe(waypoint + 1);
}

// As TBalizas::Pick, for the waypoints of a route or track. Of hidden ones the nearest is taken, and the
// places that the way has to pass go before its turns.
TBaliza* PickOfLine(TBalizasBase& list, IDCcoord& idc, const TPuntoCoord& place, const TPointIG& pixel,
                    int& distance) {
    constexpr int kWidestLabel = 200;  // pixels
    const auto* const route = dynamic_cast<const TRuta*>(&list);
    TBaliza* nearest = nullptr;
    // Pairs compare by their first part, then by the second, and false comes before true: a shown
    // waypoint at 9 pixels beats a hidden turn at 2.
    std::pair best(true, distance);  // whether it is a hidden turn, and the pixels to it
    // The search reaches further than the tolerance because a label may lie under the mouse while
    // its waypoint is far beside it.
    for (TBaliza* waypoint : list.WaypointsNear(place, (distance + kWidestLabel) * idc.EscalaMpix())) {
        if (!waypoint->bits.visible) continue;
        std::pair own(false, INT_MAX);
        // A shown waypoint is tested with its symbol and label, a hidden one by the distance to
        // its place. When StopFrom gives the waypoint's own number it isn't a mere turn, and it
        // ranks with the shown ones.
        if (const int i = list.Busca(waypoint); !IsHiddenTurn(list, i))
            waypoint->IsPointOver(idc, pixel, own.second,
                                  !route || !std::ranges::count(route->movedNames, waypoint));
        else if (TPointIG at; idc.cvar(PlaceShown(idc, *waypoint), at, idc.modo == View3D))
            own = {StopFrom(list, i) != i, DistanciaTx(at, pixel)};
        // The distance needs its own test, since the order of pairs alone would let a shown
        // waypoint far away beat a near turn. Of equals the later one wins.
        if (own.second <= distance && own <= best) nearest = waypoint, best = own;
    }
    if (nearest) distance = best.second;
    return nearest;
}

template <class T>
std::vector<T*> Painted(TDatos_VarnoGPS& document, std::initializer_list<TTipoObjetoGPS> kinds) {
    // With false the list only refers to the files, which remain the document's.
    VectorP<TElementoGPS> files(10, 10, false);
    for (const TTipoObjetoGPS kind : kinds) document.GetElemsPintar(kind, files);
    std::vector<T*> painted;
    for (TElementoGPS& file : files)
        if (file.bits.visible) painted.push_back(static_cast<T*>(&file));
    return painted;
}

}  // namespace

// Gives the number of the waypoint under the pixel, or -1 with best unchanged. A negative best
// means nothing found so far. With best at 5, a waypoint at 5 pixels replaces the earlier one and
// one at 6 doesn't.
int TDatos_VarnoGPS::Compara_Punto_Balizas(TBalizasBase& list, const TPuntoCoord& place, float& best,
                                           const TPointIG& pixel, IDCcoord& idc) {
    int distance = int(Config->PickTolerancePixels);
    auto* file = dynamic_cast<TBalizas*>(&list);
    const TBaliza* nearest =
        file ? file->Pick(idc, pixel, distance) : PickOfLine(list, idc, place, pixel, distance);
    if (!nearest || (best >= 0 && float(distance) > best)) return -1;  // of equal ones the last is on top
    best = float(distance);
    return list.Busca(nearest);
}

TBaliza* TDatos_VarnoGPS::Localiza_Baliza(const TPointIG& pixel, const TPuntoCoord& place, float& best,
                                          IDCcoord& idc) {
    best = -1;
    TBaliza* nearest = nullptr;
    std::vector<TBalizasBase*> lists = Painted<TBalizasBase>(*this, {OBJ_Route, OBJ_WaypointFile});
    auto* const top = dynamic_cast<TBaliza*>(selected);
    // A route made of a list's waypoints has its own at the same places: the selected ones are meant.
    const TElementoGPS* const meant = top ? top->padre : selected;
    // The meant list goes last, because the last of equals wins below. The others keep their
    // order, and with it which one is on top.
    std::ranges::stable_partition(lists, [=](const TBalizasBase* list) { return list != meant; });
    // The selected one is painted over the others.
    if (top && std::ranges::count(lists, top->padre) && top->Visible(idc) && SymbolCovers(idc, *top, pixel))
        return best = 0, top;
    for (TBalizasBase* list : lists) {
        // A copy, since Compara_Punto_Balizas lowers it for a hidden turn too. Such a hit is
        // rejected here and must not keep the next lists from being found.
        float distance = best;
        const int i = Compara_Punto_Balizas(*list, place, distance, pixel, idc);
        if (i >= 0 && !IsHiddenTurn(*list, i)) nearest = &(*list)[i], best = distance;
    }
    // Tried only when no list has a waypoint there; best then stays at -1.
    constexpr int kNearMarker = 9;  // pixels
    for (TDatosMovilMovingMap& mobile : Flota())
        if (TPointIG there; !nearest && mobile.Wpt_Home && idc.cvar(mobile.Wpt_Home->Coord, there) &&
                            DistanciaTx(there, pixel) <= kNearMarker)
            nearest = mobile.Wpt_Home.get();
    return nearest;
}

TRuta* TDatos_VarnoGPS::Localiza_Ruta(const TPuntoCoord& place, float& best, int& waypoint,
                                      const TPointIG& pixel, int& leg, IDCcoord& idc) {
    best = -1;
    waypoint = leg = -1;
    TRuta* nearest = nullptr;
    const std::vector<TRuta*> routes = Painted<TRuta>(*this, {OBJ_Route});
    // Waypoints go before lines. Passing the same best to every route leaves the nearest of all,
    // and the later route among equals. On such a hit leg stays at -1.
    for (TRuta* route : routes)
        if (const int i = Compara_Punto_Balizas(*route, place, best, pixel, idc); i >= 0)
            nearest = route, waypoint = i;
    if (nearest) return nearest;

    // Each call starts a new picker, so a failed try with a small reach doesn't limit the next
    // one.
    const auto pickLeg = [&](std::span<TRuta* const> among, float reach) {
        LinePicker picker(idc, pixel, reach);
        // Reversed because the picker keeps the first of equals, whereas the waypoints above go
        // forwards and keep the last. Both ways the topmost route wins.
        for (TRuta* route : among | std::views::reverse)  // the last is on top
            for (int i = 0; i + 1 < route->Numero(); i++)
                if (IsNearerLeg(picker, idc, *route, i)) nearest = route, leg = i;
        if (nearest) best = picker.Best();
        return nearest;
    };
    const auto onTop = std::ranges::find(routes, selected);
    // The selected route is tried alone first. At 3 pixels it wins over another at 1 pixel, but
    // from 4 pixels on it competes with the rest under the usual tolerance.
    if (onTop != routes.end() && pickLeg({onTop, 1}, kCoveredBySelected)) return nearest;
    return pickLeg(routes, Config->PickTolerancePixels);
}
