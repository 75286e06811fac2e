#pragma once
#include <list>

class TRasterizerZKV;
class TRasterizerZKV16;
struct TBlit;

// Many pictures, such as the tiles of a map, drawn by all cores. While this lives, pictures that are blitted
// only wait; at its end they are drawn in their order, each core taking some rows of the target.
//
// The pictures themselves must live as long, and nothing else may be drawn meanwhile. One that begins within
// another does nothing, as does one without a target.
class BlitsTogether {
public:
    explicit BlitsTogether(TRasterizerZKV16* target);
    BlitsTogether(const BlitsTogether&) = delete;
    BlitsTogether& operator=(const BlitsTogether&) = delete;
    ~BlitsTogether();

    void Keep(const TRasterizerZKV& source, const TBlit& blit);

private:
    struct Kept;

    TRasterizerZKV16* const target_;
    std::list<Kept> kept_;
};
