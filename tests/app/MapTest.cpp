#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "support/RunningProgram.h"

// The map area of the running program: the grid of the world, moved as a user does it.

namespace {

// Where the meridians cross a row of the screen.
std::vector<int> Meridianos(int y) {
    std::vector<int> xs;
    int x = 40;
    for (unsigned pixel : RunningProgram::Row(x, y, 860)) {
        if ((pixel & 0xFF) < 0xC0 && (xs.empty() || x > xs.back() + 2)) xs.push_back(x);
        x++;
    }
    return xs;
}

// Waits until they are there: the same ones again, moved.
void Espera(std::vector<int> wanted, int dx, int y) {
    for (int& x : wanted) x += dx;
    std::erase_if(wanted, [](int x) { return x < 45 || x >= 895; });
    std::vector<int> now;
    for (int i = 0; i < 60; i++) {
        now = Meridianos(y);
        std::erase_if(now, [](int x) { return x < 45 || x >= 895; });
        if (now == wanted) return;
        usleep(50000);
    }
    EXPECT_EQ(now, wanted);
}

void Raton(const char* what) { EXPECT_EQ(std::system((std::string("xdotool ") + what).c_str()), 0); }

}  // namespace

TEST(ElMapa, PansAndZoomsTheWorldsGrid) {
    namespace fs = std::filesystem;
    const fs::path settings = fs::path(getenv("XDG_DATA_HOME")) / "VarnoGPS/gps.ini";
    for (const char* opengl : {"0", "1"}) {
        SCOPED_TRACE(opengl);
        fs::create_directories(settings.parent_path());
        std::ofstream(settings) << "[Windows]\nUIWindowBounds=0,0,1000,700,0\n[General]\nView2DOpenGL="
                                << opengl
                                << "\n[Mapa]\nEscala_Rejilla_Grados=20\nPinta_Labels_Rejilla_Grad=0\n"
                                   "Pinta_Rejilla_Grados=1\n[Vistas]\nWheel_Scale=1\n";
        RunningProgram p;
        ASSERT_TRUE(p.WaitForWindows(1));
        const int y = 407;
        std::vector<int> lines;
        for (int i = 0; i < 100 && lines.size() < 10; i++, usleep(50000)) lines = Meridianos(y);
        ASSERT_GT(lines.size(), 10u);
        usleep(300000);  // until the window has its last size
        lines = Meridianos(y);
        RunningProgram::Picture(opengl[0] == '0' ? "map-software" : "map-opengl");

        Raton(
            "mousemove 500 350 mousedown 1 mousemove 510 350 mousemove 520 360 mousemove 540 350 mouseup 1");
        Espera(lines, 40, y);
        lines = Meridianos(y);

        Raton("mousemove 500 350 click 4");
        std::vector<int> larger;
        for (int x : lines) larger.push_back(int(500 + (x - 500) / 0.8));
        usleep(500000);
        const std::vector<int> now = Meridianos(y);
        ASSERT_GT(now.size(), 5u);
        for (int x : now)
            EXPECT_TRUE(std::ranges::any_of(larger, [x](int l) { return std::abs(l - x) <= 1; })) << x;
        RunningProgram::Picture("map-zoomed");
        p.Close();
        EXPECT_EQ(p.WaitForExit(), 0);
    }
}
