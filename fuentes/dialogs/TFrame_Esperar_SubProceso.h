#pragma once
#include "base/TTemps.h"
#include "vcl/forms/Forms.h"

class TLabel;
class TMonitorProc;
class TPanel;
class TProgressBar;

// Shows the text in as many lines as its width needs, and gives the label that height.
void SetFittedText(TLabel& label, const DString& text);

// One monitor of a slow job in the wait window: what it does, how far it is, and how long it will still take.
class TFrame_Esperar_SubProceso : public TFrame {
public:
    explicit TFrame_Esperar_SubProceso(TControl* parent);
    void DeclareControls() override;

    void SetMonitor(TMonitorProc* m);  // shows how it stands now; null changes nothing
    void Actu_Prevision_Tiempo(TMonitorProc* m);

    TProgressBar* ProgressBarProceso = nullptr;
    TLabel *LabelTiempoFalta = nullptr, *LabelDescripcion2 = nullptr;
    TPanel *Panel_Subproceso = nullptr, *PanelBarraTemps = nullptr;

private:
    DString text_;
    TTempsUTC shownTime_;  // when the time left was last shown
};
