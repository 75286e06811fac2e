/*
 * Serves the option rows of the joystick: the commands they offer, the value they show, what a
 * change does, and whether they are visible and editable. The situation picks one of four settings
 * objects and the row number picks an axis or button in it, so reading and changing reach the same
 * stored command. Visibility and editability also ask the device itself, anew at each call.
 * JoystickRows puts the list, read and change functions in the table of special rows, while
 * TCampoConfigRaro calls the other two directly.
 */
#include "view/options/Joystick.h"

#include "base/System.h"
#include "base/TRegistroUsuario.h"
#include "elements/fields/TValCampo.h"
#include "geo/math/Rounding.h"
#include "settings/TConfigJoystick.h"
#include "view/options/SpecialRows.h"

// The order of the array is the meaning of `which`, so it must follow the numbers of `aux`. Init
// runs at each call, before anyone sees the settings.
static TConfigJoystick* Set(int which) {
    static TConfigJoystick* const all[] = {&ConfigJoystickSiml3D, &ConfigJoystickPlay3D,
                                           &ConfigJoystickView3D, &ConfigJoystickView2D};
    if (which < 0 || which > 3) return nullptr;
    all[which]->Init();
    return all[which];
}

// The command of an axis or button; null for the other rows.
static int* CommandOf(TConfigJoystick& j, int number) {
    // Rows count from the first of their group: row 82 is Axes[2] and row 87 is PressedButtons[1].
    if (number >= ROW_FirstAxis && number <= ROW_LastAxis) return &j.Axes[size_t(number - ROW_FirstAxis)];
    if (number >= ROW_FirstButton && number <= ROW_LastButton)
        return &j.PressedButtons[size_t(number - ROW_FirstButton)];
    return nullptr;
}

static bool IsPresent(int& axes, int& buttons) {
    TJoystickVarno j;
    double x, y, z, r, u, v;
    unsigned pressedButtons, sombrero;
    // Only the success of the reading matters; the positions are dropped. The counts are copied
    // even after a failure, so callers must look at the result first.
    const bool has = j.Init() && j.GetStateEx(x, y, z, r, u, v, pressedButtons, sombrero);
    axes = j.NumAxes;
    buttons = j.NumButtons;
    return has;
}

bool Get_Lista_Campo_Raro_Joystick(int number, VectorP<TValCampo>& values) {
    VectorS<DString> texts;
    if (number >= ROW_FirstAxis && number <= ROW_LastAxis) {
        TConfigJoystick::GetListaComandas(texts);
        if (EsModoProto())
            for (const char* t : {"Left  paraglider break", "Right paraglider break", "Joy_Pan_horiz_screen",
                                  "Joy_Pan_updown_screen", "Joy_Zoom_inout_screen", "Joy_Pan_altitide"})
                texts.Anyade(DString(t));
    } else if (number >= ROW_FirstButton && number <= ROW_LastButton) {
        TConfigJoystick::GetListaComandasBots(texts);
    } else {
        return false;
    }
    // The position in the list is the number that the settings store, which is why the prototype
    // commands come last: the others keep their numbers in either mode.
    for (int i = 0; i < texts.Numero(); i++) values.Anyade(new TValCampo(i, texts[i], nullptr));
    return true;
}

bool Retorna_Val_Campo_Global0_Raro_Joystick(int number, TValCampo& val, int which) {
    val.texto = "";
    TConfigJoystick* j = Set(which);
    if (!j || number < ROW_FirstAxis || number > ROW_NoJoystick) return false;
    if (number == ROW_JoystickOn) val.valor = j->Activado();
    if (const int* command = CommandOf(*j, number)) {
        val.valor = *command;
        VectorP<TValCampo> values(10, 10);
        Get_Lista_Campo_Raro_Joystick(number, values);
        // A stored command outside the list, such as a prototype one in normal mode, keeps its
        // number but shows no text.
        if (values.Existe(*command)) val.texto = values[*command].texto;
    }
    return true;
}

bool Modifica_Campo_Global_Raro_Joystick(int number, const TValCampo& val, int which) {
    TConfigJoystick* j = Set(which);
    if (!j) return false;
    if (int* command = CommandOf(*j, number)) *command = TruncInt(val.valor);
    if (number == ROW_JoystickOn) {
        j->Activa(val.valor != 0);
        j->Graba();
    }
    return false;
}

bool Campo_Global_Editable_Raro_Joystick(int number, int which) {
    TConfigJoystick* j = Set(which);
    int axes, buttons;
    // Row 90 stays editable while the joystick is off, or it could not be turned on again. The
    // device is asked last, only if the settings allow the change.
    return j && number != ROW_NoJoystick && (number == ROW_JoystickOn || j->Activado()) &&
           IsPresent(axes, buttons);
}

bool EsVisible_Raro_Joystick(int number, int which) {
    if (!Set(which)) return false;
    int axes, buttons;
    const bool has = IsPresent(axes, buttons);
    if (number == ROW_NoJoystick) return !has;
    // A row needs more axes than its distance from the first: row 85 needs at least six. Axis rows
    // before ROW_FirstExtraAxis need just a joystick.
    if (number >= ROW_FirstExtraAxis && number <= ROW_LastAxis) return has && axes > number - ROW_FirstAxis;
    if (number >= ROW_FirstButton && number <= ROW_LastButton)
        return has && buttons > number - ROW_FirstButton;
    return has;
}

void JoystickRows(OptionRows& rows) {
    for (int n = ROW_FirstAxis; n <= ROW_NoJoystick; n++)
        rows[n] = {
            [](TCampoConfigRaro& f, auto& values) { return Get_Lista_Campo_Raro_Joystick(f.numero, values); },
            [](TCampoConfigRaro& f, TValCampo& val, bool) {
                return Retorna_Val_Campo_Global0_Raro_Joystick(f.numero, val, f.aux);
            },
            [](TCampoConfigRaro& f, TValCampo& val, DString&) {
                // The answer is false even after a change, so it is ignored and the change
                // reported as done.
                Modifica_Campo_Global_Raro_Joystick(f.numero, val, f.aux);
                return true;
            },
            nullptr};
}
