/*
 * Makes the networks of several open maps look like one to a route search. A Use enters the gates
 * of the maps and keeps them entered; within it, InitPreCalc or InitPreDetallar picks the networks
 * that fit together, and Crea_PseudoRed adds the start and end. Node ids then carry their map in
 * the upper bits, which choose a slot in members_, and the rest finds the cell. Cells, and maps
 * that a border leads to, are fetched when first needed. Forget drops all of this before the last
 * Use leaves the gates.
 */
#include "routing/network/TRedMapaRedes.h"

#include <future>

#include "base/threads/TProcesosLentos.h"
#include "geo/positions/Distances.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "routing/network/TCacheCeldasRedMapa.h"
#include "routing/search/TAlternativasRuta.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

constexpr float kHeadingMetres = 5, kFarHeadingMetres = 20;

// Layers of other maps have any ids: their roads are ranked by what the network knows of them.
int LineType(int layer, const TUnion2& link) {
    constexpr int kHighestPolishType = 0x2b, kMotorway = 1, kRamp = 8, kLane = 10, kTrail = 0x16;
    constexpr std::pair<int, int> kTypesFromKmh[] = {{80, 2}, {60, 3}, {0, 6}};
    if (layer >= 0 && layer <= kHighestPolishType) return layer;
    switch (link.category) {
        case ROAD_Highway:
        case ROAD_Toll:
            return kMotorway;
        case ROAD_Ramp:
            return kRamp;
        case ROAD_Backroad:
            return kLane;
        case ROAD_Walking:
            return kTrail;
        default:
            // The row for 0 km/h catches what the others leave, so the result can be used without
            // a test for the end: 70 km/h fails the row for 80 and gets type 3.
            return std::ranges::find_if(kTypesFromKmh,
                                        [&](auto row) { return link.speed * kKmhPerSpeedCode >= row.first; })
                ->second;
    }
}

}  // namespace

TRedMapaRedes::TRedMapaRedes(TCjtoCharts& maps) : maps_(maps) { Refresh(); }

// ---- The maps

auto TRedMapaRedes::Describe(TMapa& map) -> OpenMap {
    OpenMap open;
    if (!map.vectorMap || !map.vectorMap->HayInfoRed()) return open;
    open.gate = map.vectorMap->GetRedesMapa()->Gate();
    map.vectorMap->Incre_Extremos(open.extent);
    return open;
}

void TRedMapaRedes::Refresh() {
    // While a Use is in force the list must stay, because its destructor leaves the gates of
    // exactly these entries.
    if (uses_) return;
    open_.clear();
    for (TMapa* map : maps_.DisplayOrder())
        if (OpenMap open = Describe(*map); open.gate) open_.push_back(std::move(open));
}

TRedMapaRedes::Use::Use(TRedMapaRedes& networks) : networks_(networks) {
    // An inner Use just counts. The outermost enters each gate, and maps that refuse are taken off
    // the list, so that they are neither searched nor left later.
    if (networks.uses_++) return;
    for (OpenMap& map : networks.open_) map.networks = map.gate->Enter();
    std::erase_if(networks.open_, [](const OpenMap& map) { return !map.networks; });
}

TRedMapaRedes::Use::~Use() {
    if (--networks_.uses_) return;
    // Forget goes before the gates are left: members_ and cells_ point into the networks, and
    // after Leave their owner may empty them.
    networks_.Forget();
    for (OpenMap& map : networks_.open_) map.gate->Leave(), map.networks = nullptr;
}

void TRedMapaRedes::Check() const {
    // Long work calls this between steps, so that a map about to close is not kept waiting until a
    // search ends.
    if (std::ranges::any_of(open_, [](const OpenMap& map) { return map.gate->Closing(); }))
        throw TXErrorRouting();
}

// The main thread may be waiting for this one, so the wait ends on a cancel; the call is then not made.
TRedesMapa* TRedMapaRedes::Open(const std::function<TMapa*()>& open, const TMonitorProc* monitor) {
    constexpr std::chrono::milliseconds kSlice(10);
    // This function has the one lasting reference to the task, and what is published has a weak
    // one. If the wait is given up by a return or an exception, the task dies and the main thread
    // finds nothing to call. An exception from opening the map comes out of answer.get().
    const auto call = std::make_shared<std::packaged_task<OpenMap()>>([open] {
        TMapa* map = open();
        return map ? Describe(*map) : OpenMap();
    });
    std::future<OpenMap> answer = call->get_future();
    if (TThreadZKV::InMainThreadNow() || !TProcesosLentosCB::Publish)
        (*call)();
    else
        TProcesosLentosCB::Publish([wanted = std::weak_ptr(call)] {
            if (const auto call = wanted.lock()) (*call)();
        });
    while (answer.wait_for(kSlice) != std::future_status::ready) {
        Check();
        if (TMonitorProc::HayStop(monitor)) return nullptr;
    }
    OpenMap map = answer.get();
    // The map joins open_ only once its gate is entered, so the Use in force can leave it like the
    // others.
    if (!map.gate || !(map.networks = map.gate->Enter())) return nullptr;
    return open_.emplace_back(std::move(map)).networks;
}

TRedesMapa* TRedMapaRedes::OpenMapAt(const TPuntoCoord& point, const TMonitorProc* monitor) {
    if (!maps_.mapIndex) return nullptr;
    return Open(
        [&maps = maps_, point]() -> TMapa* {
            VectorP<TMapa> listed(10, 10, false);  // they are the index's
            maps.mapIndex->Busca_Lista_Mapas_En(point, listed, false, nullptr, false,
                                                MAPKIND_Routable | MAPKIND_RoadNetwork);
            // The names are copied before a map is loaded, so the second loop no longer needs the
            // index's own objects. Maps already open are skipped, and the first that loads is the
            // answer.
            std::vector<TStringNomFitx> files;
            for (const TMapa& map : listed) files.push_back(map.nombre);
            for (const TStringNomFitx& file : files)
                if (TMapa* map = maps.Busca_Mapa(file) ? nullptr : maps.CargaMapa(file)) return map;
            return nullptr;
        },
        monitor);
}

void TRedMapaRedes::DescargaCeldas() {
    const Use use(*this);
    for (const OpenMap& map : open_)
        for (const bool fast : {false, true}) map.networks->GetRed(fast).DescargaCeldas();
}

long long TRedMapaRedes::MemoriaUsada() { return static_cast<long long>(CacheCeldasRed().MemoriaUsada()); }

// ---- Choosing networks

bool TRedMapaRedes::CanJoin(const TRedMapa& a, const TRedMapa& b) {
    // Two different networks with the same id can't be joined, since their nodes would get the
    // same joined ids.
    return &a == &b || (std::min(a.idInternacional, b.idInternacional) >= kFirstMapId &&
                        a.idSerie == b.idSerie && a.idInternacional != b.idInternacional);
}

// The cell pointers in members_ and lastCell_ lead into cells_, so they must be dropped together.
// Clearing members_ also lets maps that weren't found be sought again.
void TRedMapaRedes::Forget() {
    pseudo.Reset();
    members_ = {};
    cells_.clear();
    lastCell_ = nullptr;
    start_ = end_ = nullptr;
    monitor_ = nullptr;
}

void TRedMapaRedes::Join(TRedMapa& network) {
    Member& member = members_[SetMaskNodos(0, network) >> kNodeBits];
    // The first network in a slot stays. It is compared with start_, which must be set before the
    // first call.
    if (!member.network && network.EsOk() && CanJoin(*start_, network)) member.network = &network;
}

void TRedMapaRedes::InitPreCalc(bool fast, TRedMapa& start, TRedMapa& end, const TMonitorProc* monitor) {
    Forget();
    fast_ = fast, start_ = &start, end_ = &end, monitor_ = monitor;
    // Start and end go first, so that another open copy of the same map can't take their slots.
    Join(start), Join(end);
    for (const OpenMap& map : open_) Join(map.networks->GetRed(fast));
}

bool TRedMapaRedes::InitPreDetallar(int fingerprint) {
    for (const OpenMap& map : open_) {
        TRedMapa& network = map.networks->GetRedFastTrack();
        // Without a match nothing is prepared, and the networks chosen before stay in force.
        if (network.Fingerprint() == fingerprint) return InitPreCalc(false, network, network), true;
    }
    return false;
}

// A map is asked for once.
TRedMapa* TRedMapaRedes::CargaMapa_idInternacional(int id) {
    Member& member = members_[id];
    // The order matters: `sought` is set only when the map is really going to be asked for. A
    // failed or cancelled attempt is thus not repeated until Forget.
    if (member.network || id < kFirstMapId || std::exchange(member.sought, true)) return member.network;
    const auto open = [&maps = maps_, id, series = start_->idSerie] {
        return maps.CargaMapa_idInternacional(id, series);
    };
    // Join chooses the slot by the network's own id, so a map that turns out to have another one
    // leaves this member empty.
    if (TRedesMapa* networks = Open(open, monitor_)) Join(networks->GetRed(fast_));
    return member.network;
}

// ---- Nodes

auto TRedMapaRedes::MaskRedNodo(int id) -> Member& {
    if (id < 0 || (!members_[id >> kNodeBits].network && !CargaMapa_idInternacional(id >> kNodeBits)))
        throw TXErrorRouting();
    return members_[id >> kNodeBits];
}

auto TRedMapaRedes::FindCell(int id) -> TUsadosCelda& {
    Member& member = MaskRedNodo(id);
    const int cell = member.network->BuscaCeldaNodo(id);
    if (cell < 0) throw TXErrorRouting();
    if (member.cells.empty()) member.cells.resize(member.network->CellCount());
    if (!member.cells[cell]) {
        Check();
        const HeldNodes data = member.network->Carga(cell);
        // The entry holds the cell's data, so it outlives its place in the cache until Forget.
        // Members keep its address, so cells_ must not move its elements when it grows.
        member.cells[cell] = &cells_.emplace_back(
            TUsadosCelda{data, member.network, SetMaskNodos(data->firstNode, *member.network), {}, {}});
    }
    return *member.cells[cell];
}

void TRedMapaRedes::Reset_Usados() {
    // The cells themselves stay, so the next search needn't load them again.
    for (TUsadosCelda& cell : cells_) cell.cheapest.clear(), cell.closed.clear();
}

int TRedMapaRedes::GetNodo3(int id, TNodoMapa3& view) {
    // Pseudo nodes go first because the copies beside the end have the ids of real nodes and must
    // hide them. For the others view.held isn't set: cells_ keeps the data, so such a view is good
    // until Forget.
    if (const TPseudoRed::Node* node = pseudo.GetNodo(id)) return node->View(view), view.Numero();
    const TUsadosCelda& cell = CellOf(id);
    const int i = (id & kNodeMask) - cell.data->firstNode;
    view.id = id, view.place = cell.data->places[i], view.entries = cell.data->Entries(i);
    view.links = cell.data->links.data(), view.network = cell.network;
    return view.Numero();
}

TPointIG TRedMapaRedes::GetNodoCoordsI(int id) {
    // Copies can be passed over here, since they have the place of the real node.
    if (id >= 0) {
        const TDataCeldaNodos& data = *CellOf(id).data;
        return data.places[(id & kNodeMask) - data.firstNode];
    }
    TNodoMapa3 view;
    GetNodo3(id, view);
    return view.place;
}

int TRedMapaRedes::AcrossBorder(const TNodoMapa3& view) {
    int map = 0, twin = 0;
    // The upper limit keeps the id within members_ before it is used as an index.
    if (!view.network->GetDataNodoEx(view.id, map, twin) || map < kFirstMapId || map >= kMapIds)
        return kNoNode;
    const TRedMapa* other = CargaMapa_idInternacional(map);
    return other && twin >= 0 && twin < other->NodeCount() ? SetMaskNodos(twin, *other) : kNoNode;
}

// The link that holds the end leads there, and no longer to its other node.
int TRedMapaRedes::EntryTo(const TNodoMapa3& view, int id, int segment) {
    const bool fromStart = id == TPseudoRed::kStart;
    // No real node has an entry to the start, so the other node of the start's link is looked for
    // instead.
    if (fromStart) id = pseudo.BeyondStart(view.id);
    int first = -1, onLine = -1;
    for (int i = 0; id != kNoNode && i < view.Numero(); i++) {
        const int neighbour = NeighbourOf(view, i);
        const bool sameLine = view.Link(i).segment == segment;
        if (neighbour == id && sameLine) return i;
        if (neighbour == id && first < 0) first = i;
        if (sameLine && neighbour < kNoNode) onLine = i;
    }
    // With start and end on one link A-B, A's entry for that link leads to the end and no longer
    // to B. Seen from the start, that entry is the right one even if a second road from A to B was
    // found in `first`; otherwise it serves when no entry leads to the node.
    return first < 0 || (fromStart && onLine >= 0) ? onLine : first;
}

// ---- Roads

bool TRedMapaRedes::Shape(const TNodoMapa3& view, int i, TPolilineaCoords& line) {
    const bool ofJunction = view.id == TPseudoRed::kJunction;
    const int from = ofJunction ? pseudo.junction.origins[i] : view.id, to = NeighbourOf(view, i);
    if (std::min(from, to) < kNoNode && pseudo.Shape(from, to, line)) return true;
    const TPuntoCoord a = GetNodoCoords(from), b = to == kNoNode ? a : GetNodoCoords(to);
    // The members of a junction may be of different maps, so the network is that of the node the
    // entry leaves from.
    TRedMapa& network = ofJunction ? *CellOf(from).network : *view.network;
    if (!view.entries[i].otherMap && network.GetPolilineaMapa(view.Link(i).segment, a, b, line)) return true;
    // Entries into another map and roads without a shape get a straight line. It still gives a
    // heading, while the result tells that name and layer are unknown.
    line.SetVertices(std::array{a, b});
    line.VerticesChanged();
    line.Calcula_Longitud();
    return false;
}

double StraightHeading(const TPolilineaCoords& line, float metres) {
    const std::span<const TPuntoCoord> vertices = line.Vertices();
    if (vertices.size() < 2) return 0;
    const auto isFar = [&](const TPuntoCoord& vertex) { return Distancia(vertices[0], vertex) >= metres; };
    // The first vertex is at distance 0, so for a positive `metres` there is one before `far`.
    // With vertices at 0, 15 and 40 m on a straight road and 20 m wanted, the point lies 5 m
    // beyond the second. A shorter line is measured to its last vertex.
    const auto far = std::ranges::find_if(vertices, isFar);
    if (far == vertices.end()) return Demora_Coords(vertices[0], vertices.back(), false);
    const TPuntoCoord& before = *std::prev(far);
    TPuntoCoord there = *far;
    Calcula_Punto_con_Rumbo_y_Dist(before, there, Demora_Coords(before, *far, false),
                                   metres - Distancia(vertices[0], before));
    return Demora_Coords(vertices[0], there, false);
}

auto TRedMapaRedes::vecinos_rumbo_nom(const TNodoMapa3& view, int i) -> Way {
    TPolilineaCoords line;
    const bool known = Shape(view, i, line);
    return {float(line.RumboPunto(0, kHeadingMetres)), float(StraightHeading(line, kFarHeadingMetres)),
            line.nombre, LineType(known ? line.capa_id : -1, view.Link(i))};
}

DString TRedMapaRedes::vecinos_signpost(const TNodoMapa3& view, int i) {
    // Copies of real nodes pass this test, and their entries have the same order as in the
    // network, so the index fits.
    return view.id < 0 ? DString() : view.network->vecinos_signpost(view.id, i);
}

void TRedMapaRedes::GetAlternativasNodo(int id, TAlternativasRuta& ways, bool all) {
    TNodoMapa3 view;
    GetNodo3(id, view);
    ways.Vacia();
    ways.Nodo = view.GetCoords();
    ways.Via_Origen = id;
    for (int i = 0; i < view.Numero(); i++) {
        if (view.entries[i].otherMap) continue;
        // Ways that are left out below count too, so Num_Vias may exceed the number of
        // alternatives.
        ways.Num_Vias++;
        auto way = std::make_unique<TAlternativaRuta>();
        if ((!all && !view.vecinos_speed(i)) || !Shape(view, i, way->Polilinea)) continue;
        way->Id_Nodo = vecinos_nodeEx(view, i);
        // The ends are put exactly on the nodes, so that lines of neighbouring ways meet; the
        // length has to be worked out again after that.
        way->Polilinea.Vertices().front() = ways.Nodo;
        way->Polilinea.Vertices().back() = way->Nodo_Fin = GetNodoCoords(way->Id_Nodo);
        way->Polilinea.VerticesChanged();
        way->Polilinea.Calcula_Longitud();
        way->Texto << i + 1 << ": (" << way->Kilometres() << " km) " << way->Polilinea.nombre << "  ("
                   << view.vecinos_speed(i) * kKmhPerSpeedCode << "Km/h)";
        way->category = view.vecinos_cat(i);
        way->Senyal = vecinos_signpost(view, i);
        ways.Alternativas.Anyade(way.release());
    }
}

// ---- Pseudo nodes

void TRedMapaRedes::Crea_PseudoRed(int& start, const TCarretPunt& startPoint, int& end,
                                   const TCarretPunt& endPoint) {
    pseudo.Reset();
    const auto place = [&](int node, const TCarretPunt& at, TRedMapa& network, int pseudoId) {
        if (node != kNoNode) return SetMaskNodos(node, network);
        TNodoMapa3 from, to;
        // The network itself is asked, not this class, so the views show real nodes even where a
        // copy exists. They keep the joined id they were asked with, which AddPoint stores.
        network.GetNodo3(SetMaskNodos(at.from, network), from);
        network.GetNodo3(SetMaskNodos(at.to, network), to);
        pseudo.AddPoint(pseudoId, at, from, to);
        return pseudoId;
    };
    start = place(start, startPoint, *start_, TPseudoRed::kStart);
    end = place(end, endPoint, *end_, TPseudoRed::kEnd);
}

// The nodes that junction links connect, and their twins in other maps.
void TRedMapaRedes::AnyadeNodoPj(int id, std::vector<int>& members, int excluded) {
    constexpr size_t kLargestJunction = 64;
    // The test for known members ends the recursion on rings, and the size limits its depth.
    // Negative ids are pseudo nodes or none.
    if (id < 0 || id == excluded || members.size() == kLargestJunction || std::ranges::count(members, id))
        return;
    members.push_back(id);
    TNodoMapa3 view;
    GetNodo3(id, view);
    for (int i = 0; i < view.Numero(); i++)
        if (view.Link(i).pj || view.entries[i].otherMap)
            AnyadeNodoPj(vecinos_nodeEx(view, i), members, excluded);
}

int TRedMapaRedes::CreaPseudoNodoPJ(int first, int excluded, int last) {
    std::vector<int> members;
    AnyadeNodoPj(first, members, excluded);
    const TPointIG middle((GetNodoCoordsI(first).vec2D() + GetNodoCoordsI(last < 0 ? first : last).vec2D()) /
                          2);
    TPseudoRed::Node junction{TPseudoRed::kJunction, middle, start_, {}, {}, {}};
    for (const int member : members) {
        TNodoMapa3 view;
        GetNodo3(member, view);
        // This ends up as the network of the last member, so it says nothing about a single entry.
        junction.network = view.network;
        for (int i = 0; i < view.Numero(); i++) {
            const TVecinoCarrEx& entry = view.entries[i];
            const int neighbour = vecinos_nodeEx(view, i);
            if (entry.otherMap || std::ranges::count(members, neighbour)) continue;
            const auto known = std::ranges::find(junction.entries, neighbour, &TVecinoCarrEx::node);
            if (known != junction.entries.end()) {
                // Several members may lead to the same neighbour. It gets one entry, open if one
                // of them is, with the link and origin of the first.
                known->allowed |= entry.allowed;
            } else if (junction.entries.size() < TPseudoRed::kMostJunctionEntries) {
                junction.Add({.node = neighbour, .allowed = entry.allowed}, view.Link(i));
                // Shape reads origins with the index of the entry, so both must grow together.
                junction.origins.push_back(member);
            }
        }
    }
    pseudo.junction = std::move(junction);
    return TPseudoRed::kJunction;
}
