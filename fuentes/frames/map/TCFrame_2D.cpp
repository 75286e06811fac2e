#include "frames/map/TCFrame_2D.h"

#include "frames/shell/MainWindow.h"
#include "frames/map/TFrame_2D.h"
#include "view/TVisor_VarnoGPSwx.h"

void TCFrame_2D::Construct() {
    frame_ = new TFrame_2D(this);
    frame_->Init(visor_);
    frame_->after_paint = [](IDCcoord& dc) {
        if (!VentanaPrincipal) return;
        VentanaPrincipal->Frames().ParaCada([&dc](TFrameFlotante& panel) { panel.Pinta_2D(dc); });
    };
}

TFrame* TCFrame_2D::GetFrame() { return frame_; }
int TCFrame_2D::Estado_Comanda(int id, const char*) { return visor_.Estado_Comanda(id); }
bool TCFrame_2D::Ejecuta_Comanda(int id, const char* param) { return visor_.Ejecuta_Comanda(id, param); }
void TCFrame_2D::InvalidateAll(const TTipoInvalidate*) { frame_->Invalidate2(); }
void TCFrame_2D::Actu_Paneles_Nocturno() { frame_->Actu_Paneles_Nocturno(); }
void TCFrame_2D::Aborta() { frame_->Aborta(); }
bool TCFrame_2D::EvTimer() { return frame_->EvTimer(); }
bool TCFrame_2D::ExecKeyDownUp(int& key, bool down) { return frame_->ExecKeyDownUp(key, down); }
