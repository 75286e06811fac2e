/*
 * Loads and saves the height colours under the file name from the settings, falling back from the
 * user's file to the program's and then to a built-in gradient.
 */
#include "elements/colours/TColorVariableHipsometrico.h"

#include "settings/TConfig.h"

TColorVariableHipsometrico colores_hipsometricos;

void TColorVariableHipsometrico::SetPath(TStringNomFitx& name) {
    name = TStringNomFitx(name.nom_fitx_ext());
    name.Set_Path_AppData();
}

void TColorVariableHipsometrico::Lee() {
    TStringNomFitx itsOwn = Config->Colores.Hypsometric_Colors.c_str();
    SetPath(itsOwn);
    if (DString ignored; !LeeBin(itsOwn, ignored)) SetDefault();
}

bool TColorVariableHipsometrico::Guarda(DString& error) {
    // The colours may have been edited directly, so the quick table is dropped before they are
    // saved.
    VaciaFast();
    TStringNomFitx name = Config->Colores.Hypsometric_Colors.c_str();
    SetPath(name);
    return GuardaBin(name, error);
}

void TColorVariableHipsometrico::SetDefault() {
    TStringNomFitx ofProgram(TStringNomFitx(Config->Colores.Hypsometric_Colors.c_str()).nom_fitx_ext());
    ofProgram.Set_Path_Exe();
    if (DString ignored; LeeBin(ofProgram, ignored)) return;
    // A failed read may have emptied the scale; this fills it again before the extremes are set.
    SetDegradadoMarMontanya(true);
    SetExtremos(0, 4000);
}
