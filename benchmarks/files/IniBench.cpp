/*
 * Measures two costs of settings: reading one value that is already there, beside an atomic load,
 * and opening a file and reading its 800 integers, beside GKeyFile. Both file benchmarks write the
 * same generated file before their loops and remove it afterwards. Sums and loaded values go
 * through DoNotOptimize so that the reads are not compiled away.
 */
#include <benchmark/benchmark.h>
#include <glib.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>
#include <vector>

#include "files/ini/TConfiguracion.h"
#include "files/ini/TvarConfig.h"

// Settings: reading one against a plain atomic number, opening a file of 800 keys and reading all of them
// against GLib's GKeyFile.

static void ReadOneSetting(benchmark::State& state) {
    TConfiguracion c("", true);
    TintConfig n(true, "General", "num", c, 3);
    for (auto _ : state) benchmark::DoNotOptimize(n.GetValor());
}
BENCHMARK(ReadOneSetting);

static void ReadOneAtomic(benchmark::State& state) {
    std::atomic<int> n = 3;
    for (auto _ : state) benchmark::DoNotOptimize(n.load());
}
BENCHMARK(ReadOneAtomic);

static constexpr int kNumSections = 40, kNumKeys = 20;
static std::string Section(int i) { return "Section" + std::to_string(i); }
static std::string Key(int i) { return "Some_Setting_" + std::to_string(i); }

static std::string File() {
    const std::string nombre = std::filesystem::temp_directory_path() / "bench-gps.ini";
    std::ofstream f(nombre);
    for (int s = 0; s < kNumSections; ++s) {
        f << '[' << Section(s) << "]\r\n";
        // Each value tells its place: section 2, key 5 holds 2005. With 20 keys a section, no two
        // values are equal.
        for (int k = 0; k < kNumKeys; ++k) f << Key(k) << "=" << 1000 * s + k << "\r\n";
    }
    return nombre;
}

static void Open800Keys(benchmark::State& state) {
    const std::string nombre = File();
    for (auto _ : state) {
        state.PauseTiming();
        auto c = std::make_unique<TConfiguracion>(nombre.c_str());
        // The settings are attached to the configuration before Init, with the clock stopped, so
        // the time covers Init and the 800 reads but not the building of names and objects.
        std::vector<std::unique_ptr<TintConfig>> settings;
        for (int s = 0; s < kNumSections; ++s)
            for (int k = 0; k < kNumKeys; ++k)
                settings.push_back(
                    std::make_unique<TintConfig>(true, Section(s).c_str(), Key(k).c_str(), *c));
        state.ResumeTiming();
        c->Init();
        int sum = 0;
        for (const auto& a : settings) sum += a->GetValor();
        benchmark::DoNotOptimize(sum);
        state.PauseTiming();
        // The settings were built on *c, so they go first and the configuration after them.
        settings.clear();
        c.reset();
        state.ResumeTiming();
    }
    std::filesystem::remove(nombre);
}
BENCHMARK(Open800Keys)->Unit(benchmark::kMicrosecond);

static void Open800KeysByGKeyFile(benchmark::State& state) {
    const std::string nombre = File();
    // The names are made ahead, so that building strings does not count against GLib.
    std::vector<std::pair<std::string, std::string>> names;
    for (int s = 0; s < kNumSections; ++s)
        for (int k = 0; k < kNumKeys; ++k) names.emplace_back(Section(s), Key(k));
    for (auto _ : state) {
        GKeyFile* f = g_key_file_new();
        g_key_file_load_from_file(f, nombre.c_str(), G_KEY_FILE_KEEP_COMMENTS, nullptr);
        int sum = 0;
        for (const auto& [s, k] : names) sum += g_key_file_get_integer(f, s.c_str(), k.c_str(), nullptr);
        benchmark::DoNotOptimize(sum);
        // Freeing is left out of the time here too, to match Open800Keys.
        state.PauseTiming();
        g_key_file_free(f);
        state.ResumeTiming();
    }
    std::filesystem::remove(nombre);
}
BENCHMARK(Open800KeysByGKeyFile)->Unit(benchmark::kMicrosecond);
