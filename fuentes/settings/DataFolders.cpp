/*
 * Turns the folder settings into folders that exist. Crea_Carpetas is the main pass: it sends
 * single settings through Crea_Carpeta_si_Punto and lists through CreateFoldersOfList, and only
 * then fills the list of map folders, because that starts from the maps folder just settled. A
 * setting that is empty or begins with "." asks for a default place, and another value is taken as
 * the user's choice. The GetDir functions answer later queries from the same settings and fall
 * back to a computed folder.
 */
#include "settings/DataFolders.h"

#include "files/folders/TFitxUtils.h"
#include "settings/TConfig.h"

TConfigDirs::TConfigDirs(TConfiguracion& store, const char* key, const char* fallback)
    : Texto("Directorios", key, store, fallback) {}

// Blanks go before the quotes are looked for, since a blank in front of a quote would hide it from
// the test of the first character.
void TConfigDirs::Init(bool force) {
    if (Numero() && !force) return;
    Vacia();
    Texto.d_str().Separa_En_Palabras(";", *this);
    for (DString& folder : *this) {
        folder.Saca_EspaciosTabs_AntesDespues();
        if (folder[0] == '"') folder.Saca_Comillas();
    }
}

void TConfigDirs::Guarda() {
    // Goes from the end, so that removing an entry can't move one that is still to be looked at.
    for (int i = Numero(); i-- > 0;)
        if (!Existe(i) || !(*this)[i].strlen()) Elimina(i);
    Compacta();
    DString text;
    for (const DString& folder : *this) {
        // The folders "/maps" and "/a;b" become /maps;"/a;b", so the ";" within a name isn't taken
        // for a separator.
        text.AddCommaSical(";");
        if (folder.strchr(';') < 0)
            text << folder;
        else
            text << '"' << folder << '"';
    }
    Texto = text;
}

// A folder that is already there counts as success, so callers may ask again at each start.
bool Crea_Carpeta(const TStringNomFitx& folder) {
    return folder.Verifica_Existencia_Carpeta() || TFitxUtils::Crea_Carpeta(folder);
}

// The user's documents folder, and the program's own folder in it unless that is the same.
static DString Docs(bool alwaysOwn) {
    DString folder, name;
    if (!TStringNomFitx::GetMyDocsPath(folder, name)) return {};
    TStringNomFitx docs(folder);
    if (!docs.strlen()) return {};
    // With a final "/" the last name would be empty, and the comparison with "VarnoGPS" below
    // would miss a documents folder of that name.
    if (docs[docs.strlen() - 1] == '/') docs = docs.npath();
    if (alwaysOwn || docs.nom_fitx_ext() != "VarnoGPS") docs << "VarnoGPS";
    return docs;
}

enum { BelowProgram = 0, BelowDocuments = 2, BelowAppData = 3 };  // where a folder is made

// A chosen folder is made when it is missing, but the setting stays as it is even if that fails.
// An empty or "." setting is overwritten: with "maps", BelowDocuments and documents in
// "/home/u/Documents" it becomes "/home/u/Documents/VarnoGPS/maps/", or "" when the folder can't
// be made.
void TConfig::Crea_Carpeta_si_Punto(TstringConfig& setting, const char* name, int type) {
    const DString current = setting.d_str();
    if (current.strlen() && current[0] != '.') {
        TStringNomFitx folder(current);
        if (folder.Verifica_Existencia_Carpeta()) return;
        folder.Arregla_dir_carac();
        ::Crea_Carpeta(folder);
        return;
    }
    DString base;
    if (type == BelowProgram) base = TStringNomFitx::Ret_Path_Exe();
    if (type == BelowDocuments) base = Docs(false);
    if (type == BelowAppData) base = TStringNomFitx::Ret_Path_AppData();
    TStringNomFitx folder(name);
    if (type == BelowProgram || type == BelowDocuments || type == BelowAppData) {
        folder = base;
        folder << name;
        folder.Set_Final_Slash();
        // Without a base only the bare name would be left, which would be made relative to the
        // current directory.
        if (!base.strlen()) folder = "";
    }
    folder.Arregla_dir_carac();
    setting = folder.strlen() && ::Crea_Carpeta(folder) ? folder.c_str() : "";
}

// The first character decides for the whole text: ".;/data/x" is replaced by the one default
// folder, and "/data/x" is lost with it. The list is read again in each case, as the text may just
// have changed.
void TConfig::CreateFoldersOfList(TConfigDirs& list, const char* name) {
    const DString current = list.Texto.d_str();
    if (!current.strlen() || current[0] == '.') Crea_Carpeta_si_Punto(list.Texto, name, BelowDocuments);
    list.Init(true);
    // Works on a copy of each name, so the spelling in the list stays as the user wrote it.
    for (TStringNomFitx folder : list) {
        folder.Arregla_dir_carac();
        ::Crea_Carpeta(folder);
    }
}

void TConfig::Crea_Carpetas(bool restore) {
    auto& d = Directorios;
    TStringNomFitx letters(d.dir_fonts_extended.d_str());
    Decodifica_MacrosVarnoGPS(letters);
    d.dir_fonts_extended = letters;
    ::Crea_Carpeta(letters);

    DString mapsBefore;
    if (restore) {
        // Kept because the setting is about to become "."; the former maps folder then goes back
        // into the emptied list of map folders.
        mapsBefore = d.Mapas;
        d.Maps2.Texto = "";
        for (TstringConfig* t :
             {&d.Mapas, &d.Vuelos.Texto, &d.Balizas.Texto, &d.Rutas.Texto, &d.Fotos.Texto, &d.Perfiles.Texto,
              &d.Recorded_Tracks4, &d.dir_downloads, &d.IconosBalizas_Tot_2, &d.Temporal, &d.SpeedCams})
            *t = ".";
    }

    Crea_Carpeta_si_Punto(d.Mapas, "maps", BelowDocuments);
    CreateFoldersOfList(d.Vuelos, "tracks");
    for (TConfigDirs* list : {&d.Balizas, &d.Rutas, &d.Fotos, &d.Perfiles})
        CreateFoldersOfList(*list, "waypoints");
    Crea_Carpeta_si_Punto(d.Recorded_Tracks4, "tracks", BelowDocuments);
    Crea_Carpeta_si_Punto(d.dir_downloads, "downloads", BelowDocuments);
    Crea_Carpeta_si_Punto(d.IconosBalizas_Tot_2, "symbols", BelowProgram);
    Crea_Carpeta_si_Punto(d.Temporal, "temp", BelowDocuments);
    // Crea_Carpeta_si_Punto keeps a chosen folder that couldn't be made, on a drive that is gone
    // for instance. Temporary files need a real one, so the default replaces it.
    if (!TStringNomFitx(d.Temporal.d_str()).Verifica_Existencia_Carpeta()) {
        d.Temporal = ".";
        Crea_Carpeta_si_Punto(d.Temporal, "temp", BelowDocuments);
    }
    Crea_Carpeta_si_Punto(d.SpeedCams, "Radars", BelowDocuments);
    Crea_Carpeta_si_Punto(d.CacheWebMaps, "temp/cache", BelowAppData);

    TStringNomFitx symbols(TStringNomFitx::Ret_Path_Exe());
    symbols << "symbols";
    // Appends to a copy, as the next line still needs the plain symbols folder; that one may
    // change it, being the last to use it.
    playIconsFolder = TStringNomFitx(symbols) << "IconsPlay/";
    symbols3DFolder = symbols << "3D/";

    d.Maps2.Init(true);
    // Empty names, relative ones and those already listed are passed over, so callers needn't
    // check what they hand in. Each addition is stored at once.
    const auto addMaps = [&](const DString& folder) {
        if (!folder.strlen() || folder[0] == '.') return;
        for (const DString& other : d.Maps2)
            if (TStringNomFitx(other) == folder) return;
        d.Maps2.Anyade(folder);
        d.Maps2.Guarda();
    };
    // Has to be asked before the first addition, since the shipped maps further down depend on it
    // too. After a restore it is true as well, because the list was emptied.
    const bool firstStart = !d.Maps2.Numero();
    if (firstStart) {
        addMaps(d.Mapas.d_str());
        addMaps(mapsBefore);
    }
    // Folders that an installer has left.
    addMaps(d.dir_maps_inst1.d_str());
    // Emptied once used, so a folder that the user later takes off the list doesn't come back at
    // the next start.
    d.dir_maps_inst1 = "";
    const DString disk = d.dir_maps_inst2.d_str();  // "D:..."
    // Only the drive counts: "D:\setup" gives "D:/maps".
    if (disk.strlen()) addMaps(disk.SubString(0, 2) << "/maps");
    d.dir_maps_inst2 = "";
    TStringNomFitx shippedMaps(TStringNomFitx::Ret_Path_Exe());
    shippedMaps << "maps/";
    if (firstStart && shippedMaps.Verifica_Existencia_Carpeta()) addMaps(shippedMaps);

    for (TstringConfig* t : {&d.POIs, &d.SpeedCams, &d.Dir_Mapas_Marcos, &d.Temporal, &d.CacheWebMaps,
                             &d.Recorded_Tracks4, &d.Druvel}) {
        DString text = t->d_str();
        text.Saca_Espacios_AntesDespues();
        *t = text;
    }
}

// With `all` the joined text, otherwise the first folder, or "" for an empty list. The pointer to
// a single folder leads into the list, so it mustn't be kept across Init or Guarda.
const char* TConfig::FolderOf(const TConfigDirs& list, bool all) {
    if (all) return list.Texto;
    return list.Existe(0) ? list[0].c_str() : "";
}

// The result points into the caller's `folder` and holds as long as that does. A chosen folder
// that doesn't exist gives way to "Radars" among the temporary files.
const char* TConfig::GetDirRadars(DString& folder, bool useSetting) const {
    const TStringNomFitx chosen(Directorios.SpeedCams.d_str());
    if (useSetting && chosen.Verifica_Existencia_Carpeta(true)) return folder = chosen;
    TStringNomFitx radars("Radars");
    radars.Set_Path_Temp();
    return folder = radars;
}

// A relative setting such as "." never counts here, even if such a folder exists. The fallback is
// only named, not made.
const char* TConfig::GetDirPOIs(DString& folder) const {
    const TStringNomFitx chosen(Directorios.POIs.d_str());
    if (chosen.Path_Absoluto() && chosen.Verifica_Existencia_Carpeta(true)) return folder = chosen;
    return folder = TStringNomFitx(Docs(false)) << "POI";
}

const char* TConfig::GetDirMyDocs(DString& folder) const { return folder = Docs(true); }

void TConfig::Set_Path_Docs_Apple(const char* root, const char*, const char* cache, const char* temp) {
    auto& d = Directorios;
    const auto inRoot = [&](const char* name) { return TStringNomFitx(root) << name; };
    const TStringNomFitx maps = inRoot("Maps"), pois = inRoot("POI"), radars = inRoot("Radars");
    TStringNomFitx others("Maps");
    others.Set_Path_ExeD("..");

    DString text(maps);
    d.Maps2.Texto = text << ';' << others;
    d.Maps2.Init(true);
    d.POIs = pois;
    d.SpeedCams = radars;
    for (const TStringNomFitx& folder : {inRoot("Data"), maps, pois, radars, TStringNomFitx(cache)})
        ::Crea_Carpeta(folder);
    d.CacheWebMaps = cache;
    d.Temporal = temp;
    // A "." lets Crea_Carpetas put its default there when it runs afterwards.
    d.Recorded_Tracks4 = ".";
    d.dir_vuelos_movingmap_backup = ".";
}
