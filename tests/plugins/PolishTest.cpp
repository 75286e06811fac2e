/*
 * One map in the Polish text format, kTown, is read through the MP plug-in and checked for
 * geometry, labels, routing data and restrictions. The same text serves for a layer table that is
 * too short and as the source of mutated files, so a change to it affects several tests.
 */
#include "PlugInTest.h"

namespace {

// The two bytes stand between raw strings because escapes do not work inside those; in code page
// 1251 they are "Да". Data1 comes before Data0 in the road, so the order of the levels in the text
// must not matter.
const std::string kTown = R"(; a comment
[IMG ID]
CodePage=1251
Datum=European 1950
[END-IMG ID]

[POI]
Type=0x2a01
Label=)"
                          "\xC4\xE0"
                          R"(~[0x1f]9
HouseNumber=4
CityIdx=7
Data0=(42.5,1.5)
[END]
[POLYLINE]
Type=0x06
RouteParam=3,2,1,0,0,0,0,0,0,0,0,1
Data1=(9,9),(8,8)
Data0=(0,0),(0,1),(0,2),(0,3)
Nod1=0,5,0
Nod2=2,6,0
Numbers1=2,O,1,9,E,2,10
[end]
[POLYGON]
Type=0x3c
Data0=(0,0),(1,0),(0,1)
Data1=(0,0),(2,0),(0,2)
[END]
[POLYGON]
Type=60
Data0=(0,0),(1,0),(0,1)
[END]
[Restrict]
TraffPoints=1,2,3
[END-Restrict]
)";

class Polish : public testing::Test {
protected:
    PlugIn plugIn{"MP"};
    TestFolder folder;
};

// With a copy of the plug-in, since a table that was read serves the whole run.
TEST_F(Polish, AShortLayerLoadsNothing) {
    std::filesystem::copy(plugIn.file, (folder / "fresh.so").c_str());
    // dlopen hands out a library that is already loaded again for the same file; a copy under
    // another name gets static data of its own.
    plugIn.library = dlopen(folder / "fresh.so", RTLD_NOW);
    OpenVector map(plugIn, folder.Set("a.mp", kTown));
    const auto table = folder.Set("t.xml", "<a><b id='POI'><layer a='1'/></b></a>");
    EXPECT_TRUE(map.Read(nullptr, table.c_str()).layers.empty());
    EXPECT_THAT(map.err.text, HasSubstr("t.xml"));
    // The failed table must not spoil the next read, which uses the default one.
    EXPECT_TRUE(map.Read().ok);
}

TEST_F(Polish, ReadsObjectsWithTheShippedTable) {
    constexpr int kFirstMap = 1 << 23;
    const VectorContent map = OpenVector(plugIn, folder.Set("a.mp", kTown)).Read();
    // The file has latitude first, the outlines longitude. The road is cut at its third point,
    // where Nod2 puts a node, and that point belongs to both pieces.
    ASSERT_THAT(map.Outlines(),
                ElementsAre("1.5 42.5.", "0 0,1 0,2 0.", "2 0,3 0.", "0 0,0 1,1 0.", "0 0,0 2,2 0."));
    const Received &poi = map.elements[0], &road = map.elements[1], &rest = map.elements[2];
    EXPECT_EQ(poi.label, "Да|| 4");
    // CityIdx=7 sits in the low bits, below the two flags.
    EXPECT_EQ(+poi.leftCity, 1 << 18 | 0x20000 | 7);
    EXPECT_EQ(map.LayerOf(poi).iconFile, "restaurant.png");
    EXPECT_EQ(map.LayerOf(road).label, "|Street|Calle");
    EXPECT_EQ(+map.LayerOf(road).nightFillColour, 0x9d8c84);
    EXPECT_FALSE(map.LayerOf(poi).drawTexts);
    EXPECT_EQ(+map.LayerOf(road).maxSpeed, 8);
    EXPECT_EQ(+map.LayerOf(map.elements[3]).fillColour, 0xe8d3aa);
    // The one-way rule and the ban on trucks come from the third and the last value of RouteParam.
    EXPECT_THAT(
        (std::vector{+road.maxSpeed, +road.usableForRouting, +road.oneWay, +road.banned[PLUGIN_BAN_Truck]}),
        ElementsAre(56, 2, 1, 1));
    // Node numbers are moved up by kFirstMap, as are those of the restriction below. Node 6 is the
    // cut, so it ends one piece and starts the other.
    EXPECT_THAT((std::vector{road.points[1].id - kFirstMap, road.points[2].id - kFirstMap,
                             rest.points[1].id - kFirstMap}),
                ElementsAre(5, 6, 6));
    // Numbers1 begins at point 2, so the first piece has no house numbers, which is -1. The second
    // runs from 1 on one side to 10 on the other.
    EXPECT_THAT((std::vector{+road.houseNumbers[0], +rest.houseNumbers[0], +rest.houseNumbers[3]}),
                ElementsAre(-1, 1, 10));
    EXPECT_EQ(+map.elements[4].level, 1);
    EXPECT_EQ(map.layers.back().label, "|Level 3|Nivel 3");
    EXPECT_THAT(map.restrictions, ElementsAre(ElementsAre(kFirstMap + 1, kFirstMap + 2, kFirstMap + 3)));
    EXPECT_EQ(ValueOf(CalibrationOf(plugIn, folder / "a.mp"), "Datum"), "European 1950");
}

TEST_F(Polish, SaysWhatIsWrong) {
    // In turn: the text ends inside a block, a block opens inside another, and a line stands
    // outside the blocks.
    const std::pair<const char*, const char*> cases[] = {{"[POI]\nType=1", "EOF not expected"},
                                                         {"[POI]\n[POI]\n", "[END] expected in block [POI]"},
                                                         {"[POI]\n[END]\nx\n", "Error: Line with not ["}};
    for (const auto& [text, error] : cases) {
        OpenVector map(plugIn, folder.Set("a.mp", text));
        EXPECT_FALSE(map.Read().ok);
        EXPECT_EQ(map.err.text, error);
    }
    // The third argument asks for a new file, which this plug-in does not offer.
    EXPECT_FALSE(OpenVector(plugIn, folder / "new.mp", true).open);
    ForEachMutatedFile("m.mp", kTown, 300,
                       [&](const TStringNomFitx& file) { OpenVector(plugIn, file).Read(); });
}

}  // namespace
