#pragma once
#include "base/TStringNomFitx.h"
#include "files/folders/TFitxUtils.h"

// Where routing leaves files for its developers: "debug" in the application's data folder. Ask to make it
// only when there is something to write.
inline TStringNomFitx DebugFile(const char* name, bool makeFolder) {
    TStringNomFitx file = TStringNomFitx::Ret_Path_AppData();
    file << "debug";
    file.Set_Final_Slash();
    if (makeFolder) TFitxUtils::Crea_Carpeta(file);
    return file << name;
}
