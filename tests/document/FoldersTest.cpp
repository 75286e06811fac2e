#include <sys/stat.h>

#include <thread>

#include "WithDocument.h"
#include "document/folders/TManagerFilesMain.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "tracks/fields/FieldTexts.h"

namespace fs = std::filesystem;

class Folders : public WithDocument {
protected:
    const Path tracks = docs / "VarnoGPS/tracks";

    TManagerFiles& Shown() {
        return Child(*document->Collection(OBJ_Devices)->ElemN(0), 1);
    }  // after the map index
    static TManagerFiles& Child(TElementoGPS& parent, size_t i) {
        return dynamic_cast<TManagerFiles&>(*Children(parent).at(i));
    }
    bool ComesToShow(TElementoGPS& folder, const std::string& names) {
        for (int tries = 0; tries < 2000 && Names(folder) != names; tries++)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        return Names(folder) == names;
    }
};

TEST_F(Folders, LargeOnesAreGroupedByDate) {
    for (const char* name : {"2014-01-01.plt", "walk.plt"}) PutFile(tracks / name, "");
    for (int day = 1; day <= 8; day++) PutFile(tracks / ("2015-06-0" + std::to_string(day) + ".plt"), "");
    EXPECT_EQ(Children(Shown()).size(), 10u);
    for (const char* name : {"2015-07-01.plt", "2015-07-02.plt", "2015-07-03.plt", "Hill.plt"})
        PutFile(tracks / name, "");
    document->ClearManagerFiles();
    EXPECT_EQ(Names(Shown()), "2015|2014|Hill.plt|walk.plt");
    TManagerFiles& year = Child(Shown(), 0);
    EXPECT_EQ(Names(year), "2015-07|2015-06");
    VectorP<TElementoGPS> flat(10, 10, false);
    EXPECT_EQ(Shown().ObtenHijos_MF(flat, false, nullptr), 14);
    Shown().DirModificat();
    EXPECT_EQ(&Child(Shown(), 0), &year);
}

TEST_F(Folders, AnEntryShowsItsSummaryAndItsTickOpensIt) {
    Save(NewTrack("x"), tracks / "a.trk");
    PutFile(tracks / "b.trk", "\1damaged");
    TManagerFiles& entry = Child(Shown(), 0);
    TValCampo distance, climb;
    EXPECT_TRUE(entry.Retorna_Val_Campo_Global1(CAMPO_TrackDistanceWithClimbs, distance, true, false));
    EXPECT_TRUE(entry.Retorna_Val_Campo_Global1(CAMPO_TrackTotalClimb, climb, true, false));
    EXPECT_NEAR(distance.valor, 445, 2);
    EXPECT_NEAR(climb.valor, 20, 5);
    DString text;
    EXPECT_TRUE(entry.Retorna_Descripcion_Listas(text));
    EXPECT_FALSE(Child(Shown(), 1).Retorna_Descripcion_Listas(text));

    entry.Modifica_Visible(true);
    EXPECT_EQ(document->Tracks().Numero(), 1);
    document->ClearManagerFiles();
    EXPECT_FALSE(document->Verifica_Objeto(&entry));
    EXPECT_TRUE(Child(Shown(), 0).IsLoadChecked() && document->Verifica_Objeto(&entry));
    entry.Modifica_Visible(false);
    EXPECT_FALSE(document->Tracks().Numero() || entry.IsLoadChecked());
    document->Abre_Archivo_pr(OBJ_Track, entry.nombre, nullptr, error, nullptr);
    EXPECT_TRUE(entry.IsLoadChecked());
}

TEST_F(Folders, FiltersListTracksOfACategoryAndThoseWithout) {
    for (const int difficulty : {-1, 3, 4}) {
        TVolGPS* track = NewTrack("x");
        *track->Category(CAMPO_CategoryDifficulty) = difficulty;
        Save(track, tracks / (std::to_string(difficulty) + (difficulty == 4 ? ".gpx" : ".trk")));
    }
    Save(NewTrack("x"), tracks / "plain.gpx");
    const auto listedWith = [&](int filter) {
        Config->Tracks.Filtro_Categoria_Dificultad = filter;
        document->ClearManagerFiles();
        return Names(Shown());
    };
    EXPECT_EQ(listedWith(-1), "-1.trk|3.trk|4.gpx|plain.gpx");
    EXPECT_EQ(listedWith(3), "-1.trk|3.trk|plain.gpx");
    EXPECT_EQ(listedWith(5), "-1.trk|plain.gpx");
    fs::rename(tracks / "4.gpx", tracks.parent_path() / "4.gpx");
    fs::copy_file(tracks / "plain.gpx", tracks / "4.gpx");
    EXPECT_EQ(listedWith(-1), "-1.trk|3.trk|4.gpx|plain.gpx");
    EXPECT_EQ(listedWith(5), "-1.trk|4.gpx|plain.gpx");  // though it changed while all were listed
    fs::rename(tracks.parent_path() / "4.gpx", tracks / "4.gpx");
    PutFile(tracks / "flight.igc",
            "AXXX001\r\nHFDTE010620\r\nB1200004100000N00300000EA0010000100\r\n"
            "B1200104100100N00300000EA0010000100\r\n");
    PutFile(tracks / "indoors.tcx",
            "<TrainingCenterDatabase><Activities><Activity Sport=\"Biking\"><Id>2020-06-01T12:00:00Z</Id>"
            "</Activity></Activities></TrainingCenterDatabase>");
    Config->Tracks.Filtro_Categoria_Actividad = kActivityFlying;
    EXPECT_EQ(listedWith(-1), "flight.igc");
    const auto ride = [](const char* end) {
        return std::string(R"(<gpx><trk><trkseg><trkpt lat="41" lon="2"><time>2020-06-01T12:00:00Z</time>)") +
               R"(</trkpt><trkpt lat="41.01" lon="2"><time>2020-06-01T)" + end +
               "</time></trkpt></trkseg></trk></gpx>";
    };
    PutFile(tracks / "drive.gpx", ride("12:01:00Z"));  // too fast for a walk
    PutFile(tracks / "walk.gpx", ride("12:20:00Z"));
    PutFile(tracks / "own.gpx", "<gpx><trk><type>walking</type>" + ride("12:01:00Z").substr(10));
    const std::string line = "<LineString><coordinates>2,41 2.01,41</coordinates></LineString></Placemark>";
    PutFile(tracks / "lines.kml",
            "<kml><Document><Placemark>" + line + "<Placemark>" + line + "</Document></kml>");
    PutFile(tracks / "indoors.gpx", "<gpx><trk><name>Treadmill</name></trk></gpx>");  // can't be opened
    TVolGPS* unset = NewTrack("x");
    *unset->Category(CAMPO_CategoryActivity) = -1;
    Save(unset, tracks / "unset.trk");
    Config->Tracks.Filtro_Categoria_Actividad = kActivityWalking;
    EXPECT_EQ(listedWith(-1), "lines.kml|own.gpx|walk.gpx");
    TElementoGPS* const lines = document->Abrir_Perfil_xml((tracks / "lines.kml").c_str(), error, nullptr);
    ASSERT_TRUE(lines && lines->Numero() == 2);
    EXPECT_EQ(static_cast<TVolGPS*>(lines->ElemN(0))->Category(CAMPO_CategoryActivity)->valor,
              kActivityWalking);
    lines->UnLoad();
    Config->Tracks.Filtro_Categoria_Actividad = -1;
    for (const char* name : {"flight.igc", "indoors.tcx", "drive.gpx", "walk.gpx", "own.gpx", "indoors.gpx",
                             "unset.trk", "lines.kml"})
        fs::remove(tracks / name);

    for (int day = 11; day <= 21; day++)
        fs::copy_file(tracks / "4.gpx", tracks / ("2015-06-" + std::to_string(day) + ".gpx"));
    const auto share = [&] {
        const auto [listed, all] = Shown().Filtered();
        return std::to_string(listed) + " of " + std::to_string(all);
    };
    EXPECT_EQ(listedWith(4), "2015|-1.trk|4.gpx|plain.gpx");
    EXPECT_EQ(share(), "14 of 15");
    EXPECT_EQ(listedWith(5), "-1.trk|plain.gpx");
    EXPECT_EQ(share(), "2 of 15");
    fs::create_directories(tracks / "2016/June/Alps");
    fs::copy_file(tracks / "4.gpx", tracks / "2016/June/Alps/a.gpx");
    listedWith(5);
    while (TManagerFiles* const folder = Shown().NotCounted()) folder->Scan(nullptr);
    EXPECT_EQ(share(), "2 of 16");
    listedWith(-1);
    EXPECT_EQ(share(), "0 of 0");
}

TEST_F(Folders, OnlyWhatHoldsTracksOrRoutesIsListed) {
    PutFile(tracks / "Alps, 2023/a.plt", "");
    PutFile(tracks / "notes.wpt", "");
    PutFile(tracks / "places.gpx", R"(<gpx><wpt lat="1" lon="1"/></gpx>)");
    PutFile(tracks / "plan.gpx", R"(<gpx><rte><rtept lat="1" lon="1"/></rte></gpx>)");
    Save(NewTrack("x"), tracks / "ride.gpx");
    fs::create_directories(tracks / "empty/empty");
    fs::create_directory_symlink(tracks, tracks / "Alps, 2023/circle");
    fs::create_symlink(tracks / "none", tracks / "dangling.trk");
    mkfifo((tracks / "pipe.trk").c_str(), 0600);
    EXPECT_EQ(Names(Shown()), "Alps, 2023|plan.gpx|ride.gpx");
    Config->Directorios.Rutas.Texto = docs.c_str(), Config->Directorios.Rutas.Init(true);
    document->ClearManagerFiles();
    EXPECT_EQ(Names(Shown()), "Alps, 2023|ride.gpx");  // it stands among the routes
    EXPECT_EQ(Names(Child(Shown(), 0)), "a.plt");
}

TEST_F(Folders, ChangesShowByThemselves) {
    fs::create_directories(tracks / "empty");
    TManagerFiles& shown = Shown();
    EXPECT_EQ(Names(shown), "");
    PutFile(tracks / "empty/a.plt", "");
    ASSERT_TRUE(ComesToShow(shown, "empty"));
    PutFile(tracks / "empty/b.plt", "");
    EXPECT_TRUE(ComesToShow(Child(shown, 0), "a.plt|b.plt"));
    fs::remove_all(tracks / "empty");
    EXPECT_TRUE(ComesToShow(shown, ""));
    EXPECT_GT(root.notices, 0);
}

TEST_F(Folders, ClearingWaitsForTheWorker) {
    for (int i = 0; i < 300; i++)
        PutFile(tracks / std::to_string(i % 3) / ("t" + std::to_string(i) + ".trk"), "x");
    TManagerFiles& shown = Shown();
    std::jthread worker([&](std::stop_token stop) {
        while (!stop.stop_requested()) {
            VectorP<TElementoGPS> flat(10, 10, false);
            shown.ObtenHijos_MF(flat, false, nullptr);
        }
    });
    for (int i = 0; i < 50; i++) {
        document->ClearManagerFiles();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    worker = {};
    VectorP<TElementoGPS> flat(10, 10, false);
    EXPECT_EQ(shown.ObtenHijos_MF(flat, false, nullptr), 300);
}
