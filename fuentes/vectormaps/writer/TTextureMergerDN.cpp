/*
 * Cuts the used rectangle out of each texture and packs these pieces into one square atlas. Add
 * measures a piece, Merge finds its place, Get converts its coordinates to the atlas and GetBitmap
 * copies the pixels. They share `items_`, where the index from Add is a position, so ResetItems
 * voids earlier indexes.
 */
#include "vectormaps/writer/TTextureMergerDN.h"

#include "drawing/imagefiles/TDibIGformat.h"
#include "geo/math/Rounding.h"
#include "geo/plane/TRectIG.h"

int TTextureMergerDN::Add(const TStringNomFitx& file, const vector2D* coordinates, int count, int width,
                          int height) {
    if (!width) {
        TDibIGformat image;
        if (DString ignored; !image.Lee(file, ignored)) return -1;
        width = image.Width(), height = std::abs(image.Height());
    }
    // The bounds start inverted: without coordinates the size comes out negative, and Place passes
    // the item over.
    vector2D least(1, 1), most(0, 0);
    for (const vector2D& p : std::span(coordinates, count)) {
        least = {std::min(least.x, p.x), std::min(least.y, p.y)};
        most = {std::max(most.x, p.x), std::max(most.y, p.y)};
    }
    // An image 256 wide, used from 0.25 to 0.75, gives x0 64 and width 128.
    const int x0 = TruncInt(width * least.x), y0 = TruncInt(height * least.y);
    items_.push_back({file,
                      {coordinates, coordinates + count},
                      least,
                      width,
                      height,
                      x0,
                      y0,
                      TruncInt(width * most.x) - x0,
                      TruncInt(height * most.y) - y0});
    return int(items_.size()) - 1;
}

// Each item that fits takes a column of the region; later ones fill what is left below it.
void TTextureMergerDN::Place(std::span<TTextureMergerItem*> items, int x, int right, int y, int bottom) {
    for (size_t i = 0; i < items.size(); i++) {
        TTextureMergerItem& item = *items[i];
        if (item.placed || item.width < 0 || item.height < 0 || item.width > right - x ||
            item.height > bottom - y)
            continue;
        item.placed = true, item.left = x, item.top = y;
        // With 300 x 400, 200 x 300 and 200 x 100, the third goes below the first at (0, 400), and
        // the second then starts the next column at (300, 0).
        Place(items.subspan(i + 1), x, x + item.width, y + item.height, bottom);
        x += item.width;
    }
}

bool TTextureMergerDN::Merge() {
    std::vector<TTextureMergerItem*> widestFirst;
    for (TTextureMergerItem& item : items_) widestFirst.push_back(&item);
    // What follows an item is thus no wider than it, so below it only the height decides.
    std::ranges::stable_sort(widestFirst, std::greater(), &TTextureMergerItem::width);
    Place(widestFirst, 0, kAtlasSide, 0, kAtlasSide);
    return true;
}

bool TTextureMergerDN::Get(int index, vector2D* coordinatesOut, int& count, TColorIG& colour,
                           int& area) const {
    count = 0;
    if (size_t(index) >= items_.size()) return false;
    const TTextureMergerItem& item = items_[index];
    // Set before the test for a place, so the caller learns the area of an item that didn't fit,
    // too.
    colour = 0u, area = SaturateInt((item.width + 1LL) * (item.height + 1LL));
    if (!item.placed) return false;
    // `coordinatesOut` needs room for as many points as Add received.
    for (const vector2D& p : item.coordinates)
        coordinatesOut[count++] = vector2D(item.left + item.imageWidth * (p.x - item.least.x),
                                           item.top + item.imageHeight * (p.y - item.least.y)) /
                                  kAtlasSide;
    return true;
}

bool TTextureMergerDN::GetBitmap(TDibIG& image) const {
    constexpr int kBitsPerPixel = 24;
    TDibIG atlas;
    if (!atlas.Crea(kAtlasSide, -kAtlasSide, kBitsPerPixel)) return false;
    for (const TTextureMergerItem& item : items_) {
        if (!item.placed) continue;
        TDibIGformat texture;
        if (DString ignored; !texture.Lee(item.file, ignored)) return false;
        // Both rectangles have the same size, so the pixels are copied unscaled.
        atlas.StretchDIBits(TRectIG(item.left, item.top, item.left + item.width, item.top + item.height),
                            TRectIG(item.x0, item.y0, item.x0 + item.width, item.y0 + item.height), texture);
    }
    // Handed over only now, so a texture that can't be read leaves `image` as it was.
    return image.Asigna(atlas);
}
