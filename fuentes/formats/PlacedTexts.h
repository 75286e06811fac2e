#pragma once
#include <list>

#include "base/Vectors.h"

class TElementoGPS;
class TVolGPS;

// For formats that leave out points without a position: the waypoints and sections of such points hang on the
// next one that has one, in copies of the tracks.
class PlacedTexts {
public:
    explicit PlacedTexts(VectorP<TElementoGPS>& written);
    ~PlacedTexts();

    VectorP<TElementoGPS> elements{1, 10, false};

private:
    std::list<TVolGPS> copies_;
};
