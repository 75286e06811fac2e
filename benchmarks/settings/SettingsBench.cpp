/*
 * Times two pairs of loops: one value read from memory beside an atomic, and a whole file read by
 * the program beside GLib. Keys() joins the second pair: at its first call it takes the names from
 * a table, writes an ini file with them and points the program's folders there, so both readers
 * open the same file. It must therefore run before TConfig is initialised or the path is asked
 * for. The global Config is shared, and StartAndReadAll replaces it.
 */
#include <benchmark/benchmark.h>
#include <glib.h>

#include <atomic>
#include <filesystem>
#include <fstream>

#include "settings/TConfig.h"

// The program's own settings: reading one that differs by profile against a plain atomic number, and a start
// with all 800 of them in the file, read and written as texts, against GLib's GKeyFile.

static void ReadProfileSetting(benchmark::State& state) {
    // The reference points into the present Config and is taken anew at each run, since it would
    // not survive the delete in StartAndReadAll.
    const auto& v = Config->TiempoReal.PopupWake_Alert;
    for (auto _ : state) benchmark::DoNotOptimize(v.GetValor());
}
BENCHMARK(ReadProfileSetting);

static void ReadAtomic(benchmark::State& state) {
    std::atomic<int> n = 3;
    for (auto _ : state) benchmark::DoNotOptimize(n.load());
}
BENCHMARK(ReadAtomic);

struct Key {
    std::string sec, clave;
};

// A folder whose gps.ini holds all settings, and their names.
static const std::vector<Key>& Keys() {
    static const std::vector<Key> kKeys = [] {
        std::vector<Key> v;
        std::ifstream f(SETTINGS_TABLE);
        for (std::string linea; std::getline(f, linea);) {
            // Fields are parted by tabs: the first is the section, the second the key. In a line
            // "ab", tab, "cd", tab, "1" the tabs are at 2 and 5, so the key starts at 3 and has 5
            // - 2 - 1 = 2 characters.
            const size_t a = linea.find('\t');
            if (linea[0] != '#')
                v.push_back({linea.substr(0, a), linea.substr(a + 1, linea.find('\t', a + 1) - a - 1)});
        }
        const auto carpeta = std::filesystem::temp_directory_path() / "bench-settings";
        std::filesystem::create_directories(carpeta);
        std::ofstream ini(carpeta / "gps.ini");
        std::string sec;
        for (const Key& c : v) {
            // Writes a header when the section changes from the line before, and notes the new one
            // in the same expression. Keys of a section are expected to stand together in the
            // table.
            if (c.sec != sec) ini << '[' << (sec = c.sec) << "]\r\n";
            ini << c.clave << "=1\r\n";
        }
        TStringNomFitx::SetFolders("", carpeta.c_str(), carpeta.c_str(), "", "", "");
        // The stream is closed as the lambda returns, so the file is complete before any caller
        // reads it.
        return v;
    }();
    return kKeys;
}

static void StartAndReadAll(benchmark::State& state) {
    const auto& keys = Keys();
    DString t;
    for (auto _ : state) {
        // A new object at each turn makes each a true start. The last one stays in place for
        // whatever runs next.
        delete Config;
        Config = new TConfig;
        Config->Init();
        for (const Key& c : keys) Config->GetValorStr(c.sec.c_str(), c.clave.c_str(), t);
    }
}
BENCHMARK(StartAndReadAll)->Unit(benchmark::kMicrosecond);

static void ReadAllByGKeyFile(benchmark::State& state) {
    const auto& keys = Keys();
    TStringNomFitx nombre("gps.ini");
    nombre.Set_Path_AppData();
    for (auto _ : state) {
        GKeyFile* f = g_key_file_new();
        g_key_file_load_from_file(f, nombre.c_str(), G_KEY_FILE_KEEP_COMMENTS, nullptr);
        // GLib returns a fresh copy of each text, so its release belongs to the cost of reading
        // it.
        for (const Key& c : keys) g_free(g_key_file_get_string(f, c.sec.c_str(), c.clave.c_str(), nullptr));
        g_key_file_free(f);
    }
}
BENCHMARK(ReadAllByGKeyFile)->Unit(benchmark::kMicrosecond);
