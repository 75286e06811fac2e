#include "online/tracking/TrackingReply.h"

#include <charconv>
#include <ranges>

#include "elements/fields/Fields.h"
#include "geo/positions/TPuntoGrados.h"

namespace {

constexpr std::string_view kPrefix = "PRMLP:";
constexpr double kUnitsPerDegree = 100000;

// Where the parts of a position stand, and how long they are.
struct Column {
    size_t at, length;
};
constexpr Column kTime{11, 10}, kNorthSouth{21, 1}, kLatitude{22, 7}, kEastWest{29, 1}, kLongitude{30, 8},
    kAltitude{38, 5};
constexpr size_t kShortestPosition = 41, kShortestInput = 7;

std::string_view Part(std::string_view line, Column column) { return line.substr(column.at, column.length); }

long long Number(std::string_view digits, int base = 10) {
    long long number = 0;
    digits.remove_prefix(std::min(digits.find_first_not_of(' '), digits.size()));
    std::from_chars(digits.data(), digits.data() + digits.size(), number, base);
    return number;
}

DString Text(std::string_view text) { return DString(text.data(), int(text.size())); }

// False: no place on earth, or no time.
bool ReadPosition(std::string_view line, TDatosGPSActual& fix) {
    if (line.size() < kShortestPosition) return false;
    const char northSouth = line[kNorthSouth.at], eastWest = line[kEastWest.at];
    if ((northSouth != 'N' && northSouth != 'S') || (eastWest != 'E' && eastWest != 'W')) return false;
    const double latitude = Number(Part(line, kLatitude)) / kUnitsPerDegree * (northSouth == 'S' ? -1 : 1);
    const double longitude = Number(Part(line, kLongitude)) / kUnitsPerDegree * (eastWest == 'W' ? -1 : 1);
    if (std::abs(latitude) > 90 || std::abs(longitude) > 180) return false;

    constexpr int kWGS84 = 0, kInternal = -1;
    fix.Coord = TPuntoCoord(TPuntoGrados(longitude, latitude));
    fix.Coord.Convierte_Datum(kWGS84, kInternal);
    fix.Coord.alt = float(Number(Part(line, kAltitude)));
    fix.Hora.SetSegs1970(kTrackingEpoch + double(Number(Part(line, kTime))));
    return fix.Coord.Rellenado() && fix.Hora.Es_Valido();
}

// An input and its value, in hexadecimal digits: "D01 00FF".
DString InputMessage(std::string_view line) {
    constexpr const char* kNames[] = {"Panic", "Puerta"};
    const auto input = size_t(Number(line.substr(1, 2), 16));
    return DString(input < std::size(kNames) ? kNames[input] : "Other") << " " << Number(line.substr(3), 16);
}

}  // namespace

TrackingReply TrackingReply::Read(std::string_view text, const char* protocol, bool names) {
    TrackingReply reply;
    DString mobile;
    const auto add = [&](bool isPosition) -> TDatosGPSActual& {
        TDatosGPSActual& record = *reply.records.emplace_back(std::make_unique<TDatosGPSActual>());
        record.Protocolo = protocol;
        record.Id_Movil = mobile;
        record.Es_Posicion = isPosition;
        record.Valido = true;
        record.Estado = TDatosGPSActual::kDataReceived;
        return record;
    };

    bool isStatus = true;
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find_first_of("&\r\n"));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (line.empty() || std::exchange(isStatus, false)) continue;
        const std::string_view rest = line.substr(1);
        switch (line[0]) {
            case 'A':
                mobile = Text(rest);
                if (names && mobile.strlen()) add(true).Estado = TDatosGPSActual::kNoData;
                break;
            case 'B':
                if (TDatosGPSActual fix; ReadPosition(line, fix)) {
                    TDatosGPSActual& record = add(true);
                    record.Coord = fix.Coord;
                    record.Hora = fix.Hora;
                }
                break;
            case 'C':
                add(false).Atributos = DString("PRMLP:X") << int(CAMPO_MobileEmail) << "=" << Text(rest);
                break;
            case 'X':
            case 'Y':
                add(false).Atributos = DString("PRMLP:") << Text(line);
                break;
            case 'M':
                add(false).Mensaje = Text(rest);
                break;
            case 'D':
                if (line.size() >= kShortestInput && !reply.records.empty())
                    reply.records.back()->Mensaje = InputMessage(line);
                break;
            case 'F':
                reply.serverTime = unsigned(Number(rest));
                break;
            case 'G':
                reply.period = unsigned(Number(rest));
                break;
            case 'U':
                reply.users = int(Number(rest));
                break;
        }
    }
    return reply;
}

TrackingAttribute Parsea_Atributos_VTR(std::string_view text, bool prefixed) {
    const size_t skipped = 1 + (prefixed ? kPrefix.size() : 0);
    if (text.size() < skipped) return {};
    text.remove_prefix(skipped);
    const size_t equals = text.find('=');
    if (equals == text.npos) return {};
    return {TEnumCampo(Number(text.substr(0, equals))), Text(text.substr(equals + 1))};
}
