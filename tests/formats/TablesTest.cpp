/*
 * Writes DBF tables, changes them and reads them back, with the GDAL tools as a second opinion on
 * the bytes. The usual path is to build a small table of text columns, open it for writing, alter
 * cells through the parser or through a view on one row, close it, and read the file again with a
 * fresh parser, so that what is compared has been on the disk. Registered field names join the
 * columns to the rest of the program, and a template file can give them further meaning.
 */
#include "base/TCodePageHelper.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "formats/WithFormats.h"
#include "formats/dbf/TDatosPRT.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TParserDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "support/KillWriter.h"
#include "waypoints/TBaliza.h"

namespace {

using Row = std::vector<const char*>;

class Tables : public WithFormats {
protected:
    // Writing a cell of the row after the last one adds that row, so the rows must be filled in
    // order. With no rows the file is a bare header, which the conversion test uses as its sample.
    // The width counts bytes of the stored text, not letters.
    TStringNomFitx Make(const std::string& name, const Row& columns, const std::vector<Row>& rows,
                        uint8_t width = 8) {
        TParserDBF made;
        for (const char* column : columns) made.columns.Anyade({column, TCampoDBF::kText, width});
        EXPECT_TRUE(made.Crea(files / name, error));
        for (int record = 0; record < std::ssize(rows); record++)
            for (int column = 0; const char* cell : rows[size_t(record)])
                made.SetValorCampo(record, column++, DString(cell));
        return files / name;
    }

    // Puts a semicolon after each cell, so an empty one still shows: 12.5;; is a value followed by
    // an empty cell. The same cell string serves for the whole loop, which needs GetValorCampo to
    // replace what the row before left in it.
    static std::string Column(TParserDBF& of, int column) {
        std::string cells;
        DString cell;
        for (int record = 0; record < of.Numero(); record++)
            of.GetValorCampo(record, column, cell), cells += (cell << ";").View();
        return cells;
    }
    std::string Column(const std::string& name, int column) {
        TParserDBF read;
        EXPECT_TRUE(read.Abre(files / name, error, false)) << error.c_str();
        return Column(read, column);
    }

    static TEnumCampo FieldOf(const char* column) {
        return BuscaCampoRegistrado(DString("ShapesDBF::") << column);
    }

    TParserDBF table;
    TShapesDBFParser shapes;
    TDatosShapeDBF view;
};

TEST_F(Tables, GoToAndComeFromGdal) {
    TBaliza waypoint, without;
    waypoint.SetAllSubStrings("Col", "High pass", "Summit");
    waypoint.Coord.alt = 1234.56f;
    without.nombre = "Pier";
    VectorP<TElementoGPS> elements(1, 1, false);
    elements.Anyade(waypoint), elements.Anyade(without);
    TCampos fields;
    for (const TEnumCampo field : {CAMPO_WaypointName, CAMPO_WaypointAltitude}) fields.Anyade(field);
    ASSERT_TRUE(shapes.Crea(files / "a.dbf", fields, elements, error, nullptr)) << error.c_str();
    EXPECT_THAT(Run("ogrinfo -al -q a.dbf"),
                AllOf(HasSubstr("NAME (String) = Col\n  ELEVATION (Real) = 1234.56"),
                      HasSubstr("NAME (String) = Pier\n  ELEVATION (Real) = (null)")));
    float elevation = 0, top = 0;
    ASSERT_TRUE(shapes.GetDatosShape(0, view) && view.GetElevation(elevation, top));
    EXPECT_EQ(elevation, 1234.56f);
    TValCampo typed(12.5, "12,5", nullptr);
    EXPECT_TRUE(view.Modifica_Campo_Global2(FieldOf("ELEVATION"), typed, error));
    EXPECT_EQ(Column(*shapes.table, 1), "12.5;;");
    {
        // A failed creation must leave the earlier a.dbf in place, so the first column still reads
        // Col and Pier afterwards. The inner scope lifts the limit before that file is read.
        const FullDisk full(100);
        EXPECT_FALSE(shapes.Crea(files / "a.dbf", fields, elements, error, nullptr));
    }
    EXPECT_EQ(Column("a.dbf", 0), "Col;Pier;");

    files.Set("b.csv", "ID,NAME\n1,Москва\n22,b\n");
    Run("ogr2ogr b.dbf b.csv -lco ENCODING=LDID/201");  // Windows-1251, as the header says
    ASSERT_TRUE(table.Abre(files / "b.dbf", error, false));
    EXPECT_EQ(Column(table, table.GetNumCampo("name")), "Москва;b;");
    table.Cache_To_Ram(nullptr, -1);
    EXPECT_EQ(Column(table, 1), "Москва;b;");
    EXPECT_FALSE(table.SetValorCampo(0, 0, DString("3")));
}

TEST_F(Tables, HoldWholeCharactersLongRecordsAndPaddedHeaders) {
    // In UTF-8 the six letters take nine bytes. Seven would end in the middle of the third ñ, so
    // the text is cut after four letters, which are six bytes.
    Make("a.dbf", {"A"}, {{"ñañaña"}}, 7);
    EXPECT_EQ(Column("a.dbf", 0), "ñaña;");

    std::string padded = files.Lee("a.dbf");
    // A header with one column is 32 + 32 + 1 = 65 bytes. Three zero bytes are put behind it and
    // the header length in byte 8 grows to 68, so the reader must find the first record by that
    // length and not by counting columns.
    padded.insert(65, 3, '\0');
    padded[8] += 3;
    files.Set("b.dbf", padded);
    EXPECT_EQ(Column("b.dbf", 0), "ñaña;");

    // 200 columns of 250 bytes and the deletion mark make a record of 50001 bytes, more than a
    // signed 16-bit length can hold.
    Make("c.dbf", Row(200, "A"), {Row(200, "x"), Row(200, "y")}, 250);
    EXPECT_EQ(Column("c.dbf", 199), "x;y;");
}

TEST_F(Tables, AreReadAndChangedInTheCodePageThatTheirSideFileNames) {
    files.Set("a.cpg", "1251");
    TParserDBF table;
    ASSERT_TRUE(table.Abre(Make("a.dbf", {"A"}, {{"x"}}), error, true));
    ASSERT_TRUE(table.SetValorCampo(0, 0, DString("Да")) && table.Cierra());
    EXPECT_NE(files.Lee("a.dbf").find("\xC4\xE0"), std::string::npos);
    EXPECT_EQ(Column("a.dbf", 0), "Да;");
}

TEST_F(Tables, KnowTheLettersOfTheirCodePage) {
    for (const auto& [page, known, unknown] :
         {std::tuple("1251", "Да", "Fähre"), {"UTF-8", "Fähre", ""}, {"ISO-8859-1", "Fähre", "Dvořák"}}) {
        files.Set("a.cpg", page);
        TParserDBF table;
        ASSERT_TRUE(table.Abre(Make("a.dbf", {"A"}, {{"x"}}), error, true));
        EXPECT_TRUE(table.HasLettersOf(DString(known)) && table.HasLettersOf(DString("x"))) << page;
        EXPECT_EQ(table.HasLettersOf(DString(unknown)), !*unknown) << page;
    }
}

TEST_F(Tables, ThatNameNoCodePageKeepTheirs) {
    for (const std::string first : {"Nàquera", "b"}) {
        files.Set("a.csv", "NAME,TEXT\n" + first + ",\nPenalara,\n");
        Run("rm -f a.dbf; ogr2ogr a.dbf a.csv");
        TParserDBF table;
        ASSERT_TRUE(table.Abre(files / "a.dbf", error, true));
        ASSERT_TRUE(table.SetValorCampo(1, 0, DString("Peñalara")) && table.Cierra());
        EXPECT_EQ(Run("ogrinfo -al a.dbf | sed -n 's/.*NAME (String) = //p'"), first + "\nPeñalara\n");
        ASSERT_TRUE(table.Abre(files / "a.dbf", error, true));
        // The first row must read the same afterwards. Neither ISO-8859-1 nor Windows-1250 has
        // both à and Ł, so the table has to be brought into an encoding that holds the two.
        ASSERT_TRUE(table.SetValorCampo(1, 0, DString("Łódź")) && table.Cierra());
        EXPECT_EQ(Column("a.dbf", 0), first + ";Łódź;");  // letters that the page lacks
    }
}

TEST_F(Tables, ThatNameNoCodePageAreOfThisCountry) {
    Make("a.dbf", {"A"}, {{"b"}, {"c"}});
    const std::string made = files.Lee("a.dbf");
    TCodePageHelper::SetCountry("pl_PL.UTF-8");
    for (const auto& [language, known] : {std::pair(0, "\xA3\xF3"), {0x57, "\xA3\xF3"}, {0x57, "b "}}) {
        std::string table = made;
        table[29] = char(language);
        // The letter and the space that pads it give way to two bytes, so the record keeps its
        // length. A3 F3 is Łó in Windows-1250, and the third case has plain ASCII, where the text
        // gives no hint of the page.
        table.replace(table.find('b'), 2, known);
        files.Set("a.dbf", table);
        const std::string first = *known == 'b' ? "b" : "Łó";
        EXPECT_EQ(Column("a.dbf", 0), first + ";c;");
        TParserDBF changed;
        ASSERT_TRUE(changed.Abre(files / "a.dbf", error, true));
        ASSERT_TRUE(changed.SetValorCampo(1, 0, DString("Łódź")) && changed.Cierra());
        EXPECT_NE(files.Lee("a.dbf").find("\xA3\xF3\x64\x9F"), std::string::npos) << language << known;
        EXPECT_EQ(Column("a.dbf", 0), first + ";Łódź;");
    }
    TCodePageHelper::SetCountry(nullptr);
}

TEST_F(Tables, AreSortedAndSearchedInTheirImage) {
    ASSERT_TRUE(shapes.Abre(Make("a.dbf", {"ID", "V"}, {{"11", "a"}, {"10", "c"}, {"9", "d"}, {"10", "b"}}),
                            error, nullptr, true));
    shapes.Cache_To_Ram(nullptr, -1);
    shapes.Sort(FieldOf("ID"), nullptr, false);
    EXPECT_EQ(Column(*shapes.table, 0), "9;10;10;11;");
    VectorP<TDatosShapeDBF> found;
    for (const auto& [id, count] : {std::pair("9", 1), {"10", 2}, {"11", 1}, {"12", 0}}) {
        shapes.CreateDataSetWhereEqual(FieldOf("ID"), id, found);
        EXPECT_EQ(found.Numero(), count) << id;
    }
    // The raw record is taken while the columns are eight wide, and written back after both have
    // grown to hold 17 characters. Its cells must still land in their columns.
    const std::string row = shapes.table->ReadRecord(1);
    ASSERT_TRUE(shapes.GetDatosShape(0, view));
    for (const char* column : {"ID", "V"}) ASSERT_TRUE(Edit(view, FieldOf(column), 0, "wider than it was"));
    EXPECT_EQ(Column(*shapes.table, 1), "wider than it was;c;b;a;");
    ASSERT_TRUE(shapes.table->WriteRecord(3, row));
    ASSERT_TRUE(shapes.Cierra());
    // The sorting stays in the image. In the file the records keep their old order: sorted row 3
    // was the file's first, so the copy of 10 and c lands there, and sorted row 0 was its third.
    EXPECT_EQ(Column("a.dbf", 0) + Column("a.dbf", 1), "10;10;wider than it was;10;c;c;wider than it was;b;");
}

TEST_F(Tables, LoseGainAndReorderRows) {
    for (const bool cached : {false, true}) {
        ASSERT_TRUE(table.Abre(Make("a.dbf", {"A"}, {{"0"}, {"1"}, {"2"}, {"3"}, {"4"}}), error, true));
        if (cached) table.Cache_To_Ram(nullptr, -1);
        const std::string row = table.ReadRecord(3);
        // Rows 3 and 1 go, leaving 0, 2, 4. KeepRows then lists which old row stands at each new
        // place, with -1 for an empty one, giving 0, 4, empty, 2. Writing record 5 adds an empty
        // row 4 before it.
        ASSERT_TRUE(table.RemoveRecords({3, 1}));
        ASSERT_TRUE(table.KeepRows(std::vector{0, 2, -1, 1}));
        ASSERT_TRUE(table.WriteRecord(5, row));
        EXPECT_EQ(Column(table, 0), "0;4;;2;;3;");
        ASSERT_TRUE(table.Cierra());
        EXPECT_EQ(Column("a.dbf", 0), "0;4;;2;;3;");
    }
}

TEST_F(Tables, AreConvertedJoinedAndUpdatedFromOthers) {
    Make("in.dbf", {"ID", "KIND"}, {{"7", "x"}, {"8", "road"}});
    Make("sample_out.dbf", {"N", "TYPE", "C"}, {});
    const std::string rules =
        "PathIn=%THIS%/\nPathDest=%THIS%/\nPathSample=" + files.Ruta() +
        "/sample_\nFiles=in\nOutName_in=out\nKIND_x=Blank\nTYPE_road=1\nMatchHead_in=AutoNum|0|N#KIND|";
    ASSERT_TRUE(TParserDBF::FormatConversion(files.Set("rules", rules + "2|TYPE#k|0|C\n"), nullptr, error))
        << error.c_str();
    // AutoNum counts rows from 1, KIND x is blanked and road becomes 1, and k, which is no column,
    // goes into C as it stands.
    EXPECT_EQ(Column("out.dbf", 0) + Column("out.dbf", 1) + Column("out.dbf", 2), "1;2;;1;k;k;");
    EXPECT_FALSE(TParserDBF::FormatConversion(files.Set("rules", rules + "1|TYPE\n"), nullptr, error));
    EXPECT_EQ(Error(), "Invalid conversion format, name: ID:KIND");

    const TStringNomFitx other =
        Make("other.dbf", {"TO", "ID", "IF"}, {{"path", "7", "no"}, {"lane", "8", "yes"}}, 9);
    ASSERT_TRUE(TParserDBF::ReplaceValue({files / "in.dbf", other, "KIND", "ID", "TO", "ID", "IF", "YES"},
                                         error, nullptr));
    EXPECT_EQ(Column("in.dbf", 1), "x;lane;");

    TSplitData split{other, Make("related.dbf", {"ID", "TO"}, {{"8", ""}, {"5", ""}}), "IF", "ID", "TO",
                     "20"};
    ASSERT_TRUE(TParserDBF::SplitData(split, error, nullptr));
    // The values of IF are numbered from 20, so no is 20 and yes is 21. ID 8 has yes, and ID 5 is
    // not in the other table, so its cell stays empty.
    EXPECT_EQ(Column("related.dbf", 1), "21;;");
    EXPECT_THAT(files.Lee("splitter.txt"), HasSubstr("20=9217,21=9218,"));

    TParserDBF first, second;
    ASSERT_TRUE(first.Abre(files / "in.dbf", error, false) && second.Abre(other, error, false));
    table.ImportaHeader(first);
    ASSERT_TRUE(table.CompatibleHeader(second) && table.Crea(files / "joined.dbf", error));
    // Each source has to be linked before its row is copied, since the columns are matched by
    // name: ID is the second column of one table and the first of the other. The joined header is
    // ID, KIND, TO, IF.
    for (TParserDBF* source : {&first, &second})
        table.VinculaHeaders(*source), table.CopiaRegistroVinculado(*source, 1);
    EXPECT_EQ(Column(table, 0) + Column(table, 1) + Column(table, 3), "8;8;lane;;;yes;");
}

TEST_F(Tables, ShowDatesAsTheProgramDoesAndNothingForCellsWithoutAValue) {
    files.Set("a.csvt", "Integer,Date");
    files.Set("a.csv", "NUMBER,WHEN\n7,2024/02/03\n,\n");
    Run("ogr2ogr a.dbf a.csv");
    const std::string filled = files.Lee("a.dbf");
    ASSERT_NE(filled.find("*00000000"), std::string::npos);
    ASSERT_TRUE(shapes.Abre(files / "a.dbf", error, nullptr, true) && shapes.GetDatosShape(0, view));
    const auto shown = [&](const char* column) {
        TValCampo value;
        view.Retorna_Val_Campo_Global1(FieldOf(column), value, false, false);
        return value.texto;
    };
    EXPECT_STREQ(shown("NUMBER") << " " << shown("WHEN"), "7 03-02-2024");
    view.record = 1;
    EXPECT_STREQ(shown("NUMBER") << shown("WHEN"), "");
    EXPECT_EQ(files.Lee("a.dbf"), filled);
    ASSERT_TRUE(Edit(view, FieldOf("WHEN"), 0, "29-12-2026"));
    EXPECT_STREQ(shown("WHEN"), "29-12-2026");
    EXPECT_EQ(Column(*shapes.table, 1), "20240203;20261229;");
}

// Names and values here differ in case from the table, as NAME.icon.n- does from the cell N-, so
// they have to be matched without regard to it. A leading # marks a fixed text and a semicolon
// starts a comment.
constexpr const char* kTemplate =
    "version = 1\n*.name = name|NUMBER\n*.oneway = DIR {F=1, T=2,EMPTY VALUE=0}\n*.layername = "
    "#motorway\n*.colorF = RGB\n"
    "*.height = NUMBER ; a comment\nclass.item.a = Motorway\nCLASS.item.b = Road\nDIR.visibleCond = (CLASS "
    "== B)\n"
    "RGB.visible = 0\nNAME.modificable = 0\nDAY.SaveDateChanged = 1\nNAME.icon.n- = road.bmp\n";

TEST_F(Tables, GiveFeaturesTheirAttributesByTheTemplate) {
    // The template in the table's own folder names the folder above, where the real one lies.
    files.Set("sub/default.PRT", "..\n");
    files.Set("default.PRT", kTemplate);
    const TStringNomFitx file =
        Make("sub/a.dbf", {"NAME", "NUMBER", "DIR", "CLASS", "RGB", "DAY"},
             {{"N-", "340", "T:x", "b", "#123456", ""}, {"", "", "?", "a", "255", ""}}, 10);
    ASSERT_TRUE(shapes.Abre(file, error, nullptr, true) && shapes.GetDatosShape(0, view));
    DString name, unused, layer, icon;
    int oneWay = 0;
    float base = 1, top = 0;
    TColorIG colour;
    EXPECT_TRUE(view.GetName(name, unused, unused, unused, unused) && view.GetLayerName(layer) &&
                view.GetIconS(icon) && view.GetOneWay(oneWay) && view.GetColor(colour, 0) &&
                view.GetElevation(base, top));
    EXPECT_STREQ(name << " " << layer << " " << icon << " " << oneWay << " " << top,
                 "N-340 MOTORWAY road.bmp 2 340.0");
    // Red lies in the lowest byte, so #123456 turns into 0x563412.
    EXPECT_EQ(colour, TColorIG(0x563412));
    EXPECT_EQ(Text(view, FieldOf("CLASS")), "Road");
    EXPECT_EQ(view.Extrae_Campo_Int64(FieldOf("NUMBER"), true), 340);
    EXPECT_THROW(view.Extrae_Campo_DString(CAMPO_Name, true), const char*);
    EXPECT_FALSE(view.Campo_Global_Editable(FieldOf("NAME")));

    const auto shown = [&] {
        TCampos fields;
        view.Obten_Campos_Props(fields);
        return fields.Numero();
    };
    // Six columns less RGB make five. Choosing item 0 sets CLASS to a, and as DIR is shown only
    // while CLASS is B, four remain.
    EXPECT_EQ(shown(), 5);
    ASSERT_TRUE(Edit(view, FieldOf("CLASS"), 0));
    EXPECT_EQ(Column(*shapes.table, 3), "a;a;");
    EXPECT_EQ(shown(), 4);
    EXPECT_THAT(Text(view, FieldOf("DAY")), testing::MatchesRegex("2...-..-.."));

    view.record = 1;
    EXPECT_FALSE(view.GetOneWay(oneWay));
    EXPECT_EQ(shapes.NuevoDatosShape(view, 2), 2);
}

}  // namespace
