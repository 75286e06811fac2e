/*
 * Converts colours between the program and wxWidgets, and carries the custom ones to the colour
 * dialog and back.
 */
#include <wx/colourdata.h>

#include "geo/colours/TColorIG.h"
#include "geo/math/Rounding.h"

// Colours of the program and of the toolkit.

namespace {
constexpr int kCustomColours = 16;
}

TColorIG::operator wxColour() const {
    return wxColour(static_cast<unsigned char>(Red()), static_cast<unsigned char>(Green()),
                    static_cast<unsigned char>(Blue()));
}

void TColorIG::Set(const wxColour& c) {
    // An invalid colour changes nothing; the import below relies on that to keep its white.
    if (c.IsOk()) *this = TColorIG(c.Red(), c.Green(), c.Blue());
}

void TColoresIG::ExportaCustomColors_Dialog(wxColourData& dialog) {
    // The stored count itself is cut: of 20 colours, 16 count from here on.
    num_colores_predeterminados = min_i(num_colores_predeterminados, kCustomColours);
    for (int i = 0; i < num_colores_predeterminados; i++) dialog.SetCustomColour(i, predeterminados[i]);
}

void TColoresIG::ImportaCustomColors_Dialog(const wxColourData& dialog) {
    for (int i = 0; i < kCustomColours; i++) {
        predeterminados[i] = White;  // as the dialog shows a place that was never filled
        predeterminados[i].Set(dialog.GetCustomColour(i));
    }
    // Places filled with white count, too.
    num_colores_predeterminados = kCustomColours;
}
