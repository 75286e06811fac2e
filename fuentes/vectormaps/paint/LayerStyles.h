#pragma once
#include <unordered_map>

#include "polylines/layers/TCapasPolilineas.h"

// How the features of a layer look in one picture.
struct LayerStyle {
    enum FillOptions : int { In3D = 1, NotOverPictures = 2, TranslucentOverTerrain = 4 };
    static constexpr int kThinCasing = 6, kThickCasing = 7;  // the pen styles of roads

    const TCapaPolilineas* layer = nullptr;  // null: the map doesn't know it
    int rank = 0;                            // later ones are painted over earlier ones
    bool shows = true;                       // at the picture's scale
    TColorIG line = TColoresIG::Black, fill = TColoresIG::White;
    int pixels = 1;  // the least width
    float metres = 0;
    int penStyle = 0, brushStyle = 0, opacity = 255;
    int fillOptions = 0;
    const TDibIGyMask* icon = nullptr;

    bool IsCased() const { return penStyle == kThinCasing || penStyle == kThickCasing; }
};

// The styles of a map's layers, taken anew for each picture: cells keep nothing of them, so a change shows at
// once.
class LayerStyles {
public:
    LayerStyles(const TCapasPolilineas& layers, float metresPerPixel);

    const LayerStyle& operator[](int id) const {
        const auto found = byId_.find(id);
        return found == byId_.end() ? unknown_ : found->second;
    }

private:
    std::unordered_map<int, LayerStyle> byId_;
    LayerStyle unknown_;
};
