#include <cmath>

#include "commands/Commands.h"
#include "dem3d/Terrains.h"
#include "devices/standins/StandIn.h"
#include "support/Journey.h"

namespace {

// Over 41° N 2° E: three climbs in wide circles that drift with the wind, and a glide after each.
std::string Flight() {
    std::string igc = "ABRA04711\r\nHFDTE010623\r\n";
    double north = 0, east = 0, height = 1000;  // metres
    for (int second = 0; second < 2700; second += 5) {
        const bool climbs = second % 900 < 600;
        const double turned = second * 0.14;
        east += 5 * (climbs ? 3 + 15 * std::cos(turned) : 12);
        north += 5 * (climbs ? 15 * std::sin(turned) : 3);
        height += climbs ? 10 : -8;
        const int lat = std::lround(north / 1.852), lon = std::lround(east / 1.4);  // thousandths of a minute
        char line[64];
        std::snprintf(line, sizeof line, "B%02d%02d%02d41%05dN002%05dEA%05.0f%05.0f\r\n", 12, second / 60,
                      second % 60, std::max(lat, 0), std::max(lon, 0), height, height);
        igc += line;
    }
    return igc;
}

class Pilot : public Journey {
protected:
    // of the map, within its panels
    static constexpr int kLeft = 300, kTop = 150, kWidth = 500, kHeight = 550;

    static RunningProgram::Place Line() {
        return RunningProgram::Where(0xE01010, kLeft, kTop, kWidth, kHeight, 50);
    }
    static std::vector<unsigned> Picture() { return RunningProgram::Pixels(kLeft, kTop, kWidth, kHeight); }
    static RunningProgram::Place Sea() {
        return RunningProgram::Where(0xAAD3E8, kLeft, kTop, kWidth, kHeight, 3);
    }
    static bool ShadedWalls() {
        return RunningProgram::Where(0x800000, kLeft, kTop, kWidth, kHeight, 0x30).width > 0;
    }
    static bool Arrows() {
        return RunningProgram::Where(0x0000FF, kLeft, kTop, kWidth, kHeight, 0x30).width > 0;
    }
    static size_t Count(const std::string& text, const std::string& word) {
        size_t count = 0;
        for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) count++;
        return count;
    }
};

TEST_F(Pilot, DownloadsAFlightStudiesItAndPublishesIt) {
    const StandIn<Compeo> instrument({.flight = Flight()});
    setenv("VARNOGPS_PORTS", instrument.Path().c_str(), 1);
    ini =
        "[General]\nEdition=Ulsen\n[Com]\nconfig0=1,0,0,-1,-2,-2,0,0,Brauniger IQ-Compeo,0\n"
        "[Colores]\nBasic__Colors=0000FF\n";  // red, as Line() is
    Write(home / "airspace.txt", "AC D\nAN Tower\nAH 5000 MSL\nAL GND\nV X=41:03:00 N 002:06:00 E\nDC 3\n");
    const auto ground = Terrain{.west = 1.9, .north = 41.2, .cell = 0.005}.ByGdal(home / "ground");
    Start({home / "airspace.txt", ground.c_str()},
          {CMD_ReceiveTracksFromGps, CMD_SaveTrackAs, CMD_ComputeWind, CMD_WaypointsAtThermals,
           CMD_ThermalsIn3D, CMD_SaveAsWebPage});
    ASSERT_TRUE(program->WaitUntil([] { return Line().width > 0; })) << "the airspace";

    Do(CMD_ReceiveTracksFromGps);
    ASSERT_TRUE(program->WaitForWindows(2));
    RunningProgram::Picture("pilot-list");
    RunningProgram::Keys("Return");
    ASSERT_TRUE(program->WaitUntil([] { return Line().width > kWidth / 2; })) << "the flight fills the map";
    RunningProgram::Picture("pilot-flight");

    Do(CMD_SaveTrackAs, "Save track as");
    ChooseFile("Save track as", home / "flight.kml");
    EXPECT_TRUE(program->WaitUntil([&] { return Count(Read(home / "flight.kml"), ",") > 1000; }));
    EXPECT_EQ(Count(Read(home / "flight.kml"), "<altitudeMode>absolute<"), 1) << "it lies on no ground";

    EXPECT_FALSE(Arrows());
    const auto wind = [&] {  // the file dialog may just have closed, and taken the key
        Do(CMD_ComputeWind);
        return program->WaitUntil(Arrows, 5000);
    };
    EXPECT_TRUE(program->WaitUntil(wind)) << "they show the wind";
    Do(CMD_WaypointsAtThermals);
    ASSERT_TRUE(WaitForWindow("Waypoints: "));
    RunningProgram::Keys("ctrl+s");
    ASSERT_TRUE(program->WaitForWindows(2));
    RunningProgram::Keys("Return");
    // One question for both, as an exported file isn't where the flight is kept.
    const auto saved = [](const std::string& extension) {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(getenv("HOME")))
            if (entry.path().extension() == extension) return Read(entry.path());
        return std::string();
    };
    AnswerBox("Return");
    EXPECT_TRUE(program->WaitUntil([&] { return Count(saved(".wpt"), "\nW ") == 3; })) << saved(".wpt");
    EXPECT_GT(Count(saved(".IGC") + saved(".igc"), "\nB"), 100);

    RunningProgram::Keys("F3");
    ASSERT_TRUE(program->WaitUntil([] { return Sea().width > 0; })) << "it shows behind the hills in 3D only";
    RunningProgram::Picture("pilot-3d");
    EXPECT_FALSE(ShadedWalls());
    Do(CMD_ThermalsIn3D);
    EXPECT_TRUE(program->WaitUntil(ShadedWalls)) << "of the thermals";
    RunningProgram::Picture("pilot-walls");
    RunningProgram::Keys("F5");
    for (int i = 0; i < 3; i++) {
        const std::vector<unsigned> last = Picture();
        EXPECT_TRUE(program->WaitUntil([&] { return Picture() != last; })) << "the flight goes on";
    }
    RunningProgram::Picture("pilot-replay");
    RunningProgram::Keys("F6");
    RunningProgram::Keys("F3");

    Do(CMD_SaveAsWebPage, "Save as a web page");
    ChooseFile("Save as a web page", home / "page.html");
    EXPECT_TRUE(program->WaitUntil(
        [&] { return Read(home / "page.html").find("Ada Lovelace") != std::string::npos; }));
    EXPECT_EQ(Read(home / "page.jpg").substr(0, 2), "\xFF\xD8");
    Quit();
}

}  // namespace
