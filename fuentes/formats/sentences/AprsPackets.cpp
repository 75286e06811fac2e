/*
 * Turns one APRS packet into a GPS fix. Lee_Posicion_ID splits the text into station, address and
 * information, and ReadInformation picks a decoder by the first character of the information. The
 * plain, compressed and Mic-E decoders all store their result through Place, while an embedded
 * NMEA sentence goes to TComandaNMEA. For the decoders that use Place, a true result means that a
 * position was read, not that it is marked valid.
 */
#include "formats/sentences/AprsPackets.h"

#include <cmath>

#include "formats/RecordText.h"
#include "formats/sentences/NmeaUnits.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "settings/TConfigPuertos.h"

namespace {

// Returns true even for a position next to 0,0, which is stored but gets Valido false. One
// coordinate beyond leastDegrees is enough to make it valid.
bool Place(TDatosGPSActual& fix, double latitude, double longitude, double leastDegrees = 0.0001) {
    fix.Coord.SetDegrees(longitude, latitude);
    fix.Valido = std::abs(latitude) >= leastDegrees || std::abs(longitude) >= leastDegrees;
    return true;
}

// "4903.50N/07201.75W"
bool ReadPlain(std::string_view text, TDatosGPSActual& fix, const TConfigPuerto& port) {
    if (text.size() < 18 || (text[8] != '/' && text[8] != '\\')) return false;
    const bool south = (text[7] | ' ') == 's', west = (text[17] | ' ') == 'w';
    if ((!south && (text[7] | ' ') != 'n') || (!west && text[17] != 'E')) return false;
    // Degrees and minutes sit in fixed columns: "4903.50N" gives 49 + 3.50 / 60 = 49.0583. The
    // longitude has three digits of degrees, so its minutes start at 12.
    const double latitude = ParseInt(text.substr(0, 2)) + ParseReal(text.substr(2, 5)) / 60;
    const double longitude = ParseInt(text.substr(9, 3)) + ParseReal(text.substr(12, 5)) / 60;
    Place(fix, south ? -latitude : latitude, west ? -longitude : longitude);
    // Converts fix.Coord in place, so it has to follow Place.
    fix.Coord.Convierte_Datum(port.datum != 0 ? 1 : nmea::kWgs84, nmea::kInternalDatum);
    return true;
}

int Lee_Numero_Comprimido(std::string_view digits) {
    int value = 0;
    for (const char c : digits) value = value * 91 + c - '!';
    return value;
}

// The symbol table, then two numbers of four digits to the base of 91.
bool ReadCompressed(std::string_view text, TDatosGPSActual& fix) {
    // The latitude counts down from 90 and the longitude up from -180. A first number of 19046300
    // gives 90 - 50 = 40 degrees north.
    return text.size() >= 9 && Place(fix, 90 - Lee_Numero_Comprimido(text.substr(1, 4)) / 380926.0,
                                     -180 + Lee_Numero_Comprimido(text.substr(5, 4)) / 190463.0);
}

bool ReadPosition(std::string_view text, TDatosGPSActual& fix, const TConfigPuerto& port) {
    return !text.empty() && (Disdigit(text[0]) ? ReadPlain(text, fix, port) : ReadCompressed(text, fix));
}

// The destination holds the latitude, and in the sets of its letters the hemispheres.
bool ReadMicE(std::string_view destination, std::string_view information, TDatosGPSActual& fix) {
    constexpr int kBias = 28;
    if (destination.size() < 6 || information.size() < 4) return false;
    // Three ranges of characters stand for the same ten digits: 1 is '1', 'B' or 'Q'. Any other
    // character counts as 0.
    const auto digit = [&](size_t i) {
        for (const char zero : {'0', 'A', 'P'})
            if (destination[i] >= zero && destination[i] <= zero + 9) return destination[i] - zero;
        return 0;
    };
    const auto pair = [&](size_t i) { return digit(i) * 10 + digit(i + 1); };
    const auto marked = [&](size_t i) { return destination[i] >= 'P'; };
    // Six digits are degrees, minutes and hundredths of a minute. "T1QP5V" reads 41 10.56, so
    // 41.176; its 'P' in place 3 means north and its 'V' in place 5 west.
    const double latitude = pair(0) + pair(2) / 60.0 + pair(4) / 6000.0;

    int degrees = information[1] - kBias + (marked(4) ? 100 : 0);
    // Folds the values from 180 up into the ranges left over: 185 becomes 105, and 195 becomes 5.
    if (degrees >= 180) degrees -= degrees < 190 ? 80 : 190;
    const double longitude =
        degrees + (information[2] - kBias) % 60 / 60.0 + (information[3] - kBias) / 6000.0;
    return Place(fix, marked(3) ? latitude : -latitude, marked(5) ? -longitude : longitude, 0.000001);
}

// information must not be empty, since its first character is read unchecked; Lee_Posicion_ID sees
// to that.
bool ReadInformation(std::string_view destination, std::string_view information, TDatosGPSActual& fix,
                     const TConfigPuerto& port, TErrorPr& error) {
    constexpr size_t kTimeStamp = 7, kObjectName = 9;
    switch (information[0]) {
        case '!':
        case '=':
            return ReadPosition(information.substr(1), fix, port);
        case '@':
            return ReadPosition(From(information, 1 + kTimeStamp), fix, port);
        case ';': {
            const std::string_view state = From(information, 1 + kObjectName, 1);
            return (state == "*" || state == "_") &&
                   ReadPosition(From(information, 2 + kObjectName + kTimeStamp), fix, port);
        }
        case '$': {
            TComandaNMEA sentence;
            // The temporary string lasts until the whole return expression is done, so its text is
            // still there during Lee_Posicion_NMEA.
            return sentence.Lee(std::string(information).c_str(), error) &&
                   sentence.Lee_Posicion_NMEA(fix, port, "");
        }
        case '`':
        case '\'':
            return ReadMicE(destination, information, fix);
        default:
            // Here no type character comes first: the compressed position starts at 0 and a '}'
            // must stand at 13.
            return From(information, 13, 1) == "}" && ReadCompressed(information, fix);
    }
}

DString TextOf(std::string_view text) { return DString(text.data(), int(text.size())); }

}  // namespace

bool Lee_Posicion_ID(const char* text, TDatosGPSActual& fix, const TConfigPuerto& port, TErrorPr& error) {
    constexpr size_t kCommentStart = 19;
    const std::string_view packet = Trimmed(text);
    const size_t arrow = packet.find('>'), colon = packet.find(':', arrow);
    // Without a '>' the search for ':' starts at npos and fails too, so this one test covers both
    // marks. It also refuses empty information.
    if (colon == packet.npos || colon + 1 == packet.size()) return false;
    const std::string_view address = packet.substr(arrow + 1, colon - arrow - 1),
                           information = packet.substr(colon + 1);
    // Set before decoding, so a packet that is refused still changes the time, while the three
    // texts below are filled only on success.
    fix.Hora.Set_Ahora();
    if (!ReadInformation(address.substr(0, address.find(',')), information, fix, port, error)) return false;
    fix.Id_Movil = TextOf(packet.substr(0, arrow));
    fix.Mensaje = TextOf(From(information, kCommentStart));
    fix.Sentencia = TextOf(packet);
    return true;
}
