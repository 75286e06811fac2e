// The steps of the downloader. Each one begins its work and, when that has ended, goes on to the next.
#include <wx/toplevel.h>

#include "install/Texts.h"
#include "window/TManagerDevices.h"

namespace downloader {

namespace {
constexpr int kPollMs = 50;
constexpr int kPatienceMs = 1000;  // before the first program shows that it is busy
}  // namespace

// state_ is set first, because Update_Botones and Pinta_Campos both read it. Then the step's work
// begins, which may call this method again: STAT_INIT runs through STAT_SEARCH_DEVICES to
// STAT_UPDATE_DEVICES within one call.
void TManagerDevices::State_Machine(Estados state) {
    state_ = state;
    // Stays set, so that the STAT_END which follows an error gets the label for a failed run.
    if (state == STAT_ERROR) failed_ = true;
    Update_Botones();
    Pinta_Campos();
    switch (state) {
        case STAT_INIT:
            initialised_ = true;
            return State_Machine(STAT_SEARCH_DEVICES);
        case STAT_SEARCH_DEVICES:
            return State_Machine(STAT_UPDATE_DEVICES);
        case STAT_UPDATE_DEVICES:
            return Update_Devices();
        case STAT_CHECK_UNIT_TYPES_DEVICES:
            return AskForMemory();
        case STAT_CHECK_OVERWRITE_OPTIONAL_FILES_DEVICES:
            return CheckTargets();
        case STAT_CHECK_OVERWRITE_FILES_DEVICES:
            // With nothing installed yet there is nothing to overwrite, and the question is
            // skipped.
            if (!utils_.IsAnyInstalled()) return State_Machine(STAT_INSTALL_DEVICES);
            return Show_Window(Text("Txt.MgrDevices.Win.Txt.Files.Installed"),
                               Text("Txt.MgrDevices.Win.Button.Ok.Overwrite"),
                               Text("Txt.MgrDevices.Win.Button.NoOk.Overwrite"));
        case STAT_INSTALL_DEVICES:
            return Install();
        case STAT_STEP_ONE_INIT:
            return StepOne();
        case STAT_ERROR:
            // Before the start there is nothing to study, and a full card is no fault of the program.
            if (!initialised_ || !client_.allHaveRoom) return State_Machine(STAT_END);
            return Show_Window(Text("Txt.MgrComm.Er.Mail.Send.Mail")
                                   << "\n\n"
                                   << Text("Txt.MgrComm.Er.Mail.Send.Mail.Note"),
                               Text("Txt.Button.wifi.ok.next"), Text("Txt.Button.wifi.nook.next"));
        // These steps only change the layout; a click or the end of a job leads on from them.
        default:
            return;
    }
}

// ---- The job

void TManagerDevices::RunJob(Job job, std::function<void(bool, const DString&)> ended) {
    utils_.StartSlowProcess(std::move(job));
    jobEnded_ = std::move(ended);
    timer_.Start(kPollMs);
}

// Called every 50 ms while a job runs. It draws progress until the job has finished, then hands
// the result to the callback that RunJob was given.
void TManagerDevices::OnTimer() {
    // After a cancel jobEnded_ is empty, and the first tick stops the timer without looking at the
    // result.
    if (!jobEnded_ || !utils_.job) return timer_.Stop();
    if (!utils_.job->monitor->Terminado) return RefreshProgressBar();
    timer_.Stop();
    gauge_->Hide();
    progressText_->Hide();
    // Both are copied before the callback runs, since it may start the next job.
    const bool result = utils_.job->task->result;
    const DString error = utils_.job->task->error;
    // jobEnded_ is emptied before the call. A callback that calls RunJob can thus store its
    // successor there, and isn't destroyed while it still runs.
    std::exchange(jobEnded_, nullptr)(result, error);
}

void TManagerDevices::RefreshProgressBar() {
    // Other steps, such as the search, keep their waiting lines and show no gauge.
    if (state_ != STAT_INSTALLING_DEVICES && state_ != STAT_STEP_ONE_INIT) return;
    const TMonitorProc& monitor = *utils_.job->monitor;
    // Until the job has reported both a position and a total, the gauge stays hidden and the
    // waiting lines remain.
    const bool moves = monitor.Position >= 0 && monitor.Numero > 0;
    if (moves) {
        ShowWait(nullptr);
        gauge_->SetValue(std::clamp(int(monitor.Porcentaje()), 0, 100));
        ShowProgressText(monitor.Texto_Proceso(true));
    }
    gauge_->Show(moves);
}

void TManagerDevices::Login(const LaunchRecord& record) {
    ShowWait("");
    // The record is captured by value, since the job still needs it after Login has returned.
    // Token and session reach utils_ only if the check succeeds, and before the products are asked
    // for.
    const auto login = [this, record](DString& error, TMonitorProc& monitor) {
        DString token = record.Token, session = record.sessionId;
        if (!client_.Server_Login_Check(record.Email, record.Pwd, token, session, record.Idioma, error,
                                        &monitor))
            return false;
        utils_.session = session;
        utils_.token = token;
        return utils_.GetProducts(error, &monitor);
    };
    RunJob(login, [this](bool ok, const DString& error) {
        SetError(ok ? DString() : error);
        State_Machine(ok ? STAT_INIT : STAT_ERROR);
    });
}

// ---- The devices

void TManagerDevices::Update_Devices() {
    ShowWait("Txt.MgrDevices.Txt.SearchDevs");
    Show_Wifi();
    for (wxWindow* part : std::initializer_list<wxWindow*>{list_, noDevices_, downloads_}) part->Hide();
    for (wxCustomButton* link : {wifi_, update_}) link->Enable(false);
    phoneFailed_ = false;
    Pinta_Texto_Error_Wifi();

    // Prepare comes before the job and TakeOver after its end; only Run belongs to the job itself.
    // Without a configured phone the search gets a null pointer.
    utils_.search.Prepare(phoneConfigured_ ? &phone_ : nullptr);
    RunJob([this](DString& error, TMonitorProc& monitor) { return utils_.search.Run(error, &monitor); },
           [this](bool ok, const DString&) {
               // Worked out first, because the next line clears phoneConfigured_ after a failure
               // and the notice would be lost.
               phoneFailed_ = phoneConfigured_ && !ok;
               phoneConfigured_ = phoneConfigured_ && ok;  // it isn't tried again by itself
               utils_.search.TakeOver();
               utils_.GetDevices();
               Update_Devices_2();
           });
}

void TManagerDevices::Update_Devices_2() {
    ShowWait(nullptr);
    ShowSentences();
    Show_Devices();
    Pinta_Texto_Error_Wifi();
    for (wxCustomButton* link : {wifi_, update_}) link->Enable();
    // Set directly, as the list has just been drawn. With no device ticked the state stays
    // STAT_UPDATE_DEVICES, and Next stays disabled until a box is clicked.
    if (utils_.GetSelectedDevices()) state_ = STAT_SELECT_DEVICES;  // those that were ticked before still are
    Update_Botones();
}

// Unticking leads to the same state as ticking. Update_Botones then counts the ticked devices, so
// that clearing the last one disables Next.
void TManagerDevices::OnCheckBoxDevicesClick(size_t row, bool ticked) {
    if (row >= utils_.devices.size()) return;
    utils_.devices[row].selected = ticked;
    State_Machine(STAT_SELECT_DEVICES);
}

// ---- The questions

void TManagerDevices::AskForMemory() {
    // The pointer is kept for Answer, which writes the choice through it; it has to stay valid
    // while the question is open.
    asked_ = utils_.DeviceToAsk();
    if (!asked_) return State_Machine(STAT_CHECK_OVERWRITE_OPTIONAL_FILES_DEVICES);
    Show_Window(Text("Txt.General.Txt.Install.SD"), Text("Txt.MgrDevices.Win.Button.Ok.Aceptar"),
                Text("Txt.MgrDevices.Win.Button.NoOk.Cancelar"));
}

void TManagerDevices::CheckTargets() {
    // The parts are noted and hidden here already. When Show_Window hides them again after the
    // job, the first note is kept.
    Hide_Background();
    ShowWait("");
    // Shared, because the job writes the size and the callback reads it, both after this method
    // has returned.
    const auto optionalKb = std::make_shared<long long>(0);
    RunJob(
        [this, optionalKb](DString& error, TMonitorProc& monitor) {
            return utils_.GetDevicesToInstall(*optionalKb, error, &monitor);
        },
        [this, optionalKb](bool ok, const DString& error) {
            ShowWait(nullptr);
            if (!ok) return SetError(error), State_Machine(STAT_ERROR);
            // Without optional files there is nothing to ask, and the next question follows at
            // once.
            if (*optionalKb <= 0) return State_Machine(STAT_CHECK_OVERWRITE_FILES_DEVICES);
            Show_Window(Text("Txt.General.Txt.Install.Optional", {std::to_string(*optionalKb)}),
                        Text("Txt.MgrDevices.Win.Button.Ok.Aceptar"),
                        Text("Txt.MgrDevices.Win.Button.NoOk.Cancelar"));
        });
}

void TManagerDevices::Answer(bool first) {
    if (!question_->IsShown()) return;  // a second click on the same answer
    switch (state_) {
        case STAT_CHECK_UNIT_TYPES_DEVICES:
            asked_->memory = first ? TManagerUtils::Memory::Card : TManagerUtils::Memory::Own;
            Hide_Window();
            return State_Machine(STAT_CHECK_OVERWRITE_OPTIONAL_FILES_DEVICES);
        case STAT_CHECK_OVERWRITE_OPTIONAL_FILES_DEVICES:
            client_.installOptional = first;
            Hide_Window();
            return State_Machine(STAT_CHECK_OVERWRITE_FILES_DEVICES);
        // Either answer leaves the state as it is. Hide_Window enables Next, and pressing that
        // starts the installation through OnButton_3.
        case STAT_CHECK_OVERWRITE_FILES_DEVICES:
            client_.reinstall = first;
            Hide_Window();
            return next_->SetFocus();  // it begins
        // The report is optional, but both answers lead to the end.
        case STAT_ERROR:
            if (first) OnButton_Support();
            Hide_Window();
            return State_Machine(STAT_END);
        default:
            return;
    }
}

// ---- The installation

void TManagerDevices::Install() {
    RunJob(
        [this](DString& error, TMonitorProc& monitor) { return utils_.DoInstallProducts(error, &monitor); },
        [this](bool ok, const DString& error) {
            // Stored before the step changes, because Pinta_Campos shows it: as the error, or
            // after a success as a remark below the message.
            SetError(error);
            State_Machine(ok ? STAT_END : STAT_ERROR);
        });
    // The callback can't overtake this line, since it comes from a later timer event.
    State_Machine(STAT_INSTALLING_DEVICES);
}

void TManagerDevices::OnButton_3() {
    switch (state_) {
        case STAT_SELECT_DEVICES:
            return State_Machine(STAT_CHECK_UNIT_TYPES_DEVICES);
        case STAT_CHECK_OVERWRITE_FILES_DEVICES:
            return State_Machine(STAT_INSTALL_DEVICES);
        case STAT_INSTALLING_DEVICES:
            // Without its callback the cancelled job can't lead to STAT_END or STAT_ERROR when it
            // ends later.
            jobEnded_ = nullptr;
            utils_.MonitorCancel();
            client_.busy = false;  // closing needs no question any more
            return State_Machine(STAT_CANCELLED);
        default:
            return;
    }
}

void TManagerDevices::OnButton_1() { wxGetTopLevelParent(this)->Close(); }

void TManagerDevices::OnButton_2() {
    // A new search would replace the callback of the job that is still running.
    if (!jobEnded_) State_Machine(STAT_UPDATE_DEVICES);
}

// ---- The first program

void TManagerDevices::StepOne() {
    wxWindow* const window = wxGetTopLevelParent(this);
    // The window appears after a second only if the check is still going on. A quick check that
    // finds nothing newer ends without showing it.
    PostExecuteF(
        [this, window] {
            if (!window->IsShown() && jobEnded_) ShowWait(""), window->Show();
        },
        kPatienceMs);
    // Pinta_Campos ran before the version was known. It is called again here to announce the new
    // one, and the window is shown even if the second hasn't passed.
    const auto update = [this, window] {
        ShowWait(nullptr);
        Pinta_Campos();
        window->Show();
        // Finished follows whether the update succeeds or not.
        RunJob([this](DString& error,
                      TMonitorProc& monitor) { return client_.Auto_Update(utils_.update, error, &monitor); },
               [this](bool, const DString&) { Finished(); });
    };
    // The job's result means "there is a newer version" here. A failed check therefore counts as
    // none, and the program goes on.
    RunJob([this](DString& error, TMonitorProc& monitor) { return utils_.Version_Check(error, &monitor); },
           [this, update](bool newer, const DString&) { newer ? update() : Finished(); });
}

}  // namespace downloader
