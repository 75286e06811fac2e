#pragma once
#include "vcl/forms/Forms.h"

class TPaintBox;
class TVisor_VarnoGPS;
struct TPuntoCoord;

// The overview: all data in a small picture, with a rectangle around what the view shows. While the view
// isn't a part of that, the picture shows more. A click or a drag there moves the view, and the wheel zooms
// it.
//
// It floats in this window, or lies in the map's lower right corner ("Dock_Miniature"). The picture is the
// ViewPainter's, made only when the data or its size change. It is out of sight while the view is 3D.
class TForm_Vista_Total : public TForm {
public:
    TForm_Vista_Total(TVisor_VarnoGPS& view, TControl& mapPanel);  // both outlive it
    ~TForm_Vista_Total() override;
    void DeclareControls() override {}

    void Activa(bool show);
    bool Active() const { return active_; }
    void Posiciona_Docked_o_Libre();   // as the setting says
    void FormMainMoved();              // the map has another size
    void Repinta_Ventana_Miniatura();  // the view has been painted

    TPaintBox* PaintBoxTotal = nullptr;

private:
    void MakePaintBox();
    void Posiciona_Docked();
    void ShowWhenWanted();
    void FitToData();
    void Resize(const wxSize& size);
    double GrowthForView() const;
    void FollowView();
    TRectIG ViewRectangle() const;
    bool ShowsRectangle() const;
    void MoveView(const TPointIG& point, double scale);
    void DoOnMove(wxMoveEvent& e) override;

    void FormResize(TvclObject*);
    void PaintBoxTotalPaint(TvclObject*);
    void PaintBoxTotalMouseDown(TvclObject*, TMouseButton button, TShiftState, int x, int y);
    void PaintBoxTotalMouseMove(TvclObject*, TShiftState shift, int x, int y);
    void PaintBoxTotalMouseUp(TvclObject*, TMouseButton, TShiftState, int, int) { dragging_ = false; }
    void PaintBoxTotalMouseLeave(TvclObject*) { pointed_ = false, FollowView(); }
    void PaintBoxTotalContextPopup(TvclObject*, const TPointIG& point, bool& handled);
    void FormMouseWheel(TvclObject*, TShiftState, int turn, TPointIG& screen, bool& handled);

    TVisor_VarnoGPS& view_;
    TControl& mapPanel_;
    bool active_ = false, docked_ = false, dragging_ = false;
    bool pointed_ = false;  // the pointer is over the picture
    bool fitted_ = false;   // to the data, since it was opened
    bool newPicture_ = false;
    wxSize size_;
    TRectIG viewRect_;  // in the picture
    TPointIG grip_;     // from the pointer to the rectangle's middle
};
