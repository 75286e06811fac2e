#pragma once
#include "document/collections/TTablaProximidades.h"
#include "frames/shell/TGestorFormsPpal.h"

class TFrame_Graficas_2011B;
class TVisor_VarnoGPS;

// The panel of graphs. It shows all open tracks that are visible, and closes with the last one.
class TCFrame_Graficas_2011 : public TFrameFlotante {
public:
    // Without an element, an open panel is closed.
    static void EvMuestraGraficas(TGestorFormsPpal& panels, TVisor_VarnoGPS& view, TElementoGPS* element);

    explicit TCFrame_Graficas_2011(TVisor_VarnoGPS& view);
    void Activate(TElementoGPS* wanted = nullptr);

    void Construct() override;
    void GetTitle(DString& title) override;
    TFrame* GetFrame() override;
    void GetRecomendedSizes(int& width, int& height) override;
    void SetFocus() override;
    int GetCommandState(int command, const char*) override;
    bool Ejecuta_Comanda(int command, const char* param) override;
    void Datos_Modificados(TElementoGPS*, EFlgaDatosModificados what) override;
    void Set_Seleccionado(TElementoGPS& element, long long point) override;
    void Set_Senyalado(TElementoGPS* element, long long point) override;
    void Pinta_2D(IDCcoord&) override;
    void Actu_Botones() override;

    TFrame_Graficas_2011B* frame = nullptr;

private:
    TVisor_VarnoGPS& view_;
    TTablaProximidades waypoints_;
};
