#include "elements/colours/TColorVariableHipsometrico.h"

#include "settings/TConfig.h"

TColorVariableHipsometrico colores_hipsometricos;

void TColorVariableHipsometrico::SetPath(TStringNomFitx& nombre) {
    nombre = TStringNomFitx(nombre.nom_fitx_ext());
    nombre.Set_Path_AppData();
}

void TColorVariableHipsometrico::Lee() {
    TStringNomFitx itsOwn = Config->Colores.Hypsometric_Colors.c_str();
    TStringNomFitx ofProgram(itsOwn.nom_fitx_ext());
    SetPath(itsOwn);
    ofProgram.Set_Path_Exe();
    DString error;
    if (!LeeBin(itsOwn, error) && !LeeBin(ofProgram, error)) SetDefault();
}

bool TColorVariableHipsometrico::Guarda(DString& error) {
    VaciaFast();
    TStringNomFitx nombre = Config->Colores.Hypsometric_Colors.c_str();
    SetPath(nombre);
    return GuardaBin(nombre, error);
}

void TColorVariableHipsometrico::SetDefault() {
    SetDegradadoMarMontanya(true);
    SetExtremos(0, 4000);
}
