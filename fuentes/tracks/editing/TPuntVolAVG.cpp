/*
 * Folds a run of track points into one by a weighted mean. Points are added until their weights
 * reach 32, and the one that fills the block also turns the sums into the result. Position and
 * time are summed as differences from the first point. Init goes back to level 0, so Increase has
 * to follow it for blocks of more than one point.
 */
#include "tracks/editing/TPuntVolAVG.h"

namespace {
constexpr int kHighestLevel = 5;
constexpr int64_t kTurn = int64_t{2} * TPuntoCoord::Limit;

int64_t WithinHalfATurn(int64_t units) { return units - std::llround(double(units) / kTurn) * kTurn; }
}  // namespace

void TPuntVolAVG::Init() {
    Nivel = Llenado = SinAltura = 0;
    Paso = kFull;
    UltimaAltura = -9999;
}

void TPuntVolAVG::Increase(int level) {
    if (level < Nivel || level > kHighestLevel) return;
    Nivel = level;
    // Level 3 gives 32 >> 3 = 4, so eight points fill a block; at level 0 a single one does.
    Paso = kFull >> level;
}

void TPuntVolAVG::SetFirst(const TPuntVol& p) {
    point = p;
    point.padre = nullptr;  // it may outlive the track
    lon_sum_ = lat_sum_ = 0;
    SumaTemps = altitude_sum_ = 0;
    weight_without_altitude_ = 0;
}

TPuntVolAVG& TPuntVolAVG::operator<<(const TPuntVol& p) {
    if (isFull()) return *this;
    if (isEmpty()) SetFirst(p);
    lon_sum_ += WithinHalfATurn(int64_t{p.Coord.lon} - point.Coord.lon) * Paso;
    lat_sum_ += (int64_t{p.Coord.lat} - point.Coord.lat) * Paso;
    SumaTemps += (p.Temps - point.Temps) * Paso;
    if (p.Estado.heading != 0) point.Estado.heading = p.Estado.heading;
    if (const float altitude = p.Altura(); altitude > -1000)
        altitude_sum_ += double(altitude) * Paso, UltimaAltura = altitude;
    else
        SinAltura++, weight_without_altitude_ += Paso;
    Llenado += Paso;
    if (isFull()) Complete();
    return *this;
}

void TPuntVolAVG::Complete() {
    // Wrapping would turn exactly half a turn into its negative, so a longitude that hasn't moved
    // is left alone.
    if (lon_sum_) point.Coord.lon = int32_t(WithinHalfATurn(point.Coord.lon + lon_sum_ / kFull));
    point.Coord.lat += int32_t(lat_sum_ / kFull);
    point.Temps += SumaTemps / kFull;
    if (UltimaAltura > -1000)
        point.SetAltura(
            float(std::floor((altitude_sum_ + double(UltimaAltura) * weight_without_altitude_) / kFull)));
}
