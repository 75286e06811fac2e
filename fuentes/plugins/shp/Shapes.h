#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "files/io/ByteReader.h"
#include "plugins/common/Host.h"

// The bytes of a shapefile: headers and the content of records. Files count in 16-bit words; all sizes here
// are bytes.

enum class ShapeType : int32_t {
    Null = 0,
    Point = 1,
    Line = 3,
    Polygon = 5,
    MultiPoint = 8,
    PointZ = 11,
    LineZ = 13,
    PolygonZ = 15,
    MultiPointZ = 18,
    Last = 31
};

ShapeType Flat(ShapeType type);  // without heights
bool HasHeights(ShapeType type);

using ShapePoints = std::span<const TVectorPointPlugIn>;

struct ShapeBox {
    double west = 0, south = 0, east = 0, north = 0, low = 0, high = 0;
    bool started = false;

    void Include(ShapePoints points);
    void IncludeOutline(std::string_view content);  // of a record; not its heights
};

// What the main file and the index both begin with.
struct ShapeHeader {
    static constexpr int64_t size = 100;

    int32_t fileCode = 9994, version = 1000;
    int64_t length = size;
    ShapeType type = ShapeType::Null;
    ShapeBox box;
    double lowMeasure = 0, highMeasure = 0;

    static ShapeHeader Of(std::string_view bytes);
    std::string Bytes(int64_t fileLength) const;
};

// A record's place, as the index has it. In the main file the record's number stands in place of the offset.
struct IndexEntry {
    static constexpr int64_t size = 8;

    int64_t offset = 0, contentLength = 0;

    static IndexEntry Read(ByteReader& in);
    int64_t End() const { return offset + size + contentLength; }
    std::string Bytes() const;
    std::string RecordHeader(int number) const;
};

struct SearchPoint {
    double x, y;
};

// Hands a record's content, after its type, to the host; with a search point, only a line or an area whose
// box holds it. False: the content is damaged.
bool DeliverShape(ShapeType type, ByteReader content, int number, const std::optional<SearchPoint>& search,
                  VectorSink& sink);

ShapeType TypeForNewFile(int kind, ShapePoints points);
bool CanHold(ShapeType type, ShapePoints points);
// A record's content. `former` is what it replaces: places that haven't moved keep their digits and measures,
// and a multipoint the points that the host never saw.
std::string ComposeShape(ShapeType type, ShapePoints points, std::string_view former = {});
