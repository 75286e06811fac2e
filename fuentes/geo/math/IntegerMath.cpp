#include "geo/math/IntegerMath.h"

#include <bit>
#include <cmath>

int Exp2(int n) {
    if (n <= 0) return n == 0 ? -1 : 0;
    return std::bit_width(static_cast<unsigned>(n)) - 1;
}

int64_t Isqrt64(int64_t n) {
    if (n <= 0) return 0;
    // The root of a double may be one off either way for large n.
    auto root = static_cast<int64_t>(std::sqrt(static_cast<double>(n)));
    if (root > 3037000499) root = 3037000499;  // the root of the largest n
    if (root * root > n) return root - 1;
    return root < 3037000499 && (root + 1) * (root + 1) <= n ? root + 1 : root;
}

int64_t IsqrtR64(int64_t n) {
    int64_t root = Isqrt64(n);
    return n - root * root > root ? root + 1 : root;
}

int Isqrt(int n) { return static_cast<int>(Isqrt64(n)); }
int IsqrtR(int n) { return static_cast<int>(n < 1 << 29 ? IsqrtR64(n) : Isqrt64(n)); }

int log2(long long n) { return n > 0 ? std::bit_width(static_cast<unsigned long long>(n)) - 1 : 0; }
int log2(int n) { return log2(static_cast<long long>(n)); }
