// Names of files that stay right when the user's folders move.
#include <iterator>

#include "settings/TConfig.h"

// In the order in which they are looked for, in both directions.
static constexpr const char* macros[] = {
    "$(VarnoGPSSymbols)", "$(VarnoGPS)",       "$(VarnoGPSData)",           "$(VarnoGPSTracks)",
    "$(VarnoGPSWpts)",    "$(VarnoGPSRoutes)", "$(VarnoGPSMaps)",           "$(VarnoGPSDownloads)",
    "$(VarnoGPSRadars)",  "$(VarnoGPSPOIs)",   "$(VarnoGPSRadarsDownload)", "$(VarnoGPSMyDocs)",
    "$(VarnoGPSAppMain)"};

DString TConfig::GetMacroRealDir(int i) const {
    TStringNomFitx real;
    DString texto;
    switch (i) {
        case 0:
            real = TStringNomFitx(TStringNomFitx::Ret_Path_Exe()) << "symbols";
            break;
        case 1:
            real = TStringNomFitx::Ret_Path_Exe();
            break;
        case 2:
            real = TStringNomFitx::Ret_Path_AppData();
            break;
        case 3:
            real = GetDirVuelos();
            break;
        case 4:
            real = GetDirWpts();
            break;
        case 5:
            real = GetDirRutas();
            break;
        case 6:
            real = GetDirMapas();
            break;
        case 7:
            real = Directorios.dir_downloads;
            break;
        case 8:
            real = GetDirRadars(texto, true);
            break;
        case 9:
            real = GetDirPOIs(texto);
            break;
        case 10:
            real = GetDirRadars(texto, false);
            break;
        case 11:
            real = GetDirMyDocs(texto);
            break;
        case 12:
            real = TStringNomFitx::Ret_Path_AppMain();
            break;
    }
    const int n = real.strlen();
    return n && real[n - 1] == '/' ? real.SubString(0, n - 1) : DString(real);
}

bool TConfig::Decodifica_MacrosVarnoGPS(TStringNomFitx& nombre) const {
    for (int i = 0; i < std::ssize(macros); ++i) {
        if (!nombre.Vista().starts_with(macros[i])) continue;
        const DString real = GetMacroRealDir(i);
        if (!real.strlen()) return false;
        nombre.Sustituye(macros[i], real);
        nombre.Arregla_dir_carac();
        return true;
    }
    return false;
}

bool TConfig::Codifica_MacrosVarnoGPS(TStringNomFitx& nombre) const {
    for (int i = 0; i < std::ssize(macros); ++i) {
        const DString real = GetMacroRealDir(i);
        const int n = real.strlen();
        if (!n || !nombre.Vista().starts_with(real.Vista()) || (nombre.strlen() > n && nombre[n] != '/'))
            continue;
        nombre.Texto() = DString(macros[i]) << nombre.SubString(n);
        return true;
    }
    return false;
}
