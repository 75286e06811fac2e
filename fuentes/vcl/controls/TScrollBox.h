#pragma once
#include <wx/scrolwin.h>

#include "vcl/TControl.h"
#include "vcl/toolkit/Scrollbars.h"

// A container with a Layout (a column, unless it says otherwise) that scrolls when its controls don't fit:
// for docked panels, whose size isn't theirs to choose.
class TScrollBox : public wxScrolledWindow, public TwxVCLsize {
public:
    explicit TScrollBox(TControl* = nullptr) : TwxVCLsize(this) {}
    TvclObject* Creat(TControl* parent) override {
        constexpr int kStep = 16;  // pixels
        if (DfmData.Layout == loPlaced) DfmData.Layout = loColumn;
        wxScrolledWindow::Create(parent->Window(), GetID(), wxDefaultPosition, wxDefaultSize,
                                 wxHSCROLL | wxVSCROLL | wxTAB_TRAVERSAL);
        SetScrollRate(kStep, kStep);
        KeepScrollbarsInSight(*this);
        return this;
    }
};
