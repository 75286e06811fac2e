#pragma once
#include <cstddef>

// Clock ticks, pauses and raw memory, the same on every system.

// Milliseconds since the first call in this run, never going back.
// The whole numbers begin again at 0 after 2^32.
unsigned GetTickCount();
unsigned GetTickCountAdv();
double GetTickCountAdvD();  // with fraction

void Sleep(int ms);  // 0 yields the processor
inline void DebugBreak() {}

void DZeroMemory(void* p, int n);  // nothing unless n > 0
int IsPow2(int n);                 // e when n is 2^e and at least 2, else 0

// Raw blocks. New, NewZeros and Realocate answer null when there is no memory.
struct Memory {
    static void* New(std::size_t n);
    static void* NewZeros(std::size_t n);
    static void Free(void* p);                       // null allowed
    static void* Realocate(void* p, std::size_t n);  // frees p first: the contents are lost
};
