#pragma once
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"

// A white picture, and the text engine with the program's own fonts.
struct LetterSamples {
    TDibIGrasterizable dib;
    IDC dc;

    explicit LetterSamples(int width = 400, int height = 100) {
        const TStringNomFitx nowhere("/nowhere/");
        TStringNomFitx::SetFolders(nowhere, BUILD_DATA, nowhere, nowhere, nowhere, nowhere);
        FontRender.Init();
        dib.Crea(width, height);
        dc.BeginPaint(dib);
        dc.Clear(TColoresIG::White);
        dc.SetBkMode(4);
    }
    ~LetterSamples() {
        dc.EndPaint();
        FontRender.Delete();
        TStringNomFitx::SetFolders("", "", "", "", "", "");
    }
    TPDAUIEngineFontManager& Manager() { return *FontRender.manager; }

    // The box around all pixels that aren't `back` in a part of the picture; all 0 when there are none.
    TRectIG Ink(const TRectIG& part, const TColorIG& back = TColoresIG::White) const {
        TRectIG box;
        bool first = true;
        for (int y = part.top; y < part.bottom; y++)
            for (int x = part.left; x < part.right; x++)
                if ((dib.GetPixel(x, y).color & 0xFFFFFF) != back.color) {
                    box.Crece_Incluyendo(TPointIG(x, y), first);
                    first = false;
                }
        return box;
    }
    TRectIG Ink() const { return Ink({0, 0, dib.Width(), -dib.Height()}); }
};

// Names from all over the world, in every way that a map writes them.
void PaintNames(IDC& dc, TPDAUIEngineFontManager& manager);
inline constexpr int kNamesWidth = 1000, kNamesHeight = 700;
