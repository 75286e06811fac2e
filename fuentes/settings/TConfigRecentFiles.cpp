/*
 * Enters an opened file in the general list of recent files and, by its extension, as the last
 * track or map as well. Names that are empty, filtered out or below the temporary folder leave all
 * three settings as they were.
 */
#include "settings/TConfigRecentFiles.h"

#include "settings/TConfig.h"

static constexpr const char* kLooseExtensions[] = {  // of what nobody opens by itself
    "ICO", "BMP", "PNG", "XML",  "MDB",  "GZ",  "ZIP", "FBK",      "OLC", "TXT",
    "CSV", "DWG", "DTM", "HTML", "HTM",  "3di", "3ds", "EXE",      "AVI", "RAS",
    "RS",  "WAV", "TAB", "MIF",  "CKEY", "POL", "DBF", "hipcolrs", "vlay"};

TConfigRecentFiles::TConfigRecentFiles(bool linked, const char* key, TConfiguracion& store)
    : Recent(linked, key, store),
      Last_Track(linked, "Files", "Last_Track", store),
      Last_Maps(linked, "Files", "Last_Maps", store) {}

template <class Lista>
static bool IsOneOf(const TStringNomFitx& name, const Lista& extensions) {
    return std::ranges::any_of(extensions, [&](const char* e) { return name.es_extension(e); });
}

void TConfigRecentFiles::Nuevo_Archivo(const char* name, bool filter) {
    const TStringNomFitx file(name);
    if (!file.strlen()) return;
    // With the filter on, a name without an extension is left out too.
    if (filter && (!file.extension().strlen() || IsOneOf(file, kLooseExtensions))) return;
    // The path is taken off a copy, so `file` goes into the lists with its full name.
    if (TStringNomFitx(file).Resta_Path(::Config->Directorios.Temporal)) return;
    Recent.Nuevo_Archivo(file);
    if (file.es_extension("TRK")) Last_Track = file;
    if (IsOneOf(file, std::initializer_list<const char*>{"MAP", "IMP", "MPV", "MPR"})) Last_Maps = file;
}
