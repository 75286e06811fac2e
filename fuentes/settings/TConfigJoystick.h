#pragma once
#include <array>

#include "base/DString.h"
#include "base/Vectors.h"

// What the axes and buttons of a joystick do, one assignment for each situation, each in a section of the
// settings ("Joystick", "Joystick1" ...).

enum TComandasJoystick {
    // Of axes
    CJ_None = 0,
    CJ_Turn = 1,
    CJ_Accelerate = 2,
    CJ_Brake = 3,
    CJ_Tilt = 4,
    CJ_LeftBrake = 5,
    CJ_RightBrake = 6,
    CJ_MoveX = 7,
    CJ_MoveY = 8,
    CJ_Zoom = 9,
    CJ_MoveHeight = 10,
    // Of buttons
    CJB_Waypoint = 1,
    CJB_Centre = 2,
    CJB_View = 3,
    CJB_Brake = 4,
    CJB_Lower = 5,  // while it is held
    CJB_Raise = 6,
};

// The state of a joystick in terms of commands.
struct TDataJoystick {
    static constexpr int kNumButtonCommands = 7;
    using PressedButtons = std::array<bool, kNumButtonCommands>;  // by button command

    // Sideways, up and down, turn, tilt, zoom, altitude
    std::array<double, 6> Axes{};
    PressedButtons Held{};                 // held down
    PressedButtons Pressed{}, Released{};  // since the last time

    void ResetBots() { Held = Pressed = Released = {}; }
};

class TConfigJoystick {
public:
    std::array<int, 6> Axes{CJ_Turn, CJ_Tilt, CJ_Accelerate};
    std::array<int, 4> PressedButtons{CJB_Lower, CJB_View, CJB_Raise};

    explicit TConfigJoystick(int section) : section_(section) {}

    void Init();    // reads it from the settings, once
    void ReInit();  // back to the default, and read again at the next use
    void Graba();
    bool Activado() { return Init(), enabled_; }
    void Activa(bool on) { enabled_ = on; }  // to be stored with Graba()

    static void GetListaComandas(VectorS<DString>& texts);      // what the user may give an axis, by number
    static void GetListaComandasBots(VectorS<DString>& texts);  // and a button

    bool ComandaActivada(TComandasJoystick command) const { return Busca(command) >= 0; }
    int Busca(TComandasJoystick command) const;  // the first axis (0 to 5) that has the command, -1
    // that axis's position, or 0
    double Get(TComandasJoystick command, const double* positions, int n) const;

    void TransfData(const double* positions, int n, double scale, TDataJoystick& data) const;
    // One bit a button: now, and the last time.
    void TransfDataB(int now, int before, int numButtons, TDataJoystick& data) const;

private:
    DString Section() const;
    template <class F>
    void ForEachSetting(F f);

    int section_;
    bool read_ = false;
    bool enabled_ = true;
};

extern TConfigJoystick ConfigJoystickSiml3D, ConfigJoystickPlay3D, ConfigJoystickView3D, ConfigJoystickView2D;
