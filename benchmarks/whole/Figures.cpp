// The figures that count most, in one table. The program is started as its user sees it, in a window of
// 1920 x 1080, and where pixels count, also in one of 3840 x 2160. Whatever it is compared with is measured
// in turn with it, and of each the fastest run counts.
//
// IDLE_SECONDS=3600 watches the idle program for an hour. PICTURES=FOLDER leaves pictures of the scenes
// there.
#include <sys/prctl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <sstream>
#include <thread>

#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"
#include "view/ViewScene.h"
#include "view/files/AutomaticWorkspace.h"
#include "whole/Scenery.h"
#include "whole/Window.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

double SecondsSince(Clock::time_point start) {
    return std::chrono::duration<double>(Clock::now() - start).count();
}

std::string Number(double value, int digits = 0) {
    char text[40];
    std::snprintf(text, sizeof text, "%.*f", digits, value);
    return text;
}

void Run(const std::string& command) {
    if (std::system(command.c_str())) throw std::runtime_error("failed: " + command);
}

struct Row {
    std::string work, ours, target;
    bool reached;
    std::string dense = {};  // `ours` on the larger screen
};

// The window fills it.
struct Screen {
    int width = 0, height = 0;
    Screen() {
        const char* size = getenv("SCREEN");
        if (!size || std::sscanf(size, "%dx%d", &width, &height) != 2)
            throw std::runtime_error("SCREEN isn't set");
    }
    double Megabytes() const { return width > 1920 ? 1800 : 1600; }  // that panning may take
};

// ---- The running program

// The map fills the window, but for menu and toolbars.
void PrepareSettings() {
    const fs::path settings = fs::path(getenv("XDG_DATA_HOME")) / "VarnoGPS/gps.ini";
    fs::remove_all(settings.parent_path());
    fs::create_directories(settings.parent_path());
    const Screen screen;
    std::ofstream(settings) << "[Windows]\nUIWindowBounds=0,0," << screen.width << "," << screen.height
                            << ",1\n[Panels]\nLayout=none\n";
}

struct Usage {
    double processorSeconds = 0, megabytes = 0;
    double own = 0;  // of these, all but the pages of files, which the kernel drops and reads as it likes
};
Usage UsageOf(int pid) {
    const std::string folder = "/proc/" + std::to_string(pid);
    std::string text;
    std::getline(std::ifstream(folder + "/stat"), text);
    std::istringstream fields(text.substr(text.rfind(')') + 2));
    constexpr int kFieldsBefore = 11;
    for (int i = 0; i < kFieldsBefore; i++) fields >> text;
    long user = 0, system = 0, pages = 0;
    fields >> user >> system;
    std::ifstream(folder + "/statm") >> text >> pages;
    const double megabytes = double(pages) * getpagesize() / 1e6;
    long ofFiles = 0;  // kB
    std::ifstream status(folder + "/status");
    while (std::getline(status, text) && std::sscanf(text.c_str(), "RssFile: %ld", &ofFiles) != 1) {
    }
    return {double(user + system) / double(sysconf(_SC_CLK_TCK)), megabytes,
            megabytes - double(ofFiles) * 1024 / 1e6};
}

// The program has nothing more to do.
void WaitUntilSettled(const RunningProgram& program) {
    constexpr int kQuietSteps = 6;
    constexpr double kLittle = 0.03;
    for (int quiet = 0; quiet < kQuietSteps;) {
        const double before = UsageOf(program.Pid()).processorSeconds;
        std::this_thread::sleep_for(250ms);
        quiet = UsageOf(program.Pid()).processorSeconds - before < kLittle && program.Windows().size() == 1
                    ? quiet + 1
                    : 0;
    }
}

// The hand pushes the map to and fro, as fast as one still can read it.
std::string Sweep(int from, int to) {
    constexpr int kStep = 5;  // pixels in 4 ms
    std::string actions;
    for (int i = 0; i <= std::abs(to - from); i += kStep)
        actions += " mousemove " + std::to_string(from + (to > from ? i : -i)) + " " +
                   std::to_string(540 + i / 4) + " sleep 0.004";
    return actions;
}

Row Panning(const Scenery& scenery) {
    constexpr int kSweeps = 12, kFewest = 30, kLeft = 500, kRight = 1400;
    constexpr double kPictures = 59;  // the toolkit asks for 60 a second at most
    PrepareSettings();
    std::vector<std::string> files{scenery.map, scenery.waypoints};
    files.insert(files.end(), scenery.tracks.begin(), scenery.tracks.end());
    RunningProgram program(files);
    program.WaitForWindows(1);
    WaitUntilSettled(program);
    program.Picture("panning");
    PaintedPictures pictures(program.Windows()[0]);
    Run("xdotool mousemove 500 540 mousedown 1");
    double best = 0, least = 1e9;
    Usage usage;
    for (int i = 0; i < kSweeps; i++) {
        const double before = UsageOf(program.Pid()).processorSeconds;
        std::thread hand([&] { Run("xdotool" + (i % 2 ? Sweep(kRight, kLeft) : Sweep(kLeft, kRight))); });
        const auto count = pictures.CountUntilQuiet(300ms);
        hand.join();
        usage = UsageOf(program.Pid());
        if (count.pictures < kFewest) continue;  // the machine was busy with something else
        best = std::max(best, count.PerSecond());
        least = std::min(least, 1000 * (usage.processorSeconds - before) / count.pictures);
    }
    program.Picture("panned");
    Run("xdotool sleep 0.3 mouseup 1");
    return {"panning over 10 million track points and 100,000 waypoints",
            Number(best, 1) + " pictures/s, " + Number(best > 0 ? least : 0, 1) + " ms for each; " +
                Number(usage.megabytes) + " MB",
            "60 pictures/s; 1600 MB, dense 1800",
            best >= kPictures && usage.megabytes < Screen().Megabytes()};
}

// The picture of the track stands in the middle of the window.
bool ShowsTrack(unsigned colour) {
    const Screen screen;
    const std::vector<unsigned> row = RunningProgram::Pixels(0, screen.height / 2, screen.width, 1);
    return std::ranges::count(row, colour) > 10;
}

// From the command to the painted window, by the pictures of the toolbar.
double SecondsToStart() {
    constexpr int kToolbarColours = 50;
    const auto start = Clock::now();
    RunningProgram program;
    while (program.Windows().empty() || RunningProgram::Colours(0, 30, 400, 40) < kToolbarColours) {
    }
    const double seconds = SecondsSince(start);
    program.Close();
    if (program.WaitForExit() != 0) throw std::runtime_error("the program didn't end well");
    return seconds;
}

// A file named on the command line is opened once the window stands, so the start is taken off.
void StartAndOpen(const Scenery& scenery, std::vector<Row>& rows) {
    constexpr int kTurns = 6;
    double start = 1e9, whole = 1e9, gdal = 1e9;
    PrepareSettings();
    SecondsToStart();  // the first one after the installation isn't warm
    for (int i = 0; i < kTurns; i++) {
        start = std::min(start, SecondsToStart());

        auto begun = Clock::now();
        Run("ogrinfo -so -noextent " + scenery.millionPoints.string() + " track_points >/dev/null");
        gdal = std::min(gdal, SecondsSince(begun));

        begun = Clock::now();
        RunningProgram program({scenery.millionPoints});
        while (!ShowsTrack(Scenery::kTrackColour)) std::this_thread::sleep_for(5ms);
        whole = std::min(whole, SecondsSince(begun));
        if (!i) program.Picture("gpx");
    }
    rows.push_back(
        {"start to the painted window, warm, with all plug-ins", Number(start, 2) + " s", "1 s", start < 1});
    rows.push_back({"opening a GPX of a million points, until it is painted", Number(whole - start, 2) + " s",
                    "GDAL reads it in " + Number(gdal, 2) + " s", whole - start < gdal});
}

// ---- The same on a larger screen

constexpr const char* kDenseScreen = "3840x2160";

void PrintRows(const std::vector<Row>& rows) {
    for (const Row& row : rows) std::cout << row.work << "\t" << row.ours << "\t" << row.reached << "\n";
}

void AddDense(const std::string& program, std::vector<Row>& rows) {
    const std::string results = std::string(getenv("HOME")) + "/dense";
    Run(std::string("SCREEN=") + kDenseScreen + " " RUN_ONE " display " + program + " dense >" + results);
    std::ifstream file(results);
    std::string work, figures, reached;
    while (std::getline(file, work, '\t') && std::getline(file, figures, '\t') &&
           std::getline(file, reached)) {
        const auto row = std::ranges::find(rows, work, &Row::work);
        if (row == rows.end()) throw std::runtime_error("no row for " + work);
        row->dense = figures;
        row->reached &= reached == "1";
    }
}

// ---- In this process

Row ShowingHugeMap(const Scenery& scenery) {
    constexpr double kMegabytes = 60;
    ViewScene scene;
    OpenFactoryWorkspace(*scene.view);
    scene.Paint();
    const double before = UsageOf(getpid()).megabytes;
    const auto start = Clock::now();
    scene.view->Abre_Archivo(scenery.map.c_str(), nullptr, nullptr, OPEN_MakeVisible);
    for (bool repaint = true; std::exchange(repaint, false);) {
        scene.Paint();
        while (scene.view->Tool<ViewPainter>().Unfinished(repaint) && !repaint)
            std::this_thread::sleep_for(1ms);
    }
    const double seconds = SecondsSince(start);
    const double cache = double(TVisorVarnoGPSFormat_Cache::Memoria_Usada_Cache()) / 1e6;
    const double more = UsageOf(getpid()).megabytes - before - cache;
    if (const char* folder = getenv("PICTURES"))
        scene.picture.SaveFile_BMP((std::string(folder) + "/huge.bmp").c_str());
    return {"showing a raster map of 200,000 pixels square",
            Number(seconds, 2) + " s; its cache of " + Number(cache) + " MB, and " + Number(more) + " MB",
            "1 s; 60 MB", seconds < 1 && more < kMegabytes};
}

// ---- By the benchmarks of the rooms

// The fastest times by name, in the unit of the benchmark.
std::map<std::string, double> Fastest(const std::string& room, const std::string& filter) {
    const std::string results = std::string(getenv("HOME")) + "/results.csv";
    Run(BUILD_FOLDER "/benchmarks/bench_" + room + " --benchmark_filter='" + filter +
        "' --benchmark_repetitions=5 --benchmark_enable_random_interleaving=true --benchmark_format=csv >" +
        results + " 2>/dev/null");
    std::map<std::string, double> times;
    std::ifstream file(results);
    for (std::string line; std::getline(file, line);) {
        std::istringstream fields(line);
        std::string name, iterations, time;
        std::getline(fields, name, ','), std::getline(fields, iterations, ','),
            std::getline(fields, time, ',');
        if (name.size() < 2 || name[0] != '"') continue;
        const auto [known, isNew] = times.try_emplace(name.substr(1, name.size() - 2), 1e9);
        known->second = std::min(known->second, std::atof(time.c_str()));
    }
    return times;
}

Row Compared(const char* work, const std::string& room, const std::string& ours, const std::string& theirs,
             const char* library, double share) {
    const auto times = Fastest(room, "^(" + ours + "|" + theirs + ")$");
    const double time = times.at(ours), target = times.at(theirs) * share;
    return {work, Number(time, 2) + " ms",
            (share < 1 ? "half of " : "") + std::string(library) + ": " + Number(target, 2) + " ms",
            time <= target};
}

// ---- The idle program, on a display of its own

void WatchIdle() {
    // Else the kernel joins small pages of the heap into huge ones, whenever it finds time, and counts the
    // gaps that it fills as the program's.
    prctl(PR_SET_THP_DISABLE, 1, 0, 0, 0);
    RunningProgram program;
    program.WaitForWindows(1);
    WaitUntilSettled(program);
    std::this_thread::sleep_for(100s);  // without a network, tiles are asked for again ever less often
    const Usage before = UsageOf(program.Pid());
    const char* seconds = getenv("IDLE_SECONDS");
    const int watched = seconds ? std::atoi(seconds) : 120;
    std::this_thread::sleep_for(std::chrono::seconds(watched));
    const Usage after = UsageOf(program.Pid());
    std::cout << watched << " " << after.processorSeconds - before.processorSeconds << " "
              << after.own - before.own << "\n";
}

Row Idle(FILE* watcher) {
    constexpr double kShare = 0.005, kMegabytes = 1;
    int watched = 0;
    double seconds = 0, grown = 0;
    const bool told = std::fscanf(watcher, "%d %lf %lf", &watched, &seconds, &grown) == 3;
    pclose(watcher);
    return {"the idle program",
            Number(seconds, 2) + " s of the processor in " + std::to_string(watched) + " s; " +
                Number(grown, 1) + " MB more",
            "next to nothing; no growth", told && seconds < kShare * watched && grown < kMegabytes};
}

}  // namespace

int main(int argc, char** argv) {
    const std::string_view part = argc > 1 ? argv[1] : "";
    if (part == "idle") return WatchIdle(), 0;
    const std::string program = fs::canonical(argv[0]).string();
    FILE* const idle = part.empty() ? popen((RUN_ONE " display " + program + " idle").c_str(), "r") : nullptr;
    const Scenery scenery(BUILD_FOLDER "/figures");
    std::vector<Row> rows;
    StartAndOpen(scenery, rows);
    rows.push_back(Panning(scenery));
    if (part == "dense") return PrintRows(rows), 0;
    AddDense(program, rows);
    rows.push_back(ShowingHugeMap(scenery));
    rows.push_back(Compared("a picture of a town from a fast vector map", "vectormaps", "Paint/fast/5",
                            "PaintWithMapnik/5", "Mapnik", 0.5));
    rows.push_back(Compared("a route across the extract", "routing", "AcrossTheExtract",
                            "AcrossTheExtract_Routino", "Routino", 1));
    rows.push_back(Idle(idle));

    const auto print = [](const Row& row, const char* result) {
        std::printf("%-63s%-48s%-48s%-38s%s\n", row.work.c_str(), row.ours.c_str(), row.dense.c_str(),
                    row.target.c_str(), result);
    };
    print({"work", "ours", "must reach", true, kDenseScreen}, "");
    for (const Row& row : rows) print(row, row.reached ? "reached" : "MISSED");
    return std::ranges::all_of(rows, &Row::reached) ? 0 : 1;
}
