// The rarer commands on maps: projection, calibration, tiles, and a vector map of a folder's tracks.
#include <filesystem>
#include <set>

#include "base/TMonitorProc.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/SelectDirectory.h"
#include "dialogs/coordinates/TForm_Proyeccion.h"
#include "dialogs/tracks/TForm_Offset_Track.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/TElemsIO.h"
#include "maps/mapset/TCjtoCharts.h"
#include "maps/raster/TDiskCacheRaster.h"
#include "maps/raster/TLevelRaster_BASE.h"
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "maps/tilesets/TManagerTileList.h"
#include "polylines/convert/Conversions.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/NorthUp.h"
#include "view/commands/CommandFields.h"
#include "view/commands/Edits.h"
#include "view/export/Sheet.h"
#include "view/files/Saving.h"
#include "view/terrain/SlowJob.h"

namespace {

using Call = const CommandCall&;

// Of a web map the place is known.
CommandState WithImage(Call call) {
    const TMapa* const map = MapOf(call);
    return {map && map->image && !map->ModoChartRemoto()};
}

// ---- Projection and calibration

// A blank map in that projection becomes the primary one.
void Cambia_Proyeccion_Vista(TVisor_VarnoGPS& view, const TProyeccion& projection) {
    TCjtoCharts& maps = view.Datos().Mapas();
    TRectCoord seen;
    if (!view.Obten_Rect_Pantalla(seen)) return;
    for (TMapa* map : std::vector(maps.DisplayOrder()))
        if (map->placeholder) maps.Cierra__Chart(map, false);
    if (view.Recarga_Chart_Vacia(seen, &projection))
        for (TMapa* map : std::vector(maps.DisplayOrder()))
            if (map->placeholder) maps.Set_Primario(map);
    view.Set_IDC_Projection();
    view.idc.Set_Rect_Vista(seen, true);
    view.Tool<NorthUp>().Chosen(*maps.Primario());
    view.Modificado_Objetos(false, nullptr);
}

// The parameter is a projection as a map's file names it.
void Click_Command_Mapas_Cambiar_Proy_Actual(CommandCall& call) {
    if (!HasMapToDrawOn(call.view)) return;
    TProyeccion projection = *call.view.idc.Proyeccion();
    DString error;
    if (*call.param ? projection.Lee_IMP(call.param, error)
                    : TForm_Proyeccion().Ejecuta(projection, nullptr, SeenArea(call.view)))
        Cambia_Proyeccion_Vista(call.view, projection);
    else if (error.strlen())
        ShowMessage(error, MB_Error);
}

// `metres`: east and north on the ground, at the map's middle.
bool ShiftCalibration(TVisor_VarnoGPS& view, TMapa& map, const vector2D& metres) {
    TProyeccion plane = map.projection;
    plane.SetUnidadMetros(true);
    TPuntoCoord from, to;
    vector2D middle;
    vector3D before, after;
    if (!map.bitmap_a_Coord({map.imageWidth / 2.0, map.imageHeight / 2.0}, from) ||
        !plane.Coords_a_Proyeccion(from, middle, -1))
        return false;
    const vector2D ground = GroundScale(plane, middle);
    if (!plane.Proyeccion_a_Coords(middle + vector2D(metres.x / ground.x, metres.y / ground.y), to, -1) ||
        !map.Coords_a_Proyeccion(TPuntoCoordE(from), before, -1) ||
        !map.Coords_a_Proyeccion(TPuntoCoordE(to), after, -1))
        return false;
    const auto moveTo = [&map](const vector2D& offset) {
        map.offset = offset;
        map.Crea_Matriz();
        map.CreaPoligonoZonaUtil();
    };
    const CompleteEdit complete(view.Datos().undo, map);
    const vector2D former = map.offset, shifted = former + (after - before).vec2D();
    RememberHow(view, map, [=, &map] {
        if ((map.offset - shifted).norma2() <= 0) moveTo(former);  // else it was calibrated anew
    });
    moveTo(shifted);
    map.TeModifique();
    return true;
}

void Click_Command_Popup_Mapas_MoverCalibracion(CommandCall& call) {
    vector2D metres(0, 0);
    double unused = 0;
    TDifTemps time;
    if (WithImage(call).enabled &&
        TForm_Offset_Track().Ejecuta(metres, unused, unused, time, TitleOf(call), false, false, false,
                                     false) &&
        ShiftCalibration(call.view, *MapOf(call), metres))
        call.view.Modificado_Objetos(false, MapOf(call));
}

CommandState WithRmap(Call call) { return {MapOf(call) && MapOf(call)->GetDib_rmap()}; }

void Click_Command_Popup_Mapas_Guardar_zoom50(CommandCall& call) {
    TStringNomFitx file = call.param;
    if (!WithRmap(call).enabled ||
        (!*call.param && !Get_Nombre_Archivo(TA_RMAP, file, GNA_Guardar, TitleOf(call))))
        return;
    ElemsIO.Guarda_Elemento_Directo(file, *MapOf(call), "/zoom50");
    call.view.Modificado_Objetos(false, nullptr);
}

// ---- Tiles

void Click_Command_Popup_Mapas_Ver_Rects_Tiles(CommandCall& call) {
    auto& shown = Config->Mapa.Draw_Map_File_Tiles;
    const int wanted = *call.param ? std::atoi(call.param) : -1;
    shown = wanted < 0 ? !shown : wanted != 0;
    if (TMapa* map = MapOf(call); map && shown) {
        const TRelojTierra busy;
        call.view.Ejecuta_Comanda_Obj(CMD_MakeMainMap, map);
        call.view.Datos().Mapas().Pon_Delante(map);
        if (TManagerTileList* tiles = map->GetManagerTiles()) tiles->ScanAllTiles(nullptr);
    }
    call.view.Modificado_Objetos(false, nullptr);
}

// The lines that a track or route follows, without the gaps where nothing was recorded.
std::vector<std::vector<TPuntoCoord>> LinesOf(TTrackRutaBase& way) {
    std::vector<std::vector<TPuntoCoord>> lines(1);
    const auto add = [&](const TPuntoCoord& place) {
        if (place.Rellenado()) lines.back().push_back(place);
    };
    if (auto* track = dynamic_cast<TVolGPS*>(&way)) {
        for (const TPuntVol& point : track->puntos) {
            if (!point.Estado.joined) lines.emplace_back();
            add(point.Coord);
        }
    } else {
        for (int i = 0; i < way.Numero(); i++) {
            const TBaliza& waypoint = static_cast<TBaliza&>(*way.ElemN(i));
            add(waypoint.Coord);
            if (waypoint.Polilinea)
                for (const TPuntoCoord& vertex : waypoint.Polilinea->puntos) add(vertex);
        }
    }
    return lines;
}

// The parts of the line that lie on the map, in pixels of its image.
void AddPixelsOf(const std::vector<TPuntoCoord>& line, const TMapa& map,
                 std::vector<std::vector<vector2D>>& parts) {
    constexpr double kHalfTheGlobe = 180;
    const TRectIGd image(0, map.imageWidth - 1, map.imageHeight - 1, 0);
    parts.emplace_back();
    double longitude = 0;
    for (const TPuntoCoord& place : line) {
        vector2D pixel;
        if (!map.Coord_a_bitmap(place, pixel) || !image.Contains(pixel)) {
            if (!parts.back().empty()) parts.emplace_back();
            continue;
        }
        if (!parts.back().empty() && std::abs(place.Lon() - longitude) > kHalfTheGlobe) {
            const vector2D former = parts.back().back();
            const double jump = pixel.x - former.x;
            if (std::abs(jump) > map.imageWidth / 2) {  // over one edge of a world map, and in at the other
                const vector2D around(std::copysign(map.imageWidth, jump), 0);
                parts.back().push_back(pixel - around);
                parts.push_back({former + around});
            }
        }
        parts.back().push_back(pixel);
        longitude = place.Lon();
    }
}

// The tiles of one level within half a tile of the lines, which are in pixels of the image.
std::set<std::pair<int, int>> TilesAlong(const std::vector<std::vector<vector2D>>& lines,
                                         const TLevelRaster_BASE& level, const TSizeIG& tile) {
    std::set<std::pair<int, int>> tiles;
    const double width = tile.cx * level.escala, height = tile.cy * level.escala;
    const auto add = [&](const vector2D& at) {
        for (const double x : {at.x / width - 0.5, at.x / width + 0.5})
            for (const double y : {at.y / height - 0.5, at.y / height + 0.5})
                if (x >= 0 && y >= 0 && x < level.ncells_x && y < level.ncells_y)
                    tiles.insert({int(x), int(y)});
    };
    for (const std::vector<vector2D>& line : lines) {
        for (size_t i = 0; i + 1 < line.size(); i++) {
            const vector2D step = line[i + 1] - line[i];
            const int parts = int(2 * std::max(std::abs(step.x) / width, std::abs(step.y) / height)) + 1;
            for (int part = 0; part < parts; part++) add(line[i] + step * (double(part) / parts));
        }
        if (!line.empty()) add(line.back());
    }
    return tiles;
}

// Fetches the tiles along the lines and keeps them on disk: the coarse ones first, as who has
// to stop it then has the whole way. `report` tells how much was kept.
bool func_Command_Popup_Vistas_CacheMaps(const TMapa& map,
                                         const std::vector<std::vector<TPuntoCoord>>& places, DString& report,
                                         DString& error, TMonitorProc* monitor) {
    auto* cells = dynamic_cast<TVisorVarnoGPSFormat_Cache*>(map.image->largeImage);
    if (!cells || !cells->Level(0)) return false;
    cells->VaciaCache();  // what was seen may be on disk no more
    std::vector<std::vector<vector2D>> lines;
    for (const auto& line : places) AddPixelsOf(line, map, lines);
    const TSizeIG tile = cells->GetTileSize(false);
    std::vector<std::set<std::pair<int, int>>> levels;
    int wanted = 0, kept = 0, failed = 0;
    for (int i = 0; i < cells->GetNumLevels(); i++) {
        levels.push_back(TilesAlong(lines, *cells->Level(i), tile));
        wanted += int(levels.back().size());
    }
    bool cancelled = false;
    std::string reason;  // why the last of those that failed did, without its address
    TMonitorProc::Start(monitor, wanted);
    for (int i = int(levels.size()) - 1; i >= 0 && !cancelled; i--) {
        for (const auto& [column, row] : levels[i]) {
            TDibIG unused;
            TMonitorProcHijo fetching(monitor, 0);
            TParamsSubTDib request;
            request.dib = &unused;
            request.monitor = &fetching;
            request.multithread = request.usar_madre = false;
            const int x = column * tile.cx, y = row * tile.cy;
            const bool read =
                cells->Level(i)->Lee_Zona_Ex(TRectIGd(x, x + 1, y + 1, y), {0, 0, 1, 1}, request);
            // Where the server has no picture there is nothing to keep.
            if (read) DiskCacheRaster.Keep(cells->nombre, cells->sourceMark, i, column, row);
            (read ? kept : failed)++;
            const std::string_view said = request.texto_estado.View();
            if (!read && !said.empty()) reason = said.substr(0, said.find(" http"));
            cancelled = monitor && !monitor->Incre();
            if (cancelled) break;
        }
    }
    report.Dsprintf(PtrIdiomaDef->Mapas[22500], kept, wanted);  // "%d of the %d tiles along it are kept."
    if (cancelled)
        error << PtrIdiomaDef->DudazUZI[81] << "\n" << report;  // "Cancelled by the user"
    else if (failed)
        // "%d of %d tiles could not be fetched."
        error.Dsprintf(PtrIdiomaDef->Mapas[21908], failed, wanted) << "\n" << reason.c_str();
    else if (!wanted)
        error = PtrIdiomaDef->Mapas[22501];  // "The web map doesn't reach there."
    return !error.strlen();
}

CommandState WithTrackOrRoute(Call call) { return {dynamic_cast<TTrackRutaBase*>(call.element) != nullptr}; }

// The web map that came with the program only counts while the user has opened none.
void Click_Command_Popup_Vistas_CacheMaps(CommandCall& call) {
    if (!WithTrackOrRoute(call).enabled) return;
    std::vector<TMapa*> maps = call.view.Datos().Mapas().GetChartsRemote();
    if (maps.size() > 1) std::erase_if(maps, [](const TMapa* map) { return map->backdrop; });
    // "Exactly one web map must be open."
    if (maps.size() != 1 || !maps[0]->image) return void(ShowMessage(PtrIdiomaDef->Mapas[21909], MB_Error));
    if (!Config->Directorios.use_cache_webmaps)
        // "Tick "Keep downloaded map tiles" in the options first: Folders."
        return void(ShowMessage(PtrIdiomaDef->Menu[5706], MB_Error));
    const auto places = LinesOf(static_cast<TTrackRutaBase&>(*call.element));
    DString report;
    if (RunSlowJob(TitleOf(call), [&](DString& error, TMonitorProc* monitor) {
            return func_Command_Popup_Vistas_CacheMaps(*maps[0], places, report, error, monitor);
        }))
        ShowMessage(report, MB_Information);
}

// ---- A vector map of tracks

std::vector<TStringNomFitx> TrackFilesIn(const DString& folder) {
    std::set<std::filesystem::path> paths;
    std::error_code failed;
    for (std::filesystem::directory_iterator entry(folder.c_str(), failed), end; !failed && entry != end;
         entry.increment(failed))
        paths.insert(entry->path());
    std::vector<TStringNomFitx> files;
    for (const auto& path : paths)
        if (const TStringNomFitx file = path.c_str();
            TipoExtension(file) == OBJ_Track || TipoExtension(file) == OBJ_Exchange)
            files.push_back(file);
    return files;
}

bool AddTracksOf(const TStringNomFitx& file, TCjtoPolilineasCoords& lines, DString& error) {
    TVolGPS single;
    TConjuntoElemsGPS set(nullptr);
    VectorP<TElementoGPS> tracks(10, 10, false);
    if (TipoExtension(file) == OBJ_Track) {
        if (!single.Lee(file, error, nullptr)) return false;
        tracks.Anyade(&single);
    } else {
        if (!set.Lee(file, error, nullptr)) return false;
        set.GetElementosTipo(OBJ_Track, tracks);
    }
    for (TElementoGPS& track : tracks) Convierte_Track_Polilineas(static_cast<TVolGPS&>(track), lines);
    return true;
}

bool func_Tracks_a_MPV(const std::vector<TStringNomFitx>& files, const TStringNomFitx& target,
                       const TProyeccion* projection, DString& error, TMonitorProc* monitor) {
    const TElemsIO::Unattended unattended;
    TMapa map;
    TMapaVectorial* const vectors =
        map.Crea_Mapa_Vectorial(target.nom_fitx_ext(), error, nullptr, projection);
    if (!vectors) return false;
    TMonitorProc::Start(monitor, int(files.size()));
    for (const TStringNomFitx& file : files) {
        if (!AddTracksOf(file, *vectors->GetPolilineas(), error)) return false;
        if (monitor && !monitor->Incre()) return false;
    }
    if (vectors->GetPolilineas()->Numero()) return map.GravateComo(target, error, nullptr, nullptr);
    error = PtrIdiomaDef->Mapas[21910];  // "The folder holds no tracks."
    return false;
}

// The parameter: nothing, or "folder|map".
void Click_Command_Mapas_Crear_Vectorial_conTracks(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    view.Anula_ZoomPan();
    std::vector<std::string> given = CommandFields(call.param, '|');
    given.resize(2);
    DString folder = given[0].c_str();
    TStringNomFitx target = given[1].c_str();
    // "Folder with the tracks for the map", "New vector map"
    if ((!folder.strlen() && !SelectDirectory(nullptr, PtrIdiomaDef->Mapas[22502], folder)) ||
        (!target.strlen() &&
         !Get_Nombre_Archivo(TA_MapasVectoriales, target, GNA_Guardar, PtrIdiomaDef->Mapas[21901])))
        return;
    const std::vector<TStringNomFitx> files = TrackFilesIn(folder);
    const auto job = [&](DString& error, TMonitorProc* monitor) {
        return func_Tracks_a_MPV(files, target, view.idc.Proyeccion(), error, monitor);
    };
    if (!RunSlowJob(PtrIdiomaDef->Mapas[22503], job)) return;  // "Creating the vector map"
    // "The vector map is saved as %s. To show it, all open data is closed and opened again."
    if (!*call.param) ShowMessage(WithName(PtrIdiomaDef->Mapas[22504], target), MB_Information);
    TStringNomFitx before;
    const bool closed = CloseForNow(view, before);
    call.made = view.Abre_Archivo(target, nullptr, nullptr, OPEN_ZoomToFirst);
    if (closed) OpenAgain(view, before, dynamic_cast<TMapa*>(call.made));
}

}  // namespace

CommandRows MapToolCommands() {
    return {
        {CMD_ChangeProjection, TABLE_Desktop, Click_Command_Mapas_Cambiar_Proy_Actual, WithMap},
        {CMD_ShiftCalibration, TABLE_AnyElement, Click_Command_Popup_Mapas_MoverCalibracion, WithImage},
        {CMD_SaveAtHalfSize, TABLE_AnyElement, Click_Command_Popup_Mapas_Guardar_zoom50, WithRmap},
        {CMD_ShowBordersOfTiles, TABLE_Element, Click_Command_Popup_Mapas_Ver_Rects_Tiles,
         [](Call) {
             return CommandState{true, Config->Mapa.Draw_Map_File_Tiles};
         }},
        {CMD_KeepWebMapAlong, TABLE_Element, Click_Command_Popup_Vistas_CacheMaps, WithTrackOrRoute},
        {CMD_NewVectorMapFromTracks, TABLE_Desktop, Click_Command_Mapas_Crear_Vectorial_conTracks},
    };
}
