/*
 * Lets the user download an elevation model for an area and hands back where the result is.
 * Ejecuta chooses a downloader, Activa fills the window from it, and Ask keeps the window up until
 * it is finished or closed. The button starts a worker that runs the downloader, while a timer in
 * the window polls the worker and copies progress from the downloader's monitor. The worker
 * borrows raw pointers to the downloader and its monitor, so it has to be gone before the
 * downloader is replaced or destroyed.
 */
#include "dialogs/maps/TForm_DescargadorMapasInternet.h"

#include "base/threads/TThreadZKV.h"
#include "commands/Commands.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "online/elevation/TDescargadorMapas.h"
#include "vcl/TTimer.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"
#include "vcl/dialogs/MessageBox.h"

using Form = TForm_DescargadorMapasInternet;

// The void pointer must have been made from a TDescargadorMapas pointer, as the cast back cannot
// check it. The monitor argument goes unused because it is the downloader's own.
static bool func_descarga_mapas(void* downloader, DString& error, TMonitorProc*) {
    return static_cast<TDescargadorMapas*>(downloader)->Descarga(error);
}

Form::TForm_DescargadorMapasInternet(TControl* owner) : TForm(owner) { Create_wx(); }
// Dropping the worker alone would not ask it to cancel, hence the call.
Form::~TForm_DescargadorMapasInternet() { StopWorker(); }

void Form::DeclareControls() {
    Find(LabelDescripcion, "LabelDescripcion");
    Find(LabelInternet2, "LabelInternet2");
    Find(lblStatus, "lblStatus");
    Find(ProgressBar1, "ProgressBar1");
    Find(BotonDescargar, "BotonDescargar");
    Find(TimerProceso, "TimerProceso");
    DeclareEventVCL(&Form::BotonDescargarClick, "TForm_DescargadorMapasInternet::BotonDescargarClick");
    DeclareEventVCL(&Form::TimerProcesoTimer, "TForm_DescargadorMapasInternet::TimerProcesoTimer");
    DeclareEventVCL(&Form::LabelInternet2Click, "TForm_DescargadorMapasInternet::LabelInternet2Click");
}

// Tries the 30 m source, then HGT100, and falls back on Nima without asking whether it covers the
// area. With MAPS_Finest and an area that only HGT100 covers, the first test fails and the second
// answers. A kind named outright is taken even where it has no data, and Activa then disables the
// button.
std::unique_ptr<TDescargadorMapas> Form::Decide_Descargador(TMapasInternet kind, const TRectCoord& area) {
    const bool finest = kind == MAPS_Finest;
    if (kind == MAPS_Srtm1 || (finest && TDescargador_Dem_HGT30().Rect_Disponible(area)))
        return std::make_unique<TDescargador_Dem_HGT30>();
    if (kind == MAPS_Srtm3 || (finest && TDescargador_Dem_HGT100().Rect_Disponible(area)))
        return std::make_unique<TDescargador_Dem_HGT100>();
    return std::make_unique<TDescargador_Dem_Nima>();
}

// Returns false and leaves result untouched when the window ends without a finished download.
bool Form::Ejecuta(TMapasInternet kind, const TRectCoord& area, TStringNomFitx& result) {
    downloader_ = Decide_Descargador(kind, area);
    downloader_->area = area;
    Activa();
    const bool done = Ask();
    // The timer goes off before the worker does, since its handler uses worker_ without a null
    // test.
    TimerProceso->Enabled = false;
    StopWorker();
    if (!done) return false;
    downloader_->AskWhereToKeep();
    result = downloader_->result;
    return true;
}

void Form::Activa() {
    Caption = downloader_->Titulo();
    DString description = downloader_->TextoInicial();
    description.Elimina_Caracter_Todos('\r');
    LabelDescripcion->Caption = description;
    const DString source = downloader_->GetURLs();
    LabelInternet2->Caption = source;
    LabelInternet2->Visible = source.strlen() > 0;
    const bool possible = downloader_->Rect_Disponible(downloader_->area);
    // Only the 30 m source has its own explanation for an area without data; the others share the
    // general one.
    const bool farFromAmerica = !possible && dynamic_cast<TDescargador_Dem_HGT30*>(downloader_.get());
    lblStatus->Caption = possible ? " "
                         : farFromAmerica
                             ? PtrIdiomaDef->Mapas[22612]  // "Heights at 30 m cover only parts..."
                             : PtrIdiomaDef->Mapas[32];    // "There is nothing to download ..."
    BotonDescargar->Caption = PtrIdiomaDef->Mapas[30];     // "Download"
    BotonDescargar->Enabled = possible;
    ProgressBar1->Position = 0;
}

// Cancelling comes first so that the worker is already told to stop when it is destroyed. Without
// a worker this does nothing, so both Ejecuta and the destructor may call it.
void Form::StopWorker() {
    if (worker_) downloader_->monitor.Cancelar();
    worker_.reset();
}

void Form::BotonDescargarClick(TvclObject*) {
    // A worker that still exists blocks a second start.
    if (worker_ || !downloader_->MayBegin()) return;
    BotonDescargar->Enabled = false;
    // Clears what an earlier failed attempt left in the monitor, before the new worker can use it.
    downloader_->monitor.Reset();
    worker_ = std::make_unique<TTareaProcesosLentos>();
    worker_->Func = func_descarga_mapas;
    worker_->Datos = downloader_.get();
    worker_->Monitor = &downloader_->monitor;
    TimerProceso->Enabled = worker_->Start();
}

// Runs from the timer once the worker has ended. Success leaves the worker for Ejecuta to clear
// away; failure clears it here, so that the button can start another.
void Form::OnCloseBajarMapa() {
    TimerProceso->Enabled = false;
    if (worker_->Result) return Finish();
    lblStatus->Caption = PtrIdiomaDef->Mapas[35];  // "The download has failed"
    // Copied because the worker that holds it is destroyed on the next line.
    const DString error = worker_->Error;
    worker_.reset();
    BotonDescargar->Enabled = true;  // he may try again
    Application_MessageBox(error, PtrIdiomaDef->ProgramName(), MB_Ok);
}

void Form::TimerProcesoTimer(TvclObject*) {
    if (worker_->Terminado) return OnCloseBajarMapa();
    const TMonitorProc& monitor = downloader_->monitor;
    const int position = monitor.Position, total = monitor.Numero;
    DString text = monitor.Texto_Proceso(true);
    // "%d of %d"
    if (!text.strlen() && position >= 0) text.Dsprintf(PtrIdiomaDef->DudazUZI[73], position, total);
    lblStatus->Caption = text;
    // Without a total there is no proportion to show, so the bar stays as it was.
    if (total <= 0) return;
    ProgressBar1->Max = total;
    // A position beyond the total, such as 12 of 10, fills the bar and goes no further.
    ProgressBar1->Position = std::clamp(position, 0, total);
}

void Form::LabelInternet2Click(TvclObject*) {
    if (MainWindow) MainWindow->Ejecuta_Comanda(CMD_OpenWebPageInBrowser, downloader_->GetURLs());
}
