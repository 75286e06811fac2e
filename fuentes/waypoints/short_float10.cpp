/*
 * Packs a float into a 16-bit decimal number and back. Set scales the magnitude by tens until it
 * fits the mantissa and keeps the count of tens as the exponent; Value undoes this for both
 * readers.
 */
#include "waypoints/short_float10.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr int kMantissaBits = 12, kMantissaMask = 0xFFF, kLargestMantissa = 2047, kLargestExponent = 7;
constexpr double kPowers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8};
}  // namespace

void short_float10::Set(float value) {
    constexpr double kSmallest = 1e-7, kRoundingOfFloats = 1e-3;
    word = 0;
    double digits = std::abs(value);
    // NaN fails this comparison too, so it becomes zero, like infinity and magnitudes below 1e-7.
    if (!(digits >= kSmallest) || std::isinf(digits)) return;
    int exponent = 0;
    for (; digits > kLargestMantissa; exponent--) digits /= 10;
    for (; digits < kLargestMantissa / 10 && exponent < kLargestExponent; exponent++) digits *= 10;
    // 3.14159 becomes 314 with exponent 2 and reads back as 3.14. Magnitudes too large for
    // exponent -7 become 2047 * 10^7, with their sign.
    const int mantissa = exponent < -kLargestExponent ? kLargestMantissa : int(digits + kRoundingOfFloats);
    word = uint16_t(std::max(exponent, -kLargestExponent) << kMantissaBits |
                    ((value < 0 ? -mantissa : mantissa) & kMantissaMask));
}

double short_float10::Value() const {
    constexpr int kExponentBits = 16 - kMantissaBits;
    const int exponent = int16_t(word) >> kMantissaBits,
              mantissa = int16_t(word << kExponentBits) >> kExponentBits;
    return exponent >= 0 ? mantissa / kPowers[exponent] : mantissa * kPowers[-exponent];
}

// Stored values reach 2.047e10, beyond the range of an int, hence the clamping.
int short_float10::AsInt() const { return int(std::clamp<double>(Value(), INT32_MIN, INT32_MAX)); }
