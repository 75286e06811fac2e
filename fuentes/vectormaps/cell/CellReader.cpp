// A cell from its bytes, in all versions.
#include <optional>

#include "drawing/bitmaps/TDibIG.h"
#include "files/codecs/DeflateLimit.h"
#include "files/codecs/PacketBits.h"
#include "files/io/TFicheroZKVdatos.h"
#include "vectormaps/cell/CellFields.h"

namespace {

using namespace cell;
using Bytes = std::span<const uint8_t>;
using Feature = TPolilineaFast;

// Limits on counts taken from the data, so that a damaged cell can't make the vectors grow without
// bound.
constexpr int kMostFeatures = 1 << 20, kMostPoints = 1 << 22;

class Bits : public TDecoderPacketBits {
public:
    explicit Bits(Bytes block) : TDecoderPacketBits(block.data(), int(block.size())) {}

    int Unsigned(int width) { return DecodificaBits(width, false); }
    int Signed(int width) { return DecodificaBits(width, true); }
    bool Flag() { return Unsigned(1); }
    // The result has exactly `count` elements, padded with zeros if fewer came out, so callers can
    // index it at once and ask Failed later.
    std::vector<int> Series(int count, bool withSign = false) {
        TSerieRead series{count, withSign, {}};
        *this >> series;
        series.values.resize(count);
        return std::move(series.values);
    }
};

// Lengths in bytes: `stored` as the cell lies in the data, `body` after unzipping. They are equal
// for a plain cell and zero for an empty one.
struct Framing {
    int stored = 0, body = 0;
};

// Leaves the reader at the stored bytes. An empty cell has none.
std::optional<Framing> ReadFraming(ByteReader& in, const CellFormat& format) {
    const bool zipped = format.mode == CellFormat::Zipped;
    // Unframed cells have no lengths to read, so callers deal with that mode before they come
    // here.
    if (!zipped && format.mode != CellFormat::Plain) return {};
    int64_t stored, body;
    if (format.version >= CellFormat::WithBitHead) {
        const int length = in.U8();
        // The Ok test keeps a read past the end from passing for an empty cell.
        if (!length && in.Ok()) return Framing{};
        Bits bits(in.Bytes(length));
        // The field is signed because a disguised length falls below zero from 1173 bytes on: 2000
        // is stored as 2345 - 4000 = -1655, and (2345 + 1655) / 2 gives 2000 again.
        stored = TrueLength(bits.Signed(kFramingBits));
        body = zipped ? TrueLength(bits.Signed(kFramingBits)) : stored;
        if (bits.Failed()) return {};
    } else {
        stored = TrueLength(in.I32());
        body = zipped ? TrueLength(in.I32()) : stored;
    }
    // Zero is refused here, since an empty cell has already returned above. The upper bound is
    // tested before anything is allocated from these numbers.
    if (!in.Ok() || std::min(stored, body) <= 0 || std::max(stored, body) > TDibVect::kLongestBody) return {};
    return Framing{int(stored), int(body)};
}

// Checks that so few packed bytes can yield `size` before it allocates. The buffer has some room
// beyond `size`, and the result is cut back to it; a shorter result is accepted as it is.
bool Unzip(Bytes packed, int size, std::string& out) {
    if (size > TDibVect::kLongestBody || !CanUnzipTo(std::ssize(packed), size)) return false;
    constexpr int kSlack = 20;
    int length = size + kSlack;
    out.resize(length);
    if (!Desenzipa_MEM_MEM(packed.data(), int(packed.size()), out.data(), length)) return false;
    out.resize(std::min(length, size));
    return true;
}

// Code 0 also becomes a line. The header readers test for LineCode itself before they read road
// data, so such a line gets none.
uint8_t KindOf(int code) {
    return code == PolygonCode ? Feature::Polygon : code == PointCode ? Feature::Point : Feature::Line;
}

// Fills the cell from a body without framing, already unzipped. Its methods share one reader, so
// the order in which they take bytes is the order of the format. After a failure the cell keeps
// what was read so far.
class BodyReader {
public:
    BodyReader(TDibVect& cell, ByteReader in, int version) : cell_(cell), in_(in), version_(version) {}

    bool Read() {
        const int head = in_.U8();
        // In newer versions this byte is the length of the bit head, in older ones just a sign
        // that something follows. Zero ends the body in both.
        if (head &&
            !(version_ >= CellFormat::WithBitHead ? ReadWithHead(Bits(in_.Bytes(head))) : ReadWithoutHead()))
            return false;
        // Comes last because it may reverse points together with their texels and heights, which
        // must all be in place by then.
        for (Feature& feature : cell_.features) Finish(feature);
        return in_.Ok();
    }

private:
    bool ReadWithHead(Bits head) {
        if (head.Flag()) {
            const bool more = head.Flag();
            cell_.CreateBackgroundPoliLine(head.Unsigned(kLayerBits));
            // Feature 0 is now the background, which has no header in the data. The loops that
            // decode headers and packed points start behind it.
            first_ = 1;
            if (!more) return ReadCorners() && !head.Failed();
        }
        const bool packed = head.Flag();
        const int pointCount = head.Unsigned(PointCountBits(version_));
        // Unpacked points take 3 bytes each, and the count includes those the background has
        // already put in the cell: with a count of 10 and 4 present, 18 bytes follow.
        const int pointLength =
            packed ? head.Unsigned(PointLengthBits(version_)) : 3 * (pointCount - int(cell_.points.size()));
        const int featureCount = head.Unsigned(kFeatureCountBits),
                  headerLength = head.Unsigned(kHeaderLengthBits);
        // The unpacked size comes first, and the packed length exists only if that isn't zero.
        // Declarators are evaluated from left to right, which these reads depend on.
        const int nameSize = head.Unsigned(BlockLengthBits),
                  nameLength = nameSize ? head.Unsigned(BlockLengthBits) : 0;
        const bool lanes = head.Flag(), buildings = head.Flag();
        // Flags without a use must still be taken, or the fields behind them would be read from
        // the wrong bits.
        head.Flag();  // reserved
        const bool texture = head.Flag();
        head.Flag();  // roof text
        const int laneLength = lanes ? head.Unsigned(BlockLengthBits) : 0;
        // With fewer features than first_, the counts and spans computed from the difference would
        // be negative.
        if (head.Failed() || featureCount < first_ || !ReadCorners()) return false;

        // The points stand before the headers, but only the headers tell how many belong to each
        // feature. So the block is set aside and decoded afterwards.
        const Bytes points = in_.Bytes(pointLength);
        Bits headers(in_.Bytes(headerLength));
        cell_.features.resize(featureCount);
        // The first bit of the headers chooses between one series per field and one record per
        // feature. The chain then follows the order of the remaining blocks, and names are
        // unzipped before offsets into them are computed.
        return (headers.Flag() ? LeeSeriesBits(headers) : LeePolyHdrPackBits(headers)) &&
               ReadPoints(points, pointCount, packed) &&
               (!nameSize || Unzip(in_.Bytes(nameLength), nameSize, cell_.names)) && Calcula_labelindex_9() &&
               (!lanes || ReadLaneInfo(Bits(in_.Bytes(laneLength)))) && (!buildings || ReadBuildings()) &&
               (!texture || ReadTexture());
    }

    bool ReadWithoutHead() {
        if (!ReadCorners()) return false;
        const bool packed = version_ >= CellFormat::WithPackedPoints && in_.U8();
        const int pointCount = in_.I32();
        // The product is made in 64 bits, because a 32-bit count times 3 could overflow.
        const Bytes points = in_.Bytes(packed ? in_.I32() : 3 * int64_t{pointCount});
        const int featureCount = in_.I32();
        // A header takes at least one bit, so 80000 features need 10000 more bytes. This is tested
        // before the features are allocated.
        if (featureCount < 0 || featureCount > kMostFeatures || !in_.Fits(featureCount / 8)) return false;
        cell_.features.resize(featureCount);
        const bool packedHeaders = version_ >= CellFormat::WithPackedHeaders;
        if (packedHeaders) {
            if (Bits headers(in_.Bytes(in_.I32())); !LeePolyHdrPackBits(headers)) return false;
        } else {
            for (Feature& feature : cell_.features) ReadRawHeader(feature);
        }
        const int nameSize = in_.I32();
        // Names are plain text as long as headers are raw. With packed headers they are zipped,
        // and a second length precedes them unless the size is zero.
        if (!packedHeaders) cell_.names = in_.Text(nameSize);
        if (packedHeaders && nameSize && !Unzip(in_.Bytes(in_.I32()), nameSize, cell_.names)) return false;
        SkipLabels();
        const int flags = version_ >= CellFormat::WithBuildings ? in_.U8() : 0;
        // Only now can the points be divided among the features. Flags within the mask that have
        // no reader here are accepted and ignored.
        return flags <= AllTailFlags && ReadPoints(points, pointCount, packed) && Calcula_labelindex_9() &&
               (!(flags & HasBuildings) || ReadBuildings()) && (!(flags & HasTexture) || ReadTexture());
    }

    bool ReadCorners() {
        TRectIGd& r = cell_.rect;
        for (double* side : {&r.left, &r.bottom, &r.right, &r.top}) *side = in_.F32();
        // The comparisons are false for NaN, and isfinite catches an infinite side, which would
        // pass them.
        return r.Ancho() > 0 && r.Alto() > 0 && std::isfinite(r.Ancho() + r.Alto());
    }

    // Nothing shows them.
    void SkipLabels() {
        for (size_t left = in_.Count(); left > 0; left--) {
            in_.Skip(2 * sizeof(float));
            // The text is one byte longer than its stored length, and a 32-bit number follows. A
            // label with length 5 thus takes 8 + 2 + 6 + 4 = 20 bytes.
            in_.Skip(in_.U16() + 1 + sizeof(int32_t));
        }
    }

    // ---- Headers

    void ReadRawHeader(Feature& f) {
        uint64_t record = 0;
        // Records had 7 bytes before speeds came in. The missing top byte stays zero, so the lanes
        // are 0.
        in_.Copy(&record, sizeof record - (version_ < CellFormat::WithSpeeds));
        f.TipoCapa = uint16_t(kRawLayer.Of(record));
        f.NumPunts = uint16_t(kRawPoints.Of(record));
        f.SentidoDirecto = kRawOneWay.Of(record);
        f.Tipo = uint8_t(kRawKind.Of(record));
        f.LabelPos = uint8_t(RawNameMode.Of(record));
        f.MarcaExtra = RawMark.Of(record);
        f.IdPoly = RawId.Of(record);
        // The lowest bit is dropped, so 13 becomes 12. In a 7-byte record it is the only bit of
        // the field that was read, and clearing it leaves a speed of 0.
        f.Speed = uint8_t(RawSpeed.Of(record) & ~1);
        f.NumCarriles = uint8_t(RawLanes.Of(record));
    }

    // Each header is coded against the one before it. The layer carries over until a flag
    // announces a new one, and `routing` is renewed only along with the layer. Ids are coded
    // against the last road's id, whatever features lie between.
    bool LeePolyHdrPackBits(Bits& bits) {
        Feature previous = first_ ? cell_.features[0] : Feature();
        bool routing = false;
        int lastId = 0;
        for (Feature& f : std::span(cell_.features).subspan(first_)) {
            f.TipoCapa = previous.TipoCapa;
            if (bits.Flag()) {
                f.TipoCapa = uint16_t(bits.Unsigned(kLayerBits));
                routing = bits.Flag();
            }
            const int code = bits.Unsigned(KindBits);
            f.Tipo = KindOf(code);
            // A point feature stores no count, as it can only be 1.
            f.NumPunts = uint16_t(code == PointCode ? 1 : bits.DecodificaShort4o20());
            f.LabelPos = uint8_t(bits.Unsigned(NameModeBits));
            if (code == LineCode && routing) {
                f.IdPoly = lastId = bits.Decodifica2o24dif(lastId) & Feature::kNoId;
                ReadRoad(bits, previous, f);
            }
            // Done for features of all kinds, so a road that repeats its predecessor's values
            // takes them from the feature just before it, even if that is no road.
            previous = f;
        }
        return !bits.Failed();
    }

    // The first bit says that direction, mark, speed and lanes are the previous feature's. Storeys
    // and tunnel are never inherited: they have a flag of their own after either branch.
    void ReadRoad(Bits& bits, const Feature& previous, Feature& f) const {
        const bool bothWays = version_ >= CellFormat::WithBuildings;
        if (bits.Flag()) {
            f.SentidoDirecto = previous.SentidoDirecto, f.SentidoInverso = previous.SentidoInverso;
            f.MarcaExtra = previous.MarcaExtra, f.Speed = previous.Speed,
            f.NumCarriles = previous.NumCarriles;
        } else {
            f.SentidoDirecto = bits.Flag();
            f.MarcaExtra = bits.Flag();
            bits.Flag();  // reserved
            const bool sameSpeed = bits.Flag(), lanes = bits.Flag();
            // Before WithLanes the speed has 4 bits and lacks its lowest one: a stored 6 means 12.
            // Later it has all 5 bits.
            f.Speed = sameSpeed ? previous.Speed
                                : uint8_t(bits.Unsigned(SpeedBits(version_)) << DroppedSpeedBits(version_));
            // Of the 4 bits read only the lower 3 count, so 11 gives 3 lanes. Without the flag the
            // number keeps its default, not the previous feature's.
            if (lanes) f.NumCarriles = bits.Unsigned(LaneCountBits) & kLaneCountMask;
            // The order of the operands matters: older versions don't have this bit, so it must
            // not be consumed for them.
            f.SentidoInverso = bothWays && bits.Flag();
        }
        if (!bothWays || !bits.Flag()) return;
        f.H1 = int8_t(bits.Signed(StoreyBits));
        f.H2 = int8_t(bits.Signed(StoreyBits));
        f.EsTunel = bits.Flag();
    }

    // Here the headers are stored by field: all layers, then all routing flags, and so on. Road
    // fields follow in series that cover the roads alone, so the list of roads must be complete
    // before they are read.
    bool LeeSeriesBits(Bits& bits) {
        const int count = int(cell_.features.size()) - first_;
        const std::vector<int> layers = bits.Series(count), routing = bits.Series(count),
                               codes = bits.Series(count), points = bits.Series(count),
                               nameModes = bits.Series(count);
        std::vector<Feature*> roads;
        for (int i = 0; i < count; i++) {
            Feature& f = cell_.features[first_ + i];
            f.TipoCapa = uint16_t(layers[i] & (Feature::kMostLayers - 1));
            f.Tipo = KindOf(codes[i]);
            f.NumPunts = uint16_t(points[i]);
            f.LabelPos = uint8_t(nameModes[i]);
            if (codes[i] == LineCode && routing[i]) roads.push_back(&f);
        }
        // The stored number of roads must match the one found, or the series that follow would be
        // assigned to the wrong features.
        if (bits.Unsigned(SeriesCountBits) != int(roads.size())) return false;
        return (roads.empty() || ReadRoadSeries(bits, roads)) && !bits.Failed();
    }

    bool ReadRoadSeries(Bits& bits, const std::vector<Feature*>& roads) const {
        const int count = int(roads.size());
        // Ids are signed before WithLanes and unsigned since. The mask below leaves the same low
        // bits either way.
        const std::vector<int> ids = bits.Series(count, version_ < CellFormat::WithLanes),
                               oneWay = bits.Series(count, true), speeds = bits.Series(count),
                               lanes = bits.Series(count), raised = bits.Series(count);
        std::vector<Feature*> withStoreys;
        for (int i = 0; i < count; i++) {
            Feature& f = *roads[i];
            f.IdPoly = ids[i] & Feature::kNoId;
            // One signed value holds the direction: positive, negative, or zero for neither flag.
            // Both flags can't be set here, whereas ReadRoad reads a bit for each.
            f.SentidoDirecto = oneWay[i] > 0, f.SentidoInverso = oneWay[i] < 0;
            f.Speed = uint8_t(speeds[i] << DroppedSpeedBits(version_));
            f.NumCarriles = lanes[i] & kLaneCountMask;
            if (raised[i]) withStoreys.push_back(&f);
        }
        const int storeyCount = bits.Unsigned(SeriesCountBits);
        if (storeyCount != int(withStoreys.size())) return false;
        // With no storeys the three series below are absent, not empty.
        if (!storeyCount) return true;
        const std::vector<int> starts = bits.Series(storeyCount, true), ends = bits.Series(storeyCount, true),
                               tunnels = bits.Series(storeyCount);
        for (int i = 0; i < storeyCount; i++)
            withStoreys[i]->H1 = int8_t(starts[i]), withStoreys[i]->H2 = int8_t(ends[i]),
            withStoreys[i]->EsTunel = tunnels[i];
        return true;
    }

    // ---- Points

    bool ReadPoints(Bytes block, int count, bool packed) {
        int64_t used = 0;
        for (Feature& f : cell_.features) {
            // Features own consecutive runs of points: counts of 4, 3 and 2 start at 0, 4 and 7.
            // An empty feature is refused, since Finish needs a last point, and so is a total
            // above the announced count.
            f.firstPoint = int(used);
            used += f.NumPunts;
            if (!f.NumPunts || f.NumPunts > Feature::kMostPoints || used > std::min(count, kMostPoints))
                return false;
        }
        // The points present so far are the background's. They stay in front, and raw points are
        // written behind them.
        const size_t preset = cell_.points.size();
        cell_.points.resize(used);
        if (packed) return DescomprimePacketBits(Bits(block));
        ByteReader raw(block);
        for (GridPoint& p : std::span(cell_.points).subspan(preset)) {
            // Two 12-bit coordinates share three bytes, low bits first: 0x34, 0x12, 0xAB give x =
            // 0x234 and y = 0xAB1.
            const unsigned low = raw.U8(), middle = raw.U8(), high = raw.U8();
            p = {uint16_t(low | (middle & 0xF) << 8), uint16_t(middle >> 4 | high << 4)};
        }
        return raw.Ok();
    }

    // Position and delta widths live on from one feature to the next, so a feature may continue
    // from the last point of its predecessor without a start of its own.
    bool DescomprimePacketBits(Bits bits) {
        constexpr int kPending = -1, kGridMask = 0xFFF;
        const int full = cell_.bits;
        int x = 0, y = 0, widthX = kPending, widthY = kPending;
        // A width equal to the full one marks an absolute coordinate, any other a signed step:
        // from 100, a step of -7 gives 93. The mask wraps results into 12 bits, so 5 - 7 becomes
        // 4094.
        const auto next = [&](int from, int width) {
            return (width == full ? bits.Unsigned(full) : from + bits.Signed(width)) & kGridMask;
        };
        for (const Feature& f : std::span(cell_.features).subspan(first_)) {
            GridPoint *p = &cell_.points[f.firstPoint], *const end = p + f.NumPunts;
            if (version_ < CellFormat::WithPackedHeaders || bits.Flag()) {
                x = next(0, full), y = next(0, full);
                *p++ = {uint16_t(x), uint16_t(y)};
                widthX = kPending;
            }
            // Widths are stored only when a further point needs them. After a feature with a start
            // and no other point they stay pending, and the next feature that needs them reads
            // them.
            if (p < end && widthX == kPending) {
                widthX = bits.Unsigned(DeltaWidthBits), widthY = bits.Unsigned(DeltaWidthBits);
                if (widthX == 1 || widthY == 1 || std::max(widthX, widthY) > full) return false;
            }
            for (; p < end; p++) {
                x = next(x, widthX), y = next(y, widthY);
                *p = {uint16_t(x), uint16_t(y)};
            }
        }
        return !bits.Failed();
    }

    // Its box, and the same turning sense for all polygons.
    void Finish(Feature& f) {
        const std::span<GridPoint> shape(&cell_.points[f.firstPoint], f.NumPunts);
        // Starting from the last point includes the closing edge in the sum.
        GridPoint previous = shape.back();
        f.box = {previous.x, previous.y, previous.x, previous.y};
        int64_t area = 0;
        for (const GridPoint p : shape) {
            f.box = {std::min(f.box.minX, p.x), std::min(f.box.minY, p.y), std::max(f.box.maxX, p.x),
                     std::max(f.box.maxY, p.y)};
            // Adds up to twice the signed area. The square (0,0), (2,0), (2,2), (0,2) gives 8, and
            // the opposite order -8.
            area += (previous.x - p.x) * (previous.y + p.y);
            previous = p;
        }
        // Polygons of fewer than 4 points keep their order. A positive area is the sense wanted;
        // the others are turned round.
        if (!f.IsPolygon() || shape.size() < 4 || area > 0) return;
        std::ranges::reverse(shape);
        if (f.building < 0) return;
        const CellBuilding& building = cell_.buildings[f.building];
        // Texels and heights run parallel to the points, so they must be reversed with them to
        // stay on the same corners.
        std::ranges::reverse(std::span(cell_.texels).subspan(building.firstTexel, building.texelCount));
        if (building.firstHeight >= 0)
            std::ranges::reverse(std::span(cell_.heights).subspan(building.firstHeight, shape.size()));
    }

    // ---- Names, lanes and buildings

    bool Calcula_labelindex_9() {
        const std::string& names = cell_.names;
        // Negative until the first named feature, which takes the first name whatever its mode.
        // After that NextName moves on by the text, its terminator and one more byte: after a
        // 3-letter name at 0 comes offset 5. Other modes repeat the current name.
        int offset = -1;
        for (Feature& f : cell_.features) {
            if (f.LabelPos == Feature::Nameless) continue;
            if (offset < 0)
                offset = 0;
            else if (f.LabelPos == Feature::NextName)
                offset += int(std::strlen(names.c_str() + offset)) + 2;
            // Running out of names is no error: the remaining features just get no offset. It also
            // keeps strlen within the text.
            if (offset >= int(names.size())) break;
            f.nameOffset = offset;
        }
        return in_.Ok();
    }

    bool ReadLaneInfo(Bits bits) {
        const int featureCount = bits.Unsigned(SeriesCountBits), wordCount = bits.Unsigned(LaneWordCountBits);
        const std::vector<int> described = bits.Series(featureCount);
        cell_.laneWords.resize(wordCount);
        for (const BitField& field : kLaneWordFields) {
            const std::vector<int> values = bits.Series(wordCount);
            // Each series supplies one field of all the words, put together by OR. A 3 in the
            // field at bit 9 adds 3 << 9 = 1536.
            for (int i = 0; i < wordCount; i++) cell_.laneWords[i] |= uint16_t(field.With(values[i]));
        }
        int feature = 0, word = 0;
        for (Feature& f : cell_.features) {
            // Only features with lanes use up an entry of `described`. Those marked there take as
            // many consecutive words as they have lanes: with 2 and 3 lanes, the first words are 0
            // and 2.
            if (!f.NumCarriles || feature == featureCount || !described[feature++]) continue;
            f.firstLane = word;
            word += f.NumCarriles;
        }
        return word <= wordCount && !bits.Failed();
    }

    // The roof text, which stands last, tells whether the tiles of a raster map that cover roofs are stored:
    // so the block is tried without them, then with them. They are passed over.
    bool ReadBuildings() {
        // The block is cut out by its length first, so the reader stands behind it whichever
        // attempt succeeds.
        const Bytes block = in_.Bytes(in_.I32());
        return ReadBuildings(block, false) || ReadBuildings(block, true);
    }

    bool ReadBuildings(Bytes block, bool roofValues) {
        Bits bits(block);
        const int version = bits.Unsigned(BuildingVersionBits);
        if (version > WithPointHeights) return false;
        int uBits = 0, vBits = 0;
        if (version >= WithTextures) {
            uBits = bits.Unsigned(kTexelSizeBits), vBits = bits.Unsigned(kTexelSizeBits);
            bits.Unsigned(WordBits);  // the number of texels
            cell_.absoluteHeights = bits.Flag();
        }
        const bool roofTypes = version >= WithRoofType && bits.Flag();
        if (version >= WithPointHeights) bits.Unsigned(WordBits);
        // The second attempt must not add to what the first one left.
        cell_.buildings.clear(), cell_.texels.clear(), cell_.heights.clear();
        for (Feature& f : cell_.features) {
            f.building = bits.Flag() ? int(cell_.buildings.size()) : -1;
            if (f.building < 0) continue;
            CellBuilding& building = cell_.buildings.emplace_back();
            building.top = uint16_t(bits.Unsigned(WordBits));
            building.colour = uint16_t(bits.Unsigned(WordBits));
            if (version >= WithBase && bits.Flag()) building.base = uint16_t(bits.Unsigned(WordBits));
            if (version >= WithBase && bits.Flag()) building.landmark = uint16_t(bits.Unsigned(WordBits));
            if (roofTypes) building.roofType = uint8_t(bits.Unsigned(kRoofTypeBits));
            if (version >= WithTextures) building.texelCount = uint8_t(bits.Unsigned(kTexelCountBits));
            building.firstTexel = int(cell_.texels.size());
            for (int left = building.texelCount; left > 0 && !bits.Failed(); left--) {
                const int u = bits.Unsigned(uBits), v = bits.Unsigned(vBits);
                // Texels are stored as fractions of a power of two: 64 in 8 bits is 0.25. The
                // result stays below 1.
                cell_.texels.push_back({float(u) / float(1 << uBits), float(v) / float(1 << vBits)});
            }
            if (building.texelCount && roofValues && bits.Flag())
                for (int value = 0; value < 2; value++) bits.Unsigned(WordBits);
            if (version < WithPointHeights || !bits.Flag()) continue;
            building.firstHeight = int(cell_.heights.size());
            // There is a height for each point or each texel, whichever are more: 4 points with 5
            // texels have 5 heights.
            for (int left = std::max(f.NumPunts, uint16_t{building.texelCount}); left > 0 && !bits.Failed();
                 left--)
                cell_.heights.push_back(uint16_t(bits.Unsigned(WordBits)));
        }
        // Without roof values the reading must end in the last byte of the block: 81 bits need 11
        // bytes. A mismatch brings on the second attempt, which accepts bytes left over.
        return !bits.Failed() && (roofValues || size_t(bits.BitPos() + 7) / 8 == block.size());
    }

    bool ReadTexture() {
        const int kind = in_.U8();
        if (kind != BmpTexture && kind != VbmpTexture) return in_.Ok();
        // Taken through a copy of the reader, because the picture's length is known only after
        // decoding. The real reader then skips what was used.
        const Bytes rest = ByteReader(in_).Bytes(int64_t(in_.Left()));
        TFicheroZKVdatos file(TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, rest.data(), int(rest.size()));
        const auto picture = std::make_shared<TDibIG>();
        const bool withFileHeader = rest.size() > 1 && rest[0] == 'B' && rest[1] == 'M';
        DString ignored;
        if (!(kind == BmpTexture ? picture->Read_BMP_FicheroZKV(file, withFileHeader, ignored)
                                 : picture->Lee_VBMP(file, ignored)))
            return false;
        cell_.texture = picture;
        return in_.Skip(file.PosActual64());
    }

    TDibVect& cell_;
    ByteReader in_;
    const int version_;
    int first_ = 0;  // the first feature that isn't the background
};

}  // namespace

// Finds the cell's length from its framing alone, without unzipping. Gives 0 if the cell is
// unframed and -1 if the framing can't be used; an empty cell still counts its length byte.
int TDibVect::StoredSize(ByteReader start, const CellFormat& format) {
    if (format.mode == CellFormat::Unframed) return 0;
    const std::optional<Framing> framing = ReadFraming(start, format);
    return framing ? int(start.Position()) + framing->stored : -1;
}

bool TDibVect::Lee(ByteReader in, const CellFormat& format) {
    // Must precede the test below, which looks at the `bits` it sets. Widths of points are stored
    // in 4 bits, so 15 is the most they can express.
    SetBitsCodif(format.bits);
    if (format.version < CellFormat::Oldest || format.version > CellFormat::Newest || bits < 2 || bits > 15)
        return false;
    // Declared out here because the reader made from it below only refers to its bytes, and is
    // used until the end.
    std::string unzipped;
    if (format.mode == CellFormat::Unframed) {
        if (format.version >= CellFormat::WithBitHead && !in.U8()) return in.Ok();
    } else {
        const std::optional<Framing> framing = ReadFraming(in, format);
        // Bad framing is a failure, but an empty cell is a success with nothing to read.
        if (!framing || !framing->stored) return framing.has_value();
        const Bytes stored = in.Bytes(framing->stored);
        if (format.mode == CellFormat::Zipped && !Unzip(stored, framing->body, unzipped)) return false;
        in = format.mode == CellFormat::Zipped ? ByteReader(std::string_view(unzipped)) : ByteReader(stored);
    }
    return BodyReader(*this, in, format.version).Read();
}
