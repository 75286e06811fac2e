#pragma once
#include <functional>
#include <optional>
#include <string>

#include "support/RunningProgram.h"

// The windows that a window manager shows on the test's display, whatever their titles.
class Desktop {
public:
    using Window = unsigned long;

    Desktop();
    ~Desktop();
    Desktop(const Desktop&) = delete;
    Desktop& operator=(const Desktop&) = delete;

    Window Active() const { return First("_NET_ACTIVE_WINDOW"); }  // 0: none
    Window Oldest() const { return First("_NET_CLIENT_LIST"); }    // a program's main one, as a rule
    std::optional<RunningProgram::Place> PlaceOf(Window w) const;  // nothing once it is gone or hidden
    std::string Title(Window w) const { return Text(w, "_NET_WM_NAME"); }
    bool IsFileDialog(Window w) const { return Text(w, "WM_WINDOW_ROLE") == "GtkFileChooserDialog"; }
    bool Answers(Window w, int ms);  // its program still takes events, or has closed it

    void Activate(Window w);
    void Close(Window w);  // as by its title bar
    void Resize(Window w, int width, int height);

private:
    void Send(Window to, Window about, const char* what, long mask, long first, long second);
    void Read(Window w, const char* property,
              const std::function<void(const unsigned char*, size_t)>& use) const;
    std::string Text(Window w, const char* property) const;
    Window First(const char* property) const;

    struct _XDisplay* const display_;
    long pings_ = 0;
};
