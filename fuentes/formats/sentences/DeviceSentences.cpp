// The sentences in which Magellan and MLR receivers and flight instruments exchange waypoints, tracks and
// routes.
#include <map>

#include "files/folders/SafePaths.h"
#include "files/markup/HtmlText.h"
#include "formats/RecordText.h"
#include "formats/TrackAltitudes.h"
#include "formats/sentences/NmeaUnits.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TErrorPr.h"
#include "settings/TConfig.h"
#include "tracks/TPuntVol.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/routes/TRuta.h"

using namespace nmea;

namespace {

// Widths of the fixed columns in the packed MLR field and in the instruments' name field; the
// readers and writers below both count on them.
constexpr size_t kMlrNameLength = 6, kShortestMlrField = 10, kInstrumentNameLength = 17;
constexpr int kMlrNamesPerSentence = 5;

DString TrimmedText(std::string_view text) {
    text = Trimmed(text);
    return DString(text.data(), int(text.size()));
}

// Pads with spaces or cuts, so that the result has exactly length bytes and whatever follows it
// lands in its column.
DString Fitted(const DString& text, size_t length) {
    std::string fitted(text.View());
    fitted.resize(length, ' ');
    return fitted.c_str();
}

// A blank name is passed over without error, which lets callers hand in unfilled fields. An
// unknown name must end in an exception: if throw_TErrorPr returned, known would be indexed with a
// negative number.
void AppendKnown(TRuta& route, const TBalizasBase& known, const DString& name, const char* notFound) {
    if (!name.strlen()) return;
    const int index = known.Busca(name);
    if (index < 0) throw_TErrorPr(false, notFound, "");
    route.Anyade() = known[index];
}

}  // namespace

void TComandaNMEA::RequireWords(int count, const char* message) const {
    if (words.Numero < count) throw_TErrorPr(true, message, text);
}

// The position starts at word 1; its four words put the next value, the altitude in Magellan
// sentences, at word 5.
void TComandaNMEA::RequirePosition(TPuntoCoord& point, int datum, const char* message) const {
    if (!PositionAt(1, point, datum)) throw_TErrorPr(true, message, text);
}

// ---- Magellan

void TComandaNMEA::Lee_Baliza_Mag(TBaliza& waypoint) const {
    RequireWords(8, "NMEA-Mag: Error en el mensaje WPL");
    RequirePosition(waypoint.Coord, kWgs84, "NMEA-Mag: Position syntax Error");
    // Word 6 is the unit of the altitude in word 5; Metres converts by it.
    waypoint.Coord.alt = float(Metres(ParseReal(words[5]), words[6]));
    waypoint.SetSubString(TBaliza::Name, TrimmedText(words[7]));
    waypoint.SetSubString(TBaliza::Description, words[8]);
    if (words.Numero > 9) waypoint.SetSubString(TBaliza::Symbol, TGarminIcons::Busca_StrIconMag(words[9]));
}

void TComandaNMEA::Lee_Punt_Track_Mag(TPuntVol& point) const {
    RequireWords(7, "NMEA-Mag: Error en el mensaje NMEA PMGNTRK");
    RequirePosition(point.Coord, kWgs84, "NMEA-Mag: Position syntax Error");
    const double altitude = Metres(ParseReal(words[5]), words[6]);
    // An altitude that truncates to 0 counts as missing, which matches Pon_Punt_Track_Mag, where a
    // point without altitude is written as 0.
    point.Coord.alt = kNoAltitude;
    if (TruncInt(altitude) != 0) point.SetAlturaGPS(float(altitude));

    TTempsUTC time(1962, 3, 23, 23, 11, 23);  // stands for none
    // The date is word 9, or word 10 when the sentence has the extra name field that
    // Pon_Punt_Track_Mag can add.
    const char* date = words[words.Numero > 10 ? 10 : 9];
    // Needs at least six leading digits; otherwise Lee_Hora gets a null date. A time word of eight
    // characters or fewer isn't read at all, and the placeholder above stays.
    const bool dated = std::strlen(date) > 5 && std::strspn(date, "0123456789") > 5;
    if (std::strlen(words[7]) > 8) Lee_Hora(time, words[7], dated ? date : nullptr);
    point.Temps = time;
}

void TComandaNMEA::Lee_Ruta_Mag(TRuta& route, const TBalizasBase& known, int& total, int& index,
                                bool named) const {
    RequireWords(6, "NMEA-Mag: Error en el mensaje NMEA GGA");
    // total and index are set before the type is checked, so the caller gets them even from a
    // sentence whose route data is skipped.
    total = ParseInt(words[1]);
    index = ParseInt(words[2]);
    if (std::string_view(words[3]) != "c") return;
    route.number = ParseInt(words[4]);
    // In the form without a name the number also serves as the name, and the waypoints start one
    // word earlier.
    route.nombre = PlainFileName(words[named ? 5 : 4]);
    bool afterName = false;
    for (int word = named ? 6 : 5; word < words.Numero; word++) {
        const DString name = TrimmedText(words[word]);
        // Waypoint names and symbol codes share one list. A code is "a", or a short lower-case
        // word right after a name: in "HOME,b,LAKE,cd,ef" the words b and cd are symbols, while ef
        // follows a symbol and is looked up as a waypoint.
        const bool isSymbol = name == "a" || (afterName && IsMagellanSymbol(name.View()));
        if (!isSymbol) AppendKnown(route, known, name, "NMEA-Mag: Baliza de ruta no encontrada");
        afterName = !isSymbol;
    }
}

bool TComandaNMEA::IsMagellanSymbol(std::string_view word) {
    constexpr size_t kLongestCode = 2;
    return !word.empty() && word.size() <= kLongestCode &&
           std::ranges::all_of(word, [](char c) { return c >= 'a' && c <= 'z'; });
}

void TComandaNMEA::Pon_Baliza_Mag(const TBaliza& waypoint) {
    AddPosition(waypoint.Coord, kWgs84);
    // Anything below -200 is taken for no altitude and goes out as 0; -150 is kept.
    AddNumber(waypoint.Coord.alt < -200 ? 0 : TruncInt(waypoint.Coord.alt), 0);
    AddFields({"M"});
    AddText(waypoint.nom_curt_GPS());
    AddText(TextOfHtml(waypoint.GetSubString(TBaliza::Description)));
    AddFields({TGarminIcons::Busca_Mag_ID(waypoint.GetSubString(TBaliza::Symbol))});
}

void TComandaNMEA::Pon_Punt_Track_Mag(const TPuntVol& point, bool withNameField) {
    const CivilTime time(point.Temps);
    AddPosition(point.Coord, kWgs84);
    const float altitude = FilledAltitude(point);
    AddNumber(IsAltitude(altitude) ? TruncInt(altitude) : 0, 0);
    AddFields({"M", DString().Dsprintf("%02d%02d%02d.00", time.hour, time.minute, time.second), "A"});
    // The empty field moves the date from word 9 to word 10, where Lee_Punt_Track_Mag looks for it
    // in the longer sentence.
    if (withNameField) AddFields({""});
    AddFields({DString().Dsprintf("%02d%02d%02d", time.day, time.month, time.year % 100)});
}

// Puts all of the route's waypoints into this one sentence, in the named layout of Lee_Ruta_Mag;
// total and index are only written as labels. Unlike in Pon_Ruta_MLR, index goes out unchanged.
// Route numbers below 1 become 1.
void TComandaNMEA::Pon_Ruta_Mag(const TRuta& route, int total, int index) {
    AddNumber(total, 0);
    AddNumber(index, 0);
    AddFields({"c"});
    AddNumber(std::max(route.number, 1), 0);
    AddText(route.nombre.nom_fitx_sinext());
    for (const TBaliza& waypoint : route) {  // as Pon_Baliza_Mag tells them
        AddText(waypoint.nom_curt_GPS());
        AddFields({TGarminIcons::Busca_Mag_ID(waypoint.GetSubString(TBaliza::Symbol))});
    }
}

// Overwrites each waypoint's name with one that fits the device and belongs to a single position.
// Waypoints at the same coordinates may share a name. An empty taken means that nom_curt_GPS
// supplies the names. longest has to leave room for the digits added to clashing names, as the
// subtraction below is unsigned.
void GiveDeviceNames(TBalizasBase& waypoints, size_t longest, const DeviceName& taken) {
    std::map<DString, TPuntoCoord> known;
    for (int i = 0; i < waypoints.Numero(); i++) {
        TBaliza& waypoint = waypoints[i];
        const DString own = TrimmedText((taken ? taken(waypoint) : waypoint.nom_curt_GPS()).View());
        DString name = TrimmedText(own.View().substr(0, longest));
        // An empty name counts as taken, which forces a number onto it: a nameless third waypoint
        // becomes "3".
        const auto isTaken = [&] {
            const auto other = known.find(name);
            return !name.strlen() || (other != known.end() && !(other->second == waypoint.Coord));
        };
        // The number starts at the waypoint's place in the list and rises until the name is free.
        // With longest 6, a second "Mountain" in fifth place is cut to "Mounta", found taken and
        // becomes "Mount5", then "Mount6" if that is in use elsewhere.
        for (int number = i + 1; isTaken(); number++) {
            const std::string digits = std::to_string(number);
            // Trimming after the cut removes a space left at the end, so "Big Hill" cut to four
            // characters gives "Big5" and not "Big 5".
            name = TrimmedText(own.View().substr(0, longest - digits.size())) << digits.c_str();
        }
        known.emplace(name, waypoint.Coord);
        waypoint.SetSubString(TBaliza::Name, name);
    }
}

// ---- MLR: the last field packs several values

void TComandaNMEA::Lee_Baliza_MLR(TBaliza& waypoint, int) const {
    RequireWords(6, "NMEA-MLR: Error en el mensaje WPL");
    RequirePosition(waypoint.Coord, kInternalDatum, "NMEA-MLR: Position syntax Error");
    const std::string_view packed = words[5];
    if (packed.size() < kShortestMlrField)
        throw_TErrorPr(true, "NMEA-MLR: Error en el mensaje WPL: ultima palabra corta", text);
    // The packed field is six characters of name, one of symbol code, then the comment, so "HOME
    // AFarm---" gives HOME, A and Farm. The length check above keeps these offsets inside the
    // text.
    const std::string_view comment = packed.substr(kMlrNameLength + 1);
    waypoint.Codigo = packed[kMlrNameLength];
    waypoint.SetAllSubStrings(TrimmedText(packed.substr(0, kMlrNameLength)),
                              DString(comment.data(), int(comment.find_last_not_of('-') + 1)),
                              TGarminIcons::Busca_StrIconMLR(waypoint.Codigo));
}

void TComandaNMEA::Lee_Punt_Track_MLR(TPuntVol& point, int& number) const {
    RequireWords(6, "NMEA-MLR: Error en el mensaje NMEA WPWPL");
    RequirePosition(point.Coord, kInternalDatum, "NMEA-MLR:Position syntax Error");
    const std::string_view packed = words[5];
    if (packed.size() < kShortestMlrField)
        throw_TErrorPr(true, "NMEA-MLR:Error en el mensaje WPL: ultima palabra corta", text);
    // Reads a number from fixed columns. Only the first ten characters are assured by the check
    // above, so the later columns go through From rather than direct indexing.
    const auto at = [&](size_t start, size_t length) { return ParseInt(From(packed, start, length)); };
    number = at(2, 4);
    point.Estado.joined = packed[7] == 'A';
    point.SetAlturaGPS(float(at(9, 6)));
    // Day, month and year sit at 23, 25 and 27, the time at 16: "101530" adds 36000 + 900 + 30 =
    // 36930 seconds to the start of the day.
    point.Temps =
        StartOfDay(FullYear(at(27, 2)), at(25, 2), at(23, 2)) + at(16, 2) * 3600 + at(18, 2) * 60 + at(20, 2);
}

void TComandaNMEA::Lee_Ruta_MLR(TRuta& route, const TBalizasBase& known, int& total, int& index) const {
    RequireWords(9, "NMEA-MLR: Error en el mensaje GPRTE");
    total = ParseInt(words[1]);
    index = ParseInt(words[2]);
    route.number = ParseInt(words[4]);
    route.nombre = DString("RTE") << route.number;
    // The sentence has five places for names, and AppendKnown passes over the blank ones. Names
    // are added to what the route already holds, so the sentences of one route can be read in
    // turn.
    for (int word = 5; word < 5 + kMlrNamesPerSentence; word++)
        AppendKnown(route, known, TrimmedText(words[word]), "NMEA-MLR: Baliza de ruta no encontrada");
}

void TComandaNMEA::Pon_Baliza_MLR(const TBaliza& waypoint) {
    AddPosition(waypoint.Coord, kInternalDatum);
    // Padding the name to six characters puts the symbol code at the index where Lee_Baliza_MLR
    // reads it.
    AddText(Fitted(waypoint.nom_curt_GPS(), kMlrNameLength)
            << TGarminIcons::Busca_MLR_ID(waypoint.GetSubString(TBaliza::Symbol))
            << TextOfHtml(waypoint.GetSubString(TBaliza::Description)));
}

void TComandaNMEA::Pon_Punto_MapaMLR(const TPuntoCoord& point, bool first) {
    AddPosition(point, kInternalDatum);
    AddFields({first ? "EEEEEEFC" : "EEEEEEFA"});
}

void TComandaNMEA::Pon_Ruta_MLR(const TRuta& route, int total, int index) {
    AddNumber(total, 0);
    // index counts from zero here but from one in the sentence.
    AddNumber(index + 1, 0);
    AddFields({"C", DString().Dsprintf("%02d", route.number)});
    // Each sentence takes its own five waypoints: of a route of 12, index 2 writes numbers 10 and
    // 11, and Existe ends the loop at 12.
    for (int i = index * kMlrNamesPerSentence; i < (index + 1) * kMlrNamesPerSentence && route.Existe(i); i++)
        AddText(route[i].nom_curt_GPS());
}

// ---- Flight instruments

void TComandaNMEA::Lee_Baliza_Galileo(TBaliza& waypoint) const {
    RequireWords(6, "NMEA-Compeo: Error in message WPR");
    RequirePosition(waypoint.Coord, kWgs84, "NMEA-Compeo: Position syntax Error");
    waypoint.SetSubString(TBaliza::Name, words[5]);
    if (words.Numero > 6) waypoint.SetSubString(TBaliza::Description, words[6]);
    // The altitude is taken as it stands, with no unit to convert; a sentence without that word
    // gives kNoAltitude, not 0.
    waypoint.Coord.alt = words.Numero > 7 ? float(ParseInt(words[7])) : kNoAltitude;
}

void TComandaNMEA::Set_Nom_CurtLlarg(DString& name, const TBaliza& waypoint) {
    enum { OnlyName = 1, OnlyDescription = 2 };
    const int mode = Config->Balizas.Mode_Sending_Names;
    const DString description = TextOfHtml(waypoint.GetSubString(TBaliza::Description));
    // The setting 1 sends the name and 2 the description; any other value sends both, with a space
    // between them.
    name = mode == OnlyDescription ? description : DString(waypoint.GetSubString(TBaliza::Name));
    if (mode != OnlyName && mode != OnlyDescription) name << " " << description;
}

void TComandaNMEA::Pon_Baliza_Galileo(const TBaliza& waypoint) {
    DString name;
    Set_Nom_CurtLlarg(name, waypoint);
    // Done before Fitted, so that a change of length here can't upset the fixed width of the name
    // field.
    name.Elimina_Caracteres_128();
    AddPosition(waypoint.Coord, kWgs84);
    AddFields({""});
    AddText(Fitted(name, kInstrumentNameLength));
    // Four digits with leading zeros, and nothing below 0: 850 becomes "0850" and -12 becomes
    // "0000".
    AddFields({DString().Dsprintf("%04d", std::max(TruncInt(waypoint.Coord.alt), 0))});
}
