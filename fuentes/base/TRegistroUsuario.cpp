/*
 * Answers from constants which version, build, platform and package this program is, and holds the
 * one Registro object, made early so that other globals can ask it.
 */
#include "base/TRegistroUsuario.h"

const char* VERSION_PROGRAMA_PC = "7.5.2";

namespace {
constexpr int kBuildNumber = 1;
const TTemps kVersionDate(2026, 12, 26, 0, 0, 0);
constexpr const char* kPlatform = "mac";  // the name under which the servers keep this program's files
constexpr const char* kPackage = "invalid.varnogps.VarnoGPSPerdo";
}  // namespace

__attribute__((init_priority(200))) TRegistroUsuario Registro;

int Version_Programa_100() {
    // Joins the first three digits and skips the dots: "7.5.2" grows from 7 to 75 to 752. Each
    // part must have one digit for this to hold.
    int version = 0, digits = 0;
    for (const char* c = VERSION_PROGRAMA_PC; *c && digits < 3; ++c)
        if (Disdigit(*c)) version = version * 10 + *c - '0', ++digits;
    return version;
}

int Version_Programa_100_General() { return Version_Programa_100(); }
int GetBuildNumber() { return kBuildNumber; }
void GetVersionDate(TTemps& t) { t = kVersionDate; }
void GetSWVersion(DString& t, bool) { t = VERSION_PROGRAMA_PC; }
const char* GetPlatformName() { return kPlatform; }
const char* GetBundleName() { return kPackage; }

void TRegistroUsuario::GetStrVersion(DString& t) const { t << VERSION_PROGRAMA_PC; }
bool EsModoProto() { return Registro.EsModoProto(); }
