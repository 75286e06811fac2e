/*
 * Converts between the raw fields of Garmin's records and the program's positions, altitudes,
 * times and texts. Positions change between WGS84 and the internal datum on the way, and texts for
 * the unit change their code page. Get yields 0 beyond the end of a record, so RequireSize has to
 * come first where a short record mustn't pass for one full of zeros.
 */
#include "devices/garmin/RecordFields.h"

#include "formats/RecordText.h"
#include "formats/sentences/NmeaUnits.h"
#include "formats/sentences/TErrorPr.h"
#include "geo/positions/TPuntoCoord.h"

namespace garmin {
namespace {

// Half a turn is 2^31 semicircles, so 45 degrees are 536870912.
constexpr double kSemicirclesPerDegree = 2147483648.0 / 180;
constexpr double kEpoch = 631065600;
constexpr int kDevicePage = 1, kProgramPage = 0;

}  // namespace

void RequireSize(std::string_view record, size_t size, int number) {
    if (record.size() < size) throw_TErrorPr(true, DString("Short Garmin record D") << number, "");
}

bool GetPosition(std::string_view record, size_t at, TPuntoCoord& position) {
    const double latitude = Get<int32_t>(record, at) / kSemicirclesPerDegree;
    position.SetDegrees(Get<int32_t>(record, at + sizeof(int32_t)) / kSemicirclesPerDegree, latitude);
    // `position` has been set by now, so after false it must not be used. The INT32_MAX that
    // PutPosition writes for a missing position is nearly 180 degrees and ends here.
    if (std::abs(latitude) > 90) return false;
    position.Convierte_Datum(nmea::kWgs84, nmea::kInternalDatum);
    return true;
}

void PutPosition(std::string& record, size_t at, const TPuntoCoord& position) {
    TPuntoCoord wgs84 = position;
    wgs84.Convierte_Datum(nmea::kInternalDatum, nmea::kWgs84);
    const auto semicircles = [&](double degrees) {
        return position.Rellenado() ? TruncInt(degrees * kSemicirclesPerDegree) : INT32_MAX;
    };
    Put<int32_t>(record, at, semicircles(wgs84.Lat()));
    Put<int32_t>(record, at + sizeof(int32_t), semicircles(wgs84.Lon()));
}

float GetAltitude(std::string_view record, size_t at) {
    constexpr float kLargest = 1e10f;
    const float altitude = Get<float>(record, at);
    // Turns kNoValue, other huge numbers and NaN, for which the comparison is false, into
    // kNoAltitude.
    return std::abs(altitude) < kLargest ? altitude : kNoAltitude;
}

float BelowWater(float altitude, float depth) {
    constexpr float kDeepest = 20000;
    // A depth of 12.5 gives -12.5; zero, negative and huge depths, kNoValue among them, leave the
    // altitude.
    return depth > 0 && depth < kDeepest ? -depth : altitude;
}

uint32_t Transforma_Tiempo_Garmin(double seconds) {
    // Times before Garmin's zero become 0 instead of wrapping round to a late one.
    return uint32_t(std::clamp(seconds - kEpoch, 0.0, double(UINT32_MAX)));
}

double Inv_Transforma_Tiempo_Garmin(double seconds) { return seconds + kEpoch; }

DString FromDevice(std::string_view bytes) {
    // The view needn't end in a zero, so it is copied first; c_str() then cuts the text at the
    // first zero within.
    DString text = std::string(bytes).c_str();
    text.SetCodepage(kDevicePage, kProgramPage);
    return text;
}

DString SoftwareText(int hundredths) {
    // The padding matters: 305 is "3.05", not "3.5".
    return hundredths > 0 ? DString().Dsprintf("%d.%02d", hundredths / 100, hundredths % 100) : DString();
}

std::string ToDevice(DString text) {
    text.ChangeCodepage(kDevicePage);
    return text.c_str();
}

DString Str_de_GarminFijo(std::string_view record, size_t at, size_t width) {
    DString text = FromDevice(From(record, at, width));
    text.Saca_Espacios_AntesDespues();
    return text;
}

void Str_a_GarminFijo(std::string& record, size_t at, size_t width, DString text) {
    text.A_Mayusculas();
    // Converted before it is cut and padded, so that `width` counts the unit's bytes. With a width
    // of 6, "Lago.wpt" becomes "LAGO" and two spaces, and "Waypoint1" becomes "WAYPOI".
    std::string field = ToDevice(text);
    field = field.substr(0, field.find('.'));
    field.resize(width, ' ');
    record.replace(at, width, field);
}

}  // namespace garmin
