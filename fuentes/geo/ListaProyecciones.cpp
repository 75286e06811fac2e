#include "geo/ListaProyecciones.h"

TListaProyecciones* ListaProyecciones;

namespace {

// Other globals may ask for projections before main.
struct TArranque {
    TArranque() { ListaProyecciones = new TListaProyecciones; }
} arranque __attribute__((init_priority(300)));

}  // namespace

const TProyeccionVirtual* TListaProyecciones::Proyeccion_Tipo(EProyeccion codigo) const {
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].codigo == codigo) return &(*this)[i];
    return nullptr;
}
