#pragma once
#include <atomic>

#include "base/DString.h"
#include "base/TTemps.h"
#include "base/threads/TCriticalSectionZKV.h"

// How far a long operation is, what it is doing, and whether the user wants it to stop.
//
// The operation calls Start and Incre, the wait window reads. A job that hands a part of its work on gives
// it a TMonitorProcHijo, which covers so many of its own steps. Monitors are optional everywhere: where one
// may be null, call the static forms, `TMonitorProc::Incre(monitor)`.
//
// Counters and flags may be read and written from any thread. Texts and links between monitors are changed
// under one lock for all monitors: hold a TMonitorProcCritSect while reading them, and neither paint nor
// touch files meanwhile.

struct TMonitorProcCritSect {
    TMonitorProcCritSect();
    ~TMonitorProcCritSect();
    TMonitorProcCritSect(const TMonitorProcCritSect&) = delete;
    TMonitorProcCritSect& operator=(const TMonitorProcCritSect&) = delete;
};

// A text that is set and appended to under that lock.
class DStringMPcs : public DString {
public:
    DStringMPcs() = default;
    DStringMPcs(const char* t) : DString(t) {}
    DStringMPcs(const DStringMPcs&) = delete;
    DStringMPcs& operator=(const DStringMPcs& t) { return *this = static_cast<const DString&>(t); }
    template <class T>
    DStringMPcs& operator=(const T& t) {
        TMonitorProcCritSect guard;
        DString::operator=(t);
        return *this;
    }
    template <class T>
    DStringMPcs& operator<<(const T& t) {
        TMonitorProcCritSect guard;
        DString::operator<<(t);
        return *this;
    }
};

class TMonitorProc {
public:
    std::atomic<int> Position = -1, Numero = 10;  // steps done and in all; -1 of 10 until the job starts
    std::atomic<int> Estado = 0;                  // free for the job
    std::atomic<bool> Cancelado = false;          // stop as soon as you can
    std::atomic<bool> Terminado = false;          // the job has ended
    DStringMPcs Process, Detail;                  // what it does: the stage, and the step within it
    TTempsUTC Began;                              // set by who shows the time left
    std::atomic<TMonitorProc*> Parent = nullptr;
    TMonitorProc* Child = nullptr;  // the part that runs now
    // Called by Cancelar under the lock: it may set flags and events, nothing else.
    void (*FuncCancel)(void*) = nullptr;
    void* CancelData = nullptr;
    int Version = 0xABCD;

    TMonitorProc() = default;
    TMonitorProc(const TMonitorProc&) = delete;
    TMonitorProc& operator=(const TMonitorProc&) = delete;

    void Start(int n);          // a new phase of n steps; it also takes back a cancel
    bool Incre(int n = 1);      // false when this monitor or one above it is cancelled
    bool HayStop() const;       // this monitor or one above it is cancelled
    void Cancelar();            // this one and those below
    void Reset();               // as new
    double Porcentaje() const;  // the running child's share included; 0 without steps, may pass 100
    // Waits, in slices of at most 100 ms (or `step`), and ends early on a cancel: then false.
    bool Sleep(int ms, int step = -1, bool show = false);  // show: calls Refresca at each slice
    DString Texto_Proceso(bool children) const;  // "stage  step"; children: and those of the children
    bool VersionFuncCancel() const { return Version == 0xABCD; }  // it has a cancel callback
    static inline std::atomic<void (*)()> OnProgress = nullptr;   // called at each Incre of any monitor
    virtual void RefreshMonitor() {}                              // shows it, for monitors that are a window
    virtual ~TMonitorProc() = default;

    static void Start(TMonitorProc* m, int n) {
        if (m) m->Start(n);
    }
    // False too without a monitor: `if (m && !m->Incre())` tells a cancel.
    static bool Incre(TMonitorProc* m, int n = 1) { return m && m->Incre(n); }
    static bool HayStop(const TMonitorProc* m) { return m && m->HayStop(); }
    static bool Sleep(TMonitorProc* m, int ms, int step = -1, bool show = false);

protected:
    int parentSteps_ = 0;  // what the whole of this monitor is worth in the one above
};

// Covers `steps` steps of another monitor, and adds them to it at its end. The parent may be null and must
// outlive it.
class TMonitorProcHijo : public TMonitorProc {
public:
    TMonitorProcHijo(TMonitorProc* parent, int steps);
    ~TMonitorProcHijo() override;
    void LetGo();  // leaves the parent, which gets the steps
};
