/*
 * Keeps one wxWidgets application alive for all tests and gives them tools to act on its windows.
 * A global test environment starts the toolkit, shows a main window and activates an event loop
 * that no one runs; events are handled only when Wait() yields or a modal dialog runs its own
 * loop. Each test gets the process's temporary folder, and warnings of the program are collected
 * for it.
 */
#include "support/WithWindows.h"

#include <wx/evtloop.h>
#include <wx/frame.h>
#include <wx/init.h>
#include <wx/timer.h>

#include <filesystem>
#include <optional>

#include "files/Warning_VarnoGPS.h"
#include "files/archives/TZipWrite.h"

namespace {

// The toolkit, once for the whole program.
class Toolkit : public testing::Environment {
public:
    void SetUp() override {
        wxApp::SetInstance(new wxApp);
        int argc = 0;
        ASSERT_TRUE(wxEntryStart(argc, static_cast<char**>(nullptr)));
        // A failed assertion of the toolkit counts as a test failure, with no dialog to block the
        // run.
        wxSetAssertHandler([](const wxString& file, int line, const wxString&, const wxString& condition,
                              const wxString& text) {
            ADD_FAILURE() << file << ":" << line << ": " << condition << " " << text;
        });
        // Otherwise the toolkit could end the application when its last window is deleted.
        wxTheApp->SetExitOnFrameDelete(false);
        main_ = new wxFrame(nullptr, wxID_ANY, "Main window", wxDefaultPosition, wxSize(900, 700));
        wxTheApp->SetTopWindow(main_);
        loop_.emplace();
        wxEventLoopBase::SetActive(&*loop_);
        // Only then it really stands on the screen, below the dialogs to come.
        main_->Bind(wxEVT_PAINT, [this](wxPaintEvent& e) {
            painted_ = true;
            e.Skip();
        });
        main_->Show();
        ASSERT_TRUE(WithWindows::WaitUntil([this] { return painted_; }));
    }
    void TearDown() override {
        // The window goes while the toolkit still works, and the loop is deactivated before it is
        // destroyed.
        delete main_;
        wxEventLoopBase::SetActive(nullptr);
        loop_.reset();
        wxEntryCleanup();
    }

private:
    wxFrame* main_ = nullptr;
    bool painted_ = false;
    std::optional<wxEventLoop> loop_;
};
// The initialiser registers the environment before main() runs; GoogleTest then owns and deletes
// it.
const auto* toolkit = testing::AddGlobalTestEnvironment(new Toolkit);

std::string Folder() {
    static const std::string kFolder =
        (std::filesystem::temp_directory_path() / ("vcl-" + std::to_string(getpid()))).string();
    return kFolder;
}

}  // namespace

void WithWindows::SetUp() {
    std::filesystem::create_directories(Folder());
    TStringNomFitx::SetFolders(Folder().c_str(), Folder().c_str(), Folder().c_str(), "", "", "");
    CallbackWarningsVarnoGPS.Func = [this](int code, const char* text, int) {
        warnings.push_back(std::to_string(code) + " " + text);
    };
}

void WithWindows::TearDown() {
    // Lets pending events run while the warnings callback, which holds this fixture, is still set.
    Wait();
    CallbackWarningsVarnoGPS.Func = nullptr;
    TStringNomFitx::SetFolders("", "", "", "", "", "");
    std::filesystem::remove_all(Folder());
}

void WithWindows::Describe(const std::vector<std::pair<std::string, std::string>>& entries) {
    TZipWrite zip;
    DString error;
    ASSERT_TRUE(zip.Create((Folder() + "/dfm.zip").c_str(), error)) << error.c_str();
    for (const auto& [name, text] : entries)
        ASSERT_TRUE(zip.AddFile(name.c_str(), text.data(), static_cast<int>(text.size()), error))
            << error.c_str();
    ASSERT_TRUE(zip.CloseCreate(&error)) << error.c_str();
}

void WithWindows::Wait(int ms) {
    wxYield();
    wxMilliSleep(static_cast<unsigned long>(ms));
    // The second yield handles what came due during the sleep, such as timers.
    wxYield();
}

bool WithWindows::WaitUntil(const std::function<bool()>& done) {
    // 250 rounds of 20 ms make a limit of about 5 seconds; the condition is asked once more at the
    // end.
    for (int i = 0; i < 250 && !done(); i++) Wait(20);
    return done();
}

void WithWindows::Later(std::function<void()> action, int ms) {
    struct Once : wxTimer {
        std::function<void()> action;
        void Notify() override {
            // The action is moved out first because the timer that holds it deletes itself. It
            // does so before the call, since the action may open a dialog and run for long.
            const auto now = std::move(action);
            delete this;
            now();
        }
    };
    auto* timer = new Once;
    timer->action = std::move(action);
    timer->StartOnce(ms);
}

void WithWindows::PressAt(const wxWindow& window, int button) {
    wxUIActionSimulator mouse;
    const wxSize size = window.GetSize();
    mouse.MouseMove(window.GetScreenPosition() + wxPoint(size.x / 2, size.y / 2));
    Wait();
    mouse.MouseClick(button);
    Wait();
}

TColorIG WithWindows::Color(const wxWindow& window, int x, int y) {
    const wxPoint p = window.ClientToScreen(wxPoint(x, y));
    // Asks for a single screen pixel as raw RGB, so exactly three bytes have to arrive. If they
    // don't, the test fails and the colour isn't meaningful.
    const std::string command = "import -silent -window root -crop 1x1+" + std::to_string(p.x) + "+" +
                                std::to_string(p.y) + " -depth 8 rgb:-";
    unsigned char rgb[3] = {};
    FILE* pixel = popen(command.c_str(), "r");
    const bool read = pixel && fread(rgb, 1, 3, pixel) == 3;
    if (pixel) pclose(pixel);
    EXPECT_TRUE(read) << command;
    return {rgb[0], rgb[1], rgb[2]};
}
