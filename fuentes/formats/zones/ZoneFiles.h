#pragma once

#include <optional>
#include <vector>

#include "base/TStringNomFitx.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/EProyeccion.h"

class TCjtoPolilineasCoords;
class TMonitorProc;

// The foreign formats of map zones: DBX drawings, OpenAir airspaces and GML features.
//
// Readers append features and layers to a set, on the internal datum, and say
// what else the file tells of its zone. The set's rectangles are made.

struct ZoneHeader {
    EProyeccion projection = PROY_None;    // to show it in; none: the zone keeps its own
    std::optional<double> metresPerPixel;  // the scale that it imposes
    TRectCoord bounds;                     // these two are empty unless the file states them
    std::vector<TPuntoCoord> outline;
    bool airspaces = false;  // the zone sets the flag that follows its scale in its own files
};

// With `headerOnly` a DBX file gives its bounds, and fails unless they come first; the others give nothing.
bool Lee_DBX(TCjtoPolilineasCoords& features, ZoneHeader& header, const TStringNomFitx& file, DString& error,
             bool headerOnly, TMonitorProc* monitor);
bool Lee_OpenAir(TCjtoPolilineasCoords& features, ZoneHeader& header, const TStringNomFitx& file,
                 DString& error, bool headerOnly, TMonitorProc* monitor);
bool Lee_GML(TCjtoPolilineasCoords& features, ZoneHeader& header, const TStringNomFitx& file, DString& error,
             bool headerOnly, TMonitorProc* monitor);

// Only in prototype mode: its lines, into the zone's file name with "2" behind it.
bool Grava_DBX(TCjtoPolilineasCoords& features, const TRectCoord& bounds, const TStringNomFitx& zoneFile,
               DString& error, TMonitorProc* monitor);

// How the readers end: with the set's rectangles, and its points projected to degrees.
void ArrangeInDegrees(TCjtoPolilineasCoords& features, TMonitorProc* monitor);
