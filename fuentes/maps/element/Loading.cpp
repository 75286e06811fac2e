/*
 * Runs a map-reading job under an "Opening" text: directly when the caller brings a monitor, else
 * through Ejecuta_Proceso_Lento, which also receives the text and the error.
 */
#include "maps/element/Loading.h"

#include "base/threads/TProcesosLentos.h"
#include "files/translations/TIdiomaDef.h"

bool RunLoading(const TStringNomFitx& file, LoadingJob job, DString& error, bool inBackground,
                TMonitorProc* monitor) {
    DString text;
    text.Dsprintf(PtrIdiomaDef->DudazUZI[82], file.nom_fitx_ext().c_str());  // "Opening %s"
    if (monitor) {
        monitor->Process = text;
        return job(error, monitor);
    }
    // Captures nothing; the job travels as the data pointer.
    const auto run = [](void* data, DString& jobError, TMonitorProc* jobMonitor) {
        return (*static_cast<LoadingJob*>(data))(jobError, jobMonitor);
    };
    // its name
    return Ejecuta_Proceso_Lento(run, &job, error, text, PtrIdiomaDef->ProgramName(), inBackground);
}
