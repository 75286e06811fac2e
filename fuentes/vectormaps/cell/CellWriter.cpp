// A cell as bytes, in the versions from 10 on.
#include "drawing/bitmaps/TDibIG.h"
#include "files/codecs/PacketBits.h"
#include "files/io/TFicheroZKVdatos.h"
#include "vectormaps/cell/CellFields.h"

namespace {

using namespace cell;
using Feature = TPolilineaFast;

// Collects bits for one block. A value too wide for its field doesn't stop the writing: it sets
// `overflow`, which the caller tests before Take and answers in its own way, by an exception or,
// in GuardaSeriesBits, by giving up that form.
class Bits : public TEncoderPacketBits {
public:
    Bits() { InitDynamic(256); }

    void Unsigned(int64_t value, int width) {
        // The value is 64 bits wide so that a size is tested before it is cut. 300 in 8 bits
        // leaves 300 >> 8 = 1 and sets the flag; a negative value sets it too, since the shift
        // keeps its sign. With width 0 only the value 0 fits, and nothing is written.
        overflow |= value >> width != 0;
        if (width) CodificaBits2(int(value & ((1 << width) - 1)), width, false);
    }
    void Signed(int value, int width) {
        if (width) CodificaBits2(value, width, true);
    }
    // Hands the flag back, so that a caller can write a condition and branch on it in one
    // expression, as a reader would branch on the bit.
    bool Flag(bool value) { return Unsigned(value, 1), value; }
    // `value` may be a pointer to a member or a callable, because std::invoke takes both.
    template <class Items, class Value>
    void Series(const Items& items, int width, bool withSign, Value value) {
        TSerie series(int(std::size(items)), width, withSign);
        for (const auto& item : items) series << int(std::invoke(value, item));
        *this << series;
    }
    std::string Take() {
        int length = 0;
        const FileBuffer bytes = EndDynamic(length);
        return length ? std::string(reinterpret_cast<const char*>(bytes.get()), length) : std::string();
    }

    bool overflow = false;  // a value didn't fit its field
};

// Writes the value as it lies in memory, so the type of the argument decides the number of bytes.
// That is why callers cast sizes to int32_t first.
template <class T>
void Put(std::string& out, T value) {
    out.append(reinterpret_cast<const char*>(&value), sizeof value);
}

void PutBlock(std::string& out, const std::string& block) {
    Put(out, int32_t(block.size()));
    out += block;
}

std::string Zip(const std::string& bytes) {
    int length = 0;
    const FileBuffer packed = Enzipa_MEM_MEM(bytes.data(), int(bytes.size()), length);
    // Guarda catches this and turns it into its error text.
    if (!packed) throw std::runtime_error("zip error");
    return {reinterpret_cast<const char*>(packed.get()), size_t(length)};
}

// The number of points is asked before the kind: a feature of kind Polygon with a single point is
// written as a point.
int CodeOf(const Feature& f) { return f.IsPoint() ? PointCode : f.IsPolygon() ? PolygonCode : LineCode; }
bool HasStoreys(const Feature& f) { return f.H1 || f.H2 || f.EsTunel; }

// Features whose points follow each other as steps of the same widths.
struct Run {
    size_t first = 0, end = 0;
    int widthX = 0, widthY = 0, steps = 0;

    void Widen(GridPoint from, GridPoint to, int full) {
        // A width only grows, and stops at `full`. With 12 bits, a step that would need 13 gets
        // 12, and ComprimePacketBits then writes the coordinate itself instead of the difference.
        widthX = std::clamp(TEncoderPacketBits::CalcBitsDelta(to.x - from.x, true), widthX, full);
        widthY = std::clamp(TEncoderPacketBits::CalcBitsDelta(to.y - from.y, true), widthY, full);
        steps++;
    }
    // In bits: the steps, the first point in full, and the two width fields. With widths 5 and 6,
    // 10 steps and 12 full bits that is 110 + 24 + 2 * DeltaWidthBits. The flag before each
    // feature is left out, as it costs the same however the runs are cut.
    int Cost(int full) const { return (widthX + widthY) * steps + 2 * full + 2 * DeltaWidthBits; }
};

class BodyWriter {
public:
    BodyWriter(const TDibVect& cell, int version, const TDibVect::LayerTest& routes)
        : cell_(cell), version_(version), routes_(routes), features_(cell.features) {
        // Only the bit head has a place for the background's layer; in older versions the polygon
        // stays an ordinary feature.
        background_ = version >= CellFormat::WithBitHead && BackgroundLayer();
        if (background_) features_.erase(features_.begin());
        for (Feature& f : features_) {
            // Clears the low bits that the version doesn't store. With two dropped bits 23 becomes
            // 20, so WriteRoad compares speeds as the reader will know them.
            f.Speed = uint8_t(f.Speed >> DroppedSpeedBits(version) << DroppedSpeedBits(version));
            if (version < CellFormat::WithBuildings) f.SentidoInverso = false;
            // The raw headers of older versions have these fields for every feature; packed
            // headers have them for roads alone.
            if (IsRoad(f) || version < CellFormat::WithPackedHeaders) continue;
            f.SentidoDirecto = f.SentidoInverso = f.MarcaExtra = false;
            // Without a lane count, SaveLaneInfo passes over these features as well.
            f.Speed = f.NumCarriles = 0;
        }
    }

    std::string Write() const {
        // Asks the cell's own list and not features_, which is also empty when the background is
        // the only feature. That cell still needs its head.
        if (cell_.features.empty()) return std::string(1, '\0');
        return version_ >= CellFormat::WithBitHead ? GuardaDV14() : GuardaD();
    }

private:
    bool IsRoad(const Feature& f) const { return f.IsLine() && routes_(f.TipoCapa); }

    bool BackgroundLayer() const {
        // Must come before features[0] is read. A cell on a smaller grid keeps its background as a
        // normal polygon.
        if (cell_.features.empty() || cell_.gridMax != TDibVect::kHighestGrid) return false;
        const Feature& f = cell_.features[0];
        unsigned corners = 0;
        // Each point sets the bit whose number is its set of borders: south-west is 1 | 8 = 9,
        // north-east 2 | 4 = 6. A point inside sets bit 0. So four points give the expected mask
        // only if each lies on a different corner.
        for (const GridPoint p : cell_.Points(f)) corners |= 1u << cell_.GetContinuidadesPunto(p, 0);
        constexpr int kS = TDibVect::South, kN = TDibVect::North, kE = TDibVect::East, kW = TDibVect::West;
        return f.IsPolygon() && f.NumPunts == 4 && f.nameOffset < 0 && f.building < 0 &&
               corners == (1u << (kS | kW) | 1u << (kS | kE) | 1u << (kN | kW) | 1u << (kN | kE));
    }

    std::string Corners() const {
        std::string out;
        for (const double side : {cell_.rect.left, cell_.rect.bottom, cell_.rect.right, cell_.rect.top})
            Put(out, float(side));
        return out;
    }
    // One more zero follows the two that end the last name. No names give no bytes at all, not a
    // lone zero.
    std::string Names() const { return cell_.names.empty() ? "" : cell_.names + '\0'; }

    std::string GuardaD() const {
        const bool packedHeaders = version_ >= CellFormat::WithPackedHeaders;
        // The leading 1 tells this body from the single 0 that Write gives for an empty cell.
        std::string out = '\1' + Corners();
        if (version_ >= CellFormat::WithPackedPoints) out += '\1';
        Put(out, int32_t(cell_.points.size()));
        // Unpacked points take three bytes for two coordinates of 12 bits: x = 0xABC and y = 0x123
        // become BC, 3A, 12.
        if (version_ >= CellFormat::WithPackedPoints)
            PutBlock(out, ComprimePacketBits());
        else
            for (const GridPoint p : cell_.points)
                out += {char(p.x), char(p.x >> 8 | p.y << 4), char(p.y >> 4)};
        Put(out, int32_t(features_.size()));
        if (packedHeaders)
            PutBlock(out, GuardaPolyHdrPackBits());
        else
            for (const Feature& f : features_) Put(out, RawHeader(f));
        const std::string names = Names();
        // The length before zipping, with the extra zero. It is written even when it is 0, and
        // then no block follows in the packed versions.
        Put(out, int32_t(names.size()));
        if (!packedHeaders) out += names;
        if (packedHeaders && !names.empty()) PutBlock(out, Zip(names));
        Put(out, int32_t{0});  // labels
        const bool buildings = version_ >= CellFormat::WithBuildings && !cell_.buildings.empty();
        // A texture is stored only along with buildings.
        const bool textured = buildings && cell_.texture;
        out += char((buildings ? HasBuildings : 0) | (textured ? HasTexture : 0));
        if (buildings) PutBlock(out, Buildings());
        return textured ? out + Texture() : out;
    }

    std::string GuardaDV14() const {
        Bits head;
        // After a background, a second flag tells whether other features follow. If none do, the
        // head ends with the layer and there are no sections.
        if (head.Flag(background_)) {
            head.Flag(!features_.empty());
            head.Unsigned(cell_.features[0].TipoCapa, kLayerBits);
        }
        // Sections also writes to `head`, so it has to run before the overflow test and before
        // Take.
        const std::string sections = features_.empty() ? "" : Sections(head);
        if (head.overflow) throw std::runtime_error("TDibVect Head overflow ");
        const std::string headBytes = head.Take();
        return char(headBytes.size()) + headBytes + Corners() + sections;
    }

    std::string Sections(Bits& head) const {
        // The blocks are made first because the head, which precedes them in the file, holds their
        // lengths.
        const std::string points = ComprimePacketBits(), names = Names(),
                          zippedNames = names.empty() ? "" : Zip(names);
        const std::string lanes =
            version_ >= CellFormat::WithLanes && !cell_.laneWords.empty() ? SaveLaneInfo() : "";
        std::string headers = GuardaPolyHdrPackBits();
        // Two forms of the same headers, of which the shorter is stored; at equal length the
        // packed one stays. The first bit of each, false or true, tells which it is.
        if (std::string series = GuardaSeriesBits(); !series.empty() && series.size() < headers.size())
            headers.swap(series);

        head.Flag(true);  // packed points
        // The counts of points and features include the background, although its points and header
        // are not in the blocks.
        head.Unsigned(std::ssize(cell_.points), PointCountBits(version_));
        head.Unsigned(std::ssize(points), PointLengthBits(version_));
        head.Unsigned(std::ssize(cell_.features), kFeatureCountBits);
        head.Unsigned(std::ssize(headers), kHeaderLengthBits);
        head.Unsigned(std::ssize(names), BlockLengthBits);
        if (!names.empty()) head.Unsigned(std::ssize(zippedNames), BlockLengthBits);
        head.Flag(!lanes.empty());
        head.Flag(!cell_.buildings.empty());
        head.Flag(false);  // reserved
        // Buildings and the texture get no length here: the buildings bring their own, and the
        // texture runs to the end of the body.
        const bool textured = head.Flag(!cell_.buildings.empty() && cell_.texture);
        head.Flag(false);  // no roof text
        if (!lanes.empty()) head.Unsigned(std::ssize(lanes), BlockLengthBits);

        // The blocks carry no marks between them, so their order has to match that of the lengths
        // in the head.
        std::string out = points + headers + zippedNames + lanes;
        if (!cell_.buildings.empty()) PutBlock(out, Buildings());
        return textured ? out + Texture() : out;
    }

    // ---- Points

    std::vector<Run> ChooseRuns() const {
        // Goes through the features once and joins each to the last run if that makes the sum
        // smaller. Two features of 10 steps with widths 4 and 4 cost 80 + 24 bits each plus their
        // width fields. Joined by a short step they cost 21 * 8 + 24 = 192, which wins; a joining
        // step of 9 and 9 bits would make it 21 * 18 + 24 = 402.
        const int full = cell_.bits;
        std::vector<Run> runs;
        for (size_t i = 0; i < features_.size(); i++) {
            const std::span<const GridPoint> shape = cell_.Points(features_[i]);
            Run own{i, i + 1};
            for (size_t k = 1; k < shape.size(); k++) own.Widen(shape[k - 1], shape[k], full);
            // Older versions have no flag that says whether a run goes on, so there each feature
            // is a run of its own.
            if (!runs.empty() && version_ >= CellFormat::WithPackedHeaders) {
                const Run& head = runs.back();
                Run merged{head.first, i + 1, std::max(head.widthX, own.widthX),
                           std::max(head.widthY, own.widthY), head.steps + own.steps};
                // The way from the last point of the previous feature to the first of this one is
                // a step too, and may widen the run. Both features need at least one point.
                merged.Widen(cell_.Points(features_[i - 1]).back(), shape[0], full);
                if (merged.Cost(full) < head.Cost(full) + own.Cost(full)) {
                    runs.back() = merged;
                    continue;
                }
            }
            runs.push_back(own);
        }
        return runs;
    }

    std::string ComprimePacketBits() const {
        Bits bits;
        const int full = cell_.bits;
        const auto step = [&](int from, int to, int width) {
            // Full width means the coordinate itself, a smaller one the signed difference. The
            // same rule holds for x and y separately.
            width == full ? bits.Unsigned(to, full) : bits.Signed(to - from, width);
        };
        for (const Run& run : ChooseRuns()) {
            const int start = features_[run.first].firstPoint;
            for (size_t i = run.first; i < run.end; i++) {
                const Feature& f = features_[i];
                // True starts a new run, false goes on with the widths of the last one.
                if (version_ >= CellFormat::WithPackedHeaders) bits.Flag(i == run.first);
                for (int k = f.firstPoint; k < f.firstPoint + f.NumPunts; k++) {
                    // The widths stand between the first and the second point of the run. If its
                    // first feature is a single point, they come inside the next feature, after
                    // that one's flag; a run of one point has none.
                    if (k == start + 1)
                        bits.Unsigned(run.widthX, DeltaWidthBits), bits.Unsigned(run.widthY, DeltaWidthBits);
                    // The previous point may belong to the feature before, so the features of a
                    // run must lie one after another in `points`. The max only keeps the index
                    // valid at the very first point, where `from` isn't used.
                    const GridPoint from = cell_.points[std::max(k - 1, 0)], to = cell_.points[k];
                    step(from.x, to.x, k == start ? full : run.widthX);
                    step(from.y, to.y, k == start ? full : run.widthY);
                }
            }
        }
        if (bits.overflow) throw std::runtime_error("Error creating PacketBits");
        return bits.Take();
    }

    // ---- Headers

    static uint64_t RawHeader(const Feature& f) {
        return kRawLayer.With(f.TipoCapa) | kRawPoints.With(f.NumPunts) | kRawOneWay.With(f.SentidoDirecto) |
               kRawKind.With(f.Tipo) | RawNameMode.With(f.LabelPos) | RawMark.With(f.MarcaExtra) |
               RawId.With(f.IdPoly) | RawSpeed.With(f.Speed) | RawLanes.With(f.NumCarriles);
    }

    std::string GuardaPolyHdrPackBits() const {
        Bits bits;
        // Marks this form; GuardaSeriesBits begins with true.
        if (version_ >= CellFormat::WithBitHead) bits.Flag(false);
        const Feature* previous = nullptr;
        int lastId = 0;
        for (const Feature& f : features_) {
            // The layer and its route flag are written only where the layer changes, so features
            // sorted by layer take less room.
            if (bits.Flag(!previous || previous->TipoCapa != f.TipoCapa)) {
                bits.Unsigned(f.TipoCapa, kLayerBits);
                bits.Flag(routes_(f.TipoCapa));
            }
            bits.Unsigned(CodeOf(f), KindBits);
            if (!f.IsPoint()) bits.CodificaShort4o20(f.NumPunts);
            bits.Unsigned(f.LabelPos, NameModeBits);
            if (IsRoad(f)) {
                // Ids are written relative to the last road's id, starting from 0. Features that
                // are no roads leave lastId alone.
                bits.Codifica2o24dif(f.IdPoly, std::exchange(lastId, f.IdPoly));
                WriteRoad(bits, previous, f);
            }
            previous = &f;
        }
        return bits.Take();
    }

    void WriteRoad(Bits& bits, const Feature* previous, const Feature& f) const {
        const auto traits = [](const Feature& of) {
            return std::tuple(of.SentidoDirecto, of.SentidoInverso, of.MarcaExtra, of.Speed, of.NumCarriles);
        };
        const bool bothWays = version_ >= CellFormat::WithBuildings;
        // `previous` is the feature before, road or not. One that is no road had its traits
        // cleared by the constructor, so a road without any traits counts as equal to it.
        if (!bits.Flag(previous && traits(*previous) == traits(f))) {
            bits.Flag(f.SentidoDirecto);
            bits.Flag(f.MarcaExtra);
            bits.Flag(false);  // reserved
            // Both flags come before both values. A speed equal to the previous one and a lane
            // count of 0 are told by their flag alone.
            const bool sameSpeed = bits.Flag(previous && previous->Speed == f.Speed),
                       lanes = bits.Flag(f.NumCarriles);
            if (!sameSpeed) bits.Unsigned(f.Speed >> DroppedSpeedBits(version_), SpeedBits(version_));
            if (lanes) bits.Unsigned(f.NumCarriles, LaneCountBits);
            if (bothWays) bits.Flag(f.SentidoInverso);
        }
        // Storeys are not among the traits that are compared, so they are written even for a road
        // that repeats the previous one.
        if (!bothWays || !bits.Flag(HasStoreys(f))) return;
        bits.Signed(f.H1, StoreyBits);
        bits.Signed(f.H2, StoreyBits);
        bits.Flag(f.EsTunel);
    }

    // Empty: this form can't hold them.
    std::string GuardaSeriesBits() const {
        constexpr int kPointCountBits = 20;
        std::vector<Feature> roads, raised;
        // The road series hold only roads, and the storey series only those roads whose HasStoreys
        // flag is set, each in the order of the features.
        std::ranges::copy_if(features_, std::back_inserter(roads),
                             [&](const Feature& f) { return IsRoad(f); });
        std::ranges::copy_if(roads, std::back_inserter(raised), HasStoreys);
        Bits bits;
        bits.Flag(true);
        bits.Series(features_, kLayerBits, false, &Feature::TipoCapa);
        bits.Series(features_, 1, false, [&](const Feature& f) { return routes_(f.TipoCapa); });
        bits.Series(features_, KindBits, false, CodeOf);
        bits.Series(features_, kPointCountBits, false, &Feature::NumPunts);
        bits.Series(features_, NameModeBits, false, &Feature::LabelPos);
        bits.Unsigned(std::ssize(roads), SeriesCountBits);
        if (!roads.empty()) {
            const bool signedIds = version_ < CellFormat::WithLanes;
            bits.Series(roads, IdBits, signedIds, [&](const Feature& f) {
                // Before WithLanes the series of ids is signed, so an id with its top bit set is
                // lowered by 1 << IdBits. The highest id thus becomes -1.
                return f.IdPoly - (signedIds && f.IdPoly >> (IdBits - 1) ? 1 << IdBits : 0);
            });
            // OneWay gives -1, 0 or 1, which two signed bits hold.
            bits.Series(roads, 2, true, &Feature::OneWay);
            bits.Series(roads, SpeedBits(version_), false,
                        [&](const Feature& f) { return f.Speed >> DroppedSpeedBits(version_); });
            bits.Series(roads, LaneCountBits, false, &Feature::NumCarriles);
            bits.Series(roads, 1, false, HasStoreys);
            bits.Unsigned(std::ssize(raised), SeriesCountBits);
        }
        if (!raised.empty()) {
            bits.Series(raised, StoreyBits, true, &Feature::H1);
            bits.Series(raised, StoreyBits, true, &Feature::H2);
            bits.Series(raised, 1, false, &Feature::EsTunel);
        }
        // With too many roads for the count field the result is empty, and Sections keeps the
        // packed headers.
        return bits.overflow ? "" : bits.Take();
    }

    // ---- Lanes and buildings

    std::string SaveLaneInfo() const {
        std::vector<int> described, words;
        for (const Feature& f : features_) {
            // One entry for each feature with lanes, telling whether it has words. Roads with 2
            // described lanes, 3 undescribed ones and none give {1, 0} and two words.
            if (f.NumCarriles) described.push_back(f.firstLane >= 0);
            for (int lane = 0; f.firstLane >= 0 && lane < f.NumCarriles; lane++)
                words.push_back(cell_.laneWords[f.firstLane + lane]);
        }
        if (words.empty()) return "";
        Bits bits;
        bits.Unsigned(std::ssize(described), SeriesCountBits);
        bits.Unsigned(std::ssize(words), LaneWordCountBits);
        if (bits.overflow) throw std::runtime_error("TDibVect Head Lane Info Error");
        bits.Series(described, 1, false, std::identity());
        // One series for each field over all the words, not one word after another.
        for (const BitField& field : kLaneWordFields)
            bits.Series(words, field.width, false, [&](int word) { return field.Of(word); });
        return bits.Take();
    }

    std::string Buildings() const {
        // A side of 256 gives 8 bits. A side that is no power of two gives 0, and then `texel`
        // writes nothing for it.
        const auto log2Of = [](int side) {
            return std::has_single_bit(unsigned(side)) ? std::bit_width(unsigned(side)) - 1 : 0;
        };
        const int uBits = cell_.texture ? log2Of(cell_.texture->Width()) : 0,
                  vBits = cell_.texture ? log2Of(std::abs(cell_.texture->Height())) : 0;
        const bool sloping = std::ranges::any_of(cell_.buildings, &CellBuilding::roofType);
        // Each version includes the fields of the lower ones, so the richest content decides: a
        // single list of corner heights brings in the texture and roof fields too.
        const int version = !cell_.heights.empty() ? WithPointHeights
                            : sloping              ? WithRoofType
                            : cell_.texture        ? WithTextures
                                                   : WithBase;
        Bits bits;
        bits.Unsigned(version, BuildingVersionBits);
        if (version >= WithTextures) {
            bits.Unsigned(uBits, kTexelSizeBits), bits.Unsigned(vBits, kTexelSizeBits);
            bits.Unsigned(std::ssize(cell_.texels), WordBits);
            bits.Flag(cell_.absoluteHeights);
        }
        if (version >= WithRoofType) bits.Flag(true);
        if (version >= WithPointHeights) bits.Unsigned(std::ssize(cell_.heights), WordBits);
        const auto texel = [&](float share, int width) {
            // Turns a fraction into a texel number: on 8 bits 0.5 becomes 128, and 1.0, which
            // would be 256, is held at 255.
            bits.Unsigned(std::clamp(int(share * float(1 << width)), 0, (1 << width) - 1), width);
        };
        // Runs over the cell's own features, so a background that features_ lacks still gets its
        // false flag here.
        for (const Feature& f : cell_.features) {
            if (!bits.Flag(f.building >= 0)) continue;
            const CellBuilding& building = cell_.buildings[f.building];
            bits.Unsigned(building.top, WordBits);
            bits.Unsigned(building.colour, WordBits);
            if (bits.Flag(building.base)) bits.Unsigned(building.base, WordBits);
            if (bits.Flag(building.landmark)) bits.Unsigned(building.landmark, WordBits);
            if (version >= WithRoofType) bits.Unsigned(building.roofType, kRoofTypeBits);
            if (version >= WithTextures) bits.Unsigned(building.texelCount, kTexelCountBits);
            for (int i = 0; i < building.texelCount; i++) {
                const vector2Df& place = cell_.texels[building.firstTexel + i];
                texel(place.x, uBits), texel(place.y, vBits);
            }
            if (version < WithPointHeights || !bits.Flag(building.firstHeight >= 0)) continue;
            // As many heights as there are points or texels, whichever is more: 4 points with 5
            // texels take 5 heights.
            for (int i = 0; i < std::max(f.NumPunts, uint16_t{building.texelCount}); i++)
                bits.Unsigned(cell_.heights[building.firstHeight + i], WordBits);
        }
        if (bits.overflow) throw std::runtime_error("TDibVect Head overflow ");
        return bits.Take();
    }

    std::string Texture() const {
        TFicheroZKVdatos file(TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary);
        int size = 0;
        const bool written = cell_.texture->Save_BMP_FicheroZKV(file, true);
        const FileBuffer bytes = file.Cierra_Retornando_Ptr(size);
        if (!written || !bytes) throw std::runtime_error("Error creating the texture");
        // A type byte and then the image without a length, which works only because it is the last
        // thing in the body.
        return char(BmpTexture) + std::string(reinterpret_cast<const char*>(bytes.get()), size);
    }

    // The cell and the layer test are held by reference and must outlive the writer.
    const TDibVect& cell_;
    const int version_;
    const TDibVect::LayerTest& routes_;
    std::vector<Feature> features_;  // without the background, and as they will be read back
    bool background_ = false;
};

std::string Framed(const std::string& body, const CellFormat& format) {
    const bool zipped = format.mode == CellFormat::Zipped,
               bitHead = format.version >= CellFormat::WithBitHead;
    // Without framing, a leading 1 tells a filled cell from the 0 that Guarda writes for an empty
    // one.
    if (format.mode == CellFormat::Unframed) return bitHead ? '\1' + body : body;
    const std::string stored = zipped ? Zip(body) : body;
    std::string framing;
    Bits bits;
    const auto putLength = [&](const std::string& of) {
        const int length = int(DisguisedLength(std::ssize(of)));
        // Signed doesn't notice a value that is too wide, so the lowest number the field can hold
        // is tested here.
        if (bitHead && length < -(1 << (kFramingBits - 1)))
            throw std::runtime_error("TDibVect Head overflow ");
        bitHead ? bits.Signed(length, kFramingBits) : Put(framing, length);
    };
    putLength(stored);
    // The stored length comes first, then the length after unzipping, which only zipped cells
    // have.
    if (zipped) putLength(body);
    if (bitHead) {
        framing = bits.Take();
        // One byte with the number of framing bytes goes in front of them.
        framing.insert(0, 1, char(framing.size()));
    }
    return framing + stored;
}

// Whether the bytes give the features again. Polygons may come back the other way round.
bool ReadsBack(const TDibVect& cell, const std::string& bytes, const CellFormat& format) {
    TDibVect read;
    // Compares layers, numbers of points and name offsets, and the points themselves for all but
    // polygons. Speeds and directions are left out, since the writer drops some of them on
    // purpose.
    return read.Lee(ByteReader(std::string_view(bytes)), format) &&
           std::ranges::equal(cell.features, read.features, [&](const Feature& a, const Feature& b) {
               return a.TipoCapa == b.TipoCapa && a.NumPunts == b.NumPunts && a.nameOffset == b.nameOffset &&
                      (a.IsPolygon() || std::ranges::equal(cell.Points(a), read.Points(b)));
           });
}

}  // namespace

bool TDibVect::Guarda(std::string& out, const CellFormat& format, const LayerTest& routes,
                      DString& error) const {
    // An empty cell in these versions is one zero byte, with no framing around it.
    if (features.empty() && format.version >= CellFormat::WithBitHead) return out += '\0', true;
    try {
        // The bytes are built and read back aside, so `out` gets nothing when either step fails.
        const std::string bytes = Framed(BodyWriter(*this, format.version, routes).Write(), format);
        if (!ReadsBack(*this, bytes, format)) throw std::runtime_error("Error verifying PacketBits");
        out += bytes;
        return true;
    } catch (const std::runtime_error& reason) {
        error = reason.what();
        return false;
    }
}
