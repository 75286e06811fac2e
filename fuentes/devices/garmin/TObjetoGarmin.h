#pragma once
#include <string>

#include "devices/garmin/TProtCaps.h"
#include "geo/colours/TColorIG.h"

class TBaliza;
class TBalizasBase;
class TDatosGPSActual;
class TPuntVol;
class TRuta;
class TVolGPS;
struct TTempsUTC;

namespace garmin {

// The bytes of one record and its number: `>>` reads it into an element, `<<` builds it from one.
//
// Records are little-endian, in WGS 84, with seconds since 31 December 1989 and 8-bit texts. A number that
// doesn't fit the element, and a record that is too short, throw TErrorPr.
struct TObjetoGarmin {
    int number;
    std::string datos = {};

    void operator>>(TBaliza& waypoint) const;
    void operator>>(TPuntVol& point) const;
    void operator>>(TVolGPS& header) const;
    void operator>>(TRuta& header) const;
    void operator>>(TTempsUTC& time) const;
    void operator>>(TDatosGPSActual& fix) const;  // the position, or the satellites

    TObjetoGarmin& operator<<(const TBaliza& waypoint);
    TObjetoGarmin& operator<<(const TPuntVol& point);
    TObjetoGarmin& operator<<(const TRuta& header);
    TObjetoGarmin& operator<<(const TTempsUTC& time);
    TObjetoGarmin& SetTrackHeader(const TVolGPS& track, int index);
    TObjetoGarmin& SetRouteLink();  // a direct one
};

void GiveUnitNames(TBalizasBase& waypoints, int number);  // of that record; for a copy that is to be sent
TColorIG ColorGarmin_A_TColorIG(int number);
int TColorIG_A_ColorGarmin(TColorIG colour);  // 255: it has no such

}  // namespace garmin
