#pragma once
#include <functional>

#include "base/TStringNomFitx.h"

// What the text engine asks of the settings. They fill this in at start-up; an empty function means the
// default: English, and no further folders.
struct TTextEngineSettings {
    std::function<int()> num_idioma;                     // 11: texts are Chinese
    std::function<TStringNomFitx()> dir_fonts_extended;  // where the user puts font files of his own
    std::function<TStringNomFitx()> Temporal;

    int Idioma() const { return num_idioma ? num_idioma() : 0; }
    TStringNomFitx FontsFolder() const {
        return dir_fonts_extended ? dir_fonts_extended() : TStringNomFitx();
    }
    TStringNomFitx TemporaryFolder() const { return Temporal ? Temporal() : TStringNomFitx(); }
};

inline TTextEngineSettings TextEngineSettings;
