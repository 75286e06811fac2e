#pragma once
#include <map>
#include <span>
#include <string_view>
#include <vector>

#include "geo/colours/TColorIG.h"
#include "geo/plane/TRectIG.h"

class IDC;

// Gathers the streets of one picture, and at its end writes their names and one-way arrows along them, letter
// by letter.
//
// Pieces of a street that meet are joined, also across cells. A name is left out where another text stands,
// where the street bends sharply, and near the same name. The names must live until they are written.
class TStackLabelStreets {
public:
    // `width`: in pixels, with their fraction. `oneWay`: 1 along the points, -1 against them. `cased`: a road
    // within an outline. A line that is too narrow for its name or its arrow goes without. `whole`: the line
    // must not look interrupted, so the letters' halos are of its colour.
    void Push_Pants_StreetName(std::span<const TPointIG> points, std::string_view name, double width,
                               int oneWay, TColorIG line, bool cased, bool whole = false);
    void KeepFree(const TRectIG& symbol) { symbols_.push_back(symbol); }  // no name runs over it
    void Pinta_StreetName(IDC& dc, int codepage = 0);                     // the widest streets first

private:
    struct Street {
        std::vector<vector2D> points;
        int penWidth, oneWay;
        TColorIG ink, halo;
    };
    std::map<std::string_view, std::vector<Street>> byName_;
    std::vector<TRectIG> symbols_;
};
