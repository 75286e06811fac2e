/*
 * Exercises the small system layer: clocks, raw memory, a lock that its owner may enter again, and
 * an event that wakes a waiter. The thread tests use short sleeps to give the other side time to
 * act.
 */
#include "base/Platform.h"

#include <gtest/gtest.h>

#include <thread>

#include "base/threads/TCriticalSectionZKV.h"

namespace {

TEST(Platform, CountsMilliseconds) {
    const double before = GetTickCountAdvD();
    const unsigned whole = GetTickCount();
    Sleep(20);
    EXPECT_GE(GetTickCountAdvD() - before, 20);
    EXPECT_LT(GetTickCountAdvD() - before, 5000);
    // Whole milliseconds lose their fraction, so a sleep of 20 may count as 19.
    EXPECT_GE(GetTickCountAdv() - whole, 19u);
}

// The result is the exponent, and 0 also stands for no power of two; 1 therefore looks the same as
// 3.
TEST(Platform, FindsPowersOfTwo) {
    const int cases[][2] = {{-8, 0}, {0, 0}, {1, 0}, {2, 1}, {3, 0}, {256, 8}, {257, 0}, {1 << 30, 30}};
    for (const auto& [n, exponent] : cases) EXPECT_EQ(IsPow2(n), exponent) << n;
}

TEST(Platform, GivesRawMemory) {
    void* p = Memory::Realocate(Memory::New(10), 1000);
    ASSERT_TRUE(p);
    DZeroMemory(p, 1000);
    // A null pointer must be ignored before the size is looked at.
    DZeroMemory(nullptr, -1);
    EXPECT_EQ(static_cast<char*>(p)[999], 0);
    Memory::Free(p);
    Memory::Free(nullptr);
}

TEST(TCriticalSectionZKV, IsHeldUntilTheLastLeaves) {
    TCriticalSectionZKV section;
    bool entered = false;
    // Declared outside the block because it can be joined only after fuera has let go; joining
    // inside would wait for ever.
    std::thread otro;
    {
        TCriticalSectionZKVEntra fuera(section);
        TCriticalSectionZKVEntra dentro(&section, false);
        EXPECT_TRUE(dentro.Entra());
        dentro.Sale();
        // The second Sale must do nothing. If it released once more, it would give away the hold
        // of fuera and let the other thread in.
        dentro.Sale();
        otro = std::thread([&] {
            TCriticalSectionZKVEntra e(section);
            entered = true;
        });
        Sleep(20);
        EXPECT_FALSE(entered);
    }
    otro.join();
    EXPECT_TRUE(entered);
    EXPECT_FALSE(TCriticalSectionZKVEntra(nullptr).Entra());
}

TEST(TEventZKV, WakesOneWaiterAndIsUsedUp) {
    TEventZKV evento;
    EXPECT_FALSE(evento.WaitForSingleObject(0));
    evento.SetEvent();
    // Signals don't add up: two of them wake one wait, and the next wait runs out of time.
    evento.SetEvent();
    EXPECT_TRUE(evento.WaitForSingleObject(-1));
    EXPECT_FALSE(evento.WaitForSingleObject(5));
    evento.SetEvent();
    evento.ResetEvent();
    EXPECT_FALSE(evento.WaitForSingleObject(0));

    std::thread otro([&] {
        Sleep(10);
        evento.SetEvent();
    });
    EXPECT_TRUE(evento.WaitForSingleObject(10000));
    otro.join();
}

}  // namespace
