#include <cmath>

#include "commands/Commands.h"
#include "dem3d/Terrains.h"
#include "support/FitBytes.h"
#include "support/Journey.h"

namespace {

constexpr double kNorth = 41.05, kWest = 2.02, kEast = 2.05;  // the walk runs along a parallel
constexpr int kWalked = 61, kDriven = 30;
constexpr uint32_t kStart = 1'000'000'000;  // seconds since the end of 1989, as watches count

// An hour's walk to the east with a point a minute, and the drive home to the north.
std::string Watch() {
    std::string messages("\x40\0\0\x14\0\x04\xFD\x04\x86\0\x04\x85\x01\x04\x85\x02\x02\x84", 18);
    const auto add = [&](int minute, double latitude, double longitude) {
        const auto angle = [](double degrees) {
            return Little(uint32_t(std::lround(degrees / 180 * (1u << 31))), 4);
        };
        messages += '\0' + Little(kStart + 60 * uint32_t(minute), 4) + angle(latitude) + angle(longitude) +
                    Little(5 * (500 + 700 + 5 * uint32_t(minute)), 2);
    };
    for (int i = 0; i < kWalked; i++) add(i, kNorth, kWest + (kEast - kWest) * i / (kWalked - 1));
    for (int i = 1; i <= kDriven; i++) add(kWalked + i, kNorth + i * 0.001, kEast);
    return FitFile(messages);
}

class Hiker : public Journey {
protected:
    static constexpr int kLeft = 300, kTop = 150, kWidth = 500;  // of the map, within its panels

    static RunningProgram::Place Line(int height = 550) {
        return RunningProgram::Where(0x0000FF, kLeft, kTop, kWidth, height, 40);
    }
    // Where the line of the walk comes to rest in the upper half of the map, beside a list below it.
    static RunningProgram::Place LineAtRest() {
        constexpr int kAboveTheList = 220, kPolls = 20;  // half a second
        RunningProgram::Place last = {};
        int same = 0;
        RunningProgram::WaitUntil([&] {
            const RunningProgram::Place now = Line(kAboveTheList);
            same = now.width && now.x == last.x && now.y == last.y && now.width == last.width ? same + 1 : 0;
            last = now;
            return same > kPolls;
        });
        return last;
    }
    static void Shell(const std::string& command) { EXPECT_EQ(std::system(command.c_str()), 0) << command; }

    // How wide the page shows what is blue.
    double MillimetresOfBlue() const {
        const std::string page = (home / "output").string();
        Shell("gdal_translate -q -of PNG --config GDAL_PDF_DPI 254 " + page + ".pdf " + page +
              ".png && convert " + page +
              ".png -fuzz 12% -fill black +opaque 'rgb(0,0,255)' -trim -format %w info: > " + page + ".txt");
        return std::atof(Read(page + ".txt").c_str()) / 10;
    }

    void MakeFiles() {
        Write(home / "walk.fit", Watch());
        const std::string ground = Terrain().ByGdal(home / "ground").c_str();
        Write(home / "colours.txt", "-100 200 220 160\n800 150 110 70\n");
        Shell("cd " + home.string() + " && gdaldem color-relief -q ground.bil colours.txt topo.tif");
        // Half way through the walk, by a local clock.
        Shell("cd " + home.string() + " && mkdir photos && convert -size 320x240 xc:orange photos/a.jpg && " +
              "exiftool -q -overwrite_original photos/a.jpg " +
              "-DateTimeOriginal=\"$(date -d @1631067400 '+%Y:%m:%d %H:%M:%S')\"");
    }
};

TEST_F(Hiker, StudiesYesterdaysWalkAndPlansTomorrows) {
    MakeFiles();
    std::filesystem::current_path(home);  // where the toolkit prints to
    Start({home / "topo.tif", home / "ground.hdr", home / "walk.fit"},
          {CMD_Graphs, CMD_CutTracksHere, CMD_CloseTrack, CMD_SaveTrackAs, CMD_OpenPhotoFolder,
           CMD_PlacePhotosByTrack, CMD_NewRoute, CMD_SaveRouteAs});
    ASSERT_TRUE(program->WaitUntil([] { return Line().width > 0 && Line().height > 50; }));
    LineAtRest();
    const RunningProgram::Place line = Line();
    const int middle = line.x + line.width / 2, bottom = line.y + line.height - 3;
    RunningProgram::Click(line.x + line.width, bottom + 2);  // there the drive home begins

    const auto profile = [] { return RunningProgram::Where(0xCCCCFF, 100, 600, 600, 150, 10).width > 300; };
    Do(CMD_Graphs);
    EXPECT_TRUE(program->WaitUntil(profile));
    RunningProgram::Picture("hiker-profile");
    Do(CMD_Graphs);
    EXPECT_TRUE(program->WaitUntil([&] { return !profile(); }));

    Do(CMD_CutTracksHere);
    ASSERT_TRUE(program->WaitUntil([] { return Line().height < 20; }));
    Do(CMD_CloseTrack);  // the second part
    AnswerBox("alt+n");
    RunningProgram::Click(middle, bottom);
    Do(CMD_SaveTrackAs, "Save track as");
    ChooseFile("Save track as", home / "walk.gpx");
    EXPECT_TRUE(
        program->WaitUntil([&] { return Read(home / "walk.gpx").find("</gpx>") != std::string::npos; }));
    Shell("test $(grep -o '<trkpt' " + (home / "walk.gpx").string() +
          " | wc -l) = " + std::to_string(kWalked));

    Do(CMD_NewRoute);
    AnswerBox("Return");
    for (const int below : {15, 30}) {
        const RunningProgram::Place walk = LineAtRest();
        RunningProgram::Click(walk.x + walk.width / 2 + below, walk.y + walk.height + below);
    }
    LineAtRest();
    RunningProgram::Keys("Escape");
    RunningProgram::Picture("hiker-route");
    Do(CMD_SaveRouteAs, "Save the route as");
    ChooseFile("Save the route as", home / "tomorrow.rte");
    EXPECT_TRUE(
        program->WaitUntil([&] { return Read(home / "tomorrow.rte").find("r002") != std::string::npos; }));

    RunningProgram::Keys("ctrl+p");
    ASSERT_TRUE(WaitForWindow("Print the map"));
    RunningProgram::Keys("Tab");
    RunningProgram::Keys("ctrl+a");
    RunningProgram::Type("25000");
    RunningProgram::Picture("hiker-print");
    RunningProgram::Keys("Return");
    ASSERT_TRUE(program->WaitUntil([] { return !IsShown("Print the map"); }));
    ASSERT_TRUE(WaitForWindow("Print"));
    ClickIn("Print", 80, 105);  // "Print to File": some versions of the dialog begin there, others elsewhere
    RunningProgram::Picture("hiker-printer");
    RunningProgram::Keys("Return");
    EXPECT_TRUE(
        program->WaitUntil([&] { return Read(home / "output.pdf").find("%%EOF") != std::string::npos; }));
    const double metresOfADegree = 111'319 * std::cos(kNorth * M_PI / 180);
    EXPECT_NEAR(MillimetresOfBlue(), (kEast - kWest) * metresOfADegree / 25, 1);

    Do(CMD_OpenPhotoFolder, "Choose a photo folder");
    ChooseFile("Choose a photo folder", home / "photos");
    Do(CMD_PlacePhotosByTrack, "Place photos by a track");
    ASSERT_TRUE(program->WaitUntil([&] {  // four pages, and how many were placed
        RunningProgram::Keys("Return");
        return !IsShown("Place photos by a track");
    }));
    constexpr int kTooEarly = 3000;  // for keys, while the photos were still being placed
    ASSERT_TRUE(program->WaitUntil([&] {
        RunningProgram::Click(900, 62);  // beside the toolbar: some window managers leave no window active
        RunningProgram::Keys("ctrl+s");
        return program->WaitForWindows(2, kTooEarly);
    }));
    RunningProgram::Keys("Return");
    ASSERT_TRUE(program->WaitForWindows(1));
    Shell("exiftool -n -p '$GPSLatitude $GPSLongitude' " + (home / "photos/a.jpg").string() +
          " | grep -q '^41.0[45]9*[0-9]* 2.035'");

    const auto sky = [] { return RunningProgram::Where(0xF4F2EC, kLeft, kTop, kWidth, 200, 3).width > 0; };
    RunningProgram::Keys("F3");
    EXPECT_TRUE(program->WaitUntil([&] { return sky(); })) << "the land behind the sea shows in 3D only";
    RunningProgram::Picture("hiker-3d");
    Quit();
}

}  // namespace
