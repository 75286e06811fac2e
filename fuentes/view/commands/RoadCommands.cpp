// The commands on road networks: making one, and drawing along it.
#include "base/DecimalMark.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "dialogs/TForm_InputDialog.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "routing/creation/TRedCreator.h"
#include "routing/network/TRedesMapa.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/commands/CommandRow.h"
#include "view/editors/TEditTrack.h"
#include "view/navigation/RoadRequests.h"
#include "view/tools/LineEditor.h"
#include "view/tools/RoadFollower.h"

namespace {

using Call = const CommandCall&;

// The map of the element that the command is for, else the first editable one.
TMapa* EditableMap(Call call) {
    // GetPadreTipo climbs from the element to the map that holds it. Without a map above it the
    // result is null, and the cast of null stays null.
    auto* own = call.element ? dynamic_cast<TMapa*>(call.element->GetPadreTipo(OBJ_Map)) : nullptr;
    if (own && own->VectorialEditable()) return own;
    // CMD_BuildRoadNetwork alone may fall back on another map. CMD_BuildDetailedRoadNetwork, the
    // other command with this handler, gets null here, so it works on the map of its own element
    // or is disabled.
    return call.id == CMD_BuildRoadNetwork ? call.view.Datos().Mapas().GetVectorialEditable() : nullptr;
}

// For calls that bring their options as text, without questions. A missing tolerance leaves the
// one already in options, while the other three are overwritten whatever the text says. With
// "/tolerance=15 /useIntersections=1" the tolerance becomes 15, intersections are used, and
// createTMC and maxNodes become 0.
void ReadOptions(const DString& text, TRedCreator::Options& options) {
    if (const DString tolerance = text.GetParam("/tolerance=", " "); tolerance.strlen())
        options.tolerance = tolerance.atof();
    options.useIntersections = text.GetParam("/useIntersections=", " ").atoi();
    options.createTMC = text.GetParam("/createTMC=", " ").atoi();
    options.maxNodes = text.GetParam("/maxNodes=", " ").atoi();
}

// Asks what ReadOptions would read from the parameter. False means that the user gave up at one of
// the two questions; options may be partly changed by then, so the caller must drop them.
bool AskOptions(TRedCreator::Options& options) {
    DString tolerance;
    // The number is shown with the decimal mark of WithDecimalMark and read back with a point, so
    // that both "12,5" and "12.5" end up as 12.5.
    tolerance = WithDecimalMark(DString().Dsprintf("%g", options.tolerance));
    // "Join the ends of roads that lie closer..."
    if (!Execute_Dialog_Input(PtrIdiomaDef->Menu[933], PtrIdiomaDef->ProgramName(), tolerance)) return false;
    tolerance.Sustituye(",", ".");
    options.tolerance = tolerance.atof();
    // "...where they meet?"
    const int answer = ShowMessage(PtrIdiomaDef->Menu[934], MB_YesNoCancel | MB_Question);
    // No is an answer like Yes: it builds the network without using intersections. Cancel is what
    // makes the function return false.
    options.useIntersections = answer == ANSWER_Yes;
    options.createTMC = true;
    return answer == ANSWER_Yes || answer == ANSWER_No;
}

// Every map lists ten levels, whether it uses them or not.
bool HasLevels(const TCjtoPolilineasCoords& features) {
    // A level of kLevelCount or more counts as having none. One feature below that limit is enough
    // to make the network one of levels; a map without features has none.
    for (const TPolilineaCoords& feature : features.lineas)
        if (feature.nivel < features.kLevelCount) return true;
    return false;
}

// What the handler hands to func_crea_Info_Red through a void pointer. Map and networks are
// references to objects that the handler keeps, so these must live until the slow process has
// ended.
struct NetworkJob {
    TMapa& map;
    TRedesMapa& networks;
    TRedCreator::Options options;
    bool withFastNetwork = false;
};

// Has the signature that Ejecuta_Proceso_Lento calls. The data must be a NetworkJob, since the
// cast can't check it.
bool func_crea_Info_Red(void* data, DString& error, TMonitorProc* given) {
    NetworkJob& job = *static_cast<NetworkJob*>(data);
    // The reference needs an object to bind to, so a local monitor stands in when none is given.
    TMonitorProc own, &monitor = given ? *given : own;
    // A copy, so that the level of the main roads doesn't leak into the second network, which is
    // built with job.options as they are.
    TRedCreator::Options ofMainRoads = job.options;
    ofMainRoads.level = 1;
    // The fast network, if wanted, comes first. If it fails, the && skips the detailed one, and
    // error keeps the reason of the one that failed.
    return (!job.withFastNetwork || TRedCreator().Crea_InformacionRed(job.map, job.networks.GetRed(true),
                                                                      monitor, ofMainRoads, error)) &&
           TRedCreator().Crea_InformacionRed(job.map, job.networks.GetRed(false), monitor, job.options,
                                             error);
}

// The former network goes on serving until the new one is whole.
void Click_Command_EditPol_CrearInformacionRed(CommandCall& call) {
    TMapa* map = EditableMap(call);
    TMapaVectorial* vectors = map ? map->GetMapaVectorialEd() : nullptr;
    if (!vectors) return;
    // "The map's datum must be the program's."
    if (vectors->datum >= 0 && vectors->datum != Config->Coordenadas.Datum)
        return void(ShowMessage(PtrIdiomaDef->Menu[932], MB_Error));
    // The new networks are built apart from those in use. Each return before SetNetworks drops
    // them with this pointer, and the map keeps what it had.
    std::unique_ptr<TRedesMapa> networks = vectors->NewNetworks();
    NetworkJob job{*map, *networks, {.tolerance = Config->Mapa.Intersection_Tolerance_Dist}};
    if (*call.param)
        ReadOptions(call.param, job.options);
    else if (!AskOptions(job.options))
        return;
    // Remembered before the work starts, so the next question proposes this tolerance even if the
    // building fails. One that came in the parameter is remembered too.
    Config->Mapa.Intersection_Tolerance_Dist = float(job.options.tolerance);
    if (HasLevels(vectors->features)) {
        // The question appears just in the mode that EsModoProto tells of. Elsewhere the answer is
        // taken as No, which builds the network of level 0 alone.
        const int both =
            EsModoProto() ? ShowMessage("Hacer niveles 0 y 1?", MB_YesNoCancel | MB_Question) : ANSWER_No;
        if (both == ANSWER_Cancel) return;
        // Level 0 is for the detailed network. With Yes, func_crea_Info_Red builds the fast one as
        // well, from a copy of these options with level 1.
        job.options.level = 0, job.withFastNetwork = both == ANSWER_Yes;
    }
    // Vectors whose name has no absolute path take the path of the map's file.
    if (!vectors->nombre.Path_Absoluto()) vectors->nombre.Set_Path_del_Fitx(map->nombre);

    // A failure that brings no text ends without a message; either way nothing of the map's
    // networks has changed.
    if (DString error; !Ejecuta_Proceso_Lento(func_crea_Info_Red, &job, error,
                                              PtrIdiomaDef->Fendrilo[23019],  // "Building the road network"
                                              PtrIdiomaDef->ProgramName())) {
        if (error.strlen()) ShowMessage(error, MB_Error);
        return;
    }
    // From here on the map owns the new networks, and the local pointer is empty. The flags come
    // after it, so the map is not announced as routable before it has them.
    vectors->SetNetworks(std::move(networks));
    map->kind |= MAPKIND_Routable | MAPKIND_RoadNetwork;
    vectors->TeModifique();
    call.view.Modificado_Objetos(false, map);
    call.view.Aborta();
    call.view.Tool<StatusTexts>().Tell(PtrIdiomaDef->Menu[939], true);  // "The road network is ready..."
}

// Switches between drawing plain lines and drawing along roads. Switching on needs an open map
// with roads and a road near the end of the track; switching off needs neither.
void Click_Command_EditPol_Usar_Red_Vectorial(CommandCall& call) {
    LineEditor& editor = call.view.Tool<LineEditor>();
    RoadFollower& follower = call.view.Tool<RoadFollower>();
    if (editor.mode != LineEditor::AlongRoads &&
        !call.view.Datos().Mapas().HayMapasParaRouting(ROUTING_Roads)) {
        call.view.Actu_Checks_Global();
        return void(ShowMessage(PtrIdiomaDef->Mapas[199], MB_Error));  // "No map with a road network is open"
    }
    // Kept for going back: if no road is found when switching on, the editor returns to the mode
    // it had, which need not be Plain.
    const LineEditor::Mode before = editor.mode;
    const bool begins = before != LineEditor::AlongRoads;
    editor.mode = begins ? LineEditor::AlongRoads : LineEditor::Plain;
    // Called after the mode is set, in both directions. Its result decides whether the view moves
    // to the node found or, when switching on, whether the mode is taken back.
    const bool found = follower.Actu_Alternativas_TrackEdit();
    if (found)
        call.view.StartTransicionadorCoord(follower.ways.Nodo, TVisor_VarnoGPS::kKeepScale,
                                           TVisor_VarnoGPS::kKeepHeading);
    else if (begins)
        editor.mode = before;
    call.view.Invalidate(nullptr);
    call.view.Actu_Checks_Global();
    if (begins && found) TellWayOfTravelling(call.view);
    // "There is no road near the end of the track."
    if (begins && !found) ShowMessage(PtrIdiomaDef->Mapas[21971], MB_Error);
}

}  // namespace

CommandRows RoadCommands() {
    // EditableMap looks at the command's id, so one test serves both rows: the desktop command is
    // enabled by any editable map, the element's command by its own map alone.
    const auto withEditableMap = [](Call call) { return CommandState{EditableMap(call) != nullptr}; };
    return {
        {CMD_BuildRoadNetwork, TABLE_Desktop, Click_Command_EditPol_CrearInformacionRed, withEditableMap},
        {CMD_BuildDetailedRoadNetwork, TABLE_Element, Click_Command_EditPol_CrearInformacionRed,
         withEditableMap},
        {CMD_FollowRoads, TABLE_Desktop, Click_Command_EditPol_Usar_Red_Vectorial,
         [](Call call) {
             const TVolGPS* const track = call.view.Tool<TEditTrack>().Track();
             return CommandState{track && track->NumeroPuntos(),  // the roads start at its end
                                 call.view.Tool<LineEditor>().mode == LineEditor::AlongRoads};
         }},
    };
}
