#pragma once
#include "geo/projections/TProyeccionVirtual.h"

class TStringNomFitx;

// Every projection that the program knows: the built-in ones, then those of
// "projections.zip" in the data folder. Filled once at start-up, after the datums, and
// only read from then on; positions and codes hold for one run.
class TListaProyecciones : public VectorP<TProyeccionVirtual> {
public:
    TListaProyecciones() : VectorP(20, 20) {}

    bool Init(DString& error);                     // false: two projections of one name
    bool Lee_Dir_Projections(const char* folder);  // false: no definition file there

    const TProyeccionVirtual* Proyeccion_Nombre(const char* name) const;  // or null
    const TProyeccionVirtual* Proyeccion_Tipo(EProyeccion code) const;    // or null
    const TProyeccionVirtual* Proyeccion_Config() const;  // the one in which the user sees points, or null
    int PosVec_EProyeccion(EProyeccion code) const;       // or -1

    // By position.
    const char* NomProyeccion(int n) const;
    EProyeccion GetEProyeccion(int n) const;
    bool Proyeccion_Con_Sistema_Publico(int n) const;
    bool Proyeccion_Publica(int n, bool b) const;

    static int FuncComparaProysNom(const TProyeccionVirtual& a, const TProyeccionVirtual& b, void*);
};

extern TListaProyecciones* ListaProyecciones;
