/*
 * Runs the job on its thread and turns whatever it throws into a false result with a text.
 */
#include "install/TTareaInstalacion.h"

namespace downloader {

TTareaInstalacion::~TTareaInstalacion() {
    monitor_.Cancelar();
    WaitForEnd();
}

void TTareaInstalacion::Run() {
    const auto failed = [this](const char* reason) {
        result = false;
        error = DString("Exception TTPL::Execute ") << reason;
    };
    try {
        result = job_(error, monitor_);
    } catch (const DString& reason) {
        failed(reason);
    } catch (const char* reason) {
        failed(reason);
    } catch (const std::exception& reason) {
        failed(reason.what());
    } catch (...) {
        result = false;
        error = "Undefined error in TTPL::Execute";
    }
    // Comes last, after any exception too: whoever sees it may read `result` and `error` at once.
    monitor_.Terminado = true;
}

}  // namespace downloader
