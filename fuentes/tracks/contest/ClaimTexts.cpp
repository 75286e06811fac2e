// A claim as the contest takes it, in a file, and as the user reads it.
#include "base/DecimalMark.h"
#include "base/TUnidades.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "tracks/TVolGPS.h"
#include "tracks/contest/TDatosOLC.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Angles are counted in thousandths of a minute, 60000 to a degree.
constexpr int kThousandths = 1000, kMinutes = 60, kThousandthsPerDegree = kThousandths * kMinutes;

// The key stands in the names of the entries, after the waypoint's number. The signs are the
// letters of the two hemispheres.
struct Axis {
    char key, positive, negative;
    int most_degrees;
};
constexpr Axis kLatitude{'b', 'N', 'S', 90}, kLongitude{'l', 'E', 'W', 180};

DString Clock(const TTemps& time) {
    // The seconds are cut off, not rounded, so 59.9 can't become 60.
    return DString().Dsprintf("%02d:%02d:%02d", time.Hora, time.Minuto, int(time.Segundo));
}

// ---- Writing

int ClassNumber(const DString& name) {
    // The numbers aren't unique, since two lists of classes each begin at 1. A number can't be
    // turned back into a name without knowing which list is meant.
    constexpr std::pair<int, const char*> kClasses[] = {{1, "PW5"},
                                                        {2, "Club"},
                                                        {3, "standard"},
                                                        {4, "15-meter"},
                                                        {5, "18-meter"},
                                                        {6, "Double Sitter"},
                                                        {7, "Open"},
                                                        {1, "HG Flexible Wing"},
                                                        {2, "HG Rigid Wing"},
                                                        {3, "Paraglider"},
                                                        {3, "Paraglider Open"},
                                                        {4, "Paraglider Sport"},
                                                        {5, "Paraglider Tandem"}};
    for (const auto& [number, known] : kClasses)
        if (name.Strcmpi(known) == 0) return number;
    // Also for an empty name or one that isn't listed.
    return 0;
}

DString Encoded(std::string_view text, std::string_view kept) {
    DString encoded;
    for (const char c : text) {
        const bool plain = Disdigit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
        // Works byte by byte: a space becomes %20, and a letter outside plain ASCII one such group
        // for each of its bytes. Line breaks are dropped unless they are to be kept, so a claim
        // stays on one line.
        if (plain || kept.find(c) != kept.npos)
            encoded << c;
        else if (c != '\r' && c != '\n')
            encoded << '%' << DString::Hexadecimal(&c, 1);
    }
    return encoded;
}

// An "&" or "=" within a value must not begin another entry.
void AddEntry(DString& claim, const char* key, const DString& value) {
    claim << key << '=' << Encoded(value.View(), "") << '&';
}

void AddEntry(DString& claim, const char* key, int value) { AddEntry(claim, key, DString() << value); }

void AddAngle(DString& claim, int waypoint, const Axis& axis, double degrees) {
    // Rounded once, before it is split, so that a carry reaches the minutes and degrees. -3.5125
    // degrees gives 210750, written as S, 3, 30 and 750.
    const int all = int(std::lround(std::abs(degrees) * kThousandthsPerDegree));
    // The degrees of latitude of waypoint 2 have the key "w2bg".
    const auto key = [&](const char* part) { return DString(DString("w") << waypoint << axis.key << part); };
    // The sign survives only here, since the number was made positive.
    AddEntry(claim, key("h"), DString() << (degrees < 0 ? axis.negative : axis.positive));
    AddEntry(claim, key("g"), all / kThousandthsPerDegree);
    AddEntry(claim, key("m"), DString().Dsprintf("%02d", all / kThousandths % kMinutes));
    AddEntry(claim, key("md"), DString().Dsprintf("%03d", all % kThousandths));
}

// ---- Reading

using Entries = std::map<std::string, std::string>;  // of one waypoint, by what follows its number

std::map<int, Entries> WaypointEntries(const DString& line) {
    std::map<int, Entries> waypoints;
    const TPalabrasStr pieces(line, "&");
    for (int i = 0; i < pieces.Numero; i++) {
        const std::string_view piece = pieces[i];
        const size_t equals = piece.find('=');
        // The tests go from left to right: once there is an equals sign and the first character is
        // a "w", a second character must exist.
        if (equals == piece.npos || piece[0] != 'w' || !Disdigit(piece[1])) continue;
        int number = -1;  // stays so when it is too large
        const char* part = std::from_chars(&piece[1], &piece[equals], number).ptr;
        // "w2bg=47" is stored for waypoint 2 as "bg" with "47". Of entries with the same name the
        // last one counts. Values are stored as they stand, without undoing any encoding.
        waypoints[number][std::string(part, &piece[equals])] = piece.substr(equals + 1);
    }
    // Sorted by number, on which Lee_OLC relies. A number that was too large comes first, as -1,
    // and fails there.
    return waypoints;
}

std::optional<double> ReadAngle(Entries& entries, const Axis& axis) {
    const auto value = [&](const char* part) -> const std::string& {
        // A missing entry is created empty, and is then refused like one that can't be read.
        return entries[axis.key + std::string(part)];
    };
    const auto below = [&](const char* part, int end) -> double {
        const std::string& digits = value(part);
        unsigned number = 0;
        const auto [stop, failure] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
        // The digits must fill the whole value, and it must be below the end. Anything else is not
        // a number, which spreads through the sum, so a single test of the result is enough.
        return failure == std::errc() && !*stop && number < unsigned(end) ? double(number) : NAN;
    };
    const double degrees = below("g", axis.most_degrees + 1) + below("m", kMinutes) / kMinutes +
                           below("md", kThousandths) / kThousandthsPerDegree;
    const char side = value("h")[0];
    // Written as a negation so that "not a number" fails too. Exactly 90 degrees of latitude
    // passes, but 90 degrees and a thousandth of a minute doesn't.
    if (!(degrees <= axis.most_degrees) || (side != axis.positive && side != axis.negative)) return {};
    return side == axis.negative ? -degrees : degrees;
}

// ---- For the user

DString LengthText(double metres, bool with_unit = true) {
    TEnumUnidades unit = Unidades.Unidad_Por_Defecto(MAG_Distance);
    DString text;
    Unidades.Convierte_a_Longitud_Oportuna(metres, unit, text, false, 0, with_unit);
    return text;
}

DString PlaceText(const TPuntoCoord& place) {
    DString text;
    place.Coord_a_String(text);
    return text;
}

DString TwoDecimals(double number) { return WithDecimalMark(DString().Dsprintf("%.2f", number)); }

void DescribeLegs(DString& text, const ContestScore& score) {
    const size_t count = score.legs.size();
    const double all = std::accumulate(score.legs.begin(), score.legs.end(), 0.0);
    // The remainder leads the last leg back to the first point: three legs are b1-b2, b2-b3 and
    // b3-b1. Without any length there are no shares to tell, and the division is avoided.
    for (size_t k = 0; k < count && all > 0; k++)
        text << "     Dist. b" << k + 1 << "-b" << (k + 1) % count + 1 << "  " << LengthText(score.legs[k])
             << "   " << TwoDecimals(100 * score.legs[k] / all) << "%\r\n";
}

void DescribePolygon(DString& text, const ContestScore& score) {
    constexpr double kLeastToldGap = 0.01;
    const auto& texts = PtrIdiomaDef->OLC;
    text << (score.legs.size() == 3 ? texts[27]
                                    : PtrIdiomaDef->DudazUZI[7])  // "Length of the triangle", "Length"
         << "\t" << LengthText(score.polygon_length) << "\r\n";
    // The ratio is a fraction: 0.015 is told as 1.50%, while up to 1% no gap is mentioned.
    if (score.gap_ratio > kLeastToldGap)
        text << texts[34] << "\t" << TwoDecimals(100 * score.gap_ratio) << "%    "  // "Closing gap"
             << TwoDecimals(score.closing_gap / 1000) << " Km\r\n";
    text << texts[score.gap_too_large ? 35 : 36] << "\r\n";  // "... too far apart", "The figure is closed."
}

}  // namespace

// For text that is already made of entries: unlike in AddEntry, the signs between them are kept.
void TDatosOLC::Codifica_String(DString& text) { text = Encoded(text.View(), "&="); }

int TDatosOLC::Obten_String_OLC(DString& claim, bool) const {
    DString born;
    birth_date.A_Str_dd_mm_aa(born, ".");
    claim = "";
    const std::pair<const char*, DString> heading[] = {
        {"OLCvnolc", first_names},
        {"na", surname},
        {"geb", born},
        {"gty", glider_type},
        {"igcfn", igc_file.nom_fitx_sinext()},
        {"sta", site},
        {"region", region},
        {"ft", DString() << ft_value},
        {"gid", glider_id},
        {"ind", DString() << glider_index},
        {"flugzeug", DString() << aircraft_number},
        {"klasse", DString() << ClassNumber(contest_class)},
        {"t0", Clock(first_fix)},
        {"s0", Clock(start)},
        {"fstart", Clock(start)},
        {"ffinish", Clock(finish)},
    };
    for (const auto& [key, value] : heading) AddEntry(claim, key, value);
    for (int i = 0; i < route->Numero(); i++) {
        TPuntoCoord place = (*route)[i].Coord;
        // The route is kept in the internal datum but claimed in WGS84. Only the copy is
        // converted; Lee_OLC goes the other way.
        place.Convierte_Datum(kInternalDatum, kWgs84);
        AddAngle(claim, i, kLatitude, place.Lat());
        AddAngle(claim, i, kLongitude, place.Lon());
    }
    AddEntry(claim, "s4", Clock(last_fix));
    claim << "&ligcfn=" << Encoded(igc_file.View(), "");
    return 1;
}

bool TDatosOLC::Guarda_OLC(const TStringNomFitx& file, DString& error) const {
    DString claim;
    Obten_String_OLC(claim);
    // Ends the line of the claim, as the track follows in the same file. Lee_OLC reads no further
    // than this line.
    if (track) claim << "\r\n";
    return SaveFile(file, kWritePlainText, error, [&](TFicheroZKV& out) {
        out.Separador = 0;
        // The track is written only once the claim has been, and its failure makes the whole file
        // fail.
        return out.PonTokenBin(claim.c_str(), claim.strlen()) &&
               (!track || track->Guarda_IGC(out, error, true, nullptr));
    });
}

bool TDatosOLC::Lee_OLC(const TStringNomFitx& file, DString& error) {
    TFicheroZKV text;
    if (!text.Abre(file, kReadText, &error)) return false;
    DString line;
    text.get_linea_CR(line);
    const DatumShift shift(kWgs84, kInternalDatum);
    std::vector<TPuntoCoord> places;
    for (auto& [number, entries] : WaypointEntries(line)) {
        // Taken before a place is added, so the message names the right waypoint. The numbers must
        // run from 0 without a gap: after 0 and 1, a 3 is reported as a missing 2.
        const int expected = int(places.size());
        const std::optional<double> lat = ReadAngle(entries, kLatitude), lon = ReadAngle(entries, kLongitude);
        if (number == expected && lat && lon && ImportPosition(shift, *lon, *lat, places.emplace_back()))
            continue;
        // "%s is damaged: waypoint %d can't be read."
        error.Dsprintf(PtrIdiomaDef->OLC[21801], file.c_str(), expected);
        return false;
    }
    // "%s holds no contest route."
    if (places.empty()) return error.Dsprintf(PtrIdiomaDef->OLC[21800], file.c_str()), false;
    // Only now, when everything has been read, is the old route given up. A damaged file leaves it
    // as it was.
    route->ClearWaypoints();
    // The claim has no heights, so none may be made up.
    for (TPuntoCoord& place : places) place.alt = TBaliza::kNoAltitude, route->Anyade_coord(place, "");
    // Must follow the loop, which adds the waypoints without names.
    NameWaypoints();
    return true;
}

int TDatosOLC::Obten_String_Descripcion_Ruta(DString& text) const {
    const auto& texts = PtrIdiomaDef->OLC;
    // A message from the scoring takes the place of the description.
    text = score.message;
    if (!text.strlen() && (!track || !track->NumeroPuntos())) text = "This track is void!";
    // 0 says that the text is a reason, 1 that it is a description. From here on there is a track
    // with points, which the place of landing below needs.
    if (text.strlen()) return 0;

    text << texts[18] << " " << Clock(first_fix) << "\r\n";  // "Take-off:"
    for (int i = 0; i < route->Numero(); i++) {
        const TBaliza& waypoint = (*route)[i];
        text << waypoint.nombre << "\t" << PlaceText(waypoint.Coord) << "    " << Clock(TimeAtWaypoint(i));
        if (i > 0) text << "    \t" << LengthText(float(route->Distancia_entre_wpt(i - 1, i)));
        text << "\r\n";
    }
    text << texts[19] << PlaceText(track->puntos.Last().Coord) << "\r\n";  // "Place of landing: "
    text << texts[20] << " " << Clock(last_fix) << "\r\n";                 // "Landing:"
    DescribeLegs(text, score);
    // "Length of the route"
    if (score.route_distance > 0) text << texts[24] << "\t" << LengthText(score.route_distance) << "\r\n";
    // Under kFixedGap this distance is left out, even when there is one.
    if (score.scored_distance > 0 && rule_set != kFixedGap)
        text << texts[25] << "\t" << LengthText(score.scored_distance) << "\r\n";  // "Scored distance"
    if (score.polygon_length > 0) DescribePolygon(text, score);
    // "Points:"
    if (score.points >= 0) text << texts[26] << " " << LengthText(score.points, false) << "\r\n";
    return 1;
}
