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

TRuta* RouteOf(const CommandCall& call) {
    return call.element ? dynamic_cast<TRuta*>(call.element->GetPadreTipo(OBJ_Route)) : nullptr;
}

void Click_Command_Popup_Rutas_Graficas(CommandCall& call) {
    if (TRuta* route = RouteOf(call)) TForm_Graficas().Ejecuta(*route, call.view);
}

CommandState WithMeasuredLine(const CommandCall& call) {
    return {call.view.Tool<TLineaMedicionDistancia>().state == TLineaMedicionDistancia::Finished};
}

void Click_Command_Vistas_Corte_Altimetrico(CommandCall& call) {
    auto& line = call.view.Tool<TLineaMedicionDistancia>();
    TRectCoord extent;
    if (!WithMeasuredLine(call).enabled || !line.Incre_Extremos(extent)) return;
    // "There is no elevation model of this place."
    if (!Carga_Mejor_DEM_Aqui(call.view, extent, false))
        ShowMessage(PtrIdiomaDef->Relieves[1], MB_Error);
    else if (call.view.Datos().Calcula_Alturas_Ruta(*line.route))
        TForm_Graficas().Ejecuta(*line.route, call.view);
}

}  // namespace

bool CreateGraph(TVisor_VarnoGPS& view, TElementoGPS& element, const TStringNomFitx& file, int width,
                 int height, DString& error) {
    TVolGPS ofRoute;
    auto* track = dynamic_cast<TVolGPS*>(&element);
    if (auto* route = dynamic_cast<TRuta*>(&element)) MakeProfile(view.Datos(), *route, *(track = &ofRoute));
    if (!track) {
        error = "Error cast in TVisor_VarnoGPS::CreateGraph";
        return false;
    }
    TGraficas_2011B graph;
    graph.addVuelo(*track);
    TDibIGformat picture;
    if (graph.PaintPicture(picture, width, height)) return picture.Guarda(file, error);
    error = WithName(PtrIdiomaDef->Menu[21700], file);  // "The picture %s can't be made."
    return false;
}

CommandRows GraphCommands() {
    return {
        {CMD_GraphsOfRoute, TABLE_Element, Click_Command_Popup_Rutas_Graficas,
         [](const CommandCall& call) { return CommandState{RouteOf(call) != nullptr}; }},
        {CMD_ElevationProfile, TABLE_Desktop, Click_Command_Vistas_Corte_Altimetrico, WithMeasuredLine},
    };
}
