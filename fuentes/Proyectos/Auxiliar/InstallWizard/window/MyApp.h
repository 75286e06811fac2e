#pragma once
#include <wx/app.h>

namespace downloader {

// The start and the end of both programs.
class MyApp : public wxApp {
public:
    bool OnInit() override;
    int OnExit() override;
};

}  // namespace downloader
