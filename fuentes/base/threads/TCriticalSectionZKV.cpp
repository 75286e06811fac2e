#include "base/threads/TCriticalSectionZKV.h"

#include <chrono>

void TEventZKV::SetEvent() {
    // Notified under the lock: a waiter may destroy the event as soon as it wakes.
    std::lock_guard cierre(mutex_);
    active_ = true;
    change_.notify_one();
}

void TEventZKV::ResetEvent() {
    std::lock_guard cierre(mutex_);
    active_ = false;
}

bool TEventZKV::WaitForSingleObject(int ms) {
    std::unique_lock cierre(mutex_);
    const auto llegado = [this] { return active_; };
    if (ms < 0)
        change_.wait(cierre, llegado);
    else if (!change_.wait_for(cierre, std::chrono::milliseconds(ms), llegado))
        return false;
    active_ = false;
    return true;
}
