#pragma once
#include "frames/shell/TGestorFormsPpal.h"
#include "geocoding/TGeoCode.h"

class TButton;
class TCheckBox;
class TVisor_VarnoGPS;

// For trying the road routing, in the prototype mode: two places are dropped on its buttons, and the route
// between them joins the open data.
class TFrame_Simulador_Routing : public TFrame {
public:
    TFrame_Simulador_Routing(TControl* parent, TVisor_VarnoGPS& view);  // with the places of the last time
    void DeclareControls() override;

    void SetWpt(bool isStart, TElementoGPS& element);  // one without a position is ignored
    bool TakeDrag(TDragDropDataZKV& drag);             // false: it isn't over one of the two buttons
    void BotSimularClick(TvclObject*);

    TButton *BotStart = nullptr, *BotEnd = nullptr;

private:
    void ShowPlaces();
    void BotStartClick(TvclObject*);
    void BotStartDragOver(TvclObject*, TvclObject*, int, int, TDragState, bool& accept) { accept = true; }

    TCheckBox *CheckBoxNoRetrys = nullptr, *CheckBoxPlay = nullptr;
    TVisor_VarnoGPS& view_;
    TGeoCode start_, end_;
};

// Its panel.
class TCFrame_Simulador : public TFrameFlotante {
public:
    // Opens it, and gives it the element as its start or end; without one it closes when it is open.
    static void Muestra_Simulador_OnRoad(TVisor_VarnoGPS& view, TElementoGPS* element, bool isStart);

    explicit TCFrame_Simulador(TVisor_VarnoGPS& view) : view_(view) {}
    void Construct() override { frame = new TFrame_Simulador_Routing(this, view_); }
    void GetTitle(DString& title) override;
    int GetDefaultPos() override { return 2; }
    TFrame* GetFrame() override { return frame; }
    bool DropFiles(TDragDropDataZKV& drag) override { return frame->TakeDrag(drag); }
    bool DragOver(TDragDropDataZKV& drag) override { return frame->TakeDrag(drag); }

    TFrame_Simulador_Routing* frame = nullptr;

private:
    TVisor_VarnoGPS& view_;
};
