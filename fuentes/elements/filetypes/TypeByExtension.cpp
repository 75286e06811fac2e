#include <algorithm>

#include "elements/filetypes/FileTypeTable.h"
#include "files/folders/TFitxUtils.h"

static bool Es(std::string_view extension, std::initializer_list<std::string_view> lista) {
    return std::ranges::find(lista, extension) != lista.end();
}

static bool IsExchange(std::string_view extension) { return Es(extension, {"GPX", "KMZ", "KML"}); }

bool EsExtension_Track(const TStringNomFitx& nom, const char* extension) {
    static const std::vector<std::string_view> own = [] {
        std::vector<std::string_view> list = {"FLG", "HRM"};  // no dialog offers these
        tipos_archivo::EveryTrackExtension([&](std::string_view offered) {
            if (!IsExchange(offered)) list.push_back(offered);
            return true;
        });
        return list;
    }();
    return std::ranges::find(own, extension) != own.end() || FormatosPlugIn.EsFicheroTrack(nom);
}

bool EsExtension_Waypoints(const TStringNomFitx& nom, const char* extension) {
    return Es(extension, {"WPT", "MRK", "UPT", "LOC", "BWPT", "TXT"}) || FormatosPlugIn.EsFicheroWpts(nom);
}

// The order counts: several elements read TXT, and a plug-in may read anything.
TTipoObjetoGPS TipoExtension(const TStringNomFitx& nom, TTipoObjetoGPS pista, ETipoArchivo tipo,
                             bool sin_disco) {
    const TFormatosPlugIn& plug = FormatosPlugIn;
    DString extension = nom.extension();
    extension.Saca_EspaciosTabs_AntesDespues();
    extension.A_Mayusculas();
    const std::string_view e = extension.Vista();

    if ((tipo == TA_Vuelos || pista == OBJ_Track) && EsExtension_Track(nom, extension)) return OBJ_Track;
    if ((tipo == TA_Balizas || pista == OBJ_Balizas) && EsExtension_Waypoints(nom, extension))
        return OBJ_Balizas;
    if (pista == OBJ_Contenedor && Es(e, {"TXT", "HTM", "HTML", "XHTML"})) return OBJ_Texto;
    if (Es(e, {"IMP", "MAP", "MPV", "MPR", "KAP", "GEO", "DBX", "MPVF", "RMAP", "HMAP", "GML", "VMAP",
               "RTMAP", "TXT"}) ||
        plug.EsFicheroMapa(nom) || plug.EsFicheroVectImport(nom) || plug.EsFicheroVectFast(nom) ||
        Es(e, {"ECW", "JP2"}))
        return OBJ_Mapa;
    if (EsExtension_Waypoints(nom, extension)) return OBJ_Balizas;
    if (Es(e, {"RTE", "OLC"})) return OBJ_Ruta;
    if (Es(e, {"PRF", "CJT", "XCJT"})) return OBJ_Espacio;
    if (IsExchange(e)) return OBJ_Intercambio;
    if (EsExtension_Track(nom, extension)) return OBJ_Track;
    if (e == "ZNA") return OBJ_Zona_Mapa;
    if (Es(e, {"3DR", "HDR", "DAT", "VDEM"}) || plug.EsFicheroDEMf(nom) || plug.EsFicheroDEMp(nom))
        return OBJ_Relieve;
    if (e == "JPG") return OBJ_Foto;
    if (!sin_disco && nom.strlen() && TFitxUtils::Verifica_Existencia_Carpeta(nom)) return OBJ_Fotos;
    if (Es(e, {"AVI", "WMV", "MPG", "MPEG", "ASF", "VOB", "3GP", "MOV", "MP4", "OGV"})) return OBJ_Video;
    if (Es(e, {"WAV", "WMA", "MP3", "OGG"})) return OBJ_Sonido;
    if (e == "POL") return OBJ_Polar;
    if (e == "WRL") return OBJ_Objeto3D;
    if (e == "RDS") return OBJ_Rds;
    if (e == "VGS") return OBJ_Script;
    if (Es(e, {"CREATOR", "TA_CREATOR", "NQ_CREATOR", "CREATORB", "TA_CREATORB", "NQ_CREATORB", "CREATORX",
               "TA_CREATORE", "CNIG_CREATOR", "MAP_CONVERSOR"}))
        return OBJ_Crea_Mapas;
    if (e == "QUALITY") return OBJ_Quality;
    return OBJ_Ninguno;
}
