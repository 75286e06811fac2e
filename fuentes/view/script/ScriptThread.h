#pragma once
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>

class DString;
class TMonitorProc;

// The thread of one running script, and how it gets at the data that belong to the main thread.
//
// For small steps the script holds the main thread, which stands still meanwhile, for a few milliseconds at a
// time. What needs windows is handed to the main thread.
class ScriptThread {
public:
    // From the main thread: runs the work on a new thread and waits for it. When it takes long,
    // the wait window shows the monitor, and may cancel it.
    void Run(const std::function<void()>& work, TMonitorProc& monitor);

    // From the work. On the main thread itself, they do nothing but call.
    void Hold();
    void Release();
    void ReleaseIfDue();
    void OnMainThread(const std::function<void()>& call);  // waits; what it throws is thrown here
    int Turn() const { return turn_; }  // changes whenever the main thread may have changed something

private:
    using Clock = std::chrono::steady_clock;
    enum class State { Running, Asking, Served, Ended };
    struct Shared {  // outlives this, for posted calls
        std::mutex lock;
        std::condition_variable changed;
        State state = State::Running;
        const std::function<void()>* call = nullptr;  // null: the main thread is to be held

        void Set(State next);
        void Serve();
    };

    void Ask(const std::function<void()>* call, State until);
    static bool ShowProgress(void* thread, DString&, TMonitorProc* window);

    std::shared_ptr<Shared> shared_ = std::make_shared<Shared>();
    TMonitorProc* monitor_ = nullptr;
    bool held_ = false;
    Clock::time_point heldSince_;
    int turn_ = 0;
};
