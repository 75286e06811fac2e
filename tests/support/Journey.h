#pragma once
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "support/RunningProgram.h"

// One person's way through the real program, from a fresh home folder: by commands, clicks and typing.
// Look at its steps with PICTURES=FOLDER in the environment.
class Journey : public testing::Test {
protected:
    using Path = std::filesystem::path;

    static void SetUpTestSuite();
    void SetUp() override;     // no settings, and an empty folder `home` for the person's own files
    void TearDown() override;  // a picture of the screen as it was when the test fell

    // Starts the program, which fills the screen's left upper part: 1200 x 800, and waits until it shows a
    // map, though not yet what it is to open. Commands that Do() shall give later are named in `commands`;
    // each gets a key of the user's own, beside the usual ones.
    void Start(const std::vector<std::string>& arguments = {}, const std::vector<int>& commands = {});
    void Do(int command) const;                            // a CMD_ of commands/commands.def
    void Do(int command, const std::string& title) const;  // until that window is there: keys can get lost
    void Quit();                                           // by its title bar; expects a regular end

    // Until a window whose title holds that text is on the screen; it gets the keys.
    static bool WaitForWindow(const std::string& title, int ms = 30000);
    static bool IsShown(const std::string& title);
    static bool HasKeys(const std::string& title);
    // The only one above the main window. Say how to know that it was `answered` where a window that tells of
    // work may come first: that one looks the same.
    void AnswerBox(const std::string& keys, const std::function<bool()>& answered = {}) const;
    // Types the name into the dialog for files with that title, and waits until it has gone.
    static void ChooseFile(const std::string& title, const Path& file);

    static void ClickIn(const std::string& title, int x, int y, int times = 1);  // from the window's corner

    static void Write(const Path& file, const std::string& text);
    static std::string Read(const Path& file);  // "" when there is none

    const Path home = Path(getenv("HOME")) / "mine";
    const Path settings = Path(getenv("XDG_DATA_HOME")) / "VarnoGPS";  // with gps.ini and all the rest
    std::string ini;  // lines for gps.ini before the first start: "[General]\nEdition=Ulsen\n"
    std::unique_ptr<RunningProgram> program;

private:
    const Path startedIn_ = std::filesystem::current_path();
    std::vector<int> commands_;
};
