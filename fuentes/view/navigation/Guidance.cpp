/*
 * Leads the driver of the selected mobile to a place, along a route or track, or from stop to stop
 * of an itinerary, by road where roads are found and otherwise straight. The functions that begin
 * guidance end what is under way through EndNavigation, then hand the new line to the fleet and
 * note their target in the GuidanceState of the view. After a fix Actu_Thread_Routing compares the
 * position with those notes and decides whether a leg is finished, a way must be computed anew, or
 * more detail is due. The order matters for a leg of an itinerary: the way to it is set up first
 * and BeginStep is called afterwards, because EndNavigation clears the stop.
 */
#include "view/navigation/Guidance.h"

#include "base/Platform.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "elements/fields/Fields.h"
#include "formats/TrackContent.h"
#include "geocoding/TListaGeoCodes.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/services/TKelmLogger.h"
#include "navigation/services/TThreadPitidos.h"
#include "routing/guidance/NavigationSymbols.h"
#include "routing/search/RouteRequests.h"
#include "routing/search/TArbolCamino2.h"
#include "routing/search/TThreadDetallado.h"
#include "routing/search/TThreadRouting.h"
#include "tracks/editing/TrackTools.h"
#include "view/CameraFollow.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/commands/PlayCommands.h"
#include "view/navigation/LiveInput.h"
#include "view/navigation/LiveParts.h"
#include "view/navigation/RoadRequests.h"
#include "view/navigation/RouteDetail.h"
#include "view/navigation/Standing.h"
#include "view/navigation/TripLog.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kDetailedAtFirst = 20;  // legs
// Below this speed CourseOf gives no course, since the heading of a receiver that hardly moves is
// mostly noise.
constexpr float kLeastSpeedForCourse = 1;
constexpr int kRaceOnce = 2;        // "Virtual_Partner_Mode"
constexpr int kOverviewAsPage = 2;  // "Show_Route_Overview"
constexpr int kFastest = 1;         // "Algorithm_Shortest_Route"
constexpr uint32_t kColourOfRoadAhead = 0x00A5FF;

// What guidance has to remember between two fixes. Elements are held by reference and are tested
// or looked up in the document again before use, as they may be deleted meanwhile. EndNavigation
// resets several of these fields one by one, so a new field needs a decision there.
struct GuidanceState {
    // Those that navigation has made. One that the user has saved under a name of his own is his.
    std::vector<std::pair<ElementRef<TRuta>, TStringNomFitx>> ownRoutes;
    ElementRef<TRuta> roadAhead;  // the virtual route
    // Set when guidance begins without a position. The first fix that has one clears it in
    // Actu_Thread_Routing, which then begins the same guidance again.
    bool repeatGoto = false;      // the way to the target waits for a position
    // True from the fix that posts GoOnWithItinerary until that has run, so that the fixes in
    // between don't post it a second time.
    bool nextLegPosted = false;
    ElementRef<TBaliza> stop;                 // the user's waypoint that is driven to, if it is one
    TPuntoCoord stopPlace;                    // where the way to it leads
    ContentState itinerary = 0;               // its content, as it was last remembered
    std::vector<ElementRef<TBaliza>> behind;  // those before it in an itinerary, as that way began
    TTempsUTC lastMoved;                      // on that way; null: he hasn't set out yet
    // restedAt is -1 while no rest near the stop has been noted. wayThen is the way that was left
    // to go at that rest, with which LeavesAfterRest tells driving off from creeping on.
    double restedAt = -1, wayThen = 0;        // from the stop, where he has rested near it
    bool keepsCourse = false;                 // that way begins as he was driving
    DString toldStop;                         // what the status bar says of it
    struct WrongWay {
        double wayBefore = -1, metres = 0;  // to the end, at the last fix; how much that has grown
        bool told = false;
    } wrongWay;
};

// The thread is made at its first use and kept with the maps. Code that merely cancels or asks for
// results reads routingThread itself, so that no thread is started for that.
TThreadRouting& RoutingThread(TVisor_VarnoGPS& view) {
    std::unique_ptr<TThreadRouting>& thread = view.Datos().Mapas().routingThread;
    if (!thread) {
        thread = std::make_unique<TThreadRouting>(view.Datos().Mapas(), nullptr);
        thread->onRecalculation = [](int count) { KelmLogger->LogRouteRecalculated(count); };
    }
    return *thread;
}

bool IsPlausible(const TPuntoCoord& place) { return place.Rellenado() && place.Verifica_NoAberrante(); }
bool WantsRoads() { return IsOnRoad() || Config->TiempoReal.Outdoor_Routing; }
// -1 means that there is no course. DriveTo leaves the bearing of its start unset then, and the
// way may begin in either direction.
float CourseOf(const Mobile& mobile) {
    return mobile.Velocidad >= kLeastSpeedForCourse ? mobile.Rumbo_Real : -1;
}

// Friends are mobiles as well, but their positions guide nobody else.
bool HasReceiver(TVisor_VarnoGPS& view) {
    const TControlFlota& fleet = Fleet(view);
    return fleet.EsActivo(PORT_Gps) || fleet.EsActivo(PORT_SecondGps) || fleet.EsActivoGPS() ||
           fleet.EsActivoSim();
}

// Where a receiver or a simulation is active already this does nothing, so whatever begins
// guidance may call it again.
void StartGps(TVisor_VarnoGPS& view) {
    if (!HasReceiver(view)) StartLivePositions(view);
}

void ShowChange(TVisor_VarnoGPS& view) {
    view.Invalidate(nullptr);
    view.Actu_Checks_Global();
}

// Only those are computed anew when the driver leaves them.
bool IsOwnRoadRoute(TVisor_VarnoGPS& view, const TTrackRutaBase& line) {
    return line.EsRutaOnRoad() && std::ranges::any_of(view.Tool<GuidanceState>().ownRoutes,
                                                      [&](const auto& own) { return own.first == &line; });
}

// Own routes go with the navigation, except `spared` and, unless `withItinerary` is set, the route
// of the itinerary.
void RemoveOwnRoutes(TVisor_VarnoGPS& view, const TElementoGPS* spared, bool withItinerary) {
    GuidanceState& state = view.Tool<GuidanceState>();
    bool removed = false;
    // The list is emptied before the loop, which puts back just those that stay. A route that is
    // gone from the document or has another name than the noted one isn't put back: it is left
    // alone now and in later calls.
    for (const auto& [made, name] : std::exchange(state.ownRoutes, {})) {
        TRuta* const route = view.Datos().Busca_Ruta(made);
        if (!route || !(route->nombre == name)) continue;
        if (route == spared || (!withItinerary && route == view.Datos().Rutas().BuscaRutaItin())) {
            state.ownRoutes.emplace_back(route, name);
            continue;
        }
        // References to the route are dropped while it is still in its collection, and it is
        // handed on for deletion only when Saca_Hijo has really taken it out.
        view.Cancela_Referencias_A(route, true);
        if (view.Datos().Rutas().Saca_Hijo(*route)) view.PostDeleteElem(*route), removed = true;
    }
    if (state.roadAhead != spared) state.roadAhead = nullptr;
    if (removed) view.Datos_Modificados(&view.Datos().Rutas());
}

// Before another one begins, which may follow `spared`.
void EndNavigation(TVisor_VarnoGPS& view, const TElementoGPS* spared, bool withItinerary) {
    if (Fleet(view).MovilVirtualPartner()) Click_Command_Vuelos_Stop(view);
    Fleet(view).Cancela_Navegacion();
    if (TThreadRouting* thread = view.Datos().Mapas().routingThread.get()) thread->Cancel();
    view.Tool<GuidanceState>().repeatGoto = false;
    view.Tool<GuidanceState>().stop = nullptr;
    view.Tool<GuidanceState>().lastMoved = {};
    view.Tool<GuidanceState>().restedAt = -1;
    view.Tool<GuidanceState>().wrongWay = {};
    view.Tool<StatusTexts>().Withdraw(std::exchange(view.Tool<GuidanceState>().toldStop, ""));
    // If the caller spares nothing, the track that is being animated is spared instead, for the
    // simulation still runs along it.
    RemoveOwnRoutes(view,
                    view.Datos().GetAnimationTrack() && !spared ? view.Datos().GetAnimationTrack() : spared,
                    withItinerary);
}

// The position is taken from the waypoint even where an address is given, as that may describe the
// place with other coordinates.
TGeoCode AddressOf(const TBaliza& waypoint, const TGeoCode* given) {
    TGeoCode address;
    given ? address = *given : address = waypoint;
    address.position = waypoint.Coord;
    return address;
}

void Moving_Map_Goto_Waypoint_Dir(TVisor_VarnoGPS& view, TBaliza& waypoint, const TGeoCode* address) {
    TControlFlota& fleet = Fleet(view);
    StartGps(view);
    // A waypoint lasts if the document knows it or if its parent is a mobile of the fleet. Another
    // one may be a local variable of the caller, as in Moving_Map_Goto_Geocode, so a copy of it in
    // the history becomes the target.
    const bool lasts = view.Datos().Busca_Waypoint(&waypoint) || fleet.Find(waypoint.GetPadre());
    TBaliza* target = &waypoint;
    if (!lasts) {
        const DString comment = waypoint.GetSubString(TBaliza::Description);
        fleet.CreaNuevoWptHistorico(AddressOf(waypoint, address));
        if (!(target = fleet.GetUltimaBalizaHistorics())) return;
        target->SetSubString(TBaliza::Description, comment);
    }
    // The parent of the target is spared: the target may be a point of a route that navigation has
    // made, and would go with it.
    EndNavigation(view, target->GetPadre(), false);
    fleet.Ini_Navegacion(*target);
    fleet.Reset_Odometro(ODO_Navigation);
    CheckStartTripLog(view, true, false);
    ShowChange(view);
}

// In place of the navigation that is under way.
void FollowFound(TVisor_VarnoGPS& view, std::unique_ptr<TRuta> found, const TGeoCode& to, bool silent) {
    // Asked before EndNavigation, which stops what is being played. A drive that was simulated
    // goes on as a simulation along the new route; otherwise the fleet follows it from point 1,
    // the first one after the start.
    const bool simulated = view.Datos().Busca_Ruta(view.Datos().GetAnimationTrack());
    EndNavigation(view, nullptr, false);
    TRuta& route = AddRoadRoute(view, std::move(found), TRuta::kNavigationName, true);
    StartGps(view);
    simulated ? StartSimutedRouteAnimation(view, route) : Fleet(view).Ini_Navegacion(&route, 1, true);
    Fleet(view).CreaNuevoWptHistorico(to);
    Fleet(view).Reset_Odometro(ODO_Navigation);
    if (!silent) CheckStartTripLog(view, false, false);
    ShowChange(view);
}

// Who takes the reason of a failure tells it himself. Under way nobody sees a question.
bool DriveTo(TVisor_VarnoGPS& view, Mobile& mobile, TGeoCode to, int symbol, bool silent,
             DString* failure = nullptr, bool underWay = false) {
    TGeoCode from;
    from.position = mobile.Ultimo();
    // Turns the unit of the course into degrees: half of kRightAngle gives 0.5 * 90 = 45. With a
    // course of -1 the bearing keeps its default.
    if (const float course = CourseOf(mobile); course >= 0) from.bearing = float(course / kRightAngle * 90);
    auto found = std::make_unique<TRuta>();
    // Until a way is found nothing has been changed, so after a failure the navigation that is
    // under way simply goes on.
    if (!Crea_Ruta_Routing(view, from, to, *found, kDetailedAtFirst, symbol, true, false, failure, !underWay))
        return false;
    FollowFound(view, std::move(found), to, silent);
    // Only a way that was bound to a bearing is worth another search without one, which
    // RestsAtStart decides later.
    view.Tool<GuidanceState>().keepsCourse = from.bearing >= 0;
    return true;
}

// The list ends with the stops after that one, where they are now. It may begin with earlier ones.
bool EndsWithStopsAfter(TListaGeoCodes& list, TBalizasBase& all, int index) {
    // With 3 entries and 2 stops after `index`, listed is 1: entry 0 has to lie at the stop
    // `index` itself, entries 1 and 2 at the two that follow. With 2 entries listed is 0 and the
    // stop itself isn't compared; with 1 entry it is -1 and the list can't match.
    int listed = list.Numero() - StopsAfter(all, index);
    if (listed < 0) return false;
    if (listed > 0 && list.ElemN(listed - 1)->position != all[index].Coord) return false;
    // StopFrom moves `index` on to the next stop until there is none. StopsAfter has to count the
    // same points that StopFrom finds, or ElemN would be asked for an entry past the end.
    while (all.Existe(index = StopFrom(all, index + 1)))
        if (list.ElemN(listed++)->position != all[index].Coord) return false;
    return true;
}

// Matching places aren't enough. While the last entry has a negative time, the times to the stops
// count as unknown and AskForLaterStops asks again.
bool KnowsLaterStops(const Mobile& mobile, TBalizasBase& all, int index) {
    TListaGeoCodes* const known = mobile.laterStops.get();
    return known && EndsWithStopsAfter(*known, all, index) &&
           known->ElemN(known->Numero() - 1)->itinerary_time >= 0;
}

// So that the way to the end is known from the start.
void AskForLaterStops(TVisor_VarnoGPS& view, TTrackRutaBase& line, int index) {
    Mobile* const mobile = SelectedMobile(view);
    TBalizasBase& all = *line.waypoint_holder;
    if (!mobile || line.EsTrack() || !all.Existe(index + 1) || KnowsLaterStops(*mobile, all, index)) return;
    mobile->laterStops = std::make_unique<TListaGeoCodes>();
    // StopFrom already steps on in the condition, so the list begins with the stop after `index`.
    // The stop `index` itself is the start of the computation below.
    for (int i = index; all.Existe(i = StopFrom(all, i + 1));) {
        auto stop = std::make_unique<TGeoCode>();
        stop->position = all[i].Coord;
        mobile->laterStops->entries.Anyade(stop.release());
    }
    RoutingThread(view).Calcula_Itinerario(*mobile->laterStops, all[index].Coord, -1);
}

// A way that ends at a stop, and not at the destination, says so.
void NameEndOfWay(TVisor_VarnoGPS& view, const Mobile& mobile) {
    TTrackRutaBase *const line = mobile.Itinerario, *const way = mobile.Ruta_Nav;
    if (!line || !way || line->EsTrack() || !line->Existe(mobile.Itinerario_Paso + 1) || !way->Numero())
        return;
    const DString& name = (*line->waypoint_holder)[mobile.Itinerario_Paso].nombre;
    TBalizasBase& turns = *way->waypoint_holder;
    TBaliza& end = turns[turns.Numero() - 1];
    // With the name already there nothing is done, so that the route isn't reported as modified
    // time and again.
    if (!name.strlen() || end.nombre.View() == name.View()) return;
    end.SetSubString(TBaliza::Name, name);
    view.Datos_Modificados(way);
}

// The live data name only the next turn on the way there.
void TellNextStop(TVisor_VarnoGPS& view, GuidanceState& state, int index) {
    if (!state.stop) return;
    const DString& name = state.stop->nombre;
    // The text is kept because EndNavigation has to withdraw from the status bar exactly what was
    // told here. A stop without a name is told by its number from 1 on: index 2 gives 3.
    state.toldStop = DString(PtrIdiomaDef->Menu[2225]) << ": ";  // "Next waypoint of the route"
    name.strlen() ? state.toldStop << name : state.toldStop << index + 1;
    view.Tool<StatusTexts>().Tell(state.toldStop, true);
}

// Joins the way that has just been begun to its place in the itinerary. It has to come after
// FollowFound, whose EndNavigation clears the stop. For index 2 `behind` gets the points 0 and 1,
// in that order, and `stop` is point 2; KeepStep relies on that order. stopPlace keeps the
// coordinates as they are now, so that LeadsElsewhere notices when the user moves the waypoint.
void BeginStep(TVisor_VarnoGPS& view, TTrackRutaBase* line, int index) {
    GuidanceState& state = view.Tool<GuidanceState>();
    state.stop = nullptr, state.behind.clear();
    if (line && !line->EsTrack() && line->Existe(index)) {
        TBalizasBase& stops = *line->waypoint_holder;
        for (int i = 0; i < index; i++) state.behind.emplace_back(&stops[i]);
        state.stop = &stops[index], state.stopPlace = state.stop->Coord;
    }
    Fleet(view).Ini_Navegacion_Itinerario(line, index);
    Mobile* const mobile = SelectedMobile(view);
    if (!mobile) return;
    NameEndOfWay(view, *mobile);
    mobile->Calcula_Navegacion();  // else the figures would be missing until the next fix
    TellNextStop(view, state, index);
}

// The waypoint has been moved, or is no longer the next stop.
bool LeadsElsewhere(TVisor_VarnoGPS& view, const Mobile& mobile) {
    const GuidanceState& state = view.Tool<GuidanceState>();
    // For a track the answer is no. In another itinerary the element at the present step is
    // compared with the remembered stop, not its index, so it is also noticed when another point
    // has taken that place.
    TTrackRutaBase* const line = mobile.Itinerario;
    if (line && line->EsTrack()) return false;
    if (line && (!line->Existe(mobile.Itinerario_Paso) ||
                 &(*line->waypoint_holder)[mobile.Itinerario_Paso] != state.stop))
        return true;
    // A changed position matters only if there is a route, which was laid to the old place.
    return mobile.Ruta_Nav && state.stop && state.stop->Coord != state.stopPlace;
}

void DriveToWaypoint(TVisor_VarnoGPS& view, Mobile& mobile, TBaliza& waypoint, const TGeoCode* address,
                     int symbol, bool silent) {
    GuidanceState& state = view.Tool<GuidanceState>();
    // Both are read before DriveTo, which may remove the route that the waypoint belongs to.
    // ofUser is null for a point that the document doesn't know as a waypoint, and then no stop is
    // remembered.
    const ElementRef<TBaliza> ofUser = view.Datos().Busca_Waypoint(&waypoint);
    const TPuntoCoord place = waypoint.Coord;
    if (DriveTo(view, mobile, AddressOf(waypoint, address), symbol, silent)) state.stop = ofUser;
    if (state.stop == ofUser) state.stopPlace = place;  // to where no road leads it is tried once
}

// One leg of an itinerary. False: there are no roads to it, or the user didn't want them.
bool DriveToWaypointOf(TVisor_VarnoGPS& view, TTrackRutaBase& line, int index, const TGeoCode* address,
                       DString* failure = nullptr, bool underWay = false) {
    Mobile* const mobile = SelectedMobile(view);
    TBalizasBase& all = *line.waypoint_holder;
    if (!mobile || !mobile->Posicion_Ok() || !IsPlausible(all[index].Coord) ||
        !Carga_Mapa_Vectorial_Routing(view, false, CONTENT_Roads))
        return false;
    // The symbol for the end of this leg. A track is followed off the roads from there on, a stop
    // with others after it is just passed, and the last one needs no special symbol.
    const int symbol = line.EsTrack()          ? NAV_NowOffRoad
                       : all.Existe(index + 1) ? NAV_WaypointReached
                                               : NAV_None;
    // DriveTo ends the old navigation and may remove the line with it. The reference tells so
    // afterwards, and BeginStep then gets null instead of a line that is gone.
    const ElementRef<TTrackRutaBase> itinerary = &line;
    if (!DriveTo(view, *mobile, AddressOf(all[index], address), symbol, true, failure, underWay))
        return false;
    BeginStep(view, itinerary, index);
    if (itinerary) AskForLaterStops(view, *itinerary, index);
    return true;
}

// As at sea.
bool LeadsOffRoads(TVisor_VarnoGPS& view, const TPuntoCoord& target) {
    Mobile* const mobile = SelectedMobile(view);
    TCjtoCharts& maps = view.Datos().Mapas();
    // Without a position or a road map this can't be judged, and the answer is no. The callers
    // then treat the target as one that roads may lead to.
    return mobile && mobile->Posicion_Ok() && Carga_Mapa_Vectorial_Routing(view, false, CONTENT_Roads) &&
           (!IsNearRoad(maps, mobile->Ultimo()) || !IsNearRoad(maps, target));
}

// Some leg after that waypoint begins and ends near roads.
bool HasRoadsAfter(TVisor_VarnoGPS& view, TTrackRutaBase& line, int waypoint) {
    if (line.EsTrack()) return false;
    TBalizasBase& all = *line.waypoint_holder;
    // Two neighbouring points must both be near roads. Near, far, near gives false; near, far,
    // near, near gives true at the fourth point.
    for (bool before = false; all.Existe(waypoint); waypoint++) {
        const bool here = IsNearRoad(view.Datos().Mapas(), all[waypoint].Coord);
        if (before && here) return true;
        before = here;
    }
    return false;
}

// Makes one straight leg and fits it into the itinerary like a leg by road. A mobile must be
// selected: BeginLeg comes here only after LeadsOffRoads or a failed search has found one with a
// position.
void GoStraightTo(TVisor_VarnoGPS& view, TTrackRutaBase& line, int index, const TGeoCode* address) {
    const TGeoCode to = AddressOf((*line.waypoint_holder)[index], address);
    auto direct = std::make_unique<TRuta>();
    if (!Crea_Ruta_Directa(SelectedMobile(view)->Ultimo(), to.position, *direct)) return;
    FollowFound(view, std::move(direct), to, true);
    SelectedMobile(view)->Navegacion_Ruteada = false;  // there is nothing to compute when he leaves it
    BeginStep(view, &line, index);
}

// The waypoints to which no road leads: this one, or all from it on.
void TellStraightLegs(TVisor_VarnoGPS& view, TTrackRutaBase& line, int index, bool onlyThis) {
    constexpr int kMostNames = 4;
    TBalizasBase& all = *line.waypoint_holder;
    DString names;
    int told = 0;
    for (int i = index; all.Existe(i) && (!told || !onlyThis); i = StopFrom(all, i + 1)) {
        // Of six stops the first four are named, and the fifth adds the dots and ends the loop.
        if (told++ == kMostNames) {
            names << "...";
            break;
        }
        const DString& name = all[i].nombre;
        names.AddCommaSical(", ");
        name.strlen() ? names << name : names << i + 1;
    }
    // "No road leads to %s. You are guided there in a straight line."
    view.Datos().AlertPopup(DString().Dsprintf(PtrIdiomaDef->MovingMap[22213], names.c_str()), "", "", 0);
}

// By road if there is one, else straight. False: no later leg has a road either, or the user didn't want it,
// and the line itself is to be followed.
bool BeginLeg(TVisor_VarnoGPS& view, TTrackRutaBase& line, int index, const TGeoCode* address,
              bool underWay = false) {
    // The given point needn't be a stop, so the leg goes to the next one that is.
    index = StopFrom(*line.waypoint_holder, index);
    // At the beginning a stop where he stands already is passed over. The address belongs to that
    // stop and so isn't handed on. The last point isn't passed over, and under way HasComeNear
    // judges the arrival instead.
    if (!underWay && line.Existe(index + 1) && StandsAt(view, (*line.waypoint_holder)[index].Coord))
        return BeginLeg(view, line, index + 1, nullptr);
    const ElementRef<TTrackRutaBase> kept = &line;
    DString failure;
    const bool offRoads = LeadsOffRoads(view, (*line.waypoint_holder)[index].Coord);
    if (!offRoads && DriveToWaypointOf(view, line, index, address, &failure, underWay)) return true;
    // An empty failure text means that no search has failed for want of a road: something was
    // missing before it, or the user declined. Nothing is told then and the caller follows the
    // line itself.
    if (!kept || (!offRoads && !failure.strlen())) return false;
    const bool roadsLater = HasRoadsAfter(view, line, index);
    if (roadsLater) GoStraightTo(view, line, index, address);
    // If roads come later, or the line is a track, just this place is named; otherwise he is to be
    // led straight along the rest, and the stops from here on are named.
    TellStraightLegs(view, line, index, roadsLater || line.EsTrack());
    return roadsLater;
}

void LeaveRoads() {
    Config->TiempoReal.XX_OffRoadOnRoadMode = NAVIGATION_OffRoad;
    TakeVehicleAlong();
}

// It gets its start and its end; a recording that goes on begins another track.
void EndRecordingOf(TVolGPS& track) {
    if (Mobile* recorder = RecorderOf(track)) {
        recorder->SaveRecording();
        recorder->Configura_Vuelo_Moving_Map(nullptr);
        Config->MayContinueTrack = false;
    }
    // Done even if no mobile records the track any more. The totals are computed last, after
    // TakeBackThinned has dealt with the points.
    track.en_vivo = false;
    TakeBackThinned(track);
    track.RecalculateTodo();
}

// The track stays as it was recorded.
TRuta& AddWayBack(TVisor_VarnoGPS& view, const TVolGPS& track) {
    struct WayBack : TRuta {
        bool EsDetallada() const override { return true; }  // the arrow points along it, as on the track
    };
    // The copy is turned round and gets the colour and name of the track, with the ending of a
    // route. As it is added as a route of navigation, it goes when the navigation ends.
    auto back = std::make_unique<WayBack>();
    TMonitorProc monitor;
    Convierte_Track_a_Ruta(track, *back, TRACKRUTA_WithPaths, 0, monitor);
    back->Inversion_Total();
    back->color = track.color;
    return AddRoadRoute(view, std::move(back), DString(track.nombre.nom_fitx_sinext()) << ".rte", true);
}

void ShowOverview(TVisor_VarnoGPS& view, TTrackRutaBase& line) {
    // On the road no overview is shown. Any other setting than 0 selects the line, and
    // kOverviewAsPage also opens the report, if one could be made.
    const int overview = IsOnRoad() ? 0 : int(Config->Rutas.Show_Route_Overview);
    if (overview) view.SetObjetoSeleccionado(&line, -1, true);
    if (TStringNomFitx page = line.nombre; overview == kOverviewAsPage && line.Generar_Report_HTML(page))
        view.Start_Web_Navigator(page);
}

void StartVirtualPartner(TVisor_VarnoGPS& view, TTrackRutaBase& line) {
    auto& mode = Config->Play.Virtual_Partner_Mode;
    if (!mode) return;
    // The partner races along the times of the line, so a line without dates can't have one. It
    // also takes the user's own receiver and a mode off the roads.
    if (const Mobile* mobile = SelectedMobile(view);
        mobile && mobile->IsOwnReceiver() && !IsOnRoad() && !line.Track_sin_Fecha()) {
        view.Datos().animator.track = &line;
        view.Datos().animator.tiempo = line.Hora__Salida();
        StartPlay(view);
    }
    // A race that is wanted once uses up the setting here, whether or not the conditions above
    // were met.
    if (mode == kRaceOnce) mode = 0;
}

// ---- After a fix

// By car he comes no nearer to a place that lies off the roads.
bool IsWhereRoadEnds(TVisor_VarnoGPS& view, const Mobile& mobile) {
    const bool drives = IsOnRoad() && Config->TiempoReal.Vehicle_Type != VEHICLE_Foot;
    TTrackRutaBase* const way = drives ? mobile.Ruta_Nav.get() : nullptr;
    // The last point is the place itself, the one before it the end of the road. In a way of 5
    // points that is index 3; a way of a single point gives -1 and is refused below.
    const int last = way ? way->Numero() - 2 : -1;
    if (!way || !way->Existe(last)) return false;
    const TBaliza& end = (*way->waypoint_holder)[last];
    return end.Codigo == NAV_NowOffRoad && StandsAt(view, end.Coord);
}

// He has rested near the stop, and then drives away from it: in a traffic jam he would come nearer.
bool LeavesAfterRest(GuidanceState& state, const Mobile& mobile, double toStop, double seconds) {
    constexpr double kFarthest = 100, kRests = 15, kNoNearer = 10, kLeaves = 50;
    if (seconds >= kRests && toStop < kFarthest)
        state.restedAt = toStop, state.wayThen = mobile.Dist_Destino;
    else if (toStop < state.restedAt - kNoNearer)
        state.restedAt = -1;
    return state.restedAt >= 0 && toStop > state.restedAt + kLeaves && mobile.Dist_Destino >= state.wayThen;
}

// At the stop that he has come to, he may as well turn round.
bool RestsAtStart(GuidanceState& state, const Mobile& mobile) {
    constexpr double kRests = 8, kNear = 50;  // seconds, metres
    if (!state.keepsCourse || state.lastMoved.Es_NULL() || mobile.Dist_Ruta > kNear ||
        (mobile.Ultimo_Fix.Hora - state.lastMoved).segs < kRests)
        return false;
    // Answers yes once for each way, or every fix during the same rest would ask for another
    // computation.
    return state.keepsCourse = false, true;
}

// One stop counts for one waypoint, also where the next one is near.
bool StandsAtFormerStop(Mobile& mobile, const TBalizasBase& stops, double toStop) {
    // Looks backwards for the stop before this one. If he stands 30 metres from that and 45 from
    // the next one, the next one doesn't count as reached.
    const int former = StopFrom(stops, mobile.Itinerario_Paso - 1, -1);
    return former >= 0 && Distancia(mobile.Ultimo(false, Mobile::SNAP_None), stops[former].Coord) < toStop;
}

// Though not to the place itself: he has parked beside it, or no road leads there.
bool HasComeNear(TVisor_VarnoGPS& view, Mobile& mobile) {
    constexpr double kStops = 8;  // seconds
    GuidanceState& state = view.Tool<GuidanceState>();
    const TTempsUTC now = mobile.Ultimo_Fix.Hora;
    // This has to happen at each fix, as the time at rest is counted from the last one at which he
    // moved.
    if (!mobile.Parado) state.lastMoved = now;
    TTrackRutaBase* const line = mobile.Itinerario;
    if (line && line->EsTrack()) return false;
    const bool goesOn = line && line->Existe(mobile.Itinerario_Paso + 1);
    // INFINITY keeps an itinerary without a remembered stop from being taken for one that is near.
    const double toStop =
        line && state.stop ? Distancia(mobile.Ultimo(false, Mobile::SNAP_None), state.stop->Coord) : INFINITY;
    // Who sets out beside the first stop has rested there, too.
    if (state.lastMoved.Es_NULL()) return goesOn && LeavesAfterRest(state, mobile, toStop, INFINITY);
    const double seconds = (now - state.lastMoved).segs;
    const bool stands = seconds >= kStops;
    // Before a further stop it is enough to come to the end of the road. At the destination he
    // must also have stood there for kStops seconds.
    if ((goesOn || stands) && IsWhereRoadEnds(view, mobile)) return true;
    if (!line || !state.stop) return false;
    return (stands && StandsBeside(view, state.stop->Coord) &&
            !StandsAtFormerStop(mobile, *line->waypoint_holder, toStop)) ||
           LeavesAfterRest(state, mobile, toStop, seconds);
}

// Who has reached his stop drives to the next one, who hasn't, to the one that is next meanwhile.
void GoOnWithItinerary(TVisor_VarnoGPS& view) {
    // This runs as a posted call, some time after the fix that asked for it. The step and the
    // reasons are therefore examined again, and if nothing is left to do it returns.
    KeepStep(view);
    Mobile* const mobile = SelectedMobile(view);
    const bool reached = mobile && mobile->Itinerario_Terminado;
    if (!mobile || (!reached && !LeadsElsewhere(view, *mobile))) return;
    // Without an itinerary LeadsElsewhere is true only when the waypoint that he drives to was
    // moved, so a stop is certain to be there. The way is laid to its new place.
    if (!reached && !mobile->Itinerario) {
        DriveToWaypoint(view, *mobile, *view.Tool<GuidanceState>().stop, nullptr, NAV_None, true);
        return void(mobile->Calcula_Navegacion());
    }
    TTrackRutaBase* const line = view.Datos().Busca_TrackRuta(mobile->Itinerario);
    // With step 2 reached the next one is 3. If he hasn't reached it, KeepStep has already set the
    // step to the one that is next now.
    const int next = mobile->Itinerario_Paso + (reached ? 1 : 0);
    if (!reached) mobile->laterStops = nullptr;  // they were reached from elsewhere
    const bool goesOn = line && !line->EsTrack() && line->Existe(next);
    if (goesOn && BeginLeg(view, *line, next, nullptr, true))
        return ShowChange(view);  // in place of the last leg
    // Reached when no further leg could be begun. What follows depends on the case: the rest of
    // the line itself, the track whose start he has come to, the message of arrival, or the one
    // that guidance has ended because the stop is gone.
    EndNavigation(view, line, false);
    if (goesOn) {
        if (view.Datos().Busca_TrackRuta(line)) Fleet(view).Ini_Navegacion(line, next, false);
    } else if (line && line->EsTrack()) {
        LeaveRoads();
        Ini_Navegacion_Ruta(view, *line, 0, false);
    } else if (reached) {
        view.Datos().AlertPopup(PtrIdiomaDef->MovingMap[22202], "", "", 0);  // "You have reached your goal."
    } else {
        TellGuidanceHasEnded(view);
    }
    ShowChange(view);
}

// What navigation made to come here has served its purpose.
void RemoveArrivedRoutes(TVisor_VarnoGPS& view) {
    TControlFlota& fleet = Fleet(view);
    // As long as any mobile of the fleet follows a route, nothing is removed. The road ahead is
    // spared, as LookAhead goes on using it.
    for (int i = 0; i < fleet.Numero(); i++)
        if (fleet[i].Ruta_Nav) return;
    if (!view.Datos().GetAnimationTrack()) RemoveOwnRoutes(view, view.Tool<GuidanceState>().roadAhead, false);
}

bool HasLeftRoute(Mobile& mobile) {
    if (!mobile.Navegacion_Ruteada) return false;
    // A negative count asks for a new way at once and is cleared, so it works a single time. A
    // positive one has to last longer than the time in the settings, so that a short stray from
    // the route changes nothing.
    if (mobile.Cuenta_Fuera_Ruta < 0) return mobile.Cuenta_Fuera_Ruta = 0, true;
    return mobile.Cuenta_Fuera_Ruta > 0 && !mobile.Hora_Fuera_Ruta.Es_NULL() &&
           UtcNow() - mobile.Hora_Fuera_Ruta > Config->TiempoReal.Time_To_Recalc_OnRoad2;
}

// On foot the new way may lead back, and begins where he is: he never comes far enough from it for the alarm.
void TellWrongWay(TVisor_VarnoGPS& view, const Mobile& mobile) {
    constexpr double kWrong = 30, kLongestStep = 20;  // metres; what changes by more is the route
    constexpr float kStands = 0.5f;
    GuidanceState::WrongWay& wrong = view.Tool<GuidanceState>().wrongWay;
    // wayBefore is replaced at each call, also at those that return below, so a step spans just
    // one call. After a reset it is -1: with 500 metres to go the step is 501, which is over
    // kLongestStep and isn't counted.
    const double step = mobile.Dist_Destino - std::exchange(wrong.wayBefore, mobile.Dist_Destino);
    if (!(RoutingRules().options & ROUTE_OnFoot) || !mobile.Navegacion_Activada() ||
        !mobile.Navegacion_Ruteada || mobile.Velocidad < kStands || std::abs(step) > kLongestStep)
        return;
    // Three steps of 12 metres the wrong way give 12, 24 and, held at the limit, 30, and the third
    // one sounds the alarm. Steps the right way count down, and at 0 it may sound again. Without
    // the upper limit a long detour would have to be made up entirely before that.
    wrong.metres = std::clamp(wrong.metres + step, 0.0, kWrong);
    if (wrong.metres == 0) wrong.told = false;
    if (wrong.metres < kWrong || std::exchange(wrong.told, true)) return;
    // The sound is that of the user's alarm for the distance to the route, and plays only where he
    // has switched that on.
    TAlarmaCampo* const alarm = Fleet(view).Busca_Alarma(CAMPO_NavDistanceToRoute);
    if (alarm && alarm->maximumOn && alarm->soundOn && alarm->IsDue())
        ThreadPitidos->Ejecuta_WAV(alarm->sound, WAV_Alarm);
}

// Who saves it all the same is asked for a name.
void CountAsSaved(TRuta& route) {
    route.TeGuarde();
    route.bits.nuevo = true;
}

void TakeRecalculated(TVisor_VarnoGPS& view, Mobile& mobile, TRuta& route) {
    RegistraComun("Activando ruta recalculada");
    // A selected part belongs to the old shape of the route and would point to something else in
    // the new one.
    view.selectedPart = -1;
    CountAsSaved(route);
    if (view.Datos().GetAnimationTrack() == &route) {
        // A simulation along this route starts again now, and the route gets its times from the
        // same moment.
        view.Datos().animator.tiempo = UtcNow();
        route.SetTemps(view.Datos().animator.tiempo);
    }
    // The mobile lets go of its route first and is then started at point 1, since its place among
    // the old points means nothing in the new ones.
    mobile.Ini_Navegacion(nullptr, 0);
    Fleet(view).Ini_Navegacion(&route, 1, true);
    NameEndOfWay(view, mobile);
    mobile.Calcula_Navegacion();
    view.Datos_Modificados(&route);
    view.Invalidate(nullptr);
}

// Without a destination the road ahead stands in for a route.
void LookAhead(TVisor_VarnoGPS& view, Mobile& mobile) {
    if (!IsOnRoad() || Config->TiempoReal.OnRoadVirtualRouteDist_p <= 0 || RoutingThread(view).Busy()) return;
    ElementRef<TRuta>& route = view.Tool<GuidanceState>().roadAhead;
    // The user may have deleted the road ahead, so it is looked up first and made anew if it is
    // gone. It begins with the present position as its single point; the computation below is
    // asked for the rest.
    if (!view.Datos().Busca_Ruta(route)) {
        auto made = std::make_unique<TRuta>();
        SetRoadRouteStyle(*made);
        made->SetColor(kColourOfRoadAhead);
        // By this mark other functions know that the route has no destination:
        // RecalculaRutaRouting leaves it alone and IsGuidedByRoad doesn't count it.
        made->route_flag = true;
        made->Anyade_coord(mobile.Ultimo(), "");
        route = &AddRoadRoute(view, std::move(made), TRuta::kNavigationName, true);
    }
    RoutingThread(view).Recalcula_Ruta(*route, mobile.Ultimo(), CourseOf(mobile));
}

}  // namespace

TRuta& AddRoadRoute(TVisor_VarnoGPS& view, std::unique_ptr<TRuta> made, const char* name, bool ofNavigation) {
    // The collection of routes takes over the object, and the caller gets just a reference, which
    // holds until the route is removed.
    TRuta& route = *made.release();
    route.nombre = name;
    route.bits.visible = true;
    view.Datos().Rutas().Anyade(route);
    CountAsSaved(route);
    // The name is noted as the route bears it now. If the user renames it, the two differ and
    // RemoveOwnRoutes leaves it to him.
    if (ofNavigation) view.Tool<GuidanceState>().ownRoutes.emplace_back(&route, route.nombre);
    view.Datos_Modificados(&route);
    view.Invalidate(nullptr);
    return route;
}

bool GoesWithNavigation(TVisor_VarnoGPS& view, const TElementoGPS& e) {
    return std::ranges::any_of(view.Tool<GuidanceState>().ownRoutes, [&](const auto& own) {
        // The identity is tested first, so a reference that has become null is never followed to a
        // name.
        const TRuta* const route = own.first;
        return route == &e && route->nombre == own.second;
    });
}

// When it can't be told what lies behind him, as after the route was turned round, he keeps to his stop.
void KeepStep(TVisor_VarnoGPS& view) {
    // Adapts the step to stops that were added, deleted or moved about in the list. He drives to C
    // in A B C D, with A and B behind him. If B is deleted, A is found at 0 and the search for the
    // next stop starts at 1, where C is now. If X is put before C, the step becomes that of X, and
    // LeadsElsewhere notices the change.
    Mobile* const mobile = SelectedMobile(view);
    TTrackRutaBase* const line = mobile ? mobile->Itinerario.get() : nullptr;
    if (!line || line->EsTrack() || mobile->Itinerario_Terminado) return;
    const GuidanceState& state = view.Tool<GuidanceState>();
    const TBalizasBase& stops = *line->waypoint_holder;
    const int own = stops.Busca(state.stop);
    int last = -1;
    for (size_t i = state.behind.size(); i > 0 && last < 0; i--) last = stops.Busca(state.behind[i - 1]);
    // In D C B A the last one behind, B, is at 2 and C at 1: the order contradicts what he has
    // driven, so he keeps to C. The same holds if none of those behind is left. With nothing
    // behind from the start, the search begins at the first point of the line.
    const bool isUnclear = last > own || (last < 0 && !state.behind.empty());
    mobile->Itinerario_Paso = own >= 0 && isUnclear ? own : StopFrom(stops, last + 1);
}

// ---- Going somewhere

void Moving_Map_Goto_Waypoint(TVisor_VarnoGPS& view, TBaliza& waypoint, const TGeoCode* address, bool direct,
                              int symbol, bool silent) {
    if (!SelectedMobile(view)) return;
    // "This waypoint has no valid position."
    if (!IsPlausible(waypoint.Coord)) return void(ShowMessage(PtrIdiomaDef->MovingMap[173], MB_Error));
    // A point of an open route or track means that line from there on, unless `direct` asks for
    // the point alone.
    if (TTrackRutaBase* line = direct ? nullptr : view.Datos().Busca_TrackRuta(waypoint.GetPadre()))
        if (const int index = line->waypoint_holder->Busca(&waypoint); index >= 0)
            return void(Ini_Navegacion_Ruta(view, *line, index));

    const bool byRoad = WantsRoads() && Carga_Mapa_Vectorial_Routing(view, false, CONTENT_Roads);
    if (Mobile* mobile = SelectedMobile(view); byRoad && mobile && mobile->Posicion_Ok())
        return DriveToWaypoint(view, *mobile, waypoint, address, symbol, silent);
    // He is led straight for now. byRoad is still true here if just the position was missing, and
    // then the first fix tries again. The flag is set after the call because EndNavigation clears
    // it.
    Moving_Map_Goto_Waypoint_Dir(view, waypoint, address);
    view.Tool<GuidanceState>().repeatGoto = byRoad;
}

bool Moving_Map_Goto_Geocode(TVisor_VarnoGPS& view, const TGeoCode& address) {
    TGeoCode goal = address;
    // An address that stands for a file is followed as a whole line and returns here, so no
    // journey is logged for it.
    if (goal.kind == TGeoCode::PathFile && goal.source.strlen()) {
        auto* const line = dynamic_cast<TTrackRutaBase*>(view.Abre_Archivo(goal.source, nullptr, "/passive"));
        return line && Ini_Navegacion_Ruta(view, *line);
    }
    // Without a usable position the address is looked up. The cache is cleared whether or not that
    // succeeds.
    if (!IsPlausible(goal.position)) {
        const bool placed = ReCalcula_Coord_Geocode(view, goal);
        view.Datos().Mapas().ClearGeocodeCache();
        if (!placed) return false;
    }

    TBaliza made;
    TBaliza* target = &(made = goal);
    // If the address came from a waypoint file, the waypoint itself is taken from there, opening
    // the file if need be. As an element of the document it can be remembered as the stop, and
    // guidance notices when it is moved.
    if (goal.kind == TGeoCode::FromWaypoint && goal.source.strlen() && goal.poi_name.strlen()) {
        TElementoGPS* const open = view.Datos().Busca_Elemento_GPS_nom(goal.source);
        auto* const file = dynamic_cast<TBalizas*>(
            open ? open : view.Abre_Archivo(goal.source, nullptr, "/passive/automaps"));
        if (const int index = file ? file->Busca(goal.poi_name) : -1; index >= 0) target = &(*file)[index];
    }
    Moving_Map_Goto_Waypoint(view, *target, &goal);

    auto& journey = Config->TiempoReal.Journey_Identifier;
    journey = journey + 1;
    KelmLogger->LogJourneyStart(goal.kind != TGeoCode::Historic && goal.kind != TGeoCode::Home,
                                Config->Rutas.Algorithm_Shortest_Route == kFastest, journey);
    return true;
}

void Moving_Map_Goto_Coords(TVisor_VarnoGPS& view, const TPuntoCoord& place, const char* name) {
    TGeoCode address;
    address.kind = TGeoCode::MapPosition;
    address.position = place;
    address.name = name;
    // An implausible place is dropped here, as Moving_Map_Goto_Geocode would otherwise try to look
    // it up as an address.
    if (IsPlausible(place)) Moving_Map_Goto_Geocode(view, address);
}

bool Moving_Map_Goto_Itinerary(TVisor_VarnoGPS& view) {
    // The route of the earlier itinerary goes as well, since one of the same name is made below.
    // This happens even if no stop can be placed and nothing new begins.
    EndNavigation(view, nullptr, true);
    auto route = std::make_unique<TRuta>();
    // Each stop is a copy, so looking up its position leaves the list of favourites as it is. A
    // stop that can't be placed is passed over.
    for (TGeoCode stop : Fleet(view).GetMyDestinations(FAVOURITES_Itinerary).entries)
        if (DString name; ReCalcula_Coord_Geocode(view, stop))
            stop.A_StrCurt(name), route->Anyade_coord(stop.position, name);
    view.Datos().Mapas().ClearGeocodeCache();
    return route->Numero() &&
           Ini_Navegacion_Ruta(view, AddRoadRoute(view, std::move(route), TRuta::kItineraryName, true));
}

void Click_Command_Popup_MovingMap_Goto_a_El(TVisor_VarnoGPS& view, TElementoGPS* e) {
    Mobile* const other = view.Datos().Busca_MovingMap(e);
    if (!other) return;
    // He can't be guided to himself, so if the target is the selected mobile, his own one is
    // selected instead.
    if (other == SelectedMobile(view)) Fleet(view).Cambia_Seleccionado(Fleet(view).MovilPropio());
    // The waypoint belongs to the other mobile, which is also its parent. By that
    // Moving_Map_Goto_Waypoint_Dir knows that it lasts and uses it directly, without a copy in the
    // history.
    if (!other->Wpt_Posicion) other->Wpt_Posicion = std::make_unique<TBaliza>(other);
    other->Nom__Elemento(other->Wpt_Posicion->nombre);
    other->Wpt_Posicion->Coord = other->Ultimo();
    Moving_Map_Goto_Waypoint(view, *other->Wpt_Posicion);
    GuidanceHasBegun(view);
}

TBaliza* StopAtEndOfWay(TVisor_VarnoGPS& view, const TElementoGPS* e) {
    const Mobile* const mobile = SelectedMobile(view);
    if (!e || !mobile || !mobile->Ruta_Nav) return nullptr;
    TBalizasBase& way = *mobile->Ruta_Nav->waypoint_holder;
    // The end of the way is a point of the computed route. What the caller gets is the user's
    // waypoint behind it, or null if he drives to none or `e` is another point.
    return e == way.ElemN(way.Numero() - 1) ? view.Datos().Busca_Waypoint(view.Tool<GuidanceState>().stop)
                                            : nullptr;
}

PartOfWay PartOfRoadAhead(TVisor_VarnoGPS& view, const TElementoGPS* e) {
    const Mobile* const mobile = SelectedMobile(view);
    TTrackRutaBase* const way = mobile ? mobile->Ruta_Nav.get() : nullptr;
    const int index = e && way && IsOwnRoadRoute(view, *way) ? way->Indice_Subobjeto(e) : -1;
    // In a way of 5 points index 2 is a turn and index 4 the end. Routes that the user has made
    // himself have no part here.
    return index < 0 ? WAY_NoPart : way->Existe(index + 1) ? WAY_Turn : WAY_End;
}

void MoveDestination(TVisor_VarnoGPS& view, const TPuntoCoord& place) {
    Moving_Map_Goto_Coords(view, place, "");
    const Mobile* const mobile = SelectedMobile(view);
    // The old way has gone with its points if a new one was found, so the end of the present way
    // is selected.
    if (TTrackRutaBase* const way = mobile ? mobile->Ruta_Nav.get() : nullptr)
        view.SetObjetoSeleccionado(way->waypoint_holder->ElemN(way->waypoint_holder->Numero() - 1), -1, true);
}

void GuidanceHasBegun(TVisor_VarnoGPS& view) {
    const Mobile* const mobile = SelectedMobile(view);
    if (!mobile || !mobile->Navegacion_Activada()) return;
    if (mobile->EsActivo() && Config->TiempoReal.CenterMode_MovingMap != FOLLOW_Never) {
        view.Datos().cameraAnchor = nullptr;  // whatever it has followed
        view.Tool<CameraFollow>().Click_Command_MovingMap_CenterGPS_Recenter();
    }
    // Without a receiver nothing would be seen to happen; of one that is on, the status bar tells.
    if (!HasReceiver(view) && !mobile->Posicion_Ok())
        ShowMessage(PtrIdiomaDef->MovingMap[22210], MB_Information);  // "You will be guided as soon as..."
}

bool Ini_Navegacion_Ruta(TVisor_VarnoGPS& view, TTrackRutaBase& line, int waypoint, bool byRoad) {
    TBalizasBase& all = *line.waypoint_holder;
    if (auto* track = dynamic_cast<TVolGPS*>(&line); track && track->en_vivo) EndRecordingOf(*track);
    // An index that the line doesn't have means that he joins it wherever he is.
    const bool joins = !all.Existe(waypoint);
    // A road route of navigation itself is followed as it is; planning it again would compute a
    // way along a computed way.
    const bool mayPlan = byRoad && !IsOwnRoadRoute(view, line);
    if (joins) waypoint = mayPlan && IsOnRoad() ? FirstStop(view, line) : 0;
    // An empty line is refused before the navigation under way has been touched.
    if (!all.Existe(waypoint)) return false;
    StartGps(view);

    TGeoCode address;
    address.kind = TGeoCode::PathFile;
    address.source = line.nombre;
    line.Nom__Elemento(address.name);
    address.position = all[waypoint].Coord;

    // If he is at the track already, no road is needed to get there. This has to come before
    // wantsRoads is read, as LeaveRoads changes the mode that it depends on.
    if (byRoad && line.EsTrack() && (StandsAt(view, address.position) || (joins && StandsOn(view, line))))
        LeaveRoads();
    // BeginLeg may end a navigation to which the line itself belonged. If it is gone, nothing
    // below may touch it.
    const ElementRef<TTrackRutaBase> kept = &line;
    const bool wantsRoads = mayPlan && IsOnRoad();
    // What was drawn far from roads, as at sea, needs no word about them.
    const bool drawnOffRoads =
        wantsRoads && LeadsOffRoads(view, address.position) && !HasRoadsAfter(view, line, waypoint);
    // If this succeeds, BeginLeg has already ended the old navigation and begun the new one, and
    // just the steps common to both cases are left.
    const bool driven = wantsRoads && !drawnOffRoads && BeginLeg(view, line, waypoint, &address);
    if (!kept) return false;
    TTrackRutaBase* followed = &line;
    if (!driven) {
        EndNavigation(view, &line, false);
        const auto* const track = joins ? dynamic_cast<TVolGPS*>(&line) : nullptr;
        if (track && StandsAtFarEnd(view, *track)) followed = &AddWayBack(view, *track);
        Fleet(view).Ini_Navegacion(followed, waypoint, IsOwnRoadRoute(view, *followed));
        // Remembered for the repetition after the first position, which would otherwise start from
        // a fixed point instead of where he is by then.
        if (Mobile* mobile = SelectedMobile(view)) mobile->joinsAnyLeg = joins;
        Fleet(view).CreaNuevoWptHistorico(address);
        Mobile* const mobile = SelectedMobile(view);
        // Without a position neither the way by road nor the end of the track at which he stands
        // can be judged, so the start is repeated once there is one.
        const bool later = (wantsRoads || track) && mobile && !mobile->Posicion_Ok();
        if (later && track) Fleet(view).OwnAlarm(CAMPO_NavDistanceToDestination).Reset();  // he may be there
        view.Tool<GuidanceState>().repeatGoto = later;
        if (mobile) mobile->awaitsRoads = later;
    }
    ShowOverview(view, *followed);
    // If the start is going to be repeated, the partner waits for that, or it would set off before
    // he can.
    if (!AwaitsRoads(view)) StartVirtualPartner(view, *followed);
    CheckStartTripLog(view, true, false);
    ShowChange(view);
    return true;
}

void TellGuidanceHasEnded(TVisor_VarnoGPS& view) {
    Fleet(view).ForgetNavigation();
    view.Datos().AlertPopup(PtrIdiomaDef->Menu[1128], "", "", 0);  // "The guidance has ended."
}

void Click_Command_MovingMap_Cancel_Navigation(TVisor_VarnoGPS& view, bool withItinerary,
                                               bool stopRecording) {
    EndNavigation(view, nullptr, withItinerary);
    if (stopRecording) Click_Command_MovingMap_Activar_Ploteo(view, RECORD_Stop, false);
    ShowChange(view);
}

// ---- Planning again

void RecalculaRutaRouting(TVisor_VarnoGPS& view) {
    KeepStep(view);
    Mobile* const mobile = SelectedMobile(view);
    if (!mobile || !mobile->Navegacion_Activada() || !WantsRoads() ||
        (mobile->Ruta_Nav && mobile->Ruta_Nav->route_flag))
        return;
    if (TTrackRutaBase* itinerary = mobile->Itinerario) {
        // For an itinerary just the leg to the present stop is computed again, and not even that
        // if it leads off the roads.
        mobile->laterStops = nullptr;  // the times to them change, too
        if (itinerary->Existe(mobile->Itinerario_Paso) &&
            !LeadsOffRoads(view, (*itinerary->waypoint_holder)[mobile->Itinerario_Paso].Coord))
            DriveToWaypointOf(view, *itinerary, mobile->Itinerario_Paso, nullptr);
        return;
    }

    TGeoCode goal;
    // Along a route it counts whether that was computed; for a bare target the setting for routing
    // outdoors decides.
    const bool routed =
        mobile->Ruta_Nav ? mobile->Navegacion_Ruteada : bool(Config->TiempoReal.Outdoor_Routing);
    if (!routed || !Fleet(view).GetDestination(goal) ||
        !Carga_Mapa_Vectorial_Routing(view, false, CONTENT_Roads))
        return;
    view.Datos().Mapas().DescargaCeldasRouting();
    // Going through DriveToWaypoint keeps the user's waypoint as the stop. DriveTo alone would
    // lose it, since EndNavigation clears it on the way.
    if (TBaliza* const stop = view.Datos().Busca_Waypoint(view.Tool<GuidanceState>().stop))
        DriveToWaypoint(view, *mobile, *stop, &goal, NAV_None, true);
    else
        DriveTo(view, *mobile, goal, NAV_None, true);
    mobile->Calcula_Navegacion();
}

bool IsGuidedByRoad(TVisor_VarnoGPS& view) {
    const Mobile* const mobile = SelectedMobile(view);
    if (!mobile || !mobile->Navegacion_Activada() || !WantsRoads()) return false;
    // An itinerary counts as a whole, even during a leg that runs straight because no road leads
    // there.
    return mobile->Itinerario ||
           (mobile->Ruta_Nav && mobile->Navegacion_Ruteada && !mobile->Ruta_Nav->route_flag);
}

void Actu_OffRoad_OnRoad(TVisor_VarnoGPS& view) {
    Mobile* const mobile = SelectedMobile(view);
    TTrackRutaBase* const line = mobile ? mobile->Ruta_Nav.get() : nullptr;
    TGeoCode goal;
    if (!mobile || !mobile->Navegacion_Activada()) return ShowChange(view);
    // The road ahead has no destination and serves on the road only, so after leaving that mode it
    // is simply ended.
    if (line && line->route_flag) {
        if (!IsOnRoad()) EndNavigation(view, nullptr, false);
    } else if (Config->TiempoReal.Outdoor_Routing) {
        RecalculaRutaRouting(view);
    } else if (TTrackRutaBase* itinerary = mobile->Itinerario;
               itinerary && !(IsOnRoad() && line && line->EsRutaOnRoad())) {
        // If the stops are the points 0, 4 and 8 and he drives to 8, the former stop is 4 and he
        // goes on from point 5, so that the turns between the stops aren't skipped. Without a
        // former stop it is -1 and he begins at 0.
        const int former = StopFrom(*itinerary->waypoint_holder, mobile->Itinerario_Paso - 1, -1);
        Ini_Navegacion_Ruta(view, *itinerary, former + 1);  // off the roads each turn is a place to go to
    } else if (IsOnRoad()) {
        // At most one of these two applies, as the first needs a bare target without a line and
        // the second a line. A route of the user is planned by road from the point ahead of him.
        if (!line && mobile->Wpt_Destino) Moving_Map_Goto_Waypoint(view, *mobile->Wpt_Destino);
        if (line && line->EsRuta() && !IsOwnRoadRoute(view, *line))
            Ini_Navegacion_Ruta(view, *line, line->Busca(mobile->WaypointAhead()));
    } else if (line && mobile->Navegacion_Ruteada) {
        // Off the roads a computed way has lost its purpose, and he is led to its destination
        // anew.
        if (TBaliza target; Fleet(view).GetDestination(goal))
            Moving_Map_Goto_Waypoint(view, target = goal, &goal);
    }
    ShowChange(view);
}

// ---- Home

void SetHomePosition(TVisor_VarnoGPS& view, const TGeoCode& address, bool confirm) {
    TGeoCode home = address;
    // An address without a usable position is looked up. If that fails, the home that was set
    // before stays.
    const bool placed = IsPlausible(home.position) || ReCalcula_Coord_Geocode(view, home);
    view.Datos().Mapas().ClearGeocodeCache();
    if (!placed) return;
    if (home.street == TGeoCode::kMoreMarker) home.street = "";  // it has no name
    Fleet(view).SetHomePosition(home);
    DString name;
    home.A_StrCurt(name);
    // "Home is now:"
    if (confirm) ShowMessage(DString(PtrIdiomaDef->MovingMap[106]) << "\r\n" << name, MB_Ok);
}

bool GetHomePosition(TVisor_VarnoGPS& view, TGeoCode& address) {
    const TGeoCode* const home = Fleet(view).GetHomeG();
    // While no home is set `address` is left as it is and the result is false.
    if (home) address = *home;
    return home;
}

bool AwaitsRoads(TVisor_VarnoGPS& view) { return view.Tool<GuidanceState>().repeatGoto; }

// ---- After each fix

void Actu_Thread_Routing(TVisor_VarnoGPS& view, Mobile& mobile) {
    GuidanceState& state = view.Tool<GuidanceState>();
    KeepStep(view);
    // Written with |=, this calls HasComeNear even if the end is already noted, which keeps the
    // time of the last movement up to date.
    mobile.Itinerario_Terminado |= HasComeNear(view, mobile);
    if (mobile.Itinerario_Terminado || LeadsElsewhere(view, mobile)) {
        if (std::exchange(state.nextLegPosted, true)) return;
        // The next leg replaces the route that this fix is still working with, so it is posted.
        // The mark is cleared only afterwards, so a fix that comes in while it runs can't post
        // another one.
        return view.Post([&view, &state] {
            GoOnWithItinerary(view);
            state.nextLegPosted = false;
        });
    }
    // The flag is taken only once there is a position, so fixes without one leave it waiting. What
    // was followed is copied into the call, because the mobile may have changed by the time it
    // runs.
    if (mobile.Posicion_Ok() && std::exchange(state.repeatGoto, false))
        return view.Post([&view, line = mobile.Ruta_Nav, ahead = mobile.WaypointAhead(),
                          target = mobile.Wpt_Destino, joins = mobile.joinsAnyLeg] {
            if (line && !ahead && !line->EsTrack())
                return EndNavigation(view, nullptr, false), ShowChange(view);  // he is there
            if (const int next = line && ahead ? line->Busca(ahead) : -1; line)
                Ini_Navegacion_Ruta(view, *line, joins ? kWhereOneIs : next);
            else if (target)
                Moving_Map_Goto_Waypoint(view, *target, nullptr, true, NAV_None, true);
        });

    // An itinerary that was edited is given to the fleet again with the present step, and the end
    // of the way gets the stop's name as it is now.
    if (TTrackRutaBase* const line = mobile.Itinerario)
        if (const ContentState now = StateOf(*line); std::exchange(state.itinerary, now) != now) {
            Fleet(view).Ini_Navegacion_Itinerario(line, mobile.Itinerario_Paso);
            NameEndOfWay(view, mobile);
        }
    // If stops further on were moved, added or deleted, the remembered list no longer matches and
    // their times are asked for again.
    if (TTrackRutaBase* const line = mobile.Itinerario;
        line && mobile.laterStops &&
        !EndsWithStopsAfter(*mobile.laterStops, *line->waypoint_holder, mobile.Itinerario_Paso))
        AskForLaterStops(view, *line, mobile.Itinerario_Paso);

    TellWrongWay(view, mobile);
    TThreadRouting* const thread = view.Datos().Mapas().routingThread.get();
    if (TRuta* recalculated = thread ? thread->Actu_Ruta() : nullptr;
        recalculated && (mobile.Ruta_Nav || recalculated->route_flag))  // else he has arrived meanwhile
        return TakeRecalculated(view, mobile, *recalculated);

    // One of these happens per fix at most, the more urgent first. After a rest at the start the
    // way is computed without a course, so that he may turn round; after leaving the route it is
    // computed with the course he has. Otherwise the way ahead gets its detail, and without any
    // navigation the old routes are removed and the road ahead is shown.
    TRuta* const route = dynamic_cast<TRuta*>(mobile.Ruta_Nav.get());
    if (route && route->roadPath && mobile.Itinerario && RestsAtStart(state, mobile))
        RoutingThread(view).Recalcula_Ruta(*route, mobile.Ultimo(false, Mobile::SNAP_None), -1);
    else if (route && HasLeftRoute(mobile))
        RoutingThread(view).Recalcula_Ruta(*route, mobile.Ultimo(false, Mobile::SNAP_None), CourseOf(mobile));
    else if (route && route->roadPath)
        DetailAhead(view, mobile, *route);
    else if (!mobile.Navegacion_Activada())
        RemoveArrivedRoutes(view), LookAhead(view, mobile);
}

void Verifica_Objetos_MovingMap(TVisor_VarnoGPS& view) {
    Mobile* const mobile = SelectedMobile(view);
    // A bare target that the view no longer knows is dropped, so that guidance doesn't go on to an
    // element that is gone.
    if (!mobile || !mobile->Wpt_Destino || view.Verifica_Objeto(mobile->Wpt_Destino)) return;
    mobile->Wpt_Destino = nullptr;
    RegistraComun("movil->BalizaGoto = WRONG!");
}

void ForgetInGuidance(TVisor_VarnoGPS& view, TElementoGPS* e) {
    // Single points are passed over; other elements are reported to both threads before they go,
    // so that none works on with them. The threads are read directly, since RoutingThread would
    // start one just for this.
    if (e->Tipo() == OBJ_Waypoint || e->Tipo() == OBJ_TrackPoint) return;
    TCjtoCharts& maps = view.Datos().Mapas();
    if (maps.routingThread) maps.routingThread->Cancela_Referencias_A(e);
    if (maps.detailThread) maps.detailThread->Cancela_Referencias_A(e);
}
