/*
 * Turns the finished tree of areas, with its streets and postcodes, into the bytes of an address
 * index. The areas are numbered first, and their positions in that list are the numbers that the
 * other tables use. Then the streets are packed into records and cut into groups, since the head,
 * written before them, needs their counts and size. The sections follow one another in a fixed
 * order, and the version asked for decides which are written and in what form. Whatever exceeds a
 * limit of the format throws, so no partial index is returned.
 */
#include "geocoding/builder/IndexCompiler.h"

#include "base/TCodePageHelper.h"
#include "base/threads/Parallel.h"
#include "files/Warning_VarnoGPS.h"
#include "geocoding/builder/SectionBytes.h"
#include "geocoding/index/AreaTable.h"
#include "geocoding/index/TernarySearchTree.h"

using namespace addressindex;

namespace {

constexpr size_t kLongestName = 63, kSpareNameBytes = 10, kStreetAlignment = 8, kPostcodeAlignment = 4;
constexpr size_t kUsualGroupSize = 262144;
constexpr double kGroupTolerance = 1.2;
constexpr int kExtendedAreasWarning = 26002;

// Never within a letter.
std::string_view Cut(std::string_view text, size_t most, int codepage) {
    // Example: with 63 bytes allowed, a letter of two bytes that begins at offset 62 would end at
    // 64, so 62 bytes are kept. The loop needs no test for the end, as the text is longer than
    // `most`.
    if (text.size() <= most) return text;
    for (size_t kept = 0;;) {
        const size_t letter = TCodePageHelper::CharacterBytes(&text[kept], int(text.size() - kept), codepage);
        if (kept + letter > most) return text.substr(0, kept);
        kept += letter;
    }
}

// With room for its zero.
size_t Padded(size_t length, size_t alignment) { return (length / alignment + 1) * alignment; }

// Sizes go through int, so the input must stay below 2 GB; Exporta sees to that for the streets.
std::string Compressed(std::string_view bytes) {
    int size;
    const FileBuffer stored = Enzipa_MEM_MEM(bytes.data(), int(bytes.size()), size);
    if (!stored) throw std::runtime_error("The address index could not be compressed");
    return {reinterpret_cast<const char*>(stored.get()), size_t(size)};
}

// Rounded outwards, as the reader will compute it.
void Quantise(float low, float high, float origin, float end, uint16_t& lowSteps, uint16_t& highSteps) {
    // With an origin of 0 and steps of 0.5, the edges 1.2 and 3.1 give 2 and 6 steps. The lower is
    // fine at 1.0, but 6 steps reach just 3.0, so the upper becomes 7. Bounds without width have a
    // step of 0, which may not divide.
    const float step = (end - origin) / kRectangleSteps;
    const auto steps = [&](float edge) {
        return step > 0 ? std::clamp(int((edge - origin) / step), 0, UINT16_MAX) : 0;
    };
    // At least 1 for the upper edge, so a filled rectangle at the origin differs from the zeros
    // that Guarda_Areas_v2 leaves for an area without extent.
    int from = steps(low), to = std::max(steps(high), 1);
    while (from > 0 && TAreaAdmin_CMP_v2::Edge(origin, step, from) > low) from--;
    while (to < UINT16_MAX && TAreaAdmin_CMP_v2::Edge(origin, step, to) < high) to++;
    lowSteps = uint16_t(from), highSteps = uint16_t(to);
}

// A piece that was given twice keeps its first numbers. No street can hold more than a few thousand.
void DistinctSegments(const TCalle_CRT& street, std::vector<TTramoCalle_v2>& distinct) {
    // One piece more than this can't fit a 16-bit length even in the oldest format: at 10 bytes a
    // piece, 6554 take 65540. Stopping there bounds the comparing of each piece with all before
    // it, and Exporta then refuses the street.
    const size_t tooMany = UINT16_MAX / TTramoCalle_v2::StoredSize(Oldest);
    distinct.clear();
    for (const TTramoCalle_v2& piece : street.segments) {
        const auto same = [&](const TTramoCalle_v2& known) {
            return known.segment == piece.segment && known.startNode == piece.startNode;
        };
        if (std::ranges::none_of(distinct, same)) distinct.push_back(piece);
        if (distinct.size() > tooMany) return;
    }
}

// Good for one index: Run adds to the members and finally moves the bytes out of them, so it can't
// be run twice.
class Compiler {
public:
    Compiler(const IndexInput& input, IndexFigures& figures) : in_(input), figures_(figures) {}
    std::string Run();

private:
    // `source` and `name` point into the tree, which may not change while the compiler works.
    struct Area {
        const TAreaAdmin_CRT* source;
        int parent, top;  // `top`: its country
        std::string_view name;
        TRectCoordf rect;
    };

    void ListAreas(const TAreaAdmin_CRT& area, int parent);
    void CheckAreaCount() const;
    void Rellena_Calles();
    void Exporta(const StreetName& name, const TCalle_CRT& street, const AreaPath& path);
    void GroupStreets();
    void WriteHead();
    void GuardaVectorStrings(const std::vector<std::string>& types);
    void Guarda_Areas_v1();
    void Guarda_Areas_v2();
    void Crea_IndexAreas();
    void Guarda_Zips();
    void WriteStreets();
    void EndPart(const char* name);

    const IndexInput& in_;
    IndexFigures& figures_;
    std::vector<Area> areas_;  // each before those below it
    SectionBytes streets_, out_;
    std::vector<TGrupoCalles> groups_;
    // Kept from one street to the next, so that its memory is reused.
    std::vector<TTramoCalle_v2> scratch_;
    int partStart_ = 0;
};

void Compiler::ListAreas(const TAreaAdmin_CRT& area, int parent) {
    const int number = int(areas_.size());
    // The root is number 0, so it and the countries below it are their own `top`, and deeper areas
    // take over that of their parent: with country 1, region 2 and town 3, the town gets 1 by way
    // of the region.
    areas_.push_back({&area, parent, parent > 0 ? areas_[parent].top : number,
                      Cut(area.name.View(), kLongestName, in_.codepage), area.rect});
    areas_[number].rect.Incrementa(area.streetExtent);
    for (const TAreaAdmin_CRT& child : area.children) ListAreas(child, number);
    // After the children, so that the rectangle passed up covers the whole branch. In the end that
    // of the root covers all areas and can serve as bounds. Areas are reached by number because
    // the list may move while it grows.
    if (parent >= 0) areas_[parent].rect.Incrementa(areas_[number].rect);
}

void Compiler::CheckAreaCount() const {
    if (std::ssize(areas_) >= (in_.version >= WithPostcodes ? kMostAreas : kExtendedAreas))
        throw std::runtime_error("Error Saving Geocode Areas. More areas than alloud");
    // From this count on, 16 bits no longer do for the parent's number, and Guarda_Areas_v2 puts
    // its upper bits into the flags.
    if (areas_.size() >= kExtendedAreas)
        Warning_VarnoGPS(kExtendedAreasWarning, DString("Using extended areas ") << areas_.size(), 1);
}

// ---- Streets

void Compiler::Exporta(const StreetName& name, const TCalle_CRT& street, const AreaPath& path) {
    std::vector<TTramoCalle_v2>& segments = scratch_;
    DistinctSegments(street, segments);
    const size_t segmentSize = TTramoCalle_v2::StoredSize(in_.version), start = streets_.bytes.size();
    // A record is the head, the pieces, and the name with zeros up to a multiple of 8: 9 letters
    // take 16 bytes, and 8 letters also 16, as the last zero needs room. The length is kept in 16
    // bits, hence the limit below.
    const size_t size =
        sizeof(StreetHead) + segments.size() * segmentSize + Padded(name.bare.size(), kStreetAlignment);
    if (size > UINT16_MAX) throw std::runtime_error("Too big street: " + name.bare);
    if (start + size > INT32_MAX) throw std::runtime_error("The streets of a map may not exceed 2 GB");
    streets_ << StreetHead{uint16_t(size), uint16_t(segments.size()), path, name.prefix, name.suffix};
    // Just the first bytes of each piece, as many as the version stores; newer versions take more
    // of the same struct.
    for (const TTramoCalle_v2& segment : segments)
        streets_.bytes.append(reinterpret_cast<const char*>(&segment), segmentSize);
    (streets_ << name.bare).bytes.resize(start + size);
    figures_.streets++;
}

void Compiler::Rellena_Calles() {
    // Begins behind the root, whose own streets are not written. Streets follow the order of the
    // areas, so those of a town lie together in the groups.
    for (int area = 1; area < std::ssize(areas_); area++) {
        const AreaPath path = PathOfArea(area, [&](int child) { return areas_[child].parent; });
        for (const auto& [name, street] : areas_[area].source->streets) Exporta(name, street, path);
    }
}

void Compiler::GroupStreets() {
    const std::string& data = streets_.bytes;
    // Example: 1000000 bytes plan 4 groups of 250000, with a target of 300000. A group closes
    // before the street that would bring it to the target, and the last planned one takes all that
    // is left.
    const size_t planned = data.size() / kUsualGroupSize + 1,
                 target = size_t(double(data.size() / planned) * kGroupTolerance);
    // There is one group even without streets; WriteStreets leaves its block empty.
    groups_.emplace_back();
    for (size_t offset = 0; offset < data.size();) {
        StreetHead head;
        // Copied, because a record may begin at an address that isn't aligned for the head.
        std::memcpy(&head, &data[offset], sizeof head);
        if (groups_.back().streets && groups_.back().size + head.length >= target && groups_.size() < planned)
            groups_.emplace_back();
        TGrupoCalles& group = groups_.back();
        // The first street gives the group its name, path and offset. The name lies behind the
        // pieces and is cut to leave room for its zero.
        if (!group.streets++) {
            const std::string_view name =
                &data[offset + sizeof head + head.segments * TTramoCalle_v2::StoredSize(in_.version)];
            name.copy(group.name.data(), group.name.size() - 1);
            group.path = head.path, group.offset = uint32_t(offset);
        }
        group.size += head.length;
        offset += head.length;
    }
}

void Compiler::WriteStreets() {
    std::vector<std::string> blocks(groups_.size());
    // Groups are independent and each fills its own block, so they can be compressed side by side.
    ParallelFor(groups_.size(), [&](size_t i) {
        if (groups_[i].size)
            blocks[i] =
                Compressed(std::string_view(streets_.bytes).substr(groups_[i].offset, groups_[i].size));
    });
    // Offsets count from the first block: stored sizes of 100, 80 and 120 give 0, 100 and 180. The
    // table goes out before the blocks, so all of them must be compressed by then.
    for (uint32_t i = 0, offset = 0; i < groups_.size(); offset += groups_[i++].storedSize)
        groups_[i].storedOffset = offset, groups_[i].storedSize = uint32_t(blocks[i].size());
    out_ << groups_;
    EndPart("StreetIndex");
    out_ << blocks;
    EndPart("Streets");
}

// ---- The other parts, in the order of the file

void Compiler::WriteHead() {
    constexpr uint8_t kReservedBytes = 4;
    out_ << in_.version;
    if (in_.version >= WithCompressionMode) out_ << kUsualCompression;
    // The sizes of the records stand in the head, followed by a count of reserved bytes and that
    // many zeros.
    out_ << uint32_t(sizeof(TTramoCalle_v2)) << uint32_t(sizeof(TGrupoCalles))
         << uint32_t(in_.version >= WithPostcodes ? sizeof(TAreaAdmin_CMP_v2) : sizeof(TAreaAdmin_CMP_v1))
         << kReservedBytes << std::string(kReservedBytes, '\0') << int32_t(in_.prefixes.size());
    if (in_.version >= WithSuffixes) out_ << int32_t(in_.suffixes.size());
    out_ << int32_t(areas_.size()) << int32_t(figures_.streets) << int32_t(groups_.size()) << streets_.Size();
}

void Compiler::GuardaVectorStrings(const std::vector<std::string>& types) {
    SectionBytes joined;
    for (const std::string& type : types) {
        // "Calle" and "Rua" take 10 bytes with their zeros. Older versions put a 16-bit length
        // before each, which makes 14; newer ones compress the 10 bytes and write the size before
        // and after.
        if (in_.version < WithCompressedTables) joined << uint16_t(type.size());
        joined << type << '\0';
    }
    if (in_.version >= WithCompressedTables) {
        out_ << joined.Size();
        joined.bytes = Compressed(joined.bytes);
        out_ << joined.Size();
    }
    out_ << joined.bytes;
}

void Compiler::Guarda_Areas_v1() {
    for (const Area& area : areas_) {
        // The record starts as zeros, so a name or code that is cut still ends in one. The root's
        // parent, -1, is stored as 65535.
        TAreaAdmin_CMP_v1 record{{},
                                 {},
                                 int16_t(area.source->level),
                                 uint16_t(area.parent),
                                 {area.rect.w, area.rect.s, area.rect.e, area.rect.n}};
        area.name.copy(record.name.data(), kLongestName);
        area.source->code.View().copy(record.code.data(), record.code.size() - 1);
        out_ << record;
    }
    EndPart("Data");
}

void Compiler::Guarda_Areas_v2() {
    using Record = TAreaAdmin_CMP_v2;
    // Each rectangle is stored in steps within these bounds, so the bounds themselves are written
    // in full, before the records.
    const TRectCoordf& bounds = areas_[0].rect;
    std::vector<Record> records;
    std::string names;
    for (const Area& area : areas_) {
        // The name is given by where it begins among the joined names, before they are compressed.
        Record record{uint32_t(names.size()), int8_t(area.source->level), 0, uint16_t(area.parent), {}};
        if (areas_.size() >= kExtendedAreas)
            record.flags = area.parent >> Record::kParentBitsShift & Record::kParentBitsMask;
        if (auto& [west, south, east, north] = record.rect; area.rect.Lleno()) {
            Quantise(area.rect.w, area.rect.e, bounds.w, bounds.e, west, east);
            Quantise(area.rect.s, area.rect.n, bounds.s, bounds.n, south, north);
        }
        records.push_back(record);
        names.append(area.name).push_back('\0');
    }
    names.append(kSpareNameBytes, '\0');
    figures_.namesSize = std::ssize(names);
    out_ << int32_t(names.size()) << bounds;
    if (in_.version >= WithCompressedTables) out_ << int32_t((names = Compressed(names)).size());
    EndPart("Areas");
    out_ << records;
    EndPart("Data");
    out_ << names;
    EndPart("Names");
}

void Compiler::Crea_IndexAreas() {
    TernarySearchTree tree(AreaIdx);
    for (int number = 0; number < std::ssize(areas_); number++) {
        const Area& area = areas_[number];
        if (area.name.empty()) continue;
        // Keys begin with the country and a separator that keeps regions apart from towns and
        // their parts. An area without a name gets no key, not even for its postcodes.
        const std::string head = Normalised(areas_[area.top].name, in_.codepage) +
                                 (area.source->level < CityLevel ? kRegionSeparator : kCitySeparator);
        if (in_.postcodesAsNames)
            for (const auto& [postcode, metres] : area.source->postcodes)
                tree.add(head, Normalised(postcode, in_.codepage), number);
        ForEachKey(KeyWords(Normalised(area.name, in_.codepage)),
                   [&](std::string_view words) { tree.add(head, words, number); });
    }
    // The tree is told where in the file it will stand, behind the 4 bytes that hold its end:
    // written at 1000, it starts at 1004, and with 500 bytes the number before it is 1504.
    const int start = out_.Size() + sizeof(int32_t);
    const std::string stored = tree.Serialize(start, in_.version >= WithPackedItems);
    out_ << int32_t(start + stored.size()) << stored;
    figures_.areaTreeSize = out_.Size() - partStart_;
    EndPart("IndexAreas");
}

void Compiler::Guarda_Zips() {
    std::vector<std::tuple<int, double, std::string_view>> postcodes;  // area, distance and text
    size_t width = kPostcodeAlignment;
    for (int area = 0; area < std::ssize(areas_); area++)
        for (const auto& [text, metres] : areas_[area].source->postcodes) {
            // Older versions store the area in 16 bits, so postcodes of areas beyond 65535 are
            // left out there.
            if (in_.version >= WithCompressedTables || area <= UINT16_MAX)
                postcodes.emplace_back(area, metres, text);
            width = std::max(width, Padded(text.size(), kPostcodeAlignment));
        }
    // By area, then by distance, so the nearest postcodes of an area come first.
    std::ranges::sort(postcodes);
    out_ << int32_t(postcodes.size()) << uint32_t(width);
    EndPart("Postcodes");

    std::string slots;
    SectionBytes areas;
    TEncoderPacketBits::TSerie series(int(postcodes.size()), AreaIdx.BitsSize, false);
    for (const auto& [area, metres, text] : postcodes) {
        // Slots of equal width, so a postcode is found by its number alone. A longest text of 8
        // letters makes them 12 bytes wide.
        slots.append(text).append(width - text.size(), '\0');
        areas << uint16_t(area);
        series << area;
    }
    const bool compressed = in_.version >= WithCompressedTables;
    if (compressed) out_ << int32_t((slots = Compressed(slots)).size());
    out_ << slots;
    EndPart("String");
    if (compressed) {
        TEncoderPacketBits bits;
        int size;
        const FileBuffer packed = (bits << series).EndDynamic(size);
        // The packed series replaces the 16-bit numbers, which would cut off those of extended
        // areas.
        areas.bytes.assign(packed.get(), packed.get() + size);
        out_ << size;
    }
    out_ << areas.bytes;
    EndPart("SeriePostcodeAreas");
}

void Compiler::EndPart(const char* name) {
    // To be called right behind each section, also an empty one: it counts from the end of the
    // section before, so a missed call would add two sections together.
    figures_.parts.push_back({name, out_.Size() - std::exchange(partStart_, out_.Size())});
}

std::string Compiler::Run() {
    ListAreas(in_.root, -1);
    CheckAreaCount();
    Rellena_Calles();
    GroupStreets();

    WriteHead();
    EndPart("Head");
    GuardaVectorStrings(in_.prefixes);
    EndPart("Prefixes");
    if (in_.version >= WithSuffixes) GuardaVectorStrings(in_.suffixes);
    EndPart("Suffixes");
    in_.version >= WithPostcodes ? Guarda_Areas_v2() : Guarda_Areas_v1();
    if (in_.version >= WithAreaTree) Crea_IndexAreas();
    if (in_.version >= WithPostcodes) {
        Guarda_Zips();
        // The letters go out with their closing zero, so 30 of them count as 31; without a
        // keyboard the count is 0.
        const std::vector<char16_t> letters(
            in_.keyboard.c_str(), in_.keyboard.c_str() + in_.keyboard.size() + !in_.keyboard.empty());
        out_ << int16_t(letters.size()) << letters;
        EndPart("Keyboard");
    }
    WriteStreets();

    figures_.size = out_.Size(), figures_.streetsSize = streets_.Size();
    figures_.areas = std::ssize(areas_), figures_.groups = std::ssize(groups_);
    figures_.tableSize = figures_.streetsSize + areas_.size() * sizeof(TAreaAdmin_CMP_v2) +
                         groups_.size() * sizeof(TGrupoCalles);
    return std::move(out_.bytes);
}

}  // namespace

std::string CompileIndex(const IndexInput& input, IndexFigures& figures) {
    // The figures are cleared first, since the compiler adds to them.
    return Compiler(input, figures = {}).Run();
}
