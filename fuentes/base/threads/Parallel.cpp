#include "base/threads/Parallel.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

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

// Threads that stay, as making some takes as long as a small picture. They live until the process ends, and
// are there for every caller: while all are busy, one more is made.
class Crew {
public:
    static Crew& Get() {
        static Crew* crew = new Crew;                     // never deleted: its threads may outlast all else
        if (crew->process_ != getpid()) crew = new Crew;  // a copy of the process has none of its threads
        return *crew;
    }

    // At most `hands` threads work on the job beside the caller. Who comes too late isn't waited for.
    void Do(Job& job, size_t hands) {
        Call call{job, hands};
        std::unique_lock lock(mutex_);
        calls_.push_back(&call);
        wanted_ += hands;
        while (idle_ < wanted_ && Hire()) {
        }
        lock.unlock();
        wake_.notify_all();
        job.Work();
        lock.lock();
        wanted_ -= call.wanted;
        std::erase(calls_, &call);
        left_.wait(lock, [&] { return call.working == 0; });
    }

private:
    struct Call {
        Job& job;
        size_t wanted, working = 0;
    };
    class Hand : public TThreadZKV {
    public:
        explicit Hand(Crew& crew) : TThreadZKV("Parallel"), crew_(crew) {}
        void Run() override { crew_.Serve(); }

    private:
        Crew& crew_;
    };

    // Counts as idle at once, though it may need a while to come. The mutex is locked.
    bool Hire() {
        hands_.push_back(std::make_unique<Hand>(*this));
        if (hands_.back()->Start()) return ++idle_;
        hands_.pop_back();
        return false;
    }

    void Serve() {
        std::unique_lock lock(mutex_);
        for (;;) {
            wake_.wait(lock, [&] { return wanted_ > 0; });
            Call& call = **std::ranges::find_if(calls_, [](const Call* c) { return c->wanted > 0; });
            call.wanted--, wanted_--, idle_--;
            call.working++;
            lock.unlock();
            call.job.Work();
            lock.lock();
            idle_++;
            if (!--call.working) left_.notify_all();
        }
    }

    const pid_t process_ = getpid();
    std::mutex mutex_;
    std::condition_variable wake_, left_;
    std::vector<Call*> calls_;
    size_t wanted_ = 0, idle_ = 0;
    std::vector<std::unique_ptr<Hand>> hands_;
};

}  // namespace

int WorkerCount() {
    static const int kCount =
        std::max(1, int(std::thread::hardware_concurrency()));  // reads a file each time
    return kCount;
}

bool ParallelFor(size_t count, const std::function<void(size_t)>& piece, TMonitorProc* monitor) {
    if (monitor) {
        monitor->Numero = int(std::min<size_t>(count, INT_MAX));
        monitor->Position = 0;
    }
    Job job{count, piece, monitor};
    const size_t threads = insidePiece ? 1 : std::min<size_t>(count, WorkerCount());
    if (threads > 1)
        Crew::Get().Do(job, threads - 1);
    else
        job.Work();
    if (job.failure) std::rethrow_exception(job.failure);
    return job.finished == count;
}

bool ParallelRuns(size_t count, size_t runLength, const std::function<void(size_t, size_t)>& run,
                  TMonitorProc* monitor) {
    runLength = std::max<size_t>(runLength, 1);
    const auto piece = [&](size_t i) { run(i * runLength, std::min(count, (i + 1) * runLength)); };
    return ParallelFor((count + runLength - 1) / runLength, piece, monitor);
}
