#include "dialogs/TFrame_Esperar_SubProceso.h"

#include "base/TMonitorProc.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"

void Pon_Texto_Ajustado(TLabel& label, const DString& texto) {
    const int ancho = label.GetSize().x;
    label.Caption = texto;
    label.Wrap(ancho);
    label.SetSize(ancho, label.GetBestSize().y);
}

TFrame_Esperar_SubProceso::TFrame_Esperar_SubProceso(TControl* parent) : TFrame(parent) { Create_wx(parent); }

void TFrame_Esperar_SubProceso::DeclareControls() {
    ProgressBarProceso = GetVCL_control<TProgressBar>("ProgressBarProceso");
    LabelTiempoFalta = GetVCL_control<TLabel>("LabelTiempoFalta");
    LabelDescripcion2 = GetVCL_control<TLabel>("LabelDescripcion2");
    Panel_Subproceso = GetVCL_control<TPanel>("Panel_Subproceso");
    PanelBarraTemps = GetVCL_control<TPanel>("PanelBarraTemps");
    LabelTiempoFalta->Caption = "";
}

void TFrame_Esperar_SubProceso::SetMonitor(TMonitorProc* m) {
    if (!m) return;
    if (const DString texto = m->Texto_Proceso(false); texto != texto_) {
        texto_ = texto;
        Pon_Texto_Ajustado(*LabelDescripcion2, texto);
    }
    const bool con_pasos = m->Numero > 0;
    if (con_pasos != ProgressBarProceso->Visible) ProgressBarProceso->Visible = con_pasos;
    if (con_pasos) {
        ProgressBarProceso->Max = 10000;
        ProgressBarProceso->Position = static_cast<int>(m->Porcentaje() * 10000 / 100);
    }
    Actu_Prevision_Tiempo(m);
    const int alto = LabelDescripcion2->Height + PanelBarraTemps->Height + 20;
    if (Height != alto) Height = alto;
}

// The time left shows after the first minute, and changes every 20 seconds at most.
void TFrame_Esperar_SubProceso::Actu_Prevision_Tiempo(TMonitorProc* m) {
    TTempsUTC ahora;
    ahora.Set_Ahora();
    if (m->Inicio.Es_NULL()) m->Inicio = ahora;
    const double segundos = ahora.Segs1970() - m->Inicio.Segs1970() + 1;
    const int posicion = m->Posicion;
    if (segundos <= 60 || posicion <= 0 || ahora.Segs1970() - tiempo_mostrado_.Segs1970() <= 20) return;
    const double falta = (m->Numero - posicion) / (posicion / segundos);
    DString texto;
    TDifTemps(std::max(falta, 0.)).A_str_Hora(texto, true, true, true, false);
    LabelTiempoFalta->Caption = texto;
    tiempo_mostrado_ = ahora;
}
