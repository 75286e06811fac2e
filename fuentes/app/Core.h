#pragma once
#include <cstdint>
#include <functional>
#include <memory>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class MyFrame;
class TDatos_VarnoGPS_PC;
class TVisor_VarnoGPSwx;

// The document and the map view behind the main window: the only file of the shell that knows them.
class TNucleo {
public:
    explicit TNucleo(MyFrame& ventana);
    ~TNucleo();
    TNucleo(const TNucleo&) = delete;
    TNucleo& operator=(const TNucleo&) = delete;

    bool Inicializa(DString& error);  // texts, datums, projections; false: something is missing, go on
    void AbreInicio(bool& cierra);    // what the command line names; cierra: the program is to end
    void AbreFicheros(VectorS<TStringNomFitx>& ficheros);

    bool Comanda(int id, const char* param, intptr_t& resultado, DString& error);  // false: not taken
    int Estado(int id, const char* param);                                         // ComandaActiva ...
    void Traduce();                                                                // to the chosen language
    void Beat();                                                                   // each second
    bool PuedeCerrar();                                                            // asks about unsaved data

    TDatos_VarnoGPS_PC* Datos() { return datos_.get(); }
    TVisor_VarnoGPSwx* Visor() { return visor_.get(); }

private:
    MyFrame& ventana_;
    std::unique_ptr<TVisor_VarnoGPSwx> visor_;  // the root of the data: made first, but it goes first too
    std::unique_ptr<TDatos_VarnoGPS_PC> datos_;
    bool failed_ = false;  // texts or datums are missing: the last run's files stay as they are
};
