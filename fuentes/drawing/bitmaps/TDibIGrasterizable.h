#pragma once
#include <memory>

#include "drawing/bitmaps/TDibIG.h"

class TRasterizerZKV16s;

// A picture that can be painted into: 32 bits, blue first, the top row first. See IDC::BeginPaint.
class TDibIGrasterizable : public TDibIG {
public:
    TDibIGrasterizable();
    ~TDibIGrasterizable() override;

    // The sign of the height doesn't count. The same size again keeps what was painted.
    bool Crea(int width, int height);
    // Turns what the picture holds by now into pixels that can be painted into. False: it holds none.
    bool Prepare();

    std::unique_ptr<TRasterizerZKV16s> rasterizer;  // from the first Crea on
};
