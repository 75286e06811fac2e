#pragma once
#include <functional>

#include "view/options/RowNumbers.h"
#include "view/options/TCampoConfigBase.h"

class TConfigDirs;
class TstringConfig;
class TstringConfigRtng;

// A row that isn't one setting: a port, a datum, the language, a list of folders ...
//
// Its number tells what it does; OptionRow holds a function for each question.
class TCampoConfigRaro : public TCampoConfigBase {
public:
    // id -1: registers one of its own
    TCampoConfigRaro(int number, int aux, const char* name, TEnumCampo id, TVisor_VarnoGPS_Comun* view);

    bool Retorna_Val_Campo_Global0(TValCampo& val, bool withUnit) override;
    bool Modifica_Campo_Global(TValCampo& val, DString& error) override;
    bool Get_Lista_Campo(VectorP<TValCampo>& values) override;
    bool Campo_Global_Editable() const override;
    bool EsVisible(TCampoConfigBase* previous) const override;
    bool EsDeletable() const override;
    TEnumTipoMagnitudes Magnitud_Campo() const override;
    // The settings that hold the fields to choose from and the chosen ones; false: not such a row.
    virtual bool Get_DataField_List(TEnumCampo field, TstringConfig*& setting, TstringConfigRtng*& profile);

    TConfigDirs& GetConfigDirListAux() const;
    // The name that the user is logged in with at a service, or that he isn't.
    bool GetLoginCredentials(const char* service, DString& text) const;

    const int numero;
    const int aux;           // which port, folder list, joystick or category
    bool portsRead = false;  // the list of serial ports, for this row
};

struct OptionRow {
    std::function<bool(TCampoConfigRaro&, VectorP<TValCampo>&)> lista;        // appends the choices
    std::function<bool(TCampoConfigRaro&, TValCampo&, bool withUnit)> valor;  // the text comes empty
    std::function<bool(TCampoConfigRaro&, TValCampo&, DString& error)> modify;
    std::function<bool()> available;  // false: what it needs isn't there yet
};

// What rows need of rooms that come later; those fill it at start-up. A row whose function is missing isn't
// shown.
struct OptionHooksTable {
    std::function<void(VectorP<TValCampo>&)> Devices;  // that data may be copied to
    // starts the live GPS anew, if it runs, once the options are closed
    std::function<void()> RestartGps;
};
inline OptionHooksTable OptionHooks;
