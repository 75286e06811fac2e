/*
 * Helpers for the readers and writers of text map files: they split lines at commas, shorten paths
 * and test zone vertices.
 */
#include "maps/mapfiles/MapText.h"

#include "maps/element/TMapa.h"

std::vector<DString> CommaFields(const DString& line) {
    std::vector<DString> fields;
    const std::string_view text = line.View();
    // With `<=` a trailing comma yields a last empty field: "a,b," gives three, and an empty line
    // gives one, so element 0 exists.
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find(',', start), text.size());
        fields.emplace_back(text.data() + start, int(end - start)).Saca_EspaciosTabs_AntesDespues();
        start = end + 1;
    }
    return fields;
}

TStringNomFitx FileOnDisk(const TStringNomFitx& map) {
    const TStringNomFitx archive = map.npath();
    return map.nom_fitx_ext() == kHyperMapMainFile && archive.es_extension("hmap") ? archive : map;
}

TStringNomFitx RelativeTo(TStringNomFitx file, const TStringNomFitx& owner) {
    file.Quita_Path_ifposible(owner);
    return file;
}

bool IsInsideImage(const TMapa& map, double x, double y) {
    return (x > 1 && x < map.imageWidth - 1) || (y > 1 && y < map.imageHeight - 1);
}
