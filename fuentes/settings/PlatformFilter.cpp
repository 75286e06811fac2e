/*
 * Tests an entry for prototype mode, platform and edition in turn; the first test that fails
 * rejects it.
 */
#include "settings/PlatformFilter.h"

#include <cstdlib>

#include "base/TRegistroUsuario.h"
#include "files/markup/TItemXML.h"

static constexpr int kThisPlatform = 16;
static constexpr int kUlsenEdition = 8, kPerdoEdition = 4;

bool VerificaPlataform(const TItemXML& item) {
    const int platform = atoi(item["platform"]), edition = atoi(item["prodvers"]);
    if (atoi(item["proto"]) && !EsModoProto()) return false;
    // A set of bits: 48 contains 16 and passes, 32 doesn't.
    if (platform && !(platform & kThisPlatform)) return false;
    if (edition & kUlsenEdition) return Registro.EsVarnoGPS_Ulsen();
    return !edition || edition & kPerdoEdition;
}
