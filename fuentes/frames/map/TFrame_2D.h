#pragma once
#include <wx/timer.h>

#include "vcl/controls/Panels.h"
#include "vcl/forms/Forms.h"

class IDC_VarnoGPS;
class IDCcoord;
class TForm_Lupa;
class TForm_Vista_Total;
class TFrame_ToolBarVarno;
class TPaintBox;
class TVisor_VarnoGPS;
class TVisor_VarnoGPSwx;

// The map area: the surface on which a controller paints its view, with its toolbar, scroll bars, overview
// and magnifier. Turns what the user does there into calls on the controller, and keeps all around it in step
// with the view. Points are the screen's own pixels, from the corner of the surface.
class TFrame_2D : public TFrame {
public:
    explicit TFrame_2D(TControl* parent);
    ~TFrame_2D() override;
    void DeclareControls() override;

    // Until then nothing is painted. The controller outlives the frame.
    void Init(TVisor_VarnoGPSwx& controller);
    static TFrame_2D* Of(TVisor_VarnoGPS& controller);  // null: it is shown by none

    void Invalidate2();  // all is painted soon
    void Repintarse();
    void Actu_Paneles_Nocturno();
    bool EvTimer();
    void StartTimerPlay(bool on);  // EvTimer is called until nothing moves any more

    // ---- The toolbar
    void Actu_Botones();  // builds it anew
    void Actu_Checks_Global_Frame();

    // ---- Overview and magnifier, which are made when first needed
    void Click_Command_Vistas_Ver_MapaTotal();
    void Click_Command_Vistas_Ver_MapaTotal_Docked();
    bool OverviewIsDocked() const;
    void Click_Command_Vistas_Ver_Lupa(const char* param);  // see IsFreezeCommand
    // it holds the magnifier in its place, or lets it go
    static bool IsFreezeCommand(const char* param);
    TForm_Vista_Total* Overview() const;
    TForm_Lupa* Magnifier() const;

    // ---- Mouse and keys (MapInput.cpp)
    bool ExecKeyDownUp(int& key, bool down);  // true: it was for the map
    void Anula_ZoomPan();
    void Aborta();
    // An element of a panel over the map; false for what other programs drag.
    bool iDragOver(TDragDropDataZKV& drag);
    bool DropFiles(TDragDropDataZKV& drag);

    std::function<void(IDCcoord&)> after_paint;  // others add their marks
    TPaintBox* PaintBoxGPS = nullptr;
    TFrame_ToolBarVarno* toolbar = nullptr;

private:
    void PaintBoxGPSPaint(TvclObject*) { Repintarse(); }
    void Panel_MapaResize(TvclObject*) { DoResize(); }
    void DoResize();
    wxSize MapSize() const;
    void FollowView();
    double Enlargement() const;
    void SetComboEscala();
    void onChangeComboEscala(float scale);
    void RestoreWindows();
    void Actu_Form_Lupa2(const TPointIG& point);

    void EvOnActuScroll(TScrollBar& bar, double position, double visible);
    void ScrollBarVerticalChange(TvclObject*);
    void ScrollBarHorizontalChange(TvclObject*);

    void BindInput();
    void PaintBoxGPSMouseDown(TvclObject*, TMouseButton button, TShiftState shift, int x, int y);
    void PaintBoxGPSMouseMove(TvclObject*, TShiftState shift, int x, int y);
    void PaintBoxGPSMouseUp(TvclObject*, TMouseButton button, TShiftState shift, int x, int y);
    void PaintBoxGPSMouseLeave(TvclObject*);
    void CatchUp();
    void PaintBoxGPSDblClick(TvclObject*);
    void PaintBoxGPSContextPopup(TvclObject*, const TPointIG& p, bool& handled);
    void PaintBoxGPSDragOver(TvclObject*, TvclObject* source, int x, int y, TDragState state, bool& accept);
    void PaintBoxGPSDragDrop(TvclObject*, TvclObject* source, int x, int y);
    void FrameMouseWheel(TvclObject*, TShiftState shift, int turn, TPointIG& screen, bool& handled);
    void OnPinch(wxZoomGestureEvent& e);
    void Realizado_Select(const TRectIG& pixels, const TPointIG& end);
    void ShowContextMenu(const TPointIG& p);
    void DoShowHint();
    void ClearHint();  // the map has moved below the mouse, or the mouse away
    bool StartEdgeRepeat(const TPointIG& p);
    bool EndEdgeRepeat();
    int RestingCursor() const;
    int EdgeCursorAt(const TPointIG& p) const;
    void Actu_Cursor_Arrow();
    void Actu_Cursor_Pan(const TPointIG& p);
    void ShowCursor(int cursor);

    TScrollBar *ScrollBarVertical = nullptr, *ScrollBarHorizontal = nullptr;
    TPanel *PanelScrollHoriz = nullptr, *PanelToolBars = nullptr, *Panel_Mapa_2 = nullptr;
    TVisor_VarnoGPSwx* view_ = nullptr;
    IDC_VarnoGPS* idc_ = nullptr;
    wxWeakRef<TForm> overview_, magnifier_;  // deleted with the frame, unless the toolkit was first
    wxTimer timer_;
    bool followPosted_ = false, openedByDocking_ = false;
    int shownState_ = 0;  // of the view, as far as buttons show it

    bool left_pressed_ = false;
    wxTimer catchUp_;  // runs while a button is held
    TShiftState heldKeys_;
    TPointIG lastMove_;
    bool movedLately_ = false;
    TPointIG right_press_;
    std::optional<int> toolBeforeEdge_;  // while the map is panned from an edge
    DString hint_;
    TPuntoCoord centre_;  // of the view that was painted last
    int cursor_ = 0;
    double last_arrow_ = -1e9;  // when an arrow key was pressed, in milliseconds
    double last_zoom_ = 1;      // of the two fingers
};
