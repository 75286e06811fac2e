#pragma once
#include <wx/chartype.h>

#include "base/DString.h"

class wxKeyEvent;

// Keys as key tables hold them (commands/Keys.h).

int PressedKey(const wxKeyEvent& e);      // with its modifiers; 0: one that no table can hold
wxChar TypedLetter(const wxKeyEvent& e);  // what a character event writes, a blank included; 0: nothing
DString ShortCutToText(int key);          // "Shift+Ctrl+F5", in the language of menus
