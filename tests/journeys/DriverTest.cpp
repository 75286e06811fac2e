/*
 * Takes a driver from raw map data to spoken guidance at a house. Town writes a small
 * OpenStreetMap extract, which a converter and the program turn into a map, while Car plays a GPS
 * receiver on a pseudo-terminal from a thread of its own. The test moves the car with DriveTo and
 * follows the program through its log, with Hears, and through its window, with Sees. Streets,
 * camera, houses and car all use the metres of Spot, so they fit together.
 */
#include <atomic>
#include <cmath>
#include <mutex>
#include <thread>

#include "commands/Commands.h"
#include "support/Journey.h"
#include "support/PseudoTerminal.h"

// A driver makes a map from an OpenStreetMap extract, and is guided by voice to an address in it.

namespace {

// A degree of latitude is taken as 111195 metres, and one of longitude as that times the cosine of
// 47 for every spot. 400 metres north give 47.0036, 1000 metres east give 9.0132.
struct Spot {
    double east, north;  // metres from the town's south-western corner
    double Latitude() const { return 47 + north / 111195; }
    double Longitude() const { return 9 + east / (111195 * std::cos(47 * M_PI / 180)); }
};

// Main Street leads east. Church Road turns north to Hill Road, where number 5 is; East Street does so
// further on.
constexpr Spot kStart{0, 0}, kCamera{550, 0}, kChurch{1000, 0}, kMissed{1120, 0}, kEast{1500, 0},
    kHillWest{1000, 400}, kHillEast{1500, 400}, kHouse{1250, 400};

// Nodes and ways share one counter for their ids but gather in two texts, so Text puts the nodes
// before the ways that refer to them, whatever the order of calls. Tags go in unescaped and must
// not contain single quotes, < or &.
class Extract {
public:
    int Node(Spot at, const std::string& tags = {}) {
        text_ += "<node id='" + std::to_string(++last_) + "' version='1' lat='" +
                 std::to_string(at.Latitude()) + "' lon='" + std::to_string(at.Longitude()) + "'>" + tags +
                 "</node>\n";
        return last_;
    }
    void Way(const std::vector<int>& nodes, const std::string& tags) {
        ways_ += "<way id='" + std::to_string(++last_) + "' version='1'>";
        for (const int node : nodes) ways_ += "<nd ref='" + std::to_string(node) + "'/>";
        ways_ += tags + "</way>\n";
    }
    static std::string Tag(const std::string& key, const std::string& value) {
        return "<tag k='" + key + "' v='" + value + "'/>";
    }
    std::string Text() const { return "<osm version='0.6'>\n" + text_ + ways_ + "</osm>\n"; }

private:
    int last_ = 0;
    std::string text_, ways_;
};

std::string Town() {
    Extract town;
    const auto tag = Extract::Tag;
    const auto street = [&](const char* name) { return tag("highway", "secondary") + tag("name", name); };
    // Streets are joined by using the same node, so each crossing is made once and its id goes
    // into both ways.
    const int start = town.Node(kStart), church = town.Node(kChurch), east = town.Node(kEast),
              hillWest = town.Node(kHillWest), hillEast = town.Node(kHillEast);
    town.Way({start, church, east}, street("Main Street"));
    town.Way({church, hillWest}, street("Church Road"));
    town.Way({east, hillEast}, street("East Street"));
    town.Way({hillWest, hillEast}, street("Hill Road"));
    // The houses stand 10 metres north of Hill Road. Their tags write it with a hyphen, the road
    // and the driver with a space, and the search must bring them together.
    for (const auto& [number, at] : {std::pair{"1", 1050.0}, {"5", 1250.0}, {"9", 1450.0}})
        town.Node({at, 410}, tag("addr:street", "Hill-Road") + tag("addr:housenumber", number));
    // Riverland reaches from -900 to 2400 metres eastwards and encloses Bridgetown, from -600 to
    // 2100. The first corner is repeated to close the ring.
    for (const auto& [name, level, margin] :
         {std::tuple{"Riverland", "2", 900.0}, {"Bridgetown", "8", 600.0}}) {
        const int corner = town.Node({-margin, -margin});
        town.Way({corner, town.Node({1500 + margin, -margin}), town.Node({1500 + margin, 400 + margin}),
                  town.Node({-margin, 400 + margin}), corner},
                 tag("boundary", "administrative") + tag("admin_level", level) + tag("name", name));
    }
    return town.Text();
}

// A receiver in a car. It goes on telling where it stands, a fix a second by its own clock, but faster.
class Car {
public:
    // The thread starts at once and uses the other members, so thread_ must stay the last one
    // declared. The destructor joins it before they go.
    explicit Car(Spot at) : at_(at), to_(at), thread_([this] { Run(); }) {}
    ~Car() { stopped_ = true, thread_.join(); }

    void DriveTo(Spot to) {
        const std::scoped_lock lock(mutex_);
        to_ = to;
    }
    bool Arrived() {
        const std::scoped_lock lock(mutex_);
        return Metres() < 1;
    }
    const std::string& Port() const { return cable_.Path(); }

private:
    // 14 metres in a second of the car's clock are about 50 km/h. With 80 ms between fixes the
    // drive runs 12.5 times faster than that clock.
    static constexpr double kMetresPerFix = 14;
    static constexpr auto kBetweenFixes = std::chrono::milliseconds(80);

    double Metres() const { return std::hypot(to_.east - at_.east, to_.north - at_.north); }

    void Run() {
        double course = 90;
        // The pause stands in the loop's head, where the lock of the body is already released, so
        // DriveTo and Arrived get in between two fixes.
        for (int second = 0; !stopped_; second++, std::this_thread::sleep_for(kBetweenFixes)) {
            const std::scoped_lock lock(mutex_);
            // Goes the full 14 metres or the rest of the way: with 10 left the share is 1 and the
            // car lands on the spot. A standing car also takes 1, which avoids a division by zero.
            const double left = Metres(), share = left > kMetresPerFix ? kMetresPerFix / left : 1;
            // Degrees clockwise from north, 270 for a drive west. A standing car keeps its last
            // course.
            if (left > 0)
                course =
                    std::fmod(std::atan2(to_.east - at_.east, to_.north - at_.north) * 180 / M_PI + 360, 360);
            at_ = {at_.east + (to_.east - at_.east) * share, at_.north + (to_.north - at_.north) * share};
            Say(second, left > 0 ? kMetresPerFix : 0, course);
        }
    }

    void Say(int second, double speed, double course) {
        // Puts degrees and minutes into one number: 47.0036 becomes 4700.216.
        const auto minutes = [](double degrees) {
            return std::floor(degrees) * 100 + std::fmod(degrees, 1) * 60;
        };
        // Hours, minutes and seconds as digits, from 10:00:00 on: second 3725 gives 110205.
        const int clock = 100000 + second / 3600 * 10000 + second / 60 % 60 * 100 + second % 60;
        char place[60], body[120];
        std::snprintf(place, sizeof place, "%010.5f,N,%011.5f,E", minutes(at_.Latitude()),
                      minutes(at_.Longitude()));
        // The speed goes out in knots, 14 m/s as 27.2. Both sentences carry the same time and
        // place, so they describe one fix.
        std::snprintf(body, sizeof body, "GPRMC,%d.00,A,%s,%.1f,%.1f,140721,,,A", clock, place,
                      speed * 3600 / 1852, course);
        Send(body);
        std::snprintf(body, sizeof body, "GPGGA,%d.00,%s,1,09,0.9,450.0,M,47.0,M,,", clock, place);
        Send(body);
    }

    void Send(const char* body) {
        // The checksum is the exclusive or of the characters between $ and *.
        int sum = 0;
        for (const char* c = body; *c; c++) sum ^= *c;
        char sentence[140];
        std::snprintf(sentence, sizeof sentence, "$%s*%02X\r\n", body, sum);
        cable_.Write(sentence);
    }

    PseudoTerminal cable_;
    std::mutex mutex_;
    Spot at_, to_;
    std::atomic<bool> stopped_ = false;
    std::thread thread_;
};

class Driver : public Journey {
protected:
    // The program notes what it does and says.
    bool Hears(const std::string& phrase) {
        // Looks only behind the last phrase heard, so phrases must be asked for in the order in
        // which they are logged. When time runs out, the mark stays where it was.
        return RunningProgram::WaitUntil([&] {
            const size_t found = Read(settings / "varnogps.log").find(phrase, heard_);
            if (found == std::string::npos) return false;
            heard_ = found + phrase.size();
            return true;
        });
    }
    static bool Sees(unsigned colour) {  // anywhere in the window
        return RunningProgram::WaitUntil(
            [&] { return RunningProgram::Where(colour, 0, 100, 1200, 700).width > 0; });
    }

private:
    size_t heard_ = 0;
};

TEST_F(Driver, IsGuidedToAnAddressOnAMapOfHisOwn) {
    constexpr unsigned kRoute = 0x00FF00, kFocusRing = 0x3584E4, kStreet = 0xFAF0A8;
    const Path speaker = home / "speaker.raw";
    // Makes a file of ALSA's default device, so speech needs no sound card and leaves bytes to
    // check. The variables must be set before Start for the program to inherit them.
    Write(home / "sound.conf", "pcm.default { type file; slave.pcm { type null }; file \"" +
                                   speaker.string() + "\"; format raw }\n");
    setenv("ALSA_CONFIG_PATH", (home / "sound.conf").c_str(), 1);
    Write(Path(getenv("HOME")) / "Documents/VarnoGPS/Radars/cameras.gpx",
          "<gpx version='1.1' xmlns='http://www.topografix.com/GPX/1/1'><wpt lat='" +
              std::to_string(kCamera.Latitude()) + "' lon='" + std::to_string(kCamera.Longitude()) +
              "'><name>Main Street</name></wpt></gpx>");
    Write(home / "town.osm", Town());
    const Path converter = Path(TEST_FIXTURES).parent_path().parent_path() / "mapimport/sources_from_osm.py";
    const std::string convert = "/usr/bin/python3 " + converter.string() + " " +
                                (home / "town.osm").string() + " " + (home / "land").string() +
                                " --formats shp";
    ASSERT_EQ(system(convert.c_str()), 0);

    // Sends from here on, so the search for a GPS meets a port that already speaks.
    Car car(kStart);
    setenv("VARNOGPS_PORTS", car.Port().c_str(), 1);
    Start({}, {CMD_MakeRoadMap, CMD_FindGps, CMD_GoToAddress});
    Do(CMD_MakeRoadMap, "Make a road map from a job file");
    ChooseFile("Make a road map from a job file", home / "land/shp/map.creator");
    ASSERT_TRUE(Hears("Elimina Objeto : Riverland_ed1_V26_1.vmap"));  // made and tested
    ASSERT_TRUE(WaitForWindow("Riverland_ed1_V26_1.vmap"));
    ASSERT_TRUE(Sees(kStreet));

    Do(CMD_FindGps);
    ASSERT_TRUE(Hears("A GPS has been found"));
    AnswerBox("Return");
    RunningProgram::Keys("F9");
    ASSERT_TRUE(Hears("conngps_en"));

    Do(CMD_GoToAddress, "Find an address");
    ASSERT_TRUE(Sees(kFocusRing));                 // the first field is ready
    RunningProgram::Type("Bridget\tHill Road 5");  // as it stands on letters
    RunningProgram::Keys("Return");                // each field searches first
    RunningProgram::Picture("driver-address");
    RunningProgram::Keys("Return");
    AnswerBox("Return");  // "Follow the roads?"
    EXPECT_TRUE(Sees(kRoute));

    // The camera at 550 metres comes before the turn at 1000, and Hears relies on that order.
    car.DriveTo(kChurch);
    EXPECT_TRUE(Hears("red_alert"));
    RunningProgram::Picture("driver-camera");
    EXPECT_TRUE(Hears("turnleft"));
    RunningProgram::Picture("driver-turn");
    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return car.Arrived(); }));
    // Straight on, 120 metres past the turn, to leave the route.
    car.DriveTo(kMissed);
    EXPECT_TRUE(Hears("ruta recalculada"));
    RunningProgram::Picture("driver-new-route");
    for (const Spot corner : {kChurch, kHillWest}) {  // back, and up to the hill
        car.DriveTo(corner);
        EXPECT_TRUE(RunningProgram::WaitUntil([&] { return car.Arrived(); }));
    }
    EXPECT_TRUE(Hears("turnright"));
    car.DriveTo(kHouse);
    EXPECT_TRUE(Hears("arrive"));
    RunningProgram::Picture("driver-arrival");
    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return exists(speaker) && file_size(speaker) > 0; }));
    RunningProgram::Keys("F9");
    ASSERT_TRUE(Hears("EndThread"));
    Quit();
}

}  // namespace
