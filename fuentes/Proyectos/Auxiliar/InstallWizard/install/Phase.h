#pragma once
#include "base/TMonitorProc.h"

namespace downloader {

// One step of a job, which fills the progress bar from its start. The job's monitor may be null, and keeps
// its cancel.
class Phase : public TMonitorProcHijo {
public:
    Phase(TMonitorProc* job, const DString& text) : TMonitorProcHijo(Begun(job, text), 1) {}

private:
    static TMonitorProc* Begun(TMonitorProc* job, const DString& text) {
        if (!job) return nullptr;
        job->Position = 0;
        job->Numero = 1;
        job->Process = text;
        return job;
    }
};

}  // namespace downloader
