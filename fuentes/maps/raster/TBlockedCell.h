#pragma once
#include <atomic>

// Keeps a cached cell of a raster or vector map alive while somebody uses it.
//
// A cache hands a cell out held by the caller's TBlockerCelda, which it sets under its own lock, and never
// frees a cell that is in use. Any thread may give a cell back.
class TBlockedCell {
public:
    TBlockedCell();
    bool InUse() const { return blocked_use.load(std::memory_order_acquire) > 0; }

    std::atomic<int> blocked_use = 0;
    std::atomic<unsigned> tick_blocked;  // when it was last taken, or made
};

// Holds at most one cell, until the end of its scope.
class TBlockerCelda {
public:
    TBlockerCelda() = default;
    explicit TBlockerCelda(TBlockedCell* cell) { Block(cell); }
    ~TBlockerCelda() { UnBlock(); }
    TBlockerCelda(const TBlockerCelda&) = delete;
    TBlockerCelda& operator=(const TBlockerCelda&) = delete;

    void Block(TBlockedCell* cell);  // it must hold none; null: it goes on holding none
    void UnBlock();

    TBlockedCell* celda = nullptr;
};
