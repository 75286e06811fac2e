/*
 * Fills a cell and answers questions about its features. SetBitsCodif and `rect` must be set
 * before ToGrid, because they define the grid that ToGrid and ToProjected convert to and from. Add
 * then appends the points, the name and the feature to shared lists, which the other methods reach
 * through the offsets it stored. Its reuse of the last name's offset is what lets
 * GetPolylineFamily find neighbouring lines by comparing numbers. The search works on grid boxes
 * first and measures in projected units only what is left.
 */
#include "vectormaps/cell/TDibVect.h"

#include <numbers>

#include "drawing/bitmaps/TDibIG.h"

namespace {

// The share along the segment is held to 0..1, so beyond an end the end itself is nearest: from
// (0, 0) to (10, 0), the point (13, 4) gives 1.3, then 1, then (10, 0). A segment without length
// gives `a` and avoids a division by zero.
vector2D NearestOnSegment(const vector2D& p, const vector2D& a, const vector2D& b) {
    const vector2D along = b - a;
    return along.norma2() > 0 ? a + along * std::clamp((p - a) * along / along.norma2(), 0.0, 1.0) : a;
}

}  // namespace

// ---- Filling

void TDibVect::SetBitsCodif(int levelBits) {
    constexpr int kMiddleHalf = -12;
    bits = std::abs(levelBits);
    gridMin = levelBits == kMiddleHalf ? 1024 : kLowestGrid;
    gridMax = levelBits == kMiddleHalf ? 3072
              : levelBits == 10        ? 1022
              : levelBits == 11        ? 2046
                                       : kHighestGrid;
}

// Rounds to the nearest grid line and moves places outside `rect` onto its border. On the grid
// from 2 to 4093 a share of 0.5 gives 2047.5 and so 2048. `rect` must have a width and a height.
GridPoint TDibVect::ToGrid(const vector2D& p) const {
    const auto along = [&](double share) {
        return uint16_t(
            std::clamp<double>(std::floor(gridMin + share * (gridMax - gridMin) + 0.5), gridMin, gridMax));
    };
    return {along((p.x - rect.left) / rect.Ancho()), along((p.y - rect.bottom) / rect.Alto())};
}

void TDibVect::Add(TPolilineaFast feature, std::span<const GridPoint> shape, std::string_view name) {
    feature.firstPoint = int(points.size());
    feature.NumPunts = uint16_t(shape.size());
    points.insert(points.end(), shape.begin(), shape.end());
    if (!name.empty()) {
        // Only the last stored name is compared, and nameless features in between don't change it.
        // "Main", nameless, "Main", "Oak" get the offsets 0, -1, 0 and 6.
        const bool same = lastName_ >= 0 && name == names.c_str() + lastName_;
        if (!same) {
            lastName_ = int(names.size());
            names.append(name).append(2, '\0');
        }
        feature.LabelPos = same ? TPolilineaFast::SameName : TPolilineaFast::NextName;
        feature.nameOffset = lastName_;
    }
    features.push_back(feature);
}

// Has to be the first feature added if BodyWriter is to store it as a background. All its edges
// lie on the border, so IsCutEdge keeps Localiza_Polilinea from finding it.
void TDibVect::CreateBackgroundPoliLine(int layerId) {
    constexpr GridPoint kCorners[] = {{kHighestGrid, kLowestGrid},
                                      {kLowestGrid, kLowestGrid},
                                      {kLowestGrid, kHighestGrid},
                                      {kHighestGrid, kHighestGrid}};
    TPolilineaFast background;
    background.TipoCapa = uint16_t(layerId);
    background.Tipo = TPolilineaFast::Polygon;
    Add(background, kCorners, {});
}

// ---- Features

vector2D TDibVect::ToProjected(double x, double y) const {
    const double steps = gridMax - gridMin;
    return {rect.left + (x - gridMin) / steps * rect.Ancho(),
            rect.bottom + (y - gridMin) / steps * rect.Alto()};
}

TRectIGd TDibVect::GetRectProy(const TPolilineaFast& f) const {
    return {ToProjected(f.box.minX, f.box.minY), ToProjected(f.box.maxX, f.box.maxY)};
}

// The view ends at the name's first zero and points into `names`, so it lasts only until that
// string changes.
std::string_view TDibVect::FullName(const TPolilineaFast& f) const {
    return f.nameOffset < 0 ? "" : names.c_str() + f.nameOffset;
}

std::string_view TDibVect::NombrePolilinea(const TPolilineaFast& f, NamePart part) const {
    std::string_view rest = FullName(f);
    // Of "A|B||D", part 1 is "B", part 2 is empty and part 3 is "D"; a part beyond the last bar is
    // empty too.
    for (int skipped = 0; skipped < part; skipped++) {
        const size_t bar = rest.find('|');
        if (bar == rest.npos) return "";
        rest.remove_prefix(bar + 1);
    }
    return rest.substr(0, rest.find('|'));
}

int TDibVect::GetContinuidadesPunto(GridPoint p, int tolerance) const {
    return (p.y <= gridMin + tolerance ? South : 0) | (p.y >= gridMax - tolerance ? North : 0) |
           (p.x >= gridMax - tolerance ? East : 0) | (p.x <= gridMin + tolerance ? West : 0);
}

int TDibVect::GetContinuidadesPolilinea(const TPolilineaFast& f) const {
    return f.NumPunts < 2
               ? 0
               : GetContinuidadesPunto(Points(f).front(), 1) | GetContinuidadesPunto(Points(f).back(), 1);
}

bool TDibVect::IsCutEdge(const TPolilineaFast& f, int i) const {
    const auto at = [&](int k) { return points[f.firstPoint + (k + f.NumPunts) % f.NumPunts]; };
    const GridPoint from = at(i), to = at(i + 1);
    // Either both ends share a border, or each is doubled: in the ring A A B B the edge from the
    // second A to the first B is cut.
    return (GetContinuidadesPunto(from, 0) & GetContinuidadesPunto(to, 0)) ||
           (from == at(i - 1) && to == at(i + 2));
}

void TDibVect::GetPolylineFamily(int feature, int& first, int& last) const {
    const TPolilineaFast& member = features[feature];
    // The test of the range comes first, so the loops below can step past either end of the list.
    const auto related = [&](int i) {
        return i >= 0 && i < int(features.size()) && features[i].IsLine() &&
               features[i].nameOffset == member.nameOffset;
    };
    first = last = feature;
    if (!member.IsLine() || member.nameOffset < 0) return;
    while (related(first - 1)) first--;
    while (related(last + 1)) last++;
}

int TDibVect::Busca_Elemento_Capa(int layerId) const {
    const auto found = std::ranges::find(features, layerId, &TPolilineaFast::TipoCapa);
    return found == features.end() ? -1 : int(found - features.begin());
}

size_t TDibVect::Memory_Used() const {
    return sizeof *this + std::span(points).size_bytes() + std::span(features).size_bytes() + names.size() +
           std::span(laneWords).size_bytes() + std::span(buildings).size_bytes() +
           std::span(texels).size_bytes() + std::span(heights).size_bytes() +
           (texture ? size_t(texture->BitsSize()) : 0);
}

// ---- Searches

double TDibVect::Calc_Diferencia_Rumbos(double heading, double along, int oneWay) {
    const double difference = std::abs(std::remainder(heading - along, 360));
    return oneWay > 0 ? difference : oneWay < 0 ? 180 - difference : std::min(difference, 180 - difference);
}

// From the last to the first: of two that are equally near, the one painted on top is found.
bool TDibVect::Localiza_Polilinea(const vector2D& p, const std::function<bool(const TPolilineaFast&)>& wanted,
                                  double heading, NearestFeature& best) const {
    if (features.empty()) return false;
    const vector2D step = Step();
    const double x = gridMin + (p.x - rect.left) / step.x, y = gridMin + (p.y - rect.bottom) / step.y;
    // Takes the smaller step, so that the reach in grid steps is never too short on either axis
    // and the box test drops no feature that could still win.
    const double stepsPerUnit = 1 / std::min(step.x, step.y);
    bool found = false;
    for (int index = int(features.size()) - 1; index >= 0; index--) {
        const TPolilineaFast& f = features[index];
        // `best.cost` is the limit when the search starts, so the caller must set it; at 0 nothing
        // is found. It shrinks with each find, and the reach with it.
        const double reach = best.cost * stepsPerUnit;
        if (x + reach < f.box.minX || x - reach > f.box.maxX || y + reach < f.box.minY ||
            y - reach > f.box.maxY)
            continue;
        if (!wanted(f)) continue;
        // A line has one segment fewer than points, while a polygon closes back to its first. A
        // single point is tried once, as a segment from itself to itself.
        for (int i = 0; i < f.NumPunts - f.IsLine(); i++) {
            if (f.IsPolygon() && IsCutEdge(f, i)) continue;
            const vector2D a = GetPoint(f.firstPoint + i), b = GetPoint(f.firstPoint + (i + 1) % f.NumPunts);
            const vector2D place = NearestOnSegment(p, a, b);
            double cost = distancia(p, place);
            // The penalty can only raise the cost, so it is worked out just for segments that are
            // still near enough. 90 minus the angle turns it into a compass heading: a segment
            // pointing east, at angle 0, has heading 90.
            if (heading >= 0 && f.IsLine() && cost < best.cost)
                cost += step.y * Calc_Diferencia_Rumbos(
                                     heading, 90 - (b - a).Angulo() * 180 / std::numbers::pi, f.OneWay());
            if (cost < best.cost) best = {index, i, cost, place}, found = true;
        }
    }
    return found;
}
