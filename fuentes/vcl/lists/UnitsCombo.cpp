/*
 * Fills a combo with the names of a quantity's units and reads the choice back, relying on
 * position i in the list standing for UnitInList(quantity, i) both ways.
 */
#include "base/TUnidades.h"
#include "vcl/lists/Lists.h"

// Choices of units.

void TUnidades::Rellena_Combo(TComboBox* combo, m quantity, u chosen) {
    VectorS<DString> names;
    Rellena_Lista_Combo(names, quantity);
    combo->Items->Clear();
    combo->Items->BeginUpdate();
    for (const DString& name : names) combo->Items->Add(name);
    combo->Items->EndUpdate();
    for (int i = 0; i < names.Numero(); i++)
        if (UnitInList(quantity, i) == chosen) combo->ItemIndex = i;
}

TEnumUnidades TUnidades::Lee_Combo(TComboBox* combo, m quantity, bool keep) {
    const u unit = UnitInList(quantity, combo->ItemIndex);
    // UNI_None never becomes the default unit.
    if (keep && unit != UNI_None) Cambia_Default_Unit(quantity, unit);
    return unit;
}
