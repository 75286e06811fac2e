/*
 * Searches a road network for the cheapest path, in the manner of Dijkstra's algorithm. SetOrigen
 * makes the start element 0 and queues its ways out; each call of Obten_Siguiente_Nodo takes the
 * cheapest arrival from candidates_ and queues its neighbours through AddCandidate, which prunes,
 * prices and records them. Once the end has been returned, Retorna_Camino_A follows the parents
 * back to the start. The cheapest costs lie in the cells of networks_ and elements point into
 * them, so two searches can't use the same networks at the same time.
 */
#include "routing/search/TArbolCamino2.h"

#include "geo/positions/Distances.h"
#include "routing/search/Corridor.h"
#include "routing/search/TDadesCamiCurt.h"
#include "settings/TConfig.h"
#include "waypoints/routes/TRutaOnRoad.h"

namespace {

// The values index kTopSpeedsKmh, so both must keep the same order.
enum Vehicle : int { OnFoot, Bicycle, Car };
constexpr int kTopSpeedsKmh[] = {5, 20, 160, 80, 80};
constexpr float kSettled = -1;  // as the cheapest cost: no arrival gets through any more

// Metres, roughly and quickly.
int Estimate(TPointIG p, TPointIG q) {
    // Adds the north-south and east-west legs, so a diagonal comes out longer than the straight
    // line. East-west counts 11/16 at every latitude: 1,000,000 units are about 18.6 km northwards
    // and 12.8 km eastwards. The differences are taken in 64 bits because they may not fit in an
    // int.
    constexpr float kMetresPerUnit = 1.6763806e-7f * 0.017453292f * 6371000;
    return int(float(std::abs(int64_t{p.y} - q.y) + std::abs(((int64_t{p.x} - q.x) >> 4) * 11)) *
               kMetresPerUnit);
}

// The option that must be set for a category not to be avoided; 0 if it needs none. The category
// is used as an index unchecked and must be 0 to 7.
int OptionFor(int category) {
    constexpr int kOptions[] = {
        0, 0, ROUTE_Highways, 0, ROUTE_Ferries, ROUTE_OnFoot, ROUTE_Tolls, ROUTE_Backroads};
    return kOptions[category];
}

}  // namespace

// Emergency mode allows tolls whatever the settings say. A vehicle type outside the table, also a
// negative one, which turns huge as a size_t, gets the speed of a car.
RoutingRules::RoutingRules()
    : options(Config->Rutas.Params_Shortest_Route | (Config->TiempoReal.Modo_Emergencia ? ROUTE_Tolls : 0)),
      fastest(Config->Rutas.Algorithm_Shortest_Route == 1),
      vehicle(Config->TiempoReal.Vehicle_Type),
      topSpeedKmh(kTopSpeedsKmh[size_t(vehicle) < std::size(kTopSpeedsKmh) ? vehicle : Car]) {}

bool RoutingRules::ByCar() const {
    return !(options & ROUTE_OnFoot) && vehicle != OnFoot && vehicle != Bicycle;
}

bool RoutingRules::IsFootpath(const TUnion2& link) const {
    constexpr int kFastestWalkKmh = 10;  // as maps tell it
    return link.category == ROAD_Walking &&
           (vehicle != Bicycle || int(link.speed) * kKmhPerSpeedCode <= kFastestWalkKmh);
}

bool RoutingRules::IsTooFast(int category) const {
    return (vehicle == OnFoot || vehicle == Bicycle) &&
           (category == ROAD_Ramp || category == ROAD_Highway || category == ROAD_Toll);
}

// ---- The beginning

bool TArbolCamino2::Box::Holds(TPointIG p) const {
    // A square whose half side is the reach. With a reach of 0, as before SetBoxes, it holds
    // nothing, not even its centre.
    return std::max(std::abs(int64_t{p.x} - centre.x), std::abs(int64_t{p.y} - centre.y)) < reach;
}

// Sizes the areas around both ends where minor roads stay open. If an end lies 500 m from the
// guide, a wide pass gets a box of 4000 + 2 * 500 = 5000 m and a wide box of 2 * 5000 + 10000 =
// 20000 m; a narrow pass gets 3000 m for both. The guide must have at least one point, and pass_
// and narrow_ must be set before.
void TArbolCamino2::SetBoxes(const TPuntoCoord& start, const TPuntoCoord& end) {
    constexpr double kNarrowMetres = 2000, kWideMetres = 4000, kWiderByMetres = 10000,
                     kUnitsPerMetre = (1 << 30) / 20015088.0;
    constexpr size_t kShortGuide = 3;
    const std::span<const TPuntoCoord> guide = pass_.corridor->points;
    const auto fill = [&](const TPuntoCoord& place, const TPuntoCoord& onGuide, Box& box, Box& wide) {
        const double metres = (narrow_ ? kNarrowMetres : kWideMetres) +
                              (guide.size() > kShortGuide ? 2 * Distancia(place, onGuide) : 0);
        box = {{place.lon, place.lat}, int64_t(metres * kUnitsPerMetre)};
        wide = {box.centre, narrow_ ? box.reach : int64_t((2 * metres + kWiderByMetres) * kUnitsPerMetre)};
    };
    fill(start, guide.front(), startBox_, wideStartBox_);
    fill(end, guide.back(), endBox_, wideEndBox_);
}

// Meant for one call per object: candidates_, free_, branches_, mainRoads_ and the flags for
// closed nodes and dropped roads aren't reset here.
void TArbolCamino2::SetOrigen(int start, int end, const Pass& pass) {
    constexpr float kNarrowBelow = 1.9f;
    constexpr int kEllipseFromMetres = 110000, kEllipseMarginMetres = 10000;
    networks_.Reset_Usados();
    pass_ = pass, end_ = end;
    startPlace_ = networks_.GetNodoCoordsI(start), endPlace_ = networks_.GetNodoCoordsI(end);
    distance_ = remaining_ = Estimate(startPlace_, endPlace_);
    farLimit_ = 2 * distance_;
    narrow_ = pass.factor < kNarrowBelow;
    // An estimate of 200 km with a factor of 1.39 allows paths by way of a node up to 278 + 10 =
    // 288 km. Up to 110 km the limit is 0 and nothing is pruned by it.
    ellipseLimit_ = distance_ > kEllipseFromMetres ? int(distance_ * pass.factor) + kEllipseMarginMetres : 0;
    if (pass.corridor) SetBoxes(PlaceAt(startPlace_), PlaceAt(endPlace_));

    elements_ = {{.node = start}};
    live_ = mostLive_ = 1;
    TNodoMapa3 view;
    networks_.GetNodo3(start, view);
    // If no way out lies within a right angle of the heading, the search starts in all directions
    // rather than fail.
    if (!Anyade_Candidatos_Vecinos(0, 0, view, pass.heading) && pass.heading >= 0)
        Anyade_Candidatos_Vecinos(0, 0, view, TDadesCamiCurt::kNoHeading);
}

// ---- What was visited

// Of a node's entries, or of the node itself; null for a pseudo node.
float* TArbolCamino2::CheapestOf(int id, bool ofEntries) {
    if (id < 0) return nullptr;
    TRedMapaRedes::TUsadosCelda& cell = networks_.CellOf(id);
    const TDataCeldaNodos& data = *cell.data;
    // Filled when a cell is first visited, with one cost per entry or per node. Elements keep
    // pointers into this vector, so it must not be resized while the search runs.
    if (cell.cheapest.empty())
        cell.cheapest.assign(ofEntries ? data.entries.size() : data.places.size(), HUGE_VALF);
    const int i = (id & kNodeMask) - data.firstNode;
    return cell.cheapest.data() + (ofEntries ? data.firstEntry[i] : i);
}

// Knows only the nodes that Close ruled out. Settled arrivals are told by kSettled in their cost
// instead.
bool TArbolCamino2::NodoUsado(int id) {
    if (!anyClosed_ || id < 0) return false;
    const TRedMapaRedes::TUsadosCelda& cell = networks_.CellOf(id);
    return !cell.closed.empty() && cell.closed[(id & kNodeMask) - cell.data->firstNode];
}

// Bars a node for the rest of the search, so that later arrivals skip it without measuring again.
// A pseudo node has no cell and is only refused this once.
auto TArbolCamino2::Close(int id) -> Standing {
    if (id >= 0) {
        TRedMapaRedes::TUsadosCelda& cell = networks_.CellOf(id);
        cell.closed.resize(cell.data->NodeCount());
        cell.closed[(id & kNodeMask) - cell.data->firstNode] = anyClosed_ = true;
    }
    return {.usable = false};
}

// ---- Pruning

auto TArbolCamino2::WithinEllipse(const TElemArbolCamino2& from, int neighbour, const TUnion2& link)
    -> Standing {
    constexpr int kNearEndMetres = 4000, kMainRoadsFromMetres = 50000,
                  kTollsAndHighways = ROUTE_Tolls | ROUTE_Highways;
    const TPointIG place = networks_.GetNodoCoordsI(neighbour);
    const int toEnd = Estimate(place, endPlace_), toStart = Estimate(place, startPlace_);
    // The sum of the distances to both ends draws the ellipse. The second limit, for narrow
    // passes, follows the nearest node found so far and cuts off what lies far behind it.
    if (toStart + toEnd > ellipseLimit_ || (narrow_ && toEnd > farLimit_)) return Close(neighbour);
    Standing standing{.nearEnd = toEnd < kNearEndMetres};
    if (narrow_ && pass_.restricted && std::min(toStart, toEnd) > kMainRoadsFromMetres &&
        link.category != ROAD_Ferry) {
        // Far from both ends a path must keep to main roads, where a lower layerCategory is more
        // important. The test looks at the road before the last one, which allows short links
        // between them: with a least of 1, classes 1, 1, 2, 2 pass, but a third 2 in a row
        // doesn't.
        const int least = (rules_.options & kTollsAndHighways) == kTollsAndHighways ? 1 : 2;
        const int earlier = from.parent < 0 ? 0 : elements_[from.parent].layerCategory;
        standing.usable =
            link.layerCategory <= least || (earlier <= least && link.layerCategory - 1 <= least);
    }
    return standing;
}

auto TArbolCamino2::WithinCorridor(int neighbour, const TUnion2& link, bool crossing) -> Standing {
    constexpr int kYoungSearch = 100, kFewMainRoads = 50, kUnknownClass = 8, kLeastLayerCategory = 3;
    const TPointIG place = networks_.GetNodoCoordsI(neighbour);
    Standing standing{.nearEnd = endBox_.Holds(place)};
    if (standing.nearEnd || startBox_.Holds(place)) return standing;
    standing.main = crossing || link.levelUp;
    // Until the search has grown and tried enough main roads, nothing is pruned; otherwise it
    // could die out before it reaches the guide.
    if ((standing.main && (wideStartBox_.Holds(place) || wideEndBox_.Holds(place))) ||
        mostLive_ < kYoungSearch || mainRoads_ < kFewMainRoads)
        return standing;
    // Refused without closing the node, as a main road may still reach it.
    if (!standing.main) return {.usable = false};
    standing.nearEnds = false;
    int guideClass = kUnknownClass;
    // When few branches are alive, places outside the guide stay open, to keep the search from
    // running dry.
    if (!pass_.guide->Dentro(place, guideClass) && live_ >= kYoungSearch) return Close(neighbour);
    if (pass_.restricted && narrow_ && link.category != ROAD_Ferry)
        standing.usable = guideClass == TRedMapaBitsGuia::kLongSegment
                              ? link.layerCategory == kLeastLayerCategory
                              : link.layerCategory <= guideClass;
    return standing;
}

// ---- Costs

int TArbolCamino2::Permiso_Via_Actual_Config(int& speedCode, int category, int layerCategory,
                                             bool toll) const {
    constexpr int kHighestRank = 4;
    // The order of the checks matters. A speed code of 0 forbids the road even in a relaxed pass,
    // unless ROUTE_AgainstOneWay is set; after that the code is raised to at least 1, since costs
    // are divided by it. A relaxed pass then skips all the checks for avoided roads.
    speedCode = std::min(speedCode, rules_.topSpeedKmh / kKmhPerSpeedCode);
    if (!speedCode && !(rules_.options & ROUTE_AgainstOneWay)) return Forbidden;
    speedCode = std::max(speedCode, 1);
    if (pass_.relaxed) return kHighestRank - layerCategory;
    if (OptionFor(category) & ~rules_.options) return Avoided;
    if (toll && !(rules_.options & ROUTE_Tolls) && networks_.StartNetwork().hasRestrictions)
        return AvoidedToll;
    if (rules_.IsTooFast(category)) return Unsuitable;
    return rules_.vehicle == OnFoot ? 1 : kHighestRank - layerCategory;
}

float TArbolCamino2::Distancia_Via_Actual_Config(float metres, int speedCode, int permission,
                                                 bool nearEnd) const {
    struct Penalty {
        float onDistance, onTime;
    };
    constexpr Penalty kPenalties[] = {{32, 4}, {8, 0.5}, {2, 2}};               // from Avoided on
    constexpr int kBonusNearEnd[] = {1, 6, 8, 10}, kBonus[] = {-1, 8, 10, 18};  // on the speed code, by rank
    if (permission < 0) {
        // Any street costs a walker about its length, so that the factors for distances keep him off.
        const Penalty& penalty = kPenalties[permission - Avoided];
        return metres * (rules_.fastest && rules_.vehicle != OnFoot ? penalty.onTime : penalty.onDistance);
    }
    if (!rules_.fastest) return metres;
    if (pass_.byTimeAlone) return metres / speedCode;
    // A higher rank adds more to the speed code and so makes the road cheaper: 1000 m with code 5
    // and rank 2 cost 1000 / (5 + 8), about 77, away from the end. Ranks above 4, which
    // AddCandidate can produce, count as 4.
    const int row = std::min(int(permission), int(std::size(kBonus))) - 1;
    const int divisor = speedCode + (nearEnd ? kBonusNearEnd[row] : kBonus[row]);
    // Rank 1 takes 1 off the code away from the end, so code 1 would divide by 0.
    return divisor > 0 ? metres / divisor : metres;
}

// ---- Growing

TArbolCamino2::Road::Road(const TNodoMapa3& view, int entry)
    : link(view.Link(entry)), speedCode(view.vecinos_speed(entry)), crossing(view.entries[entry].otherMap) {
    // A step into another map takes none of these values from the link. Retorna_Camino_A builds
    // its roads here too, so the path is described as it was searched.
    if (crossing) link.category = ROAD_Highway, link.layerCategory = 0, link.toll = false, speedCode = 1;
}

// False when all ways on from a node were found at no higher cost, but for the one back.
bool TArbolCamino2::LeadsOn(int node, int previous, float cost) {
    // Pseudo nodes, copies and the end always count as leading on, since the costs of their
    // entries can't settle the question.
    if (std::min(node, previous) < 0 || node == end_ || networks_.pseudo.IsCopy(node)) return true;
    const TRedMapaRedes::TUsadosCelda& cell = networks_.CellOf(node);
    if (cell.cheapest.empty()) return true;
    const TDataCeldaNodos& data = *cell.data;
    const int i = (node & kNodeMask) - data.firstNode;
    for (uint32_t entry = data.firstEntry[i]; entry < data.firstEntry[i + 1]; entry++)
        if (cell.cheapest[entry] > cost &&
            (data.entries[entry].otherMap ||
             TRedMapaRedes::SetMaskNodos(data.entries[entry].node, *cell.network) != previous))
            return true;
    return false;
}

// An arrival that costs no less than a like one would never be settled, and isn't kept.
bool TArbolCamino2::AddCandidate(int element, float cost, const TNodoMapa3& view, int entry, int neighbour,
                                 float* cheapest) {
    constexpr int kFewBranches = 50;
    const TElemArbolCamino2& from = elements_[element];
    Road road(view, entry);
    TUnion2& link = road.link;
    const bool isFootpath = rules_.IsFootpath(link);
    // Who starts or ends on a road has chosen it. The toll of a road for walkers keeps only them off.
    if (view.id < 0 || neighbour < 0 || (link.category == ROAD_Walking && !isFootpath))
        link.category = ROAD_Street, link.toll = false;
    if (pass_.offFootpaths && link.category == ROAD_Walking) return false;
    const Standing standing = pass_.corridor  ? WithinCorridor(neighbour, link, road.crossing)
                              : ellipseLimit_ ? WithinEllipse(from, neighbour, link)
                                              : Standing();
    if (!standing.usable) return false;

    int permission = Permiso_Via_Actual_Config(road.speedCode, link.category, from.layerCategory, link.toll);
    // On a detailed network the cost belongs to this one link, which can be ruled out for good.
    // Otherwise it belongs to the neighbour, which other roads may still reach.
    if (permission == Forbidden && cheapest && view.network->detailed) *cheapest = kSettled;
    if (permission == Forbidden) return false;
    // Once the search has enough branches, avoided roads are dropped unless they are near the end.
    // dropped_ lets the caller know that the result may have missed one.
    if (permission == Avoided && !standing.nearEnd && !pass_.thorough && branches_ > kFewBranches) {
        dropped_ = true;
        return false;
    }
    // Only the corridor sets main, so this favours main roads around the ends of a guided search.
    if (standing.nearEnds && standing.main && permission > 0) permission++;
    cost += Distancia_Via_Actual_Config(link.Metres(), road.speedCode, permission, standing.nearEnd);
    mainRoads_ += standing.main;
    // An equal cost is refused too, and kSettled, being negative, refuses every cost.
    if (cheapest && cost >= *cheapest) return false;
    if (cheapest && view.network->detailed && !LeadsOn(neighbour, view.id, cost)) {
        // The complement is negative even for element 0, which tells these entries from real
        // arrivals. Returning true makes the caller count it as pending, and Obten_Siguiente_Nodo
        // takes that back.
        candidates_.Anyade(cost, ~element);  // until its turn comes, the branch counts as alive
        return *cheapest = kSettled, true;
    }
    if (cheapest) *cheapest = cost;

    // Growing elements_ may move it, so the reference "from" must not be used from here on.
    if (free_.empty()) free_.push_back(int(elements_.size())), elements_.emplace_back();
    const int number = free_.back();
    free_.pop_back();
    candidates_.Anyade(cost, number);
    // Dearer arrivals replaced by this one stay queued and are thrown away when their turn comes.
    // The entry has four bits, so it must be below 16. Near the end an avoided road is noted one
    // lower than its permission, so Avoided, -3, becomes -4.
    elements_[number] = {.cheapest = cheapest,
                         .parent = element,
                         .node = neighbour,
                         .segment = int(link.segment),
                         .entry = uint8_t(entry),
                         .layerCategory = uint8_t(link.layerCategory),
                         .permissionCode = int8_t(standing.nearEnd && permission < 0 ? permission - 1 : 0)};
    return true;
}

int TArbolCamino2::Anyade_Candidatos_Vecinos(int element, float cost, const TNodoMapa3& view, float heading) {
    constexpr double kWidestTurn = std::numbers::pi / 2;
    const int parent = elements_[element].parent, previous = parent < 0 ? kNoNode : elements_[parent].node;
    const bool byLinks = view.network->detailed, fromStart = previous == TPseudoRed::kStart;
    // The entry by which the node was reached is looked up only where it can matter: at nodes with
    // turn rules, and after the start.
    const int arrival = fromStart || view.TieneManiobrasX()
                            ? networks_.EntryTo(view, previous, elements_[element].segment)
                            : -1;
    float* const ofEntries = byLinks ? CheapestOf(view.id, true) : nullptr;
    int added = 0;
    for (int i = 0; i < view.Numero(); i++) {
        // Skips the way back, and ways that were already taken from here at no higher cost.
        if (i == arrival || (ofEntries && ofEntries[i] <= cost)) continue;
        const int neighbour = networks_.vecinos_nodeEx(view, i);
        if (neighbour == kNoNode || neighbour == previous || NodoUsado(neighbour) ||
            (arrival >= 0 && view.GetPermisos(arrival, i) == TURN_Forbidden) ||
            (heading >= 0 && std::abs(Diferencia_Rumbos(networks_.vecinos_rumbo_nom(view, i).heading,
                                                        heading)) > kWidestTurn))
            continue;
        // On a detailed network each link out of the node has its own record, elsewhere all
        // arrivals at the neighbour share one. Pseudo nodes of a detailed network have none.
        added += AddCandidate(element, cost, view, i, neighbour,
                              ofEntries ? ofEntries + i
                              : byLinks ? nullptr
                                        : CheapestOf(neighbour, false));
    }
    return elements_[element].pending = int8_t(added);
}

// Branches that lead nowhere are forgotten, so that even a long search stays in the processor's cache.
void TArbolCamino2::Purga_Elemento(int element) {
    // Climbs towards the start as long as an element has neither children nor waiting arrivals;
    // the start itself is never freed. Losing one of several children ends a branch, losing the
    // only one doesn't, which mirrors the count in Obten_Siguiente_Nodo.
    while (elements_[element].parent >= 0 && !elements_[element].children && !elements_[element].pending) {
        live_--;
        free_.push_back(element);
        element = elements_[element].parent;
        branches_ -= elements_[element].children-- > 1;
    }
}

int TArbolCamino2::Obten_Siguiente_Nodo() {
    constexpr int kDetourMetres = 200000;
    while (!candidates_.Empty()) {
        const auto [cost, element] = candidates_.Saca_Menor();
        if (element < 0) {  // an arrival that leads nowhere
            mostLive_ = std::max(mostLive_, live_ + 1);
            elements_[~element].pending--;
            Purga_Elemento(~element);
            continue;
        }
        // A copy, because adding neighbours may move elements_.
        const TElemArbolCamino2 arrival = elements_[element];
        elements_[arrival.parent].pending--;
        // The record has changed since this was queued: a cheaper arrival took its place or has
        // been settled. The parent may have been waiting for this one alone, so it is purged too.
        if (arrival.cheapest && *arrival.cheapest != cost) {
            free_.push_back(element);
            Purga_Elemento(arrival.parent);
            continue;
        }
        if (arrival.cheapest) *arrival.cheapest = kSettled;
        // The end counts only when its turn comes, not when it is first found, as a cheaper way
        // could still turn up until then.
        if (arrival.node == end_) return last_ = element, end_;

        TNodoMapa3 view;
        networks_.GetNodo3(arrival.node, view);
        // Whenever the search gets nearer to the end, narrow passes may stray up to 200 km farther
        // from it than this node.
        if (const int estimate = Estimate(view.place, endPlace_); estimate < remaining_)
            remaining_ = estimate, farLimit_ = estimate + kDetourMetres;
        mostLive_ = std::max(mostLive_, ++live_);
        if (Anyade_Candidatos_Vecinos(element, cost, view, TDadesCamiCurt::kNoHeading)) {
            branches_ += ++elements_[arrival.parent].children > 1;
        } else {
            // Nothing was added, so the element goes back to free_ at once. Its node is still
            // returned, as the caller may go on.
            live_--;
            free_.push_back(element);
            Purga_Elemento(arrival.parent);
        }
        return arrival.node;
    }
    return kNoNode;
}

int TArbolCamino2::Retorna_Camino_A(TRutaOnRoad& path, bool& onFootpaths) const {
    constexpr int kUnknownSpeedKmh = 60;
    constexpr float kKmhPerMetreSecond = 3.6f;
    const int fingerprint = networks_.StartNetwork().Fingerprint();
    int lowest = 0;
    onFootpaths = false;
    // Runs from the end to the start, element 0, hence the reversal below. Each element keeps only
    // its entry number, so the road is read again from the parent's node.
    for (int i = last_; i > 0; i = elements_[i].parent) {
        const TElemArbolCamino2& arrival = elements_[i];
        TNodoMapa3 view;
        networks_.GetNodo3(elements_[arrival.parent].node, view);
        const Road road(view, arrival.entry);
        // A road without a speed counts as 60 km/h, capped by the vehicle: a car gets 60 / 3.6,
        // about 16.7 m/s, a bicycle 20 / 3.6, about 5.6.
        const int kmh = road.speedCode ? road.speedCode * kKmhPerSpeedCode : kUnknownSpeedKmh;
        path.Anyade(arrival.node, arrival.segment, float(road.link.Metres()),
                    std::min(kmh, rules_.topSpeedKmh) / kKmhPerMetreSecond, arrival.layerCategory,
                    fingerprint);
        lowest = std::min<int>(lowest, arrival.permissionCode);
        onFootpaths |= rules_.IsFootpath(road.link);
    }
    // The start has no road that leads to it, hence no segment and no length.
    path.Anyade(elements_[0].node, -1, 0, std::min(kUnknownSpeedKmh, rules_.topSpeedKmh) / kKmhPerMetreSecond,
                0, fingerprint);
    path.Invierte();
    return lowest;
}
