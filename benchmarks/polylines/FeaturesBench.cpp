// Sets of up to a million streets, painted, picked, edited and merged; beside cairo, GEOS and GDAL.
#include <benchmark/benchmark.h>
#include <cairo.h>
#include <geos_c.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "base/TMonitorProc.h"
#include "canvas/IDC_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "polylines/convert/Contours.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "polylines/set/TFuncDivisibleParams.h"

namespace {

using benchmark::State;
using Points = std::vector<vector2D>;

// kMillion serves both as an Arg and as the fixed size of the GEOS and cairo loops. Its square
// root is the whole number 1000, so Street lays out a full square of rows.
constexpr int kMillion = 1'000'000, kWidth = 1920, kHeight = 1080;
constexpr double kBlock = 100;  // metres
// Eastings and northings in metres. An easting of 500,000 lies on the central meridian of a UTM
// zone, so the town spreads evenly to both sides of it.
const vector2D Centre(500000, 4540000);

// The static's initialiser runs once, at the first call, so whichever benchmark comes first pays
// for the set-up, outside its timed loop. GEOS is started here too. That is why functions that
// need no projection still call Utm() and drop the result: no GEOS call may come before it.
const TProyeccion& Utm() {
    static const TProyeccion kUtm = [] {
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, "", "", "", "");
        DString error;
        Datums->Lee(error), TIdiomaDef::Init2(0, error), ListaProyecciones->Init(error);
        initGEOS(nullptr, nullptr);
        TProyeccion p;
        p.Set_Proyeccion("UTM 31N");
        return p;
    }();
    return kUtm;
}

TPuntoCoord PlaceOf(const vector2D& p) {
    TPuntoCoord place;
    Utm().Proyeccion_a_Coords(p, place, -1);
    return place;
}

// Rows of streets, each going on from the one before.
Points Street(int i, int count) {
    // A town of 1,000,000 has 1000 rows of 1000 streets, and street 0 starts 500 blocks, or 50 km,
    // west and south of Centre. A street ends at start + (100, 0), which is exactly where the next
    // in its row starts. All these are whole metres, so the two ends are equal to the last bit and
    // a merge can join them. The last street of a row does not touch the next row.
    const int side = int(std::sqrt(count));
    const vector2D start = Centre + vector2D(i % side - side / 2, i / side - side / 2) * kBlock;
    return {start, start + vector2D(30, 20), start + vector2D(70, -15), start + vector2D(kBlock, 0)};
}

void AddLine(TCjtoPolilineasCoords& set, const Points& points) {
    TPolilineaCoords& line = set.NewFeature();
    for (const vector2D& p : points) line.AddVertex(PlaceOf(p));
}

std::unique_ptr<TCjtoPolilineasCoords> Town(int count) {
    // Called for its set-up, so that this is done before the set is constructed and not at the
    // first PlaceOf.
    Utm();
    auto set = std::make_unique<TCjtoPolilineasCoords>();
    for (int i = 0; i < count; i++) AddLine(*set, Street(i, count));
    // Has to follow the loop, so that it sees the lines just added.
    set->Crea_Rects();
    return set;
}

// Reads the points as one flat run of doubles, x then y, so vector2D must hold just these two, and
// points must not be empty. The buffer is copied; the line string then owns the sequence, and the
// caller owns the line string.
GEOSGeometry* GeosLine(const Points& points) {
    return GEOSGeom_createLineString(
        GEOSCoordSeq_copyFromBuffer(&points[0].x, unsigned(points.size()), 0, 0));
}

GEOSGeometry* GeosTown() {
    Utm();
    std::vector<GEOSGeometry*> lines;
    for (int i = 0; i < kMillion; i++) lines.push_back(GeosLine(Street(i, kMillion)));
    // The collection takes over the million lines, though not the array of pointers, so one
    // GEOSGeom_destroy on the result frees them all.
    return GEOSGeom_createCollection(GEOS_MULTILINESTRING, lines.data(), kMillion);
}

// Gives a point beside a street chosen at random: (9, 3) from its second vertex, which is about 8
// m off the segment that follows. The generator has its default seed, so a run of the program
// repeats the same places, but it is shared, so each benchmark goes on where the last one stopped.
vector2D Somewhere(int count) {
    static std::mt19937 random;
    return Street(int(random() % count), count)[1] + vector2D(9, 3);
}

// ---- Painting

void Paint(State& state, double scale) {
    const auto town = Town(int(state.range(0)));
    IDC_VarnoGPS view;
    view.width = kWidth, view.height = kHeight;
    view.Set_Proyeccion(Utm());
    TDibIGrasterizable picture;
    picture.Crea(kWidth, kHeight);
    int step = 0;
    const auto paint = [&] {
        // Moves the centre 10 m east at each picture and jumps back after 200, so it stays within
        // 1990 m of the start. Even the town of 10,000 streets, 10 km wide, fills the picture all
        // the way.
        view.Posiciona_Centro_y_Escala(PlaceOf(Centre + vector2D(step++ % 200 * 10, 0)), float(scale));
        view.BeginPaint(picture);
        view.RestoreAll();
        view.Clear(TColoresIG::White);
        town->Pinta(view);
        view.EndPaint();
    };
    // One picture before the clock starts keeps the work of a first painting out of the figures.
    paint();
    for (auto _ : state) paint();
    view.Cerrar();
}
// Pixels a metre: the town's 100 km come to 950 pixels, which fit in the height of 1080.
constexpr double kWholeTown = 0.0095;
BENCHMARK_CAPTURE(Paint, streets, 1.0)
    ->Arg(10000)
    ->Arg(kMillion)
    ->Iterations(200)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Paint, all, kWholeTown)->Arg(kMillion)->Iterations(3)->Unit(benchmark::kMillisecond);

// Draws straight from metres, with no projection, but making each street's points is within the
// time. Stroking clears the path, so the first cairo_line_to of the next street finds no current
// point and acts as a move; streets are not joined to each other. The y is subtracted because
// image rows count downwards.
void PaintAllWithCairo(State& state) {
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, kWidth, kHeight);
    cairo_t* cairo = cairo_create(surface);
    cairo_set_line_width(cairo, 1);
    for (auto _ : state)
        for (int i = 0; i < kMillion; i++) {
            for (const vector2D& p : Street(i, kMillion))
                cairo_line_to(cairo, kWidth / 2 + (p.x - Centre.x) * kWholeTown,
                              kHeight / 2 - (p.y - Centre.y) * kWholeTown);
            cairo_stroke(cairo);
        }
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
}
BENCHMARK(PaintAllWithCairo)->Iterations(1)->Unit(benchmark::kMillisecond);

// ---- The mouse

void Pick(State& state) {
    const auto town = Town(int(state.range(0)));
    // Both preparations stand before the loop so that the first pick doesn't carry them. The
    // projection handle is the one that each search is given below.
    town->Calcula_Puntos_Proy(Utm().GetHandle());
    town->lineas.PrepareEdits();
    for (auto _ : state) {
        TDatosBuscarPunto search;
        search.proyeccion = Utm().GetHandle();
        benchmark::DoNotOptimize(town->Localiza_Polilinea(PlaceOf(Somewhere(town->Numero())), search, -1, 1));
    }
}
BENCHMARK(Pick)->Arg(10000)->Arg(kMillion)->Iterations(50000)->Unit(benchmark::kMicrosecond);

void PickWithGeos(State& state) {
    GEOSGeometry* town = GeosTown();
    GEOSSTRtree* tree = GEOSSTRtree_create(10);
    // The item stored for each box is the geometry itself, because GEOSSTRtree_nearest measures
    // distances to the items and needs them to be geometries. The tree only points to them, so it
    // is destroyed before the town.
    for (int i = 0; i < kMillion; i++)
        GEOSSTRtree_insert(tree, GEOSGetGeometryN(town, i),
                           const_cast<GEOSGeometry*>(GEOSGetGeometryN(town, i)));
    const auto pick = [&] {
        const vector2D p = Somewhere(kMillion);
        GEOSGeometry* point = GEOSGeom_createPointFromXY(p.x, p.y);
        benchmark::DoNotOptimize(GEOSSTRtree_nearest(tree, point));
        GEOSGeom_destroy(point);
    };
    // GEOS builds the tree at the first query, so one pick is made before the clock starts.
    // Nothing may be inserted after it.
    pick();
    for (auto _ : state) pick();
    GEOSSTRtree_destroy(tree);
    GEOSGeom_destroy(town);
}
BENCHMARK(PickWithGeos)->Iterations(50000)->Unit(benchmark::kMicrosecond);

// The set grows by a line at each turn: 2000 turns take a town of 10,000 to 12,000. Places are
// drawn from count, the streets laid at the start, and not from the growing number.
void AddLineAndMoveVertex(State& state) {
    const int count = int(state.range(0));
    const auto town = Town(count);
    town->lineas.PrepareEdits();
    for (auto _ : state) {
        const vector2D p = Somewhere(count);
        // On the heap because the line must outlive this turn: it is handed to the set and then
        // changed through the same pointer.
        auto* line = new TPolilineaCoords;
        line->AddVertex(PlaceOf(p)), line->AddVertex(PlaceOf(p + vector2D(9, 9)));
        town->Anyade(*line);
        TPuntoCoord moved = PlaceOf(p + vector2D(40, 40));
        line->Desplaza_a(moved, 1, DESPL_Normal);
    }
}
BENCHMARK(AddLineAndMoveVertex)->Arg(10000)->Arg(kMillion)->Iterations(2000)->Unit(benchmark::kMicrosecond);

// ---- Whole lines and sets

Points Coast() {
    // A random walk of a million points with a drift of 0.1 m east a step, so some 100 km long
    // with a sideways spread of about 5 km. The generator is local and has its default seed, so
    // both simplifiers get the same line.
    std::mt19937 random;
    std::normal_distribution<double> step(0, 5);
    Points points{Centre};
    for (int i = 1; i < kMillion; i++)
        points.push_back(points.back() + vector2D(step(random) + 0.1, step(random)));
    return points;
}

void Simplify(State& state) {
    Utm();
    TCjtoPolilineasCoords set;
    AddLine(set, Coast());
    // The line is reduced in place, so a second turn would start from one already thinned. The
    // benchmark is therefore held to one iteration.
    for (auto _ : state) set[0].Reduccion_Douglas_Peucker(Utm(), 20, 0);
}
BENCHMARK(Simplify)->Iterations(1)->Unit(benchmark::kMillisecond);

void SimplifyWithGeos(State& state) {
    Utm();
    GEOSGeometry* line = GeosLine(Coast());
    // GEOS leaves its input as it was and returns a new geometry, whose release is part of the
    // time.
    for (auto _ : state) GEOSGeom_destroy(GEOSSimplify(line, 20));
    GEOSGeom_destroy(line);
}
BENCHMARK(SimplifyWithGeos)->Iterations(1)->Unit(benchmark::kMillisecond);

// Changes the town itself, hence a single iteration. The counter shows the lines left: with each
// row of 1000 streets joined end to end, 1000 would remain.
void Merge(State& state, bool byCells) {
    const auto town = Town(kMillion);
    TMonitorProc monitor;
    TFuncDivisibleParams params;
    for (auto _ : state)
        byCells ? town->Divide_y_Venceras(TCjtoPolilineasCoords::Fusiona_Lineas_Seguidas, params, monitor, "")
                : town->Fusiona_Lineas_Seguidas(monitor, params);
    state.counters["lines"] = town->Numero();
}
BENCHMARK_CAPTURE(Merge, whole, false)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Merge, cells, true)->Iterations(1)->Unit(benchmark::kMillisecond);

void MergeWithGeos(State& state) {
    GEOSGeometry* town = GeosTown();
    for (auto _ : state) GEOSGeom_destroy(GEOSLineMerge(town));
    GEOSGeom_destroy(town);
}
BENCHMARK(MergeWithGeos)->Iterations(1)->Unit(benchmark::kMillisecond);

// ---- Contours

constexpr int kNodes = 3601;

// Nearly 13 million heights, row after row, which the readers below count on. They lie between 360
// and 1640 m, so an interval of 10 m gives some 128 levels.
std::vector<float> Mountains() {
    std::vector<float> heights;
    for (int y = 0; y < kNodes; y++)
        for (int x = 0; x < kNodes; x++)
            heights.push_back(float(1000 + 600 * std::sin(x / 210.0) * std::cos(y / 170.0) +
                                    40 * std::sin(x / 13.0 + y / 19.0)));
    return heights;
}

void Contours(State& state) {
    const std::vector<float> heights = Mountains();
    // The first function copies out one row, and holds heights by reference, so the vector must
    // outlive the grid. The second places a node 30 m from its neighbours, with rows going south:
    // the last node is 108 km east and south of Centre.
    const HeightGrid grid{
        kNodes, kNodes,
        [&](int row, std::span<float> out) { std::copy_n(&heights[row * kNodes], kNodes, out.begin()); },
        [](double column, double row) { return Centre + vector2D(column, -row) * 30; }};
    Utm();
    TCjtoPolilineasCoords set;
    TMonitorProc monitor;
    DString error;
    for (auto _ : state) AddContours(grid, Utm(), 10, set, error, monitor);
}
// Process CPU time also counts the work of threads other than the one that runs the loop.
BENCHMARK(Contours)->Iterations(1)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void ContoursWithGdal(State& state) {  // another process: see the time, not the CPU
    // The process number in the name keeps two runs at once out of each other's files.
    const std::string folder =
        std::filesystem::temp_directory_path() / ("contours" + std::to_string(getpid()));
    std::filesystem::create_directory(folder);
    const std::vector<float> heights = Mountains();
    std::ofstream(folder + "/g.bil")
        .write(reinterpret_cast<const char*>(heights.data()), std::ssize(heights) * 4);
    std::ofstream(folder + "/g.hdr") << "nrows " << kNodes << "\nncols " << kNodes
                                     << "\nnbits 32\npixeltype float\nbyteorder I\n";
    // The time takes in starting the shell and the tool, reading the grid and writing the
    // shapefile. A status other than zero marks the benchmark as failed.
    for (auto _ : state)
        if (std::system(("cd " + folder + " && gdal_contour -q -i 10 g.bil c.shp").c_str()))
            state.SkipWithError("gdal_contour failed");
    std::filesystem::remove_all(folder);
}
BENCHMARK(ContoursWithGdal)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
