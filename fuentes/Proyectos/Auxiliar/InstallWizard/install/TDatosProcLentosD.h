#pragma once
#include <memory>

#include "install/TTareaInstalacion.h"

namespace downloader {

// A running job and its progress, which go together.
struct TDatosProcLentosD {
    // With a parent, the job covers 1000 of its steps.
    explicit TDatosProcLentosD(Job job, TMonitorProc* parent = nullptr);

    std::unique_ptr<TMonitorProc> monitor;
    std::unique_ptr<TTareaInstalacion> task;  // goes first
};

}  // namespace downloader
