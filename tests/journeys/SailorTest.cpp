#include <signal.h>

#include <cmath>
#include <regex>

#include "commands/Commands.h"
#include "support/Journey.h"
#include "support/MovingReceiver.h"

// A sailor calibrates a scanned chart, lays a route over it and follows it by night. He is warned when he
// leaves it, and finds his recording though the program was killed.

namespace {

using Place = MovingReceiver::Place;

struct Pixel {
    int x = -1, y = -1;
};

struct Mark {
    unsigned colour;
    Pixel pixel;  // in the scan
};
constexpr Mark kHarbour{0xFF00FF, {620, 460}}, kBuoy{0x00FF00, {420, 130}}, kIsland{0xFFFF00, {150, 340}};
constexpr unsigned kSea = 0x80C0FF;
constexpr int kChartWidth = 800, kChartHeight = 600, kMarkSide = 36;

// The scan lies a little askew: 10 m to the pixel, turned by two degrees.
Place PlaceOf(Pixel p) {
    constexpr double kMetresPerPixel = 10, kTurned = 2 * M_PI / 180, kMetresPerDegree = 111195,
                     kNorth = 55.95, kWest = -2.2;
    const double east = kMetresPerPixel * (p.x * std::cos(kTurned) + p.y * std::sin(kTurned)),
                 south = kMetresPerPixel * (p.y * std::cos(kTurned) - p.x * std::sin(kTurned));
    return {kNorth - south / kMetresPerDegree,
            kWest + east / (kMetresPerDegree * std::cos(kNorth * M_PI / 180))};
}

std::string Chart() {
    constexpr int kHeader = 54, kBytes = 3;
    std::string bmp(size_t(kHeader + kChartWidth * kChartHeight * kBytes), '\0');
    const auto put = [&](int at, int value, int bytes) {
        for (int i = 0; i < bytes; i++) bmp[size_t(at + i)] = char(value >> 8 * i);
    };
    put(0, 'B' | 'M' << 8, 2), put(2, int(bmp.size()), 4), put(10, kHeader, 4), put(14, 40, 4);
    put(18, kChartWidth, 4), put(22, kChartHeight, 4), put(26, 1, 2), put(28, 8 * kBytes, 2);
    for (int y = 0; y < kChartHeight; y++)
        for (int x = 0; x < kChartWidth; x++) {
            unsigned colour = kSea;
            for (const Mark& mark : {kHarbour, kBuoy, kIsland})
                if (std::abs(x - mark.pixel.x) < kMarkSide / 2 && std::abs(y - mark.pixel.y) < kMarkSide / 2)
                    colour = mark.colour;
            put(kHeader + ((kChartHeight - 1 - y) * kChartWidth + x) * kBytes, int(colour), kBytes);
        }
    return bmp;
}

// As the fields of a coordinate want it: degrees, minutes, seconds, and the letter where it isn't chosen yet.
std::string Typed(double degrees, const char* letter) {
    char text[40];
    const double d = std::abs(degrees), minutes = std::fmod(d, 1) * 60;
    std::snprintf(text, sizeof text, "%d\t%d\t%.2f\t%s", int(d), int(minutes), std::fmod(minutes, 1) * 60,
                  letter);
    return text;
}

class Sailor : public Journey {
protected:
    static constexpr int kButtons = 48;  // of the calibration, above the window's lower edge

    static long Count(unsigned colour, Pixel* middle = nullptr) {  // in the map; where it lies on the average
        constexpr int kTop = 130, kWidth = 1200, kHeight = 650;
        long x = 0, y = 0, count = 0, at = 0;
        for (const unsigned pixel : RunningProgram::Pixels(0, kTop, kWidth, kHeight)) {
            if (pixel == colour) x += at % kWidth, y += kTop + at / kWidth, count++;
            at++;
        }
        if (middle) *middle = count ? Pixel{int(x / count), int(y / count)} : Pixel{};
        return count;
    }
    static bool Shows(unsigned colour, long atLeast) {
        return RunningProgram::WaitUntil([&] { return Count(colour) >= atLeast; });
    }

    // Clicks the mark, once it stands still.
    static void Click(const Mark& mark) {
        constexpr int kLooks = 8;
        Pixel at, before;
        int same = 0;
        ASSERT_TRUE(RunningProgram::WaitUntil([&] {
            before = at;
            const bool still = Count(mark.colour, &at) > 0 && at.x == before.x && at.y == before.y;
            return (same = still ? same + 1 : 0) == kLooks;
        }));
        RunningProgram::Click(at.x, at.y);
    }

    static bool IsCrossed(const Mark& mark) {
        Pixel at;
        return Count(mark.colour, &at) > 0 && RunningProgram::Colours(at.x - 3, at.y - 3, 7, 7) > 1;
    }

    // The panel of the calibration fills the window's lower part. It comes after the title.
    static void WaitForPanel() {
        constexpr unsigned kUnderTheTab = 0x3584E4;
        ASSERT_TRUE(RunningProgram::WaitUntil(
            [] { return RunningProgram::Where(kUnderTheTab, 0, 450, 1200, 350).width > 0; }));
    }
    void ClickFromBottom(int x, int above) const {
        const RunningProgram::Place window = program->Windows().at(0);
        RunningProgram::Click(x, window.y + window.height - above);
    }

    void Calibrate(int pagesOn, const Mark& mark, bool first) const {
        constexpr int kNext = 870;
        while (pagesOn--) ClickFromBottom(kNext, kButtons);
        Click(mark);
        ASSERT_TRUE(RunningProgram::WaitUntil([&] { return IsCrossed(mark); }));
        const Place place = PlaceOf(mark.pixel);  // the field for the degrees has the keys now
        RunningProgram::Type(Typed(place.latitude, first ? "N" : "") + "\t" +
                             Typed(place.longitude, first ? "W" : ""));
    }

    static std::vector<Place> WaypointsOf(const std::string& route) {
        std::vector<Place> places;
        const std::regex waypoint(R"(A ([\d.]+)\D+N ([\d.]+)\D+W)");
        for (std::sregex_iterator match(route.begin(), route.end(), waypoint), end; match != end; ++match)
            places.push_back({std::stod((*match)[1]), -std::stod((*match)[2])});
        return places;
    }
};

TEST_F(Sailor, FollowsARouteOnAChartOfHisOwn) {
    constexpr int kSave = 1130;
    constexpr unsigned kTrack = 0xFF0000, kTrackByNight = 0xFF6E6E;
    const Path data = Path(getenv("HOME")) / "Documents/VarnoGPS", scan = home / "scan.bmp",
               route = data / "waypoints/Passage.rte";
    ini = "[General]\nEdition=Vuz\n[Tracks]\nRecenter_Screen_Adding_WPT=0\n";
    Write(scan, Chart());
    MovingReceiver boat(PlaceOf(kHarbour.pixel), 10);
    setenv("VARNOGPS_PORTS", boat.Port().c_str(), 1);
    Start({}, {CMD_CalibrateImage, CMD_NewRoute, CMD_SaveRoute, CMD_NavigateThisRoute});

    Do(CMD_CalibrateImage, "Image to calibrate");
    ChooseFile("Image to calibrate", scan);
    ASSERT_TRUE(WaitForWindow("Calibrating"));
    WaitForPanel();
    Calibrate(2, kIsland, true);
    Calibrate(1, kHarbour, false);
    RunningProgram::Picture("sailor-calibrated");
    ClickFromBottom(kSave, kButtons);
    ASSERT_TRUE(WaitForWindow("Save map as"));
    RunningProgram::Keys("Return");
    ASSERT_TRUE(RunningProgram::WaitUntil([] { return !IsShown("Save map as"); }));
    AnswerBox("Return", [] { return IsShown("Map: scan.IMP"); });
    EXPECT_TRUE(exists(home / "scan.IMP"));

    Do(CMD_NewRoute);
    AnswerBox("Return");
    for (const Mark& mark : {kHarbour, kBuoy, kIsland}) Click(mark);
    RunningProgram::Keys("Escape");
    RunningProgram::Picture("sailor-route");
    Do(CMD_SaveRoute, "Save the route as");
    ChooseFile("Save the route as", "Passage");
    ASSERT_TRUE(RunningProgram::WaitUntil([&] { return exists(route); }));
    const std::vector<Place> passage = WaypointsOf(Read(route));
    ASSERT_EQ(passage.size(), 3u);
    for (size_t i = 0; const Mark& mark : {kHarbour, kBuoy, kIsland})
        EXPECT_LT(passage[i++].MetresTo(PlaceOf(mark.pixel)), 40) << i;

    Do(CMD_NavigateThisRoute);
    const auto recording = [&] {
        return is_directory(data / "tracks") && !is_empty(data / "tracks")
                   ? Read(std::filesystem::directory_iterator(data / "tracks")->path())
                   : "";
    };
    ASSERT_TRUE(RunningProgram::WaitUntil([&] { return !recording().empty(); }));
    RunningProgram::Picture("sailor-under-way");
    EXPECT_TRUE(Shows(kSea, 20000));
    RunningProgram::Keys("F8");
    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return Count(kSea) == 0; }));
    RunningProgram::Picture("sailor-by-night");
    boat.GoTo(PlaceOf({kHarbour.pixel.x - 100, kHarbour.pixel.y}));
    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return IsShown("Distance to the route"); }));
    RunningProgram::Picture("sailor-warned");

    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return boat.Arrived(); }));
    const size_t before = recording().size();
    RunningProgram::Keys("ctrl+F9");  // a pause saves at once, else a minute may pass
    ASSERT_TRUE(RunningProgram::WaitUntil([&] { return recording().size() > before; }));
    RunningProgram::Keys("ctrl+F9");
    program->Signal(SIGKILL);
    program->WaitForExit();
    Start();
    AnswerBox("alt+n");                     // shall the navigation go on?
    EXPECT_TRUE(RunningProgram::WaitUntil(  // it comes back by day or by night, as it was last saved
        [&] { return std::max(Count(kTrack), Count(kTrackByNight)) >= 80; }));
    RunningProgram::Picture("sailor-again");
    Quit();
    EXPECT_NE(Read(settings / "default.cjt").find(".TRK"), std::string::npos);  // it was open to the end
}

}  // namespace
