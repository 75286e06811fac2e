#pragma once
#include <functional>
#include <memory>
#include <set>
#include <string>

#include "base/TStringNomFitx.h"
#include "drawing/text/TPDAUIEngineFontManager.h"

// Makes the text engine draw the texts of all drawing contexts.
//
// Init runs once, when the main window is made, Delete when the program ends; both may be called again.
class TFontRender {
public:
    ~TFontRender();

    void Init();    // without any font the contexts go on without the engine
    void Delete();  // frees all fonts
    // Selects what is measured from now on. A font that can't be found gives way to "arial"; false when there
    // is none at all.
    bool SetFont(const char* name, bool bold, bool underline);
    // Draws in the font named, or plain in "Arial", as bold and underlined as the selected font is. A size
    // below 1 stands for 12.
    bool DrawFontText(IDC& dc, const TColorIG& color, const TColorIG* background, const DString& text,
                      TRectIG& rect, int format, int size, int orientation, const char* name);
    TSizeIG DrawFont_GetExtents(const DString& text, int size);

    // Pictures in rich text: their folder, and who reads and keeps them. Unless told otherwise, the symbol
    // cache does.
    TStringNomFitx image_folder;
    std::function<TDibIG*(const TStringNomFitx& file)> load_image;
    std::unique_ptr<TPDAUIEngineFontManager> manager;

private:
    bool Provide(const char* name);    // ... or another font in its place
    bool SetFont_p(const char* name);  // looks for a font, and warns, once for each name
    TPDAUIEngineFont Font(const char* name, int size) const;

    bool bold_ = false, underline_ = false;
    DString font_name_;
    std::set<std::string> missing_;  // names that were searched in vain
};

extern TFontRender FontRender;
