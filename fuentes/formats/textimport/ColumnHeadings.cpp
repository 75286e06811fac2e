/*
 * Finds the field that a column holds from its heading and one of its values. The heading is
 * boiled down to a few plain words, which must equal an entry of the lists as a whole. For dates
 * and times the value has a say as well, since headings mix them up. What remains is a short row
 * of candidate fields, of which the first that the caller offers decides, unless it is taken.
 */
#include "formats/textimport/ColumnHeadings.h"

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "base/TTemps.h"
#include "elements/fields/Fields.h"
#include "formats/textimport/TextTable.h"

namespace {

// In small letters without accents, words joined by blanks.
constexpr std::string_view kDates[] = {"date",      "fecha",      "datum",        "data",      "datetime",
                                       "date time", "fecha hora", "fecha y hora", "timestamp", "time stamp"},
                           kTimes[] = {"time", "hora", "uhrzeit", "zeit", "heure", "ora"},
                           kEast[] = {"x",          "lon",         "long",         "lng",  "longitude",
                                      "longitud",   "easting",     "este",         "east", "lange",
                                      "langengrad", "longitudine", "longitude e w"},
                           kNorth[] = {"y",     "lat",    "latitude",    "latitud",    "northing",    "norte",
                                       "north", "breite", "breitengrad", "latitudine", "latitude n s"},
                           kAltitudes[] = {"ele",    "elev",    "elevation", "elevacion", "alt",  "altitude",
                                           "altura", "altitud", "cota",      "height",    "hohe", "quota"},
                           kNames[] = {"name", "nombre", "title", "titulo", "nom", "nome", "label"},
                           kDescriptions[] = {"description",  "descriptions",  "desc",         "descripcion",
                                              "beschreibung", "descrizione",   "descricao",    "descripcio",
                                              "comment",      "comments",      "comentario",   "comentarios",
                                              "kommentar",    "kommentare",    "commentaire",  "commentaires",
                                              "commento",     "commenti",      "comentari",    "comentaris",
                                              "note",         "notes",         "nota",         "notas",
                                              "notiz",        "notizen",       "remark",       "remarks",
                                              "bemerkung",    "bemerkungen",   "anmerkung",    "anmerkungen",
                                              "remarque",     "remarques",     "observation",  "observations",
                                              "observacion",  "observaciones", "osservazione", "osservazioni",
                                              "observacao",   "observacoes",   "observacio",   "observacions",
                                              "category",     "categoria"},
                           kSymbols[] = {"symbol", "sym", "icon", "simbolo", "icono"},
                           kLinks[] = {"link", "url", "enlace", "web"},
                           kPulses[] = {"hr", "heart rate", "heartrate", "pulse", "pulso"},
                           kCadences[] = {"cad", "cadence", "cadencia"},
                           kSatellites[] = {"sat", "sats", "satellites", "satelites"};

// Of a table without a column of names.
constexpr std::string_view kNamesIfNone[] = {
    "id",       "point id", "sample id",   "site id", "nr",    "no",     "number",
    "nummer",   "numero",   "point",       "punkt",   "punto", "ponto",  "punt",
    "waypoint", "wegpunkt", "bezeichnung", "titel",   "titre", "titolo", "titol"};

// One meaning may stand for two fields, since tracks and waypoints have their own; the fields that
// are offered decide between them.
struct Meaning {
    std::span<const std::string_view> headings;
    std::initializer_list<TEnumCampo> fields;  // of tracks, of waypoints
};

// Dates must stay first and times second, as FieldOfHeading takes them by index. A heading found
// in two lists would get the meaning that stands first here.
const Meaning kMeanings[] = {
    {kDates, {CAMPO_DateUtc, CAMPO_WaypointDate}},
    {kTimes, {CAMPO_TimeUtc, CAMPO_WaypointTime}},
    {kEast, {CAMPO_CoordX}},
    {kNorth, {CAMPO_CoordY}},
    {kAltitudes, {CAMPO_GpsAltitude, CAMPO_WaypointAltitude}},
    {kNames, {CAMPO_WaypointName}},
    {kDescriptions, {CAMPO_WaypointDescription}},
    {kSymbols, {CAMPO_WaypointSymbolName}},
    {kLinks, {CAMPO_WaypointLink}},
    {kPulses, {CAMPO_HeartRate}},
    {kCadences, {CAMPO_Cadence}},
    {kSatellites, {CAMPO_Satellites}},
};

// Without what only tells the unit or the source, such as "(m)" or "position". Other units, such as feet,
// stay, so that no figure is taken for metres that isn't.
std::string Essence(std::string_view heading) {
    // Cutting at these marks makes "Longitude (E/W)" into "longitude e w", which is how the lists
    // write it.
    constexpr std::string_view kBetweenWords = " _-.:()[]/&\n";
    // Compared word by word after the cut, so "WGS 84" needs both "wgs" and "84". "Elevation (m)"
    // leaves "elevation", but "Height_ft" leaves "height ft", which no list knows.
    constexpr std::string_view kIdle[] = {"m",        "metres", "meters", "deg",     "degrees", "°",
                                          "wgs84",    "utc",    "gmt",    "gps",     "bpm",     "rpm",
                                          "position", "wgs",    "84",     "enhanced"};
    DString text(heading.data(), int(heading.size()));
    text.SimplificaAcentosEnyesEtc();
    text.A_Minusculas();
    std::string essence;
    std::string_view rest = text.View();
    while (!rest.empty()) {
        // Without a further mark the word reaches to the end, and the min on remove_prefix below
        // keeps it from going past that.
        const size_t end = std::min(rest.find_first_of(kBetweenWords), rest.size());
        const std::string_view word = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        // Two marks in a row, as in ") (", give an empty word. A heading made up of idle words
        // alone ends as an empty text, which matches nothing.
        if (word.empty() || std::ranges::find(kIdle, word) != std::end(kIdle)) continue;
        (essence += essence.empty() ? "" : " ") += word;
    }
    return essence;
}

// "10:00", "100000"
bool IsHour(std::string_view value) {
    constexpr size_t kFewest = 5;
    // The number of digits at the start, which is the whole length if nothing else follows.
    const size_t digits = std::min(value.find_first_not_of("0123456789"), value.size());
    TTemps time;
    // A colon after the digits or at least five digits are asked for before ReadTime may try, so a
    // plain "12" or "1000" is no hour. An empty value fails here too.
    return (digits >= kFewest || value.substr(digits).starts_with(':')) &&
           TextTable::ReadTime(std::string(value).c_str(), false, time);
}

}  // namespace

std::optional<TEnumCampo> FieldOfHeading(std::string_view heading, std::string_view value,
                                         const TCampos& offered, const TCampos& taken) {
    const std::string essence = Essence(heading);
    // Compares the whole essence, so "start time" isn't taken for "time".
    const auto known = std::ranges::find_if(kMeanings, [&](const Meaning& meaning) {
        return std::ranges::find(meaning.headings, essence) != meaning.headings.end();
    });
    // No value means that the heading isn't known, unlike CAMPO_None below, which means known but
    // already taken.
    if (known == std::end(kMeanings)) return {};
    TTemps time;
    // The lists are told apart by their address, not by their words.
    const bool ofDate = known->headings.data() == kDates, ofTime = known->headings.data() == kTimes;
    // "230405" may be either, and the heading tells.
    const bool isDate =
                   (ofDate || !IsHour(value)) && TextTable::ReadTime(std::string(value).c_str(), true, time),
               isHour = !isDate && IsHour(value);
    // A date heading over something that is neither date nor hour, such as a "datum" that names a
    // geodetic system, is refused. An empty value proves nothing, so there the heading alone
    // counts.
    if (ofDate && !isDate && !isHour && !value.empty()) return {};
    // A "time" may be a date with its hour, and a "timestamp" only the hour.
    const Meaning &date = kMeanings[0], &hour = kMeanings[1];
    // The value can swap the row of fields: "time" over "2024-05-01 10:00" goes on with those of
    // dates, and "timestamp" over a mere hour with those of times.
    for (const TEnumCampo field : (ofTime && isDate ? date : ofDate && isHour ? hour : *known).fields)
        if (offered.Busca(field) >= 0)
            return taken.Busca(field) < 0 || field == CAMPO_WaypointDescription ? field : CAMPO_None;
    // The meaning is known, but none of its fields is offered, so the answer is that of an unknown
    // heading.
    return {};
}

bool IsNameIfNoneIs(std::string_view heading) {
    // "Sample_ID" becomes "sample id" and "Nr." becomes "nr" before the search. Whether the table
    // has a column of names is for the caller to find out.
    return std::ranges::find(kNamesIfNone, Essence(heading)) != std::end(kNamesIfNone);
}
