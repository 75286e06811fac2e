/*
 * Checks that vector formulas are calculated coordinate by coordinate, and that a plain list needs
 * no brackets.
 */
#include <gtest/gtest.h>

#include "base/TLectorFormulas.h"
#include "geo/math/Vector3D.h"

TEST(FormulaVector, ReadsPointsOrLeavesThem) {
    vector3D v(0, 0, 0);
    EXPECT_TRUE(TLectorFormulas::Lee_Vector("[1, 2, 3*2] - [0.5,0,0]", v));
    EXPECT_EQ(v.x, 0.5);
    EXPECT_EQ(v.y, 2);
    EXPECT_EQ(v.z, 6);
    EXPECT_TRUE(TLectorFormulas::Lee_Vector("1,2,3", v));
    EXPECT_EQ(v.z, 6);
}
