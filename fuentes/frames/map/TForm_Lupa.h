#pragma once
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "vcl/forms/Forms.h"

class IDC;
class TMenuItem;
class TPaintBox;

// The magnifier: a small window beside the pointer with the map around it, enlarged.
//
// It is cut from the picture that the map has just painted. It never takes the focus, and the mouse only
// while it is frozen; unless frozen it is out of sight while the pointer is off the map. Points are the
// map's.
class TForm_Lupa : public TForm {
public:
    explicit TForm_Lupa(TPaintBox& map);  // which outlives it
    void DeclareControls() override;

    void Activa(bool show);
    bool Active() const { return active_; }
    void Freeze(bool frozen);  // it keeps its point and its place
    bool Frozen() const { return frozen_; }
    bool Follows() const { return active_ && !frozen_; }

    bool Actu_Vistas(const TPointIG& pointer);  // true: it needs a new picture
    void PointerLeft();
    void Crea_Vista_Lupa(IDC& map);  // under OpenGL only while the map is being painted

private:
    void MoveOntoMap(const wxPoint& wanted);
    void PaintBoxLupaPaint(TvclObject*);
    void MenuPixelsClick(TvclObject*);

    TPaintBox& map_;
    TPaintBox* PaintBoxLupa = nullptr;
    TMenuItem* MenuPixels = nullptr;
    bool active_ = false, frozen_ = false;
    bool pixels_;  // as squares, not smoothed
    const int factor_;
    TPointIG point_;
    TDibIGrasterizable cut_;
};
