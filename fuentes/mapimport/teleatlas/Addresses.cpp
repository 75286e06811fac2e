// The streets and house numbers of a TeleAtlas delivery.
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"
#include "mapimport/teleatlas/TRedCreator_Teleatlas.h"

namespace {

using namespace addressindex;
enum AreaType { Municipality = 1119, District, BuiltUpArea = 3110, IndexArea = 9200 };
constexpr int kStreetsWithoutAreaWarning = 28100, kElementsWithoutAreaWarning = 28101;

// Municipalities and index areas count in any version. Built-up areas count below version 5 and
// again from 7 on, where districts join them; versions 5 and 6 take neither.
bool IsUsed(long long type, int indexVersion) {
    constexpr int kFirstWithDistricts = 7, kFirstWithoutBuiltUpAreas = 5;
    if (type == Municipality || type == IndexArea) return true;
    return (indexVersion >= kFirstWithDistricts && (type == District || type == BuiltUpArea)) ||
           (indexVersion < kFirstWithoutBuiltUpAreas && type == BuiltUpArea);
}

// Areas whose id was recorded as a duplicate are tried only when the direct search fails. Index
// areas must then match exactly, while the other types use the looser mode.
const TAreaAdmin_CRT* FindArea(const TIndiceGeoCodesMPVFCreator& index, long long id, long long type) {
    constexpr int kAnyLevel = 10, kExactly = 0, kByItsEnd = 2;
    const TAreaAdmin_CRT* area = index.Busca_Area_Id64(id, kAnyLevel);
    return area ? area
                : index.SearchDuplicatedAreaId(id, kAnyLevel, type == IndexArea ? kExactly : kByItsEnd);
}

}  // namespace

// Gives each road element the area on its left and on its right, -1 where there is none. When
// several rows name an area for the same side, the last one stays.
auto TRedCreator_Teleatlas::LeeTA(TIndiceGeoCodesMPVFCreator& index, TMonitorProc& monitor) const
    -> SideAreas {
    enum Side { Both, Left, Right };
    SideAreas areas;
    SourceTable table;
    if (!Open(table, "ta")) return areas;
    monitor.Process = "Leyendo archivo ta.dbf";
    int relations = 0;
    ForEachRow(table, monitor, [&](int row) {
        // The entry is made before the area is judged, so that elements whose rows are all
        // unusable can still be counted below.
        auto& sides = areas.try_emplace(table.Number(row, "ID"), std::array{-1LL, -1LL}).first->second;
        const long long type = table.Number(row, "ARETYP"), side = table.Number(row, "SOL");
        const TAreaAdmin_CRT* found =
            IsUsed(type, indexVersion) ? FindArea(index, table.Number(row, "AREID"), type) : nullptr;
        if (!found || (found->level != CityLevel && found->level != DistrictLevel)) return;
        relations++;
        // A row for both sides (0) passes both tests. Left (1) fills just sides[0], and right (2)
        // just sides[1].
        if (side != Right) sides[0] = found->id;
        if (side != Left) sides[1] = found->id;
    });
    // After this, an element in the map has an area on at least one side, which Lee_Info_Geocodes
    // relies on when it fills in the other.
    if (const auto without = std::erase_if(
            areas, [](const auto& element) { return element.second[0] < 0 && element.second[1] < 0; }))
        WarnJob(kElementsWithoutAreaWarning, DString("Geocoding without area found ")
                                                 << without << " (" << relations << ")");
    return areas;
}

void TRedCreator_Teleatlas::Lee_Info_Geocodes(TMapaVectorial&, RoadPieces& pieces,
                                              TIndiceGeoCodesMPVFCreator& index, TMonitorProc& monitor) {
    const SideAreas areas = LeeTA(index, monitor);
    int withoutArea = 0;
    monitor.Process = "Step8: Rellena Índice de Geocodes";
    if (SourceTable table; Open(table, "gc"))
        ForEachRoadRow(table, monitor, [&](int row, int segment) {
            const long long id = table.Number(row, "ID");
            const TCarretera3* piece = PieceOf(pieces, segment);
            StreetPiece street;
            street.name = table.Text(row, "NAME");
            if (!street.name.strlen()) street.name = table.Text(row, "FULLNAME");
            // These rows are dropped before the areas are looked up, so they don't add to the
            // warning. An element that the simplification has joined to others is dropped too.
            if (!piece || !street.name.strlen() || source_.simplific.BuscaTramoUnidoPorTramito(id) >= 0)
                return;
            const auto sides = areas.find(id);
            // LeeTA has removed the elements without areas, so a missing entry covers both those
            // and the ones that "ta" doesn't list.
            if (sides == areas.end()) return void(withoutArea++);

            street.prefix = table.Text(row, "NAMEPREFIX");
            if (table.Has("NAMESUFFIX")) street.suffix = table.Text(row, "NAMESUFFIX");
            street.segment = {segment,
                              piece->start,
                              {HouseNumbers(table, row, "L_F_ADD", "L_T_ADD"),
                               HouseNumbers(table, row, "R_F_ADD", "R_T_ADD")}};
            street.firstPostcode = table.Text(row, "L_PC"), street.secondPostcode = table.Text(row, "R_PC");
            const auto [left, right] = sides->second;
            // A side without an area takes that of the other: {-1, 52} is added as 52 and 52. Both
            // can't be negative here.
            index.Anyade_Tramo(street, left < 0 ? right : left, right < 0 ? left : right, true);
        });
    if (withoutArea) WarnJob(kStreetsWithoutAreaWarning, DString("Geocoding without area ") << withoutArea);
    // Runs even when there is no "gc" table, after the last street has been added.
    index.Borra_Barrios(job_.Has(JOB_DropNeighbourhoods), CityLevel);
}
