#pragma once
#include <cstddef>
#include <functional>

class TMonitorProc;

// Work spread over all cores. The calls return when all is done; the caller's thread works too.
//
// Pieces are handed out in ascending order and end in any. The monitor may be null; it is started with the
// pieces as its steps, without taking back a cancel. False: cancelled, and some pieces were never begun. The
// first exception stops the work and is thrown again in the caller. A call from within a piece runs in that
// piece's thread. Its threads stay for the next call, and so does what is `thread_local` in them; it pays
// from a fifth of a millisecond of work on.

int WorkerCount();  // the cores that this process may use

bool ParallelFor(size_t count, const std::function<void(size_t index)>& piece,
                 TMonitorProc* monitor = nullptr);

// The same for many small items: pieces are runs of at most `runLength` of them; `end` is excluded.
bool ParallelRuns(size_t count, size_t runLength, const std::function<void(size_t begin, size_t end)>& run,
                  TMonitorProc* monitor = nullptr);
