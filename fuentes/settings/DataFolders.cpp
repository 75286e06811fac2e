#include "settings/DataFolders.h"

#include "files/folders/TFitxUtils.h"
#include "settings/TConfig.h"

TConfigDirs::TConfigDirs(TConfiguracion& store, const char* clave, const char* defecto)
    : Texto("Directorios", clave, store, defecto) {}

void TConfigDirs::Init(bool forzar) {
    if (Numero() && !forzar) return;
    Vacia();
    Texto.d_str().Separa_En_Palabras(";", *this);
    for (DString& carpeta : *this) {
        carpeta.Saca_EspaciosTabs_AntesDespues();
        if (carpeta[0] == '"') carpeta.Saca_Comillas();
    }
}

void TConfigDirs::Guarda() {
    for (int i = Numero(); i-- > 0;)
        if (!Existe(i) || !(*this)[i].strlen()) Elimina(i);
    Compacta();
    DString texto;
    for (const DString& carpeta : *this) {
        texto.AddCommaSical(";");
        if (carpeta.strchr(';') < 0)
            texto << carpeta;
        else
            texto << '"' << carpeta << '"';
    }
    Texto = texto;
}

bool Crea_Carpeta(const TStringNomFitx& carpeta) {
    return carpeta.Verifica_Existencia_Carpeta() || TFitxUtils::Crea_Carpeta(carpeta);
}

// The user's documents folder, and the program's own folder in it unless that is the same.
static DString Docs(bool alwaysOwn) {
    DString carpeta, nombre;
    if (!TStringNomFitx::GetMyDocsPath(carpeta, nombre)) return {};
    TStringNomFitx docs(carpeta);
    if (!docs.strlen()) return {};
    if (docs[docs.strlen() - 1] == '/') docs = docs.npath();
    if (alwaysOwn || docs.nom_fitx_ext() != "VarnoGPS") docs << "VarnoGPS";
    return docs;
}

enum { BelowProgram = 0, BelowDocuments = 2, BelowAppData = 3 };  // where a folder is made

void TConfig::Crea_Carpeta_si_Punto(TstringConfig& setting, const char* nombre, int tipo) {
    const DString actual = setting.d_str();
    if (actual.strlen() && actual[0] != '.') {
        TStringNomFitx carpeta(actual);
        if (carpeta.Verifica_Existencia_Carpeta()) return;
        carpeta.Arregla_dir_carac();
        ::Crea_Carpeta(carpeta);
        return;
    }
    DString base;
    if (tipo == BelowProgram) base = TStringNomFitx::Ret_Path_Exe();
    if (tipo == BelowDocuments) base = Docs(false);
    if (tipo == BelowAppData) base = TStringNomFitx::Ret_Path_AppData();
    TStringNomFitx carpeta(nombre);
    if (tipo == BelowProgram || tipo == BelowDocuments || tipo == BelowAppData) {
        carpeta = base;
        carpeta << nombre;
        carpeta.Set_Final_Slash();
        if (!base.strlen()) carpeta = "";
    }
    carpeta.Arregla_dir_carac();
    setting = carpeta.strlen() && ::Crea_Carpeta(carpeta) ? carpeta.c_str() : "";
}

void TConfig::CreateFoldersOfList(TConfigDirs& lista, const char* nombre) {
    const DString actual = lista.Texto.d_str();
    if (!actual.strlen() || actual[0] == '.') Crea_Carpeta_si_Punto(lista.Texto, nombre, BelowDocuments);
    lista.Init(true);
    for (TStringNomFitx carpeta : lista) {
        carpeta.Arregla_dir_carac();
        ::Crea_Carpeta(carpeta);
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
        mapsBefore = d.Mapas;
        d.Maps2.Texto = "";
        for (TstringConfig* t :
             {&d.Mapas, &d.Vuelos.Texto, &d.Balizas.Texto, &d.Rutas.Texto, &d.Fotos.Texto, &d.Perfiles.Texto,
              &d.Recorded_Tracks4, &d.dir_downloads, &d.IconosBalizas_Tot_2, &d.Temporal, &d.SpeedCams})
            *t = ".";
    }

    Crea_Carpeta_si_Punto(d.Mapas, "maps", BelowDocuments);
    CreateFoldersOfList(d.Vuelos, "tracks");
    for (TConfigDirs* lista : {&d.Balizas, &d.Rutas, &d.Fotos, &d.Perfiles})
        CreateFoldersOfList(*lista, "waypoints");
    Crea_Carpeta_si_Punto(d.Recorded_Tracks4, "tracks", BelowDocuments);
    Crea_Carpeta_si_Punto(d.dir_downloads, "downloads", BelowDocuments);
    Crea_Carpeta_si_Punto(d.IconosBalizas_Tot_2, "symbols", BelowProgram);
    Crea_Carpeta_si_Punto(d.Temporal, "temp", BelowDocuments);
    if (!TStringNomFitx(d.Temporal.d_str()).Verifica_Existencia_Carpeta()) {
        d.Temporal = ".";
        Crea_Carpeta_si_Punto(d.Temporal, "temp", BelowDocuments);
    }
    Crea_Carpeta_si_Punto(d.SpeedCams, "Radars", BelowDocuments);
    Crea_Carpeta_si_Punto(d.CacheWebMaps, "temp/cache", BelowAppData);

    TStringNomFitx symbols(TStringNomFitx::Ret_Path_Exe());
    symbols << "symbols";
    playIconsFolder = TStringNomFitx(symbols) << "IconsPlay/";
    symbols3DFolder = symbols << "3D/";

    d.Maps2.Init(true);
    const auto addMaps = [&](const DString& carpeta) {
        if (!carpeta.strlen() || carpeta[0] == '.') return;
        for (const DString& otra : d.Maps2)
            if (TStringNomFitx(otra) == carpeta) return;
        d.Maps2.Anyade(carpeta);
        d.Maps2.Guarda();
    };
    const bool firstStart = !d.Maps2.Numero();
    if (firstStart) {
        addMaps(d.Mapas.d_str());
        addMaps(mapsBefore);
    }
    // Folders that an installer has left.
    addMaps(d.dir_maps_inst1.d_str());
    d.dir_maps_inst1 = "";
    const DString disk = d.dir_maps_inst2.d_str();  // "D:..."
    if (disk.strlen()) addMaps(disk.SubString(0, 2) << "/maps");
    d.dir_maps_inst2 = "";
    TStringNomFitx shippedMaps(TStringNomFitx::Ret_Path_Exe());
    shippedMaps << "maps/";
    if (firstStart && shippedMaps.Verifica_Existencia_Carpeta()) addMaps(shippedMaps);

    for (TstringConfig* t : {&d.POIs, &d.SpeedCams, &d.Dir_Mapas_Marcos, &d.Temporal, &d.CacheWebMaps,
                             &d.Recorded_Tracks4, &d.Druvel}) {
        DString texto = t->d_str();
        texto.Saca_Espacios_AntesDespues();
        *t = texto;
    }
}

const char* TConfig::FolderOf(const TConfigDirs& lista, bool all) {
    if (all) return lista.Texto;
    return lista.Existe(0) ? lista[0].c_str() : "";
}

const char* TConfig::GetDirRadars(DString& carpeta, bool useSetting) const {
    const TStringNomFitx chosen(Directorios.SpeedCams.d_str());
    if (useSetting && chosen.Verifica_Existencia_Carpeta(true)) return carpeta = chosen;
    TStringNomFitx radars("Radars");
    radars.Set_Path_Temp();
    return carpeta = radars;
}

const char* TConfig::GetDirPOIs(DString& carpeta) const {
    const TStringNomFitx chosen(Directorios.POIs.d_str());
    if (chosen.Path_Absoluto() && chosen.Verifica_Existencia_Carpeta(true)) return carpeta = chosen;
    return carpeta = TStringNomFitx(Docs(false)) << "POI";
}

const char* TConfig::GetDirMyDocs(DString& carpeta) const { return carpeta = Docs(true); }

void TConfig::Set_Path_Docs_Apple(const char* raiz, const char*, const char* cache, const char* temp) {
    auto& d = Directorios;
    const auto inRoot = [&](const char* nombre) { return TStringNomFitx(raiz) << nombre; };
    const TStringNomFitx maps = inRoot("Maps"), pois = inRoot("POI"), radars = inRoot("Radars");
    TStringNomFitx others("Maps");
    others.Set_Path_ExeD("..");

    DString texto(maps);
    d.Maps2.Texto = texto << ';' << others;
    d.Maps2.Init(true);
    d.POIs = pois;
    d.SpeedCams = radars;
    for (const TStringNomFitx& carpeta : {inRoot("Data"), maps, pois, radars, TStringNomFitx(cache)})
        ::Crea_Carpeta(carpeta);
    d.CacheWebMaps = cache;
    d.Temporal = temp;
    d.Recorded_Tracks4 = ".";
    d.dir_vuelos_movingmap_backup = ".";
}
