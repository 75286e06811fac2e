#pragma once
#include <vector>

#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/paint/ScreenPath.h"
#include "polylines/paint/TStackLabelStreets.h"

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
        TPointIG centre;
        int symbolWidth;
        TColorIG colour;
        bool selected;
    };

    void PaintIn3D(TPolilineaCoords& feature, const Look& look, int mode);
    void PaintPoint(TPolilineaCoords& feature, const Look& look, int mode);
    void PaintLine(TPolilineaCoords& feature, Look look, const Request& request);
    void StrokePath(const Look& look, int leastWidth);
    void FillQuadrilaterals(TPolilineaCoords& feature);
    void PaintArrowhead(TPolilineaCoords& feature, TColorIG colour);
    void PaintKilometres(TPolilineaCoords& feature);
    void Annotate(const TPolilineaCoords& feature, const Look& look);
    void PaintRoutingInfo(TPolilineaCoords& feature, int width);
    void WriteCoveredNames(int width);
    void PaintSelection(TPolilineaCoords& feature, const Look& look, const Request& request);
    void PaintPointLabel(const Label& label);
    bool PixelOf(const TPolilineaCoords& feature, int vertex, TPointIG& pixel) const;

    IDCcoord& dc_;
    double scale_;  // pixels per metre
    bool smooth_;
    ScreenPath path_;
    std::vector<Label> labels_;  // of points
    TStackLabelStreets streets_;
};
