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
        const auto angle = [](double degrees) { return Little(uint32_t(std::lround(degrees / 180 * (1u << 31))), 4); };
        messages += '\0' + Little(kStart + 60 * uint32_t(minute), 4) + angle(latitude) + angle(longitude) +
                    Little(5 * (500 + 700 + 5 * uint32_t(minute)), 2);
    };
    for (int i = 0; i < kWalked; i++) add(i, kNorth, kWest + (kEast - kWest) * i / (kWalked - 1));
    for (int i = 1; i <= kDriven; i++) add(kWalked + i, kNorth + i * 0.001, kEast);
    return FitFile(messages);
}

class Hiker : public Journey {
protected:
    static constexpr int kLeft = 300, kTop = 150, kWidth = 500, kHeight = 550;  // of the map, within its panels

    static RunningProgram::Place Line() { return RunningProgram::Where(0x0000FF, kLeft, kTop, kWidth, kHeight, 40); }
    static void Shell(const std::string& command) { ASSERT_EQ(std::system(command.c_str()), 0) << command; }
};

TEST_F(Hiker, StudiesYesterdaysWalkAndPlansTomorrows) {
    const std::string ground = Terrain().ByGdal(home / "ground").c_str(), topo = home / "topo.tif";
    Write(home / "colours.txt", "-100 200 220 160\n800 150 110 70\n");
    Shell("gdaldem color-relief -q " + ground.substr(0, ground.size() - 3) + "bil " + (home / "colours.txt").string() +
          " " + topo);
    Write(home / "walk.fit", Watch());
    std::filesystem::create_directories(home / "photos");
    Shell("convert -size 320x240 xc:orange " + (home / "photos/a.jpg").string());
    Shell("exiftool -q -overwrite_original -DateTimeOriginal=\"$(date -d @1631067400 '+%Y:%m:%d %H:%M:%S')\" " +
          (home / "photos/a.jpg").string());  // half way through the walk, by a local clock
    Start({topo, ground, home / "walk.fit"}, {CMD_Graphs, CMD_CutTracksHere, CMD_CloseTrack, CMD_SaveTrackAs,
                                              CMD_OpenPhotoFolder, CMD_PlacePhotosByTrack, CMD_NewRoute, CMD_SaveRouteAs});
    ASSERT_TRUE(program->WaitUntil([] { return Line().width > 0; }));
    sleep(2);
    RunningProgram::Picture("h1");
    const RunningProgram::Place line = Line();
    RunningProgram::Click(line.x + line.width - 2, line.y + line.height - 3);
    sleep(1);
    RunningProgram::Picture("h2");
    Do(CMD_Graphs);
    sleep(2);
    RunningProgram::Picture("h3");
    Do(CMD_Graphs);
    sleep(1);
    Do(CMD_CutTracksHere);
    sleep(2);
    RunningProgram::Picture("h4");
    Do(CMD_CloseTrack);
    ASSERT_TRUE(program->WaitForWindows(2));
    RunningProgram::Keys("alt+n");
    sleep(1);
    RunningProgram::Picture("h5");
    RunningProgram::Click(line.x + line.width / 2, line.y + line.height - 3);
    Do(CMD_SaveTrackAs);
    ChooseFile("Save track as", home / "walk.gpx");
    sleep(1);
    RunningProgram::Picture("h6");
    Do(CMD_OpenPhotoFolder);
    sleep(1);
    RunningProgram::Picture("h7");
    ChooseFile("Choose a photo folder", home / "photos");
    sleep(1);
    RunningProgram::Picture("h8");
    Do(CMD_PlacePhotosByTrack);
    ASSERT_TRUE(WaitForWindow("Place photos by a track"));
    for (int i = 0; i < 4; i++) {
        RunningProgram::Keys("Return");
        sleep(1);
        RunningProgram::Picture(("h9" + std::to_string(i)).c_str());
    }
    RunningProgram::Keys("Return");
    sleep(1);
    RunningProgram::Keys("ctrl+s");
    sleep(1);
    RunningProgram::Picture("i1");
    RunningProgram::Keys("Return");
    sleep(1);
    Shell("exiftool -n -T -GPSLatitude -GPSLongitude " + (home / "photos/a.jpg").string());
    RunningProgram::Keys("F3");
    sleep(2);
    RunningProgram::Picture("i2");
    RunningProgram::Keys("F3");
    Do(CMD_NewRoute);
    sleep(1);
    RunningProgram::Keys("Return");
    sleep(1);
    RunningProgram::Picture("i3");
    RunningProgram::Click(400, 300);
    sleep(2);
    RunningProgram::Click(450, 250);
    sleep(2);
    RunningProgram::Keys("Escape");
    RunningProgram::Picture("i4");
    Do(CMD_SaveRouteAs);
    sleep(1);
    RunningProgram::Picture("i5");
    ChooseFile("Save route as", home / "tomorrow.rte");
    RunningProgram::Keys("ctrl+p");
    ASSERT_TRUE(WaitForWindow("Print the map"));
    RunningProgram::Keys("Tab");
    RunningProgram::Keys("ctrl+a");
    RunningProgram::Type("25000");
    sleep(1);
    RunningProgram::Picture("i6");
    RunningProgram::Keys("Return");
    sleep(2);
    RunningProgram::Picture("i7");
    RunningProgram::Keys("Tab");
    RunningProgram::Keys("Tab");
    RunningProgram::Keys("Down");
    sleep(1);
    RunningProgram::Picture("i8");
    RunningProgram::Keys("Return");
    sleep(2);
    RunningProgram::Picture("i9");
}

}  // namespace
