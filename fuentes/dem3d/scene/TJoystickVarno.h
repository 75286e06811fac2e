#pragma once
#include <array>

// A joystick, as the simulator reads it. This platform has none: this class itself never answers.
class TJoystickVarno {
public:
    struct State {
        std::array<double, 6> axes{};             // from -1 to 1
        unsigned buttons = 0, buttonsBefore = 0;  // a bit for each, now and at the last reading
    };

    virtual ~TJoystickVarno() = default;
    virtual void Init() {}
    virtual bool GetStateEx(State& /*state*/) { return false; }
};
