/*
 * Counts the holders of a cached cell, so that its cache can tell when nobody uses it; a blocker
 * adds one when it takes a cell and takes that back once.
 */
#include "maps/raster/TBlockedCell.h"

#include "base/Platform.h"
#include "files/Warning_VarnoGPS.h"

namespace {
constexpr int kWarningNotBlocked = 1210, kWarningBlockedTwice = 1211;
}

TBlockedCell::TBlockedCell() : tick_blocked(GetTickCount()) {}

void TBlockerCelda::Block(TBlockedCell* cell) {
    if (celda) Warning_VarnoGPS(kWarningBlockedTwice, "TBlockerCelda::Block => celda != NULL", 1);
    celda = cell;
    if (!cell) return;
    cell->tick_blocked.store(GetTickCount(), std::memory_order_relaxed);
    cell->blocked_use++;
}

void TBlockerCelda::UnBlock() {
    if (!celda) return;
    if (celda->InUse())
        celda->blocked_use--;
    else
        Warning_VarnoGPS(kWarningNotBlocked, "~TBlockerCelda() => celda->blocked_use<0", 1);
    celda = nullptr;
}
