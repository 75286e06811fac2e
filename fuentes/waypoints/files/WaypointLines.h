#pragma once
#include <functional>
#include <memory>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "geo/projections/EProyeccion.h"

class TBaliza;
class TBalizas;
class TBalizasBase;
class TElementoGPS;
class TFicheroZKV;
class TMonitorProc;
class TRuta;

// What the text files of waypoints and routes (WPT, RTE) have in common. See docs/waypoint-files.md.

// Takes the lines of one file into a list. A bad waypoint is skipped with the lines that belong to it.
class WaypointLineReader {
public:
    WaypointLineReader(TBalizasBase& list, TFicheroZKV& file, bool headerOnly);
    ~WaypointLineReader();

    // From `firstLine` to the end. `other` gets the lines of kinds that aren't known here: their letter and
    // data.
    bool Read(DString firstLine, DString& error, TMonitorProc* monitor,
              const std::function<void(char letter, const char* data)>& other = {});

    TBaliza* last = nullptr;  // null before the first, and after a bad one
    int datum = -1;
    EProyeccion form = PROY_UTM;

private:
    bool TakeLine(const DString& line, DString& error);  // false: it is of another kind
    void TakeWaypoint(const DString& line);
    void TakeExtents(const DString& data);

    TBalizasBase& list_;
    TFicheroZKV& file_;
    std::unique_ptr<TBaliza> model_;  // the style of all, from lines before the first waypoint
    bool headerOnly_, begun_ = false, finished_ = false, failed_ = false;
    int skipped_ = 0;
};

bool HasUsualLook(
    const TBaliza& waypoint);              // that of a new one by the settings, whatever its symbol and font
bool HasWarning(const TBaliza& waypoint);  // a radius, heading or speed limit

// How a waypoint looks, and its warning: the lines that follow its own in those files. "": as usual. A
// picture of its own is named from the folder of `file`, if it lies there.
DString StyleLines(const TBaliza& waypoint, const TStringNomFitx& file = {});
void ReadStyleLines(TBaliza& waypoint, const DString& lines);  // of symbols only pictures; no link

// See elements/filetypes/Losses.h.
DString LostInWaypointFile(const TBalizas& list, const TStringNomFitx& file);
DString LostInRouteFile(const TRuta& route, const TStringNomFitx& file, bool magellan);

bool OpenTextForReading(TFicheroZKV& file, const TStringNomFitx& name, DString& error);
void ReportPosition(TMonitorProc* monitor, TFicheroZKV& file);

// Marks an element as just read. With skipped lines it asks for a name when saved, and `error` becomes a
// note. False when there was nothing else.
bool FinishReading(TBalizasBase& list, int skipped, const TStringNomFitx& file, DString& error);

// The lines "B", "G" and "U"; answers the form of the positions that are to follow.
EProyeccion WriteTextHeader(TFicheroZKV& file);
void WriteExtentsLine(TFicheroZKV& file, TElementoGPS& e);

// Writes a text file beside the old one, which stays unless all goes well.
bool WriteTextFile(const TStringNomFitx& name, DString& error, const std::function<bool(TFicheroZKV&)>& write,
                   bool withMark = true);
bool WriteGpxFile(const TStringNomFitx& name, TElementoGPS& e, DString& error, TMonitorProc* monitor);
bool UnknownFormat(const TStringNomFitx& file, DString& error);  // false

// The forms of an element's stream.
enum : int { StreamText = 1, StreamBinary = 2, StreamGpx = 3 };

// ---- Of other programs' files

bool ReadOziHeader(TFicheroZKV& file, int& datum, DString& error);    // the three lines after the first
bool ReadMagellanWaypoint(const char* sentence, TBalizasBase& list);  // appends; false: it is bad
// The format sentence, one for each waypoint, `more`, and the end.
bool WriteMagellanFile(const TStringNomFitx& name, const char* format, const TBalizasBase& list,
                       const DString& more, DString& error);
