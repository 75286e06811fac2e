// The web page that replays the open tracks over what the view shows.
#include "canvas/IDC_VarnoGPS.h"
#include "canvas/TAltServer.h"
#include "charts/web/TPaginaAnimacion.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "tracks/painting/ScreenTransform.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/commands/CommandRow.h"
#include "view/commands/Edits.h"
#include "view/export/ViewImages.h"

namespace {

// The 3D view knows the ground only under the points that it has painted.
double HeightShown(const ScreenTransform& view, const IDCcoord& dc, const TPuntVol& point) {
    const double height = view.Height(point);
    TPuntoCoord ground = point.Coord;
    int pending = 0;
    const bool hasGround =
        view.Solid() && !view.OnPlain() && dc.alt_server && dc.alt_server->FillAltsCoord(ground, pending);
    return hasGround ? std::max<double>(height, ground.alt) : height;
}

TVolAnimacioWeb FlightOf(const TVolGPS& track, const IDCcoord& dc, double behindUtc) {
    TVolAnimacioWeb flight{track.Nom_Piloto(), track.icono};
    const auto view = ScreenTransform::Of(dc, track);
    if (!view) return flight;
    for (const TPuntVol& point : track.puntos) {
        const double time = point.Temps - behindUtc;
        if (!track.puntos.IsFix(point) || (!flight.points.empty() && time < flight.points.back().time))
            continue;
        if (const auto pixel = view->Pixel(point.Coord, HeightShown(*view, dc, point)))
            flight.points.push_back({ScreenTransform::Round(*pixel), time});
    }
    return flight;
}

bool Guardar_WEB(TVisor_VarnoGPS& view, const TStringNomFitx& file, const TStringNomFitx& picture,
                 DString& error) {
    TPaginaAnimacion page;
    page.Imagen_JPEG(picture);
    const TVolGPS* first = nullptr;  // whose clock all have: one with a date, if any
    for (const TVolGPS& track : view.Datos().Tracks())
        if (IsShown(track) && (!first || (first->sin_fecha && !track.sin_fecha))) first = &track;
    for (const TVolGPS& track : view.Datos().Tracks())
        if (IsShown(track)) page.Anyade_Vuelo(FlightOf(track, view.idc, first->Hora_Local_Vol()));
    return ExportView(view, picture, error) && page.Create(file, error);
}

// After the flight in it that is selected, or the first one.
TStringNomFitx ProposedName(TVisor_VarnoGPS& view) {
    const auto* selected = dynamic_cast<const TVolGPS*>(view.GetObjetoSeleccionado());
    if (selected && IsShown(*selected)) return selected->nombre.nom_fitx_sinext() << ".html";
    for (const TVolGPS& track : view.Datos().Tracks())
        if (IsShown(track)) return track.nombre.nom_fitx_sinext() << ".html";
    return "";
}

// The parameter may name the page. Its picture has the same name, which may be that of a photo.
void Click_Command_Archivo_Guardar_WEB(CommandCall& call) {
    call.view.Anula_ZoomPan();
    if (call.view.Datos().GetAnimationTrack()) call.view.Ejecuta_Comanda(CMD_Stop);
    DString error;
    TStringNomFitx file = *call.param ? TStringNomFitx(call.param) : ProposedName(call.view);
    if (!*call.param && !Get_Nombre_Archivo(TA_Html, file, GNA_Guardar, TitleOf(call))) return;
    TStringNomFitx picture = file;
    picture.Cambia_Ext("jpg");
    // "The page's picture would replace %s. Go on?"
    if (!*call.param && TFitxUtils::Verifica_Existencia_Archivo(picture) &&
        !TFitxUtils::Verifica_Existencia_Archivo(file) &&
        !AskCarefully(WithName(PtrIdiomaDef->Fotos[21705], picture)))
        return;
    if (!Guardar_WEB(call.view, file, picture, error)) return call.view.ShowError(error);
    // "The page is in %s."
    call.view.Tool<StatusTexts>().Tell(WithName(PtrIdiomaDef->Mapas[21954], file), true);
}

}  // namespace

CommandRows ReplayCommands() {
    return {{CMD_SaveAsWebPage, TABLE_Desktop, Click_Command_Archivo_Guardar_WEB, WithMap}};
}
