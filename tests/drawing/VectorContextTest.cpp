/*
 * Checks how IDCmatrix maps world points, with y upwards, to pixels, with y downwards.
 */
#include "drawing/IDCvector2D.h"

#include <gtest/gtest.h>

#include <numbers>

#include "support/Near.h"

TEST(IDCmatrix, WindowKeepsTheAspect) {
    IDCmatrix dc;
    EXPECT_NEAR(dc.Escala(), 1, 1e-12);
    dc.width = dc.height = 200;
    // The window is 100 by 50, so 200 pixels allow a scale of 2 across and 4 down; the smaller is
    // used for both.
    dc.SetWindow({0, 100, 50, 0});
    EXPECT_NEAR(dc.Escala(), 2, 1e-9);
    vector2D pixel;
    dc.cvar(vector2D(0, 50), pixel);
    EXPECT_TRUE(Near(pixel, 0, 0));
    dc.cvar(vector2D(100, 0), pixel);
    EXPECT_TRUE(Near(pixel, 200, 100));

    dc.Empila_Transformacion_Ref_angulo({50, 50}, std::numbers::pi / 2);
    // Turned by a quarter, (10, 0) is (50, 60) in the world: x = 50 * 2 and y = (50 - 60) * 2.
    dc.cvar(vector2D(10, 0), pixel);  // to the north of the new origin
    EXPECT_TRUE(Near(pixel, 100, -20));
    dc.Desempila_Transformacion();
}
