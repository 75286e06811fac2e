/*
 * Runs a script on its own thread while the main thread stays in Run, serving its requests and,
 * after a while, showing a progress window. The script asks by setting the shared state to Asking;
 * Serve then either runs a call or stands still for as long as the script holds the main thread.
 * The state goes from Running through Asking and Served back to Running, and finally to Ended. It
 * changes under the lock, and each change wakes the waiting side.
 */
#include "view/script/ScriptThread.h"

#include <thread>

#include "base/threads/MainThread.h"
#include "base/threads/TProcesosLentos.h"
#include "files/translations/TIdiomaDef.h"

using namespace std::chrono_literals;

namespace {
constexpr auto kLongestHold = 25ms, kWindowAfter = 400ms, kProgressEach = 20ms, kNextRequest = 2ms;
}

void ScriptThread::Shared::Set(State next) {
    const std::lock_guard guard(lock);
    state = next;
    changed.notify_all();
}

// The next request mostly comes at once. It is served before the windows are painted, but not for long.
void ScriptThread::Shared::Serve() {
    const Clock::time_point enough = Clock::now() + kLongestHold;
    std::unique_lock guard(lock);
    while (state == State::Asking) {
        state = State::Served;
        if (call) {
            // The lock is dropped during the call, which may be long, so that ShowProgress can
            // still take it every 20 ms.
            guard.unlock();
            (*call)();
            guard.lock();
            state = State::Running;
        }
        changed.notify_all();
        // After a request without a call, the main thread is parked here until Release sets
        // Running.
        changed.wait(guard, [this] { return state != State::Served; });
        if (Clock::now() > enough) return;
        changed.wait_for(guard, kNextRequest, [this] { return state != State::Running; });
    }
}

void ScriptThread::Run(const std::function<void()>& work, TMonitorProc& monitor) {
    monitor_ = &monitor;
    const std::jthread thread([&] {
        work();
        // The work may end while still holding the main thread; this takes the hold out of
        // HoldsMainThread before Ended lets Run return and join.
        Release();
        shared_->Set(State::Ended);
    });
    bool windowDue = bool(TProcesosLentosCB::Publish);
    const Clock::time_point window = Clock::now() + kWindowAfter;
    while (true) {
        {
            std::unique_lock guard(shared_->lock);
            shared_->changed.wait_for(guard, kProgressEach,
                                      [this] { return shared_->state != State::Running; });
            if (shared_->state == State::Ended) return;
        }
        if (windowDue && Clock::now() > window) {
            windowDue = false;
            TProcesosLentos waiting;
            waiting.Func = ShowProgress;
            waiting.Datos = this;
            waiting.Texto = PtrIdiomaDef->DudazUZI[22610];  // "Running the script"
            waiting.Titulo = PtrIdiomaDef->ProgramName();
            waiting.ShowNow = true;
            waiting.Ejecuta();
        }
        shared_->Serve();
    }
}

bool ScriptThread::ShowProgress(void* thread, DString&, TMonitorProc* window) {
    constexpr int kSteps = 10000;
    // there is no wait window, and the script needs this thread
    if (TThreadZKV::InMainThreadNow()) return true;
    const auto shared = static_cast<ScriptThread*>(thread)->shared_;
    TMonitorProc& script = *static_cast<ScriptThread*>(thread)->monitor_;
    window->Start(kSteps);  // from now on it can be cancelled
    std::unique_lock guard(shared->lock);
    while (!shared->changed.wait_for(guard, kProgressEach, [&] { return shared->state == State::Ended; })) {
        if (window->HayStop()) script.Cancelar();
        if (script.Position >= 0)
            window->Position = std::min(int(script.Porcentaje() * kSteps / 100), kSteps);
        window->Process = script.Texto_Proceso(true);
    }
    return true;
}

void ScriptThread::Ask(const std::function<void()>* call, State until) {
    turn_++;
    // Written without the lock, but before Set takes it, so Serve sees the new call once it finds
    // Asking.
    shared_->call = call;
    shared_->Set(State::Asking);
    // The lambda shares ownership of the state, so it can run late, even after the script has
    // ended; it then finds no request and returns.
    if (TProcesosLentosCB::Publish) TProcesosLentosCB::Publish([shared = shared_] { shared->Serve(); });
    std::unique_lock guard(shared_->lock);
    shared_->changed.wait(guard, [&] { return shared_->state == until; });
}

void ScriptThread::Hold() {
    if (held_ || TThreadZKV::InMainThreadNow()) return;
    Ask(nullptr, State::Served);
    held_ = true;
    HoldsMainThread++;
    heldSince_ = Clock::now();
}

void ScriptThread::Release() {
    if (!std::exchange(held_, false)) return;
    HoldsMainThread--;
    shared_->Set(State::Running);
}

void ScriptThread::ReleaseIfDue() {
    if (!held_ || Clock::now() - heldSince_ < kLongestHold) return;
    Release();
    std::this_thread::sleep_for(2ms);  // else the window's events would wait behind the next request
}

void ScriptThread::OnMainThread(const std::function<void()>& call) {
    if (TThreadZKV::InMainThreadNow()) return call();
    Release();
    std::exception_ptr failure;
    // Lives on this stack, which is enough because Ask returns only after the call has run. An
    // exception is kept and thrown again on the script's thread, not in the main thread's loop.
    const std::function<void()> guarded = [&] {
        try {
            call();
        } catch (...) {
            failure = std::current_exception();
        }
    };
    Ask(&guarded, State::Running);
    if (failure) std::rethrow_exception(failure);
}
