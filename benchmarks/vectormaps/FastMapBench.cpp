// Liechtenstein as a fast map, as it is opened, and with Mapnik: the same features in the same look. The
// argument is the scale, in metres a pixel. With PICTURES set to a folder, each leaves its picture there.
#include <benchmark/benchmark.h>
#include <geos_c.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "Mapnik.h"
#include "MapnikStyle.h"
#include "base/TMonitorProc.h"
#include "canvas/IDC_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "maps/element/TMapa.h"
#include "settings/TConfig.h"
#include "support/TestFolder.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/fast/MpvfFormat.h"
#include "vectormaps/fast/TMapaVectorialFast.h"
#include "vectormaps/writer/Conversion.h"

namespace {

using benchmark::State;

constexpr int kWidth = 1920, kHeight = 1080;
constexpr double kVaduzLongitude = 9.5215, kVaduzLatitude = 47.1392;
const std::string kExtract = BUILD_DATA "/../samples/liechtenstein-2013-08-03.osm.pbf";

// Error is taken by reference and read only here, so it holds what the calls in the first argument
// wrote to it.
void Check(bool ok, const DString& error) {
    if (!ok) throw std::runtime_error(error.c_str());
}

// The data shared by the benchmarks. The extract is read as OSM into source, source is written as
// town.mpvf, and that is read back into fast; the features of source also go out as shapefiles for
// Mapnik. So the three pictures come from the same features. The order in the constructor matters:
// folders are set before anything is read, and each step uses the files of the one before.
struct Town {
    Town() {
        DString error;
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, folder.Ruta().c_str(), folder.Ruta().c_str(), "",
                                   folder.Ruta().c_str());
        Check(TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error), error);
        FontRender.Init();
        ListaMapasPlugIn->Init("", "", error);
        const std::string osm = Path("town.osm"), icons = Path("icons");
        if (std::system(("osmium cat " + kExtract + " -o " + osm +
                         " && unzip -qo " BUILD_DATA "/symbols/poiicons.zip -d " + icons)
                            .c_str()))
            throw std::runtime_error("osmium or unzip failed");
        Check(source.Lee(osm.c_str(), error, nullptr) && source.Crea__TDib(error, false, nullptr, nullptr),
              error);
        // UTM 32N is the epsg:32632 that WriteStyle declares for its layers, so the shapefiles
        // have to be written in this projection.
        projection.Set_Proyeccion("UTM 32N");
        source.viewProjection = std::make_unique<TProyeccion>(projection);
        Check(source.GravateComo(Path("town.mpvf").c_str(), error, nullptr, nullptr), error);
        Check(fast.Lee(Path("town.mpvf").c_str(), error, nullptr) &&
                  fast.Crea__TDib(error, false, nullptr, nullptr),
              error);
        WriteShapes(Features(), projection, folder.Ruta());
    }
    std::string Path(const char* name) const { return folder.Ruta() + "/" + name; }
    TCjtoPolilineasCoords& Features() { return *source.vectorMap->GetPolilineas(); }

    static Town& Get() {
        // Built at the first call, and only once. It is never deleted, so none of its destructors
        // run while the program exits.
        static auto& town = *new Town;
        return town;
    }

    TestFolder folder;
    TMapa source, fast;
    TProyeccion projection;
};

// Empty when PICTURES isn't set, and then the callers save nothing. Otherwise the argument follows
// the name, as in fast5 for 5 metres a pixel, and the caller adds the extension.
std::string PictureFile(const char* name, const State& state) {
    const char* pictures = std::getenv("PICTURES");
    return pictures ? std::string(pictures) + "/" + name + std::to_string(state.range()) : "";
}

struct View {
    View(const TProyeccion& projection, double metresPerPixel) {
        dc.width = kWidth, dc.height = kHeight;
        dc.Set_Proyeccion(projection);
        MoveTo(kVaduzLongitude, kVaduzLatitude, metresPerPixel);
        picture.Crea(kWidth, kHeight);
    }
    // The members are destroyed after this body, so picture still exists when dc is closed.
    ~View() { dc.Cerrar(); }
    void MoveTo(double longitude, double latitude, double metresPerPixel) {
        TPuntoCoord place;
        place.SetDegrees(longitude, latitude);
        // The context takes pixels per metre, the inverse of the argument: 5 metres a pixel
        // becomes 0.2.
        dc.Posiciona_Centro_y_Escala(place, float(1 / metresPerPixel));
    }
    // The same picture serves for every call, so the labels and pixels of the last view are
    // cleared before the map is drawn.
    void Paint(TMapa& map) {
        dc.BeginPaint(picture);
        dc.RestoreAll();
        dc.ClearLabels();
        dc.Clear(TColoresIG::White);
        dc.CalculaZonaRect0();
        map.Pinta(dc, false, nullptr, nullptr);
        dc.EndPaint();
    }
    // The same view for Mapnik, as west, south, east and north in projected metres. At 5 metres a
    // pixel the reach is 4800 by 2700, so the box is 9600 by 5400 around the centre.
    static std::array<double, 4> Box(const TProyeccion& projection, double metresPerPixel) {
        TPuntoCoord vaduz;
        vaduz.SetDegrees(kVaduzLongitude, kVaduzLatitude);
        vector2D centre;
        projection.Coords_a_Proyeccion(vaduz, centre, -1);
        const vector2D reach = vector2D(kWidth, kHeight) * (metresPerPixel / 2);
        return {centre.x - reach.x, centre.y - reach.y, centre.x + reach.x, centre.y + reach.y};
    }

    IDC_VarnoGPS dc;
    TDibIGrasterizable picture;
};

// The pointer to a member picks which map of Town is painted, so one function serves for both. The
// first painting is outside the loop, to keep work done only once out of the time.
void Paint(State& state, TMapa Town::*map, const char* name) {
    Town& town = Town::Get();
    View view(town.projection, double(state.range()));
    view.Paint(town.*map);
    for (auto _ : state) view.Paint(town.*map);
    if (const std::string file = PictureFile(name, state); !file.empty())
        view.picture.SaveFile_BMP((file + ".bmp").c_str());
}

void PaintWithMapnik(State& state) {
    Town& town = Town::Get();
    // The style holds widths in pixels worked out for one scale, so it is written anew for each
    // argument.
    MapnikMap map(WriteStyle(town.Features(), double(state.range()), town.folder.Ruta()), kWidth, kHeight);
    const std::array box = View::Box(town.projection, double(state.range()));
    map.Paint(box);
    for (auto _ : state) map.Paint(box);
    if (const std::string file = PictureFile("mapnik", state); !file.empty()) map.Save(file + ".png");
}

// ---- The extract 100 times side by side

struct Country {
    Country() {
        // Coordinates are integers with 2^31 units to 360 degrees, about 5,965,232 a degree.
        // Copies lie in rows of ten: number 37 moves 7 * 0.25 = 1.75 degrees east and 3 * 0.35 =
        // 1.05 north, and number 0 stays in place.
        constexpr double kUnitsPerDegree = double(1u << 31) / 360, kEast = 0.25, kNorth = 0.35;
        const TCjtoPolilineasCoords& town = Town::Get().Features();
        for (int copy = 0; copy < kCopies; copy++) {
            // Only the features just appended are moved; those before this index already have
            // their places.
            const int first = features.features.Numero();
            features.features.Append(town);
            for (int i = first; i < features.features.Numero(); i++)
                for (TPuntoCoord& p : features.features[i].Vertices())
                    p.lon += int(copy % 10 * kEast * kUnitsPerDegree),
                        p.lat += int(copy / 10 * kNorth * kUnitsPerDegree);
        }
        // Comes after the loop, so that it works on the vertices in their final places.
        features.Crea_Rects(nullptr);
    }
    void Convert() {
        DString error;
        TParamsCreateVect params;
        params.version = Get_version_mapa_vect_fast();
        Check(Crea_Vectorial_Fast(features, File(), Town::Get().projection, params, {}, error, nullptr),
              error);
    }
    // Static, so that the file can be looked for without building the hundred copies in memory.
    static TStringNomFitx File() { return Town::Get().Path("country.mpvf").c_str(); }
    static Country& Get() {
        static auto& country = *new Country;
        return country;
    }

    static constexpr int kCopies = 100;
    TMapaVectorial features{nullptr};
};

void ConvertCountry(State& state) {
    Country& country = Country::Get();
    for (auto _ : state) country.Convert();
    state.counters["MB"] = double(std::filesystem::file_size(country.File().c_str())) / 1e6;
}
// Process time counts the work of all threads, not just of the one that runs the loop. One
// iteration is enough for so long a job.
BENCHMARK(ConvertCountry)
    ->Iterations(1)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

void OpenCountryAndPaint(State& state) {
    // When this benchmark is run without ConvertCountry the file isn't there yet, and it is made
    // here, outside the timed loop.
    if (!std::filesystem::exists(Country::File().c_str())) Country::Get().Convert();
    for (auto _ : state) {
        // A new map each time, so opening is part of what is timed.
        TMapa map;
        DString error;
        Check(map.Lee(Country::File(), error, nullptr) && map.Crea__TDib(error, false, nullptr, nullptr),
              error);
        View view(Town::Get().projection, 5);
        view.Paint(map);
    }
}
BENCHMARK(OpenCountryAndPaint)->Unit(benchmark::kMillisecond);

void OpenCountryAndPaintWithMapnik(State& state) {
    const std::string folder = Town::Get().Path("country");
    std::filesystem::create_directories(folder);
    // WriteStyle looks for icons in a folder of that name beside the shapefiles, and leaves out
    // symbols whose file it doesn't find.
    std::filesystem::create_directory_symlink(Town::Get().Path("icons"), folder + "/icons");
    WriteShapes(Country::Get().features.features, Town::Get().projection, folder);
    const std::string style = WriteStyle(Country::Get().features.features, 5, folder);
    for (auto _ : state) MapnikMap(style, kWidth, kHeight).Paint(View::Box(Town::Get().projection, 5));
}
// The fixed count also makes the library enter the function once. To search for a count it would
// enter it again, and creating the link a second time would throw.
BENCHMARK(OpenCountryAndPaintWithMapnik)->Iterations(3)->Unit(benchmark::kMillisecond);

// The second number in statm is the resident memory in pages, so it is multiplied by the page size
// to get bytes.
size_t UsedMemory() {
    size_t pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return resident * size_t(getpagesize());
}

// A view after the other over all of it.
void PanOverCountry(State& state) {
    if (!std::filesystem::exists(Country::File().c_str())) Country::Get().Convert();
    TMapa map;
    DString error;
    Check(map.Lee(Country::File(), error, nullptr) && map.Crea__TDib(error, false, nullptr, nullptr), error);
    View view(Town::Get().projection, 5);
    view.Paint(map);
    // Taken after the first picture, so that what opening needs isn't counted as growth.
    const size_t before = UsedMemory();
    int views = 0;
    // 24 longitudes by 77 latitudes make 1848 views. The steps are about 8 and 5 km, a little less
    // than the 9.6 by 5.4 km of a view, so neighbours overlap and no strip is left out.
    for (auto _ : state)
        for (double longitude = 9.45; longitude < 12; longitude += 0.11)
            for (double latitude = 47.05; latitude < 50.5; latitude += 0.045)
                view.MoveTo(longitude, latitude, 5), view.Paint(map), views++;
    // Converted before subtracting, since size_t would wrap round if memory had shrunk.
    state.counters["MB grown"] = (double(UsedMemory()) - double(before)) / 1e6;
    state.counters["views"] = views;
}
BENCHMARK(PanOverCountry)->Iterations(1)->Unit(benchmark::kMillisecond);

// ---- The nearest road to 100,000 places

TPuntoCoord SomePlace(std::mt19937& random) {
    // Between 9.48 and 9.63 degrees east and 47.06 and 47.26 north, in 10,000 steps each way.
    TPuntoCoord place;
    place.SetDegrees(9.48 + double(random() % 10000) * 1.5e-5, 47.06 + double(random() % 10000) * 2e-5);
    return place;
}

void NearestRoad(State& state) {
    auto& map = dynamic_cast<TMapaVectorialFast&>(*Town::Get().fast.vectorMap);
    // The generator keeps its default seed, so every run asks for the same places, and
    // NearestRoadWithGeos draws from the same sequence.
    std::mt19937 random;
    int found = 0;
    for (auto _ : state)
        for (int i = 0; i < 100'000; i++) {
            TMapaVectorialFast::RoadHit hit;
            found += map.NearestRoad(SomePlace(random), 500, -1, hit);
        }
    state.counters["found"] = found;
}
BENCHMARK(NearestRoad)->Iterations(1)->Unit(benchmark::kMillisecond);

void NearestRoadWithGeos(State& state) {
    initGEOS(nullptr, nullptr);
    Town& town = Town::Get();
    const auto layers = town.Features().capas.ById();
    GEOSSTRtree* tree = GEOSSTRtree_create(10);
    for (const TPolilineaCoords& feature : town.Features().lineas) {
        // Kept are lines of layers with a road class. A line string needs two points, so shorter
        // features are passed over too.
        const auto layer = layers.find(feature.capa_id);
        if (layer == layers.end() || !layer->second->clase_ruta || feature.IsArea() ||
            feature.Vertices().size() < 2)
            continue;
        std::vector<vector2D> places(feature.Vertices().size());
        town.projection.Coords_a_Proyeccion(feature.Vertices(), places, -1);
        // GEOS reads the buffer as x, y, x, y, so vector2D has to stay two doubles and nothing
        // more.
        GEOSGeometry* line = GEOSGeom_createLineString(
            GEOSCoordSeq_copyFromBuffer(&places[0].x, unsigned(places.size()), 0, 0));
        // The line is given both as the geometry to index and as the item, because the nearest
        // search measures distances to the items themselves.
        GEOSSTRtree_insert(tree, line, line);
    }
    std::mt19937 random;
    const auto nearest = [&] {
        vector2D p;
        town.projection.Coords_a_Proyeccion(SomePlace(random), p, -1);
        GEOSGeometry* point = GEOSGeom_createPointFromXY(p.x, p.y);
        benchmark::DoNotOptimize(GEOSSTRtree_nearest(tree, point));
        // Only the point is freed. The result of the search is one of the lines in the tree, which
        // later searches need.
        GEOSGeom_destroy(point);
    };
    // GEOS builds the tree at the first search, so one is made before the timing. It uses up the
    // first place of the sequence.
    nearest();
    for (auto _ : state)
        for (int i = 0; i < 100'000; i++) nearest();
}
BENCHMARK(NearestRoadWithGeos)->Iterations(1)->Unit(benchmark::kMillisecond);

// ---- A picture of Vaduz

#define SCALES Arg(1)->Arg(5)->Arg(30)->Unit(benchmark::kMillisecond)
BENCHMARK_CAPTURE(Paint, fast, &Town::fast, "fast")->SCALES;
BENCHMARK_CAPTURE(Paint, unconverted, &Town::source, "source")->SCALES;
BENCHMARK(PaintWithMapnik)->SCALES;

}  // namespace
