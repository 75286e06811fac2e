/*
 * Describes how a text table is laid out: separators, the field of each column, projection and
 * datum. Position turns the values of a line into coordinates. DecimalMark and MonthComesFirst
 * open the file themselves and go through it until a value settles the question, or else fall back
 * on a likely answer; they are meant to be asked once per file and their answer used for its
 * lines. GravateComo and LeeEx write and read the layout as XML and must agree on the names of the
 * items.
 */
#include "formats/textimport/TSchemaImportDataGPS.h"

#include <langinfo.h>

#include <clocale>

#include "elements/fields/Fields.h"
#include "files/markup/TGestorXML.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/textimport/TextTable.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoordE.h"

namespace {

DString Text(std::string_view value) { return DString(value.data(), static_cast<int>(value.size())); }

// A bare number of a UTM zone lies in the hemisphere of the projection.
bool IsNorth(const DString& zone, const TProyeccion& projection) {
    return !(zone.is_numeric() ? projection.Get_Zona_UTM() : TZona(zone)).Es_Sur();
}

// Position takes its height from these two alone; IsAltitude below also knows those of tracks.
bool IsAltitudeOfWaypoint(TEnumCampo column) {
    return column == CAMPO_WaypointAltitude || column == CAMPO_WaypointAltitudeAboveSeaLevel;
}

bool DesktopHasMonthFirst() {
    // Asked with a null pointer, setlocale changes nothing. The neutral locale has to be excluded
    // because its date format starts with the month too.
    const bool neutral = *setlocale(LC_TIME, nullptr) == 'C';  // which is of no country
    return !neutral && std::string_view(nl_langinfo(D_FMT)).starts_with("%m");
}

}  // namespace

TSchemaImportDataGPS::TSchemaImportDataGPS() : TElementoGPS(OBJ_ImportScheme, nullptr) {
    projection.Set_Proyeccion(PROY_LatLon);
    projection.SetUnidadMetros(false);
}

bool TSchemaImportDataGPS::IsAltitude(TEnumCampo column) {
    return IsAltitudeOfWaypoint(column) || column == CAMPO_GpsAltitude ||
           column == CAMPO_BarometricAltitude || column == CAMPO_NavAltitudeAboveSeaLevel;
}

std::optional<TPuntoCoord> TSchemaImportDataGPS::Position(const std::vector<std::string_view>& values,
                                                          char decimal) const {
    // The zero tells Coordinate that no mark is known beforehand.
    const char ofPlace = projection.GetUsaMetros() ? decimal : '\0';  // degrees have no thousands
    std::optional<double> x, y, altitude;
    TPuntoProyZona place{};
    // Either may be shorter: a line can lack its last columns or have more than the schema names.
    for (int i = 0; i < std::min<int>(std::ssize(values), fields.Numero()); i++) {
        const TEnumCampo field = fields[i].campo;
        if (field == CAMPO_CoordX) x = TextTable::Coordinate(values[i], ofPlace);
        if (field == CAMPO_CoordY) y = TextTable::Coordinate(values[i], ofPlace);
        if (field == CAMPO_CoordUtmZone) place.zona = Text(values[i]);
        // An empty value leaves the altitude unset, which isn't the same as a height of 0.
        if (IsAltitudeOfWaypoint(field) && !values[i].empty()) altitude = Altitude(values[i], decimal);
    }
    if (!x || !y || projection.Es_NULL()) return {};
    place.x = *x;
    place.y = *y;
    // The conversions get 0 for a missing altitude; it is marked as missing after them.
    place.z = altitude.value_or(0);

    TPuntoCoord position;
    bool found = false;
    // A zone in the line goes before that of the schema, provided that the projection works with
    // zones. Without one, the other branch uses the projection as it is set.
    if (place.zona.strlen() && projection.Definition()->Usa_Str_Zonas()) {
        place.zona.A_Mayusculas();
        place.norte = IsNorth(place.zona, projection);
        // In this branch the altitude is turned into metres here; the other one hands it over as
        // read.
        place.z = projection.AltitudeInMetres(place.z);
        found = projection.ProyZona_a_Coords(place, position, datum);
    } else {
        found = projection.Proyeccion_a_Coords(place, position, datum);
    }
    constexpr double kPole = 90;
    // A latitude such as 120, from swapped columns, is refused. The small margin lets a pole pass
    // that rounding has moved to 90.0000005.
    if (!found || !position.Rellenado() || std::abs(position.Lat()) > kPole + 1e-6) return {};
    position.Convierte_Datum(datum, -1);
    constexpr float kNoAltitude = -9999;
    // Set after the datum conversion, so that it never reckons with -9999 as a real height.
    if (!altitude) position.alt = kNoAltitude;
    return position;
}

double TSchemaImportDataGPS::Altitude(std::string_view value, char decimal) {
    // With 0, the answer of DecimalMark when nothing told, the global function of that name
    // decides. The member hides it, hence the colons.
    return TextTable::Number(value, decimal ? decimal : ::DecimalMark(), kThousandsOfHeight);
}

char TSchemaImportDataGPS::DecimalMark(const TStringNomFitx& name) const {
    // With offsets a small figure in metres can be a real place, so the guess below holds for
    // plain metres alone.
    const bool degrees = !projection.GetUsaMetros(), plainMetres = !degrees && !projection.TieneOffsets();
    TextTable table;
    DString error;
    // Zero means undecided, here as well as when no value gave a hint.
    if (!table.Open(name, error)) return 0;
    std::vector<std::string_view> values;
    char likely = 0;
    for (std::string_view line; table.Next(line);) {
        TextTable::Split(line, separators.View(), innerSeparators.View(), values);
        for (int i = 0; i < std::min<int>(std::ssize(values), fields.Numero()); i++) {
            const bool isPlace = fields[i].campo == CAMPO_CoordX || fields[i].campo == CAMPO_CoordY;
            const std::string_view value = values[i];
            const size_t mark = value.find_last_of(",.");
            // Passes over columns that are neither place nor height, and values whose last mark
            // doesn't stand between two digits, such as "12." or ".5".
            if ((!isPlace && !IsAltitude(fields[i].campo)) || mark == value.npos || !mark ||
                !Disdigit(value[mark - 1]) || mark + 1 == value.size() || !Disdigit(value[mark + 1]))
                continue;
            const char told =
                isPlace ? TextTable::DecimalMark(value) : TextTable::DecimalMark(value, kThousandsOfHeight);
            // A value that tells by itself ends the search. The guesses for metres below just fill
            // `likely`, as a later line may still prove them wrong.
            if (told) return told;
            // Degrees have no thousands, so their mark can only be the decimal one. In plain
            // metres an undecided "355.822" is taken for 355822, which makes the comma the likely
            // decimal mark.
            if (isPlace && degrees) return value[mark];
            // No place lies some hundred metres from where its system begins.
            if (isPlace && plainMetres) likely = value[mark] == '.' ? ',' : '.';
        }
    }
    return likely;
}

bool TSchemaImportDataGPS::MonthComesFirst(const TStringNomFitx& name) const {
    std::vector<size_t> dates;
    for (int i = 0; i < fields.Numero(); i++)
        if (fields[i].campo == CAMPO_DateUtc || fields[i].campo == CAMPO_WaypointDate)
            dates.push_back(size_t(i));
    TextTable table;
    DString error;
    // Without a column of dates the file isn't even opened.
    if (dates.empty() || !table.Open(name, error)) return false;
    std::vector<std::string_view> values;
    bool hasSlashes = false;  // as in America; the program's own tables have dashes, and the day first
    for (std::string_view line; table.Next(line);) {
        TextTable::Split(line, separators.View(), innerSeparators.View(), values);
        for (const size_t column : dates) {
            if (column >= values.size()) continue;
            const std::string_view date = TextTable::Unquoted(values[column]);
            // The first date that tells decides for the whole file, whatever the desktop says.
            if (const auto told = TextTable::MonthComesFirst(date)) return *told;
            // The mark must follow digits at the start: "5/6/24" has its slash at 1 and counts,
            // "2024-05-06" has a dash at 4 and doesn't.
            const size_t mark = std::min(date.find_first_not_of("0123456789"), date.size());
            hasSlashes |= mark && date.substr(mark).starts_with('/');
        }
    }
    // No date was clear, so it takes both slashes in the file and a desktop with the month first.
    return hasSlashes && DesktopHasMonthFirst();
}

bool TSchemaImportDataGPS::GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                                       const char*) {
    TItemXML root("VarnoGPSSchemaTextFile");
    root.AddInt("version", 1, true);
    root.AddStr("separator1", separators, true);
    root.AddStr("separator2", innerSeparators, true);
    TItemXML& columns = *root.NewItem("fields");
    // The order of these items is that of the columns. They hold the numbers of TEnumCampo, so
    // changing those would give saved schemas other fields.
    for (const TDatosCampo& field : fields) columns.AddInt("id", field.campo);
    DString text;
    projection.Guarda_IMP(text);
    root.AddStr("projection", text);
    // Saved by name, which LeeEx looks up again, so the file doesn't depend on the numbers of the
    // list.
    root.AddStr("datum", Datums->See(datum).nombre);
    return TGestorXML().Guarda(file, root, error, monitor);
}

bool TSchemaImportDataGPS::LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool,
                                 const char*) {
    TItemXML root;
    TProyeccion read;
    // The projection goes into a local first. The members are set after the last check, so a
    // failed reading leaves the schema as it was.
    if (!TGestorXML().Lee(file, root, error, monitor) || !read.Lee_IMP(root["projection"], error))
        return false;
    const int number = Datums->Obten_Datum_Str(root["datum"]);
    if (number < 0) {
        error = DString(PtrIdiomaDef->DudazUZI[56]) << root["datum"];  // "Unknown datum: "
        return false;
    }
    projection = read;
    datum = number;
    separators = root["separator1"];
    innerSeparators = root["separator2"];
    // Emptied first, so the columns of the schema before don't stay in front of those read; a file
    // without "fields" leaves none.
    fields.Vacia();
    if (const TItemXML* columns = root.Busca_Item("fields"))
        for (int i = 0; i < columns->Numero(); i++)
            if ((*columns)[i].Nombre == "id") fields.Anyade(TEnumCampo((*columns)[i].Value.atoi()));
    return true;
}
