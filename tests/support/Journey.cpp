/*
 * Drives the real program from outside, as a user would, with keys, clicks and file dialogs. SetUp
 * empties the folders, Start writes the settings and a table of keys and then launches the
 * program, and Do presses the key that belongs to a command. Start must therefore be told of each
 * command that Do will use. Keys go to whichever window is active, so the steps first wait for the
 * right one. wmctrl and xdotool have to be installed.
 */
#include "support/Journey.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <string_view>

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kKeys = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";

// Starts over after 36 keys: 0 and 36 are both A and differ only in the modifiers that precede it.
std::string KeyOf(size_t n, const char* with) { return with + std::string(1, kKeys[n % kKeys.size()]); }

// More than one set of keys: the first with Ctrl+Alt+Shift, the second with Alt+Shift.
std::string KeyInFile(size_t n) { return KeyOf(n, n < kKeys.size() ? "Ctrl+Alt+Shift+" : "Alt+Shift+"); }

// Must stay in step with KeyInFile: command 37 is Alt+Shift+B in the file and alt+shift+b when
// pressed.
std::string KeyToPress(size_t n) {
    std::string key = KeyOf(n, n < kKeys.size() ? "ctrl+alt+shift+" : "alt+shift+");
    key.back() = static_cast<char>(std::tolower(static_cast<unsigned char>(key.back())));
    return key;
}

using Windows = std::vector<RunningProgram::Place>;

bool MainWindowHasKeys(const Windows& windows) {
    // The widest window is taken for the main one. The test for empty comes first because max of
    // an empty range is undefined.
    return !windows.empty() && std::ranges::max(windows, {}, &RunningProgram::Place::width).hasKeys;
}

bool BoxHasKeys(const Windows& windows) {
    // Some window has the keys, but not the widest one.
    return std::ranges::any_of(windows, &RunningProgram::Place::hasKeys) && !MainWindowHasKeys(windows);
}

// A step that fails ends the journey: the next ones would only wait for what can't come.
class EndsAtTheFirstFatalFailure : public testing::EmptyTestEventListener {
    void OnTestPartResult(const testing::TestPartResult& result) override {
        // A failed ASSERT in a helper would only return from that helper; the exception leaves the
        // whole test. Failures of EXPECT pass, and the journey goes on.
        if (result.fatally_failed()) throw testing::AssertionException(result);
    }
};

}  // namespace

void Journey::SetUpTestSuite() {
    // Static, because this function runs once for each suite and the listener must be added only
    // once. The list of listeners owns it from then on.
    static const bool listens = [] {
        testing::UnitTest::GetInstance()->listeners().Append(new EndsAtTheFirstFatalFailure);
        return true;
    }();
    (void)listens;
}

void Journey::SetUp() {
    // Nothing of an earlier journey: its speed cameras would take the first colour of a track.
    for (const Path& folder : {settings, home, Path(getenv("HOME")) / "Documents"}) fs::remove_all(folder);
    fs::create_directories(home);
}

void Journey::TearDown() {
    fs::current_path(startedIn_);  // the next journey deletes this one's folder
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    if (HasFailure()) RunningProgram::Picture((std::string(test.test_suite_name()) + "-fell").c_str());
}

void Journey::Start(const std::vector<std::string>& arguments, const std::vector<int>& commands) {
    // A second Start in the same journey finds the file that the first run left and keeps it, so a
    // test can check what was remembered.
    if (!fs::exists(settings / "gps.ini"))
        Write(settings / "gps.ini", "[Windows]\nUIWindowBounds=0,0,1200,800,0\n" + ini);
    commands_ = commands;
    // Two sets of 36 keys: a 73rd command would share its combination with another.
    ASSERT_LE(commands.size(), 2 * kKeys.size());
    std::string keys = Read(Path(BUILD_FOLDER) / "data/keys.vxml"), own;
    for (size_t i = 0; i < commands.size(); i++)
        own += "  <Item id=\"" + std::to_string(commands[i]) + "\" key=\"" + KeyInFile(i) + "\"/>\n";
    // The items go in before the last closing tag, so the keys of the build's own table stay.
    Write(settings / "keys.vxml", keys.insert(keys.rfind("</Menu>"), own));
    program = std::make_unique<RunningProgram>(arguments);
    ASSERT_TRUE(WaitForWindow(RunningProgram::kTitle));
    constexpr int kSlowStart = 60000;
    // The window appears before the program is ready. The log tells that it has started, and more
    // than two colours in the middle that something has been painted.
    ASSERT_TRUE(RunningProgram::WaitUntil(
        [&] { return Read(settings / "varnogps.log").find("Started") != std::string::npos; }, kSlowStart));
    ASSERT_TRUE(RunningProgram::WaitUntil([] { return RunningProgram::Colours(300, 150, 500, 550) > 2; },
                                          kSlowStart));
}

void Journey::Do(int command) const {
    const auto found = std::ranges::find(commands_, command);
    ASSERT_NE(found, commands_.end()) << "Start() has to know command " << command;
    // The result isn't checked: the key is pressed even if the main window hasn't got the keys by
    // then.
    RunningProgram::WaitUntil(
        [&] { return MainWindowHasKeys(program->Windows()); });  // a box may just have closed
    RunningProgram::Keys(KeyToPress(static_cast<size_t>(found - commands_.begin())));
}

void Journey::Do(int command, const std::string& title) const {
    // A key can get lost, so the command is repeated when no window with this title has come
    // within five seconds.
    ASSERT_TRUE(RunningProgram::WaitUntil([&] {
        Do(command);
        return WaitForWindow(title, 5000);
    }));
}

void Journey::Quit() {
    program->Close();
    EXPECT_EQ(program->WaitForExit(), 0);
    program.reset();
}

bool Journey::IsShown(const std::string& title) {
    std::array<char, 4096> lines{};
    // The pointer closes the pipe on the early return as well.
    std::unique_ptr<FILE, int (*)(FILE*)> list(popen("wmctrl -l", "r"), pclose);
    while (list && fgets(lines.data(), lines.size(), list.get()))
        if (std::string_view(lines.data()).find(title) != std::string_view::npos) return true;
    return false;
}

bool Journey::HasKeys(const std::string& title) {
    // The title stands in single quotes for the shell, so it can't contain one itself; -F takes it
    // as plain text and not as a pattern.
    return system(("xdotool getactivewindow getwindowname 2>/dev/null | grep -qF '" + title + "'").c_str()) ==
           0;
}

bool Journey::WaitForWindow(const std::string& title, int ms) {
    // Asking for the window doesn't mean having it, so the last wait checks who got the keys. ms
    // holds for each of the two waits, not for both together.
    return RunningProgram::WaitUntil([&] { return IsShown(title); }, ms) &&
           system(("wmctrl -a '" + title + "'").c_str()) == 0 &&
           RunningProgram::WaitUntil([&] { return HasKeys(title); }, ms);
}

void Journey::AnswerBox(const std::string& keys, const std::function<bool()>& answered) const {
    ASSERT_TRUE(RunningProgram::WaitUntil([&] { return BoxHasKeys(program->Windows()); }));
    ASSERT_TRUE(RunningProgram::WaitUntil([&] {  // a box that has just come up takes no keys
        // Keys are sent only while a box has them. Once it has closed, a repeated answer would
        // land in the main window. Without `answered`, a single remaining window means that the
        // box is done.
        if (BoxHasKeys(program->Windows())) RunningProgram::Keys(keys);
        return RunningProgram::WaitUntil(
            [&] { return answered ? answered() : program->Windows().size() == 1; }, 2000);
    }));
}

void Journey::ChooseFile(const std::string& title, const Path& file) {
    ASSERT_TRUE(WaitForWindow(title));
    const auto gone = [&] { return !IsShown(title); };
    // Ten tries of two seconds each. Every try selects the old text first, so a name that was
    // typed incompletely is replaced and not extended.
    for (int tries = 0; tries < 10; tries++) {
        if (HasKeys(title)) {  // else a box tells of a name with a letter lost while the folder was read
            RunningProgram::Keys("ctrl+a");
            RunningProgram::Type(file.string());
        }
        RunningProgram::Keys("Return");  // it may only close the list of proposals
        if (RunningProgram::WaitUntil(gone, 2000)) return;
    }
    FAIL() << title << " doesn't take " << file;
}

void Journey::ClickIn(const std::string& title, int x, int y, int times) {
    // x and y count from the window's own corner, and %1 is the first window found. Two clicks
    // come 60 ms apart, close enough for a double click.
    ASSERT_EQ(system(("xdotool search --onlyvisible --name '" + title + "' mousemove --window %1 " +
                      std::to_string(x) + " " + std::to_string(y) + " sleep 0.05 click --delay 60 --repeat " +
                      std::to_string(times) + " 1")
                         .c_str()),
              0);
}

void Journey::Write(const Path& file, const std::string& text) {
    // Creates the folders on the way, so files can be written into settings after SetUp has
    // deleted it.
    fs::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << text;
}

std::string Journey::Read(const Path& file) {
    std::ifstream in(file, std::ios::binary);
    // A file that doesn't exist gives an empty text, so Start can look into the log before the
    // program has created it.
    return {std::istreambuf_iterator<char>(in), {}};
}
