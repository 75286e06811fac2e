// The profiles of routes and of the measuring line, and graphs as pictures.
#include "charts/graphs/TGraficas_2011B.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/operations/RouteLine.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/graphs/TForm_Graficas.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/commands/CommandRow.h"
#include "view/export/ViewImages.h"
#include "view/terrain/Elevations.h"
#include "view/tools/TLineaMedicionDistancia.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Goes through the element's parent of the kind route, so a command can be called on something
// that belongs to a route. Null if there is no element or no route is found.
TRuta* RouteOf(const CommandCall& call) {
    return call.element ? dynamic_cast<TRuta*>(call.element->GetPadreTipo(OBJ_Route)) : nullptr;
}

// A single waypoint with an altitude is enough; an empty route has none.
bool HasAltitudes(const TRuta& route) {
    for (const TBaliza& waypoint : route)
        if (waypoint.HasAltitude()) return true;
    return false;
}

// False has two forms: a line without an extent fails silently, while a place without an elevation
// model is told to the user, with the command that downloads one.
bool HasModelOf(TVisor_VarnoGPS& view, TElementoGPS& line) {
    TRectCoord extent;
    if (!line.Incre_Extremos(extent)) return false;
    if (Carga_Mejor_DEM_Aqui(view, extent, false)) return true;
    // "There is no elevation model of this place. To..."
    DString advice = PtrIdiomaDef->Relieves[1], entry;
    // The menu entry is put into a sentence, so its dots are taken off: "Name..." goes in as
    // "Name".
    NomComanda(CMD_DownloadElevations30M, entry);
    entry.Elimina_Frase("...");
    advice.Sustituye("%s", entry);
    // The comma shows the message first and then makes false the result.
    return ShowMessage(advice, MB_Error), false;
}

void Click_Command_Popup_Rutas_Graficas(CommandCall& call) {
    TRuta* const route = RouteOf(call);
    // The model is asked for only if no waypoint has an altitude. Swapping the two tests would
    // load a model, or complain of a missing one, for routes that don't need it.
    if (route && (HasAltitudes(*route) || HasModelOf(call.view, *route)))
        TForm_Graficas().Ejecuta(*route, call.view);
}

CommandState WithMeasuredLine(const CommandCall& call) {
    return {call.view.Tool<TLineaMedicionDistancia>().state == TLineaMedicionDistancia::Finished};
}

void Click_Command_Vistas_Corte_Altimetrico(CommandCall& call) {
    auto& line = call.view.Tool<TLineaMedicionDistancia>();
    // Each step relies on the one before: the line must be finished, a model must cover it, and
    // the heights must be worked out before the graph opens. The first that fails ends the
    // command.
    if (WithMeasuredLine(call).enabled && HasModelOf(call.view, line) &&
        call.view.Datos().Calcula_Alturas_Ruta(*line.route))
        TForm_Graficas().Ejecuta(*line.route, call.view);
}

}  // namespace

// Draws one track or route into a picture file. On false the error tells why; hasCurve may be
// null, and stays untouched if the element is of neither kind.
bool CreateGraph(TVisor_VarnoGPS& view, TElementoGPS& element, const TStringNomFitx& file, int width,
                 int height, DString& error, bool* hasCurve) {
    TVolGPS ofRoute;
    auto* track = dynamic_cast<TVolGPS*>(&element);
    // A route becomes a profile in the local track, and the pointer is set to it within the same
    // call. From here on both kinds are drawn alike.
    if (auto* route = dynamic_cast<TRuta*>(&element)) MakeProfile(view.Datos(), *route, *(track = &ofRoute));
    if (!track) {
        error = "Error cast in TVisor_VarnoGPS::CreateGraph";
        return false;
    }
    TGraficas_2011B graph;
    graph.addVuelo(*track);
    TDibIGformat picture;
    const bool painted = graph.PaintPicture(picture, width, height);
    // Told even if painting failed, so it must stand before the returns below.
    if (hasCurve) *hasCurve = graph.HasCurve();
    // If the picture was painted, a failure to save brings its own error text; the message below
    // is only for painting.
    if (painted) return picture.Guarda(file, error);
    error = WithName(PtrIdiomaDef->Menu[21700], file);  // "The picture %s can't be made."
    return false;
}

// The route's command is enabled for any route, with or without altitudes; whether a profile can
// be made shows only when it runs.
CommandRows GraphCommands() {
    return {
        {CMD_GraphsOfRoute, TABLE_Element, Click_Command_Popup_Rutas_Graficas,
         [](const CommandCall& call) { return CommandState{RouteOf(call) != nullptr}; }},
        {CMD_ElevationProfile, TABLE_Desktop, Click_Command_Vistas_Corte_Altimetrico, WithMeasuredLine},
    };
}
