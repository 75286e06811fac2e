#pragma once
#include "vcl/ValueMng.h"
#include "vcl/controls/TextControls.h"

// A field that takes the next key pressed, with its modifiers, and shows it.
//
// Tab alone moves on as usual. Enter and Escape alone are taken while the field is empty; after that they are
// the dialog's.
class THotKey : public TEdit {
public:
    using TEdit::TEdit;
    TvclObject* Creat(TControl* parent) override;

    ValueMng<int> HotKey{[this] { return key_; }, [this](int key) { Take(key); }};  // see Keys.h; 0: none

private:
    void Take(int key);
    void OnKey(wxKeyEvent& e);

    int key_ = 0;
};
