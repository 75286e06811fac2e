/*
 * Paints names into a bitmap and hands it to MuestraEscena.
 */
#include <gtest/gtest.h>

#include "Escena.h"
#include "Letras.h"

TEST(TextEngine, DrawsNamesOfAllScripts) {
    TLetras l(kAnchoNombres, kAltoNombres);
    PintaNombres(l.dc, l.Manager());
    MuestraEscena(l.dib, "nombres");
}
