/*
 * Finds the parts of a stored address index and decodes its tables on demand. The constructor
 * walks the bytes once from the front, since the place of each part follows from the sizes of
 * those before it, and keeps positions, counts and the heads of the street groups. Areas,
 * Postcodes and Types later set a cursor on such a position and hold their result until Clear.
 * GroupsOf narrows an area down to a run of groups and LoadCache inflates one of them. GroupsOf
 * has to come first, as it fills the list of first areas that LoadCache reads.
 */
#include "geocoding/index/IndexTables.h"

#include "files/codecs/PacketBits.h"

using namespace addressindex;

namespace {
constexpr size_t kCachedStreetBytes = 8 << 20;
constexpr int kReservedBytes = 4;
}  // namespace

// ---- Where the parts lie

IndexTables::IndexTables(IndexBytes stored) : bytes(std::move(stored)) {
    IndexCursor in(bytes, bytes.Begin());
    ReadHead(in);
    const int groupCount = in.Count();
    in.Count();  // the size of all streets
    typesAt_ = in.position;
    ReadTypes(in, prefixCount_, true);
    if (version >= WithSuffixes) ReadTypes(in, suffixCount_, true);
    LocateAreas(in);
    if (version >= WithPostcodes) {
        LocatePostcodes(in);
        // A 16-bit count stands before the letters; what follows the first zero among them is
        // padding.
        const std::vector<char16_t> letters = in.Records<char16_t>(in.Read<uint16_t>());
        keyboard.assign(letters.begin(), std::ranges::find(letters, 0));
    }
    groups_ = in.Records<TGrupoCalles>(groupCount);
    streetsAt_ = in.position;
    // Offsets of groups count from streetsAt_, so dropping the empty ones moves nothing. Group
    // numbers elsewhere are indices into this shortened list.
    std::erase_if(groups_, [](const TGrupoCalles& group) { return group.EsNulo() || !group.size; });
    bytes.ClearCache();
}

void IndexTables::ReadHead(IndexCursor& in) {
    version = in.Read<int32_t>();
    if (version < Oldest || version > Newest)
        throw Damage("err2 " + std::to_string(version) + ',' + std::to_string(Newest));
    if (version >= WithCompressionMode) in.Read<int32_t>();  // all modes are the same
    in.Read<uint32_t>();                                     // the size of a segment follows from the version
    // The records are copied from the file byte by byte, so a stored size other than that of the
    // struct would shift each field behind it.
    Require(in.Read<uint32_t>() == sizeof(TGrupoCalles), "err3");
    Require(in.Read<uint32_t>() ==
                (version >= WithPostcodes ? sizeof(TAreaAdmin_CMP_v2) : sizeof(TAreaAdmin_CMP_v1)),
            "size of an area");
    Require(in.Read<uint8_t>() == kReservedBytes, "err5");
    in.Skip(kReservedBytes);
    prefixCount_ = in.Count();
    if (version >= WithSuffixes) suffixCount_ = in.Count();
    areaCount = in.Count();
    streetCount = in.Count();
}

void IndexTables::LocateAreas(IndexCursor& in) {
    if (version >= WithPostcodes) {
        // Both sizes are equal until the version with compressed tables, which stores a second one
        // for the packed names.
        storedNamesSize_ = namesSize_ = in.Count();
        bounds_ = in.Read<TRectCoordf>();
    }
    if (version >= WithCompressedTables) storedNamesSize_ = in.Count();
    areasAt_ = in.position;
    in.Skip(areaCount * (version >= WithPostcodes ? sizeof(TAreaAdmin_CMP_v2) : sizeof(TAreaAdmin_CMP_v1)));
    in.Skip(storedNamesSize_);
    if (version < WithAreaTree) return;
    // The end is a position in the file, not a length. The tree begins right behind it with the
    // position of its root, which is stepped over before the rest.
    const int end = in.Count();
    areaTree = in.position;
    in.Skip(sizeof(int32_t));
    in.Skip(end - in.position);
}

void IndexTables::LocatePostcodes(IndexCursor& in) {
    postcodeCount_ = in.Count();
    postcodeWidth_ = in.Count();
    Require(postcodeWidth_ || !postcodeCount_, "postcodes");
    postcodesAt_ = in.position;
    // Uncompressed, each postcode takes its slot and a 16-bit area: 100 of them with a width of 8
    // fill 1000 bytes. Later versions store two packed blocks, each behind its own size.
    if (version < WithCompressedTables) return in.Skip(postcodeCount_ * (postcodeWidth_ + 2LL));
    in.Skip(in.Count());
    in.Skip(in.Count());
}

// ---- The tables

std::vector<std::string> IndexTables::ReadTypes(IndexCursor& in, int count, bool skip) const {
    std::vector<std::string> types;
    // The old texts have no common size in front, so even a caller that wants to skip them has to
    // read one after the other.
    if (version < WithCompressedTables) {
        while (count--) types.push_back(in.Text());
        return types;
    }
    const int size = in.Count(), storedSize = in.Count();
    if (skip) return in.Skip(storedSize), types;
    const std::string joined = in.Inflated(storedSize, size);
    // The inflated block holds the texts with a zero behind each. The start moves on by a text's
    // length and one: "Rua" at 0 puts the next at 4.
    for (size_t start = 0; start < joined.size() && std::ssize(types) < count;
         start += types.back().size() + 1)
        types.emplace_back(&joined[start]);
    return types;
}

auto IndexTables::Types() -> const StreetTypes& {
    if (types_) return *types_;
    IndexCursor in(bytes, typesAt_);
    StreetTypes types{ReadTypes(in, prefixCount_, false), {}};
    if (version >= WithSuffixes) types.suffixes = ReadTypes(in, suffixCount_, false);
    return types_.emplace(std::move(types));
}

AreaTable& IndexTables::Areas() {
    if (areas_) return *areas_;
    IndexCursor in(bytes, areasAt_);
    if (version < WithPostcodes) return areas_.emplace(in.Records<TAreaAdmin_CMP_v1>(areaCount));
    const auto records = in.Records<TAreaAdmin_CMP_v2>(areaCount);
    // The names follow the records directly, so the cursor is already in place once these are
    // read.
    return areas_.emplace(
        records,
        version >= WithCompressedTables ? in.Inflated(storedNamesSize_, namesSize_) : in.Bytes(namesSize_),
        bounds_);
}

const PostcodeTable& IndexTables::Postcodes() {
    if (postcodes_) return *postcodes_;
    if (!postcodeCount_) return postcodes_.emplace();
    IndexCursor in(bytes, postcodesAt_);
    const long long size = 1LL * postcodeCount_ * postcodeWidth_;
    const bool compressed = version >= WithCompressedTables;
    // The stored size is read as an argument, before Inflated takes its bytes from the position
    // behind it.
    std::string slots = compressed ? in.Inflated(in.Count(), size) : in.Bytes(size);
    TDecoderPacketBits::TSerieRead areas{postcodeCount_, false, {}};
    if (compressed) {
        const std::string series = in.Bytes(in.Count());
        Require(!(TDecoderPacketBits(series.data(), int(series.size())) >> areas).Failed(), "postcodes");
    } else {
        for (const uint16_t area : in.Records<uint16_t>(postcodeCount_)) areas.values.push_back(area);
    }
    // A postcode must not lead to an area outside the table, so its number is checked before the
    // table is kept.
    for (const int area : areas.values) Require(area >= 0 && area < areaCount, "area of a postcode");
    return postcodes_.emplace(std::move(slots), postcodeWidth_, std::move(areas.values));
}

StreetGroup::Range IndexTables::GroupsOf(int area) {
    // Each group's first area is looked up once, with that of the group before as a starting
    // point. The search below needs them in ascending order.
    while (firstAreas_.size() < groups_.size())
        firstAreas_.push_back(
            Areas().AreaOf(groups_[firstAreas_.size()].path, firstAreas_.empty() ? 0 : firstAreas_.back()));
    const auto beginning = std::ranges::equal_range(firstAreas_, area);
    // The group before the first match may still end with streets of this area, so the run begins
    // one earlier. With first areas 2, 5, 5, 9, area 5 gives groups 0 to 3 and area 7 gives 2 to
    // 3, the end excluded.
    return {std::max(int(beginning.begin() - firstAreas_.begin()) - 1, 0),
            int(beginning.end() - firstAreas_.begin())};
}

auto IndexTables::LoadCache(int group) -> HeldGroup {
    const auto known = std::ranges::find(cached_, group, [](const auto& entry) { return entry.first; });
    // Splicing moves the entry to the front without copying it, and the iterator stays valid for
    // the return.
    if (known != cached_.end()) return cached_.splice(cached_.begin(), cached_, known), known->second;
    const TGrupoCalles& stored = groups_[group];
    std::string records =
        IndexCursor(bytes, streetsAt_ + stored.storedOffset).Inflated(stored.storedSize, stored.size);
    const auto loaded =
        std::make_shared<StreetGroup>(std::move(records), version, Areas(), firstAreas_[group]);
    size_t used = 0;
    // Counts from the group used last and drops those from where the sum passes 8 MB: of 5, 2 and
    // 4 MB the third goes. The new group isn't counted. A dropped one lives on while a caller
    // holds its pointer.
    std::erase_if(cached_, [&](const auto& entry) {
        return (used += entry.second->MemoryUsed()) > kCachedStreetBytes;
    });
    cached_.emplace_front(group, loaded);
    return loaded;
}

// Only the area tree knows where it lies: the position of its end stands before it, that of its root first in
// it.
std::string IndexTables::CopyFor(long long position) {
    long long end = streetsAt_;
    // The copy ends behind the last group's packed bytes, wherever in the order that group stands.
    for (const TGrupoCalles& group : groups_)
        end = std::max(end, streetsAt_ + group.storedOffset + group.storedSize);
    std::string copy = bytes.Read(bytes.Begin(), end - bytes.Begin());
    if (position + std::ssize(copy) > INT32_MAX)
        throw std::runtime_error("The address index must lie within the first 2 GB of a map");
    if (areaTree < 0) return copy;
    std::array<int32_t, 2> fields;
    char* stored = &copy[areaTree - sizeof(int32_t) - bytes.Begin()];
    std::memcpy(fields.data(), stored, sizeof fields);
    // Both fields are positions in the file and move with the index: 5000 in an index that began
    // at 1000 becomes 4200 when it goes to 200. Negative ones are no positions and stay.
    for (int32_t& field : fields)
        if (field >= 0) field = int32_t(field + position - bytes.Begin());
    std::memcpy(stored, fields.data(), sizeof fields);
    return copy;
}

// References from Areas, Postcodes and Types end here. The heads of the groups and their first
// areas stay, as the constructor doesn't run again.
void IndexTables::Clear() {
    bytes.ClearCache();
    areas_.reset();
    postcodes_.reset();
    types_.reset();
    cached_.clear();
}

size_t IndexTables::MemoryUsed() const {
    size_t used = bytes.MemoryUsed() + groups_.size() * sizeof(TGrupoCalles);
    if (areas_) used += areas_->MemoryUsed();
    if (postcodes_) used += postcodes_->MemoryUsed();
    for (const auto& [number, group] : cached_) used += group->MemoryUsed();
    return used;
}
