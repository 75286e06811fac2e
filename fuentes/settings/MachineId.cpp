#include "settings/MachineId.h"

#include "base/System.h"
#include "base/TRegistra.h"

static DString otherId;

void Obten_ID_Maquina(DString& id, bool, int) {
    if (otherId.strlen()) {
        id = otherId;
        return;
    }
    DString propia;
    if (!iPhoneMac_MachineId(propia)) RegistraComun("Obten_ID_Maquina iPhoneMac_MachineId error");
    id = "Q-";
    id << propia.SubString(0, 5) << '-' << propia.SubString(5);
}

void Set_ID_Maquina(DString& id) { otherId = id; }
void Vacia_ID_Maquina() { otherId = ""; }
