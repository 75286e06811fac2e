#pragma once
#include "canvas/IDC_VarnoGPS.h"
#include "devices/ReceiverHost.h"
#include "online/OnlineHost.h"
#include "view/TVisor_VarnoGPS.h"

// The drawing context of a map view that has a window.
class TInterfaceGraficoGPSwin : public IDC_VarnoGPS {
public:
    void Invalidate(const TTipoInvalidate* kind) override {
        if (onRepaint && !(kind && kind->quietly)) onRepaint();
    }
    void InvalidateAll(const TTipoInvalidate* kind) override { Invalidate(kind); }
    void Realizando_Zoom_Window(const TRectIG&, bool) override { Invalidate(nullptr); }  // the rubber band
    void Realizado_Zoom_Ventana(bool) override { Invalidate(nullptr); }
    void Realizando_Select() override { Invalidate(nullptr); }
    void Realizado_Select(const TRectIG& pixels, const TPointIG& end) override {
        if (onSelect) onSelect(pixels, end);
    }
    void Empila_Vista_Previa() override {
        if (onPush) onPush();
    }

    std::function<void()> onRepaint;                                // the frame paints soon
    std::function<void()> onPush;                                   // the controller remembers the view
    std::function<void(const TRectIG&, const TPointIG&)> onSelect;  // a rubber band has ended
};

// A controller with such a context, whose deferred calls go through the toolkit. The frame that shows it is
// bound by TFrame_2D::Init.
class TVisor_VarnoGPSwx : public TVisor_VarnoGPS, public OnlineHost, public ReceiverHost {
public:
    TVisor_VarnoGPSwx();
    ~TVisor_VarnoGPSwx() override;

    void Post(std::function<void()> call, int delayMs = 0) override;

    // For the online services (commands/OnlineCommands.cpp).
    bool VisibleArea(TRectCoord& area) override;
    void OpenDownloads(const VectorS<TStringNomFitx>& files) override;
    void ShowWebPage(const char* address) override;
    void PostCommand(int id, const DString& options) override { Post_Ejecuta_Comanda_ObjD(id, options); }

    // For the jobs of receivers (commands/ReceiverCommands.cpp).
    int ChooseTrackToDownload(const TVectorTracksDisp& tracks) override;
    bool SuspendLiveReading() override;
    void ResumeLiveReading() override;

    TInterfaceGraficoGPSwin context;

private:
    class Calls;
    const std::unique_ptr<Calls> calls_;
};
