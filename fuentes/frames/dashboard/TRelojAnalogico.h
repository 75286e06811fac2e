#pragma once
#include <optional>

#include "frames/dashboard/Instruments.h"

enum TEnumCampo : int;

// A round dial: a scale with labelled and minor ticks, a needle, and the value in figures.
//
// Angles are degrees, counter-clockwise from the right; values are in the user's units.
struct TRelojAnalogico {
    double minimum, maximum, labelStep, minorStep;
    double angleA, angleAtMaximum, direction;  // the scale spans their difference, in that direction
    bool signedColours;                        // the needle is red below 0, else blue

    // The scale that suits the value; none: the field has no dial.
    static std::optional<TRelojAnalogico> For(TEnumCampo field, double value);

    double ValToAng(double value) const;  // radians
    // Without a value there is no needle. The unit stands below the figures.
    void Pinta(IDC& dc, const TRectIG& rect, std::optional<double> value, const char* unit,
               const TileColours& colours) const;
};
