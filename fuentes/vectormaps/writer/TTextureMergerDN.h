#pragma once
#include <span>
#include <vector>

#include "base/TStringNomFitx.h"
#include "geo/colours/TColorIG.h"
#include "geo/math/Vector2D.h"

class TDibIG;

// Packs the textures of one cell's buildings into an atlas of 512 x 512 pixels, black where none lies.
//
// Add them, Merge once, then ask for their places and the atlas. Texture coordinates are fractions of their
// image; only the part that they use is packed.
class TTextureMergerDN {
public:
    static constexpr int kAtlasSide = 512;

    // -> its index. With width 0 the size is the file's; -1: that can't be read.
    int Add(const TStringNomFitx& file, const vector2D* coordinates, int count, int width, int height);
    bool Merge();
    // False: it didn't fit. `area`: its pixels.
    bool Get(int index, vector2D* coordinatesOut, int& count, TColorIG& colour, int& area) const;
    bool GetBitmap(TDibIG& image) const;  // false: a texture can't be read
    void ResetItems() { items_.clear(); }

private:
    struct TTextureMergerItem {
        TStringNomFitx file;
        std::vector<vector2D> coordinates;
        vector2D least;  // of them
        int imageWidth = 0, imageHeight = 0;
        int x0 = 0, y0 = 0, width = 0, height = 0;  // the part in use
        int left = 0, top = 0;                      // in the atlas
        bool placed = false;
    };
    static void Place(std::span<TTextureMergerItem*> items, int x, int right, int y, int bottom);

    std::vector<TTextureMergerItem> items_;
};
