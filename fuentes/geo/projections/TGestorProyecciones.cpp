#include "geo/projections/TGestorProyecciones.h"

#include "geo/projections/kinds/LatLon.h"
#include "geo/projections/kinds/Mercator.h"

TGestorProyecciones GestorProyecciones __attribute__((init_priority(400)));

TGestorProyecciones::TGestorProyecciones() {
    Anyade(new TProyeccionLatLon);
    Anyade(new TProyeccionLatLonMetros);
    Anyade(new TProyeccionMercator);
}

int TGestorProyecciones::Guarda(TProyeccionVirtual* definicion) {
    std::unique_ptr<TProyeccionVirtual> p(definicion);
    const size_t n = static_cast<size_t>(n_);
    if (n >= definiciones_.size()) return 0;
    definiciones_[n].store(p.release(), std::memory_order_release);
    return n_++;
}

int TGestorProyecciones::Anyade(TProyeccionVirtual* definicion) {
    const std::lock_guard cerrado(cerrojo_);
    return Guarda(definicion);
}

unsigned short TGestorProyecciones::Busca_o_Crea(const TProyeccionVirtual* definicion) {
    if (!definicion) return 0;
    const std::lock_guard cerrado(cerrojo_);
    for (int i = 1; i < n_; i++)
        if (*Ver(static_cast<unsigned short>(i)) == *definicion) return static_cast<unsigned short>(i);
    return static_cast<unsigned short>(Guarda(definicion->CreaCopia()));
}
