/*
 * Creates the splitter and, at each layout, splits or unsplits it according to which of its two
 * panes are shown.
 */
#include "vcl/controls/TSplitter.h"

#include "vcl/forms/Forms.h"

TvclObject* TSplitter::Creat(TControl* parent) {
    DfmData.Align = 5;
    const TRectwxDlg r(DfmData, *parent);
    wxSplitterWindow::Create(parent->Window(), GetID(), r.Pos(), r.Size(), wxSP_3D, "splitter");
    return this;
}

void TSplitter::RelayoutVCL(const wxRect& area) {
    if (ChildControls().Numero() != 2) return TControl::RelayoutVCL(area);
    wxWindow *first = ChildControls()[0].Window(), *second = ChildControls()[1].Window();
    if (!first || !second) return;
    if (IsSplit()) {
        // Remembered while split, so that the sash returns to its place after a pane was hidden
        // and shown again.
        sash_ = GetSashPosition();
        if (first->IsShown() && second->IsShown())
            UpdateSize();
        else
            Unsplit(first->IsShown() ? second : first);
    } else if (first->IsShown() && second->IsShown()) {
        SplitVertically(first, second, 0);
        SetSashPosition(sash_);
    } else if (wxWindow* only = first->IsShown() ? first : second; only->IsShown()) {
        // One pane alone fills the splitter; with neither shown, nothing changes.
        Initialize(only);
        UpdateSize();
    }
}
