#pragma once
#include <functional>

namespace downloader {

// A class whose handlers leave the next step for a moment later, on the main thread.
//
// The window calls BeatTimer every 100 ms, and each beat runs one call: the first posted of those that are
// due. Any thread may post. What is still pending when the poster goes is dropped.
class TBasePostExecute {
public:
    TBasePostExecute() = default;
    TBasePostExecute(const TBasePostExecute&) = delete;
    TBasePostExecute& operator=(const TBasePostExecute&) = delete;

    static void BeatTimer();

protected:
    ~TBasePostExecute();
    void PostExecuteF(std::function<void()> call, int delayMs = 0);
};

}  // namespace downloader
