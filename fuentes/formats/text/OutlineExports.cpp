// A track's positions alone, on the internal datum: as a JSON array, and as the border of a map.
#include <cmath>

#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "formats/text/TextTracks.h"
#include "tracks/TVolGPS.h"

namespace {

constexpr int kDecimals = 7;

// Hands each position that can be exported to the callback, which puts it into the text. The rest
// of the text isn't written here: the caller appends its closing line and writes both.
template <class AddPosition>
bool WritePositions(TVolGPS& track, TFicheroZKV& file, RecordText& text, DString& error,
                    TMonitorProc* monitor, AddPosition add) {
    const ExportedPositions positions;
    StepCounter progress(monitor, track.NumeroPuntos());
    for (int i = 0; i < track.NumeroPuntos(); i++) {
        // The index counts the points that are left out too, so the numbers in a border may have
        // gaps.
        if (const TPuntoCoord& position = track.puntos[i].Coord; positions.Has(position)) add(i, position);
        if (!text.WriteWhenFull(file)) return false;
        if (!progress.Step()) return FailAsCancelled(error);
    }
    return true;
}

// Whole degrees go without decimals, 12 rather than 12.0000000.
void AddJsonNumber(RecordText& text, double degrees) {
    text.Fixed(degrees, degrees == std::trunc(degrees) ? 0 : kDecimals);
}

}  // namespace

bool Guarda_JSON(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    RecordText text;
    text << '[';
    // The first position opens with a bracket alone and later ones with a comma before it, so no
    // comma is left over. Without positions the array is [].
    const char* start = "[";
    const auto add = [&](int, const TPuntoCoord& position) {
        AddJsonNumber(text << std::exchange(start, ", ["), position.Lon());
        AddJsonNumber(text << ", ", position.Lat());
        text << ']';
    };
    // The closing bracket is written only when the walk came to its end; a cancelled or failed one
    // leaves the array open and answers false.
    return WritePositions(track, file, text, error, monitor, add) && (text << "]\n").WriteTo(file);
}

bool Guarda_BORDER(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    RecordText text;
    text << "<MainPolygonCoords>" << kLineEnd;
    const auto add = [&](int index, const TPuntoCoord& position) {
        (text << 'M' << index << '=').Fixed(position.Lon(), kDecimals) << ',';
        text.Fixed(position.Lat(), kDecimals) << kLineEnd;
    };
    return WritePositions(track, file, text, error, monitor, add) &&
           (text << "</MainPolygonCoords>" << kLineEnd).WriteTo(file);
}
