/*
 * Builds the window around its panel and decides from the launch record how the panel starts. The
 * first program goes to its initial state and, when finished, starts the second with the same
 * parameters; the second logs in or shows why it can't. The panel works with utils_ and client_,
 * so it has to go before them. Closing asks first while client_ is busy, then cancels the job.
 */
#include "window/MyFrame.h"

#include <wx/iconbndl.h>
#include <wx/msgdlg.h>
#include <wx/utils.h>

#include "base/Meanwhile.h"
#include "base/System.h"
#include "base/TRegistra.h"
#include "files/translations/LanguageTexts.h"
#include "files/translations/TIdiomaDef.h"
#include "install/BuildRecord.h"
#include "install/Programs.h"
#include "install/SharedSettings.h"
#include "install/Texts.h"
#include "window/Look.h"
#include "window/Resources.h"
#include "window/TManagerDevices.h"

namespace downloader {

namespace {
constexpr int kBeatMs = 100;
}

MyFrame::MyFrame(const DString& launchUrl)
    : wxFrame(nullptr, wxID_ANY, Varno_GPS_InstallWizard_Title, wxDefaultPosition, wxDefaultSize,
              wxCAPTION | wxSYSTEM_MENU | wxCLOSE_BOX | wxMINIMIZE_BOX),
      launchUrl_(launchUrl),
      beat_(this) {
    const DString parameters = GetInstallParams(launchUrl);
    LaunchRecord record;
    DString error;
    const bool accepted = record.Read(parameters, error);
    // The record's language is used even if the login was refused; without one, the desktop's
    // counts.
    utils_.SetIdioma(record.Idioma.strlen() ? record.Idioma : DesktopLanguage());
    TIdiomaDef::Cambia_Idioma(LanguageNumber(utils_.language));
    if (SelectLanguage(utils_.language)) SetLayoutDirection(wxLayout_RightToLeft);
    // The first reading took place before the language was set, so its error text may be in the
    // wrong one.
    if (!accepted) record.Read(parameters, error);  // the reason too is told in that language

    wxIconBundle icons;
    for (const int side : {24, 48, 96}) {
        wxIcon icon;
        icon.CopyFromBitmap(Picture("icon").GetBitmap({side, side}));
        icons.AddIcon(icon);
    }
    SetIcons(icons);

    panel_ = new TManagerDevices(this, utils_, client_);
    // Scaled uses what ReadLook has worked out, so that must have run before.
    SetClientSize(Scaled(wxSize(TManagerDevices::kWidth, TManagerDevices::kHeight)));
    Centre();
    Bind(wxEVT_CLOSE_WINDOW, &MyFrame::OnClose, this);
    Bind(wxEVT_TIMER, [](wxTimerEvent&) { TBasePostExecute::BeatTimer(); });
    beat_.Start(kBeatMs);

    if (kBuild.step == 1) {
        // The second program is started first, while launchUrl_ is still there.
        panel_->Finished = [this] { Run_Again(), Destroy(); };
        panel_->State_Machine(STAT_STEP_ONE_INIT);
    } else if (accepted) {
        panel_->Login(record);
    } else {
        // An address without parameters also fails in Read, but as a wrong format; this tells that
        // there was no link at all.
        if (!parameters.strlen()) error = Text("Txt.MgrComm.Err.Login.NoLink");
        panel_->SetError(error);
        panel_->State_Machine(STAT_ERROR);
    }
}

MyFrame::~MyFrame() {
    beat_.Stop();
    DestroyChildren();  // while what they work with is still there
    RegistraComun("MyFrame::~MyFrame . End of App");
}

void MyFrame::Run_Again() {
    const DString program = SecondProgram();
    RegistraComun(DString("TManagerUtils::Run_Again . Lanza =") << program);
    // The second scheme marks the address for the second program, whose GetInstallParams turns it
    // back into the first.
    const DString url = DString(kSecondScheme) << GetInstallParams(launchUrl_);
    const char* const command[] = {program.c_str(), url.c_str(), nullptr};
    // An asynchronous wxExecute returns a process ID, so zero or less means that nothing was
    // started.
    if (wxExecute(command, wxEXEC_ASYNC | wxEXEC_MAKE_GROUP_LEADER) <= 0)
        RegistraComun("TManagerUtils::Run_Again . Error");
}

void MyFrame::OnClose(wxCloseEvent& event) {
    // The question runs an event loop of its own, so another close can arrive while it is open;
    // that one is refused.
    if (asking_) return event.Veto();
    // A close that can't be refused, as at the end of a session, goes through without a question.
    if (client_.busy && event.CanVeto()) {
        wxMessageDialog question(this, Shown(Text("Txt.General.Txt.Warn.Exit_Downloading")), GetTitle(),
                                 wxYES_NO | wxICON_QUESTION);
        question.SetYesNoLabels(Shown(Text("Txt.MgrDevices.Win.Button.Ok.Aceptar")),
                                Shown(Text("Txt.MgrDevices.Win.Button.NoOk.Cancelar")));
        const Meanwhile noOther(asking_, true);
        if (question.ShowModal() != wxID_YES) return event.Veto();
    }
    // Asks the job to stop now; the destructor of utils_ then waits for its end.
    utils_.MonitorCancel();
    Destroy();
}

}  // namespace downloader
