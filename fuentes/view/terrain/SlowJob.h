#pragma once
#include "base/threads/TProcesosLentos.h"
#include "files/translations/TIdiomaDef.h"
#include "view/Messages.h"

// Runs `job(error, monitor)` behind the wait window, and tells the user the reason when it fails with one.
template <class Job>
bool RunSlowJob(const char* doing, const Job& job) {
    const auto run = [](void* data, DString& error, TMonitorProc* monitor) -> bool {
        return (*static_cast<const Job*>(data))(error, monitor);
    };
    DString error;
    if (Ejecuta_Proceso_Lento(run, const_cast<Job*>(&job), error, doing, PtrIdiomaDef->ProgramName()))
        return true;
    if (error.strlen()) ShowMessage(error, MB_Error);
    return false;
}
