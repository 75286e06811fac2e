/*
 * Rebuilds the list from eight texts of the translations, beginning with kFilled, and drops the
 * names it held before.
 */
#include "geo/colours/FillStyles.h"

#include "files/translations/TIdiomaDef.h"

void RetornaStringTexturas(VectorS<DString>& names) {
    constexpr auto kFilled = TIdiomaDefGPS::Mapas(22640);  // "Filled"
    constexpr int kStyles = 8;                             // the last is "Crossed diagonals"
    names.Vacia();
    for (int i = 0; i < kStyles; i++) names.Anyade(DString(kFilled.Next(i).c_str()));
}
