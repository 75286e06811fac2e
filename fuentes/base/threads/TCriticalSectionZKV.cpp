#include "base/threads/TCriticalSectionZKV.h"

#include <chrono>

void TEventZKV::SetEvent() {
    // Notified under the lock: a waiter may destroy the event as soon as it wakes.
    std::lock_guard guard(mutex_);
    active_ = true;
    change_.notify_one();
}

void TEventZKV::ResetEvent() {
    std::lock_guard guard(mutex_);
    active_ = false;
}

bool TEventZKV::WaitForSingleObject(int ms) {
    std::unique_lock guard(mutex_);
    const auto arrived = [this] { return active_; };
    if (ms < 0)
        change_.wait(guard, arrived);
    else if (!change_.wait_for(guard, std::chrono::milliseconds(ms), arrived))
        return false;
    active_ = false;
    return true;
}
