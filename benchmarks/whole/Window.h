#pragma once
#include <chrono>
#include <memory>

#include "support/RunningProgram.h"

// What the X server sees of a program's window: only what really came to the screen counts.
class PaintedPictures {
public:
    explicit PaintedPictures(const RunningProgram::Place& window);
    ~PaintedPictures();

    struct Count {
        int pictures = 0;
        double seconds = 0;  // from the first to the last
        double PerSecond() const { return seconds > 0 ? (pictures - 1) / seconds : 0; }
    };
    // Until `quiet` has passed without a picture of most of the window.
    Count CountUntilQuiet(std::chrono::milliseconds quiet);

private:
    struct Screen;
    const std::unique_ptr<Screen> screen_;
    const double least_;  // pixels that make a picture
};
