// Whole jobs on small sources that are written by hand.
#include "WithFactory.h"
#include "geocoding/TGeoCode.h"
#include "mapimport/MapLayers.h"
#include "vectormaps/fast/TMapaVectorialFast.h"

namespace {

// A block of four streets with a dead end at its corner 2, where one may not turn in from 1.
//   4 --- 3
//   1 --- 2 --- 5
class Jobs : public WithFactory {
protected:
    void SetUp() override {
        WithFactory::SetUp();
        Write("version.ini", series);
        Write("block.creator", job);
        Write("src_ed1/a/BLOCK.MP",
              "[IMG "
              "ID]\nCodePage=1252\n[END]\n[Countries]\nCountry1=Land\n[END]\n[Regions]\nRegion1="
              "Shire\nCountryIdx1=1\n[END]\n"
              "[Cities]\nCity1=Town\nRegionIdx1=1\n[END]\n" +
                  Street("S\xFC"
                         "d",
                         2, 1, 6) +
                  Street("East", 2, 3, 3) + Street("North", 3, 4, 6) + Street("West", 4, 1, 6) +
                  Street("End", 5, 2, 6) +
                  "[Restrict]\nTraffPoints=1,2,5\n[END]\n[POI]\nType=0x2f01\nLabel=Pump\nData0=(47.101,9.501)"
                  "\n[END]\n");
    }

    std::string Street(const std::string& name, int from, int to, int type) const {
        const TPuntoCoord a = At(corners[from]), b = At(corners[to]);
        return DString()
            .Dsprintf(
                "[POLYLINE]\nType=0x%x\nLabel=%s\nCityIdx=1\nRouteParam=3,0,0,0\nData0=(%.7f,%.7f),(%.7f,%."
                "7f)\nNod1=0,%d\nNod2=1,%d\n"
                "Numbers1=0,O,1,9,E,2,10\n[END]\n",
                type, name.c_str(), a.Lat(), a.Lon(), b.Lat(), b.Lon(), from, to)
            .c_str();
    }

    const Spot corners[6] = {{}, {0, 0}, {1000, 0}, {1000, 3000}, {0, 3000}, {2000, 0}};
    const std::string series = "serieId=7\nnombre_fecha=ed1\n";
    const std::string job =
        "nom_mapa=Block\ncfgPath=mp\\\ninternationalId=3\nKeyboard=ABC\nlat1=47.09\nlon1=9.49\nlat2=47."
        "14\nlon2=9.54\nsrc1=A\n";
};

TEST_F(Jobs, AMapOfEachVersionObeysItsBanAndKnowsItsStreets) {
    for (const std::string options :
         {"", "version_mpvf=23\npinceladas=3\n", "version_mpvf=25\noutputCodepage=1252\n",
          "version_mpvf=26\npinceladas=9\n"}) {
        SCOPED_TRACE(options);
        Write("block.creator", job + options);
        ASSERT_EQ(Job("block.creator"), "");
        OpenNewest();
        EXPECT_TRUE(HasChecksum(map->nombre));
        EXPECT_NEAR(Metres({1900, 0}, {100, 0}), 1800, 20);
        EXPECT_NEAR(Metres({100, 0}, {1900, 0}), 8000, 50);
        TGeoCode address;
        ASSERT_TRUE(map->Coords_a_Geocode(At({500, 5}), 50, address, REVERSE_WithArea, 0, 0, -1));
        EXPECT_STREQ(address.street, "Süd");
        EXPECT_STREQ(address.city, "Town");
    }
    EXPECT_STREQ(map->nombre.nom_fitx_ext(), "Blocked1_V26_4.vmap");
    EXPECT_THAT(Read("output_ed1/Quality/Blocked1_V26_4.mpvf_stats"),
                HasSubstr("capa=4613   nv=1  np=1    (Fuel)"));
}

TEST_F(Jobs, AFailureNamesWhatIsWrongAndLeavesNoMap) {
    const auto without = [&](const std::string& key) {
        return std::string(job).replace(job.find(key), 1, "_");
    };
    const std::pair<std::string, const char*> cases[] = {
        {without("cfgPath"), "cfgPath"},
        {without("internationalId"), "internationalId"},
        {without("Keyboard"), "Keyboard"},
        {without("lat1"), "lat1, lon1"},
        {without("src1"), "src1"},
        {job + "src2=b\n", "src_ed1/b"},
        {job + "layers=odd\n", "odd.vlay"},
        {job + "version_mpvf=20\npoi_icons=odd.zip\n", "odd.zip"},
        {job + "version_mpvf=27\n", "version_mpvf"},
        {"cfgPath=odd\n" + job, "odd/map.cfg"}};
    for (const auto& [text, named] : cases) {
        Write("block.creator", text);
        EXPECT_THAT(Job("block.creator"), HasSubstr(named));
    }
    Write("block.creator", job);
    Write("src_ed1/a/BLOCK.MP", "[IMG ID]\n[END]\n" + Street("Lone", 1, 2, 6));
    EXPECT_THAT(Job("block.creator"), HasSubstr("CreaSoloRed0"));
    Write("src_ed1/a/BLOCK.MP", Street("Main", 1, 2, 3) + "[POLYLINE]\nType=0x6\n");
    EXPECT_THAT(Job("block.creator"), HasSubstr("map.mp"));
    EXPECT_THAT(Job("block.mq_creator"), HasSubstr("Solo archivos"));
    EXPECT_TRUE(FilesLike(In("output_ed1"), "*").empty());
}

TEST_F(Jobs, ACancelAtAnyStepLeavesNoMapAndTheNextRunSucceeds) {
    static TMonitorProc* cancelled;
    static std::atomic<int> stepsLeft;
    cancelled = &monitor;
    TMonitorProc::Al_Avanzar = [] { --stepsLeft ? void() : cancelled->Cancelar(); };
    int cancels = 0;
    for (int steps = 1; stepsLeft = steps, monitor.Reset(), Job("block.creator") != "";
         steps += 1 + steps / 3, cancels++) {
        ASSERT_TRUE(monitor.HayStop());
        ASSERT_TRUE(FilesLike(In("output_ed1"), "*").empty()) << steps;
    }
    TMonitorProc::Al_Avanzar = nullptr;
    EXPECT_GT(cancels, 8);
    EXPECT_EQ(MadeMaps().size(), 1u);
}

TEST_F(Jobs, FoldersOutsideTheJobsOwnAreOnlyDeletedWithLeave) {
    Write("job/version.ini", series + "maps_path=../src_ed1\nDeleteSources=1\nCloseVarnoOnEnd=1\n");
    Write("job/block.creator", job);
    Write("job/all.creatorB", "map1=block\n");
    EXPECT_THAT(TMapImport::FoldersAtRisk(In("job/all.creatorB")), ElementsAre(In("src_ed1/a")));
    EXPECT_THAT(Job("job/all.creatorB"), HasSubstr("src_ed1/a"));
    EXPECT_TRUE(Exists(In("src_ed1/a/BLOCK.MP")));
    EXPECT_EQ(Job("job/all.creatorB", true), "");
    EXPECT_FALSE(Exists(In("src_ed1/a")));
    EXPECT_TRUE(close);
}

TEST_F(Jobs, SourcesAreReplacedUnpackedAndJoinedEvenBelowAFolderThatLooksAuxiliary) {
    Write("version.ini", series + "DecompressOnly=1\nconfig_path=own\nmaps_path=max\n");
    Write("own/Formats/mp/map.cfg", "mapList=roads\nNombresParciales=*_\nadditionalMapList=extra\n");
    Write("block.creator", job + "sra1=new\nsro1=old_ax\n");
    for (const char* file :
         {"max/new/x_extra.txt", "max/old_ax/part/x_extra.txt", "max/old_ax/part/x_other.txt"})
        Write(file, "1");
    Write("x_ROADS.csv", "WKT,NAME\nPOINT (1 2),one\n");
    ASSERT_EQ(Shell("ogr2ogr x_ROADS.shp x_ROADS.csv && mkdir max/a && tar czf max/a/all.tar.gz x_ROADS.shp "
                    "x_ROADS.dbf"),
              "");
    ASSERT_EQ(Job("block.creator"), "");
    EXPECT_EQ(Shell("find max -type f | LC_ALL=C sort"),
              "max/a/x_ROADS.dbf\nmax/a/x_ROADS.shp\nmax/a/x_extra.txt\nmax/old_ax/part/x_other.txt\n");
    EXPECT_THAT(Shell("ogrinfo -al temp_ed1/block/roads.shp"), HasSubstr("one"));
    EXPECT_TRUE(MadeMaps().empty());
}

TEST_F(Jobs, TheReducedEditionSaysWhatItLacks) {
    Write("version.ini", series + "LittleVersion=1#5,4613\n");
    ASSERT_EQ(Job("block.creator"), "");
    EXPECT_STREQ(MadeMaps()[0].nom_fitx_ext(),
                 "Blocked1_V17_Little_NoPOIIdx_NoTMC_NoLanes_NoHInfo_NoZipIndex_NoDuplicatedStreets_1.vmap");
}

TEST_F(Jobs, AGazetteerGivesThePlacesOfKnownKindsInTheZone) {
    Write("block.creator", "cfgPath=GeoNames/\nPOIMapFormat=GeoNames\nversion_mpvf=26\n" + job);
    Write("src_ed1/a/LI.txt",
          "1\tSchaan\t\t\t47.12\t9.51\tP\tPPL\n2\tFar\t\t\t48.0\t9.51\tP\tPPL\n3\tOdd\t\t\t47.11\t9."
          "5\tX\tXYZ\n\n4\tKuhgrat\t\t\t47.1\t9.53\tT\tPK\n");
    ASSERT_EQ(Job("block.creator"), "");
    OpenNewest();
    auto& fast = static_cast<TMapaVectorialFast&>(*map->vectorMap);
    TRectCoord found;
    TElementoGPS* first = nullptr;
    ASSERT_TRUE(fast.Busca_Elemento_Capa(LAYER_Village, found, first, nullptr));
    EXPECT_LT(Distancia(found.Centro(), Place(9.51, 47.12)), 10);
    EXPECT_EQ(
        fast.GetCapas()->Busca(LAYER_Village)->num_entidades + fast.GetCapas()->Busca(5131)->num_entidades,
        2);
}

TEST_F(Jobs, EveryLayerOfAnMpCodeHasAStyle) {
    TCapasPolilineasMain styles;
    ASSERT_TRUE(styles.Lee(BUILD_DATA "/mapfactory/vlay/layers.vlay", error, nullptr));
    const auto layers = styles.ById();
    for (const int first : {0, 0x100000, 0x300000})
        for (int code = first; code < first + 0x7000; code++)
            if (const int layer = MapMPLayers(code); layer != LAYER_Unknown) {
                EXPECT_TRUE(layers.contains(layer)) << layer;
            }
}

TEST_F(Jobs, WallsTakeTheHeightsOfTheirBuilding) {
    NewMap();
    TPolilineaCoords& outline = Road("", {{0, 0}, {10, 0}, {10, 10}, {0, 0}});
    outline.tipo = POLIL__POLIGONO, outline.Act_AttrLines().altura = 2, outline.attr_lines->altura_techo = 12;
    ASSERT_TRUE(Vectors().GravateComo(In("outlines.mpv"), error, nullptr, nullptr));
    Vectors().features.lineas.Vacia();
    Road("brick.jpg", {{10, 0}, {0, 0}});
    ASSERT_TRUE(Vectors().GravateComo(In("walls.mpv"), error, nullptr, nullptr));
    Write("city.ta_creatorE", "src_dbf_1=outlines.mpv\nsrc_dfc_1=walls.mpv\n");
    ASSERT_EQ(Job("city.ta_creatorE"), "");
    OpenMap(In("walls.mpv"));
    ASSERT_EQ(Vectors().Numero(), 2);
    EXPECT_STREQ(Vectors().features[0].nombre, "brick.jpg||(0,0)|(1,0)|(1,1)|(0,1)");
    EXPECT_EQ(Vectors().features[0].attr_lines->altura_techo, 12);
    EXPECT_EQ(Vectors().features[1].attr_lines->altura, 12);
}

}  // namespace
