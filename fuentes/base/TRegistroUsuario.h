#pragma once
#include "base/DString.h"
#include "base/TTemps.h"

// What this program is: its version, platform and edition, and the modes that the
// command line switches on.

extern const char* VERSION_PROGRAMA_PC;  // "7.5.2"

int Version_Programa_100();  // 752
int Version_Programa_100_General();
int GetBuildNumber();
void GetVersionDate(TTemps& t);  // the day of this version
void GetSWVersion(DString& t, bool longForm = false);
const char* GetPlatformName();  // the name that servers know this program's platform by
const char* GetBundleName();

class TRegistroUsuario {
public:
    // Prototype mode offers what is still being developed; the command line sets it once.
    bool EsModoProto() const { return prototype_; }
    void SetPrototypeMode(bool on) { prototype_ = on; }

    // The edition is chosen at the start, before menus and fields are made.
    enum class Edition { Perdo, Ulsen, Vuz };  // for the land, the air and the water
    void SetEdition(Edition edition) { edition_ = edition; }
    bool EsVarnoGPS_Perdo() const { return edition_ == Edition::Perdo; }
    bool EsVarnoGPS_Ulsen() const { return edition_ == Edition::Ulsen; }
    bool EsVarnoGPS_Vuz() const { return edition_ == Edition::Vuz; }
    bool EsPlotter() const { return false; }

    void GetStrVersion(DString& t) const;  // appends the version as the user reads it

    // In settings/
    void ReadEdition();  // from the setting "Edition"; an unknown name is Perdo
    bool GetDatosLogin(DString& login, DString& machine);  // the online account; false when none is stored
    // title picture, its text colour, folder
    void GetDatosPrograma(DString& picture, unsigned& color, DString& dir);
    void SetNomPrograma_IdiomaGPS_1();  // the program's name into the translations

private:
    bool prototype_ = false;
    Edition edition_ = Edition::Perdo;
};

extern TRegistroUsuario Registro;
bool EsModoProto();
