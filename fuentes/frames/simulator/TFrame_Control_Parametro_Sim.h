#pragma once
#include <variant>

#include "elements/fields/Fields.h"
#include "vcl/forms/Forms.h"

class TEdit;
class TPaintBox;
class TTimer;

// A readout of the simulator. While the mouse is held above or below where it was pressed, the value rises or
// falls, the faster the farther. Values are metric, and shown in the user's units.
class TFrame_Control_Parametro_Sim : public TFrame {
public:
    explicit TFrame_Control_Parametro_Sim(TControl* parent);
    void DeclareControls() override;

    void Activate(TEnumCampo field, std::variant<double*, float*> value);  // which is to outlive it
    double GetValor() const;
    void SetValor(double value);
    void Actualiza();  // repaints it when its text has changed

    void PaintBoxParamMouseDown(TvclObject*, TMouseButton, TShiftState, int, int y);
    void PaintBoxParamMouseMove(TvclObject*, TShiftState, int, int y);
    void PaintBoxParamMouseUp(TvclObject*, TMouseButton, TShiftState, int, int);
    void TimerSimTimer(TvclObject*);

    TPaintBox* PaintBoxParam = nullptr;

private:
    void CalculaLimits();
    DString Text() const;
    void PaintBoxParamPaint(TvclObject*);
    void PaintBoxParamDblClick(TvclObject*);
    void EditValorExit(TvclObject*);
    void EditValorKeyDown(TvclObject*, unsigned short& key, TShiftState);

    TTimer* TimerSim = nullptr;
    TEdit* EditValor = nullptr;
    std::variant<double*, float*> value_ = &unbound_;
    double unbound_ = 0;
    int downRow_ = 0, mouseRow_ = 0;
    TEnumCampo field_ = CAMPO_Speed;
    bool dragging_ = false;
    double step_ = 0, maximum_ = 0, minimum_ = 0;  // the step is for each pixel and tick
    DString painted_;
};
