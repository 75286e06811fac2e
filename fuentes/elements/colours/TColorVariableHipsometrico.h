#pragma once
#include "elements/colours/TColorVariableParams.h"

// The colours of heights, one scale for the whole program. The setting `Hypsometric_Colors` names its file,
// which comes with the program; the user's own one stands in the folder of his settings and goes before.
class TColorVariableHipsometrico : public TColorVariableParams {
public:
    void Lee();
    bool Guarda(DString& error) override;
    void SetDefault() override;  // the program's file, or sea, land and snow when it has none of that name
    static void SetPath(TStringNomFitx& name);  // to where it is saved, whatever folder it names
};

extern TColorVariableHipsometrico colores_hipsometricos;
