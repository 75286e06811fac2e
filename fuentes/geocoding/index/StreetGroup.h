#pragma once
#include <optional>
#include <string>
#include <vector>

#include "geocoding/index/IndexFormat.h"

class AreaTable;

// One street: a view of its record in a group, which must outlive it.
class TCalleCMP {
public:
    struct House {
        TTramoCalle_v2 segment;
        float fraction = 0;  // of its length
        int number = -1;     // the one that is there; -1: the street has none
    };

    TCalleCMP(const char* record, int version);

    std::string_view Name() const;  // without its types
    TTramoCalle_v2 Segment(int i) const;
    // The number's place, or else that of the nearest one that is known. Empty: it has no segments.
    std::optional<House> Busca_Tramo_por_num(int number) const;
    void GetIntervaloNumeracion(int& lowest, int& highest) const;  // 0: no numbers

    StreetHead head;

private:
    const char* record_;
    int version_;
};

// The streets of one stored group, unpacked and checked. They lie in the order of their areas.
class StreetGroup {
public:
    struct Range {
        int first, end;
    };

    // Throws addressindex::Damage.
    StreetGroup(std::string records, int version, const AreaTable& areas, int firstArea);

    Range StreetsOf(int area) const;
    TCalleCMP Street(int street) const { return {&records_[offsets_[street]], version_}; }
    std::optional<TTramoCalle_v2> Busca_Tramo_por_Idtramo(int area, int segment);

    // All names as searches compare them, each followed by a zero. They are made at the first call.
    std::string_view SearchNames(int codepage);
    size_t NameStart(int street) const { return nameStarts_[street]; }  // also of the one behind the last
    size_t MemoryUsed() const { return 2 * records_.size(); }           // with all that is made later

private:
    struct SegmentPlace {
        int id, street, index;
        auto operator<=>(const SegmentPlace&) const = default;
    };

    std::string records_;
    int version_;
    std::vector<uint32_t> offsets_;
    std::vector<int> areas_;
    std::string searchNames_;
    std::vector<uint32_t> nameStarts_;
    std::vector<SegmentPlace> segments_;  // by id; made at the first need
};
