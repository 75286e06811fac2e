/*
 * Turns drawings and images into the program's own maps. For drawings, func_Lee_Rect_Vectorial
 * goes first and leaves the first one's extent and coordinate system in the VectorImport;
 * func_Guarda_MPV then relies on them to place the others. It writes vector maps, of one drawing
 * or of several joined, or map files that merely name the drawing. Table rows are gathered beside
 * the features and given to the map once the last drawing is in. Images take a path of their own,
 * through PlaceImage.
 */
#include "mapindex/import/MapImport.h"

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TParserDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "mapindex/host/Channels.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "mapindex/host/TPlugInVectorMapLoader.h"
#include "maps/element/TMapa.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "polylines/convert/Conversions.h"
#include "polylines/convert/DrawingFiles.h"
#include "settings/TConfig.h"
#include "vectormaps/FeatureTables.h"
#include "vectormaps/TMapaVectorial.h"
#include "waypoints/TBalizasBase.h"

namespace {

// The rows of several drawings, in a table that has the columns of all.
class JoinedRows {
    static constexpr int kUtf8 = 65001;

public:
    // Goes over the tables of all the sources before the first row is added, because the new table
    // must have its full set of columns when Crea makes the file. A source without a readable
    // table is passed over. If no columns turn up, no file is made, and Add and GiveTo succeed
    // without doing anything.
    bool Open(std::span<const TStringNomFitx> sources, DString& error) {
        DString ignored;
        for (const TStringNomFitx& source : sources) {
            TStringNomFitx file;
            if (TParserDBF table; FindTableBeside(source, file) && table.Abre(file, ignored, false)) {
                AgreeOnTypes(table);
                table_.CompatibleHeader(table);
            }
        }
        table_.codepage = kUtf8;
        return !table_.columns.Numero() || table_.Crea(file_ = GestorArchivosTemporales.Nuevo("dbf"), error);
    }

    // Adds one row for each feature, in their order, so that rows and features stay in step across
    // the joined drawings. If the first drawing has 3 features, the first feature of the second
    // belongs to the fourth row.
    bool Add(const TCjtoPolilineasCoords& drawing) {
        if (!table_.columns.Numero()) return true;
        TParserDBF* const rows = drawing.dbf ? drawing.dbf->table.get() : nullptr;
        if (rows) Link(*rows);
        for (const TPolilineaCoords& feature : drawing.lineas) {
            // A feature without a record gets an empty row; leaving it out would shift the rows of
            // those that follow.
            const bool has = rows && feature.datos_dbf && feature.datos_dbf->record >= 0;
            if (!(has ? table_.CopiaRegistroVinculado(*rows, feature.datos_dbf->record)
                      : table_.Crea_Nuevo_Registro() >= 0))
                return false;
        }
        return true;
    }

    // The table is closed first, then its cpg file is put beside it to name the codepage, and then
    // the map opens it. The chain stops at the first step that fails.
    bool GiveTo(TMapaVectorial& map, DString& error) {
        if (!table_.columns.Numero()) return true;
        FileTransaction page;
        TStringNomFitx side = file_;
        side.Cambia_Ext("cpg");
        return table_.Cierra(&error) && TShapesDBFParser::StageCodepage(side, kUtf8, page, error) &&
               page.Commit(error) && map.Abre_DBF(file_, nullptr, error, false);
    }

private:
    // A column that is a number in one table and a text in another becomes a text.
    void AgreeOnTypes(TParserDBF& other) {
        // Both sides are changed, so the headers meet with equal types. If HEIGHT is a number in
        // the first table and a text in the second, it is a text from then on, and a third table
        // with numbers gives way too.
        for (TCampoDBF& theirs : other.columns)
            for (TCampoDBF& mine : table_.columns)
                if (mine.name == theirs.name && mine.type != theirs.type)
                    mine.type = theirs.type = TCampoDBF::kText, mine.decimals = theirs.decimals = 0;
    }

    // Columns that VinculaHeaders leaves unlinked are matched by name alone, whatever their types.
    // The inner loop ends at the first match, as link is then no longer negative.
    void Link(TParserDBF& rows) {
        table_.VinculaHeaders(rows);
        for (TCampoDBF& theirs : rows.columns)
            for (int mine = 0; theirs.link < 0 && mine < table_.columns.Numero(); mine++)
                if (table_.columns[mine].name == theirs.name) theirs.link = mine;
    }

    TParserDBF table_;
    TStringNomFitx file_;
};

// Tells whether the numbers would do as longitude and latitude, not that they are: (2.1, 41.4)
// passes and (430000, 4580000) doesn't, but (100, 50) in metres would pass too. Longitudes that
// run from 0 to 360 are accepted.
bool CouldBeDegrees(const vector2D& point) {
    constexpr double kBeyondPole = 91, kOnceRound = 361;  // the edge may lie half a pixel beyond
    return std::abs(point.y) <= kBeyondPole && std::abs(point.x) <= kOnceRound;
}

// Asks the projection file first, then the plug-in if the format is one that holds a map. To find
// nothing isn't an error: the result then has a null projection, which callers test with Es_NULL.
CoordinateSystem SystemOf(const TStringNomFitx& drawing) {
    TMapa told;
    DString ignored;
    bool known = true;
    if (!told.Lee_Mapa_Prj(drawing, ignored) &&
        !(ListaMapasPlugIn->EsFicheroMapa(drawing) && told.Lee_Chart_PlugIn(drawing, ignored, known)))
        return {};
    return {told.projection, told.datum};
}

bool CouldBeDegrees(const TRectIGd& extent) {
    return CouldBeDegrees({extent.left, extent.bottom}) && CouldBeDegrees({extent.right, extent.top});
}

// A drawing that tells none stands in that of the first one, if its numbers can.
bool FindSystem(const TStringNomFitx& drawing, const VectorImport& import, CoordinateSystem& system,
                DString& error) {
    CoordinateSystem told = SystemOf(drawing);
    TRectIGd extent;
    DString ignored;
    // Matters for a drawing that tells no system and isn't the first. The extent comes after the
    // cheap tests, because finding it reads the whole drawing. If the first one spans 430000 to
    // 440000 and this one 2.1 to 2.3, it is taken as degrees. The other way round there is no
    // telling which projection it has, so it is refused when the import is in latitude and
    // longitude.
    if (told.projection.Es_NULL() && drawing.nom_fitx_ext() != import.files.front().source.nom_fitx_ext() &&
        ListaMapasPlugIn->Lee_Header_Vectorial(drawing, extent, ignored, nullptr) &&
        CouldBeDegrees(extent) != CouldBeDegrees(import.extent)) {
        if (CouldBeDegrees(extent))
            told = CoordinateSystem::Degrees();
        else if (import.projection.Get_Proyeccion() == PROY_LatLon)
            // "Its coordinate system isn't known. Import it by itself, and choose one."
            return Fail(error, PtrIdiomaDef->Mapas[21111]);
    }
    system = told.For(import.told, {import.projection, import.datum});
    return true;
}

bool ReadDrawing(TMapaVectorial& drawing, const TStringNomFitx& source, const VectorImport& import,
                 DString& error, TMonitorProc* monitor) {
    CoordinateSystem system;
    return FindSystem(source, import, system, error) &&
           drawing.Lee_Vectores(source, system.projection, system.datum, error, monitor, nullptr);
}

// Moves one drawing into the map: first its layers are settled, then the features are appended,
// then their rows. Append has to leave the drawing's features in place, as the rows are made from
// them afterwards.
bool AddDrawing(TMapaVectorial& map, TMapaVectorial& drawing, const TStringNomFitx& source,
                const VectorImport& import, JoinedRows& rows) {
    // The last drawing that has an icon path decides it for the whole map.
    if (const TStringNomFitx icons = drawing.GetPathIcons(); icons.strlen()) map.SetPathIcons(icons);
    // The features go to one new layer with the file's name. The drawing's own layers are emptied
    // before Append, so they don't come along.
    if (import.layerPerFile) {
        const int layer = map.features.capas.Anyade(source.nom_fitx_sinext(), true, 0, &TColoresIG::Black,
                                                    &TColoresIG::White, 1, -1);
        for (TPolilineaCoords& feature : drawing.features.lineas) feature.capa_id = layer;
        drawing.features.capas.Vacia();
    }
    // Levels aren't merged: the first drawing that has some provides them.
    if (!map.features.niveles.TieneHijos()) map.features.niveles = drawing.features.niveles;
    map.features.Append(drawing.features);
    return rows.Add(drawing.features);
}

// Builds one vector map of the given sources. A single source that can't be read ends it, with the
// reason in error; among several, the failure is noted in import and the rest go on.
bool WriteVectorMap(std::span<const TStringNomFitx> sources, const TStringNomFitx& target,
                    VectorImport& import, DString& error, TMonitorProc* monitor) {
    TMapaVectorial map(nullptr);
    map.datum = Config->Coordenadas.Datum;
    TProyeccion shown = ForDisplay(import.projection);
    shown.ForgetOffsets();  // they are the sources'
    map.Set_Proyeccion_Display(shown);
    JoinedRows rows;
    // Needs the whole list of sources at once, hence before the loop.
    if (!rows.Open(sources, error)) return false;
    for (const TStringNomFitx& source : sources) {
        // "Converting "
        if (monitor) monitor->Process = DString(PtrIdiomaDef->DudazUZI[24277]) << source.nom_fitx_ext();
        // One step per source, which matches the count that func_Guarda_MPV starts the monitor
        // with.
        TMonitorProcHijo step(monitor, 1);
        TMapaVectorial drawing(nullptr);
        const bool read = ReadDrawing(drawing, source, import, error, &step);
        if (TMonitorProc::HayStop(monitor) || (!read && sources.size() == 1)) return false;
        if (!read)
            import.AddFailure(source, error);
        else if (!AddDrawing(map, drawing, source, import, rows))
            return false;
    }
    if (!map.Numero())
        return Fail(error, DString(PtrIdiomaDef->Mapas[21105])
                               << " " << sources.front());  // "The drawing is empty."
    // Worked out when the features of all the drawings are in, since both depend on them.
    map.Crea_Rects(nullptr);
    map.Calcula_Escala();
    if (!rows.GiveTo(map, error)) return false;
    if (!map.GravateComo(target, error, nullptr, nullptr)) return false;
    // Saving can succeed and still leave a remark in error. It is moved to the notes and error is
    // cleared, so that success doesn't look like a failure.
    if (error.strlen()) import.notes.AddCommaSical("\n"), import.notes << NoteText(error);
    error = "";
    return true;
}

// Writes a map that names the drawing as its vector file and copies none of its shapes. The
// drawing is still read once, for the extent that the map's frame is made of.
bool WriteMapFile(const TStringNomFitx& source, const TStringNomFitx& target, const VectorImport& import,
                  DString& error) {
    constexpr int kFramePixels = 1000;
    TRectIGd extent;
    CoordinateSystem system;
    if (!ListaMapasPlugIn->Lee_Header_Vectorial(source, extent, error, nullptr) ||
        !FindSystem(source, import, system, error))
        return false;
    const TProyeccion projection = InFileUnits(system.projection);
    vector2D corners[4];
    extent.Exporta_Perimetro(corners);
    TRectCoord frame;
    // All four corners are used, as a rectangle on the plane is in general skewed in latitude and
    // longitude, and two corners might not enclose it. A corner that can't be converted is left
    // out; it fails below if none could.
    for (const vector2D& corner : corners)
        if (TPuntoCoord place; projection.Proyeccion_a_Coords(corner, place, system.datum)) {
            place.Convierte_Datum(system.datum, -1);
            frame.Incrementa(place);
        }
    TMapa map;
    if (!frame.filled || !map.Set_Vacia(frame, kFramePixels, kFramePixels, &projection))
        return Fail(error, "Error in Coordinates");
    map.placeholder = false;
    map.nombre = target;
    map.vectorFile = source;
    map.datum = system.datum;
    return map.GravateComo_IMP2(target, error);
}

}  // namespace

CoordinateSystem CoordinateSystem::Degrees() {
    CoordinateSystem degrees{.projection = {}, .datum = 0};
    degrees.projection.Set_Proyeccion(PROY_LatLon);
    degrees.projection.SetUnidadMetros(false);
    return degrees;
}

// The given file comes first, which matters because an import takes its system from the front one.
// It is skipped by name in the folder, so it isn't listed twice. Subfolders aren't entered.
std::vector<TStringNomFitx> FilesLike(const TStringNomFitx& file) {
    std::vector<TStringNomFitx> files{file};
    for (TIteradorFitx other(file.Obten_Carpeta()); other.Siguiente();)
        if (!other.IsFolder && other.es_extension(file.extension()) &&
            other.nom_fitx_ext() != file.nom_fitx_ext())
            files.push_back(other);
    return files;
}

// An IMP that already lies beside the image decides the name. Without one, town.tif gives
// town.IMP.
TStringNomFitx MapFileFor(const TStringNomFitx& image) {
    TStringNomFitx file = image;
    if (FindSideFile(image, "IMP", file)) return MapFileOf(image);
    file.Cambia_Ext("IMP");
    return file;
}

bool PlaceImage(TMapa& map, const TStringNomFitx& image, const TProyeccion& projection, int datum,
                DString& error) {
    // Has to run while map.projection is still the old one. The points are then brought into the
    // new projection's form once that has been set.
    ToUsualMercator(map);  // its points were read in the system that a file told
    map.projection = InFileUnits(projection);
    map.datum = datum;
    FromUsualMercator(map);
    if (!map.imageFile.strlen()) map.imageFile = image;
    // A negative width means that the size isn't known yet, so it is read from the image's header.
    if (int depth; map.imageWidth < 0)
        TDibIGformat::Lee_Cabecera_File(image, map.imageWidth, map.imageHeight, depth);
    map.imageHeight = std::abs(map.imageHeight);
    map.nombre = MapFileFor(image);
    const EProyeccion kind = projection.Get_Proyeccion();
    // Points given in projected numbers must suit the chosen kind. (2.1, 41.4) is refused for UTM,
    // and (430000, 4580000) for latitude and longitude; other projections take either.
    for (const TPuntoUnion& point : map.points)
        if (map.projectedPoints && (CouldBeDegrees(point.projected) ? kind == PROY_UTM : kind == PROY_LatLon))
            // "Some points lie outside what this projection..."
            return Fail(error, PtrIdiomaDef->Mapas[20602]);
    return map.Calcula_Coordenadas_Calibracion(error);
}

// Saving comes last, so nothing is written unless the calibration, the image and the placing were
// all in order. PlaceImage also sets map.nombre, which is the name it is saved under.
bool Importa_Mapa_Raster(const TStringNomFitx& image, const TProyeccion& projection, int datum,
                         DString& error) {
    TMapa map;
    TDibIGformat picture;  // a map of a damaged one couldn't be opened
    return map.Busca_Calibraciones(image, error) && picture.Lee(image, error) &&
           PlaceImage(map, image, projection, datum, error) &&
           map.GravateComo(map.nombre, error, nullptr, nullptr);
}

// Expects a VectorImport with at least one file in it. If the drawing tells no system, the
// projection and datum that the caller put there stay.
bool func_Lee_Rect_Vectorial(void* data, DString& error, TMonitorProc* monitor) {
    VectorImport& import = *static_cast<VectorImport*>(data);
    const TStringNomFitx& source = import.files.front().source;
    if (NeedsMissingPlugIn(source)) return Fail(error, GetErrorAcad(source));
    import.told = SystemOf(source);
    if (!import.told.projection.Es_NULL())
        import.projection = import.told.projection, import.datum = import.told.datum;
    return ListaMapasPlugIn->Lee_Header_Vectorial(source, import.extent, error, monitor);
}

bool func_Guarda_MPV(void* data, DString& error, TMonitorProc* monitor) {
    VectorImport& import = *static_cast<VectorImport*>(data);
    const TStringNomFitx& first = import.files.front().target;
    if (first.es_extension("3DR") || first.es_extension("HDR")) return Fail(error, GetErrorAcad(first));
    // An IMP target gives one map file per drawing, even when joining was asked for.
    const bool namesOnly = first.es_extension("IMP");
    TMonitorProc::Start(monitor, int(import.files.size()));
    if (import.join && !namesOnly) {
        std::vector<TStringNomFitx> sources;
        for (const FilesToMake::File& file : import.files) sources.push_back(file.source);
        // A joined import ends in one of three ways. It is made; or it fails outright, by a cancel
        // or with no drawing noted as a failure; or some drawings had failed before, and then the
        // target joins that list and the result is true, so the caller has the reasons to show.
        if (WriteVectorMap(sources, first, import, error, monitor))
            import.made = {first};
        else if (TMonitorProc::HayStop(monitor) || !import.failures.strlen())
            return false;
        else
            import.AddFailure(first, error);
        return true;
    }
    const auto write = [&](const FilesToMake::File& file, DString& why) {
        // The list of one makes WriteVectorMap give back its error, and Make then decides whether
        // it ends the import or becomes a line in failures.
        return namesOnly ? WriteMapFile(file.source, file.target, import, why)
                         : WriteVectorMap({&file.source, 1}, file.target, import, why, monitor);
    };
    return import.Make(write, error, monitor);
}

void AddSpeedCameras(TMapaVectorial& map, const std::vector<TBalizasBase*>& files) {
    constexpr double kFarthestLatitude = 85;
    TStringNomFitx icons = "radares.zip";
    icons.Set_Path_ExeD("symbols");
    map.SetPathIcons(icons);
    TCapasPolilineasMain& layers = map.features.capas;
    for (TBalizasBase* file : files)
        for (TBaliza& camera : *file) {
            // The camera's code serves as the layer number, and the layer is made when a code
            // first turns up.
            if (!layers.Busca(camera.Codigo)) layers.Anyade(camera.Codigo, true, 0, nullptr, nullptr, 1);
            // Cameras without a position, or at 85 degrees or nearer a pole, are left out.
            // NewFeature is called inside the test, so they leave no empty feature behind.
            if (camera.Coord.Rellenado() && std::abs(camera.Coord.Lat()) < kFarthestLatitude)
                Convierte_Baliza_Polilinea(camera, map.features.NewFeature(), camera.Codigo);
        }
    layers.LinkaGarmin();
    // Layers still without an icon get the common one. This must come before LoadIcons, which
    // loads what the layers name.
    layers.ForEachLayer([](TCapaPolilineas& layer) {
        if (!layer.fitx_icono.strlen()) layer.fitx_icono = "radar1.bmp";
    });
    layers.LoadIcons();
    map.Crea_Rects(nullptr);
    map.TeModifique();
}
