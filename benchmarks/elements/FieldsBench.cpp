// What fields cost, beside the plain way to do the same: looking them up, writing their values, sorting
// elements by them, colouring heights.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <string>
#include <unordered_map>
#include <vector>

#include "elements/SortElements.h"
#include "elements/TElementoGPS.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"

namespace {

constexpr int kMillion = 1000000;

// Asks for field numbers 0 to 3302 in turn. Counting each one as an item makes the reported rate
// one of single look-ups.
void MagnitudesOfAllFields(benchmark::State& estado) {
    for (auto _ : estado)
        for (int campo = 0; campo < 3303; campo++)
            benchmark::DoNotOptimize(Magnitud_Campo(TEnumCampo(campo)));
    estado.SetItemsProcessed(estado.iterations() * 3303);
}
BENCHMARK(MagnitudesOfAllFields)->Name("Field look-up");

void MagnitudesInAMap(benchmark::State& estado) {
    std::unordered_map<int, int> mapa;
    // Only fields with a non-zero magnitude are stored. The look-up below gives 0 for the others,
    // so both benchmarks produce the same answers.
    for (int campo = 0; campo < 3303; campo++)
        if (const int m = Magnitud_Campo(TEnumCampo(campo))) mapa[campo] = m;
    for (auto _ : estado)
        for (int campo = 0; campo < 3303; campo++) {
            const auto place = mapa.find(campo);
            benchmark::DoNotOptimize(place == mapa.end() ? 0 : place->second);
        }
    estado.SetItemsProcessed(estado.iterations() * 3303);
}
BENCHMARK(MagnitudesInAMap)->Name("Field look-up/std::unordered_map");

void ValuesAsTexts(benchmark::State& estado) {
    const FieldFormat formato(TEnumCampo(112), MAG_Distance, {});
    TValCampo v;
    for (auto _ : estado)
        for (int i = 0; i < kMillion; i++) {
            // The same v serves every value: the number and the unit are set again before each
            // call, and Format leaves its text in v.texto.
            v.valor = i * 1.37;
            v.unidad = 0;
            formato.Format(v);
            benchmark::DoNotOptimize(v.texto.c_str());
        }
    estado.SetItemsProcessed(estado.iterations() * kMillion);
}
BENCHMARK(ValuesAsTexts)->Name("A million distances as text")->Unit(benchmark::kMillisecond);

void NumbersAsTexts(benchmark::State& estado) {
    char t[64];
    for (auto _ : estado)
        for (int i = 0; i < kMillion; i++) {
            const double km = i * 0.00137;
            // Fewer decimals as the distance grows: i = 1000 is 1.370 km with three, i = 10,000 is
            // 13.70 with two, i = 100,000 is 137.0 with one, and from 1000 km there are none.
            const int decimals = km < 10 ? 3 : km < 100 ? 2 : km < 1000 ? 1 : 0;
            // to_chars adds no terminating zero; the pointer it returns marks the end of the text.
            benchmark::DoNotOptimize(std::to_chars(t, t + 64, km, std::chars_format::fixed, decimals).ptr);
        }
    estado.SetItemsProcessed(estado.iterations() * kMillion);
}
BENCHMARK(NumbersAsTexts)->Name("A million distances as text/std::to_chars")->Unit(benchmark::kMillisecond);

// An element that answers field 112 with its own number. For other fields valor is still written
// into v first, and then the base class decides the result.
struct Elemento : TElementoGPS {
    double valor = 0;
    Elemento() : TElementoGPS(OBJ_Other, nullptr) {}
    bool Retorna_Val_Campo_Global2(TEnumCampo campo, TValCampo& v, TParamsRetValCampo& p) override {
        v.valor = valor;
        return campo == 112 || TElementoGPS::Retorna_Val_Campo_Global2(campo, v, p);
    }
};

struct Elements {
    std::vector<Elemento> elems{100000};
    VectorP<TElementoGPS> lista{100000, 1000, false};

    // A fixed seed gives each benchmark the same elements. Values run from 0 to about 4,294,967,
    // and names are drawn from a million numbers, so some of the 100,000 may repeat.
    Elements() {
        std::mt19937 random(1);
        for (Elemento& e : elems) {
            e.valor = random() / 1000.0;
            e.nombre = ("Waypoint " + std::to_string(random() % 1000000)).c_str();
        }
    }
    // Nothing random happens here: the list is refilled in the order of elems, whose values are
    // random. Without this, each pass after the first would sort a list already in order. The
    // elements belong to elems, and the list only points to them.
    void Shuffle() {
        lista.Vacia(false);
        for (Elemento& e : elems) lista.Anyade(e);
    }
};

void SortElements(benchmark::State& estado) {
    Elements e;
    for (auto _ : estado) {
        // Refilling the list is left out of the time, so that only the sort is measured.
        estado.PauseTiming();
        e.Shuffle();
        estado.ResumeTiming();
        Sort_VectorP_ElementosGPS(e.lista, TEnumCampo(estado.range(0)), 1);
    }
}
BENCHMARK(SortElements)
    ->Name("Sort 100,000 elements by field")
    ->Arg(112)
    ->Arg(2701)
    ->Unit(benchmark::kMillisecond);

// Sorts pairs of a key and a pointer, the key being the number or a copy of the name. Gathering
// the keys is not timed. Pairs with equal keys are ordered by their pointers, that is, by position
// in elems.
template <class Key>
void SortKeys(benchmark::State& estado) {
    const Elements e;
    std::vector<std::pair<Key, const Elemento*>> keys, copia;
    for (const Elemento& one : e.elems)
        if constexpr (std::is_same_v<Key, double>)
            keys.emplace_back(one.valor, &one);
        else
            keys.emplace_back(one.nombre.c_str(), &one);
    for (auto _ : estado) {
        estado.PauseTiming();
        // Sorting spoils the order, so each pass starts from a fresh copy of the unsorted keys.
        copia = keys;
        estado.ResumeTiming();
        std::sort(copia.begin(), copia.end());
    }
}
BENCHMARK(SortKeys<double>)
    ->Name("Sort 100,000 elements by field/std::sort of numbers")
    ->Unit(benchmark::kMillisecond);
BENCHMARK(SortKeys<std::string>)
    ->Name("Sort 100,000 elements by field/std::sort of names")
    ->Unit(benchmark::kMillisecond);

// Hills, 10,000 by 10,000.
std::vector<int16_t> Altitudes() {
    // One row stands for all 10,000. The heights stay between 100 and 2906 (1500 less or plus
    // 1400, plus up to 6), well inside int16_t and the 0 to 4000 range used for colouring.
    std::vector<int16_t> fila(10000);
    for (size_t i = 0; i < fila.size(); i++)
        fila[i] = int16_t(1500 + 1400 * std::sin(double(i) / 150) + double(i % 7));
    return fila;
}

void ColourHeights(benchmark::State& estado) {
    TColorVariableParams c;
    c.SetDegradadoMarMontanya(true);
    c.SetExtremos(0, 4000);
    // The palette and its limits are set before InitFast, and the rows are coloured after it; keep
    // this order.
    c.InitFast();
    const std::vector<int16_t> fila = Altitudes();
    std::vector<TColorIG> colours(fila.size());
    for (auto _ : estado)
        for (int y = 0; y < 10000; y++) {
            c.ColourRow(fila, colours.data());
            benchmark::DoNotOptimize(colours.data());
            // Makes the compiler treat the colours as read, so that it cannot drop or merge the
            // repeated writes of the same row.
            benchmark::ClobberMemory();
        }
    estado.SetItemsProcessed(estado.iterations() * 100 * kMillion);
}
BENCHMARK(ColourHeights)->Name("Colour 100 million heights")->Unit(benchmark::kMillisecond);

// The same as files, in memory where /dev/shm is; most of its time is its own work.
void ColourHeightsWithGdaldem(benchmark::State& estado) {
    namespace fs = std::filesystem;
    const fs::path raiz = fs::exists("/dev/shm") ? "/dev/shm" : fs::temp_directory_path();
    // The process number keeps two runs at the same time out of each other's files.
    const fs::path carpeta = raiz / ("heights" + std::to_string(getpid()));
    fs::create_directories(carpeta);
    const std::vector<int16_t> fila = Altitudes();
    {
        // The inner block closes h.raw, flushing it, before gdaldem is started.
        std::ofstream datos(carpeta / "h.raw", std::ios::binary);
        // 20,000 bytes are 10,000 heights of two bytes, so the file takes 200 MB. They are written
        // in the machine's own byte order, while the header declares little-endian.
        for (int y = 0; y < 10000; y++) datos.write(reinterpret_cast<const char*>(fila.data()), 20000);
        std::ofstream(carpeta / "h.hdr") << "ENVI\nsamples=10000\nlines=10000\nbands=1\ndata type=2\n"
                                            "interleave=bsq\nbyte order=0\nheader offset=0\n";
        // Each line is a height and its red, green and blue. The entries at 1 and 1.001 make a
        // sudden change from blue to green, where the other neighbours blend gradually.
        std::ofstream(carpeta / "colours")
            << "-10000 0 0 0\n-5000 0 0 119\n-10 0 0 255\n1 0 0 255\n1.001 0 255 0\n"
               "1000 255 255 0\n2000 128 64 0\n3000 255 255 255\n4000 0 255 255\n";
    }
    // Changing folder first lets the command use bare file names. Starting the shell and gdaldem,
    // reading and writing are all within the time.
    const std::string orden =
        "cd " + carpeta.string() + " && gdaldem color-relief -q -of ENVI h.raw colours out.raw";
    for (auto _ : estado)
        if (std::system(orden.c_str())) estado.SkipWithError("gdaldem failed");
    fs::remove_all(carpeta);
    estado.SetItemsProcessed(estado.iterations() * 100 * kMillion);
}
// The work happens in a child process, which this process's own processor time does not show, so
// wall time is used.
BENCHMARK(ColourHeightsWithGdaldem)
    ->Name("Colour 100 million heights/gdaldem color-relief")
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace
