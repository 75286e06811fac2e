// Garmin's records of tracks, times and live positions.
#include "devices/garmin/RecordFields.h"
#include "devices/garmin/TObjetoGarmin.h"
#include "formats/RecordText.h"
#include "formats/TrackAltitudes.h"
#include "formats/gpx/KeptGpx.h"
#include "formats/sentences/NmeaUnits.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "formats/sentences/TErrorPr.h"
#include "geo/positions/Distances.h"
#include "tracks/TVolGPS.h"

namespace garmin {
namespace {

// 0 can mean absent because the position begins there in each layout, so no optional field has
// that offset.
constexpr size_t kAbsent = 0, kTimeAt = 8;

// Position and time come first. Units leave the last bytes of 303 and 304 out, and have no flag there.
struct PointLayout {
    Record number;
    // size is the length that is written, shortest the least that is accepted when reading, and
    // newSegment the offset of the flag that begins a segment. A D304 goes out with 24 bytes but
    // may come in with 23.
    size_t size, shortest, newSegment;
    size_t altitude = kAbsent, depth = kAbsent, temperature = kAbsent;
    size_t distance = kAbsent, pulse = kAbsent, cadence = kAbsent;
    // Concerns sending only: without it the time goes out as 0, while reading takes the time from
    // every layout.
    bool writesTime = false;
};
constexpr PointLayout kPointLayouts[] = {
    {.number = D300, .size = 13, .shortest = 13, .newSegment = 12, .writesTime = true},
    {.number = D301, .size = 21, .shortest = 21, .newSegment = 20, .altitude = 12, .depth = 16},
    {.number = D302,
     .size = 25,
     .shortest = 25,
     .newSegment = 24,
     .altitude = 12,
     .depth = 16,
     .temperature = 20},
    {.number = D303, .size = 20, .shortest = 17, .newSegment = 17, .altitude = 12, .pulse = 16},
    {.number = D304,
     .size = 24,
     .shortest = 23,
     .newSegment = 22,
     .altitude = 12,
     .distance = 16,
     .pulse = 20,
     .cadence = 21,
     .writesTime = true},
};

const PointLayout& LayoutOf(int number) {
    // SetProt accepts any number from 300 to 309, so one without a layout, such as 305, is refused
    // only here, at the first point.
    const auto* layout = std::ranges::find(kPointLayouts, number, &PointLayout::number);
    if (layout == std::end(kPointLayouts))
        throw_TErrorPr(true, DString("Error: estructura D3XX desconocida D") << number, "");
    return *layout;
}

using Colours = TColoresIG;
// The index is the unit's colour number. DarkCyan stands at both 5 and 6, and the search in
// TColorIG_A_ColorGarmin stops at the first, so a track read with 6 is sent back with 5.
constexpr TColorIG kColours[] = {
    Colours::Black,    Colours::DarkRed,  Colours::DarkGreen, Colours::DarkYellow,
    Colours::DarkBlue, Colours::DarkCyan, Colours::DarkCyan,  Colours::LtGray,
    Colours::Gray,     Colours::LtRed,    Colours::LtGreen,   Colours::Yellow,
    Colours::LtBlue,   Colours::Magenta,  Colours::LtCyan,    Colours::White};
// Sent for a colour that the table lacks; a track that arrives with it gets a random colour.
constexpr int kNoColour = 255;
constexpr size_t kColourAt = 1, kTrackNameAt = 2, kLongestTrackName = 50;

[[noreturn]] void ThrowUnknownHeader(int number) {
    throw_TErrorPr(true, DString("Error, Unknown D31X structure ") << number, "");
}

// Year and hour take two bytes each, hence the explicit 4 and 6. Seconds are at 7, which makes the
// size 8.
enum TimeField : size_t { kMonthAt, kDayAt, kYearAt, kHourAt = 4, kMinuteAt = 6, kSecondAt, kTimeSize };

void ReadPvt(std::string_view record, TDatosGPSActual& fix) {
    enum : size_t {
        kHeight = 0,
        kError = 4,
        kFixKind = 16,
        kTimeOfWeek = 18,
        kLatitude = 26,
        kLongitude = 34
    };
    enum : size_t { kEast = 42, kNorth = 46, kSeaLevel = 54, kLeapSeconds = 58, kDays = 60, kSize = 64 };
    constexpr int kFirstRealFix = 2;
    constexpr double kLatestTime = UINT32_MAX;
    RequireSize(record, kSize, D800);
    const double latitude = Get<double>(record, kLatitude) / nmea::kRadiansPerDegree;
    const double longitude = Get<double>(record, kLongitude) / nmea::kRadiansPerDegree;
    // Whole days, plus the seconds into the week, less the leap seconds: 7000 days, 3600 s and 18
    // leap seconds give 604800000 + 3600 - 18 = 604803582.
    const double seconds = Get<uint32_t>(record, kDays) * kSecondsPerDay + Get<double>(record, kTimeOfWeek) -
                           Get<int16_t>(record, kLeapSeconds);
    const float east = Get<float>(record, kEast), north = Get<float>(record, kNorth);
    // NaN fails these tests too. One bad number rejects the whole record: only Valido changes, and
    // the other fields keep what they held.
    const bool sound = std::abs(latitude) <= 90 && std::abs(longitude) <= 180 &&
                       std::abs(seconds) < kLatestTime && std::isfinite(std::hypot(east, north));
    // A record with good numbers but a fix kind below 2 is still copied into the fix, though
    // marked invalid.
    fix.Valido = sound && Get<int16_t>(record, kFixKind) >= kFirstRealFix;
    if (!sound) return;
    fix.Coord.SetDegrees(longitude, latitude);
    fix.Coord.Convierte_Datum(nmea::kWgs84, nmea::kInternalDatum);
    // The first value is measured from the ellipsoid and the second is the ellipsoid's height
    // above sea level, so 450 and -50 give 400 above the sea.
    fix.Coord.alt = GetAltitude(record, kHeight) + GetAltitude(record, kSeaLevel);
    fix.HDOP = Get<float>(record, kError);
    fix.Hora = TTemps(Inv_Transforma_Tiempo_Garmin(seconds));
    fix.Velocidad = std::hypot(east, north);
    // East comes first so that the angle runs clockwise from north: east 1 and north 0 give a
    // quarter turn.
    fix.Rumbo = float(Normaliza_AnguloRad(std::atan2(east, north)));
}

void ReadSatellites(std::string_view record, TDatosGPSActual& fix) {
    constexpr size_t kCount = 12, kEntrySize = 7;
    constexpr int kNoSatellite = 255, kStrongestSignal = 65279, kUsedBit = 4;
    RequireSize(record, kCount * kEntrySize, kSatelliteList);
    fix.ResetSats();
    int used = 0;
    ByteReader in(record);
    for (size_t i = 0; i < kCount; i++) {
        // The order of these reads is the layout of an entry: 1 + 2 + 1 + 2 bytes, and one more
        // for the flags makes 7.
        const int number = in.U8(), signal = in.U16(), elevation = in.U8(), azimuth = in.U16();
        const bool inUse = in.U8() & kUsedBit;
        used += inUse;
        // Unused slots are added as satellite 0, so the list gets twelve entries each time.
        // Signals are scaled to thousandths of 65536, so 32768 becomes 500; above 65279 they count
        // as none.
        fix.AnyadeSat(number == kNoSatellite ? 0 : number, float(elevation), float(azimuth),
                      signal <= kStrongestSignal ? float(signal) * 1000 / 65536 : 0, inUse);
    }
    // -1 means unknown, as it does for units that send no satellites.
    fix.NumSatelites = used ? used : -1;
}

}  // namespace

TColorIG ColorGarmin_A_TColorIG(int number) {
    // The cast turns a negative number into a huge one, so one comparison covers both ends.
    return size_t(number) < std::size(kColours) ? kColours[number] : Colours::Black;
}

int TColorIG_A_ColorGarmin(TColorIG colour) {
    const TColorIG* found = std::ranges::find(kColours, colour);
    return found == std::end(kColours) ? kNoColour : int(found - kColours);
}

// ---- Tracks

void TObjetoGarmin::operator>>(TPuntVol& point) const {
    const PointLayout& layout = LayoutOf(number);
    RequireSize(datos, layout.shortest, number);
    // A point without a position is kept, but marked as having no valid fix.
    if (!GetPosition(datos, 0, point.Coord)) {
        point.Estado.valid_fix = false;
        point.Estado.LetraIGC = 'V';
    }
    const auto time = Get<uint32_t>(datos, kTimeAt);
    point.Temps = Inv_Transforma_Tiempo_Garmin(time == UINT32_MAX ? 0 : time);
    // A shortened record counts as joined, and its flag is not looked at: a D304 of 23 bytes does
    // have a byte 22, but it isn't taken for the flag.
    point.Estado.joined = datos.size() < layout.size || !datos[layout.newSegment];

    float altitude = layout.altitude ? GetAltitude(datos, layout.altitude) : kNoAltitude;
    // Has to precede SetAlturaGPS, since a depth can change the altitude.
    if (layout.depth) altitude = BelowWater(altitude, Get<float>(datos, layout.depth));
    point.SetAlturaGPS(altitude);
    // Only D303 and D304, the layouts with a pulse, get this mark for a missing altitude.
    if (layout.pulse && altitude == kNoAltitude) point.Estado.valid_altitude = false;
    if (layout.temperature)
        point.SetTemperatura(GetAltitude(datos, layout.temperature) + float(nmea::kZeroCelsius));
    if (layout.distance) point.DistAcum = std::max(GetAltitude(datos, layout.distance), -1.0f);
    if (layout.pulse) point.SetHRMPulso(Get<uint8_t>(datos, layout.pulse));
    if (layout.cadence) point.SetRPMCadencia(Get<uint8_t>(datos, layout.cadence));
}

TObjetoGarmin& TObjetoGarmin::operator<<(const TPuntVol& point) {
    const PointLayout& layout = LayoutOf(number);
    // Bytes that no field fills go out as 0, such as the last two of a D303.
    datos.assign(layout.size, '\0');
    PutPosition(datos, 0, point.Coord);
    if (layout.writesTime) Put(datos, kTimeAt, Transforma_Tiempo_Garmin(point.Temps));
    datos[layout.newSegment] = !point.Estado.joined;
    // An altitude below sea level is sent as 0.
    if (layout.altitude) Put(datos, layout.altitude, std::max(FilledAltitude(point), 0.0f));
    if (layout.depth) Put(datos, layout.depth, kNoValue);
    if (layout.temperature)
        Put(datos, layout.temperature, float(point.GetTemperatura() - nmea::kZeroCelsius));
    if (layout.distance) Put(datos, layout.distance, float(point.DistAcum));
    // Limited to one byte: 300 goes out as 255, and -1 as 0 instead of wrapping round to 255.
    if (layout.pulse) Put(datos, layout.pulse, uint8_t(std::clamp(point.GetHRMPulso(), 0, UINT8_MAX)));
    if (layout.cadence) Put(datos, layout.cadence, point.Cadencia);
    return *this;
}

void TObjetoGarmin::operator>>(TVolGPS& track) const {
    if (number != D310 && number != D311 && number != D312) ThrowUnknownHeader(number);
    RequireSize(datos, kTrackNameAt, number);
    // D311 has an index instead of a colour and a name, so its track becomes black and nameless.
    // The cast keeps 255 from being read as -1 where char is signed.
    const int colour = number == D311 ? 0 : uint8_t(datos[kColourAt]);
    track.nombre_en_gps = number == D311 ? DString() : FromDevice(datos.substr(kTrackNameAt));
    track.color = colour == kNoColour ? track.Set_Color_Aleatorio() : ColorGarmin_A_TColorIG(colour);
}

TObjetoGarmin& TObjetoGarmin::SetTrackHeader(const TVolGPS& track, int index) {
    constexpr char kShown = 1;
    // The index goes low byte first: 300 becomes 44 and 1. In the other headers the name is cut
    // after its conversion, so the limit counts bytes as sent; with two bytes before it and the
    // final zero, a record has at most 53.
    if (number == D311)
        datos = {char(index), char(index >> 8)};
    else if (number == D310 || number == D312)
        datos = std::string{kShown, char(TColorIG_A_ColorGarmin(track.color))} +
                ToDevice(NameInGpx(track, track.nombre)).substr(0, kLongestTrackName) + '\0';
    else
        ThrowUnknownHeader(number);
    return *this;
}

// ---- Times and fixes

void TObjetoGarmin::operator>>(TTempsUTC& time) const {
    if (number != D600 && number != D601) throw_TErrorPr(true, "Error: estructura D6XX desconocida", "");
    RequireSize(datos, kTimeSize, number);
    const auto byte = [&](size_t at) { return Get<uint8_t>(datos, at); };
    time = TTempsUTC(Get<uint16_t>(datos, kYearAt), byte(kMonthAt), byte(kDayAt),
                     Get<uint16_t>(datos, kHourAt), byte(kMinuteAt), byte(kSecondAt));
}

TObjetoGarmin& TObjetoGarmin::operator<<(const TTempsUTC& time) {
    // Stricter than reading, which takes D601 as well.
    if (number != D600) throw_TErrorPr(true, "Error: estructura D6XX desconocida", "");
    datos.assign(kTimeSize, '\0');
    datos[kMonthAt] = char(time.Mes), datos[kDayAt] = char(time.Dia);
    Put(datos, kYearAt, uint16_t(time.Anyo));
    Put(datos, kHourAt, uint16_t(time.Hora));
    datos[kMinuteAt] = char(time.Minuto), datos[kSecondAt] = char(time.Segundo);
    return *this;
}

void TObjetoGarmin::operator>>(TDatosGPSActual& fix) const {
    if (number == D800) return ReadPvt(datos, fix);
    if (number == kSatelliteList) return ReadSatellites(datos, fix);
    throw_TErrorPr(true, "Error: Unknown D8XX structure.", "");
}

}  // namespace garmin
