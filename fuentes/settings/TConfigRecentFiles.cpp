#include "settings/TConfigRecentFiles.h"

#include "settings/TConfig.h"

static constexpr const char* kLooseExtensions[] = {  // of what nobody opens by itself
    "ICO", "BMP", "PNG", "XML",  "MDB",  "GZ",  "ZIP", "FBK",      "OLC", "TXT",
    "CSV", "DWG", "DTM", "HTML", "HTM",  "3di", "3ds", "EXE",      "AVI", "RAS",
    "RS",  "WAV", "TAB", "MIF",  "CKEY", "POL", "DBF", "hipcolrs", "vlay"};

TConfigRecentFiles::TConfigRecentFiles(bool linked, const char* clave, TConfiguracion& store)
    : Recent(linked, clave, store),
      Last_Track(linked, "Files", "Last_Track", store),
      Last_Maps(linked, "Files", "Last_Maps", store) {}

template <class Lista>
static bool IsOneOf(const TStringNomFitx& nombre, const Lista& extensiones) {
    return std::ranges::any_of(extensiones, [&](const char* e) { return nombre.es_extension(e); });
}

void TConfigRecentFiles::Nuevo_Archivo(const char* nombre, bool filter) {
    const TStringNomFitx fichero(nombre);
    if (!fichero.strlen()) return;
    if (filter && (!fichero.extension().strlen() || IsOneOf(fichero, kLooseExtensions))) return;
    if (TStringNomFitx(fichero).Resta_Path(::Config->Directorios.Temporal)) return;
    Recent.Nuevo_Archivo(fichero);
    if (fichero.es_extension("TRK")) Last_Track = fichero;
    if (IsOneOf(fichero, std::initializer_list<const char*>{"MAP", "IMP", "MPV", "MPR"})) Last_Maps = fichero;
}
