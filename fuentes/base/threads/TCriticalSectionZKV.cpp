#include "base/threads/TCriticalSectionZKV.h"

#include <chrono>

void TEventZKV::SetEvent() {
    // Notified under the lock: a waiter may destroy the event as soon as it wakes.
    std::lock_guard cierre(mutex_);
    activo_ = true;
    cambio_.notify_one();
}

void TEventZKV::ResetEvent() {
    std::lock_guard cierre(mutex_);
    activo_ = false;
}

bool TEventZKV::WaitForSingleObject(int ms) {
    std::unique_lock cierre(mutex_);
    const auto llegado = [this] { return activo_; };
    if (ms < 0)
        cambio_.wait(cierre, llegado);
    else if (!cambio_.wait_for(cierre, std::chrono::milliseconds(ms), llegado))
        return false;
    activo_ = false;
    return true;
}
