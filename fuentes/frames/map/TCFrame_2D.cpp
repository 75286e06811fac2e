/*
 * Connects the main window's panel interface to the 2D map frame, passing calls on to the frame or
 * to the view. Construct must run first: frame_ is null until then, and the methods that forward
 * to it don't test it.
 */
#include "frames/map/TCFrame_2D.h"

#include "frames/map/TFrame_2D.h"
#include "frames/shell/MainWindow.h"
#include "vcl/painting/TPaintBox.h"
#include "view/TVisor_VarnoGPSwx.h"
#include "view/ViewPainter.h"

void TCFrame_2D::Construct() {
    frame_ = new TFrame_2D(this);
    frame_->Init(view_);
    // Runs after the map is painted and lets each panel draw on top of it; without a main window
    // there are no panels to ask.
    frame_->after_paint = [](IDCcoord& dc) {
        if (!MainWindow) return;
        MainWindow->Frames().ForEach([&dc](TFrameFlotante& panel) { panel.Pinta_2D(dc); });
    };
}

TFrame* TCFrame_2D::GetFrame() { return frame_; }
void TCFrame_2D::SetFocus() { frame_->PaintBoxGPS->SetFocus(); }
void TCFrame_2D::InvalidateAll(const TTipoInvalidate* kind) { view_.Invalidate(kind); }

void TCFrame_2D::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados what) {
    // Such a change costs neither a new miniature nor a repaint of the map from here.
    if (what == DM_OnlyOnTop) return;
    view_.Tool<ViewPainter>().miniatureOld = true;
    view_.Invalidate(nullptr);
}

void TCFrame_2D::Actu_Paneles_Nocturno() { frame_->Actu_Paneles_Nocturno(); }
void TCFrame_2D::Actu_Botones() { frame_->Actu_Botones(); }
void TCFrame_2D::Actu_Checks_Global_Frame() { frame_->Actu_Checks_Global_Frame(); }
bool TCFrame_2D::DragOver(TDragDropDataZKV& drag) { return frame_->iDragOver(drag); }
bool TCFrame_2D::DropFiles(TDragDropDataZKV& drag) { return frame_->DropFiles(drag); }
void TCFrame_2D::Aborta() { frame_->Aborta(); }
bool TCFrame_2D::EvTimer() { return frame_->EvTimer(); }
bool TCFrame_2D::ExecKeyDownUp(int& key, bool down) { return frame_->ExecKeyDownUp(key, down); }
