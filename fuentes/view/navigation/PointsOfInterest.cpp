// Points of interest around a place, and ahead on the route.
#include "base/Platform.h"
#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/collections/TBalizasPOIs.h"
#include "document/collections/TVecBalizasPOIs.h"
#include "geocoding/TGeoCode.h"
#include "maps/mapset/TCjtoCharts.h"
#include "polylines/layers/TCapasPolilineas.h"
#include "vectormaps/fast/TMapaVectorialFast.h"
#include "view/navigation/LiveParts.h"
#include "view/navigation/RoadRequests.h"

namespace {

constexpr double kKeptBehind = 100, kLeastAhead = 2, kBesideRoute = 30;  // metres
// Metres too. A camera gets the narrow band of an ordinary point first and this wide one only if
// that fails; the second value then tells whether it belongs to another road.
constexpr double kCameraBesideRoute = 100, kAtItsRoad = 20;
constexpr unsigned kWorthLoggingMs = 10;

// Carries the arguments through the untyped pointer of a slow process. It lives on the stack of
// GetProximityPOIS and refers to the caller's lists, so the search must be over before that
// returns.
struct PoiSearch {
    TDatos_VarnoGPS& document;
    int flags;
    TElementoGPS* category;
    TPuntoCoord centre;
    DString mapName;
    VectorP<TElementoGPS>& elements;
    VectorP<TGeoCode>& addresses;
};

// Without a category it lists the categories, with a layer the places in it. A category that is no
// layer yields nothing, which isn't an error.
bool func_GetProximityPOIS(void* data, DString&, TMonitorProc* monitor) {
    auto& s = *static_cast<PoiSearch*>(data);
    const auto* const layer = dynamic_cast<TCapaPolilineas*>(s.category);
    if (s.category && !layer) return true;
    if (layer)
        s.document.Mapas().GetProximityPOIS(s.centre, layer->idcapa, s.mapName, s.addresses, s.elements,
                                            monitor);
    else
        s.document.Mapas().GetCategoriesPOIS(s.flags, s.centre, s.mapName, s.elements);

    // "/routingmap" doesn't count as the name of a single map, so the document's own points are
    // added for it as well. They are left out for one named map, and for a list of categories that
    // is to come only from maps.
    const bool ofOneMap = s.mapName.strlen() && !(s.mapName == "/routingmap");
    if (!ofOneMap && (layer || !(s.flags & POIS_OnlyOfMaps)))
        s.document.POIs().GetProximityPOIS(s.centre, layer ? layer->idcapa : 0, s.addresses, s.elements);
    return true;
}

// Negative: the route doesn't pass it ahead of the mobile, or not in its direction.
double DistanceAlong(TTrackRutaBase& line, const Mobile& mobile, const TBaliza& point,
                     unsigned short projection, double beside = kBesideRoute) {
    // Copies, so that the search along the line leaves the mobile's own place on the route as it
    // is. It starts a metre ahead of the mobile.
    float index = mobile.Indice_Ruta, heading = TTrackRutaBase::kCourseOfLeg;
    double distance = mobile.Dist_Ruta + 1;
    unsigned time = 0;
    bool onLine = false;
    TPuntoCoord nearest;
    // A metre of the view's projection may be shorter than one on the ground.
    const double searched = beside / std::max(std::cos(point.Coord.Lat() / 90 * kRightAngle), 0.1);
    // At 60 degrees of latitude the cosine is 0.5, so 30 m are searched as 60. The floor of 0.1
    // limits this to ten times near the poles. The test below measures the real distance again.
    line.Avanza_Posicion(index, distance, time, point.Coord, onLine, nearest, projection, 0, heading,
                         TTrackRutaBase::kWindowUpTo + line.waypoint_holder->Numero(), float(searched), 0);
    // With the mobile at 500 m the search starts at 501, and a hit must lie beyond 502: one at the
    // very start isn't ahead.
    const bool ahead = nearest.Rellenado() && distance > mobile.Dist_Ruta + kLeastAhead &&
                       Distancia(nearest, point.Coord) < beside;
    // A point or a line without a course counts in both directions; only two known and opposed
    // courses rule it out.
    return ahead && (point.GetRumbo() < 0 || heading < 0 || !AreOpposed(point.GetRumbo(), heading)) ? distance
                                                                                                    : -1;
}

// `type` null: a speed camera.
TWptOverRoute NextAhead(TVisor_VarnoGPS& view, const Mobile& mobile, const char* type) {
    TTrackRutaBase& line = *mobile.Ruta_Nav;
    // If nothing is found the slot keeps this state, and Actu_POIS_enRuta leaves it alone until it
    // is Due again.
    TWptOverRoute next{.distance = -1, .state = TWptOverRoute::NoneAhead};
    TRectCoord rest;
    for (TBalizas& file : view.Datos().POIs()) {
        const auto* pois = dynamic_cast<TBalizasPOIs*>(&file);
        if (type ? !pois || !pois->Layer() || !(pois->Layer()->nombre == type) : !file.IsRadar()) continue;
        // The box around the rest of the route is worked out once, for the first file that fits,
        // and not at all if there is none.
        if (!rest.filled) {
            line.Incre_Extremos_2(rest, std::max(int(mobile.Indice_Ruta), 0),
                                  line.waypoint_holder->Numero() - 1);
            if (!rest.filled) break;
            // The margin of 60 is twice the band beside the route. The box only sorts out roughly;
            // DistanceAlong decides.
            rest.Expandete(float(2 * kBesideRoute));
        }
        const TPuntoCoord southWest = rest.ExtremoSW(), northEast = rest.ExtremoNE();
        for (TBaliza* point :
             file.WaypointsIn(southWest.Lon(), southWest.Lat(), northEast.Lon(), northEast.Lat(), false)) {
            const double along = DistanceAlong(line, mobile, *point, (unsigned short)view.idc.hProyeccion());
            // The nearest is the one that the route reaches first, which needn't be the nearest in
            // a straight line.
            if (along >= 0 && (!next.waypoint || along < next.distance))
                next = {point, float(along), TWptOverRoute::Found};
        }
    }
    return next;
}

// No camera watches a path, a driveway or a car park.
bool StandsAtARoad(TVisor_VarnoGPS& view, const TBaliza& camera) {
    // Only open maps that hold roads can tell. Without one the answer is false, and DistanceAhead
    // keeps the camera.
    return std::ranges::any_of(view.Datos().Mapas().DisplayOrder(), [&](const TMapa* map) {
        auto* const roads = dynamic_cast<TMapaVectorialFast*>(map->vectorMap.get());
        TMapaVectorialFast::RoadHit hit;
        return roads && roads->NearestRoad(camera.Coord, kAtItsRoad, -1, hit, roads->ROADS_Busy) &&
               Distancia(hit.place, camera.Coord) < kAtItsRoad;
    });
}

}  // namespace

// Some lie far beside the road that they watch. One that stands at a road off the route watches that.
double DistanceAhead(TVisor_VarnoGPS& view, const Mobile& mobile, const TBaliza& camera) {
    const auto within = [&](double beside) {
        return DistanceAlong(*mobile.Ruta_Nav, mobile, camera, (unsigned short)view.idc.hProyeccion(),
                             beside);
    };
    // A camera 60 m beside the route fails at 30 m and is found at 100, say at 1500 m along it. If
    // it stands within 20 m of a road it is dropped; if not, a mobile at 1200 m gets 300. The
    // mobile must have a route.
    double along = within(kBesideRoute);
    if (along < 0 && (along = within(kCameraBesideRoute)) >= 0 && StandsAtARoad(view, camera)) along = -1;
    return along < 0 ? -1 : along - mobile.Dist_Ruta;
}

bool GetProximityPOIS(TVisor_VarnoGPS& view, int flags, TElementoGPS* category, PoiCentre centre,
                      const TGeoCode* address, const char* mapName, VectorP<TElementoGPS>& elements,
                      VectorP<TGeoCode>& addresses) {
    TPuntoCoord place = centre == AROUND_Destination ? Fleet(view).Destino() : TPuntoCoord();
    // Works on a copy, as the caller's address is constant. If it can't be placed, the last
    // position serves, and without one the centre of the view.
    if (centre == AROUND_Address && address)
        if (TGeoCode placed = *address; ReCalcula_Coord_Geocode(view, placed)) place = placed.position;
    if (!place.Rellenado()) place = Fleet(view).Ultimo();
    if (!place.Rellenado()) place = view.idc.GetCoordCenter();

    PoiSearch search{view.Datos(), flags, category, place, mapName ? mapName : "", elements, addresses};
    DString error;
    // Runs at once in the caller's thread, with a monitor that shows nothing of its own here.
    if (TMonitorProc monitor; flags & POIS_WithoutWindow)
        return func_GetProximityPOIS(&search, error, &monitor);
    Ejecuta_Proceso_Lento(func_GetProximityPOIS, &search, error,
                          PtrIdiomaDef->MovingMap[22265],  // "Looking for places nearby"
                          PtrIdiomaDef->ProgramName());
    return true;
}

void Actu_POIS_enRuta(TVisor_VarnoGPS& view) {
    const Mobile* const mobile = SelectedMobile(view);
    // Until the mobile has gone more than a metre along the route, the slots stay as they are.
    if (!mobile || !mobile->Ruta_Nav || mobile->Dist_Ruta <= 1) return;
    TWptsOverRoute& slots = *mobile->Ruta_Nav->GetWptsOverRoute(true);
    const TVecStringConfig& types = Config->TiempoReal.DistToNext_Poi_Types;
    const unsigned start = GetTickCountAdv();
    // Slot 0 is for speed cameras and slot i for type i - 1, hence the `<=`.
    for (int i = 0; i < int(slots.size()) && i <= types.Numero(); i++) {
        // Distances count from the start of the route. A point at 5000 m is kept while the mobile
        // is at 5060, and replaced at 5120, as -120 is below -100.
        const bool passed =
            slots[i].state == TWptOverRoute::Found && slots[i].distance - mobile->Dist_Ruta < -kKeptBehind;
        if (passed || slots[i].state == TWptOverRoute::Due)
            slots[i] = NextAhead(view, *mobile, i ? types[i - 1] : nullptr);
    }
    if (const unsigned ms = GetTickCountAdv() - start; ms > kWorthLoggingMs)
        RegistraComun(DString("Calulated route radars! dt=") << ms);
}
