/*
 * Connects the controls of the calibration panel with the panel itself: clicks and tab changes
 * become calls on panel_, which decides what they lead to. DeclareControls finds the controls by
 * name, registers the handlers and embeds the projection fields. The frame's own state is
 * vertical_, by which FrameResize stacks the controls or sets them in a row.
 */
#include "dialogs/maps/TFrame_Calibrar_Inferior.h"

#include "dialogs/coordinates/TFrame_Proyecciones.h"
#include "dialogs/maps/TCFrame_Calibrar_Inferior.h"
#include "dialogs/maps/TFrame_Calibrar_Punto.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"
#include "vcl/forms/AutoLayout.h"
#include "vcl/tabs/PageControl.h"

TFrame_Calibrar_Inferior::TFrame_Calibrar_Inferior(TCFrame_Calibrar_Inferior& panel)
    : TFrame(&panel), panel_(panel) {
    Create_wx(&panel);
}

void TFrame_Calibrar_Inferior::DeclareControls() {
    Find(PageControl_Calibrar, "PageControl_Calibrar");
    Find(LabelDescripcionMarcos, "LabelDescripcionMarcos");
    Find(Panel_Inferior, "Panel_Inferior");
    Find(BotonStartMarcos, "BotonStartMarcos");
    Find(BotSiguiente, "BotSiguiente");
    Find(BotAtras, "BotAtras");
    DeclareEventVCL(&TFrame_Calibrar_Inferior::BotSiguienteClick,
                    "TFrame_Calibrar_Inferior::BotSiguienteClick");
    DeclareEventVCL(&TFrame_Calibrar_Inferior::BotAtrasClick, "TFrame_Calibrar_Inferior::BotAtrasClick");
    DeclareEventVCL(&TFrame_Calibrar_Inferior::BotOkClick, "TFrame_Calibrar_Inferior::BotOkClick");
    DeclareEventVCL(&TFrame_Calibrar_Inferior::BotCancelarClick,
                    "TFrame_Calibrar_Inferior::BotCancelarClick");
    DeclareEventVCL(&TFrame_Calibrar_Inferior::BotonStartMarcosClick,
                    "TFrame_Calibrar_Inferior::BotonStartMarcosClick");
    DeclareEventVCL(&TFrame_Calibrar_Inferior::PageControl_CalibrarChanging,
                    "TFrame_Calibrar_Inferior::PageControl_CalibrarChanging");
    DeclareEventVCL(&TFrame_Calibrar_Inferior::PageControl_CalibrarChange,
                    "TFrame_Calibrar_Inferior::PageControl_CalibrarChange");
    DeclareEventVCL(&TFrame_Calibrar_Inferior::FrameResize, "TFrame_Calibrar_Inferior::FrameResize");
    Embed(Frame_Proyecciones, "Frame_Proyecciones");
    // Passes on the present layout, for FrameResize does nothing until this frame exists.
    Frame_Proyecciones->Set_Vertical(vertical_);
    Frame_Proyecciones->onChange = [this] { panel_.ProjectionChosen(); };
}

void TFrame_Calibrar_Inferior::BotSiguienteClick(TvclObject*) { panel_.Next(); }

void TFrame_Calibrar_Inferior::BotAtrasClick(TvclObject*) {
    // Read before the switch, while the page is still the active one; going back doesn't depend on
    // what it holds.
    panel_.Lee_Pagina(false);
    panel_.Set_Pagina_Activa(panel_.ActivePage() - 1);
}

void TFrame_Calibrar_Inferior::BotOkClick(TvclObject*) { panel_.Save(); }

void TFrame_Calibrar_Inferior::BotCancelarClick(TvclObject*) {
    const wxWeakRef<TCFrame_Calibrar_Inferior> panel = &panel_;  // it may be gone by the answer
    // The weak reference is tested again after QueryClose, during which the panel may go; panel_
    // would dangle then.
    if (panel->QueryClose() && panel) panel->CloseFrame8_delay();
}

void TFrame_Calibrar_Inferior::BotonStartMarcosClick(TvclObject*) { panel_.StartOutline(); }
// VCL calls this before the switch. The bool stays as it came, so this handler doesn't stop it.
void TFrame_Calibrar_Inferior::PageControl_CalibrarChanging(TvclObject*, bool&) { panel_.TabLeft(); }

void TFrame_Calibrar_Inferior::PageControl_CalibrarChange(TvclObject*) {
    panel_.TabEntered(PageControl_Calibrar->GetActivePageIndex());
}

void TFrame_Calibrar_Inferior::FrameResize(TvclObject*) {
    const bool vertical = GetSize().y > GetSize().x;
    // The exchange stores the new orientation and gives the old one, so only a change goes on:
    // after 800 x 200, 300 x 500 does, and 300 x 600 then returns here. Without the embedded frame
    // the exchange isn't reached.
    if (!Frame_Proyecciones || vertical == std::exchange(vertical_, vertical)) return;
    Panel_Inferior->DfmData.Layout = vertical ? loColumn : loButtons;
    Frame_Proyecciones->Set_Vertical(vertical);
}
