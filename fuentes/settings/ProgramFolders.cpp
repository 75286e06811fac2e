#include "settings/ProgramFolders.h"

#include <stdlib.h>
#include <unistd.h>

#include <filesystem>

#include "base/System.h"
#include "files/folders/TFitxUtils.h"

static DString provisional;  // the folder that stands for one that can't be written

static bool IsUsable(const DString& folder) {
    return TFitxUtils::Verifica_Existencia_Carpeta(folder, true) && access(folder.c_str(), W_OK | X_OK) == 0;
}

static void Ensure(DString& folder, const char* name) {
    if (IsUsable(folder)) return;
    if (!provisional.strlen()) {
        std::error_code failure;
        std::string pattern = std::filesystem::temp_directory_path(failure).string() + "/VarnoGPS-XXXXXX";
        if (mkdtemp(pattern.data())) provisional = pattern.c_str();
    }
    folder = provisional;
    folder << "/" << name;
    IsUsable(folder);
}

bool Apple_Init_Paths(const char* name, DString& error) {
    SystemFolders c = GetSystemFolders(name);
    const DString wanted = c.appdata;
    Ensure(c.appdata, "data");
    Ensure(c.cache, "cache");
    Ensure(c.temp, "temp");
    TStringNomFitx::SetFolders(c.program, c.datos, c.appdata, c.appdata, c.cache, c.temp);
    if (c.appdata == wanted) return true;
    error << wanted;
    return false;
}

void DeleteTemporaryFolders() {
    if (provisional.strlen()) TFitxUtils::Borra_Carpeta(provisional);
    provisional = "";
}
