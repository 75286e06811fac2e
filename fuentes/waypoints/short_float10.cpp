#include "waypoints/short_float10.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr int MantissaBits = 12, MantissaMask = 0xFFF, LargestMantissa = 2047, LargestExponent = 7;
constexpr double Powers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8};
}  // namespace

void short_float10::Set(float value) {
    constexpr double Smallest = 1e-7, RoundingOfFloats = 1e-3;
    word = 0;
    double digits = std::abs(value);
    if (!(digits >= Smallest) || std::isinf(digits)) return;
    int exponent = 0;
    for (; digits > LargestMantissa; exponent--) digits /= 10;
    for (; digits < LargestMantissa / 10 && exponent < LargestExponent; exponent++) digits *= 10;
    const int mantissa = exponent < -LargestExponent ? LargestMantissa : int(digits + RoundingOfFloats);
    word = uint16_t(std::max(exponent, -LargestExponent) << MantissaBits |
                    ((value < 0 ? -mantissa : mantissa) & MantissaMask));
}

double short_float10::Value() const {
    constexpr int ExponentBits = 16 - MantissaBits;
    const int exponent = int16_t(word) >> MantissaBits,
              mantissa = int16_t(word << ExponentBits) >> ExponentBits;
    return exponent >= 0 ? mantissa / Powers[exponent] : mantissa * Powers[-exponent];
}

int short_float10::AsInt() const { return int(std::clamp<double>(Value(), INT32_MIN, INT32_MAX)); }
