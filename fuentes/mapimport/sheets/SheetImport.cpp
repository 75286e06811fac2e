/*
 * Builds one map out of two folders of sheets and a base map. Run opens the base map and the
 * styles, writes the finest level in bands of rows from south to north, then each coarser level
 * whole, and closes the file. For each pass the features of the base map go in first, then those
 * of the sheets, and the writer saves the band last. A sheet is converted once into an MPV copy,
 * which later passes and runs open instead. The map grows under another extension and takes its
 * final name only when it is complete.
 */
#include "mapimport/sheets/SheetImport.h"

#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "mapimport/JobSettings.h"
#include "mapimport/sheets/DgnReader.h"
#include "mapimport/sheets/SheetRepair.h"
#include "mapimport/sheets/THusoHojasCnig.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/writer/TMapaVectorialFastCreator.h"

namespace {

using Band = TMapaVectorialFastCreator::Band;
using Map = std::unique_ptr<TMapaVectorial>;

// Each level begins at the scale where the one before it ends: 0 to 12, 12 to 46 and so on. The
// divisor coarsens the finest grid: 270 columns become 30, 10, 3 and 1.
constexpr struct {
    double highestScale;
    int divisor, bits;
} kLevels[] = {{12, 1, 11}, {46, 9, 11}, {150, 27, 12}, {500, 81, 12}, {1000, 250, 12}};
constexpr int kLastLevel = int(std::size(kLevels)) - 1;

// One writing of the sheets into the map.
struct Pass {
    Band band;
    double south, north;  // of its rows
    double tolerance;
    // Tells which folder is being read. It also picks the sheet's zone and its mark of use, and
    // decides whether contours are spread over several layers.
    bool altimetry = false;
};

bool IsSheetFile(const TStringNomFitx& file) {
    return std::ranges::any_of(std::array{"dgn", "d01", "d02", "d03", "d04", "z01", "z02", "z03", "z04"},
                               [&](const char* known) { return file.es_extension(known); });
}

// Null: see `error`.
Map Abre_MPV(const TStringNomFitx& file, DString& error, TMonitorProc& monitor) {
    Map map = std::make_unique<TMapaVectorial>(nullptr);
    const bool read = map->Lee(file, error, &monitor);
    // Asked before the result is looked at, so that a cancelled reading ends as a cancellation and
    // not as a bad file.
    StopIfCancelled(monitor);
    if (read) return map;
    error << " Error Abre_MPV " << file;
    return nullptr;
}

// The layers on which a contour line of that height is drawn.
std::vector<int> LayersOfContour(int height, int own) {
    // The feature is written once for each layer returned. Height 130 stays on its own layer, 150
    // moves to a half-hundred layer, 200 goes to two layers and 1000 to three. In a depression 200
    // stays on its own layer and 1000 adds one more. Height 0 is drawn on none.
    constexpr int kMinor = 50, kMain = 100, kGreatest = 500;
    const bool depression = own == SHEET_DepressionContour;
    if (!height) return {};
    if (height % kMinor) return {own};
    if (height % kMain) return {depression ? SHEET_HalfHundredContour : SHEET_OtherHalfHundredContour};
    std::vector<int> layers =
        depression ? std::vector{own} : std::vector<int>{SHEET_HundredContour, SHEET_HundredContourLabel};
    if (height % kGreatest == 0) layers.push_back(SHEET_NearMainContour);
    return layers;
}

class SheetImport {
public:
    // Checks the settings and folders before any work is done. A failure here leaves no log, since
    // Importa_CNIG writes one only once Run has begun.
    SheetImport(const TStringNomFitx& jobFile, TMonitorProc& monitor)
        : jobFile_(jobFile), keys_(ReadKeys(jobFile)), monitor_(monitor) {
        if (Config->Coordenadas.Datum != 0)
            FailJob(PtrIdiomaDef->Fendrilo[9]);  // "Maps can only be made while the..."
        planimetry_ = Folder("carpeta_planim");
        altimetry_ = Folder("carpeta_levels");
        converted_ = Inside(Folder("carpeta_temp"), "mpv");
        rivers_ = Folder("carpeta_rios");
        auxiliary_ = Folder("carpeta_aux");
        if (!keys_["nom_output"].strlen()) FailMissingKey(jobFile, "nom_output");
        target = WithExtension(Inside(Folder("carpeta_output"), PlainFileName(keys_["nom_output"].View())),
                               "mpvf");
        // WriteFinestLevel divides by this number, so it must be at least 1.
        if (keys_["pinceladas"].atoi() < 1) FailMissingKey(jobFile, "pinceladas");
        MakeFolder(converted_);
    }

    void Run() {
        StartMap();
        WriteFinestLevel();
        for (int level = 1; level <= kLastLevel; level++) WriteCoarserLevel(level);
        DString error;
        // The file must be closed before it is moved. Until then a map from an earlier run stays
        // in place under the final name.
        Require(writer_.Cierra(&monitor_, error), monitor_, error);
        MoveOver(unfinished_, target);
        log << index_.Reporta_Uso();
    }

    TStringNomFitx target;
    DString log;

private:
    TStringNomFitx Folder(const char* key) const {
        DString name = keys_[key];
        if (!name.strlen()) FailMissingKey(jobFile_, key);
        name.Saca_Comillas();
        const TStringNomFitx folder = Inside(jobFile_.npath(), name);
        // The folder is taken relative to that of the job file.
        if (!TFitxUtils::Verifica_Existencia_Carpeta(folder))
            FailJob(WithNames(PtrIdiomaDef->Fendrilo[23030], folder));  // "The folder %s doesn't exist."
        return folder;
    }

    // The job's own, or else the one that ships.
    TStringNomFitx StyleFile(const char* name) const {
        const TStringNomFitx own = Inside(auxiliary_, name),
                             shipped =
                                 Inside(Inside(TStringNomFitx::Ret_Path_Exe(), "mapfactory/sheets"), name);
        // When neither exists, the message names the job's own file, the one its user can supply.
        if (!Exists(own) && !Exists(shipped)) FailMissingFile(own);
        return Exists(own) ? own : shipped;
    }

    void StartMap() {
        constexpr int kCellMetres = 2000;
        DString error;
        const TStringNomFitx baseFile =
            Inside(auxiliary_, keys_["mapa_base"].strlen() ? keys_["mapa_base"] : DString("spain.mpv"));
        if (!(base_ = Abre_MPV(baseFile, error, monitor_))) FailJob(error);
        log << "Mapa base abierto: " << baseFile.nom_fitx_ext() << "\r\n";
        // The styles must be read before any sheet, because the layers of a drawing are matched by
        // name against them.
        Require(style_.Lee(StyleFile("default_cnig.vlay"), error, &monitor_), monitor_, error);
        index_.Lee(auxiliary_);

        TRectCoord rect;
        rect.Importa_LatLon84(west_, south_, east_, north_);
        mercator_.Set_Proyeccion(PROY_Mercator);
        // At least one cell each way, however small the rectangle is.
        const int across = std::max(TruncInt(rect.Ancho() / kCellMetres), 1),
                  down = std::max(TruncInt(rect.Alto() / kCellMetres), 1);
        for (double reached = 0; const auto& level : kLevels) {
            params_.Anyade(reached, level.highestScale, across / level.divisor, down / level.divisor,
                           level.bits);
            reached = level.highestScale;
        }
        params_.iconFile = StyleFile("topo.zip");
        writer_.layers = style_, writer_.nominalScale = 1;
        unfinished_ = WithExtension(target, "part");
        Require(writer_.Crea(unfinished_, rect, mercator_, error, params_), monitor_, error);
    }

    // ---- Levels

    double LatitudeOfRow(int row) const {
        // Rows are equal steps on the Mercator plane, not in latitude, so the row is placed on the
        // plane and converted back. Row 0 gives the south edge and the row count gives the north
        // edge. Between 36 and 44 degrees the middle row lies a little north of 40.
        vector2D bottom, top;
        mercator_.Coords_a_Proyeccion(TPuntoCoord(TPuntoGrados(0, south_)), bottom, -1);
        mercator_.Coords_a_Proyeccion(TPuntoCoord(TPuntoGrados(0, north_)), top, -1);
        TPuntoCoord place;
        mercator_.Proyeccion_a_Coords(
            vector2D(0, bottom.y + (top.y - bottom.y) * row / params_.levels[0].down), place, -1);
        return place.Lat();
    }

    void WriteFinestLevel() {
        constexpr double kLineTolerance = 2, kContourTolerance = 2.2;
        // Adding 1 keeps the height above zero and the number of bands within what was asked for.
        // 270 rows in 4 bands give a height of 68: rows 0-67, 68-135, 136-203 and 204-269.
        const int rows = params_.levels[0].down, height = rows / keys_["pinceladas"].atoi() + 1;
        int saved = 0;
        for (int first = 0; first < rows; first += height) {
            const int end = std::min(first + height, rows);
            // The band takes its last row inclusively, while the northern latitude is the upper
            // edge of that row, hence `end - 1` beside `end`.
            const Pass pass{{0, first, end - 1}, LatitudeOfRow(first), LatitudeOfRow(end), kLineTolerance};
            Guarda_Poligonos_MPVF(*base_, pass, true);
            saved += Anyade_Carpeta_DGNs(planimetry_, pass);
            Anyade_Carpeta_DGNs(altimetry_, {pass.band, pass.south, pass.north, kContourTolerance, true});
            Save(pass.band);
        }
        // Sheets of the altimetry don't count here: without any planimetry the job fails. A single
        // band without sheets is fine, as the sum runs over all of them.
        if (!saved)  // "No sheet in %s lies between the corners of..."
            FailJob(WithNames(PtrIdiomaDef->Fendrilo[23046], planimetry_));
    }

    void WriteCoarserLevel(int level) {
        constexpr double kTolerancePixels = 5;
        // The tolerance grows with the scale: a lowest scale of 12 gives 60.
        const Pass pass{{level}, south_, north_, params_.levels[level].lowestScale * kTolerancePixels};
        Guarda_Poligonos_MPVF(*base_, pass, true);
        // The base map is in every level, the sheets only in the first ones. Level 1 gets them
        // even if the key is 0.
        if (level <= std::max(keys_["ncapas1"].atoi(), 1)) Anyade_Carpeta_DGNs(planimetry_, pass);
        Save(pass.band);
    }

    void Save(const Band& band) {
        monitor_.Detail = DString("Saving L") << band.level;
        DString error;
        Require(writer_.Guarda_Pincelada(band.level, &monitor_, band.firstRow, band.lastRow, error), monitor_,
                error);
    }

    // ---- Sheets

    // -> how many were written
    int Anyade_Carpeta_DGNs(const TStringNomFitx& folder, const Pass& pass) {
        log << "L" << pass.band.level << " lat1=" << pass.south << " lat2=" << pass.north
            << " alti=" << pass.altimetry << "\r\nTratando carpeta: " << folder << "\r\n";
        FileNames files = FilesLike(folder, "*");
        // Counted before other files are struck out, so the log can show both numbers.
        const size_t found = files.size();
        std::erase_if(files, std::not_fn(IsSheetFile));
        if (files.empty())
            FailJob(WithNames(PtrIdiomaDef->Fendrilo[23047], folder));  // "%s holds no sheets (DGN files)."
        int saved = 0;
        monitor_.Start(int(files.size()));
        for (const TStringNomFitx& file : files) {
            monitor_.Detail = DString("L") << pass.band.level << "  " << file.nom_fitx_ext() << "    "
                                           << pass.south << "-" << pass.north;
            TMonitorProcHijo progress(&monitor_, 1);
            saved += AddSheet(file, pass, progress);
        }
        log << "Resumen:  Archivos encontrados=" << found << " Archivos usables=" << files.size()
            << "  Archivos guardados en mpvf=" << saved << "\r\n";
        return saved;
    }

    bool AddSheet(const TStringNomFitx& file, const Pass& pass, TMonitorProc& progress) {
        constexpr int kLeastZone = 2;
        THusoHojaCnig* sheet = index_.BuscaHoja(file);
        if (!sheet) return false;
        // Set before the tests below, so it marks that a file was found for the sheet, not that it
        // was written.
        sheet->used[pass.altimetry] = true;
        // Until a sheet has been opened its extent isn't known, so it passes here and is tested
        // again after opening.
        const auto inBand = [&] {
            return !sheet->placed || sheet->MapaRectOk(pass.south, pass.north, west_, east_);
        };
        if (sheet->zones[pass.altimetry] < kLeastZone || !inBand()) return false;

        // The two folders may name a sheet alike.
        const DString name =
            (file.es_extension("dgn") && !pass.altimetry ? file.nom_fitx_sinext() : file.nom_fitx_ext())
            << ".mpv";
        // The rivers go by the name of the sheet's copy: for 0012.dgn that is 0012.mpv in the
        // planimetry and 0012.dgn.mpv in the altimetry. If they open, they replace the sheet's own
        // water, which then is neither joined nor written.
        const Map rivers = OpenRivers(Inside(rivers_, name), progress);
        const Map map = OpenSheet(file, Inside(converted_, name), sheet->zones[pass.altimetry],
                                  !pass.altimetry, !rivers, progress);
        // Comes before the sheet is judged, so the rivers are written even if the sheet itself is
        // damaged.
        if (rivers) Guarda_Poligonos_MPVF(*rivers, pass, true);
        if (!map) return false;
        // The extent is kept in the index, so later passes can refuse the sheet without opening
        // it. A map without extent leaves it unplaced.
        if (TRectCoord extent; !sheet->placed && (sheet->placed = map->Incre_Extremos(extent)))
            extent.Exporta_LatLon84(sheet->west, sheet->south, sheet->east, sheet->north);
        if (!inBand()) return false;
        log << "Tratando: " << file.nom_fitx_ext() << "\r\n";
        Guarda_Poligonos_MPVF(*map, pass, !rivers);
        return true;
    }

    Map OpenRivers(const TStringNomFitx& file, TMonitorProc& progress) {
        if (!Exists(file)) return nullptr;
        DString error;
        // A file of rivers that can't be read is only logged; the sheet then keeps its own.
        Map rivers = Abre_MPV(file, error, progress);
        log << (rivers ? DString("Tratando rios: ") << file.nom_fitx_ext()
                       : DString("Error en archivo de rios: ") << error)
            << "\r\n";
        return rivers;
    }

    Map ReadSheet(const TStringNomFitx& file, int zone, TMonitorProc& progress) {
        constexpr int kFirstMainlandZone = 29, kAfricanSheets[] = {1110, 1111};
        // Zone 28 is read on datum 0 and zone 30 on "European 1950", except for the two sheets
        // listed, which use datum 0 in any zone.
        const bool world =
            zone < kFirstMainlandZone || std::ranges::count(kAfricanSheets, index_.GetNumHoja(file));
        Map map = std::make_unique<TMapaVectorial>(nullptr);
        map->datum = 0, map->automaticLabels = false;
        // Must precede ReadDgn, whose reader collects the layer names when it starts.
        map->features.capas = style_;
        map->features.proyeccion.Set_Proyeccion(DString("UTM ") << zone << "N");
        ReadDgn(file, map->features.proyeccion, world ? 0 : Datums->Obten_Datum_Str("European 1950"),
                map->features, progress);
        map->Crea_Rects(nullptr);
        return map;
    }

    // Null: it is damaged, which the log tells.
    Map OpenSheet(const TStringNomFitx& file, const TStringNomFitx& copy, int zone, bool repair,
                  bool joinRivers, TMonitorProc& progress) {
        DString error;
        // A copy no older than its sheet is used as it is, so a change to the layers or the
        // repairs shows only after the copy is deleted or the sheet becomes newer. A copy that
        // won't open is made again.
        if (Exists(copy) && last_write_time(PathOf(copy)) >= last_write_time(PathOf(file)))
            if (Map map = Abre_MPV(copy, error, progress)) return map;
        Map map;
        try {
            map = ReadSheet(file, zone, progress);
        } catch (const std::runtime_error& failure) {
            // One damaged sheet costs only itself, and the job goes on.
            log << "ERROR GRAVE: " << failure.what() << "\r\n";
            return nullptr;
        }
        if (repair) {
            map->features.Vincular_Etiqutas_Entidades(-1, -1, true, 0);
            CNIG_Separa_Alineacion_Arboles(map->features);
            if (joinRivers) CNIG_Unir_Rios(map->features);
        }
        // Saved after the repairs, so that the copy holds their result. The text is cleared
        // because a copy that failed to open may have left its message there.
        const bool saved = map->GravateComo(copy, error = "", &progress, nullptr);
        StopIfCancelled(monitor_);
        if (!saved) FailWriting(copy);
        return map;
    }

    // ---- Features

    // False: too little is left of it. A line of no length stands for a point.
    bool Simplify(TPolilineaCoords& feature, double tolerance) const {
        if (feature.puntos.Numero() < 2) return true;
        // The second limit is the tolerance squared: 4 for a tolerance of 2.
        if (feature.Calcula_Longitud() > tolerance)
            return !feature.Reduccion_Douglas_Peucker(mercator_, tolerance, tolerance * tolerance);
        // What is no longer than the tolerance is dropped, unless it is exactly two equal
        // vertices, which become one point.
        if (feature.puntos.Numero() > 2 || feature.puntos[0] != feature.puntos[1]) return false;
        feature.RemoveVertices(1, 1);
        feature.tipo = POLIL__PUNTO;
        return true;
    }

    // Heights and depths become names.
    static std::vector<int> LayersOf(TPolilineaCoords& feature, const Pass& pass) {
        const int own = feature.capa_id;
        if (feature.attr_lines && TAttrLines::IsAltitude(feature.attr_lines->altura)) {
            const int height = TruncInt(feature.attr_lines->altura);
            if (pass.altimetry) return feature.nombre = height, LayersOfContour(height, own);
            // Depths are stored as negative altitudes and named without the sign: -12 becomes 12.
            if (own == SHEET_Depth || own == SHEET_DepthContour) feature.nombre = -height;
        }
        return {own};
    }

    void Guarda_Poligonos_MPVF(const TMapaVectorial& map, const Pass& pass, bool keepWater) {
        constexpr int kLetterHeightPixels = 8;  // below which a label isn't shown
        TPolilineaCoords feature;
        for (int id = 0; id < map.Numero(); id++, StopIfCancelled(monitor_)) {
            // Works on a copy, since the vertices, name and layer change below while the base map
            // is written again for other bands and levels.
            feature.CopyExactly(map.features[id]);
            if (feature.capa_id == SHEET_HiddenRiver || (!keepWater && IsSheetRiver(feature.capa_id)) ||
                !Simplify(feature, pass.tolerance))
                continue;
            // A division of whole numbers: a size of 60 gives 7.
            if (feature.attr_font)
                feature.Act_AttrLines().max_mpix = float(feature.attr_font->tamanyo / kLetterHeightPixels);
            // LayersOf runs once, before the loop overwrites the layer that it reads.
            for (const int layer : LayersOf(feature, pass)) {
                feature.capa_id = layer != SHEET_AnyScaleContour ? layer
                                  : pass.band.level              ? SHEET_FarMainContour
                                                                 : SHEET_NearMainContour;
                if (DString error;
                    writer_.Anyade_Poly_a_MPVF(map.features, feature, id, pass.band, {}, error) < 0)
                    FailJob(error);
            }
        }
    }

    const TStringNomFitx jobFile_;
    const TDiccionarioZKV keys_;
    TMonitorProc& monitor_;
    // These are initialised from keys_, so they must be declared after it.
    const double south_ = keys_["lat1"].atof(), north_ = keys_["lat2"].atof(), west_ = keys_["lon1"].atof(),
                 east_ = keys_["lon2"].atof();
    TStringNomFitx planimetry_, altimetry_, rivers_, auxiliary_, converted_;
    TStringNomFitxDel unfinished_;
    THusoHojasCnig index_;
    Map base_;
    TCapasPolilineasMain style_;
    TProyeccion mercator_;
    TParamsCreateVect params_;
    TMapaVectorialFastCreator writer_;
};

}  // namespace

void Importa_CNIG(const TStringNomFitx& jobFile, TMonitorProc& monitor) {
    SheetImport import(jobFile, monitor);
    const TStringNomFitx logFile = WithExtension(import.target, "txt");
    // The log is written whether the run succeeds or fails, and a failure is then passed on
    // unchanged.
    try {
        import.Run();
    } catch (const std::exception& failure) {
        WriteText(logFile, import.log << "PANIC: " << failure.what() << "\r\n");
        throw;
    }
    WriteText(logFile, import.log);
}
