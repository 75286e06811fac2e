#pragma once
#include <span>
#include <vector>

#include "geo/clipping/WindowClip.h"
#include "geo/positions/TRectCoordf.h"

class IDCcoord;
class TPolilineaCoords;

// The pixels of projected features in one view: cut to a window a little larger than the screen, then thinned
// to within a pixel. Stretches of a long line that lie outside, or within a pixel, cost one point each.
class ScreenPath {
public:
    explicit ScreenPath(IDCcoord& dc);

    TRectCoordi GroundInSight() const;

    // `width`: of the pen, in pixels. A piece of one point is a feature that lies within a pixel.
    void TraceLines(const TPolilineaCoords& feature, int width);
    void TraceAreas(const TPolilineaCoords& feature, int width);  // closed rings, to be filled
    // The same for points that are projected already, and lie on the ground.
    void TraceLine(std::span<const vector2D> line);
    void TraceRing(std::span<const vector2D> ring);  // not thinned: edges that lie on each other stay so
    const TRectIGd& Window() const { return window_; }

    std::vector<TPointIG> points;  // of all pieces, one after the other
    std::vector<int> counts;

private:
    void Trace(const TPolilineaCoords& feature, int width, bool filled);
    void TraceOtherSide(const TPolilineaCoords& feature, const TRectIGd& window, bool filled, bool closed);
    void Gather(const TPolilineaCoords& feature, int first, int count, const TRectIGd& window);
    void AddClipped(std::span<const vector2D> line, const TRectIGd& window);
    void AddPiece(std::span<const vector2D> piece, bool closed);
    void AddLifted(const TPolilineaCoords& feature, int first, int count, bool closed);
    void AppendPixels(bool closed, bool allInFront);

    IDCcoord& dc_;
    TRectIGd window_;   // projected
    double pixel_ = 0;  // its size there; 0 in perspective
    int slack_ = 1;     // a point within so many pixels of the one before is left out
    std::vector<vector2D> gathered_, ring_;
    ClippedStretches pieces_;
    std::vector<TPointIG> pixels_;
    std::vector<char> inFront_;
};
