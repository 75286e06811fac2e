#include "dialogs/TFrame_Esperar_SubProceso.h"

#include <cstring>

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"

namespace {

// What jobs tell of their work, and the text for it. Their rooms write one language only.
constexpr std::pair<const char*, int> kTold[] = {
    {"Scanning: ", 23000},
    {"Converting ", 23001},
    {"Creating File..", 23002},
    {"Fixing DEM holes ", 23003},
    {"Creating hypsometric colors...", 23004},
    {"OpenBits ", 23005},
    {"Decompresing files...", 23006},
    {"Descomprimiendo GZ", 23006},
    {"Reading DBF...", 23007},
    {"Makings Rects...", 23008},
    {"Making Level 0 (polygons) ", 23009},
    {"Making SubLayer #", 23010},
    {"Sorting by layers", 23011},
    {"Reading types.dbf", 23012},
    {"Closing...", 23013},
    {"Reading: ", 23014},
    {"Calculating GAP distance", 23015},
    {"Downloading files", 23016},
    {"Upgrade External Files", 23017},
    {"Archivo: ", 23018},
    {"Creando RED0", 23019},
    {"Guarda la red en archivo temporal", 23020},
    {"Guarda cabecera celdas", 23020},
    {"Guarda celdas", 23020},
    {"Generando el indice de POI's", 23021},
    {"Guardando estadísticas", 23022},
    {"Incorporando fronteras ", 23023},
    {"Rendering ", 23024},
    {"Saving ", 23025},
};

DString InTheUsersWords(DString told) {
    for (const auto& [known, text] : kTold)
        if (const int place = told.strstr(known); place >= 0)
            told = told.SubString(0, place)
                   << PtrIdiomaDef->Fendrilo[text] << told.SubString(place + int(std::strlen(known)));
    return told;
}

}  // namespace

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
        Pon_Texto_Ajustado(*LabelDescripcion2, InTheUsersWords(texto));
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
