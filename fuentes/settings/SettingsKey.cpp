#include "settings/SettingsKey.h"

#include <cstdio>
#include <filesystem>
#include <map>
#include <mutex>
#include <random>

#include "base/TStringNomFitx.h"

namespace fs = std::filesystem;

static constexpr size_t largo = 32;

static std::string Sortea() {
    static constexpr char letras[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    std::random_device azar;  // the system's own source
    std::uniform_int_distribution<size_t> una(0, sizeof letras - 2);
    std::string llave;
    while (llave.size() < largo) llave += letras[una(azar)];
    return llave;
}

static std::string Lee(const std::string& fichero) {
    std::string llave(largo, 0);
    FILE* f = std::fopen(fichero.c_str(), "rb");
    if (!f) return {};
    llave.resize(std::fread(llave.data(), 1, largo, f));
    std::fclose(f);
    return llave;
}

// The key that stands in the file from now on. It gets its name when it is whole, and nobody else may read it
// at any moment; another instance may do the same right now.
static std::string Crea(const std::string& fichero) {
    std::error_code fallo;
    fs::remove(fichero, fallo);  // a short one, left by a full disk
    const std::string llave = Sortea();
    const std::string parcial = fichero + "." + Sortea();
    FILE* f = std::fopen(parcial.c_str(), "wbx");
    if (!f) return llave;
    fs::permissions(parcial, fs::perms::owner_read | fs::perms::owner_write, fallo);
    const bool escrita = !fallo && std::fwrite(llave.data(), 1, largo, f) == largo;
    if (std::fclose(f) == 0 && escrita) {
        fs::create_hard_link(parcial, fichero, fallo);  // where there is one already, that one counts
        if (fallo && !fs::exists(fichero)) fs::rename(parcial, fichero, fallo);  // cards know no links
    }
    fs::remove(parcial, fallo);
    const std::string guardada = Lee(fichero);
    return guardada.size() == largo ? guardada : llave;
}

const std::string& Llave_Ajustes() {
    static std::mutex cerrojo;
    static std::map<std::string, std::string> llaves;  // by file, for programs that change the folder
    const std::lock_guard cierra(cerrojo);
    TStringNomFitx fichero("gps.key");
    fichero.Set_Path_AppData();
    std::string& llave = llaves[fichero.c_str()];
    if (llave.empty() && (llave = Lee(fichero.c_str())).size() < largo) llave = Crea(fichero.c_str());
    return llave;
}
