#include "settings/PlatformFilter.h"

#include <cstdlib>

#include "base/TRegistroUsuario.h"
#include "files/markup/TItemXML.h"

static constexpr int esta_plataforma = 16;
static constexpr int edicion_ulsen = 8, edicion_perdo = 4;

bool VerificaPlataform(const TItemXML& item) {
    const int plataforma = atoi(item["platform"]), edicion = atoi(item["prodvers"]);
    if (atoi(item["proto"]) && !EsModoProto()) return false;
    if (plataforma && !(plataforma & esta_plataforma)) return false;
    if (edicion & edicion_ulsen) return Registro.EsVarnoGPS_Ulsen();
    return !edicion || edicion & edicion_perdo;
}
