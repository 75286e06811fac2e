// Normals of the terrain, and lines laid on it.
#include "dem3d/grid/Draping.h"

#include <algorithm>

#include "dem3d/grid/Tdem.h"
#include "geo/positions/Distances.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

// In steps of columns and rows, going round the node.
std::span<const TPointIG> Neighbours(ENormalMode mode) {
    // The order round the node is what counts, since Obten_Normal makes a face from each pair of
    // successive steps. The first list turns the other way from the next two, which does no harm
    // because faces that point down are flipped there.
    static constexpr TPointIG kFour[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    static constexpr TPointIG kSix[] = {{0, 1}, {1, 1}, {1, 0}, {0, -1}, {-1, -1}, {-1, 0}};
    static constexpr TPointIG kEight[] = {{0, 1},  {1, 1},   {1, 0},  {1, -1},
                                          {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}};
    if (mode == NORMAL_Six) return kSix;
    if (mode == NORMAL_Eight) return kEight;
    return kFour;
}

}  // namespace

void DrapedSegment::Sample(const std::function<float(double)>& ground,
                           const std::function<void(double, float)>& add) const {
    constexpr int kMostSamples = 1'000'000;
    if (!(metres > 0)) return;
    // A length of 100 with spacing 30 gives 3 samples, at shares 0, 1/3 and 2/3; the end itself is
    // not sampled.
    const int count = std::clamp(TruncInt(metres / spacing), 2, kMostSamples);
    for (int i = 0; i < count; i++) {
        const double share = double(i) / count;
        float height = ground(share);
        // This comes before the test for holes, so with aboveLine a hole takes the height of the
        // line and is kept.
        if (aboveLine) height = std::max(height, float(std::lerp(fromZ, toZ, share)));
        if (height >= Tdem::kLowestHeight) add(share, height);
    }
}

vector3D Tdem::Obten_Normal(int column, int row, const TProyeccion&, double xDistance, double yDistance,
                            ENormalMode mode, int fixedStep) const {
    // A fixed step wins over the distance. Otherwise 90 m over cells of 30 m reach 3 nodes away,
    // and a distance of 0 still reaches 1.
    const auto stepFor = [fixedStep](double distance, double cell) {
        return fixedStep >= 1 ? fixedStep : std::clamp(TruncInt(distance / std::abs(cell)), 1, INT16_MAX);
    };
    const int across = stepFor(xDistance, cellWidth), down = stepFor(yDistance, cellHeight);
    const double dx = xDistance > 0 ? xDistance : meanCell * across,
                 dy = yDistance > 0 ? yDistance : meanCell * down;
    const auto heightAt = [&](const TPointIG& step) {
        const float height = Obten_Altura(column + step.x * across, row + step.y * down);
        // Holes and heights below zero count as 0, so the normal always has a full ring of
        // neighbours.
        return IsHole(height) ? 0.0 : std::max<double>(height, 0);
    };

    const std::span<const TPointIG> around = Neighbours(mode);
    const double centre = heightAt({0, 0});
    const auto towards = [&](const TPointIG& step) {
        vector3D direction(step.x * dx, step.y * dy, heightAt(step) - centre);
        direction.Normalizate();
        return direction;
    };
    // Starting from the last neighbour closes the ring: the first face lies between the last step
    // and the first.
    vector3D sum(0, 0, 0), previous = towards(around.back());
    for (const TPointIG& step : around) {
        const vector3D next = towards(step);
        vector3D face = Producto_Vectorial(std::exchange(previous, next), next);
        // With four neighbours the faces keep the length of their cross product, so steeper angles
        // between edges change their weight; in the other modes each face counts the same.
        if (mode != NORMAL_Four) face.Normalizate();
        sum = face.z < 0 ? sum - face : sum + face;
    }
    // The steps count y down the rows; the normal is to point the opposite way.
    sum.y = -sum.y;
    sum.Normalizate();
    return sum;
}

void Tdem::Apoya_Linea(const TPuntoCoord& from, const TPuntoCoord& to, TPolilineaCoords& line, double spacing,
                       bool aboveLine) const {
    if (vector2D a, b; ToProjected(from, a) && ToProjected(to, b))
        Apoya_Linea_Proy({a, from.alt}, {b, to.alt}, line, true, spacing, aboveLine);
}

// Places are interpolated in the projection, while the length comes from the coordinates of both
// ends. Samples are never closer than meanCell. Vertices are appended to what the line already
// holds, and the end is left out, so the next segment can begin there without a duplicate.
void Tdem::Apoya_Linea_Proy(const vector3D& from, const vector3D& to, TPolilineaCoords& line, bool geographic,
                            double spacing, bool aboveLine) const {
    TPuntoCoord start, end;
    if (!ToCoord(from.vec2D(), start) || !ToCoord(to.vec2D(), end)) return;
    const auto place = [&](double share) { return (from + (to - from) * share).vec2D(); };
    DrapedSegment{Distancia(start, end), std::max<double>(meanCell, spacing), from.z, to.z, aboveLine}.Sample(
        [&](double share) { return Calcula_Altura_Proy(place(share), ALT_Bilinear, kHole); },
        [&](double share, float height) {
            TPuntoCoord point;
            if (!geographic)
                point.Set_xy(place(share));
            else if (!ToCoord(place(share), point))
                return;
            point.alt = height;
            line.AddVertex(point);
        });
}

void Tdem::Apoya_Polilinea(TPolilineaCoords& line, EAlgoritmoAlt algorithm) const {
    // The point's own altitude goes in as the answer for the unknown, so points off the grid or in
    // a hole keep it.
    for (TPuntoCoord& point : line.Vertices()) point.alt = Calcula_Altura_Punto(point, algorithm, point.alt);
}
