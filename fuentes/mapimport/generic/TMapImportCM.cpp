/*
 * Supplies the steps that differ by source for jobs on shapefiles, text, Polish and OpenStreetMap
 * files. Each loading step hands Load a filter that may alter a feature before it decides whether
 * to keep it. In Polish files the layer is at first a code of the source, so the filters translate
 * it with MapMPLayers before anything tests the layer. Loading places also widens dataExtent for
 * OpenStreetMap, and the format decides which network and index creators are made.
 */
#include "mapimport/generic/TMapImportCM.h"

#include "files/translations/TIdiomaDef.h"
#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorCM.h"
#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorMP.h"
#include "mapimport/MapLayers.h"
#include "mapimport/generic/Gazetteers.h"
#include "mapimport/generic/TRedCreatorCM.h"

namespace {

constexpr int kUnknownPlacesWarning = 25005, kCutRoadsWarning = 25022;

// Cuts a setting down to the part before the first "#" or "|", which names the file: "roads#ID"
// gives "roads".
DString FirstWord(const DString& text) {
    const std::vector<DString> words = WordsOf(text, "#|");
    return words.empty() ? DString() : words[0];
}

}  // namespace

void TMapImportCM::PrepareWorkFiles() {
    // Calibrated is called for the IMP file it writes; the name it returns isn't needed here.
    for (const DString& source :
         WordsOf(DString(FirstWord(roadRestrictionsMap)) << ',' << administrativeTree << ',' << cityCenter))
        Calibrated(FirstWord(source));
    // "With IntermodeRed0=1 roads are cut anew,..."
    if (IntermodeRed0 &&
        (roadRestrictionsMap.strlen() ||
         (Has(JOB_AddressIndex) && (administrativeTree.strlen() || formatoFuentes == SourceFormat::Polish))))
        WarnJob(kCutRoadsWarning, PtrIdiomaDef->Fendrilo[22507]);
}

// ---- Places

// One file holds all kinds of features: takes its towns, or else its other points.
bool TMapImportCM::TakePoint(TPolilineaCoords& feature, bool settlements) const {
    // The other formats keep places and settlements in files of their own, so nothing has to be
    // told apart.
    if (formatoFuentes != SourceFormat::Polish && formatoFuentes != SourceFormat::OpenStreetMap) return true;
    // Line features of the plug-in type are accepted as well and become points; all other types
    // are refused.
    if (feature.tipo != POLIL__PUNTO && feature.tipo != POLIL__LINEA_PLUGIN) return false;
    feature.tipo = POLIL__PUNTO;
    // Has to come before the test below, which expects a layer of the map and not a code of the
    // source.
    if (formatoFuentes == SourceFormat::Polish) feature.capa_id = MapMPLayers(feature.capa_id);
    return IsLayerSM(feature.capa_id) == settlements;
}

void TMapImportCM::Crea_Mapa_PI(TCjtoPolilineasCoords& places) {
    for (const DString& name : WordsOf(mapListPOIs)) {
        monitor.Detail = DString("POI's ") << name << '.' << GetMapExtension();
        // Made anew for each file, so each gets its own warning, with every code listed once.
        std::set<int> unknownCodes;
        Load(Calibrated(name), places, [&](SourceReader&, TPolilineaCoords& feature, int) {
            // Runs before the filter refuses anything, so roads and areas in the file widen the
            // extent too, not just the places kept.
            if (formatoFuentes == SourceFormat::OpenStreetMap)
                for (const TPuntoCoord& vertex : feature.Vertices()) dataExtent.Incrementa(vertex);
            // Saved now because TakePoint replaces it by the map's layer, while the warning has to
            // show the code found in the source.
            const int code = feature.capa_id;
            if (!TakePoint(feature, false)) return false;
            const bool excluded = capasNoUsar.contains(feature.capa_id);
            if (excluded && formatoFuentes == SourceFormat::Polish) unknownCodes.insert(code);
            // A layer of 0 or less is dropped without a warning, unless the job also excludes it.
            return feature.capa_id > 0 && !excluded;
        });
        if (!unknownCodes.empty())
            WarnJob(kUnknownPlacesWarning, DString("Unknown POIs layers not used ")
                                               << ListOfCodes(unknownCodes));
    }
    // The gazetteer comes on top of the places loaded above, which therefore count towards the
    // job's maxItems.
    if (POIMap.strlen()) ReadGazetteer(WorkFile(POIMap, GetMapExtension()), *this, places, monitor);
}

void TMapImportCM::Crea_Mapa_SM(TCjtoPolilineasCoords& settlements) {
    if (!localityMap.strlen()) return;
    monitor.Detail = DString("Localities: ") << localityMap << '.' << GetMapExtension();
    // Takes exactly the points that Crea_Mapa_PI refuses as settlements, so one file can serve
    // both steps without giving a place twice.
    Load(Calibrated(localityMap), settlements,
         [&](SourceReader&, TPolilineaCoords& feature, int) { return TakePoint(feature, true); });
}

void TMapImportCM::Crea_Mapa_Borde_Exterior(TCjtoPolilineasCoords& borders) {
    // With -1 each feature keeps its own layer, which for Polish files is the one the filter sets.
    for (const DString& name : WordsOf(mapListBorders))
        Anyade_Fronteras_SubZona(name, borders, -1, [&](SourceReader&, TPolilineaCoords& feature, int) {
            if (formatoFuentes == SourceFormat::Polish) feature.capa_id = MapMPLayers(feature.capa_id);
            // Shapefiles and text files given as borders are taken whole. The other formats mix
            // all kinds of features in one file, so only areas count there.
            return formatoFuentes == SourceFormat::Shapefiles || formatoFuentes == SourceFormat::Text ||
                   feature.tipo == POLIL__AREA_PLUGIN;
        });
}

// ---- Roads

bool TMapImportCM::ClassifyRoad(TPolilineaCoords& line) const {
    if (formatoFuentes == SourceFormat::Polish) {
        // Needs the source's code, which the next statement overwrites, so the two can't change
        // places.
        if (line.ext_routing) line.ext_routing->flags |= uint8_t(MapMPLayersBits(line.capa_id));
        line.capa_id = MapMPLayers(line.capa_id);
    }
    // The layer is translated by now, so a main road is judged alike for all formats. Only lines
    // qualify, and each that does carries the flag of the fast network from here on.
    const bool main = line.tipo == POLIL__LINEA && IsMainRoad(line);
    if (main) line.RoutingInfo().flags |= kInFastNetwork;
    return main;
}

void TMapImportCM::LoadMainRoads(TCjtoPolilineasCoords& roads) {
    Load(networkFile, roads, [&](SourceReader&, TPolilineaCoords& line, int) { return ClassifyRoad(line); });
    // The pieces of an OpenStreetMap way share its id.
    if (Has(JOB_DropRepeatedIds) && formatoFuentes != SourceFormat::OpenStreetMap)
        Elimina_IDs_repetidas(roads);
}

std::unique_ptr<TRedCreator> TMapImportCM::GetNetworkCreator() {
    if (formatoFuentes == SourceFormat::Polish) return std::make_unique<TRedCreatorMP>(*this);
    return std::make_unique<TRedCreatorCM>(*this);
}

std::unique_ptr<TIndiceGeoCodesMPVFCreator> TMapImportCM::SetCreatorIndex(unsigned flags, TRedMapa& network) {
    if (formatoFuentes == SourceFormat::Polish)
        return std::make_unique<TIndiceGeoCodesMPVFCreatorMP>(&network, codepage, outputCodepage, "", flags,
                                                              NotAddCountryGeocode);
    // Held by its own type until the two settings below are filled in, as they aren't passed to
    // the constructor; the Polish index above goes without them.
    auto index = std::make_unique<TIndiceGeoCodesMPVFCreatorCM>(&network, codepage, outputCodepage, "", flags,
                                                                NotAddCountryGeocode);
    index->administrativeTree = administrativeTree, index->cityCenter = cityCenter;
    return index;
}
