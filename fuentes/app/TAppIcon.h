#pragma once
#include "base/Sistema.h"

// The program as the desktop shows it, beside its windows.
struct TAppIcon {
    static void AddToRecent(const TStringNomFitx& fichero) { Anyade_Documento_Reciente(fichero); }
};
