#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <random>
#include <set>

#include "support/Desktop.h"
#include "support/RunningProgram.h"

// Somebody who doesn't know what he does: random commands, clicks, drags, keys and words for the real
// program, with data of every kind open. It must neither fall nor hang, and every dialog must close again.
//
// The suite does it for some seconds. For longer, in another edition, and with more data (which is copied):
//     RANDOM_SECONDS=600 RANDOM_SEED=7 RANDOM_EDITION=Ulsen RANDOM_DATA=FOLDER
// Then every step is told. RANDOM_START=N begins with the start of that number, to repeat it; one with an odd
// number finds the settings that the one before has left.

namespace {

namespace fs = std::filesystem;

std::string Wish(const char* name, const char* usual) {
    const char* const value = getenv(name);
    return value ? value : usual;
}

const bool kLongRun = getenv("RANDOM_SECONDS");
constexpr int kPause = 300000;  // microseconds

void Write(const fs::path& file, const std::string& text) {
    fs::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << text;
}

// ---- The data: a valley around 42.5° N, 1.5° E, so that all lie over each other

void WriteWalk(const fs::path& folder) {
    std::string track, route, places;
    const auto point = [](const char* kind, int i, const std::string& inner) {
        return std::string("<") + kind + " lat='" + std::to_string(42.5 + 0.04 * std::sin(i / 9.0)) +
               "' lon='" + std::to_string(1.5 + i * 0.0005) + "'><ele>" + std::to_string(1500 + i % 50 * 9) +
               "</ele>" + inner + "</" + kind + ">";
    };
    for (int i = 0; i < 240; i++) {
        char time[60];
        std::snprintf(time, sizeof time, "<time>2021-07-14T%02d:%02d:00Z</time>", 8 + i / 60, i % 60);
        track += point("trkpt", i, time);
        if (i % 40 == 0) route += point("rtept", i, "<name>R" + std::to_string(i) + "</name>");
        if (i % 30 == 0) places += point("wpt", i, "<name>Hut " + std::to_string(i) + "</name>");
    }
    const std::string begin = "<gpx version='1.1'>", end = "</gpx>";
    Write(folder / "walk.gpx", begin + "<trk><name>Walk</name><trkseg>" + track + "</trkseg></trk>" + end);
    Write(folder / "plan.gpx", begin + "<rte><name>Plan</name>" + route + "</rte>" + end);
    Write(folder / "huts.gpx", begin + places + end);
}

void WriteRelief(const fs::path& folder) {
    constexpr int kSide = 60;
    std::string heights =
        "ncols 60\nnrows 60\nxllcorner 1.4\nyllcorner 42.4\ncellsize 0.004\nNODATA_value -9999\n";
    for (int i = 0; i < kSide * kSide; i++)
        heights += std::to_string(1200 + int(400 * std::sin(i / kSide / 7.0) * std::cos(i % kSide / 9.0))) +
                   (i % kSide == kSide - 1 ? "\n" : " ");
    Write(folder / "relief.asc", heights);
}

void WriteVectorMaps(const fs::path& folder) {
    Write(folder / "air.txt",
          "AC R\nAN Upper Valley\nAL GND\nAH 5000ft AMSL\nDP 42:25:00 N 001:28:00 E\n"
          "DP 42:34:00 N 001:28:00 E\nDP 42:34:00 N 001:36:00 E\n\n"
          "AC D\nAN Town\nAL 1000ft AGL\nAH FL95\nV X=42:30:00 N 001:33:00 E\nDC 3\n");
    Write(folder / "town.mp",
          "[IMG ID]\nID=12345678\nName=Town\nLevels=2\nLevel0=24\nLevel1=20\nZoom0=0\nZoom1=1\n[END-IMG ID]\n"
          "[POLYLINE]\nType=0x6\nLabel=Main Street\nData0=(42.49,1.50),(42.50,1.52),(42.52,1.53)\n[END]\n"
          "[POLYGON]\nType=0x3c\nLabel=Lake\nData0=(42.50,1.54),(42.51,1.56),(42.49,1.57)\n[END]\n"
          "[POI]\nType=0x2a00\nLabel=Inn\nData0=(42.505,1.53)\n[END]\n");
}

// One picture, as a calibrated map and as a photo that knows its place.
void WritePictures(const fs::path& folder) {
    constexpr int kSide = 60;
    std::string pixels = "P6 60 60 255\n";
    for (int i = 0; i < kSide * kSide; i++) pixels += {char(i / kSide * 4), char(i % kSide * 4), char(120)};
    const fs::path drawn = folder / "sheet.ppm";
    Write(drawn, pixels);
    const std::string commands =
        "cd " + folder.string() +
        " && convert sheet.ppm sheet.png && convert sheet.ppm -resize 600x400 photo.jpg"
        " && exiftool -q -overwrite_original -GPSLatitude=42.51 -GPSLatitudeRef=N"
        " -GPSLongitude=1.55 -GPSLongitudeRef=E photo.jpg";
    ASSERT_EQ(std::system(commands.c_str()), 0);
    fs::remove(drawn);
    Write(folder / "sheet.imp",
          "VarnoGPS MAP File\n<Header>\nVersion=2\nProjection=1,Latitude/Longitude,\nCoordinates=1\n"
          "Datum=WGS 84\n</Header>\n<Map>\nBitmap=sheet.png\nBitmapWidth=60\nBitmapHeight=60\n</Map>\n"
          "<Calibration>\nP0=0,0,A,42.56,1.45\nP1=60,60,A,42.44,1.65\n</Calibration>\n");
}

// Such files are opened by another that names them.
bool IsCompanion(const fs::path& file) {
    constexpr std::string_view kKinds[] = {".png", ".bil", ".prj", ".dbf", ".shx", ".cpg", ".jgw"};
    return std::ranges::count(kKinds, file.extension().string()) > 0;
}

// What is there to open. What an earlier start has spoiled is whole again.
std::vector<fs::path> MakeData(const fs::path& folder) {
    fs::remove_all(folder);
    if (const std::string more = Wish("RANDOM_DATA", ""); !more.empty())
        fs::copy(more, folder, fs::copy_options::recursive);
    fs::create_directories(folder);
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        fs::permissions(entry, fs::perms::owner_write, fs::perm_options::add);
    WriteWalk(folder);
    WriteRelief(folder);
    WriteVectorMaps(folder);
    WritePictures(folder);
    std::vector<fs::path> files;
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (!IsCompanion(entry.path())) files.push_back(entry.path());
    std::ranges::sort(files);
    return files;
}

// ---- Who plays

struct Command {
    int id;
    const char* name;
};
constexpr Command kCommands[] = {
#define COMMAND(constant, id, ...) {id, #constant},
#include "commands/commands.def"
#undef COMMAND
};

constexpr const char* kKeys[] = {
    "Return", "Return", "Tab",       "Tab",       "shift+Tab", "Down",   "Up",     "Left",   "Right",
    "space",  "Delete", "BackSpace", "Page_Down", "Page_Up",   "Home",   "End",    "Insert", "shift+Down",
    "ctrl+a", "ctrl+c", "ctrl+v",    "ctrl+x",    "ctrl+z",    "ctrl+y", "ctrl+f", "ctrl+s", "F2",
    "F3",     "F5",     "F6",        "plus",      "minus",     "F10"};
constexpr const char* kWords[] = {"42.5",   "-1", "0",      "1e9", "99999999999", "1:25000", "Hut",  "a'b\"c",
                                  "%s%n%d", "",   "x = 3;", "12",  "2021-07-14",  "N42 30",  "* ?<", "Ñandú"};

class Player {
public:
    Player(int seed, int start, const fs::path& home, const std::vector<fs::path>& data)
        : random_(unsigned(seed * 1000 + start)),
          home_(home),
          settings_(home / "data/VarnoGPS"),
          data_(data) {
        Tell("start " + std::to_string(start) + " of seed " + std::to_string(seed));
    }

    void Play(int steps, const std::function<bool()>& enough);
    std::string Steps() const { return steps_; }

private:
    int Below(int n) { return n > 0 ? int(random_() % unsigned(n)) : 0; }  // the same on every machine
    template <class List>
    const auto& OneOf(const List& list) {
        return list[size_t(Below(int(std::size(list))))];
    }

    std::pair<int, int> PointIn(
        const RunningProgram::Place& w) {  // what lies beside the screen gives its edge
        return {std::max(w.x + Below(w.width), 0), std::max(w.y + Below(w.height), 0)};
    }
    void Tell(const std::string& what);
    void GiveKeys();
    void Step();
    void PlayIn(const RunningProgram::Place& window);
    void AnswerFileDialog();
    void Leave(Desktop::Window dialog);
    void End(RunningProgram& program);
    void CheckLog() const;
    void TakePicture(const RunningProgram::Place& dialog);

    std::mt19937 random_;
    fs::path home_, settings_;
    std::vector<fs::path> data_;
    std::vector<std::pair<std::string, std::string>> commands_;  // the key, and what it runs
    Desktop desktop_;
    Desktop::Window main_ = 0, dialog_ = 0;
    int in_dialog_ = 0, number_ = 0;
    std::string steps_;
};

void Player::Tell(const std::string& what) {
    const std::string line = std::to_string(number_) + ": " + what + "\n";
    steps_ += line;
    if (kLongRun) std::cout << line << std::flush;
}

// There are more commands than keys: each start has others.
void Player::GiveKeys() {
    std::string file = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<Menu>\n";
    const auto give = [&](const std::string& ours, const std::string& theirs) {
        const Command& c = OneOf(kCommands);
        commands_.emplace_back(theirs, c.name);
        file += "<Item id=\"" + std::to_string(c.id) + "\" key=\"" + ours + "\"/>\n";
    };
    for (const auto& [ours, theirs] : {std::pair<std::string, std::string>{"Ctrl+", "ctrl+"},
                                       {"Ctrl+Shift+", "ctrl+shift+"},
                                       {"Ctrl+Alt+", "ctrl+alt+"},
                                       {"Ctrl+Alt+Shift+", "ctrl+alt+shift+"}}) {
        for (char c = 'A'; c <= 'Z'; c++) give(ours + c, theirs + char(c - 'A' + 'a'));
        for (int f = 1; f <= 12 && ours.find("Alt") == ours.npos; f++)  // those with Alt are the system's
            give(ours + "F" + std::to_string(f), theirs + "F" + std::to_string(f));
    }
    Write(settings_ / "keys.vxml", file + "</Menu>\n");
}

// A name or a file of ours, and never a click: it could lead to the files of others.
void Player::AnswerFileDialog() {
    const std::string name = (Below(3) ? OneOf(data_) : home_ / ("new" + std::to_string(Below(9)))).string();
    if (Below(4) == 0) {
        Tell("leaves the file dialog");
        return RunningProgram::Keys("Escape");
    }
    Tell("names the file " + name);
    RunningProgram::Keys("ctrl+a");
    RunningProgram::Type(name);
    usleep(kPause);  // the toolkit's dialog complains when it can't finish its list of names first
    RunningProgram::Keys("Return");
}

void Player::Leave(Desktop::Window dialog) {
    constexpr int kTries = 12;
    Tell("leaves \"" + desktop_.Title(dialog) + "\"");
    if (in_dialog_ % 2)
        RunningProgram::Keys("Escape");
    else
        desktop_.Close(dialog);
    if (in_dialog_ > kTries * 3) {
        RunningProgram::Picture("stays-open");
        ADD_FAILURE() << "\"" << desktop_.Title(dialog) << "\" doesn't close";
        in_dialog_ = 0;
    }
}

void Player::PlayIn(const RunningProgram::Place& w) {
    const auto [x, y] = PointIn(w);
    const std::string at = " at " + std::to_string(x) + "," + std::to_string(y);
    const int what = Below(100);
    if (what < 30 && w.id == main_) {
        const auto& [key, command] = OneOf(commands_);
        Tell(command + " by " + key);
        RunningProgram::Keys(key);
    } else if (what < 50) {
        const int times = Below(4) ? 1 : 2;
        Tell((times == 1 ? "click" : "double click") + at);
        RunningProgram::Click(x, y, RunningProgram::Left, times);
    } else if (what < 62) {
        const int entry = 1 + Below(25);
        Tell("entry " + std::to_string(entry) + " of the menu" + at);
        RunningProgram::Click(x, y, RunningProgram::Right);
        std::string keys;
        for (int i = 0; i < entry; i++) keys += "Down ";
        RunningProgram::Keys(keys + (Below(3) ? "Return" : "Right Return"));
    } else if (what < 70) {
        const auto [toX, toY] = PointIn(w);
        Tell("drag" + at + " to " + std::to_string(toX) + "," + std::to_string(toY));
        RunningProgram::Drag(x, y, toX, toY);
    } else if (what < 77) {
        const bool up = Below(2);
        Tell((up ? "wheel up" : "wheel down") + at);
        RunningProgram::Click(x, y, up ? RunningProgram::WheelUp : RunningProgram::WheelDown, 1 + Below(5));
    } else if (what < 92) {
        const char* const key = OneOf(kKeys);
        Tell(std::string("key ") + key);
        RunningProgram::Keys(key);
    } else if (what < 98) {
        const char* const word = OneOf(kWords);
        Tell(std::string("types ") + word);
        RunningProgram::Type(word);
    } else if (w.id == main_) {
        const int width = 300 + Below(980), height = 200 + Below(680);
        Tell("resizes to " + std::to_string(width) + "x" + std::to_string(height));
        desktop_.Resize(w.id, width, height);
    }
}

// One for each look of a dialog, into the folder PICTURES.
void Player::TakePicture(const RunningProgram::Place& dialog) {
    static std::set<std::string> taken;
    const std::string size = std::to_string(dialog.width) + "x" + std::to_string(dialog.height);
    if (!getenv("PICTURES") || !taken.insert(desktop_.Title(dialog.id) + size).second) return;
    usleep(kPause);  // until it is painted
    const std::string part =
        size + "+" + std::to_string(std::max(dialog.x, 0)) + "+" + std::to_string(std::max(dialog.y, 0));
    const std::string file = Wish("PICTURES", "") + "/" + std::to_string(taken.size()) + "-" + size + ".png";
    if (std::system(("import -window root -crop " + part + " " + file).c_str()) != 0) Tell("no picture");
}

void Player::Step() {
    constexpr int kPatience = 12;  // steps in one dialog
    number_++;
    main_ = desktop_.Oldest();
    const Desktop::Window active = desktop_.Active();
    const auto place = desktop_.PlaceOf(active);
    if (!place) {
        usleep(kPause);  // a window is on its way
        return desktop_.Activate(main_);
    }
    if (active != std::exchange(dialog_, active)) {
        in_dialog_ = 0;
        if (active != main_) {
            Tell("sees \"" + desktop_.Title(active) + "\"");
            if (kLongRun) TakePicture(*place);
        }
    }
    if (active != main_ && ++in_dialog_ > kPatience) return Leave(active);
    if (desktop_.IsFileDialog(active)) return AnswerFileDialog();
    PlayIn(*place);
}

// As a user would, with whatever answer to its questions; if it then still runs, it is told to end, and asks
// only whether it shall save.
void Player::End(RunningProgram& program) {
    constexpr int kQuestions = 20;
    Tell("ends");
    desktop_.Close(main_);
    for (int i = 0; i < kQuestions && program.Runs(); i++) {
        RunningProgram::Keys(Below(2) ? "Return" : "Escape");
        usleep(kPause);
    }
    if (program.Runs()) program.Signal(SIGTERM);
    for (int i = 0; i < kQuestions && program.Runs(); i++) {
        usleep(kPause);
        RunningProgram::Keys("Escape");
    }
}

void Player::CheckLog() const {
    std::ifstream log(settings_ / "varnogps.log");
    for (std::string line; std::getline(log, line);)
        for (const char* sign : {".cpp:", ".h:", "Missing text", "xception"})
            if (line.find(sign) != line.npos) {
                ADD_FAILURE() << "in the log: " << line;
                break;
            }
}

void Player::Play(int steps, const std::function<bool()>& enough) {
    constexpr int kStartMs = 120000, kPatienceMs = 60000, kEndMs = 60000;  // the checkers are slow
    GiveKeys();
    std::vector<std::string> files;
    constexpr int kUsualFiles = 8;
    for (const fs::path& file : data_)
        if (Below(int(data_.size())) < kUsualFiles) files.push_back(file);
    for (const std::string& file : files) Tell("opens " + file);
    // The toolkit has complaints about its own dialogs, which mustn't end the program.
    RunningProgram program(files, "", {{"G_DEBUG", ""}, {"GSETTINGS_BACKEND", "memory"}});
    ASSERT_TRUE(RunningProgram::WaitUntil([&] { return desktop_.Active() || !program.Runs(); }, kStartMs));
    while (program.Runs() && number_ < steps && !enough()) {
        Step();
        if (const Desktop::Window w = desktop_.Active(); w && !desktop_.Answers(w, kPatienceMs)) {
            ADD_FAILURE() << "it hangs";
            program.Signal(SIGABRT);  // the checkers then tell where
            break;
        }
    }
    if (program.Runs()) End(program);
    EXPECT_EQ(program.WaitForExit(kEndMs), 0);
    if (kLongRun) CheckLog();
}

TEST(TheProgram, BearsWhoeverDoesntKnowWhatHeDoes) {
    constexpr int kSteps = 300;  // of one start
    const fs::path home = getenv("HOME"), settings = home / "data/VarnoGPS";
    const int seed = std::stoi(Wish("RANDOM_SEED", "1")), seconds = std::stoi(Wish("RANDOM_SECONDS", "20"));
    int start = std::stoi(Wish("RANDOM_START", "0"));
    fs::current_path(home);  // for what is saved without a folder
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
    const auto enough = [&] { return std::chrono::steady_clock::now() > end; };
    do {
        if (start % 2 == 0) {
            fs::remove_all(settings);
            Write(settings / "gps.ini", "[General]\nEdition=" + Wish("RANDOM_EDITION", "Perdo") +
                                            "\n[Windows]\nUIWindowBounds=0,0,1200,800,0\n");
        }
        const std::vector<fs::path> data = MakeData(home / "valley");
        Player player(seed, start, home, data);
        player.Play(kSteps, enough);
        if (HasFailure() && !kLongRun) FAIL() << player.Steps();
        start++;
    } while (!enough());
}

}  // namespace
