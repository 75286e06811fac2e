/*
 * Fills a combo box with datum names and reads the choice back; both ways go by name, because the
 * combo is given no datum numbers.
 */
#include <algorithm>

#include "files/ini/TConfigRecent.h"
#include "geo/GeoHooks.h"
#include "geo/datums/TListaDatums.h"
#include "vcl/lists/Lists.h"

// Choices of datums.

void TListaDatums::Rellena_Combo(TComboBox* combo, int chosen) const {
    std::vector<Opcion> options;
    Opciones(options);
    combo->Items->Clear();
    combo->Items->BeginUpdate();
    for (const Opcion& o : options) combo->Items->Add(o.texto);
    combo->Items->EndUpdate();
    if (!Existe(chosen)) return;
    const auto found = std::ranges::find(options, See(chosen).nombre, &Opcion::texto);
    // A datum missing from the options leaves the selection alone.
    if (found != options.end()) combo->ItemIndex = static_cast<int>(found - options.begin());
}

int TListaDatums::Lee_Combo(TComboBox* combo, bool keep) const {
    const int i = combo->ItemIndex;
    if (i < 0) return -1;
    const DString name = combo->Items->GetString(i);
    const int datum = Obten_Datum_Str(name);
    // Only a name that is found as a datum enters the recent ones, and only on request.
    if (keep && datum >= 0 && GeoHooks.Recent_Datums) GeoHooks.Recent_Datums->Nuevo_Archivo(name);
    return datum;
}
