/*
 * Builds the detailed network from the Navteq streets and enriches it with levels, border ends,
 * traffic codes and addresses. The row of a street serves as its segment: links_ leads from a link
 * id to that row, and streets_ holds under it the divider and headings that the turn bans need.
 * Conditions are read first, then the roads, then the tables that refer to links, since each step
 * relies on what the one before has stored.
 */
#include "mapimport/navteq/TRedCreator_Navteq.h"

#include "files/translations/TIdiomaDef.h"
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"
#include "mapimport/MapLayers.h"
#include "polylines/set/TFuncDivisibleParams.h"

namespace {

constexpr int kNoLevelsWarning = 25010, kNoOutlineWarning = 25015, kNoConditionsWarning = 25017;

// Radians clockwise from north, as east is the first argument of atan2. The cosine shrinks degrees
// of longitude to their real width: at 60 degrees north, one degree east and one north give
// atan2(0.5, 1), about 27 degrees instead of 45.
float Heading(const TPuntoCoord& from, const TPuntoCoord& to) {
    return float(std::atan2((to.Lon() - from.Lon()) * std::cos(from.Lat() * std::numbers::pi / 180),
                            to.Lat() - from.Lat()));
}

// Expects the final layer in capa_id and a line with routing data. The layer tests come first, so
// a ferry or an unpaved road keeps its category even if it is flagged as a ramp.
int CategoryOf(const NavteqStreet& street) {
    const int flags = street.line.ext_routing->flags;
    if (street.line.capa_id == LAYER_Ferry) return ROAD_Ferry;
    if (street.line.capa_id == LAYER_Unpaved) return ROAD_Backroad;
    if (street.line.capa_id == LAYER_Pedestrian) return ROAD_Walking;
    if (street.Is("RAMP") || flags & TExtRoutingInfo::Ramp) return ROAD_Ramp;
    return flags & TExtRoutingInfo::Roundabout ? ROAD_Roundabout
           : street.Is("CONTRACC")             ? ROAD_Highway
                                               : ROAD_Street;
}

void ReadName(StreetPiece& street, SourceTable& table, int row) {
    street.name = table.Text(row, "ST_NM_BASE"), street.prefix = table.Text(row, "ST_TYP_BEF"),
    street.suffix = table.Text(row, "ST_TYP_AFT");
}

}  // namespace

// ---- Roads

void TRedCreator_Navteq::FuncAnyadir_Street_NQ(const NavteqStreet& street, RoadPieces& pieces,
                                               const Options& options) {
    TPolilineaCoords& line = street.line;
    const int link = line.ext_routing ? line.ext_routing->id : 0;
    // The first vertex alone decides whether a street belongs to the area; one that merely passes
    // through or ends there is left out.
    if (!link || (area.filled && !area.Punto_Interior(line.puntos[0])) ||
        (conditions_ && conditions_->closedLinks.contains(link)))
        return;
    street.Ajusta_Velocidad_Routing();
    const TCapaPolilineas* layer = street.Calcula_Capa_Navteq() ? RoadLayer(line) : nullptr;
    // The link is registered only once the street has a usable layer, so tables read later do not
    // find a street that was left out here. If the link is refused, the row adds no pieces.
    if (!layer || !links_.AnyadeEq(link, street.row)) return;
    // The speed adjustment leaves 0 as it is, so a missing speed is still visible here.
    if (!line.ext_routing->speed)
        FailJob(DString("Zero Speed. Not rutable. All streets must be rutable. LINK_ID ") << link);

    const size_t known = pieces.size();
    AddPieces(line, *layer, street.row, options, pieces);
    // Visits just the pieces that AddPieces has appended for this street.
    for (TCarretera3& piece : std::span(pieces).subspan(known)) {
        piece.line = nullptr, piece.restrictionId = 0;
        piece.category = uint8_t(CategoryOf(street));
        piece.pj = street.Is("INTERINTER");
        // Ferries stay in the upper network whatever their class. For the others FUNC_CLASS comes
        // from the table, because capa_id no longer holds it.
        piece.levelUp = line.capa_id == LAYER_Ferry ||
                        UsarEndRedSimplificada(int(street.table.Number(street.row, "FUNC_CLASS")), line,
                                               &job_.capasRed1, &job_.funcClassRed1);
        if (conditions_) piece.toll = conditions_->tollLinks.contains(link);
    }
    const std::span<const TPuntoCoord> shape = line.Vertices();
    // Each heading looks from one end of the line to its neighbouring vertex, so the line needs at
    // least two. The first belongs to the start, the second to the end.
    streets_[street.row] = {street.Is("DIVIDER", "A"),
                            {Heading(shape[0], shape[1]), Heading(shape.back(), shape[shape.size() - 2])}};
}

void TRedCreator_Navteq::ReadLevels(RoadPieces& pieces, TMonitorProc& monitor) {
    SourceTable table;
    if (!Open(table, "zlevels")) return WarnMissingFile(kNoLevelsWarning, job_.WorkFile("zlevels", "dbf"));
    monitor.Process = "Lee ZLEVELS.DBF";
    ForEachRow(table, monitor, [&](int row) {
        const long long level = table.Number(row, "Z_LEVEL");
        // A level of 0 and points that are no nodes are skipped. Point 1 of a link sets levels[0];
        // any other node, say point 5, sets levels[1].
        if (TCarretera3* piece = level && table.Number(row, "NODE_ID")
                                     ? PieceOf(pieces, SegmentOf(table, row, "LINK_ID"))
                                     : nullptr)
            piece->levels[table.Number(row, "POINT_NUM") != 1] = int8_t(level);
    });
}

void TRedCreator_Navteq::Rellena_Vector_TCarretera3(TMapaVectorial&, RoadPieces& pieces,
                                                    TMonitorProc& monitor, const Options& options) {
    // Comes before the streets because closed links are dropped and toll links marked while their
    // pieces are made. Without the table the import goes on, with neither.
    if (SourceTable table; Open(table, "Cdms"))
        conditions_.emplace(table, monitor);
    else
        WarnMissingFile(kNoConditionsWarning, job_.WorkFile("Cdms", "dbf"));
    SourceReader roads(job_.networkFile, job_);
    pieces.reserve(roads.table.Count());
    // Sized for all rows at once, so a row number is a valid index even where streets before it
    // were left out.
    streets_.resize(roads.table.Count());
    roads.ForEach(monitor, [&](TPolilineaCoords& line, int row) {
        FuncAnyadir_Street_NQ({line, roads.table, row}, pieces, options);
    });
    ReadLevels(pieces, monitor);
}

void TRedCreator_Navteq::Calcula_Extremos_Frontera(LineEnds& ends, RoadPieces& pieces,
                                                   TMonitorProc& monitor) {
    if (!Exists(job_.WorkFile("CartoCountry", "shp")))
        return WarnMissingFile(kNoOutlineWarning, job_.WorkFile("CartoCountry", "shp"));
    monitor.Process = "CarToCountry. Calc. puntos frontera NQ";
    TCjtoPolilineasCoords outlines;
    SourceReader(job_.Calibrated("CartoCountry"), job_).ForEach(monitor, [&](TPolilineaCoords& outline, int) {
        outlines.NewFeature().CopyExactly(outline);
    });
    VectorP<TExtremoLinea> listed(int(ends.size()), 1, false);
    for (TExtremoLinea& end : ends) listed.Anyade(end);
    TFuncDivisibleParams params;
    params.extremos_red = &listed;
    outlines.Calcula_Extremos_Frontera(monitor, params);

    // Where a single piece ends, the network stops. Such an end also counts as international if
    // the piece is a ferry or a road up to ROAD_Street in the upper network. The |= adds this mark
    // without clearing one that is already set.
    for (TExtremoLinea& end : ends)
        if (const TCarretera3* only = end.pieces.size() == 1 ? &pieces[end.pieces[0]] : nullptr)
            end.international |=
                only->levelUp && (only->category == ROAD_Ferry || only->category <= ROAD_Street);
}

bool TRedCreator_Navteq::Lee_Extras_TMC(TRedMapa& network, TMapa&, TMonitorProc& monitor,
                                        RoadPieces& pieces) {
    monitor.Detail = "Step 5.752 : Abre tabla RD para TMC";
    SourceTable table;
    if (!Open(table, "Traffic")) return false;
    std::map<int, std::vector<std::string>> codes;
    ForEachRow(table, monitor, [&](int row) {
        // Links that are not in the network give a negative segment, and their codes are dropped.
        if (const int segment = SegmentOf(table, row, "LINK_ID"); segment >= 0)
            codes[segment].emplace_back(table.Text(row, "TRAFFIC_CD").View());
    });
    // Orders codes by number, so 9 comes before 10, which a comparison of texts would reverse.
    // Codes with the same number keep their order in the table.
    for (auto& [segment, own] : codes)
        std::ranges::stable_sort(own, {},
                                 [](const std::string& code) { return DString(code.c_str()).atoi64(); });
    StoreTrafficCodes(network, pieces, codes);
    return true;
}

// ---- Addresses

void TRedCreator_Navteq::Lee_Info_Geocodes(TMapaVectorial&, RoadPieces& pieces,
                                           TIndiceGeoCodesMPVFCreator& index, TMonitorProc& monitor) {
    SourceTable otherNames;
    TTablaTeleAtlasVarno otherNameRows;
    // This table is optional: without it no row is noted, and each street is added under its main
    // name alone.
    if (Open(otherNames, "AltStreets"))
        ForEachRow(otherNames, monitor,
                   [&](int row) { otherNameRows.AnyadeEq(otherNames.Number(row, "LINK_ID"), row); });

    monitor.Process = PtrIdiomaDef->Fendrilo[15];  // "Reading the areas"
    SourceReader roads(job_.networkFile, job_);
    SourceTable& table = roads.table;
    roads.ForEach(monitor, [&](TPolilineaCoords& line, int row) {
        const TCarretera3* piece = PieceOf(pieces, row);
        if (!piece) return;
        StreetPiece street(line, row, piece->start);
        ReadName(street, table, row);
        // The full name replaces an empty base name. Prefix and suffix are cleared so that nothing
        // is put around it.
        if (!street.name.strlen())
            street.name = table.Text(row, "ST_NAME"), street.prefix = street.suffix = "";
        if (!street.name.strlen()) return;
        street.segment.sides = {HouseNumbers(table, row, "L_REFADDR", "L_NREFADDR"),
                                HouseNumbers(table, row, "R_REFADDR", "R_NREFADDR")};
        street.firstPostcode = table.Text(row, "L_POSTCODE"),
        street.secondPostcode = table.Text(row, "R_POSTCODE");
        // Captures the street by reference, so a second call sends the same numbers, postcodes and
        // areas under whatever name the street has by then.
        const auto add = [&] {
            return index.Anyade_Tramo(street, table.Number(row, "L_AREA_ID"), table.Number(row, "R_AREA_ID"),
                                      true);
        };
        const int other = otherNameRows.Teleatlas64_a_Varno32(table.Number(row, "LINK_ID"));
        // The other name is tried only if the first call succeeded. ReadName overwrites the main
        // name, which is no longer needed at that point.
        if (add() && other >= 0) ReadName(street, otherNames, other), add();
    });
    // Has to wait until the last street is in, as it works on the whole index.
    index.Borra_Barrios(job_.Has(JOB_DropNeighbourhoods), addressindex::CityLevel);
}
