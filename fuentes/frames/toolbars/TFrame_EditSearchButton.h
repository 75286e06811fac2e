#pragma once
#include "vcl/forms/Forms.h"

class TVisor_VarnoGPS;
class wxSearchCtrl;

// The search box of a toolbar: Enter or its button looks for the typed text near the view.
class TFrame_EditSearchButton : public TFrame {
public:
    TFrame_EditSearchButton(TControl* parent, TVisor_VarnoGPS* view);  // null: it does nothing
    void DeclareControls() override {}

    wxSearchCtrl* EditSearch = nullptr;  // the frame's window owns it

private:
    void BotBuscarClick();

    TVisor_VarnoGPS* view_;
};
