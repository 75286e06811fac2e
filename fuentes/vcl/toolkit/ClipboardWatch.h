#pragma once
#include <functional>
#include <string>
#include <vector>

// What the clipboard holds, as last heard from its owner.
//
// Asking the toolkit waits for the owner, and meanwhile runs timers while it holds back all painting and
// input: a timer that opens a dialog then never returns. So the states of commands ask here, which never
// waits.
class ClipboardWatch {
public:
    static ClipboardWatch& Get();  // starts watching; needs a display

    std::function<void()> onChange;
    bool Offers(const std::string& format) const;
    bool OffersText() const { return Offers(kText); }
    void Heard(std::vector<std::string> formats);  // also of what this program has just put there

    static constexpr const char* kText = "UTF8_STRING";

private:
    ClipboardWatch();
    std::vector<std::string> formats_;
};
