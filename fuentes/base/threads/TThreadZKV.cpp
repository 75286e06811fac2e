/*
 * Starts, joins and restarts one thread per object, and runs a job in it with its exceptions
 * turned into error text.
 */
#include "base/threads/TThreadZKV.h"

#include <exception>
#include <system_error>

#include "base/TMonitorProc.h"
#include "base/Vectors.h"

TThreadZKV::~TThreadZKV() { WaitForEnd(); }

bool TThreadZKV::Start() {
    constexpr int kMaxStartMs = 100;
    WaitForEnd();
    // A start that timed out can leave its signal behind, which would end the next wait too early.
    running_.ResetEvent();
    try {
        thread_ = std::thread([this] {
            PrepareThread(name_.c_str(), priority_ != 3);
            running_.SetEvent();
            Run();
            Finally();
        });
    } catch (const std::system_error&) {
        return false;
    }
    // After 100 ms without a signal the answer is still true, as the thread exists.
    running_.WaitForSingleObject(kMaxStartMs);
    return true;
}

void TThreadZKV::WaitForEnd() {
    if (thread_.joinable()) thread_.join();
}

void TTareaProcesosLentos::Run() {
    Terminado = false;
    Result = false;
    try {
        Result = Func && Func(Datos, Error, Monitor);
    } catch (const TXErrorVectoresDG& e) {
        Error = "Error vectores_dg ";
        Error << e.codigo;
    } catch (const std::exception& e) {
        Error = e.what();
    } catch (const DString& e) {
        Error = e;
    } catch (const char* e) {
        Error = e;
    } catch (...) {
        Error = "Unexpected error";
    }
    if (Monitor) Monitor->Terminado = true;
    // Comes last: whoever sees it set may read Error and Result.
    Terminado = true;
}
