/*
 * Shows how far slow jobs are and passes a wish to cancel on to them. InitCallbacks registers the
 * functions through which jobs reach this window: for a job with its own thread
 * FuncWinProcesosLentosWX runs a modal window, for work of the main thread it keeps a modeless one
 * that is refreshed between steps. The timer, the refreshes and the event posted at a thread's end
 * all lead to TimerVentanaEsperarTimer, which updates the frames and decides when to close.
 */
#include "dialogs/TForm_Esperar_Proceso.h"

#include <wx/evtloop.h>
#include <wx/utils.h>

#include <memory>
#include <mutex>

#include "base/Platform.h"
#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/TTimer.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"
#include "vcl/dialogs/MessageBox.h"
#include "vcl/toolkit/JobsBetweenEvents.h"

namespace {

// The window of the running job. The main thread makes and deletes it, the job's thread posts to it.
std::mutex lock;
TForm_Esperar_Proceso* current = nullptr;

// Answers the former one: the commands of a script start jobs within its own.
TForm_Esperar_Proceso* SetCurrent(TForm_Esperar_Proceso* form) {
    // With the lock held, the swap can't fall between the test of `current` and the post in
    // MPL_ThreadEnded.
    const std::lock_guard close(lock);
    return std::exchange(current, form);
}

// Work that the main thread does itself: the window stands beside it and is refreshed between its steps.
std::unique_ptr<TForm_Esperar_Proceso> withoutThread;

// For this window only, and not until none is left: while a track is played, there is always one more.
void TakeEvents(wxWindow& window) {
    // Looked at between events, so one slow handler can still take longer. Events left over wait
    // for the next refresh.
    constexpr double kLongestMs = 100;
    // Until this returns the other windows take no input, so the user can't start a command in the
    // middle of the work.
    const wxWindowDisabler others(&window);
    wxEventLoopBase* const loop = wxEventLoopBase::GetActive();
    const double start = GetTickCountAdvD();
    while (loop && loop->Pending() && GetTickCountAdvD() - start < kLongestMs) loop->Dispatch();
}

// MPL_Open, MPL_Refresh and MPL_End serve work without a thread and share `withoutThread`.
// MPL_Show leaves the switch and blocks in a modal window until the job has ended or is given up.
bool FuncWinProcesosLentosWX(void*, TMonitorProc& m, const char* text, const char* title, bool& notResponding,
                             EModoProcesosLentos mode, bool) {
    switch (mode) {
        case MPL_ThreadEnded: {
            const std::lock_guard close(lock);
            // A job that ends before its window is registered posts nothing to it; the window's
            // timer then finds Terminado by itself.
            if (current) current->PostCloseFromThread();
            return true;
        }
        case MPL_Open:
            withoutThread = std::make_unique<TForm_Esperar_Proceso>();
            withoutThread->Display_Proceso(m, text, title, notResponding, false);
            return true;
        case MPL_Refresh:
            if (withoutThread) {
                // Display_Proceso doesn't start the timer for a modeless window, so each refresh
                // does the work of a tick.
                withoutThread->TimerVentanaEsperarTimer(nullptr);
                TakeEvents(*withoutThread);
            }
            return true;
        case MPL_End:
            withoutThread.reset();
            return true;
        case MPL_Show:
            break;
    }
    TForm_Esperar_Proceso form;
    TForm_Esperar_Proceso* const outer = SetCurrent(&form);
    form.Display_Proceso(m, text, title, notResponding, true);
    // Comes before `form` is destroyed, so that no thread can post to it any more. The window of
    // the outer job, if there is one, is current again.
    SetCurrent(outer);
    return true;
}

int FuncMessageBoxProcesosLentosWX(void*, const char* text, const char* title, int flags, int,
                                   TCallbackVarno*) {
    return Application_MessageBox(text, title, flags);
}

}  // namespace

void TForm_Esperar_Proceso::InitCallbacks(wxWindow*) {
    SetCallbackProcesosLentos(FuncWinProcesosLentosWX, FuncMessageBoxProcesosLentosWX, nullptr);
}

bool TForm_Esperar_Proceso::CancelCurrent() {
    TForm_Esperar_Proceso* const form = current ? current : withoutThread.get();
    if (form) form->BotCancelarClick(nullptr);
    return form;
}

TForm_Esperar_Proceso::TForm_Esperar_Proceso() { Create_wx(); }

TForm_Esperar_Proceso::~TForm_Esperar_Proceso() {
    TimerVentanaEsperar->Enabled = false;
    frames_.Vacia();
}

void TForm_Esperar_Proceso::DeclareControls() {
    LabelDescripcion = GetVCL_control<TLabel>("LabelDescripcion");
    BotCancelar = GetVCL_control<TButton>("BotCancelar");
    TimerVentanaEsperar = GetVCL_control<TTimer>("TimerVentanaEsperar");
    PanelMonitores = GetVCL_control<TPanel>("PanelMonitores");
    PanelInferior = GetVCL_control<TPanel>("PanelInferior");
    PanelSuperior = GetVCL_control<TPanel>("PanelSuperior");
    DeclareEventVCL(&TForm_Esperar_Proceso::BotCancelarClick, "TForm_Esperar_Proceso::BotCancelarClick");
    DeclareEventVCL(&TForm_Esperar_Proceso::TimerVentanaEsperarTimer,
                    "TForm_Esperar_Proceso::TimerVentanaEsperarTimer");
    DeclareEventVCL(&TForm_Esperar_Proceso::FormCloseQuery, "TForm_Esperar_Proceso::FormCloseQuery");
}

void TForm_Esperar_Proceso::Display_Proceso(TMonitorProc& m, const char* text, const char* title,
                                            bool& notResponding, bool modal) {
    BotCancelar->Caption = PtrIdiomaDef->Windows.Cancel;
    text_ = text;
    SetTitle(wxString(DString(title)));
    // Just the address is kept: the monitor has to live for as long as the window uses it.
    monitor_ = &m;
    notResponding_ = notResponding;
    change_.Set_Ahora();
    // Below any position a job reports, so the first one from 0 up counts as a change.
    position_ = -1;
    ticks_ = 0;
    Actualiza_Monitores();
    BotCancelar->Visible = false;
    if (!modal) {
        Show();
        return;
    }
    TimerVentanaEsperar->Enabled = true;
    const JobsBetweenEvents between;
    ShowModal();
    TimerVentanaEsperar->Enabled = false;
    notResponding = notResponding_;
}

void TForm_Esperar_Proceso::Actualiza_Monitores() {
    // The chain of children is walked twice, and the second walk trusts the count of the first
    // instead of testing for null.
    TMonitorProcCritSect guard;
    int n = 0;
    for (TMonitorProc* m = monitor_; m; m = m->Child) n++;
    while (frames_.Numero() > n) frames_.EliminaUltim();
    int height = 0;
    TMonitorProc* m = monitor_;
    for (int i = 0; i < n; i++, m = m->Child) {
        if (!frames_.Existe(i)) {
            auto* frame = new TFrame_Esperar_SubProceso(PanelMonitores);
            frame->DfmData.Name = "Frame_Esperar_SubProceso_";
            frame->DfmData.Name << i;
            frame->Align = 1;
            frame->Top = 1000;  // below those that are there
            frames_.Anyade(frame);
        }
        // A frame belongs to a depth in the chain, not to a job, so it is given its monitor anew
        // at each update.
        frames_[i].SetMonitor(m);
        height += frames_[i].Height;
    }
    // The text is fitted once, at the first update; the height of the header below follows from
    // it.
    if (!updates_) SetFittedText(*LabelDescripcion, text_);
    const int header = LabelDescripcion->Top + LabelDescripcion->Height;
    if (PanelSuperior->Height != header) PanelSuperior->Height = header;
    height += PanelSuperior->Height + PanelInferior->Height;
    if (ClientHeight != height) ClientHeight = height;
    updates_++;
}

void TForm_Esperar_Proceso::TimerVentanaEsperarTimer(TvclObject*) {
    if (!monitor_) return;
    // An ended job closes the window at the third call at the latest: ticks_ goes 0, 1, 2. The
    // event from the job's thread adds 2 and so skips that wait.
    if (monitor_->Terminado && ticks_ >= 2) {
        SetTitle("----close----");
        ModalResult = 1;
        Close();
        return;
    }
    ticks_++;
    Actualiza_Monitores();
    const double percentage = monitor_->Porcentaje();
    const int position = monitor_->Position;
    if (position >= 0 || percentage > 0.00001 || monitor_->FuncCancel) BotCancelar->Visible = true;
    // A job that reports no progress isn't timed, and so isn't given up here.
    if (position < 0 && percentage <= 0.00001) return;
    TTemps64_UTC now;
    now.Set_Ahora();
    // Each new position restarts the clock. If a job stands at 7 and is cancelled at second 30,
    // BotCancelarClick sets change_ to 30, and the job is given up after second 150.
    if (position != position_) {
        change_ = now;
        position_ = position;
    } else if (now - change_ > LongestWait && monitor_->HayStop()) {
        // Must precede Close: FormCloseQuery would otherwise refuse, cancel again and come back
        // here.
        notResponding_ = true;
        Close();
    }
}

void TForm_Esperar_Proceso::BotCancelarClick(TvclObject*) {
    BotCancelar->Enabled = false;
    // The time limit counts from the request, not from the last progress.
    change_.Set_Ahora();
    monitor_->Cancelar();
    TimerVentanaEsperarTimer(nullptr);
}

// Closing the window while the job runs is turned into a cancel; the window stays until the job
// has ended or is given up.
void TForm_Esperar_Proceso::FormCloseQuery(TvclObject*, bool& may) {
    if (!monitor_ || monitor_->Terminado || notResponding_) return;
    BotCancelarClick(nullptr);
    may = false;
}

void TForm_Esperar_Proceso::evCloseFromThread(void*) {
    ticks_ += 2;
    TimerVentanaEsperarTimer(nullptr);
}
