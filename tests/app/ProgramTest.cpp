/*
 * Runs the built program as a separate process and checks it from outside, through its windows,
 * the colours on the screen, its settings and log files and its exit code. Most tests write a
 * settings file or a script first, start the program, wait for an expected number of windows, send
 * keys or a signal, and then look at what is left on disk. The settings folder is wiped before
 * each test. Positions and sizes assume a screen of 1280 by 900.
 */
#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>

#include "support/RunningProgram.h"

namespace fs = std::filesystem;

// The program as its user sees it.

static const fs::path kAppdata =
    fs::path(getenv("XDG_DATA_HOME") ? getenv("XDG_DATA_HOME") : "/tmp") / "VarnoGPS";

// Each test starts without settings, log or workspace, so what it finds afterwards was written by
// its own runs.
class TheProgramItself : public testing::Test {
protected:
    void SetUp() override { fs::remove_all(kAppdata); }
    static void PutFile(const fs::path& nombre, const std::string& texto) {
        fs::create_directories(nombre.parent_path());
        std::ofstream(nombre) << texto;
    }
    // A missing file reads as an empty text, which lets waits poll for a file that the program has
    // yet to write.
    static std::string Lee(const fs::path& nombre) {
        std::ifstream f(nombre);
        return {std::istreambuf_iterator<char>(f), {}};
    }
};

TEST_F(TheProgramItself, StartsTakesCommandsAndEnds) {
    RunningProgram p;
    ASSERT_TRUE(p.WaitForWindows(1));
    const RunningProgram::Place v = p.Windows()[0];
    // Waits up to five seconds for the toolbar to be painted; the same count is then checked once
    // more as the real expectation.
    for (int i = 0; i < 100 && RunningProgram::Colours(v.x, v.y + 30, v.width, 40) < 50; i++) usleep(50000);
    RunningProgram::Picture("start");
    EXPECT_GE(RunningProgram::Colours(v.x, v.y + 30, v.width, 40), 50u);  // the pictures of the toolbar

    RunningProgram::Keys("F11");
    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return p.Windows()[0].width == 1280; }));
    EXPECT_EQ(p.Windows()[0].height, 900);
    RunningProgram::Keys("F11");
    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return p.Windows()[0].width == v.width; }));

    usleep(300000);
    // The pixel lies ten rows above the window's content, in the frame of the window manager,
    // whose colour changes when another window becomes active.
    const auto titleBar = [&] { return RunningProgram::Pixel(v.x + 100, v.y - 10); };
    const unsigned ofActive = titleBar();
    RunningProgram::Keys("ctrl+f");
    ASSERT_TRUE(RunningProgram::WaitUntil([&] { return titleBar() != ofActive; }));  // the dialog is active
    // Looks at the lowest byte, blue, of a pixel near the top right corner: below 0x60 counts as
    // night.
    const auto isNight = [&] { return (RunningProgram::Pixel(v.x + v.width - 50, v.y + 10) & 0xFF) < 0x60; };
    // The first press turns night on and the second turns it off, both while the dialog has the
    // focus.
    for (const bool night : {true, false}) {
        RunningProgram::Keys("F8");
        EXPECT_TRUE(RunningProgram::WaitUntil([&] { return isNight() == night; })) << "from a dialog";
    }
    RunningProgram::Keys("Escape");
    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return titleBar() == ofActive; }));

    RunningProgram::Keys("ctrl+q");
    EXPECT_EQ(p.WaitForExit(), 0);
    EXPECT_FALSE(p.LeftProcesses());
}

TEST_F(TheProgramItself, StartsWhereTheGraphicsDriverDoesNotLoadAndSaysWhyThereIsNo3DView) {
    PutFile(kAppdata / "gps.ini", "[General]\nView2DOpenGL=1\n");
    // Mesa takes its driver's name from this variable, so with an unknown one OpenGL can't start.
    RunningProgram p({}, "", {{"GALLIUM_DRIVER", "nonexistent"}});
    ASSERT_TRUE(p.WaitForWindows(1));
    const RunningProgram::Place v = p.Windows()[0];
    // More than five colours in this square mean that a map is drawn and not just a blank
    // background.
    const auto colours = [&] { return RunningProgram::Colours(v.x + 300, v.y + 150, 300, 300); };
    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return colours() > 5; }));  // the map
    RunningProgram::Picture("without-opengl");
    RunningProgram::Keys("F3");
    // The second window is the message that explains the missing 3D view.
    ASSERT_TRUE(p.WaitForWindows(2));
    RunningProgram::Picture("without-3d");
    RunningProgram::Keys("Return");
    ASSERT_TRUE(p.WaitForWindows(1));
    p.Close();
    EXPECT_EQ(p.WaitForExit(), 0);
    // A driver that fails must not overwrite the user's own choice of OpenGL.
    EXPECT_EQ(Lee(kAppdata / "gps.ini").find("View2DOpenGL=0"), std::string::npos);
}

TEST_F(TheProgramItself, ComesBackWhereItWasOrWhereItCanBeSeen) {
    // The saved text, then the bounds expected on the screen. The second case lies far to the left
    // and below, and comes back at the left edge with its bottom at 480 + 400 = 880, within the
    // 900 rows. A position of -1 means that it isn't checked, since unreadable bounds leave only
    // the default size.
    const struct {
        const char* saved;
        int x, y, width, height;
    } cases[] = {{"100,80,700,500,0", 100, 80, 700, 500},
                 {"-5000,9000,600,400,0", 0, 480, 600, 400},  // on a screen that is gone
                 {"10,10,90000,50000,0", 0, 0, 1280, 900},
                 {"0,100,700,800,0", 0, 75, 700, 800},  // its frame would reach below the screen
                 {"nonsense", -1, -1, 1024, 720}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.saved);
        PutFile(kAppdata / "gps.ini", std::string("[Windows]\nUIWindowBounds=") + c.saved + "\n");
        RunningProgram p;
        ASSERT_TRUE(p.WaitForWindows(1));
        usleep(300000);
        EXPECT_TRUE(RunningProgram::WaitUntil([&] {
            const RunningProgram::Place v = p.Windows()[0];
            return v.y + v.height <= 900;
        })) << "it reaches below the screen";
        const RunningProgram::Place v = p.Windows()[0];
        // The frame of the window manager lies around it.
        if (c.x >= 0) {  // else the window manager chose
            // The tolerances leave room for the window manager's borders and title bar, and are
            // larger in height because of the title bar.
            EXPECT_NEAR(v.x, c.x, 25);
            EXPECT_NEAR(v.y, c.y, 45);
        }
        EXPECT_NEAR(v.width, c.width, 10);
        EXPECT_NEAR(v.height, c.height, 45);
        p.Close();
        EXPECT_EQ(p.WaitForExit(), 0);
    }
}

TEST_F(TheProgramItself, FloatingPanelsStayAboveTheWindow) {
    // A floating pane in the form in which wxAUI saves it, at 552,290 and 240 wide. The row of
    // pixels read below, from 700 to 739 at height 299, therefore crosses its title bar.
    const std::string panel =
        "name=panel164;caption=;state=2099197;dir=4;layer=0;row=0;pos=0;prop=100000;bestw=240;besth=300;"
        "minw=80;minh=40;maxw=-1;maxh=-1;floatx=552;floaty=290;floatw=240;floath=300";
    PutFile(kAppdata / "gps.ini",
            "[Windows]\nUIWindowBounds=0,0,1200,800,0\n[Panels]\nKnown=164,\nOpen=164,\n"
            "Layout=layout2|\nPanel164=" +
                panel + "\n");
    RunningProgram p;
    ASSERT_TRUE(p.WaitForWindows(1));
    // Its title bar is the only thing there that has a colour.
    const auto above = [] {
        // Grey has equal red and blue bytes. One grey pixel among the 40 is enough to say that the
        // title bar is covered or not painted yet.
        for (const unsigned c : RunningProgram::Pixels(700, 299, 40, 1))
            if ((c & 0xFF) == c >> 16) return false;
        return true;
    };
    const auto comesAbove = [&] {
        for (int i = 0; i < 100 && !above(); i++) usleep(50000);
        return above();
    };
    ASSERT_TRUE(comesAbove());
    // The click falls on the main window below the panel, which ends near row 590, and could raise
    // that window over it.
    ASSERT_EQ(std::system("xdotool mousemove 300 700 click 1"), 0);
    usleep(300000);
    EXPECT_TRUE(comesAbove());
    p.Close();
    EXPECT_EQ(p.WaitForExit(), 0);
}

TEST_F(TheProgramItself, AfterGraphsOfATrackARouteOpensWithoutABox) {
    const fs::path route = fs::path(getenv("HOME")) / "route.gpx";
    PutFile(route, "<gpx><rte><rtept lat='41' lon='2'/><rtept lat='41.1' lon='2'/></rte></gpx>");
    // The panel with the graphs is open from the last session, so it is there when the route is
    // loaded.
    PutFile(kAppdata / "gps.ini", "[Panels]\nKnown=703,\nOpen=703,\nLayout=layout2|\n");
    RunningProgram p({route});
    // The log was wiped with the folder, so this word can only come from the present start.
    EXPECT_TRUE(RunningProgram::WaitUntil(  // no window holds it up
        [] { return Lee(kAppdata / "varnogps.log").find("Started") != std::string::npos; }));
    p.Close();
    EXPECT_EQ(p.WaitForExit(), 0);
    fs::remove(route);
}

TEST_F(TheProgramItself, SaysWhichFilesItCannotOpenYet) {
    const fs::path fichero = fs::path(getenv("HOME")) / "a track.xyz";
    PutFile(fichero, "data");
    RunningProgram p({fichero});
    // One window is the program and the other the message; if it refused to start there would be
    // fewer.
    ASSERT_TRUE(p.WaitForWindows(2));  // the message lies over the window
    usleep(300000);
    RunningProgram::Picture("unknown-file");
    RunningProgram::Keys("Return");
    ASSERT_TRUE(p.WaitForWindows(1));
    p.Close();
    EXPECT_EQ(p.WaitForExit(), 0);
    fs::remove(fichero);
}

// Whatever is missing or damaged: one message at most, and the program works.
TEST_F(TheProgramItself, BearsMissingAndDamagedFiles) {
    // The damage is done to a private copy of the program, never to the build folder that other
    // tests use.
    const fs::path copia = fs::path(getenv("HOME")) / "varno-copy";
    const struct {
        const char* what;
        std::function<void()> damage;
        std::map<std::string, std::string> environment;
        // How many windows are expected besides the main one, which must open in every case.
        size_t messages;
    } cases[] = {
        {"no data folder", [&] { fs::remove_all(copia / "data"); }, {}, 1},
        {"damaged menus", [&] { PutFile(copia / "data/main.vxml", "<Menu><Item"); }, {}, 1},
        {"damaged texts", [&] { PutFile(copia / "data/idioma.def", "\x01\x02garbage"); }, {}, 1},
        {"damaged menus of the user", [] { PutFile(kAppdata / "main.vxml", "<Menu><Item"); }, {}, 1},
        {"settings of another kind", [] { PutFile(kAppdata / "gps.ini", std::string(5000, '\xFF')); }, {}, 0},
        {"a damaged layout",
         [] {
             PutFile(kAppdata / "gps.ini",
                     "[Panels]\nOpen=1,2,x\nKnown=164,\nPanel164=dir=99\nLayout=layout2|x\n");
         },
         {},
         0},
        {"the web panel, whose page is gone",
         [] { PutFile(kAppdata / "gps.ini", "[Panels]\nOpen=3027,\n"); },
         {},
         0},
        {"a home without room", [] {}, {{"XDG_DATA_HOME", "/dev/null"}, {"XDG_CACHE_HOME", "/dev/null"}}, 1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        fs::remove_all(copia);
        fs::remove_all(kAppdata);
        fs::create_directories(copia);
        fs::copy(fs::path(BUILD_FOLDER) / "data", copia / "data", fs::copy_options::recursive);
        fs::copy_file(fs::path(BUILD_FOLDER) / "VarnoGPSPerdo", copia / "VarnoGPSPerdo");
        // Libraries and plugins are linked because no case changes them; the data folder is copied
        // because some do.
        for (const fs::path& file : fs::directory_iterator(BUILD_FOLDER))
            if (file.extension() == ".so" || file.filename() == "plugins")
                fs::create_symlink(file, copia / file.filename());
        // Comes after both folders are fresh, or the copying would repair the damage.
        c.damage();
        RunningProgram p({}, copia, c.environment);
        ASSERT_TRUE(p.WaitForWindows(1 + c.messages));
        usleep(500000);
        // Asked again after half a second, because the first count may have included a window that
        // closes by itself.
        EXPECT_TRUE(p.WaitForWindows(1 + c.messages));  // a wait window goes by itself
        RunningProgram::Picture(c.what);
        if (c.messages) RunningProgram::Keys("Return");
        ASSERT_TRUE(p.WaitForWindows(1));
        p.Close();
        EXPECT_EQ(p.WaitForExit(), 0);
    }
    fs::remove_all(copia);
}

TEST_F(TheProgramItself, KeepsAChangeWhenItIsToldToEndOrKilledLater) {
    // SIGTERM lets the program save while it ends. SIGKILL can't be handled, so there the change
    // must already be on disk.
    for (const int signal : {SIGTERM, SIGKILL}) {
        PutFile(kAppdata / "gps.ini", "[Windows]\nVision_Nocturna = 0\n");
        RunningProgram p;
        ASSERT_TRUE(p.WaitForWindows(1));
        const RunningProgram::Place v = p.Windows()[0];
        const auto dark = [&] { return (RunningProgram::Pixel(v.x + v.width - 20, v.y + 10) & 0xFF) < 100; };
        const auto written = [&] {
            return Lee(kAppdata / "gps.ini").find("Nocturna=1") != std::string::npos;
        };
        for (int i = 0; i < 100 && dark(); i++) usleep(50000);  // until it is painted
        constexpr int kOfAKey = 10000, kOfAll = 60000;  // a key is lost while the window still opens its data
        // F8 toggles, so it is pressed again only when the bar hasn't turned dark within the wait.
        const auto switched = [&] {
            RunningProgram::Keys("F8");
            return RunningProgram::WaitUntil(dark, kOfAKey);  // the toolkit's own menu bar
        };
        EXPECT_TRUE(RunningProgram::WaitUntil(switched, kOfAll));
        // Only the SIGKILL round waits here, up to 15 seconds, for the program to write the
        // setting by itself.
        for (int i = 0; signal == SIGKILL && i < 300 && !written(); i++) usleep(50000);
        p.Signal(signal);
        EXPECT_EQ(p.WaitForExit() == 0, signal == SIGTERM);
        EXPECT_TRUE(written());
        // The initial file has spaces around the equals sign, so this finds only an old value that
        // the program wrote back.
        EXPECT_EQ(Lee(kAppdata / "gps.ini").find("Nocturna=0"), std::string::npos);
    }
}

// A message at the start, and a script that asks while another of its messages waits behind it.
TEST_F(TheProgramItself, EndsWhateverStandsOpenAndKeepsItsWorkspace) {
    const fs::path home = getenv("HOME"), strange = home / "a track.xyz", script = home / "ask.vgs";
    PutFile(strange, "data");
    PutFile(script,
            "VarnoGPS.MessageBox('one'); VarnoScript.Sleep(200); VarnoGPS.MessageBox('two');"
            "for (i = 0; i < 100000; i++) { VarnoScript.Sleep(20); };");
    // Both starts must end with code 0 while a message is open, and the workspace file must still
    // be there.
    for (const auto& [file, windows] : {std::pair{strange, 2}, {script, 2}}) {
        SCOPED_TRACE(file);
        PutFile(kAppdata / "default.cjt", "<XCJT/>");
        RunningProgram p({file});
        ASSERT_TRUE(p.WaitForWindows(size_t(windows)));
        usleep(500000);
        p.Signal(SIGTERM);
        EXPECT_EQ(p.WaitForExit(), 0);
        EXPECT_TRUE(fs::exists(kAppdata / "default.cjt"));
    }
}

TEST_F(TheProgramItself, KeepsWhatIsUnsavedWhenItsDisplayEndsFirst) {
    const fs::path home = getenv("HOME"), huts = home / "huts.gpx", script = home / "rename.vgs",
                   done = home / "renamed";
    PutFile(huts, "<gpx version='1.1'><wpt lat='47' lon='9'><name>Hut</name></wpt></gpx>");
    // The folder is created after the renaming, so its appearance tells the test that there is an
    // unsaved change.
    PutFile(script, "huts = VarnoGPS.Open('" + huts.string() +
                        "'); hut = huts[0]; hut.shortname = 'Upper hut';" + "VarnoScript.CreateDirectory('" +
                        done.string() + "');");
    // The shell prints its process number and then becomes Xvfb through exec, so the number stays
    // valid for the kill. Xvfb adds the display number it chose, and reading both also waits until
    // it is ready.
    FILE* const server =
        popen("echo $$; exec Xvfb -displayfd 1 -screen 0 1280x900x24 +extension GLX 2>/dev/null", "r");
    int pid = 0, display = 0;
    ASSERT_EQ(fscanf(server, "%d %d", &pid, &display), 2);
    RunningProgram p({script}, "", {{"DISPLAY", ":" + std::to_string(display)}});
    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return fs::exists(done); }));
    usleep(500000);
    kill(pid, SIGKILL);
    pclose(server);
    // Losing the display is a failure for the program, but the changed data and the workspace must
    // have been saved before it exits.
    EXPECT_EQ(p.WaitForExit(), EXIT_FAILURE);
    std::string kept;
    // Joins all the rescued files, so the check doesn't depend on their names.
    for (const auto& file : fs::directory_iterator(kAppdata / "unsaved")) kept += Lee(file.path());
    EXPECT_NE(kept.find("Upper hut"), std::string::npos);
    EXPECT_NE(Lee(kAppdata / "default.cjt").find("huts.gpx"), std::string::npos);
}

TEST_F(TheProgramItself, SpeaksTheDesktopsLanguageUntilOneIsChosen) {
    // The path ends with a space and the script appends the language number, so the name of the
    // created folder, such as "language 1", reports the language in use.
    const fs::path home = getenv("HOME"), script = home / "tell.vgs", told = home / "language ";
    PutFile(script,
            "VarnoScript.CreateDirectory('" + told.string() + "' + VarnoGPS.Config.General.num_idioma);");
    // Null settings leave the file of the previous start in place. The second start therefore
    // shows that Spanish, taken from the desktop in the first, wasn't stored as a choice, while
    // the last shows that a stored 0 wins over a Spanish desktop.
    const struct {
        const char *settings, *desktop, *language;
    } starts[] = {{"", "es_ES", "1"},
                  {nullptr, "en_GB", "0"},
                  {"[General]\nEdition=Vuz\n", "es_ES", "1"},
                  {"[General]\nnum_idioma=0\n", "es_ES", "0"}};
    for (const auto& start : starts) {
        SCOPED_TRACE(start.settings ? start.settings : "as it was left");
        if (start.settings) PutFile(kAppdata / "gps.ini", start.settings);
        const fs::path folder = told.string() + start.language;
        RunningProgram p({script}, "", {{"LANGUAGE", start.desktop}});
        EXPECT_TRUE(RunningProgram::WaitUntil([&] { return fs::exists(folder); }));
        p.Signal(SIGTERM);
        EXPECT_EQ(p.WaitForExit(), 0);
        // Removed so that a later start with the same language has to create it anew.
        fs::remove(folder);
    }
}
