#pragma once
#include <cmath>
#include <cstdint>
#include <limits>

// How doubles become integers everywhere in the program.
//
// A plain cast of a double beyond the range of int, or of a NaN, is undefined
// in C++; the functions here stop at the ends of the range and turn NaN into 0.
// Use TruncInt wherever a text says "truncated", RoundIntI for "rounded".

// Towards zero.
constexpr int TruncInt(double x) {
    if (x >= 2147483647.0) return std::numeric_limits<int>::max();
    if (x > -2147483649.0) return static_cast<int>(x);
    return x == x ? std::numeric_limits<int>::min() : 0;
}

constexpr int64_t TruncInt64(double x) {
    if (x >= 9223372036854775808.0) return std::numeric_limits<int64_t>::max();
    if (x >= -9223372036854775808.0) return static_cast<int64_t>(x);
    return x == x ? std::numeric_limits<int64_t>::min() : 0;
}

// A 64-bit sum or product that has to fit into an int: what doesn't stays at the end of the range.
constexpr int SaturateInt(int64_t x) {
    if (x > std::numeric_limits<int>::max()) return std::numeric_limits<int>::max();
    if (x < std::numeric_limits<int>::min()) return std::numeric_limits<int>::min();
    return static_cast<int>(x);
}

// The same for the sum of two 64-bit products.
constexpr int64_t AddSaturated(int64_t a, int64_t b) {
    int64_t sum = 0;
    if (!__builtin_add_overflow(a, b, &sum)) return sum;
    return a > 0 ? std::numeric_limits<int64_t>::max() : std::numeric_limits<int64_t>::min();
}

// The nearest whole value, half-way going down: 2.5 gives 2, -2.5 gives -3.
inline double RoundIntD(double x) {
    double down = std::floor(x);
    return x - down > 0.5 ? down + 1 : down;
}

constexpr int RoundIntI(double x) {
    int whole = TruncInt(x);
    double rest = x - whole;
    return SaturateInt(int64_t{whole} + (rest > 0.5) - (rest <= -0.5));
}

// Whether x is a whole number, up to tol.
constexpr bool EsInt(double x, double tol) {
    double off = RoundIntI(x) - x;
    return (off < 0 ? -off : off) < tol;
}

// The smaller and the larger of two. With a NaN on either side the second one is given.
constexpr int min_i(int a, int b) { return a < b ? a : b; }
constexpr unsigned min_i(unsigned a, unsigned b) { return a < b ? a : b; }
constexpr double min_i(double a, double b) { return a < b ? a : b; }
constexpr float min_i(float a, float b) { return a < b ? a : b; }
constexpr int max_i(int a, int b) { return a > b ? a : b; }
constexpr unsigned max_i(unsigned a, unsigned b) { return a > b ? a : b; }
constexpr double max_i(double a, double b) { return a > b ? a : b; }
constexpr float max_i(float a, float b) { return a > b ? a : b; }
