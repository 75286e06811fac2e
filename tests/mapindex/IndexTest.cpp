/*
 * Builds small folders of maps and tracks on disk, has a TIndiceMapas scan them, and checks what
 * it then lists, finds and warns about. The fixture makes three maps and points the global Config
 * at its own folders; a test adds or changes files around a call of Crea_Indice, which fills the
 * index. A second TIndiceMapas plays the next program start and reads what the first one saved.
 * Warnings reach the fixture through a global callback.
 */
#include "WithPlugIns.h"
#include "base/TMonitorProc.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/ElementFactory.h"
#include "files/Warning_VarnoGPS.h"
#include "mapindex/import/MapImport.h"
#include "mapindex/index/TIndiceMapas.h"

using testing::ElementsAre;

// A coarse map, a fine one inside it, and a web map.
class Index : public WithPlugIns {
protected:
    // The link maps/town/loop leads back to maps, so a scan that followed it blindly would go
    // round or list maps twice. GeoTIFF corners are west, north, east, south: "0 44 4 40" spans
    // longitudes 0 to 4 and latitudes 40 to 44.
    Index() {
        Run("mkdir -p maps/town tracks && ln -s .. maps/town/loop && cp " BUILD_DATA
            "/maps/OpenStreetMap.vosm maps/web.vosm");
        MakeGeoTiff("maps/coarse.tif", "0 44 4 40");
        MakeGeoTiff("maps/town/fine.tif", "2 41.1 2.1 41");
        auto& folders = Config->Directorios;
        for (TConfigDirs* kind : {&folders.Maps2, &folders.Vuelos, &folders.Balizas, &folders.Rutas})
            kind->Vacia();
        folders.Maps2.Anyade(DString(In("maps")));
        folders.Vuelos.Anyade(DString(In("tracks")));
        ElementFactory = TDatos_VarnoGPS::CreaElementoGPS;
        CallbackWarningsVarnoGPS.Func = [this](int code, const char* text, int) {
            warnings.push_back(code), lastWarning = text;
        };
    }
    // The callback holds this. Members are destroyed after this body, warnings before index, so a
    // later call would write into a dead vector.
    ~Index() override {
        CallbackWarningsVarnoGPS.Func = nullptr;
        ElementFactory = nullptr;
    }

    static std::vector<std::string> Names(TIndiceMapas& index) {
        VectorP<TElementoGPS> children(10, 10, false);
        index.ObtenHijos_Adv(children, nullptr);
        std::vector<std::string> names;
        for (TElementoGPS& child : children) names.push_back(child.nombre.nom_fitx_ext().c_str());
        return names;
    }

    static std::string Best(TIndiceMapas& index, const TPuntoCoord& at, int mode = BEST_Finest,
                            float target = 0) {
        const int best = index.Busca_Mejor_Mapa_En(at, true, target, mode, 0);
        return best < 0 ? "" : index.Map(best).nombre.nom_fitx_ext().c_str();
    }

    TIndiceMapas index{nullptr};
    std::vector<int> warnings;
    std::string lastWarning;
};

TEST_F(Index, FindsTheBestMapAlsoAfterARestartWithoutTheFiles) {
    Write(
        "tracks/walk.gpx",
        "<gpx><trk><name>Sunday round</name><trkseg><trkpt lat='41' lon='2'/><trkpt lat='41.01' lon='2.01'/>"
        "</trkseg></trk></gpx>");
    Write("tracks/both.gpx",
          "<gpx><wpt lat='42' lon='2'><name>x</name></wpt><rte><rtept lat='41' lon='2'/><rtept lat='42' "
          "lon='2'/></rte></gpx>");
    // The B records run from 41°00.000' N 2°00.000' E to 41°00.600' N 2°00.600' E. As 0.6 minutes
    // are 0.01 degrees, this is the line of walk.gpx.
    Write("tracks/flight.igc",  // its header doesn't tell where it was
          "AXXX\r\nHFDTE010623\r\nB1200004100000N00200000EA0010000100\r\nB1201004100600N00200600EA0010000100"
          "\r\n");
    index.Crea_Indice(nullptr, false);
    // With the files gone and the next scan put off by the interval, the second index can know its
    // contents only from what the first one saved.
    Run("rm -r maps tracks");
    Config->Mapa.Scan_forMaps_Interval = TDifTemps(3600);
    TIndiceMapas restarted(nullptr);
    restarted.Crea_Indice(nullptr, false);

    for (TIndiceMapas* each : {&index, &restarted}) {
        ASSERT_THAT(Names(*each), ElementsAre("coarse.tif", "fine.tif", "web.vosm"));
        ExpectExtent(*each->BuscaChartNom(In("maps/coarse.tif")), {0, 40, 4, 44}, 0.04);
        EXPECT_EQ(Best(*each, At(2.05, 41.05)), "fine.tif");
        // From a target of 0 the next finer map is coarse.tif, not the finest one. Below, the
        // target is fine.tif's own scale, so an equal scale must not count as coarser.
        EXPECT_EQ(Best(*each, At(2.05, 41.05), BEST_NextFiner), "coarse.tif");
        const float finest = each->BuscaChartNom(In("maps/town/fine.tif"))->Escala_pixM();
        EXPECT_EQ(Best(*each, At(2.05, 41.05), BEST_NextCoarser, finest), "coarse.tif");
        EXPECT_EQ(Best(*each, At(1, 43)), "coarse.tif");
        EXPECT_EQ(Best(*each, At(20, 43)), "web.vosm");
        for (const char* track : {"Walk", "Flight", "sunday"})
            EXPECT_EQ(each->Busca_Lista_Objetos_EnK(At(2.005, 41.005), track, 100).size(), 1u) << track;
        EXPECT_TRUE(each->Busca_Lista_Objetos_EnK(At(3, 41), nullptr, 100).empty());
        EXPECT_EQ(each->WhatItHolds(), "maps: 3, tracks: 2, routes: 1, waypoint files: 1");
    }
    index.Ignorar_Mapa_en_MovingMap(In("maps/town/fine.tif"));
    EXPECT_EQ(Best(index, At(2.05, 41.05)), "coarse.tif");
    Config->Mapa.AutoLoad_RemoteMaps = false;
    EXPECT_EQ(Best(index, At(20, 43)), "");
    EXPECT_TRUE(warnings.empty());
}

TEST_F(Index, AScanNoticesChangesKeepsLinksAndDropsNothingWhenCancelled) {
    index.Crea_Indice(nullptr, false);
    TMapa open;
    index.BuscaChartNom(In("maps/coarse.tif"))->loaded = &open;
    MakeGeoTiff("maps/coarse.tif", "10 44 14 40");
    // The later time makes the replaced file differ from its stored entry even if both were
    // written within one clock tick.
    Run("touch -d '+2 minutes' maps/coarse.tif && rm maps/town/fine.tif");

    TMonitorProc cancelled;
    cancelled.Cancelar();
    EXPECT_FALSE(index.Crea_Indice(&cancelled, true));
    // fine.tif is already deleted, but a scan that was broken off can't tell a missing file from
    // one it hasn't reached.
    EXPECT_EQ(index.MapCount(), 3);

    EXPECT_TRUE(index.Crea_Indice(nullptr, true));
    EXPECT_THAT(Names(index), ElementsAre("coarse.tif", "web.vosm"));
    EXPECT_EQ(Best(index, At(11, 43)), "coarse.tif");
    EXPECT_TRUE(index.BuscaChartNom(In("maps/coarse.tif"))->IsLoadChecked());

    Run("cp maps/coarse.tif maps/coarse_2.tif && touch -d '+1 hour' maps/coarse_2.tif");
    EXPECT_TRUE(index.Crea_Indice(nullptr, true));
    EXPECT_EQ(Best(index, At(11, 43)), "coarse_2.tif") << "the newer edition";
}

TEST_F(Index, SeveralWordsAreFoundInAnyOrderInNamesTitlesAndFolders) {
    const auto track = [](const std::string& name) {
        return "<gpx><trk><name>" + name + "</name><trkseg><trkpt lat='41' lon='2'/></trkseg></trk></gpx>";
    };
    Run("mkdir -p tracks/Teruel tracks/2021");
    Write("tracks/2021-06-12_teruel.gpx", track("Albarracín"));
    Write("tracks/Teruel/2021-06-13.gpx", track(""));
    Write("tracks/2021/a.gpx", track("Sierra de Teruel 2021-06"));
    Write("tracks/2022-06-12_teruel.gpx", track(""));
    Write("tracks/Ho\u0308hle.gpx", track(""));  // as macOS writes it
    index.Crea_Indice(nullptr, false);
    const auto found = [&](const char* typed) {
        std::string names;
        for (const TItemElemRectRet& item : index.Busca_Lista_Objetos_En({}, typed, -1))
            names += (item.asTyped ? "" : "~") + std::string(item.file.nom_fitx_ext().c_str()) + " ";
        return names;
    };
    // The first file has the words apart, a.gpx has them in reverse in its title, and the last
    // takes "teruel" from its folder. 2022-06-12_teruel.gpx lacks "2021-06". The order of the
    // results is checked too.
    EXPECT_EQ(found("2021-06 teruel"), "~2021-06-12_teruel.gpx ~a.gpx ~2021-06-13.gpx ");
    // Now the words match the title "Sierra de Teruel 2021-06" as typed, so a.gpx loses its mark;
    // the outer blanks don't matter.
    EXPECT_EQ(found(" teruel 2021-06 "), "~2021-06-12_teruel.gpx a.gpx ~2021-06-13.gpx ");
    EXPECT_EQ(found("ALBARRACIN"), "2021-06-12_teruel.gpx ");
    for (const char* typed : {"höhle", "HOHLE", "Ho\u0308hle"})
        EXPECT_EQ(found(typed), "Ho\u0308hle.gpx ") << typed;
    EXPECT_EQ(found("tracks"), "");
    EXPECT_EQ(found("teruel madrid"), "");
}

TEST_F(Index, NoticesFilesThatComeAndGoBetweenSearches) {
    Run("mkdir -p tracks/old tracks/empty");
    Write("tracks/old/a.gpx", "<gpx><wpt lat='41' lon='2'/></gpx>");
    // Looks for changes first, then lists everything: without text or position and with a radius
    // of -1 nothing is filtered out, maps included.
    const auto found = [&](TIndiceMapas& where) {
        where.NoticeNewFiles();
        std::set<std::string> names;
        for (const TItemElemRectRet& item : where.Busca_Lista_Objetos_En({}, nullptr, -1))
            names.insert(item.file.nom_fitx_ext().c_str());
        return names;
    };
    index.Crea_Indice(nullptr, false);
    const std::set<std::string> before = found(index);
    const int maps = index.MapCount();
    EXPECT_TRUE(before.contains("a.gpx"));

    Run("mkdir tracks/new && cp tracks/old/a.gpx tracks/empty/b.gpx && cp tracks/old/a.gpx tracks/new/c.gpx "
        "&& "
        "cp maps/coarse.tif maps/town/other.tif && rm tracks/old/a.gpx");
    std::set<std::string> after = before;
    after.erase("a.gpx");
    after.insert({"b.gpx", "c.gpx", "other.tif"});
    EXPECT_EQ(found(index), after);
    EXPECT_EQ(index.MapCount(), maps + 1);

    Write("tracks/empty/b.gpx",
          "<gpx><trk><name>Renamed</name><trkseg><trkpt lat='41' lon='2'/></trkseg></trk></gpx>");
    // Rewriting a file in place leaves its folder's modification time alone. Creating and removing
    // c changes that time without leaving a file behind, and b.gpx gets a later time of its own.
    Run("touch -d '+5 seconds' tracks/empty/b.gpx && touch tracks/empty/c && rm tracks/empty/c");
    found(index);
    EXPECT_EQ(index.Busca_Lista_Objetos_En({}, "renamed", -1).size(), 1u);

    // The next start doesn't scan.
    Config->Mapa.Scan_forMaps_Interval = TDifTemps(3600);
    Config->Mapa.Scan_forMaps_NextTime = false;
    TIndiceMapas restarted(nullptr);
    restarted.Crea_Indice(nullptr, false);
    // Setting the folder's time back must not lose c.gpx, and d.gpx has to turn up although this
    // start didn't scan.
    Run("touch -d '-1 hour' tracks/new && cp tracks/empty/b.gpx tracks/old/d.gpx");
    after.insert("d.gpx");
    EXPECT_EQ(found(restarted), after);
}

TEST_F(Index, AnElevationModelIsFoundByItsNameFromAnywhere) {
    Run("truncate -s 2884802 maps/N49E011.hgt");  // 1201 x 1201 heights
    index.Crea_Indice(nullptr, false);
    const auto found = [&](float radius) {
        return index.Busca_Lista_Objetos_En(At(2, 41), "n49", radius).size();
    };
    // A radius of -1 lifts the distance limit; with 1000 the tile at 49 N 11 E is too far from 41
    // N 2 E.
    EXPECT_EQ(found(-1), 1u);
    EXPECT_EQ(found(1000), 0u);
}

TEST_F(Index, AnImageHasOneEntryByItsWholePath) {
    Run("for d in maps maps/town; do gdal_translate -of PNG -co WORLDFILE=YES maps/coarse.tif $d/map.png; "
        "done");
    index.Crea_Indice(nullptr, false);
    // Importing makes an .IMP that takes the image's place in the list. The two map.png differ
    // only in their folder, so entries compared by bare name would merge into one.
    for (const char* image : {"maps/map.png", "maps/town/map.png", "maps/coarse.tif"})
        ASSERT_TRUE(Importa_Mapa_Raster(In(image), {}, 0, error)) << error.c_str();
    for (int scan = 0; scan < 2; scan++) {
        index.Crea_Indice(nullptr, true);
        EXPECT_THAT(Names(index), ElementsAre("coarse.IMP", "fine.tif", "map.IMP", "map.IMP", "web.vosm"));
    }
    Run("cp maps/coarse.IMP maps/better.IMP");  // it was calibrated anew
    // better.IMP describes the same image as coarse.IMP, so it replaces that entry instead of
    // joining it.
    index.Anyade_Chart_Lista_Marcos(In("maps/better.IMP"), false);
    EXPECT_THAT(Names(index), ElementsAre("better.IMP", "fine.tif", "map.IMP", "map.IMP", "web.vosm"));
}

TEST_F(Index, ADamagedImageMakesNoMap) {
    // The damaged images get a usable world file, so only their cut-off data can make the import
    // fail; whole.jpg shows that an intact image passes with it.
    Run("gdal_translate -of JPEG -co WORLDFILE=YES maps/coarse.tif maps/whole.jpg && "
        "cp maps/whole.wld maps/cut.wld && head -c 250 maps/whole.jpg > maps/cut.jpg && "
        "cp maps/whole.wld maps/half.wld && head -c 200 maps/coarse.tif > maps/half.tif");
    EXPECT_TRUE(Importa_Mapa_Raster(In("maps/whole.jpg"), {}, 0, error)) << error.c_str();
    for (const char* damaged : {"cut", "half"}) {
        const std::string image = std::string("maps/") + damaged + (*damaged == 'c' ? ".jpg" : ".tif");
        EXPECT_FALSE(Importa_Mapa_Raster(In(image), {}, 0, error)) << image;
        EXPECT_TRUE(error.strlen());
        EXPECT_FALSE(std::filesystem::exists(In(std::string("maps/") + damaged + ".IMP").c_str()));
    }
}

TEST_F(Index, DamagedMapsGiveOneWarning) {
    for (const char* name : {"maps/a.tif", "maps/b.imp", "maps/c.mpv"}) Write(name, "damaged");
    index.Crea_Indice(nullptr, false);
    EXPECT_EQ(index.MapCount(), 3);
    EXPECT_THAT(warnings, ElementsAre(24003));
    for (const char* line : {"\na.tif", "\nb.imp", "\nc.mpv"})
        EXPECT_THAT(lastWarning, testing::HasSubstr(line));
    EXPECT_THAT(lastWarning, testing::Not(testing::HasSubstr("/maps/")));
}

TEST_F(Index, ACutFileIsRebuilt) {
    index.Crea_Indice(nullptr, false);
    const std::string whole = Run("cat indexmap.dat");
    for (size_t size = 0; size < whole.size(); size += 7) {
        // Passes over cuts of at most 12 bytes that keep the length's remainder modulo 4. Of 992
        // bytes, 980 is skipped, as 980 + 12 reaches 992 and both divide by 4, while 987 is tested
        // because its remainder is 3.
        if (size % 4 == whole.size() % 4 && size + 12 >= whole.size()) continue;  // as earlier versions end
        IndexContents contents;
        Write("indexmap.dat", whole.substr(0, size));
        EXPECT_NE(Abre_Fichero_Indice(In("indexmap.dat"), contents, error), IndexFileState::Read) << size;
    }
    TIndiceMapas restarted(nullptr);
    restarted.Crea_Indice(nullptr, false);
    EXPECT_EQ(restarted.MapCount(), 3);
    // The loop leaves a cut file behind, so this start has to build the index anew. It gives the
    // only warning; the direct calls of Abre_Fichero_Indice raise none.
    EXPECT_THAT(warnings, ElementsAre(24001));
}
