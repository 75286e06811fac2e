#pragma once
#include "support/WithWindows.h"

// Moves the mouse, whose button is held, along these points and lets go of it at the last one, as soon as the
// program has followed it there. Until then it trembles: a busy toolkit drops moves.
inline void DragMouse(const std::vector<wxPoint>& way, const std::function<bool()>& arrived,
                      size_t step = 0) {
    constexpr size_t kTrembles = 3, kPatience = 50;
    constexpr int kRestMs = 500;  // the toolkit drops nothing before the target's answer has come back
    const size_t beyond = step - std::min(step, way.size() - 1);
    if (beyond >= kTrembles && beyond % 2 && (arrived() || step > kPatience))
        return WithWindows::Later([] { wxUIActionSimulator().MouseUp(); }, kRestMs);
    // By another process: wxUIActionSimulator runs the events of the drag within its own move, and some
    // versions then repeat that move.
    const wxPoint to = way[step - beyond] + wxPoint(beyond % 2, 0);
    EXPECT_EQ(std::system(("xdotool mousemove " + std::to_string(to.x) + " " + std::to_string(to.y)).c_str()),
              0);
    WithWindows::Later([=] { DragMouse(way, arrived, step + 1); }, 60);
}
