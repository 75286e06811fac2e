#include "maps/mapfiles/MapLosses.h"

#include "elements/filetypes/FileTypes.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "maps/element/TMapa.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "maps/mapfiles/MapText.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

// A shape's text lies in its table, if that has columns for it.
bool IsWithoutColumn(const TPolilineaCoords& feature) {
    if (!feature.nombre.strlen() || feature.nombre[0] == '|') return false;  // only further lines
    const TDatosShapeDBF* const row = feature.datos_dbf.get();
    if (!row || row->HoldsName()) return !row;
    DString name, prefix, suffix, shortName, number;
    row->GetName(name, prefix, suffix, shortName, number);
    return !name.strlen() && !number.strlen();
}

bool HasTextsWithoutColumn(const TMapaVectorial& map) {
    for (const TPolilineaCoords& feature : map.features.lineas)
        if (IsWithoutColumn(feature)) return true;
    return false;
}

bool HasSettings(const TMapa& map) {
    return map.coarsestScale > 0 || map.finestScale > 0 || map.transparentColour != TMapa::kNoColour ||
           map.reloadPeriod > 0 || map.orientation != -1 || map.displayName.strlen() ||
           map.description.strlen();
}

// More than Gravate_MAP_ozi writes: a title, comments, features, tracks, the magnetic variation.
bool OziFileSaysMore(const TStringNomFitx& name) {
    TFicheroZKV file;
    DString title, image;
    if (!file.Abre(name, kReadText)) return false;
    file.Lee_BOM();
    file.get_linea_CR(title), file.get_linea_CR(title), file.get_linea_CR(image);
    if (title != TStringNomFitx(image).nom_fitx_ext()) return true;
    for (DString line; file.get_linea_CR(line);) {
        const std::string_view text = line.View();
        if (text.starts_with("Magnetic Variation,") && text != "Magnetic Variation,,,E") return true;
        if (text.starts_with("MF,") || text.starts_with("MC,") || text.starts_with("TF,")) return true;
    }
    return false;
}

// Only the map's own file keeps them, also if it lies beside the vectors.
bool LosesLimits(const TMapa& map, const TStringNomFitx& file) {
    if (file.es_extension("IMP") || !(map.coarsestScale > 0 || map.finestScale > 0)) return false;
    const bool stay =
        file == map.nombre || (PlugInFormats.EsFicheroVectImport(file) && MapFileOf(file) == map.nombre);
    return !stay || HasNewLimits(map);
}

}  // namespace

bool HasNewLimits(const TMapa& map) {
    return (map.coarsestScale > 0 && map.coarsestScale != map.coarsestInFile) ||
           (map.finestScale > 0 && map.finestScale != map.finestInFile);
}

bool HasNewLook(const TMapa& map) {
    return map.vectorMap && map.nombre.es_extension("SHP") && map.vectorMap->GetCapas()->bits.modificado;
}

DString LostInMapFile(TMapa& map, const TStringNomFitx& file) {
    DString lost;
    const auto add = [&](bool isLost, const char* what) {
        if (isLost) lost.AddCommaSical(", "), lost << what;
    };
    const bool own = file == map.nombre, shapefile = file.es_extension("SHP");
    bool more = false;
    if (const TMapaVectorial* vectors = map.GetMapaVectorialEd()) {
        add(own && shapefile && HasTextsWithoutColumn(*vectors),
            PtrIdiomaDef->DudazUZI[20221]);                          // "notes and titles"
        add(LosesLimits(map, file), PtrIdiomaDef->DudazUZI[20231]);  // "limits of scale"
        add(own && HasNewLook(map), PtrIdiomaDef->DudazUZI[20229]);  // "scales, colours and texts of the map"
        more = !shapefile && !map.bits.nuevo && PlugInFormats.EsFicheroVectImport(file);
    } else if (file.es_extension("MAP")) {
        add(HasSettings(map), PtrIdiomaDef->DudazUZI[20229]);  // "scales, colours and texts of the map"
        more = OziFileSaysMore(file);
    }
    add(own && more, PtrIdiomaDef->DudazUZI[20223]);  // "parts of the file that this program doesn't read"
    return lost;
}
