/*
 * Starts and ends the program: main deals with the command line, then wxEntry runs OnInit, the
 * event loop and OnExit. The launch address travels from main to the window through `launchUrl`.
 * OnInit sets up the log, paths, texts, settings and look before it makes the window, which uses
 * them. kBuild.step tells which of the two programs this is.
 */
#include "window/MyApp.h"

#include <wx/image.h>
#include <wx/log.h>
#include <wx/msgdlg.h>

#include <clocale>

#include "base/System.h"
#include "base/TRegistra.h"
#include "files/translations/TIdiomaDef.h"
#include "install/BuildRecord.h"
#include "install/Programs.h"
#include "install/SharedSettings.h"
#include "install/Texts.h"
#include "settings/ProgramFolders.h"
#include "window/Look.h"
#include "window/MyFrame.h"
#include "window/Resources.h"
#include "window/SupportReport.h"

wxIMPLEMENT_APP_NO_MAIN(downloader::MyApp);

namespace downloader {

namespace {

constexpr int kLogLines = 1000;
DString launchUrl;

// The toolkit's own messages go to the log, not into boxes.
class LogToFile : public wxLog {
    void DoLogTextAtLevel(wxLogLevel, const wxString& text) override { RegistraComun(DString(text)); }
};

void TellPageNotOpened(const DString& page) {
    if (!wxTheApp) return;
    // Shown later from the event loop, so the caller isn't held up by the box and may be on
    // another thread. The page is copied, as the caller's string may be gone by then.
    wxTheApp->CallAfter([page] {
        wxMessageBox(Shown(Text("Txt.MgrComm.Err.Page.NoProgram", {page.c_str()})),
                     Varno_GPS_InstallWizard_Title, wxOK | wxICON_WARNING);
    });
}

}  // namespace

bool MyApp::OnInit() {
    wxSetAssertHandler([](const wxString& file, int line, const wxString&, const wxString& condition,
                          const wxString& message) {
        RegistraComun(DString(wxString::Format("%s:%d: %s %s", file, line, condition, message)));
    });
    // SetActiveTarget gives back the earlier target, which is then ours to delete.
    delete wxLog::SetActiveTarget(new LogToFile);
    // Keeps the point as decimal sign in C number functions, whatever the desktop's language.
    setlocale(LC_NUMERIC, "C");
    wxImage::AddHandler(new wxPNGHandler);
    SetAppName(Varno_GPS_InstallWizard_Title);

    DString error;
    if (!Apple_Init_Paths(kCommonFolder, error)) RegistraComun(error);
    RegistraComun(DString("\n") << std::string(133, '=').c_str() << "\nMyApp::OnInit . Beginning of App\n");
    DString texts;  // of what the downloader shares with the main program; it knows two languages
    if (!TIdiomaDef::Init2(0, texts)) RegistraComun(texts);
    TellNotOpened = TellPageNotOpened;
    InitSharedSettings();
    ReadLook(HasNightColours());
    // The second program stores its version in the shared settings, and the first reads it there:
    // the version that counts is that of the second.
    if (kBuild.step == 1) {
        varnogpsdownloader_version = SharedValue(keys::kVersion);
    } else {
        varnogpsdownloader_version = kProgramVersion;
        SetSharedValue(keys::kVersion, varnogpsdownloader_version);
    }
    DString system;
    Mac_GetOSDisplayString(system);
    RegistraComun(DString("STEP") << kBuild.step << " . " << kBuild.Varno_GPS_InstallWizard_App
                                  << " . Version App=" << varnogpsdownloader_version
                                  << " . OS Info=" << system);

    auto* window = new MyFrame(launchUrl);
    // The first program's window exists from the start but isn't shown here.
    if (kBuild.step == 2) window->Show();
    return true;
}

int MyApp::OnExit() {
    if (kBuild.step == 2) PurgeFile(kLogLines);
    DeleteTemporaryFolders();
    return wxApp::OnExit();
}

}  // namespace downloader

int main(int argc, char** argv) {
    int code = 0;
    // Comes before all else: when it returns true the process ends with its code, without a
    // window, and it needs the arguments before they are wiped.
    if (downloader::HandOver(argc, argv, code)) return code;
    // It holds a password: others could read it in the list of processes.
    if (argc > 1) {
        downloader::launchUrl = argv[1];
        std::memset(argv[1], 0, std::strlen(argv[1]));
    }
    // The toolkit gets the program name only, so it doesn't try to read the wiped argument.
    argc = 1;
    return wxEntry(argc, argv);
}
