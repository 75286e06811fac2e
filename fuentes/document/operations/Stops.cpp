// Marks where a track starts, stops and ends.
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "tracks/TVolGPS.h"

namespace {

constexpr float kStandingSpeed = 0.277f;  // m/s
constexpr double kLeavingDistance = 50;   // metres
constexpr double kLongestPause = 151;     // seconds; more is a stop
constexpr int kFewestPointsWithEnd = 11;

void Mark(TVolGPS& track, int point, const char* icon, const DString& comment) {
    TStringNomFitx file = icon;
    file.Set_Path_ExeD("symbols/internal");
    track.puntos[point].Asocia_Icono_Descr(file, comment);
}

DString WithTime(const char* text, const TPuntVol& point) {
    DString time;
    TTempsLocal(point.Temps).A_str_Hora(time, true, true, true, false);
    return DString(text) << time;
}

// A first point that already carries a Baliza is left as it is, so this can run after MarkStop
// without replacing its marks.
void MarkStart(TVolGPS& track) {
    // "Start: "
    if (track.NumeroPuntos() > 1 && !track.puntos[0].Baliza())
        Mark(track, 0, "start.bmp", WithTime(PtrIdiomaDef->Vuelos[20210], track.puntos[0]) << " \"\"");
}

// Seconds are cut off, not rounded: 5399 gives 89 minutes and so "1h 29m ", 200 gives "3m ".
DString DurationText(double seconds) {
    constexpr int kHour = 60;
    const int minutes = int(seconds / 60);
    return minutes > kHour ? DString() << minutes / kHour << "h " << minutes % kHour << "m "
                           : DString() << minutes << "m ";
}

void MarkStop(TVolGPS& track, int stop, int resume, bool end) {
    const double duration = track.puntos[resume].Temps - track.puntos[stop].Temps;
    if (duration <= kLongestPause) return;
    // The first point keeps its start mark; a stop there shows only through the mark where the
    // track moves on.
    if (stop > 0)
        Mark(track, stop, end ? "end.bmp" : "stop.bmp",
             WithTime(PtrIdiomaDef->Vuelos[20211], track.puntos[stop])  // "Stop: "
                 << "  " << DurationText(duration) << "  \"\"");
    Mark(track, resume, "marcha.bmp", PtrIdiomaDef->Vuelos[20212]);  // "Moving on"
}

// True: the last stop reaches the track's end, and has been marked as that.
bool MarkStops(TVolGPS& track) {
    const int count = track.NumeroPuntos();
    for (int stop = 0; stop < count; stop++) {
        if (track.Velocidad_Punto(stop) >= kStandingSpeed) continue;
        // Looks for the first point more than 50 m from the stop. The distance is taken from the
        // stop itself, so a slow drift adds up and ends the stop too.
        int resume = stop + 1;
        while (resume < count &&
               Distancia(track.puntos[stop].Coord, track.puntos[resume].Coord) <= kLeavingDistance)
            resume++;
        // The track doesn't get away from here again, which is no stop: the caller marks the last
        // point as the end if there are enough points.
        if (resume == count) break;
        // With 100 points, a resume of 98 or 99 makes this stop the end.
        const bool end = resume >= count - 2;
        MarkStop(track, stop, resume, end);
        if (end) return true;
        // The loop's own step comes on top: after a resume at 40 the next point tried is 41.
        stop = resume;
    }
    return false;
}

}  // namespace

void TDatos_VarnoGPS::Calcula_Paradas_Track(TVolGPS& track) {
    // Comes first, since MarkStart passes over a first point that still has a Baliza.
    for (TPuntVol& point : track.puntos) point.QuitaContenedor();
    MarkStart(track);
    if (!MarkStops(track) && track.NumeroPuntos() >= kFewestPointsWithEnd)
        Mark(track, track.NumeroPuntos() - 1, "end.bmp", PtrIdiomaDef->Vuelos[20213]);  // "End"
    track.TeModifique();
}

void TDatos_VarnoGPS::Crea_Parada_Track(TVolGPS& track, int stop, int resume, bool end) {
    MarkStop(track, stop, resume, end);
    MarkStart(track);
}
