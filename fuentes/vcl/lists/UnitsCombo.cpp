#include "base/TUnidades.h"
#include "vcl/lists/Lists.h"

// Choices of units.

void TUnidades::Rellena_Combo(TComboBox* combo, m magnitud, u chosen) {
    VectorS<DString> names;
    Rellena_Lista_Combo(names, magnitud);
    combo->Items->Clear();
    combo->Items->BeginUpdate();
    for (const DString& nombre : names) combo->Items->Add(nombre);
    combo->Items->EndUpdate();
    for (int i = 0; i < names.Numero(); i++)
        if (UnitInList(magnitud, i) == chosen) combo->ItemIndex = i;
}

TEnumUnidades TUnidades::Lee_Combo(TComboBox* combo, m magnitud, bool keep) {
    const u unidad = UnitInList(magnitud, combo->ItemIndex);
    if (keep && unidad != UNI_None) Cambia_Default_Unit(magnitud, unidad);
    return unidad;
}
