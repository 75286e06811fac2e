/*
 * Shapefiles made by ogr2ogr are read and edited through the SHP plug-in, and GDAL reads the
 * results back as an independent judge. A shape is addressed by its number, which starts at 1 and
 * stays the same while the map is open: Save with 0 appends, with a positive number replaces, and
 * with a negative one restores what Delete took away. Later tests cover changes written together,
 * foreign writes, a full disk, a killed writer and damaged bytes.
 */
#include <functional>

#include "PlugInTest.h"
#include "support/KillWriter.h"

namespace {

class Shapefile : public testing::Test {
protected:
    // The shapes are named a, b, c ...
    void Make(const std::vector<std::string>& shapes) {
        std::string table = "WKT,name\n";
        // WKT contains commas, so it is quoted. An empty string makes a row whose shape is null.
        for (char name = 'a'; const std::string& shape : shapes) table += '"' + shape + "\"," + name++ + '\n';
        folder.Set("in.csv", table);
        // Removing a.* also clears the index and backup files of an earlier round.
        Shell(folder.Ruta(), "rm -f a.* && ogr2ogr -select name a.shp in.csv");
    }
    std::string AsGdalReads() {
        // The tail drops the line with the column names, and tr the quotes around the WKT.
        return Shell(folder.Ruta(),
                     "ogr2ogr -f CSV -lco GEOMETRY=AS_WKT /vsistdout/ a.shp 2>&1 | tail -n +2 | tr -d '\"'");
    }
    std::vector<std::string> Outlines() { return OpenVector(plugIn, file).Read().Outlines(); }

    PlugIn plugIn{"SHP"};
    TestFolder folder;
    const TStringNomFitx file = folder / "a.shp";
};

TEST_F(Shapefile, ReadsEveryKind) {
    const struct {
        const char *wkt, *outline;
        int kind;
    } cases[] = {{"POINT Z (1 2 3)", "1 2 3.", 3},
                 {"MULTIPOINT (1 2,3 4)", "1 2.", 3},
                 {"MULTILINESTRING ((0 0,1 1),(5 5,6 6))", "0 0,1 1|5 5,6 6.", 128},
                 {"LINESTRING Z (0 0 7,1 1 8)", "0 0 7,1 1 8.", 0},
                 {"POLYGON ((0 0,0 9,9 0,0 0),(1 1,2 1,1 2,1 1))", "0 0,0 9,9 0,0 0|1 1,2 1,1 2,1 1.", 129}};
    for (const auto& c : cases) {
        // The null shape in the middle is not delivered but keeps its number, so the second
        // element has number 3. In the kinds, 128 is added when there are several parts: 129 is a
        // polygon with a hole.
        Make({c.wkt, "", c.wkt});
        const VectorContent content = OpenVector(plugIn, file).Read();
        ASSERT_THAT(content.Outlines(), ElementsAre(c.outline, c.outline));
        EXPECT_EQ(+content.elements[1].number, 3);
        EXPECT_EQ(+content.elements[1].kind, c.kind);
    }
    // Both copies contain 4,4. The point 9,4 touches their bounding box but lies outside the
    // triangle, so the box alone must not decide.
    EXPECT_EQ(OpenVector(plugIn, file).Read("inpoint=4,4;x").elements.size(), 2u);
    EXPECT_EQ(OpenVector(plugIn, file).Read("inpoint=9,4").elements.size(), 0u);
    // Without the .shx the shapes can still be read in sequence, but not fetched by number.
    std::filesystem::remove((folder / "a.shx").c_str());
    OpenVector withoutIndex(plugIn, file);
    EXPECT_FALSE(withoutIndex.randomAccess);
    EXPECT_EQ(withoutIndex.Read().elements.size(), 2u);
}

TEST_F(Shapefile, NumbersAndRowsStayInStep) {
    Make({"LINESTRING (1 1,1 2)", "LINESTRING (2 1,2 2)", "LINESTRING (3 1,3 2)"});
    const std::string original = folder.Lee("a.shp");
    OpenVector map(plugIn, file);
    map.Read();
    // An undone edit, which the host has rounded, gives back the very bytes.
    const std::vector<TVectorPointPlugIn> rounded = {{.x = 2 + 1e-8, .y = 1}, {.x = 2, .y = 2}};
    EXPECT_TRUE(map.Delete(2));
    // -2 brings the deleted shape 2 back under its old number.
    EXPECT_EQ(map.Save(-2, PLUGIN_KIND_Line, rounded), 2);
    EXPECT_EQ(map.Save(2, PLUGIN_KIND_Line, {{.x = 7}, {.x = 8}}), 2);
    EXPECT_EQ(map.Save(2, PLUGIN_KIND_Line, rounded), 2);
    // The first 100 bytes are the header of the file; the comparison covers the records after it.
    EXPECT_EQ(folder.Lee("a.shp").substr(100), original.substr(100));
    EXPECT_TRUE(map.Delete(1));
    EXPECT_FALSE(map.Delete(1));
    // The new shape gets 4, although shape 1 is gone, because numbers are not given again while
    // the map is open.
    EXPECT_EQ(map.Save(0, PLUGIN_KIND_Line, {{.x = 4}, {.x = 5}}), 4);
    EXPECT_EQ(map.Save(2, PLUGIN_KIND_Line,
                       {{.x = 7}, {.x = 8}, {.x = 9, .id = PLUGIN_POINT_StartsPart}, {.y = 1}}),
              2);
    // The row of shape 1 has gone with it, so b and c still belong to their lines. The appended
    // shape has an empty name.
    const char* edited =
        "MULTILINESTRING ((7 0,8 0),(9 0,0 1)),b\nLINESTRING (3 1,3 2),c\nLINESTRING (4 0,5 0),\n";
    EXPECT_EQ(AsGdalReads(), edited);
    EXPECT_TRUE(map.Close());
    EXPECT_EQ(AsGdalReads(), edited);
    // Opening the file again counts afresh, and the former shape 4 is now 3.
    EXPECT_EQ(+OpenVector(plugIn, file).Read().elements.back().number, 3);
    // The backup holds the file from before the first edit, not from before the last.
    EXPECT_EQ(folder.Lee("a.shp.bak"), original);
}

TEST_F(Shapefile, LeavesNoIndexThatHidesItsShapes) {
    // Appending, replacing and deleting are tried apart, as each has to remove the spatial index.
    // Left in place, it would describe the old shapes, and programs that trust it would miss some.
    const std::function<bool(OpenVector&)> edits[] = {
        [](OpenVector& map) { return map.Save(0, PLUGIN_KIND_Point, {{.x = 9}}) == 3; },
        [](OpenVector& map) { return map.Save(2, PLUGIN_KIND_Point, {{.x = 9}}) == 2; },
        [](OpenVector& map) { return map.Delete(1) && map.Close(); },
    };
    for (const auto& edit : edits) {
        Make({"POINT (1 1)", "POINT (2 2)"});
        Shell(folder.Ruta(), "ogrinfo a.shp -sql 'CREATE SPATIAL INDEX ON a'");
        OpenVector map(plugIn, file);
        map.Read();
        EXPECT_TRUE(folder.Has("a.qix"));
        EXPECT_TRUE(edit(map));
        EXPECT_FALSE(folder.Has("a.qix"));
    }
}

TEST_F(Shapefile, WhatAnotherProgramHasWrittenMeanwhileStays) {
    Make({"POINT (1 1)", "POINT (2 2)", "POINT (3 3)"});
    OpenVector map(plugIn, file);
    map.Read();
    EXPECT_TRUE(map.Delete(1));
    // This replaces the files while the map is open with a deletion behind it. From here on its
    // numbers refer to shapes that no longer exist, so further edits are refused and Close must
    // not write the old state back.
    Make({"POINT (7 7)", "POINT (8 8)", "POINT (9 9)", "POINT (5 5)"});
    const std::string theirs = AsGdalReads();
    EXPECT_EQ(map.Save(2, PLUGIN_KIND_Point, {{.x = 4}}), 0);
    EXPECT_FALSE(map.Delete(3));
    EXPECT_TRUE(map.Close());
    EXPECT_EQ(AsGdalReads(), theirs);
}

TEST_F(Shapefile, ChangesThatBelongTogetherAreOneWrite) {
    Make({"LINESTRING (1 1,1 2)", "LINESTRING (2 1,2 2)", "LINESTRING (3 1,3 2)"});
    const std::string original = folder.Lee("a.shp");
    OpenVector map(plugIn, file);
    map.Read();
    // While moreFollow is set, edits are accepted and return their numbers, but the file stays as
    // it is. The next edit without it writes them together.
    map.moreFollow = true;
    EXPECT_EQ(map.Save(1, PLUGIN_KIND_Line, {{.x = 6}, {.x = 7}}), 1);
    // A second change to a waiting shape replaces the first, so 7 to 8 is what reaches the file.
    EXPECT_EQ(map.Save(1, PLUGIN_KIND_Line, {{.x = 7}, {.x = 8}}), 1);
    EXPECT_EQ(folder.Lee("a.shp"), original);
    map.moreFollow = false;
    EXPECT_EQ(map.Save(3, PLUGIN_KIND_Line, {{.x = 8}, {.x = 9}}), 3);
    const std::string replaced = folder.Lee("a.shp"), table = folder.Lee("a.dbf");
    EXPECT_EQ(AsGdalReads(), "LINESTRING (7 0,8 0),a\nLINESTRING (2 1,2 2),b\nLINESTRING (8 0,9 0),c\n");

    map.moreFollow = true;
    EXPECT_TRUE(map.Delete(1));
    // A waiting deletion already counts, so the shape cannot be deleted twice.
    EXPECT_FALSE(map.Delete(1));
    EXPECT_EQ(folder.Lee("a.shp"), replaced);
    map.moreFollow = false;
    EXPECT_TRUE(map.Delete(3));
    EXPECT_EQ(AsGdalReads(), "LINESTRING (2 1,2 2),b\n");
    EXPECT_EQ(map.Save(-1, PLUGIN_KIND_Line, {{.x = 7}, {.x = 8}}), 1);
    EXPECT_EQ(map.Save(-3, PLUGIN_KIND_Line, {{.x = 8}, {.x = 9}}), 3);
    // Restoring must bring back the table rows too, byte for byte.
    EXPECT_EQ(folder.Lee("a.shp") + folder.Lee("a.dbf"), replaced + table);
}

TEST_F(Shapefile, WhatHasNotMovedKeepsItsDigitsAndMeasures) {
    Make({"LINESTRING ZM (1.123456789 1 5 70,2 2 6 80,3.123456789 3 7 90)"});
    OpenVector map(plugIn, file);
    const std::string original = folder.Lee("a.shp");
    // These are the coordinates rounded to seven decimals, as a host might return them. 1.1234568
    // differs from 1.123456789 by about 1e-8, which counts as not moved.
    std::vector<TVectorPointPlugIn> line = {
        {.x = 1.1234568, .y = 1, .z = 5}, {.x = 2, .y = 2, .z = 6}, {.x = 3.1234568, .y = 3, .z = 7}};
    EXPECT_EQ(map.Save(1, PLUGIN_KIND_Line, line), 1);
    EXPECT_EQ(folder.Lee("a.shp"), original);
    line[1] = {.x = 2.5, .y = 2, .z = 6};
    // The insertion shifts the last point from index 2 to 3, so points must be matched by place
    // and not by index. The new and the moved point have no measure, which is written as -1E+39;
    // the other two keep theirs.
    line.insert(line.begin() + 1, {.x = 1.5, .y = 1.5, .z = 5});
    EXPECT_EQ(map.Save(1, PLUGIN_KIND_Line, line), 1);
    EXPECT_THAT(AsGdalReads(),
                StartsWith("LINESTRING ZM (1.123456789 1.0 5 70,1.5 1.5 5 -1E+39,2.5 2.0 6 -1E+39,"
                           "3.123456789 3.0 7 90)"));
}

TEST_F(Shapefile, CreatesAFileAndAddsToIt) {
    OpenVector created(plugIn, file, true);
    // The file is still empty, so the shape gets number 1 and not 7. The ring is given open and is
    // closed when written, and the heights make it a POLYGON Z.
    EXPECT_EQ(created.Save(7, PLUGIN_KIND_Polygon, {{.z = 5}, {.y = 1, .z = 5}, {.x = 1, .z = 5}}), 1);
    ASSERT_TRUE(created.Close());
    EXPECT_THAT(AsGdalReads(), StartsWith("POLYGON Z ((0 0 5,0 1 5,1 0 5,0 0 5))"));
    EXPECT_EQ(OpenVector(plugIn, file).Save(0, PLUGIN_KIND_Polygon, {{.x = 2}, {.y = 3}, {.x = 3}}), 2);
    EXPECT_THAT(Outlines(), ElementsAre("0 0 5,0 1 5,1 0 5,0 0 5.", "2 0,0 3,3 0,2 0."));
}

TEST_F(Shapefile, RingsRunAsOtherProgramsExpectIt) {
    constexpr auto kNext = PLUGIN_POINT_StartsPart;
    OpenVector created(plugIn, file, true);
    // all run the same way, and the first one is closed twice
    created.Save(0, PLUGIN_KIND_Polygon,
                 {{},
                  {.x = 9},
                  {.x = 9, .y = 9},
                  {.y = 9},
                  {},
                  {},
                  {.x = 1, .y = 1, .id = kNext},
                  {.x = 2, .y = 1},
                  {.x = 2, .y = 2},
                  {.x = 1, .y = 1},
                  {.x = 5, .y = 5, .id = kNext},
                  {.x = 6, .y = 5},
                  {.x = 6, .y = 6},
                  {.x = 5, .y = 5}});
    ASSERT_TRUE(created.Close());
    // In a shapefile outer rings run clockwise and holes the other way. The first ring is
    // therefore turned round and loses its second closing point, while the two holes already run
    // as they should.
    EXPECT_THAT(AsGdalReads(),
                StartsWith("POLYGON ((0 0,0 9,9 9,9 0,0 0),(1 1,2 1,2 2,1 1),(5 5,6 5,6 6,5 5))"));
}

TEST_F(Shapefile, FailuresKeepTheOldFile) {
    Make({"POINT (1 2)"});
    // A file holds one kind of shape, so a line is refused among points.
    EXPECT_EQ(OpenVector(plugIn, file).Save(1, PLUGIN_KIND_Line, {{.x = 4}, {.x = 5}}), 0);
    const int files = folder.HowMany();
    {
        // The limit ends with this block, so the checks after it run under normal conditions.
        const FullDisk full(110);
        EXPECT_EQ(OpenVector(plugIn, file).Save(1, PLUGIN_KIND_Point, {{.x = 4}}), 0);
        OpenVector created(plugIn, file, true);
        created.Save(0, PLUGIN_KIND_Point, {{.x = 4}});
        // The result of the Save above is not checked, because it is Close that has to report the
        // failure.
        EXPECT_FALSE(created.Close());
    }
    EXPECT_THAT(Outlines(), ElementsAre("1 2."));
    // An equal count shows that no temporary file was left behind.
    EXPECT_EQ(folder.HowMany(), files);
}

TEST_F(Shapefile, AKillLeavesAWholeFile) {
    Make({"LINESTRING (1 1,1 2)", "LINESTRING (2 1,2 2)"});
    const auto edit = [&] {
        OpenVector map(plugIn, file);
        map.Read();
        // 2 to 10 points change the length of the first record and so move the ones behind it. The
        // shape appended next is deleted at once, which leaves two shapes after a full round.
        map.Save(1, PLUGIN_KIND_Line, std::vector<TVectorPointPlugIn>(2 + std::rand() % 9));
        map.Delete(map.Save(0, PLUGIN_KIND_Line, {{.x = 4}, {.x = 5}}));
    };
    KillWriterAtRandom(25, edit, [&] {
        OpenVector map(plugIn, file);
        const VectorContent content = map.Read();
        ASSERT_TRUE(content.ok) << map.err.text;
        // The edit never touches shape 2, so it must read the same wherever the writer was
        // stopped.
        EXPECT_EQ(content.elements.at(1).Outline(), "2 1,2 2.");
    });
}

TEST_F(Shapefile, SurvivesDamage) {
    Make({"MULTILINESTRING Z ((0 0 1,1 1 1),(5 5 1,6 6 1))", "LINESTRING Z (0 0 1,1 1 1)"});
    const std::string shapes = folder.Lee("a.shp"), index = folder.Lee("a.shx");
    // Nine bytes less cut into the last record, which must be reported and not passed over.
    folder.Set("a.shp", shapes.substr(0, shapes.size() - 9));
    EXPECT_FALSE(OpenVector(plugIn, file).Read().ok);
    ForEachMutatedFile("m.shp", shapes, 300,
                       [&](const TStringNomFitx& name) { OpenVector(plugIn, name).Read(); });
    ForEachMutation(index, 50, [&](const std::string& bytes) {
        // Delete may have changed the shapes in the round before, so both files are set anew. A
        // damaged index then meets good shapes, and the call has to return whatever its result.
        folder.Set("a.shp", shapes);
        folder.Set("a.shx", bytes);
        OpenVector(plugIn, file).Delete(1);
    });
}

}  // namespace
