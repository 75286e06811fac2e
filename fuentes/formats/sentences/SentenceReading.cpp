// The frame of a sentence, and the sentences of receivers and instruments.
#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/TUnidades.h"
#include "formats/RecordText.h"
#include "formats/sentences/NmeaUnits.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "formats/sentences/TErrorPr.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"

using namespace nmea;

namespace {

constexpr double kNoValue = 0.001;  // receivers write 0 for an altitude that they don't know

float Real(const char* word) { return float(ParseReal(word)); }
float FromKnots(const char* word) { return float(ParseReal(word) * kMsPerKnot); }
float FromKmh(const char* word) { return float(ParseReal(word) / kKmhPerMs); }
float FromDegrees(const char* word) { return float(ParseReal(word) * kRadiansPerDegree); }
// The -1 stands for no course at all: readers and Pon_Punt_Tiempo_Real test for a negative value
// before they use one.
float CourseOf(const char* word) { return *word ? FromDegrees(word) : -1; }  // blank while one stands
float FromCelsius(const char* word) { return float(ParseReal(word) + kZeroCelsius); }

// Compares the text, so whatever isn't exactly "0" passes here. FixPositionAt then asks for a
// position as well.
bool HasQuality(std::string_view word) { return word != "0"; }

// A minimum of zero or less turns the test off. RMC has no count of its own, so there the count
// that an earlier sentence left in the fix is what gets tested.
bool HasEnoughSatellites(const TDatosGPSActual& fix) {
    const int fewest = Config->TiempoReal.MINSatellitesPosition;
    return fewest <= 0 || fix.NumSatelites >= fewest;
}

// A time of day without a date lies on the day that is nearest to the last fix.
void ReadNearestTime(TTempsUTC& time, const char* hhmmss) {
    // Lee_Hora sets only the clock here, so the time must already have a date to stand on.
    if (time.Es_NULL()) time.Set_Ahora();
    const int hourBefore = time.Hora;
    TComandaNMEA::Lee_Hora(time, hhmmss);
    // A jump of more than 12 hours means that midnight lies between: after 23:59:58, "000001"
    // turns hour 23 into 0, and a day is added; the other way round, one is taken off. For a blank
    // word Lee_Hora has put the present time, which needs no shift.
    if (!*hhmmss || std::abs(time.Hora - hourBefore) <= 12) return;
    time += time.Hora < hourBefore ? kSecondsPerDay : -kSecondsPerDay;
}

void ReadGgaAltitude(const TPalabrasStr& words, TPuntoCoord& position, const TConfigPuerto& port) {
    // Leaves the kNoAltitude that FixPositionAt has put.
    if (std::abs(ParseReal(words[9])) < kNoValue) return;
    double altitude = Metres(ParseReal(words[9]), words[10]) + port.altitudeOffset;
    // The port says that this receiver counts from the ellipsoid, so the geoid's height there is
    // taken off: 150 m with a geoid of 50 m gives 100 m. If the sentence has no such height, it is
    // calculated from the position, which must therefore be read first.
    if (port.ellipsoidAltitude) {
        const double geoid = Metres(ParseReal(words[11]), words[10]);
        altitude -= std::abs(geoid) < kNoValue ? Calcula_Altura_Geoide(position) : geoid;
    }
    position.alt = float(altitude);
}

float AltitudeOfPressure(float pascals) {
    // The pascals become hectopascals, and 260 to 1051 of them become 0 to 1, the variable of the
    // polynomial below.
    const float x = (pascals / 100 - 260) / 791;
    const float altitude =
        (((((3746 * x - 15261) * x + 26848) * x - 28086) * x + 21997) * x - 19661) * x + 10107;
    // Near the ends the curve passes the limits: x = 0 gives 10107, held at 9999, and x = 1 gives
    // -310, held at -300. NaN is caught first, because clamp would let it through.
    return std::isnan(altitude) ? 0 : std::clamp(altitude, -300.0f, 9999.0f);
}

}  // namespace

// ---- Frame and fields

int TComandaNMEA_Base::Calcula_Checksum(const char* bytes, int length) {
    int sum = 0;
    // A negative length means up to the terminating zero. Bytes are taken as unsigned, so that one
    // above 127 doesn't spread its sign and the result stays within two hexadecimal digits.
    for (const char c : length < 0 ? std::string_view(bytes) : std::string_view(bytes, size_t(length)))
        sum ^= static_cast<unsigned char>(c);
    return sum;
}

void TComandaNMEA_Base::Lee_Hora(TTempsUTC& time, const char* hhmmss, const char* ddmmyy) {
    // Sets date and clock alike, even when a date was passed.
    if (!*hhmmss) return time.Set_Ahora();
    const std::string_view clock = hhmmss, date = ddmmyy ? ddmmyy : "";
    time.Hora = ParseInt(From(clock, 0, 2));
    time.Minuto = ParseInt(From(clock, 2, 2));
    // The seconds are all that follows the minutes, with their fraction: "123519.50" gives 12, 35
    // and 19.5.
    time.Segundo = float(std::clamp(ParseReal(From(clock, 4)), 0.0, 100.0));
    if (date.empty()) return;
    time.Dia = ParseInt(From(date, 0, 2));
    time.Mes = ParseInt(From(date, 2, 2));
    // "230394" gives 1994, since 94 isn't below 70; a year "24" would give 2024.
    time.Anyo = FullYear(ParseInt(From(date, 4, 2)));
}

double TComandaNMEA_Base::Lee_Altura4(const char* first, const char* firstUnit, const char* second,
                                      const char* secondUnit) {
    // Both parts are read as whole numbers, each in its own unit. GGAM passes its words 9 to 12:
    // "120", "M", "48", "M" gives 168.
    return Metres(ParseInt(first), firstUnit) + Metres(ParseInt(second), secondUnit);
}

bool TComandaNMEA::Lee(const char* line, TErrorPr& error) {
    words.Vacia();
    // Cleared before anything can fail, so that a bad line doesn't keep the flags of the one
    // before.
    hasChecksum = checksumValid = false;
    // Whatever stands before the "$" is skipped, such as the rest of a line that was cut.
    const char* dollar = std::strchr(line, '$');
    if (!dollar) {
        error = TErrorPr(true, "Wrong NMEA message. ($ symbol not found)", line);
        return false;
    }
    text = dollar + 1;
    const std::string_view sentence = text.View().substr(0, std::strcspn(text, "\r\n"));
    // Without a star this is npos, and the next line then takes the whole sentence as fields.
    const size_t star = sentence.find('*');
    const std::string_view fields = sentence.substr(0, star);
    body_.Set(fields.data(), int(fields.size()));
    if (fields.ends_with(',')) body_ << ',';  // so that the last, empty field counts
    words.Lee(body_, ",", -1, true);
    firstField = words[0];
    // "GPGGA" becomes "GGA", while a bare "GGA" stays whole. Two letters go whatever they are, so
    // a maker's own "PMGNWPL" becomes "GNWPL".
    kind = words[0] + (firstField.strlen() > 3 ? 2 : 0);
    // A sentence without a checksum is accepted; hasChecksum stays false to tell so.
    if (star == sentence.npos) return true;

    const std::string_view digits = sentence.substr(star + 1, 2);
    if (star == 0 || digits.size() < 2) {
        error = TErrorPr(true, "Error in NMEA message in checksum section", line);
        return false;
    }
    // Stays -1 if the digits don't begin with a hexadecimal one, and no checksum equals that.
    int received = -1;
    std::from_chars(digits.data(), digits.data() + 2, received, 16);
    // Covers what lies between "$" and "*", both excluded, and not body_, which may have got a
    // comma more.
    checksum = Calcula_Checksum(fields.data(), int(fields.size()));
    hasChecksum = true;
    checksumValid = received == checksum;
    return true;
}

bool TComandaNMEA::Lee_Coordenada(const char* value, const char* hemisphere, double& degrees) {
    // The point is required, which also turns away blank words. On failure `degrees` keeps its
    // value.
    if (!std::strchr(value, '.')) return false;
    // Degrees and minutes are packed in one number: "4807.038" is 48 degrees and 7.038 minutes, so
    // 48 + 7.038 / 60 = 48.1173.
    const double packed = ParseReal(value), whole = std::trunc(packed / 100);
    degrees = whole + (packed - whole * 100) / 60;
    if (*hemisphere == 'S' || *hemisphere == 'W') degrees = -degrees;
    return true;
}

bool TComandaNMEA::Lee_Posicion(TPuntoCoord& point, const char* latitude, const char* northSouth,
                                const char* longitude, const char* eastWest, int datum) {
    double north = 0, east = 0;
    // Both halves are read before the point is touched, so a failure leaves it as it was.
    if (!Lee_Coordenada(latitude, northSouth, north) || !Lee_Coordenada(longitude, eastWest, east))
        return false;
    // Longitude goes first. The figures are in the sentence's datum until the next line converts
    // them.
    point.SetDegrees(east, north);
    point.Convierte_Datum(datum, kInternalDatum);
    return true;
}

bool TComandaNMEA::PositionAt(int word, TPuntoCoord& point, int datum) const {
    return Lee_Posicion(point, words[word], words[word + 1], words[word + 2], words[word + 3], datum);
}

// A valid fix stays so only with a position. False: there is one, but it can't be read.
bool TComandaNMEA::FixPositionAt(int word, TDatosGPSActual& fix, const TConfigPuerto& port) const {
    // A blank latitude only makes the fix invalid; the sentence still counts as read.
    fix.Valido = fix.Valido && std::strlen(words[word]) > 2;
    if (!fix.Valido) return true;
    if (!PositionAt(word, fix.Coord, port.datum)) return false;
    // Otherwise the height of an earlier fix would pass for this one's. GGA and GGAM fill it in
    // afterwards; RMC and GLL have none to give.
    fix.Coord.alt = kNoAltitude;
    return true;
}

// ---- Fixes

bool TComandaNMEA::Lee_Punt_Tiempo_Real_GGA(TDatosGPSActual& fix, const TConfigPuerto& port) const {
    if (words.Numero < 7) return false;
    fix.Sentencia = text;
    // Relies on the time that the last fix left here, so the caller should pass the same object
    // again.
    ReadNearestTime(fix.Hora, words[1]);
    fix.Valido = HasQuality(words[6]);
    fix.Diferencial = std::string_view(words[6]) == "2";
    if (words.Numero > 7) {
        fix.NumSatelites = ParseInt(words[7]);
        fix.Valido = fix.Valido && HasEnoughSatellites(fix);
    }
    // Comes before ReadGgaAltitude, since it resets the altitude and gives the position for the
    // geoid.
    if (!FixPositionAt(2, fix, port)) return false;
    if (!fix.Valido) return true;
    fix.Id_Movil = "";
    if (words.Numero > 10) {
        fix.HDOP = Real(words[8]);
        ReadGgaAltitude(words, fix.Coord, port);
    }
    return true;
}

bool TComandaNMEA::Lee_Punt_Tiempo_Real_RMC(TDatosGPSActual& fix, const TConfigPuerto& port) const {
    if (words.Numero < 7) return false;
    fix.Sentencia = text;
    // Today's date serves when the sentence has no date field, or a blank one and no earlier fix.
    if (words.Numero < 10 || fix.Hora.Es_NULL()) fix.Hora.Set_Ahora();
    Lee_Hora(fix.Hora, words[1], words[9]);
    // The count is that of the last sentence that told one.
    fix.Valido = std::string_view(words[2]) == "A" && HasEnoughSatellites(fix);
    if (!FixPositionAt(3, fix, port)) return false;
    if (words.Numero > 7) fix.Velocidad = FromKnots(words[7]);
    if (words.Numero > 8) fix.Rumbo = CourseOf(words[8]);
    // A variation to the west counts as negative and is then subtracted: course 90 with 5 W gives
    // a magnetic 95. Without a variation or a course the magnetic one is -1.
    const float eastward = FromDegrees(words[10]) * ((*words[11] | ' ') == 'w' ? -1.0f : 1.0f);
    fix.Rumbo_Magnetico =
        *words[10] && fix.Rumbo >= 0 ? float(Normaliza_AnguloRad(fix.Rumbo - eastward)) : -1;
    return true;
}

bool TComandaNMEA::Lee_Punt_Tiempo_Real_GLL(TDatosGPSActual& fix, const TConfigPuerto& port) const {
    if (words.Numero < 5) return false;
    fix.Sentencia = text;
    // Without a status field the fix keeps the validity it came with.
    if (words.Numero > 6) fix.Valido = (*words[6] | ' ') == 'a';
    if (!FixPositionAt(1, fix, port)) return false;
    // The nearest day is therefore sought from the computer's clock, not from the last fix as in
    // GGA.
    fix.Hora.Set_Ahora();
    // Tells whether the time is the sentence's own or just the present one.
    fix.Hora_Fuente = *words[5] != 0;
    ReadNearestTime(fix.Hora, words[5]);
    return true;
}

bool TComandaNMEA::Lee_Punt_Tiempo_Real_GGAM(TDatosGPSActual& fix, const TConfigPuerto& port) const {
    // When the settings ask for checksums, a sentence without one is refused too, since
    // checksumValid is then false.
    if (words.Numero < 13 || (!checksumValid && Config->TiempoReal.Use_Checksum_NMEA)) return false;
    fix.Sentencia = text;
    fix.Hora.Set_Ahora();
    Lee_Hora(fix.Hora, words[1]);
    fix.Valido = HasQuality(words[6]);
    fix.Estado = TDatosGPSActual::kDataReceived;
    fix.NumSatelites = ParseInt(words[7]);
    if (!FixPositionAt(2, fix, port)) return false;
    if (!fix.Valido) {
        // Nothing of the previous movement may remain with an invalid fix.
        fix.Velocidad = fix.Rumbo = -1;
        return true;
    }
    fix.HDOP = Real(words[8]);
    fix.Coord.alt = float(Lee_Altura4(words[9], words[10], words[11], words[12]));
    // A "-1" means unknown and must stay -1 instead of being converted like a speed. A blank word
    // leaves the value that the fix had; the same holds for the course below.
    if (*words[15]) fix.Velocidad = Real(words[15]) < -0.5f ? -1 : FromKnots(words[15]);
    if (*words[16]) fix.Rumbo = Real(words[16]) < -0.5f ? -1 : FromDegrees(words[16]);
    if (*words[17]) fix.Id_Movil = words[17];
    if (*words[18]) fix.Mensaje = words[18];
    if (*words[20]) fix.Texto_Extra = words[20];
    return true;
}

bool TComandaNMEA::Lee_Comanda_WPL(TPuntoCoord& point, DString& name, const TConfigPuerto& port) const {
    if (words.Numero <= 5 || !PositionAt(1, point, port.datum)) return false;
    name = words[5];
    return true;
}

void TComandaNMEA::Lee_Punt_Tiempo_Real_WPL(TDatosGPSActual& fix, const TConfigPuerto& port) const {
    // The waypoint's name becomes the mobile's identifier, and a failed reading shows only in
    // Valido.
    fix.Valido = Lee_Comanda_WPL(fix.Coord, fix.Id_Movil, port);
    fix.Hora.Set_Ahora();
}

bool TComandaNMEA::SettingsAllow() const {
    DString only;
    only = Config->TiempoReal.Comanda_NMEA_MovingMap;
    // An empty setting allows every kind; otherwise just the one it names, without talker, so
    // "GGA" shuts out RMC.
    return !only.strlen() || only == kind;
}

bool TComandaNMEA::IsOfReceiver() const {
    const std::string_view talker = firstField.View();
    // The "G" covers GP, GN, GL and GA; BeiDou and QZSS have talkers with other letters. A bare
    // "GGA" passes as well.
    return talker.starts_with('G') || talker.starts_with("BD") || talker.starts_with("QZ");
}

bool TComandaNMEA::Lee_Posicion_NMEA(TDatosGPSActual& fix, const TConfigPuerto& port,
                                     const char* previousKind) const {
    if (kind == "GGA") return SettingsAllow() && Lee_Punt_Tiempo_Real_GGA(fix, port);
    if (kind == "RMC") return SettingsAllow() && Lee_Punt_Tiempo_Real_RMC(fix, port);
    // This one doesn't ask SettingsAllow.
    if (kind == "GGAM") return Lee_Punt_Tiempo_Real_GGAM(fix, port);
    if (kind == "GSV") {
        // The satellites come in several sentences in a row. The first after another kind empties
        // the list and the next ones are appended, so the caller must pass the kind that it read
        // before.
        if (kind != previousKind) fix.Satelites = "";
        fix.Satelites << '$' << text;
    }
    if (kind == "GSA") (fix.Texto_GSA = "$") << text;
    return false;
}

// ---- Instruments

bool TComandaNMEA::Lee_Velocidad_Rumbo_Real_VTG(float& speed, float& course, float& magneticCourse) const {
    if (words.Numero < 7) return false;
    speed = FromKnots(words[5]);
    course = CourseOf(words[1]);
    // With neither course given, the magnetic one becomes -1 too, rather than staying old.
    if (course < 0 || *words[3]) magneticCourse = CourseOf(words[3]);  // some tell the variation in RMC only
    return true;
}

bool TComandaNMEA::Lee_Rumbo_Aparente_HDT(float& heading) const {
    if (words.Numero < 3 || !*words[1]) return false;
    heading = FromDegrees(words[1]);
    return true;
}

// It tells the same in feet and in metres, each rounded: whoever reads metres wants those of his instrument.
bool TComandaNMEA::Lee_Punto_Sonda_DBT(float& depth) const {
    const bool inFeet = Unidades.Unidad_Por_Defecto(MAG_Depth) == UNI_Foot;
    // Feet are in word 1 and metres in word 3, each with its unit behind it. The second choice
    // serves when the first is blank or 0.
    for (const int word : {inFeet ? 1 : 3, inFeet ? 3 : 1})
        if (const double figure = ParseReal(words[word]); figure > 0) {  // without a bottom: nothing, or 0
            depth = float(Metres(figure, words[word + 1]));
            return true;
        }
    return false;
}

bool TComandaNMEA::Lee_Profundidad_DPT(float& depth) const {
    const double belowTransducer = ParseReal(words[1]);
    if (belowTransducer <= 0) return false;
    // A negative offset takes the keel off: 5.2 with -0.7 gives 4.5. A larger one can't bring the
    // depth below 0.
    depth = float(std::max(belowTransducer + ParseReal(words[2]), 0.0));
    return true;
}

bool TComandaNMEA::Lee_Corredera(float& waterSpeed) const {
    if (words.Numero < 7 || !*words[5]) return false;
    waterSpeed = FromKnots(words[5]);
    return true;
}

bool TComandaNMEA::Lee_Relative_Wind(float& speed, float& angle) const {
    if (words.Numero < 5 || !*words[1] || !*words[3]) return false;
    // The angle is told from the bow to one side, so 30 to the left goes in as -30 degrees.
    angle = float(Normaliza_AnguloRad(*words[2] == 'L' ? -FromDegrees(words[1]) : FromDegrees(words[1])));
    speed = FromKnots(words[3]);
    return true;
}

bool TComandaNMEA::Lee_Viento_MWV(TDatosGPSActual& fix) const {
    // No count of fields is needed, as words beyond the last are "" and then fail the test below.
    const std::string_view status = words[5], reference = words[2], unit = words[4];
    if (status != "A" || !*words[1] || !*words[3]) return false;
    const float angle = float(Normaliza_AnguloRad(FromDegrees(words[1])));
    // A unit that isn't one of these three is taken for metres per second.
    const float speed = unit == "N"   ? FromKnots(words[3])
                        : unit == "K" ? FromKmh(words[3])
                        : unit == "S" ? float(ParseReal(words[3]) * kMsPerMph)
                                      : Real(words[3]);
    // Only the wind that the sentence refers to is written; the other keeps its values and its
    // flag.
    if (reference == "R") fix.Viento_Rel_Vel = speed, fix.Viento_Rel_Ang = angle, fix.Hay_Viento_Rel = true;
    if (reference == "T") fix.Viento_Vel = speed, fix.Viento_Dir = angle, fix.Hay_Viento = true;
    return reference == "R" || reference == "T";
}

bool TComandaNMEA::Lee_Water_Temperature(float& temperature) const {
    if (words.Numero < 3 || !*words[1]) return false;
    temperature = FromCelsius(words[1]);
    return true;
}

bool TComandaNMEA::Lee_Datos_Difigly_D(TDatosGPSActual& fix) const {
    if (words.Numero < 13) return false;
    // Sets the flag and answers with it: a blank word clears the flag and leaves the old value in
    // place.
    const auto given = [&](int word, bool& flag) { return flag = *words[word] != 0; };
    // Its answer is ignored on purpose of the rest: a blank vario doesn't stop the other fields.
    Lee_Datos_Difigly_d(fix);
    if (given(2, fix.Hay_Altura_Baro)) fix.Altura_Baro = AltitudeOfPressure(Real(words[2]));
    fix.Instr_B = Real(words[3]);
    if (given(4, fix.Hay_Vel_Aire)) fix.Vel_Aire = FromKmh(words[4]);
    if (given(5, fix.Hay_Temperatura)) fix.Temperatura = FromCelsius(words[5]);
    fix.Instr_C = Real(words[6]);
    fix.Instr_D = FromKmh(words[7]);
    fix.Instr_E = Real(words[8]);
    if (given(9, fix.Hay_Viento)) fix.Viento_Vel = FromKmh(words[9]), fix.Viento_Dir = Real(words[10]);
    if (given(12, fix.Hay_Instr_F)) fix.Instr_F = FromKmh(words[12]);
    return true;
}

bool TComandaNMEA::Lee_Datos_Difigly_d(TDatosGPSActual& fix) const {
    if (words.Numero < 2) return false;
    fix.Hay_Vario = *words[1] != 0;
    // The figure comes in tenths: "23" gives 2.3.
    if (fix.Hay_Vario) fix.Vario = Real(words[1]) / 10;
    return fix.Hay_Vario;
}

bool TComandaNMEA::Lee_Datos_VABD(TDatosGPSActual& fix) const {
    if (words.Numero < 13) return false;
    fix.Coord.alt = Real(words[1]);
    fix.Altura_Baro = Real(words[3]);
    fix.Vario = Real(words[5]);
    fix.Vel_Aire = FromKmh(words[9]);
    fix.Temperatura = FromCelsius(words[11]);
    fix.Hay_Vario = fix.Hay_Altura_Baro = true;
    fix.Hay_Vel_Aire = fix.Vel_Aire > 0;  // without a speed sensor it is 0
    // The conversion above runs for a blank word too, so this flag decides whether the temperature
    // means anything.
    fix.Hay_Temperatura = *words[11] != 0;
    if (words.Numero > 13) fix.Instr_G = Real(words[13]), fix.Hay_Instr_G = false;
    return true;
}

bool TComandaNMEA::Lee_Datos_CATUA(TDatosGPSActual& fix) const {
    // Emptied first because the loop appends. Numbering starts behind the first field: "12" and
    // "7" give "Campo0=12;Campo1=7;".
    fix.Entradas = "";
    for (int word = 1; word < words.Numero; word++)
        fix.Entradas << "Campo" << word - 1 << "=" << words[word] << ";";
    return words.Numero > 1;
}
