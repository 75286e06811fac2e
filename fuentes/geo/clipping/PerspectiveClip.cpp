#include "geo/clipping/PerspectiveClip.h"

#include <algorithm>

void ClipaLineaPerspectiva(TPointIG& moved, const TPointIG& fixed, int row) {
    if (moved.x == fixed.x) {
        moved.y = row;
    } else if (moved.y != fixed.y) {
        double k = (double(moved.x) - fixed.x) / (double(moved.y) - fixed.y);
        moved = {TruncInt(fixed.x + (double(row) - fixed.y) * k), row};
    }
}

bool ClipSegmentW(const vector3D& a, const vector3D& b, bool flat, int bottomRow, TPointIG& outA,
                  TPointIG& outB) {
    if (flat) {
        outA = TPointIG(a.vec2D());
        outB = TPointIG(b.vec2D());
        return true;
    }
    if (!(a.z > 0) && !(b.z > 0)) return false;
    outA = TPointIG(a.vec2D() / a.z);
    outB = TPointIG(b.vec2D() / b.z);
    if (!(a.z > 0)) ClipaLineaPerspectiva(outA, outB, bottomRow);
    if (!(b.z > 0)) ClipaLineaPerspectiva(outB, outA, bottomRow);
    return true;
}

void ClipPerspectiveYDownW(int& count, int row, bool closed, TPointIG* points, char* flags, bool mayInsert) {
    if (!closed)
        for (int i = 0; i < count; i++)
            if (points[i].y > row) flags[i] = 0;

    for (int i = 0; i < count; i++) {
        if (flags[i]) continue;
        int before = i > 0 ? i - 1 : closed ? count - 1 : -1;
        int after = i + 1 < count ? i + 1 : closed ? 0 : -1;
        bool fromBefore = before >= 0 && flags[before], fromAfter = after >= 0 && flags[after];
        if (closed && fromBefore && fromAfter) {
            TPointIG a = points[i], b = points[i];
            ClipaLineaPerspectiva(a, points[before], row);
            ClipaLineaPerspectiva(b, points[after], row);
            if (mayInsert) {
                std::copy_backward(points + i + 1, points + count, points + count + 1);
                std::copy_backward(flags + i + 1, flags + count, flags + count + 1);
                points[i] = a;
                points[++i] = b;
                flags[i] = 0;
                count++;
                mayInsert = false;
            } else {
                points[i] = {int((int64_t{a.x} + b.x) >> 1), int((int64_t{a.y} + b.y) >> 1)};
            }
        } else if (fromBefore || fromAfter) {
            ClipaLineaPerspectiva(points[i], points[fromBefore ? before : after], row);
        } else {
            points[i].y = row;
        }
    }
}
