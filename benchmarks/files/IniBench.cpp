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

static void LeeUnAjuste(benchmark::State& state) {
    TConfiguracion c("", true);
    TintConfig n(true, "General", "num", c, 3);
    for (auto _ : state) benchmark::DoNotOptimize(n.GetValor());
}
BENCHMARK(LeeUnAjuste);

static void LeeUnAtomico(benchmark::State& state) {
    std::atomic<int> n = 3;
    for (auto _ : state) benchmark::DoNotOptimize(n.load());
}
BENCHMARK(LeeUnAtomico);

static constexpr int num_secciones = 40, num_claves = 20;
static std::string Seccion(int i) { return "Section" + std::to_string(i); }
static std::string Clave(int i) { return "Some_Setting_" + std::to_string(i); }

static std::string Fichero() {
    const std::string nombre = std::filesystem::temp_directory_path() / "bench-gps.ini";
    std::ofstream f(nombre);
    for (int s = 0; s < num_secciones; ++s) {
        f << '[' << Seccion(s) << "]\r\n";
        for (int k = 0; k < num_claves; ++k) f << Clave(k) << "=" << 1000 * s + k << "\r\n";
    }
    return nombre;
}

static void Abre800Claves(benchmark::State& state) {
    const std::string nombre = Fichero();
    for (auto _ : state) {
        state.PauseTiming();
        auto c = std::make_unique<TConfiguracion>(nombre.c_str());
        std::vector<std::unique_ptr<TintConfig>> ajustes;
        for (int s = 0; s < num_secciones; ++s)
            for (int k = 0; k < num_claves; ++k)
                ajustes.push_back(
                    std::make_unique<TintConfig>(true, Seccion(s).c_str(), Clave(k).c_str(), *c));
        state.ResumeTiming();
        c->Init();
        int suma = 0;
        for (const auto& a : ajustes) suma += a->GetValor();
        benchmark::DoNotOptimize(suma);
        state.PauseTiming();
        ajustes.clear();
        c.reset();
        state.ResumeTiming();
    }
    std::filesystem::remove(nombre);
}
BENCHMARK(Abre800Claves)->Unit(benchmark::kMicrosecond);

static void Abre800ClavesGKeyFile(benchmark::State& state) {
    const std::string nombre = Fichero();
    std::vector<std::pair<std::string, std::string>> nombres;
    for (int s = 0; s < num_secciones; ++s)
        for (int k = 0; k < num_claves; ++k) nombres.emplace_back(Seccion(s), Clave(k));
    for (auto _ : state) {
        GKeyFile* f = g_key_file_new();
        g_key_file_load_from_file(f, nombre.c_str(), G_KEY_FILE_KEEP_COMMENTS, nullptr);
        int suma = 0;
        for (const auto& [s, k] : nombres) suma += g_key_file_get_integer(f, s.c_str(), k.c_str(), nullptr);
        benchmark::DoNotOptimize(suma);
        state.PauseTiming();
        g_key_file_free(f);
        state.ResumeTiming();
    }
    std::filesystem::remove(nombre);
}
BENCHMARK(Abre800ClavesGKeyFile)->Unit(benchmark::kMicrosecond);
