// What lies under a pixel of the map view.
#include "canvas/IDC_VarnoGPS.h"
#include "charts/photos/TCjtoFotos.h"
#include "dem3d/relief/TRelieves.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "document/logbook/TLibro_de_Vuelos.h"
#include "document/operations/SelectedOnTop.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/fleet/TControlFlota.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/painting/TrackPins.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/commands/Edits.h"
#include "view/tools/FoundPlace.h"
#include "view/tools/LineEditor.h"
#include "view/tools/TLineaMedicionDistancia.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBaliza.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kCalibrationReach = 5, kTrackPointReach = 8;  // pixels

// The segment decides whether the line is hit; a point of the track near the pixel may then
// replace the segment's point, and finding none changes nothing.
bool LiesOnLine(const TVolGPS& track, const IDCcoord& idc, const TPointIG& pixel, int& point) {
    float distance = kCoveredBySelected;
    if (!track.PickSegment(idc, pixel, distance, point)) return false;
    distance = Config->PickTolerancePixels;
    track.PickPoint(idc, pixel, distance, point);
    return true;
}

// The mark of the chosen point covers what else passes there.
bool LiesOnMark(TVolGPS& track, const IDCcoord& idc, const TPointIG& pixel, int chosen) {
    // Pixel positions have to be computed for this view before PuntoPantalla is read.
    track.Calcula_pant(idc);
    return distancia(track.PuntoPantalla(chosen).vec2D(), pixel.vec2D()) < kTrackPointReach;
}

// The visible track whose chosen point is there, or a waypoint, or a point within the tolerance, or else a
// segment, which its later point names. The texts of waypoints cover no line.
TVolGPS* Localiza_Punto_Track_Proximo(TVisor_VarnoGPS& view, const TPointIG& pixel, int& point) {
    VectorP<TElementoGPS> painted(10, 100, false);
    view.Datos().GetElemsPintar(OBJ_Track, painted);
    std::vector<TVolGPS*> tracks;  // of equally near ones the last is on top
    // Walks backwards, so that find_if below tries the track painted last first.
    for (int i = painted.Numero() - 1; i >= 0; i--)
        if (painted[i].bits.visible) tracks.push_back(static_cast<TVolGPS*>(&painted[i]));
    // Writes `point` as it searches: the number of the pinned point on a hit, a negative one when
    // the last track tried had none.
    const auto pinned = [&](bool withTexts) {
        const auto track = std::ranges::find_if(
            tracks, [&](TVolGPS* t) { return (point = PickPin(*t, view.idc, pixel, withTexts)) >= 0; });
        return track != tracks.end() ? *track : nullptr;
    };
    view.Verifica_Objetos_SenySelec();
    // Built only so that TrackOf and PointOf can tell the selected track and its chosen point.
    const CommandCall call{.view = view, .id = {}, .element = view.Datos().selected};
    auto selected = std::ranges::find(tracks, TrackOf(call));
    if (selected != tracks.end())  // it is on top of all
        std::rotate(tracks.begin(), selected, selected + 1), selected = tracks.begin();
    if (selected != tracks.end() && LiesOnMark(**selected, view.idc, pixel, PointOf(call)))
        return point = PointOf(call), *selected;
    // Pins of any track come before the line of the selected one, which could otherwise hide them.
    if (TVolGPS* const track = pinned(false)) return track;
    if (selected != tracks.end() && LiesOnLine(**selected, view.idc, pixel, point)) return *selected;
    // Two passes over all tracks: a point within the tolerance wins over a segment of another
    // track, even a nearer one. The distance starts anew in each pass and is handed on from track
    // to track within it.
    for (const auto pick : {&TVolGPS::PickPoint, &TVolGPS::PickSegment}) {
        float distance = Config->PickTolerancePixels;
        TVolGPS* nearest = nullptr;
        for (TVolGPS* track : tracks)
            if ((track->*pick)(view.idc, pixel, distance, point)) nearest = track;
        if (nearest) return nearest;
    }
    return pinned(true);
}

// A waypoint is returned itself and leaves `part` alone. A leg is told by a negative `part` with
// the route: leg 0 gives -1, leg 2 gives -3, and no leg counts as leg 0.
TElementoGPS* PickRoute(TVisor_VarnoGPS& view, const TPointIG& pixel, const TPuntoCoord& place,
                        long long& part) {
    float distance = -1;
    int waypoint = -1, leg = -1;
    TRuta* route = view.Datos().Localiza_Ruta(place, distance, waypoint, pixel, leg, view.idc);
    if (!route || distance >= Config->PickTolerancePixels) return nullptr;
    if (waypoint >= 0) return &(*route)[waypoint];  // a turn of a way by road, which isn't painted
    part = -1 - std::max(leg, 0);
    return route;
}

// The world map behind all is no more than the paper.
TElementoGPS* PickMap(TVisor_VarnoGPS& view, const TPointIG& pixel, const TPuntoCoord& place,
                      long long& part) {
    TCjtoCharts& maps = view.Datos().Mapas();
    // Calibration points can be hit only while they are painted, and only those of the primary
    // map; they come before whatever map lies there.
    if (TMapa* primary = Config->Mapa.Pintar_Calibracion ? maps.Primario() : nullptr)
        if (const int point = primary->Localiza_Punto_Calibracion(view.idc, kCalibrationReach, pixel);
            point >= 0)
            return part = point, primary;
    const float metresPerPixel = float(view.idc.EscalaMpix());
    TMapa* map = maps.Busca_Mapa_En(place, metresPerPixel, view.idc.hProyeccion(), nullptr, 0);
    // Without a map of its own at the place, the answer is the relief found near there.
    if (!map || map->Es_Vacio() || map->backdrop)
        return view.Datos().Relieves().ElemN(view.Datos().Localiza_Relieve_Proximo(place, false));
    if (map->AsRelieve()) return map;
    if (map->Es_Vectorial()) {
        // For a vector map `part` is the line picked, or -1 where only the map itself was hit.
        part = LocateLineOfMap(*map, place, view.idc);
        return map;
    }
    TElementoGPS* tile = map->BuscaTile_En(place, view.idc);
    return tile ? tile : map;
}

// The right and bottom edges are outside: with left 10 and right 20, x = 10 is in and x = 20 is
// not. A rectangle without width or height holds nothing.
bool Inside(const TRectIG& r, const TPointIG& p) {
    return r.left <= p.x && p.x < r.right && r.top <= p.y && p.y < r.bottom;
}

void SelectWaypointsIn(TVisor_VarnoGPS& view, const TRectIG& pixels,
                       const std::vector<TPuntoCoord>& outline) {
    // The whole world, kept when there is no outline or its area is too large to be given as a
    // box.
    double west = -180, south = -90, east = 180, north = 90;
    if (!outline.empty()) {
        TRectCoord area;
        for (const TPuntoCoord& place : outline) area.Incrementa(place);
        area.Expandete(float(area.Tamanyo() / 4));  // the edges are curved on the ground
        if (!area.Enorme()) area.Exporta_LatLon84(west, south, east, north);
    }
    VectorP<TElementoGPS> files(10, 10, false);
    view.Datos().GetElemsPintar(OBJ_WaypointFile, files);
    for (TElementoGPS& e : files) {
        auto* file = dynamic_cast<TBalizas*>(&e);
        if (!file || !file->bits.visible) continue;
        const bool hideFound = file->HidesFoundGeocaches();
        // The box only narrows down the candidates; the pixel at which the waypoint is shown
        // decides. The scale is taken at that pixel's row, as the waypoint may be shown at one
        // scale and not at another.
        for (TBaliza* waypoint : file->WaypointsIn(west, south, east, north))
            if (TPointIG p; view.idc.cvar(PlaceShown(view.idc, *waypoint), p) && Inside(pixels, p) &&
                            waypoint->IsShown(view.idc.EscalaPuntY(p.y), hideFound))
                view.Datos().selection.elems.Anyade(waypoint);
    }
}

}  // namespace

// The order of the tests is the order of precedence: the first kind that has something at the
// pixel wins, and maps, which lie under everything, come last. `part` stays -1 unless the kind
// found sets it.
TElementoGPS* TVisor_VarnoGPS::Busca_Objeto_en(const TPointIG& pixel, long long& part) {
    part = -1;
    if (Visor2DVacio()) return nullptr;
    int index = -1;
    if (auto& measuring = Tool<TLineaMedicionDistancia>(); measuring.Localiza(idc, pixel, index))
        return part = index, &measuring;
    TPuntoCoord place;
    // Missing ground doesn't end the search, since the other kinds are also looked up by pixel;
    // only the maps need a place.
    const bool onGround = GetCoordsPantallaSuperf(pixel, place);
    float distance = -1;
    if (TBaliza* waypoint = Datos().Localiza_Baliza(pixel, place, distance, idc)) return waypoint;
    if (TFoto* photo = TCjtoFotos::Of(Datos()).Localiza_Foto(idc, pixel)) return photo;
    constexpr int kNearMobile = 10;  // pixels
    if (TElementoGPS* mobile = Datos().Flota().Localiza_Movil_e(idc, kNearMobile, pixel)) return mobile;
    if (TElementoGPS* route = PickRoute(*this, pixel, place, part)) return route;
    if (TVolGPS* track = Localiza_Punto_Track_Proximo(*this, pixel, index)) return part = index, track;
    TCjtoCharts& maps = Datos().Mapas();
    if (TMapa* frame = maps.mapIndex->Localiza_Extremo_Chart_Proximo(pixel, idc, maps)) {
        // The frame comes from the index; if a map of that name is open, the open one is returned
        // instead.
        TMapa* open = maps.Busca_Mapa(frame->nombre);
        return open ? open : frame;
    }
    if (TElementoGPS* flight = Libro_de_Vuelos().Busca_Objeto_en(idc, pixel, index)) return flight;
    return onGround ? PickMap(*this, pixel, place, part) : nullptr;
}

bool TVisor_VarnoGPS::Busca_Objetos_en_P(const TPointIG& pixel, VectorP<TElementoGPS>& found) {
    TPuntoCoord place;
    // The place is filled in before the search uses it; without ground there `found` is left
    // untouched.
    return GetCoordsPantallaSuperf(pixel, place) && Busca_Objetos_en(place, float(idc.EscalaMpix()), found);
}

// Replaces the whole selection by what lies in the rectangle: lines while they are edited,
// otherwise waypoints, tracks with points in it, and maps with their tiles.
void TVisor_VarnoGPS::Selecciona_Rect(const TRectIG& pixels) {
    VectorP<TElementoGPS>& selected = Datos().selection.elems;
    for (TElementoGPS& e : selected)
        if (Verifica_Objeto(&e)) e.Deselecciona();
    selected.Vacia();
    Datos().selection.actual = nullptr;
    Invalidate(nullptr);
    if (LineEditor& editor = Tool<LineEditor>(); editor.lines) return editor.SelectInRectangle(pixels);

    // A corner without a place is left out, so there may be fewer than four.
    std::vector<TPuntoCoord> corners;
    for (const int x : {pixels.left, pixels.right})
        for (const int y : {pixels.top, pixels.bottom})
            if (TPuntoCoord place; idc.cvar_inv(TPointIG(x, y), place)) corners.push_back(place);
    // Fewer than four corners don't bound the area on the ground; an empty outline makes the
    // search go through all waypoints and leaves the choice to their pixels.
    SelectWaypointsIn(*this, pixels, corners.size() == 4 ? corners : std::vector<TPuntoCoord>());

    VectorP<TElementoGPS> tracks(10, 100, false);
    Datos().GetElemsPintar(OBJ_Track, tracks);
    for (TElementoGPS& e : tracks) {
        auto& track = static_cast<TVolGPS&>(e);
        track.Calcula_pant(idc);
        if (track.bits.visible && track.Selecciona_Puntos_Rect(pixels)) selected.Anyade(&track);
    }
    for (TMapa* map : Datos().Mapas().DisplayOrder()) {
        const auto holds = [map](const TPuntoCoord& corner) { return map->Punto_Interior(corner, 0); };
        if (map->backdrop || map->Es_Vacio()) continue;
        // An elevation model has to hold all four corners, any other map at least one. The count
        // is tested too, because all_of is also true for an empty list.
        if (map->Es_Dem() ? corners.size() < 4 || !std::ranges::all_of(corners, holds)
                          : std::ranges::none_of(corners, holds))
            continue;
        selected.Anyade(map);
        map->BuscaTiles_En(pixels, idc, selected);
    }
}

// Gives the place of the last click, moved onto a found place, the selected waypoint or the
// selected track point where one applies. `e` is set only when the place is that of the selected
// element. False when the click met no ground.
bool TVisor_VarnoGPS::GetClickCoord(TPuntoCoord& place, TElementoGPS** e, int* index, bool force) {
    if (e) *e = nullptr;
    if (index) *index = -1;
    if (!Tool<ViewMouse>().GroundAtClick(place)) return false;
    // Has to come before `selected` is read, so that no element already gone is used.
    Verifica_Objetos_SenySelec();
    TElementoGPS* const selected = Datos().selected;
    // A found place under the click goes before the selection, and `e` stays null.
    if (const TPuntoCoord* const mark = Tool<FoundPlace>().Under(idc, place)) return place = *mark, true;
    const TPuntoCoord* own = nullptr;
    // A selected waypoint gives its own place however far from it the click was.
    if (selected && selected->Tipo() == OBJ_Waypoint) own = selected->CoordPtr(-1);
    if (selected && selected->Tipo() == OBJ_Track && selectedPart >= 0) {
        own = selected->CoordPtr(int(selectedPart));
        TPointIG click, pixel;
        // Both places are turned into pixels, since nearness is judged on the screen.
        const bool seen = own && idc.cvar(place, click) && idc.cvar(*own, pixel);
        // Unless forced, the track point counts only if the click was less than 8 pixels from it
        // or on its pin; otherwise the clicked place stands. With `force` it is taken even when
        // out of view.
        if (!force &&
            !(seen && (distancia(pixel.vec2D(), click.vec2D()) < kTrackPointReach ||
                       PickPin(static_cast<TVolGPS&>(*selected), idc, click, false) == selectedPart)))
            own = nullptr;
    }
    if (own) place = *own;
    if (own && e) *e = selected;
    return true;
}
