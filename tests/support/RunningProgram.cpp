/*
 * Starts the program in a process group of its own and handles it from outside, as a user at the
 * screen would. Looking goes through Xlib, with a new connection for each query; mouse and keys go
 * through xdotool, closing through wmctrl. A command that fails aborts the test process. The input
 * goes to the screen, not to a certain window, so a test first waits for the window it means.
 * WaitForExit reaps the program, after which only LeftProcesses still knows its group.
 */
#include "support/RunningProgram.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <set>

namespace {

using OwnedDisplay = std::unique_ptr<Display, int (*)(Display*)>;

OwnedDisplay OpenScreen() {
    // Xlib's own handler would end the test process on such an error.
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });  // windows may go while we look
    return {XOpenDisplay(nullptr), XCloseDisplay};
}

Window ActiveWindow(Display* d, Window root) {
    Atom type = None;
    int format = 0;
    unsigned long count = 0, left = 0;
    unsigned char* data = nullptr;
    Window active = None;
    XGetWindowProperty(d, root, XInternAtom(d, "_NET_ACTIVE_WINDOW", False), 0, 1, False, XA_WINDOW, &type,
                       &format, &count, &left, &data);
    // Xlib hands out 32-bit items as longs, so a whole Window can be copied. Without an active
    // window the result stays None.
    if (data && count) std::memcpy(&active, data, sizeof active);
    if (data) XFree(data);
    return active;
}

// Walks down the tree of windows and passes over hidden ones with all that they hold. It stops at
// a window whose title starts with kTitle, so nothing inside that is counted again.
void Collect(Display* d, Window w, std::vector<RunningProgram::Place>& v) {
    XWindowAttributes a;
    char* name = nullptr;
    if (!XGetWindowAttributes(d, w, &a) || a.map_state != IsViewable) return;
    if (XFetchName(d, w, &name) && name) {
        const bool ours = std::string_view(name).starts_with(RunningProgram::kTitle);
        XFree(name);
        if (ours) {
            int x = 0, y = 0;
            Window child;
            // The attributes give a place relative to the parent, which may be the window
            // manager's frame; this turns it into one on the screen.
            XTranslateCoordinates(d, w, a.root, 0, 0, &x, &y, &child);
            v.push_back({w, x, y, a.width, a.height, ActiveWindow(d, a.root) == w});
            return;
        }
    }
    Window root, parent, *children = nullptr;
    unsigned n = 0;
    if (!XQueryTree(d, w, &root, &parent, &children, &n)) return;
    for (unsigned i = 0; i < n; i++) Collect(d, children[i], v);
    if (children) XFree(children);
}

// Under the checkers the program is slow: PATIENCE=5 waits five times as long.
int Patience() {
    // Read once; text that is no number, or one below 1, counts as 1.
    static const int kTimes = std::max(getenv("PATIENCE") ? atoi(getenv("PATIENCE")) : 1, 1);
    return kTimes;
}

void Sleep(int ms) { usleep(static_cast<useconds_t>(ms) * 1000); }

void Drive(const std::string& actions) {
    if (system(("xdotool " + actions).c_str()) != 0) abort();
}

std::string MoveTo(int x, int y) {
    return " mousemove " + std::to_string(x) + " " + std::to_string(y) + " sleep 0.05";
}

}  // namespace

RunningProgram::RunningProgram(std::vector<std::string> arguments, const std::string& folder,
                               const std::map<std::string, std::string>& environment) {
    const std::string program = (folder.empty() ? std::string(BUILD_FOLDER) : folder) + "/VarnoGPSPerdo";
    // Built before the fork; the pointers lead into `program` and `arguments`, which stay alive
    // until execv.
    std::vector<char*> argv = {const_cast<char*>(program.c_str())};
    for (std::string& a : arguments) argv.push_back(a.data());
    argv.push_back(nullptr);
    pid_ = fork();
    if (pid_) {
        // Parent and child both set the group, so it exists whichever of them runs first, and a
        // kill of the group cannot come too early.
        setpgid(pid_, pid_);
        return;
    }
    setpgid(0, 0);
    for (const auto& [name, value] : environment) setenv(name.c_str(), value.c_str(), 1);
    execv(program.c_str(), argv.data());
    // Leaves without the exit handlers and buffers copied from the test process. 127 is also what
    // a shell gives for a command not found.
    _exit(127);
}

RunningProgram::~RunningProgram() {
    if (pid_ <= 0) return;
    // The minus sends it to the whole group, with helpers that the program started. After
    // WaitForExit `pid_` is -1, and this is not reached.
    kill(-pid_, SIGKILL);
    waitpid(pid_, nullptr, 0);
}

std::vector<RunningProgram::Place> RunningProgram::Windows() const {
    std::vector<Place> v;
    if (const OwnedDisplay d = OpenScreen()) Collect(d.get(), DefaultRootWindow(d.get()), v);
    return v;
}

bool RunningProgram::WaitForWindows(size_t n, int ms) const {
    return WaitUntil([&] { return Windows().size() == n; }, ms);
}

std::vector<unsigned> RunningProgram::Pixels(int x, int y, int width, int height) {
    const OwnedDisplay d = OpenScreen();
    XImage* image = d ? XGetImage(d.get(), DefaultRootWindow(d.get()), x, y, static_cast<unsigned>(width),
                                  static_cast<unsigned>(height), AllPlanes, ZPixmap)
                      : nullptr;
    // An area reaching beyond the screen gives no image. Pixel then returns 0, the same as for
    // black, Colours returns 0, and Where finds nothing.
    if (!image) return {};
    std::vector<unsigned> pixels;
    pixels.reserve(size_t(width) * size_t(height));
    for (int j = 0; j < height; j++)
        for (int i = 0; i < width; i++)
            pixels.push_back(static_cast<unsigned>(XGetPixel(image, i, j)) & 0xFFFFFF);
    XDestroyImage(image);
    return pixels;
}

unsigned RunningProgram::Pixel(int x, int y) {
    const std::vector<unsigned> pixel = Pixels(x, y, 1, 1);
    return pixel.empty() ? 0 : pixel[0];
}

size_t RunningProgram::Colours(int x, int y, int width, int height) {
    const std::vector<unsigned> pixels = Pixels(x, y, width, height);
    return std::set<unsigned>(pixels.begin(), pixels.end()).size();
}

// Goes through the pixels row by row and widens the bounds at each match. In an area 10 wide at
// 100, 50, matches at indices 12 and 25 are columns 2 and 5 in rows 1 and 2, which gives the place
// 102, 51 of size 4 x 2.
RunningProgram::Place RunningProgram::Where(unsigned rgb, int x, int y, int width, int height,
                                            int tolerance) {
    int left = width, top = height, right = -1, bottom = -1;
    const auto matches = [&](unsigned pixel) {
        for (const int shift : {0, 8, 16})
            if (std::abs(int(pixel >> shift & 0xFF) - int(rgb >> shift & 0xFF)) > tolerance) return false;
        return true;
    };
    const std::vector<unsigned> pixels = Pixels(x, y, width, height);
    for (int i = 0; i < int(pixels.size()); i++)
        if (matches(pixels[size_t(i)])) {
            left = std::min(left, i % width), right = std::max(right, i % width);
            // The index only grows, so the latest match is also the lowest row.
            top = std::min(top, i / width), bottom = i / width;
        }
    if (right < 0) return {};
    return {0, x + left, y + top, right - left + 1, bottom - top + 1};
}

void RunningProgram::Keys(const std::string& keys) {
    constexpr int kHeldMs = 12;
    Drive("key --clearmodifiers --delay " + std::to_string(kHeldMs * Patience()) + " " + keys);
}

void RunningProgram::Type(const std::string& text) {
    std::string quoted;
    // Within single quotes the shell changes nothing, but an apostrophe ends them. It is written
    // as a closing quote, an escaped apostrophe and an opening quote.
    for (char c : text) quoted += c == '\'' ? "'\\''" : std::string(1, c);
    Drive("type --clearmodifiers -- '" + quoted + "'");
}

void RunningProgram::MoveMouse(int x, int y) { Drive(MoveTo(x, y)); }

void RunningProgram::Click(int x, int y, Button button, int times) {
    Drive(MoveTo(x, y) + " click --delay 60 --repeat " + std::to_string(times) + " " +
          std::to_string(button));
}

void RunningProgram::Drag(int fromX, int fromY, int toX, int toY) {
    constexpr int kSteps = 8;
    std::string actions = MoveTo(fromX, fromY) + " mousedown 1";
    // Many small moves, as from a hand: from 0 to 80 they go to 10, 20 and so on. Multiplying
    // before dividing makes the last one hit the target exactly.
    for (int i = 1; i <= kSteps; i++)
        actions += MoveTo(fromX + (toX - fromX) * i / kSteps, fromY + (toY - fromY) * i / kSteps);
    Drive(actions + " sleep 0.3 mouseup 1");  // at rest, or the map would glide on
}

// Asks at least once, even with `ms` at 0. The limit is looked at only between two questions, so a
// slow `done` can overrun it.
bool RunningProgram::WaitUntil(const std::function<bool()>& done, int ms) {
    constexpr int kPause = 25;
    const auto end = std::chrono::steady_clock::now() + Patience() * std::chrono::milliseconds(ms);
    while (!done()) {
        if (std::chrono::steady_clock::now() > end) return false;
        Sleep(kPause);
    }
    return true;
}

void RunningProgram::Picture(const char* name) {
    if (const char* folder = getenv("PICTURES"))
        if (system((std::string("import -window root '") + folder + "/" + name + ".png'").c_str()) != 0)
            abort();
}

void RunningProgram::Close() {
    closing_ = true;
    // The window manager may not know a new window yet.
    const auto asked = [] { return system((std::string("wmctrl -c ") + kTitle).c_str()) == 0; };
    // Success means that the request went out, not that the program has ended; WaitForExit tells
    // that.
    if (!WaitUntil(asked)) abort();
}

// The toolkit drops the click on the title bar while a modal window is about to open or to go.
int RunningProgram::WaitForExit(int ms) {
    constexpr int kStep = 10, kCloseAgain = 5000;
    int status = 0;
    for (int waited = 0; waitpid(pid_, &status, WNOHANG) == 0; waited += kStep) {
        if (waited > ms * Patience()) return -1;
        // True at 4990 ms, 9990 ms and so on, so the first request has nearly five seconds to work
        // before it is repeated.
        if (closing_ && waited % kCloseAgain == kCloseAgain - kStep && !Windows().empty()) Close();
        Sleep(kStep);
    }
    const int group = pid_;
    // The number may go to another process once it is reaped, so it is forgotten here. A timeout
    // leaves it in place, and one can wait again.
    pid_ = -1;
    group_ = group;
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

// Signal 0 only asks whether the group still has a member. Before WaitForExit has seen the end,
// the answer is false.
bool RunningProgram::LeftProcesses() const { return group_ > 0 && kill(-group_, 0) == 0; }

void RunningProgram::Signal(int number) const { kill(pid_, number); }

bool RunningProgram::Runs() const {
    siginfo_t ended = {};
    // WNOWAIT leaves an ended program unreaped, so that WaitForExit can still fetch its exit code.
    // `si_pid` stays 0 while it runs.
    return pid_ > 0 && waitid(P_PID, unsigned(pid_), &ended, WEXITED | WNOHANG | WNOWAIT) == 0 &&
           !ended.si_pid;
}
