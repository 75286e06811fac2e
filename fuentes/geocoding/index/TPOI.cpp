/*
 * Stores a place as its name, a 16-bit count and its points, each point as two offsets from the
 * grid's corner without their lowest bits. Reading and writing need the same PoiGrid, because the
 * bit widths aren't in the record.
 */
#include "geocoding/index/TPOI.h"

#include "files/codecs/PacketBits.h"
#include "geocoding/index/IndexBytes.h"

using namespace addressindex;

PoiGrid PoiGrid::CalculaBitsCoordenada(const TRectCoordi& rect) {
    const auto bits = [](int64_t span) {
        // The farthest edge must fit, so the width is that of the shifted span: 1000 takes 10
        // bits. A span that shifts to 0 takes none.
        return uint8_t(std::bit_width(uint64_t(std::max<int64_t>(span, 0)) >> kPoiShift));
    };
    return {bits(int64_t(rect.e) - rect.w), bits(int64_t(rect.n) - rect.s), kPoiShift, rect.w, rect.s};
}

TPOI TPOI::Read(IndexCursor in, const PoiGrid& grid, bool allPoints) {
    TPOI poi;
    poi.name = in.Text();
    poi.count = in.Read<uint16_t>();
    Require(poi.count > 0, "place");
    poi.points.resize(allPoints ? poi.count : 1);
    const std::string packed = in.Bytes(((grid.lonBits + grid.latBits) * poi.points.size() + 7) / 8);
    TDecoderPacketBits bits(packed.data(), int(packed.size()));
    const auto next = [&](int32_t origin, int width) {
        // The dropped bits come back as zeros, so a point may lie up to (1 << shift) - 1 units
        // below the one written.
        return int32_t(origin + (uint64_t(uint32_t(bits.DecodificaBits(width, false))) << grid.shift));
    };
    for (TPuntoCoord& point : poi.points) {
        point.lon = next(grid.lon, grid.lonBits);
        point.lat = next(grid.lat, grid.latBits);
    }
    return poi;
}

void TPOI::Serialize(std::string& out, const PoiGrid& grid) const {
    const auto length = uint16_t(std::min<size_t>(name.size(), INT16_MAX));
    // There must be at least one point, since Read refuses a count of 0.
    const auto stored = uint16_t(std::min<size_t>(points.size(), kMostPoints));
    out.append(reinterpret_cast<const char*>(&length), sizeof length).append(name, 0, length).push_back('\0');
    out.append(reinterpret_cast<const char*>(&stored), sizeof stored);
    TEncoderPacketBits bits;
    for (const TPuntoCoord& point : points | std::views::take(stored)) {
        bits.CodificaBits2(int((int64_t(point.lon) - grid.lon) >> grid.shift), grid.lonBits, false);
        bits.CodificaBits2(int((int64_t(point.lat) - grid.lat) >> grid.shift), grid.latBits, false);
    }
    int size;
    const FileBuffer packed = bits.EndDynamic(size);
    if (size) out.append(reinterpret_cast<const char*>(packed.get()), size);
}
