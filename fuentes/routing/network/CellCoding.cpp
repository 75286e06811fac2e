/*
 * Turns one cell of a road network into its stored bytes and back, in one of two layouts: series
 * of packed bits, or a zipped image of fixed records. EncodeCell puts the nodes on a grid over the
 * cell's rectangle, writes the layout that the format asks for, appends the signposts and fills in
 * the header. DecodeCell goes the same way back from that header and checks the references between
 * entries, links and nodes at the end. The packed series carry no names or positions, so writer
 * and reader must keep the same order and the same conditions. Nodes with only near neighbours and
 * no forbidden turns take a compact form in both layouts.
 */
#include "routing/network/CellCoding.h"

#include "files/codecs/DeflateLimit.h"
#include "files/codecs/PacketBits.h"
#include "mapimport/TMapStats.h"
#include "routing/network/TRedMapa.h"

namespace {

using Cell = TDataCeldaNodos;
using Column = std::vector<int>;

constexpr double kUnitsPerDegree = 5965232.355555556;
// These widths are part of the stored format. They also limit a cell: 14 bits hold at most 16383
// nodes and as many links, 3 bits at most 7 entries at a node.
constexpr int kGridBits = 14, kExtraBits = 8, kCountBits = 14, kTmcCountBits = 8, kIdBits = 32;
constexpr int kEntryCountBits = 3, kDifferenceBits = 18, kLinkIndexBits = 12;
// Just within what a signed number of 18 bits can hold, which ends at 131071.
constexpr int kFarthestCompactNeighbour = 131000;
constexpr int kOldEntryBytes = 16, kLargestBlock = 1 << 24;
constexpr int kUtf8 = 65001;
enum TextMethod : uint8_t { RawTexts, ZippedTexts };

// Between the places of nodes and their values on the grid of their cell.
class TCoordsTransform14 {
public:
    // Values run from 1 at the low edge to top_ at the high one, hence top_ - 1 steps between
    // them. The fine grid has 256 times as many values for the same rectangle.
    TCoordsTransform14(const IndexBox& rect, bool fine)
        : low_(Units(rect.minX), Units(rect.minY)),
          top_(fine ? kTopValue << kExtraBits : kTopValue),
          step_((vector2D(Units(rect.maxX), Units(rect.maxY)) - low_) / (top_ - 1)) {}

    static bool NeedsExtraBits(const IndexBox& rect) {
        // The longer side decides for both axes. Only the writer asks this; the reader goes by
        // whether extra bits were stored.
        constexpr double kWidestPlainDegrees = 10000 / 111319.49079327357;
        return std::max(rect.maxX - rect.minX, rect.maxY - rect.minY) >= kWidestPlainDegrees;
    }
    static double Units(double degrees) { return std::trunc(degrees * kUnitsPerDegree); }

    TPointIG Place(int x, int y) const {
        return {TruncInt(std::round(low_.x + (x - 1) * step_.x)),
                TruncInt(std::round(low_.y + (y - 1) * step_.y))};
    }
    // Rounds to the nearest step, so a place moves by up to half of one. With a step of 10, an
    // offset of 57 gives value 7, which Place() turns into 60. Places outside the rectangle land
    // on its edge.
    TPointIG Value(TPointIG place) const {
        return {OnAxis(place.x - low_.x, step_.x), OnAxis(place.y - low_.y, step_.y)};
    }

private:
    static constexpr int kTopValue = 16382;

    int OnAxis(double offset, double step) const {
        // A rectangle without extent has a step of 0; every place then gets value 1 instead of a
        // division by zero.
        return step > 0 ? int(std::clamp<double>(std::round(offset / step) + 1, 1, top_)) : 1;
    }

    // The order of these members matters, as step_ is computed from low_ and top_.
    vector2D low_;
    int top_;
    vector2D step_;
};

// The places of a cell's nodes as they are stored.
struct Grid {
    Column x, y, extraX, extraY;  // the last two may be empty

    Grid() = default;
    explicit Grid(const Cell& cell) {
        const bool fine = TCoordsTransform14::NeedsExtraBits(cell.rect);
        const TCoordsTransform14 transform(cell.rect, fine);
        for (const TPointIG place : cell.places) {
            const TPointIG value = transform.Value(place);
            // A fine value is split into its upper 14 bits and a signed low byte. 1000 becomes 3
            // and -24; Fill() reads -24 as 232 and gets 3 * 256 + 232 = 1000 again.
            x.push_back(fine ? value.x >> kExtraBits : value.x);
            y.push_back(fine ? value.y >> kExtraBits : value.y);
            if (fine) extraX.push_back(int8_t(value.x)), extraY.push_back(int8_t(value.y));
        }
    }

    void Fill(Cell& cell) const {
        // Needs cell.rect to be set already, and the extra columns to be either empty or as long
        // as x.
        const bool fine = !extraX.empty();
        const TCoordsTransform14 transform(cell.rect, fine);
        const auto value = [&](const Column& main, const Column& extra, size_t i) {
            const int plain = main[i] & ((1 << kGridBits) - 1);
            return fine ? plain << kExtraBits | uint8_t(extra[i]) : plain;
        };
        cell.places.resize(x.size());
        for (size_t i = 0; i < x.size(); i++)
            cell.places[i] = transform.Place(value(x, extraX, i), value(y, extraY, i));
    }
};

// The compact form has no room for the border flag or for turns, and only 18 bits for the
// neighbour, given relative to the node's own number. A node without entries is compact. Sizes and
// records are both derived from this answer, so a change here changes the stored bytes.
bool IsCompact(const Cell& cell, int i) {
    return std::ranges::all_of(cell.Entries(i), [&](const TVecinoCarrEx& entry) {
        return !entry.otherMap && entry.turns == entry.kAllTurns &&
               std::abs(entry.node - cell.firstNode - i) <= kFarthestCompactNeighbour;
    });
}

// ---- Bit-packed series

// The columns of the links, in their stored order. The speed comes before them.
struct LinkColumn {
    const char* name;
    int bits;
    int (*get)(const TUnion2&);
    void (*set)(TUnion2&, int);  // null: only old versions have it, as zeros
};

// The order and widths of the rows are the format: a row moved or inserted shifts everything
// stored after it. SerieTruck has no setter, so it is written as zeros and skipped on reading, and
// only before fine speeds.
constexpr LinkColumn kLinkColumns[] = {
    {"SerieCat", 3, [](auto& l) -> int { return l.category; }, [](auto& l, int v) { l.category = v; }},
    {"SerieLevelUp", 1, [](auto& l) -> int { return l.levelUp; }, [](auto& l, int v) { l.levelUp = v; }},
    {"SerieIdTramo", 24, [](auto& l) -> int { return l.segment; }, [](auto& l, int v) { l.segment = v; }},
    {"SerieDist", 16, [](auto& l) -> int { return l.mantissa; }, [](auto& l, int v) { l.mantissa = v; }},
    {"SerieEDist", 2, [](auto& l) -> int { return l.exponent; }, [](auto& l, int v) { l.exponent = v; }},
    {"SerieTruck", 1, [](auto&) { return 0; }, nullptr},
    {"SeriePeaje", 1, [](auto& l) -> int { return l.toll; }, [](auto& l, int v) { l.toll = v; }},
    {"SeriePj", 2, [](auto& l) -> int { return l.pj; }, [](auto& l, int v) { l.pj = v; }},
    {"SerieCatCapa", 2, [](auto& l) -> int { return l.layerCategory; },
     [](auto& l, int v) { l.layerCategory = v; }},
    {"SerieIdTMC", 8, [](auto& l) -> int { return l.tmc; }, [](auto& l, int v) { l.tmc = v; }}};

class SeriesWriter {
public:
    // `stats` may be null; an empty function then stands in for it and Series() reports nothing.
    explicit SeriesWriter(TMapStats* stats) : stats_(stats ? stats->ForSeries() : FuncStats()) {
        constexpr int kUsualBytes = 64000;
        out_.InitDynamic(kUsualBytes);
    }

    void Field(int value, int bits) { out_.CodificaBits2(value, bits, false); }
    void Series(const char* name, const Column& values, int bits, bool withSign = false) {
        TEncoderPacketBits::TSerie series(int(values.size()), bits, withSign);
        if (name && stats_) series.SetStats(stats_, name);
        for (const int value : values) series << value;
        out_ << series;
    }
    // Ends the stream, so it has to be the last call.
    std::string Bytes() {
        int size = 0;
        const FileBuffer bytes = out_.EndDynamic(size);
        return {reinterpret_cast<const char*>(bytes.get()), size_t(size)};
    }

private:
    TEncoderPacketBits out_;
    FuncStats stats_;
};

Column ReadSeries(TDecoderPacketBits& in, size_t count, bool withSign = false) {
    // The caller has to know the count and the sign from what was read before; the width isn't
    // asked for here.
    TDecoderPacketBits::TSerieRead series{int(count), withSign, {}};
    in >> series;
    return std::move(series.values);
}

// Collects all columns in one pass and then writes them one after another. Links and permissions
// cover every entry, the differences only compact nodes, and the last three columns only the
// others.
void PackEntries(const Cell& cell, const Column& compact, SeriesWriter& out) {
    Column differences, links, allowed, nodes, otherMaps, turns;
    for (int i = 0; i < cell.NodeCount(); i++) {
        const auto entries = cell.Entries(i);
        for (const TVecinoCarrEx& entry : entries) {
            links.push_back(entry.link), allowed.push_back(entry.allowed);
            if (compact[i]) {
                // Relative to the node's own number: with firstNode 5000, node 3 and a neighbour
                // 5010 this is 7.
                differences.push_back(entry.node - cell.firstNode - i);
                continue;
            }
            nodes.push_back(entry.node), otherMaps.push_back(entry.otherMap);
            // An entry has no bit for the turn from itself, so a node with 3 entries writes 6
            // bits. A bit only tells forbidden from everything else.
            for (int k = 0; k < std::ssize(entries); k++)
                if (&entries[k] != &entry) turns.push_back(entry.TurnFrom(k) != TURN_Forbidden);
        }
    }
    out.Series("SerieDifNodo", differences, kDifferenceBits, true);
    out.Series("SerieIdTramoL", links, kLinkIndexBits);
    out.Series("SerieSentidoOk", allowed, 1);
    out.Series("SerieNodo", nodes, kIdBits);
    out.Series("SerieIdMapEx", otherMaps, 1);
    out.Series("SeriePermisos1", turns, 1);
}

bool UnpackEntries(TDecoderPacketBits& in, const Column& counts, const Column& compact, Cell& cell) {
    // The first pass finds the lengths of the series, which can't be read without them. Each
    // number pushed to firstEntry is the end of a node's entries and so the start of the next
    // one's: counts 2, 3, 0 push 2, 5, 5.
    size_t compactEntries = 0, fullEntries = 0, turnCount = 0;
    for (size_t i = 0; i < counts.size(); i++) {
        const int n = counts[i];
        if (n < 0 || n > kMostEntries) return false;
        (compact[i] ? compactEntries : fullEntries) += n;
        if (!compact[i]) turnCount += n * (n - 1);
        cell.firstEntry.push_back(uint32_t(compactEntries + fullEntries));
    }
    cell.entries.resize(compactEntries + fullEntries);
    const Column differences = ReadSeries(in, compactEntries, true);
    const Column links = ReadSeries(in, cell.entries.size()), allowed = ReadSeries(in, cell.entries.size());
    const Column nodes = ReadSeries(in, fullEntries), otherMaps = ReadSeries(in, fullEntries);
    const Column turns = ReadSeries(in, turnCount);
    // Each series has its own cursor, because they advance at different rates: `any` with every
    // entry, `near` and `full` with those of their kind, `turn` with each stored turn.
    size_t any = 0, near = 0, full = 0, turn = 0;
    for (int i = 0; i < std::ssize(counts); i++)
        for (int j = 0; j < counts[i]; j++, any++) {
            TVecinoCarrEx& entry = cell.entries[any];
            // Checked before the number is narrowed to 16 bits. Whether such a link exists is left
            // to IsSound(), as the links are read after the entries.
            if (unsigned(links[any]) >= Cell::kMostLinks) return false;
            entry.link = uint16_t(links[any]), entry.allowed = allowed[any] != 0;
            if (compact[i]) {
                // Summed in 64 bits and then limited, so that a damaged difference can't overflow;
                // a result outside the network is refused by IsSound().
                entry.node = SaturateInt(int64_t{cell.firstNode} + i + differences[near++]);
                continue;
            }
            entry.node = nodes[full], entry.otherMap = otherMaps[full++] != 0;
            // `k != j` stands first so that the cursor doesn't move for the entry itself, which
            // has no stored bit.
            for (int k = 0; k < counts[i]; k++)
                if (k != j && !turns[turn++]) entry.SetTurnFrom(k, TURN_Forbidden);
        }
    return true;
}

void PackLinks(const Cell& cell, bool fineSpeeds, SeriesWriter& out) {
    constexpr int kSpeedBits = 5;
    Column values(cell.links.size());
    out.Field(int(values.size()), kCountBits);
    // Without fine speeds half the value is stored, in one bit less: 13 is written as 6 and read
    // as 12. The lower limit of 1 keeps a slow link from being stored with speed 0.
    std::ranges::transform(cell.links, values.begin(),
                           [&](const TUnion2& link) { return std::max(link.speed >> !fineSpeeds, 1); });
    out.Series("SerieSpeed", values, kSpeedBits - !fineSpeeds);
    for (const LinkColumn& column : kLinkColumns) {
        if (!column.set && fineSpeeds) continue;
        std::ranges::transform(cell.links, values.begin(), column.get);
        out.Series(column.name, values, column.bits);
    }
}

void UnpackLinks(TDecoderPacketBits& in, bool fineSpeeds, Cell& cell) {
    cell.links.resize(in.DecodificaBits(kCountBits, false));
    const Column speeds = ReadSeries(in, cell.links.size());
    for (size_t i = 0; i < speeds.size(); i++) cell.links[i].speed = unsigned(speeds[i]) << !fineSpeeds;
    for (const LinkColumn& column : kLinkColumns) {
        if (!column.set && fineSpeeds) continue;
        // A column without a setter is still read, since the next one begins only behind it.
        const Column values = ReadSeries(in, cell.links.size());
        for (size_t i = 0; column.set && i < values.size(); i++) column.set(cell.links[i], values[i]);
    }
}

std::string GuardaPacketBits1(const Cell& cell, const Grid& grid, int version, TMapStats* stats) {
    Column counts, compact;
    for (int i = 0; i < cell.NodeCount(); i++)
        counts.push_back(int(cell.EntryCount(i))), compact.push_back(IsCompact(cell, i));
    SeriesWriter out(stats);
    out.Field(cell.NodeCount(), kCountBits);
    out.Series(nullptr, counts, kEntryCountBits);
    out.Series(nullptr, compact, 1);
    out.Series(nullptr, grid.x, kGridBits);
    out.Series(nullptr, grid.y, kGridBits);
    // This bit tells the reader whether the two extra series follow. The count of TMC codes serves
    // the same end below: at 0 no series is written.
    out.Field(!grid.extraX.empty(), 1);
    if (!grid.extraX.empty()) {
        out.Series("SerieExtraX", grid.extraX, kExtraBits, true);
        out.Series("SerieExtraY", grid.extraY, kExtraBits, true);
    }
    PackEntries(cell, compact, out);
    PackLinks(cell, version >= TRedMapa::WithFineSpeeds, out);
    out.Field(int(cell.tmc.size()), kTmcCountBits);
    if (!cell.tmc.empty()) out.Series("SerieTMC", cell.tmc, kIdBits);
    return out.Bytes();
}

bool LeePacketBits1(std::span<const uint8_t> bytes, int version, Cell& cell) {
    TDecoderPacketBits in(bytes.data(), int(bytes.size()));
    const size_t n = in.DecodificaBits(kCountBits, false);
    const Column counts = ReadSeries(in, n), compact = ReadSeries(in, n);
    Grid grid;
    grid.x = ReadSeries(in, n), grid.y = ReadSeries(in, n);
    if (in.DecodificaBits(1, false))
        grid.extraX = ReadSeries(in, n, true), grid.extraY = ReadSeries(in, n, true);
    // Uses cell.rect, which DecodeCell sets before it calls this.
    grid.Fill(cell);
    if (!UnpackEntries(in, counts, compact, cell)) return false;
    UnpackLinks(in, version >= TRedMapa::WithFineSpeeds, cell);
    if (const int codes = in.DecodificaBits(kTmcCountBits, false)) cell.tmc = ReadSeries(in, codes);
    // Reading beyond the end is noticed only here. Until then the numbers may be meaningless,
    // which is why UnpackEntries checks counts and links for itself.
    return !in.Failed();
}

// ---- The image of the records

struct TNodoMapa2 {
    // The bit fields of these records are the stored bytes themselves, so their order and widths
    // can't change without making old data unreadable. This one fills 32 bits.
    uint32_t x : 14, y : 14, entries : 3, compact : 1;
};

struct CompactEntry {
    int32_t difference : 18;
    uint32_t link : 12, allowed : 1, unused : 1 = 0;
};

struct TVecinoCarrOld {
    // This record repeats the length, speed, category and toll of its link. There is no flag for a
    // permitted entry: a speed of 0 means that it isn't allowed.
    int32_t node;
    uint32_t link;
    float metres;
    uint32_t speed : 5, category : 3, turns : 16, otherMap : 4, toll : 1, unused : 3 = 0;
};

struct OldLinkStart {
    // One byte that takes the place of the first byte of a stored TUnion2.
    uint8_t halfSpeed : 4, category : 3, levelUp : 1;
};

template <class T>
void Append(std::string& out, const T& record) {
    // Copies the bytes as they lie in memory, so it suits only plain records without pointers.
    out.append(reinterpret_cast<const char*>(&record), sizeof record);
}

template <class T>
T Take(ByteReader& in) {
    T record{};
    in.Copy(&record, sizeof record);
    return record;
}

std::string Zip(std::string_view bytes) {
    int size = 0;
    const FileBuffer zipped = Enzipa_MEM_MEM(bytes.data(), int(bytes.size()), size);
    if (!zipped) throw std::bad_alloc();
    return {reinterpret_cast<const char*>(zipped.get()), size_t(size)};
}

bool Unzip(std::span<const uint8_t> zipped, int size, std::string& bytes) {
    // The announced size comes from the data, so it is tested before memory is taken for it.
    // Afterwards the unzipped bytes must fill it exactly.
    if (size > kLargestBlock || !CanUnzipTo(std::ssize(zipped), size)) return false;
    bytes.resize(size);
    return Desenzipa_MEM_MEM(zipped.data(), int(zipped.size()), bytes.data(), size) &&
           size == std::ssize(bytes);
}

void AppendNodeImage(const Cell& cell, const Grid& grid, int i, std::string& out) {
    const bool compact = IsCompact(cell, i);
    Append(out, TNodoMapa2{uint32_t(grid.x[i]), uint32_t(grid.y[i]), uint32_t(cell.EntryCount(i)), compact});
    for (const TVecinoCarrEx& entry : cell.Entries(i)) {
        const TUnion2& link = cell.links[entry.link];
        if (compact)
            Append(out, CompactEntry{entry.node - cell.firstNode - i, entry.link, entry.allowed});
        else
            Append(out, TVecinoCarrOld{entry.node, entry.link, float(link.Metres()),
                                       entry.allowed ? std::max<uint32_t>(link.speed, 1) : 0, link.category,
                                       entry.turns, entry.otherMap, link.toll});
    }
}

std::string WriteImage(const Cell& cell, const Grid& grid, TCeldaNodosV9& head) {
    std::string block;
    for (int i = 0; i < cell.NodeCount(); i++) AppendNodeImage(cell, grid, i, block);
    // The block holds the nodes, then links, extra bits and TMC codes. The header's offsets count
    // within the block before it is zipped.
    head.linkOffset = int(block.size());
    for (TUnion2 link : cell.links) {
        const OldLinkStart start{uint8_t(std::max(link.speed / 2, 1)), uint8_t(link.category),
                                 uint8_t(link.levelUp)};
        link.levelUp = true;
        Append(block, link);
        // The link's first byte gives way to halved speed, category and level, so ReadImage has to
        // set these three again. Speed 13 is stored as 6 and comes back as 12.
        block[block.size() - sizeof link] = std::bit_cast<char>(start);
    }
    // 0 can mean "none", because extra bits exist only where node records lie in front of them.
    head.extraOffset = grid.extraX.empty() ? 0 : int(block.size());
    for (size_t i = 0; i < grid.extraX.size(); i++) block += {char(grid.extraX[i]), char(grid.extraY[i])};
    head.tmcOffset = int(block.size());
    for (const int code : cell.tmc) Append(block, code);
    head.blockSize = int(block.size());
    return Zip(block);
}

TVecinoCarrEx ConvierteVecinoCarr(const TVecinoCarrOld& old) {
    // Only the entry's own data is taken over; length, category and toll come from the link that
    // it points to.
    return {old.node, uint16_t(old.link), old.speed != 0, old.otherMap != 0, uint16_t(old.turns)};
}

TVecinoCarrEx TakeEntry(ByteReader& in, bool compact, int node, int version) {
    // The record's flag selects the compact form in every version; the version only decides
    // between the two full ones.
    if (!compact)
        return version < TRedMapa::AlwaysPacked ? ConvierteVecinoCarr(Take<TVecinoCarrOld>(in))
                                                : Take<TVecinoCarrEx>(in);
    const auto entry = Take<CompactEntry>(in);
    return {node + entry.difference, uint16_t(entry.link), uint16_t(entry.allowed)};
}

bool ReadImage(const TCeldaNodosV9& head, std::span<const uint8_t> zipped, int version, Cell& cell) {
    std::string block;
    if (!Unzip(zipped, head.blockSize, block)) return false;
    ByteReader in{std::string_view(block)};
    Grid grid;
    // The reader's state is part of the condition, so a header that promises more nodes than the
    // block holds ends the loop early.
    for (int node = head.firstNode; node <= head.lastNode && in.Ok(); node++) {
        const auto record = Take<TNodoMapa2>(in);
        grid.x.push_back(record.x), grid.y.push_back(record.y);
        for (int i = 0; i < record.entries; i++)
            cell.entries.push_back(TakeEntry(in, record.compact, node, version));
        cell.firstEntry.push_back(uint32_t(cell.entries.size()));
    }
    // The room for all links is checked in advance, because the loop looks into the block
    // directly.
    if (!in.Seek(head.linkOffset) || !in.Fits(head.linkCount, sizeof(TUnion2))) return false;
    for (int i = 0; i < head.linkCount; i++) {
        // Looks at the first byte without moving on, then takes the whole record from the same
        // position.
        const auto start = std::bit_cast<OldLinkStart>(block[in.Position()]);
        TUnion2& link = cell.links.emplace_back(Take<TUnion2>(in));
        link.speed = start.halfSpeed * 2, link.category = start.category, link.levelUp = start.levelUp;
    }
    // Here x and y alternate, unlike in the packed series. They come in unsigned, which does no
    // harm, as Fill() looks only at the low byte.
    if (head.extraOffset > 0 && in.Seek(head.extraOffset))
        for (size_t i = 0; i < grid.x.size(); i++)
            grid.extraX.push_back(in.U8()), grid.extraY.push_back(in.U8());
    if (head.tmcCount && in.Seek(head.tmcOffset))
        for (int i = 0; i < head.tmcCount; i++) cell.tmc.push_back(in.I32());
    grid.Fill(cell);
    return in.Ok();
}

// ---- Signposts

struct SignpostKey {
    // Arrival and departure have 3 bits each, as wide as the count of a node's entries.
    uint32_t node : 16, arrival : 3, departure : 3, unused : 10 = 0;
};

void GuardaAdvMan(const Cell& cell, const NodeCellFormat& format, TCeldaNodosV9& head, std::string& out) {
    std::string texts;
    for (const Cell::Signpost& signpost : cell.signposts) {
        // The keys go straight to the output, while the texts are gathered to be zipped together.
        // Keys and texts are matched by order alone.
        Append(out, SignpostKey{signpost.node, signpost.arrival, signpost.departure});
        DString text = signpost.text;
        if (format.codepage) text.ChangeCodepage(format.codepage);
        texts.append(text.View()) += '\0';
    }
    std::string area = texts;
    if (format.version >= TRedMapa::AlwaysPacked) {
        const std::string zipped = Zip(texts);
        // Zipping has to earn back the two bytes for the unzipped size: 100 bytes zipped to 98
        // stay raw. The byte for the method is spent either way.
        const bool shorter = zipped.size() + sizeof(uint16_t) < texts.size();
        area.assign(1, shorter ? ZippedTexts : RawTexts);
        if (shorter) Append(area, uint16_t(texts.size()));
        area += shorter ? zipped : texts;
    }
    // Both sizes are stored in 16 bits, so the limit has to be tested before they are narrowed. It
    // applies to the unzipped texts even where the zipped ones would fit.
    if (std::max(texts.size(), area.size()) > UINT16_MAX)
        throw std::runtime_error("Error guardando signpost. Superan el tamaño esperado");
    head.signpostCount = uint16_t(cell.signposts.size()), head.signpostSize = uint16_t(area.size());
    out += area;
}

bool LeeAdvMan(const TCeldaNodosV9& head, ByteReader& in, const NodeCellFormat& format, Cell& cell) {
    constexpr char kOldSeparator = '\xAC';
    // The two blocks lie one behind the other, so the keys must be taken first.
    ByteReader keys = in.Block(head.signpostCount * sizeof(SignpostKey)), area = in.Block(head.signpostSize);
    // Before AlwaysPacked there is no byte for the method, and reading one would swallow the first
    // letter.
    const int method = format.version >= TRedMapa::AlwaysPacked ? area.U8() : +RawTexts;
    std::string bytes;
    if (method == RawTexts) bytes = area.Text(area.Left());
    if (method == ZippedTexts)
        if (const int size = area.U16(); !Unzip(area.Bytes(area.Left()), size, bytes)) return false;
    // In UTF-8 this byte can be part of a longer character, so it is replaced only in texts of
    // another codepage.
    if (format.codepage && format.codepage != kUtf8) std::ranges::replace(bytes, kOldSeparator, '@');
    ByteReader texts{std::string_view(bytes)};
    while (!keys.AtEnd()) {
        const auto key = Take<SignpostKey>(keys);
        const std::string_view stored = texts.ZeroEndedText();
        DString text(stored.data(), int(stored.size()), format.codepage);
        // In memory all texts have the codepage that a new DString has, whatever the map was
        // stored in.
        text.ChangeCodepage(DString().GetCodepage());
        cell.signposts.push_back({key.node, key.arrival, key.departure, text});
    }
    return in.Ok();
}

// Runs last because it needs entries and links together. The node number of an entry to another
// map isn't tested, as it doesn't count the nodes of this one.
bool IsSound(const Cell& cell, const TCeldaNodosV9& head, int nodeCount) {
    return cell.NodeCount() == head.lastNode - head.firstNode + 1 &&
           std::ranges::all_of(cell.entries, [&](const TVecinoCarrEx& entry) {
               return entry.link < cell.links.size() &&
                      (entry.otherMap || (entry.node >= 0 && entry.node < nodeCount));
           });
}

// The nearest float that leaves the value inside.
[[gnu::noinline]] double Outward(double limit, int value, float direction) {
    // Turning a double into a float may round inwards: near 100 degrees neighbouring floats are
    // about 45 units apart. The loop then moves outwards until the value is covered.
    float edge = float(direction < 0 ? std::min(limit, value / kUnitsPerDegree)
                                     : std::max(limit, value / kUnitsPerDegree));
    while ((TCoordsTransform14::Units(edge) - value) * direction < 0)
        edge = std::nextafter(edge, direction * HUGE_VALF);
    return edge;
}

}  // namespace

int NodeCellFormat::Get_sizeof_celda() const {
    // Older headers end where tmcOffset begins, so the members from there on must stay at the end.
    return version >= TRedMapa::WithSignposts ? sizeof(TCeldaNodosV9) : offsetof(TCeldaNodosV9, tmcOffset);
}

long long TCeldaNodosV9::StoredBytes() const {
    // Without signposts signpostSize isn't counted. The product is taken in 64 bits.
    return packedSize + (signpostCount ? signpostCount * int64_t{sizeof(SignpostKey)} + signpostSize : 0);
}

int NodeRecordBytes(const Cell& cell, int bytesOfFullEntry) {
    size_t bytes = cell.places.size() * sizeof(TNodoMapa2);
    // Each node costs 4 bytes and each compact entry 4 more, so a node with 3 compact entries
    // takes 16.
    for (int i = 0; i < cell.NodeCount(); i++)
        bytes += cell.EntryCount(i) * (IsCompact(cell, i) ? sizeof(CompactEntry) : bytesOfFullEntry);
    return int(bytes);
}

IndexBox RectAround(std::span<const TPointIG> places, IndexBox least) {
    // Without places there is no smallest or largest one to ask for.
    if (places.empty()) return least;
    const auto [west, east] = std::ranges::minmax(places | std::views::transform(&TPointIG::x));
    const auto [south, north] = std::ranges::minmax(places | std::views::transform(&TPointIG::y));
    return {Outward(least.minX, west, -1), Outward(least.minY, south, -1), Outward(least.maxX, east, 1),
            Outward(least.maxY, north, 1)};
}

bool DecodeCell(const TCeldaNodosV9& head, ByteReader bytes, const NodeCellFormat& format, Cell& cell) {
    // Both layouts need the rectangle and the first node's number to work out places and
    // neighbours, so these are set first.
    cell.rect = head.Rect();
    cell.firstNode = head.firstNode;
    const std::span<const uint8_t> packed = bytes.Bytes(head.packedSize);
    // The steps stop at the first failure and may leave the cell half filled, so it is of use only
    // after true. LeeAdvMan reads on from where the packed bytes ended.
    return bytes.Ok() &&
           (format.bitPacked ? LeePacketBits1(packed, format.version, cell)
                             : ReadImage(head, packed, format.version, cell)) &&
           (!head.signpostCount || LeeAdvMan(head, bytes, format, cell)) &&
           IsSound(cell, head, format.nodeCount);
}

std::string EncodeCell(const Cell& cell, const NodeCellFormat& format, TCeldaNodosV9& head,
                       TMapStats* stats) {
    static_assert(sizeof(TVecinoCarrOld) == kOldEntryBytes && sizeof(TVecinoCarrEx) == 8 &&
                  sizeof(TUnion2) == 8);
    // The grid is laid over cell.rect, but the header keeps that as floats and the reader starts
    // from those. A rectangle that no float can express would shift the places; the edges that
    // RectAround() computes are floats already.
    const Grid grid(cell);
    head = {float(cell.rect.minX), float(cell.rect.minY), float(cell.rect.maxX), float(cell.rect.maxY)};
    // An empty cell gets a lastNode one below firstNode, which IsSound() counts as 0 nodes.
    head.firstNode = cell.firstNode, head.lastNode = cell.firstNode + cell.NodeCount() - 1;
    head.linkCount = int(cell.links.size()), head.tmcCount = uint16_t(cell.tmc.size());
    // The size of the unpacked records. WriteImage replaces it with the true length of its block,
    // while in the bit-packed layout it stays.
    head.blockSize = NodeRecordBytes(cell) + int(2 * grid.extraX.size() + std::span(cell.links).size_bytes() +
                                                 std::span(cell.tmc).size_bytes());
    std::string bytes = format.bitPacked ? GuardaPacketBits1(cell, grid, format.version, stats)
                                         : WriteImage(cell, grid, head);
    // Taken before the signposts are appended, because DecodeCell finds them right behind this
    // many bytes.
    head.packedSize = int(bytes.size());
    if (format.version >= TRedMapa::WithSignposts && !cell.signposts.empty())
        GuardaAdvMan(cell, format, head, bytes);
    return bytes;
}
