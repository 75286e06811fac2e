/*
 * Translates the toolkit's key events into the numbers that key tables hold, and such numbers into
 * readable text. BareKey finds the key without modifiers and PressedKey adds those as bits;
 * TypedLetter goes another way and asks only what character is written. In these three, zero means
 * that there is nothing to use.
 */
#include "vcl/input/KeyCodes.h"

#include <wx/event.h>

#include "commands/Keys.h"
#include "vcl/toolkit/MenuKeys.h"

namespace {

using namespace keycode;

// Several toolkit codes may share one key, such as both Enter keys, or "=" and "+". The signs of
// the numeric keypad stay keys of their own.
constexpr std::pair<int, int> kNamedKeys[] = {{WXK_BACK, Back},
                                              {WXK_TAB, Tab},
                                              {WXK_RETURN, Return},
                                              {WXK_NUMPAD_ENTER, Return},
                                              {WXK_ESCAPE, Escape},
                                              {WXK_SPACE, Space},
                                              {WXK_PAGEUP, PageUp},
                                              {WXK_NUMPAD_PAGEUP, PageUp},
                                              {WXK_PAGEDOWN, PageDown},
                                              {WXK_NUMPAD_PAGEDOWN, PageDown},
                                              {WXK_END, End},
                                              {WXK_HOME, Home},
                                              {WXK_LEFT, Left},
                                              {WXK_NUMPAD_LEFT, Left},
                                              {WXK_UP, Up},
                                              {WXK_NUMPAD_UP, Up},
                                              {WXK_RIGHT, Right},
                                              {WXK_NUMPAD_RIGHT, Right},
                                              {WXK_DOWN, Down},
                                              {WXK_NUMPAD_DOWN, Down},
                                              {WXK_INSERT, Insert},
                                              {WXK_DELETE, Delete},
                                              {WXK_NUMPAD_MULTIPLY, NumTimes},
                                              {WXK_NUMPAD_ADD, NumPlus},
                                              {WXK_NUMPAD_SUBTRACT, NumMinus},
                                              {WXK_NUMPAD_DIVIDE, NumDivide},
                                              {'+', Plus},
                                              {'=', Plus},
                                              {',', Comma},
                                              {'-', Minus},
                                              {'.', Period}};

int BareKey(int code) {
    if ((code >= 'A' && code <= 'Z') || (code >= '0' && code <= '9')) return code;
    // Needs the function keys in one unbroken run on both sides: F5 is F1 plus 4.
    if (code >= WXK_F1 && code <= WXK_F24) return F1 + code - WXK_F1;
    for (const auto& [toolkit, key] : kNamedKeys)
        if (toolkit == code) return key;
    return 0;
}

}  // namespace

int PressedKey(const wxKeyEvent& e) {
    const int key = BareKey(e.GetKeyCode());
    // Left before the modifiers are added, so Shift pressed alone gives 0 and not a bare bit.
    if (!key) return 0;
    const bool shifted = e.ShiftDown() && key != Plus;  // some keyboards need Shift for "+"
    // Ctrl+Shift+"=" thus gives Plus with Ctrl alone.
    return key | (shifted ? Shift : 0) | (e.ControlDown() ? Ctrl : 0) | (e.AltDown() ? Alt : 0);
}

// AltGr, which writes the first letter of many a name, counts as Ctrl and Alt. With those two themselves a
// letter comes as a control code.
wxChar TypedLetter(const wxKeyEvent& e) {
    const wxChar letter = e.GetUnicodeKey();
    // Shift alone is no command, so capitals pass. Ctrl+A gives 0, while AltGr+Q gives "@" on a
    // German keyboard.
    const bool command = e.HasModifiers() && !(e.ControlDown() && e.AltDown());
    // Ctrl+Alt+A arrives as 1, which is below the blank and so gives 0.
    return command || letter < WXK_SPACE || letter == WXK_DELETE ? 0 : letter;
}

DString ShortCutToText(int key) {
    // The wording of menus comes first; a key that has none there falls back to Texto.
    const std::string inMenu = MenuText(key);
    return (inMenu.empty() ? Texto(key) : KeyAsInMenu(inMenu)).c_str();
}
