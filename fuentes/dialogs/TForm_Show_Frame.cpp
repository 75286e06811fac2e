/*
 * Borrows a frame for one modal run: it is moved into PanelFrame, shown, and handed back hidden to
 * its former parent once ShowModal returns.
 */
#include "dialogs/TForm_Show_Frame.h"

#include "vcl/controls/Panels.h"
#include "vcl/forms/AutoLayout.h"

void TForm_Show_Frame::DeclareControls() {
    Find(PanelFrame, "PanelFrame");
    Find(PanelBots, "PanelBots");
    DeclareEventVCL(&TForm_Show_Frame::BotOkClick, "TForm_Show_Frame::BotOkClick");
}

int TForm_Show_Frame::ShowModalFrame(TFrame* frame, bool withButtons) {
    // Must be read before the frame moves into PanelFrame, which overwrites Parent.
    TControl* home = frame->Parent;
    // the toolkit would show the frame only after the dialog, which has the keys by then
    PanelFrame->Visible = false;
    frame->Parent = PanelFrame;
    frame->Visible = true;
    PanelFrame->Visible = true;
    frame->DfmData.Grow = true;
    // A frame for which HasLayout is false gets its own DfmData size as the least one.
    if (!HasLayout(*frame)) {
        frame->DfmData.LeastWidth = frame->DfmData.Width;
        frame->DfmData.LeastHeight = frame->DfmData.Height;
    }
    PanelBots->Visible = withButtons;
    const int result = ShowModal();
    if (home && home != this) {
        frame->Visible = false;
        frame->Parent = home;
    }
    return result;
}
