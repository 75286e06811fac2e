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

// A file that is missing or can't be read gives an empty string, which callers treat as an absent
// value.
std::string FirstLine(const fs::path& f) {
    std::string line;
    std::ifstream file(f);
    std::getline(file, line);
    return line;
}

}  // namespace

bool iPhoneMac_MachineId(DString& t) {
    static constexpr char kLetters[] = "0123456789ABCDEFGHJKLMNPQRSTUVWX";
    const std::string id = FirstLine("/etc/machine-id");
    // Without a usable identifier all such machines get the same text, and false tells the caller
    // so.
    if (id.size() < 32) {
        t = "VARNOGPSPERDO0000000";
        return false;
    }
    // Programs must not tell the machine's own identifier: this one is made of it, and only ours.
    const std::string out = id + "VarnoGPSPerdo";
    uint8_t digest[MD5_DIGEST_LENGTH];
    MD5_CTX md5;
    MD5Init(&md5);
    MD5Update(&md5, reinterpret_cast<const uint8_t*>(out.data()), out.size());
    MD5Final(digest, &md5);

    t = "";
    for (int i = 0; i < 20; ++i) {  // 5 bits a letter
        const int bit = i * 5;
        // Two neighbouring bytes hold any group of five bits. The second letter starts at bit 5:
        // bytes 0 and 1 shifted right by 6 leave bits 5 to 9. The last group starts at bit 95 and
        // ends in byte 12 of 16.
        const int two = digest[bit / 8] << 8 | digest[bit / 8 + 1];
        t << kLetters[two >> (11 - bit % 8) & 31];
    }
    return true;
}

void Mac_GetOSDisplayString(DString& t) {
    std::string name = "Linux";
    std::ifstream file("/etc/os-release");
    for (std::string line; std::getline(file, line);) {
        if (line.compare(0, 12, "PRETTY_NAME=") != 0) continue;
        name = line.substr(12);
        // The value usually stands in quotes, which are taken off at both ends.
        if (name.size() > 1 && name.front() == '"') name = name.substr(1, name.size() - 2);
    }
    t << name.c_str();
}

DString DesktopLanguage() {
    std::string_view locale = "en";
    // The last variable that is set wins, so LANGUAGE goes before LC_ALL, LC_MESSAGES and LANG.
    // Then es_ES.UTF-8 is cut to es, and a list such as de:en to its first entry, de.
    for (const char* variable : {"LANG", "LC_MESSAGES", "LC_ALL", "LANGUAGE"})
        if (const char* value = getenv(variable); value && *value) locale = value;
    return std::string(locale.substr(0, locale.find_first_of("_.:@"))).c_str();
}

double TGestorRAM::Limit = 0;

bool TGestorRAM::HayMemoriaTotal(double bytes) {
    const double machine = double(sysconf(_SC_PHYS_PAGES)) * double(sysconf(_SC_PAGE_SIZE));
    // Compares with the whole memory of the machine, not with what is free. A positive Limit takes
    // its place.
    return (Limit > 0 ? Limit : machine) > bytes;
}

bool TBaterias::GetStatus(bool& external, int& percentage, int& state) {
    external = true;
    percentage = -1;
    state = 0;
    bool hasNetwork = false, onNetwork = false;
    std::error_code failure;
    // Without this folder the loop doesn't run, and the values above describe a machine on
    // external power with no battery.
    for (fs::directory_iterator i("/sys/class/power_supply", failure), end; !failure && i != end;
         i.increment(failure)) {
        const fs::path f = i->path();
        const std::string type = FirstLine(f / "type");
        if (type == "Battery" && FirstLine(f / "scope") != "Device") {  // not a mouse's or a phone's
            const std::string charge = FirstLine(f / "capacity");
            const std::string text = FirstLine(f / "status");
            if (!charge.empty()) percentage = DString(charge.c_str()).atoi();
            state = text == "Discharging" ? 1 : text == "Charging" ? 2 : text == "Full" ? 3 : 0;
        } else if (type == "Mains" || type == "USB") {
            hasNetwork = true;
            // One connected supply among several is enough.
            onNetwork |= FirstLine(f / "online") == "1";
        }
    }
    // With a battery but no listed supply, its state decides: anything but discharging counts as
    // external power.
    if (percentage >= 0 || state) external = hasNetwork ? onNetwork : state != 1;
    return true;
}
