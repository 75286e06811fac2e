#include "settings/TConfigRecentFiles.h"

#include "settings/TConfig.h"

static constexpr const char* extensiones_sueltas[] = {  // of what nobody opens by itself
    "ICO", "BMP", "PNG", "XML",  "MDB",  "GZ",  "ZIP", "FBK",      "OLC", "TXT",
    "CSV", "DWG", "DTM", "HTML", "HTM",  "3di", "3ds", "EXE",      "AVI", "RAS",
    "RS",  "WAV", "TAB", "MIF",  "CKEY", "POL", "DBF", "hipcolrs", "vlay"};

TConfigRecentFiles::TConfigRecentFiles(bool ligado, const char* clave, TConfiguracion& almacen)
    : Recent(ligado, clave, almacen),
      Last_Track(ligado, "Files", "Last_Track", almacen),
      Last_Maps(ligado, "Files", "Last_Maps", almacen) {}

template <class Lista>
static bool Es_Una_De(const TStringNomFitx& nombre, const Lista& extensiones) {
    return std::ranges::any_of(extensiones, [&](const char* e) { return nombre.es_extension(e); });
}

void TConfigRecentFiles::Nuevo_Archivo(const char* nombre, bool filtra) {
    const TStringNomFitx fichero(nombre);
    if (!fichero.strlen()) return;
    if (filtra && (!fichero.extension().strlen() || Es_Una_De(fichero, extensiones_sueltas))) return;
    if (TStringNomFitx(fichero).Resta_Path(::Config->Directorios.Temporal)) return;
    Recent.Nuevo_Archivo(fichero);
    if (fichero.es_extension("TRK")) Last_Track = fichero;
    if (Es_Una_De(fichero, std::initializer_list<const char*>{"MAP", "IMP", "MPV", "MPR"}))
        Last_Maps = fichero;
}
