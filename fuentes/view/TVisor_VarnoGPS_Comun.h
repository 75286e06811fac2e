#pragma once
#include <memory>

#include "document/DataChange.h"
#include "elements/TElementoGPS.h"

class IDC_VarnoGPS;
class TConfigManagerMain;
class TDatos_VarnoGPS;
struct TTipoInvalidate;

// The core of a map view: the root of the data tree, with its drawing context and its document.
//
// When the user changes settings, the language or the datum, what is open follows at once. It also owns the
// tree of the options, whose rows work through it. Main thread only.
class TVisor_VarnoGPS_Comun : public TElementoGPS {
public:
    explicit TVisor_VarnoGPS_Comun(IDC_VarnoGPS& view);
    ~TVisor_VarnoGPS_Comun() override;

    IDC_VarnoGPS& idc;
    TDatos_VarnoGPS* DatosC = nullptr;  // the document; only the options work without one
    TDatos_VarnoGPS& Datos() const { return *DatosC; }

    virtual void Invalidate(const TTipoInvalidate* kind) = 0;  // all is painted anew, soon
    // Tells the panels; null: anything may have changed.
    virtual void Datos_Modificados(TElementoGPS* e, EFlgaDatosModificados what = DM_General) = 0;

    // False: no setting has these names.
    virtual bool Config_SetValorStr(const char* section, const char* key, const char* text);
    virtual void Cambia_Idioma(int language);
    // Converts all that is open; the view stays where it is. Nothing can be undone afterwards.
    virtual void Cambia_Datum_Interno(int datum);
    void Cambia_Datum_Display(int datum);  // only in which coordinates are shown

    TConfigManagerMain* GetConfigManagerMain(bool create);  // null: nobody has asked for it yet
    void EndProperties_restartGPS();  // a changed setting wants the GPS started anew, once the options close
    int AvisarReinicioRequerido();    // tells that a change needs the program started anew

private:
    std::unique_ptr<TConfigManagerMain> options_;
};
