// The commands on elevation models, and those that take heights from them.
#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/grid/FormerHeights.h"
#include "dem3d/grid/GridContours.h"
#include "dem3d/relief/TRelieves.h"
#include "dialogs/TForm_InputDialog.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/GroundHeights.h"
#include "elements/fields/FieldFormat.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/mapset/TCjtoCharts.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/Messages.h"
#include "view/PendingDialogs.h"
#include "view/StatusTexts.h"
#include "view/commands/CommandFields.h"
#include "view/commands/Edits.h"
#include "view/terrain/Elevations.h"
#include "view/terrain/HeightServer.h"
#include "view/terrain/SlowJob.h"
#include "view/tools/LineEditor.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBalizas.h"

namespace {

using Call = const CommandCall&;

TRelieves& Models(Call call) { return call.view.Datos().Relieves(); }
CommandState WithModels(Call call) { return {Models(call).OwnCount() > 0}; }
CommandState WithOneModel(Call call) { return {Models(call).Numero() == 1}; }

// Gives null also for a model whose grid is absent. The functions run through ModelRow rely on
// this and use `relief.grid` without a test of their own.
TRelieve* ModelOf(Call call) {
    TRelieve* const relief = call.view.Datos().Busca_Relieve(call.element);
    return relief && relief->grid ? relief : nullptr;
}

// Makes the table row of a command that works on one model. The model is looked up when the state
// is asked and once more when the command runs, so a call without a usable model does nothing.
// `run` is a plain function pointer, copied into the lambda, and therefore cannot carry any state
// of its own.
CommandRow ModelRow(TComandasVarnoGPS id, void (*run)(CommandCall&, TRelieve&)) {
    return {id, TABLE_AnyElement,
            [run](CommandCall& call) {
                if (TRelieve* relief = ModelOf(call)) run(call, *relief);
            },
            [](Call call) { return CommandState{ModelOf(call) != nullptr}; }};
}

bool AskModelName(TStringNomFitx& file) {
    // "Save the elevation model as"
    return Get_Nombre_Archivo(TA_RelievesCrear, file, GNA_Guardar, PtrIdiomaDef->Relieves[100]);
}

void Index(TVisor_VarnoGPS& view, const TStringNomFitx& file) {
    view.Datos().Mapas().mapIndex->Anyade_Chart_Lista_Marcos(file, false);
}

// Every change to a model's heights, place or file ends here, and so do the steps that undo one.
// The lists that depend on the models are brought up to date before the view is told, as it may
// draw from them at once.
void ShowChanged(TVisor_VarnoGPS& view, TRelieve& relief) {
    view.Datos().Relieves().Actu_Lista_Refs();
    view.Datos().Mapas().Actu_Relieves();
    view.Modificado_Objetos(false, &relief);
}

// ---- The set

void Click_Command_Mapa3D_Guardar(CommandCall& call) {
    call.view.Anula_ZoomPan();
    VectorP<TElementoGPS> models(10, 10, false);
    for (int i = 0; i < Models(call).OwnCount(); i++) models.Anyade(Models(call).ElemN(i));
    ElemsIO.Guarda_Elementos(models, true);
    call.view.Modificado_Objetos(false, nullptr);
}

// No kind of model can be edited on the map; the user is told why not.
void Click_Command_Mapa3D_Editar(CommandCall& call) {
    call.view.Anula_ZoomPan();
    // "Several elevation models are open. Close...", "This map cannot be edited."
    ShowMessage(PtrIdiomaDef->Relieves[Models(call).Numero() > 1 ? 37 : 38], MB_Error);
}

void Click_Command_Popup_Mapa3D_Buscar_Mejor(CommandCall& call) {
    TPuntoCoord place = call.view.idc.GetCoordCenter();
    // With the flag set the place is the ground under the click, otherwise the centre of the view.
    // A click that meets no ground ends the command without a message.
    if (call.flag && !call.view.Tool<ViewMouse>().GroundAtClick(place)) return;
    // "There is no elevation model of this place."
    if (!OpenBestIndexedModel(call.view, place, false)) ShowMessage(PtrIdiomaDef->Relieves[21309], MB_Ok);
}

// "file, latitude, longitude, latitude, longitude, reply, level"; all may be left out.
void Click_Command_Mapa3D_Unir(CommandCall& call) {
    enum { File, Latitude1, Longitude1, Latitude2, Longitude2, Reply, Level };
    std::vector<std::string> words = CommandFields(call.param, ',');
    // An empty field after the file name is dropped, which moves the rest one place forward:
    // "a.hdr,,47,8,48,9" is read like "a.hdr,47,8,48,9".
    if (words.size() > Latitude1 && words[Latitude1].empty()) words.erase(words.begin() + Latitude1);
    TStringNomFitx target = words.empty() ? "" : words[File].c_str();
    if (!target.strlen() && !AskModelName(target)) return;
    TRectCoord area;
    // An area needs all four numbers; with fewer, a null area is handed to the join below.
    // Opposite corners may come in either order: "a.hdr,48,9,47,8" gives west 8, south 47, east 9
    // and north 48. A field that is not a number counts as 0, because atof reports no error.
    if (words.size() > Longitude2) {
        const auto degrees = [&](int word) { return std::atof(words[size_t(word)].c_str()); };
        const double west = degrees(Longitude1), south = degrees(Latitude1);
        const double east = degrees(Longitude2), north = degrees(Latitude2);
        area.Importa_LatLon84(std::min(west, east), std::min(south, north), std::max(west, east),
                              std::max(south, north));
    }
    const int level = words.size() > Level ? std::atoi(words[Level].c_str()) : 0;
    // Holds the target, the area and the level by reference, so the job has to be over before this
    // function returns. The same goes for the other jobs here that are passed to RunSlowJob.
    const auto join = [&](DString& error, TMonitorProc* monitor) {
        return Models(call).Une_DEMS(target, error, monitor, area.filled ? &area : nullptr, level);
    };
    if (!RunSlowJob(PtrIdiomaDef->Relieves[22611], join)) return;  // "Joining the elevation models"
    // The file enters the map index only once the job has succeeded. The message after it is left
    // out when the command came with a parameter, so a script is not held up by it.
    Index(call.view, target);
    // "The elevation models are joined in %s."
    if (!*call.param) ShowMessage(WithName(PtrIdiomaDef->Relieves[22602], target), MB_Information);
}

void Click_Command_Mapa3D_Crear_SubDem(CommandCall& call) {
    TRectCoord shown;
    // The part is cut from the first model, so there must be exactly one. The view must also be
    // able to give the rectangle that it shows.
    if (Models(call).Numero() != 1 || !call.view.Obten_Rect_Pantalla(shown)) return;
    DString mostPoints = "-1";
    // The number of points is asked for only in this mode. Otherwise "-1" stays, which stands for
    // no limit, and cancelling the question ends the command.
    if (Registro.EsModoProto() && !Execute_Dialog_Input("Número máximo de puntos? (-1 =ilimitado)",
                                                        PtrIdiomaDef->ProgramName(), mostPoints))
        return;
    TRectCoordi area;
    area.Importa_RectCoord(shown);
    TStringNomFitx target;
    if (!AskModelName(target)) return;
    // The part exists only inside the job. It is written only if the cutting succeeded, as &&
    // stops at the first failure, and `error` then holds the reason of the step that failed.
    const auto cut = [&](DString& error, TMonitorProc* monitor) {
        Tdem part;
        return Models(call)[0]->Exporta_subDEM(area, part, std::atoi(mostPoints), monitor, error) &&
               part.GravateComo(target, error, monitor, nullptr);
    };
    // "Cutting out the elevation model"
    if (!RunSlowJob(PtrIdiomaDef->Relieves[22612], cut)) return;
    Index(call.view, target);
    // "The elevation model is in %s."
    call.view.Tool<StatusTexts>().Tell(WithName(PtrIdiomaDef->Relieves[22620], target), true);
}

// ---- One model

void Click_Command_Popup_Mapa3D_Guardar_Como(CommandCall& call, TRelieve& relief) {
    if (!ElemsIO.Guarda_Elemento_Como(relief)) return;
    // The name is read after the saving, so that the index gets the one the model has from then
    // on.
    Index(call.view, relief.nombre);
    ShowChanged(call.view, relief);
}

// `grouped`: undone with the step before. It becomes true when there is one.
bool FillHoles(TVisor_VarnoGPS& view, TRelieve& relief, const TRectCoordi* area, bool& grouped) {
    // Stays alive until the function returns, and so spans both the change to the grid and the
    // remembering of how to undo it.
    const CompleteEdit complete(view.Datos().undo, *relief.grid);
    // Shared, because the undo step keeps it long after this function has returned.
    // Elimina_Agujeros_de_3DR notes in it the heights that it replaces.
    const auto former = std::make_shared<FormerHeights>();
    const auto fill = [&](DString& error, TMonitorProc* monitor) {
        return relief.grid->Elimina_Agujeros_de_3DR(monitor, Tdem::kLowestHeight, error, area, former.get());
    };
    const bool filled = RunSlowJob(PtrIdiomaDef->Relieves[21306], fill);  // "Filling holes"
    // Heights that are packed into a file meanwhile stay as they are.
    const auto putBack = [&view, &relief, former] {
        // Undo can come much later, when the model may have no grid any more or its heights are no
        // longer in memory. In both cases only the display is refreshed.
        if (relief.grid && relief.grid->InMemory()) relief.grid->PutBack(*former);
        ShowChanged(view, relief);
    };
    // What counts is whether heights were replaced, not whether the job succeeded: a filling that
    // fails halfway can be undone too. The exchange passes the old value of `grouped` and leaves
    // it true. With two models changed in a row, the first passes false and opens a step, the
    // second passes true and joins it.
    if (!former->Runs().empty())
        RememberHow(view, relief, putBack, former->Bytes(), std::exchange(grouped, true));
    ShowChanged(view, relief);
    return filled;
}

// "The holes are filled wherever there are heights around them."
void TellFilled() { ShowMessage(PtrIdiomaDef->Relieves[22603], MB_Information); }

// The parameter: "quiet", for scripts, or nothing.
void Click_Command_Popup_Mapa3D_Arreglar_Agujeros(CommandCall& call, TRelieve& relief) {
    bool grouped = false;
    // Any text in the parameter suppresses the message, not just "quiet".
    if (FillHoles(call.view, relief, nullptr, grouped) && !*call.param) TellFilled();
}

// Hands on the command's parameter, or else what the user answers.
void WithAnswer(CommandCall& call, TRelieve& relief, const char* question, const char* usual,
                void (*step)(TVisor_VarnoGPS&, TRelieve&, const DString&)) {
    // With a parameter the step runs at once, before this function returns. Without one it runs
    // when the user answers, so callers must not count on the change being made when they get
    // control back.
    if (*call.param) return step(call.view, relief, call.param);
    call.view.Tool<PendingDialogs>().AskText(
        question, usual, [&view = call.view, model = RefElemento(&relief), step](const DString& answer) {
            // The model may have been closed while the question was open. The lambda therefore
            // holds a reference to the element and looks it up again; if it is no longer found,
            // the answer is dropped.
            if (TRelieve* open = view.Datos().Busca_Relieve(model)) step(view, *open, answer);
        });
}

// "12.5, 3", "12,5 3" or "12,5; 3". A comma alone stands between the two: "12,3".
void Shift(TVisor_VarnoGPS& view, TRelieve& relief, const DString& eastAndNorth) {
    DString text = eastAndNorth;
    // Only a comma followed by a space is replaced: "12.5, 3" becomes "12.5 3", while the decimal
    // comma in "12,5 3" stays.
    text.Sustituye(", ", " ");
    // Must come before the search for a separator. In " 12,3" the leading space would otherwise be
    // taken for one, and the comma would no longer part the two numbers.
    text.Saca_Espacios_AntesDespues();
    // A space or semicolon that is left separates the numbers, and commas then belong to them.
    // "12,3" has neither, so it is split at the comma into 12 east and 3 north.
    const TPalabrasStr words(text, text.strchrs(0, " ;") < 0 ? "," : " ;");
    if (!StartsNumber(words[0])) return TellNotUnderstood(eastAndNorth);
    const vector3D offset(Datof(words[0], true), Datof(words[1], true), 0);
    // One test covers both numbers: the sum is infinite or NaN as soon as either of them is, even
    // for plus and minus infinity together.
    if (!std::isfinite(offset.x + offset.y)) return;
    const CompleteEdit complete(view.Datos().undo, *relief.grid);
    // The capture copies the present plane, so this lambda has to be made before the offset is
    // applied. Undo then sets the exact former place, where shifting back by the negative offset
    // could leave a rounding error.
    const auto moveBack = [&view, &relief, place = relief.grid->plane] {
        if (relief.grid) relief.grid->MoveTo(place);
        ShowChanged(view, relief);
    };
    RememberHow(view, relief, moveBack);
    relief.grid->Efectua_Offset(offset);
    relief.TeModifique();
    ShowChanged(view, relief);
}

void Click_Command_Popup_Mapa3D_Desplazar(CommandCall& call, TRelieve& relief) {
    // "Shift towards east and north, in metres"
    WithAnswer(call, relief, PtrIdiomaDef->Relieves[21305], "0, 0", Shift);
}

// The user saves the new map like any other.
void MakeContours(TVisor_VarnoGPS& view, TRelieve& relief, const DString& metres) {
    // The new map is named after the model, with its own extension. The name is handed on here;
    // saving comes later.
    TStringNomFitx name = relief.nombre;
    name.Cambia_Ext("mpv");
    // Owns the map until the document has taken it, so each early return below deletes it.
    auto map = std::make_unique<TMapa>();
    const auto trace = [&](DString& error, TMonitorProc* monitor) {
        // The tracing takes its monitor by reference, while the job may be given a null pointer.
        // This one stands in for it then.
        TMonitorProc unwatched;
        TMapaVectorial* lines =
            map->Crea_Mapa_Vectorial(name.nom_fitx_ext(), error, nullptr, &relief.grid->projection);
        return lines && Crea_Curvas_Nivel_Vectorial(*relief.grid, *lines, Datof(metres, true), error,
                                                    monitor ? *monitor : unwatched);
    };
    if (!RunSlowJob(PtrIdiomaDef->Relieves[21307], trace)) return;  // "Making contour lines"
    // "The elevation model has no contour lines at this distance."
    if (!map->Set_Extremos_Mapa_Vectorial()) return view.ShowError(PtrIdiomaDef->Relieves[21314]);
    map->TeModifique();
    // On failure the map is still owned here and is deleted with the return.
    if (DString error; !view.Datos().Anyade_Objeto(map.get(), error)) return view.ShowError(error);
    RememberNewMap(view, *map);
    // The document holds the map by now, so ownership is given up; otherwise the map would be
    // deleted at the end of this function while still in use.
    view.Modificado_Objetos(false, map.release());
}

void Click_Command_Popup_Mapa3D_Crear_Curvas_Nivel(CommandCall& call, TRelieve& relief) {
    // "Distance between contour lines, in metres"
    WithAnswer(call, relief, PtrIdiomaDef->Relieves[21304], "50", MakeContours);
}

// A picture of the shaded relief, and what places it as a map, here and in other programs.
void Click_Command_Popup_Mapa3D_Exportar_a_2D(CommandCall& call, TRelieve& relief) {
    const char* title = PtrIdiomaDef->Relieves[21308];  // "Export as a map"
    // A parameter names the picture and saves the question. Without one the model's own name is
    // proposed, with the extension of a bitmap.
    TStringNomFitx image = *call.param ? TStringNomFitx(call.param) : relief.nombre;
    if (!*call.param) {
        image.Cambia_Ext("bmp");
        if (!Get_Nombre_Archivo(TA_Imagenes, image, GNA_Guardar, title)) return;
    }
    const auto write = [&](DString& error, TMonitorProc* monitor) {
        const auto picture = relief.grid->Exporta_a_BMP(monitor);
        if (!picture || !picture->Guarda(image, error, monitor)) return false;
        // A temporary map that carries only the calibration to be saved; it never enters the
        // document. The one that the user sees is opened from the file afterwards.
        TMapa map;
        relief.grid->Crea_Chart_Calibrado(map);
        const vector2D middle(0.5, 0.5);  // of its pixel: there lies a node
        // Moves each point by half a pixel, from the corner of its pixel to the middle: (3, 7)
        // becomes (3.5, 7.5). Without it the picture would lie half a cell off.
        for (TPuntoUnion& point : map.points) point.pixel = point.pixel + middle;
        // The picture has one pixel for each node of the grid, so its size is the number of
        // columns and rows.
        map.imageWidth = relief.grid->columns, map.imageHeight = relief.grid->rows;
        map.zonePixels.Vacia();
        map.bitsPerPixel = picture->Bits_Per_Pixel();
        map.imageFile = image.nom_fitx_ext();
        // Comes after the points have been moved and the size is set, since the matrix is to rest
        // on their final values. If none can be made, no calibration is saved and the command
        // opens nothing.
        if (!map.Crea_Matriz()) return false;
        map.CreaPoligonoZonaUtil();
        return SaveCalibrationOf(map, image, error);
    };
    if (RunSlowJob(title, write)) call.made = call.view.Abre_Archivo(MapFileOf(image));
}

// ---- Heights for other data

void Click_Command_Popup_Archivo_Calcular_Altura_Suelo(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    TVolGPS* const track = TrackOf(call);
    TElementoGPS* const e = track ? track : call.element;
    // A fitting model is looked for before the test for open models below, so the command can also
    // work when none was open at the start.
    if (TRectCoord extent; e && e->Incre_Extremos(extent)) Carga_Mejor_DEM_Aqui(view, extent, false);
    // "No open elevation model covers this place."
    DString message = Models(call).HasModels() ? "" : PtrIdiomaDef->Menu[1191];
    bool computed = false;
    const auto take = [&] {
        // For a track the result of the calculation decides. For anything else `|| !track` makes
        // it true, so `take` reports a change even when the calculation returns false.
        computed =
            view.Datos().Calcula_Altura_Suelo(e, &view.Tool<HeightServer>(), message, true, true) || !track;
        return computed;
    };
    const auto* const map = dynamic_cast<const TMapa*>(e);
    if (map && !map->VectorialEditable()) return;  // it has no lines to put onto the ground
    // The lines of a vector map are changed through the line editor, which is given all polylines
    // of the map. The result of `take` is not used on this way.
    if (map && !message.strlen())
        return view.Tool<LineEditor>().Change(*map->vectorMap->GetPolilineas(), [&] { take(); });
    const bool taken = e && !message.strlen() && ChangeElement(view, *e, take);
    // The calculation went through, but ChangeElement did not accept it.
    const bool refused = computed && !taken;  // a signed flight stays as it is
    // `message` was empty before the change if there was one, so text beside a successful change
    // comes from the calculation and is shown as information. Without a change it is an error,
    // except after a refusal, when this function adds nothing.
    if (message.strlen() && !refused) ShowMessage(message, taken ? MB_Information : MB_Error);
}

void Click_Command_Waypoints_Calcular_Alt_Todos(CommandCall& call) {
    // The command works on the waypoint file it was called for, or else on the active one.
    TBalizas* file = dynamic_cast<TBalizas*>(call.element);
    if (!file) file = call.view.Datos().Balizas().Active();
    if (!file) return;
    if (TRectCoord extent; file->Incre_Extremos(extent)) Carga_Mejor_DEM_Aqui(call.view, extent, false);
    GroundHeights* const ground = call.view.Ground();
    // An empty file counts as covered, so it does not bring up the message that a model is
    // missing. Otherwise one waypoint above known ground is enough, and the || stops asking after
    // the first.
    bool anyCovered = !file->Numero();
    for (const TBaliza& waypoint : *file)
        anyCovered = anyCovered || (ground && ground->Below(waypoint.Coord));
    // "No open elevation model covers this place."
    if (!anyCovered) return void(ShowMessage(PtrIdiomaDef->Menu[1191], MB_Error));
    const auto heights = [file] {
        std::vector<float> all;
        for (const TBaliza& waypoint : *file) all.push_back(waypoint.Coord.alt);
        return all;
    };
    // The heights are compared before and after, so a calculation that alters nothing reports no
    // change. A NaN height is unequal even to itself and therefore counts as changed.
    ChangeElement(call.view, *file, [&] {
        const std::vector<float> before = heights();
        DString unused;
        return call.view.Datos().CalculaAlturasWaypoints(*file, unused) && heights() != before;
    });
}

}  // namespace

// Fills the holes inside one area, in each of the own models whose extent touches it.
void FixDemHolesRect(TVisor_VarnoGPS& view, const TRectCoordi& area) {
    TRelieves& models = view.Datos().Relieves();
    // `grouped` is shared by the whole loop, so that one undo takes back the filling in all the
    // models. `filled` collects the results for a single message at the end; |= calls FillHoles
    // for the later models too, where || would skip them after the first success.
    bool filled = false, grouped = false;
    for (int i = 0; i < models.OwnCount(); i++)
        if (const Tdem* grid = models.ElemN(i)->grid.get(); grid && grid->extent.Rect_Contacto(area))
            filled |= FillHoles(view, *models.ElemN(i), &area, grouped);
    if (filled) TellFilled();
}

// Ties each command to its function and to the test that enables it. Rows made by ModelRow work on
// the element of the call, the rest mostly on the set of models. Joining is enabled by a parameter
// alone, even with fewer than two own models. The two commands for altitudes from the ground share
// one function and differ only in their id.
CommandRows ElevationCommands() {
    return {
        // "Open elevation model"
        {CMD_OpenElevations, TABLE_Global,
         [](CommandCall& call) { call.view.FileOpen(nullptr, TA_Relieves, PtrIdiomaDef->Menu[62]); }},
        {CMD_SaveElevations, TABLE_Desktop, Click_Command_Mapa3D_Guardar, WithModels},
        {CMD_CloseAllElevationModels, TABLE_Global,
         [](CommandCall& call) {
             // The models are gathered first and closed as a list, so the set is not walked while
             // it shrinks.
             VectorP<TElementoGPS> own(10, 10, false);
             Models(call).ObtenHijos_Adv(own, nullptr);
             call.view.CloseFiles(own);
         },
         WithModels},
        {CMD_EditElevations, TABLE_Desktop, Click_Command_Mapa3D_Editar, WithModels},
        {CMD_Convert3DRelief, TABLE_Desktop, Click_Command_Mapa3D_Editar,
         [](Call call) { return CommandState{Models(call).Numero() == 1 && Models(call)[0]->Editable()}; }},
        {CMD_CutOutElevations, TABLE_Desktop, Click_Command_Mapa3D_Crear_SubDem, WithOneModel},
        {CMD_BestElevationModelHere, TABLE_Desktop, Click_Command_Popup_Mapa3D_Buscar_Mejor, WithMap},
        {CMD_JoinElevationModels, TABLE_Desktop, Click_Command_Mapa3D_Unir,
         [](Call call) { return CommandState{*call.param || Models(call).OwnCount() > 1}; }},
        ModelRow(CMD_CloseElevationModel,
                 [](CommandCall& call, TRelieve& relief) { call.view.CloseFile(relief, true); }),
        ModelRow(CMD_SaveElevationModelAs, Click_Command_Popup_Mapa3D_Guardar_Como),
        ModelRow(CMD_ExportAsMap, Click_Command_Popup_Mapa3D_Exportar_a_2D),
        ModelRow(CMD_FillElevationHoles, Click_Command_Popup_Mapa3D_Arreglar_Agujeros),
        ModelRow(CMD_ShiftElevationModel, Click_Command_Popup_Mapa3D_Desplazar),
        ModelRow(CMD_ContourLines, Click_Command_Popup_Mapa3D_Crear_Curvas_Nivel),
        {CMD_AltitudesFromGround, TABLE_AnyElement, Click_Command_Popup_Archivo_Calcular_Altura_Suelo,
         WithElement},
        {CMD_GroundAltitudes, TABLE_AnyElement, Click_Command_Popup_Archivo_Calcular_Altura_Suelo,
         WithElement},
        {CMD_AltitudesFromElevationModel, TABLE_Desktop, Click_Command_Waypoints_Calcular_Alt_Todos,
         [](Call call) { return CommandState{call.view.Datos().Balizas().Numero() > 0}; }},
    };
}
