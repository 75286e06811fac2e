#pragma once
#include <gtest/gtest.h>

#include <cmath>

#include "geo/math/Vector3D.h"

// EXPECT_TRUE(Near(point, x, y)): whether a point lies where it should.
template <class Vector>
testing::AssertionResult Near(const Vector& p, double x, double y, double tol = 1e-9) {
    if (std::fabs(p.x - x) <= tol && std::fabs(p.y - y) <= tol) return testing::AssertionSuccess();
    return testing::AssertionFailure() << p.x << ", " << p.y << " instead of " << x << ", " << y;
}
