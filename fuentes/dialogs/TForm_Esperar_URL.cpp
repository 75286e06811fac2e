/*
 * Downloads one address on a worker thread, into a file or a text, while a modal window shows the
 * progress. Both public methods set file_, which decides between the two, and share
 * Descarga_URL_Priv, which starts the worker, shows the window and waits for the thread before it
 * reads the result. Meanwhile the timer looks at the monitor and at whether the worker has ended.
 */
#include "dialogs/TForm_Esperar_URL.h"

#include "base/threads/TThreadZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "net/TInternetZKV.h"
#include "vcl/TTimer.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"
#include "vcl/dialogs/MessageBox.h"

TForm_Esperar_URL::TForm_Esperar_URL(TControl* owner) : TForm(owner) { Create_wx(); }
TForm_Esperar_URL::~TForm_Esperar_URL() { monitor_.Cancelar(); }

void TForm_Esperar_URL::DeclareControls() {
    Find(ProgressBar1, "ProgressBar1");
    Find(LabelSubtitulo, "LabelSubtitulo");
    Find(LabelProgress, "LabelProgress");
    Find(BotCancelar, "BotCancelar");
    Find(TimerProceso, "TimerProceso");
    DeclareEventVCL(&TForm_Esperar_URL::BotCancelarClick, "TForm_Esperar_URL::BotCancelarClick");
    DeclareEventVCL(&TForm_Esperar_URL::TimerProcesoTimer, "TForm_Esperar_URL::TimerProcesoTimer");
}

bool TForm_Esperar_URL::Descarga_URL(const char* url, const TStringNomFitx& file, const char* subtitle,
                                     DString* suggestedName) {
    file_ = file;
    const bool done = Descarga_URL_Priv(url, subtitle);
    // Handed over after a failure too. text_ is emptied at the start, so no name from an earlier
    // download comes back.
    if (suggestedName) *suggestedName = text_;
    return done;
}

bool TForm_Esperar_URL::Descarga_URL_Str(const char* url, DString& text, const char* subtitle) {
    file_ = "";
    const bool done = Descarga_URL_Priv(url, subtitle);
    text = text_;
    return done;
}

// Runs on the worker's thread, so it touches no controls. The main thread leaves url_, file_ and
// text_ alone until the worker has ended.
bool TForm_Esperar_URL::func_descarga_internet(void* form, DString& error, TMonitorProc* monitor) {
    auto& self = *static_cast<TForm_Esperar_URL*>(form);
    TInternetZKV client;
    return self.file_.strlen()
               ? client.DescargaHTTP_ZKV_File(self.url_, self.file_, error, monitor, &self.text_)
               : client.DescargaHTTP_ZKV_Str(self.url_, self.text_, error, monitor);
}

bool TForm_Esperar_URL::Descarga_URL_Priv(const char* url, const char* subtitle) {
    url_ = url;
    text_ = "";
    LabelSubtitulo->Caption = subtitle;
    LabelProgress->Caption = " ";
    ProgressBar1->Position = 0;
    // Every download that was started ends with Cancelar on this same monitor, so it is reset
    // before the next.
    monitor_.Reset();
    worker_ = std::make_unique<TTareaProcesosLentos>();
    worker_->Func = func_descarga_internet;
    worker_->Datos = this;
    worker_->Monitor = &monitor_;
    if (!worker_->Start()) return false;

    TimerProceso->Enabled = true;
    ShowModal();
    TimerProceso->Enabled = false;
    // Cancel first, then wait: the worker uses members of this window, so the method mustn't
    // return before the thread has ended.
    monitor_.Cancelar();  // however the window was closed
    while (!worker_->Terminado) std::this_thread::sleep_for(std::chrono::milliseconds(1));

    if (!worker_->Result && worker_->Error.strlen() && showErrors) {
        // "The download has failed"
        const DString message = DString(PtrIdiomaDef->Mapas[35]) << " (" << worker_->Error << ")";
        Application_MessageBox(message, PtrIdiomaDef->ProgramName(), MB_Error);
    }
    return worker_->Result;
}

// Just closes the window; Descarga_URL_Priv cancels the worker once ShowModal has returned.
void TForm_Esperar_URL::BotCancelarClick(TvclObject*) { Finish(ANSWER_Cancel); }

void TForm_Esperar_URL::TimerProcesoTimer(TvclObject*) {
    if (worker_->Terminado) return Finish();
    const int position = monitor_.Position, total = monitor_.Numero;
    if (position < 0) return;
    DString progress;
    // A total below 2 is taken as an unknown size: the bytes are counted and the bar merely
    // pulses.
    if (total < 2) {
        progress.Dsprintf(PtrIdiomaDef->DudazUZI[330], position);  // "%d bytes downloaded"
        ProgressBar1->Pulse();
    } else {
        // "%s %s of %s %s"
        TFitxUtils::Text_Proceso_Smart_Size(&monitor_, PtrIdiomaDef->DudazUZI[331], progress);
        ProgressBar1->Max = total;
        // More bytes may come than were announced: 1200 of 1000 leave the bar at 1000.
        ProgressBar1->Position = std::min(position, total);
    }
    LabelProgress->Caption = progress;
}
