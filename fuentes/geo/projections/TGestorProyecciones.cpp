/*
 * Keeps a table of definitions that is only appended to, under one lock for writers, while See
 * reads without it. The constructor fills the first places, so the numbers of these kinds are
 * fixed.
 */
#include "geo/projections/TGestorProyecciones.h"

#include "geo/projections/kinds/LatLon.h"
#include "geo/projections/kinds/Mercator.h"

TGestorProyecciones GestorProyecciones __attribute__((init_priority(400)));

TGestorProyecciones::TGestorProyecciones() {
    Anyade(new TProyeccionLatLon);
    Anyade(new TProyeccionLatLonMetros);
    Anyade(new TProyeccionMercator);
}

int TGestorProyecciones::Guarda(TProyeccionVirtual* definition) {
    std::unique_ptr<TProyeccionVirtual> p(definition);
    const size_t n = static_cast<size_t>(n_);
    if (n >= definitions_.size()) return 0;
    // The release store comes last, so a reader that sees the pointer sees a finished definition.
    definitions_[n].store(p.release(), std::memory_order_release);
    return n_++;
}

int TGestorProyecciones::Anyade(TProyeccionVirtual* definition) {
    const std::lock_guard closed(lock_);
    return Guarda(definition);
}

unsigned short TGestorProyecciones::Busca_o_Crea(const TProyeccionVirtual* definition) {
    if (!definition) return 0;
    const std::lock_guard closed(lock_);
    // Starts at 1 because 0 cannot be told from "no number".
    for (int i = 1; i < n_; i++)
        if (*See(static_cast<unsigned short>(i)) == *definition) return static_cast<unsigned short>(i);
    return static_cast<unsigned short>(Guarda(definition->CreaCopia()));
}
