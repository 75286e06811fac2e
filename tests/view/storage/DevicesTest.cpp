/*
 * Plugs imitation devices in as folders under volumes, lets the program scan for them, and checks
 * what it lists, copies, opens and closes. Scanned runs a scan and gives the unit found or null,
 * so plugging or removing a folder has no effect on the program until the next scan. Messages pile
 * up in one list during a test, which is why several tests clear it before counting. The later
 * tests do the same for disks of Garmin receivers, where tracks, routes and waypoints travel as
 * GPX files, and for a phone reached through a local server process.
 */
#include <fcntl.h>
#include <sys/stat.h>

#include <set>

#include "StorageElements/StatusReport.h"
#include "StorageElements/TStorageElementDruvel_VarnoGPS_PC.h"
#include "StorageElements/TStorageElementDruvel_byIP.h"
#include "devices/TListaProtocolos.h"
#include "document/folders/TManagerFiles.h"
#include "elements/TElementoGPSMultipleProps.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/archives/Zip.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/FileStamps.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "support/KillWriter.h"
#include "support/TestServer.h"
#include "view/commands/ReceiverCommands.h"
#include "view/storage/WithDevices.h"

namespace {

using Storage = WithDevices;
using std::filesystem::exists;
using testing::ElementsAre;
using testing::HasSubstr;

TEST_F(Storage, EachModelIsFoundWithItsFolders) {
    for (const Model& model :
         {kTolvane, kBrisko, Model{"Pelmira2", "Druvel/DRUVEL_PELMIRA2.EXE", "Druvel", "druveldata"},
          Model{"Lunaro", "Lunaro/DruvelLunaro.exe", "Lunaro", "mon_contenu"},
          Model{"Solbrin", "zelnav/zelnavdce.exe", "zelnav", "zelnav/DruvelData"},
          Model{"Mostel", "ResidentFlash/Druvel/x.exe", "DruvelData/AppData", "DruvelData"}}) {
        // Each model is removed again at the end of its pass, so the next one is scanned alone. A
        // repeated scan has to return the same pointer: a device that stays plugged in keeps its
        // object, and what refers to it stays valid.
        const Path root = Plug(model);
        const Unit* unit = Scanned();
        ASSERT_TRUE(unit) << model.product;
        EXPECT_EQ(unit->Layout().name, "Druvel_" + model.product);
        EXPECT_THAT(unit->Layout().data, ElementsAre(root / model.data / "Data"));
        EXPECT_EQ(Scanned(), unit);
        std::filesystem::remove_all(root);
        EXPECT_FALSE(Scanned());
    }
}

TEST_F(Storage, WhatADeviceSaysIsNotTrusted) {
    const Path root = Plug(kBrisko);
    // The data path climbs out of the device with two "..", so it must be dropped. The speed
    // camera folder is given as the whole DruvelData folder, which also contains the maps;
    // updating the cameras there must not clear it, or precious.gpx would go too.
    Put(root / "Druvel/gps.ini",
        "[Directorios]\nData=\\Flash\\..\\..\nSpeedCams=\\Flash\\DruvelData\n"
        "Maps2=\\Flash\\DruvelData\\Maps\n");
    EXPECT_THAT(Scanned()->Layout().data, testing::IsEmpty());
    Put(root / "DruvelData/precious.gpx", "x");
    Scanned()->Click_Command_Popup_Archivo_Update_Speedcams_Druvel();
    EXPECT_TRUE(exists(root / "DruvelData/precious.gpx"));
    // An identity file of 2 MiB is refused, and the unit with it, though it was listed a moment
    // before.
    Put(root / "Druvel/RegInfo.ini", std::string(2 << 20, 'x'));
    EXPECT_FALSE(Scanned());
}

TEST_F(Storage, ALoneCardIsListedOnlyForModelsThatUpdateFromIt) {
    PlugCard("Brisko");
    EXPECT_FALSE(Scanned());
    std::filesystem::remove_all(volumes / "CARD");
    // This scan lets the program notice that the first card has gone before another takes its
    // place.
    Scanned();
    const Path card = PlugCard("Pelmira2Plus");
    ASSERT_TRUE(Scanned());
    EXPECT_THAT(Scanned()->Layout().maps, ElementsAre(card / "DruvelData/Maps"));
    EXPECT_TRUE(exists(card / "update.xml"));
}

TEST_F(Storage, NewTrackLogsOfAChosenUnitArriveWhenItIsPluggedIn) {
    // The scan before plugging makes the unit a new arrival in the later one, which is what starts
    // the synchronisation.
    Scanned();
    const Path root = Plug(kBrisko), copies = Path(Config->GetDirVuelos()) / "Druvel_Brisko_1234";
    Put(root / "DruvelData/Data/Tracklog/tuesday.trk", "new");
    // A track log that the computer already holds is not fetched again, so the edited monday.trk
    // survives and only tuesday.trk is added: "edited" and "new" read together as "editednew".
    Put(copies / "monday.trk", "edited");
    Config->Com.TrackLog_SyncDevices = "Druvel_Brisko: 1234*x";
    EXPECT_THAT(Scanned()->syncStatus.c_str(), HasSubstr("Synchronised"));
    EXPECT_EQ(Text(copies / "monday.trk") + Text(copies / "tuesday.trk"), "editednew");
}

TEST_F(Storage, FilesLandInTheChosenMemoryAndWaypointsJoinTheDevicesFile) {
    const Path root = Plug(kBrisko), card = PlugCard("Brisko");
    std::filesystem::copy(SavedWaypoints("a.wpt").c_str(), root / "DruvelData/Data/Waypoints.wpt");
    Unit& unit = *Scanned();
    auto& track = Show<TVolGPS>(SavedTrack("what?.trk"));
    TVectorComandas menu;
    document->Rellena_Command_Popup_SendTo(OBJ_Track, menu, &track);
    // The menu entry carries the parameter that tells the command which device to send to, so it
    // is taken from the menu instead of being made up here.
    const DString number = menu[menu.Busca(CMD_SendToDevice)].param;
    // The card, 2, comes before the unit's own memory, 1. The check at the start of the second
    // pass thus also proves that the first copy went to the card alone. The question mark in the
    // track's name has become an underscore on the device.
    for (const int memory : {2, 1}) {
        Config->Directorios.selec_dir_multifolder = memory;
        EXPECT_FALSE(exists(root / "DruvelData/Data/what_.trk"));
        view->Ejecuta_Comanda_Obj(CMD_SendToDevice, &track, false, number);
        EXPECT_TRUE(exists((memory == 2 ? card : root) / "DruvelData/Data/what_.trk"));
    }
    EXPECT_THAT(messages, ElementsAre("It has been copied.", "It has been copied."));

    TBalizas own;
    AddWaypoint(own, "B", 3, 42), AddWaypoint(own, "D", 3, 43);
    TParamsInsertaHijo copy{.copia = true}, move;
    // Without copia the call would move the waypoint out of its own file, and that is refused; the
    // same waypoint is accepted as a copy below.
    EXPECT_FALSE(unit.Inserta_Hijo(own[0], move, error));
    const TStringNomFitx joined = (root / "DruvelData/Data/Waypoints.wpt").c_str();
    // The stamp has to be taken before the waypoints are added, as it is the state they are
    // compared with. The program's own writing must count as a change from elsewhere here.
    FileStamps::Remember(joined);
    EXPECT_TRUE(unit.Inserta_Hijo(own[0], copy, error) && unit.Inserta_Hijo(own[1], copy, error));
    EXPECT_TRUE(FileStamps::ChangedElsewhere(joined));  // where it is open, they are missing
    ASSERT_TRUE(own.Lee(joined, error, nullptr));
    EXPECT_EQ(own.Numero(), 4);

    std::filesystem::remove_all(root);
    Scanned();
    // The number still names the unit that was removed. The count of messages stays at 2, so
    // nothing claims to have been copied.
    view->Ejecuta_Comanda_Obj(CMD_SendToDevice, &track, false, number);  // to one that has gone
    EXPECT_EQ(messages.size(), 2u);
}

TEST_F(Storage, SelectedOnesGoAtOnceAndAMemberOfASetWithItsFile) {
    const Path data = Plug(kBrisko) / "DruvelData/Data";
    // The text starts in the middle of a tag name, so that the same points serve a route, as
    // "<rte" + "pt", and a track, as "<trk" + "pt".
    const std::string points = "pt lat='41' lon='2'/>", more = "pt lat='41.1' lon='2'/>";
    Put(docs / "photos/hut.jpg", "hut");
    Put(docs / "day.gpx",
        "<gpx version='1.1'><wpt lat='41' lon='2'><extensions><varnogps "
        "xmlns='urn:varnogps:entered'>a photos/hut.jpg,0\na huts.wpt,0</varnogps></extensions></wpt>"
        "<rte><name>plan</name><rte" +
            points + "<rte" + more + "</rte><trk><trkseg><trk" + points + "<trk" + more +
            "</trkseg></trk></gpx>");
    Unit& unit = *Scanned();
    auto& walk = Show<TVolGPS>(SavedTrack("walk.trk"));
    // The new waypoint exists only in the open document, not in huts.wpt on disk. Finding "New" in
    // the device's copy shows that the file was saved before it was copied, which is also what the
    // second message says.
    AddWaypoint(Show<TBalizas>(SavedWaypoints("huts.wpt")), "New", 2, 41);
    view->Abre_Archivo((docs / "day.gpx").c_str(), nullptr, nullptr, OPEN_MakeVisible);
    ASSERT_EQ(document->Tracks().Numero(), 2);
    // The two tracks are walk and the one from day.gpx. That one is part of a set with a route and
    // a waypoint, so its whole file goes, byte for byte, and the photo and the waypoint file named
    // in it go along, the photo in its subfolder.
    for (TVolGPS& track : document->Tracks()) document->selection.elems.Anyade(&track);
    TParamsInsertaHijo copy{.copia = true};
    EXPECT_TRUE(unit.Inserta_Hijo(document->selection, copy, error)) << error.c_str();
    EXPECT_EQ(Text(data / "day.gpx"), Text(docs / "day.gpx"));
    EXPECT_EQ(Text(data / "walk.trk"), Text(docs / "walk.trk"));
    EXPECT_EQ(Text(data / "photos/hut.jpg"), "hut");
    EXPECT_THAT(Text(data / "huts.wpt"), HasSubstr("New"));
    EXPECT_THAT(messages, ElementsAre(HasSubstr("photos/hut.jpg"), "The file has to be saved first.",
                                      "It has been copied."));

    auto& waypoints = Show<TBalizas>(SavedWaypoints("a.wpt"));
    // A track and a single waypoint cannot go together: the call fails as a whole and its error
    // speaks of the waypoints.
    for (TElementoGPS* e : {static_cast<TElementoGPS*>(&walk), static_cast<TElementoGPS*>(&waypoints[0])})
        document->selection.elems.Anyade(e);
    EXPECT_FALSE(unit.Inserta_Hijo(document->selection, copy, error));
    EXPECT_THAT(error.c_str(), HasSubstr("aypoints"));
    EXPECT_FALSE(Devices(*view).First<TStorageElementDruvel_VarnoGPS_PC>()->Aceptas_Drag(walk, true));
}

TEST_F(Storage, TheLastMessageOfARadioIsAField) {
    // The text is put straight into the settings used for job 0, so the field can be read without
    // a radio or a connection.
    LProtocolos->Of(LProtocolos->SettingsForJob(0)).MensajesRx = "N0CALL>APRS:>hello";
    TValCampo value;
    TParamsRetValCampo p;
    EXPECT_TRUE(document->Retorna_Val_Campo_Global2(CAMPO_FleetLastMessages, value, p));
    EXPECT_STREQ(value.texto, "N0CALL>APRS:>hello");
}

TEST_F(Storage, WhatWasOpenedFromADeviceClosesWithIt) {
    const TStringNomFitx track = SavedTrack("walk.trk");
    for (const bool unplugged : {true, false}) {
        const Path root = Plug(kBrisko);
        std::filesystem::copy(track.c_str(), root / "DruvelData/Data/walk.trk");
        // The second child of a unit holds its tracks, and the file copied above is expected as
        // the last of them. Loading it puts it into the document as if the user had opened it.
        TElementoGPS& tracks = *Children(*Scanned())[1];
        Children(tracks).back()->Load();
        EXPECT_EQ(document->Tracks().Numero(), 1);
        std::filesystem::remove_all(root);
        // Both ways begin with the folder already gone. In the first the running program learns of
        // it by a scan; in the second a fresh start must not bring back a track whose device is no
        // longer there. Both sides of the choice have to be void.
        unplugged ? void(Scanned()) : Start();  // the program, anew
        EXPECT_EQ(document->Tracks().Numero(), 0);
    }
}

TEST_F(Storage, KilledInMidCopyNoHalfFileHasAName) {
    const Path map = docs / "map", toDevice = volumes / "UNIT/map", home = raiz / "map";
    // The file is 20 MiB, large enough for a kill to land in the middle of a copy. The second
    // function accepts two outcomes for each target, no file under that name or one of full size,
    // and then deletes the copy so that an earlier round cannot vouch for a later one.
    Put(map, std::string(20 << 20, 'm'));
    std::filesystem::create_directories(volumes / "UNIT");
    KillWriterAtRandom(
        20,
        [&] {
            for (const Path& copy : {toDevice, home}) TFitxUtils::Copy_File(map.c_str(), copy.c_str());
        },
        [&] {
            for (const Path& copy : {toDevice, home}) {
                EXPECT_TRUE(!exists(copy) || file_size(copy) == file_size(map)) << copy;
                std::filesystem::remove(copy);
            }
        });
}

TEST_F(Storage, AChangedTrackOutlivesItsDevice) {
    const Path root = Plug(kBrisko);
    std::filesystem::copy(SavedTrack("walk.trk").c_str(), root / "DruvelData/Data/walk.trk");
    Children(*Children(*Scanned())[1]).back()->Load();
    TElementoGPS& track = *document->Tracks().ElemN(0);
    // The change is what makes the difference from an untouched track, which closes with its
    // device. This one stays open, is marked as new because its file can no longer be written, and
    // the scan raises no message about it.
    track.TeModifique();
    std::filesystem::remove_all(root);
    EXPECT_FALSE(Scanned());
    EXPECT_TRUE(document->Tracks().Numero() == 1 && track.bits.nuevo);  // so it asks for a name
    EXPECT_THAT(messages, testing::IsEmpty());
}

TEST_F(Storage, AGarminDiskGivesAndTakesTracks) {
    TStorageElement_GPS_Serial* const disk = PlugGarminDisk();
    ASSERT_TRUE(disk);
    auto& walk = Show<TVolGPS>(SavedTrack("walk.trk"));
    TParamsInsertaHijo copy{.copia = true};
    EXPECT_TRUE(disk->Inserta_Hijo(walk, copy, error)) << error.c_str();
    ASSERT_TRUE(remove(volumes / "GARMIN/GPX/walk.gpx"));
    view->Ejecuta_Comanda_Obj(CMD_SendTrackToGps, &walk);  // no port has been chosen
    EXPECT_TRUE(exists(volumes / "GARMIN/GPX/walk.gpx"));
    TElementoGPS& tracks = *Children(*disk)[0];
    // Files are not listed until the node has been expanded, so an empty result here does not mean
    // an empty disk.
    EXPECT_TRUE(Children(tracks).empty());
    tracks.bits.expandido = true;  // the user opens it
    const auto listed = Children(tracks);
    ASSERT_EQ(listed.size(), 1u);
    messages.clear();
    // A listed file that has not been opened cannot be passed on to the computer's entry; the user
    // is told to save it first.
    Devices(*view).First<TStorageElementDruvel_VarnoGPS_PC>()->Inserta_Hijo(*listed[0], copy, error);
    EXPECT_THAT(messages, ElementsAre(HasSubstr("Save it first")));
    // The call works as a switch: the first opens the file, the next closes it, and the third
    // opens it once more for the step below, where the disk is pulled out.
    listed[0]->Visible_Modificado();
    ASSERT_EQ(document->Tracks().Numero(), 2);
    EXPECT_TRUE(listed[0]->IsLoadChecked());
    EXPECT_FALSE(document->Tracks().ElemN(1)->Modificado());  // the disk has it
    listed[0]->Visible_Modificado();                          // the second click closes it
    EXPECT_EQ(document->Tracks().Numero(), 1);
    EXPECT_FALSE(listed[0]->IsLoadChecked());
    listed[0]->Visible_Modificado();
    // Unlike an untouched track from a unit, one from this disk stays open when the disk goes. It
    // was unmodified while the disk held it, and becomes new and modified once the open copy is
    // the only one.
    std::filesystem::remove_all(volumes / "GARMIN");
    Scanned();
    ASSERT_EQ(document->Tracks().Numero(), 2);
    TElementoGPS& left = *document->Tracks().ElemN(1);
    EXPECT_TRUE(left.bits.nuevo && left.Modificado());  // so it asks for a name
}

TEST_F(Storage, RunsReceivedAgainAreThoseThatWereKept) {
    ASSERT_TRUE(PlugGarminDisk());
    // Writes run<day>.gpx with one point a second from second 10 up to, but not including, end: by
    // default 30 points, the last at 08:00:39. Starting at 10 and ending at 60 or less keeps the
    // seconds at two digits. Day 0 has no times and another longitude, which makes it a plan.
    const auto run = [&](int day, int end = 40) {
        std::string points;
        for (int second = 10; second < end; second++) {
            points += "<trkpt lat='41.00" + std::to_string(second) + (day ? "' lon='2'>" : "' lon='3'>");
            if (day)
                points +=
                    "<time>2016-12-0" + std::to_string(day) + "T08:00:" + std::to_string(second) + "Z</time>";
            points += "</trkpt>";
        }
        Put(volumes / ("GARMIN/GPX/run" + std::to_string(day) + ".gpx"),
            "<gpx version='1.1'><trk><trkseg>" + points + "</trkseg></trk></gpx>");
    };
    TVecVuelos& tracks = document->Tracks();
    // Gives one letter for each open track, in the document's order: u if it has unsaved changes,
    // s if not. "su" is thus a stored track followed by one that was just received.
    const auto receive = [&] {
        view->Ejecuta_Comanda_ObjD(CMD_ReceiveTracksFromGps);
        std::string unsaved;
        for (TVolGPS& track : tracks) unsaved += track.Modificado() ? 'u' : 's';
        return unsaved;
    };
    run(2);
    EXPECT_EQ(receive(), "u");
    EXPECT_EQ(receive(), "u") << "it is still open";
    const TStringNomFitx name = (std::string(Config->GetDirVuelos()) + "long run.gpx").c_str();
    ASSERT_TRUE(tracks[0].GravateComo(name, error)) << error.c_str();
    tracks[0].TeGuarde();
    run(1);
    EXPECT_EQ(receive(), "su");
    EXPECT_EQ(view->GetObjetoSeleccionado(), &tracks[1]) << "the new one is shown, not the latest";
    // With nothing open, run 2 is recognised in the saved "long run.gpx" and opened from there,
    // hence s. Run 1 was never saved and arrives as unsaved again.
    tracks.Vacia();
    EXPECT_EQ(receive(), "su") << "the latest comes first";

    // The run on the disk now lasts until 08:00:59, while the kept one ends at 08:00:39. That
    // alone does not make it new, because the kept file was written long after the run and may
    // have been shortened on purpose.
    run(2, 60);
    EXPECT_EQ(receive(), "su") << "who received it then may have cut off its end";
    const timespec halfway[2] = {{1480665645, 0}, {1480665645, 0}};  // 2 December 2016, 8:00:45
    // Backdating the backups to 08:00:45 places them between the kept end, 08:00:39, and the new
    // one, 08:00:59. The track was then received while the run was still going on, so the longer
    // version is a new track, even though "long run.gpx" itself was saved later.
    for (const auto& copy : std::filesystem::directory_iterator(Config->Directorios.Backup_Tracks.c_str()))
        utimensat(AT_FDCWD, copy.path().c_str(), halfway, 0);
    EXPECT_EQ(receive(), "suu") << "it has gone on, though it was saved later";
    EXPECT_THAT(messages, ElementsAre(HasSubstr("long run.gpx has gone on")));
    run(2, 30);
    EXPECT_EQ(receive(), "suu") << "a part of what is kept, as after two were joined";

    for (const char* file : {"run1.gpx", "run2.gpx"}) std::filesystem::remove(volumes / "GARMIN/GPX" / file);
    tracks.Vacia();
    messages.clear();
    run(0);  // a plan, without times
    EXPECT_EQ(receive(), "u");
    EXPECT_EQ(receive(), "u");
    EXPECT_THAT(messages, ElementsAre(HasSubstr("no date"))) << "told when it was new";
    ASSERT_TRUE(tracks[0].GravateComo((std::string(Config->GetDirVuelos()) + "plan.trk").c_str(), error));
    tracks.Vacia();
    const std::filesystem::path folder = volumes / "GARMIN/GPX";
    // Two files with the same points must give one track, the saved plan, and not one for each
    // file.
    std::filesystem::copy_file(folder / "run0.gpx", folder / "copy.gpx");
    EXPECT_EQ(receive(), "s");
    std::filesystem::remove(folder / "copy.gpx");
    // One point fewer, 29 instead of 30, makes a different plan. A timed run that is a part of a
    // kept one was recognised above, but without times only the same points count as the same
    // plan.
    run(0, 39);
    EXPECT_EQ(receive(), "su") << "another plan";
}

TEST_F(Storage, AGarminDiskTakesAFileOfSeveralDays) {
    TStorageElement_GPS_Serial* const disk = PlugGarminDisk();
    ASSERT_TRUE(disk);
    Put(docs / "trip.gpx",
        "<gpx version='1.1'><wpt lat='41' lon='2'><name>Hut</name></wpt>"
        "<rte><name>Day 1</name><rtept lat='41' lon='2'/><rtept lat='42' lon='2'/></rte>"
        "<rte><name>Day 2</name><rtept lat='42' lon='2'/><rtept lat='43' lon='2'/></rte></gpx>");
    TManagerFiles listed(nullptr, nullptr);  // in a folder of the data tree
    listed.nombre = (docs / "trip.gpx").c_str(), listed.tipo_objeto = OBJ_Route;
    // The file is sent once as an open document and once as an entry of the data tree, which has
    // just a name and a type. Both have to deliver the waypoint and both days.
    for (TElementoGPS* trip : {view->Abre_Archivo(listed.nombre), static_cast<TElementoGPS*>(&listed)}) {
        ASSERT_TRUE(trip);
        TParamsInsertaHijo copy{.copia = true};
        EXPECT_TRUE(disk->Aceptas_Drag(*trip, true));
        EXPECT_TRUE(disk->Inserta_Hijo(*trip, copy, error)) << error.c_str();
        std::string sent;
        for (const auto& file : std::filesystem::directory_iterator(volumes / "GARMIN/GPX")) {
            // The texts are joined because it does not matter how many files the trip becomes.
            // Deleting each file keeps the second pass from finding what the first one left.
            sent += Text(file);
            remove(file);
        }
        for (const char* name : {"Hut", "Day 1", "Day 2"}) EXPECT_THAT(sent, HasSubstr(name));
    }

    TBalizas places;
    AddWaypoint(places, "Spring", 2, 41), AddWaypoint(places, "Bridge", 2, 42);
    messages.clear();
    // Sent one after another, each waypoint gets a file named after itself, so the second neither
    // replaces the first nor asks about it.
    for (TBaliza& place : places) {
        TParamsInsertaHijo copy{.copia = true};
        EXPECT_TRUE(disk->Inserta_Hijo(place, copy, error));
    }
    EXPECT_THAT(messages, testing::Each(HasSubstr("copied"))) << "each is there, with no question";
    for (const char* name : {"Spring.gpx", "Bridge.gpx"}) EXPECT_TRUE(exists(volumes / "GARMIN/GPX" / name));
}

TEST_F(Storage, WaypointsSentAgainReplaceThoseOnTheGarminDisk) {
    TStorageElement_GPS_Serial* const disk = PlugGarminDisk();
    ASSERT_TRUE(disk);
    const auto files = [&] {
        // A set sorts the names, as a directory is read in no fixed order and the lists below are
        // compared in order.
        std::set<std::string> names;
        for (const auto& file : std::filesystem::directory_iterator(volumes / "GARMIN/GPX"))
            names.insert(file.path().filename());
        return names;
    };
    answer = ANSWER_Yes;
    TBalizas& mine = Show<TBalizas>(SavedWaypoints("mine.wpt"));
    Show<TBalizas>(SavedWaypoints("huts.wpt"));
    view->SetObjetoSeleccionado(nullptr, -1, true);
    for (const int sending : {1, 2}) {
        messages.clear();
        view->Ejecuta_Comanda_ObjD(CMD_SendWaypointsToGps);
        // The first sending finds nothing to replace and asks nothing. The second asks once for
        // both files, not once for each.
        EXPECT_THAT(messages, testing::Contains(HasSubstr("Replace them?")).Times(sending - 1));
        EXPECT_THAT(files(), testing::ElementsAre("huts.gpx", "mine.gpx"));
    }

    // Single ones replace only a file that holds no others.
    TElementoGPSMultipleProps selection;
    for (TBaliza& waypoint : mine) selection.elems.Anyade(waypoint);
    // A selection is named after its first waypoint, so A.gpx holds C as well. Sending it again
    // replaces that file instead of adding another.
    for (int sending = 0; sending < 2; sending++) SendSelectedWaypointsToGps(*view, selection);
    EXPECT_THAT(files(), testing::ElementsAre("A.gpx", "huts.gpx", "mine.gpx"));
    // Waypoint A alone would also be called A.gpx, but that file holds C too and must not be lost,
    // so it goes to A-2.gpx. The second sending replaces A-2.gpx, which holds nothing else.
    for (int sending = 0; sending < 2; sending++) view->Ejecuta_Comanda_Obj(CMD_SendWaypointToGps, &mine[0]);
    EXPECT_THAT(files(), testing::ElementsAre("A-2.gpx", "A.gpx", "huts.gpx", "mine.gpx"));
    EXPECT_THAT(Text(volumes / "GARMIN/GPX/A.gpx"), HasSubstr("<name>C<"));
}

TEST_F(Storage, AGarminDiskThatAnswersAsTheGpsIsListedOnce) {
    TListStorageElements& devices = Devices(*view);
    TConfigPuerto& gps = Config->puertos[0];
    gps.puerto = PORT_USB, gps.protocolName = "Garmin";
    TStorageElement_GPS_Serial* const disk = PlugGarminDisk();
    ASSERT_TRUE(disk);
    // Connecting the GPS by its port has to return the disk's entry that is already listed, not
    // add a second one for the same receiver.
    EXPECT_EQ(devices.Click_Command_Comm_Connect_Serial_GPS(), disk);
    EXPECT_EQ(devices.Numero(), 2);  // with the computer

    // Now the order is reversed: the receiver is connected first and its volume is found by the
    // scan afterwards. The two must still end up as one entry, and that entry goes when the volume
    // does.
    devices.Click_Command_Popup_Archivo_DisconectDevice(*disk);
    EXPECT_TRUE(devices.Click_Command_Comm_Connect_Serial_GPS());  // before its volume has been found
    Scanned();
    EXPECT_EQ(devices.Numero(), 2);
    std::filesystem::remove_all(volumes / "GARMIN");
    Scanned();
    EXPECT_EQ(devices.Numero(), 1);
}

TEST_F(Storage, TheWayOfARouteGoesToAReceiverAsATrackOrIsLostKnowingly) {
    TStorageElement_GPS_Serial* const disk = PlugGarminDisk();
    ASSERT_TRUE(disk);
    TRuta route;
    route.nombre = "pass.rte";
    TPuntoCoord start, bend, end;
    start.SetDegrees(9.60, 47.10), bend.SetDegrees(9.65, 47.12), end.SetDegrees(9.60, 47.14);
    route.Anyade_coord(start, "Start"), route.Anyade_coord(end, "End");
    auto way = std::make_unique<TPolilineaCoords>();
    way->SetVertices(std::array{start, bend, end});
    // Ownership leaves the pointer here, so way must not be used after this line. The bend exists
    // in this line alone and not among the route's points; finding 9.65 in the sent file therefore
    // proves that the way went along.
    route.Inserta_Polilinea(way.release(), 0, false);
    TParamsInsertaHijo copy{.copia = true};
    const Path sent = volumes / "GARMIN/GPX/pass.gpx";
    // Cancel sends nothing and makes the call fail. No sends the route's points, joined by
    // straight lines, and Yes sends the way as a track. The question must come each time, so
    // messages are cleared after each pass.
    for (const auto& [given, holds] :
         {std::pair(ANSWER_Cancel, ""), {ANSWER_No, "<rtept"}, {ANSWER_Yes, "9.65"}}) {
        std::filesystem::remove(sent);
        answer = given;
        EXPECT_EQ(disk->Inserta_Hijo(route, copy, error), given != ANSWER_Cancel);
        EXPECT_THAT(messages, testing::Contains(HasSubstr("straight lines")));
        EXPECT_EQ(exists(sent), given != ANSWER_Cancel);
        EXPECT_THAT(Text(sent), HasSubstr(holds));
        messages.clear();
    }
}

TEST_F(Storage, SoftwareThatIsTooOldToTellItsMemoryIsListedForItsUpdate) {
    // The replaced identity names a product and a version but no memory. The unit is still listed,
    // so that the update can be called, and it is the command that explains what is wrong.
    Put(Plug(kBrisko) / "Druvel/RegInfo.ini", "devid=1234\nversion=2.02\nproduct=Brisko\n");
    ASSERT_TRUE(Scanned());
    EXPECT_EQ(Scanned()->Layout().name, "Druvel_Brisko");
    view->Ejecuta_Comanda_Obj(CMD_UpdateDevice, nullptr);
    EXPECT_THAT(messages, ElementsAre(HasSubstr("too old")));
}

TEST_F(Storage, SpeedCamerasAreReplacedOnlyByNewOnes) {
    const Path cameras = Plug(kBrisko) / "DruvelData/Radars";
    EXPECT_FALSE(Scanned()->Download_Remote_Radars());
    EXPECT_TRUE(exists(cameras / "old.wpt"));
    TStringNomFitx downloaded = "$(VarnoGPSRadarsDownload)";
    // The macro is resolved to the folder where downloaded cameras wait. It held nothing at the
    // first call, which therefore returned false and left the device as it was.
    Config->Decodifica_MacrosVarnoGPS(downloaded);
    const Path source = downloaded.c_str();
    Put(source / "new.wpt", "x");
    EXPECT_TRUE(Scanned()->Download_Remote_Radars());
    // After the rename new.wpt is no longer part of the download, so it has to leave the device,
    // while old.wpt, which came from no download, stays. The two kinds must be told apart in the
    // same folder.
    rename(source / "new.wpt", source / "newer.wpt");
    EXPECT_TRUE(Scanned()->Download_Remote_Radars());
    EXPECT_TRUE(exists(cameras / "newer.wpt") && !exists(cameras / "new.wpt"));
    EXPECT_TRUE(exists(cameras / "old.wpt"));  // the user's
}

TEST_F(Storage, APhoneTakesAndGivesTracks) {
    const Path phone = raiz / "phone";
    Put(phone / "priv/RegInfo.ini", IdentityOf("Druvel", "Flash") + "os=iPhone\n");
    // This is the folder as the phone itself names it; its server shows the same folder as /Mine,
    // so the path has to be translated before files are copied.
    Put(phone / "priv/gps.ini", "[Directorios]\nData=/var/app/Documents/Mine\n");
    Put(phone / "Mine/Tracklog/monday.trk", "recorded");
    const std::string port = std::to_string(FreePort());
    std::unique_ptr<ServerProcess> app;
    // A failed ASSERT leaves just this function, not the test. The old server must have ended
    // before a second call, since both use the same port and the new one is built before app lets
    // go of the old.
    const auto start = [&] {
        app = std::make_unique<ServerProcess>(
            std::vector<std::string>{"/usr/bin/python3", TEST_FIXTURES "/phone.py", phone, port},
            std::stoi(port));
        ASSERT_TRUE(app->Ready());
    };
    start();
    Config->Com.Conn_iPhone_IP = ("127.0.0.1:" + port).c_str();
    Config->Com.Conn_iPhone_Password = "wrong";
    EXPECT_FALSE(Devices(*view).Click_Command_Comm_Connect_Druvel_byIP(error));
    EXPECT_THAT(error.c_str(), HasSubstr("password"));

    Config->Com.Conn_iPhone_Password = "secret";
    Unit* const unit = Devices(*view).Click_Command_Comm_Connect_Druvel_byIP(error);
    ASSERT_TRUE(unit) << error.c_str();
    EXPECT_EQ(Scanned(), unit);
    EXPECT_TRUE(CopyToDevice(*view, Show<TVolGPS>(SavedTrack("walk.trk")), *unit));
    EXPECT_EQ(Text(phone / "Mine/walk.trk"), Text(docs / "walk.trk"));
    view->Ejecuta_Comanda_Obj(CMD_SynchroniseNow, unit);
    EXPECT_EQ(Text(Path(Config->GetDirVuelos()) / "Druvel_iPhone_1234/monday.trk"), "recorded");
    EXPECT_THAT(messages.back(), HasSubstr("Druvel_iPhone_1234"));

    const TStringNomFitx open = "FTP1:/Mine/walk.trk";
    FileStamps::Remember(open);
    EXPECT_FALSE(FileStamps::ChangedElsewhere(open));
    // Only the time changes, and it goes back by an hour. A file therefore counts as changed when
    // its time differs, not just when it is later.
    last_write_time(phone / "Mine/walk.trk",
                    std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    EXPECT_TRUE(FileStamps::ChangedElsewhere(open));

    app.reset();
    EXPECT_FALSE(CopyToDevice(*view, *document->Tracks().ElemN(0), *unit));
    EXPECT_THAT(messages.back(), HasSubstr("No device answers"));

    // With the file removed, its presence further down can only come from the copy made after the
    // restart. The same unit is used again without a new connect command.
    std::filesystem::remove(phone / "Mine/walk.trk");
    start();
    std::this_thread::sleep_for(std::chrono::seconds(2));
    EXPECT_TRUE(CopyToDevice(*view, *document->Tracks().ElemN(0), *unit));
    EXPECT_TRUE(exists(phone / "Mine/walk.trk"));

    const auto listed = [&] { return Children(*Children(*unit)[0]).size(); };
    const size_t before = listed();
    Put(phone / "Mine/new.trk", "recorded");
    view->Ejecuta_Comanda(CMD_LookForDevicesAgain);
    EXPECT_EQ(listed(), before + 1);

    // The next phone has files of the same names: whatever opened one, it leaves it with its phone.
    copy_file(phone / "Mine/walk.trk", phone / "Mine/closed.trk");
    // The file is opened and closed again, so that just the undo list still knows its path on the
    // phone.
    view->CloseFile(Show<TVolGPS>("FTP1:/Mine/closed.trk"));
    auto& changed = Show<TVolGPS>(open);
    changed.TeModifique();
    Devices(*view).Click_Command_Popup_Archivo_DisconectDevice(*unit);
    // Undo brings the closed track back after the phone has gone. It and the track that stayed
    // open must both be named in the computer's own folder and count as new, or saving them could
    // write to another phone's file of that name.
    view->Ejecuta_Comanda(CMD_Undo);
    TVolGPS& back = document->Tracks()[document->Tracks().Numero() - 1];
    for (const TVolGPS* track : {&changed, &back}) {
        EXPECT_THAT(track->nombre.c_str(), HasSubstr(Config->GetDirVuelos()));
        EXPECT_TRUE(track->bits.nuevo && track->Modificado());
    }
}

TEST_F(Storage, AReportListsTheFoldersAndHoldsNoPassword) {
    Put(Plug(kBrisko) / "Druvel/gps.key", "key");
    const TStringNomFitx report = Create_Status_Report(&Scanned()->Layout());
    ASSERT_TRUE(Desen_ZIP_Monitor(report, docs.c_str(), error, nullptr)) << error.c_str();
    // The settings go into the report with the password emptied and the rest kept, as the maps
    // line shows, while the key file is left out altogether.
    EXPECT_THAT(Text(docs / "gps_ini"), testing::AllOf(HasSubstr("Ftp_Password=\n"), HasSubstr("Maps2=\\")));
    EXPECT_FALSE(exists(docs / "gps.key"));
    EXPECT_THAT(Text(docs / (std::string(report.nom_fitx_sinext()) + ".log")),
                testing::ContainsRegex("-rw.* 10 .* monday.trk"));
}

}  // namespace
