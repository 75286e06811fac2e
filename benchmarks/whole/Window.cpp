/*
 * Counts the pictures that reach a window and the time they span. The constructor opens a display
 * connection of its own and asks the X server to report damaged rectangles; CountUntilQuiet then
 * reads these events, drops the small ones and takes times from the server's stamps. Events that
 * come between the two calls stay queued and are counted too.
 */
#include "whole/Window.h"

#include <X11/extensions/Xdamage.h>
#include <poll.h>

#include <stdexcept>

using Clock = std::chrono::steady_clock;

struct PaintedPictures::Screen {
    Display* const display = XOpenDisplay(nullptr);
    int firstEvent = 0;
    ~Screen() {
        if (display) XCloseDisplay(display);
    }
};

PaintedPictures::PaintedPictures(const RunningProgram::Place& window)
    : screen_(std::make_unique<Screen>()), least_(0.5 * window.width * window.height) {
    int firstError = 0;
    if (!screen_->display || !XDamageQueryExtension(screen_->display, &screen_->firstEvent, &firstError))
        throw std::runtime_error("the display doesn't tell what is painted");
    XDamageCreate(screen_->display, window.id, XDamageReportRawRectangles);
    XSync(screen_->display, False);
}

PaintedPictures::~PaintedPictures() = default;

PaintedPictures::Count PaintedPictures::CountUntilQuiet(std::chrono::milliseconds quiet) {
    constexpr double kTicks = 1000;  // of the X server, a second
    Count count;
    Time first = 0;
    Clock::time_point last = Clock::now();
    while (Clock::now() - last < quiet) {
        pollfd waiting{ConnectionNumber(screen_->display), POLLIN, 0};
        // Events that Xlib has already queued wouldn't wake poll, so XPending goes first; the 1 ms
        // limit lets the quiet time be checked again.
        if (!XPending(screen_->display)) poll(&waiting, 1, 1);
        while (XPending(screen_->display)) {
            XEvent event;
            XNextEvent(screen_->display, &event);
            if (event.type != screen_->firstEvent + XDamageNotify) continue;
            const auto& damage = reinterpret_cast<const XDamageNotifyEvent&>(event);
            // An 800 by 600 window needs 240,000 pixels in one rectangle.
            if (double(damage.area.width) * damage.area.height < least_) continue;
            last = Clock::now();
            if (!count.pictures++) first = damage.timestamp;
            count.seconds = double(damage.timestamp - first) / kTicks;
        }
    }
    return count;
}
