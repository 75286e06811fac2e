#include "view/options/Joystick.h"

#include "base/System.h"
#include "base/TRegistroUsuario.h"
#include "elements/fields/TValCampo.h"
#include "geo/math/Rounding.h"
#include "settings/TConfigJoystick.h"
#include "view/options/SpecialRows.h"

static TConfigJoystick* Conjunto(int aux) {
    static TConfigJoystick* const todos[] = {&ConfigJoystickSiml3D, &ConfigJoystickPlay3D,
                                             &ConfigJoystickView3D, &ConfigJoystickView2D};
    if (aux < 0 || aux > 3) return nullptr;
    todos[aux]->Init();
    return todos[aux];
}

// The command of an axis or button; null for the other rows.
static int* Comanda(TConfigJoystick& j, int numero) {
    if (numero >= ROW_FirstAxis && numero <= ROW_LastAxis) return &j.Axes[size_t(numero - ROW_FirstAxis)];
    if (numero >= ROW_FirstButton && numero <= ROW_LastButton)
        return &j.PressedButtons[size_t(numero - ROW_FirstButton)];
    return nullptr;
}

static bool IsPresent(int& ejes, int& botones) {
    TJoystickVarno j;
    double x, y, z, r, u, v;
    unsigned pressedButtons, sombrero;
    const bool hay = j.Init() && j.GetStateEx(x, y, z, r, u, v, pressedButtons, sombrero);
    ejes = j.NumAxes;
    botones = j.NumButtons;
    return hay;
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
    TConfigJoystick* j = Conjunto(aux);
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
    TConfigJoystick* j = Conjunto(aux);
    if (!j) return false;
    if (int* command = Comanda(*j, numero)) *command = TruncInt(val.valor);
    if (numero == ROW_JoystickOn) {
        j->Activa(val.valor != 0);
        j->Graba();
    }
    return false;
}

bool Campo_Global_Editable_Raro_Joystick(int numero, int aux) {
    TConfigJoystick* j = Conjunto(aux);
    int ejes, botones;
    return j && numero != ROW_NoJoystick && (numero == ROW_JoystickOn || j->Activado()) &&
           IsPresent(ejes, botones);
}

bool EsVisible_Raro_Joystick(int numero, int aux) {
    if (!Conjunto(aux)) return false;
    int ejes, botones;
    const bool hay = IsPresent(ejes, botones);
    if (numero == ROW_NoJoystick) return !hay;
    if (numero >= ROW_FirstExtraAxis && numero <= ROW_LastAxis) return hay && ejes > numero - ROW_FirstAxis;
    if (numero >= ROW_FirstButton && numero <= ROW_LastButton)
        return hay && botones > numero - ROW_FirstButton;
    return hay;
}

void JoystickRows(OptionRows& filas) {
    for (int n = ROW_FirstAxis; n <= ROW_NoJoystick; n++)
        filas[n] = {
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
