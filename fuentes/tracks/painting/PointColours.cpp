/*
 * Finds a colour for the step that leads to each point asked for. The constructor settles the way
 * once, from the settings and the track; Of then fills in plain or alternating colours, or
 * collects the values and sends them through the colour scale in one go. Means over legs are kept
 * in the track's cache, under its lock, so they outlive the object that worked them out.
 */
#include "tracks/painting/PointColours.h"

#include "base/Pace.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/fields/FieldCatalogue.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"

PointColours::PointColours(TVolGPS& track)
    : track_(track),
      field_(TEnumCampo(int(Config->Campos.Colorear))),
      by_legs_(Config->Tracks.TrackLegMode >= TVolGPS::kDistanceLegs),
      by_field_(field_ >= 0 && track.color_scale),
      alternate_(by_legs_ && !by_field_ && !track.en_vivo) {}

// A stored mean holds only for the same field, the same epoch and the same last point of the leg,
// so a leg that grows is worked out anew.
double PointColours::LegMean(int leg) const {
    TrackCache& cache = track_.Cache();
    const TTramoTrack& section = (*track_.tramos)[leg];
    {
        std::lock_guard guard(cache.lock);
        const unsigned long long epoch = EpochOf(track_, field_);
        if (cache.leg_means_field != field_ || cache.leg_means_epoch != epoch) cache.leg_means.clear();
        cache.leg_means_field = field_, cache.leg_means_epoch = epoch;
        cache.leg_means.resize(track_.tramos->Numero(), {-1, 0});
        if (cache.leg_means[leg].first == section.last) return cache.leg_means[leg].second;
    }
    double sum = 0;
    int count = 0;
    // The last point is left out because it begins no step of this leg: from 10 to 14, points 10
    // to 13 count. A leg of a single point still gives its own value.
    for (int i = section.first; i < std::max(section.last, section.first + 1); i++)
        if (const auto value = track_.PointValue(field_, i)) sum += *value, count++;
    std::lock_guard guard(cache.lock);
    return (cache.leg_means[leg] = {section.last, count ? sum / count : NAN}).second;
}

// A point colours the step that leads to it, by the value where that step begins; by its slope, which is
// known at its end.
double PointColours::Value(int point) const {
    const int leg = by_legs_ ? track_.tramos->TramoPuntoTrack(point) : -1;
    // A point outside the legs falls back to its own value.
    if (leg >= 0) return LegMean(leg);
    const int teller = Magnitud_Campo(field_) == MAG_Slope ? point : std::max(point - 1, 0);
    return track_.PointValue(field_, teller).value_or(NAN);
}

std::vector<TColorIG> PointColours::Of(std::span<const int> points) const {
    std::vector<TColorIG> colours(points.size(), track_.color);
    if (alternate_)
        for (size_t k = 0; k < points.size(); k++)
            if (track_.tramos->TramoPuntoTrack(points[k]) % 2 == 1) colours[k] = track_.color.Negative2();
    if (!by_field_) return colours;

    std::vector<double> values(points.size());
    std::vector<size_t> missing;
    const TEnumTipoMagnitudes magnitude = Magnitud_Campo(field_);
    const bool converted = Unidades.Unidad_Internacional(magnitude) != Unidades.Unidad_Por_Defecto(magnitude);
    for (size_t k = 0; k < points.size(); k++) {
        values[k] = Value(points[k]);
        // NaN must not reach the scale; the colour that the 0 gets is replaced by the track's
        // afterwards.
        if (std::isnan(values[k])) values[k] = 0, missing.push_back(k);
        if (converted) values[k] = ShownOnScale(values[k], magnitude);
    }
    track_.color_scale->ColourRow(values, colours.data());
    for (size_t k : missing) colours[k] = track_.color;
    return colours;
}

TColorIG TVolGPS::ColorVar(int i) { return PointColours(*this).Of({&i, 1})[0]; }

// The means are only dropped here; LegMean works them out again on demand.
void TVolGPS::PreCalculaColorVariable(int) {
    std::lock_guard guard(cache_->lock);
    cache_->leg_means.clear();
}
