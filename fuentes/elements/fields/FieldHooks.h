#pragma once
#include <functional>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class IDCcoord;
class TDibIG;
class TValCampo;

// What fields need of other rooms, which fill it in at start-up. An empty one means that there is no
// picture or list. The pictures belong to who hands them out.
struct FieldHooksTable {
    std::function<TDibIG*(const TStringNomFitx& name)> Icon3D;
    std::function<void(IDCcoord* idc, double scale, VectorP<TValCampo>& values)> ListScales;  // of maps
};

inline FieldHooksTable FieldHooks;
