#pragma once
#include <memory>

class IDC_VarnoGPS;
class TConfigManagerMain;
struct TTipoInvalidate;

// What every map view does when the user changes settings, the language or the datum: what is open follows at
// once. It also owns the tree of the options, whose rows work through it.
//
// Main thread only.
class TVisor_VarnoGPS_Comun {
public:
    explicit TVisor_VarnoGPS_Comun(IDC_VarnoGPS& view);
    virtual ~TVisor_VarnoGPS_Comun();

    virtual void Invalidate(const TTipoInvalidate* kind) = 0;  // asks for a repaint

    // False: no setting has these names.
    virtual bool Config_SetValorStr(const char* sec, const char* clave, const char* texto);
    virtual void Cambia_Idioma(int idioma);
    void Cambia_Datum_Interno(int datum);  // converts all that is open; the view stays where it is
    void Cambia_Datum_Display(int datum);  // only in which coordinates are shown

    TConfigManagerMain* GetConfigManagerMain(bool crea);  // null: nobody has asked for it yet
    void EndProperties_restartGPS();  // a changed setting wants the GPS started anew, once the options close
    int AvisarReinicioRequerido();    // tells that a change needs the program started anew

    IDC_VarnoGPS& idc;

private:
    std::unique_ptr<TConfigManagerMain> opciones_;
};
