/*
 * Turns the lines of a text table into waypoints as a schema tells. The schema first looks through
 * the file for its decimal mark and order of dates, so that the lines are read alike. Then a line
 * is split and unquoted, its position comes from the schema, SetField stores the other values and
 * SetTime joins date and hour. Values and fields go by the same index, which is why the values are
 * cut to the number of fields first. Lines without a position are counted and reported in a note.
 */
#include "formats/textimport/ImportTxtWpt.h"

#include <numbers>

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/textimport/TSchemaImportDataGPS.h"
#include "formats/textimport/TextTable.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizas.h"

namespace {

using Values = std::vector<std::string_view>;

DString Text(std::string_view value) { return DString(value.data(), static_cast<int>(value.size())); }

// These two fields make up one moment, so SetField passes them over and SetTime reads them
// together.
bool IsTime(TEnumCampo field) { return field == CAMPO_WaypointDate || field == CAMPO_WaypointTime; }

// As in the list they are local, unless the table tells their zone.
void SetTime(TBaliza& waypoint, const TCampos& fields, const Values& values, bool tellsZone,
             bool monthFirst) {
    TTemps time;
    bool hasHour = false;
    for (int i = 0; i < std::ssize(values); i++) {
        const TEnumCampo field = fields[i].campo;
        // A column is read into a copy of what earlier ones gave, so date and hour add up and a
        // failed reading leaves no trace.
        TTemps read = time;
        if (!IsTime(field) ||
            !TextTable::ReadTime(Text(values[i]), field == CAMPO_WaypointDate, read, monthFirst))
            continue;
        time = read;
        // A column of hours counts even at midnight, but a date column that reads 00:00:00 is
        // taken for a date alone.
        hasHour |= field == CAMPO_WaypointTime || time.Hora || time.Minuto || time.Segundo > 0;
    }
    // Nothing could be read, so the waypoint keeps the time it was made with.
    if (time.Es_NULL()) return;
    // For a date alone at UTC+2, local midnight is 22:00 UTC of the day before, so the later 00:00
    // UTC is stored. At UTC-5 local midnight is 05:00 UTC of the same day and is itself the later
    // one.
    TTemps utc = time;
    if (!tellsZone) Pasa_a_UTC(time, utc);
    // Of a date alone it is the first moment that lies on it both here and in UTC, which other programs show.
    waypoint.Temps = hasHour ? utc.Segs1970() : std::max(utc.Segs1970(), time.Segs1970());
}

void SetField(TBaliza& waypoint, TEnumCampo field, std::string_view text, char decimal) {
    // Position and altitude are already in Coord, and SetTime sees to the times. An empty value
    // returns too, so that it doesn't wipe out what is there, such as the default symbol.
    if (field == TSchemaImportDataGPS::kIgnored || field == CAMPO_CoordX || field == CAMPO_CoordY ||
        field == CAMPO_CoordUtmZone || TSchemaImportDataGPS::IsAltitude(field) || IsTime(field) ||
        text.empty())
        return;
    const bool isName = field == CAMPO_WaypointName, isText = isName || field == CAMPO_WaypointDescription;
    TValCampo value;
    value.texto = Text(text);
    value.texto.Sustituye("\"\"", "\"");  // as tables write a quote in a quoted text
    // Line breaks stay in descriptions only; elsewhere they become blanks.
    if (field != CAMPO_WaypointDescription) value.texto.Sustituye('\n', ' ');
    if (!isText) value.valor = TextTable::Number(text, decimal);
    if (field == CAMPO_WaypointSpeed)
        value.valor = Unidades.Convierte_a_Metrico(value.valor, Magnitud_Campo(field));
    if (field == CAMPO_WaypointBearing) {
        // A value such as -1 means no bearing, while one just below zero still counts as north.
        // Degrees become radians: 90 is stored as 1.5708.
        if (value.valor < -0.5) return;  // none
        value.valor *= std::numbers::pi / 180;
    }
    // Of several columns, such as the first and the last name, none is lost.
    if (isText)
        if (const DString before = waypoint.GetSubString(isName ? TBaliza::Name : TBaliza::Description);
            before.strlen()) {
            if (!isName && before == value.texto) return;  // a comment often repeats the description
            value.texto = DString(before) << (isName ? " " : "\n") << value.texto;
        }
    DString error;
    waypoint.Modifica_Campo_Global2(field, value, error);
}

}  // namespace

void ImportTxtWpt::Separa_en_Palabras_Import(const DString& line, VectorS<DString>& values,
                                             const char* separators, const char* innerSeparators) {
    Values split;
    // The pieces are views into the line; the copies made below carry its codepage along.
    TextTable::Split(line.View(), separators, innerSeparators, split);
    values.Vacia();
    for (const std::string_view value : split)
        values.Anyade(DString(value.data(), static_cast<int>(value.size()), line.OwnCodepage()));
}

TBalizas* ImportTxtWpt::Run(const TStringNomFitx& file, const TSchemaImportDataGPS& schema, DString& error,
                            TMonitorProc* monitor) {
    TextTable table;
    if (DString reason; !table.Open(file, reason)) {
        error << "Error reading " << file << " file.";
        return nullptr;
    }
    // Progress runs to kSteps, and Incre is given the distance from the last position. When it
    // returns false the user has cancelled, and the waypoints read so far are dropped.
    constexpr int kSteps = 1000, kLinesBetweenReports = 4096;
    TMonitorProc::Start(monitor, kSteps);
    const bool monthFirst = schema.MonthComesFirst(file);
    const char decimal = schema.DecimalMark(file);
    auto waypoints = std::make_unique<TBalizas>();
    Values values;
    // Counts the lines except a heading. As a line gives one waypoint or none, the difference at
    // the end is the number left out.
    int lines = 0;
    // Once a value or the heading tells the zone, tellsZone stays set for the lines that follow.
    bool heading = false, tellsZone = false;
    for (std::string_view line; table.Next(line);) {
        if (++lines % kLinesBetweenReports == 0 && monitor &&
            !monitor->Incre(static_cast<int>(table.Progress() * kSteps) - monitor->Position))
            return nullptr;
        TextTable::Split(line, schema.separators.View(), schema.innerSeparators.View(), values);
        // Drops columns that the schema doesn't name; a short line stays short. From here on
        // schema.fields[i] exists for each value.
        values.resize(std::min<size_t>(values.size(), schema.fields.Numero()));
        for (std::string_view& value : values) value = TextTable::Unquoted(value);
        for (int i = 0; i < std::ssize(values); i++)  // the heading may do it for all
            tellsZone |= IsTime(schema.fields[i].campo) && TextTable::TellsZone(values[i]);
        const std::optional<TPuntoCoord> position = schema.Position(values, decimal);
        if (!position) {
            // A first line without a digit is the heading. Setting lines back to 0 makes the next
            // line number 1 again, so the flag is needed to let just one pass uncounted.
            if (lines == 1 && !heading && line.find_first_of("0123456789") == line.npos)
                heading = true, lines = 0;  // names of columns aren't missed
            continue;
        }
        auto waypoint = std::make_unique<TBaliza>();
        waypoint->Coord = *position;
        // Must come before the fields, so that a column of symbols can replace this default.
        waypoint->SetSubString(TBaliza::Symbol, Config->Balizas.Simbolo.d_str());
        for (int i = 0; i < std::ssize(values); i++)
            SetField(*waypoint, schema.fields[i].campo, values[i], decimal);
        SetTime(*waypoint, schema.fields, values, tellsZone, monthFirst);
        waypoints->Anyade(*waypoint.release(), -1, false);
    }
    waypoints->TeModifique();
    // "Lines left out because they hold no..."
    if (const int skipped = lines - waypoints->Numero())
        AddNote(error, DString().Dsprintf(PtrIdiomaDef->Balizas[20900], skipped, lines));
    return waypoints.release();
}
