#pragma once
#include "drawing/IDC.h"

class TPaintBox;
class TScrollBar;

// Paints a paint box, for the time of one paint event. What knows the controls stands in vcl/.
class IDCPaintBox : public IDC {
public:
    explicit IDCPaintBox(TPaintBox* box, bool = true);
    ~IDCPaintBox() override {
        if (buffer_begun) EndPaintDBuffer();
    }

    // Shows the bar when the content is higher than the box, and brings `position` back to 0 when it isn't.
    void ActuScrollPostPaint(TScrollBar* bar, int content_height, int& position);

    bool buffer_begun = false;  // by BeginPaintDBuffer
};
