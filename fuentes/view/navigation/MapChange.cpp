/*
 * Picks from the map index the map that suits a place and brings it to the front of those that are
 * open. The entry points differ in what they search by: a place, a box, or a fix of the moving
 * map. They all end in BringToFront, which opens the file if need be and answers true only when
 * the order of the maps has changed. The MapChange kept with the view remembers the last automatic
 * choice and bars a change that starts within another. A choice made automatically gives way more
 * easily than one that was asked for.
 */
#include "view/navigation/MapChange.h"

#include "base/Meanwhile.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "geocoding/TGeoCode.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/files/Backdrops.h"
#include "view/navigation/LiveParts.h"
#include "view/terrain/Elevations.h"

namespace {

constexpr int kAnyKind = 0;
// The only value of the setting that corrects the zoom after a change; another one that isn't zero
// changes the map and leaves the zoom.
constexpr int kChangeKeepsZoomSane = 1;  // "CambioMapa_MovingMap"
constexpr double kLeastZoom = 0.5, kMostZoom = 2;

struct MapChange {
    bool running = false;
    TStringNomFitx lastAutomatic;  // the user may have put it behind since
};

// The road comes before the vehicle type, so a boat that is on a road gets road maps. It is a
// preference: OpenBestMap searches again among all kinds if this one yields nothing.
unsigned WantedKind() {
    return IsOnRoad()                                        ? MAPKIND_Routable
           : Config->TiempoReal.Vehicle_Type == VEHICLE_Boat ? MAPKIND_Marine
                                                             : MAPKIND_Any;
}

// Airspaces, shapes and lines have no ground of their own: they stay in sight before it.
void PutBehindLines(TCjtoCharts& maps, TMapa* map) {
    // Collected before the map moves, as Pon_Delante changes the order that is being walked.
    std::vector<TMapa*> lines;
    for (TMapa* other : maps.DisplayOrder())
        if (other != map && !other->image && dynamic_cast<TMapaVectorial*>(other->vectorMap.get()))
            lines.push_back(other);
    maps.Pon_Delante(map);
    // Backwards, so that they keep their order: with A before B, first B goes in front, then A,
    // which leaves A, B, map.
    for (TMapa* each : lines | std::views::reverse) maps.Pon_Delante(each);
}

bool BringToFront(TVisor_VarnoGPS& view, TStringNomFitx file, bool automatic) {
    TCjtoCharts& maps = view.Datos().Mapas();
    TMapa* map = maps.Busca_Mapa(file);
    // The choice is noted even if it is refused below. A second automatic choice of the same open
    // map does nothing, so a map that the user has put behind stays there until another one has
    // been chosen in between.
    const bool again = automatic && std::exchange(view.Tool<MapChange>().lastAutomatic, file) == file;
    if (map && (again || (automatic && map->backdrop) || map == maps.MapaDelantero())) return false;
    if (!map) {
        const TRelojTierra hourglass;
        map = dynamic_cast<TMapa*>(view.Abre_Archivo_noThread(
            file, nullptr, automatic ? "/nothread/automaps/norecent" : "/nothread/automaps"));
        // Without its entry the next search can't offer the same file again, which would otherwise
        // be tried after one fix and the next.
        if (!map) return maps.mapIndex->Elimina_Chart(file), false;
        map->openedAutomatically = automatic;
    }
    if (map->backdrop) KeepBackdropsBehind(view);
    // A backdrop that was opened automatically stays behind; one that was asked for comes forward.
    if (!map->backdrop || !automatic) PutBehindLines(maps, map);
    view.Modificado_Objetos(false, &maps, DM_Opened);
    return true;
}

// The finest road map of the place that isn't open yet.
bool OpenRoadMap(TVisor_VarnoGPS& view, const TPuntoCoord& place) {
    TCjtoCharts& maps = view.Datos().Mapas();
    VectorP<TMapa> found(10, 10, false);
    maps.mapIndex->Busca_Lista_Mapas_En(place, found, false, nullptr, false, MAPKIND_Routable);
    // Only the first that isn't open is tried. If it fails it leaves the index, and a later call
    // gets to the next.
    for (const TMapa& entry : found)
        if (!maps.Busca_Mapa_nomfitx(entry.nombre.nom_fitx_ext()))
            return BringToFront(view, entry.nombre, true);
    return false;
}

// The one that is seen there.
TMapa* ForemostAt(TCjtoCharts& maps, const TPuntoCoord& place) {
    for (TMapa* map : maps.DisplayOrder())
        if (map->bits.visible && !map->Es_Vacio() && !map->Es_Dem() && map->Punto_Interior(place, 0))
            return map;
    return maps.MapaDelantero();
}

// So coarse that a few of its pixels would fill the window: the view would jump from a town to a continent.
bool ShowsNothingHere(const TVisor_VarnoGPS& view, double pixelsPerMetre) {
    constexpr double kLeastPixelsAcross = 20;
    const TRectIG window = view.idc.GetClientRectV();
    // A window 1000 pixels wide and high at 0.01 pixels per metre shows 100 km; a map of 0.0001
    // pixels per metre has 10 pixels for that, fewer than 20, and is refused. A map without a
    // scale passes.
    const double metres = std::min(window.Ancho(), window.Alto()) / view.idc.Escala();
    return pixelsPerMetre > 0 && metres * pixelsPerMetre < kLeastPixelsAcross;
}

bool OpenBestMap(TVisor_VarnoGPS& view, const TPuntoCoord& place, bool automatic, int mode) {
    TCjtoCharts& maps = view.Datos().Mapas();
    TMapa* const front = ForemostAt(maps, place);
    const float frontScale = front && !front->Es_Vacio() ? front->Escala_pixM(&place) : -1;
    const float target = mode == BEST_Closest  ? float(view.idc.Escala())
                         : mode == BEST_Finest ? -1
                                               : frontScale;
    const unsigned kind = WantedKind();
    // At sea a mobile with a depth of zero or more keeps the present map. Otherwise the mode
    // changes only now, after `target` was taken, which therefore stays at -1.
    if (mode == BEST_Finest && kind == MAPKIND_Marine) {
        if (const Mobile* mobile = SelectedMobile(view); mobile && mobile->depth >= 0) return false;
        mode = BEST_FinestCharted;
    }

    int best = maps.mapIndex->Busca_Mejor_Mapa_En(place, automatic, target, mode, kind);
    if (best < 0) best = maps.mapIndex->Busca_Mejor_Mapa_En(place, automatic, target, mode, kAnyKind);
    if (best < 0) return false;
    TChartIndex& entry = maps.mapIndex->Map(best);
    if (automatic && front && ShowsNothingHere(view, entry.Escala_pixM())) return false;
    // The front map stays if it suits the place and the kind, and is finer than the one found: 0.5
    // pixels per metre against 0.2. It also stays if the other is remote. A scale above zero
    // implies that `front` isn't null.
    if (automatic && frontScale > 0 && !front->backdrop && (kind == MAPKIND_Any || front->kind & kind) &&
        front->Punto_Interior(place, 0) && (frontScale > entry.Escala_pixM() || entry.kind & MAPKIND_Remote))
        return false;
    return BringToFront(view, entry.nombre, automatic);
}

// A change that is refused here isn't queued; the next fix asks again.
bool MayChangeMap(TVisor_VarnoGPS& view) {
    return !Procesos_Lentos_On() && !view.busy && !view.idc.button_down &&
           (view.Estado() == VIEW_Normal || view.Estado() == VIEW_AutoZoom);
}

}  // namespace

bool Cambio_de_Plano(TVisor_VarnoGPS& view, const TPuntoCoord& place, bool automatic, int mode,
                     const TGeoCode* address) {
    bool& running = view.Tool<MapChange>().running;
    if (running) return false;
    const Meanwhile noOther(running, true);
    // With an address on the roads, `automatic` and `mode` play no part: OpenRoadMap asks as an
    // automatic choice.
    if (address && IsOnRoad()) return !address->source.strlen() && OpenRoadMap(view, place);
    return OpenBestMap(view, place, automatic, mode);
}

// A map for the whole box comes first; without one, the first corner alone decides, as an
// automatic choice.
bool Cambio_de_Plano2(TVisor_VarnoGPS& view, const TPuntoCoord& corner, const TPuntoCoord& opposite) {
    const TIndiceMapas& index = *view.Datos().Mapas().mapIndex;
    const int best = index.Busca_Mejor_Mapa_En(corner, opposite, true);
    return best < 0 ? Cambio_de_Plano(view, corner, true, BEST_Finest)
                    : BringToFront(view, index.Map(best).nombre, false);
}

void Moving_Map_Cambio_de_Plano(TVisor_VarnoGPS& view, const TPuntoCoord& place, Mobile& mobile) {
    if (!MayChangeMap(view)) return;
    const auto& live = Config->TiempoReal;
    if (live.Autorelieves_MovingMap) Carga_Mejor_DEM_Aqui(view, place, true);

    TCjtoCharts& maps = view.Datos().Mapas();
    // Read before the change, which may open the first map. That one is opened even if the setting
    // forbids changes, and its zoom is left alone.
    const bool hadMaps = !maps.EsVacio();
    if (hadMaps && !live.CambioMapa_MovingMap) return;
    if (!Cambio_de_Plano(view, place, true, BEST_Finest, mobile.Direccion.get())) return;
    if (view.idc.follow_suspended & HOLD_Position || !hadMaps ||
        live.CambioMapa_MovingMap != kChangeKeepsZoomSane)
        return;

    TMapa* const front = maps.MapaDelantero();
    const double own = front && !front->vectorMap && !front->backdrop ? front->Escala_pixM(&place) : 0;
    if (own <= 0) return;
    // The zoom is relative to the map's own scale. At 8 pixels per metre on a map of 2 it is 4,
    // beyond the limit of 2, so the factor is 4 / 2 = 2; between 0.5 and 2 the factor is 1.
    const double zoom = view.idc.Escala() / own;
    view.idc.ZoomProp(float(zoom / std::clamp(zoom, kLeastZoom, kMostZoom)), nullptr, false);
}
