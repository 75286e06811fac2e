#include "elements/SortElements.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>
#include <vector>

#include "elements/TElementoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "geo/positions/Distances.h"

namespace {

// All that one comparison needs, side by side.
struct TClaveTexto {
    uint64_t inicio = 0;  // the first 8 bytes as a number, which decides most comparisons
    std::string_view texto;
    int i;

    TClaveTexto(std::string_view t, int i) : texto(t), i(i) {
        std::memcpy(&inicio, t.data(), std::min<size_t>(t.size(), 8));
        inicio = __builtin_bswap64(inicio);
    }
    int Compara(const TClaveTexto& b) const {
        if (inicio != b.inicio) return inicio < b.inicio ? -1 : 1;
        return texto.compare(b.texto);
    }
};

struct TClaveNumero {
    double valor;
    int i;
    int Compara(const TClaveNumero& b) const { return (valor > b.valor) - (valor < b.valor); }
};

template <class Clave>
void Ordena(std::vector<Clave>& claves, std::vector<TElementoGPS*>& elems, int sentido) {
    std::sort(claves.begin(), claves.end(), [sentido](const Clave& a, const Clave& b) {
        const int c = a.Compara(b);
        return c ? c * sentido < 0 : a.i < b.i;
    });
    std::vector<TElementoGPS*> orden;
    orden.reserve(elems.size());
    for (const Clave& c : claves) orden.push_back(elems[size_t(c.i)]);
    elems.swap(orden);
}

bool Se_Ordena_por_Texto(TEnumTipoMagnitudes m) {
    return Unidades.IsMagnitudeString(m) || m == MAG_Coordenada || m == MAG_Icono;
}

double Distancia_a(TElementoGPS& e, const TPuntoCoord& centro) {
    const TPuntoCoord* p = e.CoordPtr(-1);
    const double d = p ? Distancia(centro, *p, DIST_Normal) : -1;
    return d < -0.5 ? 40000000 : d;
}

}  // namespace

void Sort_VectorP_ElementosGPS(VectorP<TElementoGPS>& lista, TEnumCampo campo, int sentido,
                               const TPuntoCoord* centro) {
    std::vector<TElementoGPS*> elems;
    elems.reserve(size_t(lista.Numero()));
    for (TElementoGPS& e : lista) elems.push_back(&e);
    const int n = int(elems.size());
    const bool por_distancia = centro && campo == CAMPO_WaypointDistance;

    if (!por_distancia && Se_Ordena_por_Texto(Magnitud_Campo(campo))) {
        std::vector<DString> textos(elems.size());
        std::vector<TClaveTexto> claves;
        claves.reserve(elems.size());
        for (int i = 0; i < n; i++) {
            TValCampo val;
            elems[size_t(i)]->Retorna_Val_Campo_Global1(campo, val, true, false);
            DString& t = textos[size_t(i)] = std::move(val.texto);
            t.A_Mayusculas();
            claves.emplace_back(t.Vista(), i);
        }
        Ordena(claves, elems, sentido);
    } else {
        std::vector<TClaveNumero> claves;
        claves.reserve(elems.size());
        for (int i = 0; i < n; i++) {
            TValCampo val;
            if (por_distancia)
                val.valor = Distancia_a(*elems[size_t(i)], *centro);
            else
                elems[size_t(i)]->Retorna_Val_Campo_Global1(campo, val, true, false);
            claves.push_back({std::isnan(val.valor) ? sentido * INFINITY : val.valor, i});
        }
        Ordena(claves, elems, sentido);
    }

    lista.Vacia(false);
    for (TElementoGPS* e : elems) lista.Anyade(e);
}
