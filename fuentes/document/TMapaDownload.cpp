/*
 * Reads how a map is downloaded from a script of key=value pairs separated by "|", trimming blanks
 * before the values are used.
 */
#include "document/TMapaDownload.h"

#include "files/translations/TDiccionarioZKV.h"

bool TMapaDownload::Lee_Script2006(const char* script) {
    constexpr int kFirstVersionWithScripts = 633;
    TDiccionarioZKV values;
    values.Lee_Lineas(script, "|");
    values.Saca_EspaciosTabs_AntesDespues();
    kind = values["Tipo"].atoi();
    privateAddress = values["URLprivate"];
    downloadModule = values["DLLDownload"];
    downloadModuleVersion = values["DLLDownloadVersion"].atoi();
    downloadParameter = values["DLLDownloadParam"];
    mapModule = values["DLLMap"];
    mapModuleVersion = values["DLLMapVersion"].atoi();
    requiredVersion = values["VersionVarno"].atoi();
    // A script without a version, or with one that reads as 0, gets 633.
    if (!requiredVersion) requiredVersion = kFirstVersionWithScripts;
    return true;
}
