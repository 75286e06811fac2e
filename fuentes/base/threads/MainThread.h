#pragma once
#include <functional>
#include <mutex>

// Now, on the main thread or in a program without windows; else soon.
void RunOnMainThread(std::function<void()> call);

// The main thread holds it while a window paints. Another thread takes it for the moment in which it changes
// what the windows show, such as the name of an element that it has saved.
inline std::recursive_mutex PaintingLock;
