/*
 * Puts a native search control into a toolbar and hands what is typed in it to the view as the
 * search command. Keys reach the frame first, so that Escape and an Enter in an empty box can be
 * dealt with before the control gets them.
 */
#include "frames/toolbars/TFrame_EditSearchButton.h"

#include <wx/srchctrl.h>

#include "commands/Commands.h"
#include "frames/map/TFrame_2D.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "vcl/toolkit/TopWindows.h"
#include "view/TVisor_VarnoGPS.h"

TFrame_EditSearchButton::TFrame_EditSearchButton(TControl* parent, TVisor_VarnoGPS* view)
    : TFrame(parent), view_(view) {
    constexpr int kWidth = 220, kHeight = 28;
    HasDescription = false;
    Create_wx(parent);
    DString name;
    NomComanda(CMD_Search, name);
    EditSearch =
        new wxSearchCtrl(this, wxID_ANY, wxString(), wxDefaultPosition, wxDefaultSize, wxTE_PROCESS_ENTER);
    EditSearch->SetDescriptiveText(name);
    MakeCompact(*EditSearch);
    EditSearch->Bind(wxEVT_SEARCH, [this](wxCommandEvent&) { BotBuscarClick(); });
    // The toolkit doesn't search for nothing; we list what is near. Escape leaves for the map.
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) {
        TFrame_2D* const map = view_ ? TFrame_2D::Of(*view_) : nullptr;
        if (e.GetKeyCode() == WXK_ESCAPE && map) return map->PaintBoxGPS->SetFocus();
        const bool enter = e.GetKeyCode() == WXK_RETURN || e.GetKeyCode() == WXK_NUMPAD_ENTER;
        // With text in the box, Enter is passed on and the control raises its own search event;
        // searching here as well would do it twice.
        enter && EditSearch->IsEmpty() ? BotBuscarClick() : e.Skip();
    });
    Bind(wxEVT_SIZE, [this](wxSizeEvent&) { EditSearch->SetSize(GetClientRect()); });
    SetSize(ScaledForText(kWidth), ScaledForText(kHeight));
}

// Afterwards: what is opened may build the toolbar anew.
void TFrame_EditSearchButton::BotBuscarClick() {
    if (!view_) return;
    // Nothing of this frame is captured, since it may be gone when the call runs.
    view_->Post([view = view_, text = DString(EditSearch->GetValue())] {
        view->Ejecuta_Comanda(CMD_Search, false, text);
    });
}
