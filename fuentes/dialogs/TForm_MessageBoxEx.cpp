#include "dialogs/TForm_MessageBoxEx.h"

#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

TForm_MessageBoxEx::TForm_MessageBoxEx(TControl* owner, const char* text, const char* title, int* answer,
                                       int defaultButton, const char* caption1, const char* caption2,
                                       const char* caption3, const char* caption4)
    : TForm(owner) {
    Create_wx();
    Caption = title;
    lbText->Caption = text;
    const std::pair<TButton*, const char*> buttons[] = {
        {Button1, caption1}, {Button2, caption2}, {Button3, caption3}, {Button4, caption4}};
    bool shown = true;
    for (const auto& [button, caption] : buttons) {
        shown = shown && caption;
        button->Visible = shown;
        button->Caption = caption;
    }
    const bool named = defaultButton >= 1 && defaultButton <= std::ssize(buttons);
    if (TButton* first = buttons[named ? defaultButton - 1 : 0].first; first->Visible) first->SetDefault();
    ShowModal();
    if (answer) *answer = answer_;
}

void TForm_MessageBoxEx::DeclareControls() {
    Find(Button1, "Button1");
    Find(Button2, "Button2");
    Find(Button3, "Button3");
    Find(Button4, "Button4");
    Find(lbText, "lbText");
    DeclareEventVCL(&TForm_MessageBoxEx::Button1Click, "TForm_MessageBoxEx::Button1Click");
    DeclareEventVCL(&TForm_MessageBoxEx::Button2Click, "TForm_MessageBoxEx::Button2Click");
    DeclareEventVCL(&TForm_MessageBoxEx::Button3Click, "TForm_MessageBoxEx::Button3Click");
    DeclareEventVCL(&TForm_MessageBoxEx::Button4Click, "TForm_MessageBoxEx::Button4Click");
}

void TForm_MessageBoxEx::Answer(int button) {
    answer_ = button;
    Finish();
}
