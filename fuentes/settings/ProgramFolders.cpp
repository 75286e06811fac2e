#include "settings/ProgramFolders.h"

#include <stdlib.h>
#include <unistd.h>

#include <filesystem>

#include "base/System.h"
#include "files/folders/TFitxUtils.h"

static DString provisional;  // the folder that stands for one that can't be written

static bool Sirve(const DString& carpeta) {
    return TFitxUtils::Verifica_Existencia_Carpeta(carpeta, true) &&
           access(carpeta.c_str(), W_OK | X_OK) == 0;
}

static void Asegura(DString& carpeta, const char* nombre) {
    if (Sirve(carpeta)) return;
    if (!provisional.strlen()) {
        std::error_code fallo;
        std::string patron = std::filesystem::temp_directory_path(fallo).string() + "/VarnoGPS-XXXXXX";
        if (mkdtemp(patron.data())) provisional = patron.c_str();
    }
    carpeta = provisional;
    carpeta << "/" << nombre;
    Sirve(carpeta);
}

bool Apple_Init_Paths(const char* nombre, DString& error) {
    TCarpetasSistema c = Carpetas_del_Sistema(nombre);
    const DString querida = c.appdata;
    Asegura(c.appdata, "data");
    Asegura(c.cache, "cache");
    Asegura(c.temp, "temp");
    TStringNomFitx::Set_Carpetas(c.programa, c.datos, c.appdata, c.appdata, c.cache, c.temp);
    if (c.appdata == querida) return true;
    error << querida;
    return false;
}

void Borra_Rutas_Provisionales() {
    if (provisional.strlen()) TFitxUtils::Borra_Carpeta(provisional);
    provisional = "";
}
