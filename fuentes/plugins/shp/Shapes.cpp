#include "plugins/shp/Shapes.h"

#include <array>
#include <cmath>
#include <vector>

namespace {

constexpr int kWordSize = 2, kHeightsOffset = 10;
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

struct Parts {
    std::vector<TVectorPointPlugIn> points;
    std::vector<int32_t> starts;
};

// A part ends before a marked point, and where it comes back to its start. Rings are closed.
Parts SplitIntoParts(ShapePoints points, bool rings) {
    Parts parts;
    const auto closed = [&parts] {
        const TVectorPointPlugIn &first = parts.points[parts.starts.back()], &last = parts.points.back();
        return &first != &last && first.x == last.x && first.y == last.y;
    };
    const auto endPart = [&] {
        if (rings && !closed()) parts.points.push_back(parts.points[parts.starts.back()]);
    };
    for (const TVectorPointPlugIn& point : points) {
        if (parts.points.empty() || point.id == PLUGIN_POINT_StartsPart || closed()) {
            if (!parts.points.empty()) endPart();
            parts.starts.push_back(int32_t(parts.points.size()));
        }
        parts.points.push_back(point);
    }
    endPart();
    return parts;
}

Parts WithUnseenPoints(ShapeType type, ShapePoints points, ByteReader former) {
    Parts all{{points.begin(), points.end()}, {}};
    former.Skip(sizeof type + kBoxSize);
    const size_t count = former.Count(kPairSize);
    PointArrays old(former, count, HasHeights(type));
    old.Next();
    for (size_t i = 1; i < count; i++) all.points.push_back(old.Next());
    return all;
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
    if (Flat(type) == ShapeType::Point) {
        constexpr double kMeasure = 0;
        Put(bytes, points[0].x, points[0].y);
        if (HasHeights(type)) Put(bytes, points[0].z, kMeasure);
        return bytes;
    }

    const bool multiPoint = Flat(type) == ShapeType::MultiPoint;
    const Parts parts = multiPoint ? WithUnseenPoints(type, points, ByteReader(former))
                                   : SplitIntoParts(points, Flat(type) == ShapeType::Polygon);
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
    return bytes;
}

bool HoldsShape(std::string_view content, ShapeType type, ShapePoints points) {
    constexpr double kLargestAngle = 360, kAngleError = 2e-7, kLengthError = 0.02;
    const std::string wanted = ComposeShape(type, points, content);
    if (points.empty() || content.size() < wanted.size()) return false;  // measures may follow
    ByteReader own(wanted), other(content);
    own.Skip(sizeof type), other.Skip(sizeof type);
    const auto near = [&](size_t count, double angleError) {
        for (; count; count--) {
            const double a = own.F64(), b = other.F64();
            if (!(std::abs(a - b) <= (std::abs(b) <= kLargestAngle ? angleError : kLengthError)))
                return false;
        }
        return true;
    };
    const bool single = Flat(type) == ShapeType::Point, multiPoint = Flat(type) == ShapeType::MultiPoint;
    size_t places = single ? 2 : 0;
    if (!single) {
        if (!near(kBoxSize / sizeof(double), kAngleError)) return false;
        const uint32_t parts = multiPoint ? 0 : own.U32();
        if (!multiPoint && other.U32() != parts) return false;
        const uint32_t count = own.U32();
        if (other.U32() != count) return false;
        for (uint32_t i = 0; i < parts; i++)
            if (own.U32() != other.U32()) return false;
        places = size_t(count) * 2;
    }
    return near(places, kAngleError) && near(own.Left() / sizeof(double), kLengthError);
}
