/*
 * Catches key presses before the edit handles them, and keeps and shows the key instead of typing
 * it.
 */
#include "vcl/controls/THotKey.h"

#include "commands/Keys.h"
#include "vcl/input/KeyCodes.h"

TvclObject* THotKey::Creat(TControl* parent) {
    TEdit::Creat(parent);
    Bind(wxEVT_CHAR_HOOK, &THotKey::OnKey, this);
    return this;
}

void THotKey::Take(int key) {
    key_ = key;
    // Unlike SetValue, ChangeValue raises no text event, so OnChange stays silent.
    ChangeValue(ShortCutToText(key));
    SetInsertionPointEnd();
}

void THotKey::OnKey(wxKeyEvent& e) {
    const int key = PressedKey(e);
    if (key == keycode::Tab || (key_ && (key == keycode::Return || key == keycode::Escape))) return e.Skip();
    if (key) Take(key);
}
