#pragma once
#include <vector>

#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/paint/ScreenPath.h"

// Paints projected features into one picture of a view. Their names wait for PaintLabels, so that no later
// feature covers them.
class FeaturePainter {
public:
    static constexpr int kCasedRoad = 6;  // the pen style of a road with an outline
    // Such roads may be painted twice: all outlines, then all insides.
    enum class Stroke { Whole, Outline, Inside };

    struct Request {
        int mode = PAINT_Normal;
        int firstSelected = -1, lastSelected = -1;
        Stroke stroke = Stroke::Whole;
    };

    explicit FeaturePainter(IDCcoord& dc);

    TRectCoordi GroundInSight() const { return path_.GroundInSight(); }
    // it was drawn
    bool Paint(TPolilineaCoords& feature, const TAttrLines* layerStyle, const Request& request);
    bool Fill(TPolilineaCoords& feature, const TAttrLines* layerStyle, int mode);
    void PaintLabels();

private:
    struct Look;
    struct Label {
        const TPolilineaCoords* feature;
        std::vector<TPointIG> points;  // one: it is a point's
        TColorIG colour;
        int width;
        double spacing;
        bool selected;
    };

    void PaintIn3D(TPolilineaCoords& feature, const Look& look, int mode);
    void PaintPoint(TPolilineaCoords& feature, const Look& look, int mode);
    void PaintLine(TPolilineaCoords& feature, Look look, const Request& request);
    void StrokePath(const Look& look, int leastWidth);
    void FillQuadrilaterals(TPolilineaCoords& feature);
    void PaintArrowhead(TPolilineaCoords& feature, TColorIG colour);
    void PaintKilometres(TPolilineaCoords& feature);
    void Annotate(TPolilineaCoords& feature, const Look& look, int mode);
    void PaintSelection(TPolilineaCoords& feature, const Look& look, const Request& request);
    void PaintPointLabel(const Label& label);
    bool PixelOf(const TPolilineaCoords& feature, int vertex, TPointIG& pixel) const;

    IDCcoord& dc_;
    double scale_;  // pixels per metre
    bool smooth_;
    ScreenPath path_;
    std::vector<Label> labels_;
};
