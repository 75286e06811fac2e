#pragma once
#include <string_view>

namespace garmin {

// The numbers of records ("D108") and of protocols ("A201") that mean something here.
enum Record : int {
    kNone = -1,
    D100 = 100,
    D103 = 103,
    D104 = 104,
    D107 = 107,
    D108 = 108,
    D109 = 109,
    D110 = 110,  // waypoints
    D150 = 150,
    D151 = 151,
    D152 = 152,
    D154 = 154,
    D155 = 155,  // ... of aviation units
    D201 = 201,
    D202 = 202,
    D210 = 210,  // route headers, and the link
    D300 = 300,
    D301 = 301,
    D302 = 302,
    D303 = 303,
    D304 = 304,  // track points
    D310 = 310,
    D311 = 311,
    D312 = 312,  // track headers
    D600 = 600,
    D601 = 601,  // date and time
    D800 = 800,  // position, velocity and time
    kSatelliteList = 800114,
};
enum Protocol : int { L001 = 1, L002 = 2, A200 = 200, A201 = 201, A800 = 800 };

// Which protocols and records a unit uses. The defaults are those of the oldest ones, which tell nothing.
struct TProtCaps {
    int producto = kNone;
    int prot_link = L001, prot_rte = A200, prot_pvt = kNone;
    int tipo_wpt = D100, tipo_rte_hdr = D201, tipo_rte_link = kNone;
    int tipo_trk_point = D300, tipo_trk_hdr = kNone;
    int tipo_date_time = D600, tipo_pvt = kNone;

    void Set_Capacidades_Por_Rx(std::string_view list);  // of a letter and a 16-bit number each
    void SetProt(char tag, int number);
};

}  // namespace garmin
