/*
 * Writes small source data sets, lets each builder make its tree of administrative areas from them
 * and compares the outline of that tree. The fixture turns CSV rows into shapefiles and tables,
 * Tree runs a builder on them and Outline prints the result on one line. The rows mix good areas
 * with duplicates and orphans, so what the outline leaves out counts as much as what it shows.
 */
#include "../mapindex/WithPlugIns.h"
#include "Searches.h"
#include "base/TMonitorProc.h"
#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorCM.h"
#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorMP.h"
#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorNavteq.h"
#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorTeleatlas.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

// "name level[+ with a rectangle][=other names][#postcodes](children)"
std::string Outline(const TAreaAdmin_CRT& parent) {
    std::string text;
    for (const TAreaAdmin_CRT& area : parent.children) {
        text += (text.empty() ? "" : ", ") + std::string(area.name) + " " + std::to_string(area.level) +
                (area.rect.Lleno() ? "+" : "");
        for (const auto& [name, language] : area.otherNames)
            text += std::string("=") + name.c_str() + ":" + language.c_str();
        for (const auto& [postcode, metres] : area.postcodes) text += "#" + postcode;
        if (!area.children.empty()) text += "(" + Outline(area) + ")";
    }
    return text;
}

class Sources : public WithPlugIns {
protected:
    // Rows of a CSV table. In a map each is a square degree, whose western edge is the row's number.
    void Table(const std::string& name, const std::string& columns, const Texts& rows, bool isMap = false) {
        std::string text = columns + (isMap ? ",WKT\n" : ",SPARE\n");
        // The row's number sets the square even when the row is empty, so empty rows move the next
        // one east. In a plain table the polygon is mere text in SPARE, as ogr2ogr takes geometry
        // from WKT.
        for (int i = 0; const std::string& row : rows) {
            text +=
                row + DString()
                          .Dsprintf(",\"POLYGON((%d 40,%d 41,%d 41,%d 40,%d 40))\"\n", i, i, i + 1, i + 1, i)
                          .c_str();
            i++;
        }
        Write(name + ".csv", text);
        Run("ogr2ogr -f 'ESRI Shapefile' -lco ENCODING=UTF-8 -a_srs EPSG:4326 " + name +
            (isMap ? ".shp " : ".dbf ") + name + ".csv");
        if (isMap)
            Write(name + ".imp",
                  "VarnoGPS MAP "
                  "File\r\n<Header>\r\nVersion=2\r\nProjection=1,Latitude/Longitude,\r\nCoordinates=1\r\n"
                  "Datum=WGS 84\r\n</Header>\r\n<Map>\r\nVectorMap=" +
                      name + ".shp\r\n</Map>\r\n");
    }
    void Map(const std::string& name, const std::string& columns, const Texts& rows) {
        Table(name, columns, rows, true);
    }
    std::string Tree(TIndiceGeoCodesMPVFCreator& builder, const char* mapFile = "roads.mpv") {
        TMapaVectorial map(nullptr);
        map.nombre = In(mapFile);
        builder.folder = folder.c_str();
        return builder.CreateAdministrativeTree(monitor, &map) ? Outline(builder.Root()) : "failed";
    }

    TMonitorProc monitor;
    Warnings warnings;
};

TEST_F(Sources, AnXmlTreeBesideTheMap) {
    TIndiceGeoCodesMPVFCreator builder(nullptr, 0, 0), deeper(nullptr, 0, 0);
    EXPECT_EQ(Tree(builder), "failed");
    EXPECT_THAT(warnings, ElementsAre(HasSubstr("roads.admxml")));
    // Categories go by depth: Österreich takes the first, level 0, and Wien inside it the second,
    // level 8.
    const std::string
        country = "<A><Category><name>Land</name><level>0</level></Category>",
        areas = "<Area><id>1</id><name>Österreich</name><Area><id>1</id><name>Wien</name></Area></Area></A>";
    Write("roads.ADMXML", country + "<Category><name>Ort</name><level>8</level></Category>" + areas);
    EXPECT_EQ(Tree(builder), "Österreich 0(Wien 8)");
    // Both areas have the id 1. The path has a place for each level from 0 to 8, hence eight
    // backslashes between country and town.
    EXPECT_STREQ(builder.Busca_Area_Id("1")->Get_Orderpath(), R"(1\\\\\\\\1)");
    Write("roads.ADMXML", country + areas);
    EXPECT_THAT(FailureOf([&] { Tree(deeper); }), HasSubstr("Wien"));
}

TEST_F(Sources, AnMpFile) {
    const auto read = [&](const std::string& text) {
        TIndiceGeoCodesMPVFCreatorMP builder(nullptr, 0, 0);
        Write("a.mp", text);
        const std::string tree = Tree(builder, "a.mp");
        // 0x60005 has City5's number in its low sixteen bits. Its one point at 50.0 grows into a
        // rectangle that reaches about 0.09 degrees, or 10 km, to the north.
        if (const TAreaAdmin_CRT* city = builder.Busca_Area_Id64_f9(0x60005, 8)) {
            EXPECT_NEAR(city->rect.n, 50.09, 0.005);
        }
        return tree;
    };
    // The bytes A3 F3 64 9F are Łódź in code page 1250. Keys may come in either case and order, C
    // is dropped since there is no country 9, and the [POI] block gives Other no rectangle.
    EXPECT_EQ(
        read("; a map\n[IMG ID]\nCodePage=1250\n[END-IMG ID]\n[Countries]\nCountry1=Polska~[0x1d]PL\n[END]\n"
             "[Regions]\nRegion1=A\nCountryIdx1=1\n\nCountryIdx2=1\nREGION2=B\nRegion3=C\nCountryIdx3=9\n["
             "end-regions]\n"
             "[Cities]\nCity5=\xA3\xF3\x64\x9F\nRegionIdx5=2\nCity6=Other\n[END]\n"
             "[RGN20]\nCityIdx=5\nData0=(50.0,19.0)\n[END]\n[POI]\nCityIdx=6\nData0=(51,19)\n[END]\n"),
        "Polska 0(A 1, B 1(Łódź 8+, Other 8))");
    EXPECT_EQ(read("[Regions]\nRegion1=A\n[Cities]\n"), "failed");
    EXPECT_EQ(read("[Regions]\nRegion1=A\n"), "failed");
    EXPECT_THAT(warnings,
                ElementsAre(HasSubstr("[END] expected in block [Regions]"), HasSubstr("EOF not expected")));
    EXPECT_EQ(FailureOf([&] { read("[Countries]\nCountry65536=A\n[END]\n"); }), "Invalid region Id");
}

TEST_F(Sources, PolygonMapsForEachLevel) {
    Write("default.prt",
          "version = 1\r\n*.name = NAME\r\n*.lareaId = ID\r\n*.rareaId = PARENT\r\n*.lpostcode = ZIP\r\n");
    Map("land", "NAME,ID,PARENT", {"Andorra,1,7"});
    // Again repeats the id 2 and Lost names a parent 9 that does not exist; neither gets into the
    // tree. Andorra's parent 7 is missing too, but level 0 needs none.
    Map("towns", "NAME,ID,PARENT", {"Ordino,2,1", "Sant Julià,3,1", "Again,2,1", "Lost,4,9"});
    Map("centres", "ID,ZIP", {"2,AD300", "8,AD900"});
    const auto read = [&](const char* maps) {
        TIndiceGeoCodesMPVFCreatorCM builder(nullptr, 0, 0);
        builder.administrativeTree = maps, builder.cityCenter = "centres";
        const std::string tree = Tree(builder);
        DString path;
        // Longitude 1.5 lies in the second square, that of Sant Julià with the id 3. Andorra's
        // square ends at 1, so the leading 1 comes from the tree and not from a polygon.
        return builder.Get_Orderpath_Coords(At(1.5, 40.5), path) ? tree + " " + path.c_str() : tree;
    };
    EXPECT_EQ(read("land|0,towns|8"), R"(Andorra 0+(Ordino 8+#AD300, Sant Julià 8+) 1\\\\\\\\3)");
    EXPECT_EQ(read("land"), "failed");
    EXPECT_EQ(read("sea|0"), "failed");
    EXPECT_THAT(warnings, ElementsAre("Incorrect administrative map definition land", HasSubstr("sea.imp")));
}

TEST_F(Sources, NavteqTables) {
    Map("AdminBndy1", "AREA_ID,POLYGON_NM", {"100,SPAIN", "200,ITALY"});
    // Two polygons with the id 102 join into one rectangle for Girona, from 0 to 2. No area has
    // the id 999, so that polygon goes to Vic by its name.
    Map("AdminBndy4", "AREA_ID,POLYGON_NM", {"102,X", "102,X", "999,Vic"});
    // Remei has no polygon: its rectangle comes from this place on link 7, whose right side in
    // Streets is area 104.
    Map("NamedPlc", "POI_NAME,LINK_ID", {"Somewhere,7"});
    Table("Streets", "LINK_ID,L_AREA_ID,R_AREA_ID", {"8,1,1", "7,1,104"});
    const std::string columns =
        "AREA_ID,ADMIN_LVL,AREACODE_1,AREACODE_2,AREACODE_3,AREACODE_4,AREACODE_5,AREA_NAME,LANG_CODE";
    // The codes give the parent: 44,1,2 hangs under 44,1, and Lost fails as there is no 44,5. Rows
    // of type B make areas, those of type E add names such as Spanien. Levels 1, 2, 3 and 4 become
    // 0, 1, 8 and 9.
    Table(
        "MtdArea", columns + ",AREA_TYPE",
        {"100,1,44,0,0,0,0,España,SPA,B", "100,1,44,0,0,0,0,Twice,SPA,B", "101,2,44,1,0,0,0,Catalunya,CAT,B",
         "102,3,44,1,1,0,0,Girona,CAT,B", "103,3,44,1,2,0,0,Vic,CAT,B", "104,4,44,1,2,1,0,Remei,CAT,B",
         "105,6,44,1,2,1,0,Deep,CAT,B", "106,3,44,5,1,0,0,Lost,CAT,B", "300,1,45,0,0,0,0,Nowhere,ENG,B",
         "200,1,1,0,0,0,0,ITALY,ITA,B", "100,1,44,0,0,0,0,Spanien,GER,E", "100,1,44,0,0,0,0,Spanyol,HUN,E"});
    TIndiceGeoCodesMPVFCreatorNavteq builder(nullptr, 0, 0, "", 0, "FRANCE,ITALY"), again(nullptr, 0, 0);
    EXPECT_EQ(Tree(builder), "España 0+=Spanien:de(Catalunya 1(Girona 8+, Vic 8+(Remei 9+)))");
    EXPECT_FLOAT_EQ(builder.Busca_Area_Id64(102, 9)->rect.e, 2);
    EXPECT_THAT(warnings,
                testing::IsSupersetOf(
                    {HasSubstr("AdminBndy5.shp"), HasSubstr("Not added 3 areas and 5 added of 12"),
                     HasSubstr("Not poligon found for  2 areas"), HasSubstr("AdminBndy4 1 areas Total 1")}));

    Run("rm MtdArea.*");
    EXPECT_EQ(Tree(again), "failed");
    Table("MtdArea", columns, {"100,1,44,0,0,0,0,España,SPA"});
    EXPECT_THAT(FailureOf([&] { Tree(again); }),
                testing::AllOf(HasSubstr("AREA_TYPE"), HasSubstr("MtdArea.dbf")));
}

TEST_F(Sources, TeleAtlasLevelsAndIndexAreas) {
    Map("a0", "ID,NAME,NAMELC,ORDER00", {"1,Belgique,FRE,BEL", "2,,FRE,XXX"});
    Map("a1", "ID,NAME,NAMELC,ORDER00,ORDER01", {"10, Vlaanderen ,DUT,BEL,V"});
    // The empty rows put Far at longitude 7, outside the map rectangle that ends at 5.5. Replaced
    // stays out because the table ai lists its id 12, and Lost because there is no order W.
    Map("a8", "ID,NAME,NAMELC,ORDER00,ORDER01,ORDER08,CITYCENTER",
        {"11777,Gent,DUT,BEL,V,1,500", "12,Replaced,DUT,BEL,V,2,0", "13,Lost,DUT,BEL,W,3,0", "", "", "", "",
         "14,Far,DUT,BEL,V,4,0"});
    Table("an", "ID,NAME,NAMELC", {"1,Belgien,GER", "1,Belgique,FRE", "99,None,GER"});
    Map("OA06", "ID,NAME,NAMELC,INDORDER,CITYCENTER",
        {"20,Brugge,DUT,8,0", "21,Twin,DUT,8,0", "22,Haven,DUT,9,0", "23,Oud,DUT,9,0", "24,Alone,DUT,9,0"});
    // Oud gives 22777 as its parent and comes out under Gent, 11777. Alone gives 11777 itself, but
    // with CLASS 2, and is not in the tree.
    Table("pp", "PLID,BELPLTYP,BELPLID,CLASS",
          {"20,1111,10,3", "21,1111,77,3", "22,9200,21,3", "23,1119,22777,3", "24,1119,11777,2"});
    // Leads from Twin (21) over 30 to Brugge (20). So Haven, which belongs to Twin, comes out
    // under Brugge, and Twin does not appear.
    Table("cn", "ID,FEATTYP,TOID,TABEXT", {"21,9200,30,OA06", "30,9200,20,OA06"});
    Table("ai", "AREID", {"12"});
    Table("oanm", "ID,FEATTYP,NAME,NAMELC", {"20,9200,Bruges,FRE", "20,1,No,ENG"});
    // The first row adds a postcode to Gent, while Drongen, whose NAME differs from its AXNAME,
    // becomes an area of level 9 below Gent.
    Map("sm", "ID,ADMINCLASS,BUAID,AXID,ARNAMELC,NAME,AXNAME,POSTCODE",
        {"500,8,40,11777,DUT,Gent,Gent,9000", "501,10,41,11777,DUT,Drongen,Gent,9031"});
    TIndiceGeoCodesMPVFCreatorTeleatlas builder(nullptr, 0, 0);
    builder.mapRect = {At(0, 40), At(5.5, 41)};
    EXPECT_EQ(Tree(builder),
              "Belgique 0+=Belgien:de(Vlaanderen 1+(Gent 8+#9000(Oud 9+, Drongen 9+#9031), Brugge "
              "8+=Bruges:fr(Haven 9+)))");
    EXPECT_THAT(warnings, ElementsAre("Index Areas without parent: 1  ||  (lvl >=7): 1"));
}

}  // namespace
