#pragma once
#include "frames/shell/TGestorFormsPpal.h"

class TFrame_2D;
class TVisor_VarnoGPSwx;

// The map area as a panel of the main window: its centre.
class TCFrame_2D : public TFrameFlotante {
public:
    explicit TCFrame_2D(TVisor_VarnoGPSwx& controller) : view_(controller) {}  // which outlives the panel
    void Construct() override;
    void GetTitle(DString& title) override { title = ""; }
    TFrame* GetFrame() override;
    void SetFocus() override;  // the map itself: a text field would keep some keys
    bool CanClose() override { return false; }
    void InvalidateAll(const TTipoInvalidate*) override;
    void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados what) override;
    void Actu_Paneles_Nocturno() override;
    void Actu_Botones() override;
    void Actu_Checks_Global_Frame() override;
    bool DragOver(TDragDropDataZKV& drag) override;
    bool DropFiles(TDragDropDataZKV& drag) override;
    void Aborta() override;
    bool EvTimer() override;
    bool ExecKeyDownUp(int& key, bool down) override;

private:
    TVisor_VarnoGPSwx& view_;
    TFrame_2D* frame_ = nullptr;
};
