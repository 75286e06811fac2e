/*
 * Docks two toolbar windows as panes of the wxAUI manager, `top_` above and `left_` at the side,
 * and fits each pane to what the toolbar holds. `Rebuild` fills the bars from the command sets,
 * while `Update` refreshes button states and shows or hides the moving map's bar. A toolbar
 * reports its new thickness through `onFit`, which leads to the private `Dock`; a thickness of 0
 * hides the pane.
 */
#include "frames/toolbars/WindowToolbars.h"

#include <wx/aui/framemanager.h>

#include "frames/toolbars/TFrame_ToolBarVarno.h"

namespace {

enum TopBar { kButtons, kMovingMap };
constexpr int kMainButtonHeight = 32, kLeftButtonHeight = 28;
constexpr int kOutermostLayer = 100;

}  // namespace

WindowToolbars::WindowToolbars(wxAuiManager& docks, TVisor_VarnoGPS& view)
    : docks_(docks),
      view_(view),
      top_(new TFrame_ToolBarVarno(Application->MainForm())),
      left_(new TFrame_ToolBarVarno(Application->MainForm())) {
    left_->SetVertical(true);
    for (TFrame_ToolBarVarno* toolbar : {top_, left_}) {
        docks.AddPane(toolbar, wxAuiPaneInfo().Name(toolbar == top_ ? "topbar" : "leftbar").Hide());
        toolbar->onFit = [this, toolbar](int thickness) { Dock(*toolbar, thickness); };
    }
}

WindowToolbars::~WindowToolbars() {
    // The manager keeps a pointer to the window in its pane, so the pane goes before the toolbar
    // is deleted.
    for (TFrame_ToolBarVarno* toolbar : {top_, left_}) {
        docks_.DetachPane(toolbar);
        delete toolbar;
    }
}

void WindowToolbars::Dock(TFrame_ToolBarVarno& toolbar, int thickness) {
    const bool top = &toolbar == top_;
    const wxSize size = top ? wxSize(1, thickness) : wxSize(thickness, 1);
    wxAuiPaneInfo& pane = docks_.GetPane(&toolbar);
    // Without a change of size or visibility the docks are not laid out again.
    if (pane.min_size == size && pane.IsShown() == (thickness > 0)) return;
    // A higher layer lies farther out: the top bar gets 101 and the left one 100, so the top bar
    // takes the whole width and the left one begins below it.
    pane.Direction(top ? wxAUI_DOCK_TOP : wxAUI_DOCK_LEFT).Layer(kOutermostLayer + top).Row(0).Position(0);
    pane.CaptionVisible(false)
        .PaneBorder(false)
        .CloseButton(false)
        .Floatable(false)
        .Movable(false)
        .DockFixed();
    pane.MinSize(size).BestSize(size).Show(thickness > 0);
    docks_.Update();
}

void WindowToolbars::Dock() {
    for (TFrame_ToolBarVarno* toolbar : {top_, left_}) Dock(*toolbar, toolbar->Thickness());
    docks_.Update();  // only now it fits the docks to them; a stored layout may know more bars
}

bool WindowToolbars::MovingMapOn() const {
    // An empty command set gives no bar, whatever the state of the receiver's button.
    return CjtoComandas_MovingMap.Numero() && view_.Obten_Estado_Boton_2(CMD_LiveGpsPosition).checked;
}

void WindowToolbars::Rebuild() {
    top_->UseSkinColors();
    left_->UseSkinColors();
    top_->Crea_Botones(kButtons, TC_Buttons, nullptr, &view_, kMainButtonHeight, false,
                       CjtoComandas_Botones.Numero());
    top_->Crea_Botones(kMovingMap, TC_MovingMap, nullptr, &view_, kMainButtonHeight, false, MovingMapOn());
    left_->Crea_Botones(0, TC_LeftPanel, nullptr, &view_, kLeftButtonHeight, false,
                        CjtoComandas_PanelIzq.Numero());
}

void WindowToolbars::Update() {
    top_->SetBarVisible(kMovingMap, MovingMapOn());
    top_->Actu_Botones();
    left_->Actu_Botones();
}

bool WindowToolbars::Holds(const wxWindow* window) const { return window == top_ || window == left_; }

bool WindowToolbars::TakeDrag(TDragDropDataZKV& drag) {
    return top_->TakeDrag(drag) || left_->TakeDrag(drag);
}
