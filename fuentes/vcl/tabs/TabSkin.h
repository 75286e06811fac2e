#pragma once
#include "drawing/bitmaps/TDibIG.h"

class IDC;
class TStringNomFitx;

// The pictures of tabs, from the folder symbols/skins of the program's data.

// Reads one of them. A failure is shown as a warning, and answers false.
bool CargaImagenSkinB(const char* name, TDibIG& picture);
// null: no more than the file is known
void WarnErrorFileSkins(const TStringNomFitx& file, const char* text);

// A picture that can be drawn at any width: only the 10 pixels in its middle are stretched, not its ends.
class TImageTab {
public:
    bool Init(TDibIG& picture);
    bool Pinta(IDC& dc, const TRectIG& r) const;

private:
    TDibIG left_, middle_, right_;
};

class TSkinPestanyas {
public:
    // Loads the pictures, once in a run. False when one of them is missing: no tab is painted then.
    bool InitPestanyas();

    TDibIG close, closeHover, closePressed;  // closes a tab: at rest, under the mouse, pressed
    TDibIG nueva;                            // opens a window: pressed, under the mouse, at rest
    TImageTab tab, tab_selected, tab_focused, under_mouse;
    TColorIG background = 0xF5F5F5;

private:
    enum { NotLoaded, Loaded, Failed } state_ = NotLoaded;
};
extern TSkinPestanyas SkinPestanyas;
