#include "base/threads/Parallel.h"

#include <algorithm>
#include <atomic>
#include <deque>
#include <exception>
#include <mutex>
#include <thread>

#include "base/TMonitorProc.h"
#include "base/threads/TThreadZKV.h"

namespace {

thread_local bool insidePiece = false;

struct Job {
    size_t count;
    const std::function<void(size_t)>& piece;
    TMonitorProc* monitor;
    std::atomic<size_t> next = 0, finished = 0;
    std::once_flag firstFailure = {};
    std::exception_ptr failure = {};

    void Work() {
        const bool outer = std::exchange(insidePiece, true);
        try {
            for (size_t i; !TMonitorProc::HayStop(monitor) && (i = next++) < count; finished++) {
                piece(i);
                TMonitorProc::Incre(monitor);
            }
        } catch (...) {
            next = count;
            std::call_once(firstFailure, [&] { failure = std::current_exception(); });
        }
        insidePiece = outer;
    }
};

class Worker : public TThreadZKV {
public:
    explicit Worker(Job& job) : TThreadZKV("Parallel"), job_(job) {}
    ~Worker() override { WaitForEnd(); }
    void Run() override { job_.Work(); }

private:
    Job& job_;
};

}  // namespace

int WorkerCount() { return std::max(1, int(std::thread::hardware_concurrency())); }

bool ParallelFor(size_t count, const std::function<void(size_t)>& piece, TMonitorProc* monitor) {
    if (monitor) {
        monitor->Numero = int(std::min<size_t>(count, INT_MAX));
        monitor->Posicion = 0;
    }
    Job job{count, piece, monitor};
    {
        std::deque<Worker> workers;
        const size_t threads = insidePiece ? 1 : std::min<size_t>(count, WorkerCount());
        for (size_t i = 1; i < threads; i++) workers.emplace_back(job).Start();
        job.Work();
    }
    if (job.failure) std::rethrow_exception(job.failure);
    return job.finished == count;
}

bool ParallelRuns(size_t count, size_t runLength, const std::function<void(size_t, size_t)>& run,
                  TMonitorProc* monitor) {
    runLength = std::max<size_t>(runLength, 1);
    const auto piece = [&](size_t i) { run(i * runLength, std::min(count, (i + 1) * runLength)); };
    return ParallelFor((count + runLength - 1) / runLength, piece, monitor);
}
