// The two forms in which Aircotec's instruments send a flight. A line's length, with its carriage return,
// tells what it is.
#include "devices/instruments/TProtocoloTOP.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RecordText.h"
#include "formats/sentences/NmeaUnits.h"
#include "geo/datums/TListaDatums.h"
#include "tracks/TVolGPS.h"

namespace {

// Positions arrive as whole numbers of these units: 285000 / 6000 is 47.5 degrees. The finer unit
// is a quarter of the other.
constexpr double kHundredthsOfMinute = 6000, kFineUnits = 24000;  // in a degree

// A place in a line, counted in characters. The default width of 2 is one byte in hexadecimal, or
// two decimal digits of a date or a clock.
struct Field {
    size_t at, width = 2;

    // Moves a field without changing its width, for headers with an extra character before it.
    Field operator+(size_t shift) const { return {at + shift, width}; }
};

struct Line {
    DString text;

    std::string_view Text(Field f) const { return From(text.View(), f.at, f.width); }
    DString Copy(Field f) const { return std::string(Text(f)).c_str(); }
    int Decimal(Field f) const { return ParseInt(Text(f)); }
    // Reads hexadecimal. A field that is empty or doesn't start with a hexadecimal digit gives 0,
    // as from_chars then leaves the value alone.
    int Unsigned(Field f) const {
        const std::string_view digits = Text(f);
        int value = 0;
        std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
        return value;
    }
    // Two's complement over the field's own width: "FE" is 254 - 256 = -2, and "FFF6" is 65526 -
    // 65536 = -10. The shift needs a width below 8.
    int Lee_2sCPL(Field f) const {
        const int value = Unsigned(f), range = 1 << (4 * f.width);
        return value >= range / 2 ? value - range : value;
    }
    // From "yymmdd", and from "hhmm" or "hhmmss".
    double Day(Field f) const {
        // Years 91 to 99 belong to the 1900s and 00 to 90 to the 2000s.
        const int year = Decimal({f.at});
        return StartOfDay(year + (year > 90 ? 1900 : 2000), Decimal({f.at + 2}), Decimal({f.at + 4}));
    }
    // The width tells the form: "1230" gives 45000 seconds and "123015" gives 45015.
    double Clock(Field f) const {
        return Decimal({f.at}) * 3600 + Decimal({f.at + 2}) * 60 + (f.width > 4 ? Decimal({f.at + 4}) : 0);
    }
};

// A flight while it arrives.
struct Flight {
    TVolGPS& track;
    int datum = 0;
    // The time that the next point will get. The readers of lines move it on, and AddPoint just
    // copies it.
    double now = 0;    // UTC
    // Stays 0 when the instrument's clock already shows UTC.
    double toUtc = 0;  // from the instrument's clock

    // The clock shows local time.
    void StartsAt(double local) {
        // The difference is found once, at the start, and serves for the whole flight. With a
        // clock two hours ahead of UTC it is -7200.
        TTemps utc;
        Pasa_a_UTC(TTemps(local), utc);
        now = utc.Segs1970();
        toUtc = now - local;
    }

    void SetRecorder(const TProtocolo& protocol, const DString& version, int serial) {
        track.Set_Datos_GPS(protocol.NomProtocolo, DString("Ver:") << version, DString() << serial, nullptr,
                            protocol.NomProtocolo3);
    }

    // The header must have set the datum and the time before the first point. Latitude comes first
    // here, but SetDegrees takes the longitude first.
    TPuntVol& AddPoint(const Line& line, Field latitude, Field longitude, double units, Field altitude) {
        TPuntVol& point = track.puntos.Anyade();
        point.Temps = now;
        point.Coord.SetDegrees(line.Lee_2sCPL(longitude) / units, line.Lee_2sCPL(latitude) / units);
        point.Coord.Convierte_Datum(datum, nmea::kInternalDatum);
        // The one altitude sent serves as both the barometric and the satellite one. It is set
        // after the change of datum, so that the change can't alter it.
        point.AlturaBaro = point.Coord.alt = float(line.Lee_2sCPL(altitude));
        point.VerificaValores();
        return point;
    }
};

float FromKmh(double speed) { return float(speed / nmea::kKmhPerMs); }

// ---- The slow form: a header, a point each second, the time and the wind now and then, an end

enum SlowLength { kEmpty = 0, kEnd = 5, kTimeAndWind = 15, kFlightData = 31, kHeader = 78, kLongHeader = 79 };

// Answers the flight's duration.
double Lee_Header(const Line& line, Flight& flight, const TProtocolo& protocol) {
    constexpr Field kSerial{5, 4}, kVersion{9}, kNumber{13}, kDate{15, 6}, kStart{21, 4}, kFinish{25, 4},
        kDatum{29}, kSite{31, 12}, kHighest{54, 4}, kClimb{66}, kSink{68};
    // A negative answer means that the code is unknown. Going on would put the points in the wrong
    // place, so the download ends here.
    flight.datum = Datums->Datum_Top_a_ZKV(line.Unsigned(kDatum));
    if (flight.datum < 0)
        throw_TErrorPr(true, "Datum No reconocido por Varno-GPS", DString() << line.Unsigned(kDatum));
    flight.SetRecorder(protocol, line.Copy(kVersion), line.Lee_2sCPL(kSerial));
    flight.StartsAt(line.Day(kDate) + line.Clock(kStart));
    TVolGPS& track = flight.track;
    const std::string_view site = line.Text(kSite);
    // The name ends at the first ".0". The search begins at 1, so a field that starts with ".0"
    // isn't cut to nothing.
    track.despegue = std::string(Trimmed(site.substr(0, site.find(".0", 1)))).c_str();
    track.numero_132 = line.Unsigned(kNumber);
    track.altura_max_fija = line.Lee_2sCPL(kHighest);
    // Both extremes come in tenths: "2D" is 45, or 4.5.
    track.vario_max_fijo = float(line.Unsigned(kClimb)) / 10;
    track.vario_min_fijo = float(line.Unsigned(kSink)) / 10;
    return line.Clock(kFinish) - line.Clock(kStart);
}

// Points carry no time in this form, so counting seconds may drift, and this line sets the count
// right. It has no date, hence the remainder: with the count at 23:59:58 and the clock at
// 00:00:05, the difference of -86393 becomes +7 and the flight passes into the next day.
void Lee_Time_Wind(const Line& line, Flight& flight) {
    constexpr Field kClock{0, 6}, kSpeed{6}, kDirection{8};
    constexpr int kCorrectedPoints = 6;
    // the nearest day
    flight.now += std::remainder(line.Clock(kClock) + flight.toUtc - flight.now, kSecondsPerDay);
    PointBlock& points = flight.track.puntos;
    // Before the first point there is no place for the wind, but the clock has been set.
    if (!points.Numero()) return;
    // The speed comes in halves of a km/h and the direction in steps of two degrees, so "5A" is
    // 180.
    points.Last().SetWindSpeed(FromKmh(line.Unsigned(kSpeed) * 0.5));
    points.Last().SetWindDirection(line.Unsigned(kDirection) * 2);
    // If the clock went back, the latest points would be later than the next one. They are held at
    // the new time, which keeps the order. If it went forward, nothing changes.
    for (int i = std::max(points.Numero() - kCorrectedPoints, 0); i < points.Numero(); i++)
        points[i].Temps = std::min<double>(points[i].Temps, flight.now);
}

void Lee_Flight_Data(const Line& line, Flight& flight) {
    constexpr Field kLatitude{0, 6}, kLongitude{6, 6}, kAltitude{12, 4}, kVario{16}, kAirSpeed{18},
        kGroundSpeed{20}, kTemperature{24, 3}, kFlags{29, 1};
    constexpr int kClimbing = 2, kFirstCoarseSpeed = 128, kCoarseSpeedOffset = 63;
    TPuntVol& point = flight.AddPoint(line, kLatitude, kLongitude, kHundredthsOfMinute, kAltitude);
    // The vario comes without a sign, and a flag tells whether it climbs: "15" is 21, so 2.1 with
    // the flag and -2.1 without it.
    point.Vario = float(line.Unsigned(kVario)) / (line.Unsigned(kFlags) & kClimbing ? 10.0f : -10.0f);
    point.SetAirSpeed(FromKmh(line.Unsigned(kAirSpeed) * 0.5));
    const int ground = line.Unsigned(kGroundSpeed);
    // One byte covers two scales: 127 is 63.5 km/h in halves, 128 is 65 in whole units, and 255
    // reaches 192.
    point.VelSuelo = FromKmh(ground < kFirstCoarseSpeed ? ground * 0.5 : ground - kCoarseSpeedOffset);
    point.SetTemperatura(float(line.Unsigned(kTemperature) / 10.0 + nmea::kZeroCelsius));
    // The time moves on after the point has taken it, so the first point has the time of the
    // start.
    flight.now++;
}

// ---- The fast form

// Answers the number of points.
int ReadFastHeader(const Line& line, Flight& flight, const TProtocolo& protocol, bool longVersion) {
    constexpr Field kMark{0, 3}, kSerial{6, 4}, kDate{12, 6}, kStart{18, 6}, kDatum{24}, kCount{26, 4};
    constexpr int kShortLength = 33, kLongLength = 38;
    const int length = line.text.strlen();
    if (length != kShortLength && length != kLongLength && length != kLongLength + 1) {
        DString text = PtrIdiomaDef->Comunicaciones[59];  // "A line of an unknown length"
        throw_TErrorPr(true, text << "\r\n Len: " << length << "\r\n Data: " << line.text, line.text);
    }
    const bool inLocalTime = line.Text(kMark) == "@tn";
    if (!inLocalTime && line.Text(kMark) != "@xc")
        throw_TErrorPr(true, "Error en el inicio del header", line.text);
    // The fields are placed as in the short header. The longer ones have one more character before
    // the serial number, which moves everything from there on by 1.
    const size_t shift = length != kShortLength;
    flight.datum = Datums->Datum_Top_a_ZKV(line.Unsigned(kDatum + shift));
    if (flight.datum < 0)  // "Unknown datum: "
        throw_TErrorPr(true, DString(PtrIdiomaDef->DudazUZI[56]) << line.Unsigned(kDatum + shift), "");
    flight.SetRecorder(protocol, line.Copy({kMark.width, longVersion ? 4u : 3u}),
                       line.Lee_2sCPL(kSerial + shift));
    const double start = line.Day(kDate + shift) + line.Clock(kStart + shift);
    // With the mark "@xc" the start is taken as UTC as it stands.
    inLocalTime ? flight.StartsAt(start) : void(flight.now = start);
    return line.Unsigned(kCount + shift);
}

// Short lines carry no time and count as one each 10 seconds. Longer ones tell the seconds since
// the start, so a lost line doesn't shift those after it.
void Lee_Punto_Track(const Line& line, Flight& flight, double start) {
    constexpr int kShortest = 23, kLongestShortForm = 25, kShortFormStep = 10;
    if (line.text.strlen() < kShortest) throw_TErrorPr(true, "Error en la longitud del paquete", line.text);
    if (line.text.strlen() <= kLongestShortForm) {
        constexpr Field kLatitude{4, 6}, kLongitude{10, 6}, kAltitude{16, 4};
        flight.AddPoint(line, kLatitude, kLongitude, kHundredthsOfMinute, kAltitude);
        flight.now += kShortFormStep;
    } else {
        constexpr Field kSeconds{4, 4}, kLatitude{10, 6}, kLongitude{16, 6}, kAltitude{22, 4};
        // Here the time is set before the point is added, because it is this point's own and not
        // the next one's.
        flight.now = start + line.Unsigned(kSeconds);
        flight.AddPoint(line, kLatitude, kLongitude, kFineUnits, kAltitude);
    }
}

}  // namespace

// Each line's length picks its reader. The header has to come first, since it sets the datum and
// the clock for the rest, and the sole way out without an error is the end line.
void TProtocoloTOP::Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool,
                                int) {
    constexpr double kSpareSteps = 1.1;
    Flight flight{tracks[0]};
    for (bool first = true;; first = false) {
        const Line line{RequireLine(port)};
        monitor.ThrowIfCancelled();
        switch (const int length = line.text.strlen()) {
            case kHeader:
            case kLongHeader:
                if (!first) throw WrongAnswerError(" Header recibido no en primer lugar", line.text);
                // A point comes each second, so the duration foretells their number, with a tenth
                // to spare: an hour gives 3960.
                monitor.Start(int(Lee_Header(line, flight, *this) * kSpareSteps));
                break;
            case kTimeAndWind:
                if (first) throw WrongAnswerError("Paquete de hora & viento recibido el primero", line.text);
                Lee_Time_Wind(line, flight);
                break;
            case kFlightData:
                if (first) throw WrongAnswerError("Paquete de posición recibido el primero", line.text);
                Lee_Flight_Data(line, flight);
                monitor.Progress2(STEP_TrackPoint);
                break;
            case kEnd:
                flight.track.campos_punto.Lee_CampoI_IGC(
                    "I073639VAR4042IAS4345HDT4648GSP4951WDI5254WVE5557TMP");
                return flight.track.RecalculateTodo();
            case kEmpty:
                throw_TErrorPr(true, PtrIdiomaDef->Comunicaciones[24], line.text);  // "An empty line"
            default:  // "A line of an unknown length"
                // "The instrument has sent a line of an..."
                throw_TErrorPr(true, DString(PtrIdiomaDef->Comunicaciones[59]) << "\r\n Data: " << length,
                               line.text);
        }
    }
}

void TProtocoloTOP_Rapido::Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port,
                                       bool, int) {
    constexpr int kMostMissing = 10;  // at the end
    Flight flight{tracks[0]};
    const int count = ReadFastHeader({RequireLine(port)}, flight, *this, Version_Larga);
    // Kept apart because the flight's time moves on with the points, while the longer lines count
    // from the start.
    const double start = flight.now;
    monitor.Start(count);
    Line line;
    // The count is tested first, so that no time is spent waiting for a line after the last.
    while (flight.track.NumeroPuntos() < count && Obten__rx(port, line.text, kPatient)) {
        Lee_Punto_Track(line, flight, start);
        monitor.Progress2(STEP_TrackPoint);
    }
    // A cancelled wait also leaves points missing, so this test comes before the one that would
    // call it silence.
    monitor.ThrowIfCancelled();
    // Of 100 points, 90 are enough and 89 are not.
    if (flight.track.NumeroPuntos() < count - kMostMissing) throw SilenceError();
    flight.track.RecalculateTodo();
}
