/*
 * Decides what a list shows and offers, depending on the kind of element behind it. KindOfList
 * turns an element into a kind, StyleOf finds the description of that kind, and TitleOfList words
 * its caption. A description holds the fields on offer, the usual ones, the setting that keeps the
 * user's choice, and the buttons. Fields and settings are given as functions, so that the
 * configuration and the registration are looked at on each use and not when the table is built.
 */
#include "frames/lists/ListKinds.h"

#include <map>

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "dem3d/grid/Tdem.h"
#include "elements/TElementoGPS.h"
#include "elements/fields/TCampos.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "waypoints/routes/TRuta.h"

namespace {

using enum ListButton::Target;
constexpr ListButton kFind{CMD_FindText, WholeList}, kWebPage{CMD_SaveAsWebPage, WholeList};

// Called inside the lambdas and not while the table is built, because the table is built once and
// would freeze the answer.
bool ForFlyers() { return Registro.EsVarnoGPS_Ulsen(); }

// With the member as a template argument each setting gets a plain function of its own, whose
// address fits in a ListStyle. A reference stored there instead would stay with the Config of the
// first call.
template <TstringConfig decltype(TConfig::Campos)::*setting>
TstringConfig& FieldSetting() {
    return Config->Campos.*setting;
}
using Fields = decltype(TConfig::Campos);

// There is no `usual` here, so until columns have been chosen CalculaCampos shows all that are
// offered.
ListStyle Points() {
    return {.offered = [](TCampos& c) { c.Set_Campos_Disponibles_ListaPuntosTrack(false, false); },
            .setting = FieldSetting<&Fields::Lista_Puntos2>,
            .deleteCommand = CMD_DeleteSelectedPoints};
}

// The delete command is the same as for points, but with the focus in the list TFrame_Listas runs
// it itself and takes only the waypoint off the point.
ListStyle Roadbook() {
    return {.offered = [](TCampos& c) { c.Set_Campos_Disponibles_ListaPuntosTrack(true, false); },
            .setting = FieldSetting<&Fields::Roadbook>,
            .buttons = {kWebPage, {CMD_ZoomToElement, SelectedRows}, kFind},
            .deleteCommand = CMD_DeleteSelectedPoints};
}

// The offer, the usual fields and the setting all switch on the same test. They have to stay in
// step, or columns chosen from one set would be stored in the setting of the other.
ListStyle Sections() {
    return {.offered =
                [](TCampos& c) {
                    ForFlyers() ? c.Set_Campos_Disponibles_Lista_Tramos_Ulsen()
                                : c.Set_Campos_Disponibles_Lista_Tramos_Perdo();
                },
            .usual =
                [](TCampos& c) {
                    ForFlyers() ? c.Set_Campos_Default_Lista_Tramos_Ulsen()
                                : c.Set_Campos_Default_Lista_Tramos_Perdo();
                },
            .setting = []() -> TstringConfig& {
                return ForFlyers() ? Config->Campos.LegList_Ulsen : Config->Campos.LegList_Perdo;
            },
            .buttons = {kFind}};
}

// Offered and usual fields come from the same call and differ in its first argument. Importing and
// exporting have buttons only here, just as IsOwnCommand accepts them only for this kind.
ListStyle Waypoints() {
    return {.offered = [](TCampos& c) { c.Set_Campos_ListaWP(false, true); },
            .usual = [](TCampos& c) { c.Set_Campos_ListaWP(true, true); },
            .setting = FieldSetting<&Fields::Campos_Lista_Waypoints>,
            .buttons = {{CMD_NewWaypoint, WholeList},
                        {CMD_SaveWaypoints, WholeList},
                        {CMD_SaveWaypointsAs, WholeList},
                        {CMD_AltitudesFromElevationModel, WholeList},
                        {CMD_ImportWaypoints, WholeList},
                        {CMD_ExportSelectedWaypoints, SelectedRows},
                        kWebPage,
                        kFind},
            .deleteCommand = CMD_DeleteWaypoint};
}

ListStyle RouteWaypoints() {
    return {.offered = [](TCampos& c) { c.Set_Campos_ListaWP_Ruta(false, true); },
            .usual = [](TCampos& c) { c.Set_Campos_ListaWP_Ruta(true, true); },
            .setting = FieldSetting<&Fields::Fields_Wpts_Rute>,
            .buttons = {{CMD_NewRouteFromListOfWaypoints, WholeList},
                        {CMD_NewWaypoint, WholeList},
                        {CMD_PropertiesOfWaypoint, SelectedRows},
                        {CMD_DeleteWaypoint, SelectedRows},
                        {CMD_SaveRoute, WholeList},
                        {CMD_SaveRouteAs, WholeList},
                        kWebPage,
                        kFind},
            .deleteCommand = CMD_DeleteWaypoint,
            .ownOrder = true};
}

// Without a setting the columns that the user chooses are not stored by GuardaCamposHeader, and
// CalculaCampos goes back to all those offered.
ListStyle Maps() {
    return {.offered = [](TCampos& c) { c.Set_Campos_ListaMapas(); },
            .buttons = {{CMD_OpenMap, Document},
                        {CMD_CloseMap, SelectedRows},
                        {CMD_PropertiesOfThisMap, SelectedRows},
                        {CMD_MakeMainMap, SelectedRows},
                        kFind},
            .ownOrder = true};
}

// Only the setting depends on the registration; the fields offered are the same for both.
ListStyle Tracks() {
    return {.offered = [](TCampos& c) { c.Set_Campos_ListaTracks(); },
            .setting = []() -> TstringConfig& {
                return ForFlyers() ? Config->Campos.TrackList_Ulsen : Config->Campos.TrackList_Perdo;
            },
            .buttons = {{CMD_OpenTracks, Document},
                        {CMD_PropertiesOfTrack, SelectedRows},
                        {CMD_CloseTrack, SelectedRows},
                        {CMD_GraphsOfTrack, SelectedRows},
                        {CMD_CloseAllOtherTracks, SelectedRows},
                        {CMD_ZoomToElement, SelectedRows},
                        kFind}};
}

// Makes an element for a moment just to ask which fields it has, for a list that has no first row
// to ask.
template <class T>
void FieldsOfNew(TCampos& fields) {
    T().Obten_Campos_Listas(fields);
}

// With `offered` left out, OfferedColumns asks the first route, and a new TRuta only when there
// are no rows.
ListStyle Routes() {
    return {.offeredWithoutRows = FieldsOfNew<TRuta>,
            .buttons = {{CMD_NewRoadRoute, Document},
                        {CMD_EditRoute, SelectedRows},
                        {CMD_OpenRoutes, Document},
                        {CMD_CloseRoute, SelectedRows},
                        {CMD_ReceiveRoutesFromGps, Document},
                        kFind}};
}

// The present fleet and its history differ in nothing but where their columns are stored.
ListStyle Fleet(TstringConfig& (*setting)()) {
    return {.offered = [](TCampos& c) { c.Set_Campos_Disponibles_Lista_MovingMap(); },
            .setting = setting,
            .buttons = {kFind}};
}

ListStyle LogBook() {
    return {.offered = [](TCampos& c) { c.Set_Campos_Libro_Vuelo_Total(); },
            .usual = [](TCampos& c) { c.Set_Campos_Libro_Vuelo_Defecto(); },
            .setting = FieldSetting<&Fields::LibroVuelo>,
            .buttons = {kFind}};
}

DString Named(const char* kind, const DString& name) { return DString(kind) << ": " << name; }

}  // namespace

// What is asked for counts only with a track, and anything but sections or roadbook gives its
// points: LIST_Roadbook asked of a route still gives LIST_RouteWaypoints. That a roadbook always
// stands for a track is what DeleteRoadbookRows builds on.
ListKind KindOfList(const TElementoGPS& element, int asked, int mode) {
    switch (element.Tipo()) {
        case OBJ_Track:
            return asked == LIST_Sections || asked == LIST_Roadbook ? ListKind(asked) : LIST_Points;
        case OBJ_Route:
            return LIST_RouteWaypoints;
        case OBJ_WaypointFile:
            return LIST_Waypoints;
        case OBJ_MapSet:
            return LIST_Maps;
        case OBJ_TrackSet:
            return LIST_Tracks;
        case OBJ_RouteSet:
            return LIST_Routes;
        case OBJ_ElevationModelSet:
            return LIST_ElevationModels;
        case OBJ_Fleet:
            // `mode` matters to a fleet alone; zero and negative values mean the present one.
            return mode > 0 ? LIST_FleetHistory : LIST_Fleet;
        case OBJ_LogBook:
        case OBJ_LogBookDate:
            return LIST_LogBook;
        default:
            return LIST_Children;
    }
}

// The table is built at the first call and kept until the program ends, so the references returned
// stay valid. A kind without an entry makes at() throw std::out_of_range, so a new ListKind needs
// a line here as well.
const ListStyle& StyleOf(ListKind kind) {
    static const std::map<ListKind, ListStyle> kStyles = {
        {LIST_Points, Points()},
        {LIST_Roadbook, Roadbook()},
        {LIST_Sections, Sections()},
        {LIST_Waypoints, Waypoints()},
        {LIST_RouteWaypoints, RouteWaypoints()},
        {LIST_Maps, Maps()},
        {LIST_Tracks, Tracks()},
        {LIST_Routes, Routes()},
        {LIST_ElevationModels,
         {.offeredWithoutRows = FieldsOfNew<Tdem>,
          .buttons = {{CMD_OpenElevations, Document}, {CMD_JoinElevationModels, Document}, kFind}}},
        {LIST_Fleet,
         Fleet([]() -> TstringConfig& { return Config->TiempoReal.Campos_Lista_MultiMovingMap; })},
        {LIST_FleetHistory,
         Fleet([]() -> TstringConfig& { return Config->TiempoReal.Campos_Lista_MultiMovingMapHist__; })},
        {LIST_LogBook, LogBook()},
        {LIST_Children, {.buttons = {kFind}, .deleteCommand = CMD_Delete}},
    };
    return kStyles.at(kind);
}

DString TitleOfList(ListKind kind, TElementoGPS& element) {
    // Menu texts carry an ampersand before their shortcut letter, which must not appear in a
    // title. The text is changed in place, and the comma then returns it.
    const auto menuText = [](DString text) { return text.Elimina_Umpersand(), text; };
    DString name;
    element.Nom__Elemento(name);
    switch (kind) {
        // A track with a file of its own goes by the file's name with its extension, and others by
        // the element's name.
        case LIST_Points:
            return Named(PtrIdiomaDef->Vuelos[4],
                         element.IsFile() ? element.nombre.nom_fitx_ext() : name);  // "Track"
        case LIST_RouteWaypoints:
            return Named(PtrIdiomaDef->Rutas[35], name);  // "Route"
        // The name is copied for the argument, because Dsprintf writes its result into the same
        // string.
        case LIST_Waypoints:
            // "%s (read-only)"
            if (element.EsSoloLectura()) name.Dsprintf(PtrIdiomaDef->Balizas[20323], DString(name).c_str());
            return Named(menuText(PtrIdiomaDef->Menu[17]), name);  // "Waypoints"
        // The lists of open maps, tracks, routes and elevation models take a fixed title from the
        // menu and leave the element's name out.
        case LIST_Maps:
            return menuText(PtrIdiomaDef->Menu[97]);  // "List of maps"
        case LIST_Tracks:
            return menuText(PtrIdiomaDef->Menu[7]);  // "List of tracks"
        case LIST_Routes:
            return menuText(PtrIdiomaDef->Menu[19]);  // "List of routes"
        case LIST_ElevationModels:
            return menuText(PtrIdiomaDef->Menu[63]);  // "List of elevation models"
        // Sections, roadbook, fleets, the log book and children show the bare name, with no kind
        // before it.
        default:
            return name;
    }
}
