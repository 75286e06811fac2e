#pragma once
#include <span>

#include "drawing/TPenIG.h"
#include "tracks/painting/Outline.h"
#include "tracks/painting/PointColours.h"
#include "tracks/painting/TDatosPintarTrack.h"

class IDCcoord;
class TVolGPS;

// How a section's line is drawn: the track's style, then the section's, then the request's.
struct LineStyle {
    LineStyle(const TVolGPS& track, int section_start, const IDCcoord& dc, const TDatosPintarTrack& request);

    TPenIG Pen() const;

    TColorIG colour, fill;  // with the opacity
    int width, screen_width, dashes, alpha;
    float metres;
    TDibIG* pattern;
};

// One pass over a track: its lines with their markers and arrows, or what stands on its points.
//
// The lines go alike into all `targets`, whose first one tells the scale. Painters of flat views into
// different targets may run side by side.
class LinePainter {
public:
    LinePainter(TVolGPS& track, std::span<IDCcoord* const> targets, const ScreenTransform& view,
                TDatosPintarTrack& request);

    void Lines();                                        // of all sections
    void Lines(int section_start, int first, int last);  // of these points
    void Symbols(int first, int last);                   // waypoints, and the selected and pointed points

    double longest_piece = INFINITY;  // pixels; longer lines are drawn in several

private:
    struct Drawn {
        const Outline& outline;
        const LineStyle& style;
        std::vector<vector2D> projected;  // NaN where there is no place
        std::vector<TColorIG> colours;    // empty: the style's
    };
    struct Step;

    std::pair<double, double> Range(int first, int last) const;
    Outline::Detail DetailFor(const LineStyle& style) const;
    bool Marked(int point) const;
    void EachInSight(int flags, int first, int last, const std::function<void(int)>& paint) const;
    void Pinta_Dibs_Contenedor(int first, int last);

    void DrawFlat(IDCcoord& dc, const Drawn& drawn) const;  // FlatLines.cpp
    void PintaPuntosPolilinea(IDCcoord& dc, const Drawn& drawn) const;
    void PintaFlechasTrack(IDCcoord& dc, const LineStyle& style, std::span<const Step> steps) const;
    void PintaFlechasViento(IDCcoord& dc, std::span<const Step> steps) const;
    void FlatSymbol(int point, bool pointed) const;

    void DrawSolid(const Drawn& drawn);  // SolidLines.cpp
    void SolidSymbol(int point, bool pointed);
    bool StandsAtAltitudes() const;
    bool HasShadow() const;
    double AlturaPunt3Dview(int point, bool ask_again);

    TVolGPS& track_;
    std::span<IDCcoord* const> targets_;
    IDCcoord& dc_;
    const ScreenTransform& view_;
    TDatosPintarTrack& request_;
    const BoxTree& boxes_;
    const PointColours colours_;
    const bool solid_, coloured_;
    const int marker_mode_;
    bool ask_again_ = false;  // for the ground's heights
    int pending_ = 0;
};
