/*
 * Labels grid lines where they cross a frame set in from the view's edges by half the size of a
 * sample label. Anyade tests a polyline against the four sides and only stores what it finds;
 * Pinta measures and draws the labels later, or none if they exceed the limit. LeastRoom turns the
 * same limit into a line spacing.
 */
#include "canvas/TGestorTags.h"

#include "canvas/IDCcoord.h"
#include "settings/NightColours.h"

namespace {
constexpr int kMostLabels = 39;
}

TGestorTags::TGestorTags(const TRectIG& frame, const char* sample, IDCcoord& dc) : frame_(frame) {
    SetFont(dc);
    const TSizeIG size = dc.GetTextExtent(sample);
    half_width_ = size.cx / 2 + 2;
    half_height_ = size.cy / 2 + 2;
}

void TGestorTags::SetFont(IDCcoord& dc) {
    const bool night = NightColours();
    dc.SetFontStock(2);
    dc.SetTextAlign(0);
    dc.SetBkMode(5);
    dc.SetBkColor(night ? TColoresIG::Black : TColoresIG::White);
    dc.SetTextColor(night ? TColoresIG::White : TColoresIG::Black);
}

void TGestorTags::Anyade(const TPointIG* points, int count, const char* text) {
    Anyade_Lado_Hor(points, count, text, frame_.top + half_height_);
    Anyade_Lado_Hor(points, count, text, frame_.bottom - half_height_);
    Anyade_Lado_Vert(points, count, text, frame_.left + half_width_);
    Anyade_Lado_Vert(points, count, text, frame_.right - half_width_);
}

void TGestorTags::Anyade_Lado_Hor(const TPointIG* points, int count, const char* text, int y) {
    for (int i = 1; i < count; i++) {
        const vector2D a = points[i - 1].vec2D(), b = points[i].vec2D();
        // A point on y counts as beyond it, so a line with a corner just there gets one label, not
        // two. Ends on different sides also mean that b.y - a.y isn't 0 below.
        if ((a.y < y) == (b.y < y)) continue;
        // From (100, 0) to (200, 50) with y = 10: 100 + 10 * 100 / 50 = 120.
        const int x = TruncInt(a.x - (a.y - y) * (b.x - a.x) / (b.y - a.y));
        if (0 < x && x < frame_.right) labels_.Anyade(new TLabelsTag{x, y, text});
    }
}

void TGestorTags::Anyade_Lado_Vert(const TPointIG* points, int count, const char* text, int x) {
    for (int i = 1; i < count; i++) {
        const vector2D a = points[i - 1].vec2D(), b = points[i].vec2D();
        if ((a.x < x) == (b.x < x)) continue;
        const int y = TruncInt(a.y - (a.x - x) * (b.y - a.y) / (b.x - a.x));
        if (0 < y && y < frame_.bottom) labels_.Anyade(new TLabelsTag{x, y, text});
    }
}

double TGestorTags::LeastRoom(const TRectIG& frame) {
    constexpr double kLabelsOfLine = 2, kLinesAtBorders = 2;  // one at either end; one more across and down
    // For 1000 x 750: 1750 / (39 / 2 - 2) = 100 pixels.
    return (frame.Ancho() + frame.Alto()) / (kMostLabels / kLabelsOfLine - kLinesAtBorders);
}

void TGestorTags::Pinta(IDCcoord& dc) {
    SetFont(dc);
    if (labels_.Numero() > kMostLabels) return;
    for (const TLabelsTag& label : labels_) {
        const TSizeIG size = dc.GetTextExtent(label.text);
        dc.TextOut(label.x - size.cx / 2, label.y - size.cy / 2, label.text);
    }
}
