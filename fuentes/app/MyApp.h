#pragma once
#include <wx/app.h>

#include "base/DString.h"

class MyFrame;

// The program: its start and its end.
class MyApp : public wxApp {
public:
    bool Initialize(int& argc, wxChar** argv) override;
    bool OnInit() override;
    void CleanUp() override;  // also after a start that failed
    bool OnExceptionInMainLoop() override;
    void DeviceChange();  // a volume was mounted or unmounted; any thread

private:
    bool ComputePaths(DString& error);
    void UseOwnDocuments(bool own);
    void RegisterDownloaders();
    void AskDocumentsFolder();
    void ReadCommandLine();

    MyFrame* window_ = nullptr;  // the toolkit's
};
