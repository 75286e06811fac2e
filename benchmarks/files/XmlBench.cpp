/*
 * Times the reading of a generated GPX file through TGestorXML callbacks, beside expat with empty
 * handlers. The file is written once, at the first use, and removed when the program ends. The
 * callback benchmark counts properties through a user pointer and also reports how far the
 * process's peak memory rose.
 */
#include <benchmark/benchmark.h>
#include <expat.h>
#include <sys/resource.h>

#include <cstdio>
#include <filesystem>
#include <fstream>

#include "files/markup/TGestorXML.h"

// A GPX file of 100 MB through callbacks, beside expat with handlers that do nothing.

struct GpxFile {
    std::string nombre = std::filesystem::temp_directory_path().string() + "/varnogps_bench.gpx";

    GpxFile() {
        std::ofstream o(nombre, std::ios::binary);
        o << "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<gpx version=\"1.1\">\r\n  <trk>\r\n    "
             "<name>Vuelo</name>\r\n    <trkseg>\r\n";
        char punto[300];
        // The shift is done before the comparison, so points are added until 104,857,600 bytes
        // have been written; the closing tags come on top.
        for (int i = 0; o.tellp() < 100 << 20; ++i) {
            const int n =
                std::snprintf(punto, sizeof punto,
                              "      <trkpt lat=\"%.6f\" lon=\"%.6f\">\r\n        <ele>%d.0</ele>\r\n        "
                              "<time>2024-03-05T%02d:%02d:%02dZ</time>\r\n      </trkpt>\r\n",
                              41 + i * 1e-6, 2 + i * 1e-6, i % 2000, i / 3600 % 24, i / 60 % 60, i % 60);
            o.write(punto, n);
        }
        o << "    </trkseg>\r\n  </trk>\r\n</gpx>\r\n";
    }
    ~GpxFile() { std::filesystem::remove(nombre); }
};

static const std::string& File() {
    static const GpxFile fichero;
    return fichero.nombre;
}

static void Count(benchmark::State& state) {
    // Uses the real size of the file, as it ends somewhat past 100 MB.
    state.SetBytesProcessed(state.iterations() * static_cast<long long>(std::filesystem::file_size(File())));
}

static void XML_expat(benchmark::State& state) {
    const char* nombre = File().c_str();
    for (auto _ : state) {
        XML_Parser p = XML_ParserCreate(nullptr);
        XML_SetElementHandler(
            p, [](void*, const char*, const char**) {}, [](void*, const char*) {});
        XML_SetCharacterDataHandler(p, [](void*, const char*, int) {});
        FILE* f = std::fopen(nombre, "rb");
        // n starts at 1 only to enter the loop. A read of 0 bytes is still passed on, with the
        // last argument true, which tells expat that the document has ended; then the loop stops.
        for (int n = 1; n > 0;) {
            // Reading straight into expat's own buffer avoids a copy. A buffer has to be asked for
            // again before each XML_ParseBuffer.
            n = static_cast<int>(std::fread(XML_GetBuffer(p, 1 << 17), 1, 1 << 17, f));
            if (XML_ParseBuffer(p, n, n == 0) != XML_STATUS_OK) state.SkipWithError("error");
        }
        std::fclose(f);
        XML_ParserFree(p);
    }
    Count(state);
}
BENCHMARK(XML_expat)->Unit(benchmark::kMillisecond);

// The highest resident memory of the process so far, in KB on Linux. It never falls, so if an
// earlier benchmark used more, the difference reported below is 0.
static long long PeakMemory() {
    rusage uso;
    getrusage(RUSAGE_SELF, &uso);
    return uso.ru_maxrss;
}

static void XML_callbacks(benchmark::State& state) {
    // File() is called before the first memory reading, so writing the GPX does not count as
    // growth.
    const TStringNomFitx nombre(File().c_str());
    const long long before = PeakMemory();
    for (auto _ : state) {
        int puntos = 0;
        TGestorXML manager;
        manager.User = &puntos;
        // Tracks, segments and points hand the counter on as their user pointer; elements with
        // other names, such as ele or time, get null.
        manager.EvNewItem = [](void* user, void*, const TItemXML& item) {
            return item.Nombre == "trk" || item.Nombre == "trkseg" || item.Nombre == "trkpt" ? user : nullptr;
        };
        manager.EvNewProp = [](void* user, void*, TItemXML&, bool&, long long, long long) {
            // Counts first and then returns, so that the first call gives 1 and not 0.
            return ++*static_cast<int*>(user);
        };
        TItemXML raiz;
        DString error;
        if (!manager.Lee(nombre, raiz, error)) state.SkipWithError(error.c_str());
        benchmark::DoNotOptimize(puntos);
    }
    Count(state);
    state.counters["KB more than before"] = static_cast<double>(PeakMemory() - before);
}
BENCHMARK(XML_callbacks)->Unit(benchmark::kMillisecond);
