#include "base/TUnidades.h"
#include "vcl/lists/Lists.h"

// Choices of units.

void TUnidades::Rellena_Combo(TComboBox* combo, m magnitud, u elegida) {
    VectorS<DString> nombres;
    Rellena_Lista_Combo(nombres, magnitud);
    combo->Items->Clear();
    combo->Items->BeginUpdate();
    for (const DString& nombre : nombres) combo->Items->Add(nombre);
    combo->Items->EndUpdate();
    for (int i = 0; i < nombres.Numero(); i++)
        if (Unidad_Lista(magnitud, i) == elegida) combo->ItemIndex = i;
}

TEnumUnidades TUnidades::Lee_Combo(TComboBox* combo, m magnitud, bool guarda) {
    const u unidad = Unidad_Lista(magnitud, combo->ItemIndex);
    if (guarda && unidad != UNI_Nula) Cambia_Default_Unit(magnitud, unidad);
    return unidad;
}
