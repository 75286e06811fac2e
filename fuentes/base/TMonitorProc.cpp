/*
 * Counts the steps of a long job and carries a cancel to it. Cancelar marks the monitor and the
 * chain of children below, while HayStop looks up through the parents, so that a child made after
 * the cancel stops too. A child is worth a fixed number of its parent's steps: they show as a
 * share while it runs and are added when it lets go. The lock must let its holder enter again,
 * since Porcentaje, Texto_Proceso and Reset take it once more inside themselves.
 */
#include "base/TMonitorProc.h"

#include <algorithm>

#include "base/Platform.h"

namespace {

// Made before other globals and never destroyed by them: monitors live before main and after it.
__attribute__((init_priority(200))) TCriticalSectionZKV monitorsLock;

constexpr int kStretchMs = 100;

}  // namespace

TMonitorProcCritSect::TMonitorProcCritSect() { monitorsLock.Entra(); }

TMonitorProcCritSect::~TMonitorProcCritSect() { monitorsLock.Sale(); }

void TMonitorProc::Start(int n) {
    Numero = n;
    Position = 0;
    Cancelado = false;
}

bool TMonitorProc::Incre(int n) {
    Position += n;
    if (const auto tell = OnProgress.load(std::memory_order_relaxed)) tell();
    return !HayStop();
}

bool TMonitorProc::HayStop() const {
    for (const TMonitorProc* m = this; m; m = m->Parent)
        if (m->Cancelado) return true;
    return false;
}

void TMonitorProc::Cancelar() {
    TMonitorProcCritSect guard;
    for (TMonitorProc* m = this; m; m = m->Child) {
        m->Cancelado = true;
        if (m->FuncCancel && m->VersionFuncCancel()) m->FuncCancel(m->CancelData);
    }
}

void TMonitorProc::Reset() {
    TMonitorProcCritSect guard;
    Position = -1;
    Numero = 10;
    Estado = 0;
    Cancelado = Terminado = false;
    Process = Detail = "";
    Began = {};
    Parent = nullptr;
    Child = nullptr;
    FuncCancel = nullptr;
    CancelData = nullptr;
}

double TMonitorProc::Porcentaje() const {
    TMonitorProcCritSect guard;
    const int total = Numero;
    if (total <= 0) return 0;
    double done = Position;
    // A parent at 4 of 10 with a half done child worth 2 steps counts 4 + 2 * 0.5 = 5, which gives
    // 50. A Position still at -1 counts as 0 here.
    if (Child) done = std::max(done, 0.) + Child->parentSteps_ * std::min(Child->Porcentaje() / 100, 1.);
    return std::max(done / total * 100, 0.);
}

bool TMonitorProc::Sleep(int ms, int step, bool show) {
    const int stretch = step > 0 ? std::min(step, kStretchMs) : kStretchMs;
    const double end = GetTickCountAdvD() + ms;
    while (!HayStop()) {
        // The wait below is rounded up by 1 ms, so that the last slice is not 0 and the loop does
        // not spin.
        const double missing = end - GetTickCountAdvD();
        if (missing <= 0) return true;
        ::Sleep(std::min(stretch, int(missing) + 1));
        if (show) RefreshMonitor();
    }
    return false;
}

bool TMonitorProc::Sleep(TMonitorProc* m, int ms, int step, bool show) {
    if (m) return m->Sleep(ms, step, show);
    ::Sleep(ms);
    return true;
}

DString TMonitorProc::Texto_Proceso(bool children) const {
    TMonitorProcCritSect guard;
    DString t(Process);
    if (Detail.strlen()) t << (t.strlen() ? "  " : "") << Detail;
    if (children && Child) t << " " << Child->Texto_Proceso(true);
    return t;
}

TMonitorProcHijo::TMonitorProcHijo(TMonitorProc* parent, int steps) {
    parentSteps_ = steps;
    if (!parent) return;
    TMonitorProcCritSect guard;
    Parent = parent;
    parent->Child = this;
}

TMonitorProcHijo::~TMonitorProcHijo() { LetGo(); }

void TMonitorProcHijo::LetGo() {
    TMonitorProcCritSect guard;
    // The exchange makes a second call, as from the destructor after LetGo, add nothing.
    TMonitorProc* parent = Parent.exchange(nullptr);
    if (!parent) return;
    // A newer child may have taken the place already, and must stay.
    if (parent->Child == this) parent->Child = nullptr;
    parent->Position += parentSteps_;
}
