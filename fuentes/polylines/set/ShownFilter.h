#pragma once
#include <bitset>

#include "polylines/set/TCjtoPolilineasCoords.h"

// Which features of a set show at one scale, in metres per pixel: by their layer, level and own limit.
class ShownFilter {
public:
    ShownFilter(TCjtoPolilineasCoords& set, float scale) : set_(set), scale_(scale) {
        for (int level = 0; level < TCjtoPolilineasCoords::kLevelCount; level++)
            hiddenLevels_[level] = !set.niveles.EsPintable(scale, level);
    }

    bool Shows(TPolilineaCoords& feature) {
        if (feature.capa_id != id_ || feature.capa != layer_) {
            id_ = feature.capa_id;
            layer_ = set_.LayerOf(feature);
            layerShows_ = !layer_ || layer_->EsPintable(scale_, 0);
        }
        const float limit = feature.attr_lines ? feature.attr_lines->max_mpix : 0;
        return layerShows_ && feature.bits.visible && !hiddenLevels_[feature.nivel] &&
               !(limit > 0 && scale_ > limit);
    }

private:
    TCjtoPolilineasCoords& set_;
    float scale_;
    std::bitset<256> hiddenLevels_;
    int64_t id_ = INT64_MIN;  // of the former feature's layer
    const TCapaPolilineas* layer_ = nullptr;
    bool layerShows_ = true;
};

// The box that reaches so many metres from a place, and a little more.
inline TRectCoordi BoxAround(const TPuntoCoord& p, double metres) {
    constexpr double kUnitsPerMetre = 54.5, kRadiansPerUnit = 3.14159265358979 / TPuntoCoord::Limit;
    const double north = metres * kUnitsPerMetre + 1;
    const double east = north / std::max(std::cos((std::abs(double(p.lat)) + north) * kRadiansPerUnit), 1e-6);
    return {TruncInt(p.lon - east), TruncInt(p.lat - north), TruncInt(p.lon + east), TruncInt(p.lat + north)};
}
