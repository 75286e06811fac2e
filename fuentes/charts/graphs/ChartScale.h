#pragma once
#include <vector>

#include "elements/fields/FieldCatalogue.h"

// What an axis of a chart shows.
struct ChartQuantity {
    TEnumCampo field = kNoField;
    TEnumTipoMagnitudes magnitude = MAG_None;
    TEnumUnidades unit = UNI_None;

    bool IsTime() const {
        return magnitude == MAG_TimeOfDay || magnitude == MAG_Duration || magnitude == MAG_Date;
    }
    DString WithUnit(double value) const;  // "12.5 km"
};

DString TimeOfDayText(double seconds);  // since 1970

// Where the values of an axis lie on the screen.
//
// Values count from the minimum, so that large ones such as absolute times lose nothing. The view is kept as
// shares of the whole range, and stays the same when the plot is resized.
struct ChartScale {
    double min = 0, max = 0;      // of the data
    double from = 0, length = 1;  // pixels of the plot; upwards the length is negative
    double zoom = 1, start = 0;   // `start`: the share of the range that lies before the plot

    double Range() const { return max - min; }
    bool Usable() const;  // the range is finite, and not 0
    double PixelsPerUnit() const;
    double Pixel(double value) const { return from + length * zoom * ((value - min) / Range() - start); }
    int WholePixel(double value) const;  // never absurdly far outside
    double Value(double pixel) const { return min + Range() * (start + (pixel - from) / (length * zoom)); }

    void Move(double pixels) { start -= pixels / (length * zoom); }
    void ZoomAbout(double pixel, double factor);
    void Show(double pixelA, double pixelB);  // what lies between them fills the plot
    void ShowValues(double lowest, double highest);
    void Reset() { zoom = 1, start = 0; }
};

// The distance between ticks, in values.
struct TickStep {
    double size = 1;
    int majorEvery = 1;

    // The shortest power of ten, or half, quarter or eighth of one, that is longer than `spacing` pixels.
    static TickStep ForNumbers(double pixelsPerUnit, double spacing);
    // Likewise a round time, such as 5 minutes or 2 hours, and no shorter than `shortest` seconds.
    static TickStep ForTimes(double pixelsPerSecond, double spacing, double shortest);

    struct Tick {
        double value;
        double ordinal;  // from 0, at the value 0
        int pixel;
    };
    std::vector<Tick> TicksOn(const ChartScale& scale) const;  // those in the plot, the lowest first
};
