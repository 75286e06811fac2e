/*
 * Reads an image on a detached thread that shares a Job with its owner, so the Job lasts until
 * both have let go. `ended` is set last: once Ended says true, Take may read the image and the
 * error without a lock.
 */
#include "maps/element/BackgroundReload.h"

#include <thread>

#include "base/TMonitorProc.h"
#include "drawing/imagefiles/TDibIGformat.h"

struct BackgroundReload::Job {
    TMonitorProc monitor;
    std::unique_ptr<TDibIGformat> image;
    DString error;
    std::atomic<bool> ended = false;
};

BackgroundReload::BackgroundReload(const TStringNomFitx& path, const DString& options)
    : job_(std::make_shared<Job>()) {
    std::thread([job = job_, path, options] {
        // An exception that left the thread's function would end the whole program.
        try {
            TMonitorProcHijo monitor(&job->monitor, 1);
            auto image = std::make_unique<TDibIGformat>();
            if (image->Lee(path, job->error, &monitor, options)) job->image = std::move(image);
        } catch (...) {
            job->error = DString("Error reading ") << path;
        }
        job->ended = true;
    }).detach();
}

BackgroundReload::~BackgroundReload() { job_->monitor.Cancelar(); }

bool BackgroundReload::Ended() const { return job_->ended; }

std::unique_ptr<TDibIGformat> BackgroundReload::Take(DString& error) {
    error = job_->error;
    return std::move(job_->image);
}
