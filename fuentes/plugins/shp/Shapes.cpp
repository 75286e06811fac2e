#include "plugins/shp/Shapes.h"

#include <array>
#include <cmath>
#include <functional>
#include <vector>

#include "geo/plane/RingNesting.h"

namespace {

constexpr int kWordSize = 2, kHeightsOffset = 10;
constexpr double kNoMeasure = -1e39;  // as all below -1e38
constexpr size_t kPairSize = 2 * sizeof(double), kBoxSize = 2 * kPairSize, kUnusedHeaderBytes = 20;

template <class... T>
void Put(std::string& bytes, T... values) {
    (bytes.append(std::bit_cast<std::array<char, sizeof values>>(values).data(), sizeof values), ...);
}

void PutBigEndian(std::string& bytes, int64_t value) {
    for (const int shift : {24, 16, 8, 0}) bytes += char(value >> shift);
}

// The coordinates of a record with many points, in the record's own bytes.
class PointArrays {
public:
    PointArrays(ByteReader& in, size_t count, bool heights) : places_(in.Block(int64_t(count * kPairSize))) {
        if (heights && in.Skip(kPairSize)) heights_ = in.Block(int64_t(count * sizeof(double)));
    }

    TVectorPointPlugIn Next() {
        return {.x = places_.F64(), .y = places_.F64(), .z = heights_.AtEnd() ? 0 : heights_.F64()};
    }

private:
    ByteReader places_, heights_;
};

bool IsFinite(const TVectorPointPlugIn& p) { return std::isfinite(p.x + p.y + p.z); }

// Of a multipoint, the first.
bool DeliverPoint(ShapeType type, ByteReader& in, int number, VectorSink& sink) {
    TVectorPointPlugIn point;
    if (Flat(type) == ShapeType::Point) {
        point = {.x = in.F64(), .y = in.F64(), .z = HasHeights(type) ? in.F64() : 0};
    } else {
        in.Skip(kBoxSize);
        const size_t count = in.Count(kPairSize);
        if (!count) return in.Ok();
        point = PointArrays(in, count, HasHeights(type)).Next();
    }
    if (!in.Ok() || !IsFinite(point)) return in.Ok();
    sink.Element({.number = number, .kind = PLUGIN_KIND_Point, .pointCount = 1});
    sink.Point(point, true);
    return true;
}

bool StartsRise(ByteReader starts, size_t points) {
    for (uint32_t previous = 0; !starts.AtEnd();) {
        const uint32_t start = starts.U32();
        if (start < previous || start > points) return false;
        previous = start;
    }
    return true;
}

bool DeliverParts(ShapeType type, ByteReader& in, int number, const std::optional<SearchPoint>& search,
                  VectorSink& sink) {
    const ShapeBox box{in.F64(), in.F64(), in.F64(), in.F64()};
    if (search &&
        !(box.west < search->x && search->x < box.east && box.south < search->y && search->y < box.north))
        return true;
    const size_t parts = in.Count(sizeof(int32_t)), count = in.Count(kPairSize);
    if (!count) return in.Ok();
    ByteReader starts = in.Block(int64_t(parts * sizeof(int32_t)));
    PointArrays points(in, count, HasHeights(type));
    if (!in.Ok() || !StartsRise(starts, count)) return false;

    const auto nextStart = [&] { return starts.AtEnd() ? count : starts.U32(); };
    const size_t first = parts ? nextStart() : 0;
    if (first == count) return true;
    const int kind = Flat(type) == ShapeType::Polygon ? PLUGIN_KIND_Polygon : PLUGIN_KIND_Line;
    sink.Element({.number = number,
                  .kind = uint8_t(HasHeights(type) ? kind : kind | PLUGIN_KIND_NoAltitude),
                  .pointCount = int32_t(count - first)});
    for (size_t i = 0, next = nextStart(); i < count; i++) {
        const TVectorPointPlugIn point = points.Next();
        if (i < first) continue;
        if (!IsFinite(point)) return false;
        if (i == next && i > first) sink.Island();
        while (next <= i) next = nextStart();
        sink.Point(point, i + 1 == count);
    }
    return true;
}

using Points = std::vector<TVectorPointPlugIn>;

struct Parts {
    Points points;
    std::vector<int32_t> starts;
};

using Part = std::vector<TVectorPointPlugIn>;

bool SamePlace(const TVectorPointPlugIn& a, const TVectorPointPlugIn& b) { return a.x == b.x && a.y == b.y; }

// Outer rings run clockwise, holes the other way.
void Orient(std::vector<Part>& rings) {
    const auto at = [](const TVectorPointPlugIn& p) { return vector2D(p.x, p.y); };
    const std::vector<char> holes = FindHoles(rings, at);
    for (size_t i = 0; i < rings.size(); i++) {
        const vector2D base = at(rings[i].front());
        double area = 0;  // twice, positive when it runs clockwise
        for (size_t k = 1; k < rings[i].size(); k++) {
            const vector2D a = at(rings[i][k - 1]) - base, b = at(rings[i][k]) - base;
            area += b.x * a.y - a.x * b.y;
        }
        if (holes[i] ? area > 0 : area < 0) std::ranges::reverse(rings[i]);
    }
}

// A part ends before a marked point, and a ring also where it comes back to its start. Rings are closed.
Parts SplitIntoParts(ShapePoints points, bool rings) {
    constexpr size_t kFewestOfRing = 4;
    std::vector<Part> parts;
    const auto closed = [&] {
        const Part& part = parts.back();
        return rings && part.size() >= kFewestOfRing && SamePlace(part.front(), part.back());
    };
    for (const TVectorPointPlugIn& point : points) {
        const bool marked = point.id == PLUGIN_POINT_StartsPart;
        if (rings && !marked && !parts.empty() && SamePlace(parts.back().back(), point)) continue;
        if (parts.empty() || marked || closed()) parts.emplace_back();
        parts.back().push_back(point);
    }
    if (rings) {
        for (Part& ring : parts)
            if (ring.size() < 2 || !SamePlace(ring.front(), ring.back()))
                ring.push_back(TVectorPointPlugIn(ring.front()));
        // What encloses nothing is no ring, but a shape has one at least.
        const auto isRing = [](const Part& ring) { return ring.size() >= kFewestOfRing; };
        if (std::ranges::any_of(parts, isRing)) std::erase_if(parts, std::not_fn(isRing));
        Orient(parts);
    }
    Parts all;
    for (const Part& part : parts) {
        all.starts.push_back(int32_t(all.points.size()));
        all.points.insert(all.points.end(), part.begin(), part.end());
    }
    return all;
}

// All points of a record's content, with their measures in `extra`; none of another type.
Points PointsIn(ShapeType type, std::string_view content) {
    ByteReader in(content);
    if (ShapeType(in.I32()) != type) return {};
    Points points;
    if (Flat(type) == ShapeType::Point) {
        points.push_back({.x = in.F64(), .y = in.F64()});
        if (HasHeights(type)) points[0].z = in.F64(), points[0].extra = in.F64();
        return in.Ok() ? points : Points();
    }
    in.Skip(kBoxSize);
    const size_t parts = Flat(type) == ShapeType::MultiPoint ? 0 : in.Count(sizeof(int32_t));
    const size_t count = in.Count(kPairSize);
    in.Skip(int64_t(parts * sizeof(int32_t)));
    PointArrays places(in, count, HasHeights(type));
    if (!in.Ok()) return {};
    const bool measured = HasHeights(type) && in.Left() >= kPairSize + count * sizeof(double);
    if (measured) in.Skip(kPairSize);
    for (size_t i = 0; i < count; i++) {
        points.push_back(places.Next());
        points[i].extra = measured ? in.F64() : kNoMeasure;
    }
    return points;
}

// Where one point has a measure, all have their place for it.
void PutMeasures(std::string& bytes, const Points& points) {
    double least = -kNoMeasure, most = kNoMeasure;
    for (const TVectorPointPlugIn& point : points)
        if (point.extra > kNoMeasure)
            least = std::min(least, point.extra), most = std::max(most, point.extra);
    if (most == kNoMeasure) return;
    Put(bytes, least, most);
    for (const TVectorPointPlugIn& point : points) Put(bytes, point.extra);
}

// The host rounds places to a centimetre: what hasn't moved by more stays as the file has it.
void KeepUnmoved(Points& points, const Points& former) {
    constexpr double kDegrees = 2e-7, kLengths = 0.05, kLargestLatitude = 90, kLargestLongitude = 360;
    const auto keep = [](TVectorPointPlugIn& now, const TVectorPointPlugIn& then) {
        const bool degrees = std::abs(then.y) <= kLargestLatitude && std::abs(then.x) <= kLargestLongitude;
        const double rounding = degrees ? kDegrees : kLengths;
        if (std::abs(now.x - then.x) > rounding || std::abs(now.y - then.y) > rounding) return false;
        now.x = then.x, now.y = then.y, now.extra = then.extra;
        if (std::abs(now.z - then.z) <= kLengths) now.z = then.z;
        return true;
    };
    for (TVectorPointPlugIn& point : points) point.extra = kNoMeasure;
    const bool sameCount = points.size() == former.size();
    const size_t both = std::min(points.size(), former.size());
    size_t start = 0;
    while (start < both && (keep(points[start], former[start]) || sameCount)) start++;
    for (size_t n = 1; n <= both - start; n++)  // from the end
        if (!keep(points[points.size() - n], former[former.size() - n])) break;
}

}  // namespace

bool HasHeights(ShapeType type) { return type >= ShapeType::PointZ && type <= ShapeType::MultiPointZ; }

ShapeType Flat(ShapeType type) { return HasHeights(type) ? ShapeType(int(type) - kHeightsOffset) : type; }

void ShapeBox::Include(ShapePoints points) {
    for (const TVectorPointPlugIn point : points) {
        const double x = point.x, y = point.y, z = point.z;
        if (!started) *this = {x, y, x, y, z, z, true};
        west = std::min(west, x), east = std::max(east, x);
        south = std::min(south, y), north = std::max(north, y);
        low = std::min(low, z), high = std::max(high, z);
    }
}

void ShapeBox::IncludeOutline(std::string_view content) {
    ByteReader in(content);
    const auto type = ShapeType(in.I32());
    if (type == ShapeType::Null) return;
    const double x = in.F64(), y = in.F64();
    const bool single = Flat(type) == ShapeType::Point;
    const double right = single ? x : in.F64(), top = single ? y : in.F64();
    if (!in.Ok()) return;
    west = started ? std::min(west, x) : x, east = started ? std::max(east, right) : right;
    south = started ? std::min(south, y) : y, north = started ? std::max(north, top) : top;
    started = true;
}

ShapeHeader ShapeHeader::Of(std::string_view bytes) {
    ByteReader in(bytes, std::endian::big);
    ShapeHeader header;
    header.fileCode = in.I32();
    in.Skip(kUnusedHeaderBytes);
    header.length = int64_t(in.U32()) * kWordSize;
    in.SetOrder(std::endian::little);
    header.version = in.I32();
    header.type = ShapeType(in.I32());
    ShapeBox& box = header.box = {in.F64(), in.F64(), in.F64(), in.F64(), in.F64(), in.F64()};
    box.started = box.west != 0 || box.south != 0 || box.east != 0 || box.north != 0;
    header.lowMeasure = in.F64();
    header.highMeasure = in.F64();
    return header;
}

std::string ShapeHeader::Bytes(int64_t fileLength) const {
    std::string bytes;
    PutBigEndian(bytes, fileCode);
    bytes.append(kUnusedHeaderBytes, '\0');
    PutBigEndian(bytes, fileLength / kWordSize);
    Put(bytes, version, type, box.west, box.south, box.east, box.north, box.low, box.high, lowMeasure,
        highMeasure);
    return bytes;
}

IndexEntry IndexEntry::Read(ByteReader& in) {
    in.SetOrder(std::endian::big);
    return {int64_t(in.U32()) * kWordSize, int64_t(in.U32()) * kWordSize};
}

std::string IndexEntry::Bytes() const { return RecordHeader(int(offset / kWordSize)); }

std::string IndexEntry::RecordHeader(int number) const {
    std::string bytes;
    PutBigEndian(bytes, number);
    PutBigEndian(bytes, contentLength / kWordSize);
    return bytes;
}

bool DeliverShape(ShapeType type, ByteReader content, int number, const std::optional<SearchPoint>& search,
                  VectorSink& sink) {
    switch (Flat(type)) {
        case ShapeType::Point:
        case ShapeType::MultiPoint:
            return search || DeliverPoint(type, content, number, sink);
        case ShapeType::Line:
        case ShapeType::Polygon:
            return DeliverParts(type, content, number, search, sink);
        default:
            return true;
    }
}

ShapeType TypeForNewFile(int kind, ShapePoints points) {
    constexpr double kLowestRealHeight = 2;
    const bool heights = std::ranges::any_of(points, [](const auto& p) { return p.z > kLowestRealHeight; });
    switch (kind & ~PLUGIN_KIND_NoAltitude) {
        case PLUGIN_KIND_Line:
            return heights ? ShapeType::LineZ : ShapeType::Line;
        case PLUGIN_KIND_Polygon:
            return heights ? ShapeType::PolygonZ : ShapeType::Polygon;
        case PLUGIN_KIND_Point:
            return heights ? ShapeType::PointZ : ShapeType::Point;
        default:
            return ShapeType::LineZ;
    }
}

bool CanHold(ShapeType type, ShapePoints points) {
    const ShapeType flat = Flat(type);
    if (flat == ShapeType::Point || flat == ShapeType::MultiPoint) return points.size() <= 1;
    return flat == ShapeType::Line || flat == ShapeType::Polygon;
}

std::string ComposeShape(ShapeType type, ShapePoints points, std::string_view former) {
    std::string bytes;
    Put(bytes, points.empty() ? ShapeType::Null : type);
    if (points.empty()) return bytes;
    const Points old = PointsIn(type, former);
    const bool multiPoint = Flat(type) == ShapeType::MultiPoint;
    Parts parts = multiPoint || Flat(type) == ShapeType::Point
                      ? Parts{{points.begin(), points.end()}, {}}
                      : SplitIntoParts(points, Flat(type) == ShapeType::Polygon);
    if (multiPoint && !old.empty()) parts.points.insert(parts.points.end(), old.begin() + 1, old.end());
    KeepUnmoved(parts.points, old);
    if (Flat(type) == ShapeType::Point) {
        const TVectorPointPlugIn& point = parts.points[0];
        Put(bytes, point.x, point.y);
        if (HasHeights(type)) Put(bytes, point.z, point.extra > kNoMeasure ? point.extra : 0);
        return bytes;
    }
    ShapeBox box;
    box.Include(parts.points);
    Put(bytes, box.west, box.south, box.east, box.north);
    if (!multiPoint) Put(bytes, int32_t(parts.starts.size()));
    Put(bytes, int32_t(parts.points.size()));
    for (const int32_t start : parts.starts) Put(bytes, start);
    for (const TVectorPointPlugIn& point : parts.points) Put(bytes, point.x, point.y);
    if (!HasHeights(type)) return bytes;
    Put(bytes, box.low, box.high);
    for (const TVectorPointPlugIn& point : parts.points) Put(bytes, point.z);
    PutMeasures(bytes, parts.points);
    return bytes;
}
