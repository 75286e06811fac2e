#pragma once
#include "drawing/bitmaps/TDibIGrasterizable.h"

// What a drawing context paints into when it was given nothing else.
struct TImagenIG {
    TRectIG rect;
    TDibIGrasterizable dib;
};
