// What the open elevation models say together: at a place, along a line, and where a ray meets them.
#include <algorithm>
#include <numeric>

#include "dem3d/grid/Draping.h"
#include "dem3d/relief/TRelieves.h"
#include "geo/positions/Distances.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

// Of those that hold the place, the one with the smallest cells; a cell counts twice beyond the border.
int Finest(std::span<TRelieve* const> reliefs, std::span<const BoxIndex::Id> candidates, bool withHidden,
           const auto& holds) {
    // The score is the mean cell, doubled where just the margin holds the place. Cells of 30 held
    // by the margin score 60, so cells of 50 held inside win. A candidate whose cell isn't below
    // the best score can't win and skips the test. Equal scores go to the earlier candidate; -1
    // means that none holds the place.
    int best = -1;
    float least = HUGE_VALF;
    for (const BoxIndex::Id index : candidates) {
        const Tdem* grid = reliefs[index]->grid.get();
        if (!grid || grid->meanCell >= least || !(withHidden || reliefs[index]->bits.visible)) continue;
        const float score = holds(*grid, false)  ? grid->meanCell
                            : holds(*grid, true) ? 2 * grid->meanCell
                                                 : least;
        if (score < least) least = score, best = int(index);
    }
    return best;
}

TPuntoCoord Between(const TPuntoCoord& from, const TPuntoCoord& to, double share) {
    // The difference is brought within half a turn, so a line over the 180th meridian takes the
    // short way: from 179 to -179 it is 2, not -358. At a share of 0.75 the sum, 180.5, wraps to
    // -179.5.
    const double east = std::remainder(to.Lon() - from.Lon(), 360);
    TPuntoCoord point;
    point.SetDegrees(std::remainder(from.Lon() + east * share, 360), std::lerp(from.Lat(), to.Lat(), share));
    return point;
}

// A place on a ray, and how far it lies above the ground.
struct RaySample {
    TPuntoCoord place;
    // Stays infinite when the point can't be turned into coordinates, so the march along the ray
    // takes it as high above the ground and goes on.
    double gap = HUGE_VAL;
    const TRelieve* relief = nullptr;
};

}  // namespace

// Places that are asked for one after the other lie near each other: the models around the last one are kept.
std::span<const BoxIndex::Id> TRelieves::Near(const TPuntoCoord& point) const {
    constexpr int kSquareLog2 = 17;  // stored units: some 2 km
    // Each thread has its own list. The span that is returned looks into it, so it holds good
    // until a later call in the same thread fills the list anew.
    thread_local struct {
        unsigned version = 0;
        int x = 0, y = 0;
        std::vector<BoxIndex::Id> models;
    } last;
    // The shift rounds down for negative values too, so the squares are equally large on both
    // sides of zero: 300000 falls in square 2, -1 in square -1.
    const int x = point.lon >> kSquareLog2, y = point.lat >> kSquareLog2;
    if (last.version != version_ || last.x != x || last.y != y) {
        const double side = UnitsToDegrees(1 << kSquareLog2);
        last.version = version_, last.x = x, last.y = y;
        last.models.clear();
        extents_.Touching({x * side, y * side, (x + 1) * side, (y + 1) * side}, last.models);
        std::ranges::sort(last.models);
    }
    return last.models;
}

int TRelieves::Localiza_Relieve_Punto(const TPuntoCoord& point, bool withHidden, bool wait) const {
    return Finest(all_, Near(point), withHidden, [&](const Tdem& grid, bool withMargin) {
        int status = 0;
        return grid.Punto_Pertenece(point, withMargin, all_.size() > 1, wait ? nullptr : &status);
    });
}

int TRelieves::Localiza_Relieve_Proy(const vector2D& projected, bool withHidden, int hint) const {
    const auto holds = [&](const Tdem& grid, bool withMargin) {
        int status = 0;
        return grid.Proy_Pertenece(projected, withMargin, all_.size() > 1, &status);
    };
    // The hinted model is kept while its margin still holds the point, even if it is hidden or a
    // finer one lies there too. Otherwise each index is a candidate, because Near needs
    // coordinates and not a projected point.
    if (Existe(hint) && (*this)[hint]->grid && holds(*(*this)[hint]->grid, true)) return hint;
    std::vector<BoxIndex::Id> every(all_.size());
    std::iota(every.begin(), every.end(), 0);
    return Finest(all_, every, withHidden, holds);
}

// One that is alone there needn't be tested: it knows where it ends.
const TRelieve* TRelieves::Answering(const TPuntoCoord& point, bool wait) const {
    // Both shortcuts return a model without asking whether it holds the place, so callers must be
    // ready for it to have no height there. Hidden models answer too.
    if (all_.size() <= 1) return all_.empty() ? nullptr : all_.front();
    if (const std::span<const BoxIndex::Id> near = Near(point); near.size() == 1) return all_[near.front()];
    const int index = Localiza_Relieve_Punto(point, true, wait);
    return index < 0 ? nullptr : all_[size_t(index)];
}

float TRelieves::Altura__Punto(const TPuntoCoord& point, bool wait, float unknown,
                               TMonitorProc* monitor) const {
    const TRelieve* relief = Answering(point, wait);
    return relief ? relief->Calcula_Altura_Punto(point, unknown, wait, monitor) : unknown;
}

float TRelieves::HeightSoFar(const TPuntoCoord& point, int level, float unknown, int& status) const {
    const TRelieve* relief = Answering(point, false);
    vector2D projected;
    status = 0;
    if (!relief || !relief->grid || !relief->grid->ToProjected(point, projected)) return unknown;
    return relief->grid->Calcula_Altura_Proy(projected, ALT_Bilinear, unknown, level, &status);
}

float TRelieves::HeightAcrossHole(const TPuntoCoord& point, float unknown) const {
    // Goes by index, not by cell size: the first model that can bridge the hole wins. Each is
    // asked with kHole, because the caller's `unknown` might pass for a real height.
    for (const BoxIndex::Id index : Near(point)) {
        const Tdem* grid = all_[index]->grid.get();
        vector2D projected;
        if (!grid || !grid->ToProjected(point, projected)) continue;
        const float height = grid->HeightAcrossHole(projected, Tdem::kHole);
        if (!grid->IsHole(height)) return height;
    }
    return unknown;
}

bool TRelieves::Punto_Cubierto(const TPuntoCoord& point) const {
    // kHole stands for no answer here, so it mustn't lie above this limit, or uncovered places
    // would count as covered.
    constexpr float kLowestKnown = -9000;
    return Altura__Punto(point, true, Tdem::kHole) > kLowestKnown;
}

bool TRelieves::Son_Todos_DEMS() const {
    // none_of is true for an empty list, hence the first test.
    return HasModels() && std::ranges::none_of(all_, &TRelieve::Es_Vacio);
}

void TRelieves::Obten_Extremos_Alturas(float& low, float& high) const {
    for (TRelieve* relief : all_) {
        float ownLow, ownHigh;
        relief->Obten_Extremos_Alturas(ownLow, ownHigh);
        low = relief == all_.front() ? ownLow : std::min(low, ownLow);
        high = relief == all_.front() ? ownHigh : std::max(high, ownHigh);
    }
}

bool TRelieves::Obten_Extremos_Alturas_Rect(float& low, float& high, const TRectCoordi& rect) const {
    const TPuntoCoord southWest = rect.ExtremoSW(), northEast = rect.ExtremoNE();
    // The first model may have nothing within the rectangle, so this flag decides when to
    // overwrite instead of widen. On false, `low` and `high` are as the caller left them.
    bool any = false;
    for (const BoxIndex::Id index :
         extents_.TouchingSorted({southWest.Lon(), southWest.Lat(), northEast.Lon(), northEast.Lat()})) {
        float ownLow, ownHigh;
        if (!all_[index]->Obten_Extremos_Alturas_Rect(ownLow, ownHigh, rect)) continue;
        low = any ? std::min(low, ownLow) : ownLow;
        high = any ? std::max(high, ownHigh) : ownHigh;
        any = true;
    }
    return any;
}

double TRelieves::Resolucion_Minima_Actual() const {
    double finest = -1;
    for (const TRelieve* relief : all_)
        if (relief->grid && (finest < 0 || relief->MeanCell() < finest)) finest = relief->MeanCell();
    return finest;
}

long long TRelieves::Memoria_Total_Usada() const {
    long long bytes = 0;
    for (const TRelieve* relief : all_) bytes += relief->Memoria_Total_Usada();
    return bytes;
}

// ---- Along lines

void TRelieves::Apoya_Linea(const TPuntoCoord& from, const TPuntoCoord& to, TPolilineaCoords& line,
                            double spacing, bool aboveLine) const {
    const double cell = Resolucion_Minima_Actual();
    if (cell < 0) return;
    // No sampling closer than the finest cell: with cells of 30 and a spacing of 10, 30 is used.
    // The new vertices go behind those that `line` already has.
    DrapedSegment{Distancia(from, to), std::max(cell, spacing), from.alt, to.alt, aboveLine}.Sample(
        [&](double share) { return Altura__Punto(Between(from, to, share), true, Tdem::kHole); },
        [&](double share, float height) {
            TPuntoCoord point = Between(from, to, share);
            point.alt = height;
            line.AddVertex(point);
        });
}

void TRelieves::Apoya_Polilinea(TPolilineaCoords& line) const {
    // Its own altitude serves as the unknown, so a vertex without ground keeps it.
    for (TPuntoCoord& point : line.Vertices()) point.alt = Altura__Punto(point, true, point.alt);
}

// A cell at a time; the step that went below the ground is halved until it ends there.
bool TRelieves::Calcula_Punto_Colision(const vector3D& start, const vector3D& through,
                                       const TProyeccion& projection, TPuntoCoord& hit) const {
    constexpr double kCeiling = 9500, kNearEnough = 5, kFirstStep = 100, kLeastStep = 1, kFarthest = 100000;
    constexpr float kSeaLevel = -1;
    constexpr int kHalvings = 10;
    vector3D direction = through - start;
    if (!direction.Normalizate()) return false;
    vector3D origin = start;
    // A falling ray from above the ceiling first moves down to it: from 12000 with direction.z
    // -0.5 it advances 5000. Otherwise the ceiling test in the loop could end it at the first
    // step.
    if (direction.z < 0 && start.z > kCeiling)
        origin = start + direction * ((kCeiling - start.z) / direction.z);

    const auto sampleAt = [&](double travelled) {
        const vector3D at = origin + direction * travelled;
        RaySample sample;
        if (!projection.Proyeccion_a_Coords(at, sample.place, -1)) return sample;
        // Hidden models count too. The height is asked for without waiting; where none is known,
        // or no model lies there, kSeaLevel takes its place.
        const int index = Localiza_Relieve_Punto(sample.place, true);
        sample.relief = index < 0 ? nullptr : all_[size_t(index)];
        sample.gap = at.z - (sample.relief ? sample.relief->Calcula_Altura_Punto(sample.place, kSeaLevel,
                                                                                 false, nullptr)
                                           : kSeaLevel);
        return sample;
    };

    double travelled = 0, before = 0, step = kFirstStep;
    RaySample sample;
    while (!((sample = sampleAt(travelled)).gap <= kNearEnough)) {
        // The step follows the cells of the model below, but is at least 1. Where there is no
        // model it stays as it was, 100 at the start.
        if (sample.relief) step = std::max<double>(kLeastStep, sample.relief->MeanCell());
        before = std::exchange(travelled, travelled + step);
        if (!(travelled <= kFarthest && origin.z + direction.z * travelled <= kCeiling)) return false;
    }
    // `before` lies above the ground and `travelled` at or below it, and each halving keeps that;
    // ten of them narrow a step of 30 to about 0.03. A ray that stopped just above the ground, or
    // at the sea outside the models, is taken as it is.
    for (int i = 0; i < kHalvings && sample.relief && sample.gap < 0 && travelled > before; i++) {
        const double middle = (before + travelled) / 2;
        if (const RaySample nearer = sampleAt(middle); nearer.gap > 0)
            before = middle;
        else
            travelled = middle, sample = nearer;
    }
    hit = sample.place;
    return true;
}
