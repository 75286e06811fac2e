/*
 * Runs one job at a time on a thread that starts with the first Begin. Begin leaves the job under
 * the lock and wakes Run, which takes it out, runs it unlocked and stores its error text. The same
 * condition variable then tells those who wait in StopJob that the worker is idle.
 */
#include "routing/search/RoutingWorker.h"

#include "base/TRegistra.h"

void RoutingWorker::Begin(Job job) {
    monitor.Reset();
    monitor.Start(1);
    {
        const std::lock_guard lock(lock_);
        job_ = std::move(job);
        error_ = "";
        busy_ = started_ || (started_ = Start());
    }
    changed_.notify_all();
}

void RoutingWorker::Run() {
    std::unique_lock lock(lock_);
    // The job decides after the wait, so one that is still pending when Parar is set runs before
    // the thread ends.
    while (changed_.wait(lock, [&] { return job_ || Parar; }), job_) {
        Job job = std::exchange(job_, nullptr);
        lock.unlock();
        DString error;
        try {
            TMonitorProcHijo own(&monitor, 1);
            error = job(own);
        } catch (const std::exception& failure) {
            RegistraComun(DString("Undef Exception ") << name_ << "::Run\n");
            error = failure.what();
        }
        // What the job captured is released before busy_ turns false.
        job = nullptr;
        lock.lock();
        error_ = error;
        busy_ = false;
        changed_.notify_all();
    }
}

void RoutingWorker::StopJob() {
    constexpr std::chrono::seconds kPatience(10);
    if (!busy_) return;
    monitor.Cancelar();
    std::unique_lock lock(lock_);
    const auto idle = [&] { return !busy_; };
    if (!changed_.wait_for(lock, kPatience, idle))
        RegistraComun(DString("Fatal: Blocked in ") << name_ << "::Cancel\r\n");
    // The timeout is only logged; returning earlier would leave the job running.
    changed_.wait(lock, idle);
}

void RoutingWorker::Finish() {
    StopJob();
    {
        const std::lock_guard lock(lock_);
        Parar = true;
    }
    changed_.notify_all();
    WaitForEnd();
}

void RoutingWorker::GetStringState(DString& text) const {
    const std::lock_guard lock(lock_);
    if (!started_) text << " NoIniciado ";
    if (Parar) text << " Acabar ";
    if (busy_) text << " Calculando ";
    if (HasResult()) text << " rutalista ";
    if (error_.strlen()) text << "Err:" << error_;
}
