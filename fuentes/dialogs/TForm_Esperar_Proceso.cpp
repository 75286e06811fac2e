#include "dialogs/TForm_Esperar_Proceso.h"

#include <wx/app.h>

#include <memory>
#include <mutex>

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/TTimer.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"
#include "vcl/dialogs/MessageBox.h"

namespace {

// The window of the running job. The main thread makes and deletes it, the job's thread posts to it.
std::mutex cerrojo;
TForm_Esperar_Proceso* actual = nullptr;

// Answers the former one: the commands of a script start jobs within its own.
TForm_Esperar_Proceso* Pon_Actual(TForm_Esperar_Proceso* form) {
    const std::lock_guard cierra(cerrojo);
    return std::exchange(actual, form);
}

// Work that the main thread does itself: the window stands beside it and is refreshed between its steps.
std::unique_ptr<TForm_Esperar_Proceso> sin_hilo;

bool FuncWinProcesosLentosWX(void*, TMonitorProc& m, const char* texto, const char* titulo, bool& no_responde,
                             EModoProcesosLentos modo, bool) {
    switch (modo) {
        case MPL_Fin_Hilo: {
            const std::lock_guard cierra(cerrojo);
            if (actual) actual->PostCloseFromThread();
            return true;
        }
        case MPL_Abrir:
            sin_hilo = std::make_unique<TForm_Esperar_Proceso>();
            sin_hilo->Display_Proceso(m, texto, titulo, no_responde, false);
            return true;
        case MPL_Refrescar:
            if (sin_hilo) {
                sin_hilo->TimerVentanaEsperarTimer(nullptr);
                wxTheApp->SafeYieldFor(sin_hilo.get(), wxEVT_CATEGORY_UI | wxEVT_CATEGORY_USER_INPUT);
            }
            return true;
        case MPL_Acabar:
            sin_hilo.reset();
            return true;
        case MPL_Mostrar:
            break;
    }
    TForm_Esperar_Proceso form;
    TForm_Esperar_Proceso* const outer = Pon_Actual(&form);
    form.Display_Proceso(m, texto, titulo, no_responde, true);
    Pon_Actual(outer);
    return true;
}

int FuncMessageBoxProcesosLentosWX(void*, const char* texto, const char* titulo, int flags, int,
                                   TCallbackVarno*) {
    return Application_MessageBox(texto, titulo, flags);
}

}  // namespace

void TForm_Esperar_Proceso::InitCallbacks(wxWindow*) {
    SetCallbackProcesosLentos(FuncWinProcesosLentosWX, FuncMessageBoxProcesosLentosWX, nullptr);
}

bool TForm_Esperar_Proceso::CancelaActual() {
    if (!actual) return false;
    actual->BotCancelarClick(nullptr);
    return true;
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

void TForm_Esperar_Proceso::Display_Proceso(TMonitorProc& m, const char* texto, const char* titulo,
                                            bool& no_responde, bool modal) {
    BotCancelar->Caption = PtrIdiomaDef->Windows.Cancelar;
    texto_ = texto;
    SetTitle(wxString(DString(titulo)));
    monitor_ = &m;
    no_responde_ = no_responde;
    cambio_.Set_Ahora();
    posicion_ = -1;
    ticks_ = 0;
    Actualiza_Monitores();
    BotCancelar->Visible = false;
    if (!modal) {
        Show();
        return;
    }
    TimerVentanaEsperar->Enabled = true;
    ShowModal();
    TimerVentanaEsperar->Enabled = false;
    no_responde = no_responde_;
}

void TForm_Esperar_Proceso::Actualiza_Monitores() {
    TMonitorProcCritSect cierre;
    int n = 0;
    for (TMonitorProc* m = monitor_; m; m = m->Hijo) n++;
    while (frames_.Numero() > n) frames_.EliminaUltim();
    int alto = 0;
    TMonitorProc* m = monitor_;
    for (int i = 0; i < n; i++, m = m->Hijo) {
        if (!frames_.Existe(i)) {
            auto* frame = new TFrame_Esperar_SubProceso(PanelMonitores);
            frame->DatosDFM.Name = "Frame_Esperar_SubProceso_";
            frame->DatosDFM.Name << i;
            frame->Align = 1;
            frame->Top = 1000;  // below those that are there
            frames_.Anyade(frame);
        }
        frames_[i].SetMonitor(m);
        alto += frames_[i].Height;
    }
    if (!actualizaciones_) Pon_Texto_Ajustado(*LabelDescripcion, texto_);
    const int cabecera = LabelDescripcion->Height + 10;
    if (PanelSuperior->Height != cabecera) PanelSuperior->Height = cabecera;
    alto += PanelSuperior->Height + PanelInferior->Height;
    if (ClientHeight != alto) ClientHeight = alto;
    actualizaciones_++;
}

void TForm_Esperar_Proceso::TimerVentanaEsperarTimer(TvclObject*) {
    if (!monitor_) return;
    if (monitor_->Terminado && ticks_ >= 2) {
        SetTitle("----close----");
        ModalResult = 1;
        Close();
        return;
    }
    ticks_++;
    Actualiza_Monitores();
    const double porcentaje = monitor_->Porcentaje();
    const int posicion = monitor_->Posicion;
    if (posicion >= 0 || porcentaje > 0.00001 || monitor_->FuncCancel) BotCancelar->Visible = true;
    if (posicion < 0 && porcentaje <= 0.00001) return;
    TTemps64_UTC ahora;
    ahora.Set_Ahora();
    if (posicion != posicion_) {
        cambio_ = ahora;
        posicion_ = posicion;
    } else if (ahora - cambio_ > Espera_Maxima && monitor_->HayStop()) {
        monitor_->Terminado = true;
        no_responde_ = true;
        Close();
    }
}

void TForm_Esperar_Proceso::BotCancelarClick(TvclObject*) {
    BotCancelar->Enabled = false;
    cambio_.Set_Ahora();
    monitor_->Cancelar();
    TimerVentanaEsperarTimer(nullptr);
}

void TForm_Esperar_Proceso::FormCloseQuery(TvclObject*, bool& puede) {
    if (!monitor_ || monitor_->Terminado) return;
    BotCancelarClick(nullptr);
    puede = false;
}

void TForm_Esperar_Proceso::evCloseFromThread(void*) {
    ticks_ += 2;
    TimerVentanaEsperarTimer(nullptr);
}
