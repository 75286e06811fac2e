#pragma once
#include <functional>
#include <optional>

#include "base/TMonitorProc.h"
#include "base/threads/TThreadZKV.h"

// A thread that does one job at a time for the main thread. A job that fails ends only itself.
//
// A derived destructor calls Finish first.
class RoutingWorker : private TThreadZKV {
public:
    bool Busy() const { return busy_; }  // a job waits or runs
    double Porcentaje() const { return monitor.Porcentaje(); }
    void GetStringState(DString& text) const;  // appends

    TMonitorProc monitor;  // for who shows it; jobs work with a child of it, so that no cancel is lost

protected:
    using Job = std::function<DString(TMonitorProc&)>;  // answers its error text

    explicit RoutingWorker(const char* name) : TThreadZKV(name), name_(name) {}

    void Begin(Job job);  // when it isn't busy
    void StopJob();       // cancels it, and waits
    void Finish();
    virtual bool HasResult() const { return false; }

private:
    void Run() override;

    const char* name_;
    mutable std::mutex lock_;
    std::condition_variable changed_;
    Job job_;
    DString error_;
    bool started_ = false;
    std::atomic<bool> busy_ = false;
};
