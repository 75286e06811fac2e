#include <benchmark/benchmark.h>

#include <charconv>
#include <string>

#include "base/DString.h"

// A file of 50 MB is built in memory, piece by piece: names, whole numbers and coordinates.

namespace {

constexpr int tamanyo = 50'000'000;

void Texto_DString(benchmark::State& estado) {
    for (auto _ : estado) {
        DString t;
        t.SetPrecision_Floats(6);
        for (int i = 0; t.strlen() < tamanyo; ++i)
            t << "<pt id=\"" << i << "\" lat=\"" << 41.5 + i * 1e-6 << "\" lon=\"" << 2.1 - i * 1e-6 << "\"/>"
              << '\n';
        benchmark::DoNotOptimize(t.c_str());
    }
    estado.SetBytesProcessed(estado.iterations() * tamanyo);
}

void Texto_std_string(benchmark::State& estado) {
    for (auto _ : estado) {
        std::string t;
        char buf[64];
        const auto numero = [&](auto... n) { t.append(buf, std::to_chars(buf, buf + sizeof buf, n...).ptr); };
        for (int i = 0; t.size() < tamanyo; ++i) {
            t.append("<pt id=\"");
            numero(i);
            t.append("\" lat=\"");
            numero(41.5 + i * 1e-6, std::chars_format::fixed, 6);
            t.append("\" lon=\"");
            numero(2.1 - i * 1e-6, std::chars_format::fixed, 6);
            t.append("\"/>");
            t.push_back('\n');
        }
        benchmark::DoNotOptimize(t.data());
    }
    estado.SetBytesProcessed(estado.iterations() * tamanyo);
}

// The same without decimals, whose conversion hides the rest.
void Enteros_DString(benchmark::State& estado) {
    for (auto _ : estado) {
        DString t;
        for (int i = 0; t.strlen() < tamanyo; ++i) t << "id=" << i << ',';
        benchmark::DoNotOptimize(t.c_str());
    }
    estado.SetBytesProcessed(estado.iterations() * tamanyo);
}

void Enteros_std_string(benchmark::State& estado) {
    for (auto _ : estado) {
        std::string t;
        char buf[16];
        for (int i = 0; t.size() < tamanyo; ++i) {
            t.append("id=");
            t.append(buf, std::to_chars(buf, buf + sizeof buf, i).ptr);
            t.push_back(',');
        }
        benchmark::DoNotOptimize(t.data());
    }
    estado.SetBytesProcessed(estado.iterations() * tamanyo);
}

BENCHMARK(Texto_DString)->Unit(benchmark::kMillisecond);
BENCHMARK(Texto_std_string)->Unit(benchmark::kMillisecond);
BENCHMARK(Enteros_DString)->Unit(benchmark::kMillisecond);
BENCHMARK(Enteros_std_string)->Unit(benchmark::kMillisecond);

}  // namespace
