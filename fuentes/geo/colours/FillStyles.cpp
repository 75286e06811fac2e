#include "geo/colours/FillStyles.h"

void RetornaStringTexturas(VectorS<DString>& names) {
    names.Vacia();
    for (const char* name : {"bsSolid", "bsClear", "bsHorizontal", "bsVertical", "bsFDiagonal", "bsBDiagonal",
                             "bsCross", "bsDiagCross"})
        names.Anyade(DString(name));
}
