// What a list derives from its waypoints: the index of their boxes, in degrees, and a summary.
#include <numbers>

#include "geo/index/BoxIndex.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizasBase.h"

namespace {

constexpr double kRadiansPerDegree = std::numbers::pi / 180;
// A low figure makes the boxes slightly too large, so that nothing within the distance is missed.
constexpr double kMetresPerDegree = 111'000;  // a little less than anywhere on the sphere of Distancia
constexpr double kHalfTurn = 180, kPole = 90;

// Holds all that lies within so many metres. It may reach beyond the 180° meridian.
IndexBox Around(double lon, double lat, double metres) {
    if (metres <= 0) return IndexBox::Around(lon, lat);
    const double north = metres / kMetresPerDegree, highest = std::abs(lat) + north;
    // Degrees of longitude shrink towards the poles, so the width is taken at the latitude
    // furthest from the equator. For 111,000 m around latitude 60, north is 1 and the cosine of
    // 61° makes east about 2.06. A box that reaches a pole takes all longitudes, which also keeps
    // the cosine above zero.
    const double east =
        highest >= kPole ? kHalfTurn : std::min(kHalfTurn, north / std::cos(highest * kRadiansPerDegree));
    return {lon - east, lat - north, lon + east, lat + north};
}

// The address is the id, so a waypoint has to leave the index before it is destroyed or moved in
// memory.
BoxIndex::Id IdOf(const TBaliza& waypoint) { return reinterpret_cast<uintptr_t>(&waypoint); }
TBaliza* WaypointOf(BoxIndex::Id id) { return reinterpret_cast<TBaliza*>(id); }

}  // namespace

IndexBox TBalizasBase::ListedBox(const TBaliza& waypoint) {
    // Built from the values noted in listing_ and not from the present ones, as Remove needs the
    // box under which the waypoint was inserted.
    const TBaliza::Listing& listed = waypoint.listing_;
    // The wider type keeps abs from overflowing on the lowest int. Such a latitude gets an
    // inverted box, with its minimum above its maximum.
    if (std::abs(int64_t{listed.lat}) >= TPuntoCoord::Limit) return {0, 0, -1, -1};
    return Around(UnitsToDegrees(listed.lon), UnitsToDegrees(listed.lat), listed.radius.AsFloat());
}

void TBalizasBase::ForgetDerived() {
    index_.reset();
    summary_.reset();
    unaccounted_.clear();
    ListChanged();
}

// The summary only grows here: a list that has lost its last geocache still asks for visits, to no harm.
void TBalizasBase::Account(const TBaliza& waypoint) const {
    if (summary_) {
        const float limit = waypoint.NivZoom.AsFloat();
        summary_->geocaches = summary_->geocaches || waypoint.IsGeoCache();
        // -1 means no limit and is final: a summary at 5 that meets 12 goes to 12, one that meets
        // 0 goes to -1 and stays there.
        summary_->zoomLimit =
            limit <= 0 || summary_->zoomLimit < 0 ? -1 : std::max(summary_->zoomLimit, limit);
    }
    TBaliza::Listing& listed = waypoint.listing_;
    if (!index_ || (listed.lon == waypoint.Coord.lon && listed.lat == waypoint.Coord.lat &&
                    listed.radius == waypoint.Radio))
        return;
    // The order is essential: remove by the old box, note the new values, insert by the new box.
    index_->Remove(ListedBox(waypoint), IdOf(waypoint));
    listed = {listed.position, waypoint.Coord.lon, waypoint.Coord.lat, waypoint.Radio};
    index_->Insert(ListedBox(waypoint), IdOf(waypoint));
}

void TBalizasBase::AccountNewcomers() const {
    for (const TBaliza* waypoint : std::exchange(unaccounted_, {})) Account(*waypoint);
}

void TBalizasBase::Unindex(const TBaliza& waypoint) const {
    // Empties the list of newcomers first, or it could keep a pointer to a waypoint that is about
    // to go.
    AccountNewcomers();
    if (index_) index_->Remove(ListedBox(waypoint), IdOf(waypoint));
}

void TBalizasBase::WaypointChanged(TBaliza& waypoint) {
    // Without index or summary there is nothing to correct: both are built from the present values
    // when asked for.
    if ((index_ || summary_) && Busca(&waypoint) >= 0) Account(waypoint);
    ListChanged();
}

const BoxIndex& TBalizasBase::Index() const {
    AccountNewcomers();
    if (index_) return *index_;
    std::vector<BoxIndex::Entry> entries;
    entries.reserve(size_t(Numero()));
    for (const TBaliza& w : waypoints_) {
        // Filled in before ListedBox reads it. The size before the push is the position in the
        // list: 0, 1, 2.
        w.listing_ = {int(entries.size()), w.Coord.lon, w.Coord.lat, w.Radio};
        entries.push_back({ListedBox(w), IdOf(w)});
    }
    index_ = std::make_unique<BoxIndex>();
    index_->Build(entries);
    return *index_;
}

const TBalizasBase::Summary& TBalizasBase::Summarised() const {
    AccountNewcomers();
    if (summary_) return *summary_;
    // Account only adds to a summary that exists, so an empty one is put in place first.
    summary_ = Summary{};
    for (const TBaliza& waypoint : waypoints_) Account(waypoint);
    return *summary_;
}

float TBalizasBase::ZoomLimit() const { return Numero() ? Summarised().zoomLimit : -1; }
bool TBalizasBase::IsGeoCache() const { return Summarised().geocaches || nombre.es_extension("LOC"); }
bool TBalizasBase::HidesFoundGeocaches() const {
    return Config->Balizas.Hide_Found_Geocaches && IsGeoCache();
}

bool TBalizasBase::Incre_Extremos(TRectCoord& r) {
    if (!Numero()) return r.Incrementa(extremos);
    IndexBox all;
    if (!Index().Bounds(all)) return false;
    const double margin = Config->Rutas.Radio_Default_Balizas_Ruta;
    // The margin may carry a corner past 180° or a pole, hence the clamping below.
    const IndexBox low = Around(all.minX, all.minY, margin), high = Around(all.maxX, all.maxY, margin);
    for (const auto& [lon, lat] : {std::pair{low.minX, low.minY}, {high.maxX, high.maxY}})
        r.Incrementa(TPuntoCoord(
            TPuntoGrados(std::clamp(lon, -kHalfTurn, kHalfTurn), std::clamp(lat, -kPole, kPole))));
    return true;
}

std::vector<TBaliza*> TBalizasBase::WaypointsIn(double west, double south, double east, double north,
                                                bool ordered) const {
    constexpr double kTurn = 2 * kHalfTurn;
    // From 170 to -170 becomes 170 to 190, across the meridian.
    if (west > east) east += kTurn;
    std::vector<BoxIndex::Id> hits;
    Index().Touching({west, south, east, north}, hits);
    const size_t direct = hits.size();
    // The same box a turn to the west reads -190 to -170 and finds a waypoint at -175. The shifts
    // also find boxes that were stored reaching beyond the meridian.
    for (const double shift : {-kTurn, kTurn})
        Index().Touching({west + shift, south, east + shift, north}, hits);
    if (hits.size() > direct) {
        // A box may be touched both directly and shifted. Sorting by id brings the doubles
        // together, but loses any other order.
        std::ranges::sort(hits);
        hits.erase(std::unique(hits.begin(), hits.end()), hits.end());
    }
    std::vector<TBaliza*> found(hits.size());
    std::ranges::transform(hits, found.begin(), WaypointOf);
    if (ordered) PutInListOrder(found);
    return found;
}

void TBalizasBase::PutInListOrder(std::vector<TBaliza*>& some) const {
    // Called for listing_.position, which the sort reads, and not for the result.
    for (const TBaliza* waypoint : some) Busca(waypoint);
    std::ranges::sort(some, {}, [](const TBaliza* waypoint) { return waypoint->listing_.position; });
}

std::vector<TBaliza*> TBalizasBase::WaypointsNear(const TPuntoCoord& position, double metres) const {
    if (!position.Rellenado()) return {};
    // A box is wider than the circle, so some of the answers may lie further off than asked.
    const IndexBox box = Around(position.Lon(), position.Lat(), metres);
    return WaypointsIn(box.minX, box.minY, box.maxX, box.maxY);
}

// Degrees aren't metres: the one nearest in degrees only tells how far to look.
int TBalizasBase::Localiza_Proxima_Baliza(const TPuntoCoord& position, const TBaliza* except) const {
    if (!position.Rellenado()) return -1;
    const TBaliza* best = nullptr;
    double least = std::numeric_limits<double>::infinity();
    const auto consider = [&](const TBaliza* waypoint) {
        const double distance = Distancia(position, waypoint->Coord);
        if (waypoint == except || distance < 0 || distance >= least) return;
        best = waypoint;
        least = distance;
    };
    // Two are asked for, as one may be the excepted waypoint.
    for (const BoxIndex::Id id : Index().Nearest(position.Lon(), position.Lat(), 2)) consider(WaypointOf(id));
    if (!best) return -1;
    // At latitude 60 one degree north is about 111 km, but one and a half east only some 83. So
    // all within the first distance are measured in metres. The extra metre keeps the first find
    // among them, and least starts afresh.
    const double reach = std::exchange(least, std::numeric_limits<double>::infinity()) + 1;
    for (const TBaliza* waypoint : WaypointsNear(position, reach)) consider(waypoint);
    return Busca(best);
}
