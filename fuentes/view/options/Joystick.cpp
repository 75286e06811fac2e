#include "view/options/Joystick.h"

#include "base/System.h"
#include "base/TRegistroUsuario.h"
#include "elements/fields/TValCampo.h"
#include "geo/math/Rounding.h"
#include "settings/TConfigJoystick.h"
#include "view/options/SpecialRows.h"

static TConfigJoystick* Set(int aux) {
    static TConfigJoystick* const all[] = {&ConfigJoystickSiml3D, &ConfigJoystickPlay3D,
                                           &ConfigJoystickView3D, &ConfigJoystickView2D};
    if (aux < 0 || aux > 3) return nullptr;
    all[aux]->Init();
    return all[aux];
}

// The command of an axis or button; null for the other rows.
static int* Comanda(TConfigJoystick& j, int numero) {
    if (numero >= ROW_FirstAxis && numero <= ROW_LastAxis) return &j.Axes[size_t(numero - ROW_FirstAxis)];
    if (numero >= ROW_FirstButton && numero <= ROW_LastButton)
        return &j.PressedButtons[size_t(numero - ROW_FirstButton)];
    return nullptr;
}

static bool IsPresent(int& axes, int& buttons) {
    TJoystickVarno j;
    double x, y, z, r, u, v;
    unsigned pressedButtons, sombrero;
    const bool has = j.Init() && j.GetStateEx(x, y, z, r, u, v, pressedButtons, sombrero);
    axes = j.NumAxes;
    buttons = j.NumButtons;
    return has;
}

bool Get_Lista_Campo_Raro_Joystick(int numero, VectorP<TValCampo>& lista) {
    VectorS<DString> texts;
    if (numero >= ROW_FirstAxis && numero <= ROW_LastAxis) {
        TConfigJoystick::GetListaComandas(texts);
        if (EsModoProto())
            for (const char* t : {"Left  paraglider break", "Right paraglider break", "Joy_Pan_horiz_screen",
                                  "Joy_Pan_updown_screen", "Joy_Zoom_inout_screen", "Joy_Pan_altitide"})
                texts.Anyade(DString(t));
    } else if (numero >= ROW_FirstButton && numero <= ROW_LastButton) {
        TConfigJoystick::GetListaComandasBots(texts);
    } else {
        return false;
    }
    for (int i = 0; i < texts.Numero(); i++) lista.Anyade(new TValCampo(i, texts[i], nullptr));
    return true;
}

bool Retorna_Val_Campo_Global0_Raro_Joystick(int numero, TValCampo& val, int aux) {
    val.texto = "";
    TConfigJoystick* j = Set(aux);
    if (!j || numero < ROW_FirstAxis || numero > ROW_NoJoystick) return false;
    if (numero == ROW_JoystickOn) val.valor = j->Activado();
    if (const int* command = Comanda(*j, numero)) {
        val.valor = *command;
        VectorP<TValCampo> lista(10, 10);
        Get_Lista_Campo_Raro_Joystick(numero, lista);
        if (lista.Existe(*command)) val.texto = lista[*command].texto;
    }
    return true;
}

bool Modifica_Campo_Global_Raro_Joystick(int numero, const TValCampo& val, int aux) {
    TConfigJoystick* j = Set(aux);
    if (!j) return false;
    if (int* command = Comanda(*j, numero)) *command = TruncInt(val.valor);
    if (numero == ROW_JoystickOn) {
        j->Activa(val.valor != 0);
        j->Graba();
    }
    return false;
}

bool Campo_Global_Editable_Raro_Joystick(int numero, int aux) {
    TConfigJoystick* j = Set(aux);
    int axes, buttons;
    return j && numero != ROW_NoJoystick && (numero == ROW_JoystickOn || j->Activado()) &&
           IsPresent(axes, buttons);
}

bool EsVisible_Raro_Joystick(int numero, int aux) {
    if (!Set(aux)) return false;
    int axes, buttons;
    const bool has = IsPresent(axes, buttons);
    if (numero == ROW_NoJoystick) return !has;
    if (numero >= ROW_FirstExtraAxis && numero <= ROW_LastAxis) return has && axes > numero - ROW_FirstAxis;
    if (numero >= ROW_FirstButton && numero <= ROW_LastButton)
        return has && buttons > numero - ROW_FirstButton;
    return has;
}

void JoystickRows(OptionRows& rows) {
    for (int n = ROW_FirstAxis; n <= ROW_NoJoystick; n++)
        rows[n] = {
            [](TCampoConfigRaro& f, auto& lista) { return Get_Lista_Campo_Raro_Joystick(f.numero, lista); },
            [](TCampoConfigRaro& f, TValCampo& val, bool) {
                return Retorna_Val_Campo_Global0_Raro_Joystick(f.numero, val, f.aux);
            },
            [](TCampoConfigRaro& f, TValCampo& val, DString&) {
                Modifica_Campo_Global_Raro_Joystick(f.numero, val, f.aux);
                return true;
            },
            nullptr};
}
