// Heights of many points, DEM9, relief colours and hole filling; beside a bare loop, zlib and GDAL.
#include <benchmark/benchmark.h>
#include <unistd.h>
#include <zlib.h>

#include <filesystem>
#include <fstream>

#include "dem3d/grid/TFiltroDibDem.h"
#include "dem3d/gridfiles/Dem9.h"
#include "dem3d/relief/TRelieves.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "maps/RasterHooks.h"
#include "maps/raster/TCeldaRaster_BASE.h"
#include "settings/TConfig.h"

namespace {

// A degree of 3,600 steps has 3,601 heights on a side, since both edges are included.
constexpr int kSide = 3601, kTile = 128, kPoints = 1'000'000;

// Two smooth waves around 1,500, plus 0 to 7 from the top three bits of a product that wraps as
// unsigned. The heights lie between 860 and 2,147, which fits 16 bits, and the same x and y give
// the same height in each run.
int16_t Rough(int x, int y) {
    return int16_t(1500 + 600 * std::sin(x / 90.0) * std::cos(y / 70.0) + 40 * std::sin(x / 7.0 + y / 11.0) +
                   (unsigned(x * 7919 + y * 104729) * 2654435761u >> 29));
}

std::vector<int16_t> RoughGrid(int side) {
    std::vector<int16_t> heights;
    // Row after row: i / side is the row and i % side the column.
    for (int i = 0; i < side * side; i++) heights.push_back(Rough(i % side, i / side));
    return heights;
}

// Grids of one degree, for the whole run.
struct Files {
    // The process number keeps two runs at once out of each other's files.
    const std::string folder = "/tmp/varno-bench-dem3d-" + std::to_string(getpid());

    Files() {
        DString error;
        std::filesystem::create_directory(folder);
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, folder.c_str(), folder.c_str(), "",
                                   folder.c_str());
        if (!Datums->Lee(error) || !ListaProyecciones->Init(error)) std::abort();
        InstallRasterHooks();
        // One grid in two forms: raw heights with a text header, and the .vdem that the program
        // writes after reading it. The first must therefore be complete before the second is made.
        Write("big", kSide, 0, 41);
        Tdem grid;
        if (!grid.Lee(*this / "big.hdr", error, nullptr) ||
            !grid.GravateComo(*this / "big.vdem", error, nullptr, nullptr))
            std::abort();
    }
    ~Files() { std::filesystem::remove_all(folder); }
    TStringNomFitx operator/(const std::string& name) const { return (folder + "/" + name).c_str(); }

    void Write(const std::string& name, int side, int west, int north) const {
        const std::vector<int16_t> heights = RoughGrid(side);
        const std::string base = folder + "/" + name;
        // The stream is a temporary, closed at the end of the statement, so the heights are all in
        // the file when Write returns. They go out as they lie in memory, in the byte order that
        // the header declares as I.
        std::ofstream(base + ".bil")
            .write(reinterpret_cast<const char*>(heights.data()), 2 * std::ssize(heights));
        std::ofstream header(base + ".hdr");
        // With the usual 6 digits, 1/3600 would be written as 0.000277778, and 3,600 steps would
        // add up to 1.0000008 degrees.
        header.precision(15);
        header << "BYTEORDER I\nNROWS " << side << "\nNCOLS " << side
               << "\nNBITS 16\nPIXELTYPE SIGNEDINT\nULXMAP " << west << "\nULYMAP " << north << "\nXDIM "
               << 1.0 / (side - 1) << "\nYDIM " << 1.0 / (side - 1) << "\nNODATA -9999\n";
        std::ofstream(base + ".prj")
            << R"(GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137,298.257223563]],)"
            << R"(PRIMEM["Greenwich",0],UNIT["Degree",0.017453292519943295]])";
    }
};

const Files& TheFiles() {
    // Made by the first benchmark that asks and removed when the program ends; the Dem9 and Zlib
    // rows run without it.
    static const Files files;
    return files;
}

void Add(TRelieves& models, const std::string& name) {
    auto* relief = new TRelieve(&models);
    // Only a grid that was read well joins the list; a missing one would make the times
    // meaningless, so the run stops.
    if (DString error; !relief->Lee(TheFiles() / name, error, nullptr)) std::abort();
    models.Anyade(relief);
}

// Longitudes from 0.05 to 0.95 and latitudes from 40.1 to 40.9: every point is well inside the big
// grid, with four heights around it.
std::vector<TPuntoCoord> Track() {
    std::vector<TPuntoCoord> points;
    for (int i = 0; i < kPoints; i++)
        points.emplace_back(TPuntoGrados(0.05 + 0.9 * i / kPoints, 40.5 + 0.4 * std::sin(i / 9e4)));
    return points;
}

void Heights(benchmark::State& state, const char* file, int others) {
    TRelieves models(nullptr);
    Add(models, file);
    // The others are grids of 2 by 2 heights, one degree wide, 20 to a row from longitude 2
    // eastwards. None reaches the points of Track, so what they add is the cost of finding the
    // right grid among many.
    for (int i = 0; i < others; i++) {
        TheFiles().Write("other" + std::to_string(i), 2, 2 + i % 20, 41 - i / 20);
        Add(models, "other" + std::to_string(i) + ".hdr");
    }
    const auto points = Track();
    for (auto _ : state)
        for (const TPuntoCoord& point : points)
            benchmark::DoNotOptimize(models.Altura__Punto(point, true, 0));
}
BENCHMARK_CAPTURE(Heights, InMemory, "big.hdr", 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Heights, Of400Grids, "big.hdr", 399)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Heights, Paged, "big.vdem", 0)->Unit(benchmark::kMillisecond);

void HeightsByBareLoop(benchmark::State& state) {
    Tdem grid;
    DString error;
    // Only the projection is wanted from the file; the heights come from the vector below.
    grid.LeeSinAlturas(TheFiles() / "big.hdr", error);
    const auto heights = RoughGrid(kSide);
    const auto points = Track();
    for (auto _ : state)
        for (const TPuntoCoord& point : points) {
            vector2D p;
            grid.projection.Coords_a_Proyeccion(point, p, -1);
            // Columns count from longitude 0 and rows downwards from latitude 41. A longitude of
            // 0.0501 gives x = 180.36, so column 180 with a = 0.36 for its neighbour on the right.
            // The cut to int finds the upper left corner only because Track keeps x and y
            // positive.
            const double x = p.x * (kSide - 1), y = (41 - p.y) * (kSide - 1), a = x - int(x), b = y - int(y);
            const int16_t* h = &heights[size_t(int(y) * kSide + int(x))];
            benchmark::DoNotOptimize((h[0] * (1 - a) + h[1] * a) * (1 - b) +
                                     (h[kSide] * (1 - a) + h[kSide + 1] * a) * b);
        }
}
BENCHMARK(HeightsByBareLoop)->Unit(benchmark::kMillisecond);

void Dem9(benchmark::State& state, bool packing) {
    std::vector<int16_t> tile = RoughGrid(kTile);
    TDem9Compresor packer;
    // Packed once before the clock, which gives Decode its input and the counter its size.
    packer.Comprime(kTile, kTile, kTile, tile.data());
    for (auto _ : state)
        packing ? packer.Comprime(kTile, kTile, kTile, tile.data())
                : DecodificaDEM9(packer.output, kTile, kTile, kTile, tile.data());
    state.counters["bytes"] = double(packer.output.size());
}
BENCHMARK_CAPTURE(Dem9, Pack, true);
BENCHMARK_CAPTURE(Dem9, Decode, false);

void Zlib(benchmark::State& state, bool packing) {
    std::vector<int16_t> tile = RoughGrid(kTile);
    auto* const raw = reinterpret_cast<Bytef*>(tile.data());
    // The tile has 32,768 bytes; twice that leaves zlib room even for data that it can't shrink.
    uLongf rawSize = 2 * tile.size(), size = 2 * rawSize;
    std::vector<Bytef> packed(size);
    compress2(packed.data(), &size, raw, rawSize, 6);
    for (auto _ : state) {
        // compress2 takes the room on entry and leaves the packed length there, so it is set again
        // in each pass; otherwise the next one would find only the length of the last.
        uLongf room = packed.size();
        packing ? compress2(packed.data(), &room, raw, rawSize, 6)
                : uncompress(raw, &rawSize, packed.data(), size);
    }
    state.counters["bytes"] = double(size);
}
BENCHMARK_CAPTURE(Zlib, Pack, true);
BENCHMARK_CAPTURE(Zlib, Decode, false);

void ColourAndShade(benchmark::State& state) {
    // Called for what its constructor does, setting the folders and installing the hooks; the
    // files themselves aren't read here.
    TheFiles();
    const std::vector<int16_t> heights = RoughGrid(kTile);
    TDibIG tile, picture;
    tile.Crea(kTile, -kTile, 16);
    // Copied row by row through Row, so the way the picture lays out its rows doesn't matter.
    for (int y = 0; y < kTile; y++) std::memcpy(tile.mem->Row(y), &heights[size_t(y * kTile)], 2 * kTile);
    TFiltroDibDem filter(60);
    Config->Mapa.DrawMapsShadingRelief = false;  // else the maps are shaded, not the relief's own picture
    // 3601 x 3601 / (128 x 128) gives 791 tiles, about the pixels of the whole grid, to compare
    // with GDAL on big.bil.
    for (auto _ : state)
        for (int i = 0; i < kSide * kSide / (kTile * kTile); i++)
            filter.Aplica_Filtro(tile, picture, nullptr, 1, nullptr, TCeldaRaster_BASE::kFiltered, nullptr);
}
BENCHMARK(ColourAndShade)->Unit(benchmark::kMillisecond);

void OpenBil(benchmark::State& state) {
    DString error;
    // The name is made once, outside the clock; the grid is a temporary, so freeing it counts.
    for (const TStringNomFitx file = TheFiles() / "big.hdr"; auto _ : state)
        Tdem().LeeEx(file, error, nullptr, false, "/nofilter");
}
BENCHMARK(OpenBil)->Unit(benchmark::kMillisecond)->UseRealTime();

void FillHalfTheGrid(benchmark::State& state) {
    DString error;
    for (auto _ : state) {
        state.PauseTiming();
        Tdem grid;
        grid.LeeEx(TheFiles() / "big.hdr", error, nullptr, false, "/nofilter");
        // Rows 900 to 2,699 become holes, nearly half of the grid. The first and last columns keep
        // their heights, so each emptied row still has a known height at both ends.
        for (int row = kSide / 4; row < 3 * kSide / 4; row++)
            std::ranges::fill(grid.RowInMemory<int16_t>(row).subspan(1, kSide - 2), Tdem::kHole);
        state.ResumeTiming();
        grid.Elimina_Agujeros_de_3DR(nullptr, Tdem::kLowestHeight, error, nullptr);
    }
}
BENCHMARK(FillHalfTheGrid)->Unit(benchmark::kMillisecond)->Iterations(1);

void MergeFourGrids(benchmark::State& state) {
    TRelieves models(nullptr);
    // The four form a square of two degrees: longitudes 0 and 1, with upper edges at 41, 41, 40
    // and 40.
    for (int i = 0; i < 4; i++) {
        TheFiles().Write("part" + std::to_string(i), kSide, i % 2, 41 - i / 2);
        Add(models, "part" + std::to_string(i) + ".hdr");
    }
    DString error;
    for (auto _ : state) models.Une_DEMS(TheFiles() / "all.vdem", error, nullptr, nullptr, 0);
}
BENCHMARK(MergeFourGrids)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

void Gdal(benchmark::State& state, const char* command) {
    // The command runs in the folder of the grids, so what GDAL writes there is removed with it.
    // Asking for TheFiles also makes big.bil before the clock starts.
    for (const std::string line = "cd " + TheFiles().folder + " && " + command; auto _ : state)
        if (std::system(line.c_str())) state.SkipWithError("GDAL failed");
}
BENCHMARK_CAPTURE(Gdal, OpenBil, "gdal_translate -q -of MEM big.bil x")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(1);
// The shell gets a real line break within the quotes, so c.txt has two lines, each a height with
// its colour.
BENCHMARK_CAPTURE(Gdal, ColourAndShade,
                  "echo '0 0 90 0\n3000 255 255 255' >c.txt && gdaldem color-relief -q big.bil c.txt c.tif "
                  "&& gdaldem hillshade -q big.bil h.tif")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(1);
// The part files are written by MergeFourGrids above, into a folder that belongs to this process,
// so that benchmark has to run first in the same run.
BENCHMARK_CAPTURE(Gdal, MergeFourGrids,
                  "gdalbuildvrt -q a.vrt part?.bil && gdal_translate -q -co TILED=YES -co COMPRESS=DEFLATE "
                  "a.vrt a.tif && gdaladdo -q a.tif")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(1);

}  // namespace
