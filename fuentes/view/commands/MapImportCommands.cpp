// Importing images and drawings as maps, and the map of speed cameras.
#include "base/threads/TProcesosLentos.h"
#include "dialogs/TForm_MessageBox_Check.h"
#include "dialogs/coordinates/TForm_Proyeccion_Datum.h"
#include "dialogs/coordinates/TFrame_Proyecciones.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecBalizas.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/OpeningErrors.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "mapindex/import/MapImport.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "polylines/convert/DrawingFiles.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/Messages.h"
#include "view/commands/CommandFields.h"
#include "view/commands/CommandRow.h"
#include "view/commands/Edits.h"
#include "view/files/NewFiles.h"
#include "view/terrain/SlowJob.h"
#include "waypoints/TBalizas.h"

namespace {

using Files = std::vector<TStringNomFitx>;

// Always returns false, so that a caller can report and give up in one statement. An empty text
// shows no box, which lets a failure without a reason end silently.
bool Fail(const char* text) {
    if (*text) ShowMessage(text, MB_Error);
    return false;
}

void Index(TVisor_VarnoGPS& view, const TStringNomFitx& file) {
    view.Datos().Mapas().mapIndex->Anyade_Chart_Lista_Marcos(file, false);
}

DString SystemTitle(const TStringNomFitx& file) {
    return WithName(PtrIdiomaDef->Mapas[73], file.nom_fitx_sinext());  // "Coordinate system of %s"
}

// ---- Images

void ImportFurtherImages(TVisor_VarnoGPS& view, FilesToMake& job, const CoordinateSystem& first,
                         const CoordinateSystem& chosen) {
    // The list is tested only after this call, since nothing may be left to make. The caller still
    // runs OpenAndTell then, for the first map.
    AskBeforeReplacing(job);
    if (job.files.empty()) return;
    // The caller has already put the first map in job.made and in the index. Counting it here lets
    // the last loop index only what this job adds.
    const size_t before = job.made.size();
    const auto import = [&](DString& error, TMonitorProc* monitor) {
        TMonitorProc::Start(monitor, int(job.files.size()));
        const auto make = [&](const FilesToMake::File& file, DString& why) {
            if (monitor) monitor->Incre();
            TMapa map;
            CoordinateSystem told;
            // An image with a calibration of its own brings its own system. Otherwise `told` stays
            // as constructed, and For() settles the matter from it, the first image's system and
            // the one the user chose.
            if (map.Busca_Calibraciones(file.source, why)) told = {map.projection, map.datum};
            const auto& [projection, datum] = told.For(first, chosen);
            return Importa_Mapa_Raster(file.source, projection, datum, why);
        };
        // A failure of the whole run is booked on the first file and the job still returns true.
        // The error then travels inside `job` to the caller's OpenAndTell, and the maps made
        // before it are still indexed.
        if (!job.Make(make, error, monitor)) job.AddFailure(job.files.front().source, error);
        return true;
    };
    // "Opening %s"
    RunSlowJob(WithName(PtrIdiomaDef->DudazUZI[82], job.files.front().source.npath()), import);
    for (const TStringNomFitx& map : job.made | std::views::drop(before)) Index(view, map);
}

// Called for its message and the offer that follows; the result of Fail is dropped. An empty error
// falls back on the general text.
void OfferCalibration(TVisor_VarnoGPS& view, const TStringNomFitx& image, const DString& error) {
    // "The calibration of this image can't be read."
    Fail(error.strlen() ? error.c_str() : PtrIdiomaDef->Mapas[21950]);
    // The command is looked up before the question, so that nobody is asked about something this
    // view can't do.
    if (view.HasCommand(CMD_CalibrateImage) &&
        AskYesNo(PtrIdiomaDef->Mapas[135]))  // "... calibrate the image by hand?"
        view.Ejecuta_Comanda_ObjD(CMD_CalibrateImage, image);
}

// Takes the list by value because it is shortened or replaced on the way; it must not be empty.
// The first readable image is handled with the user, and the answers then serve for the others.
bool ImportImages(TVisor_VarnoGPS& view, Files images) {
    // A copy, not a reference: the list is erased from and reassigned below, which would leave a
    // reference dangling.
    const TStringNomFitx first = images.front();
    TMapa map;
    DString error;
    const bool calibrated = map.Busca_Calibraciones(first, error);
    // Without a calibration, a MAP file beside the image is opened in its place. The import ends
    // there, so further images of the selection are not touched.
    if (TStringNomFitx described; !calibrated && FindSideFile(first, "MAP", described))
        return view.Abre_Archivo(described, nullptr, nullptr, OPEN_MakeVisible);
    TDibIGformat picture;  // a map of a damaged one couldn't be opened, nor can it be calibrated by hand
    bool damaged = false;
    const auto read = [&](DString& why, TMonitorProc* monitor) {
        if (picture.Lee(first, why, monitor)) return true;
        // Reading fails either because the user stopped it or because the file is bad. Only the
        // second case counts as damage and lets the import go on with the next image.
        damaged = !TMonitorProc::HayStop(monitor);
        if (damaged) why = WhyNotOpened(first, why);
        return false;
    };
    // "Opening %s"
    if (!RunSlowJob(WithName(PtrIdiomaDef->DudazUZI[82], first.nom_fitx_ext()), read)) {
        // Of three images with a damaged first one, the call starts again with two, and the second
        // becomes the one the user is asked about. Each round drops one, so the recursion ends; a
        // stop by the user ends it at once.
        images.erase(images.begin());
        return damaged && !images.empty() && ImportImages(view, images);
    }
    // `error` still holds what Busca_Calibraciones reported, as the reading job wrote to its own
    // argument.
    if (!calibrated) return picture.Deletea(), OfferCalibration(view, first, error), false;
    // A negative width means that the calibration gave no size. The file's header is tried first,
    // then the decoded picture, which is why the picture can't be freed any earlier.
    if (int depth;
        map.imageWidth < 0 && !TDibIGformat::Lee_Cabecera_File(first, map.imageWidth, map.imageHeight, depth))
        map.imageWidth = picture.Width(), map.imageHeight = picture.Height();
    picture.Deletea();
    // Bitmaps stored from the top down have a negative height in their header. The sign has to go
    // before the matrix and the extent are worked out.
    map.imageHeight = std::abs(map.imageHeight);
    map.Crea_Matriz();
    TRectIGd edges;
    map.Get_Extension_Proy(edges);

    // Kept before the user's choice is applied to the map, because the further images are compared
    // with what the first file itself said.
    const CoordinateSystem told{map.projection, map.datum};
    TProyeccion projection = map.projection;
    // Without a projection the map's datum means nothing yet, so the form gets -1 instead.
    int datum = projection.Es_NULL() ? -1 : map.datum;
    bool wholeFolder = false, join = false, layers = false;
    TForm_Proyeccion_Datum form;
    form.seen = SeenArea(view);
    // Projection and datum go in as proposals and come back as the choice. The form also takes
    // `join` and `layers`, but they play no part for images.
    if (!form.Ejecuta(projection, datum, SystemTitle(first), edges, false, first, wholeFolder, join, layers,
                      images.size() == 1, false))
        return false;
    if (!PlaceImage(map, first, projection, datum, error)) return Fail(error);
    // If the map isn't saved, nothing is indexed and the other images are left alone.
    if (!ElemsIO.Guarda_Elemento_Como(map, TA_CalibracionIMP)) return false;
    Index(view, map.nombre);

    // The loop below skips the front entry as done, so this list too must begin with `first`.
    if (wholeFolder) images = FilesLike(first);
    FilesToMake job;
    // Starting with the first map makes OpenAndTell cover it as well. With three images chosen,
    // `made` begins with one entry and `files` gets two.
    job.made = {map.nombre};
    for (const TStringNomFitx& image : images | std::views::drop(1))
        job.files.push_back({image, MapFileFor(image)});
    ImportFurtherImages(view, job, told, {projection, datum});
    OpenAndTell(view, job);
    return true;
}

// "image|name|projection|datum"
void ImportDescribedImage(TVisor_VarnoGPS& view, const char* description) {
    // The order is that of the fields in the text, which makes Count 4. A description with any
    // other number of fields is ignored without a message.
    enum { Image, Name, Projection, Datum, Count };
    const std::vector<std::string> parts = CommandFields(description, '|');
    if (parts.size() != Count) return;
    const TStringNomFitx image = parts[Image].c_str();
    const int datum = Datums->Obten_Datum_Str(parts[Datum].c_str());
    TProyeccion projection;
    DString error;
    // The checks form one chain, so only the first that fails is reported and the import runs when
    // all have passed. A UTM projection that reads well but has zone number 0 is refused too.
    if (!TFitxUtils::Verifica_Existencia_Archivo(image))
        Fail(DString(PtrIdiomaDef->DudazUZI[24204]) << ": " << image);  // "File not found"
    else if (datum < 0)
        Fail(DString(PtrIdiomaDef->DudazUZI[56]) << parts[Datum].c_str());  // "Unknown datum: "
    else if (!projection.Lee_IMP(parts[Projection].c_str(), error) ||
             (projection.Get_Proyeccion() == PROY_UTM && !projection.Get_Zona_UTM().numero))
        // "The projection isn't valid. Check its parameters."
        Fail(DString(PtrIdiomaDef->Mapas[45]) << "\n" << parts[Projection].c_str());
    else if (Importa_Mapa_Raster(image, projection, datum, error))
        Index(view, MapFileFor(image));
    else
        Fail(error);
}

// ---- Drawings

bool AskTarget(TStringNomFitx& target, bool joinsSeveral) {
    // "Save the imported map"
    while (Get_Nombre_Archivo(TA_MapasImportados, target, GNA_Guardar, PtrIdiomaDef->Mapas[21955])) {
        // An IMP file is refused only when several drawings are joined. The name is kept with the
        // extension mpv, so "roads.imp" comes back as "roads.mpv" in the next round; leaving the
        // dialog ends the loop with false.
        if (!joinsSeveral || !target.es_extension("IMP")) return true;
        Fail(PtrIdiomaDef->Mapas[21110]);  // "A map file (IMP) names one drawing..."
        target.Cambia_Ext("mpv");
    }
    return false;
}

// Works in two slow passes over one VectorImport. The first reads the extent and the coordinate
// system that the form needs to show, the form changes the settings in place, and the second pass
// writes the maps by them.
bool Importa_Mapa_Vectorial(TVisor_VarnoGPS& view, const Files& files) {
    const TStringNomFitx& first = files.front();
    const char* title = PtrIdiomaDef->ProgramName();
    VectorImport import;
    import.files = FilesToMake::Plan(files, "");
    DString error;
    const char* reading = PtrIdiomaDef->Mapas[250];  // "Reading the vector map"
    if (!Ejecuta_Proceso_Lento(func_Lee_Rect_Vectorial, &import, error, reading, title))
        return Fail(WhyNotOpened(first, error));

    bool wholeFolder = false;
    TForm_Proyeccion_Datum form;
    form.seen = SeenArea(view);
    form.Frame_Proyecciones1->withAltitudes = first.es_extension("SHP");  // the others have none
    if (!form.Ejecuta(import.projection, import.datum, SystemTitle(first), import.extent, true, first,
                      wholeFolder, import.join, import.layerPerFile, files.size() == 1, true))
        return false;
    // The files and the target are final only from here on, so the plan made for the reading pass
    // is replaced by a new one.
    const Files sources = wholeFolder ? FilesLike(first) : files;
    TStringNomFitx target = first;
    target.Cambia_Ext("mpv");
    // Joining counts only with more than one source: a single drawing may still go to an IMP file,
    // even with `join` ticked.
    if (!AskTarget(target, import.join && sources.size() > 1)) return false;
    import.files = FilesToMake::Plan(sources, target);
    if (!import.join) AskBeforeReplacing(import);
    const char* making = PtrIdiomaDef->Mapas[22503];  // "Creating the vector map"
    if (!Ejecuta_Proceso_Lento(func_Guarda_MPV, &import, error, making, title)) return Fail(error);
    if (!import.made.empty()) Index(view, import.made.front());
    return OpenAndTell(view, import);
}

// ---- Commands

bool Importar_Mapa(TVisor_VarnoGPS& view, const Files& files) {
    // The first file decides for all of them. That holds because ChooseFiles lets through only
    // files of one type, and the command's parameter names a single file.
    if (NeedsMissingPlugIn(files.front())) return Fail(GetErrorAcad(files.front()));
    return PlugInFormats.EsFicheroVectImport(files.front()) ? Importa_Mapa_Vectorial(view, files)
                                                            : ImportImages(view, files);
}

// False: the user thinks better of it.
bool TellImportableFormats() {
    auto& setting = Config->Windows.Mostrar_Aviso_Importar_Mapas;
    if (!setting) return true;
    DString text = PtrIdiomaDef->Mapas[72], filter;  // "These formats can be imported as maps:"
    text << "\n\n  DRG   (tif+tfw,  jpg+jgw, ...)\n  APRS";
    TVecDatosSubtipo formats;
    PlugInFormats.GetListaFormatosMapasVectImport(formats, filter, false);
    const TPalabrasStr entries(filter, "|");
    // The filter is a list of pairs, of which only the first halves are shown: from "a|b|c|d" come
    // a and c.
    for (int i = 0; i < entries.Numero; i += 2) text << "\n  " << entries[i];
    bool showAgain = true;
    const int answer =
        TForm_MessageBox_Check().Ejecuta(text, PtrIdiomaDef->ProgramName(), MB_Question, showAgain);
    // Stored before the answer is looked at, so the tick box counts even when the user cancels.
    setting = showAgain;
    return answer != ANSWER_Cancel;
}

bool ChooseFiles(Files& files) {
    TStringNomFitx chosen;
    VectorS<TStringNomFitx> names;
    auto format = ESubtipoArchivo(int(Config->Files.Importing_Default_Type));
    const DString folder = Config->Directorios.Mapas_Import.d_str();
    // "File to make a map of"
    if (!Get_Nombre_Archivo(TA_ImagenesImportar, chosen, GNA_AbrirVarios, PtrIdiomaDef->Mapas[23], &names,
                            folder, &format) ||
        !names.Numero())
        return false;
    for (const TStringNomFitx& name : names) {
        // One such file rejects the whole selection, not just itself.
        if (name.es_extension("TFW") || name.es_extension("JFW"))
            return Fail(PtrIdiomaDef->Mapas[21951]);  // "Choose the image, not its TFW or JFW file."
        files.push_back(name);
    }
    if (!std::ranges::all_of(
            files, [&](const TStringNomFitx& file) { return file.es_extension(files.front().extension()); }))
        return Fail(PtrIdiomaDef->Mapas[21952]);  // "Files that are chosen together must be of one type."
    // The folder is remembered only once the selection has passed the checks.
    Config->Directorios.Mapas_Import = files.front().npath().c_str();
    // Plug-ins share one number, which would bring the first of them the next time.
    Config->Files.Importing_Default_Type = int(format == ST_PlugIn ? ST_All : format);
    return true;
}

// With the parameter "file", the user is asked for the rest.
void Click_Command_Mapas_Importar_Mapa(CommandCall& call) {
    const std::string_view given = call.param;
    // A parameter with a separator is a full description and is imported without questions; one
    // without is a single file. With no parameter the user picks the files.
    if (given.find(SeparatorOf(given, '|')) != given.npos) return ImportDescribedImage(call.view, call.param);
    if (!given.empty()) return void(Importar_Mapa(call.view, {call.param}));
    if (Files files; TellImportableFormats() && ChooseFiles(files) && Importar_Mapa(call.view, files))
        call.view.Modificado_Objetos(false, nullptr);
}

// The user saves it like any other map.
void Click_Command_Mapas_Crear_Mapa_Radares(CommandCall& call) {
    TDatos_VarnoGPS& document = call.view.Datos();
    std::vector<TBalizasBase*> files;
    for (TBalizas& file : document.Balizas().list) files.push_back(&file);
    if (files.empty()) return;

    // The map belongs to this pointer until the document has taken it, so each early return below
    // deletes it.
    auto map = std::make_unique<TMapa>();
    TProyeccion projection;
    projection.Set_Proyeccion(PROY_Mercator);
    DString error;
    const DString name = DString(PtrIdiomaDef->DudazUZI[20208]) << ".mpv";  // "Speed cameras"
    TMapaVectorial* cameras = map->Crea_Mapa_Vectorial(name, error, nullptr, &projection);
    if (!cameras) return void(Fail(error));
    map->nombre.Set_Path(Config->GetDirMapas());
    // All three names must agree, and they are set after the folder has been added to the map's
    // name.
    cameras->nombre = map->vectorFile = map->nombre;
    AddSpeedCameras(*cameras, files);
    // Must follow the adding of the cameras, as the map's limits come from its contents.
    map->Set_Extremos_Mapa_Vectorial();
    if (!document.Anyade_Objeto(map.get(), error)) return void(Fail(error));
    RememberNewMap(call.view, *map);
    // Ownership is given up only after Anyade_Objeto has succeeded; releasing earlier would leak
    // the map on failure.
    call.made = map.release();
    call.view.Modificado_Objetos(false, call.made);
}

}  // namespace

// The import row has no state function, as it needs no open data. The speed camera row is enabled
// only while Balizas() holds something to draw from.
CommandRows MapImportCommands() {
    return {
        {CMD_ImportMap, TABLE_Desktop, Click_Command_Mapas_Importar_Mapa},
        {CMD_NewMapOfSpeedCameras, TABLE_Desktop, Click_Command_Mapas_Crear_Mapa_Radares,
         [](const CommandCall& call) { return CommandState{call.view.Datos().Balizas().Numero() > 0}; }},
    };
}
