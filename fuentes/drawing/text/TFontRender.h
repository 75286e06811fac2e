#pragma once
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

    TStringNomFitx image_folder;  // of the pictures in rich text
    std::unique_ptr<TPDAUIEngineFontManager> manager;

private:
    bool Load(const char* name);  // looks for a font and warns, once for each name

    bool bold_ = false, underline_ = false;
    DString font_name_;
    std::set<std::string> missing_;  // names that were searched in vain

    friend struct TFontCallbacks;
};

extern TFontRender FontRender;
