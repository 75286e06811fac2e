/*
 * Builds the clock, the pauses and the raw memory blocks on the standard library.
 */
#include "base/Platform.h"

#include <bit>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <thread>

double GetTickCountAdvD() {
    using Clock = std::chrono::steady_clock;
    static const Clock::time_point kStart = Clock::now();
    return std::chrono::duration<double, std::milli>(Clock::now() - kStart).count();
}

// Going through 64 bits makes the count wrap, where a double too large for unsigned has no defined
// result: 4294967301 ms gives 5.
unsigned GetTickCount() { return unsigned(static_cast<unsigned long long>(GetTickCountAdvD())); }

unsigned GetTickCountAdv() { return GetTickCount(); }

void Sleep(int ms) {
    if (ms > 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(ms));
    else
        std::this_thread::yield();
}

void DZeroMemory(void* p, int n) {
    if (n > 0) std::memset(p, 0, std::size_t(n));
}

int IsPow2(int n) { return n >= 2 && std::has_single_bit(unsigned(n)) ? std::countr_zero(unsigned(n)) : 0; }

// Asks for at least one byte, so null can only mean that there is no memory.
void* Memory::New(std::size_t n) { return std::malloc(n ? n : 1); }

void* Memory::NewZeros(std::size_t n) { return std::calloc(n ? n : 1, 1); }

void Memory::Free(void* p) { std::free(p); }

void* Memory::Realocate(void* p, std::size_t n) {
    // The old block is gone even when New then answers null.
    Free(p);
    return New(n);
}
