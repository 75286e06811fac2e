#pragma once
#include <functional>

#include "base/TMonitorProc.h"
#include "base/threads/TThreadZKV.h"

namespace downloader {

// A long job: true when it succeeded, else with an error text. It ends soon when its monitor is cancelled.
using Job = std::function<bool(DString& error, TMonitorProc& monitor)>;

// Runs one job on a thread of its own. An exception becomes the error text. Deleting it cancels the job and
// waits for its end.
class TTareaInstalacion : public TThreadZKV {
public:
    TTareaInstalacion(Job job, TMonitorProc& monitor)
        : TThreadZKV("TTareaInstalacion"), job_(std::move(job)), monitor_(monitor) {}
    ~TTareaInstalacion() override;

    // To be read once the monitor has `Terminado`.
    bool result = false;
    DString error;

    void Run() override;

private:
    Job job_;
    TMonitorProc& monitor_;
};

}  // namespace downloader
