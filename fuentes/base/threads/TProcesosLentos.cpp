/*
 * Runs a job on a worker thread while the main thread stays in a window callback, or in the
 * caller's thread when no window or thread is to be had. Ejecuta moves the job into a Work,
 * WaitForWork waits for its end event or for the window to give it up, and the result is then
 * copied back or the Work handed to abandonedJobs. Work done in the caller's own thread takes
 * another path: StartWindow arms a progress hook that opens and refreshes the window until
 * EndWindow. The callbacks are read without a lock, also by workers, so they must be set before
 * the first job.
 */
#include "base/threads/TProcesosLentos.h"

#include <cstdio>
#include <cstring>
#include <memory>
#include <vector>

#include "base/Platform.h"
#include "base/TRegistra.h"
#include "base/threads/MainThread.h"

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#include <sanitizer/common_interface_defs.h>
#endif

namespace {

struct {
    bool (*window)(void*, TMonitorProc&, const char*, const char*, bool&, EModoProcesosLentos,
                   bool) = nullptr;
    int (*message)(void*, const char*, const char*, int, int, TCallbackVarno*) = nullptr;
    void* data = nullptr;
} callbacks;

std::atomic<int> runningProcesses = 0;
bool clockShown = false;

constexpr int kStepsInParent = 1000;
constexpr int kWaitMs = 100;  // before the window comes
constexpr int kLongText = 150;
constexpr int kErrorIcon = 16;

// Without a callback the answer is false and notResponding keeps its value, so callers set it
// first. A text of 150 bytes still counts as short, one of 151 as long.
bool CallWindow(TMonitorProc& m, const char* text, const char* title, bool& notResponding,
                EModoProcesosLentos mode) {
    return callbacks.window && callbacks.window(callbacks.data, m, text, title, notResponding, mode,
                                                std::strlen(text) > kLongText);
}

// A job with all that its worker uses, so that it can be left behind.
class Work : public TTareaProcesosLentos {
public:
    // Takes over Borrar; Ejecuta clears its own pointer right after, so that a second run cannot
    // delete the data twice.
    Work(const TProcesosLentos& p) : monitor(p.ParentMonitor, kStepsInParent), toDelete(p.Borrar) {
        Func = p.Func;
        Datos = p.Datos;
        Monitor = &monitor;
    }
    // The thread uses the monitor, the data and the event, so it is joined before these members
    // are destroyed.
    ~Work() override { WaitForEnd(); }

    // Runs on the worker, and only when there is one: a job run in place gets no MPL_ThreadEnded.
    // The window can hear it without having been shown, when the job ended within the short wait.
    void Finally() override {
        end.SetEvent();
        if (abandoned) return;
        TMonitorProc nobody;
        bool notResponding = false;
        CallWindow(nobody, "", "", notResponding, MPL_ThreadEnded);
    }

    TMonitorProcHijo monitor;
    std::unique_ptr<DeletableObject> toDelete;
    TEventZKV end;
    std::atomic<bool> abandoned = false;
};

// Jobs that no longer responded. They go when they have ended after all; one that never does is not waited
// for at the program's end.
struct AbandonedJobs {
    std::vector<std::unique_ptr<Work>> jobs;
    void Clean() {
        // Erasing a job joins its thread. Terminado is set as the last step of Run, so the join
        // has only Finally left to wait for.
        std::erase_if(jobs, [](const auto& t) { return t->Terminado.load(); });
    }
    ~AbandonedJobs() {
        Clean();
        // Deleting these would join threads that may not end, so the objects are left in memory
        // for their threads to use.
        for (auto& t : jobs) t.release();
    }
} abandonedJobs;  // main thread only

// Runs the job on its thread behind the wait window. False when it had to be left behind.
bool WaitForWork(Work& work, const TProcesosLentos& p) {
    if (!p.ShowNow) {
        TRelojTierra clock;
        // A job that ends within this time shows no window, only the busy cursor.
        if (work.end.WaitForSingleObject(p.WaitMs > 0 ? p.WaitMs : kWaitMs)) return true;
    }
    bool notResponding;
    // Giving up is accepted only if the job owns its data; otherwise the window is called again
    // until the job ends or the user goes on waiting.
    do {
        notResponding = false;
        CallWindow(work.monitor, p.Texto.c_str(), p.Titulo.c_str(), notResponding, MPL_Show);
    } while (notResponding && !work.toDelete && !work.Terminado);  // it still uses what is the caller's
    // The window may return early. Terminado decides, and the event just cuts short each wait of
    // 100 ms.
    if (!notResponding)
        while (!work.Terminado) work.end.WaitForSingleObject(100);
    // A job that ended while it was being given up still counts as finished, and its result is
    // used.
    return !notResponding || work.Terminado;
}

}  // namespace

bool Procesos_Lentos_On() { return runningProcesses > 0; }

void SetCallbackProcesosLentos(bool (*win)(void*, TMonitorProc&, const char*, const char*, bool&,
                                           EModoProcesosLentos, bool),
                               int (*msg)(void*, const char*, const char*, int, int, TCallbackVarno*),
                               void* data) {
    callbacks = {win, msg, data};
}

bool Ejecuta_Proceso_Lento(SlowProcessFunction f, void* data, DString& error, const char* text,
                           const char* title, bool inThread) {
    TProcesosLentos p;
    p.Func = f;
    p.Datos = data;
    p.Texto = text;
    p.Titulo = title;
    p.InThread = inThread;
    const bool ok = p.Ejecuta();
    // Replaced after a success too, so an older text in `error` does not survive.
    error = p.Error;
    return ok;
}

bool TProcesosLentos::Ejecuta() {
    runningProcesses++;
    auto work = std::make_unique<Work>(*this);
    Borrar = nullptr;

    bool finished = true;
    // Start comes last, so no thread is made unless all else allows the window. If it fails, the
    // job runs here.
    if (InThread && Window && callbacks.window && TThreadZKV::InMainThreadNow() && work->Start())
        finished = WaitForWork(*work, *this);
    else
        work->Run();
    runningProcesses--;

    bool ok = false;
    if (finished) {
        ok = work->Result;
        Error = work->Error;
        // A cancelled job that left its own error text keeps it.
        if (!ok && Error.strlen() == 0 && work->monitor.HayStop())
            Error = CancelledText ? CancelledText() : DString("Cancelled");
    } else {
        Error = "The thread does not respond";
        RegistraComun(Error, true);
        // Set before the cancel: a job that obeys at once must already find it in Finally, or it
        // would report its end to the window.
        work->abandoned = true;
        work->monitor.Cancelado = true;
        work->monitor.LetGo();
        abandonedJobs.Clean();
        abandonedJobs.jobs.push_back(std::move(work));
    }
    // Joins the thread and deletes the job's data before the message box opens. After a move into
    // abandonedJobs the pointer is null and nothing happens.
    work.reset();
    if (!ok && ShowError && Error.strlen() && callbacks.message)
        callbacks.message(callbacks.data, Error, Titulo, kErrorIcon, 0, nullptr);
    return ok;
}

// Work that a thread does itself moves its window on as it advances, once a second. What takes less has none.
static thread_local double refreshed = -1;  // when; below 0: it has no window, or is refreshing it
static thread_local std::function<void()> openWindow;

// On a thread that has not called StartWindow `refreshed` is -1, so this returns at once. Armed at
// 5000, a call at 5999 does nothing and one at 6000 opens the window.
static void RefreshAnyWindow() {
    if (refreshed < 0 || GetTickCountAdvD() - refreshed < 1000) return;
    // Progress reported while the window is being opened or refreshed would otherwise come in here
    // again.
    refreshed = -1;
    // The exchange empties openWindow, so the window is opened once and later calls only refresh
    // it.
    if (const auto open = std::exchange(openWindow, nullptr)) open();
    TMonitorProc nobody;
    bool notResponding = false;
    CallWindow(nobody, "", "", notResponding, MPL_Refresh);
    // Stays off if EndWindow was called during the refresh.
    if (TMonitorProc::OnProgress.load()) refreshed = GetTickCountAdvD();
}

// This object and the monitor must live until EndWindow, which has to be called on the same
// thread, as the state it clears is thread_local.
void TProcesosLentos::StartWindow(TMonitorProc* m) {
    if (!m) return;  // there is nothing to show
    openWindow = [this, m] {
        bool notResponding = false;
        CallWindow(*m, Texto.c_str(), Titulo.c_str(), notResponding, MPL_Open);
    };
    refreshed = GetTickCountAdvD();
    TMonitorProc::OnProgress = RefreshAnyWindow;
}

void TProcesosLentos::EndWindow(TMonitorProc* m) {
    TMonitorProc::OnProgress = nullptr;
    refreshed = -1;
    openWindow = nullptr;
    TMonitorProc nobody;
    bool notResponding = false;
    // Sent even if the work was too short for the window to open.
    CallWindow(m ? *m : nobody, Texto.c_str(), Titulo.c_str(), notResponding, MPL_End);
}

TProcesosLentosCB::TProcesosLentosCB(SlowProcessFunction f, void* data)
    : alive_(std::make_shared<TProcesosLentosCB*>(this)) {
    Func = f;
    Datos = data;
    Monitor = &monitor_;
}

// Emptying the shared pointer first makes an end call that is already published do nothing. Then
// the job is cancelled and joined while monitor_ still exists.
TProcesosLentosCB::~TProcesosLentosCB() {
    *alive_ = nullptr;
    if (Monitor && !Terminado) Monitor->Cancelar();
    WaitForEnd();
}

void RunOnMainThread(std::function<void()> call) {
    if (TProcesosLentosCB::Publish && !TThreadZKV::InMainThreadNow())
        TProcesosLentosCB::Publish(std::move(call));
    else
        call();
}

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
void MainThreadOnly() {
    // Asked once per thread, as the answer cannot change during its life.
    static thread_local const bool isMain = TThreadZKV::InMainThreadNow();
    if (isMain || HoldsMainThread) return;
    std::fputs("This belongs to the main thread, and another one does it:\n", stderr);
    __sanitizer_print_stack_trace();
    std::abort();
}
#endif

void TProcesosLentosCB::Finally() {
    if (!EndFunction) return;
    // Holds the shared pointer and not `this`, as the object may be deleted before the main thread
    // gets to the call. CallbackData and EndData are read only then.
    const auto ended = [living = alive_] {
        if (TProcesosLentosCB* p = *living) p->EndFunction(p->CallbackData, p->EndData, true);
    };
    if (Publish)
        Publish(ended);
    else
        ended();
}

TRelojTierra::TRelojTierra(bool show) : active_(show && !clockShown && TThreadZKV::InMainThreadNow()) {
    if (!active_) return;
    clockShown = true;
    if (BusyCursor) BusyCursor(true);
}

TRelojTierra::~TRelojTierra() {
    // An inner clock was made inactive, so its end leaves the outer one's cursor alone.
    if (!active_) return;
    clockShown = false;
    if (BusyCursor) BusyCursor(false);
}
