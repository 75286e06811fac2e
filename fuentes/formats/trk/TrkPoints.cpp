/*
 * Turns a track point into a T line and back, with an optional t line for the drawing data of the
 * section that starts there. Words are found by position alone, so writer and reader must agree on
 * the order that the Word list fixes, and unknown values are written as placeholders to keep later
 * words in place. The reader carries state from line to line: the form and datum shift set by its
 * caller, the last date, and the word counts of the last two lines.
 */
#include "formats/trk/TrkPoints.h"

#include <algorithm>
#include <cmath>

#include "elements/attachments/TContenedor.h"
#include "formats/FileWork.h"
#include "settings/TConfig.h"
#include "tracks/TrackWidth.h"

namespace {

// clang-format off
enum Word : size_t {
    // Positions in a T line split at blanks. AddPosition and AddValues write in this order without
    // using these names, so a new word has to go at the end and into both sides.
    Letter, Zone, FirstCoordinate, SecondCoordinate, Date, Time, Joined, Altitude, GroundSpeed, AirSpeed, WindSpeed,
    WindDirection, Vario, Temperature, Satellites, GroundAltitude, Heading, HeartRate, Cadence, WheelSpeed, Distance,
    WordCount
};
// clang-format on

constexpr int kAngleDecimals = 8, kDegreesPerHeading = 2;
constexpr int kLeastSpeedDecimals = 3;  // a receiver at rest tells a little speed, and 0 is none at all
constexpr double kNowhere = 360;        // the latitude of a point without a position

// South and west are told by the letter, not by a sign: "2.5W" gives -2.5. A word without such a
// letter, like a UTM coordinate, keeps its value.
double ParseAngle(std::string_view word) {
    return word.ends_with('S') || word.ends_with('W') ? -ParseReal(word) : ParseReal(word);
}

// A line may end early; the values it lacks stay as the point had them.
void ReadValues(std::span<const std::string_view> words, TPuntVol& point) {
    const auto has = [&](Word word) { return word < words.size(); };
    const auto real = [&](Word word) { return float(ParseReal(words[word])); };
    if (has(Altitude)) point.SetAltura(real(Altitude));
    if (has(GroundSpeed)) point.VelSuelo = std::max(real(GroundSpeed), -1.0f);
    if (has(AirSpeed)) point.SetAirSpeed(real(AirSpeed));
    if (has(WindSpeed)) point.SetWindSpeed(real(WindSpeed));
    if (has(WindDirection)) point.SetWindDirection(ParseInt(words[WindDirection]));
    if (has(Vario)) point.Vario = real(Vario);
    if (has(Temperature)) point.SetTemperatura(real(Temperature));
    if (has(Satellites)) point.Estado.satellites = int8_t(ParseInt(words[Satellites]));
    if (has(GroundAltitude)) point.AlturaSuelo = real(GroundAltitude);
    // Stored in steps of two degrees so that a full circle fits in a byte: 275 becomes 137 and is
    // written again as 274. A negative number means no heading and leaves the field alone.
    if (const int heading = has(Heading) ? ParseInt(words[Heading]) : -1; heading >= 0)
        point.Estado.heading = uint8_t(heading % 360 / kDegreesPerHeading);
    if (has(HeartRate)) point.SetHRMPulso(ParseInt(words[HeartRate]));
    if (has(Cadence)) point.SetRPMCadencia(ParseInt(words[Cadence]));
    if (has(WheelSpeed)) point.SetRPMVelocidad(real(WheelSpeed));
    if (has(Distance)) point.DistAcum = ParseReal(words[Distance]);
}

}  // namespace

// Any setting other than UTM is saved as latitude and longitude. Guarda_TRK puts the same result
// in the U record and in the writer, which have to match.
EProyeccion TrkCoordinateForm() {
    return Config->Coordenadas.Sistema_Guardar == PROY_UTM ? PROY_UTM : PROY_LatLon;
}

void TrkPointWriter::Crea_Str_TRK(RecordText& text, const TPuntVol& point) const {
    text << "T  ";
    AddPosition(text, point.Coord);
    const CivilTime time(point.Temps);
    (text << ' ').Date(time) << ' ';
    (text.Clock(time) << '.').Padded(time.millisecond, 3) << (point.Estado.joined ? " s" : " N");
    AddValues(text, point);
    text << kLineEnd;

    // The section and the attachments follow the T line because the reader gives them to the
    // latest point.
    if (point.DatosTramo()) AddSection(text, point);
    if (const DString lines = WaypointAttachments(point, &TContenedor::Guarda_TRK, file_); lines.strlen())
        text << lines.View() << kLineEnd;
}

void TrkPointWriter::AddPosition(RecordText& text, const TPuntoCoord& position) const {
    // A point without a position is written in the "A" form even in a UTM file, with latitude 360.
    // ReadPosition goes by that zone letter, so both kinds can stand in one file.
    if (form_ == PROY_UTM && position.Rellenado()) {
        DString words;
        position.Graba_Str(words, " ", form_);
        text << words.View();
        return;
    }
    const double latitude = position.Rellenado() ? position.Lat() : kNowhere, longitude = position.Lon();
    (text << "A ").Fixed(std::abs(latitude), kAngleDecimals) << degreeSign_ << (latitude < 0 ? "S " : "N ");
    text.Fixed(std::abs(longitude), kAngleDecimals) << degreeSign_ << (longitude < 0 ? 'W' : 'E');
}

void TrkPointWriter::AddValues(RecordText& text, const TPuntVol& point) const {
    const auto real = [&](double value) { (text << ' ').Fixed(value, decimals_); };
    // Writes `none` for an unknown value, since leaving the word out would move all later ones.
    const auto optional = [&](bool known, double value, const char* none) {
        if (known) return real(value);
        text << ' ' << none;
    };
    const float altitude = StoredAltitude(point, source_);
    optional(IsAltitude(altitude), altitude, "-9999");
    (text << ' ').Fixed(point.VelSuelo, std::max(decimals_, kLeastSpeedDecimals));
    // Derived air speed and wind are stored as 0, so that they are not read back as measured
    // values.
    real(point.HasDerivedAirSpeed() ? 0 : point.VelAire());
    real(point.HasDerivedWind() ? 0 : point.VelViento());
    text << ' ' << (point.HasDerivedWind() ? 0 : point.DirViento());
    real(point.Vario);
    optional(point.TieneTemperatura(), point.GetTemperatura(), "-1");
    text << ' ' << point.Estado.satellites;
    real(point.Estado.painted_ground ? -1 : point.AlturaSuelo);
    const int heading = point.Estado.heading;
    text << ' ' << (heading == TFlagsPunt::kNoHeading ? -1 : heading * kDegreesPerHeading);
    text << ' ' << point.GetHRMPulso() << ' ' << point.GetRPMCadencia();
    optional(point.TieneRPMVelocidad(), point.GetRPMVelocidad(), "-1");
    if (!point.Coord.Rellenado()) real(point.DistAcum);  // which no place tells
}

void TrkPointWriter::AddSection(RecordText& text, const TPuntVol& point) const {
    const TDatosTramoTrack& section = *point.DatosTramo();
    if (!section.IsSet()) return;
    DString name = section.Nombre;
    // The name stands between '|' marks, so one inside it would split the field.
    name.Sustituye('|', ' ');
    (text << "t " << section.Color.color << '|').OneLine(name.View());
    (text << '|' << section.AnchoPx << '|' << section.TipoLinea << '|').Fixed(section.AnchoM, decimals_)
        << kLineEnd;
    if (const DString lines = SectionAttachments(point, &TContenedor::Guarda_TRK, file_); lines.strlen())
        text << lines.View() << kLineEnd;
}

bool TrkPointReader::Lee_de_TRK(std::string_view line, TPuntVol& point) {
    std::string_view words[WordCount];
    wordsBefore_ = std::exchange(words_, SplitAtBlanks(line, words));
    // Date and time are the last words a point cannot do without. With exactly six words the
    // Joined word is empty, and the point counts as joined.
    if (words_ <= Time ||
        !ReadPosition(words[Zone], words[FirstCoordinate], words[SecondCoordinate], point.Coord))
        return false;
    point.Temps = DayOf(words[Date]) + ParseClock(words[Time]);
    point.Estado.joined = !words[Joined].starts_with('N');
    ReadValues({words, words_}, point);
    return true;
}

bool TrkPointReader::ReadPosition(std::string_view zone, std::string_view first, std::string_view second,
                                  TPuntoCoord& position) const {
    double x = ParseAngle(first), y = ParseAngle(second);
    // x is the longitude or easting and y the latitude or northing, but the writer puts latitude
    // first: "41.5N 2.1E" is swapped to x 2.1, y 41.5.
    if (first.ends_with('N') || first.ends_with('S')) std::swap(x, y);
    // Latitude 360 is a success that leaves the position unset. ImportPosition is given the datum
    // shift, while the projected form below has to apply it in a separate step.
    if (form == PROY_LatLon || zone == "A") return y == kNowhere || ImportPosition(shift, x, y, position);
    if (!position.Lee_ProyStandard(form, ToText(zone), x, y)) return false;
    shift.Convierte({&position, 1});
    return true;
}

double TrkPointReader::DayOf(std::string_view date) {
    // Neighbouring points mostly share a date, so it is parsed again only when the word changes.
    // An unreadable date gives 0 and is remembered in the same way.
    if (date != date_) {
        date_ = date;
        TTemps day;
        day_ = day.Lee_Fecha_mmm_aa(date_.c_str()) ? StartOfDay(day.Anyo, day.Mes, day.Dia) : 0;
    }
    return day_;
}

void TrkPointReader::Lee_de_TRK_Extra(std::string_view line, TPuntVol& point) {
    std::string_view words[5];
    // Fields missing at the end keep the section's values. "255|Pass|3|0|2.5" sets colour 255, the
    // name, 3 pixels, line type 0 and 2.5 metres.
    const size_t count = SplitFields(From(line, 2), '|', words);
    if (count == 0) return;
    TDatosTramoTrack& section = point.CreateSectionData();
    section.Color = uint32_t(TruncInt64(ParseReal(words[0])));
    if (count > 1) section.Nombre = ToText(words[1]);
    if (count > 2) section.AnchoPx = int16_t(std::clamp(ParseInt(words[2]), -1, kWidestTrack));
    if (count > 3) section.TipoLinea = int16_t(ParseInt(words[3]));
    if (count > 4) section.AnchoM = float(ParseReal(words[4]));
}
