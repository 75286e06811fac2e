#include "base/threads/TThreadZKV.h"

#include <exception>
#include <system_error>

#include "base/TMonitorProc.h"
#include "base/Vectors.h"

TThreadZKV::~TThreadZKV() { Espera_Fin(); }

bool TThreadZKV::Start() {
    constexpr int maximo_arranque_ms = 100;
    Espera_Fin();
    en_marcha_.ResetEvent();
    try {
        hilo_ = std::thread([this] {
            Prepara_Hilo(nombre_.c_str(), prioridad_ != 3);
            en_marcha_.SetEvent();
            Run();
            Finally();
        });
    } catch (const std::system_error&) {
        return false;
    }
    en_marcha_.WaitForSingleObject(maximo_arranque_ms);
    return true;
}

void TThreadZKV::Espera_Fin() {
    if (hilo_.joinable()) hilo_.join();
}

void TTareaProcesosLentos::Run() {
    Terminado = false;
    Resultado = false;
    try {
        Resultado = Func && Func(Datos, Error, Monitor);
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
    Terminado = true;
}
