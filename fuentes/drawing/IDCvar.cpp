/*
 * Hands perspective clipping to the shared clipping functions and turns a width on the ground into
 * a pixel width for each point.
 */
#include "drawing/IDCvar.h"

#include "geo/clipping/PerspectiveClip.h"

bool IDCvar::ClipLineW(const vector3D& a, const vector3D& b, TPointIG& outA, TPointIG& outB) {
    return ClipSegmentW(a, b, modo == 0, GetClientRect().bottom, outA, outB);
}

void IDCvar::BuffersClipPerspectiveYDownW(int& count, int row, bool closed) {
    // Closing may add a point, so both buffers need a free slot: with 8 points and sizes 10 and 8,
    // the line stays open.
    const bool room = count < int(std::min(point_buffer.size(), aux_buffer.size()));
    ClipPerspectiveYDownW(count, row, closed, point_buffer.data(), aux_buffer.data(), closed && room);
}

void IDCvar::PolylineGvar(const TPointIG* points, int count, float width, int minWidth) {
    if (count < 2) return;
    std::vector<int> widths(count);
    for (int i = 0; i < count; i++) widths[i] = max_i(minWidth, TruncInt(EscalaPuntY(points[i].y) * width));
    PolylineTrapz(points, widths.data(), count, false, 0x10000);
}
