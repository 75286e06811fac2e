#pragma once
#include <functional>
#include <mutex>

// Now, on the main thread or in a program without windows; else soon.
void RunOnMainThread(std::function<void()> call);

// While a job runs behind the wait window, the main thread holds it but for the moments between two events.
// The job takes it to change what the windows show, such as the name of an element that it has saved.
inline std::recursive_mutex ShownData;
