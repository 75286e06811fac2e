/*
 * Holds four assignments of commands to joystick axes and buttons, and turns raw device positions
 * and button bits into a `TDataJoystick`. `Init` copies the settings into the members at the first
 * use, `Graba` writes them back, and `ReInit` drops the copies. The conversions use the members as
 * they stand and don't call `Init` themselves.
 */
#include "settings/TConfigJoystick.h"

#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

TConfigJoystick ConfigJoystickSiml3D(0), ConfigJoystickPlay3D(1), ConfigJoystickView3D(2),
    ConfigJoystickView2D(3);

DString TConfigJoystick::Section() const {
    DString t("Joystick");
    // Number 0 gives "Joystick", 1 gives "Joystick1".
    return section_ > 0 ? t << section_ : t;
}

// Calls f(key, command) for all axes and buttons.
template <class F>
void TConfigJoystick::ForEachSetting(F f) {
    // Keys count from 1 and the arrays from 0: `Axes[0]` is "Axis1", `PressedButtons[3]` is
    // "Button4".
    for (size_t i = 0; i < Axes.size(); ++i) f(("Axis" + std::to_string(i + 1)).c_str(), Axes[i]);
    for (size_t i = 0; i < PressedButtons.size(); ++i)
        f(("Button" + std::to_string(i + 1)).c_str(), PressedButtons[i]);
}

void TConfigJoystick::Init() {
    if (read_) return;
    const DString sec = Section();
    DString value;
    ForEachSetting([&](const char* key, int& command) {
        Config->GetValorStr(sec, key, value);
        // An empty text keeps the default instead of turning it into 0, which is a command too.
        if (value.strlen()) command = value.atoi();
    });
    Config->GetValorStr(sec, "Activated", value);
    if (value.strlen()) enabled_ = value.atoi() != 0;
    read_ = true;
}

// The new object also has `read_` false, which makes the next `Init` read the section again.
void TConfigJoystick::ReInit() { *this = TConfigJoystick(section_); }

void TConfigJoystick::Graba() {
    const DString sec = Section();
    ForEachSetting([&](const char* key, int command) {
        Config->SetValorStr(sec, key, std::to_string(command).c_str());
    });
    Config->SetValorStr(sec, "Activated", enabled_ ? "1" : "0");
}

void TConfigJoystick::GetListaComandas(VectorS<DString>& texts) {
    const auto& t = PtrIdiomaDef->Section3D;
    texts.Vacia();
    // "None", "Turn", "Accelerate", "Brake", "Tilt"
    for (const char* text : {PtrIdiomaDef->DudazUZI[163], t[2], t[42], t[43], t[3]}) texts.Anyade(text);
}

void TConfigJoystick::GetListaComandasBots(VectorS<DString>& texts) {
    const auto& t = PtrIdiomaDef->Section3D;
    texts.Vacia();
    for (const char* text :
         // "None", "New waypoint", "Centre the view", "Change the view", "Brake", "Lower", "Higher"
         {PtrIdiomaDef->DudazUZI[163], PtrIdiomaDef->Balizas[4], t[44], t[45], t[43], t[46], t[47]})
        texts.Anyade(text);
}

int TConfigJoystick::Busca(TComandasJoystick command) const {
    const auto i = std::ranges::find(Axes, command);
    return i == Axes.end() ? -1 : static_cast<int>(i - Axes.begin());
}

double TConfigJoystick::Get(TComandasJoystick command, const double* positions, int n) const {
    const int axis = Busca(command);
    // The device may have fewer axes than the six that can be assigned.
    return axis >= 0 && axis < n ? positions[axis] : 0;
}

void TConfigJoystick::TransfData(const double* positions, int n, double scale, TDataJoystick& data) const {
    // Must stay in the order of `TDataJoystick::Axes`, as the index is shared.
    static constexpr TComandasJoystick kCommands[] = {CJ_MoveX, CJ_MoveY, CJ_Turn,
                                                      CJ_Tilt,  CJ_Zoom,  CJ_MoveHeight};
    for (size_t i = 0; i < data.Axes.size(); ++i) data.Axes[i] = Get(kCommands[i], positions, n) * scale;
}

void TConfigJoystick::TransfDataB(int now, int before, int numButtons, TDataJoystick& data) const {
    data.ResetBots();
    for (int i = 0; i < std::min<int>(numButtons, PressedButtons.size()); ++i) {
        const int command = PressedButtons[i];
        // The number comes from the settings and is used as an index below, so it must be from 0
        // to 6.
        if (command < 0 || command >= TDataJoystick::kNumButtonCommands) continue;
        // With `now` 5 and `before` 1, button 0 stays down and button 2 has just been pressed. By
        // default that sets `Held` for 5 and 6, but `Pressed` only for 6.
        const bool isDown = now >> i & 1, wasDown = before >> i & 1;
        // Two buttons may share a command, so each adds to the flags and none clears what another
        // has set.
        data.Held[command] |= isDown;
        data.Pressed[command] |= isDown && !wasDown;
        data.Released[command] |= !isDown && wasDown;
    }
}
