#pragma once
#include <functional>
#include <string>

class wxWindow;

// Between the program and the module that holds the web view. The browser's libraries take long to load, so
// only the first page loads them. Addresses are UTF-8; all is called on the main thread.

struct WebViewEvents {
    // Before the view follows a link, for any frame of the page. True: it is seen to, and the view stays.
    std::function<bool(const std::string& address, const std::string& target)> navigating;
    std::function<void(const std::string& address)> shown;     // the page whose links count from now on
    std::function<void(const std::string& address)> download;  // an attachment, or what the view can't show
    // The page can't be loaded. True: another one will say so, else the browser's own does.
    std::function<bool()> failed;
    std::function<void(bool done)> printed;  // on paper, or into a file; false: it went wrong
};

struct WebViewModule {
    wxWindow* (*create)(wxWindow* parent, const WebViewEvents& events);  // the parent owns it; may be null
    void (*load)(wxWindow* view, const char* address);
    // For what is loaded from now on: "http://user:password@host:port"; "" stands for the environment's.
    void (*useProxy)(wxWindow* view, const char* address);
};

inline constexpr char kWebViewModuleFile[] = "VarnoWebView.so";       // beside the program
inline constexpr char kWebViewModuleSymbol[] = "varnoWebViewModule";  // a WebViewModule
