/*
 * Plays a user's journey through the running program: converts 45 tracks with a script, finds one
 * by its place and one by its month, shows graphs and checks that a restart and a cancelled
 * calibration bring them back. The test works the window with clicks and keys at fixed positions
 * and judges it by the colours on the screen. Steps wait for the effect of the one before, as
 * later clicks rest on that state.
 */
#include "commands/Commands.h"
#include "support/Journey.h"

namespace {

using Run = RunningProgram;

class Collector : public Journey {
protected:
    static constexpr int kFiles = 45;  // of three years, in three months each
    static constexpr int kFoundByPlace = 7, kFoundByMonth = 43;
    static constexpr unsigned kRed = 0xE01010, kBlue = 0x1010E0;

    // Year, month and day come from different parts of the number, so the 45 names are unique.
    // File 7 is 2022-03-01 and file 43 is 2022-03-05, the newest of the five tracks of March 2022.
    static std::string Name(int file) {
        char date[32];
        std::snprintf(date, sizeof date, "%d-%02d-%02d", 2021 + file % 3, 1 + file / 3 % 3, 1 + file / 9);
        return date + std::string(file == kFoundByPlace ? " Teruel" : " Walk");
    }

    // Every other one is in TRK, which keeps a colour.
    void WriteTrack(int file) const {
        const bool trk = file % 2;
        std::string points;
        for (int i = 0; i < 20; i++) {
            char line[200];
            // Both formats take the same four arguments in the same order. File 7 starts at
            // latitude 40.07, which the converted copy is searched for.
            std::snprintf(line, sizeof line,
                          trk ? "T  A %.6f\u00BAN %.6f\u00BAW 05-FEB-21 12:%02d:00.000 s %d\r\n"
                              : "<trkpt lat='%.6f' lon='-%.6f'><time>2021-02-05T12:%02d:00Z</time>"
                                "<ele>%d</ele></trkpt>\n",
                          40 + 0.01 * file + 0.002 * i, 1 + 0.003 * i, i, 500 + 10 * i);
            points += line;
        }
        // 224 16 16 is kRed and 16 16 224 is kBlue. File 7 is odd, so it is written as TRK and can
        // keep its red.
        const std::string colour = file == kFoundByPlace ? "224 16 16" : "16 16 224";
        Write(home / "tracks" / (Name(file) + (trk ? ".trk" : ".gpx")),
              trk ? "\uFEFFB  UTF-8\r\nG  WGS 84\r\nU  1\r\nC  " + colour + " 4 -1 0 \"\" 0\r\n" + points +
                        "F\r\n"
                  : "<gpx version='1.1'><trk><trkseg>" + points + "</trkseg></trk></gpx>");
    }

    size_t Converted() const {
        size_t files = 0;
        std::error_code none;
        // Until the script has made the folder, the error code leaves the loop without entries and
        // the count is 0. A file that was just created may still be empty and does not count yet.
        for (const auto& file : std::filesystem::directory_iterator(home / "gpx", none))
            files += file.path().extension() == ".gpx" && file.file_size() > 0;
        return files;
    }

    // What the window shows, at places where neither the mouse nor a selection leaves its mark.
    static Run::Place OnMap(unsigned colour) { return Run::Where(colour, 260, 130, 590, 330, 50); }
    static bool HasGraph() { return Run::Where(kBlue, 120, 600, 1000, 150, 50).width > 0; }
    static int RowsOfTree() {  // from its root to the last one, or to the graphs
        constexpr int kTop = 106, kHeight = 22, kBottom = 790;
        int rows = 0;
        // A row with at most four colours is empty and ends the count. Rows must end above
        // kBottom: 106 + 31 * 22 is 788, so no more than 31 are counted.
        while (kTop + (rows + 1) * kHeight < kBottom &&
               Run::Colours(20, kTop + rows * kHeight, 200, kHeight) > 4)
            rows++;
        return rows;
    }
};

TEST_F(Collector, FindsAndConvertsTracksAndComesBackToThem) {
    for (int file = 0; file < kFiles; file++) WriteTrack(file);
    Start({}, {CMD_Options, CMD_Graphs, CMD_RunScript, CMD_ShowAllData});

    Do(CMD_Options, "Options");
    ClickIn("Options", 100, 480);
    Run::Type("More tracks");
    ASSERT_TRUE(Run::WaitUntil([] { return Run::Colours(480, 240, 460, 340) < 4; }))
        << "the only setting left";
    ASSERT_TRUE(Run::WaitUntil([] {  // the last letter may still be on its way, and its list takes the click
        ClickIn("Options", 706, 54);
        return WaitForWindow("More tracks", 3000);
    }));
    ChooseFile("More tracks", home / "tracks");
    Run::Picture("collector-1-options");
    Run::Keys("Escape");
    ASSERT_TRUE(Run::WaitUntil([] { return !IsShown("Options"); }));

    Write(home / "convert.vgs",
          "folder = '" + home.string() +
              "/';\nfiles = VarnoGPS.DirScan(folder + 'tracks/*.*');\n"
              "VarnoScript.CreateDirectory(folder + 'gpx');\n"
              "for (i = 0; i < files.Count(); i++) {\n    file = files[i];\n"
              "    track = VarnoGPS.Open(file, '/norecent');\n    name = file.FileNameNoEx();\n"
              "    track.SaveAs(folder + 'gpx/' + name + '.gpx');\n    track.Close();\n};\n");
    Do(CMD_RunScript, "Run a script");
    ChooseFile("Run a script", home / "convert.vgs");
    EXPECT_TRUE(Run::WaitUntil([&] { return Converted() == kFiles; })) << Converted();
    EXPECT_TRUE(program->WaitForWindows(1));
    EXPECT_TRUE(WaitForWindow(Run::kTitle));
    EXPECT_NE(Read(home / "gpx" / (Name(kFoundByPlace) + ".gpx")).find("lat=\"40.07"), std::string::npos);

    Run::Click(710, 63);
    Run::Type("Teruel");
    Run::Keys("Return");
    ASSERT_TRUE(WaitForWindow("Search"));
    Run::Picture("collector-2-search");
    ClickIn("Search", 100, 202, 2);
    EXPECT_TRUE(Run::WaitUntil([] { return OnMap(kRed).width > 100; }));

    // "This computer", "Tracks", 2022, its March and the newest track there.
    const int before = RowsOfTree();
    // Each stage opens one level and waits for its rows: 4 under the computer, then 3 years, 3
    // months and 5 tracks. 2022 is the middle year and is reached with Down; March and its newest
    // track come first in their lists.
    Run::Click(95, 117);
    Run::Keys("End Up Up Right");
    ASSERT_TRUE(Run::WaitUntil([&] { return RowsOfTree() == before + 4; })) << RowsOfTree();
    Run::Keys("Right Down Right");
    ASSERT_TRUE(Run::WaitUntil([&] { return RowsOfTree() == before + 7; })) << RowsOfTree();
    Run::Keys("Right Down Right");
    ASSERT_TRUE(Run::WaitUntil([&] { return RowsOfTree() == before + 10; })) << RowsOfTree();
    Run::Keys("Right Right");
    ASSERT_TRUE(Run::WaitUntil([&] { return RowsOfTree() >= before + 15; })) << RowsOfTree();
    Run::Keys("Right space");
    EXPECT_TRUE(Run::WaitUntil([] { return OnMap(kBlue).width > 100; }));
    Run::Picture("collector-3-month");

    Do(CMD_Graphs);
    EXPECT_TRUE(Run::WaitUntil(HasGraph));
    Run::Click(95, 117);
    Do(CMD_ShowAllData);
    const auto same = [](const Run::Place& a, const Run::Place& b) {
        return std::abs(a.x - b.x) < 3 && std::abs(a.y - b.y) < 3 && std::abs(a.width - b.width) < 3;
    };
    // Takes off the window's position, which is right as long as the program shows a single
    // window.
    const auto inWindow = [&](unsigned colour) {  // which the window manager may put elsewhere
        Run::Place place = OnMap(colour);
        for (const Run::Place& window : program->Windows()) place.x -= window.x, place.y -= window.y;
        return place;
    };
    Run::Place red{}, blue{};
    int still = 0;  // the view has glided there
    EXPECT_TRUE(Run::WaitUntil([&] {
        // exchange hands back the last red place while the new one is stored. A move, or a colour
        // not seen, sets the count back to 0; more than 20 equal looks in a row mean that the view
        // rests.
        const Run::Place was = std::exchange(red, inWindow(kRed));
        blue = inWindow(kBlue);
        still = same(was, red) && red.width > 0 && blue.width > 0 ? still + 1 : 0;
        return still > 20;
    }));
    Run::Picture("collector-4-graphs");
    // Kept for the next start, whose tree and blue track must match what is on the screen now.
    const int rows = RowsOfTree();
    Quit();

    Start({}, {CMD_CalibrateImage});
    EXPECT_TRUE(Run::WaitUntil([&] { return HasGraph() && RowsOfTree() == rows; })) << RowsOfTree();
    EXPECT_TRUE(Run::WaitUntil([&] { return same(inWindow(kBlue), blue); }));
    Run::Picture("collector-5-again");

    // Another image closes them for a while.
    const Path scan = home / "scan.png";
    ASSERT_EQ(std::system(("convert -size 320x240 xc:orange " + scan.string()).c_str()), 0);
    Do(CMD_CalibrateImage, "Image to calibrate");
    ChooseFile("Image to calibrate", scan);
    ASSERT_TRUE(WaitForWindow("Calibrating"));
    EXPECT_TRUE(Run::WaitUntil([] { return !HasGraph(); }));
    // Asked for here because the button is found from the window's lower edge.
    const Run::Place window = program->Windows().at(0);
    Run::Click(window.x + 1000, window.y + window.height - 48);  // "Cancel"
    EXPECT_TRUE(Run::WaitUntil([&] { return HasGraph() && RowsOfTree() == rows; })) << RowsOfTree();
    Run::Picture("collector-6-uncalibrated");
    Quit();
}

}  // namespace
