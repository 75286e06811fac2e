/*
 * Notices that the profile lies in another home than its settings say, and rewrites the paths in
 * gps.ini. FollowMovedHome compares the stored cache folder with the one expected now, and
 * remembers each home left. IsInFormerHome uses that memory for names met later, so
 * FollowMovedHome has to run first.
 */
#include "settings/MovedHome.h"

#include <unistd.h>

#include <cstdlib>
#include <fstream>

#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/ini/IniText.h"
#include "files/io/DiskPath.h"

namespace {

constexpr char kSection[] = "Directorios", kFormerHomes[] = "FormerHomes";

std::string formerHomes;  // each with a ";"

std::string Home() {
    const char* const home = getenv("HOME");
    return home ? home : "";
}

// "": it is still the same. The folder for cached web maps tells it, which is in the profile from its first
// start on.
std::string HomeLeft(const IniText& settings) {
    TStringNomFitx cacheNow(TStringNomFitx::Ret_Path_AppData());
    cacheNow.Set_Final_Slash();
    cacheNow << "temp/cache/";
    const std::string home = Home();
    // A home of "" or "/" is refused, since every absolute path would seem to lie in it.
    if (home.size() < 2 || !cacheNow.View().starts_with(home + "/")) return {};
    const std::string_view cacheInHome = cacheNow.View().substr(home.size());
    std::string gap;
    const char* const cache = settings.Lee(kSection, "CacheWebMaps", gap);
    if (!cache || !std::string_view(cache).ends_with(cacheInHome)) return {};
    // With "/home/new/.app/temp/cache/" expected and "/home/old/.app/temp/cache/" stored, the
    // common end is cut off and "/home/old" remains.
    const std::string left(cache, std::string_view(cache).size() - cacheInHome.size());
    // Somebody may only try a copy of his profile.
    return left.size() < 2 || left == home || access(left.c_str(), W_OK) == 0 ? std::string() : left;
}

void ReplaceFolder(std::string& text, const std::string& from, const std::string& to) {
    constexpr std::string_view kBeforeNames = "=;,|\"' \n";
    // A match must begin a name, so "/mnt/home/old/" stays, and the "/" after it spares
    // "/home/old2/". Stepping on by one keeps a new home that lies below the old from being
    // replaced again.
    for (size_t at = 0; (at = text.find(from + "/", at)) != text.npos; at++)
        if (at && kBeforeNames.find(text[at - 1]) != kBeforeNames.npos) text.replace(at, from.size(), to);
}

}  // namespace

void FollowMovedHome() {
    TStringNomFitx name("gps.ini");
    name.Set_Path_AppData();
    std::ifstream file(DiskPath(name), std::ios::binary);
    std::string text(std::istreambuf_iterator<char>(file), {}), gap;
    const IniText before(text, IniText::LAST_Counts);
    const char* const known = before.Lee(kSection, kFormerHomes, gap);
    if (known && formerHomes != known) formerHomes = known;
    const std::string left = HomeLeft(before);
    if (left.empty()) return;

    formerHomes += left + ";";
    ReplaceFolder(text, left, Home());
    IniText after(text, IniText::LAST_Counts);
    after.Set(kSection, kFormerHomes, formerHomes);
    text = after.Texto();
    TFicheroZKV out;
    DString ignored;  // the next start tries again
    if (out.Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe, &ignored))
        out.CierraEx(out.PonTokenBin(text.data(), text.size()), &ignored);
}

bool IsInFormerHome(TStringNomFitx& name) {
    // Each entry must end in ";", as FollowMovedHome writes it: the step removes everything up to
    // and including that character.
    for (std::string_view homes = formerHomes; !homes.empty(); homes.remove_prefix(homes.find(';') + 1)) {
        const std::string home(homes.substr(0, homes.find(';')));
        if (!name.View().starts_with(home + "/")) continue;
        // "/home/old/a.gpx" loses the 9 characters of "/home/old" and becomes "/home/new/a.gpx".
        const TStringNomFitx now((Home() + (name.c_str() + home.size())).c_str());
        if (TFitxUtils::Verifica_Existencia_Archivo(name) || !now.Verifica_Existencia_Carpeta(true))
            return false;
        name = now;
        return true;
    }
    return false;
}
