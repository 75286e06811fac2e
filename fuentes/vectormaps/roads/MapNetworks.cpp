/*
 * Finds the shapes of the networks' links. For an editable map, Filled copies the usable lines
 * into `roads_` and puts their boxes into an index, and later questions are answered from these
 * copies. For a fast map, Road looks into a small store first and gathers the line from the cells
 * when it isn't there. `numbers_` ties the segment ids of an editable map to its lines, even after
 * lines were moved or removed.
 */
#include "vectormaps/roads/MapNetworks.h"

#include "polylines/set/TCjtoPolilineasCoords.h"
#include "vectormaps/fast/TMapaVectorialFast.h"

// ---- Of an editable map

void TRedMapaMPV::Vacia() {
    TRedMapa::Vacia();
    numbers_.clear();
}

// A line without a number, or with one that an earlier line has, gets the next of a counter that
// all maps share: of 5, 5 and 0 only the first 5 stays. The place in `numbers_` is the segment id.
void TRedMapaMPV::NumberLines() {
    static std::atomic<int64_t> last = 0;
    std::unordered_set<int64_t> taken;  // a copy may have its model's
    for (TPolilineaCoords& line : lines_.lineas) {
        if (!line.roadNumber || !taken.insert(line.roadNumber).second) line.roadNumber = ++last;
        numbers_.push_back(line.roadNumber);
    }
}

std::vector<int> TRedMapaMPV::SegmentsInFile() const {
    const auto isThere = [&](int i) {
        return i < lines_.Numero() && std::as_const(lines_)[i].roadNumber == numbers_[i];
    };
    if (std::ranges::all_of(std::views::iota(0, int(numbers_.size())), isThere)) return {};
    std::unordered_map<int64_t, int> places;
    for (int i = 0; i < lines_.Numero(); i++) places.emplace(std::as_const(lines_)[i].roadNumber, i);
    std::vector<int> segments;
    for (const int64_t number : numbers_) {
        const auto place = places.find(number);
        segments.push_back(place == places.end() ? kNoSegment : place->second);
    }
    return segments;
}

void TRedMapaMPV::Filled() {
    // Done once until Vacia: a later call keeps the ids and looks up where their lines are now.
    if (numbers_.empty() && EsOk()) NumberLines();
    const std::vector<int> places = SegmentsInFile();
    roads_.assign(detailed ? numbers_.size() : 0, nullptr);
    const auto layers = lines_.capas.ById();
    std::vector<BoxIndex::Entry> boxes;
    for (int i = 0; i < std::ssize(roads_); i++) {
        const int place = places.empty() ? i : places[i];
        // The entry stays null, so that the others keep their ids as places.
        if (place == kNoSegment) continue;
        const TPolilineaCoords& line = lines_[place];
        const auto layer = layers.find(line.capa_id);
        if (layer == layers.end() || !layer->second->clase_ruta || line.IsArea() ||
            line.Vertices().size() < 2)
            continue;
        roads_[i] = std::make_shared<RoadShape>(line);
        const auto [west, east] = std::ranges::minmax(line.Vertices(), {}, &TPuntoCoord::lon);
        const auto [south, north] = std::ranges::minmax(line.Vertices(), {}, &TPuntoCoord::lat);
        boxes.push_back({{west.Lon(), south.Lat(), east.Lon(), north.Lat()}, BoxIndex::Id(i)});
    }
    index_.Build(boxes);
}

HeldRoad TRedMapaMPV::Road(int segment, const TPuntoCoord&, const TPuntoCoord&) {
    // A negative id turns into a huge one here and gets null too.
    return size_t(segment) < roads_.size() ? roads_[segment] : nullptr;
}

bool TRedMapaMPV::NearestRoadPlace(const TPuntoCoord& point, double metres, TPuntoCoord& place) {
    // In degrees, squared, at 90 degrees for ten million metres: 100 m are 0.0009 degrees.
    double distance2 = std::pow(metres * 90 / 1e7, 2);
    bool found = false;
    index_.ForEachByDistance(point.Lon(), point.Lat(), [&](BoxIndex::Id road, double distance) {
        float position;
        // Boxes come by growing distance, so the first one at or beyond the bound ends the walk.
        if (distance * distance >= distance2) return false;
        found |= DistanciaPolyGr(roads_[road]->vertices, point, distance2, place, position);
        return true;
    });
    return found;
}

// ---- Of a fast map

void TRedMapaMPVF::Filled() { recent_ = {}; }

HeldRoad TRedMapaMPVF::Road(int segment, const TPuntoCoord& a, const TPuntoCoord& b) {
    // The remainder chooses the slot: 5 and 1029 share slot 5 and displace each other. The cast
    // keeps a negative id within the array.
    auto& slot = recent_[unsigned(segment) % recent_.size()];
    // The lock covers the look and the storing below, not the gathering between them: two threads
    // may gather the same road, and the later one's stays.
    if (const std::lock_guard lock(lock_); slot.second && slot.first == segment) return slot.second;
    // A node on the border of a cell may have its road in the next one.
    constexpr int kMarginUnits = 300;
    const TPuntoCoord low =
        PlaceAt({std::min(a.lon, b.lon) - kMarginUnits, std::min(a.lat, b.lat) - kMarginUnits});
    const TPuntoCoord high =
        PlaceAt({std::max(a.lon, b.lon) + kMarginUnits, std::max(a.lat, b.lat) + kMarginUnits});
    // Imported maps draw the lines of their fast network from the second level on, with ids of their own.
    TPolilineaCoords line;
    // The detailed network asks level 0 only.
    if ((detailed || !map_.Extract_PolylineId(1, low, high, segment, line)) &&
        !map_.Extract_PolylineId(0, low, high, segment, line))
        return nullptr;
    HeldRoad road = std::make_shared<RoadShape>(line);
    const std::lock_guard lock(lock_);
    slot = {segment, road};
    return road;
}

bool TRedMapaMPVF::NearestRoadPlace(const TPuntoCoord& point, double metres, TPuntoCoord& place) {
    TMapaVectorialFast::RoadHit hit;
    if (!map_.NearestRoad(point, metres, -1, hit)) return false;
    place = hit.place;
    return true;
}
