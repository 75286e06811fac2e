/*
 * Compares the program's packing and unpacking with direct zlib calls, first between memory
 * buffers and then through files. All of it works on one text of about 32 MB, generated once from
 * a fixed seed. The unpacking benchmarks in memory share one pack, and the file ones share a gzip
 * and a zip file that exist until the program ends. Speeds are given in unpacked bytes, in both
 * directions, so they can be compared.
 */
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <cstdio>
#include <filesystem>
#include <random>

#include "files/TFicheroZKV.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/archives/TZipWrite.h"
#include "files/codecs/Compression.h"

// Packing and unpacking beside bare zlib, on what the program packs most: lines of coordinates.

static const std::string& Datos() {
    // Built at the first call and kept. The benchmarks call Datos before their loops, so making
    // the text is not timed.
    static const std::string kData = [] {
        std::string t;
        std::mt19937 random(1);
        double lat = 41, lon = 2;
        char linea[80];
        while (t.size() < 32 << 20) {
            // A random walk in steps of -100 to 99 millionths of a degree, so neighbouring lines
            // resemble each other as those of a track do. The 100.0 matters: with a whole 100 the
            // unsigned subtraction would wrap around instead of going negative.
            lat += (random() % 200 - 100.0) / 1e6, lon += (random() % 200 - 100.0) / 1e6;
            t.append(linea, std::snprintf(linea, sizeof linea, "T  %.6f %.6f 2024-03-05 %d\r\n", lat, lon,
                                          static_cast<int>(random() % 2000)));
        }
        return t;
    }();
    return kData;
}

static void Count(benchmark::State& state) {
    state.SetBytesProcessed(state.iterations() * static_cast<long long>(Datos().size()));
}

static void Pack_zlib(benchmark::State& state) {
    const std::string& t = Datos();
    for (auto _ : state) {
        // compressBound gives the largest size the pack can need. compress takes n as the room
        // available and changes it to the size used, so it is worked out again each pass.
        uLongf n = compressBound(t.size());
        // A plain new leaves the bytes unset, which saves the time of clearing them.
        std::unique_ptr<Bytef[]> salida(new Bytef[n]);
        compress(salida.get(), &n, reinterpret_cast<const Bytef*>(t.data()), t.size());
        benchmark::DoNotOptimize(salida.get());
    }
    Count(state);
}
BENCHMARK(Pack_zlib)->Unit(benchmark::kMillisecond);

static void Pack_memory(benchmark::State& state) {
    const std::string& t = Datos();
    for (auto _ : state) {
        int n;
        benchmark::DoNotOptimize(Enzipa_MEM_MEM(t.data(), static_cast<int>(t.size()), n));
    }
    Count(state);
}
BENCHMARK(Pack_memory)->Unit(benchmark::kMillisecond);

// Packed by Enzipa_MEM_MEM and unpacked by both benchmarks below, so they work on identical input.
// Unpack_zlib therefore relies on that function producing a zlib stream.
static const std::string& Package() {
    static const std::string kPack = [] {
        int n;
        const FileBuffer p = Enzipa_MEM_MEM(Datos().data(), static_cast<int>(Datos().size()), n);
        return std::string(reinterpret_cast<char*>(p.get()), n);
    }();
    return kPack;
}

static void Unpack_zlib(benchmark::State& state) {
    const std::string& p = Package();
    // Allocated once at the full unpacked size, so the loop times only the unpacking.
    std::string salida(Datos().size(), '\0');
    for (auto _ : state) {
        // uncompress replaces n with the number of bytes it wrote, so the room has to be stated
        // again each pass.
        uLongf n = salida.size();
        uncompress(reinterpret_cast<Bytef*>(salida.data()), &n, reinterpret_cast<const Bytef*>(p.data()),
                   p.size());
    }
    Count(state);
}
BENCHMARK(Unpack_zlib)->Unit(benchmark::kMillisecond);

static void Unpack_memory(benchmark::State& state) {
    const std::string& p = Package();
    std::string salida(Datos().size(), '\0');
    for (auto _ : state) {
        int n = static_cast<int>(salida.size());
        Desenzipa_MEM_MEM(p.data(), static_cast<int>(p.size()), salida.data(), n);
    }
    Count(state);
}
BENCHMARK(Unpack_memory)->Unit(benchmark::kMillisecond);

// Files: a gzip file is what bare zlib makes of the same work, checksum included.

struct PackedFiles {
    std::string gz = std::filesystem::temp_directory_path().string() + "/varnogps_bench.gz";
    std::string zip = std::filesystem::temp_directory_path().string() + "/varnogps_bench.zip";

    // The paths are initialised before this body runs, so both files can be written here and are
    // ready for the unpacking benchmarks even if the packing ones are not run.
    PackedFiles() { MakeGz(), MakeZip(); }
    ~PackedFiles() {
        std::filesystem::remove(gz);
        std::filesystem::remove(zip);
    }
    void MakeGz() const {
        gzFile f = gzopen(gz.c_str(), "wb");
        // zlib accepts a buffer size only before the first read or write. 1 << 17 is 131,072
        // bytes.
        gzbuffer(f, 1 << 17);
        gzwrite(f, Datos().data(), static_cast<unsigned>(Datos().size()));
        gzclose(f);
    }
    void MakeZip() const {
        TZipWrite z;
        DString error;
        // Each step runs only if the one before succeeded, so nothing is added to a zip that could
        // not be created.
        z.Create(zip.c_str(), error) &&
            z.AddFile("a", Datos().data(), static_cast<int>(Datos().size()), error) && z.CloseCreate();
    }
    static const PackedFiles& SomeFiles() {
        static const PackedFiles files;
        return files;
    }
};

static void Pack_file_zlib(benchmark::State& state) {
    const PackedFiles& files = PackedFiles::SomeFiles();
    // Writes over the shared file each pass and leaves a complete one with the same contents.
    for (auto _ : state) files.MakeGz();
    Count(state);
}
BENCHMARK(Pack_file_zlib)->Unit(benchmark::kMillisecond);

static void Pack_file_zip(benchmark::State& state) {
    const PackedFiles& files = PackedFiles::SomeFiles();
    for (auto _ : state) files.MakeZip();
    Count(state);
}
BENCHMARK(Pack_file_zip)->Unit(benchmark::kMillisecond);

static void Unpack_file_zlib(benchmark::State& state) {
    const PackedFiles& files = PackedFiles::SomeFiles();
    for (auto _ : state) {
        std::unique_ptr<char[]> salida(new char[Datos().size()]);
        gzFile f = gzopen(files.gz.c_str(), "rb");
        gzbuffer(f, 1 << 17);
        // gzread returns the unpacked bytes it delivered, so a shorter file shows up as a smaller
        // count.
        const int n = gzread(f, salida.get(), static_cast<unsigned>(Datos().size()));
        if (n != static_cast<int>(Datos().size())) state.SkipWithError("cut");
        gzclose(f);
    }
    Count(state);
}
BENCHMARK(Unpack_file_zlib)->Unit(benchmark::kMillisecond);

static void Unpack_file_zip(benchmark::State& state) {
    const PackedFiles& files = PackedFiles::SomeFiles();
    for (auto _ : state) {
        TFicheroZKV f;
        // The path goes on into the zip: "/a" is the entry that MakeZip wrote. Opening it and
        // asking its size is all that each pass does, and the size must equal that of the original
        // text.
        f.Abre((files.zip + "/a").c_str(), 17);
        if (f.FileSize64() != static_cast<long long>(Datos().size())) state.SkipWithError("cut");
    }
    Count(state);
}
BENCHMARK(Unpack_file_zip)->Unit(benchmark::kMillisecond);
