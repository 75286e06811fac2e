/*
 * Prepares the language texts and then the projection list on top of the base fixture, and empties
 * that list at the end; Named looks up a projection and reports unknown names.
 */
#pragma once
#include "files/TIdiomaDef.h"
#include "geo/ConDatums.h"
#include "geo/ListaProyecciones.h"
#include "geo/Proyeccion.h"

// The datums, texts and projections of the build.
class ConProyecciones : public ConDatums {
protected:
    ConProyecciones() {
        DString error;
        EXPECT_TRUE(TIdiomaDef::Init2(0, error)) << error.c_str();
        EXPECT_TRUE(ListaProyecciones->Init(error)) << error.c_str();
    }
    ~ConProyecciones() override { ListaProyecciones->Vacia(); }

    static TProyeccion Named(const char* name) {
        TProyeccion p;
        EXPECT_TRUE(p.Set_Proyeccion(name)) << name;
        return p;
    }
};
