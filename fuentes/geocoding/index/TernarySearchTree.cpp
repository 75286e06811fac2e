/*
 * Writes byte keys as a ternary search tree and searches it where it lies in the file. Serialize
 * sorts what add has collected and lays out each node, then what follows its byte, then its lower
 * and its higher side. prefixSearch visits the nodes in that same order, only going forward, and
 * Collect decodes the numbers behind a key's closing zero. Writer and searcher must agree on the
 * TreeIdx widths and on the packed flag, as the tree stores neither.
 */
#include "geocoding/index/TernarySearchTree.h"

#include "base/TCodePageHelper.h"
#include "files/Warning_VarnoGPS.h"
#include "files/codecs/PacketBits.h"
#include "geocoding/index/IndexBytes.h"

using addressindex::Require;

namespace {

constexpr int kByteBits = 8, kFlagBits = 3, kOffsetBits = 26, kLengthBits = 15;
enum NodeFlags { HasEqual = 1, HasLower = 2, HasHigher = 4 };
constexpr char kTopBit = char(0x80);
constexpr int kMostPlainEntries = 32768, kMostEntriesRead = 100, kCutItemWarning = 30001, kUtf8 = 65001;
constexpr int kRootField = sizeof(int32_t);

// A node has 8 bits for its byte, 3 for the flags and 26 for each offset present: 11 bits take 2
// bytes, 37 take 5 and 63 take 8.
constexpr size_t NodeSize(int flags) { return 2 + (flags & HasLower ? 3 : 0) + (flags & HasHigher ? 3 : 0); }
constexpr size_t PlainBitsSize(TreeIdx values, size_t count) {
    return (values.BitsQuantity + 1 + values.BitsSize * count + kByteBits - 1) / kByteBits;
}

template <class T>
void Append(std::string& out, T value, size_t size = sizeof(T)) {
    out.append(reinterpret_cast<const char*>(&value), size);
}

std::string BytesOf(TEncoderPacketBits& bits) {
    int size;
    const FileBuffer bytes = bits.EndDynamic(size);
    return {reinterpret_cast<const char*>(bytes.get()), size_t(size)};
}

// The length is known only after encoding, so 15 zero bits hold its place and the first 32 bits
// are patched afterwards. The head fits in them: 16 + 1 + 15 = 32 bits for areas, 30 for places. A
// size beyond 15 bits would spoil it, but WriteItem drops such an item.
std::string SeriesItem(TreeIdx values, const std::vector<int>& numbers) {
    TEncoderPacketBits bits;
    TEncoderPacketBits::TSerie series(int(numbers.size()), values.BitsSize, false);
    for (const int number : numbers) series << number;
    bits.CodificaBits2(int(numbers.size()), values.BitsQuantity, false);
    bits.CodificaBits2(1, 1, false);
    bits.CodificaBits2(0, kLengthBits, false);
    std::string item = BytesOf(bits << series);
    uint32_t head;
    std::memcpy(&head, item.data(), sizeof head);
    head |= uint32_t(item.size()) << (values.BitsQuantity + 1);
    std::memcpy(item.data(), &head, sizeof head);
    return item;
}

// The count goes in first, and the bit above it stays 0 to mark a plain list. Numbers must be
// non-negative and fit into BitsSize bits, or they run into their neighbours.
void AppendPlainBits(TreeIdx values, const std::vector<int>& numbers, std::string& out) {
    uint64_t waiting = numbers.size();
    int bits = values.BitsQuantity + 1;
    for (const int number : numbers) {
        waiting |= uint64_t(number) << bits;
        for (bits += values.BitsSize; bits >= kByteBits; bits -= kByteBits, waiting >>= kByteBits)
            out += char(waiting);
    }
    if (bits) out += char(waiting);
}

struct Node {
    char byte;
    int flags;
    long long lower, higher;  // from the root
};

// Near the end of the file fewer than 8 bytes may come back, which is an error only if the node
// itself is cut off. A lone higher offset sits in the first slot, so check the flags before using
// lower or higher.
Node ReadNode(IndexBytes& bytes, long long position) {
    constexpr uint64_t kOffsetMask = (1 << kOffsetBits) - 1;
    uint64_t word = 0;
    const std::string_view raw = bytes.Peek(position, sizeof word);
    std::memcpy(&word, raw.data(), raw.size());
    Node node{char(word), int(word >> kByteBits) & ((1 << kFlagBits) - 1), 0, 0};
    Require(NodeSize(node.flags) <= raw.size(), "name tree");
    word >>= kByteBits + kFlagBits;
    node.lower = word & kOffsetMask;
    node.higher = (node.flags & HasLower ? word >> kOffsetBits : word) & kOffsetMask;
    return node;
}

}  // namespace

// ---- Writing

void TernarySearchTree::add(std::string_view head, std::string_view rest, int value) {
    Entry entry{0, keys_.size(), uint32_t(head.size() + rest.size() + 1), value};
    keys_.append(head).append(rest).push_back('\0');
    for (size_t i = entry.offset; i < keys_.size(); i++) keys_[i] ^= kTopBit;
    // Packs the first 8 bytes with the first one highest, so comparing two integers orders the
    // keys as comparing their bytes would. "A" gives C1 80 and six zero bytes.
    for (size_t i = 0; i < sizeof entry.start; i++)
        entry.start = entry.start << kByteBits | uint8_t(i < entry.length ? keys_[entry.offset + i] : 0);
    entries_.push_back(entry);
}

std::string TernarySearchTree::Serialize(long long position, bool packed) {
    // Equal keys end up side by side with ascending values, which WriteNodes needs for its ranges
    // and WriteItem for dropping duplicates.
    std::ranges::sort(entries_, [&](const Entry& a, const Entry& b) {
        if (a.start != b.start) return a.start < b.start;
        const int order = KeyOf(a).compare(KeyOf(b));
        return order ? order < 0 : a.value < b.value;
    });
    std::string out;
    Append(out, int32_t(entries_.empty() ? -1 : position + kRootField));
    WriteNodes(entries_, 0, packed, out);
    return out;
}

// The entries share their first `depth` bytes. The one in the middle gives the node its byte.
void TernarySearchTree::WriteNodes(Entries entries, size_t depth, bool packed, std::string& out) const {
    const auto byteOf = [&](const Entry& entry) { return char(keys_[entry.offset + depth] ^ kTopBit); };
    while (!entries.empty()) {
        const char byte = byteOf(entries[entries.size() / 2]);
        const Entries equal = std::ranges::equal_range(entries, byte, {}, byteOf);
        const Entries lower(entries.begin(), equal.begin()), higher(equal.end(), entries.end());
        const int flags =
            (byte ? HasEqual : 0) | (lower.empty() ? 0 : HasLower) | (higher.empty() ? 0 : HasHigher);
        const size_t position = out.size();
        uint64_t word = uint8_t(byte) | flags << kByteBits;
        Append(out, word, NodeSize(flags));
        // Without sides there is no offset to fill in, and the match follows directly, so the loop
        // goes one byte deeper instead of recursing.
        if (flags == HasEqual) {
            depth++;
            continue;
        }
        if (byte)
            WriteNodes(equal, depth + 1, packed, out);
        else
            WriteItem(equal, packed, out);
        int shift = kByteBits + kFlagBits;
        // Offsets count from the root. For unpacked "AB" and "AC" with one number each, A lies at
        // 0, C at 2, its zero node at 7, the item at 9 and B at 15, so C gets 15 as its lower
        // offset.
        for (const Entries& side : {lower, higher}) {
            if (side.empty()) continue;
            const uint64_t offset = out.size() - kRootField;
            if (offset >> kOffsetBits)
                throw std::runtime_error("Too many names: a name tree may not exceed 64 MB");
            word |= offset << std::exchange(shift, shift + kOffsetBits);
            WriteNodes(side, depth, packed, out);
        }
        std::memcpy(&out[position], &word, NodeSize(flags));
        return;
    }
}

void TernarySearchTree::WriteItem(Entries entries, bool packed, std::string& out) const {
    std::vector<int> numbers;
    for (const Entry& entry : entries)
        if (numbers.empty() || numbers.back() != entry.value) numbers.push_back(entry.value);
    if (!packed) {
        if (numbers.size() > kMostPlainEntries) throw std::runtime_error("Not enougth size");
        Append(out, uint16_t(numbers.size()));
        for (const int number : numbers) Append(out, number);
        return;
    }
    // A count that doesn't fit is cut to the largest that does, 16383 with 14 bits, and the
    // highest numbers are lost.
    if (numbers.size() >> values_.BitsQuantity) {
        Warning_VarnoGPS(kCutItemWarning,
                         DString("TstItem.Serialize Not enougth size for ")
                             << numbers.size() << " using " << values_.BitsQuantity << " bits",
                         1);
        numbers.resize((1 << values_.BitsQuantity) - 1);
    }
    // The series form is used only if it is smaller than the plain one and its size fits 15 bits.
    // A single number is written plain.
    const std::string series = numbers.size() > 1 ? SeriesItem(values_, numbers) : "";
    if (!series.empty() &&
        series.size() < std::min<size_t>(PlainBitsSize(values_, numbers.size()), 1 << kLengthBits))
        out += series;
    else
        AppendPlainBits(values_, numbers, out);
}

// ---- Searching

SearchData::SearchData(TreeIdx values, bool packed, int limit, int codepage)
    : next(codepage),
      values_(values),
      packed_(packed),
      utf8_(TCodePageHelper::Normalise(codepage) == kUtf8),
      limit_(limit),
      codepage_(codepage) {}

// In UTF-8 the leading one bits of the first byte give the length: C3 has two, so 2 bytes. ASCII
// has none and counts as 1.
size_t SearchData::LetterSize(char first) const {
    return utf8_ ? std::max(std::countl_one(uint8_t(first)), 1) : 1;
}

// -> the position behind the item
long long SearchData::Collect(IndexBytes& bytes, long long position, const std::string& key, bool isExact) {
    TstItem item{key, {}};
    IndexCursor in(bytes, position);
    int count;
    if (packed_) {
        // Four bytes hold even the longest head, so count, flag and length can be read before the
        // item's size is known.
        const std::string_view start = bytes.Peek(position, sizeof(uint32_t));
        TDecoderPacketBits head(start.data(), int(start.size()));
        count = head.DecodificaBits(values_.BitsQuantity, false);
        const bool isSeries = head.DecodificaBits(1, false);
        const size_t size =
            isSeries ? head.DecodificaBits(kLengthBits, false) : PlainBitsSize(values_, count);
        in.Skip(size);
        const std::string_view raw = bytes.Peek(position, size);
        TDecoderPacketBits bits(raw.data(), int(raw.size()));
        // Skips the head, which is 17 bits for a plain area list and 32 for a series.
        bits.DecodificaBits(head.BitPos(), false);
        if (TDecoderPacketBits::TSerieRead series{count, false, {}}; isSeries) {
            bits >> series;
            item.entries = std::move(series.values);
            item.entries.resize(std::min(count, kMostEntriesRead));
        }
        while (std::ssize(item.entries) < std::min(count, kMostEntriesRead))
            item.entries.push_back(bits.DecodificaBits(values_.BitsSize, false));
        Require(!bits.Failed(), "name tree");
    } else {
        count = in.Read<uint16_t>();
        item.entries = in.Records<int32_t>(count);
        item.entries.resize(std::min(count, kMostEntriesRead));
    }
    Require(count > 0, "name tree");
    // The whole count is added, even if the list is cut at 100 or the item is dropped below. That
    // happens to a longer key when an earlier one's list began with the same number, in this
    // search or a previous one.
    total = int(std::min<long long>(0LL + total + count, INT_MAX));
    if (isExact)
        exact.push_back(std::move(item));
    else if (firstEntries_.insert(item.entries[0]).second)
        results.push_back(std::move(item));
    return in.position;
}

// The nodes are visited in the order in which they are stored, so each must lie behind the one before.
void SearchData::prefixSearch(IndexBytes& bytes, long long tree, std::string_view text) {
    const long long root = IndexCursor(bytes, tree).Read<int32_t>();
    if (root < 0) return;
    text = text.substr(0, text.find('*'));
    const size_t typed = text.size();
    std::vector<std::pair<long long, size_t>> waiting{{root, 0}};  // with the length of the key so far
    std::string key;
    for (long long reached = tree; !waiting.empty();) {
        const auto [position, depth] = waiting.back();
        waiting.pop_back();
        // A full list doesn't end the walk at once. It goes on until the first letter behind the
        // text is complete, so that next learns each such letter.
        if (depth > typed && Full() && depth >= typed + LetterSize(key[typed])) continue;
        // An offset that points back could make a damaged tree loop forever.
        Require(position >= reached, "name tree");
        const Node node = ReadNode(bytes, position);
        reached = position + NodeSize(node.flags);
        key.resize(depth);

        const bool any = depth >= typed || text[depth] == '?';
        // The last one pushed is visited first, so higher, lower and match are pushed in the
        // reverse of their stored order.
        if (node.flags & HasHigher && (any || text[depth] > node.byte))
            waiting.emplace_back(root + node.higher, depth);
        if (node.flags & HasLower && (any || text[depth] < node.byte))
            waiting.emplace_back(root + node.lower, depth);
        // A zero ends a key. One shorter than the text is passed over, and one of the same length
        // is collected even when the results are full.
        if (!node.byte) {
            if (depth == typed || (depth > typed && !Full()))
                reached = Collect(bytes, reached, key, depth == typed);
        } else if (node.flags & HasEqual && (any || text[depth] == node.byte)) {
            key += node.byte;
            if (depth >= typed && key.size() == typed + LetterSize(key[typed]))
                next.AddFirstOf(std::string_view(key).substr(typed));
            waiting.emplace_back(reached, depth + 1);
        }
    }
}

void SearchData::SearchSpellings(IndexBytes& bytes, long long tree, const std::string& head,
                                 const std::string& text) {
    for (const std::string& spelling : addressindex::SpellingsOf(text, codepage_))
        prefixSearch(bytes, tree, head + spelling);
    const std::string sharp = addressindex::SharpS(codepage_);
    if (sharp.empty() || !text.ends_with('S') || text.ends_with("SS")) return;
    // For "GROS" this looks for "GRO" with a sharp s. What follows there would follow a complete
    // "ss", so next is put back and gets only the missing S, provided that total shows a match.
    const addressindex::NextCharacters known = next;
    const int before = total;
    prefixSearch(bytes, tree, head + text.substr(0, text.size() - 1) + sharp);
    next = known;
    if (total > before) next.AddFirstOf("S");
}
