// The commands that choose where to go, and by which roads.
#include <array>

#include "base/TRegistroUsuario.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/choosers/TForm_Seleccion_Baliza.h"
#include "dialogs/choosers/TForm_Seleccion_Objetos.h"
#include "dialogs/search/TFrame_GeoCodes.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecVuelos.h"
#include "geocoding/TGeoCode.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/services/TKelmLogger.h"
#include "routing/guidance/NavigationSymbols.h"
#include "routing/search/TDadesCamiCurt.h"
#include "tracks/editing/TrackTools.h"
#include "tracks/fields/FieldTexts.h"
#include "view/Messages.h"
#include "view/commands/PlayCommands.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveParts.h"
#include "view/navigation/RoadRequests.h"
#include "view/navigation/TripLog.h"
#include "view/tools/FoundPlace.h"
#include "view/tools/RoadRouteDraft.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

using Call = const CommandCall&;

// CMD_ShortestOrFastest stores a negated bool here, so the values must stay 0 and 1: from shortest
// (0) it writes 1, from fastest (1) it writes 0.
enum RouteCriterion { ROUTE_Shortest = 0, ROUTE_Fastest = 1 };  // "Algorithm_Shortest_Route"
constexpr int kRaceOnce = 2;                                    // "Virtual_Partner_Mode"
// Lets a VehicleRow leave the mode as it is, so it must differ from both NAVIGATION values.
constexpr int kAnyMode = -1;

// Kept as a tool of the view: ChangeRoutingOptions raises the flag, ComputeRouteAgain lowers it,
// and CMD_ComputeRouteAgain is enabled by it while a navigation is active.
struct RoutingOptions {
    bool changed = false;  // since the route was computed
};

bool OfferRoadsTo(TVisor_VarnoGPS& view, const TPuntoCoord& place);
bool OfferRoadsAlong(TVisor_VarnoGPS& view, const TElementoGPS* line);

// ---- Where to

void Click_Command_MovingMap_Navega_HaciaWP(TVisor_VarnoGPS& view) {
    // `none` takes the place of the user's waypoint file where there is none, so that the dialog
    // gets a list in either case.
    TBalizas none, *const file = view.Datos().Balizas().BalizasUserC();
    TBaliza* const chosen = TForm_Seleccion_Baliza().Ejecuta(file ? *file : none, true);
    if (!chosen) return;
    Moving_Map_Goto_Waypoint(view, *chosen);
    GuidanceHasBegun(view);
}

void Click_Command_MovingMap_Navega_Ruta(TVisor_VarnoGPS& view) {
    // Held by reference because the question in OfferRoadsAlong comes between the choice and its
    // use. A null choice passes through OfferRoadsAlong, which returns true for it, and is stopped
    // by the test after it.
    const ElementRef<TTrackRutaBase> chosen =
        dynamic_cast<TTrackRutaBase*>(TForm_Seleccion_Objetos().EjecutaTrackRutas(view));
    if (OfferRoadsAlong(view, chosen) && chosen && Ini_Navegacion_Ruta(view, *chosen)) GuidanceHasBegun(view);
}

void Click_Command_MovingMap_Goto_Adress(TVisor_VarnoGPS& view) {
    Carga_Mapa_Vectorial_Routing(view, false, CONTENT_Addresses);
    TGeoCode address;
    if (!TFrame_GeoCodes::Ejecuta(&view.Datos(), address)) return;
    // The question comes before the start, since the mode it may change decides how the address is
    // reached. Cancel ends the command with nothing started.
    if (!OfferRoadsTo(view, address.position)) return;
    if (!Moving_Map_Goto_Geocode(view, address))
        return void(ShowMessage(PtrIdiomaDef->MovingMap[172], MB_Error));  // "The address wasn't found."
    GuidanceHasBegun(view);
}

void Click_Command_Popup_MovingMap_Goto_Mapa_Aqui(TVisor_VarnoGPS& view) {
    TPuntoCoord place;
    if (!view.Tool<ViewMouse>().GroundAtClick(place)) return;
    // Only while a found place is on show is the question asked. A bare click on the map goes
    // there in the mode that is set.
    if (view.Tool<FoundPlace>().Shown() && !OfferRoadsTo(view, place)) return;
    Moving_Map_Goto_Coords(view, place, "");
    GuidanceHasBegun(view);
}

void Click_Command_Popup_Waypoints_Goto(CommandCall& call) {
    const ElementRef<TBaliza> waypoint = dynamic_cast<TBaliza*>(call.element);
    // Tested twice: GetPadre needs the waypoint at once, and after the question the reference has
    // to be looked at again before it is used.
    if (!waypoint || !OfferRoadsAlong(call.view, waypoint->GetPadre()) || !waypoint) return;
    Moving_Map_Goto_Waypoint(call.view, *waypoint);
    GuidanceHasBegun(call.view);
}

void Click_Command_Popup_Rutas_Activar(CommandCall& call) {
    const ElementRef<TTrackRutaBase> line = call.view.Datos().Busca_TrackRuta(call.element);
    if (OfferRoadsAlong(call.view, line) && line && Ini_Navegacion_Ruta(call.view, *line))
        GuidanceHasBegun(call.view);
}

// ---- Home

void Click_Command_MovingMap_Goto_Home(TVisor_VarnoGPS& view) {
    TGeoCode home;
    // "No home has been set yet. When you are..."
    if (!GetHomePosition(view, home)) return void(ShowMessage(PtrIdiomaDef->MovingMap[120], MB_Ok));
    if (!OfferRoadsTo(view, home.position)) return;
    Moving_Map_Goto_Geocode(view, home);
    GuidanceHasBegun(view);
}

void Click_Command_MovingMap_Set_Home_at_Destination(CommandCall& call, Mobile&) {
    if (TGeoCode destination; Fleet(call.view).GetDestination(destination))
        SetHomePosition(call.view, destination, true);
}

void Click_Command_MovingMap_Create_Wpt_Home(CommandCall& call, Mobile& mobile) {
    if (Registro.EsVarnoGPS_Ulsen()) return mobile.Crea_Wpt_Home(), call.view.Repaint();
    TGeoCode here;  // with its town, which the mobile's own address lacks
    const TPuntoCoord place = mobile.Ultimo();
    // The town is asked for by REVERSE_WithArea; the street distance is the one that the road
    // magnet uses.
    call.view.Datos().Coords_a_Geocode(place, float(Config->TiempoReal.OnRoadMagnet_StreetDist), here,
                                       REVERSE_WithArea);
    // An address to which he was led here takes precedence over the one just looked up.
    if (const TGeoCode* const asked = Fleet(call.view).AddressLedTo(place)) here = *asked;
    // Comes last because the address copied above brings its own position. Home is where the
    // mobile stands, not where the address was placed.
    here.position = place;
    SetHomePosition(call.view, here, true);
}

// ---- Under way

CommandRow StepRow(TComandasVarnoGPS id, int step) {
    const auto run = [step](CommandCall& call, Mobile& asked) {
        // The question below can stay open for long, so the mobile is held by reference and tested
        // again once it is answered. With AskForChangeWaypoint off, only that test remains.
        const ElementRef<Mobile> mobile = &asked;
        // "Go on to that waypoint?"
        if ((Config->TiempoReal.AskForChangeWaypoint && !AskYesNo(PtrIdiomaDef->Menu[571])) || !mobile)
            return;
        // Stops may have been added or removed since the last fix, so the step is put right before
        // anything is counted from it.
        KeepStep(call.view);
        // Worked out before Navegacion_Cambia_Baliza, so that it rests on the step he was at. With
        // step 3 underway, the next command gives 4 and the previous one 2.
        const int stop = mobile->Itinerario_Paso + step;
        mobile->Navegacion_Cambia_Baliza(step);
        // Along an itinerary the navigation starts anew from the stop found there, searched in the
        // direction of `step`. Without one, the change of waypoint above is all that happens.
        if (TTrackRutaBase* itinerary = mobile->Itinerario)
            Ini_Navegacion_Ruta(call.view, *itinerary, StopFrom(*itinerary->waypoint_holder, stop, step));
        call.view.Invalidate(nullptr);
        call.view.Actu_Checks_Global();
    };
    return MobileRow(id, run, step < 0 ? &Mobile::Puede_Navegar_Atras : &Mobile::Puede_Navegar_Siguiente);
}

// The last metres to a single waypoint stay in sight.
void Click_Command_Vistas_EndOfNavigation(TVisor_VarnoGPS& view) {
    const Mobile* const mobile = SelectedMobile(view);
    // A race is left out here and ended by the next call. A target without a Ruta_Nav isn't
    // cancelled, so the guidance to it goes on.
    if (mobile && mobile->Ruta_Nav && !mobile->Is_Training()) Click_Command_MovingMap_Cancel_Navigation(view);
    Fleet(view).End_Training();
    // "You have reached your goal."
    if (!IsRecording()) return void(ShowMessage(PtrIdiomaDef->MovingMap[22202], MB_Information));
    // IsRecording is asked again because the recording may have ended while the question was open.
    if (AskYesNo(PtrIdiomaDef->Menu[1083]) && IsRecording())  // "You have reached your goal. Pause the..."
        Click_Command_MovingMap_Activar_Ploteo(view, RECORD_Pause, true);
}

void ComputeRouteAgain(TVisor_VarnoGPS& view) {
    // The flag is lowered before the computing starts, so one change leads to one computation, and
    // a second call without a new change does nothing.
    if (std::exchange(view.Tool<RoutingOptions>().changed, false)) RecalculaRutaRouting(view);
}

// ---- By which roads

void SetBitConfig(TintConfigRtng& setting, int bits, bool on) {
    // Touches no other bits: with a setting of 5 and bits 3, on gives 7 and off gives 4.
    setting = on ? setting | bits : setting & ~bits;
}

}  // namespace

// The mode and the vehicle choose the profile, and with it the look of the window and the view.
void ChangeRoutingOptions(TVisor_VarnoGPS& view, const std::function<void()>& change) {
    // These four values are taken before `change` runs, as they can only be compared afterwards
    // with what it has made of them. Whatever `change` sets must therefore be set inside it, not
    // before the call.
    const bool wasOnRoad = IsOnRoad();
    const int vehicle = Config->TiempoReal.Vehicle_Type;
    const int mode3D = Config->Vistas.Preferred_3Dmode;
    const DString theme = Config->Windows.UITheme.d_str();
    change();
    // One or the other: when the mode is new, TakeVehicleAlong settles the vehicle, and
    // RememberVehicle is called only if the vehicle alone has changed.
    if (IsOnRoad() != wasOnRoad)
        TakeVehicleAlong();
    else if (Config->TiempoReal.Vehicle_Type != vehicle)
        RememberVehicle();
    // Follows the vehicle, so it must come after the vehicle is settled. On foot both bits are
    // set; with any other vehicle both are cleared, so that a car doesn't inherit the freedom of a
    // walker.
    SetBitConfig(Config->Rutas.Params_Shortest_Route, ROUTE_OnFoot | ROUTE_AgainstOneWay,
                 Config->TiempoReal.Vehicle_Type == VEHICLE_Foot);
    // Raised on each call, even if `change` left everything as it was.
    view.Tool<RoutingOptions>().changed = true;

    // The view and the look are changed by their own commands, and only where the profile now in
    // force differs from the former one.
    if (const int now = Config->Vistas.Preferred_3Dmode; now != mode3D)
        view.Ejecuta_Comanda(CMD_View3D, false, DString() << now);
    if (!(Config->Windows.UITheme.d_str() == theme)) view.Ejecuta_Comanda(CMD_LookOfWindow);
    // Planning anew waits until the mode, the vehicle and the walking bits are all in place, as
    // the new way is computed from them.
    if (IsOnRoad() != wasOnRoad) Actu_OffRoad_OnRoad(view);
    view.Invalidate(nullptr);
    view.Actu_Checks_Global();
}

void ChangeWayOfTravelling(TVisor_VarnoGPS& view, const std::function<void()>& change) {
    // The settings that make a computed way out of date. The mode isn't among them, because
    // ChangeRoutingOptions already plans anew when that changes.
    const auto wishes = [] {
        return std::array<int, 3>{Config->TiempoReal.Vehicle_Type, Config->Rutas.Algorithm_Shortest_Route,
                                  Config->Rutas.Params_Shortest_Route};
    };
    const std::array<int, 3> former = wishes();
    const bool wasOnRoad = IsOnRoad();
    ChangeRoutingOptions(view, change);
    // Choosing what was set already, such as the car while going by car, ends here without a new
    // computation.
    if (wishes() == former) return;
    if (!IsGuidedByRoad(view))
        PlanSelectedRouteAgain(view);
    else if (IsOnRoad() == wasOnRoad)  // else it has been computed anew for the other mode
        ComputeRouteAgain(view);
}

namespace {

// An open one, or one that can be opened there.
bool HasRoadMap(TVisor_VarnoGPS& view, const TPuntoCoord& place) {
    const TCjtoCharts& maps = view.Datos().Mapas();
    // An open road map counts wherever it lies, since no place is passed. The index is searched
    // only if none is open, and then for a map at `place`; a negative index means none was found.
    return maps.HayMapasParaRouting(CONTENT_Roads) ||
           maps.mapIndex->Busca_Mejor_Mapa_En(place, true, -1, BEST_Finest,
                                              MAPKIND_Routable | MAPKIND_RoadNetwork) >= 0;
}

// False: he doesn't go at all.
bool OfferRoads(TVisor_VarnoGPS& view, const TPuntoCoord& place) {
    // No question where the answer would change nothing: he keeps to the roads already, or there
    // is no road map to follow.
    if (IsOnRoad() || !HasRoadMap(view, place)) return true;
    // "Follow the roads?"
    const int answer = ShowMessage(PtrIdiomaDef->MovingMap[22211], MB_YesNoCancel | MB_Question);
    if (answer == ANSWER_Yes)
        ChangeRoutingOptions(view, [&live = Config->TiempoReal] {
            const int vehicle = live.Vehicle_Type;  // each mode has its own
            live.XX_OffRoadOnRoadMode = NAVIGATION_OnRoad;
            // Set again after the mode, because Vehicle_Type now belongs to the road mode. Someone
            // on foot off the roads thus stays on foot, while a boat isn't taken onto the roads.
            if (vehicle != VEHICLE_Boat) live.Vehicle_Type = vehicle;
        });
    // After No he still goes, in the mode that was set; only Cancel gives up the journey.
    return answer != ANSWER_Cancel;
}

// Who goes to an address mostly goes by road, but the program begins off the roads.
bool OfferRoadsTo(TVisor_VarnoGPS& view, const TPuntoCoord& place) {
    // With Outdoor_Routing on, routes are computed off the roads too, so there is nothing to
    // offer.
    return Config->TiempoReal.Outdoor_Routing || OfferRoads(view, place);
}

// The turns of a road route are told in time, and wrong ones mended, once the way is planned anew.
bool OfferRoadsAlong(TVisor_VarnoGPS& view, const TElementoGPS* line) {
    const auto* const route = dynamic_cast<const TRuta*>(line);
    // A route has turns if some points after the first aren't stops. Of 10 points with 3 stops
    // after the first, 3 < 9 holds; if all 9 are stops, 9 < 9 doesn't. An empty route compares
    // with -1 and has none.
    const bool hasTurns = route && StopsAfter(*route, 0) < route->Numero() - 1;
    // The first point is read only if there are turns, hence never from an empty route.
    return !hasTurns || OfferRoads(view, (*route)[0].Coord);
}

// Against the selected track, or one that he chooses. On the roads there is no rival.
void Click_Command_MovingMap_Training_Trackattack(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    TVolGPS* rival = view.Datos().Busca_Vuelo(call.element);
    // A track that is still growing isn't taken from the click as the rival; the dialog is shown
    // instead.
    if (!rival || IsGrowing(*rival)) {
        const int chosen = TForm_Seleccion_Objetos().EjecutaTracks(view);
        if (chosen < 0) return;
        rival = &view.Datos().Tracks()[chosen];
    }
    // "A track without times cannot be played. ..."
    if (!IsRecorded(*rival)) return void(ShowMessage(PtrIdiomaDef->MovingMap[233], MB_Error));

    // The former navigation goes before the mode changes, or the change of mode would plan its way
    // anew first. Everything that can turn the race down by a choice or a message is checked
    // above, so that giving up leaves it running.
    Click_Command_MovingMap_Cancel_Navigation(view, true, true);
    if (IsOnRoad())
        ChangeRoutingOptions(view, [] { Config->TiempoReal.XX_OffRoadOnRoadMode = NAVIGATION_OffRoad; });
    // Only a mode of 0 is replaced; one that the user has set stays.
    if (auto& mode = Config->Play.Virtual_Partner_Mode; !mode) mode = kRaceOnce;
    // Starts at the first point and without roads, so that he is led along the track itself and
    // not by a computed way to it.
    if (!Ini_Navegacion_Ruta(view, *rival, 0, false) || !SelectedMobile(view)) return;
    SelectedMobile(view)->Ini_Training_TrackAttack();
    view.Ejecuta_Comanda(CMD_PagesOfTrip);
}

// Makes a row that is always enabled, with its tick from `isOn`. Both functions are captured by
// copy because the row outlives this call; the inner lambda may use references, as
// ChangeRoutingOptions runs it before it returns.
CommandRow OptionRow(TComandasVarnoGPS id, std::function<void(const char* param)> change,
                     std::function<bool()> isOn) {
    return {id, TABLE_Global,
            [change](CommandCall& call) { ChangeRoutingOptions(call.view, [&] { change(call.param); }); },
            [isOn](Call) {
                return CommandState{true, isOn()};
            }};
}

// On what a way depends.
CommandRow WayRow(TComandasVarnoGPS id, std::function<void(const char* param)> change,
                  std::function<bool()> isOn) {
    // `change` is copied, since the command below needs it too. The row keeps the state that
    // OptionRow gave it and only its command is replaced.
    CommandRow row = OptionRow(id, change, std::move(isOn));
    row.run = [change](CommandCall& call) { ChangeWayOfTravelling(call.view, [&] { change(call.param); }); };
    return row;
}

CommandRow CriterionRow(TComandasVarnoGPS id, RouteCriterion criterion) {
    return WayRow(
        id, [=](const char*) { Config->Rutas.Algorithm_Shortest_Route = criterion; },
        [=] { return Config->Rutas.Algorithm_Shortest_Route == criterion; });
}

// Who plans without motorways doesn't want them under way either.
CommandRow RoadKindRow(TComandasVarnoGPS id, RoutingOption bit) {
    const auto isOn = [bit] { return (Config->Rutas.Params_Shortest_Route & bit) != 0; };
    return WayRow(
        id,
        [=](const char* param) {
            auto& setting = Config->Rutas.Params_Shortest_Route;
            // An empty parameter toggles, "1" switches on and "0" off. It is read without a test,
            // so `param` must not be null.
            const bool on = *param ? std::atoi(param) : !isOn();
            const int vehicle = Config->TiempoReal.Vehicle_Type;
            // Both modes get the bit, each keeping its other bits, but only for the present
            // vehicle: a choice made by car doesn't alter the one for the bicycle.
            for (const int mode : {NAVIGATION_OffRoad, NAVIGATION_OnRoad}) {
                const int bits = setting.GetValor(mode, vehicle);
                setting.SetValor(mode, vehicle, on ? bits | bit : bits & ~bit);
            }
        },
        isOn);
}

CommandRow VehicleRow(TComandasVarnoGPS id, VehicleType vehicle, int mode) {
    const auto change = [=](const char*) {
        // The mode goes first because each mode has its own vehicle; in the other order the
        // vehicle would be set for the mode being left.
        if (mode != kAnyMode) Config->TiempoReal.XX_OffRoadOnRoadMode = mode;
        Config->TiempoReal.Vehicle_Type = vehicle;
        // ChangeRoutingOptions does this only if the mode stays the same, so a row that sets both
        // has to do it here.
        RememberVehicle();
    };
    return WayRow(id, change, [=] {
        // kAnyMode must be tested before the conversion, as -1 would turn into true and tie the
        // tick to the roads.
        return Config->TiempoReal.Vehicle_Type == vehicle && (mode == kAnyMode || IsOnRoad() == bool(mode));
    });
}

CommandRow PlanningSwitch(TComandasVarnoGPS id, TboolConfig* (*setting)(),
                          void (*planAgain)(TVisor_VarnoGPS&)) {
    CommandRow row = SettingSwitch(id, TABLE_Global, setting);
    // `toggle` copies the switch's own command before row.run is replaced. It runs first, so that
    // the planning sees the new setting.
    row.run = [=, toggle = row.run](CommandCall& call) { toggle(call), planAgain(call.view); };
    return row;
}

// Who keeps to the roads has such routes anyway.
CommandRow RoutesAlongPaths() {
    CommandRow row = PlanningSwitch(
        CMD_RouteOffRoads, [] { return &Config->TiempoReal.Outdoor_Routing; }, Actu_OffRoad_OnRoad);
    row.state = [](Call) {
        // On the roads the row is ticked but disabled, whatever the setting says; off the roads it
        // is enabled and shows the setting.
        return CommandState{!IsOnRoad(), IsOnRoad() || Config->TiempoReal.Outdoor_Routing};
    };
    return row;
}

}  // namespace

CommandRows GuidanceCommands() {
    const auto isFastest = [] { return Config->Rutas.Algorithm_Shortest_Route == ROUTE_Fastest; };
    return {
        ViewRow(CMD_NavigateToWaypoint, Click_Command_MovingMap_Navega_HaciaWP),
        ViewRow(CMD_NavigateRoute, Click_Command_MovingMap_Navega_Ruta),
        ViewRow(CMD_GoToAddress, Click_Command_MovingMap_Goto_Adress),
        ViewRow(CMD_GoToThisPlace, Click_Command_Popup_MovingMap_Goto_Mapa_Aqui, WithMap),
        {CMD_GoToWaypoint, TABLE_Element, Click_Command_Popup_Waypoints_Goto, OnKind(OBJ_Waypoint)},
        {CMD_NavigateThisRoute, TABLE_Element, Click_Command_Popup_Rutas_Activar,
         [](Call call) { return CommandState{call.view.Datos().Busca_TrackRuta(call.element) != nullptr}; }},
        {CMD_GoToMobile, TABLE_Element,
         [](CommandCall& call) { Click_Command_Popup_MovingMap_Goto_a_El(call.view, call.element); },
         OnKind(OBJ_Mobile)},
        MobileRow(
            CMD_NavigateToMyPosition,
            [](CommandCall& call, Mobile& mobile) { Moving_Map_Goto_Coords(call.view, mobile.Ultimo(), ""); },
            &Mobile::Posicion_Ok),
        {CMD_RaceAgainstTrack, TABLE_Global, Click_Command_MovingMap_Training_Trackattack},

        ViewRow(CMD_TakeMeHome, Click_Command_MovingMap_Goto_Home),
        MobileRow(CMD_HomeIsHere, Click_Command_MovingMap_Create_Wpt_Home, &Mobile::Posicion_Ok),
        MobileRow(CMD_HomeIsDestination, Click_Command_MovingMap_Set_Home_at_Destination,
                  &Mobile::Navegacion_Activada),

        StepRow(CMD_PreviousWaypointOfRoute, -1),
        StepRow(CMD_NextWaypointOfRoute, 1),
        MobileRow(
            CMD_RepeatInstruction,
            [](CommandCall&, Mobile& mobile) { mobile.Sonido_Siguiente_Maniobra(true); },
            &Mobile::Navegacion_Activada),
        ViewRow(CMD_RestartVirtualPartner, Click_Command_MovingMap_Restart_Virtual_Partner,
                [](Call call) { return CommandState{Fleet(call.view).MovilVirtualPartner() != nullptr}; }),
        ViewRow(CMD_Arrival, Click_Command_Vistas_EndOfNavigation),
        ViewRow(
            CMD_EndNavigation,
            [](TVisor_VarnoGPS& view) {
                KelmLogger->LogFunctionOnOff(true, CMD_EndNavigation, false);
                // Both are read before the navigation is cancelled, as that may stop the
                // recording. The recording ends along with it only if the trip began with the
                // navigation.
                const bool endsTrip = view.Tool<TripOrigin>().navigation, wasRecorded = IsRecording();
                Click_Command_MovingMap_Cancel_Navigation(view, true, endsTrip);
                // "The recording and the guidance have ended."
                if (wasRecorded && endsTrip) view.Datos().AlertPopup(PtrIdiomaDef->Menu[1127], "", "", 0);
            },
            [](Call call) {
                const Mobile* const mobile = SelectedMobile(call.view);
                return CommandState{mobile && (mobile->Navegacion_Activada() || mobile->Is_Training())};
            }),
        ViewRow(CMD_ComputeRouteAgain, ComputeRouteAgain,
                [](Call call) {
                    const Mobile* const mobile = SelectedMobile(call.view);
                    // All three are needed: options changed since the last computation, a selected
                    // mobile, and a navigation for which to compute.
                    return CommandState{call.view.Tool<RoutingOptions>().changed && mobile &&
                                        mobile->Navegacion_Activada()};
                }),

        OptionRow(
            CMD_KeepToRoads, [](const char*) { Config->TiempoReal.XX_OffRoadOnRoadMode = !IsOnRoad(); },
            IsOnRoad),
        RoutesAlongPaths(),
        PlanningSwitch(
            CMD_AvoidTrafficEvents, [] { return &Config->TiempoReal.Use_TMC_for_Routing; },
            RecalculaRutaRouting),
        CriterionRow(CMD_ShortestWay, ROUTE_Shortest),
        CriterionRow(CMD_FastestWay, ROUTE_Fastest),
        WayRow(
            CMD_ShortestOrFastest,
            [=](const char*) { Config->Rutas.Algorithm_Shortest_Route = !isFastest(); }, isFastest),
        RoadKindRow(CMD_UseTollRoads, ROUTE_Tolls),
        RoadKindRow(CMD_UseMotorways, ROUTE_Highways),
        RoadKindRow(CMD_UseUnpavedRoads, ROUTE_Backroads),
        VehicleRow(CMD_OnFoot, VEHICLE_Foot, kAnyMode),
        VehicleRow(CMD_ByBicycle, VEHICLE_Bicycle, kAnyMode),
        VehicleRow(CMD_ByCar, VEHICLE_Car, kAnyMode),
        VehicleRow(CMD_ByBoat, VEHICLE_Boat, NAVIGATION_OffRoad),
        VehicleRow(CMD_OnFootOnStreets, VEHICLE_Foot, NAVIGATION_OnRoad),
        VehicleRow(CMD_ByBicycleOnRoads, VEHICLE_Bicycle, NAVIGATION_OnRoad),
        VehicleRow(CMD_ByCarOnRoads, VEHICLE_Car, NAVIGATION_OnRoad),
        VehicleRow(CMD_OnFootOffRoads, VEHICLE_Foot, NAVIGATION_OffRoad),
        VehicleRow(CMD_ByBicycleOffRoads, VEHICLE_Bicycle, NAVIGATION_OffRoad),
        VehicleRow(CMD_ByCarOffRoads, VEHICLE_Car, NAVIGATION_OffRoad),
    };
}
