/*
 * Goes through a tab-separated text line by line and lets the first word of a line choose what
 * reads it. Lines depend on earlier ones: the grid, datum and columns last told hold for the
 * points that follow, a route point takes a waypoint already read under its name, and a track name
 * waits for the next track point. An unknown grid or a second wanted route stops the reading at
 * once, a bad waypoint makes the result false at the end, and a track point without a readable
 * position is passed over.
 */
#include "formats/text/TLectorTXTMapsource.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <unordered_map>

#include "base/ErrorTexts.h"
#include "base/TCodePageHelper.h"
#include "base/TUnidades.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/TrackPoints.h"
#include "geo/datums/TListaDatums.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/TGarminIcons.h"
#include "waypoints/routes/TRuta.h"

namespace {

// The order counts: 2 * grid_ is the least number of words of a position in degrees, and parts +
// grid_ is where its longitude begins.
enum Grid : size_t { Utm, Degrees, Minutes, Seconds };  // an angle has so many words

using Words = VectorS<DString>;

// Gives an empty text where there is no such word, so callers can ask for a column that a short
// line or the header lacks.
const char* WordAt(const Words& words, int i) { return words.Existe(i) ? words[i].c_str() : ""; }

float AltitudeOf(const char* word) {
    return *word ? float(Unidades.Lee_String_Unit(MAG_Altitude, word)) : kMissingAltitude;
}

// The first part starts with the letter of the hemisphere and must not be empty. "W3", "30", "36"
// gives 3 + 30 / 60 + 36 / 3600 = 3.51, and -3.51 when W is among the negative letters.
double AngleOf(std::span<const std::string_view> parts, std::string_view negative) {
    double angle = ParseReal(parts[0].substr(1));
    if (parts.size() > 1) angle += ParseReal(parts[1]) / 60;
    if (parts.size() > 2) angle += ParseReal(parts[2]) / 3600;
    return negative.find(parts[0][0]) == negative.npos ? angle : -angle;
}

double Lee_Fecha_Garmin_TXT(std::string_view text) {
    std::string_view parts[3];
    TTemps time;
    // Without both a date and an hour the result is 0. The third part may be missing, and then the
    // hour stays as read.
    if (SplitAtBlanks(text, parts) < 2 || !time.Lee_Fecha_mm_aa(ToText(parts[0]))) return 0;
    time.Lee_Hora(ToText(parts[1]));
    const DString half = ToText(parts[2]);
    // Twelve is the odd one: 12 AM becomes 0 and 12 PM stays 12, while 1 PM becomes 13.
    if (half.Strcmpi("AM") == 0) time.Hora %= 12;
    if (half.Strcmpi("PM") == 0) time.Hora = time.Hora % 12 + 12;
    return time.Segs1970();
}

class MapSourceReader {
public:
    // A route is built from waypoints, so when it is wanted without them they are gathered in
    // routePoints_, which goes away with the reader.
    MapSourceReader(DString& error, TBalizas* waypoints, TRuta* route, TVolGPS* track)
        : error_(error),
          waypoints_(waypoints || !route ? waypoints : &routePoints_),
          route_(route),
          track_(track) {}

    bool Read(TFicheroZKV& file) {
        if (!file.Lee_BOM()) file.Codepage = TCodePageHelper::OldTexts;
        for (DString line; file.get_linea_CR(line);) {
            Words words;  // people write semicolons and quotes into them
            // Empty words between two tabs are kept, so the index of a word is the number of its
            // column.
            for (const auto word : std::views::split(line.View(), '\t'))
                words.Anyade(ToText({word.begin(), word.end()}));
            // The handlers take words[1] without a test, so shorter lines must stop here.
            if (words.Numero() >= 2 && !ReadRecord(words)) return false;
        }
        return !badWaypoint_;
    }

private:
    // False ends the reading. Records whose target is null are passed over, so a second route does
    // no harm when none is wanted.
    bool ReadRecord(const Words& words) {
        const DString& kind = words[0];
        if (kind == "Header") ReadHeader(words);
        if (kind == "Grid") return ReadGrid(words[1]);
        if (kind == "Route" && route_) return ReadRoute(words[1]);
        if (kind == "Datum") ReadDatum(words[1]);
        if (kind == "Waypoint" && waypoints_) ReadWaypoint(words);
        if (kind == "Route Waypoint" && route_) ReadRoutePoint(words[1]);
        // An empty name starts a section too, as the optional then holds a value.
        if (kind == "Track") section_ = words[1];
        if (kind == "Trackpoint" && track_) ReadTrackPoint(words);
        return true;
    }

    bool ReadGrid(const DString& name) {
        if (name.strstr("hddd°mm.mmm'") >= 0)
            grid_ = Minutes;
        else if (name.strstr("hddd.ddddd") >= 0)
            grid_ = Degrees;
        else if (name.strstr("hddd°mm'ss.s") >= 0)
            grid_ = Seconds;
        else if (name == "UTM")
            grid_ = Utm;
        else
            return Fail(error_, "VarnoGPS will only import UTM or Lat/Lon Garmin TXT files");
        return true;
    }

    // Each kind of record has its own; versions differ in the columns of waypoints.
    void ReadHeader(const Words& names) {
        // In the order of WaypointColumn, since the results go into columns_ by position.
        static constexpr const char* kNames[] = {"Name",         "Description", "Position", "Altitude",
                                                 "Display Mode", "Color",       "Symbol"};
        const auto columnOf = [&](const char* name) {
            // Runs from the end: of two equal names the last counts, and -1 means none. The word
            // "Header" is counted like the kind in front of other lines, so the indexes agree.
            int i = names.Numero() - 1;
            while (i >= 0 && !(names[i] == name)) i--;
            return i;
        };
        // Headers of other records, which lack one of these two, leave the columns as they are.
        if (columnOf("Name") < 0 || columnOf("Position") < 0) return;
        std::ranges::transform(kNames, columns_, columnOf);
    }

    void ReadDatum(const DString& name) {
        const int datum = Datums->Obten_Datum_Str(ToText(Trimmed(name.View())));
        datum_ = datum >= 0 ? datum : kInternalDatum;
    }

    bool ReadRoute(const DString& name) {
        // "... more than one route"
        if (std::exchange(hasRoute_, true)) return Fail(error_, PtrIdiomaDef->Rutas[29]);
        route_->nombre = name;
        return true;
    }

    void ReadRoutePoint(const DString& name) {
        // The name must match to the letter. A point whose waypoint hasn't been read before is
        // left out of the route.
        if (const auto found = byName_.find(name.c_str()); found != byName_.end())
            route_->Anyade() = *found->second;
    }

    void ReadWaypoint(const Words& words) {
        auto waypoint = std::make_unique<TBaliza>();
        if (!Lee_Waypoint_TXT(*waypoint, words)) {
            badWaypoint_ = true;
            return;
        }
        // The map keeps bare addresses, so the waypoints must stay in place while the reader runs.
        // Of several with the same name, emplace keeps the first.
        if (route_) byName_.emplace(WordAt(words, columns_[Name]), waypoint.get());
        waypoints_->Anyade(*waypoint.release(), -1, false);
    }

    bool Lee_Waypoint_TXT(TBaliza& waypoint, const Words& words) {
        constexpr int kFewest = 7;
        // The count includes the kind in front.
        if (words.Numero() < kFewest) return Fail(error_, "Error 1 reading Garmin TXT waypoint file");
        const auto word = [&](WaypointColumn column) { return WordAt(words, columns_[column]); };
        if (!Lee_Coord_Garmin_TXT(waypoint.Coord, word(Position))) return false;
        // Set after the datum conversion inside Lee_Coord_Garmin_TXT, so the altitude stays as
        // read.
        waypoint.Coord.alt = AltitudeOf(word(Altitude));
        waypoint.SetSubString(TBaliza::Name, word(Name));
        waypoint.SetSubString(TBaliza::Description, word(Description));
        waypoint.Modo.Lee_TXT_Garmin(word(Display));
        waypoint.Modo.FondoTransp = false;
        TColorIG colour;
        waypoint.SetBackgroundColour(colour.Lee_StrNom(word(Colour)) ? colour : TColoresIG::White);
        waypoint.SetTextColour(TColoresIG::Black);
        if (const char* symbol = word(Symbol); *symbol)
            waypoint.SetSubString(TBaliza::Symbol, TGarminIcons::Busca_StrIconMapsource(symbol));
        return true;
    }

    void ReadTrackPoint(const Words& words) {
        // Fixed columns, whatever a header says; these names hide those of WaypointColumn. Read
        // has seen to it that words[Position] exists.
        enum { Position = 1, Time, Altitude };
        TPuntVol point;
        // Returns before section_ is taken, so the section starts at the next point that can be
        // read.
        if (!Lee_Coord_Garmin_TXT(point.Coord, words[Position].View())) return;
        point.Temps = Lee_Fecha_Garmin_TXT(WordAt(words, Time));
        point.SetAlturaGPS(AltitudeOf(WordAt(words, Altitude)));
        if (const std::optional<DString> name = std::exchange(section_, std::nullopt)) {
            point.Estado.joined = false;
            point.CreateSectionData().Nombre = *name;
        }
        track_->puntos.Anyade(std::move(point));
    }

    bool Lee_Coord_Garmin_TXT(TPuntoCoord& position, std::string_view text) {
        std::string_view parts[2 * Seconds];
        const size_t count = SplitAtBlanks(text, parts);
        // UTM needs four words, such as "30 T 355822 4612345", of which the first two are joined
        // to the zone "30T". For angles the next test asks for 4 words with minutes and 6 with
        // seconds.
        if (count < (grid_ == Utm ? 4 : 2)) return Fail(error_, "Error 3 reading Garmin TXT file");
        if (count < 2 * grid_)
            return Fail(error_, grid_ == Minutes ? "Error 5 reading Garmin TXT file"
                                                 : "Error 6 reading Garmin TXT file");
        if (grid_ >= Minutes && parts[0].size() < 2)
            return Fail(error_, grid_ == Minutes ? "Error 4 reading Garmin TXT file"
                                                 : "Error 7 reading Garmin TXT file");
        // Latitude comes first in the text but second in SetDegrees: with minutes, "N41 30.0 W3
        // 15.0" has its longitude at parts + 2 and gives -3.25 and 41.5.
        if (grid_ == Utm)
            position.Lee_ProyStandard(PROY_UTM, ToText(parts[0]) << ToText(parts[1]), ParseReal(parts[2]),
                                      ParseReal(parts[3]));
        else
            position.SetDegrees(AngleOf({parts + grid_, grid_}, "Ww"), AngleOf({parts, grid_}, "Ss"));
        position.Convierte_Datum(datum_, kInternalDatum);
        return true;
    }

    DString& error_;
    TBalizas routePoints_;  // stands in when only the route is wanted
    TBalizas* waypoints_;
    TRuta* route_;
    TVolGPS* track_;
    std::unordered_map<std::string, const TBaliza*> byName_;
    std::optional<DString> section_;  // that the next point starts
    enum WaypointColumn { Name, Description, Position, Altitude, Display, Colour, Symbol, WaypointColumns };
    int columns_[WaypointColumns] = {1, 2, 4, 5, 8, 9, 10};  // of their words, until a header tells
    Grid grid_ = Utm;
    int datum_ = kInternalDatum;
    bool hasRoute_ = false, badWaypoint_ = false;
};

}  // namespace

bool TLectorTXTMapsource::Lee(const TStringNomFitx& name, DString& error, TBalizas* waypoints, TRuta* route,
                              TVolGPS* track) {
    TFicheroZKV file;
    return file.Abre(name, kReadText, &error) && MapSourceReader(error, waypoints, route, track).Read(file);
}
