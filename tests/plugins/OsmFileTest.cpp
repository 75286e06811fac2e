/*
 * OSM texts are built in memory, written to a.osm and read through the OSMVect plug-in, and the
 * elements and layers that come back are compared. WithWay supplies the usual input, one way with
 * chosen nodes and tags, and Read opens it with an optional style file. The styles are the shipped
 * ones or a small one written by the test.
 */
#include "PlugInTest.h"
#include "files/archives/Zip.h"

namespace {

// A file of four nodes, out of order, and one way with these nodes and "key=value" tags.
std::string WithWay(const std::vector<int>& nodes, const std::string& tags) {
    // Longitude 11.5000001 has more digits than a float can hold, so it shows a loss of precision.
    // The relation at the end is tagged as a building and must not turn up among the elements.
    std::string text = R"(<osm><node id="3" lon="3" lat="0"/><node id="2" lon="2" lat="1"/>
        <node id="1" lon="11.5000001" lat="0"/><node id="4" lon="4" lat="4"/><way visible="true" id="9">)";
    for (const int node : nodes) text += "<nd ref='" + std::to_string(node) + "'/>";
    std::istringstream words(tags);
    // Blanks separate the tags, so a value cannot contain one, and each word needs its "=":
    // without it replace would throw. "mtb:scale=2" becomes k='mtb:scale' v='2'.
    for (std::string word; words >> word;)
        text += "<tag k='" + word.replace(word.find('='), 1, "' v='") + "'/>";
    return text + "</way><relation id='1'><tag k='building' v='yes'/></relation></osm>";
}

class OsmFile : public testing::Test {
protected:
    VectorContent Read(const std::string& text, const std::string& style = "") {
        return OpenVector(plugIn, folder.Set("a.osm", text)).Read(nullptr, style);
    }

    PlugIn plugIn{"OSMVect"};
    TestFolder folder;
};

TEST_F(OsmFile, WaysFindTheirLayers) {
    // Node 99 does not exist and is skipped; with {2, 99} one point remains, which makes no line.
    // The closed roundabout comes as two open pieces, 2-3-4 and 4-2. A graded path gives a second
    // element on the layer of its grade.
    const struct {
        std::vector<int> nodes;
        const char *tags, *expected;
    } cases[] = {{{1, 2, 99}, "highway=residential", "Street 11.5000001 0,2 1."},
                 {{2, 99}, "highway=residential", ""},
                 {{2, 3}, "highway=unheard_of", ""},
                 {{2, 3}, "building=yes", ""},
                 {{2, 3, 4, 2}, "building=yes", "Building 2 1,3 0,4 4,2 1."},
                 {{2, 3, 4, 2}, "highway=pedestrian area=yes", "Square 2 1,3 0,4 4,2 1."},
                 {{2, 3, 4, 2},
                  "highway=primary junction=roundabout",
                  "Primary road 2 1,3 0,4 4.Primary road 4 4,2 1."},
                 {{2, 3}, "highway=primary tunnel=yes", "Primary road, tunnel 2 1,3 0."},
                 {{2, 3}, "highway=path sac_scale=alpine_hiking", "Path 2 1,3 0.Hiking, alpine 2 1,3 0."},
                 {{2, 3}, "highway=path sac_scale=9", "Path 2 1,3 0.Hiking, not graded 2 1,3 0."},
                 {{2, 3},
                  "highway=path mtb:scale=2 mtb:scale:uphill=1",
                  "Path 2 1,3 0.Mountain bike uphill, medium 3 0,2 1."}};
    for (const char* style : {"", BUILD_DATA "/plugins/OSM/LayersOSMHiking.xml"})
        for (const auto& c : cases) {
            const VectorContent map = Read(WithWay(c.nodes, c.tags), style);
            std::string found;
            for (const Received& element : map.elements) {
                const std::string names = map.LayerOf(element).label;  // "|ENGLISH|SPANISH"
                // For "|Street|Calle" the second bar is at 7, so six characters from position 1
                // are taken: "Street".
                found += names.substr(1, names.find('|', 1) - 1) + " " + element.Outline();
            }
            EXPECT_EQ(found, c.expected) << c.tags;
        }
}

TEST_F(OsmFile, WhatAnEditorDeletedIsNotOnTheMap) {
    for (const char* mark : {"action='delete'", "visible='false'"}) {
        std::string text = WithWay({2, 3}, "highway=residential");
        // The search relies on WithWay writing this attribute with double quotes. With the first
        // mark the way has no visible attribute left, so the action alone must remove it.
        text.replace(text.find("visible=\"true\""), std::strlen("visible=\"true\""), mark);
        EXPECT_TRUE(Read(text).elements.empty()) << mark;
    }
}

TEST_F(OsmFile, RoadsCarryTheirRulesAndLeaveTheLookToTheLayer) {
    const VectorContent map =
        Read(WithWay({2, 3}, "highway=primary name=High maxspeed=50 oneway=-1 toll=yes"));
    const Received& road = map.elements.at(0);
    EXPECT_EQ(road.label, "High");
    // The unary plus promotes small integer fields to int, so that the vector gets one element
    // type. The colour -1 means that the road sets none itself.
    EXPECT_THAT((std::vector{+road.number, +road.maxSpeed, +road.oneWay, +road.toll, +road.colour}),
                ElementsAre(9, 50, -1, 1, -1));
    EXPECT_EQ(+map.LayerOf(road).maxSpeed, 22);
    EXPECT_EQ(+Read(WithWay({2, 3}, "highway=primary")).elements.at(0).maxSpeed, 80);
    // The name wins over the ref in either order of the tags, and the ref serves when there is no
    // name.
    for (const auto& [tags, label] :
         {std::pair("name=High ref=N1", "High"), {"ref=N1 name=High", "High"}, {"ref=N1", "N1"}})
        EXPECT_EQ(Read(WithWay({2, 3}, std::string("highway=primary ") + tags)).elements.at(0).label, label);
}

TEST_F(OsmFile, AStyleOfOnesOwn) {
    // The layers sit at different depths on purpose. A colour is a number with blue in the top
    // byte and red in the lowest: color FF0000 with color_g 1 gives 0xFF0100, night_color_b 2
    // gives 0x020000 and color_r 255 gives 255.
    const auto style =
        folder.Set("s.xml", R"(<a><b><layer id="cafe" type="3" layerid="1" color="FF0000" color_g="1"
        night_color_b="2"/></b><layer id="rest" layerid="2" color_r="255"/></a>)");
    const VectorContent map = Read(
        "<osm><node id='1' lon='1' lat='2'><tag k='name' v='Sol'/><tag v='cafe' k='amenity'/></node></osm>",
        style.c_str());
    EXPECT_EQ(map.elements.at(0).label, "Sol");
    EXPECT_THAT((std::vector{+map.layers.at(0).colour, +map.layers[0].nightColour, +map.layers.at(1).colour}),
                ElementsAre(0xFF0100, 0x020000, 255));
    // No layer is called "any", so the way falls to the one with the id "rest".
    EXPECT_EQ(+Read(WithWay({2, 3}, "shop=any"), style.c_str()).elements.at(0).layerId, 2);
}

TEST_F(OsmFile, EveryIconOfTheStyleIsShipped) {
    VectorS<DString> list;
    ASSERT_TRUE(GetListaZip(BUILD_DATA "/symbols/poiicons.zip", list));
    // The empty name lets layers without an icon pass.
    std::set<std::string> icons = {""};
    for (int i = 0; i < list.Numero(); i++) icons.insert(list[i].c_str());
    for (const Received& layer : Read("<osm/>").layers)
        EXPECT_TRUE(icons.contains(layer.iconFile)) << layer.iconFile;
}

TEST_F(OsmFile, StopsAtDamageAndWhenAsked) {
    const std::string valid = WithWay({2, 3, 4, 2}, "highway=path junction=roundabout mtb:scale=1");
    // 90 characters end inside the tag of the third node.
    OpenVector cut(plugIn, folder.Set("cut.osm", valid.substr(0, 90)));
    EXPECT_FALSE(cut.Read().ok);
    EXPECT_EQ(cut.err.text, "Error de Parsing file");
    CancellingMonitor cancel;
    EXPECT_FALSE(OpenVector(plugIn, folder.Set("a.osm", valid)).Read(nullptr, "", &cancel).ok);
    // The results are not checked: reading damaged text may fail, but it has to return.
    ForEachMutation(valid, 60, [&](const std::string& text) { Read(text); });
}

}  // namespace
