#include "install/TDatosProcLentosD.h"

namespace downloader {

TDatosProcLentosD::TDatosProcLentosD(Job job, TMonitorProc* parent) {
    constexpr int kStepsOfParent = 1000;
    monitor = parent ? std::make_unique<TMonitorProcHijo>(parent, kStepsOfParent)
                     : std::make_unique<TMonitorProc>();
    task = std::make_unique<TTareaInstalacion>(std::move(job), *monitor);
    task->Start();
}

}  // namespace downloader
