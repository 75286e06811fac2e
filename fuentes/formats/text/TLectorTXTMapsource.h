#pragma once

#include "base/TStringNomFitx.h"

class TBalizas;
class TRuta;
class TVolGPS;

// Reads the text export of MapSource: waypoints, one route and track points, in columns between tabs.
struct TLectorTXTMapsource {
    // Appends to those of the three that aren't null. A bad waypoint fails it, once all the rest is read.
    static bool Lee(const TStringNomFitx& file, DString& error, TBalizas* waypoints, TRuta* route,
                    TVolGPS* track);
};

inline constexpr TLectorTXTMapsource LectorTXTMapsource;
