/*
 * Keeps a route computed on the roads as a list of entries, each holding a node and the leg that
 * leads on from it. Entries are appended with Anyade or moved over from another path with Devora.
 * Reversing and merging shift the leg data between entries so that each leg stays with the entry
 * it starts from. The totals are summed afresh from the legs at each call, and the field getter
 * turns them and the search statistics into text.
 */
#include "waypoints/routes/TRutaOnRoad.h"

#include "base/TTemps.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "waypoints/WaypointTools.h"

namespace {

constexpr float kSlowestSpeed = 1, kFastSpeed = 20;

// Pairs a field with the member that holds its seconds, so the getter handles a further time once
// it has a row here.
constexpr std::pair<TEnumCampo, float RoutingStatistics::*> kTimes[] = {
    {CAMPO_RouteTimeTotal, &RoutingStatistics::timeTotal},
    {CAMPO_RouteTimeNetwork1, &RoutingStatistics::timeNetwork1},
    {CAMPO_RouteTimeNetwork0, &RoutingStatistics::timeNetwork0},
    {CAMPO_RouteTimeSearch, &RoutingStatistics::timeSearch},
    {CAMPO_RouteTimeIntersections, &RoutingStatistics::timeIntersections},
    {CAMPO_RouteTimeBack, &RoutingStatistics::timeBack},
    {CAMPO_RouteTimeWaypoints, &RoutingStatistics::timeWaypoints},
    {CAMPO_RouteTimePolylines, &RoutingStatistics::timePolylines}};

constexpr std::pair<TEnumCampo, int RoutingStatistics::*> kCounts[] = {
    {CAMPO_RouteRetriesTotal, &RoutingStatistics::retriesTotal},
    {CAMPO_RouteRetriesPartial, &RoutingStatistics::retriesPartial},
    {CAMPO_RouteMaxBranches, &RoutingStatistics::maxBranches},
    {CAMPO_RouteVisitedNodes, &RoutingStatistics::visitedNodes}};

}  // namespace

TPuntRutaOnRoad::TPuntRutaOnRoad() = default;
TPuntRutaOnRoad::TPuntRutaOnRoad(TPuntRutaOnRoad&&) noexcept = default;
TPuntRutaOnRoad& TPuntRutaOnRoad::operator=(TPuntRutaOnRoad&&) noexcept = default;
TPuntRutaOnRoad::~TPuntRutaOnRoad() = default;

// The speed is raised to at least 1 before dividing, so the duration stays finite: 50 m at speed 0
// takes 50 s. Exactly 20 doesn't count as fast.
TPuntRutaOnRoad& TRutaOnRoad::Anyade(int node, int link, float distance, float speed, char roadClass,
                                     int value) {
    speed = std::max(speed, kSlowestSpeed);
    TPuntRutaOnRoad& entry = entries.Anyade();
    entry.node = node;
    entry.leg = {link, distance, speed, distance / speed, int8_t(roadClass), value, speed > kFastSpeed};
    return entry;
}

void TRutaOnRoad::Vacia() { entries.Vacia(); }

void TRutaOnRoad::Invierte() {
    if (!Numero()) return;
    entries.Invierte();
    // A leg belongs to the entry it starts from, so after the reversal each must move one entry
    // forward. A, B, C with legs AB, BC become C, B, A with legs BC, AB. Going upwards reads each
    // leg before it is overwritten.
    for (int i = 1; i < Numero(); i++) entries[i - 1].leg = entries[i].leg;
    TPuntRutaOnRoad::Leg& last = entries[Numero() - 1].leg;
    last.link = -1;
    last.distance = last.duration = 0;
}

// Merges only direct neighbours; other indexes change nothing. The link of the first leg stays.
void TRutaOnRoad::Fusiona(int a, int b) {
    if (b != a + 1 || !Existe(a) || !Existe(b)) return;
    TPuntRutaOnRoad::Leg &joined = entries[a].leg, next = entries[b].leg;
    joined.distance += next.distance;
    joined.duration += next.duration;
    // Total distance over total time, not the mean of the speeds: 100 m in 10 s and 100 m in 20 s
    // give 6.7, not 7.5.
    joined.speed = joined.duration > 0 ? joined.distance / joined.duration : 0;
    joined.roadClass = std::max(joined.roadClass, next.roadClass);
    joined.fast = next.fast;
    entries.Elimina(b);
}

// The other path keeps its number of entries, but their contents have been moved out.
void TRutaOnRoad::Devora(TRutaOnRoad& other) {
    for (TPuntRutaOnRoad& entry : other.entries) entries.Anyade() = std::move(entry);
}

std::unique_ptr<TRutaOnRoad> TRutaOnRoad::Clone() const {
    auto copy = std::make_unique<TRutaOnRoad>();
    copy->detailedLegs = detailedLegs;
    copy->statistics = statistics;
    for (const TPuntRutaOnRoad& entry : entries) {
        TPuntRutaOnRoad& same = copy->entries.Anyade();
        same.node = entry.node;
        same.previousNode = entry.previousNode;
        same.leg = entry.leg;
        same.arrows = entry.arrows;
        // The copy gets a polyline of its own, so neither path depends on the other's.
        if (entry.geometry) same.geometry = CopyOfPath(*entry.geometry, nullptr);
    }
    return copy;
}

double TRutaOnRoad::DistanciaTotal() const {
    double metres = 0;
    for (const TPuntRutaOnRoad& entry : entries) metres += std::max(entry.leg.distance, 0.f);
    return metres;
}

double TRutaOnRoad::DuracionTotal() const {
    double seconds = 0;
    for (const TPuntRutaOnRoad& entry : entries) seconds += std::max(entry.leg.duration, 0.f);
    return seconds;
}

bool TRutaOnRoad::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) const {
    ClearValue(value);
    if (field == CAMPO_TrackDuration)
        TDifTemps(value.valor = DuracionTotal()).A_str_Hora(value.texto, true, true, true, false);
    if (field == CAMPO_RouteReloads) value.texto << statistics.reloads;
    for (const auto& [itsField, time] : kTimes)
        if (field == itsField)
            TDifTemps(value.valor = statistics.*time).A_str_Hora(value.texto, false, true, true, true);
    for (const auto& [itsField, count] : kCounts)
        if (field == itsField) value.texto << statistics.*count;
    // False when the field is none of these, as the text was cleared at the start.
    return value.texto.strlen();
}

size_t TRutaOnRoad::MemoriaUsada() const { return sizeof *this + size_t(Numero()) * sizeof(TPuntRutaOnRoad); }
