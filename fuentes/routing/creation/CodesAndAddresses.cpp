// What else a new network takes from the map's lines: the location codes of traffic messages, and addresses.
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"
#include "maps/element/TMapa.h"
#include "routing/creation/CreationSteps.h"
#include "routing/creation/TRedCreator.h"
#include "routing/network/TTablaTMCGlobal.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

// The view points into the line's own text, so it holds only while the line stays unchanged.
std::string_view CodeOf(const TCarretera3& piece) {
    return piece.line && piece.line->ext_routing ? piece.line->ext_routing->tmc.View() : "";
}

struct Location {
    int code;
    TPuntoCoord centre;
};

// Reads the digits behind the first plus that follows other text: +12+345 gives 345. Without such
// a plus the result is -1; with no number behind it, 0, since from_chars then leaves the preset
// value.
int LocationCode(std::string_view text) {
    const size_t plus = text.find('+', text.find_first_not_of('+'));
    int code = -1;
    if (plus != text.npos) std::from_chars(text.data() + plus + 1, text.data() + text.size(), code = 0);
    return code;
}

bool WriteLocations(TStringNomFitx name, std::vector<Location> locations) {
    constexpr uint8_t kOne = 1;
    constexpr uint16_t kTableNumber = 3601, kPadding = 0;  // a record has 20 bytes
    // 1 + 1 + 2 + 2 + 4 bytes, the last four being this number itself.
    constexpr int kHeadBytes = 10;
    constexpr double kUnitsPerDegree = 100000;
    name.Cambia_Ext("TMCTables.dat");
    TFicheroZKV file;
    // With no locations and no file there is nothing to do. An existing file is still rewritten,
    // with a count of 0, so that old locations don't remain.
    if (locations.empty() && name.Path_Absoluto() && !TFitxUtils::Verifica_Existencia_Archivo(name))
        return true;
    if (!name.Path_Absoluto() || !file.Abre(name, file.MF_Write | file.MF_Binary)) return false;
    std::ranges::stable_sort(locations, {}, &Location::code);
    file << kOne << kOne << kTableNumber << uint16_t(locations.size()) << kHeadBytes;
    // Three numbers of 2 bytes, three of 4 and the padding make the 20 bytes. A latitude of 41.5
    // is stored as 4150000.
    for (const auto& [code, centre] : locations)
        file << uint16_t(code) << uint16_t(code) << uint16_t(code)
             << int(float(centre.Lat() * kUnitsPerDegree)) << int(float(centre.Lon() * kUnitsPerDegree)) << 0
             << kPadding;
    return file.CierraEx();
}

}  // namespace

bool TRedCreator::Lee_Extras_TMC(TRedMapa& network, TMapa& map, TMonitorProc& monitor, RoadPieces& pieces) {
    CreationStep step(monitor, "Compiling TMC Step 1 (", pieces.size());
    // The empty code sorts first and so gets index 0, which stands for no code. With codes A and B
    // in the map, a piece with B gets 2.
    std::set<std::string_view> known = {""};
    for (const TCarretera3& piece : pieces) known.insert(CodeOf(piece));
    const std::vector<std::string> codes(known.begin(), known.end());
    std::vector<Location> locations;
    for (TCarretera3& piece : pieces) {
        step.Next();
        piece.tmc = int(std::lower_bound(codes.begin(), codes.end(), CodeOf(piece)) - codes.begin());
        // A line cut into pieces gives one location, from its first piece. A tmc other than 0 also
        // proves that the piece has a line.
        if (TPuntoCoord centre; piece.tmc && piece.firstOfLine && piece.line->rect.PuntoCentral(centre))
            locations.push_back({LocationCode(CodeOf(piece)), centre});
    }
    // The size is 1 when there is only the empty code; the table is then emptied of former codes.
    if (network.tmc) codes.size() > 1 ? network.tmc->Compila_GTMC(codes) : network.tmc->Vacia();
    return WriteLocations(map.nombre, std::move(locations));
}

// ---- Addresses

// A line that was cut has its house numbers once, from its first node on.
void TRedCreator::Lee_Info_Geocodes(TMapaVectorial&, RoadPieces& pieces, TIndiceGeoCodesMPVFCreator& builder,
                                    TMonitorProc& monitor) {
    CreationStep step(monitor, "Step 9a.", pieces.size());
    for (const TCarretera3& piece : pieces) {
        step.Next();
        const TExtRoutingInfo* road =
            piece.line && piece.firstOfLine ? piece.line->ext_routing.get() : nullptr;
        if (!road || (!road->TieneStreetNums() && !road->left_area_id)) continue;
        if (const StreetPiece street(*piece.line, piece.segment, piece.start); street.name.strlen())
            builder.Anyade_Tramo(street, int32_t(road->left_area_id), int32_t(road->right_area_id), false);
    }
}

void TRedCreator::Lee_Arbol_Administrativo(TMapaVectorial& map, TIndiceGeoCodesMPVFCreator& builder) {
    TStringNomFitx file = map.nombre;
    file.Cambia_Ext("admxml");
    builder.Lee_Arbol_Admin_Xml(file);
}

void TRedCreator::CreateAddressIndex(TMapaVectorial& map, TRedMapa& network, RoadPieces& pieces,
                                     TMonitorProc& monitor, int level) {
    std::unique_ptr<TIndiceGeoCodesMPVFCreator> own;
    // An own builder is made only if none is shared, for level 0 or from 2 up. Level 1 just adds
    // points of interest to a shared one.
    if (!indexBuilder && level >= 0 && level != 1)
        own = std::make_unique<TIndiceGeoCodesMPVFCreator>(&network, mapCodepage, mapCodepage);
    TIndiceGeoCodesMPVFCreator* builder = own ? own.get() : indexBuilder;
    // its nodes were those of the former network
    if (!indexBuilder && network.detailed) map.addressIndex = nullptr;
    if (!builder) return;
    const bool withStreets = level != 1 && builder->HasGeocoginfInformation(map);
    if (withStreets) {
        builder->folder = indexFolder;
        builder->mapRect = area;
        if (!builder->CreateAdministrativeTree(monitor, &map))
            throw std::runtime_error("Error generating Administrative Tree");
        Lee_Info_Geocodes(map, pieces, *builder, monitor);
        builder->CleanAdministrativeTree();
        builder->UnificaEstructura();
        // "Building the index of addresses"
        monitor.Process = PtrIdiomaDef->DudazUZI[24282];
    }
    for (TMapa* places : poiMaps) builder->AddPOIs(*places, monitor, poisByLayer);
    // An own builder is dropped here with nothing compiled; a shared one stays with its owner.
    if (!withStreets) return;
    if (DString error; !builder->Crea_Estructura_Compilada(error, indexVersion))
        throw std::runtime_error(error.c_str());
    // The map gets the index only once it is compiled; a throw above frees the builder instead.
    if (own) map.addressIndex = std::move(own);
}
