#pragma once
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TValCampo.h"

class IDC;
class TVisor_VarnoGPS_Comun;
struct TColorIG;
struct TRectIG;

// One row of an options page: a field that the property panel shows and edits like those of any element.
//
// Its page (TConfigManager) owns it and fills in what the definitions say. The view may be null, in tests and
// before there is one: then only the settings change.
class TCampoConfigBase {
public:
    explicit TCampoConfigBase(TVisor_VarnoGPS_Comun* view) : visor(view) {}
    TCampoConfigBase(const TCampoConfigBase&) = delete;
    TCampoConfigBase& operator=(const TCampoConfigBase&) = delete;
    virtual ~TCampoConfigBase() = default;

    virtual bool Retorna_Val_Campo_Global0(TValCampo& val, bool withUnit) = 0;
    virtual bool Modifica_Campo_Global(TValCampo& val, DString& error) = 0;
    virtual bool Get_Lista_Campo(VectorP<TValCampo>&) { return false; }  // appends the choices
    virtual bool Campo_Global_Editable() const { return editable; }
    virtual bool EsVisible(TCampoConfigBase* /*anterior*/) const { return encontrado; }  // the row before it
    virtual bool EsDeletable() const { return false; }
    virtual TEnumTipoMagnitudes Magnitud_Campo() const { return ::Magnitud_Campo(campo); }
    virtual int GetComandaCampo(DString& param) const { return param = parameter, command; }
    virtual void SetByDefault() {}
    virtual bool PintaPropiedad(IDC&, const TRectIG&, TColorIG&, TColorIG&) { return false; }
    virtual bool SetSearchFilter(const DString& filter);  // in capitals; answers whether the row is found

    TEnumCampo campo = kNoField;
    DString visible;   // a condition, see TConfigManager.h
    int command = -1;  // that goes with the row
    DString parameter;
    bool proto = false;      // only in prototype mode
    bool encontrado = true;  // by the search
    int8_t nivel = 0;        // the setting `Advanced_Level` must reach it
    bool editable = true;
    TVisor_VarnoGPS_Comun* const visor;
    DString auxparam;  // what a change asks for: "restartGPS", "restartSW"
};

// Some metres read badly in miles, as radii are shown at sea: then it is that of altitudes.
TEnumTipoMagnitudes MagnitudeOfRadius();

bool cSearchStr(const DString& text, const DString& filter);  // holds it, whatever the case and accents
