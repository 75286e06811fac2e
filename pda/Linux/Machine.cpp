// What machine and system this is, its memory and its power.
#include <md5.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

#include "base/System.h"

namespace fs = std::filesystem;

namespace {

std::string FirstLine(const fs::path& f) {
    std::string linea;
    std::ifstream fichero(f);
    std::getline(fichero, linea);
    return linea;
}

}  // namespace

bool iPhoneMac_MachineId(DString& t) {
    static constexpr char kLetters[] = "0123456789ABCDEFGHJKLMNPQRSTUVWX";
    const std::string id = FirstLine("/etc/machine-id");
    if (id.size() < 32) {
        t = "VARNOGPSPERDO0000000";
        return false;
    }
    // Programs must not tell the machine's own identifier: this one is made of it, and only ours.
    const std::string out = id + "VarnoGPSPerdo";
    uint8_t resumen[MD5_DIGEST_LENGTH];
    MD5_CTX md5;
    MD5Init(&md5);
    MD5Update(&md5, reinterpret_cast<const uint8_t*>(out.data()), out.size());
    MD5Final(resumen, &md5);

    t = "";
    for (int i = 0; i < 20; ++i) {  // 5 bits a letter
        const int bit = i * 5;
        const int two = resumen[bit / 8] << 8 | resumen[bit / 8 + 1];
        t << kLetters[two >> (11 - bit % 8) & 31];
    }
    return true;
}

void Mac_GetOSDisplayString(DString& t) {
    std::string nombre = "Linux";
    std::ifstream fichero("/etc/os-release");
    for (std::string linea; std::getline(fichero, linea);) {
        if (linea.compare(0, 12, "PRETTY_NAME=") != 0) continue;
        nombre = linea.substr(12);
        if (nombre.size() > 1 && nombre.front() == '"') nombre = nombre.substr(1, nombre.size() - 2);
    }
    t << nombre.c_str();
}

DString DesktopLanguage() {
    std::string_view locale = "en";
    for (const char* variable : {"LANG", "LC_MESSAGES", "LC_ALL", "LANGUAGE"})
        if (const char* value = getenv(variable); value && *value) locale = value;
    return std::string(locale.substr(0, locale.find_first_of("_.:@"))).c_str();
}

double TGestorRAM::Limit = 0;

bool TGestorRAM::HayMemoriaTotal(double bytes) {
    const double machine = double(sysconf(_SC_PHYS_PAGES)) * double(sysconf(_SC_PAGE_SIZE));
    return (Limit > 0 ? Limit : machine) > bytes;
}

bool TBaterias::GetStatus(bool& external, int& percentage, int& estado) {
    external = true;
    percentage = -1;
    estado = 0;
    bool hasNetwork = false, onNetwork = false;
    std::error_code failure;
    for (fs::directory_iterator i("/sys/class/power_supply", failure), fin; !failure && i != fin;
         i.increment(failure)) {
        const fs::path f = i->path();
        const std::string tipo = FirstLine(f / "type");
        if (tipo == "Battery" && FirstLine(f / "scope") != "Device") {  // not a mouse's or a phone's
            const std::string charge = FirstLine(f / "capacity");
            const std::string texto = FirstLine(f / "status");
            if (!charge.empty()) percentage = DString(charge.c_str()).atoi();
            estado = texto == "Discharging" ? 1 : texto == "Charging" ? 2 : texto == "Full" ? 3 : 0;
        } else if (tipo == "Mains" || tipo == "USB") {
            hasNetwork = true;
            onNetwork |= FirstLine(f / "online") == "1";
        }
    }
    if (percentage >= 0 || estado) external = hasNetwork ? onNetwork : estado != 1;
    return true;
}
