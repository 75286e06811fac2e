#pragma once
#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/TElementoGPS.h"

// A symbol of the icon library, as it is dragged onto the map, a row or a node. The picture is the cache's.
class TIconLibraryImageVarno : public TElementoGPS {
public:
    TIconLibraryImageVarno(TDibIGyMask& picture, const DString& name)
        : TElementoGPS(OBJ_LibraryIcon, nullptr), dib(picture) {
        nombre = name;
    }
    TDibIG* GetIcon(int& index, TStringNomFitx&) override { return index = -1, &dib; }

    TDibIGyMask& dib;
};
