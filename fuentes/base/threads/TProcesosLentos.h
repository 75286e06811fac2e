#pragma once
#include <functional>
#include <memory>

#include "base/DString.h"
#include "base/TMonitorProc.h"
#include "base/threads/TThreadZKV.h"

// Slow jobs: the main thread shows a wait window while a worker does the job.
//
// On another thread than the main one, or in a program without a wait window, the job simply runs where it
// was called. The window, the message box and the cursor come from the rooms above, which hang them in here
// at start-up.

class TCallbackVarno;

// Runs the job and answers its result; `error` becomes the job's error text. `text` says what is being
// done, `title` is the window's.
bool Ejecuta_Proceso_Lento(SlowProcessFunction f, void* data, DString& error, const char* text,
                           const char* title, bool inThread = true);
bool Procesos_Lentos_On();  // a job is running

// Job data that the runner deletes when the job has ended.
struct DeletableObject {
    virtual ~DeletableObject() = default;
};

// The same with all its options.
//
// A job that no longer responds is left alone with its thread, if it has its data as `Borrar`, on the heap.
// Any other is waited for, as it uses what is the caller's.
class TProcesosLentos {
public:
    SlowProcessFunction Func = nullptr;
    void* Datos = nullptr;
    DString Error, Texto, Titulo;
    bool InThread = true, Window = true;
    bool ShowNow = false;    // the window comes at once, not after a short wait
    bool ShowError = false;  // a failed job's error text is shown in a message box
    int WaitMs = 0;          // the short wait; 0: the usual one
    TMonitorProc* ParentMonitor = nullptr;
    DeletableObject* Borrar = nullptr;

    bool Ejecuta();
    // The wait window for work that the caller does itself. It comes when that has taken a second.
    void StartWindow(TMonitorProc* m);
    void EndWindow(TMonitorProc* m = nullptr);

    static inline std::function<DString()> CancelledText;  // the error text of a cancelled job
};

enum EModoProcesosLentos { MPL_Show, MPL_Open, MPL_Refresh, MPL_End, MPL_ThreadEnded };

// win shows the job's window until the job ends (MPL_Show; false: it didn't wait), and is told from the
// worker's thread that it has ended (MPL_ThreadEnded). It sets notResponding to give the job up. Either
// function may be null.
void SetCallbackProcesosLentos(bool (*win)(void*, TMonitorProc&, const char* text, const char* title,
                                           bool& notResponding, EModoProcesosLentos, bool kLongText),
                               int (*msg)(void*, const char* text, const char* title, int flags, int,
                                          TCallbackVarno*),
                               void* data);

// A job in the background, with nobody waiting. When it has ended, EndFunction is called on the main thread
// with the CallbackData of that moment; it may delete this object. Deleting it earlier cancels the job, waits
// for its end, and calls nobody.
class TProcesosLentosCB : public TTareaProcesosLentos {
public:
    TProcesosLentosCB(SlowProcessFunction f, void* data);
    ~TProcesosLentosCB() override;
    void Finally() override;

    // Monitor is its own one, unless the caller gives another before Start.
    void* CallbackData = nullptr;
    void (*EndFunction)(void* cb, void* endData, bool ok) = nullptr;  // ok is always true: the job has ended
    void* EndData = nullptr;

    // Has a call made on the main thread. Without it EndFunction is called on the job's own thread, and must
    // not delete this object.
    static inline std::function<void(std::function<void()>)> Publish;

private:
    TMonitorProc monitor_;
    std::shared_ptr<TProcesosLentosCB*> alive_;  // null once this object is gone
};

// The busy cursor for as long as it lives. Only the main thread shows it, and only the outermost one.
class TRelojTierra {
public:
    explicit TRelojTierra(bool show = true);
    ~TRelojTierra();
    TRelojTierra(const TRelojTierra&) = delete;
    TRelojTierra& operator=(const TRelojTierra&) = delete;

    static inline std::function<void(bool)> BusyCursor;  // the toolkit's

private:
    bool active_;
};
