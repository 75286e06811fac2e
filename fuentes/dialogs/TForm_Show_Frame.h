#pragma once
#include "vcl/forms/Forms.h"

class TPanel;

// Shows any frame as a dialog, with or without OK and Cancel below it.
//
// The frame stays the caller's. One that has this form as its parent, or had none, ends with the form unless
// it is deleted before; any other goes back to where it was.
class TForm_Show_Frame : public TForm {
public:
    explicit TForm_Show_Frame(TControl* owner = nullptr) : TForm(owner) { Create_wx(); }
    void DeclareControls() override;

    int ShowModalFrame(TFrame* frame, bool withButtons);  // answers the modal result

    std::function<bool()> canAccept;  // asked at OK: false keeps the dialog open
    TPanel *PanelFrame = nullptr, *PanelBots = nullptr;

private:
    void BotOkClick(TvclObject*) {
        if (!canAccept || canAccept()) Finish();
    }
};
