// Each plug-in's reading beside its yardstick, on files made here. GDAL runs as another program: compare the
// wall times there.
#include <benchmark/benchmark.h>
#include <expat.h>

#include <mutex>

#include "plugins/FIT/Fit.h"
#include "plugins/StandInHost.h"
#include "support/TestFolder.h"

namespace {

const TestFolder folder;

std::string PathOf(const std::string& name) { return folder.Ruta() + "/" + name; }

// The stream is taken by value, so the file is closed and complete when the function returns. The
// same holds for WritePolish.
void WriteOsm(std::ofstream file) {
    constexpr int kNodes = 1'000'000, kPerWay = 10;
    file << "<osm>\n";
    // The ids start above what 32 bits hold. The fractions have seven digits throughout, so none
    // needs leading zeros: latitudes run from 49.1000000 to 49.1999999.
    for (int i = 0; i < kNodes; i++)
        file << " <node id=\"" << 5'000'000'000 + i << "\" version=\"2\" lat=\"49." << 1000000 + i
             << "\" lon=\"11." << 9000000 - i << "\"/>\n";
    for (int way = 0; way < kNodes / kPerWay; way++) {
        file << " <way id=\"" << way << "\">\n";
        // A way takes its nodes in runs of four, four and two from distant places: way 0 has 0 to
        // 3, then 79194 to 79197, then 158388 and 158389. The products pass 32 bits, hence the
        // 64-bit counter.
        for (int64_t i = 0; i < kPerWay; i++)
            file << "  <nd ref=\"" << 5'000'000'000 + ((way + i / 4) * 7919 * kPerWay + i) % kNodes
                 << "\"/>\n";
        file << "  <tag k=\"highway\" v=\"residential\"/>\n  <tag k=\"name\" v=\"Main Street\"/>\n </way>\n";
    }
    file << "</osm>\n";
}

void WritePolish(std::ofstream file) {
    for (int i = 0; i < 400'000; i++) {
        file << "[POLYLINE]\nType=0x06\nLabel=Main Street\nData0=(49.12345,11.12345)";
        for (int k = 0; k < 9; k++) file << ",(49." << 10000 + i % 9000 << ",11." << 10000 + k << ")";
        file << "\n[END]\n\n";
    }
}

// The plug-ins write their own test files: a million lines of five points and a track of a million
// points, one second apart. The loader carries the track from open to close, so all three calls
// must get the same one.
void WriteThroughPlugIns() {
    constexpr int kCount = 1'000'000;
    const PlugIn shapes("SHP"), tracks("FIT");
    OpenVector map(shapes, PathOf("a.shp").c_str(), true);
    TDataLoaderPlugIn loader;
    ENTRY(tracks, Save_Track_Open)(PathOf("a.fit").c_str(), nullptr, &loader, nullptr);
    for (int i = 0; i < kCount; i++) {
        map.Save(0, PLUGIN_KIND_Line, {{.x = 1}, {.x = 2}, {.x = 3}, {.x = 4}, {.y = i * 1e-5}});
        TDataPointPlugIn point{.longitude = 11, .latitude = i * 1e-5, .time = 1.7e9 + i, .heartRate = 120};
        ENTRY(tracks, Save_Track_NewPoint)(&loader, &point);
    }
    ENTRY(tracks, Save_Track_Close)(&loader);
}

void MakeFiles() {
    // Every benchmark calls this before it reads, but only the first call does the work. It is not
    // timed, since it comes before the loops.
    static std::once_flag once;
    std::call_once(once, [] {
        WriteOsm(std::ofstream(PathOf("a.osm")));
        WritePolish(std::ofstream(PathOf("a.mp")));
        WriteThroughPlugIns();
        // Two images of 40000 x 40000 in a single colour, which PACKBITS makes small; they differ
        // in being cut into strips of 16 rows or into tiles.
        const std::string create = "gdal_create -q -outsize 40000 40000 -burn 7 -co COMPRESS=PACKBITS ";
        Shell(folder.Ruta(),
              create + "-co BLOCKYSIZE=16 strips.tif && " + create + "-co TILED=YES tiles.tif");
    });
}

void ReadVectors(benchmark::State& state, const char* name, const char* file) {
    MakeFiles();
    const PlugIn plugIn(name);
    TReadVectorMapPlugIn host;
    // The host keeps nothing of what it is given, so the time is that of reading and of the calls.
    host.NewLine = [](TReadVectorMapPlugIn*, TLineAttributesPlugIn*) { return 0; };
    host.NewPoint = [](TReadVectorMapPlugIn*, int, TVectorPointPlugIn*, bool) { return 0; };
    for (auto _ : state) {
        OpenVector map(plugIn, PathOf(file).c_str());
        if (!ENTRY(plugIn, Read_Vector_Map3)(&map, &host, nullptr, nullptr)) state.SkipWithError("not read");
    }
    // Only the named file counts; for the shapefile the tables beside it are left out.
    state.SetBytesProcessed(state.iterations() * int64_t(std::filesystem::file_size(PathOf(file))));
}

void BareExpat(benchmark::State& state) {
    MakeFiles();
    constexpr int kBlock = 2 << 20;
    for (auto _ : state) {
        XML_Parser xml = XML_ParserCreate(nullptr);
        // Empty handlers make this the least that reading the same OSM file through expat can
        // take.
        XML_SetElementHandler(
            xml, [](void*, const char*, const char**) {}, [](void*, const char*) {});
        for (std::ifstream file(PathOf("a.osm")); file;) {
            // Reads straight into expat's own buffer, which saves a copy. A buffer must be asked
            // for anew before each parse.
            file.read(static_cast<char*>(XML_GetBuffer(xml, kBlock)), kBlock);
            // The last read comes up short and sets the end of the stream, so !file tells expat
            // that this block is the final one, even if it is empty.
            XML_ParseBuffer(xml, int(file.gcount()), !file);
        }
        XML_ParserFree(xml);
    }
}

void ReadFit(benchmark::State& state) {
    MakeFiles();
    const PlugIn plugIn("FIT");
    TDataLoaderPlugIn loader;
    loader.NewPoint = [](TDataLoaderPlugIn*, TDataHeaderPlugIn*, TDataPointPlugIn*) { return 1; };
    for (auto _ : state) ENTRY(plugIn, Read_Track2)(PathOf("a.fit").c_str(), &loader, nullptr);
}

void FitChecksumAlone(benchmark::State& state) {
    MakeFiles();
    // Read before the loop, so that the disk has no part in the time.
    const std::string bytes = folder.Lee("a.fit");
    for (auto _ : state) benchmark::DoNotOptimize(fit::Checksum(bytes));
}

// 2048 x 1024 pixels, in cells as the map cache asks for them; the argument is the step between pixels.
void TiffScreen(benchmark::State& state, const char* file) {
    MakeFiles();
    const PlugIn plugIn("TIFF");
    const int step = int(state.range(0));
    for (auto _ : state) {
        OpenRaster image(plugIn, PathOf(file).c_str());
        // 16 cells of 512 x 256 make up the screen. With step 16 they cover 32768 x 16384 pixels
        // of the image, the same window that the gdal_translate rows below cut out.
        for (int y = 0; y < 1024; y += 256)
            for (int x = 0; x < 2048; x += 512)
                image.Read(x * step, y * step, (x + 512) * step, (y + 256) * step, 512, 256);
    }
}

void Gdal(benchmark::State& state, const char* command) {
    MakeFiles();
    for (auto _ : state) Shell(folder.Ruta(), command);
}

// Takes the function, the name of the case and its arguments. As it ends in a call, a row can add
// more, such as Arg.
#define ROW(...) BENCHMARK_CAPTURE(__VA_ARGS__)->Unit(benchmark::kMillisecond)->Iterations(2)
ROW(ReadVectors, osm, "OSMVect", "a.osm");
BENCHMARK(BareExpat)->Unit(benchmark::kMillisecond)->Iterations(2);
ROW(ReadVectors, polish, "MP", "a.mp");
ROW(ReadVectors, shapefile, "SHP", "a.shp");
// Lines have an area of 0, so none is listed, but each has to be read to find that out.
ROW(Gdal, shapefile, "ogrinfo -q a.shp a -where 'OGR_GEOM_AREA > 1'");
BENCHMARK(ReadFit)->Unit(benchmark::kMillisecond);
BENCHMARK(FitChecksumAlone)->Unit(benchmark::kMillisecond);
ROW(TiffScreen, strips, "strips.tif")->Arg(1)->Arg(16);
ROW(Gdal, strips16, "gdal_translate -q -srcwin 0 0 32768 16384 -outsize 2048 1024 strips.tif out.tif");
ROW(TiffScreen, tiles, "tiles.tif")->Arg(1)->Arg(16);
ROW(Gdal, tiles16, "gdal_translate -q -srcwin 0 0 32768 16384 -outsize 2048 1024 tiles.tif out.tif");

}  // namespace
