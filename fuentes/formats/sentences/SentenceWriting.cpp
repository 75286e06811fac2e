// Forming a sentence, and the standard ones that the program sends.
#include <cmath>

#include "formats/RecordText.h"
#include "formats/TrackAltitudes.h"
#include "formats/sentences/NmeaUnits.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "waypoints/TBaliza.h"

using namespace nmea;

TComandaNMEA_Tx::TComandaNMEA_Tx(const char* name, const char* talker) {
    kind = name;
    // Forma_Str_Enviar writes the fields in the order of this list, so the first field must be in
    // it before any writer adds its own.
    toSend.push_back(firstField = DString(talker) << name);
}

void TComandaNMEA_Base::Forma_Str_Enviar(DString& line) const {
    line = "$";
    // Comparing addresses finds the first field, which follows the "$" without a comma.
    for (const DString& field : toSend) line << (&field == toSend.data() ? "" : ",") << field;
    // Calculated before the star is appended, and from behind the "$", just as Lee does it.
    line << DString().Dsprintf("*%02X\r\n", Calcula_Checksum(line.c_str() + 1));
}

void TComandaNMEA_Base::Pon_Hora(const TTempsUTC& time, DString& field) {
    // Rounding must not make a 60th second: 59.9996 would become 60000 milliseconds and is held at
    // 59999, written "59.999".
    const int milliseconds = std::min(RoundIntI(time.Segundo * 1000.0), 59999);
    field.Dsprintf("%02d%02d%02d.%03d", time.Hora, time.Minuto, milliseconds / 1000, milliseconds % 1000);
}

void TComandaNMEA::Pon_Coordenada(double degrees, DString& value, DString& hemisphere, bool isLatitude,
                                  int decimals) {
    decimals = decimals < 0 ? 3 : std::min(decimals, 9);
    const auto perMinute = std::llround(std::pow(10, decimals));
    // Rounds once, in the smallest unit to be written, so that a carry reaches the degrees: 47
    // degrees 59.9996 minutes with three decimals is 2880000 units, or 2880 minutes, and gives
    // "4800.000" instead of "4760.000".
    const long long units = TruncInt64(std::abs(degrees) * 60 * double(perMinute) + 0.5),
                    minutes = units / perMinute;
    value.Dsprintf("%0*lld%02lld.%.*lld", isLatitude ? 2 : 3, minutes / 60, minutes % 60, decimals,
                   units % perMinute);
    // The figure was made from the absolute value, so the letter alone carries the sign.
    hemisphere = isLatitude ? (degrees < 0 ? "S" : "N") : (degrees < 0 ? "W" : "E");
}

void TComandaNMEA::Pon_Posicion(const TPuntoCoord& point, DString& latitude, DString& northSouth,
                                DString& longitude, DString& eastWest, int datum, int decimals) {
    // A copy, because the conversion changes the point in place.
    TPuntoCoord shifted = point;
    shifted.Convierte_Datum(kInternalDatum, datum);
    Pon_Coordenada(shifted.Lat(), latitude, northSouth, true, decimals);
    Pon_Coordenada(shifted.Lon(), longitude, eastWest, false, decimals);
}

void TComandaNMEA::AddPosition(const TPuntoCoord& point, int datum, int decimals) {
    // The list grows before the iterators are taken, since growing may move the fields and leave
    // earlier references dangling.
    toSend.resize(toSend.size() + 4);
    const auto end = toSend.end();
    Pon_Posicion(point, end[-4], end[-3], end[-2], end[-1], datum, decimals);
}

void TComandaNMEA::AddNumber(double value, int decimals) {
    const RecordText digits = RecordText().Fixed(value, decimals);
    toSend.emplace_back(digits.View().data(), int(digits.Size()));
}

void TComandaNMEA::AddFields(std::initializer_list<const char*> fields) {
    toSend.insert(toSend.end(), fields.begin(), fields.end());
}

void TComandaNMEA::Pon_Punt_Tiempo_Real(const char* sentence, const TDatosGPSActual& fix, int decimals) {
    constexpr int kUsualSatellites = 5;
    const std::string_view name = sentence;
    const double course = fix.Rumbo < 0 ? -1 : fix.Rumbo / kRadiansPerDegree;
    // Needs an object whose list is still empty; TComandaNMEA_Tx has already put a first field
    // there.
    toSend.push_back(DString("GP") << sentence);
    Pon_Hora(fix.Hora, toSend.emplace_back());
    if (name == "RMC") {
        // The fix is always sent as valid, here and with the "1" below; Valido isn't consulted, so
        // the caller has to decide.
        AddFields({"A"});
        AddPosition(fix.Coord, kInternalDatum, decimals);
        AddNumber(fix.Velocidad / kMsPerKnot, 1);
        AddNumber(course, 1);
        fix.Hora.A_Str_dd_mm_aa(toSend.emplace_back());
        return AddFields({"000.0", "E"});
    }
    AddPosition(fix.Coord, kInternalDatum, decimals);
    AddFields({"1"});
    AddNumber(fix.NumSatelites < 0 ? kUsualSatellites : fix.NumSatelites, 0);
    AddFields({"0"});
    // An unknown altitude leaves its field blank, so that the later ones keep their places.
    IsAltitude(fix.Coord.alt) ? AddNumber(fix.Coord.alt, 1) : AddFields({""});
    // The geoid's height is sent as 0, so the sum that GGAM's reader makes gives the altitude
    // back.
    AddFields({"M", "0", "M", "0", "0"});
    if (name != "GGAM") return;
    fix.Velocidad < 0 ? AddFields({"-1"}) : AddNumber(fix.Velocidad * kKmhPerMs, 1);
    // The sign for an unknown course, which the reader of GGAM takes back as such.
    course < 0 ? AddFields({"-1"}) : AddNumber(course, 1);
    AddText(fix.Id_Movil);
}

// What would end the field or the sentence becomes a blank.
void TComandaNMEA::AddText(DString field) {
    for (const char c : {',', '*', '$', '\r', '\n'}) field.Sustituye(c, ' ');
    toSend.push_back(std::move(field));
}

void TComandaNMEA::Pon_Baliza_WPL(const TBaliza& waypoint) {
    // Four fields of position, then the name: the order in which Lee_Comanda_WPL reads words 1 to
    // 5.
    AddPosition(waypoint.Coord, kInternalDatum);
    AddText(waypoint.nom_curt_GPS());
}
