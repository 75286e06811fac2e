/*
 * Adds the interface texts and the projection list to the datums fixture. The base constructor has
 * loaded the datums before either is initialised, and the destructor empties the list before the
 * base removes the folder.
 */
#pragma once
#include "files/translations/TIdiomaDef.h"
#include "geo/projections/TListaProyecciones.h"
#include "geo/projections/TProyeccion.h"
#include "support/WithDatums.h"

// The datums, texts and projections of the build.
class WithProjections : public WithDatums {
protected:
    WithProjections() {
        DString error;
        EXPECT_TRUE(TIdiomaDef::Init2(0, error)) << error.c_str();
        EXPECT_TRUE(ListaProyecciones->Init(error)) << error.c_str();
    }
    ~WithProjections() override { ListaProyecciones->Vacia(); }

    static TProyeccion Named(const char* name) {
        // An unknown name fails the test, but p is still returned.
        TProyeccion p;
        EXPECT_TRUE(p.Set_Proyeccion(name)) << name;
        return p;
    }
};
