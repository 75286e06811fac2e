/*
 * Turns the capability list that a unit sends into the numbers kept in TProtCaps: it walks the
 * list entry by entry and files each number under the field whose letter and range match. What the
 * list doesn't mention keeps its earlier value.
 */
#include "devices/garmin/TProtCaps.h"

#include "files/io/ByteReader.h"

namespace garmin {

void TProtCaps::Set_Capacidades_Por_Rx(std::string_view list) {
    constexpr size_t kEntrySize = 3;
    // A tail of fewer than three bytes is ignored.
    for (ByteReader in(list); in.Left() >= kEntrySize;) {
        const char tag = char(in.U8());
        SetProt(tag, in.U16());
    }
}

void TProtCaps::SetProt(char tag, int number) {
    struct Range {
        char tag;
        int first, last;
        int TProtCaps::*member;
    };
    static constexpr Range kRanges[] = {
        {'L', 0, 65535, &TProtCaps::prot_link},      {'A', 200, 299, &TProtCaps::prot_rte},
        {'A', 800, 899, &TProtCaps::prot_pvt},       {'D', 100, 199, &TProtCaps::tipo_wpt},
        {'D', 200, 209, &TProtCaps::tipo_rte_hdr},   {'D', 210, 219, &TProtCaps::tipo_rte_link},
        {'D', 300, 309, &TProtCaps::tipo_trk_point}, {'D', 310, 319, &TProtCaps::tipo_trk_hdr},
        {'D', 600, 609, &TProtCaps::tipo_date_time}, {'D', 800, 809, &TProtCaps::tipo_pvt},
    };
    for (const Range& range : kRanges) {
        if (range.tag != tag || number < range.first || number > range.last) continue;
        // A later entry replaces an earlier one, except in tipo_pvt: after D800, D802 changes
        // nothing.
        if (range.member != &TProtCaps::tipo_pvt || tipo_pvt == kNone) this->*range.member = number;
    }
}

}  // namespace garmin
