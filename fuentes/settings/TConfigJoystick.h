#pragma once
#include <array>

#include "base/DString.h"
#include "base/Vectors.h"

// What the axes and buttons of a joystick do, one assignment for each situation, each in a section of the
// settings ("Joystick", "Joystick1" ...).

enum TComandasJoystick {
    // Of axes
    CJ_Ninguna = 0,
    CJ_Giro = 1,
    CJ_Acelerar = 2,
    CJ_Frenar = 3,
    CJ_Inclinacion = 4,
    CJ_Freno_Izquierdo = 5,
    CJ_Freno_Derecho = 6,
    CJ_Desplazar_X = 7,
    CJ_Desplazar_Y = 8,
    CJ_Zoom = 9,
    CJ_Desplazar_Altura = 10,
    // Of buttons
    CJB_Waypoint = 1,
    CJB_Centrar = 2,
    CJB_Vista = 3,
    CJB_Frenar = 4,
    CJB_Bajar = 5,  // while it is held
    CJB_Subir = 6,
};

// The state of a joystick in terms of commands.
struct TDataJoystick {
    static constexpr int num_comandas_bots = 7;
    using Bots = std::array<bool, num_comandas_bots>;  // by button command

    // Sideways, up and down, turn, tilt, zoom, altitude
    std::array<double, 6> Ejes{};
    Bots Mantenidos{};            // held down
    Bots Pulsados{}, Soltados{};  // since the last time

    void ResetBots() { Mantenidos = Pulsados = Soltados = {}; }
};

class TConfigJoystick {
public:
    std::array<int, 6> Ejes{CJ_Giro, CJ_Inclinacion, CJ_Acelerar};
    std::array<int, 4> Bots{CJB_Bajar, CJB_Vista, CJB_Subir};

    explicit TConfigJoystick(int seccion) : seccion_(seccion) {}

    void Init();    // reads it from the settings, once
    void ReInit();  // back to the default, and read again at the next use
    void Graba();
    bool Activado() { return Init(), activado_; }
    void Activa(bool si) { activado_ = si; }  // to be stored with Graba()

    static void GetListaComandas(VectorS<DString>& textos);      // what the user may give an axis, by number
    static void GetListaComandasBots(VectorS<DString>& textos);  // and a button

    bool ComandaActivada(TComandasJoystick comanda) const { return Busca(comanda) >= 0; }
    int Busca(TComandasJoystick comanda) const;  // the first axis (0 to 5) that has the command, -1
    // that axis's position, or 0
    double Get(TComandasJoystick comanda, const double* posiciones, int n) const;

    void TransfData(const double* posiciones, int n, double escala, TDataJoystick& datos) const;
    // One bit a button: now, and the last time.
    void TransfDataB(int actuales, int anteriores, int num_botones, TDataJoystick& datos) const;

private:
    DString Seccion() const;
    template <class F>
    void Cada_Ajuste(F f);

    int seccion_;
    bool leido_ = false;
    bool activado_ = true;
};

extern TConfigJoystick ConfigJoystickSiml3D, ConfigJoystickPlay3D, ConfigJoystickView3D, ConfigJoystickView2D;
