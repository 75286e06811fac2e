#pragma once
#include "vcl/forms/Forms.h"

class TButton;
class TCFrame_Calibrar_Inferior;
class TFrame_Proyecciones;
class TLabel;
class TPageControl;
class TPanel;

// The controls of the calibration panel, which does what they ask.
class TFrame_Calibrar_Inferior : public TFrame {
public:
    explicit TFrame_Calibrar_Inferior(TCFrame_Calibrar_Inferior& panel);
    void DeclareControls() override;

    TPageControl* PageControl_Calibrar = nullptr;
    TFrame_Proyecciones* Frame_Proyecciones = nullptr;
    TLabel* LabelDescripcionMarcos = nullptr;
    TPanel* Panel_Inferior = nullptr;
    TButton *BotonStartMarcos = nullptr, *BotSiguiente = nullptr, *BotAtras = nullptr;

private:
    void BotSiguienteClick(TvclObject*);
    void BotAtrasClick(TvclObject*);
    void BotOkClick(TvclObject*);
    void BotCancelarClick(TvclObject*);
    void BotonStartMarcosClick(TvclObject*);
    void PageControl_CalibrarChanging(TvclObject*, bool&);
    void PageControl_CalibrarChange(TvclObject*);
    void FrameResize(TvclObject*);

    TCFrame_Calibrar_Inferior& panel_;
    bool vertical_ = false;  // higher than wide: what stood in a row is stacked
};
