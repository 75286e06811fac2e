#pragma once
#include "base/DString.h"
#include "drawing/TFontIG.h"
#include "geo/plane/TRectIG.h"

class IDC;

// The bar above a property table: the element's name, and arrows to the elements before and behind it.
// Paints itself; its owner hands over what the mouse does, and shows the other element.
class TPropertyNavZKV {
public:
    TPropertyNavZKV();
    void SetNav(int index, int number);  // the element is the first (1) to the last of so many
    void Clear();
    void Paint(IDC& dc);

    // These answer whether the bar is to be painted again.
    bool MouseDown(const TPointIG& p);
    bool MouseMove(const TPointIG& p);
    bool MouseUp(const TPointIG& p, int& step);  // -1 to the previous element, 1 to the next one, 0
    bool MouseLeave();

    DString nombre;

private:
    enum EZone { Disabled = 0, Outside = 1, Left = 3, Right = 4 };
    EZone BuscaZonaXY(const TPointIG& p) const;
    void Pinta_Flecha(IDC& dc, const TRectIG& r, EZone zone, bool disabled) const;

    int index_ = 0, number_ = 0;
    int pressed_ = 0, above_ = 0;
    bool first_ = false, last_ = false, buttonDown_ = false;
    TRectIG leftRect_, rightRect_;
    TFontIG nameFont_, textFont_;
};
