// The commands that open the calibration, the import of tables and other dialogs that do their work
// themselves.

#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "dialogs/TForm_Importar_TXT.h"
#include "dialogs/TForm_YoAbout.h"
#include "dialogs/coordinates/TForm_Lista_Datums.h"
#include "dialogs/coordinates/TForm_Proyectar_Waypoint.h"
#include "dialogs/maps/ConvertMaps.h"
#include "dialogs/maps/TCFrame_Calibrar_Inferior.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/textimport/ImportTxtWpt.h"
#include "formats/textimport/TSchemaImportDataGPS.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/commands/CommandFields.h"
#include "view/commands/CommandRow.h"
#include "view/commands/Edits.h"
#include "view/files/Saving.h"
#include "waypoints/TBalizas.h"

namespace {

// ---- Maps

void Click_Command_Mapas_Calibrar(CommandCall& call) {
    call.view.Anula_ZoomPan();
    TStringNomFitx image = call.param;
    // An empty parameter makes the user pick the image. The dialog starts in the remembered import
    // folder, and the setting follows the picked image only after a choice, so cancelling leaves
    // it as it was. An image that comes in the parameter doesn't touch the setting.
    if (!image.strlen()) {
        auto& folder = Config->Directorios.Mapas_Import;
        // "Image to calibrate"
        if (!Get_Nombre_Archivo(TA_ImagenesCalibrar, image, GNA_Abrir, PtrIdiomaDef->Mapas[20914], nullptr,
                                folder.d_str()))
            return;
        folder = image.npath();
    }
    // CloseForNow fills this with what has to come back later. From here on it must reach either
    // the panel or OpenAgain, otherwise the user's data would stay closed.
    TStringNomFitx before;
    if (!CloseForNow(call.view, before)) return;
    if (auto* panel = TCFrame_Calibrar_Inferior::Calibrar_Mapa(call.view, image))
        panel->openAgain = before;
    else
        OpenAgain(call.view, before, nullptr);
}

// The selected map, else the main one. If the user has others open, all is put aside meanwhile.
void Click_Command_Mapas_Revisar_Calibracion(CommandCall& call) {
    // A selected map that can't be calibrated again counts like no selection: both fall back on
    // the main map.
    TCjtoCharts& maps = call.view.Datos().Mapas();
    TMapa* map = MapOf(call);
    if (!map || !map->EsRecalibrable()) map = maps.Primario();
    if (!map || map->backdrop) return void(call.view.Datos().MsgUnSoloMapaRaster());
    if (!map->EsRecalibrable() || map->calibrationDisplay) return;
    // Backdrops, empty maps and those for which Es_Dem holds don't count as other maps. With the
    // map itself, a backdrop and an empty map open, alone is true and the calibration starts
    // without closing a thing.
    const bool alone = std::ranges::none_of(maps.DisplayOrder(), [map](const TMapa* other) {
        return other != map && !other->backdrop && !other->Es_Vacio() && !other->Es_Dem();
    });
    if (alone) return void(TCFrame_Calibrar_Inferior::Ini_Revisa_Calibracion(call.view, *map));
    // The name is copied before closing, because the map pointer may not be used after that. It is
    // set anew from the file that is opened again, and becomes null if that yields no map; then
    // what was put aside comes back at once.
    const TStringNomFitx file = map->nombre;
    TStringNomFitx before;
    if (!CloseForNow(call.view, before)) return;
    map = dynamic_cast<TMapa*>(call.view.Abre_Archivo(file));
    if (auto* panel = map ? TCFrame_Calibrar_Inferior::Ini_Revisa_Calibracion(call.view, *map) : nullptr)
        panel->openAgain = before;
    else
        OpenAgain(call.view, before, nullptr);
}

CommandState WithRasterMap(const CommandCall& call) {
    // One raster map among the open ones is enough, selected or not. The second value is true
    // while a calibration is running.
    return {call.view.Datos().Mapas().HayRasters(), call.view.Estado() == VIEW_Calibrating};
}

void Click_Command_Mapas_ConvertirDir(CommandCall& call) {
    TStringNomFitx first;
    VectorS<TStringNomFitx> files;
    // "Open map to convert"
    const DString title = DString(PtrIdiomaDef->Menu[3]) << " " << PtrIdiomaDef->DudazUZI[114];
    // The conversion runs only if files were chosen, and the message follows only if it succeeded;
    // cancelling ends silently.
    if (Get_Nombre_Archivo(TA_MapasConvertir, first, GNA_AbrirVarios, title, &files) &&
        Convierte_Charts(files, "RMAP"))  // "The RMAP files lie beside the maps."
        call.view.Tool<StatusTexts>().Tell(PtrIdiomaDef->Mapas[21956], true);
}

void EditDatums(CommandCall& call) {
    TForm_Lista_Datums form;
    // The form asks this while it is open, so the answer follows the maps as they are at that
    // moment. Capturing by reference works because ShowModal returns before this function does.
    form.inUse = [&](int datum) {
        return std::ranges::any_of(call.view.Datos().Mapas().DisplayOrder(),
                                   [=](const TMapa* map) { return map->datum == datum; });
    };
    form.ShowModal();
}

// ---- Waypoints

TCampos ColumnsOfWaypoints() {
    // The fields are added in the order of this list, with the ignored column first. The camera
    // facing is left out unless EsModoProto holds.
    TCampos fields;
    for (const TEnumCampo field : {TSchemaImportDataGPS::kIgnored,
                                   CAMPO_CoordUtmZone,
                                   CAMPO_CoordX,
                                   CAMPO_CoordY,
                                   CAMPO_WaypointName,
                                   CAMPO_WaypointDescription,
                                   CAMPO_WaypointSymbolName,
                                   CAMPO_WaypointZoomLevel,
                                   CAMPO_WaypointAltitude,
                                   CAMPO_WaypointAltitudeAboveSeaLevel,
                                   CAMPO_WaypointTextColour,
                                   CAMPO_WaypointBackgroundColour,
                                   CAMPO_WaypointDistance,
                                   CAMPO_WaypointFont,
                                   CAMPO_WaypointBearing,
                                   CAMPO_WaypointSpeed,
                                   CAMPO_WaypointCameraFacing,
                                   CAMPO_WaypointDate,
                                   CAMPO_WaypointTime,
                                   CAMPO_WaypointLink})
        if (field != CAMPO_WaypointCameraFacing || Registro.EsModoProto()) fields.Anyade(field);
    return fields;
}

// Null: it failed, which the user has been told.
TElementoGPS* ImportTable(TVisor_VarnoGPS& view, const TStringNomFitx& file,
                          const TSchemaImportDataGPS& schema, bool grouped) {
    // The reading function captures nothing and gets its data through a void pointer, so all that
    // it needs and makes is packed in here. The references stay valid because the caller owns the
    // file name and the schema, and the job doesn't leave this function.
    struct Job {
        const TStringNomFitx& file;
        const TSchemaImportDataGPS& schema;
        std::unique_ptr<TBalizas> waypoints;
    } job{file, schema, nullptr};
    const auto read = [](void* data, DString& error, TMonitorProc* monitor) {
        Job& job = *static_cast<Job*>(data);
        // The raw result gets an owner at once. Null means that the reading failed, which the
        // returned bool passes on.
        job.waypoints.reset(ImportTxtWpt::Run(job.file, job.schema, error, monitor));
        return job.waypoints != nullptr;
    };
    DString error;
    const bool done =
        Ejecuta_Proceso_Lento(read, &job, error, file.nom_fitx_ext(), PtrIdiomaDef->ProgramName());
    view.ShowError(error);
    if (!done) return nullptr;
    // The waypoints get the name of the table with another extension, so places.txt gives
    // places.wpt and the table's own name isn't reused. AddNewFile then looks for a name that is
    // still free.
    job.waypoints->nombre = file;
    job.waypoints->nombre.Cambia_Ext("wpt");
    return AddNewFile(view, std::move(job.waypoints), grouped);
}

// The parameter: nothing, "table", or "table|schema".
void Click_Command_Waypoints_Import_TXT(CommandCall& call) {
    call.view.Anula_ZoomPan();
    const std::string_view param = call.param;
    // With '|' as the separator, "a.csv|s" gives bar = 5: the table is the first five characters
    // and the schema starts at index 6. Without a separator bar is npos, and substr takes the
    // whole parameter.
    const size_t bar = param.find(SeparatorOf(param, '|'));
    TStringNomFitx first = std::string(param.substr(0, bar)).c_str();
    const DString title = PtrIdiomaDef->Menu[156];  // "Import waypoints from a table"
    VectorS<TStringNomFitx> files;
    if (first.strlen())
        files.Anyade(first);
    else if (!Get_Nombre_Archivo(TA_BalizasTexto, first, GNA_AbrirVarios, title, &files))
        return;

    TSchemaImportDataGPS schema;
    DString error;
    // The test of bar comes first, since with npos there is no schema text to point at. A schema
    // that can't be read leads to the same questions as none at all. They are asked once, with the
    // first file as the sample, and the answer serves for all files.
    const bool given = bar != param.npos && schema.LeeEx(call.param + bar + 1, error);
    if (!given && !AskForTable(title, files[0], ColumnsOfWaypoints(), SeenArea(call.view), schema)) return;
    for (const TStringNomFitx& file : files) {
        // Once a file has been imported, made is set and the next ones join its undo step. If the
        // third of four files fails, the loop ends, the first two stay and the view zooms to the
        // second.
        TElementoGPS* imported = ImportTable(call.view, file, schema, call.made != nullptr);
        if (!imported) break;
        call.made = imported;
    }
    if (!call.made) return;
    call.view.Modificado_Objetos(true, nullptr, DM_Opened);
    call.view.Actu_Checks_Global();
    call.view.Ejecuta_Comanda_Obj(CMD_ZoomToElement, call.made);
}

void ProjectWaypoint(CommandCall& call) {
    const auto* origin = dynamic_cast<TBaliza*>(call.element);
    if (!origin) return;
    TDatos_VarnoGPS& document = call.view.Datos();
    // The new waypoint goes to the file that holds the origin. If the document finds no such file,
    // BalizasUserA provides one.
    TBalizas* file = document.Busca_ArchivoBalizasDe(origin);
    if (!file) file = document.BalizasUserA();
    TForm_Proyectar_Waypoint::Of(call.view, true)->Inicia(*origin, *file, call.view);
}

}  // namespace

CommandRows DialogCommands() {
    // A row holds the command, the table it belongs to, the function that runs it and, where its
    // state depends on the data, a function that tells it.
    return {
        {CMD_CalibrateImage, TABLE_Desktop, Click_Command_Mapas_Calibrar},
        {CMD_CalibrateAgain, TABLE_Desktop, Click_Command_Mapas_Revisar_Calibracion,
         [](const CommandCall& call) {
             // Both calibration commands run the same function, but this one is disabled when the
             // selected map itself can't be calibrated again or is a remote chart. The other stays
             // enabled then, and works on the main map if the selected one doesn't qualify.
             const TMapa* const map = MapOf(call);
             const bool fixed = map && (!map->EsRecalibrable() || map->ModoChartRemoto());
             return fixed ? CommandState{false} : WithRasterMap(call);
         }},
        {CMD_CheckCalibration, TABLE_Desktop, Click_Command_Mapas_Revisar_Calibracion, WithRasterMap},
        {CMD_ConvertMaps, TABLE_Desktop, Click_Command_Mapas_ConvertirDir},
        {CMD_AboutProgram, TABLE_Desktop, [](CommandCall&) { TForm_YoAbout().ShowModal(); }},
        {CMD_Datums, TABLE_Desktop, EditDatums},
        {CMD_ImportWaypointsFromText, TABLE_Desktop, Click_Command_Waypoints_Import_TXT},
        {CMD_ProjectNewWaypoint, TABLE_Element, ProjectWaypoint, OnKind(OBJ_Waypoint)},
        {CMD_HowToMoveWaypoint, TABLE_Element,
         [](CommandCall&) {
             ShowMessage(PtrIdiomaDef->Menu[2462], MB_Information);  // "To move it, drag it with Ctrl+Shift"
         },
         OnKind(OBJ_Waypoint)},
    };
}
