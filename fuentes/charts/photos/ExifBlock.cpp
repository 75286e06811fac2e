/*
 * Finds the EXIF segment of a JPEG file, reads its TIFF directories into a list of tags, and
 * builds the block again with the changes. Find gives the bytes, Parse fills `tags` and `places_`
 * from them, PutTag and Remove edit the list, and Serialize yields a block for Wrap. Old bytes
 * keep their offsets: new directories go behind them, closed by a trailer by which the next
 * Serialize recognizes and drops them. Tags hold their values in the machine's byte order, so
 * Motorola blocks are flipped at reading and at writing.
 */
#include "charts/photos/ExifBlock.h"

#include <algorithm>
#include <bit>

#include "base/ErrorTexts.h"
#include "files/TFicheroZKV.h"

using namespace std::string_view_literals;

namespace {

static_assert(std::endian::native == std::endian::little);

enum Marker : uint8_t {
    BaselineFrame = 0xC0,
    ProgressiveFrame = 0xC2,
    StartOfImage = 0xD8,
    EndOfImage = 0xD9,
    StartOfScan = 0xDA,
    App1 = 0xE1,
    Prefix = 0xFF
};
// The sv suffix keeps the zeros within the literals, so their sizes are 6 and 8. The empty block
// has an Intel header whose first offset, 0, is filled in by Serialize.
constexpr auto kExifHeader = "Exif\0\0"sv, kEmptyBlock = "II*\0\0\0\0\0"sv;
constexpr size_t kLongestSegment = 0xFFFF, kHeaderSize = 8, kEntrySize = 12, kInlineSize = 4,
                 kFirstOffsetAt = 4;
constexpr uint32_t kTiffMagic = 42, kMostEntries = 1000;

// What is appended ends with the offset at which it begins, and its checksum.
constexpr size_t kTrailerSize = 8;

uint32_t Checksum(std::string_view bytes) {  // FNV-1a
    uint32_t sum = 2166136261u;
    for (const char byte : bytes) sum = (sum ^ uint8_t(byte)) * 16777619u;
    return sum;
}

bool ShareNumbers(ExifDirectory a, ExifDirectory b) { return a == b || (a <= EXIF_Photo && b <= EXIF_Photo); }

void MakeEven(std::string& out) { out.resize(out.size() + out.size() % 2); }

}  // namespace

// An exact match ends the search; one from the directory that shares the numbers is only second
// choice. The pointer goes stale once the vector gains or loses a tag.
const TTifTag* FindTag(const std::vector<TTifTag>& tags, ExifDirectory directory, uint16_t number) {
    const TTifTag* found = nullptr;
    for (const TTifTag& tag : tags) {
        if (tag.number != number || !ShareNumbers(tag.directory, directory)) continue;
        if (tag.directory == directory) return &tag;
        found = &tag;
    }
    return found;
}

void PutTag(std::vector<TTifTag>& tags, TTifTag tag) {
    auto* const old = const_cast<TTifTag*>(FindTag(tags, tag.directory, tag.number));
    if (!old) return tags.push_back(std::move(tag));
    // An equal value leaves the old tag as it is, with its offset and its `changed`.
    if (old->type == tag.type && old->count == tag.count && old->data == tag.data) return;
    tag.directory = old->directory;
    *old = std::move(tag);
}

// ---- The segment

bool ExifSegment::Find(TFicheroZKV& file, std::string& block, DString& error) {
    uint8_t head[4];
    if (!file.LeeBytesPos(0, head, 2) || head[0] != Prefix || head[1] != StartOfImage)
        return Fail(error, "Error in SOI");
    for (long long at = 2;;) {
        if (!file.LeeBytesPos(at, head, sizeof head) || head[0] != Prefix || head[1] == EndOfImage)
            return Fail(error, "Error APP1 header");
        // Without EXIF this is a success too: `start` 2 and `length` 0 then mean insertion right
        // after SOI.
        if (head[1] == StartOfScan) return true;
        if (head[1] == Prefix) {  // a fill byte
            at++;
            continue;
        }
        // The length counts its own two bytes but not the marker: 20 leaves 12 bytes of TIFF after
        // the 6 of the name, and the next marker is 22 bytes on.
        const int size = head[2] << 8 | head[3], payload = size - 2 - int(kExifHeader.size());
        if (size < 2) return Fail(error, "Error APP1 header");
        // After a byte of precision come height and width, high byte first: 0B D0 0F C0 is 3024 by
        // 4032.
        if (uint8_t frame[5];
            head[1] >= BaselineFrame && head[1] <= ProgressiveFrame && file.LeeTokenBin(frame, sizeof frame))
            height = uint16_t(frame[1] << 8 | frame[2]), width = uint16_t(frame[3] << 8 | frame[4]);
        char name[kExifHeader.size()];
        if (head[1] == App1 && payload >= 0 && file.LeeTokenBin(name, sizeof name) &&
            std::string_view(name, sizeof name) == kExifHeader) {
            start = at, length = size + 2;
            block.resize(size_t(payload));
            return file.LeeTokenBin(block.data(), payload) || Fail(error, "Error in EXIF header");
        }
        at += size + 2;
    }
}

// On false the two length bytes have lost the upper bits, so the segment mustn't be used.
bool ExifSegment::Wrap(const std::string& block, std::string& segment) {
    const size_t size = 2 + kExifHeader.size() + block.size();
    segment = {char(Prefix), char(App1), char(size >> 8), char(size)};
    segment.append(kExifHeader).append(block);
    return size <= kLongestSegment;
}

// ---- Reading

uint32_t ExifBlock::Number(size_t at, int size) const {
    // Goes from the highest byte to the lowest: Intel's 2A 00 is read at index 1, then 0, and
    // gives 42. Callers have to make sure that the bytes lie within the block.
    uint32_t value = 0;
    for (int i = 0; i < size; i++)
        value = value << 8 | uint8_t(bytes_[at + size_t(intel_ ? size - 1 - i : i)]);
    return value;
}

bool ExifBlock::Parse(std::string bytes, DString& error) {
    bytes_ = std::move(bytes);
    if (Empty()) return true;
    intel_ = bytes_.starts_with("II");
    if (bytes_.size() < kHeaderSize || (!intel_ && !bytes_.starts_with("MM")) || Number(2, 2) != kTiffMagic)
        return Fail(error, "Error TIF header");
    const uint32_t first = Number(kFirstOffsetAt, 4);
    if (first < kHeaderSize || first >= bytes_.size()) return Fail(error, "Error 0th IFD Offset");
    // Comes first, as the pointers to the other directories are found in it.
    if (!Lee_Tags(EXIF_Main, first, error)) return false;
    for (const auto& [directory, number] :
         {std::pair(EXIF_Photo, TAG_ExifPointer), {EXIF_Gps, TAG_GpsPointer}}) {
        const TTifTag* const pointer = FindTag(tags, EXIF_Main, number);
        if (!pointer || !pointer->GetValue() || Lee_Tags(directory, uint32_t(pointer->GetValue()), error))
            continue;
        // Some cameras leave a place without a position, which holds nothing to lose.
        if (directory != EXIF_Gps || std::ranges::count(tags, EXIF_Gps, &TTifTag::directory)) return false;
        places_[EXIF_Gps] = {};
        error = "";
    }
    return !places_[EXIF_Main].next || Lee_Tags(EXIF_Thumbnail, places_[EXIF_Main].next, error);
}

bool ExifBlock::Lee_Tags(ExifDirectory directory, uint32_t at, DString& error) {
    // Refuses a directory that was read already, so links in a circle end here. Places not yet
    // read hold 0, which can't match, as `at` is 8 or more.
    if (at < kHeaderSize || size_t{at} + 2 > bytes_.size() || std::ranges::count(places_, at, &Place::offset))
        return Fail(error, "Error in EXIF header");
    const uint32_t count = Number(at, 2);
    // Two entries at 8 end at 8 + 2 + 24 = 34, where the offset of the next directory stands. If
    // the block stops before those 4 bytes are complete, there is no next one.
    const size_t end = at + 2 + count * kEntrySize;
    if (count > kMostEntries || end > bytes_.size())
        return Fail(error, "Error en Lee_Tags, nombre tags exceed");
    places_[directory] = {at, end + 4 <= bytes_.size() ? Number(end, 4) : 0};
    for (size_t entry = at + 2; entry < end; entry += kEntrySize) {
        TTifTag tag{directory, uint16_t(Number(entry, 2)), uint16_t(Number(entry + 2, 2)),
                    Number(entry + 4, 4)};
        if (!TTifTag::ElementSize(tag.type)) return Fail(error, "Tagtype rang incorrecte");
        const size_t field = entry + kEntrySize - kInlineSize;
        if (tag.LenData() > kInlineSize) {
            tag.offset = Number(field, 4);
            if (tag.offset < kHeaderSize || tag.offset + tag.LenData() > bytes_.size()) {
                // The entry is missing from `tags`, and so from any directory written anew.
                damaged = true;
                continue;
            }
        }
        tag.data.assign(bytes_, tag.offset ? tag.offset : field, tag.LenData());
        if (!intel_) tag.Flipa_Data();
        tags.push_back(std::move(tag));
    }
    return true;
}

std::string_view ExifBlock::Thumbnail() const {
    const TTifTag *offset = FindTag(tags, EXIF_Thumbnail, TAG_ThumbnailOffset),
                  *length = FindTag(tags, EXIF_Thumbnail, TAG_ThumbnailLength);
    if (!offset || !length) return {};
    const size_t at = uint32_t(offset->GetValue()), size = uint32_t(length->GetValue());
    return at + size <= bytes_.size() ? std::string_view(bytes_).substr(at, size) : std::string_view();
}

// ---- Writing

void ExifBlock::Remove(ExifDirectory directory, uint16_t number) {
    const TTifTag* const tag = FindTag(tags, directory, number);
    if (!tag) return;
    // No tag is left to carry `changed`, so the directory itself has to tell Serialize. It may be
    // the sharing one, hence `tag->directory`, read before the tag is erased.
    places_[tag->directory].shortened = true;
    tags.erase(tags.begin() + (tag - tags.data()));
}

std::string ExifBlock::Encoded(uint32_t value, int size) const {
    std::string bytes;
    for (int i = 0; i < size; i++) bytes += char(value >> 8 * (intel_ ? i : size - 1 - i));
    return bytes;
}

// Without what this program appended, unless another one has changed that since.
size_t ExifBlock::LastingSize() const {
    if (bytes_.size() < kHeaderSize + kTrailerSize) return bytes_.size();
    const size_t end = bytes_.size() - kTrailerSize, start = Number(end, 4);
    // The trailer holds the start and the checksum of what lies between that start and the
    // trailer. If either doesn't fit, the whole block counts as lasting.
    const bool ours = start >= kHeaderSize && start <= end &&
                      Checksum(std::string_view(bytes_).substr(start, end - start)) == Number(end + 4, 4);
    return ours ? start : bytes_.size();
}

// The entries, then those values that don't stand in the lasting part. Answers the offset.
uint32_t ExifBlock::Append(std::string& out, ExifDirectory directory, std::vector<TTifTag> entries,
                           size_t lasting) const {
    std::erase_if(entries, [=](const TTifTag& tag) { return tag.directory != directory; });
    std::ranges::stable_sort(entries, {}, &TTifTag::number);
    // Values follow the count, the entries and the next offset: for 3 entries at 100 they begin at
    // 100 + 2 + 36 + 4 = 142.
    const size_t start = out.size(), valuesAt = start + 2 + entries.size() * kEntrySize + 4;
    std::string values;
    out += Encoded(uint32_t(entries.size()), 2);
    for (TTifTag& tag : entries) {
        if (!intel_) tag.Flipa_Data();
        out += Encoded(tag.number, 2) + Encoded(tag.type, 2) + Encoded(tag.count, 4);
        if (tag.data.size() <= kInlineSize) {
            out += tag.data + std::string(kInlineSize - tag.data.size(), '\0');
        } else if (!tag.changed && tag.offset && tag.offset + tag.data.size() <= lasting) {
            // The old bytes stay in place. A value beyond `lasting` was in the part cut off, so it
            // is copied even when unchanged.
            out += Encoded(tag.offset, 4);
        } else {
            out += Encoded(uint32_t(valuesAt + values.size()), 4);
            // Keeps the values, and the directory appended next, at even offsets, as TIFF asks.
            MakeEven(values += tag.data);
        }
    }
    out += Encoded(places_[directory].next, 4) + values;
    return uint32_t(start);
}

std::string ExifBlock::Serialize() const {
    std::string out = Empty() ? std::string(kEmptyBlock) : bytes_.substr(0, LastingSize());
    const size_t lasting = out.size();
    // The padding falls before `start`, so at the next saving it belongs to the lasting part and
    // isn't added again.
    MakeEven(out);
    const size_t start = out.size();
    std::vector<TTifTag> all = tags;
    for (const auto& [directory, pointer] :
         {std::pair(EXIF_Photo, TAG_ExifPointer), {EXIF_Gps, TAG_GpsPointer}}) {
        const auto changed = [which = directory](const TTifTag& tag) {
            return tag.directory == which && tag.changed;
        };
        // A directory from the last saving went with the bytes cut off, so it is written again
        // even without a change.
        if (places_[directory].shortened || places_[directory].offset >= lasting ||
            std::ranges::any_of(tags, changed))
            PutTag(all, TTifTag::Offset(pointer, Append(out, directory, tags, lasting)));
    }
    // Comes last, since its entries point to the directories just appended. The offset in the
    // header lies before `start`, so replacing it doesn't touch the checksum.
    const uint32_t first = Append(out, EXIF_Main, all, lasting);
    out.replace(kFirstOffsetAt, 4, Encoded(first, 4));
    return out + Encoded(uint32_t(start), 4) + Encoded(Checksum(std::string_view(out).substr(start)), 4);
}
