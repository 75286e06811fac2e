#pragma once

#include "base/Vectors.h"
#include "formats/gpx/XmlNames.h"

class TElementoGPS;
class TFicheroZKV;
class TGestorXML;
class TItemXML;
class TMonitorProc;

enum class XmlOutcome { Whole, Cut, Failed };

// Runs a parser over a file. A document that breaks off or is damaged before the end tag of its `root`, or
// that isn't all of the file, is Cut, and leaves a note instead of an error: what the callbacks have seen of
// it is sound.
XmlOutcome ParseXml(TGestorXML& parser, const TStringNomFitx& file, const char* root, TItemXML& tree,
                    DString& error, TMonitorProc* monitor);

// Appends the tracks, routes and waypoints of a GPX or TCX file, without recalculating them. With
// `headerOnly` it stops behind the first point of a track: all that a file says of its track comes before.
XmlOutcome ReadGpx(const TStringNomFitx& file, XmlDialect dialect, VectorP<TElementoGPS>& elements,
                   DString& error, TMonitorProc* monitor, bool headerOnly = false);
