#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "support/RunningProgram.h"

// The map area of the running program: a track that runs up and down along meridians, moved as a user does
// it.

namespace {

constexpr int kLeft = 280, kRight = 620;  // between the panels
constexpr unsigned kDark = 0x90;          // the track, on the light land of the world map

// Where the meridians cross a row of the screen.
std::vector<int> Meridians(int y) {
    std::vector<int> xs;
    int x = kLeft;
    for (unsigned pixel : RunningProgram::Pixels(x, y, kRight - kLeft, 1)) {
        if ((pixel >> 8 & 0xFF) < kDark && (xs.empty() || x > xs.back() + 15)) xs.push_back(x);
        x++;
    }
    return xs;
}

void OnPlainMouse(const char* what) { EXPECT_EQ(std::system((std::string("xdotool ") + what).c_str()), 0); }

}  // namespace

TEST(TheMap, ShowsATrackAndPansAndZooms) {
    namespace fs = std::filesystem;
    const fs::path settings = fs::path(getenv("XDG_DATA_HOME")) / "VarnoGPS/gps.ini";
    const fs::path track = fs::path(getenv("HOME")) / "comb.gpx";
    {
        std::ofstream out(track);
        out << "<gpx version='1.1'><trk><trkseg>";
        for (int i = 0; i < 16; i++)
            out << "<trkpt lat='" << ((i + 1) / 2 % 2 ? 41.06 : 41) << "' lon='" << 2 + i / 2 * 0.01 << "'/>";
        out << "</trkseg></trk></gpx>";
    }
    for (const char* opengl : {"0", "1"}) {
        SCOPED_TRACE(opengl);
        fs::create_directories(settings.parent_path());
        std::ofstream(settings) << "[Windows]\nUIWindowBounds=0,0,1000,700,0\n[General]\nView2DOpenGL="
                                << opengl << "\n";
        RunningProgram p({track});
        ASSERT_TRUE(p.WaitForWindows(1));
        const int y = 407;
        std::vector<int> lines;
        ASSERT_TRUE(RunningProgram::WaitUntil([&] {
            lines = Meridians(y);
            return lines.size() >= 5 && lines.size() <= 8 && lines[3] - lines[2] > 40 &&
                   p.Windows().size() == 1;
        }));
        usleep(300000);  // until the window has its last size
        lines = Meridians(y);
        RunningProgram::Picture(opengl[0] == '0' ? "map-software" : "map-opengl");

        const auto at = [](int x) { return " mousemove " + std::to_string(x) + " 350"; };
        const int gap = (lines[2] + lines[3]) / 2;
        OnPlainMouse(
            (at(gap) + " mousedown 1" + at(gap + 10) + at(gap + 20) + at(gap + 25) + " sleep 0.3 mouseup 1")
                .c_str());
        const auto moved = [&](int x) { return std::abs(x - (lines[2] + 25)) <= 5; };  // it loses its halo
        EXPECT_TRUE(RunningProgram::WaitUntil([&] { return std::ranges::any_of(Meridians(y), moved); }));
        lines = Meridians(y);

        OnPlainMouse("mousemove 500 350 click 4");
        EXPECT_TRUE(RunningProgram::WaitUntil([&] {
            const std::vector<int> now = Meridians(y);
            return now.size() > 3 && std::abs(now[3] - now[2] - (lines[3] - lines[2]) / 0.8) <= 3;
        }));
        RunningProgram::Picture("map-zoomed");
        p.Close();
        EXPECT_EQ(p.WaitForExit(), 0);
    }
}
