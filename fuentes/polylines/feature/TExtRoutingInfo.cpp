/*
 * Tells whether a road has house numbers, merges location codes without repeating those found, and
 * turns the record round for the opposite direction.
 */
#include "polylines/feature/TExtRoutingInfo.h"

#include "base/Vectors.h"

bool TExtRoutingInfo::TieneStreetNums() const {
    const auto given = [](int number) { return number != 0 && number != -1; };
    return given(left_start_adress) || given(left_end_adress) || given(right_start_adress) ||
           given(right_end_adress);
}

void TExtRoutingInfo::Unifica_Con(const TExtRoutingInfo& other) {
    if (!other.tmc.strlen()) return;
    VectorS<DString> codes;
    other.tmc.Separa_En_Palabras(";", codes);
    for (const DString& code : codes) {
        if (tmc.strstr(code) >= 0) continue;
        if (tmc.strlen() && !tmc.View().ends_with(';')) tmc << ';';
        tmc << code << ';';
    }
}

void TExtRoutingInfo::Invierte() {
    // Turning round swaps both sides and ends: left 1 to 9 and right 2 to 10 become left 10 to 2
    // and right 9 to 1.
    std::swap(left_start_adress, right_end_adress);
    std::swap(left_end_adress, right_start_adress);
    std::swap(left_area_id, right_area_id);
    std::swap(left_postcode, right_postcode);
    std::swap(start_restrict_1, end_restrict_1);
    std::swap(start_restrict_2, end_restrict_2);
}
