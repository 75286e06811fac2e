/*
 * Feeds one input at a time to the readers of maps, indexes, elevation grids, road networks,
 * addresses, zones and projections. Most functions open the input and stop at a reported error;
 * several then use what was read, with fixed places and small limits, so that wrong offsets or
 * counts come to light without long runs. Where a reader needs companion files, PutBeside creates
 * them in the input's folder first. MapReaders ties each function to its name and file name, and
 * templates make several readers out of one body.
 */
#include <filesystem>
#include <fstream>

#include "base/TMonitorProc.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/grid/Tdem.h"
#include "dem3d/gridfiles/Dem9.h"
#include "dem3d/gridfiles/PointList.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "files/io/ByteReader.h"
#include "files/io/TFicheroThreaded.h"
#include "files/io/TFicheroZKVdatos.h"
#include "formats/zones/ZoneFiles.h"
#include "fuzz/Readers.h"
#include "geo/datums/TDatumFileNTV2.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/TProyeccion.h"
#include "geocoding/TGeoCode.h"
#include "geocoding/index/TIndiceGeoCodesMPVF.h"
#include "geocoding/sources/TMpReader.h"
#include "mapimport/JobSettings.h"
#include "mapimport/sheets/DgnReader.h"
#include "mapindex/index/IndexContents.h"
#include "maps/element/TMapa.h"
#include "maps/tilesets/TRasterFileTilesMultLayer.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "routing/network/TNodoMapa3.h"
#include "routing/network/TRedesMapa.h"
#include "vectormaps/cell/TDibVect.h"
#include "vectormaps/fast/TMapaVectorialFast.h"

namespace {

constexpr int kReadBinary = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;

void OpenMapFile(const Input& in) {
    DString error;
    TMapa().LeeEx(in.file, error, nullptr, true, nullptr);
}

void OpenVectorMap(const Input& in) {
    TMonitorProc monitor;
    TMapa().LeeTot(in.file, &monitor);
}

void OpenRasterMap(const Input& in) {
    TDibIGformat image;
    DString error;
    if (!image.Lee(in.file, error)) return;
    constexpr int kSide = 300;
    // At most 300 by 300 pixels from the corner. The height may be negative, hence abs: 1000 by
    // -200 gives 300 by 200. The target has the same size, so nothing is scaled.
    TRectIG source(0, 0, std::min(image.Width(), kSide), std::min(std::abs(image.Height()), kSide));
    TRectIG target = source;
    TDibIGformat pixels;
    TParamsSubTDib params;
    params.dib = &pixels;
    // Asks for a plain copy without further threads.
    params.multithread = params.usar_madre = false;
    image.Genera_SubTdib2(target, source, params);
}

void ReadIndexRecord(const Input& in) {
    TFicheroZKVdatos file(kReadBinary, in.bytes.data(), int(in.bytes.size()));
    DString error;
    TMapa().Lee_IMP_Binario(file, error);
}

void OpenIndex(const Input& in) {
    IndexContents contents;
    DString error;
    Abre_Fichero_Indice(in.file, contents, error);
}

void OpenTileSet(const Input& in) {
    TRasterFileTilesMultLayer tiles;
    DString error;
    tiles.Abre(in.file, error);
}

void OpenFastMap(const Input& in) {
    TMapaVectorialFast map(nullptr);
    TPolilineaCoords border;
    DString error;
    map.Lee_Cabecera(in.file, error, nullptr, border, false);
}

// Version and mode are template arguments, so each combination is a function of its own that fits
// into the table.
template <int Version, int Mode>
void ReadCell(const Input& in) {
    TDibVect cell;
    if (!cell.Lee(ByteReader(in.bytes), {Mode, Version})) return;
    for (const TPolilineaFast& feature : cell.features) {
        // Each feature's points must lie inside cell.points: one that starts at 8 with 3 points
        // needs at least 11. A cell that Lee accepts in spite of this ends the process, so the
        // fuzzer reports it. The check stands before the feature is used.
        if (feature.firstPoint + feature.NumPunts > std::ssize(cell.points)) std::abort();
        cell.NombrePolilinea(feature);
    }
}

void ReadNetworks(const Input& in) {
    TFicheroThreaded file;
    TMonitorProc monitor;
    DString error;
    TRedesMapa networks;
    if (!file.Abre(in.file, kReadBinary) || !networks.Lee_Fitx(file, true, 0, &monitor, error)) return;
    constexpr int kMost = 300;
    TRedMapa& network = networks.GetRed(false);
    TNodoMapa3 node;
    // Only the first 300 nodes are visited, so a large network doesn't hold up the run.
    for (int i = 0; i < std::min(network.NodeCount(), kMost); i++) {
        try {
            // GetNodo3 returns the number of links, which are visited from last to first: 3 gives
            // 2, 1, 0, and none gives no round. The try is inside the outer loop, so a damaged
            // cell costs only its own node.
            for (int link = network.GetNodo3(i, node) - 1; link >= 0; link--)
                network.vecinos_signpost(i, link);
        } catch (const TXErrorRouting&) {  // of a damaged cell
        }
    }
}

void ReadAddresses(const Input& in) {
    TIndiceGeoCodesMPVF index(nullptr, 0, "a.mpvf");
    TFicheroThreaded file;
    DString error;
    // The index is read from the fifth byte on, while the size passed is that of the whole input.
    if (!file.Abre(in.file, kReadBinary) || !file.Skip(4) ||
        !index.Lee_Fitx(file, std::ssize(in.bytes), error))
        return;
    const TPuntoCoord place(TPuntoGrados(3.105, 42.105));
    // Three kinds of search on one index: by city alone, by city with street and number, and by
    // postcode with street. Each starts with a fresh query and an empty result list.
    for (const char* params : {"city=p", "city=escala;street=a;streetnum=3", "postcode=17130;street=m"}) {
        TGeoCode query;
        query.Lee_StrParams(params);
        VectorP<TGeoCode> results;
        DString next;
        index.Geocode_a_Coords(query, results, SEARCH_Positions, 20, next, place);
    }
    TGeoCode address;
    // The opposite direction, from a place to an address; it is tried whatever the searches found.
    index.IdTramo_a_Geocode(place, 1, 0.5, address);
}

void OpenGrid(const Input& in) {
    Tdem grid;
    DString error;
    if (grid.LeeEx(in.file, error, nullptr, false, "/nofilter"))
        grid.Calcula_Altura_Proy({2.05, 41.05}, ALT_Bilinear, 0);
}

// A file that the reader looks for in the same folder.
void PutBeside(const Input& in, const char* name, std::string_view bytes) {
    // For an input a.hdr in some folder, the name a.prj gives a.prj in that folder. A file that is
    // already there is kept, so later inputs in the same folder don't write it again.
    const std::filesystem::path file = std::filesystem::path(in.file.c_str()).replace_filename(name);
    if (!exists(file)) std::ofstream(file, std::ios::binary) << bytes;
}

void OpenHeader(const Input& in) {
    PutBeside(in, "a.prj", "Projection GEOGRAPHIC\nUnits DD\nDatum WGS84\nParameters\n");
    // Zeros for 101 by 101 floats, or 40804 bytes. With the projection above, a header that
    // describes such a grid can be read through to its data.
    PutBeside(in, "a.bil", std::string(101 * 101 * sizeof(float), '\0'));
    OpenGrid(in);
}

void ImportGrid(const Input& in) {
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    const int datum = 0;
    bool needsProjection;
    DString error;
    Tdem().Importa_DEM(in.file, needsProjection, error, &degrees, &datum, nullptr);
}

void ReadPoints(const Input& in) {
    Tdem grid;
    DString error;
    // The points are read from the file named here, so it is set before PointList is built on the
    // grid.
    grid.nombre = in.file;
    PointList points(grid, nullptr);
    // Read follows only if Measure succeeds. Projection and datum are set in between, on the same
    // grid that points refers to.
    if (!points.Measure(error)) return;
    grid.projection.Set_Proyeccion("UTM 31N");
    grid.datum = 0;
    points.Read(error);
}

void UnpackTile(const Input& in) {
    // Room for 4096 heights. The decoder gets only a pointer to it, so it must keep to the 64 by
    // 64 given, whatever the input says.
    std::vector<int16_t> heights(64 * 64);
    DecodificaDEM9({reinterpret_cast<const uint8_t*>(in.bytes.data()), in.bytes.size()}, 64, 64, 64,
                   heights.data());
}

// The reader is a template argument, so it must accept exactly the arguments passed below.
template <auto Read>
void OpenZone(const Input& in) {
    TCjtoPolilineasCoords features;
    ZoneHeader header;
    DString error;
    Read(features, header, in.file, error, false, nullptr);
}

void OpenLayers(const Input& in) {
    TCjtoPolilineasCoords owner;
    DString error;
    // The layers are read as a member of a set, which has to exist around them.
    owner.capas.Lee(in.file, error, nullptr);
}

void ReadFeature(const Input& in) {
    constexpr int kVersion = 31;
    TFicheroZKVdatos file(kReadBinary, in.bytes.data(), int(in.bytes.size()));
    // The feature lives only within this statement, and its area is worked out only if it was
    // read.
    if (TPolilineaCoords feature; feature.Lee_Fitx_Polig(file, PROY_LatLon, kVersion)) feature.Area();
}

void OpenDgn(const Input& in) {
    TCjtoPolilineasCoords features;
    TProyeccion utm;
    TMonitorProc monitor;
    utm.Set_Proyeccion("UTM 30N");
    try {
        ReadDgn(in.file, utm, 0, features, monitor);
    } catch (const std::runtime_error&) {
    }
}

void OpenAreasOfMp(const Input& in) {
    try {
        TMonitorProc monitor;
        std::vector<TMpReader::Area> areas;
        // The constructor stands inside the try as well, so a runtime_error from opening is
        // handled like one from reading.
        TMpReader(in.file, 0, monitor).GetAdminAreas(areas);
    } catch (const std::runtime_error&) {
    }
}

void OpenJob(const Input& in) {
    // Fixed version data for LeeVersionIni, so that the input, the job file itself, is what
    // varies. The three steps run in order, and an exception in one skips the rest.
    PutBeside(in, "version.ini", "serieId=1\nnombre_fecha=ed1\nversion_mpvf=26\nmaps_path=sources\n");
    try {
        JobSettings job(in.file);
        job.LeeVersionIni();
        job.LeeConfigData();
        job.LeeMapConfig();
    } catch (const std::runtime_error&) {
    }
}

void OpenProjection(const Input& in) {
    int datum = 0;
    DString error;
    TProyeccion().Lee_PRJ(in.file, error, datum);
}

void OpenProjectionDefinition(const Input& in) {
    DString error;
    TDatosProyeccion().Lee(in.file, error);
}

void OpenDatumGrid(const Input& in) {
    TDatumFileNTV2 grid;
    DString error;
    double longitude = -3, latitude = 41;
    // One fixed point is converted, and only with a grid that was read.
    if (grid.Lee(in.file, error)) grid.Convert(longitude, latitude, true);
}

}  // namespace

// Names that share a function feed it under different file names, as imp, map and hmap do, or with
// another cell version. A null file name marks the readers that use only the bytes; addresses uses
// both the file and the byte count.
std::vector<Reader> MapReaders() {
    return {
        {"imp", "a.imp", OpenMapFile},
        {"map", "a.map", OpenMapFile},
        {"hmap", "a.hmap", OpenMapFile},
        {"rmap", "a.rmap", OpenRasterMap},
        {"mpv", "a.mpv", OpenVectorMap},
        {"mpvf", "a.mpvf", OpenFastMap},
        {"cell", nullptr, ReadCell<15, CellFormat::Plain>},
        {"cell10", nullptr, ReadCell<10, CellFormat::Plain>},
        {"cell13", nullptr, ReadCell<13, CellFormat::Plain>},
        {"network", "a.net", ReadNetworks},
        {"addresses", "a.idx", ReadAddresses},
        {"map-record", nullptr, ReadIndexRecord},
        {"map-index", "indexmap.dat", OpenIndex},
        {"tileset", "a.xml", OpenTileSet},
        {"vdem", "a.vdem", OpenGrid},
        {"hdr", "a.hdr", OpenHeader},
        {"rimini", "a.dat", OpenGrid},
        {"asc", "a.asc", ImportGrid},
        {"points", "a.txt", ReadPoints},
        {"dem9", nullptr, UnpackTile},
        {"openair", "a.txt", OpenZone<&Lee_OpenAir>},
        {"dbx", "a.dbx", OpenZone<&Lee_DBX>},
        {"gml", "a.gml", OpenZone<&Lee_GML>},
        {"vlay", "a.vlay", OpenLayers},
        {"vlayb", "a.vlayb", OpenLayers},
        {"feature", nullptr, ReadFeature},
        {"dgn", "a.dgn", OpenDgn},
        {"mp-areas", "a.mp", OpenAreasOfMp},
        {"job", "a.creator", OpenJob},
        {"prj", "a.prj", OpenProjection},
        {"projection", "a.txt", OpenProjectionDefinition},
        {"ntv2", "a.gsb", OpenDatumGrid},
    };
}
