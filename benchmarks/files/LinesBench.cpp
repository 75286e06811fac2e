// A track of 100 MB read line by line, beside the standard library.
#include <benchmark/benchmark.h>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "files/TFicheroZKV.h"

namespace {

struct File {
    std::string path = std::filesystem::temp_directory_path() / "varno_lineas.trk";

    File() {
        std::string all;
        char linea[120];
        // Whole lines are added until the text reaches 100,000,000 bytes, so the file may exceed
        // that by part of a line. The text is built in memory and written in one go.
        for (int i = 0; all.size() < 100'000'000; ++i) {
            // The literal is broken before the E because a hexadecimal escape takes in every
            // hexadecimal digit that follows; E would become part of it. N is no such digit and
            // can stay.
            const int n =
                std::snprintf(linea, sizeof linea,
                              "T  A %.8f\xC2\xBAN %.8f\xC2\xBA"
                              "E 05-MAR-24 08:%02d:%02d.000 N %.1f\r\n",
                              42.0 + i * 1e-6, 1.5 + i * 1e-6, i / 60 % 60, i % 60, 700 + i % 1000 * 0.1);
            all.append(linea, n);
        }
        std::ofstream(path, std::ios::binary) << all;
    }
    ~File() { std::filesystem::remove(path); }
};

// The file is written at the first call, which each benchmark makes before its loop, and removed
// when the program ends.
const File& Track() {
    static const File f;
    return f;
}

void Note(benchmark::State& s) { s.SetBytesProcessed(s.iterations() * 100'000'000); }

void StdGetline(benchmark::State& s) {
    const std::string& path = Track().path;
    for (auto _ : s) {
        std::ifstream f(path, std::ios::binary);
        long long n = 0;
        // getline removes the line feed but keeps the carriage return, so n includes it.
        for (std::string linea; std::getline(f, linea);) n += linea.size();
        benchmark::DoNotOptimize(n);
    }
    Note(s);
}

void GetLine(benchmark::State& s) {
    const TStringNomFitx path(Track().path.c_str());
    for (auto _ : s) {
        TFicheroZKV f;
        f.Abre(path, 9);
        long long n = 0;
        // The result of get_linea is ignored and an empty line ends the loop. That works because
        // the track has no blank lines; GetLineCR goes by the returned value instead.
        for (DString linea; f.get_linea(linea), linea.strlen() > 0;) n += linea.strlen();
        benchmark::DoNotOptimize(n);
    }
    Note(s);
}

void GetLineCR(benchmark::State& s) {
    const TStringNomFitx path(Track().path.c_str());
    for (auto _ : s) {
        TFicheroZKV f;
        f.Abre(path, 9);
        long long n = 0;
        for (DString linea; f.get_linea_CR(linea);) n += linea.strlen();
        benchmark::DoNotOptimize(n);
    }
    Note(s);
}

}  // namespace

BENCHMARK(StdGetline)->Unit(benchmark::kMillisecond);
BENCHMARK(GetLine)->Unit(benchmark::kMillisecond);
BENCHMARK(GetLineCR)->Unit(benchmark::kMillisecond);
