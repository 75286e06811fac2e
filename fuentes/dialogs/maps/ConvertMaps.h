#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

// Writes each map beside itself in another format, under a wait window. Only "RMAP", in any letter case, can
// be written. It asks once before it replaces files, and never replaces one that a map is made of.
//
// False: cancelled, or it stopped at a map that failed, which the user has been told.
bool Convierte_Charts(const VectorS<TStringNomFitx>& files, const char* format,
                      const char* options = nullptr);

// Asks how much an image is to be compressed, and remembers that: 1 or more, or -1 when the user cancels.
double Pregunta_Compresion();
