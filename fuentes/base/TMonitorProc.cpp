#include "base/TMonitorProc.h"

#include <algorithm>

#include "base/Platform.h"

namespace {

// Made before other globals and never destroyed by them: monitors live before main and after it.
__attribute__((init_priority(200))) TCriticalSectionZKV cierre_monitores;

constexpr int tramo_ms = 100;

}  // namespace

TMonitorProcCritSect::TMonitorProcCritSect() { cierre_monitores.Entra(); }

TMonitorProcCritSect::~TMonitorProcCritSect() { cierre_monitores.Sale(); }

void TMonitorProc::Start(int n) {
    Numero = n;
    Posicion = 0;
    Cancelado = false;
}

bool TMonitorProc::Incre(int n) {
    Posicion += n;
    if (const auto avisa = Al_Avanzar.load(std::memory_order_relaxed)) avisa();
    return !HayStop();
}

bool TMonitorProc::HayStop() const {
    for (const TMonitorProc* m = this; m; m = m->Padre)
        if (m->Cancelado) return true;
    return false;
}

void TMonitorProc::Cancelar() {
    TMonitorProcCritSect cierre;
    for (TMonitorProc* m = this; m; m = m->Hijo) {
        m->Cancelado = true;
        if (m->FuncCancel && m->VersionFuncCancel()) m->FuncCancel(m->DatosCancel);
    }
}

void TMonitorProc::Reset() {
    TMonitorProcCritSect cierre;
    Posicion = -1;
    Numero = 10;
    Estado = 0;
    Cancelado = Terminado = false;
    Proceso = Detalle = "";
    Inicio = {};
    Padre = nullptr;
    Hijo = nullptr;
    FuncCancel = nullptr;
    DatosCancel = nullptr;
}

double TMonitorProc::Porcentaje() const {
    TMonitorProcCritSect cierre;
    const int total = Numero;
    if (total <= 0) return 0;
    double hecho = Posicion;
    if (Hijo) hecho = std::max(hecho, 0.) + Hijo->pasos_padre_ * std::min(Hijo->Porcentaje() / 100, 1.);
    return std::max(hecho / total * 100, 0.);
}

bool TMonitorProc::Sleep(int ms, int paso, bool muestra) {
    const int tramo = paso > 0 ? std::min(paso, tramo_ms) : tramo_ms;
    const double fin = GetTickCountAdvD() + ms;
    while (!HayStop()) {
        const double falta = fin - GetTickCountAdvD();
        if (falta <= 0) return true;
        ::Sleep(std::min(tramo, int(falta) + 1));
        if (muestra) Refresca();
    }
    return false;
}

bool TMonitorProc::Sleep(TMonitorProc* m, int ms, int paso, bool muestra) {
    if (m) return m->Sleep(ms, paso, muestra);
    ::Sleep(ms);
    return true;
}

DString TMonitorProc::Texto_Proceso(bool hijos) const {
    TMonitorProcCritSect cierre;
    DString t(Proceso);
    if (Detalle.strlen()) t << "  " << Detalle;
    if (hijos && Hijo) t << " " << Hijo->Texto_Proceso(true);
    return t;
}

TMonitorProcHijo::TMonitorProcHijo(TMonitorProc* padre, int pasos) {
    pasos_padre_ = pasos;
    if (!padre) return;
    TMonitorProcCritSect cierre;
    Padre = padre;
    padre->Hijo = this;
}

TMonitorProcHijo::~TMonitorProcHijo() { Suelta(); }

void TMonitorProcHijo::Suelta() {
    TMonitorProcCritSect cierre;
    TMonitorProc* padre = Padre.exchange(nullptr);
    if (!padre) return;
    if (padre->Hijo == this) padre->Hijo = nullptr;
    padre->Posicion += pasos_padre_;
}
