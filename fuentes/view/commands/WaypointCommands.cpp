// The commands on waypoints and their files.
#include <cstdlib>

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileTypes.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/projections/DateLine.h"
#include "geocoding/TGeoCode.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/PointWaypoints.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/commands/Edits.h"
#include "view/commands/ListOrder.h"
#include "view/navigation/LiveParts.h"
#include "view/navigation/ProximityAlarms.h"
#include "view/terrain/Elevations.h"
#include "view/tools/RoadRouteDraft.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTools.h"

namespace {

using Call = const CommandCall&;

constexpr int kAscending = 1;

// Climbs from the selected element to the waypoint file that holds it. Null when nothing is
// selected or the selection lies outside such a file, which the callers take as no file chosen.
TBalizas* FileOf(Call call) {
    return call.element ? dynamic_cast<TBalizas*>(call.element->GetPadreTipo(OBJ_WaypointFile)) : nullptr;
}

CommandState WithFiles(Call call) { return {call.view.Datos().Balizas().Numero() > 0}; }

// Wraps a command that works on one file. Without a selected file it stops only if more than one
// open file has waypoints: files with 5, 0 and 0 waypoints give filled = 1, so WaypointsFor picks
// one and the command runs, while 5, 2 and 0 give 2 and the message. `run` is copied into the
// handler, which lives on in the row.
CommandRow FileRow(TComandasVarnoGPS id, void (*run)(TVisor_VarnoGPS&, TBalizas&)) {
    const auto withFile = [run](CommandCall& call) {
        int filled = 0;
        for (const TBalizas& file : call.view.Datos().Balizas()) filled += file.Numero() > 0;
        if (!FileOf(call) && filled > 1)
            // "Several waypoint files are open. Select one of them first."
            ShowMessage(PtrIdiomaDef->Balizas[22612], MB_Information);
        else if (WithFiles(call).enabled)
            run(call.view, WaypointsFor(call));
    };
    return {id, TABLE_AnyElement, withFile, WithFiles};
}

// False leaves `centre` as the caller set it; a caller that ignores the result goes on with its
// default-constructed place when the view is empty.
bool CentreOfView(TVisor_VarnoGPS& view, TPuntoCoord& centre) {
    if (view.Visor2DVacio()) return false;
    centre = WithinHalfTurn(view.idc.GetCoordCenter());
    return true;
}

// ---- Files

// A new file may take the name: none has it, or the user lets that one go.
bool Verifica_Sobreescritura(TVisor_VarnoGPS& view, const TStringNomFitx& name) {
    if (!view.Datos().Busca_Elemento_GPS_nom(name) && !TFitxUtils::Verifica_Existencia_Archivo(name))
        return true;
    // "%s exists already. Replace it?"
    if (!AskCarefully(WithName(PtrIdiomaDef->DudazUZI[14], name))) return false;
    // Searched after the answer, and null when the name exists only on disk: then there is nothing
    // to remove, and the file there is left as it is. An open element has to go first, and if
    // Elimina_Objeto fails the name isn't free.
    TElementoGPS* const open = view.Datos().Busca_Elemento_GPS_nom(name);
    return !open || view.Elimina_Objeto(*open);
}

// The parameter names it, within the folder of waypoints.
void Click_Command_Waypoints_Archivo_Nuevo(CommandCall& call) {
    // Only the last part of the parameter counts: "trips/alps.gpx" becomes alps.wpt in the folder
    // of waypoints. An empty parameter skips the check below, and the file keeps its default name.
    TStringNomFitx name = TStringNomFitx(call.param).nom_fitx_ext();
    name.Set_Path(Config->GetDirWpts());
    name.Cambia_Ext("wpt");
    if (*call.param && !Verifica_Sobreescritura(call.view, name)) return;
    TVecBalizas& files = call.view.Datos().Balizas();
    auto file = std::make_unique<TBalizas>(&files);
    file->Set_Default_New_Name();
    if (*call.param) file->nombre = name;
    // AddNamedFile takes the file over; null ends the command before the active file or the title
    // changes.
    if (!(call.made = AddNamedFile(call.view, std::move(file)))) return;
    call.made->bits.nuevo = !*call.param;
    files.Set_Active(static_cast<TBalizas*>(call.made));
    call.view.SetTitulo();
    call.view.Datos_Modificados(&files);
    ShowMessage(PtrIdiomaDef->Menu[329], MB_Information);  // "The new file is the active one: new..."
}

void Click_Command_Waypoints_Save(CommandCall& call) {
    if (TBalizas* file = FileOf(call)) return void(call.view.SaveFile(*file));
    TVecBalizas& open = call.view.Datos().Balizas();
    VectorP<TElementoGPS> files(10, 100, false);
    // An unmodified file is saved only if it is the sole one open. With three open and one
    // modified, `files` gets just that one; with three unmodified, SaveFiles receives an empty
    // list.
    for (TBalizas& file : open)
        if (file.Modificado() || open.Numero() == 1) files.Anyade(&file);
    call.view.SaveFiles(files);
}

void Click_Command_Waypoints_Save_As(TVisor_VarnoGPS& view, TBalizas& file) { view.SaveFileAs(file); }

void Click_Command_Waypoints_Set_As_Active(TVisor_VarnoGPS& view, TBalizas& file) {
    view.Datos().Balizas().Set_Active(&file);
    view.SetTitulo();
    view.Datos_Modificados(&view.Datos().Balizas());
}

// Takes the common row and replaces its state, so that the command is also checked when the
// selected file is the active one. Without a selected file there is no check, though the command
// stays enabled.
CommandRow ActiveFileRow() {
    CommandRow row = FileRow(CMD_MakeActiveWaypointFile, Click_Command_Waypoints_Set_As_Active);
    row.state = [](Call call) {
        const TBalizas* const file = FileOf(call);
        return CommandState{WithFiles(call).enabled, file && file == call.view.Datos().Balizas().Active()};
    };
    return row;
}

// ---- New waypoints

TBaliza& AddWaypoint(TVisor_VarnoGPS& view, TBalizasBase& list, const TPuntoCoord& place) {
    // Both commands for new waypoints come through here. The waypoint enters the list, but undo,
    // selection and the notice of the change are left to Announce, so that a cancelled one can
    // still be taken out.
    auto* const waypoint = new TBaliza(&list);
    waypoint->Coord = place;
    // The terrain has to be loaded before the height is asked for, or the height would come from
    // what was there before.
    Carga_Mejor_DEM_Aqui_I(view);
    waypoint->Coord.alt = view.Datos().Altura_Suelo(place, true, TBaliza::kNoAltitude);
    waypoint->SetSubString(TBaliza::Symbol, Config->Balizas.Simbolo);
    list.Set_Nombre_porDefecto(*waypoint);
    list.Anyade(*waypoint);
    view.Tool<ProximityAlarms>().Knows(*waypoint);
    return *waypoint;
}

// Needs a waypoint that is already in its list, because the notices go to its parent. The change
// is reported before the waypoint is selected, and call.made hands it to whoever ran the command.
void Announce(CommandCall& call, TBaliza& waypoint) {
    call.view.Datos().Balizas().HasTakenNew(waypoint.GetPadre());
    call.view.Datos().undo.Empila(waypoint, TUndoEditElementoGPS::CREATES, false);
    call.view.SetObjetoSenyalado(nullptr, -1);
    call.view.Modificado_Objetos(false, waypoint.GetPadre());
    call.view.SetObjetoSeleccionado(call.made = &waypoint, -1, true);
}

// Under way it stays selected, and who notes a place doesn't want to be led there.
bool Guides(TVisor_VarnoGPS& view, const TBalizasBase& route) {
    // True only while navigation is on and the mobile's route or itinerary takes its waypoints
    // from this very object, compared by address. Either line may be null.
    const Mobile* const mobile = SelectedMobile(view);
    if (!mobile || !mobile->Navegacion_Activada()) return false;
    return std::ranges::any_of(std::initializer_list{mobile->Ruta_Nav.get(), mobile->Itinerario.get()},
                               [&](TTrackRutaBase* line) { return line && line->waypoint_holder == &route; });
}

// The route that is selected, or whose waypoint is; null: none that may take it.
TBalizasBase* RouteForNew(Call call) {
    auto* const route =
        call.element ? dynamic_cast<TBalizasBase*>(call.element->GetPadreTipo(OBJ_Route)) : nullptr;
    const bool isAsked = std::string_view(call.param) == "add";  // in its own menu or list
    // A read-only route is returned too, ahead of the message: the caller sees that it can't take
    // the waypoint and turns to the user's list, so no text promises a place in the route.
    if (!route || isAsked || route->EsSoloLectura()) return route;
    if (Guides(call.view, *route)) return nullptr;
    // "The new waypoint comes to the end of %s."
    call.view.Tool<StatusTexts>().Tell(WithName(PtrIdiomaDef->Rutas[26], route->nombre.nom_fitx_ext()), true);
    return route;
}

void Click_Command_Waypoints_Create_New(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    view.Anula_ZoomPan();
    // Tried in order: the selected waypoint file, the route, then the user's list, which also
    // replaces a read-only choice.
    TBalizasBase* list = FileOf(call);
    if (!list) list = RouteForNew(call);
    if (!list || list->EsSoloLectura()) list = view.Datos().BalizasUserA();
    TPuntoCoord centre;
    CentreOfView(view, centre);
    // Taken before AddWaypoint changes the list, so that BackTo can restore this state after a
    // cancel.
    const ContentState before = StateOf(*list);
    const CompleteEdit complete(view.Datos().undo, *list);
    TBaliza& waypoint = AddWaypoint(view, *list, centre);
    // Watches the waypoint while its properties are shown: it turns null if the waypoint is
    // destroyed meanwhile, and the command then ends without using the old reference.
    const RefElemento alive = &waypoint;
    const bool savesItself = list->bits.autoguardar;
    list->bits.autoguardar = false;  // what may be cancelled yet isn't saved
    const bool confirmed = view.Muestra_Propiedades(&waypoint, true, CAMPO_WaypointName);
    if (!alive) return;
    // Set back before Announce, so that the list has its usual setting again when the change is
    // reported.
    list->bits.autoguardar = savesItself;
    view.Datos().undo.Forget(waypoint);  // what was typed goes with it
    if (confirmed) {
        Announce(call, waypoint);
        if (RoadRouteDraft& roads = view.Tool<RoadRouteDraft>(); roads.Plans(*list)) roads.StopsAdded(*list);
        call.made = alive;  // null: the way along the roads took its place
        return;
    }
    // Cancelled: the waypoint leaves the list first, then the default name is taken back and the
    // list returns to its former state. No CREATES entry is left to undo, since Announce didn't
    // run.
    list->Elimina(list->Busca(&waypoint));
    TakeBackDefaultName();
    BackTo(*list, before);
    view.Modificado_Objetos(false, list);
}

void Crea_Baliza_en_Click(CommandCall& call) {
    TPuntoCoord place;
    const bool fromGraph = std::string_view(call.param) == "fromGraph";
    if (!call.view.GetClickCoord(place, nullptr, nullptr, fromGraph)) {
        // "The coordinates of this point cannot be computed."
        ShowMessage(PtrIdiomaDef->Menu[5705], MB_Error);
        return;
    }
    // A click on the graph can fall between two points of the selected track. From 0 up, `between`
    // is the position that PlaceOnLine turns into a place; a negative value, another kind of
    // selection or a click on the map keeps the clicked place.
    const double between = call.view.Tool<ViewMouse>().betweenPoints;
    if (const auto* track = dynamic_cast<TVolGPS*>(call.view.Datos().selected);
        track && fromGraph && between >= 0)
        place = PlaceOnLine(*track, between);
    TBalizasBase& list = *call.view.Datos().BalizasUserA();
    const CompleteEdit complete(call.view.Datos().undo, list);
    TBaliza& waypoint = AddWaypoint(call.view, list, place);
    const IDCcoord& idc = call.view.idc;
    const float scale = float(idc.EscalaMpix());
    DString text;
    // The order of the tests matters: the lookup fills `address`, and only then can its street and
    // text be read. If one of them fails, the description isn't set.
    if (TGeoCode address;
        call.view.Datos().Coords_a_Geocode(place, scale, address, 0, uint16_t(idc.hProyeccion()), scale) &&
        address.street != TGeoCode::kMoreMarker && address.A_StrTot(text))
        waypoint.SetSubString(TBaliza::Description, text);
    // Comes before the properties, whose result is ignored here: dismissing them doesn't take the
    // waypoint back, but undo can.
    Announce(call, waypoint);
    call.view.Muestra_Propiedades(&waypoint, false, CAMPO_WaypointName);
}

// ---- Sorting, and the web

TElementoGPS* ListToSort(Call call) {
    // Needs call.element to be set. An item stands for the list it belongs to, the data folder for
    // its tracks, and anything else for itself.
    switch (call.element->Tipo()) {
        case OBJ_Waypoint:
        case OBJ_Friend:
        case OBJ_Track:
            return call.element->GetPadre();
        case OBJ_DataFolder:
            return &call.view.Datos().Tracks();
        default:
            return call.element;
    }
}

// How the user wants lists of that kind sorted; null: that is kept elsewhere.
TModoOrdenarElems* KeptOrderOf(const TElementoGPS& list) {
    // The pointer leads into Config, so writing through it changes the user's setting and not a
    // copy.
    return list.Tipo() == OBJ_WaypointFile ? &Config->Balizas.Wpts_Sort
           : list.Tipo() == OBJ_Friends    ? &Config->GPRS.SortOrder
                                           : nullptr;
}

void Click_Command_Waypoints_Sort_By(CommandCall& call) {
    TElementoGPS* const list = ListToSort(call);
    if (!list || !*call.param) return;
    // The parameter is the number of a field, not its name; atoi makes 0 of text that doesn't
    // begin with a number.
    const int field = std::atoi(call.param);
    // A list of friends gets both steps, the setting and the sort. Tracks have no setting here and
    // are only sorted.
    if (TModoOrdenarElems* order = KeptOrderOf(*list)) order->Set(field, kAscending, nullptr, 0);
    if (list->Tipo() != OBJ_WaypointFile) {  // which is shown so, and keeps the user's own order
        TPuntoCoord centre;
        CentreOfView(call.view, centre);
        list->SortBy(TEnumCampo(field), kAscending, &centre);
    }
    call.view.Modificado_Objetos(false, list);
}

CommandState Click_Command_Waypoints_Sort_By_isChecked(Call call) {
    const TElementoGPS* const list = ListToSort(call);
    if (!list || !*call.param) return {list != nullptr};
    const int field = std::atoi(call.param);
    // OrderOf gives CAMPO_None for a list without a known order, so that value is ruled out;
    // otherwise it would count as a match and be checked.
    return {true, field != CAMPO_None && field == int(OrderOf(*list))};
}

void Click_Command_Waypoints_Open_Web(CommandCall& call) {
    TPuntoCoord centre;
    // "Give this command the address of the page that..."
    if (!*call.param) return void(ShowMessage(PtrIdiomaDef->Balizas[22610], MB_Information));
    if (!HasMapToDrawOn(call.view) || !CentreOfView(call.view, centre)) return;
    DString address = call.param;
    // Five decimals turn 41.5 into 41.50000, and their last digit is about a metre of latitude. An
    // address without these marks goes on unchanged.
    address.Sustituye("%lat%", DString().Dsprintf("%.5f", centre.Lat()));
    address.Sustituye("%lon%", DString().Dsprintf("%.5f", centre.Lon()));
    call.view.Ejecuta_Comanda(CMD_OpenWebPageInBrowser, false, address);
}

}  // namespace

TEnumCampo OrderOf(const TElementoGPS& list) {
    // Track lists know their own order and waypoint files share one. Of the rest only friends have
    // a kept order, so other kinds give CAMPO_None.
    if (const auto* tracks = dynamic_cast<const TVecVuelos*>(&list)) return tracks->SortedBy();
    if (list.Tipo() == OBJ_WaypointFile) return OrderOfWaypointFiles();
    const TModoOrdenarElems* const order = KeptOrderOf(list);
    return order ? TEnumCampo(order->Campo.GetValor()) : CAMPO_None;
}

// True means the list is sorted and the user has been told, so the caller shouldn't move elements
// by hand. False shows nothing.
bool TellOfOrder(const TElementoGPS& list) {
    const TEnumCampo field = OrderOf(list);
    if (field == CAMPO_None) return false;
    DString name;
    Nombre_Campo(field, name);
    // "This list is sorted by %s. To move things..."
    ShowMessage(DString().Dsprintf(PtrIdiomaDef->Balizas[20319], name.c_str()), MB_Information);
    return true;
}

// A row without a state function sets no condition here: CMD_NewWaypoint, for one, has to work
// with no file open, as it falls back on the user's list.
CommandRows WaypointCommands() {
    return {
        {CMD_OpenWaypoints, TABLE_Desktop,
         [](CommandCall& call) {
             // A given name is opened without a dialog and call.made gets the result; otherwise
             // the user chooses, and call.made isn't set.
             if (*call.param)
                 call.made = call.view.Abre_Archivo(call.param, nullptr, nullptr, OPEN_MakeVisible);
             else
                 call.view.FileOpen(nullptr, TA_Balizas, PtrIdiomaDef->Menu[12]);  // "Open waypoints"
         }},
        {CMD_NewWaypointFile, TABLE_Global, Click_Command_Waypoints_Archivo_Nuevo},
        {CMD_SaveWaypoints, TABLE_AnyElement, Click_Command_Waypoints_Save, WithFiles},
        FileRow(CMD_SaveWaypointsAs, Click_Command_Waypoints_Save_As),
        FileRow(CMD_CloseWaypoints, [](TVisor_VarnoGPS& view, TBalizas& file) { view.CloseFile(file); }),
        ActiveFileRow(),
        {CMD_ListOfWaypoints, TABLE_AnyElement,
         [](CommandCall& call) { call.view.Muestra_Lista(&WaypointsFor(call)); }, WithFiles},
        {CMD_CloseAllWaypoints, TABLE_Global,
         [](CommandCall& call) { CloseAllOf(call.view, call.view.Datos().Balizas()); }, WithFiles},
        {CMD_NewWaypoint, TABLE_Desktop, Click_Command_Waypoints_Create_New},
        {CMD_NewWaypointHere, TABLE_Desktop, Crea_Baliza_en_Click, WithMap},
        {CMD_SortBy, TABLE_Element, Click_Command_Waypoints_Sort_By,
         Click_Command_Waypoints_Sort_By_isChecked},
        {CMD_WaypointsFromWeb, TABLE_Desktop, Click_Command_Waypoints_Open_Web, WithMap},
    };
}
