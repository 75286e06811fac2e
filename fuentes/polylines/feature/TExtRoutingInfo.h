#pragma once
#include <cstdint>

#include "base/DString.h"

// What routing and the search for addresses know of a road. "Start" is its first vertex, and left and right
// are seen from there.
struct TExtRoutingInfo {
    enum Flags : uint8_t { NoTrucks = 1, Ramp = 2, Roundabout = 4, Tunnel = 8, Toll = 16 };
    static constexpr int8_t kNoCategory = 7;

    int id = 0;
    // The ids of roads of the same set into which one may not turn; 0: none.
    int start_restrict_1 = 0, start_restrict_2 = 0, end_restrict_1 = 0, end_restrict_2 = 0;
    // House numbers; 0 and -1: none.
    int16_t left_start_adress = 0, left_end_adress = 0, right_start_adress = 0, right_end_adress = 0;
    int64_t left_area_id = 0, right_area_id = 0;
    uint8_t speed = 0, speed_limit = 0;  // km/h
    uint8_t flags = 0;
    uint8_t prefix_len = 0, suffix_len = 0;  // bytes of the feature's name
    int8_t net_category = 0;
    DString left_postcode, right_postcode;
    DString tmc;  // location codes, separated by ";"

    bool TieneStreetNums() const;
    void Unifica_Con(const TExtRoutingInfo& other);  // takes its TMC codes, too
    void Invierte();                                 // for the same road, running the other way
};
