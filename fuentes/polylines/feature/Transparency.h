#pragma once
#include "polylines/feature/TAttrLines.h"

// The opacity of a fill turned round, as the user sees it: 0 to 254; negative: unset.
inline int TransparencyOf(const TAttrLines& style) {
    return style.alfa < 0 ? -1 : style.alfa == 0 || style.alfa > 255 ? 0 : 255 - style.alfa;
}

inline void SetTransparency(TAttrLines& style, double value) {
    style.alfa = int16_t(value < 0 ? -1 : value < 254 ? 255 - int(value) : 1);
}
