// Names of files that stay right when the user's folders move.
#include <iterator>

#include "settings/MovedHome.h"
#include "settings/TConfig.h"

// In the order in which they are looked for, in both directions.
static constexpr const char* kMacros[] = {
    "$(VarnoGPSSymbols)", "$(VarnoGPS)",       "$(VarnoGPSData)",           "$(VarnoGPSTracks)",
    "$(VarnoGPSWpts)",    "$(VarnoGPSRoutes)", "$(VarnoGPSMaps)",           "$(VarnoGPSDownloads)",
    "$(VarnoGPSRadars)",  "$(VarnoGPSPOIs)",   "$(VarnoGPSRadarsDownload)", "$(VarnoGPSMyDocs)",
    "$(VarnoGPSAppMain)"};

// The enum numbers the folders in the order of kMacros, so a new macro needs its place in both. A
// folder that isn't known comes back as "".
DString TConfig::GetMacroRealDir(int i) const {
    enum {
        Symbols,
        Program,
        AppData,
        Tracks,
        Waypoints,
        Routes,
        Maps,
        Downloads,
        Radars,
        Pois,
        RadarDownloads,
        Documents,
        AppMain
    };
    TStringNomFitx real;
    DString text;
    switch (i) {
        case Symbols:
            real = TStringNomFitx(TStringNomFitx::Ret_Path_Exe()) << "symbols";
            break;
        case Program:
            real = TStringNomFitx::Ret_Path_Exe();
            break;
        case AppData:
            real = TStringNomFitx::Ret_Path_AppData();
            break;
        case Tracks:
            real = GetDirVuelos();
            break;
        case Waypoints:
            real = GetDirWpts();
            break;
        case Routes:
            real = GetDirRutas();
            break;
        case Maps:
            real = GetDirMapas();
            break;
        case Downloads:
            real = Directorios.dir_downloads;
            break;
        case Radars:
            real = GetDirRadars(text, true);
            break;
        case Pois:
            real = GetDirPOIs(text);
            break;
        case RadarDownloads:
            real = GetDirRadars(text, false);
            break;
        case Documents:
            real = GetDirMyDocs(text);
            break;
        case AppMain:
            real = TStringNomFitx::Ret_Path_AppMain();
            break;
    }
    const int n = real.strlen();
    // Without the final "/" a macro and its folder can be exchanged as they stand, since the rest
    // of the name brings its own.
    return n && real[n - 1] == '/' ? real.SubString(0, n - 1) : DString(real);
}

// The macro counts only at the start of the name, and its ")" keeps "$(VarnoGPS)" apart from
// "$(VarnoGPSMaps)". False leaves the name as it was. A name without a macro may still lie in a
// home that the profile has left.
bool TConfig::Decodifica_MacrosVarnoGPS(TStringNomFitx& name) const {
    for (int i = 0; i < std::ssize(kMacros); ++i) {
        if (!name.View().starts_with(kMacros[i])) continue;
        const DString real = GetMacroRealDir(i);
        if (!real.strlen()) return false;
        name.Sustituye(kMacros[i], real);
        name.Arregla_dir_carac();
        return true;
    }
    return IsInFormerHome(name);
}

// The first folder that fits wins, not the longest, which is why the symbols come before the
// program folder that holds them.
bool TConfig::Codifica_MacrosVarnoGPS(TStringNomFitx& name) const {
    for (int i = 0; i < std::ssize(kMacros); ++i) {
        const DString real = GetMacroRealDir(i);
        const int n = real.strlen();
        // The name must end or go on with "/" after the folder: with maps in "/data/maps",
        // "/data/maps/a.map" becomes "$(VarnoGPSMaps)/a.map", but "/data/maps2/a.map" doesn't fit.
        if (!n || !name.View().starts_with(real.View()) || (name.strlen() > n && name[n] != '/')) continue;
        name.Texto() = DString(kMacros[i]) << name.SubString(n);
        return true;
    }
    return false;
}
