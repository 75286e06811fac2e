#pragma once
#include "view/TVisor_VarnoGPS.h"

// The drawing context of a map view that has a window.
class TInterfaceGraficoGPSwin : public IDC_VarnoGPS {
public:
    void Invalidate(const TTipoInvalidate* kind) override {
        if (onRepinta && !(kind && kind->callado)) onRepinta();
    }
    void InvalidateAll(const TTipoInvalidate* kind) override { Invalidate(kind); }
    void Realizando_Zoom_Window(const TRectIG&, bool) override { Invalidate(nullptr); }  // the rubber band
    void Realizado_Zoom_Ventana(bool) override { Invalidate(nullptr); }

    void Empila_Vista_Previa() override {
        if (onEmpila) onEmpila();
    }

    std::function<void()> onRepinta;  // the frame paints soon
    std::function<void()> onEmpila;   // the controller remembers the view
};

// A controller with such a context. The frame that shows it is bound by TFrame_2D::Init.
class TVisor_VarnoGPSwx : public TVisor_VarnoGPS {
public:
    TVisor_VarnoGPSwx() : TVisor_VarnoGPS(context) {
        context.onEmpila = [this] { Empila_Vista_Previa(); };
    }

    TInterfaceGraficoGPSwin context;
};
