#pragma once
#include <cstdint>

#include "base/Platform.h"  // IsPow2

// Powers of two, logarithms and square roots in whole numbers.

int Exp2(int n);  // the highest set bit: 1024 gives 10; -1 for 0, and 0 below

// Square roots: Isqrt rounds down, IsqrtR to the nearest (from 2^29 on also down).
int Isqrt(int n);
int IsqrtR(int n);
int64_t Isqrt64(int64_t n);
int64_t IsqrtR64(int64_t n);

// Rounded down, for n >= 1.
int log2(int n);
int log2(long long n);
