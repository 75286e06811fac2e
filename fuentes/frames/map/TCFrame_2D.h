#pragma once
#include "frames/shell/TGestorFormsPpal.h"

class TFrame_2D;
class TVisor_VarnoGPSwx;

// The map area as a panel of the main window: its centre.
class TCFrame_2D : public TFrameFlotante {
public:
    explicit TCFrame_2D(TVisor_VarnoGPSwx& controller) : visor_(controller) {}  // which outlives the panel
    void Construct() override;
    void GetTitle(DString& title) override { title = ""; }
    TFrame* GetFrame() override;
    bool CanClose() override { return false; }
    int Estado_Comanda(int id, const char*) override;
    bool Ejecuta_Comanda(int id, const char* param) override;
    void InvalidateAll(const TTipoInvalidate*) override;
    void Set_Seleccionado(TElementoGPS&, long long) override { InvalidateAll(nullptr); }
    void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) override { InvalidateAll(nullptr); }
    void Actu_Paneles_Nocturno() override;
    void Aborta() override;
    bool EvTimer() override;
    bool ExecKeyDownUp(int& key, bool down) override;

private:
    TVisor_VarnoGPSwx& visor_;
    TFrame_2D* frame_ = nullptr;
};
