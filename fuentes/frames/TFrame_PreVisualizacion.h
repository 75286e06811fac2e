#pragma once
#include "base/TStringNomFitx.h"
#include "geo/positions/TRectCoord.h"
#include "vcl/forms/Forms.h"

class TCheckBox;
class TFileThumbPaint;
class TPaintBox;
class TTimer;

// A picture of what a file holds, which comes as soon as it is read. The setting that switches it off is that
// of the file dialog.
class TFrame_PreVisualizacion : public TFrame {
public:
    explicit TFrame_PreVisualizacion(TControl* parent);
    void DeclareControls() override;

    TFileThumbPaint* painter = nullptr;  // its owner's; null: nothing is painted
    void ShowFile(const TStringNomFitx& file, const TRectCoord& area);  // both may be empty

private:
    void PaintBoxPaint(TvclObject*);
    void TimerRepaintTimer(TvclObject*);
    void ToolButtonPrevClick(TvclObject*);

    TCheckBox* ToolButtonPrev = nullptr;
    TPaintBox* PaintBox = nullptr;
    TTimer* TimerRepaint = nullptr;
    TStringNomFitx file_;
    TRectCoord area_;
};
