// Records of instruments that know no position: a vario's CMP file, and the HRM and CSV files of pulse
// meters.
#include "elements/fields/Fields.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/text/TextTracks.h"
#include "tracks/TVolGPS.h"

namespace {

constexpr int kHeartRateWidth = 3;

// Adds a point for a reading without a position. It gets the default coordinates, and the caller
// fills in what was measured.
TPuntVol& AddReading(TVolGPS& track, double time) {
    TPuntVol& point = track.puntos.Anyade();
    point.Set_Coord_PorDefecto();
    point.Temps = time;
    return point;
}

double UtcOfLocal(const TTemps& local) {
    TTemps utc;
    Pasa_a_UTC(local, utc);
    return utc.Segs1970();
}

// Common end of both pulse readers: it declares the heart rate as a field of the points. When
// cancelled, the readings so far stay in the track and the answer is false.
bool EndPulseFile(TVolGPS& track, const LineReader& lines, DString& error) {
    track.hora_local_fijada = false;
    track.campos_punto.Anyade(CAMPO_HeartRate, kHeartRateWidth);
    return !lines.Cancelled() || FailAsCancelled(error);
}

}  // namespace

// Its header stands behind the readings, one value a line.
bool Lee_CMP(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    // Numbers of the lines, where 1 is the line that ended the readings. That one is already
    // consumed, so the loop over the header starts at 2.
    enum Line {
        Day = 3,
        Month,
        Year,
        Hour,
        Minute,
        Pilot,
        Site,
        Serial = 14,
        HighestClimb = 16,
        Interval,
        End
    };
    constexpr int kMarkOnAltitude = 20000;
    constexpr float kKmhPerMs = 3.6f;

    // The track may hold points already; only those from here on get their times below.
    const int first = track.NumeroPuntos();
    LineReader lines(file, monitor);
    for (std::string_view words[2]; lines.Next() && SplitAtBlanks(lines.Line(), words) == 2;) {
        // The time is still unknown, because start and interval stand in the header at the end.
        TPuntVol& point = AddReading(track, 0);
        const int altitude = ParseInt(words[0]);
        // A marked reading has 20000 added: 21500 means 1500 with a mark. The mark itself is
        // dropped.
        point.Coord.alt = point.AlturaBaro =
            float(altitude > kMarkOnAltitude ? altitude - kMarkOnAltitude : altitude);
        point.SetAirSpeed(float(ParseInt(words[1])) / kKmhPerMs);
    }
    if (lines.Cancelled()) return FailAsCancelled(error);

    DString header[End];
    for (int line = 2; line < End; line++) file.get_linea_CR(header[line]);
    track.piloto = header[Pilot];
    track.despegue = header[Site];
    track.serie_gps = header[Serial];
    track.vario_max_fijo = float(header[HighestClimb].atof());
    track.hora_local_fijada = false;
    track.campos_punto.Lee_CampoI_IGC("I013638TAS");

    const TTemps local(header[Year].atoi(), header[Month].atoi(), header[Day].atoi(), header[Hour].atoi(),
                       header[Minute].atoi(), 0);
    // Without a valid date the times count from 0: with an interval of 5, the third reading gets
    // 10 seconds.
    const double start = local.Es_Valido() ? UtcOfLocal(local) : 0, interval = header[Interval].atoi();
    for (int i = first; i < track.NumeroPuntos(); i++) track.puntos[i].Temps = start + (i - first) * interval;
    return true;
}

bool Lee_Pulso_HRM(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    TTemps local;
    // Date and time start as the present ones, so a header that lacks either still gives a valid
    // start.
    local.Set_Ahora();
    double interval = 0;
    LineReader lines(file, monitor);
    // Reads the header up to the readings. The keys may come in any order, and lines without an
    // equals sign are passed over; if the section is missing, no readings are added.
    while (lines.Next() && lines.Line() != "[HRData]") {
        std::string_view words[2];
        if (SplitFields(lines.Line(), '=', words) < 2) continue;
        const auto [key, value] = words;
        if (key == "StartTime") local.Lee_Hora(ToText(value));
        if (key == "Interval") interval = ParseReal(value);
        // The date is written without separators: 20240315 gives 2024, 3 and 15. A shorter value
        // is ignored, as substr would throw on one with too few digits.
        if (key == "Date" && value.size() >= 8)
            local.Set_Fecha({ParseInt(value.substr(0, 4)), ParseInt(value.substr(4, 2)),
                             ParseInt(value.substr(6)), 0, 0, 0});
    }
    const double start = local.Es_Valido() ? UtcOfLocal(local) : 0;
    // The readings carry no times of their own: the place in the section times the interval gives
    // them. The bracket of the next section ends them.
    for (int count = 0; lines.Next() && lines.Line()[0] != '['; count++)
        AddReading(track, start + count * interval).SetHRMPulso(ParseInt(lines.Line()));
    return EndPulseFile(track, lines, error);
}

bool Lee_Pulso_CSV(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor) {
    constexpr int kHeaderLines = 6, kDateLine = 3;
    DString header[kHeaderLines];
    for (DString& line : header) file.get_linea_CR(line);
    TTempsUTC now;
    now.Set_Ahora();
    const int comma = header[kDateLine].strchr(',');
    // The date follows the first comma of the fourth line. Without a readable one the present
    // moment remains the start.
    if (TTemps date; comma > 0 && date.Lee_Fecha_aaaa_mm_dd(header[kDateLine].SubString(comma + 1)))
        now.Set_Fecha(date);

    const double start = now.Segs1970();
    LineReader lines(file, monitor);
    // Each line holds the seconds since the start and the pulse, whose decimals are cut: 72.8
    // counts as 72. Lines with fewer fields are passed over.
    for (std::string_view words[2]; lines.Next() && lines.Line() != "END";)
        if (SplitFields(lines.Line(), ',', words) == 2)
            AddReading(track, start + ParseReal(words[0])).SetHRMPulso(TruncInt(ParseReal(words[1])));
    return EndPulseFile(track, lines, error);
}
