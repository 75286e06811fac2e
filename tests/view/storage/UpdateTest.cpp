/*
 * Updates the program on an imitation device from a small package and checks that the user's files
 * come through success, refusal, failure and a kill. SetUp builds the package and points the
 * program at a local server that announces it. Tests then go either through the commands, with
 * download and question, or through Unpacked, which prepares an Installation directly. Both end in
 * After, which compares settings, identity and data and returns the first three letters of the
 * program: "old" or "nnn".
 */
#include "StorageElements/update/Installation.h"
#include "files/archives/Zip.h"
#include "support/KillWriter.h"
#include "support/TestServer.h"
#include "view/storage/WithDevices.h"

namespace {

using std::filesystem::exists;
using testing::HasSubstr;

class Update : public WithDevices {
protected:
    void SetUp() override {
        WithDevices::SetUp();
        unit = Plug(kTolvane);
        settings = Text(unit / "Druvel/gps.ini");
        Put(docs / "new", std::string(50000, 'n'));
        VectorS<TStringNomFitx> files;
        VectorS<DString> entries;
        // Besides the program, the package brings its own gps.ini, RegInfo.ini and a map, each
        // filled with n. If one of them replaced the user's file, After would see it.
        for (const char* name : {"Druvel_Tolvane.exe", "gps.ini", "RegInfo.ini", "DruvelData/Maps/home.txt"})
            files.Anyade((docs / "new").c_str()), entries.Anyade(DString("Druvel/") << name);
        ASSERT_TRUE(Enzipa((docs / "p.zip").c_str(), files, entries));
        package = Text(docs / "p.zip");
        announced = package.size();
        Config->SetValorStr("Hosts", "Web", service.Url().c_str());
    }
    // What the program is afterwards; the user's files are there in any case.
    std::string After(int command) {
        // With 0 no command is run and only the present state is checked.
        if (command) view->Ejecuta_Comanda_Obj(command, Scanned());
        EXPECT_EQ(Text(unit / "Druvel/gps.ini"), settings);
        EXPECT_EQ(Text(unit / "Druvel/RegInfo.ini"), IdentityOf("Tolvane", "Flash"));
        for (const char* file : {"Data/Tracklog/monday.trk", "Maps/home.txt", "Radars/old.wpt"})
            EXPECT_EQ(Text(unit / kTolvane.data / file), "the user's") << file;
        return Text(unit / kTolvane.program).substr(0, 3);
    }
    Installation Unpacked() {
        Installation installation;
        installation.device.Read(unit / "Druvel/gps.ini");
        installation.package = docs / "unpacked";
        installation.backups = docs / "backups";
        std::filesystem::create_directories(installation.package);
        Desen_ZIP_Monitor((docs / "p.zip").c_str(), installation.package.c_str(), error, nullptr);
        return installation;
    }

    Path unit;
    std::string settings, package;
    size_t announced = 0;
    // Declared last, so it starts after the members it reads and stops before they are destroyed.
    // It reads them at each request, which lets a test change the package afterwards.
    HttpServer service{[this](const HttpRequest& request) {
        if (request.target == "/p.zip") return HttpReply{package};
        return HttpReply{"not_ver=2.7\nnot_link_size=" + std::to_string(announced) +
                         "\nnot_down=" + service.Url("/p.zip")};
    }};
};

TEST_F(Update, OnlyYesStartsItAndTheUsersFilesStay) {
    answer = ANSWER_Cancel;
    EXPECT_EQ(After(CMD_UpdateDeviceSoftware), "old");
    answer = ANSWER_Yes;
    EXPECT_EQ(After(CMD_UpdateDeviceSoftware), "nnn");
    EXPECT_EQ(messages.back(), "The update is finished.");
    EXPECT_FALSE(exists(unit / "Druvel_old") || exists(unit / "Druvel_updating"));
}

TEST_F(Update, ABrokenPackageChangesNothing) {
    announced++;
    EXPECT_EQ(After(CMD_UpdateDeviceSoftware), "old");
    // Here the announced size fits the halved package, so the damage must be found in its
    // contents.
    announced = (package = package.substr(0, package.size() / 2)).size();
    EXPECT_EQ(After(CMD_RepairDevice), "old");
    EXPECT_THAT(messages.back(), HasSubstr("damaged"));
}

TEST_F(Update, ACopyThatFailsPutsTheOldProgramBack) {
    Installation installation = Unpacked();
    {
        // The limit of 10000 is below the 50000 characters of one file, and it ends with the
        // braces, before After looks at the device.
        const FullDisk full(10000);
        EXPECT_FALSE(installation.Run(error, nullptr));
    }
    EXPECT_EQ(After(0), "old");
}

TEST_F(Update, AReinstallWithLittleRoomKeepsIdentityAndData) {
    Put(unit / "Druvel/broken.dll", "x");
    Installation installation = Unpacked();
    installation.reinstall = true;
    // A size of 2 to the power of 50 KB fits on no device, which forces the way for little room.
    installation.packageKb = 1LL << 50;
    EXPECT_TRUE(installation.Run(error, nullptr));
    EXPECT_EQ(After(0), "nnn");
    EXPECT_FALSE(exists(unit / "Druvel/broken.dll"));
}

TEST_F(Update, EachUpdateInPlaceBringsItsAutorunFile) {
    for (const char* text : {"first", "second"}) {
        Installation installation = Unpacked();
        // The second pass must replace the file the first one left.
        Put(Path(installation.package) / "Druvel/temp/Nand flash/Autorun.inf", text);
        installation.packageKb = 1LL << 50;
        installation.version = 270;
        EXPECT_TRUE(installation.Run(error, nullptr)) << error.c_str();
        EXPECT_EQ(Text(unit / "Autorun.inf"), text);
    }
}

TEST_F(Update, KilledAtAnyStepTheDeviceIsFoundAndComesBack) {
    KillWriterAtRandom(
        40, [&] { Unpacked().Run(error, nullptr); },
        [&] {
            // Nothing is plugged in anew between rounds, so each starts from what the last one
            // left behind.
            Start();  // the program, which offers the repair

            EXPECT_TRUE(Scanned());
            EXPECT_THAT(After(0), testing::AnyOf("old", "nnn"));
        });
}

}  // namespace
