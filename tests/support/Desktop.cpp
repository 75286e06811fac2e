/*
 * Watches and steers the windows on the test's X display through a connection of its own. Text and
 * First take what they need from a window property fetched by Read; Activate, Close and Answers
 * all go through Send. Activate and Close address the root window, where the window manager picks
 * requests up, while Answers writes to the window itself and awaits the echo at the root. That
 * echo arrives only because the constructor has selected events there.
 */
#include "support/Desktop.h"

#include <X11/Xlib.h>

namespace {

constexpr long kPager = 2;  // who asks; the window manager obeys it without doubt
constexpr long kToManager = SubstructureRedirectMask | SubstructureNotifyMask;

}  // namespace

Desktop::Desktop() : display_(XOpenDisplay(nullptr)) {
    // Xlib's own handler would end the test program when a window has vanished between two calls.
    // This one holds for the whole process, not only for this connection.
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });  // windows may go while we look
    XSelectInput(display_, DefaultRootWindow(display_), SubstructureNotifyMask);  // for the reply to Answers
}

Desktop::~Desktop() { XCloseDisplay(display_); }

void Desktop::Read(Window w, const char* property,
                   const std::function<void(const unsigned char*, size_t)>& use) const {
    // Counted in units of 32 bits, so at most 4000 bytes are read.
    constexpr long kMost = 1000;
    Atom type;
    int format = 0;
    unsigned long n = 0, rest = 0;
    unsigned char* data = nullptr;
    const Atom name = XInternAtom(display_, property, False);
    // A property that the window doesn't have is also a Success, but without data. In both cases
    // `use` isn't called, and callers keep their empty text or 0.
    if (XGetWindowProperty(display_, w, name, 0, kMost, False, AnyPropertyType, &type, &format, &n, &rest,
                           &data) != Success ||
        !data)
        return;
    // n counts items, not bytes, and the data is freed right afterwards, so `use` has to copy what
    // it wants to keep.
    use(data, n);
    XFree(data);
}

std::string Desktop::Text(Window w, const char* property) const {
    std::string text;
    Read(w, property,
         [&](const unsigned char* bytes, size_t n) { text.assign(reinterpret_cast<const char*>(bytes), n); });
    return text;
}

Desktop::Window Desktop::First(const char* property) const {
    Window first = 0;
    Read(DefaultRootWindow(display_), property, [&](const unsigned char* data, size_t n) {
        // Xlib hands over items of 32 bits as longs, whatever their size on the wire, which is why
        // they can be read as Window.
        if (n) first = *reinterpret_cast<const Window*>(data);
    });
    return first;
}

std::optional<RunningProgram::Place> Desktop::PlaceOf(Window w) const {
    XWindowAttributes a;
    if (!w || !XGetWindowAttributes(display_, w, &a) || a.map_state != IsViewable) return {};
    int x = 0, y = 0;
    Window child;
    // The attributes give a position relative to the parent, which may be the window manager's
    // frame; this turns it into one on the screen.
    XTranslateCoordinates(display_, w, a.root, 0, 0, &x, &y, &child);
    return RunningProgram::Place{w, x, y, a.width, a.height};
}

void Desktop::Send(Window to, Window about, const char* what, long mask, long first, long second) {
    XEvent e = {};
    e.xclient.type = ClientMessage;
    e.xclient.window = about;
    e.xclient.message_type = XInternAtom(display_, what, False);
    e.xclient.format = 32;
    e.xclient.data.l[0] = first;
    e.xclient.data.l[1] = second;
    e.xclient.data.l[2] = long(about);
    XSendEvent(display_, to, False, mask, &e);
    // Without it the message could wait in Xlib's buffer while the caller already looks for its
    // effect.
    XSync(display_, False);
}

void Desktop::Activate(Window w) {
    Send(DefaultRootWindow(display_), w, "_NET_ACTIVE_WINDOW", kToManager, kPager, CurrentTime);
}

void Desktop::Close(Window w) {
    // The time comes before the sender here, the other way round than in _NET_ACTIVE_WINDOW.
    Send(DefaultRootWindow(display_), w, "_NET_CLOSE_WINDOW", kToManager, CurrentTime, kPager);
}

bool Desktop::Answers(Window w, int ms) {
    // Each ping has a new number, so a late echo of an earlier one isn't taken for the answer.
    Send(w, w, "WM_PROTOCOLS", NoEventMask, long(XInternAtom(display_, "_NET_WM_PING", False)), ++pings_);
    return RunningProgram::WaitUntil(
        [&] {
            while (XPending(display_)) {
                XEvent e;
                XNextEvent(display_, &e);
                if (e.type == ClientMessage && e.xclient.data.l[1] == pings_) return true;
            }
            // A window that has gone or is hidden counts as an answer, since its program must have
            // handled the request.
            return !PlaceOf(w);
        },
        ms);
}

void Desktop::Resize(Window w, int width, int height) {
    XResizeWindow(display_, w, unsigned(width), unsigned(height));
    XSync(display_, False);
}
