// Addresses and points of interest of a fast map: what its address index finds, made exact by its cells.
#include <numbers>

#include "base/TMonitorProc.h"
#include "base/TUnidades.h"
#include "canvas/IDCcoord.h"
#include "geo/positions/Distances.h"
#include "geocoding/TGeoCode.h"
#include "geocoding/index/IndexFormat.h"
#include "geocoding/index/SearchText.h"
#include "geocoding/index/TIndiceGeoCodesMPVF.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "polylines/paint/RoadMarks.h"
#include "vectormaps/cell/MapPlane.h"
#include "vectormaps/fast/MpvfFormat.h"
#include "vectormaps/fast/TMapaVectorialFast.h"

using addressindex::Normalised;

namespace {

using Feature = TPolilineaFast;

constexpr int kAnyPoi = 11500;  // the layer above all points of interest
// A ring of n steps has at most 4n cells. With the centre, eight rings therefore read no more than
// 145 cells, and ten no more than 221.
constexpr int kRingsForAnyPoi = 8, kRingsForLayer = 10;
constexpr double kPlaceRadius = 4000;  // metres: the index knows a place only roughly
constexpr double kAlertSteps = 5.75;   // of a cell's grid

// Metres per second. Who counts in miles gets the next round number of them.
double SpeedLimit(const Feature& road) {
    constexpr double kKmhPerMs = 3.6, kKmPerMile = 1.6093708, kMsPerMph = 0.44704747;
    constexpr int kRoundMiles = 5;
    const int kmh = road.Speed * Feature::kKmhPerSpeed;
    // Without a stored speed the answer is -1, which can't be mistaken for a limit of zero.
    if (!kmh) return -1;
    if (Unidades.Unidad_Por_Defecto(MAG_Speed) != UNI_MilePerHour) return kmh / kKmhPerMs;
    // Adding 4 before dividing by 5 lifts a value to the next multiple of five, unless it is less
    // than one mile above a multiple, when it falls back to that. 50 km/h is 31.07 miles, plus 4
    // is 35.07, so 35 mph or 15.65 m/s; 90 km/h is 55.92, which gives 59.92 and so 55 mph.
    return int((kmh / kKmPerMile + kRoundMiles - 1) / kRoundMiles) * kRoundMiles * kMsPerMph;
}

// Of the line's length, where it comes nearest to the point.
double FractionAlong(std::span<const TPuntoCoord> line, const TPuntoCoord& point) {
    // A degree of longitude gets shorter towards the poles. Without this factor the east-west
    // parts would weigh too much, which would shift both the nearest spot and the lengths before
    // it.
    const double across = std::cos(point.Lat() * std::numbers::pi / 180);
    const auto fromPoint = [&](const TPuntoCoord& p) {
        return vector2D((double(p.lon) - point.lon) * across, double(p.lat) - point.lat);
    };
    double length = 0, along = 0, nearest = INFINITY;
    for (size_t i = 1; i < line.size(); i++) {
        const vector2D start = fromPoint(line[i - 1]), step = fromPoint(line[i]) - start;
        const double size = std::hypot(step.x, step.y);
        // Where the perpendicular from the point meets the segment, as a share of it, clamped so
        // that it stays between the two ends. Two equal vertices have size 0 and would divide by
        // zero, so they count as share 0.
        const double share =
            size ? std::clamp(-(start.x * step.x + start.y * step.y) / (size * size), 0.0, 1.0) : 0;
        // Take the line (0,0), (10,0), (10,10) and the point (12,5) at the equator. The first
        // segment is 5.39 away, the second 2 at share 0.5, so `along` ends at 10 + 5 out of 20 and
        // the result is 0.75. Of equally near spots the first one stays.
        if (const double away = std::hypot(start.x + share * step.x, start.y + share * step.y);
            away < nearest)
            nearest = away, along = length + share * size;
        length += size;
    }
    // A line with fewer than two vertices, or with its vertices in one place, has no length to
    // divide by and counts as its start.
    return length ? along / length : 0;
}

// The cells that are so many steps from one, a row after the other.
std::vector<int> Ring(const TLevelVectorialFast& level, int centre, int steps) {
    const int column = centre % level.ncx, row = centre / level.ncx;
    std::vector<int> cells;
    // Steps in rows and columns add up to `steps`, so the ring is a diamond. Within a row x jumps
    // from the left edge to the right one; at the tips `rest` is 0, and the step of 1 keeps the
    // loop from standing still. With 100 columns, centre 205 and one step this gives 105, 204, 206
    // and 305. Columns are tested too, or a cell past the edge would wrap into another row.
    for (int y = std::max(row - steps, 0); y <= std::min(row + steps, level.ncy - 1); y++)
        for (int rest = steps - std::abs(y - row), x = column - rest; x <= column + rest;
             x += std::max(2 * rest, 1))
            if (x >= 0 && x < level.ncx) cells.push_back(y * level.ncx + x);
    return cells;
}

}  // namespace

// ---- From a place to its address

void TMapaVectorialFast::DescribeFeature(const TDibVect& cell, int feature, TGeoCode& address) const {
    const Feature& f = cell.features[feature];
    const std::string_view description = cell.NombrePolilinea(f, TDibVect::Description);
    address.source = nombre.nom_fitx_ext();
    address.street = ProgramText(description.empty() ? cell.NombrePolilinea(f) : description);
    // The marker stands for a feature without a name or description. CompletePlace compares with
    // it, so that it doesn't take the marker for a street.
    if (!address.street.strlen()) address.street = TGeoCode::kMoreMarker;
    // For a line the same part tells how its name is spoken, which must not end up as a phone
    // number.
    address.phone = ProgramText(f.IsPoint() ? cell.NombrePolilinea(f, TDibVect::Phone) : "");
    address.phone.Saca_Espacios_AntesDespues();
    address.segment_id = f.IdPoly == Feature::kNoId ? -1 : f.IdPoly;
    address.speed_limit = SpeedLimit(f);
    address.direction = uint8_t(f.OneWay());
    address.road_flag = f.EsTunel;
}

// Its town, and its number there, which are those of the whole road, of which a cell may hold only a piece.
void TMapaVectorialFast::AddArea(const RoadHit& hit, TGeoCode& address) {
    const int id = hit.cell->content.features[hit.feature].IdPoly;
    // The place serves as both corners, so the search starts in the cells touching it and follows
    // the road from there. The fraction has to be measured on the joined road: halfway along one
    // piece may be near the end of the whole. If the road can't be put together, the address stays
    // as it is.
    if (TPolilineaCoords road; Extract_PolylineId(0, hit.place, hit.place, id, road))
        addressIndex->IdTramo_a_Geocode(hit.place, id, FractionAlong(road.Vertices(), hit.place), address);
}

bool TMapaVectorialFast::RoadAddress(const TPuntoCoord& point, double radius, double heading, bool withArea,
                                     TGeoCode& address) {
    RoadHit hit;
    if (!NearestRoad(point, radius, heading, hit)) return false;
    const TDibVect& cell = hit.cell->content;
    const Feature& f = cell.features[hit.feature];
    DescribeFeature(cell, hit.feature, address);
    address.position = hit.place;
    // The segment's second point is read too, so the index may go no further than the last but
    // one. On a line of 4 points a segment of 3 becomes 2, and points 2 and 3 are used.
    const int first = f.firstPoint + std::min(hit.segment, f.NumPunts - 2);
    // Two points in one place have no direction between them, so the bearing is then left alone.
    // Demora_Coords answers in radians, the address holds degrees.
    if (TPuntoCoord a, b; Plane().Unproject(cell.GetPoint(first), a) &&
                          Plane().Unproject(cell.GetPoint(first + 1), b) && a != b)
        address.bearing = float(Demora_Coords(a, b, true) * 180 / std::numbers::pi);
    if (!withArea || !addressIndex) return true;
    if (f.nameOffset >= 0) return AddArea(hit, address), true;
    // The index knows only roads with a name.
    TGeoCode beside;
    if (!NearestRoad(hit.place, kPlaceRadius, -1, hit, ROADS_WithName))
        return addressIndex->Coord_a_Geocode(hit.place, address), true;
    DescribeFeature(hit.cell->content, hit.feature, beside);
    AddArea(hit, beside);
    // Just the area passes from the named road to the nameless one. Street, segment, speed and
    // position remain those of the road that was really hit.
    address.country = beside.country, address.regions = beside.regions, address.city = beside.city,
    address.postcode = beside.postcode;
    return true;
}

// `radius` in metres; negative: a few steps of the grid.
auto TMapaVectorialFast::Localiza_POI(const TPuntoCoord& point, double radius, const PoiTest& wanted)
    -> FoundFeature {
    // This needs at least one level. Coords_a_Geocode and Geocode_a_Coords turn back on a map
    // without levels before they come here.
    TLevelVectorialFast& level = *levels_[0];
    vector2D p;
    if (!Plane().Project(point, p)) return {};
    const vector2D half(level.rect.Ancho() / level.ncx / 2, level.rect.Alto() / level.ncy / 2);
    // The reach is in the units of the map's plane, as are the cells and their points. A grid step
    // is the longer side of a cell divided by kHighestGrid.
    double reach = radius < 0 ? kAlertSteps * 2 * std::max(half.x, half.y) / TDibVect::kHighestGrid
                              : radius * Plane().UnitsPerMetre(point);
    // With each cell goes its distance from the point, measured to its edge and not to its centre:
    // a cell 100 wide whose centre is 120 to the east is 70 away. The cell around the point itself
    // has distance 0.
    std::vector<std::pair<double, int>> cells;
    for (const int index : level.CellsTouching({p - vector2D(reach, reach), p + vector2D(reach, reach)})) {
        const vector2D away = level.CentreOf(index) - p;
        cells.emplace_back(
            std::hypot(std::max(std::abs(away.x) - half.x, 0.0), std::max(std::abs(away.y) - half.y, 0.0)),
            index);
    }
    // The nearest cells come first, so an early hit shortens the reach and the farther cells then
    // needn't be loaded.
    std::ranges::sort(cells);
    FoundFeature found;
    for (const auto& [away, index] : cells) {
        const HeldCell cell = away <= reach ? level.Busca_o_Crea(index) : nullptr;
        for (int i = 0; cell && i < std::ssize(cell->content.features); i++) {
            const Feature& f = cell->content.features[i];
            if (!f.IsPoint()) continue;
            // The distance is tested before `wanted`, which may have to normalise a name. Each hit
            // becomes the new reach, so a later one must be at least as near to replace it.
            if (const double distance = std::sqrt(Distancia2(cell->content.GetPoint(f.firstPoint), p));
                distance <= reach && wanted(cell->content, f))
                reach = distance, found = {cell, i};
        }
    }
    return found;
}

// By name, `address` is question and answer at once: its poi_name and poi_type say what to look
// for. Otherwise the nearest point counts, whatever its name, within the few grid steps of an
// alert. When nothing is found the address is unchanged.
bool TMapaVectorialFast::PoiAddress(const TPuntoCoord& point, double radius, bool byName, TGeoCode& address,
                                    ListedPlaces* listed) {
    DString name = address.poi_name;
    name.ChangeCodepage(codepage_);
    const std::string wanted = Normalised(name.View(), codepage_);
    const auto keyOf = [&](const TDibVect& cell, const Feature& f) {
        // The place belongs to the key, since several points may share both layer and name. The
        // wanted name can stand for the point's own because the names have been compared before
        // the list is consulted.
        const vector2D place = cell.GetPoint(f.firstPoint);
        return std::tuple(int(f.TipoCapa), wanted, place.x, place.y);
    };
    const FoundFeature found =
        Localiza_POI(point, byName ? radius : -1, [&](const TDibVect& cell, const Feature& f) {
            return !byName || ((address.poi_type < 0 || f.TipoCapa == address.poi_type) &&
                               Normalised(cell.NombrePolilinea(f), codepage_) == wanted &&
                               !(listed && listed->contains(keyOf(cell, f))));
        });
    if (!found.cell) return false;
    const TDibVect& cell = found.cell->content;
    const Feature& f = cell.features[found.feature];
    // From now on this point is passed over. If the index gives three places of one name in the
    // same square, the first result takes the point nearest to the middle, the second the next,
    // and so on.
    if (listed) listed->insert(keyOf(cell, f));
    DescribeFeature(cell, found.feature, address);
    // it has the name already
    if (byName && cell.NombrePolilinea(f, TDibVect::Description).empty()) address.street = "";
    address.poi_type = f.TipoCapa;
    // as people write it; the index has capitals
    if (addressindex::IsSettlement(f.TipoCapa)) address.poi_name = ProgramText(cell.NombrePolilinea(f));
    return Plane().Unproject(cell.GetPoint(f.firstPoint), address.position);
}

bool TMapaVectorialFast::Coords_a_Geocode(const TPuntoCoord& asked, double radius, TGeoCode& address,
                                          int mode, unsigned short, float, float heading) {
    const TPuntoCoord point = asked;  // which may be the address's own
    if (levels_.empty()) return false;
    // An alert asks for the nearest point whatever its name, so it overrides a search by name when
    // both bits are set.
    const bool byName = mode & REVERSE_PoiByName && !(mode & REVERSE_Alert);
    TGeoCode found = byName ? address : TGeoCode();
    found.position = point;
    // The work is done on `found`, and so the caller's address stays untouched when the answer is
    // false.
    const bool hit = mode & (REVERSE_Alert | REVERSE_PoiByName)
                         ? PoiAddress(point, radius, byName, found)
                         : RoadAddress(point, radius, heading, mode & REVERSE_WithArea, found);
    // With nothing near in the cells, the index may still know the area, but it is asked just when
    // the caller wanted the area.
    if (!hit && !(mode & REVERSE_WithArea && addressIndex && addressIndex->Coord_a_Geocode(point, found)))
        return false;
    found.ChangeCodepage(DString().GetCodepage());
    address = found;
    address.road_flag = found.road_flag, address.direction = found.direction;
    return true;
}

void TMapaVectorialFast::PaintHouseNumbers(IDCcoord& idc, const FoundFeature& found) {
    constexpr double kRoadWidth = 8;  // metres
    const TDibVect& cell = found.cell->content;
    const Feature& f = cell.features[found.feature];
    TPuntoCoord place;
    TExtRoutingInfo numbers;
    TPolilineaCoords road;
    if (!addressIndex || !f.IsLine() || !Plane().Unproject(cell.GetPoint(f.firstPoint), place) ||
        !addressIndex->GetGeocodesTramo(place, f.IdPoly, numbers) ||
        !Extract_PolylineId(0, place, place, f.IdPoly, road))
        return;
    std::vector<TPointIG> pixels;
    // One vertex that can't be converted gives up the whole drawing, since the pixels must match
    // the road's vertices one to one.
    for (const TPuntoCoord& vertex : road.Vertices())
        if (!idc.cvar(vertex, pixels.emplace_back())) return;
    // The scale is in metres per pixel and must be above zero to divide by. At 2 metres per pixel
    // the road is 4 pixels wide.
    if (idc.EscalaMpix() > 0)
        Pinta_Info_ExtRouting2(idc, pixels.data(), int(pixels.size()),
                               TruncInt(kRoadWidth / idc.EscalaMpix()), &numbers);
}

// ---- From an address to places

// False: the map doesn't have it.
bool TMapaVectorialFast::ToOwnCountry(DString& country) const {
    // Without a country in the query, or without a list in the map, there is nothing to compare
    // and the search goes on as asked.
    if (!country.strlen() || !countries.Numero()) return true;
    country.ChangeCodepage(codepage_);
    const std::string wanted = Normalised(country.View(), codepage_);
    // The two lists run in parallel. Whichever spelling matches, the entry of `countries` at that
    // index replaces the one asked for, and the later comparisons rely on that spelling.
    for (int i = 0; i < countries.Numero(); i++)
        if (Normalised(countries[i].View(), codepage_) == wanted ||
            Normalised(localCountries[i].View(), codepage_) == wanted)
            return country = countries[i], true;
    return false;
}

TGeoCode TMapaVectorialFast::AddressNear(const TPuntoCoord& place) {
    TGeoCode near;
    // The index is used without a test here, so callers must have made sure that there is one, as
    // Geocode_a_Coords does at its start.
    if (!RoadAddress(place, kPlaceRadius, -1, true, near)) addressIndex->Coord_a_Geocode(place, near);
    return near;
}

// What the map tells, whichever country was asked for.
DString TMapaVectorialFast::CountryOf(const TGeoCode& place) {
    if (place.country.strlen() || !countries.Numero()) return place.country;
    // A map of a single country answers at once; with several, the road nearest to the place
    // decides.
    return countries.Numero() == 1 ? countries[0] : AddressNear(place.position).country;
}

// The index gives the south-western corner of a square that holds the place. False: it is in another country.
bool TMapaVectorialFast::CompletePlace(TGeoCode& place, const TGeoCode& query, bool placing,
                                       const TPuntoCoord& reference, ListedPlaces& listed) {
    // Half the side of the square. With a shift of 4, for instance, a square would be 16 units
    // wide and its middle 8 units from the corner.
    constexpr int kHalfSquare = 1 << (addressindex::kPoiShift - 1);
    // When places aren't being located, the search for the exact point is worth its cost only if a
    // country has to be checked, and then for names longer than one character.
    const bool byCountry = !placing && query.poi_name.strlen() > 1 && query.country.strlen();
    if (!placing && !byCountry) return true;
    TPuntoCoord middle = place.position;
    // The sum is made in 64 bits and then limited, because near the end of the coordinate range it
    // could overflow an int.
    middle.lon = SaturateInt(0LL + middle.lon + kHalfSquare),
    middle.lat = SaturateInt(0LL + middle.lat + kHalfSquare);
    // The distance was measured to the rough position and has to follow the exact one. Outside of
    // placing, a negative distance is kept as it is. If no point of that name is near, the
    // position from the index stays too.
    if (PoiAddress(middle, kPlaceRadius, true, place, &listed) && (placing || place.distance >= 0))
        place.distance = Distancia(reference, place.position);
    if (!byCountry) return true;

    const TGeoCode near = AddressNear(place.position);
    place.country = near.country, place.city = near.city, place.regions = near.regions,
    place.postcode = near.postcode;
    if (!place.street.strlen() && near.street != TGeoCode::kMoreMarker) place.street = near.street;
    // When no country can be told for the surroundings, the place is given the benefit of the
    // doubt and stays.
    return !near.country.strlen() ||
           Normalised(near.country.View(), codepage_) == Normalised(query.country.View(), codepage_);
}

// To which towns the villages of that name belong, the nearest first: each to those of the roads around it. A
// few houses may tell the village as their town.
std::vector<DString> TMapaVectorialFast::TownsOfVillage(const TGeoCode& query, const TPuntoCoord& reference) {
    constexpr int kMostVillages = 10, kDirections = 8;
    constexpr double kVillageRadius = 300;  // metres
    TGeoCode village;
    village.city = query.city, village.country = query.country;
    VectorP<TGeoCode> villages;
    DString unused;
    addressIndex->Geocode_a_Coords(village, villages, SEARCH_Positions, kMostVillages, unused, reference);
    ListedPlaces listed;
    std::vector<DString> towns;
    const auto add = [&](const TPuntoCoord& place) {
        const DString town = AddressNear(place).city;
        if (town.strlen() && std::ranges::find(towns, town) == towns.end()) towns.push_back(town);
    };
    for (TGeoCode& place : villages) {
        // With `placing` set CompletePlace doesn't refuse; it is called to make the position
        // exact. Other results need just a position that is filled in.
        if (place.poi_name.strlen() ? !CompletePlace(place, query, true, reference, listed)
                                    : !place.position.Rellenado())
            continue;
        add(place.position);
        // Eight points on a circle, 45 degrees apart, so that with the centre a village costs up
        // to nine address lookups. Towns keep the order in which they first turn up, without
        // duplicates.
        for (int i = 0; i < kDirections; i++) {
            TPuntoCoord beside = place.position;
            Calcula_Punto_con_Rumbo_y_Dist(place.position, beside, 2 * std::numbers::pi * i / kDirections,
                                           kVillageRadius);
            add(beside);
        }
    }
    return towns;
}

int TMapaVectorialFast::Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results, int flags,
                                         int limit, DString& next, const TPuntoCoord& reference) {
    // The copy is needed because country and city get rewritten on the way, while the user's own
    // spelling of the country is put back into the results.
    TGeoCode query = address;
    if (!addressIndex || levels_.empty() || !ToOwnCountry(query.country)) return 0;
    VectorP<TGeoCode> found;
    int matches = addressIndex->Geocode_a_Coords(query, found, flags, limit, next, reference);
    // A second chance for a street whose city is really a village within a larger municipality:
    // the towns around it are tried in its stead until one gives results.
    if ((matches < 0 || !found.Numero()) && query.city.strlen() && query.street.strlen())
        for (const DString& town : TownsOfVillage(query, reference)) {
            query.city = town;
            matches = addressIndex->Geocode_a_Coords(query, found, flags, limit, next, reference);
            if (found.Numero()) break;
        }
    // The caller's list may already hold results, so success is judged by its growth and not by
    // its size.
    const int former = results.Numero();
    const bool placing = flags & (SEARCH_Place | SEARCH_Positions);
    ListedPlaces listed;
    for (TGeoCode& result : found) {
        const bool isPlace = result.poi_name.strlen() && !result.IsMoreMarker(),
                   isNameless = !result.poi_name.strlen() && result.poi_type > 0;
        if (isPlace && !CompletePlace(result, query, placing, reference, listed)) continue;
        if (!result.IsMoreMarker()) result.source = nombre.nom_fitx_ext();
        if ((isPlace || isNameless) && address.country.strlen()) {
            result.country = CountryOf(result);
            const bool asAsked =
                Normalised(result.country.View(), codepage_) == Normalised(query.country.View(), codepage_);
            // The comparison uses the map's spelling in `query`, the result gets the one in
            // `address`.
            if (asAsked) result.country = address.country;  // in the user's language
        }
        SetIconPOIsGeocodes(result);
        // The category was filled in by SetIconPOIsGeocodes, which therefore has to run first.
        if (isNameless) result.poi_name = result.category;
        result.ChangeCodepage(DString().GetCodepage());
        results.Anyade(std::make_unique<TGeoCode>(result).release());
    }
    // If the index did find something but each result was refused for its country, the caller gets
    // 0 and an empty `next`, as if nothing had matched.
    if (results.Numero() > former || !found.Numero()) return matches;
    next = "";
    return 0;
}

// ---- Points of interest around a place

void TMapaVectorialFast::SetIconPOIsGeocodes(TGeoCode& place) {
    TCapaPolilineas* layer = place.poi_type > 0 ? layers_->Busca(place.poi_type) : nullptr;
    if (!layer) return;
    int index = -1;
    TStringNomFitx file;
    place.SetSymbol(layer->GetIcon(index, file));
    place.category = layer->Nom__Elemento();
}

// A category stands for the layers below it, and one whose id ends in a zero byte for that group of ids.
std::vector<bool> TMapaVectorialFast::LayersOfCategory(int category) const {
    constexpr int kGroupMask = 0xFF00;
    // 11264 is 0x2C00, so as a category it takes in the ids 11264 to 11519. 11500 is 0x2CEC and
    // thus no group; it works through the layers' parents alone.
    const bool isGroup = version_ >= mpvf::WithDescription && category == (category & kGroupMask);
    std::vector<bool> wanted(Feature::kMostLayers);
    layers_->ForEachLayer([&](const TCapaPolilineas& layer) {
        if (layer.idcapa >= 0 && layer.idcapa < Feature::kMostLayers)
            wanted[layer.idcapa] =
                (isGroup && (layer.idcapa & kGroupMask) == category) || layer.EsCapaIdoParents(category);
    });
    return wanted;
}

// Ring by ring, until `visit` has answered false for a point.
void TMapaVectorialFast::GetProximityPOIS_2(const TPuntoCoord& point, const std::vector<bool>& wanted,
                                            int rings, TMonitorProc* monitor, const PoiTest& visit) {
    vector2D p;
    // -1 covers a map without levels as well as a point that can't be projected or lies in no
    // cell.
    const int centre = !levels_.empty() && Plane().Project(point, p) ? levels_[0]->CellAt(p) : -1;
    if (centre < 0) return;
    TMonitorProc::Start(monitor, rings + 1);
    bool more = true;
    // A ring once begun is read to its end, even after `visit` has said false, because its cells
    // come in no order of distance. More points than the visitor's limit may therefore arrive.
    for (int ring = 0; more && ring <= rings && !TMonitorProc::HayStop(monitor);
         ring++, TMonitorProc::Incre(monitor))
        for (const HeldCell& cell : levels_[0]->Busca_o_Crea(Ring(*levels_[0], centre, ring)))
            for (const Feature& f : cell->content.features)
                if (f.IsPoint() && f.TipoCapa < wanted.size() && wanted[f.TipoCapa])
                    more &= visit(cell->content, f);
}

void TMapaVectorialFast::GetProximityPOIS(const TPuntoCoord& point, int category, const DString&,
                                          VectorP<TGeoCode>& places, VectorP<TElementoGPS>&,
                                          TMonitorProc* monitor) {
    if (!layers_->Busca(category)) return;
    VectorP<TGeoCode> found;
    GetProximityPOIS_2(point, LayersOfCategory(category),
                       category == kAnyPoi ? kRingsForAnyPoi : kRingsForLayer, monitor,
                       [&](const TDibVect& cell, const Feature& f) {
                           auto place = std::make_unique<TGeoCode>();
                           // A point without a position is left out, but true lets the search go
                           // on.
                           if (!Plane().Unproject(cell.GetPoint(f.firstPoint), place->position)) return true;
                           DescribeFeature(cell, int(&f - cell.features.data()), *place);
                           // DescribeFeature may have put the name or the marker here. In this
                           // list the name has fields of its own, so the street keeps nothing but
                           // the description.
                           place->street = ProgramText(cell.NombrePolilinea(f, TDibVect::Description));
                           place->name = place->poi_name = ProgramText(cell.NombrePolilinea(f));
                           place->poi_type = f.TipoCapa, place->distance = Distancia(point, place->position);
                           return found.Anyade(place.release()) + 1 < kMostNearPlaces;
                       });
    ReordenaPoisDist(found);
    // `places` may come with entries from elsewhere, which is why it is sorted once more after the
    // new ones have moved over.
    while (found.Numero()) {
        SetIconPOIsGeocodes(found[0]);
        places.Anyade(found.Eliminado_Objeto(0));
    }
    ReordenaPoisDist(places);
}

std::vector<std::pair<int, TPuntoCoord>> TMapaVectorialFast::NamelessPlaces(const std::vector<int>& layers,
                                                                            const TPuntoCoord& around) {
    std::vector<bool> wanted(Feature::kMostLayers);
    for (const int layer : layers)
        if (layer >= 0 && layer < Feature::kMostLayers) wanted[layer] = true;
    std::vector<std::pair<int, TPuntoCoord>> places;
    GetProximityPOIS_2(around, wanted, kRingsForLayer, nullptr, [&](const TDibVect& cell, const Feature& f) {
        TPuntoCoord place;
        if (cell.NombrePolilinea(f).empty() && Plane().Unproject(cell.GetPoint(f.firstPoint), place))
            places.emplace_back(f.TipoCapa, place);
        // There is no limit on the number, so all ten rings are read.
        return true;
    });
    return places;
}

std::vector<std::pair<int, DString>> TMapaVectorialFast::KindsOfPlaces() const {
    std::vector<std::pair<int, DString>> kinds;
    layers_->ForEachLayer([&](const TCapaPolilineas& layer) {
        const DString& all = layer.nombre_idiomas;
        kinds.emplace_back(layer.idcapa, all.strlen() ? all : DString(layer.Nom__Elemento()));
    });
    return kinds;
}

// The town's own point, else a place of its name; within its rectangle, the nearest to the middle first.
bool TMapaVectorialFast::EvGetPoiRect(const TRectCoordi& rect, const DString& name, TPuntoCoord& point) {
    constexpr size_t kMostCells = 1000;
    TPuntoCoord middle;
    vector2D centre;
    if (levels_.empty() || !rect.PuntoCentral(middle) || !Plane().Project(middle, centre)) return false;
    TLevelVectorialFast& level = *levels_[0];
    // The box starts at the centre and grows by the projected corners. All four are tried, since a
    // rectangle of coordinates needn't be upright in the plane; a corner that can't be projected
    // is skipped.
    TRectIGd box(centre, centre);
    for (const auto& [lon, lat] :
         {std::pair(rect.w, rect.s), {rect.w, rect.n}, {rect.e, rect.s}, {rect.e, rect.n}}) {
        TPuntoCoord corner = middle;
        corner.lon = lon, corner.lat = lat;
        if (vector2D p; Plane().Project(corner, p)) box.Incrementa({p, p});
    }
    std::vector<int> cells = level.CellsTouching(box);
    std::ranges::sort(cells, {}, [&](int cell) { return Distancia2(level.CentreOf(cell), centre); });
    // Sorting comes before the cut, so the cells given up are the farthest. The minimum matters:
    // resizing to more than there are would append zeros, which are the index of a real cell.
    cells.resize(std::min(cells.size(), kMostCells));

    const std::string wanted = Normalised(name.View(), codepage_);
    const std::vector<bool> places = LayersOfCategory(kAnyPoi);
    bool found = false;
    for (const int index : cells) {
        const HeldCell cell = level.Busca_o_Crea(index);
        for (int i = 0; cell && i < std::ssize(cell->content.features); i++) {
            const Feature& f = cell->content.features[i];
            const bool isTown = addressindex::IsSettlement(f.TipoCapa);
            const bool isPlace = f.TipoCapa < places.size() && places[f.TipoCapa];
            // Once a place is remembered, further places are passed over, but a town can still
            // replace it.
            if (!f.IsPoint() || !(isTown || (isPlace && !found))) continue;
            TPuntoCoord place;
            // Cells reach beyond the rectangle, so the point itself has to be tested as well.
            if (Normalised(cell->content.NombrePolilinea(f), codepage_) != wanted ||
                !Plane().Unproject(cell->content.GetPoint(f.firstPoint), place) ||
                !rect.Punto_Interior(place))
                continue;
            point = place, found = true;
            if (isTown) return true;
        }
    }
    return found;
}
