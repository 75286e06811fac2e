#pragma once
#include "frames/shell/TGestorFormsPpal.h"

class TButton;
class TCheckBox;
class TFrame_Control_Parametro_Sim;
class TLabel;
class TSimulador3D;
class TVisor_VarnoGPS;

// Steers the 3D simulator: its speed, altitude, climb and heading, whether it flies or drives, and whether
// its way is recorded.
class TFrame_Control_Simulador : public TFrame {
public:
    explicit TFrame_Control_Simulador(TControl* parent);
    void DeclareControls() override;

    void Activa(TSimulador3D& simulator, TVisor_VarnoGPS& view);  // both are to outlive it
    void Actualiza_Datos();
    void Cierra();  // stops the simulator

    TFrame_Control_Parametro_Sim *Frame_Control_Parametro_Sim_Speed = nullptr,
                                 *Frame_Control_Parametro_Sim_Altura = nullptr,
                                 *Frame_Control_Parametro_Vario = nullptr;
    TButton *BotIzquierda = nullptr, *BotDerecha = nullptr, *BotCentrar = nullptr;
    TCheckBox *CheckBoxCrearTrack = nullptr, *CheckBoxSimCoches = nullptr, *CheckBoxCentrado = nullptr;

private:
    void BotIzquierdaClick(TvclObject*);
    void BotDerechaClick(TvclObject*);
    void BotCrearTrackClick(TvclObject*);
    void CheckBoxSimCochesClick(TvclObject*);
    void CheckBoxCentradoClick(TvclObject*);
    void BotCentrarClick(TvclObject*);

    TLabel* LabelJoystick = nullptr;
    TSimulador3D* simulator_ = nullptr;
    TVisor_VarnoGPS* view_ = nullptr;
};

// Its panel; the simulator runs while it is open.
class TCFrame_Control_Simulador : public TFrameFlotante {
public:
    static void Toggle(TGestorFormsPpal& panels, TVisor_VarnoGPS& view);

    void Construct() override { frame = new TFrame_Control_Simulador(this); }
    void GetTitle(DString& title) override;
    TFrame* GetFrame() override { return frame; }
    void GetRecomendedSizes(int& width, int& height) override;
    void Closing() override { frame->Cierra(); }
    void Pinta_2D(IDCcoord&) override { frame->Actualiza_Datos(); }
    void TranslateTexts() override { frame->TranslateCaptions(); }

    TFrame_Control_Simulador* frame = nullptr;
};
