/*
 * Times graphs and photos on made-up data: Walk builds a track that the graphs draw and the
 * geotagging reads, and Jpeg builds the pictures that Album spreads over a folder. Both call
 * Prepare first, which loads the language, datums, projections and fonts once for the whole run.
 * The random numbers start from a fixed seed, so each pass and each rival gets the same input.
 * Memory is taken as the difference of HeapBytes before and after the work.
 */
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "canvas/IDC_VarnoGPS.h"
#include "charts/graphs/TGraficas_2011B.h"
#include "charts/photos/Geotagging.h"
#include "charts/photos/TFotos.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/imagefiles/PngJpeg.h"
#include "drawing/text/TFontRender.h"
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"
#include "support/TestFolder.h"
#include "tracks/TVolGPS.h"

// Graphs of a million points beside those of 2,000, and photos of 12 megapixels beside exiv2, vipsthumbnail
// and exiftool. A picture has 16 ms. The rows with other programs compare by the clock, not by CPU time.

namespace {

namespace fs = std::filesystem;

constexpr int kWidth = 1920, kHeight = 1080, kGraphHeight = 300, kMillion = 1000000;
constexpr double kStart = 1685620800;  // 1 June 2023, 12:00 UTC

void Prepare() {
    // The initialiser of a static runs on the first call only, so whoever needs the data can call
    // Prepare again at no cost. The chain of && stops at the first part that fails to load.
    static const bool kOnce = [] {
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, "/tmp", "/tmp", "/tmp", "/tmp");
        DString error;
        Config->Campos.Graficas = "6,3,";
        const bool read = TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error);
        FontRender.Init();
        return read;
    }();
    (void)kOnce;
}

// Large blocks may be mapped on their own instead of coming from the heap's arenas, and mallinfo2
// counts them apart; without hblkhd the big vectors could be missed.
double HeapBytes() { return double(mallinfo2().uordblks + mallinfo2().hblkhd); }

void Run(benchmark::State& state, const std::string& command) {
    // system() returns 0 only if the command ran and ended well. Its output is thrown away, so
    // that printing doesn't weigh on the time.
    if (std::system((command + " >/dev/null 2>&1").c_str())) state.SkipWithError("the other program failed");
}

// A track going north with one point a second. The step drifts by at most 0.02 a point and is held
// between 0.5 and 2 times 1e-5 degrees, so a million points add 5 to 20 degrees to the first
// latitude of 10 and stay well short of the pole.
void Walk(TVolGPS& track, int count) {
    Prepare();
    std::minstd_rand random(1);
    std::uniform_real_distribution noise(-1.0, 1.0);
    double altitude = 1000, speed = 1;
    TPuntoGrados place(2, 10);
    for (int i = 0; i < count; i++) {
        TPuntVol& point = track.puntos.Anyade();
        place.y += (speed = std::clamp(speed + noise(random) / 50, 0.5, 2.0)) * 1e-5;
        point.Coord = place;
        point.SetAltura(float(altitude += noise(random)));
        point.Temps = kStart + i;
    }
    // The points were filled in through references, so the track is recalculated once, when the
    // last is in place.
    track.RecalculateTodo();
}

// ---- Graphs

void FillGraph(benchmark::State& state) {
    TVolGPS track;
    Walk(track, kMillion);
    for (auto _ : state) {
        // Read after the track exists and before the graph does, so the counter holds the graph's
        // memory alone, while the graph is still alive.
        const double before = HeapBytes();
        TGraficas_2011B graph;
        graph.addVuelo(track);
        state.counters["bytes_a_point"] = (HeapBytes() - before) / kMillion;
    }
}
BENCHMARK(FillGraph)->Unit(benchmark::kMillisecond);

// Four values for each point, four million a pass, with no graph to store them: what the reading
// of fields costs by itself.
void OnlyAskForTheFields(benchmark::State& state) {
    TVolGPS track;
    Walk(track, kMillion);
    for (auto _ : state)
        for (int i = 0; i < kMillion; i++)
            for (const TEnumCampo field :
                 {CAMPO_DistanceFromStart, CAMPO_LocalTime, CAMPO_Altitude, CAMPO_GroundSpeed})
                benchmark::DoNotOptimize(track.PointValue(field, i));
}
BENCHMARK(OnlyAskForTheFields)->Unit(benchmark::kMillisecond);

void PanAndPointInGraph(benchmark::State& state) {
    TVolGPS track;
    Walk(track, int(state.range(0)));
    TGraficas_2011B graph;
    graph.addVuelo(track);
    // The axis argument is true when by_time is 0.
    graph.changeAxisX(state.range(1) == 0);
    graph.setPintaBolita(true);
    TDibIGrasterizable picture;
    picture.Crea(kWidth, kGraphHeight);
    TDibIG laidOut;
    graph.PaintPicture(laidOut, kWidth, kGraphHeight);  // a move counts in the pixels of the last paint
    int step = 1;
    for (auto _ : state) {
        // The canvas is opened and closed in every pass, as for each picture on the screen.
        IDC dc;
        dc.BeginPaint(picture);
        // The move alternates between -1 and 1, so each pair cancels out and the view stays where
        // it was, however many passes run.
        graph.setMove(step = -step, 0);
        graph.setActualCoords(kWidth / 2, kGraphHeight / 2);
        benchmark::DoNotOptimize(graph.findPuntoCoords(kWidth / 2, kGraphHeight / 2, true));
        dc.Clear(TColoresIG::White);
        graph.Pinta(dc, dc.GetClientRect());
        dc.EndPaint();
    }
}
BENCHMARK(PanAndPointInGraph)
    ->ArgNames({"points", "by_time"})
    ->ArgsProduct({{2000, kMillion}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

// ---- Photos

std::vector<uint8_t> Jpeg(int width, int height) {
    Prepare();
    TDibIG pixels;
    pixels.Crea(width, -height, 24, 321);
    std::minstd_rand random(1);
    // Red and green are slopes from 0 to 199, red with noise of up to 11 on top, so it ends at 210
    // and can't overflow a byte. Blue is a pattern of cells of 9 pixels. The noise keeps the file
    // from shrinking to almost nothing.
    for (int y = 0; y < height; y++)
        for (int x = 0; x < width; x++)
            pixels.SetPixel(
                x, y, TColorIG(x * 200 / width + int(random() % 12), y * 200 / height, (x / 9 ^ y / 9) & 63),
                -1);
    std::vector<uint8_t> file;
    DString error;
    SaveJpeg(pixels, file, error);
    return file;
}

// So many names of one file.
std::string Album(benchmark::State& state, const TestFolder& folder, int count, bool withThumbnails) {
    const auto put = [&](const char* name, const std::vector<uint8_t>& bytes) {
        return std::string(folder.Set(name, std::string(bytes.begin(), bytes.end())).c_str());
    };
    const std::string photo = put("photo.jpg", Jpeg(4000, 3000)), album = folder.Ruta() + "/album";
    // The tags go in before the links are made, so that they show under every name. In exiftool,
    // <= fills a tag from the contents of a file.
    Run(state, "exiftool -overwrite_original -DateTimeOriginal='2023:06:01 20:00:00' " + photo +
                   (withThumbnails ? " '-ThumbnailImage<=" + put("small.jpg", Jpeg(160, 120)) + "'" : ""));
    fs::create_directory(album);
    // Hard links give the readers many files to open while the disk holds the bytes of one.
    for (int i = 0; i < count; i++) fs::create_hard_link(photo, album + "/" + std::to_string(i) + ".jpg");
    return album;
}

void OpenPhotos(benchmark::State& state, int count, bool withThumbnails, const char* otherProgram) {
    const TestFolder folder;
    const std::string album = Album(state, folder, count, withThumbnails);
    for (auto _ : state) {
        DString error;
        // Without another program the photos are read by TFotos. The parentheses below make a
        // std::string first, since two bare character pointers can't be added; the shell then
        // expands the asterisk.
        if (otherProgram)
            Run(state, otherProgram + (" " + album + "/*.jpg"));
        else if (!TFotos().Lee(album.c_str(), error))
            state.SkipWithError(error);
    }
}
// One pass, as GeotagAndSave changes the files that it starts from. The CPU time is that of this
// process with all its threads; the work of a program started from here shows only on the clock.
#define ONCE Iterations(1)->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond)
BENCHMARK_CAPTURE(OpenPhotos, with_thumbnails, 2000, true, nullptr)->ONCE;
BENCHMARK_CAPTURE(OpenPhotos, exiv2, 2000, true, "exiv2 -pe")->ONCE;
BENCHMARK_CAPTURE(OpenPhotos, without_thumbnails, 100, false, nullptr)->ONCE;
BENCHMARK_CAPTURE(OpenPhotos, vipsthumbnail, 100, false, "vipsthumbnail -s x120")->ONCE;

void GeotagAndSave(benchmark::State& state, bool ours) {
    const TestFolder folder;
    const std::string album = Album(state, folder, 100, true);
    TVolGPS track;
    // 80,000 seconds from 12:00 UTC last until 10:13 of the next day, so the photos' 20:00 falls
    // within the track: read as UTC, it is point 28,800.
    Walk(track, 80000);
    DString error;
    track.GravateComo(folder / "track.gpx", error);
    for (auto _ : state) {
        if (!ours) {
            Run(state, "exiftool -overwrite_original -geotag " + folder.Ruta() + "/track.gpx " + album);
            continue;
        }
        // The track is read from its file within the clock, because exiftool has to read it too.
        TVolGPS read;
        TFotos photos;
        read.Lee(folder / "track.gpx", error);
        photos.Lee(album.c_str(), error);
        TDades run{.track = &read, .place = true};
        // These are bare pointers to photos that the list goes on owning, so the list must outlive
        // run; declared earlier, it is destroyed later.
        for (const auto& photo : photos.Photos()) run.photos.push_back(photo.get());
        unir(run);
        for (TFoto* photo : run.photos) photo->GravateI(error, nullptr);
        state.counters["placed"] = run.placed;
    }
}
BENCHMARK_CAPTURE(GeotagAndSave, ours, true)->ONCE;
BENCHMARK_CAPTURE(GeotagAndSave, exiftool, false)->ONCE;

// All of them are in sight.
void PhotosOnTheMap(benchmark::State& state) {
    const std::vector<uint8_t> thumbnail = Jpeg(160, 120);
    // Taken once the shared thumbnail exists. What comes after it counts: the photos, the picture,
    // the canvas and whatever painting keeps.
    const double before = HeapBytes();
    std::minstd_rand random(1);
    std::uniform_real_distribution noise(0.0, 1.0);
    TFotos photos;
    for (int i = 0; i < state.range(0); i++) {
        auto photo = std::make_unique<TFoto>(&photos);
        photo->thumbnail.Take(thumbnail, 1);
        photo->position.lon = DegreesToUnits(2 + 2 * noise(random));
        photo->position.lat = DegreesToUnits(41 + noise(random));
        photos.Add(std::move(photo));
    }
    TDibIGrasterizable picture;
    picture.Crea(kWidth, kHeight);
    IDC_VarnoGPS dc;
    dc.BeginPaint(picture);
    dc.width = kWidth, dc.height = kHeight;
    TProyeccion projection;
    projection.Set_Proyeccion("UTM 31N");
    dc.Set_Proyeccion(projection);
    TRectCoord all;
    photos.Incre_Extremos(all);
    dc.Set_Rect_Vista(all, false);
    dc.CalculaZonaRect0();
    // A first paint outside the clock, so that work done only once isn't charged to the passes.
    photos.Pinta(dc);
    for (auto _ : state) photos.Pinta(dc);
    state.counters["MB"] = (HeapBytes() - before) / kMillion;
    dc.EndPaint();
}
BENCHMARK(PhotosOnTheMap)->Arg(100)->Arg(10000)->Unit(benchmark::kMillisecond);

}  // namespace
