// Whole jobs on small sources that are written by hand.
#include "WithFactory.h"
#include "geocoding/TGeoCode.h"
#include "mapimport/MapLayers.h"
#include "support/KillWriter.h"
#include "support/TestServer.h"
#include "vectormaps/fast/TMapaVectorialFast.h"

namespace {

// A block of four streets with a dead end at its corner 2, where one may not turn in from 1.
//   4 --- 3
//   1 --- 2 --- 5
class Jobs : public WithFactory {
protected:
    // The base class has to set up first. Each test then starts with a series, a job and a source
    // that work, and overwrites what it wants to differ. The job says A while the folder is called
    // a, so case must not matter.
    void SetUp() override {
        WithFactory::SetUp();
        Write("version.ini", series);
        Write("block.creator", job);
        // The literal is broken after \xFC because the d that follows would be read as a further
        // hex digit. In code page 1252 that byte is ü. The points 1,2,5 of the restriction forbid
        // going from 1 over 2 into the dead end.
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

    // The corner numbers serve as indices and as node ids, so streets that name the same corner
    // are joined there. The type is written in hexadecimal. Odd house numbers 1 to 9 are on the
    // left, even ones 2 to 10 on the right.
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

    // Metres east and north, indexed by corner number; entry 0 is a filler so that counting starts
    // at 1.
    const Spot corners[6] = {{}, {0, 0}, {1000, 0}, {1000, 3000}, {0, 3000}, {2000, 0}};
    // The edition ed1 recurs in the names of the folders src_ed1, temp_ed1 and output_ed1.
    const std::string series = "serieId=7\nnombre_fecha=ed1\n";
    // Tests change this text by adding lines. Where a key occurs twice the first one counts, so a
    // replacement such as "cfgPath=OSM" goes in front, while new keys may follow at the end.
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
        // The ban forces the route back to 1 and round the block: 100 + 3000 + 1000 + 3000 + 900 =
        // 8000 m. The other direction is free and takes the direct 1800 m.
        EXPECT_NEAR(Metres({100, 0}, {1900, 0}), 8000, 50);
        TGeoCode address;
        // The point is 5 m beside the middle of the southern street. Its name must come back with
        // the right umlaut for each of the option sets.
        ASSERT_TRUE(map->Coords_a_Geocode(At({500, 5}), 50, address, REVERSE_WithArea, 0, 0, -1));
        EXPECT_STREQ(address.street, "Süd");
        EXPECT_STREQ(address.city, "Town");
    }
    // The name shows the version of the last options and that this was the fourth run; the earlier
    // maps are not overwritten.
    EXPECT_STREQ(map->nombre.nom_fitx_ext(), "Blocked1_V26_4.vmap");
    EXPECT_THAT(Read("output_ed1/Quality/Blocked1_V26_4.mpvf_stats"),
                HasSubstr("capa=4613   nv=1  np=1    (Fuel)"));
}

TEST_F(Jobs, AFailureNamesWhatIsWrongAndLeavesNoMap) {
    // Spoils the first letter of the key, so "cfgPath" becomes "_fgPath" and counts as missing.
    // The key has to occur in the job, or replace would throw.
    const auto without = [&](const std::string& key) {
        return std::string(job).replace(job.find(key), 1, "_");
    };
    // Each text of a job with a word that its message must contain, so that a user can tell which
    // key or file to look at.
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
    // From here on the job is sound again and the sources are at fault.
    Write("block.creator", job);
    Write("src_ed1/a/BLOCK.MP", "[IMG ID]\n[END]\n" + Street("Lone", 1, 2, 6));
    EXPECT_THAT(Job("block.creator"), HasSubstr("CreaSoloRed0"));
    // The last section breaks off before its [END].
    Write("src_ed1/a/BLOCK.MP", Street("Main", 1, 2, 3) + "[POLYLINE]\nType=0x6\n");
    EXPECT_THAT(Job("block.creator"), HasSubstr("map.mp"));
    // Two extracts in one folder are one too many, and the message names the second. It is removed
    // afterwards so that the next case gets past this check.
    Write("src_ed1/a/one.osm", "<osm/>"), Write("src_ed1/a/two.osm", "<osm/>");
    Write("block.creator", "cfgPath=OSM\n" + job);
    EXPECT_THAT(Job("block.creator"), HasSubstr("a/two.osm"));
    std::filesystem::remove(In("src_ed1/a/two.osm").c_str());
    Write("src_ed1/a/one.osm", R"(<osm version="0.6"><node id="1" lat="41.01" lon="2.01">)"
                               R"(<tag k="place" v="village"/><tag k="name" v="Vila"/></node></osm>)");
    // This source has a single village and no roads, and the job lacks its frame.
    Write("block.creator", "cfgPath=OSM\n" + without("lat1"));
    // No other.creator exists. The message must start with the first map, whose failure comes
    // before that one is missed.
    Write("all.creatorB", "map1=block\nmap2=other\n");
    EXPECT_THAT(Job("all.creatorB"),
                testing::AllOf(testing::StartsWith("block.creator: "), HasSubstr("NotRoutableMap")));
    EXPECT_THAT(Job("block.mq_creator"), HasSubstr("is no job"));
    // One look after all the failures is enough, as none of them may leave anything there.
    EXPECT_TRUE(FilesLike(In("output_ed1"), "*").empty());
}

TEST_F(Jobs, ACancelAtAnyStepLeavesNoMapAndTheNextRunSucceeds) {
    // The lambda captures nothing, so what it uses has to be static.
    static TMonitorProc* cancelled;
    static std::atomic<int> stepsLeft;
    cancelled = &monitor;
    // Cancels exactly once, when the counter reaches 0. Later calls make it negative, which counts
    // as true and does nothing.
    TMonitorProc::OnProgress = [] { --stepsLeft ? void() : cancelled->Cancelar(); };
    int cancels = 0;
    // The condition does the work: it sets the counter, clears the last cancel and runs the job,
    // and the loop ends with the first run that succeeds. The steps go 1, 2, 3, 5, 7, 10, 14, 19,
    // 26, close together at first and then wider to keep the number of runs small.
    for (int steps = 1; stepsLeft = steps, monitor.Reset(), Job("block.creator") != "";
         steps += 1 + steps / 3, cancels++) {
        // Makes sure that the run failed because of the cancel and not for another reason.
        ASSERT_TRUE(monitor.HayStop());
        ASSERT_TRUE(FilesLike(In("output_ed1"), "*").empty()) << steps;
    }
    // The hook is static and would go on counting in later tests.
    TMonitorProc::OnProgress = nullptr;
    // More than 8 means that even the cancel at step 26 still hit a running job.
    EXPECT_GT(cancels, 8);
    EXPECT_EQ(MadeMaps().size(), 1u);
}

TEST_F(Jobs, FoldersOutsideTheJobsOwnAreOnlyDeletedWithLeave) {
    // The path leads out of the folder job, so the sources are outside what the job may delete
    // unasked.
    Write("job/version.ini", series + "maps_path=../src_ed1\nDeleteSources=1\nCloseVarnoOnEnd=1\n");
    Write("job/block.creator", job);
    Write("job/all.creatorB", "map1=block\n");
    // Tells the folders without touching them, so one can ask before the job runs.
    EXPECT_THAT(TMapImport::FoldersAtRisk(In("job/all.creatorB")), ElementsAre(In("src_ed1/a")));
    EXPECT_THAT(Job("job/all.creatorB"), HasSubstr("src_ed1/a"));
    EXPECT_TRUE(Exists(In("src_ed1/a/BLOCK.MP")));
    // The second argument is the leave to delete; without it the same job was refused and the
    // sources stayed.
    EXPECT_EQ(Job("job/all.creatorB", true), "");
    EXPECT_FALSE(Exists(In("src_ed1/a")));
    EXPECT_TRUE(close);
}

TEST_F(Jobs, SourcesAreReplacedUnpackedAndJoinedEvenBelowAFolderThatLooksAuxiliary) {
    // With DecompressOnly the sources are put in order but no map is made, which the last line
    // checks.
    Write("version.ini", series + "DecompressOnly=1\nconfig_path=own\nmaps_path=max\n");
    // The partial name "*_" lets x_ROADS stand for roads, whatever precedes the underscore.
    Write("own/Formats/mp/map.cfg", "mapList=roads\nNombresParciales=*_\nadditionalMapList=extra\n");
    Write("block.creator", job + "sra1=new\nsro1=old_ax\n");
    for (const char* file :
         {"max/new/x_extra.txt", "max/old_ax/part/x_extra.txt", "max/old_ax/part/x_other.txt"})
        Write(file, "1");
    Write("x_ROADS.csv", "WKT,NAME\nPOINT (1 2),one\n");
    // Makes a real shapefile and packs it, so that the source folder holds nothing but an archive.
    ASSERT_EQ(Shell("ogr2ogr x_ROADS.shp x_ROADS.csv && mkdir max/a && tar czf max/a/all.tar.gz x_ROADS.shp "
                    "x_ROADS.dbf"),
              "");
    ASSERT_EQ(Job("block.creator"), "");
    // Both files called x_extra.txt have left their places and one is now in max/a. The archive
    // has given way to its contents, and x_other.txt, which no list mentions, stays. LC_ALL=C
    // sorts by bytes, so "x_R" comes before "x_e".
    EXPECT_EQ(Shell("find max -type f | LC_ALL=C sort"),
              "max/a/x_ROADS.dbf\nmax/a/x_ROADS.shp\nmax/a/x_extra.txt\nmax/old_ax/part/x_other.txt\n");
    EXPECT_THAT(Shell("ogrinfo -al temp_ed1/block/roads.shp"), HasSubstr("one"));
    EXPECT_TRUE(MadeMaps().empty());
}

TEST_F(Jobs, AnEmptyFolderIsDownloadedOnce) {
    const std::string road = Read("src_ed1/a/BLOCK.MP");
    HttpServer server([&](const HttpRequest& request) {
        return request.target == "/land/BLOCK.MP" ? HttpReply{road} : HttpReply{"none", 404};
    });
    Write("version.ini", series + "urlSource=" + server.Url("/land/") + "\n");
    // The folder new doesn't exist yet, so the source has to come from the server. The same six
    // characters are replaced again below with a file that the server has.
    Write("block.creator", std::string(job).replace(job.find("src1=A"), 6, "src1=new\nsri1=odd.mp"));
    EXPECT_THAT(Job("block.creator"), HasSubstr("404"));
    EXPECT_TRUE(MadeMaps().empty());
    Write("block.creator", std::string(job).replace(job.find("src1=A"), 6, "src1=new\nsri1=BLOCK.MP"));
    for (int run = 0; run < 2; run++) ASSERT_EQ(Job("block.creator"), "");
    // One request for odd.mp and one for BLOCK.MP; the second run finds the folder filled and asks
    // for nothing.
    EXPECT_EQ(server.Requests().size(), 2u);
    OpenNewest();
    EXPECT_NEAR(Metres({100, 0}, {1900, 0}), 8000, 50);
}

// Whatever it stops, the earlier map stays whole and there is no other.
TEST_F(Jobs, AFullDiskOrAKilledRunLeavesNoMap) {
    ASSERT_EQ(Job("block.creator"), "");
    // Checks the number of files and the checksum of the one that is left. A failed ASSERT leaves
    // just this lambda.
    const auto onlyTheFirst = [&] {
        const FileNames maps = FilesLike(In("output_ed1"), "*");
        ASSERT_EQ(maps.size(), 1u);
        EXPECT_TRUE(HasChecksum(maps[0]));
    };
    const auto size = file_size(PathOf(MadeMaps()[0]));
    // The limits hit the writing at its very end, in the middle, early on and almost at once. The
    // last one is cast because all values of the list need one type.
    for (const auto bytes : {size - 2, size / 2, size / 10, decltype(size){10}}) {
        // The limit lasts to the end of the loop's body, so the check below still runs under it.
        const FullDisk full(bytes);
        EXPECT_NE(Job("block.creator"), "") << bytes;
        onlyTheFirst();
    }
    // The number of maps isn't checked here, but whatever is in the output folder must be whole.
    KillWriterAtRandom(
        12, [&] { Job("block.creator"); },
        [&] {
            for (const TStringNomFitx& map : FilesLike(In("output_ed1"), "*"))
                EXPECT_TRUE(HasChecksum(map)) << map;
        });
    ASSERT_EQ(Job("block.creator"), "");
    // The successful run has also cleared away what the killed ones left behind.
    EXPECT_EQ(Shell("ls temp_ed1/block/unfinished"), "");
}

TEST_F(Jobs, BansOfALinkTableHoldWhenTheyProhibitATurnOfTwoRoads) {
    // Works on a copy of the configuration. In sed "&" stands for the matched text, so steps
    // becomes the first entry of mapList. The restriction then names the table of bans with its
    // columns and, after "#", the linked table with its own.
    ASSERT_EQ(Shell("cp -r " BUILD_DATA
                    "/mapfactory own && sed -i 's/^mapList=/&steps,/; s/^roadRestrictionsMap=.*/"
                    "roadRestrictionsMap=bans|CODE|TURN|X#steps|TURN|KIND|ROAD/' own/Formats/SHP/map.cfg"),
              "");
    std::string roads = "WKT,ID,NAME,LAYER,SPEED\n";
    const std::pair<int, int> ends[] = {{1, 2}, {2, 3}, {3, 4}, {4, 1}, {5, 2}};
    // The roads get the ids 1 to 5 in the order of the list, which the tables below refer to.
    for (int id = 1; const auto& [from, to] : ends) {
        const TPuntoCoord a = At(corners[from]), b = At(corners[to]);
        roads += DString()
                     .Dsprintf("\"LINESTRING (%.7f %.7f,%.7f %.7f)\",%d,Street,2,50\n", a.Lon(), a.Lat(),
                               b.Lon(), b.Lat(), id++)
                     .c_str();
    }
    Write("roads.csv", roads);
    // 7: from road 1 into road 5. 8 goes on from road 5 over 1 into 4. 9 is another rule for 5 into 1.
    Write("steps.csv", "TURN,KIND,ROAD\n7,2,5\n7,1,1\n8,1,5\n8,2,1\n8,3,4\n9,1,5\n9,2,1\n");
    // Codes tell the kind of rule: 7 and 8 are bans, 9 is not. If 9 were taken for a ban, or 8
    // were cut down to its first two roads, the way back below would be 8000 m and not 1800 m.
    Write("bans.csv", "CODE,TURN,X\n2103,7,0\n2103,8,0\n2101,9,0\n");
    Write("land.csv", "WKT,ID,PARENT,NAME,LAYER\n\"POLYGON ((9 47,9 48,10 48,9 47))\",1,0,Land,7168\n");
    // A header without rows gives the layers that the configuration wants but this test doesn't
    // need.
    Write("none.csv", "WKT,NAME,LAYER\n");
    // Each item is target:source, and without a colon both are the same, so countries and towns
    // are both made from land.csv. The first failure ends the loop, and its output makes the
    // assertion fail.
    ASSERT_EQ(Shell("mkdir own/src && for n in roads steps bans countries:land towns:land settlements:none "
                    "places:none "
                    "areas:none lines:none; do ogr2ogr -oo KEEP_GEOM_COLUMNS=NO -oo AUTODETECT_TYPE=YES "
                    "own/src/${n%:*}.shp ${n#*:}.csv || exit; done"),
              "");
    Write("version.ini", series + "config_path=own\nmaps_path=own\n");
    Write("linked.creator", "cfgPath=SHP\nsrc1=src\n" + job);
    ASSERT_EQ(Job("linked.creator"), "");
    OpenNewest();
    EXPECT_NEAR(Metres({100, 0}, {1900, 0}), 8000, 50);
    EXPECT_NEAR(Metres({1900, 0}, {100, 0}), 1800, 20);

    // With the bare name of the table, its columns aren't given any more and the job expects
    // FROM_ID in it.
    Shell("sed -i 's/^roadRestrictionsMap=.*/roadRestrictionsMap=bans/' own/Formats/SHP/map.cfg");
    EXPECT_THAT(Job("linked.creator"), HasSubstr("bans.dbf lacks the column FROM_ID"));
}

//       4 --- 6    the road through 2 has a divider
//       |     |
// 1 --- 2 --- 3
TEST_F(Jobs, NobodyTurnsAcrossTheDividerOfANavteqRoad) {
    std::string roads = "<osm version='0.6'>";
    const std::pair<int, Spot> places[] = {
        {1, {0, 0}}, {2, {1000, 0}}, {3, {2000, 0}}, {4, {1000, 1000}}, {6, {2000, 1000}}};
    for (const auto& [node, spot] : places) {
        const TPuntoCoord at = At(spot);
        roads += DString()
                     .Dsprintf("<node id='%d' version='1' lon='%.7f' lat='%.7f'/>", node, at.Lon(), at.Lat())
                     .c_str();
    }
    // The two digits are the way's id, its two nodes and its name: "24" leads from 2 to 4. The
    // list is in ascending order, as the converter requires.
    for (const char* way : {"12", "23", "24", "46", "63"})
        roads +=
            DString()
                .Dsprintf(
                    "<way id='%s' version='1'><nd ref='%c'/><nd ref='%c'/><tag k='highway' v='secondary'/>"
                    "<tag k='name' v='%s'/></way>",
                    way, way[0], way[1], way)
                .c_str();
    Write("roads.osm", roads + "</osm>");
    ASSERT_EQ(Shell(CONVERTER " roads.osm . --formats navteq"),
              "Wrote the sources of a map (pieces of road: 5, towns: 1): navteq\n");
    // The divider can't come from the extract, so it is entered into the converted tables of both
    // parts afterwards, for the two halves of the through road.
    Shell(
        "for n in 1 2; do ogrinfo navteq/sources/map/$n/Streets.shp -dialect SQLite -sql \"UPDATE Streets "
        "SET "
        "DIVIDER='A' WHERE ST_NAME IN ('12', '23')\"; done");
    const std::string job = Read("navteq/map.nq_creator");
    for (const bool onTheLeft : {false, true}) {
        // Starts from the text that was read before the loop, so the option isn't carried over.
        Write("navteq/map.nq_creator", job + (onTheLeft ? "left_driving=1\n" : ""));
        ASSERT_EQ(Job("navteq/map.nq_creator"), "");
        OpenNewest("navteq");
        // A left turn, which crosses the divider when driving on the right: 900 + 1000 + 1000 +
        // 1000 + 100 = 4000 m by way of 3, 6 and 4. Driving on the left it is free, with 900 + 900
        // = 1800 m.
        EXPECT_NEAR(Metres({100, 0}, {1000, 900}), onTheLeft ? 1800 : 4000, 50);
        // A right turn, so the roles change: 100 + 900 = 1000 m, or 900 + 1000 + 1000 + 1900 =
        // 4800 m when driving on the left.
        EXPECT_NEAR(Metres({1000, 100}, {100, 0}), onTheLeft ? 4800 : 1000, 50);
        EXPECT_NEAR(Metres({1000, 100}, {1900, 0}), onTheLeft ? 1000 : 3000, 50);
    }
}

TEST_F(Jobs, TheReducedEditionSaysWhatItLacks) {
    // This replaces the whole version.ini, so the series has to be repeated.
    Write("version.ini", series + "LittleVersion=1#5,4613\n");
    ASSERT_EQ(Job("block.creator"), "");
    EXPECT_STREQ(MadeMaps()[0].nom_fitx_ext(),
                 "Blocked1_V17_Little_NoPOIIdx_NoTMC_NoLanes_NoHInfo_NoZipIndex_NoDuplicatedStreets_1.vmap");
}

TEST_F(Jobs, AGazetteerGivesThePlacesOfKnownKindsInTheZone) {
    Write("block.creator", "cfgPath=GeoNames/\nPOIMapFormat=GeoNames\nversion_mpvf=26\n" + job);
    // Schaan and Kuhgrat are to be kept. Far lies at 48.0, north of the frame's 47.14, and Odd is
    // inside but of an unknown kind. The empty line must do no harm.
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
    // The village and the peak are in different layers, so the sum shows that both came through
    // and the other two didn't.
    EXPECT_EQ(
        fast.GetCapas()->Busca(LAYER_Village)->num_entidades + fast.GetCapas()->Busca(5131)->num_entidades,
        2);
}

// Its columns have fixed widths; places are decametres of the extended Lambert II grid.
TEST_F(Jobs, AGazetteerOfFixedWidthGivesItsPlaces) {
    const std::string name = "Grid origin";
    // The frame is put before the job's own, as the place isn't where the other tests play.
    Write(
        "block.creator",
        "cfgPath=GeoNames/\nPOIMapFormat=BDNyme\nversion_mpvf=26\nlat1=46\nlon1=2\nlat2=48\nlon2=3\n" + job);
    // The digits end in 060000 and 220000, which in decametres are 600 km east and 2200 km north,
    // the origin of the grid. The name is padded to 70 characters because the kind is found by its
    // column. The second record breaks off within its name and must not upset the job.
    Write("src_ed1/a/places.txt", "00000001  123060000220000" + name + std::string(70 - name.size(), ' ') +
                                      "PPL                \n00000002  123060000220000short\n");
    ASSERT_EQ(Job("block.creator"), "");
    OpenNewest();
    TRectCoord found;
    TElementoGPS* first = nullptr;
    ASSERT_TRUE(map->vectorMap->Busca_Elemento_Capa(LAYER_Village, found, first, nullptr));
    // 52 grads are 52 * 0.9 = 46.8 degrees.
    EXPECT_LT(Distancia(found.Centro(), Place(2.3365, 46.8)), 100);  // Paris, 52 grads north
}

TEST_F(Jobs, EveryLayerOfAnMpCodeHasAStyle) {
    TCapasPolilineasMain styles;
    ASSERT_TRUE(styles.Lee(BUILD_DATA "/mapfactory/vlay/layers.vlay", error, nullptr));
    const auto layers = styles.ById();
    // Each block covers 0x7000 codes from its start. Codes that stand for no layer are passed
    // over, so a new code needs a style as soon as it is given a layer.
    for (const int first : {0, 0x100000, 0x300000})
        for (int code = first; code < first + 0x7000; code++)
            if (const int layer = MapMPLayers(code); layer != LAYER_Unknown) {
                EXPECT_TRUE(layers.contains(layer)) << layer;
            }
}

TEST_F(Jobs, WallsTakeTheHeightsOfTheirBuilding) {
    NewMap();
    TPolilineaCoords& outline = Road("", {{0, 0}, {10, 0}, {10, 10}, {0, 0}});
    // The comma keeps the order: Act_AttrLines() is called before attr_lines is used.
    outline.tipo = POLIL__POLIGONO, outline.Act_AttrLines().altura = 2, outline.attr_lines->altura_techo = 12;
    ASSERT_TRUE(Vectors().GravateComo(In("outlines.mpv"), error, nullptr, nullptr));
    // The outline is already saved, so the second file gets nothing but the wall.
    Vectors().features.lineas.Vacia();
    // The wall runs along the first side of the outline, but in the opposite direction.
    Road("brick.jpg", {{10, 0}, {0, 0}});
    ASSERT_TRUE(Vectors().GravateComo(In("walls.mpv"), error, nullptr, nullptr));
    Write("city.ta_creatorE", "src_dbf_1=outlines.mpv\nsrc_dfc_1=walls.mpv\n");
    ASSERT_EQ(Job("city.ta_creatorE"), "");
    // The job changes walls.mpv itself, so the same file is opened again.
    OpenMap(In("walls.mpv"));
    // One wall went in and two features come out: the wall, now with the building's 12 as
    // altura_techo, and another with 12 as its altura.
    ASSERT_EQ(Vectors().Numero(), 2);
    EXPECT_STREQ(Vectors().features[0].nombre, "brick.jpg||(0,0)|(1,0)|(1,1)|(0,1)");
    EXPECT_EQ(Vectors().features[0].attr_lines->altura_techo, 12);
    EXPECT_EQ(Vectors().features[1].attr_lines->altura, 12);
}

}  // namespace
