#pragma once
#include <span>
#include <vector>

#include "elements/fields/FieldNumber.h"
#include "geo/colours/TColorIG.h"

class TVolGPS;

// The colours of a track's points, as the settings ask at the moment: by the value of a field, by its mean
// over each automatic leg, or two by turns from leg to leg. Only the points asked for are looked at.
// The scale is in the user's unit of the field.
class PointColours {
public:
    explicit PointColours(TVolGPS& track);

    bool Vary() const { return by_field_ || alternate_; }
    std::vector<TColorIG> Of(std::span<const int> points) const;

private:
    double Value(int point) const;  // NaN: none
    double LegMean(int leg) const;

    TVolGPS& track_;
    TEnumCampo field_;
    bool by_legs_, by_field_, alternate_;
};
