#pragma once
#include <algorithm>
#include <initializer_list>
#include <string_view>

#include "elements/filetypes/FileTypes.h"

// The tables behind the file dialogs.
//
// Descriptions hold references to translated texts, "{K3}"; after a "^" they begin with a capital letter.
// Folders are lists of the settings, "Rutas" (its first folder) or "Rutas*" (all), and folders of the
// program's data, "/scripts", joined by ";".
namespace file_types {

// Only these tables name them.
constexpr auto ST_PNG = ESubtipoArchivo(119), ST_ImagesToImport = ESubtipoArchivo(1850),
               ST_HRM = ESubtipoArchivo(1851), ST_PulseCSV = ESubtipoArchivo(1852);

struct SubtypeRow {
    ESubtipoArchivo subtipo;
    const char *descripcion, *extensiones, *carpetas;
};

// Steps that add something else than one format.
enum : int {
    Literal = -100,  // a piece of the filter, without formats in the list
    All,
    AllWithFolder,  // ... with the folders of the dialog
    OnlyMpvf,
    TrackFilters,
    AllTrackFilters,
    DemFilters,
    PlugInTrack,
    PlugInWpts,
    PlugInRaster,
    PlugInDEM,
    MapPlugIns,
    ImageMapPlugIns,
    PlugInVectorImport,
};

// When a step counts; bits.
enum : unsigned {
    ALWAYS = 0,
    OPENING = 1,
    SAVING = 2,
    PROTO = 4,
    NOT_PROTOTYPE = 8,
    ULSEN = 16,
    WRITABLE = 32
};

// How plug-ins name their formats, which they do in one language only, and the text for it.
inline constexpr std::pair<std::string_view, const char*> kPlugInFormats[] = {
    {"MP Vector Maps (Polish Format)", "{E24155}"},              // "MP Vector Maps (Polish Format)"
    {"TIF Images", "{E24156}"},                                  // "TIF Images"
    {"geo TIF maps", "{E24157}"},                                // "geo TIF maps"
    {"Open Street Maps", "{E24158}"},                            // "Open Street Maps"
    {"VarnoGPS remote digital elevation models. ", "{E24159}"},  // "VarnoGPS remote digital elevation models"
    {"FIT Tracks", "{E24160}"},                                  // "FIT Tracks"
    {"WMS Remote maps", "{E24161}"},                             // "WMS Remote maps"
    {"Web Map Tile Service", "{E24162}"},                        // "Web Map Tile Service"
    {"Remote Maps", "{E24163}"},                                 // "Remote Maps"
    {"TTQV map", "{E24164}"},                                    // "TTQV map"
    {"SHP Vector Maps", "{E24165}"},                             // "SHP Vector Maps"
    {"HGT DEM", "{E24166}"},                                     // "HGT DEM"
};

struct Paso {
    int what;  // an ESubtipoArchivo, or one of the above
    unsigned when = ALWAYS;
    const char* texto = "";
};

struct TypeRow {
    ETipoArchivo tipo;
    const char *extension, *carpetas;
    std::initializer_list<Paso> pasos;
};

inline constexpr SubtypeRow kSubtypes[] = {
    {ST_TRK, "^{I0} (*.TRK)", "TRK", ""},                             // "tracks"
    {ST_IGC, "^{I0} (*.IGC)", "IGC", ""},                             // "tracks"
    {ST_IGZ, "^{I0} (*.IGZ)", "IGZ", ""},                             // "tracks"
    {ST_PLT, "{I85}", "PLT", ""},                                     // "PLT tracks (*.PLT)"
    {ST_CSV_Track, "{E24101} (*.CSV)", "CSV", ""},                    // "CSV File"
    {ST_CMP, "{I92}", "CMP", ""},                                     // "CMP tracks (*.CMP)"
    {ST_TXT_Track, "{E83}", "TXT", ""},                               // "Text files (*.TXT)"
    {ST_APRS, "{E24102} (*.APRS)", "APRS", ""},                       // "APRS logs"
    {ST_NMEA, "{E24103} (*.NMEA)", "NMEA", ""},                       // "NMEA logs"
    {ST_TXT_Tracks, "{E24104} (*.txt)", "TXT", ""},                   // "Text Format Tracks"
    {ST_GPX_Track, "{E178}", "GPX", ""},                              // "GPX files (*.GPX)"
    {ST_LOG, "{E24105} (*.log)", "LOG", ""},                          // "Magellan Tracklogs"
    {ST_KMZ_Track, "{E24106} (*.kmz, *.kml)", "KMZ,KML", "Vuelos*"},  // "Google Earth Track Files"
    {ST_BTRK, "^{I0} (*.BTRK)", "BTRK", ""},                          // "tracks"
    {ST_TCX, "^{I0} (*.TCX)", "TCX,CRS", ""},                         // "tracks"
    {ST_BORDER, "^{I0} (*.BORDER)", "BORDER", ""},                    // "tracks"
    {ST_JSON_Track, "^{I0} (*.JSON)", "JSON", ""},                    // "tracks"
    {ST_BMP, "{K3} (*.BMP)", "BMP", ""},                              // "Images"
    {ST_JPG, "{K3} (*.JPG)", "JPG", ""},                              // "Images"
    {ST_PNG, "{K3} (*.PNG)", "PNG", ""},                              // "Images"
    {ST_RMAP_Imagen, "{E24107}(*.RMAP)", "RMAP", ""},                 // "VarnoGPS RASTER image"
    {ST_GIF, "{K3} (*.GIF)", "GIF", ""},                              // "Images"
    {ST_ICO, "{I28}", "ICO", ""},                                     // "Icons (*.ICO)"
    {ST_MPV, "{K29}", "MPV,ZNA", ""},                                 // "Vector maps (*.MPV)"
    {ST_MPVF, "{E24108} (*.MPVF,*.VMAP)", "MPVF,VMAP", ""},           // "VarnoGPS Fast Vector Maps"
    {ST_IMP, "{K2} (*.IMP)", "IMP", ""},                              // "Maps"
    {ST_MAP_Ozi, "{E24109} (*.map)", "MAP", ""},                      // "Ozi-Explorer Maps"
    {ST_DBX, "{E24110} (*.DBX)", "DBX", ""},                          // "Mapdekode (MapSource) Vector Maps"
    {ST_RMAP, "{E24111} (*.RMAP,*.RTMAP)", "RMAP,RTMAP", ""},         // "VarnoGPS RASTER maps"
    {ST_OpenAir, "{E24112} (*.txt)", "TXT", ""},                      // "OpenAir maps"
    {ST_HMAP, "{E24113} (*.HMAP)", "HMAP", ""},                       // "VarnoGPS HyperMaps"
    {ST_GML, "{E24150} (*.DBX)", "GML", ""},                          // "GML Vector Maps"
    {ST_SHP, "{K71}(*.SHP)", "SHP", ""},                              // "Vector layers "
    {ST_HDR, "{M85} (*.hdr)", "HDR", ""},                             // "Elevation models"
    {ST_3DR, "{E46}(*.3DR)", "3DR", ""},                              // "Elevation models "
    {ST_VDEM, "{E24151} (*.vdem)", "VDEM", "Maps2*"},                 // "VarnoGPS DEM"
    {ST_RIMINI, "{E24152} (*.dat)", "DAT", ""},                       // "RIMINI DEM Format"
    {ST_TXT_Dem, "{M134}", "TXT", ""},                                // "Points as text (*.TXT)"
    {ST_HRM, "Polar Precision Performance (*.HRM)", "HRM", ""},
    {ST_PulseCSV, "CATEYE Pulse File (*.CSV)", "CSV", ""},
    // "tracks"; the extensions are those of kTrackSteps
    {ST_Grupo_Vuelos, "{I0} (*.trk,*.igc,*.plt,*.gpx,*.tcx,*.btrk,...)", "", "Vuelos*"},
    {ST_Grupo_Balizas, "Waypoints (*.wpt,*.bwpt)", "WPT,BWPT", ""},
    {ST_Grupo_Mapas, "{K2} (*.imp,*.map,*.mpvf,*.vmap,*.rmap,*.rtmap,*.mpv,*.zna)",  // "Maps"
     "IMP,MAP,MPV,ZNA,RMAP,RTMAP,MPVF,VMAP", "Maps2*"},
    {ST_Grupo_Relieves, "{M85} (*.hdr,*.vdem)", "HDR,VDEM", "Maps2*"},   // "Elevation models"
    {ST_WPT, "{L0}", "WPT", "Balizas*"},                                 // "Waypoints (*.WPT)"
    {ST_TXT_Balizas, "{E83}", "TXT", ""},                                // "Text files (*.TXT)"
    {ST_TXT_Waypoints, "{E24114} (*.txt)", "TXT", ""},                   // "Text Format Waypoints"
    {ST_GPX_Balizas, "{E178}", "GPX", "Balizas*"},                       // "GPX files (*.GPX)"
    {ST_KMZ_Balizas, "{E24115} (*.kmz, *.kml)", "KMZ,KML", "Balizas*"},  // "Google Earth Waypoint Files"
    {ST_UPT, "{E24116} (*.upt)", "UPT", "Balizas*"},                     // "Magellan POI file"
    {ST_LOC, "{E24117} (*.LOC)", "LOC", ""},                             // "Geocaching Waypoints"
    {ST_BWPT, "Waypoints BWPT (*.BWPT)", "BWPT", "Balizas*"},
    {ST_RTE, "{J0}", "RTE", "Rutas*"},                                   // "Routes (*.RTE)"
    {ST_OLC_Ruta, "{I165}", "OLC", ""},                                  // "Contest files (*.OLC)"
    {ST_TXT_Rutas, "{E83}", "TXT", ""},                                  // "Text files (*.TXT)"
    {ST_GPX_Rutas, "{E178}", "GPX", ""},                                 // "GPX files (*.GPX)"
    {ST_RTE_Magellan, "{E24118} (*.RTE)", "RTE", "Rutas*"},              // "Magellan Routes  RTE"
    {ST_3DI, "{E24153} (*.3Di)", "3DI", ""},                             // "3D Icon"
    {ST_3DS, "{E24154} (*.3DS)", "3DS", ""},                             // "3D Studio Icon"
    {ST_Cualquiera, "{E24119} (*.*)", "*", ""},                          // "All files"
    {ST_CSV, "{E24101}", "CSV,CVS", ""},                                 // "CSV File"
    {ST_VGS, "{E24120} (*.vgs)", "VGS", "/scripts"},                     // "VarnoGPS Script file"
    {ST_CJT, "{E0} (*.cjt)", "cjt", "Perfiles*"},                        // "Workspaces"
    {ST_GPX_Perfil, "{E178}", "GPX", "Perfiles*"},                       // "GPX files (*.GPX)"
    {ST_KMZ_Perfil, "{E24121} (*.kmz, *.kml)", "KMZ,KML", "Perfiles*"},  // "Google Earth Files"
    {ST_DBF, "{E24122}", "DBF", ""},                                     // "DBF Database Table"
    {ST_HIPCOLRS, "{E24123} (*.hipcolrs)", "hipcolrs", ""},              // "VarnoGPS Hypsometric colors"
    {ST_VLAY, "{E24124} (*.vlay)", "VLAY", ""},                          // "VarnoGPS Layer definition"
    {ST_VLAYB, "{E24124} (*.vlayb)", "VLAYB", ""},                       // "VarnoGPS Layer definition"
    {ST_SCHEMA_TXT, "{E24125} (*.schema_txt)", "SCHEMA_TXT", ""},        // "VarnoGPS Schema for Text files"
    // "Images "
    {ST_ImagesToImport, "{K69}(*.JPG,*.PNG,*.TIF,*.BMP,*.GIF,*.INF)", "JPG,PNG,TIF,BMP,GIF,INF", ""},
    {ST_Imagenes, "{H277} (*.JPG,*.PNG,*.BMP,*.SVG)", "JPG,PNG,BMP,SVG", ""},  // "Pictures"
    {ST_Sonidos, "{H278} (*.WAV,*.WMA,*.MP3,*.OGG)", "WAV,WMA,MP3,OGG", ""},   // "Sounds"
    // "Videos"
    {ST_Videos, "{P0} (*.AVI,*.3GP,*.MPEG,*.MPG,*.MOV,*.MP4,*.OGV)", "AVI,3GP,MPEG,MPG,MOV,MP4,OGV", ""},
    {ST_Textos, "{G274} (*.TXT)", "TXT", ""},                         // "Texts"
    {ST_Html, "{E15} (*.HTM,*.HTML,*.XHTML)", "HTM,HTML,XHTML", ""},  // "Web pages"
};

// clang-format off
inline constexpr Paso kTrackSteps[] = {
    {ST_TRK}, {ST_IGC}, {ST_BTRK}, {ST_GPX_Track, SAVING}, {ST_TCX, SAVING}, {ST_KMZ_Track, SAVING},
    {ST_PLT, SAVING}, {ST_CSV_Track, SAVING}, {ST_LOG, SAVING}, {ST_NMEA, SAVING}, {PlugInTrack, SAVING},
    {ST_BORDER, SAVING | PROTO}, {ST_JSON_Track, SAVING | PROTO},
    {ST_IGZ, OPENING}, {ST_GPX_Track, OPENING}, {ST_TCX, OPENING}, {ST_KMZ_Track, OPENING}, {ST_PLT, OPENING},
    {ST_CMP, OPENING}, {ST_TXT_Track, OPENING}, {ST_APRS, OPENING}, {ST_LOG, OPENING}, {ST_NMEA, OPENING},
    {PlugInTrack, OPENING}};
inline constexpr Paso kDemSteps[] = {
    {ST_VDEM}, {ST_HDR}, {ST_TXT_Dem, SAVING}, {ST_RIMINI, OPENING}, {PlugInDEM, OPENING}};
inline constexpr TypeRow kTypes[] = {
    {TA_Vuelos, "TRK", "Vuelos", {{AllTrackFilters}}},
    {TA_Recordings, "TRK", "Vuelos", {{ST_TRK}, {ST_IGC}, {ST_GPX_Track}}},
    // "Text Format Tracks"
    {TA_VuelosTexto, "", "", {{ST_TXT_Tracks}, {ST_CSV}, {All, ALWAYS, "{E24104}"}, {ST_Cualquiera}}},
    // "Maps"
    {TA_Mapas, "IMP", "Maps2", {{ST_IMP}, {ST_RMAP}, {ST_MPV, OPENING}, {ST_MPVF, OPENING}, {ST_HMAP, OPENING},
     {ST_MAP_Ozi, OPENING}, {ST_DBX, OPENING},
     {ST_GML, OPENING | PROTO}, {ST_KMZ_Perfil, OPENING}, {MapPlugIns, OPENING}, {PlugInVectorImport, OPENING},
     {PlugInRaster, SAVING | WRITABLE}, {ST_PNG, SAVING}, {ST_JPG, SAVING}, {ST_BMP, SAVING},
     {ST_MAP_Ozi, SAVING}, {DemFilters, OPENING}, {All, OPENING, "{K2}"}, {ST_OpenAir, OPENING}}},
    {TA_Imagenes, "", "", {{ST_BMP}, {ST_PNG}, {ST_JPG}, {PlugInRaster, WRITABLE}, {All, OPENING, "{K3}"}}},  // "Images"
    {TA_Balizas, "WPT", "Balizas", {{ST_WPT}, {ST_GPX_Balizas}, {ST_BWPT}, {ST_UPT},
     {ST_TXT_Balizas, OPENING}, {ST_LOC, OPENING}, {ST_KMZ_Balizas, OPENING}, {ST_SHP, SAVING},
     {ST_CSV_Track, SAVING}, {PlugInWpts},
     {All, OPENING, "Waypoints"}}},
    // "Routes"
    {TA_Rutas, "RTE", "Rutas", {{ST_RTE}, {ST_OLC_Ruta, OPENING | ULSEN}, {ST_TXT_Rutas, OPENING},
     {ST_GPX_Rutas}, {ST_RTE_Magellan, SAVING}, {All, OPENING, "{H20}"}}},
    {TA_Texto, "TXT", "", {{Literal, ALWAYS, "{G33}|*.txt"}}},  // "Text files (*.txt)"
    {TA_Iconos, "", "IconsPlay", {{ST_ICO}, {ST_BMP}, {All, ALWAYS, "Icon"}}},
    {TA_Iconos3D, "", "3D", {{ST_3DI}, {ST_3DS}, {All, ALWAYS, "{E24180}"}}},  // "3D Icons"
    {TA_Html, "html", "", {{Literal, ALWAYS, "{E15} (*.HTM,*.HTML,*.XHTML)|*.htm;*.html"}}},  // "Web pages"
    // "Workspaces"
    {TA_Perfiles, "CJT", "Perfiles", {{ST_CJT}, {ST_GPX_Perfil}, {ST_KMZ_Perfil}, {All, OPENING, "{H27}"}}},
    // "Elevation models"
    {TA_Relieves, "VDEM", "Maps2*", {{DemFilters}, {All, OPENING, "{M85}"}, {ST_TXT_Dem, OPENING},
     {ST_Cualquiera, OPENING}}},
    {TA_Relieve3DR, "", "Maps2*", {{ST_3DR}}},
    {TA_RelievesDEM, "VDEM", "Maps2*", {{ST_HDR}, {ST_VDEM}, {ST_RIMINI, OPENING}, {PlugInDEM, OPENING},
     {All, OPENING, "{M85}"}, {ST_TXT_Dem}}},  // "Elevation models"
    {TA_DibujosVectoriales, "DXF", "", {
     {Literal, ALWAYS, "Vector Pictures, (*.DXF, *.DWG, *.E00)|*.DXF;*.DWG;*.SHP"}}},
    // "Elevation models"
    {TA_RelievesCrear, "", "Maps2*", {{ST_HDR}, {ST_VDEM}, {All, OPENING, "{M85}"}}},
    {TA_RelievesImportar, "txt", "Maps2*", {
     // "Elevation data "
     {Literal, ALWAYS, "{M101}(*.txt ;*.dtm; *.fil; *.agr; *.asc)|*.fil;*.txt;*.dtm;*.agr;*.asc"},
     {Literal, PROTO, " HDR dems (*.HDR)|*.hdr"}}},
    {TA_MapasVectoriales, "MPV", "Maps2", {{ST_MPV}, {OnlyMpvf, SAVING}, {ST_SHP, SAVING}, {ST_IMP}}},
    {TA_NewVectorMap, "MPV", "Maps2", {{ST_MPV}}},
    {TA_HyperMaps, "HMAP", "Maps2", {{ST_HMAP}, {ST_IMP}}},
    {TA_FastVectorMaps, "MPVF", "Maps2", {{OnlyMpvf}}},
    {TA_CalibracionIMP, "IMP", "Maps2", {{Literal, ALWAYS, "{K2} (*.IMP)|*.imp"}}},  // "Maps"
    {TA_ImagenesCalibrar, "JPG", "Maps2", {{ST_JPG}, {ST_PNG}, {ST_BMP}, {ST_GIF}, {ST_RMAP_Imagen},
     {PlugInRaster}, {All, ALWAYS, "{K3}"}}},  // "Images"
    {TA_ImagenesImportar, "", "Maps2", {
     {ST_ImagesToImport}, {PlugInRaster}, {PlugInVectorImport}, {All, ALWAYS, "{K2}"}}},  // "Maps"
    {TA_MapasImportados, "MPV", "Maps2", {{ST_MPV}, {ST_IMP}}},
    // "Images"
    {TA_ImagenExportar, "PNG", "", {{ST_PNG}, {ST_JPG}, {ST_BMP}, {PlugInRaster, WRITABLE}, {ST_GIF, OPENING}, {All, OPENING, "{K3}"}}},
    {TA_MapasRaster, "", "Maps2", {{ST_RMAP}, {PlugInRaster, WRITABLE}, {ST_PNG}, {ST_JPG}}},
    {TA_MapasConvertir, "IMP", "Maps2", {{ST_IMP}, {ST_RMAP}, {ST_MAP_Ozi, OPENING},
     {ImageMapPlugIns, OPENING}, {All, OPENING, "{K2}"},  // "Maps"
     {PlugInRaster, SAVING | WRITABLE}, {ST_PNG, SAVING}, {ST_JPG, SAVING}, {ST_BMP, SAVING}}},
    {TA_RMAP, "", "", {{ST_RMAP}}},
    {TA_CSV, "", "", {{ST_CSV}}},
    {TA_Polares, "POL", "/polars", {{Literal, ALWAYS, "Polar (*.POL)|*.POL"}}},
    {TA_LibroVuelos, "MDB", "", {{Literal, ALWAYS, "{I164} (*.FLB o *.MDB)|*.FBK;*.MDB"},  // "Log book"
     {Literal, PROTO, "GPX Logbook|*.gpx"}}},
    {TA_OLC, "OLC", "", {{Literal, ALWAYS, "{I165}|*.OLC"}}},  // "Contest files (*.OLC)"
    {TA_Zip, "ZIP", "", {{Literal, ALWAYS, "ZIP Compressed file (*.ZIP)|*.ZIP"}}},
    // "Sounds (*.WAV)"
    {TA_SonidosAlarma, "WAV", "", {{Literal, ALWAYS, "{E125}|*.WAV"}}},
    {TA_Ejecutables, "EXE", "", {{Literal, ALWAYS, "Executable files (*.EXE)|*.EXE"}}},
    {TA_ZipTar, "ZIP", "", {{Literal, ALWAYS, "ZIP Compressed file (*.ZIP,*.TAR.GZ)|*.ZIP;*.TAR.GZ"}}},
    {TA_General, "", "Vuelos*;Maps2*", {{ST_Grupo_Mapas}, {ST_CJT}, {ST_GPX_Perfil}, {ST_KMZ_Perfil},
     {MapPlugIns}, {PlugInVectorImport}, {ST_HMAP}, {ST_Grupo_Vuelos}, {PlugInTrack}, {ST_Grupo_Balizas},
     {PlugInWpts}, {ST_LOC}, {ST_RTE}, {ST_Grupo_Relieves}, {PlugInDEM},
     {ST_VGS}, {ST_Imagenes}, {ST_Sonidos}, {ST_Videos}, {ST_Textos}, {ST_Html},
     {AllWithFolder, ALWAYS, "{E24126}"}}},  // "VarnoGPS Files"
    // "tracks"
    {TA_Pulsos, "", "Vuelos", {{ST_HRM}, {ST_PulseCSV}, {TrackFilters}, {All, ALWAYS, "{I0}"}}},
    {TA_Cualquiera, "", "", {{Literal, ALWAYS, "{E24119} (*.*)|*.*"}}},  // "All files"
    {TA_Descarga, "", "", {{Literal, ALWAYS, "{E24119} (*.*)|*.*"}}},  // "All files"
    {TA_Video, "", "", {{Literal, ALWAYS, "{E129}|*.AVI"}}},  // "Videos (*.AVI)"
    {TA_Sonidos, "", "/symbols/sounds;Vuelos*", {
     {Literal, ALWAYS, "{H278} (*.WAV;*.WMA;*.MP3)|*.WAV;*.WMA;*.MP3"}}},  // "Sounds"
    // "Text Format Waypoints"
    {TA_BalizasTexto, "", "", {{ST_TXT_Waypoints}, {ST_CSV}, {All, ALWAYS, "{E24114}"}, {ST_Cualquiera}}},
    {TA_Scripts, "", "/scripts", {{ST_VGS}}},
    {TA_Fotos, "PHOTO", "Fotos", {{ST_JPG}}},
    {TA_DBF, "", "", {{ST_DBF}}},
    {TA_Hipsometricos, "", "", {{ST_HIPCOLRS}}},
    {TA_Capas, "VLAY", "", {{ST_VLAY}, {ST_VLAYB, PROTO}}},
    {TA_RutasVuelos, "RTE", "Rutas", {{ST_RTE}, {ST_OLC_Ruta, OPENING | ULSEN}, {ST_TXT_Rutas, OPENING},
     {ST_GPX_Rutas}, {TrackFilters}, {All, ALWAYS, "{E24181}"}}},  // "Routes and tracks"
    {TA_Esquemas, "SCHEMA_TXT", "", {{ST_SCHEMA_TXT}}},
    {TA_Multimedia, "", "", {{ST_Imagenes}, {ST_Sonidos}, {ST_Videos}, {ST_Textos}, {ST_Html},
     {ST_Cualquiera}}},
    // "Workspaces"
    {TA_PerfilesGPX, "GPX", "Perfiles", {{ST_GPX_Perfil}, {ST_KMZ_Perfil}, {All, OPENING, "{H27}"}}},
    {TA_Creadores, "", "", {
     // "Map-making jobs"
     {Literal, NOT_PROTOTYPE, "{H415} (*.creator,*.creatorb,*.creatorx)|*.CREATOR;*.CREATORB;*.CREATORX"},
     // "Map-making jobs"
     {Literal, PROTO, "{H415} (*.creator,*.creatorb,*.creatorx,*.ta_creator,*.ta_creatorb,*.ta_creatore,"
      "*.nq_creator,*.nq_creatorb,*.cnig_creator,*.map_conversor,run.quality)|*.CREATOR;*.CREATORB;"
      "*.CREATORX;*.TA_CREATOR;*.TA_CREATORB;*.TA_CREATORE;*.NQ_CREATOR;*.NQ_CREATORB;*.CNIG_CREATOR;"
      "*.MAP_CONVERSOR;RUN.QUALITY"}}},
};
// clang-format on

// Shows `visit` each extension that tracks are opened from, or saved to, in capitals, until it answers false:
// the answer.
template <class Visit>
constexpr bool EveryTrackExtension(const Visit& visit, unsigned purpose = OPENING) {
    for (const Paso& step : kTrackSteps) {
        if (step.when & (OPENING | SAVING) & ~purpose) continue;
        for (const SubtypeRow& format : kSubtypes) {
            if (int(format.subtipo) != step.what) continue;
            for (std::string_view rest = format.extensiones; !rest.empty();) {
                const size_t end = std::min(rest.find(','), rest.size());
                if (!visit(rest.substr(0, end))) return false;
                rest.remove_prefix(std::min(end + 1, rest.size()));
            }
        }
    }
    return true;
}

// What would be missing in the dialogs without a word.
constexpr bool HasRow(const Paso& step) {
    return step.what < 0 ||
           std::ranges::find(kSubtypes, step.what, &SubtypeRow::subtipo) != std::end(kSubtypes);
}
constexpr bool IsOffered(const SubtypeRow& format) {
    const auto offers = [&](const Paso& step) { return step.what == format.subtipo; };
    return std::ranges::any_of(kTrackSteps, offers) || std::ranges::any_of(kDemSteps, offers) ||
           std::ranges::any_of(kTypes,
                               [&](const TypeRow& t) { return std::ranges::any_of(t.pasos, offers); });
}
static_assert(std::ranges::all_of(kTrackSteps, HasRow) && std::ranges::all_of(kDemSteps, HasRow) &&
                  std::ranges::all_of(kTypes,
                                      [](const TypeRow& t) { return std::ranges::all_of(t.pasos, HasRow); }),
              "A step offers a format that has no row in kSubtypes.");
static_assert(std::ranges::all_of(kSubtypes, IsOffered),
              "No dialog offers a format of kSubtypes: it needs a step, for tracks in kTrackSteps.");

}  // namespace file_types
