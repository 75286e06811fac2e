#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "files/markup/TItemXML.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/GpxReading.h"
#include "tracks/PointBlock.h"

// A parsed KML file: a tree of its items, but for the points of lines, rings and tracks. These go straight
// from the file into blocks, which tracks then take over.
class KmlDocument {
public:
    struct Line {
        PointBlock points{nullptr};
        std::vector<double> times;  // of a "gx:Track"
        bool badTuple = false;      // the points end before it
    };

    TItemXML root;                             // empty unless the file was whole
    std::vector<std::unique_ptr<Line>> lines;  // in the order of the file

    XmlOutcome Read(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);
    Line* LineOf(const TItemXML& item);  // of a "LineString", "LinearRing" or "gx:Track"; else null

    bool ReadTuple(std::string_view tuple, TPuntoCoord& position) const;  // "longitude,latitude[,altitude]"

private:
    void* Open(void* parent, const TItemXML& tag);
    void Take(Line& line, const TItemXML& child);
    void Lee_Grados_GML(std::string_view piece);
    void AddTuple(std::string_view tuple);

    const DatumShift shift_{kWgs84, kInternalDatum};
    std::unordered_map<const TItemXML*, Line*> byItem_;
    Line* filling_ = nullptr;  // whose "coordinates" are open
    std::string unfinished_;   // a tuple that goes on in the next piece of text
};
