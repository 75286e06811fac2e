#include <fcntl.h>
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <memory>
#include <regex>
#include <thread>

#include "support/RunningProgram.h"

// The running program records a receiver that gpsd's test tools play, and others read what it has saved.

namespace {

using Path = std::filesystem::path;

// A circle at 10 m/s, a fix a second.
void WriteLog(const Path& file, int fixes) {
    std::ofstream log(file);
    const auto sentence = [&](const char* format, auto... values) {
        char body[100], sum[8];
        std::snprintf(body, sizeof body, format, values...);
        int checksum = 0;
        for (const char* c = body; *c; c++) checksum ^= *c;
        std::snprintf(sum, sizeof sum, "*%02X\r\n", checksum);
        log << '$' << body << sum;
    };
    for (int i = 0; i < fixes; i++) {
        const double turned = i / 30.0, lat = 4706 + 0.162 * std::sin(turned),
                     lon = 930.5 - 0.238 * std::cos(turned);
        sentence("GNRMC,10%02d%02d.00,A,%.5f,N,%011.5f,E,19.4,%.1f,140721,,,A", i / 60, i % 60, lat, lon,
                 turned * 180 / M_PI);
        sentence("GNGGA,10%02d%02d.00,%.5f,N,%011.5f,E,1,09,0.9,%d.0,M,47.0,M,,", i / 60, i % 60, lat, lon,
                 500 + i);
    }
}

// The two numbers of each match in what the command prints.
std::vector<std::pair<double, double>> Pairs(const std::string& command, const char* pattern) {
    std::string text;
    FILE* const pipe = popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;) text += char(c);
    pclose(pipe);
    std::vector<std::pair<double, double>> pairs;
    const std::regex expression(pattern);
    for (std::sregex_iterator match(text.begin(), text.end(), expression), end; match != end; ++match)
        pairs.emplace_back(std::stod((*match)[1]), std::stod((*match)[2]));
    return pairs;
}

TEST(MovingMap, ARecordedLogHoldsWhatGpsdecodeReads) {
    constexpr int kFixes = 150;
    const Path data = Path(getenv("XDG_DATA_HOME")) / "VarnoGPS", log = data / "drive.log",
               trips = data / "trips";
    create_directories(data);
    WriteLog(log, kFixes);
    std::ofstream(data / "gps.ini")
        << "[Windows]\nUIWindowBounds=0,0,1200,800,0\n[Com]\nconfig0=1,0,0,4800,-2,-2,0,0,NMEA,0\n"
        << "[Tracks]\nDefaultTrackFormat=3\n[TiempoReal]\nIntervalo_Grabacion=0\n"
        << "[Directorios]\nRecorded_Tracks4=" << trips.string() << "\n";

    std::unique_ptr<FILE, int (*)(FILE*)> receiver(
        popen(("/usr/bin/python3 " TEST_FIXTURES "/replay_log.py " + log.string()).c_str(), "we"), pclose);
    std::string port;
    ASSERT_TRUE(
        RunningProgram::WaitUntil([&] { return bool(std::ifstream(log.string() + ".port") >> port); }));
    // Once it is unplugged the program looks for it until it ends. Held open as long, its name isn't given to
    // the device of another test.
    ASSERT_GE(open(port.c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC), 0);
    RunningProgram program({}, "", {{"VARNOGPS_PORTS", port}});
    ASSERT_TRUE(program.WaitForWindows(1));
    std::this_thread::sleep_for(std::chrono::seconds(1));

    RunningProgram::Keys("ctrl+F9");  // also starts the GPS
    ASSERT_TRUE(program.WaitForWindows(2));
    ASSERT_TRUE(program.WaitForWindows(1));  // the notice goes by itself
    const auto hasKeys = [&] { return program.Windows().at(0).hasKeys; };
    ASSERT_TRUE(program.WaitUntil(hasKeys));
    RunningProgram::Keys("ctrl+o");
    ASSERT_TRUE(program.WaitUntil([&] { return !hasKeys(); }));
    std::fputs("go\n", receiver.get()), std::fflush(receiver.get());  // while a dialog is open
    ASSERT_TRUE(program.WaitUntil([&] { return exists(trips) && !is_empty(trips); }));
    RunningProgram::Keys("Escape");
    ASSERT_TRUE(program.WaitForWindows(1));
    ASSERT_TRUE(program.WaitUntil([&] { return exists(Path(log.string() + ".read")); }));
    RunningProgram::Picture("moving-map");
    receiver.reset();  // the cable is pulled

    const auto sent = Pairs("gpsdecode < " + log.string(), R"("lat":([\d.]+),"lon":([\d.]+))");
    std::vector<std::pair<double, double>> recorded;
    EXPECT_TRUE(program.WaitUntil([&] {
        recorded =
            Pairs("ogrinfo " + std::filesystem::directory_iterator(trips)->path().string() + " track_points",
                  R"(POINT[ Z]*\(([\d.]+) ([\d.]+))");
        return recorded.size() >= kFixes - 3u;
    }));
    for (size_t i = 1; i < recorded.size();
         i++) {  // gpsdecode needs the first one to learn the sentences' order
        const auto isIt = [&](const auto& fix) {
            return std::hypot(fix.first - recorded[i].second, fix.second - recorded[i].first) < 2e-6;
        };
        EXPECT_TRUE(std::ranges::any_of(sent, isIt)) << i;
    }
}

}  // namespace
