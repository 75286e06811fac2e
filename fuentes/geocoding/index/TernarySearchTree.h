#pragma once
#include <string>
#include <unordered_set>
#include <vector>

#include "geocoding/index/SearchText.h"

class IndexBytes;

// The name trees of an address index: each key, a string of bytes, leads to a list of numbers. A tree is
// written once, and then searched where it lies in the file. See docs/address-index.md.

// How many bits a tree stores for each number, and for their count.
struct TreeIdx {
    int BitsSize, BitsQuantity;
};
inline constexpr TreeIdx AreaIdx{20, 16}, POIIdx{30, 14};

// Collects keys, and writes them as a balanced tree.
class TernarySearchTree {
public:
    explicit TernarySearchTree(TreeIdx values) : values_(values) {}

    void add(std::string_view head, std::string_view rest, int value);  // the key is both, and isn't empty
    // The bytes, for that position in a file. What is too large for the format throws a std::runtime_error.
    std::string Serialize(long long position, bool packed);

private:
    struct Entry {
        uint64_t start;  // the first bytes, for sorting
        size_t offset;
        uint32_t length;
        int value;
    };
    using Entries = std::span<const Entry>;
    std::string_view KeyOf(const Entry& entry) const { return {&keys_[entry.offset], entry.length}; }
    void WriteNodes(Entries entries, size_t depth, bool packed, std::string& out) const;
    void WriteItem(Entries entries, bool packed, std::string& out) const;

    TreeIdx values_;
    std::string keys_;  // each with its zero; their top bits are flipped, so they sort as signed bytes
    std::vector<Entry> entries_;
};

struct TstItem {
    std::string key;
    std::vector<int> entries;  // at most 100
};

// A search, and what it has found; it may go on with further texts.
class SearchData {
public:
    SearchData(TreeIdx values, bool packed, int limit, int codepage);

    // Finds the keys that begin with the text, in which "?" stands for any byte. Throws addressindex::Damage.
    void prefixSearch(IndexBytes& bytes, long long tree, std::string_view text);
    // All keys with that head that may stand for the text, also while only half of a "ss" has been typed.
    void SearchSpellings(IndexBytes& bytes, long long tree, const std::string& head, const std::string& text);
    bool Full() const { return std::ssize(results) >= limit_; }

    std::vector<TstItem> exact;         // keys as long as the text
    std::vector<TstItem> results;       // longer ones, up to the limit, in no order
    int total = 0;                      // the entries of all keys that were met
    addressindex::NextCharacters next;  // complete, whatever the limit

private:
    long long Collect(IndexBytes& bytes, long long position, const std::string& key, bool isExact);
    size_t LetterSize(char first) const;

    TreeIdx values_;
    bool packed_, utf8_;
    int limit_, codepage_;
    std::unordered_set<int> firstEntries_;
};
