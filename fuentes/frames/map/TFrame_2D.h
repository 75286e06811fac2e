#pragma once
#include <wx/timer.h>

#include "vcl/controls/Panels.h"
#include "vcl/forms/Forms.h"

class IDC_VarnoGPS;
class IDCcoord;
class TPaintBox;
class TVisor_VarnoGPSwx;

// The map area: the surface on which a controller paints its view, with the scroll bars around it. Turns what
// the user does there into calls on the controller.
class TFrame_2D : public TFrame {
public:
    explicit TFrame_2D(TControl* parent);
    ~TFrame_2D() override;
    void DeclareControls() override;

    // Until then nothing is painted. The controller outlives the frame.
    void Init(TVisor_VarnoGPSwx& controller);
    void Invalidate2();  // all is painted soon
    void Repintarse();
    void Actu_Paneles_Nocturno();
    bool ExecKeyDownUp(int& key, bool down);  // true: it was for the map
    void Anula_ZoomPan();
    void Aborta();
    bool EvTimer();
    void StartTimerPlay(bool on);  // EvTimer is called until nothing moves any more

    std::function<void(IDCcoord&)> after_paint;  // others add their marks

private:
    void PaintBoxGPSPaint(TvclObject*) { Repintarse(); }
    void PaintBoxGPSMouseDown(TvclObject*, TMouseButton button, TShiftState shift, int x, int y);
    void PaintBoxGPSMouseMove(TvclObject*, TShiftState shift, int x, int y);
    void PaintBoxGPSMouseUp(TvclObject*, TMouseButton button, TShiftState shift, int x, int y);
    void PaintBoxGPSMouseLeave(TvclObject*);
    void PaintBoxGPSDblClick(TvclObject*);
    void PaintBoxGPSContextPopup(TvclObject*, const TPointIG& p, bool& handled);
    void ShowHint();
    void FrameMouseWheel(TvclObject*, TShiftState shift, int turn, TPointIG& screen, bool& handled);
    void PaintBoxPropsKeyDown(TvclObject*, unsigned short& key, TShiftState shift);
    void Panel_MapaResize(TvclObject*);
    void ScrollBarVerticalChange(TvclObject*);
    void ScrollBarHorizontalChange(TvclObject*);
    void DoResize();
    void Actu_Cursor_Arrow(bool pan);
    void Actu_Scroll(TScrollBar& bar, double position, double visible);
    void OnGesto(wxGestureEvent& e, double zoom);

    TPaintBox* PaintBoxGPS = nullptr;
    TScrollBar *ScrollBarVertical = nullptr, *ScrollBarHorizontal = nullptr;
    TPanel* PanelScrollHoriz = nullptr;

    TVisor_VarnoGPSwx* visor_ = nullptr;
    IDC_VarnoGPS* idc_ = nullptr;
    bool left_pressed_ = false;
    TPointIG right_press_;
    DString hint_;
    int cursor_ = 0;
    double last_arrow_ = -1e9;  // when an arrow key was pressed, in milliseconds
    double last_zoom_ = 1;      // of the two fingers
    wxTimer timer_;
};
