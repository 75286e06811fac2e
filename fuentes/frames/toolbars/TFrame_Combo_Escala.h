#pragma once
#include <functional>

#include "vcl/forms/Forms.h"

class TPaintBox;
class TToolBarsVarno;

// The scale box of a toolbar: shows the view's zoom as a percentage of the primary map's own scale, and lets
// the user choose another from a menu, or type it. Scales are pixels per metre.
class TFrame_Combo_Escala : public TFrame {
public:
    static constexpr int escalas_porc[] = {10, 25, 50, 75, 100, 200, 400, 1000};

    TFrame_Combo_Escala(TControl* parent, const TToolBarsVarno& colours);  // which outlive it
    void DeclareControls() override;

    void Set_Escala(double scale, double reference, const char* mapName);
    void MenuClick(int preset);
    void SelectEscalaPorcClick();  // these two ask; what is no positive number is ignored
    void SelectEscalaMxPClick();

    std::function<void(float scale)> onChange;
    DString LabelComboEscala, hint;

private:
    static DString PorcStr(int percent);
    void Choose(double scale);
    void BotComboDownClick();
    void SetHovered(bool hovered);

    void PanelEscalaPaint(TvclObject*);
    void PanelEscalaMouseDown(TvclObject*, TMouseButton, TShiftState, int x, int y);
    void FrameMouseMove(TvclObject*, TShiftState, int, int) { SetHovered(true); }
    void FrameMouseLeave(TvclObject*) { SetHovered(false); }
    void LabelComboEscalaDblClick(TvclObject*) { Choose(reference_); }

    TPaintBox* PanelEscala = nullptr;
    const TToolBarsVarno& colours_;
    DString percentage_, resolution_;
    double reference_ = 1;
    bool hovered_ = false;
};
