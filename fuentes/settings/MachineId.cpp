/*
 * Gives the name set by Set_ID_Maquina if there is one, else builds it from the platform's id:
 * "abcdefgh" becomes "Q-abcde-fgh".
 */
#include "settings/MachineId.h"

#include "base/System.h"
#include "base/TRegistra.h"

static DString otherId;

void Obten_ID_Maquina(DString& id, bool, int) {
    if (otherId.strlen()) {
        id = otherId;
        return;
    }
    DString own;
    if (!iPhoneMac_MachineId(own)) RegistraComun("Obten_ID_Maquina iPhoneMac_MachineId error");
    id = "Q-";
    id << own.SubString(0, 5) << '-' << own.SubString(5);
}

void Set_ID_Maquina(DString& id) { otherId = id; }
void Vacia_ID_Maquina() { otherId = ""; }
