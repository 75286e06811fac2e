#pragma once
#include "base/DString.h"

// How a map is obtained, as scripts describe it: "Tipo=1|URLprivate=/maps/a.rmap|VersionVarno=700".
struct TMapaDownload {
    enum Kind { AtPrivateAddress = 1, NotDownloadable = 4, NotDownloadable2 = 6 };

    int kind = 0;
    DString privateAddress;
    DString downloadModule, downloadParameter, mapModule;
    int downloadModuleVersion = 0, mapModuleVersion = 0;
    int requiredVersion = 0;  // of this program, times 100

    bool Lee_Script2006(const char* script);  // always true
    bool EsDescargable() const { return kind != NotDownloadable && kind != NotDownloadable2; }
};
