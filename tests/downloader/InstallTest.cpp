/*
 * Runs whole installs against a local service and checks which files end up on the computer, a
 * card or a phone. Put and Zip lay out what the service offers, Serve lists it as links, and
 * Login, Search and Install then run in that order before Text and Has look at the results. The
 * first tests follow replaced editions and the user's own files through several rounds. The later
 * ones bring in paths that climb out of their folder, a volume that disappears, a full disk, a
 * damaged archive and a killed writer.
 */
#include "WithService.h"

#include "files/archives/TZipWrite.h"
#include "support/KillWriter.h"

namespace {

using testing::HasSubstr;

// Both helpers write below home: Plug lays out the volumes that Search is to find, and Zip packs
// archives for links to fetch.
class Installing : public WithService {
protected:
    // A unit with its own memory and a card.
    void Plug() const {
        // Unit and card share this identity and differ in unittype alone, so the card counts as a
        // second memory of one unit and not as a device of its own.
        const std::string identity = "devid=1234*x\nversion=2.5\nproduct=Brisko\nunittype=";
        Put("volumes/UNIT/Druvel/Druvel_Brisko.exe", "");
        Put("volumes/UNIT/Druvel/RegInfo.ini", identity + "Flash\n");
        Put("volumes/CARD/DruvelData/RegInfo.ini", identity + "SDCard\n");
        std::string settings = "[Directorios]\n";
        for (const auto& [key, name] :
             {std::pair("Data", "Data"), {"Maps2", "Maps"}, {"SpeedCams", "Radars"}}) {
            // Key and folder can differ: the second pair gives
            // "Maps2=\Flash\DruvelData\Maps;\SDCard\DruvelData\Maps", the unit's own memory first
            // and the card second.
            settings +=
                std::string(key) + "=\\Flash\\DruvelData\\" + name + ";\\SDCard\\DruvelData\\" + name + "\n";
            for (const char* volume : {"UNIT", "CARD"})
                std::filesystem::create_directories(home / "volumes" / volume / "DruvelData" / name);
        }
        Put("volumes/UNIT/Druvel/gps.ini", settings);
    }
    void Zip(const char* name, const std::map<std::string, std::string>& files) const {
        TZipWrite zip;
        DString failure;
        std::filesystem::create_directories(home / "service/files");
        // A failed ASSERT leaves only this helper; the test that called it goes on.
        ASSERT_TRUE(zip.Create((home / "service/files" / name).c_str(), failure));
        for (const auto& [entry, text] : files)
            zip.AddFile(entry.c_str(), text.data(), int(text.size()), failure);
        ASSERT_TRUE(zip.CloseCreate(&failure)) << failure.c_str();
    }
};

TEST_F(Installing, MapsReachTheComputerAndTheCardInPlaceOfLastYears) {
    Plug();
    const Path card = "volumes/CARD/DruvelData", desktop = "documents/VarnoGPS";
    // The old edition lies in a subfolder, and the new one has to take its place there. The three
    // files below resemble it but must stay: one has another word before the year, one has no year
    // and one has another extension.
    Put(card / "Maps/mine/Alps_2025.vmap", "old");
    for (const char* other : {"Alps_Topo_2025.vmap", "My Alps trip.vmap", "Alps_2025.txt"})
        Put(card / "Maps" / other, "");
    // As another computer has brought them.
    for (const char* file : {"Maps/index.imp", "Maps/City_RTMAP/1/b.png"}) Put(card / file, "older");
    // The archive must replace this tile and add a.png beside it.
    Put(desktop / "maps/City_RTMAP/1/b.png", "older");
    for (const char* file : {"Alps_2026.vmap", "index.imp", "places.wpt", "overview.map"})
        Put(Path("service/files") / file, std::string("new ") + file);
    Zip("tiles.zip", {{"1/a.png", "A"}, {"1/b.png", "B"}, {"legend.txt", "L"}});
    // The last piece closes the first product's links and opens a second product, whose end Serve
    // supplies. Alps_2026.vmap is thus offered twice.
    Serve(Link("Alps_2026.vmap") + "," + Link("index.imp") + "," + Link("places.wpt", "/documents/Data/") +
          "," + Link("tiles.zip", "/documents/Maps/City_RTMAP/") + "," +
          Link("overview.map", kMap, R"(, "Optional": true)") +
          R"(]}, {"Id": 8, "Name": "The same map again", "Links": [)" + Link("Alps_2026.vmap"));
    ASSERT_TRUE(Login()) << error.c_str();
    ASSERT_TRUE(Search());
    // The computer and the unit; the card is not counted.
    ASSERT_EQ(utils->devices.size(), 2u);
    auto* const asked = utils->DeviceToAsk();
    ASSERT_TRUE(asked);
    // Has to be chosen between Search and Install. The maps then go to the card, and the unit's
    // own memory gets no copy.
    asked->memory = downloader::TManagerUtils::Memory::Card;
    client->installOptional = false;
    ASSERT_TRUE(Install()) << error.c_str();

    EXPECT_EQ(Text(desktop / "maps/Alps_2026.vmap"), "new Alps_2026.vmap");
    // The install path decides the folder: /documents/Data/ becomes tracks on the computer, while
    // maps go to maps.
    EXPECT_EQ(Text(desktop / "tracks/places.wpt"), "new places.wpt");
    EXPECT_EQ(Text(card / "Maps/mine/Alps_2026.vmap"), "new Alps_2026.vmap");
    EXPECT_FALSE(Has(card / "Maps/mine/Alps_2025.vmap"));
    EXPECT_EQ(Text(card / "Maps/index.imp"), "new index.imp");
    for (const char* other : {"Alps_Topo_2025.vmap", "My Alps trip.vmap", "Alps_2025.txt"})
        EXPECT_TRUE(Has(card / "Maps" / other)) << other;
    for (const Path& maps : {desktop / "maps", card / "Maps"}) {
        EXPECT_EQ(Text(maps / "City_RTMAP/1/b.png"), "B");
        // A finished unpacking leaves no marker behind.
        EXPECT_FALSE(Has(maps / "City_RTMAP/.installing"));
        EXPECT_FALSE(Has(maps / "overview.map"));
    }
    EXPECT_FALSE(Has("volumes/UNIT/DruvelData/Maps/Alps_2026.vmap"));
    // One download serves both the computer and the card, and the map offered by two products
    // comes once. The optional overview.map is missing because installOptional was off.
    EXPECT_EQ(Fetched(), "Alps_2026.vmap\nindex.imp\nplaces.wpt\ntiles.zip\n");

    // All is there: only the descriptions come again, and the optional map when it is wanted now.
    Search();
    // Chosen anew, since Search has run again.
    utils->DeviceToAsk()->memory = downloader::TManagerUtils::Memory::Card;
    client->installOptional = true;
    ASSERT_TRUE(Install()) << error.c_str();
    EXPECT_TRUE(utils->IsAnyInstalled());
    EXPECT_EQ(Fetched(), "index.imp\noverview.map\n");
    EXPECT_EQ(Text(desktop / "maps/overview.map"), "new overview.map");
}

// A file that the user made or changed keeps its name and content, and the bought one goes beside
// it with "-2" in its name.
TEST_F(Installing, TheUsersOwnFilesStay) {
    const Path maps = "documents/VarnoGPS/maps", tracks = "documents/VarnoGPS/tracks";
    // There before the first install, so the bought map has to become Alps-2.vmap from the start.
    Put(maps / "Alps.vmap", "my own map of the Alps");
    Put("service/files/Alps.vmap", "first");
    Zip("tours.zip", {{"a.gpx", "first a"}, {"b.gpx", "first b"}});
    Serve(Link("Alps.vmap") + "," + Link("tours.zip", "/documents/Data/"));
    ASSERT_TRUE(Login());
    ASSERT_TRUE(Search());
    ASSERT_TRUE(Install()) << error.c_str();
    // Changing an installed file makes it the user's. b.gpx is left as installed, so the next
    // edition may overwrite it in place.
    Put(tracks / "a.gpx", "my longer tour");
    Put("service/files/Alps.vmap", "second one");
    Zip("tours.zip", {{"a.gpx", "second a"}, {"b.gpx", "second b"}});
    // The second round installs everything again and must reuse the "-2" names; a "-3" would mean
    // that it no longer knew its own copies.
    for (const bool reinstall : {false, true}) {
        client->reinstall = reinstall;
        ASSERT_TRUE(Login());
        Search();
        ASSERT_TRUE(Install()) << error.c_str();
        EXPECT_EQ(Text(maps / "Alps.vmap"), "my own map of the Alps");
        EXPECT_EQ(Text(maps / "Alps-2.vmap"), "second one");
        EXPECT_EQ(Text(tracks / "a.gpx"), "my longer tour");
        EXPECT_EQ(Text(tracks / "a-2.gpx"), "second a");
        EXPECT_EQ(Text(tracks / "b.gpx"), "second b");
        for (const char* more : {"maps/Alps-3.vmap", "tracks/a-3.gpx", "tracks/b-2.gpx"})
            EXPECT_FALSE(Has(Path("documents/VarnoGPS") / more)) << more;
    }

    client->reinstall = false;
    // Older years in the user's own files look like earlier editions, but were not installed from
    // here and must stay.
    Put(tracks / "Tours_2023.gpx", "where I went");
    Put(maps / "Alps_2025.vmap", "another map of mine");
    Put("service/files/Alps_2026.vmap", "bought");
    for (const char* edition : {"Tours_2024.gpx", "Tours_2025.gpx", "Tours_2026.gpx"}) {
        Put(Path("service/files") / edition, "bought");
        Serve(Link(edition, "/documents/Data/") + "," + Link("Alps_2026.vmap"));
        ASSERT_TRUE(Login());
        Search();
        ASSERT_TRUE(Install()) << error.c_str();
        // Compared as a string, because two char pointers would compare addresses. The change
        // comes after the 2025 install, so the 2026 round finds an edited file and leaves it.
        if (edition == std::string("Tours_2025.gpx")) Put(tracks / edition, "with my notes");
    }
    EXPECT_EQ(Text(maps / "Alps_2025.vmap"), "another map of mine");
    EXPECT_EQ(Text(tracks / "Tours_2023.gpx"), "where I went");
    // Installed and not changed since, so the 2025 edition took its place.
    EXPECT_FALSE(Has(tracks / "Tours_2024.gpx"));
    EXPECT_EQ(Text(tracks / "Tours_2025.gpx"), "with my notes");
    EXPECT_EQ(Text(tracks / "Tours_2026.gpx"), "bought");
}

TEST_F(Installing, ABoughtMapThatWasMovedGivesWayToTheNextEdition) {
    const Path maps = "documents/VarnoGPS/maps", mine = maps / "Mine";
    for (const char* edition : {"Alps_2025.vmap", "Alps_2026.vmap"}) {
        Put(Path("service/files") / edition, "bought");
        Serve(Link(edition));
        ASSERT_TRUE(Login());
        Search();
        ASSERT_TRUE(Install()) << error.c_str();
        // The first round finds no such folder, makes it and moves the 2025 map there by hand. The
        // second finds it and stops, leaving the 2026 map where Install put it.
        if (Has(mine)) break;
        create_directories(home / mine);
        rename(home / maps / edition, home / mine / edition);
    }
    EXPECT_TRUE(Has(mine / "Alps_2026.vmap"));
    EXPECT_FALSE(Has(mine / "Alps_2025.vmap"));
}

TEST_F(Installing, APhoneGetsMapsToo) {
    Put("phone/priv/RegInfo.ini", "devid=1\nversion=2.5\nproduct=Druvel\nunittype=Flash\nos=iPhone\n");
    Put("phone/priv/gps.ini", "[Directorios]\n");
    Put("phone/sub/Alps_2025.vmap", "old");
    Put("service/files/Alps_2026.vmap", "new");
    Zip("tiles.zip", {{"1/a.png", "A"}});
    Serve(Link("Alps_2026.vmap") + "," + Link("tiles.zip", "/documents/Maps/City/"));
    // Chosen beforehand, as the phone's script and the address below must name the same port.
    const std::string ftp = std::to_string(FreePort());
    const ServerProcess app(
        {"/usr/bin/python3", TEST_STANDIN "/../../view/fixtures/phone.py", home / "phone", ftp},
        std::stoi(ftp));
    ASSERT_TRUE(Login()) << error.c_str();
    const DString address = ("127.0.0.1:" + ftp).c_str();
    const downloader::TargetSearch::Phone wrong{address, "WRONG"}, right{address, "secret"};
    // A refused password fails the search but keeps the computer in the list, as the single
    // device.
    EXPECT_FALSE(Search(&wrong));
    EXPECT_EQ(utils->devices.size(), 1u);
    ASSERT_TRUE(Search(&right)) << error.c_str();
    EXPECT_EQ(utils->devices.size(), 2u);
    ASSERT_TRUE(Install()) << error.c_str();
    // The new edition follows the old one into its subfolder. The tiles go below the phone's root:
    // City from the install path, then 1/a.png from the archive.
    EXPECT_EQ(Text("phone/sub/Alps_2026.vmap"), "new");
    EXPECT_FALSE(Has("phone/sub/Alps_2025.vmap"));
    EXPECT_EQ(Text("phone/City/1/a.png"), "A");
}

TEST_F(Installing, NothingLeavesItsFolder) {
    Put("service/files/evil", "evil");
    Zip("evil.zip", {{"fine.txt", "fine"}, {"up/up/evil", "evil"}});
    std::string archive = Text("service/files/evil.zip");
    // The replacement has the same length, so offsets and sizes in the archive stay right.
    // "up/up/evil" becomes "../../evil" wherever the archive holds the name, in the entry's header
    // and in the directory at the end. The loop ends because "../" no longer matches.
    for (size_t at; (at = archive.find("up/")) != archive.npos;) archive.replace(at, 2, "..");
    Put("service/files/evil.zip", archive);
    // The way out is tried through the link's name, its install path and an entry of an archive.
    // The first link brings its own Url, as its name does not lead to the file; its size is the 4
    // bytes of "evil".
    for (const std::string& link :
         {Link("../../evil", kMap, R"(, "Url": "https://localhost/files/evil", "Size": 4)"),
          Link("evil", "/documents/Maps/../../"), Link("evil", "/etc/"), Link("evil", "/documents/Radars/"),
          Link("evil.zip")}) {
        Serve(link);
        ASSERT_TRUE(Login()) << error.c_str();
        Search();
        EXPECT_FALSE(Install()) << link;
        EXPECT_GT(error.strlen(), 0);
        // Looks through the whole of home, since a stray file could lie in any folder. Only the
        // service's own copy and the one below viwdata are allowed.
        for (const auto& entry : std::filesystem::recursive_directory_iterator(home))
            if (entry.path().filename() == "evil") {
                EXPECT_THAT(entry.path().c_str(),
                            testing::AnyOf(HasSubstr("/service/files/"), HasSubstr("/viwdata/")));
            }
    }
}

TEST_F(Installing, OneTargetsFailureLeavesTheOthers) {
    Plug();
    Put("service/files/new.map", "new");
    Serve(Link("new.map"));
    ASSERT_TRUE(Login()) << error.c_str();
    Search();
    // Install is taken apart into its two steps here, so that the unit can vanish after the
    // targets are chosen and before the files are written.
    ASSERT_TRUE(utils->GetDevicesToInstall(optionalKb, error, nullptr)) << error.c_str();
    std::filesystem::remove_all(home / "volumes/UNIT");
    EXPECT_FALSE(utils->DoInstallProducts(error, nullptr));
    // The second target is the unit, and the message must name it. The computer's copy has to be
    // complete all the same.
    EXPECT_THAT(error.c_str(), HasSubstr(utils->targets[1].name.c_str()));
    EXPECT_EQ(Text("documents/VarnoGPS/maps/new.map"), "new");
    // A volume that has gone must not come back as an ordinary folder.
    EXPECT_FALSE(Has("volumes/UNIT"));

    Put("documents/VarnoGPS/maps/new.map", "old!");
    // Leaves the computer as the only target.
    utils->targets.pop_back();
    {
        // Lasts until the closing brace. The old file must survive the failed write with its full
        // content.
        const FullDisk full(1);
        EXPECT_FALSE(utils->DoInstallProducts(error, nullptr));
    }
    EXPECT_EQ(Text("documents/VarnoGPS/maps/new.map"), "old!");

    Serve(Link("new.map", kMap, R"(, "Size": 1000000000000000)"));  // more than any disk has
    ASSERT_TRUE(Login());
    Search();
    EXPECT_FALSE(Install());
    EXPECT_THAT(error.c_str(), HasSubstr("NoSpaceDevice"));
    EXPECT_FALSE(client->allHaveRoom);
    // The single line is from the first install: the file without room was refused before any
    // download.
    EXPECT_EQ(Fetched(), "new.map\n");
}

TEST_F(Installing, ADamagedArchiveIsFetchedAgain) {
    Zip("tiles.zip", {{"a.txt", "aaaa"}, {"b.txt", "bbbb"}});
    const std::string whole = Text("service/files/tiles.zip");
    std::string damaged = whole;
    // Flips one bit right behind the name in the entry's local header, which comes before the copy
    // of the name in the directory at the end. The archive keeps its length.
    damaged[damaged.find("b.txt") + std::strlen("b.txt")] ^= 0x40;
    // While b.txt is damaged, the sound a.txt must not appear either. The second round offers the
    // whole archive under the same name and size, and succeeds only if the damaged download is not
    // used again.
    for (const auto& [bytes, works] : {std::pair(damaged, false), {whole, true}}) {
        Put("service/files/tiles.zip", bytes);
        Serve(Link("tiles.zip"));
        ASSERT_TRUE(Login()) << error.c_str();
        Search();
        EXPECT_EQ(Install(), works) << error.c_str();
        EXPECT_EQ(Has("documents/VarnoGPS/maps/a.txt"), works);
    }
}

TEST_F(Installing, AKillLeavesEachFileWhole) {
    const std::string tile(20'000, 'n'), map(1'000'000, 'n');
    std::map<std::string, std::string> tiles;
    for (int i = 0; i < 30; i++) tiles["tile" + std::to_string(i)] = tile;
    Zip("tiles.zip", tiles);
    Put("service/files/new.map", map);
    Serve(Link("tiles.zip") + "," + Link("new.map"));
    ASSERT_TRUE(Login()) << error.c_str();
    Search();
    // This complete run leaves the targets chosen, so the writer below can repeat
    // DoInstallProducts alone.
    ASSERT_TRUE(Install()) << error.c_str();
    const Path maps = home / "documents/VarnoGPS/maps";
    const auto write = [&] {
        // Removed first, so that every round has to write the files anew.
        for (const auto& [name, text] : tiles) std::filesystem::remove(maps / name);
        std::filesystem::remove(maps / "new.map");
        utils->DoInstallProducts(error, nullptr);
    };
    KillWriterAtRandom(20, write, [&] {
        // A kill may fall between removal and writing, so a missing file is fine; one that is
        // there must have its full content.
        for (const auto& [name, text] : tiles)
            EXPECT_TRUE(!Has(maps / name) || Text(maps / name) == tile) << name;
        EXPECT_TRUE(!Has(maps / "new.map") || Text(maps / "new.map") == map);
    });
}

}  // namespace
