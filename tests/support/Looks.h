/*
 * Compares colours through Compara_Colores for a test; a failure prints the seen red, green and
 * blue. `tolerance` must fit a byte.
 */
#pragma once
#include <gtest/gtest.h>

#include "geo/colours/TColorIG.h"

inline testing::AssertionResult Looks(const TColorIG& seen, const TColorIG& expected, int tolerance = 2) {
    if (Compara_Colores(seen, expected, uint8_t(tolerance))) return testing::AssertionSuccess();
    return testing::AssertionFailure() << seen.Red() << ' ' << seen.Green() << ' ' << seen.Blue();
}
