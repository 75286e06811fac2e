#include "view/NorthUp.h"

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "view/KeptView.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/terrain/CameraGlide.h"

namespace {

constexpr double kMostTurn = 3 * M_PI / 180;         // as at the edge of a UTM zone
constexpr double kMostTurnAtEnds = 10 * M_PI / 180;  // of a wide view

// How far a projection turns north there, in radians.
double TurnOfNorth(const TProyeccion& projection, const TPuntoCoord& place) {
    constexpr double kStep = 0.01, kNorthmost = 89;  // degrees
    const double step = place.Lat() > kNorthmost ? -kStep : kStep;
    TPuntoCoord other;
    other.SetDegrees(place.Lon(), place.Lat() + step);
    vector2D from, to;
    if (!projection.Coords_a_Proyeccion(place, from, -1) || !projection.Coords_a_Proyeccion(other, to, -1))
        return M_PI;
    const vector2D north = (to - from) * (step > 0 ? 1 : -1);
    return std::abs(std::atan2(north.x, north.y));
}

// `share`: of the turn that is allowed.
template <class Places>
bool IsNorthUp(const TProyeccion& projection, const Places& seen, double share = 1) {
    return TurnOfNorth(projection, seen[0]) <= kMostTurn * share &&
           TurnOfNorth(projection, seen[1]) <= kMostTurnAtEnds * share &&
           TurnOfNorth(projection, seen[2]) <= kMostTurnAtEnds * share;
}

// Longitudes go on beyond the 180th meridian.
bool ReachesAcrossDateLine(const TPuntoCoord& west, const TPuntoCoord& east, int64_t margin = 0) {
    constexpr int64_t kLimit = TPuntoCoord::Limit;
    const int64_t from = west.lon - margin, to = east.lon + margin;
    return int64_t{east.lon} - west.lon <= kWidestOnDateLine &&
           ((from < kLimit && to > kLimit) || (from < -kLimit && to > -kLimit));
}

}  // namespace

const TProyeccion& ProjectionInView(TMapa& map) {
    static const TProyeccion kMercator = [] {
        TProyeccion mercator;
        mercator.Set_Proyeccion(PROY_Mercator);
        return mercator;
    }();
    constexpr double kNorthmost = 80;  // beyond, Mercator stretches more than degrees do
    const TProyeccion& own = map.GetProyeccionView();
    if (own.Get_Proyeccion() != PROY_LatLon || map.placeholder) return own;
    TRectCoord extent;
    double west, south, east, north;
    if (!map.Incre_Extremos(extent) || !extent.filled) return own;
    extent.Exporta_LatLon84(west, south, east, north);
    return std::max(-south, north) < kNorthmost ? kMercator : own;
}

void NorthUp::Chosen(TMapa& map) {
    Forget();
    chosen_ = &map;
    float unused;
    view_.idc.Get_Centro_y_Escala(chosenAt_, unused);
}

void NorthUp::Forget() {
    home_ = chosen_ = nullptr;
    withoutMap_ = acrossDateLine_ = false;
}

// A closed one lives on, to be opened again by an undo.
TMapa* NorthUp::Home() const {
    const auto& open = view_.Datos().Mapas().DisplayOrder();
    const auto found = std::ranges::find(open, static_cast<TElementoGPS*>(home_));
    return found == open.end() ? nullptr : *found;
}

TMapa* NorthUp::MainMap() const {
    if (TMapa* const home = Home()) return home;
    TCjtoCharts& maps = view_.Datos().Mapas();
    return maps.HayChart() ? maps.Primario() : nullptr;
}

void NorthUp::GoTo(const TRectCoord& area) {
    if (!area.filled || view_.Visor2DVacio() || view_.idc.calibrating) return;
    double west, south, east, north;
    area.Exporta_LatLon84(west, south, east, north);
    const auto at = [&](double longitude) {
        return TPuntoCoord(TPuntoGrados(longitude, (south + north) / 2));
    };
    Check({area.Centro(), at(west), at(east)});
}

void NorthUp::Look() {
    IDC_VarnoGPS& camera = view_.idc;
    if (!view_.DatosC || view_.Visor2DVacio() || camera.calibrating || camera.button_down ||
        camera.IsPanning() || camera.inertia_active || view_.Tool<CameraGlide>().Flying())
        return;
    Places seen;
    float scale;
    if (!camera.Get_Centro_y_Escala(seen[0], scale)) return;
    const TRectIG client = camera.GetClientRect();
    const TPointIG middle = client.Centro();
    for (const auto& [end, column] : {std::pair(1, client.left), {2, client.right}})
        if (camera.modo != MODE_Flat || !camera.cvar_inv(TPointIG(column, middle.y), seen[end]))
            seen[end] = seen[0];
    // A turned view may reach further east ahead than at its sides.
    if (const TRectCoordf& ground = camera.visible_rect; ground.Lleno())
        if (const TPuntoCoord west = ground.ExtremoSW(), east = ground.ExtremoNE();
            ReachesAcrossDateLine(west, east))
            seen[1] = west, seen[2] = east;
    // A near view that lies beyond the edge of the world is meant to show what is at the other edge.
    if (std::abs(int64_t{seen[0].lon}) > TPuntoCoord::Limit &&
        int64_t{seen[2].lon} - seen[1].lon <= kWidestOnDateLine &&
        GapAtDateLine(*camera.Proyeccion(), seen[0])) {
        camera.Posiciona_Centro_y_Escala(WithinHalfTurn(seen[0]), scale);
        return Look();
    }
    Check(seen);
}

void NorthUp::Check(const Places& seen) {
    constexpr int kProjectionOfSetting = 3;  // "PrimaryMapMode"
    if (Config->Mapa.PrimaryMapMode == kProjectionOfSetting) return;
    TCjtoCharts& maps = view_.Datos().Mapas();
    TMapa* const primary = maps.Primario();
    // The sides of the view move a little with its projection, which must not change to and fro. The widest
    // views have none.
    constexpr int64_t kMargin = kWidestOnDateLine / 40;
    const bool keeps = acrossDateLine_ && seen[1].lon != seen[2].lon;
    const bool across = ReachesAcrossDateLine(seen[1], seen[2], keeps ? kMargin : 0);
    if (primary == static_cast<TElementoGPS*>(chosen_) &&
        !(across && GapAtDateLine(ProjectionInView(*primary), seen[0]))) {
        const double pixel = 1 / std::max(view_.idc.Escala(), 1e-9);
        if (primary->placeholder || Distancia(seen[0], chosenAt_) < 5 * pixel) return;
    }
    chosen_ = nullptr;
    const TPuntoCoord centre = WithinHalfTurn(seen[0]);
    const auto shows = [&](const TProyeccion& projection) {
        return IsNorthUp(projection, seen) && !(across && GapAtDateLine(projection, seen[0]));
    };
    const auto suits = [&](TMapa& map) {
        return map.bits.visible && map.Punto_Interior(centre, 0) && shows(ProjectionInView(map));
    };
    // A view beside the main map, which would never have left it, finds it again: not only one that lies on
    // it.
    const auto wouldHaveStayed = [&](TMapa& map) {
        constexpr double kWellWithin = 0.8;
        return map.bits.visible && (primary->backdrop || &map == primary) &&
               IsNorthUp(ProjectionInView(map), seen, kWellWithin) &&
               !ReachesAcrossDateLine(seen[1], seen[2], kMargin);
    };
    TMapa* const home = Home();
    if (home && home != primary && (suits(*home) || wouldHaveStayed(*home))) {
        home_ = nullptr;
        return Take(home);
    }
    if (withoutMap_ && (suits(*primary) || wouldHaveStayed(*primary))) return Take(primary);
    const bool isFine = (across || !acrossDateLine_) && shows(*view_.idc.Proyeccion());
    const bool standsIn = withoutMap_ || (home && primary->backdrop);  // until a map of the user's is reached
    if (isFine && !standsIn) return;
    for (TMapa* map : std::vector(maps.DisplayOrder())) {
        if (map->Es_Dem() || map->placeholder || !map->PuedeSerPrimario() || !suits(*map)) continue;
        if (isFine && map->backdrop) continue;
        if (!home && !primary->placeholder) home_ = primary;
        return Take(map);
    }
    if (isFine) return;
    if (!across) return Take(nullptr);
    constexpr double kStep = 0.25;  // degrees; north turns by less than the compass shows
    TProyeccion projection;
    projection.Set_Proyeccion_TM_en(std::round(centre.Lon() / kStep) * kStep);
    if (!(projection == *view_.idc.Proyeccion())) Take(nullptr, &projection);
}

void NorthUp::Take(TMapa* map, const TProyeccion* acrossDateLine) {
    IDC_VarnoGPS& camera = view_.idc;
    KeptView before(camera);
    withoutMap_ = !map;
    acrossDateLine_ = acrossDateLine;
    if (map) {
        view_.Datos().Mapas().Set_Primario(map);
        view_.Set_IDC_Projection();
    } else {
        TProyeccion mercator;
        mercator.Set_Proyeccion(PROY_Mercator);
        camera.map_angle = 0;
        camera.Set_Proyeccion(acrossDateLine ? *acrossDateLine : mercator);
    }
    before.Restore();
    view_.Post([this] {
        view_.SetTitulo();
        view_.Datos_Modificados(nullptr, DM_OnlyOnTop);  // properties tell which map is the main one
    });
}
