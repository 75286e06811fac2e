#pragma once
#include "geo/colours/TColorIG.h"

class DesktopText;
struct TFontIG;

// How the desktop looks, for the controls that the program paints by itself. Main thread only.
//
// They paint in the toolkit's units, whatever the screen's density; take their colours from the skin, which
// takes them from here; write with PanelFont; and size what holds a line of text by ScaledForText.
struct DesktopTheme {
    // As they are before ReadDesktopTheme.
    TColorIG panel = 0xF5F5F5, window = 0xFFFFFF, text = 0x000000, link = 0xFF0000;
    TColorIG selection = 0xFF9933, selectedText = 0xFFFFFF;
    double textScale = 1;  // of lines of text, beside the usual 20 pixels; never below 1

    bool IsDark() const { return window.MediaGrisQuick() < text.MediaGrisQuick(); }
};
inline DesktopTheme CurrentTheme;

// Asks the toolkit for the dark variant of its theme, or for what the user chose, and fills CurrentTheme.
void ReadDesktopTheme(bool dark);

// For icons on a dark ground: dark lines become light ones of the same hue. Changes the three bytes of a
// colour.
void LightenInk(uint8_t* pixel);

inline int ScaledForText(int pixels) { return int(pixels * CurrentTheme.textScale + 0.5); }
TFontIG PanelFont(bool bold = false, bool underline = false);

// Writes as the toolkit does; what doesn't fit its line ends in "…". Null before ReadDesktopTheme.
DesktopText* ToolkitText();
