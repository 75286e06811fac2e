/*
 * Carries the steps of a delivery's import from work files to map cells, giving places,
 * settlements, borders and main roads their layers on the way. The network creator fills
 * speedLimits, lanes and simplific on this object, and PrepareForCells reads them back for each
 * road that is drawn. A road therefore reaches the cells with its limit, lane words and joined
 * course only if the network was made first. The row in the network table is the key that both
 * sides share.
 */
#include "mapimport/teleatlas/TMapImportTeleatlas.h"

#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorTeleatlas.h"
#include "mapimport/MapLayers.h"
#include "mapimport/teleatlas/TRedCreator_Teleatlas.h"
#include "vectormaps/writer/TMapaVectorialFastCreator.h"

namespace {

// The template has made a settlement's display class its layer.
int Cambia_Capa_SM(int displayClass) {
    // Upper bounds in rising order; the first that isn't below the class wins, so the pairs must
    // stay sorted. Class 3 is past 0 and 2 and becomes LAYER_GreatCity through 4, while 12 is past
    // them all and ends as LAYER_Hamlet.
    constexpr std::pair<int, int> kUpToClass[] = {{0, LAYER_Hamlet}, {2, LAYER_Capital}, {4, LAYER_GreatCity},
                                                  {8, LAYER_City},   {10, LAYER_Town},   {11, LAYER_Village}};
    for (const auto& [last, layer] : kUpToClass)
        if (displayClass <= last) return layer;
    return LAYER_Hamlet;
}

// The layer that one extended attribute gives its place; 0: none.
int Trata_Registro_PIEA(long long featureType, const DString& attribute, int value) {
    constexpr int kRestaurant = 7315, kStation = 7380, kLastKitchen = 253, kOtherKitchen = 255,
                  kUnderground = 3;
    if (featureType == kStation && attribute == "RY")
        return value == kUnderground ? LAYER_Underground : LAYER_RailwayStation;
    if (featureType != kRestaurant || attribute != "9F") return 0;
    // Values 1 to 253 are offsets from LAYER_Restaurant, so value 7 gives LAYER_Restaurant + 7 and
    // the layer numbers there have to stay consecutive. 0, 254 and whatever lies above 255 give no
    // layer.
    return value == kOtherKitchen                ? LAYER_OtherKitchen
           : value >= 1 && value <= kLastKitchen ? LAYER_Restaurant + value
                                                 : 0;
}

}  // namespace

void TMapImportTeleatlas::PrepareWorkFiles() {
    // A delivery needn't have all of these areas, so one without a shapefile is passed over.
    for (const char* areas : {"a0", "a1", "a2", "a3", "a4", "a5", "a6", "a7", "a8", "a9", "oa06", "sm"})
        if (Exists(WorkFile(areas, "shp"))) Calibrated(areas);
    for (const DString& name : WordsOf(DString(mapListPoligons) << ',' << mapListPoligonsFar))
        Copy_File(Inside(formatsFolder, "polygon.prt"), WorkFile(name, "prt"));
    monitor.Detail = "2.1 Fusionar las tablas FRC y TOW";
    Fusiona_Campos_FRC_TOW();
}

// ---- Places

TTablaTeleAtlasVarno TMapImportTeleatlas::LayersOfPlaces() {
    TTablaTeleAtlasVarno found;
    SourceTable table;
    // Without the table the result is empty, and Crea_Mapa_PI then leaves the places on the layers
    // of the template.
    if (!OpenTable(table, WorkFile("piea", "dbf"), codepage)) return found;
    monitor.Process = "Lee PIEA";
    ForEachRow(table, monitor, [&](int row) {
        if (const int layer = Trata_Registro_PIEA(table.Number(row, "FEATTYP"), table.Text(row, "ATTTYP"),
                                                  int(table.Number(row, "ATTVALUE"))))
            found.AnyadeEq(table.Number(row, "ID"), layer);
    });
    return found;
}

// Deliveries with additional folders have subcategories, which the template gives as ids; the older ones have
// a table of attributes.
void TMapImportTeleatlas::Crea_Mapa_PI(TCjtoPolilineasCoords& places) {
    const bool bySubcategory = !additionalFolders.empty();
    const TTablaTeleAtlasVarno special = bySubcategory ? TTablaTeleAtlasVarno() : LayersOfPlaces();
    monitor.Detail = bySubcategory ? " Reading POI Data " : " Leyendo PI y relacionado con PIEA";
    Load(Calibrated("pi"), places, [&](SourceReader& source, TPolilineaCoords& place, int row) {
        // The id has to be read before ext_routing is dropped below, since that is where the
        // subcategory arrives.
        const int layer = bySubcategory ? place.RoutingInfo().id
                                        : special.Teleatlas64_a_Varno32(source.table.Number(row, "ID"));
        // A place that isn't in the table gives -1 and one without a subcategory gives 0; both
        // keep their layer.
        if (layer > 0) place.capa_id = layer;
        place.ext_routing = nullptr;
        return true;
    });
}

void TMapImportTeleatlas::Crea_Mapa_SM(TCjtoPolilineasCoords& settlements) {
    Load(Calibrated("sm"), settlements, [](SourceReader&, TPolilineaCoords& place, int) {
        // The comma makes the result true whatever the layer is, so no settlement is left out
        // here.
        return place.capa_id = Cambia_Capa_SM(place.capa_id), true;
    });
}

void TMapImportTeleatlas::Crea_Mapa_Borde_Exterior(TCjtoPolilineasCoords& borders) {
    AddOuterBorder("a0", borders, [](SourceReader& source, TPolilineaCoords&, int row) {
        return source.table.Text(row, "ORDER00").View().starts_with('$');
    });
    // The first pair is spelled out because the type of the list is deduced from it; the braced
    // one then follows.
    for (const auto& [name, layer] : {std::pair("a1", LAYER_RegionBorder), {"a7", LAYER_ProvinceBorder}})
        if (Exists(WorkFile(name, "shp"))) Anyade_Fronteras_SubZona(name, borders, layer, nullptr);
}

// ---- Roads

std::unique_ptr<TRedCreator> TMapImportTeleatlas::GetNetworkCreator() {
    return std::make_unique<TRedCreator_Teleatlas>(*this);
}

std::unique_ptr<TIndiceGeoCodesMPVFCreator> TMapImportTeleatlas::SetCreatorIndex(unsigned flags,
                                                                                 TRedMapa& network) {
    auto index = std::make_unique<TIndiceGeoCodesMPVFCreatorTeleatlas>(&network, codepage, outputCodepage, "",
                                                                       flags, NotAddCountryGeocode);
    index->useSubmunicipalities = Has(JOB_Submunicipalities);
    return index;
}

void TMapImportTeleatlas::LoadMainRoads(TCjtoPolilineasCoords& roads) {
    constexpr long long kHighestSpeed = 150;
    Load(networkFile, roads, [&](SourceReader& source, TPolilineaCoords& line, int row) {
        // The cheap tests come first. Crea_Rects must run before Rect_Contacto, which compares the
        // rectangle that it makes, and both are spared when no zone is set.
        if (capasNoUsar.contains(line.capa_id) || !IsMainRoad(line) ||
            (zone.filled && (line.Crea_Rects(), !zone.Rect_Contacto(line.rect))))
            return false;
        TExtRoutingInfo& road = line.RoutingInfo();
        if (source.table.Number(row, "FOW") == FOW_Roundabout) road.flags |= road.Roundabout;
        // The clamp keeps the value within a byte: 999 becomes 150, and a negative one 0.
        road.speed = uint8_t(std::clamp(source.table.Number(row, "KPH"), 0LL, kHighestSpeed));
        return true;
    });
}

void TMapImportTeleatlas::StartDrawing(SourceReader& source) {
    // Strcmpi gives 0 for equal names, so this is true just for the network map. The marks of the
    // joined roads are cleared for each source, or a road drawn from an earlier one would be left
    // out of this one.
    drawingRoads_ = !source.file.nom_fitx_sinext().Strcmpi(networkMap);
    simplific.ResetEnviados();
}

bool TMapImportTeleatlas::PrepareForCells(SourceReader& source, TPolilineaCoords& line, int row,
                                          TDatosExtraAnyade& extra) {
    if (!drawingRoads_) return true;
    SourceTable& table = source.table;
    // The first element of a joined road to come here has its line replaced by the whole course;
    // those after it are dropped, so that the road isn't drawn twice.
    if (simplific.BuscaVector(table.Number(row, "ID"), line) == simplific.SentBefore) return false;
    // The row serves as segment number, since a joined road is numbered by its first element. The
    // size is checked because the limits are empty until the network has been made.
    extra.speed = std::max<int>(row < std::ssize(speedLimits) ? speedLimits[row] : 0, kNoSpeedLimit);
    extra.lanes = table.Has("LANES") ? int(table.Number(row, "LANES")) : 0;
    extra.extraMark = table.Number(row, "FOW") == FOW_SlipRoad || table.Number(row, "PJ") == 1;
    if (const auto own = lanes.find(row); own != lanes.end()) extra.laneWords = own->second.words;
    return true;
}
