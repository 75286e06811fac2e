/*
 * Loads the layers of a Navteq map, namely places of interest, settlements, borders and main
 * roads, and prepares features for drawing. Loads mostly hand over a callback that adjusts a
 * feature and answers whether to keep it. Settlements and drawing share lastId_, through which
 * Repeats drops further records of the same feature.
 */
#include "mapimport/navteq/TMapImportNavteq.h"

#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorNavteq.h"
#include "mapimport/MapLayers.h"
#include "mapimport/navteq/TRedCreator_Navteq.h"
#include "vectormaps/writer/TMapaVectorialFastCreator.h"

namespace {

// The template has made the rank of a capital its layer.
int Cambia_Capa_SM(int capitalRank, long long population) {
    // A rank from 1 to 3 outweighs the population. Without one, 25000 people make a town, and a
    // population of 0, which also stands for an absent column, makes a hamlet.
    constexpr int kLeastOfTown = 10000, kLeastOfCity = 100000;
    if (capitalRank == 1) return LAYER_Capital;
    if (capitalRank == 2 || capitalRank == 3) return LAYER_GreatCity;
    return population >= kLeastOfCity   ? LAYER_City
           : population >= kLeastOfTown ? LAYER_Town
           : population > 0             ? LAYER_Village
                                        : LAYER_Hamlet;
}

// 0: none is known.
int SpeedLimit(SourceTable& table, int row) {
    constexpr int kHighest = 160;
    const long long from = table.Number(row, "FR_SPD_LIM"), to = table.Number(row, "TO_SPD_LIM");
    // With one direction missing, the sum is simply the other: 50 and 70 give 50, 0 and 80 give
    // 80.
    const long long limit = from && to ? std::min(from, to) : from + to;
    return limit > kHighest ? 0 : int(limit);
}

}  // namespace

void TMapImportNavteq::PrepareWorkFiles() {
    Copy_File(Inside(formatsFolder, "default.prj"), WorkFile("default", "prj"));
}

// Remembers the id as it compares, so it may be called just once per feature, and it notices only
// neighbours: ids 7, 7, 9, 7 give false, true, false, false. An id of 0 neither counts as a repeat
// nor is remembered.
bool TMapImportNavteq::Repeats(const TPolilineaCoords& feature) {
    return feature.ext_routing && feature.ext_routing->id &&
           std::exchange(lastId_, feature.ext_routing->id) == feature.ext_routing->id;
}

void TMapImportNavteq::Crea_Mapa_PI(TCjtoPolilineasCoords& places) {
    for (const DString& name : WordsOf(mapListPOIs)) {
        monitor.Detail = DString("POI's ") << name << ".shp";
        if (!Exists(WorkFile(name, "shp"))) continue;  // a delivery has only the kinds that its region has
        // All these files share one template, which is copied to the name of each before it is
        // loaded.
        Copy_File(Inside(formatsFolder, "poi.prt"), WorkFile(name, "prt"));
        Load(Calibrated(name), places, [](SourceReader& source, TPolilineaCoords&, int row) {
            return source.table.Text(row, "POI_NMTYPE") == "B";
        });
    }
}

void TMapImportNavteq::Crea_Mapa_SM(TCjtoPolilineasCoords& settlements) {
    Load(Calibrated("namedplc"), settlements, [&](SourceReader& source, TPolilineaCoords& place, int row) {
        // The rank has to be read from capa_id in the same call that replaces it with the layer.
        place.capa_id = Cambia_Capa_SM(
            place.capa_id, source.table.Has("POPULATION") ? source.table.Number(row, "POPULATION") : 0);
        return !Repeats(place);
    });
}

void TMapImportNavteq::Crea_Mapa_Borde_Exterior(TCjtoPolilineasCoords& borders) {
    AddOuterBorder("CartoCountry", borders, [](SourceReader&, TPolilineaCoords& area, int) {
        return area.nombre.View().starts_with('$');
    });
    for (const auto& [name, layer] :
         {std::pair("AdminBndy2", LAYER_RegionBorder), {"AdminBndy3", LAYER_ProvinceBorder}})
        if (Exists(WorkFile(name, "shp"))) Anyade_Fronteras_SubZona(name, borders, layer, nullptr);
}

std::unique_ptr<TRedCreator> TMapImportNavteq::GetNetworkCreator() {
    return std::make_unique<TRedCreator_Navteq>(*this);
}

std::unique_ptr<TIndiceGeoCodesMPVFCreator> TMapImportNavteq::SetCreatorIndex(unsigned flags,
                                                                              TRedMapa& network) {
    return std::make_unique<TIndiceGeoCodesMPVFCreatorNavteq>(&network, codepage, outputCodepage, "", flags,
                                                              NotAddCountryGeocode);
}

void TMapImportNavteq::LoadMainRoads(TCjtoPolilineasCoords& roads) {
    SourceTable table;
    // Main roads cannot do without this table, so its absence fails the job here.
    if (!OpenTable(table, WorkFile("Cdms", "dbf"), codepage)) FailMissingFile(WorkFile("Cdms", "dbf"));
    const NavteqConditions conditions(table, monitor);
    Load(networkFile, roads, [&](SourceReader& source, TPolilineaCoords& line, int row) {
        const NavteqStreet street{line, source.table, row};
        // Must precede the layer step, which replaces the class that the speed depends on.
        street.Ajusta_Velocidad_Routing();
        // The functional class is read from the table again, as capa_id holds the layer by now.
        return street.Calcula_Capa_Navteq() && !conditions.closedLinks.contains(line.RoutingInfo().id) &&
               TRedCreator::UsarEndRedSimplificada(int(source.table.Number(row, "FUNC_CLASS")), line,
                                                   &capasRed1, &funcClassRed1);
    });
    if (Has(JOB_DropRepeatedIds)) Elimina_IDs_repetidas(roads);
}

void TMapImportNavteq::StartDrawing(SourceReader& source) {
    // Strcmpi returns 0 for equal names, so each negation means a match, whatever the case of the
    // letters.
    const DString name = source.file.nom_fitx_sinext();
    drawing_ = !name.Strcmpi("Streets")   ? Drawing::Streets
               : !name.Strcmpi("RailRds") ? Drawing::Railways
                                          : Drawing::Others;
    // Otherwise the last id of the previous file could hide the first feature of this one.
    lastId_ = 0;
}

bool TMapImportNavteq::PrepareForCells(SourceReader& source, TPolilineaCoords& feature, int row,
                                       TDatosExtraAnyade& extra) {
    if (Repeats(feature)) return false;
    if (drawing_ == Drawing::Railways) feature.capa_id = LAYER_Railway;
    if (drawing_ != Drawing::Streets) return true;
    // The answer is not used: a street that nobody may use is still drawn, with the layer that its
    // template gave it.
    NavteqStreet{feature, source.table, row}.Calcula_Capa_Navteq();
    // An unknown limit arrives as 0; the maximum keeps the value from falling below kNoSpeedLimit.
    extra.speed = std::max(InKmh(SpeedLimit(source.table, row)), kNoSpeedLimit);
    return true;
}
