/*
 * Checks the import of text tables from the single value up to the finished waypoints. The first
 * tests call the functions of TextTable that split a line and read coordinates, numbers and times;
 * the next ones tell fields from headings and read lines in several encodings. The rest run
 * ImportTxtWpt over small files with a schema, whose separators divide the columns and whose
 * fields name them from left to right. Language, time zone and locale belong to the whole process,
 * so a test that changes one sets it back at its end.
 */
#include <gmock/gmock.h>

#include <clocale>

#include "elements/fields/Fields.h"
#include "elements/filetypes/TElemsIO.h"
#include "formats/textimport/ColumnHeadings.h"
#include "formats/textimport/ImportTxtWpt.h"
#include "formats/textimport/TSchemaImportDataGPS.h"
#include "formats/textimport/TextTable.h"
#include "support/TestFolder.h"
#include "support/WithProjections.h"
#include "waypoints/TBalizas.h"

namespace {

using testing::ElementsAre;
using TextImport = WithProjections;

TEST_F(TextImport, LinesAreSplitIntoValues) {
    const auto split = [](std::string_view line, const char* inner = "") {
        // The values are views into the line and hold no text of their own, so the line has to
        // outlive them.
        std::vector<std::string_view> values;
        TextTable::Split(line, ",", inner, values);
        return values;
    };
    // Empty values between commas and before the first count, but a comma at the end begins no
    // further value: four values and not five.
    EXPECT_THAT(split(",1,,3,"), ElementsAre("", "1", "", "3"));
    // Several inner separators in a row count as one, as between a and b. The blank right after a
    // comma stays with its value.
    EXPECT_THAT(split("a  b, c", " "), ElementsAre("a", "b", " c"));
    // A quote at the start of a value protects the comma inside, and the quotes stay in the
    // result.
    EXPECT_THAT(split("\"x,y\",z"), ElementsAre("\"x,y\"", "z"));
    // The quote here stands for seconds. As it doesn't begin the value, it opens nothing and the
    // comma still divides.
    EXPECT_THAT(split("41°30'15\"N,2°E"), ElementsAre("41°30'15\"N", "2°E"));
}

TEST_F(TextImport, CoordinatesAreNumbersOrAngles) {
    // A west or south letter makes the value negative, wherever it stands. Minutes and seconds are
    // added as parts: "N 41° 30,600" is 41 + 30.6 / 60 = 41.51, and "W 003 30 36" is -(3 + 30 / 60
    // + 36 / 3600) = -3.51. Headings such as "X_WGS84" and "East" give no value in spite of their
    // digits and letters, nor does "nan", which the C library would read as a number.
    const std::pair<const char*, std::optional<double>> cases[] = {
        {"41,5", 41.5},   {"4.59e6", 4590000},     {"2,25W", -2.25},       {"41°30'N", 41.5},
        {"-3°30'", -3.5}, {"N 41° 30,600", 41.51}, {"W 003 30 36", -3.51}, {"41 30.6", 41.51},
        {"", {}},         {"X_WGS84", {}},         {"East", {}},           {"nan", {}}};
    for (const auto& [text, value] : cases) EXPECT_EQ(TextTable::Coordinate(text), value) << text;
    // Marks between thousands may be points, commas, blanks or apostrophes. With two different
    // marks the last is the decimal one. In "41.123.456" the points don't divide thousands, and it
    // is read as 41.123.
    for (const auto& [grouped, value] : {std::pair("4.241.981,50", 4241981.5),
                                         {"4,241,981.50", 4241981.5},
                                         {"439 068,25", 439068.25},
                                         {"2'600'000", 2600000},
                                         {"41.123.456", 41.123}})
        EXPECT_EQ(TextTable::Coordinate(grouped), value) << grouped;
    // With the comma known to be the decimal mark, a point before three digits divides thousands,
    // so "380.500" is 380500 and not 380.5.
    for (const char* inMetres : {"380.500", "380.500,00", "380500,00", "380500"})
        EXPECT_EQ(TextTable::Coordinate(inMetres, ','), 380500) << inMetres;
    // Text copied from a web page has other signs than the keyboard: the no-break, narrow and thin
    // blanks, the true minus and the prime for minutes.
    for (const char* fromWebPage : {"-3°\u00A030'", "\u22123,5", "3°\u202F30′\u2009S"})
        EXPECT_EQ(TextTable::Coordinate(fromWebPage), -3.5) << fromWebPage;
}

TEST_F(TextImport, NumbersMayHaveMarksBetweenTheirThousands) {
    struct Case {
        const char* text;
        char decimal;
        double value;
    };
    // The second member is the decimal mark of the table, or 0 when it isn't known. "4,808" is
    // then 4.808, but a mark that is repeated, as in "1,234,567", must divide thousands. A known
    // mark doesn't override what the digits show: "1085.512" has four digits before its point,
    // "1,5" has one after its comma and "0.500" begins with a zero, so these marks are decimal
    // whatever the table says.
    const Case cases[] = {
        {"4,808", '.', 4808}, {"4.808", ',', 4808},        {"4,808", ',', 4.808},
        {"4,808", 0, 4.808},  {"2.962,06", 0, 2962.06},    {"-1,234,567.5 m", 0, -1234567.5},
        {"1'234", '.', 1234}, {"4\u202F808 m", ',', 4808}, {"1085.512", ',', 1085.512},
        {"1,5", '.', 1.5},    {"1,234,567", 0, 1234567},   {"0.500", ',', 0.5}};
    for (const auto& [text, decimal, value] : cases)
        EXPECT_EQ(TextTable::Number(text, decimal), value) << text;
}

TEST_F(TextImport, DatesAndHoursMayBeWrittenInManyWays) {
    // All of these are the same moment, 08:05 UTC on 1 June 2024. The number 1717229100 is that
    // moment in seconds since 1970, and the longer one in milliseconds. "80500.000" has lost its
    // leading zero. With a zone the hour is shifted: 22:05 at -1000 on 31 May is 08:05 on the next
    // day.
    const std::pair<const char*, const char*> cases[] = {{"01.06.2024", "08:05:00"},
                                                         {"20240601", "080500"},
                                                         {"240601", "80500.000"},
                                                         {"2024-06-01", "08:05"},
                                                         {"01/06/24", "8:05 AM"},
                                                         {"2024-06-01T08:05:00Z", ""},
                                                         {"2024-06-01 08:05", ""},
                                                         {"20240601T080500Z", ""},
                                                         {"2024-06-01", "8:05:00 am"},
                                                         {"2024-06-01T10:05:00.000+02:00", ""},
                                                         {"1717229100", ""},
                                                         {"1717229100000", ""},
                                                         {"2024-06-01", "10:05+02:00"},
                                                         {"2024-05-31", "22:05:00-1000"}};
    for (const auto& [date, hour] : cases) {
        TTemps time;
        EXPECT_TRUE(TextTable::ReadTime(date, true, time)) << date;
        // An empty hour returns false and has to leave the time that the date has set.
        EXPECT_EQ(TextTable::ReadTime(hour, false, time), *hour != 0) << hour;
        EXPECT_STREQ(Set_Temps_GPX(time), "2024-06-01T08:05:00Z") << date << hour;
        if (!*hour) continue;
        // The column of the hour may stand before that of the date, and the result must be the
        // same. The hour at -1000 is the hard case, as it passes midnight before the day is known.
        TTemps hourFirst;
        TextTable::ReadTime(hour, false, hourFirst);
        // Goes through seconds since 1970 and back, so the day that an hour has carried over must
        // survive in that number alone.
        hourFirst = TTemps(hourFirst.Segs1970());  // as a point keeps it
        TextTable::ReadTime(date, true, hourFirst);
        EXPECT_EQ(hourFirst.Segs1970(), time.Segs1970()) << date << hour;
    }
    // Twelve is the odd one: 12:05 AM is hour 0, and 12:05 p.m. stays 12.
    for (const auto& [hour, expected] : {std::pair("8:05 PM", 20), {"12:05 AM", 0}, {"12:05:00 p.m.", 12}}) {
        TTemps time;
        EXPECT_TRUE(TextTable::ReadTime(hour, false, time));
        EXPECT_EQ(int(time.Hora), expected) << hour;
    }
}

TEST_F(TextImport, TheHeadingsOfOtherProgramsTellTheirFields) {
    struct Case {
        const char *headings, *values;
        std::vector<TEnumCampo> fields;
    };
    TCampos offered;
    for (const TEnumCampo field :
         {CAMPO_DateUtc, CAMPO_TimeUtc, CAMPO_CoordX, CAMPO_CoordY, CAMPO_GpsAltitude, CAMPO_HeartRate,
          CAMPO_WaypointName, CAMPO_WaypointDescription})
        offered.Anyade(field);
    // Stands for a heading that tells no field. The expected lists have CAMPO_None instead where a
    // heading is understood but its field was already given to an earlier column, as with
    // "altitude" after "enhanced_altitude".
    constexpr auto kUnknown = TEnumCampo(0);
    // The first value helps to decide. "timestamp" is a date over "2026-05-01 10:00:00" but an
    // hour over "07:50:00", and "data" over "x" is no date. A height in feet isn't taken as an
    // altitude. "Name" is the name of the waypoint unless "Title" came before it, while the
    // description may be given to several columns.
    const Case cases[] = {
        {"timestamp,position_lat,position_long,enhanced_altitude,altitude,heart_rate",
         "2026-05-01 10:00:00,1,2,3,3,90",
         {CAMPO_DateUtc, CAMPO_CoordY, CAMPO_CoordX, CAMPO_GpsAltitude, CAMPO_None, CAMPO_HeartRate}},
        {"time,lat,lon,elevation,accuracy",
         "2026-05-01T10:00:00Z,1,2,3,4",
         {CAMPO_DateUtc, CAMPO_CoordY, CAMPO_CoordX, CAMPO_GpsAltitude, kUnknown}},
        {"time,lat,lon,elevation,hr",
         "20260501T100000Z,1,2,3,4",
         {CAMPO_DateUtc, CAMPO_CoordY, CAMPO_CoordX, CAMPO_GpsAltitude, CAMPO_HeartRate}},
        {"date,timestamp,y,x",
         "2024-06-13,07:50:00,1,2",
         {CAMPO_DateUtc, CAMPO_TimeUtc, CAMPO_CoordY, CAMPO_CoordX}},
        {"timestamp,time,y,x",
         "1717229100,10:05:20,1,2",
         {CAMPO_DateUtc, CAMPO_TimeUtc, CAMPO_CoordY, CAMPO_CoordX}},
        {"DATE,TIME,LATITUDE N/S,LONGITUDE E/W",
         "230405,135800,41.5N,2.2E",
         {CAMPO_DateUtc, CAMPO_TimeUtc, CAMPO_CoordY, CAMPO_CoordX}},
        {"Fecha,Hora,Latitud (°),Longitud (°),Altitud (m)",
         "01/05/2026,10:00:00,1,2,3",
         {CAMPO_DateUtc, CAMPO_TimeUtc, CAMPO_CoordY, CAMPO_CoordX, CAMPO_GpsAltitude}},
        {"Name,Breite,Länge,Höhe (ft),data",
         "Hütte,1,2,3,x",
         {CAMPO_WaypointName, CAMPO_CoordY, CAMPO_CoordX, kUnknown, kUnknown}},
        {"Title,Name,Category,Note",
         "Meadow,By the lake,Campsite,quiet",
         {CAMPO_WaypointName, CAMPO_None, CAMPO_WaypointDescription, CAMPO_WaypointDescription}},
        {"ID,Name,Bemerkung,Observações",
         "1,Meadow,wet,quiet",
         {kUnknown, CAMPO_WaypointName, CAMPO_WaypointDescription, CAMPO_WaypointDescription}},
    };
    for (const Case& test : cases) {
        std::vector<std::string_view> headings, values;
        TextTable::Split(test.headings, ",", "", headings);
        TextTable::Split(test.values, ",", "", values);
        TCampos taken;
        std::vector<TEnumCampo> fields;
        for (size_t i = 0; i < headings.size(); i++) {
            // Goes from left to right, as the fields already taken change what a later heading
            // means.
            fields.push_back(FieldOfHeading(headings[i], values[i], offered, taken).value_or(kUnknown));
            taken.Anyade(fields.back());
        }
        EXPECT_EQ(fields, test.fields) << test.headings;
    }
}

TEST_F(TextImport, AnyEncodingAndLineEndIsRead) {
    using namespace std::string_literals;
    const TestFolder files;
    // The same two lines as UTF-8 with its mark, in a single-byte encoding, and as UTF-16 with the
    // low byte first. The suffix s is needed for the last, as a plain literal would end at its
    // first zero byte. The line ends are CR LF, a lone CR and LF, and the empty line of the first
    // text is skipped.
    for (const std::string& bytes :
         {"\xEF\xBB\xBFé\r\n\r\n\tb"s, "\xE9\r\tb\n"s, "\xFF\xFE\xE9\0\n\0\t\0b\0"s}) {
        TextTable table;
        DString error;
        ASSERT_TRUE(table.Open(files.Set("t.txt", bytes), error));
        std::vector<std::string> lines;
        // Copies each line, as Next only lends a view that may not last beyond the next call. The
        // tab at the start of a line is kept, since it stands for an empty first column.
        for (std::string_view line; table.Next(line);) lines.emplace_back(line);
        EXPECT_THAT(lines, ElementsAre("é", "\tb"));
    }
}

TEST_F(TextImport, ACellInQuotesMayHoldLineEndsButAnOpenQuoteHoldsNone) {
    struct Case {
        const char* text;
        std::vector<std::string> rows;
    };
    // Inside a closed quote CR LF becomes LF and the doubled quotes stay doubled, to be undone
    // later. If the quote is never closed, it would swallow the rest of the table, so each line
    // then stands alone. The mark for seconds opens no quote.
    const Case cases[] = {
        {"a,\"6\"\" of\r\n\r\nsnow\",1\r\nb", {"a,\"6\"\" of\n\nsnow\",1", "b"}},
        {"a,\"b\nc\nd", {"a,\"b", "c", "d"}},
        {"41°30'15\"N\n2", {"41°30'15\"N", "2"}},
    };
    const TestFolder files;
    for (const Case& test : cases) {
        TextTable table;
        DString error;
        ASSERT_TRUE(table.Open(files.Set("t.txt", test.text), error));
        std::vector<std::string> rows;
        for (std::string_view row; table.Next(row);) {
            rows.emplace_back(row);
            // The empty line inside the quotes belongs to the cell and must not be reported as one
            // between two rows.
            EXPECT_FALSE(table.afterEmptyLine) << test.text;
        }
        EXPECT_EQ(rows, test.rows);
    }
}

// A value that can be read in one way only tells the decimal mark of all; else altitudes go by the language,
// and places in metres don't lie some hundred metres from where their system begins.
TEST_F(TextImport, ThousandsAreKnownByTheWholeTable) {
    constexpr int kEnglish = 0, kSpanish = 1;
    const TestFolder files;
    TSchemaImportDataGPS degrees, metres;
    // Same columns as the other schema, but in metres of UTM zone 30, where an easting of 380.5
    // would lie far outside.
    metres.projection.Set_Proyeccion(PROY_UTM);
    metres.projection.Set_Zona_UTM(TZona(30, 'T'));
    for (TSchemaImportDataGPS* schema : {&degrees, &metres}) {
        schema->separators = ";";
        for (const TEnumCampo field : {CAMPO_CoordY, CAMPO_CoordX, CAMPO_WaypointAltitude})
            schema->fields.Anyade(field);
    }
    struct Case {
        int language;
        const TSchemaImportDataGPS& schema;
        const char* table;
        double latitude, altitude;  // of the first
    };
    // In the first table "0,3" in the second line shows that the comma is decimal, so 3.404 is
    // 3404 even in English. In the fourth "41.123" must be degrees, so 12.345 keeps its decimals
    // even in Spanish. In metres, 1.890 follows the language and becomes 1890, but 987.123 doesn't
    // become 987123. The English tables with an easting of 380.500 read it as 380500, which makes
    // 1.890 a thousand too. In the last, seven digits before a point show that it is decimal.
    const Case cases[] = {
        {kEnglish, degrees, "42° 37' 52\" N;0° 39' 24\" E;3.404 m\n40° 51' 0,3\" N;4° W;2.428 m\n", 42.6311,
         3404},
        {kSpanish, degrees, "42° 37' 52\" N;0° 39' 24\" E;3.404 m\n", 42.6311, 3404},
        {kEnglish, degrees, "42° 37' 52\" N;0° 39' 24\" E;3,404 m\n", 42.6311, 3404},
        {kSpanish, degrees, "41.123;2.456;12.345\n", 41.123, 12.345},
        {kSpanish, metres, "4711250;380500;1.890\n", 42.5444, 1890},
        {kSpanish, metres, "4711250;380500;987.123\n", 42.5444, 987.123},
        {kEnglish, metres, "4.711.250;380.500;1.890\n", 42.5444, 1890},
        {kEnglish, metres, "4711250;380.500;1.890\n", 42.5444, 1890},
        {kSpanish, metres, "4711250.123;380500.456;12.345\n", 42.5444, 12.345},
    };
    DString error;
    for (const Case& c : cases) {
        // Set before the import, as the language decides where the table itself doesn't.
        TIdiomaDef::Cambia_Idioma(c.language);
        const std::unique_ptr<TBalizas> waypoints(
            ImportTxtWpt::Run(files.Set("t.csv", c.table), c.schema, error));
        ASSERT_TRUE(waypoints && waypoints->Numero()) << c.table;
        EXPECT_NEAR((*waypoints)[0].Coord.Lat(), c.latitude, 1e-4) << c.table;
        EXPECT_FLOAT_EQ((*waypoints)[0].Coord.alt, c.altitude) << c.table;
    }
    TIdiomaDef::Cambia_Idioma(kEnglish);
}

// The month comes first in all, as one date can't be read the other way.
TEST_F(TextImport, OneDateTellsTheOrderOfAll) {
    const TestFolder files;
    TSchemaImportDataGPS schema;
    schema.separators = ",";
    for (const TEnumCampo field : {CAMPO_WaypointDate, CAMPO_CoordY, CAMPO_CoordX})
        schema.fields.Anyade(field);
    // In the first table 13 can't be a month, so 4/12 is 12 April as well. In the second 13 stands
    // in front, so 05/04 is 5 April. The third tells nothing, and the day comes first. In the last
    // only the slashes follow the 04/13: 05.04 with points stays 5 April.
    const std::pair<const char*, std::array<const char*, 2>> cases[] = {
        {"4/12/2023 11:55 PM,1,2\n4/13/2023 12:05 AM,1,2\n",
         {"2023-04-12T23:55:00Z", "2023-04-13T00:05:00Z"}},
        {"Date,y,x\n05/04/2023,1,2\n13/04/2023,1,2\n", {"2023-04-05T00:00:00Z", "2023-04-13T00:00:00Z"}},
        {"05/04/2023,1,2\n06/04/2023,1,2\n", {"2023-04-05T00:00:00Z", "2023-04-06T00:00:00Z"}},
        {"05.04.2023,1,2\n04/13/2023,1,2\n", {"2023-04-05T00:00:00Z", "2023-04-13T00:00:00Z"}},
    };
    for (const auto& [text, dates] : cases) {
        DString note;
        const std::unique_ptr<TBalizas> waypoints(ImportTxtWpt::Run(files.Set("t.csv", text), schema, note));
        ASSERT_TRUE(waypoints && waypoints->Numero() == 2) << text;
        for (int i = 0; i < 2; i++)
            EXPECT_STREQ(Set_Temps_GPX(TTemps((*waypoints)[i].Temps)), dates[i]) << text;
    }
}

TEST_F(TextImport, DatesOfWaypointsAreLocalUnlessTheTableTellsTheZone) {
    struct Case {
        const char *zone, *text, *utc;
    };
    // In TZ the sign is the reverse of the usual: CET-1 is one hour ahead of UTC and EST5 five
    // behind. A date without an hour must keep its day in UTC, so it becomes 00:00 under CET-1,
    // where local midnight would fall on the day before, and 05:00 under EST5. Once 00:00 is
    // written, it is a true local hour and gives 23:00 of 4 April. A Z, an offset or "(UTC)" in
    // the heading goes before the local zone.
    const Case cases[] = {
        {"CET-1", "2023-04-05,,1,2\n", "2023-04-05T00:00:00Z"},
        {"EST5", "2023-04-05,,1,2\n", "2023-04-05T05:00:00Z"},
        {"CET-1", "2023-04-05,00:00,1,2\n", "2023-04-04T23:00:00Z"},
        {"CET-1", "2023-04-05 10:30,,1,2\n", "2023-04-05T09:30:00Z"},
        {"CET-1", "2023-04-05T10:30:00Z,,1,2\n", "2023-04-05T10:30:00Z"},
        {"CET-1", "2023-04-05,10:30-02:00,1,2\n", "2023-04-05T12:30:00Z"},
        {"CET-1", "Date,Time (UTC),y,x\n2023-04-05,10:30,1,2\n", "2023-04-05T10:30:00Z"},
    };
    const TestFolder files;
    TSchemaImportDataGPS schema;
    schema.separators = ",";
    for (const TEnumCampo field : {CAMPO_WaypointDate, CAMPO_WaypointTime, CAMPO_CoordY, CAMPO_CoordX})
        schema.fields.Anyade(field);
    for (const auto& [zone, text, utc] : cases) {
        setenv("TZ", zone, 1);
        // Changing TZ isn't enough: the program keeps its own reckoning of local time, which has
        // to be made anew, here and after the loop.
        Calcula_Hora_Local();
        DString note;
        const std::unique_ptr<TBalizas> waypoints(ImportTxtWpt::Run(files.Set("t.csv", text), schema, note));
        ASSERT_TRUE(waypoints && waypoints->Numero() == 1) << text;
        EXPECT_STREQ(Set_Temps_GPX(TTemps((*waypoints)[0].Temps)), utc) << zone << text;
    }
    unsetenv("TZ");
    Calcula_Hora_Local();
}

// If none tells it, those with slashes are as on the desktop. The program's own tables have dashes.
TEST_F(TextImport, OnAnAmericanDesktopTheMonthComesFirstBeforeASlash) {
    const TestFolder files;
    const std::string folder = files.Ruta().c_str();
    files.Set("source", "LC_TIME\nd_fmt \"%m//%d//%Y\"\nEND LC_TIME\n");
    // It complains of what else a locale has.
    EXPECT_NE(
        std::system(("localedef -c -i " + folder + "/source " + folder + "/american 2>/dev/null").c_str()),
        -1);
    // Tells the C library where to look for the new locale, so it must be set before setlocale.
    setenv("LOCPATH", folder.c_str(), 1);
    EXPECT_TRUE(setlocale(LC_TIME, "american"));
    TSchemaImportDataGPS schema;
    schema.separators = ",";
    schema.fields.Anyade(CAMPO_WaypointDate);
    // 05/06 could be read either way, so the locale decides. With dashes the same date has the day
    // first.
    EXPECT_TRUE(schema.MonthComesFirst(files.Set("a.csv", "Date/Time\n05/06/2024\n")));
    EXPECT_FALSE(schema.MonthComesFirst(files.Set("b.csv", "Date/Time\n05-06-2024\n")));
    setlocale(LC_TIME, "C");
    unsetenv("LOCPATH");
}

TEST_F(TextImport, ASchemaReadsBackAndAnUnknownDatumIsRefused) {
    const TestFolder files;
    TSchemaImportDataGPS schema, read;
    schema.separators = ";\t";
    schema.innerSeparators = " ";
    // The ignored column has to be written too, or CAMPO_CoordX would come back at 0 and the
    // columns would shift.
    schema.fields.Anyade(TSchemaImportDataGPS::kIgnored);
    schema.fields.Anyade(CAMPO_CoordX);
    schema.datum = Datum("European 1950");
    DString error;
    ASSERT_TRUE(schema.GravateComo(files / "a.schema_txt", error) &&
                read.LeeEx(files / "a.schema_txt", error))
        << error.c_str();
    // The tab and the lone blank are easily lost in a file, so both are compared, joined into one
    // text.
    EXPECT_STREQ(read.separators << read.innerSeparators, ";\t ");
    EXPECT_EQ(read.fields.Busca(CAMPO_CoordX), 1);
    EXPECT_EQ(read.datum, schema.datum);
    EXPECT_FALSE(read.projection.GetUsaMetros());

    std::string xml = files.Lee("a.schema_txt");
    // Replaces the eight letters of "European" and leaves the rest of the name, so the error has
    // to give the whole name as it stands in the file.
    xml.replace(xml.find("European"), 8, "Atlantis");
    EXPECT_FALSE(read.LeeEx(files.Set("b.schema_txt", xml), error));
    EXPECT_STREQ(error, "Unknown datum: Atlantis 1950");
}

TEST_F(TextImport, LinesWithoutAPositionAreLeftOutAndCounted) {
    const TestFolder files;
    TSchemaImportDataGPS schema;
    schema.separators = ";";
    for (const TEnumCampo field : {CAMPO_WaypointName, CAMPO_CoordY, CAMPO_CoordX, CAMPO_WaypointAltitude,
                                   CAMPO_WaypointTime, CAMPO_WaypointDate})
        schema.fields.Anyade(field);
    DString note;
    // Four lines are counted, as the heading is not one of them. "nowhere" has no coordinates and
    // B has a latitude of 95, so two are left out. C stays without altitude, time or date, and the
    // extra "more" at the end of the first is ignored.
    const std::unique_ptr<TBalizas> waypoints(
        ImportTxtWpt::Run(files.Set("t.csv",
                                    "name;lat;lon;alt\n\"A;1\";41,5;-2,25;1200,5;10:30:00;05-03-2024;"
                                    "more\nnowhere\nB;95;0\nC;1S;2E\n"),
                          schema, note));
    ASSERT_TRUE(waypoints);
    ASSERT_EQ(waypoints->Numero(), 2);
    const TBaliza& first = (*waypoints)[0];
    EXPECT_STREQ(first.GetSubString(TBaliza::Name), "A;1");
    EXPECT_NEAR(first.Coord.Lon(), -2.25, 1e-6);
    EXPECT_NEAR(first.Coord.Lat(), 41.5, 1e-6);
    EXPECT_EQ(first.Coord.alt, 1200.5);
    EXPECT_EQ(TTemps(first.Temps), TTemps(2024, 3, 5, 10, 30, 0));
    // The note comes along with a valid result, so a text in it doesn't mean that the import
    // failed.
    EXPECT_THAT(note.c_str(), testing::AllOf(testing::StartsWith("@"), testing::HasSubstr("2 of 4")));
    // Without a file there is no result at all, rather than an empty one.
    EXPECT_FALSE(ImportTxtWpt::Run(files / "missing.csv", schema, note));
}

TEST_F(TextImport, SeveralColumnsMakeOneText) {
    const TestFolder files;
    TSchemaImportDataGPS schema;
    schema.separators = ";";
    for (const TEnumCampo field : {CAMPO_WaypointName, CAMPO_WaypointName, CAMPO_CoordY, CAMPO_CoordX,
                                   CAMPO_WaypointDescription, CAMPO_WaypointDescription})
        schema.fields.Anyade(field);
    DString note;
    const std::unique_ptr<TBalizas> waypoints(ImportTxtWpt::Run(
        files.Set("t.csv",
                  "Hans;Meier;41;2;423 11;brings a tent\n;Meier;41;2;;no phone\nB;B;41;2;twice;twice\n"),
        schema, note));
    // Names are joined with a blank and descriptions with a line end, and empty columns add
    // neither. The same word twice is kept in a name, as in "B B", but written once in a
    // description.
    const std::pair<const char*, const char*> texts[] = {
        {"Hans Meier", "423 11\nbrings a tent"}, {"Meier", "no phone"}, {"B B", "twice"}};
    ASSERT_TRUE(waypoints && waypoints->Numero() == std::ssize(texts));
    for (int i = 0; i < std::ssize(texts); i++) {
        EXPECT_STREQ((*waypoints)[i].GetSubString(TBaliza::Name), texts[i].first);
        EXPECT_STREQ((*waypoints)[i].GetSubString(TBaliza::Description), texts[i].second);
    }
}

TEST_F(TextImport, ATableThatWasSavedNamesItsIcons) {
    const TestFolder files;
    TBalizas saved;
    auto& waypoint = *new TBaliza;
    waypoint.Coord.SetDegrees(2, 41);
    waypoint.SetSubString(TBaliza::Symbol, "Lodging");
    saved.Anyade(waypoint, -1, false);
    TSchemaImportDataGPS schema;
    schema.separators = ",";
    for (const TEnumCampo field : {CAMPO_CoordX, CAMPO_CoordY, CAMPO_WaypointSymbolName})
        schema.fields.Anyade(field);
    // Takes the place of the window in which the user chooses the columns. It checks that the name
    // of the symbol is offered but not the icon, then picks two fields.
    TElemsIO::ChooseFields = [](TCampos& chosen, const TCampos& available) {
        EXPECT_EQ(available.Busca(CAMPO_WaypointIcon), -1);
        EXPECT_GE(available.Busca(CAMPO_WaypointSymbolName), 0);
        chosen.Vacia();
        // The coordinates are one field here but fill two columns, longitude first, which is why
        // the schema has three fields.
        for (const TEnumCampo field : {CAMPO_WaypointCoordinates, CAMPO_WaypointSymbolName})
            chosen.Anyade(field);
        return true;
    };
    EXPECT_TRUE(ElemsIO.ExportCsv(files / "t.csv", saved));
    // The hook is static and would otherwise answer for later tests too.
    TElemsIO::ChooseFields = nullptr;
    DString note;
    const std::unique_ptr<TBalizas> read(ImportTxtWpt::Run(files / "t.csv", schema, note));
    ASSERT_TRUE(read && read->Numero() == 1) << files.Lee("t.csv");
    EXPECT_STREQ((*read)[0].GetSubString(TBaliza::Symbol), "Lodging");
}

// The first place is from cs2cs. The others follow: zones lie six degrees apart, and the halves mirror each
// other.
TEST_F(TextImport, AColumnMayNameTheZoneOfEachLine) {
    const TestFolder files;
    TSchemaImportDataGPS schema;
    schema.separators = ";";
    schema.projection.Set_Proyeccion(PROY_UTM);
    schema.projection.Set_Zona_UTM(TZona(30, 'T'));
    for (const TEnumCampo field :
         {CAMPO_CoordUtmZone, CAMPO_CoordX, CAMPO_CoordY, CAMPO_WaypointDescription, CAMPO_WaypointSpeed})
        schema.fields.Anyade(field);
    DString note;
    // The zone is taken with a small letter, as a bare number, from the schema when empty (30),
    // and with the letter G for the southern half. The last three lines are shorter than the
    // schema, which is allowed.
    const std::unique_ptr<TBalizas> waypoints(
        ImportTxtWpt::Run(files.Set("t.csv",
                                    "31t;430000;4590000;\"a \"\"b\"\"\";12,5\n31;430000;4590000;c "
                                    "\"d\"\n;430000;4590000\n19G;430000;5410000\n"),
                          schema, note));
    ASSERT_TRUE(waypoints);
    ASSERT_EQ(waypoints->Numero(), 4);
    // The same easting lies 0.838 degrees west of the middle of its zone. Zone 30 is 6 degrees
    // west of 31, so 2.1618 becomes -3.8382, and 19 is twelve zones away, which gives 2.1618 - 72
    // = -69.8382. The northing 5410000 is 10000000 - 4590000, so the latitude is the same with a
    // minus.
    const std::pair<double, double> places[] = {{2.16184084, 41.45853655},
                                                {2.16184084, 41.45853655},
                                                {-3.83815916, 41.45853655},
                                                {-69.83815916, -41.45853655}};
    for (int i = 0; i < 4; i++) {
        // The tolerance is about three centimetres on the ground.
        EXPECT_NEAR((*waypoints)[i].Coord.Lon(), places[i].first, 3e-7) << i;
        EXPECT_NEAR((*waypoints)[i].Coord.Lat(), places[i].second, 3e-7) << i;
    }
    // Quotes around the whole value are removed and the doubled ones inside become single. In the
    // next line they begin in the middle, so they are plain text and stay.
    EXPECT_STREQ((*waypoints)[0].GetSubString(TBaliza::Description), "a \"b\"");
    EXPECT_STREQ((*waypoints)[1].GetSubString(TBaliza::Description), "c \"d\"");
    // The 12,5 belongs to the column of the speed and must not be mistaken for an altitude.
    EXPECT_FALSE((*waypoints)[0].HasAltitude());
}

}  // namespace
