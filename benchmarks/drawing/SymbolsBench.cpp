/*
 * Times 100,000 look-ups by name among 2,000 pictures, once through TCacheBMP and once through a
 * std::unordered_map. For the cache, a temporary zip holding one small picture under every name is
 * built first, and an untimed pass finds each asked name once. Both benchmarks draw their names
 * from the same seeded sequence, so they ask for the same symbols in the same order.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>
#include <random>
#include <string>
#include <unordered_map>

#include "drawing/symbols/TCacheBMP.h"
#include "files/archives/TZipWrite.h"

// Icons by name, as a map with many waypoints asks for them: 100,000 times among 2,000 symbols that have been
// read.

namespace {

constexpr int kSymbols = 2000, kAsked = 100000;

// Multiplying by 7919 spreads the numbers while keeping the names distinct: 1 gives "Symbol 7919
// of the pack". The largest product, 1999 * 7919 = 15,830,081, fits in an int.
std::string Name(int i) { return "Symbol " + std::to_string(i * 7919) + " of the pack"; }

// A pack of one picture under many names.
class TPack {
public:
    TPack() {
        // mkdtemp writes the final name over the X's, so this must be a writable array and not a
        // literal.
        char name[] = "/tmp/symbolsXXXXXX";
        folder_ = mkdtemp(name);
        std::filesystem::create_directory(folder_ / "symbols");
        TStringNomFitx::SetFolders("/nowhere", folder_.c_str(), "", "", "", folder_.c_str());
        TDibIG dib;
        dib.Crea(8, 8, 24);
        const TStringNomFitx picture((folder_ / "a.bmp").c_str());
        dib.SaveFile_BMP(picture);
        TZipWrite zip;
        DString error;
        zip.Create((folder_ / "symbols/varnogps.zip").c_str(), error);
        for (int i = 0; i < kSymbols; i++) zip.AddFile((Name(i) + ".bmp").c_str(), picture, error);
        zip.CloseCreate();
    }
    ~TPack() { std::filesystem::remove_all(folder_); }

private:
    std::filesystem::path folder_;
};

template <class T>
std::vector<T> Asked() {
    std::mt19937 random(1);
    std::vector<T> names;
    for (int i = 0; i < kAsked; i++) names.emplace_back(Name(int(random() % kSymbols)).c_str());
    return names;
}

void Symbols(benchmark::State& state) {
    // Declared before the cache, so the folder is removed only after the cache has been destroyed.
    const TPack pack;
    TCacheBMP cache;
    const auto names = Asked<TStringNomFitx>();
    for (const TStringNomFitx& name : names)
        if (!cache.Carga_DIB_searching(name, true)) return state.SkipWithError("a symbol is missing");
    for (auto _ : state)
        for (const TStringNomFitx& name : names)
            benchmark::DoNotOptimize(cache.Carga_DIB_searching(name, true));
    state.SetItemsProcessed(state.iterations() * kAsked);
}

void SymbolsUnorderedMap(benchmark::State& state) {
    std::unordered_map<std::string, TDibIGyMask> map;
    // Indexing inserts an empty picture for each name; the pictures' contents play no part in the
    // look-up.
    for (int i = 0; i < kSymbols; i++) map[Name(i)];
    const auto names = Asked<std::string>();
    for (auto _ : state)
        for (const std::string& name : names) benchmark::DoNotOptimize(map.find(name)->second);
    state.SetItemsProcessed(state.iterations() * kAsked);
}

}  // namespace

BENCHMARK(Symbols)->Unit(benchmark::kMillisecond);
BENCHMARK(SymbolsUnorderedMap)->Unit(benchmark::kMillisecond);
