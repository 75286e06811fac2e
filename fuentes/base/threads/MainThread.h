#pragma once
#include <functional>
#include <mutex>

// Now, on the main thread or in a program without windows; else soon.
void RunOnMainThread(std::function<void()> call);

// Above 0 the main thread stands still for this one, which may do what else only that one may.
inline constinit thread_local int HoldsMainThread = 0;

// While a job runs behind the wait window, the main thread holds it but for the moments between two events.
// The job takes it to change what the windows show, such as the name of an element that it has saved.
class ShownDataMutex : std::recursive_mutex {
public:
    void lock() { std::recursive_mutex::lock(), HoldsMainThread++; }
    void unlock() { HoldsMainThread--, std::recursive_mutex::unlock(); }
};
inline ShownDataMutex ShownData;

// To be called at the doors of what belongs to the main thread. Under the checkers (asan, tsan) the program
// stops there when another thread comes; other builds have nothing of it.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
void MainThreadOnly();
#else
inline void MainThreadOnly() {}
#endif
