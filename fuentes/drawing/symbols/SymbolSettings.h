#pragma once
#include <atomic>
#include <functional>

#include "base/TStringNomFitx.h"

// What the symbol cache asks of the settings. They fill this in at start-up; an empty function means the
// default.
struct TSymbolSettings {
    std::function<DString()> IconosBalizas_Combo_2;          // the pack that is searched first
    std::atomic<int> changes = 0;                            // goes up with every change of that pack
    std::function<void(TStringNomFitx& name)> DecodeMacros;  // "$(VarnoGPSMaps)/x.png" to a real name

    DString Pack() const { return IconosBalizas_Combo_2 ? IconosBalizas_Combo_2() : DString("varnogps.zip"); }
};

inline TSymbolSettings SymbolSettings;
