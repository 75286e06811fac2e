/*
 * Fills a table of opacities that peak in the middle and fall towards both ends, each with its
 * complement to 256 and the pixel colour scaled by it.
 */
#include "drawing/software/ColourBlend.h"

#include <algorithm>

#include "drawing/software/TRasterizerZKV.h"

void TAdvPenData::CreaDegradadoAlpha(int pixel, int n, int style) {
    count = std::min(n, kMax);
    int half = count >> 1;
    if (half >= 0) {
        // From the middle outwards; the second step writes over the two entries of the first.
        bool faint = style == 1241;
        // Count 5 gives step 85 and 85, 170, 255, 170, 85; count 4 gives 85, 170, 170, 85.
        int step = 256 / (half + 1);
        if (faint) step /= 2;
        int level = 255, up = -(half + 1);
        for (int i = half + 1; i > 0; i--, up++) {
            if (i - 1 < count) opacity[i - 1] = level;
            if (count + up >= 0) opacity[count + up] = level;
            level = std::max(0, level - step - (faint && i == half + 1 ? 128 : 0));
        }
    }
    for (int e = 0; e < count; e++) {
        complement[e] = 256 - opacity[e];
        TRasterizerZKV16::MultiplicaColorAlpha(uint32_t(pixel), opacity[e], colour[e]);
    }
}
