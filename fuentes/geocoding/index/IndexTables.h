#pragma once
#include <list>
#include <memory>

#include "geocoding/index/AreaTable.h"
#include "geocoding/index/IndexBytes.h"
#include "geocoding/index/PostcodeTable.h"
#include "geocoding/index/StreetGroup.h"

// The tables of a stored address index. The constructor reads its head and where the parts lie; each table is
// read at its first use, and stays until Clear. All operations throw addressindex::Damage. One thread at a
// time.
class IndexTables {
public:
    struct StreetTypes {
        std::vector<std::string> prefixes, suffixes;
    };
    using HeldGroup = std::shared_ptr<StreetGroup>;

    explicit IndexTables(IndexBytes stored);

    AreaTable& Areas();
    const PostcodeTable& Postcodes();
    const StreetTypes& Types();
    StreetGroup::Range GroupsOf(int area);    // that may hold streets of it
    HeldGroup LoadCache(int group);           // the last few megabytes of them are kept
    std::string CopyFor(long long position);  // the index without its places, as it is to stand there
    void Clear();
    size_t MemoryUsed() const;

    IndexBytes bytes;
    int version = 0, areaCount = 0, streetCount = 0;
    long long areaTree = -1, poiSection = -1;  // positions; -1: there is none
    std::u16string keyboard;

private:
    void ReadHead(IndexCursor& in);
    void LocateAreas(IndexCursor& in);
    void LocatePostcodes(IndexCursor& in);
    std::vector<std::string> ReadTypes(IndexCursor& in, int count, bool skip) const;

    int prefixCount_ = 0, suffixCount_ = 0, namesSize_ = 0, storedNamesSize_ = 0;
    int postcodeCount_ = 0, postcodeWidth_ = 0;
    TRectCoordf bounds_;
    long long typesAt_ = 0, areasAt_ = 0, postcodesAt_ = 0, streetsAt_ = 0;
    std::vector<TGrupoCalles> groups_;

    std::optional<AreaTable> areas_;
    std::optional<PostcodeTable> postcodes_;
    std::optional<StreetTypes> types_;
    std::vector<int> firstAreas_;                  // of each group
    std::list<std::pair<int, HeldGroup>> cached_;  // the last one used first
};
