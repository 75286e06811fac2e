#pragma once
#include <functional>

// Now, on the main thread or in a program without windows; else soon.
void RunOnMainThread(std::function<void()> call);
