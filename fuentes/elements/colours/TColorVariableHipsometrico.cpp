#include "elements/colours/TColorVariableHipsometrico.h"

#include "settings/TConfig.h"

TColorVariableHipsometrico colores_hipsometricos;

void TColorVariableHipsometrico::SetPath(TStringNomFitx& nombre) {
    nombre = TStringNomFitx(nombre.nom_fitx_ext());
    nombre.Set_Path_AppData();
}

void TColorVariableHipsometrico::Lee() {
    TStringNomFitx itsOwn = Config->Colores.Hypsometric_Colors.c_str();
    SetPath(itsOwn);
    if (DString ignored; !LeeBin(itsOwn, ignored)) SetDefault();
}

bool TColorVariableHipsometrico::Guarda(DString& error) {
    VaciaFast();
    TStringNomFitx nombre = Config->Colores.Hypsometric_Colors.c_str();
    SetPath(nombre);
    return GuardaBin(nombre, error);
}

void TColorVariableHipsometrico::SetDefault() {
    TStringNomFitx ofProgram(TStringNomFitx(Config->Colores.Hypsometric_Colors.c_str()).nom_fitx_ext());
    ofProgram.Set_Path_Exe();
    if (DString ignored; LeeBin(ofProgram, ignored)) return;
    SetDegradadoMarMontanya(true);
    SetExtremos(0, 4000);
}
