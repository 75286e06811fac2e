/*
 * Works out from a file's extension what kind of element it holds. TipoExtension goes down a list
 * of tests and the first match wins, with the caller's hint or dialog type tried before the
 * general ones. The two EsExtension functions are tests in that list and can also be called alone.
 * Plug-ins are asked with the whole name, not just the extension.
 */
#include <algorithm>

#include "base/ExtensionSpellings.h"
#include "elements/filetypes/FileTypeTable.h"
#include "files/folders/TFitxUtils.h"

// The comparison is exact, so the extension must come in upper case and without spaces, as
// TipoExtension prepares it.
static bool Is(std::string_view extension, std::initializer_list<std::string_view> list) {
    return std::ranges::find(list, extension) != list.end();
}

static bool IsExchange(std::string_view extension) { return Is(extension, {"GPX", "KMZ", "KML"}); }

bool EsExtension_Track(const TStringNomFitx& name, const char* extension) {
    // Built once, at the first call. It keeps views, so the text that EveryTrackExtension hands
    // over must outlive them. GPX, KMZ and KML are left out: a GPX file with the hint OBJ_Track
    // still ends as OBJ_Exchange, unless a plug-in claims it.
    static const std::vector<std::string_view> kOwn = [] {
        std::vector<std::string_view> list = {"FLG", "HRM"};  // no dialog for tracks offers these
        file_types::EveryTrackExtension([&](std::string_view offered) {
            if (!IsExchange(offered)) list.push_back(offered);
            return true;
        });
        return list;
    }();
    return std::ranges::find(kOwn, extension) != kOwn.end() || PlugInFormats.EsFicheroTrack(name);
}

bool EsExtension_Waypoints(const TStringNomFitx& name, const char* extension) {
    return Is(extension, {"WPT", "MRK", "UPT", "LOC", "BWPT", "TXT"}) || PlugInFormats.EsFicheroWpts(name);
}

// The order counts: several elements read TXT, and a plug-in may read anything.
TTipoObjetoGPS TipoExtension(const TStringNomFitx& name, TTipoObjetoGPS hint, ETipoArchivo type,
                             bool withoutDisk) {
    const PlugInFormatHooks& plug = PlugInFormats;
    DString extension = name.extension();
    extension.Saca_EspaciosTabs_AntesDespues();
    extension.A_Mayusculas();
    const std::string_view e = extension.View();

    // The caller's expectation settles shared extensions: TXT gives OBJ_WaypointFile with
    // TA_Balizas, OBJ_TextFile with the hint OBJ_Attachments, and OBJ_Map with no hint or type.
    if ((type == TA_Vuelos || hint == OBJ_Track) && EsExtension_Track(name, extension)) return OBJ_Track;
    if ((type == TA_Balizas || hint == OBJ_WaypointFile) && EsExtension_Waypoints(name, extension))
        return OBJ_WaypointFile;
    if (hint == OBJ_Attachments && Is(e, {"TXT", "HTM", "HTML", "XHTML"})) return OBJ_TextFile;
    if (Is(e, {"IMP", "MAP", "MPV", "MPR", "KAP", "GEO", "DBX", "MPVF", "RMAP", "HMAP", "GML", "VMAP",
               "RTMAP", "TXT", "ZNA"}) ||
        plug.EsFicheroMapa(name) || plug.EsFicheroVectImport(name) || plug.EsFicheroVectFast(name) ||
        Is(e, {"ECW", "JP2"}))
        return OBJ_Map;
    // TXT doesn't get this far, since the map test above has taken it.
    if (EsExtension_Waypoints(name, extension)) return OBJ_WaypointFile;
    if (Is(e, {"RTE", "OLC"})) return OBJ_Route;
    if (Is(e, {"PRF", "CJT", "XCJT"})) return OBJ_Workspace;
    if (IsExchange(e)) return OBJ_Exchange;
    if (EsExtension_Track(name, extension)) return OBJ_Track;
    if (Is(e, {"3DR", "HDR", "DAT", "VDEM"}) || plug.EsFicheroDEMf(name) || plug.EsFicheroDEMp(name))
        return OBJ_ElevationModel;
    if (IsSameExtension(extension, "JPG")) return OBJ_Photo;
    // The tests above go first, so a folder called "x.gpx" counts as OBJ_Exchange, while "x.mp4"
    // is a photo folder, or OBJ_Video when the disk may not be asked.
    if (!withoutDisk && name.strlen() && TFitxUtils::Verifica_Existencia_Carpeta(name))
        return OBJ_PhotoFolder;
    if (Is(e, {"AVI", "WMV", "MPG", "MPEG", "ASF", "VOB", "3GP", "MOV", "MP4", "OGV"})) return OBJ_Video;
    if (Is(e, {"WAV", "WMA", "MP3", "OGG"})) return OBJ_Sound;
    if (e == "POL") return OBJ_Polar;
    if (e == "WRL") return OBJ_Object3D;
    if (e == "RDS") return OBJ_Rds;
    if (e == "VGS") return OBJ_Script;
    if (Is(e, {"CREATOR", "TA_CREATOR", "NQ_CREATOR", "CREATORB", "TA_CREATORB", "NQ_CREATORB", "CREATORX",
               "TA_CREATORE", "CNIG_CREATOR", "MAP_CONVERSOR"}))
        return OBJ_MapCreation;
    if (e == "QUALITY") return OBJ_Quality;
    return OBJ_None;
}
