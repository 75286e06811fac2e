#pragma once
#include <wx/splitter.h>

#include "vcl/TControl.h"

// Two panes side by side with a sash between them that the user drags. In a form description the two objects
// that follow the splitter, in the same container, are its panes; a pane that is hidden leaves its room to
// the other.
class TSplitter : public wxSplitterWindow, public TControl {
public:
    explicit TSplitter(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool AcceptsFocus() const override { return false; }  // its panes do
    using TControl::RelayoutVCL;
    void RelayoutVCL(const wxRect& area) override;

private:
    int sash_ = 200;
};
