#pragma once
#include <array>
#include <atomic>
#include <mutex>

#include "geo/projections/TProyeccionVirtual.h"

// Numbers for projections: what lines, polygons and map cells store in place of a definition.
//
// Equal definitions share a number. It only grows and nothing in it ever changes or goes, so that any
// thread may use a definition while others add. 0 means "no number yet".
class TGestorProyecciones {
public:
    TGestorProyecciones();
    TGestorProyecciones(const TGestorProyecciones&) = delete;
    TGestorProyecciones& operator=(const TGestorProyecciones&) = delete;

    int Anyade(TProyeccionVirtual* definition);  // takes it over; 0 when all numbers are taken
    unsigned short Busca_o_Crea(const TProyeccionVirtual* definition);                           // 0 for null
    const TProyeccionVirtual* See(unsigned short number) const { return definitions_[number]; }  // or null

private:
    int Guarda(TProyeccionVirtual* definition);  // with the lock held

    std::array<std::atomic<const TProyeccionVirtual*>, 65536> definitions_{};
    int n_ = 0;
    std::mutex lock_;
};

extern TGestorProyecciones GestorProyecciones;
