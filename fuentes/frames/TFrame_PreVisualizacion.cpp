/*
 * Shows a preview of one file and keeps asking for it until it is complete. ShowFile stores the
 * file and area and invalidates the box; PaintBoxPaint then calls the owner's painter and leaves
 * the timer running while the picture is unfinished. A tick of the timer invalidates the box
 * again, which leads back to the same painting.
 */
#include "frames/TFrame_PreVisualizacion.h"

#include "drawing/IDCPaintBox.h"
#include "elements/filetypes/TFileThumbPaint.h"
#include "settings/TConfig.h"
#include "vcl/TTimer.h"
#include "vcl/controls/Buttons.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"

TFrame_PreVisualizacion::TFrame_PreVisualizacion(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
    // The control pointers start null, so nothing before Create_wx may use them.
    ToolButtonPrev->Checked = Config->General.Preview_in_FileOpen;
    TimerRepaint->Interval = TFileThumbPaint::kRepaintMs;
}

void TFrame_PreVisualizacion::DeclareControls() {
    using F = TFrame_PreVisualizacion;
    Find(ToolButtonPrev, "ToolButtonPrev");
    Find(PaintBox, "PaintBox");
    Find(TimerRepaint, "TimerRepaint");
    DeclareEventVCL(&F::PaintBoxPaint, "TFrame_PreVisualizacion::PaintBoxPaint");
    DeclareEventVCL(&F::TimerRepaintTimer, "TFrame_PreVisualizacion::TimerRepaintTimer");
    DeclareEventVCL(&F::ToolButtonPrevClick, "TFrame_PreVisualizacion::ToolButtonPrevClick");
}

void TFrame_PreVisualizacion::ShowFile(const TStringNomFitx& file, const TRectCoord& area) {
    // Without a painter the file isn't stored either, so the same file can be shown once a painter
    // is set.
    if (!painter || (file.View() == file_.View() && area == area_)) return;
    file_ = file;
    area_ = area;
    PaintBox->Invalidate();
}

void TFrame_PreVisualizacion::PaintBoxPaint(TvclObject*) {
    IDCPaintBox dc(PaintBox);
    bool done = true;
    if (painter && file_.strlen() && Config->General.Preview_in_FileOpen)
        done = painter->Paint(dc.GetClientRect(), dc, file_, TFileThumbPaint::PREVIEW_Element, area_);
    else
        dc.Clear(CurrentTheme.panel);
    // When the box is merely cleared, done stays true and the timer stops.
    TimerRepaint->Enabled = !done;
}

void TFrame_PreVisualizacion::TimerRepaintTimer(TvclObject*) { PaintBox->Invalidate(); }

void TFrame_PreVisualizacion::ToolButtonPrevClick(TvclObject*) {
    Config->General.Preview_in_FileOpen = bool(ToolButtonPrev->Checked);
    PaintBox->Invalidate();
}
