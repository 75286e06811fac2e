#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

// The real program, started in a home folder of its own under the test's display, as a user would see it.
class RunningProgram {
public:
    // `folder`: where the program file lies; "": where the build left it. The others are for the
    // environment.
    explicit RunningProgram(std::vector<std::string> arguments = {}, const std::string& folder = "",
                            const std::map<std::string, std::string>& environment = {});
    ~RunningProgram();  // ends what is still running
    RunningProgram(const RunningProgram&) = delete;
    RunningProgram& operator=(const RunningProgram&) = delete;

    static constexpr const char* kTitle = "VarnoGPSPerdo";

    // The windows on the screen, the main one (0) and message boxes, by their size.
    struct Place {
        unsigned long id;
        int x, y, width, height;
        bool hasKeys = false;  // what is typed goes there
    };
    std::vector<Place> Windows() const;
    bool WaitForWindows(size_t n, int ms = 30000) const;  // until there are exactly so many
    static unsigned Pixel(int x, int y);                  // of the screen: 0xRRGGBB
    static std::vector<unsigned> Pixels(int x, int y, int width, int height);  // row by row
    static size_t Colours(int x, int y, int width, int height);  // how many different ones a part of it holds
    // The smallest place on the screen that holds all pixels of a colour, ±`tolerance` in each channel; its
    // width is 0 when there is none.
    static Place Where(unsigned rgb, int x, int y, int width, int height, int tolerance = 0);
    static void Keys(const std::string& keys);  // "ctrl+q", as xdotool names them
    static void Type(const std::string& text);
    enum Button { Left = 1, Middle, Right, WheelUp, WheelDown };
    static void MoveMouse(int x, int y);  // all places are on the screen
    static void Click(int x, int y, Button button = Left, int times = 1);
    static void Drag(int fromX, int fromY, int toX, int toY);
    static bool WaitUntil(const std::function<bool()>& done, int ms = 20000);
    static void Picture(const char* name);  // NAME.png into the folder in PICTURES

    void Close();  // by the window manager
    void Signal(int number) const;
    bool Runs() const;
    int Pid() const { return pid_; }
    int WaitForExit(int ms = 30000);  // the exit code; -1: it still runs, or died by a signal
    bool LeftProcesses() const;       // a process that it started still runs

private:
    int pid_ = -1, group_ = -1;
    bool closing_ = false;
};
