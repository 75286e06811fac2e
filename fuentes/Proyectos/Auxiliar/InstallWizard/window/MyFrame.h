#pragma once
#include <wx/frame.h>
#include <wx/timer.h>

#include "install/TManagerUtils.h"

namespace downloader {

class TManagerDevices;

// The downloader's only window. That of the first program stays hidden unless there is an update, and its end
// starts the second program.
class MyFrame : public wxFrame {
public:
    explicit MyFrame(const DString& launchUrl);
    ~MyFrame() override;

private:
    void Run_Again();
    void OnClose(wxCloseEvent& event);

    DString launchUrl_;
    TManagerComm client_;
    TManagerUtils utils_{client_};
    TManagerDevices* panel_;
    wxTimer beat_;
    bool asking_ = false;
};

}  // namespace downloader
