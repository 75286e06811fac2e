/*
 * Builds text of about 50 MB with DString and then with std::string, in two kinds: one with
 * coordinates, one with whole numbers only. Each pass starts from an empty string, so growing the
 * buffer is part of the time. The finished text goes to DoNotOptimize, or the compiler could drop
 * the work.
 */
#include <benchmark/benchmark.h>

#include <charconv>
#include <string>

#include "base/DString.h"

// A file of 50 MB is built in memory, piece by piece: names, whole numbers and coordinates.

namespace {

constexpr int kSize = 50'000'000;

void TextOfDString(benchmark::State& estado) {
    for (auto _ : estado) {
        DString t;
        // The same 6 as in the to_chars calls of TextOfStdString; coordinates step by 1e-6, so
        // fewer decimals would repeat values.
        t.SetPrecision_Floats(6);
        for (int i = 0; t.strlen() < kSize; ++i)
            t << "<pt id=\"" << i << "\" lat=\"" << 41.5 + i * 1e-6 << "\" lon=\"" << 2.1 - i * 1e-6 << "\"/>"
              << '\n';
        benchmark::DoNotOptimize(t.c_str());
    }
    // The loop stops at the first piece that reaches kSize, so a pass writes some 50 bytes more at
    // most, too little to matter in 50 million.
    estado.SetBytesProcessed(estado.iterations() * kSize);
}

void TextOfStdString(benchmark::State& estado) {
    for (auto _ : estado) {
        std::string t;
        char buf[64];
        // to_chars writes no terminator but returns the end of what it wrote, so just buf up to
        // that end is appended. The pack lets one lambda take an int alone or a double with its
        // format and decimals.
        const auto numero = [&](auto... n) { t.append(buf, std::to_chars(buf, buf + sizeof buf, n...).ptr); };
        for (int i = 0; t.size() < kSize; ++i) {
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
    estado.SetBytesProcessed(estado.iterations() * kSize);
}

// The same without decimals, whose conversion hides the rest.
void IntegersOfDString(benchmark::State& estado) {
    for (auto _ : estado) {
        DString t;
        for (int i = 0; t.strlen() < kSize; ++i) t << "id=" << i << ',';
        benchmark::DoNotOptimize(t.c_str());
    }
    estado.SetBytesProcessed(estado.iterations() * kSize);
}

void IntegersOfStdString(benchmark::State& estado) {
    for (auto _ : estado) {
        std::string t;
        // The longest int, -2147483648, takes 11 characters.
        char buf[16];
        for (int i = 0; t.size() < kSize; ++i) {
            t.append("id=");
            t.append(buf, std::to_chars(buf, buf + sizeof buf, i).ptr);
            t.push_back(',');
        }
        benchmark::DoNotOptimize(t.data());
    }
    estado.SetBytesProcessed(estado.iterations() * kSize);
}

BENCHMARK(TextOfDString)->Unit(benchmark::kMillisecond);
BENCHMARK(TextOfStdString)->Unit(benchmark::kMillisecond);
BENCHMARK(IntegersOfDString)->Unit(benchmark::kMillisecond);
BENCHMARK(IntegersOfStdString)->Unit(benchmark::kMillisecond);

}  // namespace
