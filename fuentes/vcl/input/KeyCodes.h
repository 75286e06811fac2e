#pragma once
#include "base/DString.h"

class wxKeyEvent;

// Keys as key tables hold them (commands/Keys.h).

int PressedKey(const wxKeyEvent& e);  // with its modifiers; 0: one that no table can hold
DString ShortCutToText(int key);      // "Shift+Ctrl+F5", in the language of menus
