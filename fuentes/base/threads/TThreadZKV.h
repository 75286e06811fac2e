#pragma once
#include <atomic>
#include <string>
#include <thread>

#include "base/DString.h"
#include "base/threads/TCriticalSectionZKV.h"

class TMonitorProc;

// A thread that runs Run, then Finally.
//
// It ends when Run returns: who wants it to end sooner sets Parar, and Run looks at it. Each derived
// destructor must set Parar and call WaitForEnd first, as its own members go before this class waits.
// The object may be started again.
class TThreadZKV {
public:
    TThreadZKV(const char* name, bool = false) : name_(name) {}
    TThreadZKV(const TThreadZKV&) = delete;
    TThreadZKV& operator=(const TThreadZKV&) = delete;
    virtual ~TThreadZKV();
    virtual void Run() = 0;
    virtual void Finally() {}

    // The thread is under way when this returns. False when it cannot be made. A run that hasn't ended is
    // waited for.
    bool Start();
    void SetPriority(int p) { priority_ = p; }  // before Start: 3 is normal, all others lower
    static bool InMainThreadNow();

    std::atomic<bool> Parar = false;

protected:
    void WaitForEnd();

private:
    static void PrepareThread(const char* name, bool slow);  // names this thread, lowers its priority

    std::string name_;
    int priority_ = 3;
    std::thread thread_;
    TEventZKV running_;
};

// A job: true when it succeeded, else with an error text. It reads from its monitor whether to stop.
typedef bool (*SlowProcessFunction)(void* data, DString& error, TMonitorProc* m);

// Runs one job on a thread of its own. An exception becomes the error text.
class TTareaProcesosLentos : public TThreadZKV {
public:
    TTareaProcesosLentos(bool = false) : TThreadZKV("TTareaProcesosLentos") {}
    ~TTareaProcesosLentos() override { WaitForEnd(); }

    SlowProcessFunction Func = nullptr;
    void* Datos = nullptr;
    TMonitorProc* Monitor = nullptr;

    // To be read once Terminado is set.
    DString Error;
    bool Result = false;
    std::atomic<bool> Terminado = false;

    void Run() override;
};
