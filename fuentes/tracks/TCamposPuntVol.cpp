/*
 * Appends, finds and removes the values of a track's points, giving each added one the columns
 * right behind the last, and moving the later ones left on removal.
 */
#include "tracks/TCamposPuntVol.h"

#include "elements/fields/Fields.h"

namespace {
constexpr int kFirstFreeColumn = 36, kDistanceColumns = 8;
}

void TCamposPuntVol::Anyade(TEnumCampo field, int width) {
    if (width < 0 && field == CAMPO_DistanceFromStart) width = kDistanceColumns;
    if (width < 0 || Busca(field) >= 0) return;
    // A first field of width 3 takes columns 36 to 38, so the next starts at 39.
    const int first = Numero() ? (*this)[Numero() - 1].ColFin + 1 : kFirstFreeColumn;
    Anyade(TCampoPuntVol{field, first, first + width - 1});
}

int TCamposPuntVol::Busca(TEnumCampo field) const {
    for (int i = 0; i < Numero(); i++)
        if ((*this)[i].Campo == field) return i;
    return -1;
}

void TCamposPuntVol::Elimina(int i) {
    if (!Existe(i)) return;
    const int width = (*this)[i].ColFin - (*this)[i].ColIni + 1;
    VectorS::Elimina(i);
    // After the removal `i` already points to the first later field.
    for (; i < Numero(); i++) (*this)[i].ColIni -= width, (*this)[i].ColFin -= width;
}
