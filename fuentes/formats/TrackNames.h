#pragma once

#include <functional>

#include "base/TStringNomFitx.h"
#include "base/TTemps.h"

// The names of new track files, by the settings. See also TVolGPS::Set_Nombre_Nuevo.

// The first free name of the form "2024-03-05-VGP-xYYY-01.TRK" in the folder. False: the previous recording
// of this run ended so shortly before that `name` is its file, which the new one continues. `isTaken`: by a
// track whose file isn't there.
bool Set_Nuevo_Nombre_Nuevo_IGC_Largo(TStringNomFitx& name, const char* folder, const TTempsLocal& start,
                                      const std::function<bool(const TStringNomFitx&)>& isTaken = {});

int charIGC_to_int(char c);  // a digit of a short IGC name, 0 to 35; -1: none
