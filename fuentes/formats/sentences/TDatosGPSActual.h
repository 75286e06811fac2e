#pragma once

#include "base/TTemps.h"
#include "base/Vectors.h"
#include "geo/positions/TPuntoCoord.h"

class TElementoGPS;
class TPuntVol;

// One fix, as a receiver and its instruments deliver it. A plain value.
//
// Metres, m/s, kelvin, and radians clockwise from north. What is -1 at first is unknown while it is negative;
// an instrument's value counts while its flag ("Hay_") is set.
class TDatosGPSActual {
public:
    static constexpr float kNoAltitude = -9999;
    enum : int { kNoData = 0, kDataReceived = 1, kNotKnownYet = 2 };  // Estado

    TPuntoCoord Coord;  // with the altitude
    TTempsUTC Hora;
    bool Hora_Fuente = true;  // false: the computer's clock stood in
    bool Simulado = false;
    bool Valido = false;
    int NumSatelites = -1;
    bool Diferencial = false;
    float Velocidad = -1, Reservado1 = 0, Rumbo = -1, Rumbo_Magnetico = -1;
    DString Id_Movil;  // of the sender; empty for the user's own receiver
    float HDOP = -1, VDOP = -1, PDOP = -1;
    int Valor_Entero1 = -1;  // the signal's quality, in percent

    DString Sentencia;  // that gave the position
    DString Mensaje, Texto_Extra;
    DString Satelites;  // GSV sentences, or what ResetSats and AnyadeSat make
    DString Texto_GSA;
    DString Protocolo;
    DString Atributos;  // of a fleet unit or friend, in groups between "*"
    DString Entradas;   // of a fleet unit: "Campo0=12;Campo1=AB;"
    int Estado = kNotKnownYet;
    int Valor_Entero2 = 0;  // milliseconds that receiving it took

    float Vario = 0, Instr_A = 0, Altura_Baro = 0, Instr_B = 0, Vel_Aire = 0, Temperatura = 0, Instr_C = 0;
    float Instr_D = 0;  // the speed to fly; counts with Hay_Instr_B
    float Instr_E = 0, Viento_Vel = 0, Viento_Dir = 0, Instr_F = 0;
    float Instr_G = 0;  // the glide ratio
    float Angulo_Alabeo = 0, Rumbo_Proa = -1;
    float Vel_Agua = 0, Temp_Agua = 0, Profundidad = 0, Viento_Rel_Vel = 0, Viento_Rel_Ang = 0;

    TElementoGPS* Elemento = nullptr;  // that it came from; not owned
    int friendId = 0;                  // of the friend that it came from; 0: none
    bool Es_Posicion = true;           // false: an event or an answer, which isn't recorded
    bool Hay_Vario = false, Hay_Instr_A = false, Hay_Altura_Baro = false, Hay_Vel_Aire = false;
    bool Hay_Temperatura = false, Hay_Instr_B = false, Hay_Viento = false, Hay_Instr_F = false;
    bool Hay_Instr_G = false, Hay_Vel_Agua = false, Hay_Temp_Agua = false, Hay_Profundidad = false;
    bool Hay_Viento_Rel = false, Hay_Rumbo_Proa = false;
    float Altura_Extra = kNoAltitude;

    TDatosGPSActual() { Coord.alt = kNoAltitude; }

    void Exporta_a_PuntVol(TPuntVol& point) const;

    // For protocols that tell of satellites in binary form.
    void ResetSats();
    void AnyadeSat(int number, float elevation, float azimuth, float level, bool used);
};

// The fixes of one poll. It is never empty: its last one is filled next.
class TVecDatosGPSActual : public VectorP<TDatosGPSActual> {
public:
    TVecDatosGPSActual();

    TDatosGPSActual& Ultimo() { return (*this)[Numero() - 1]; }
    void Vacia();  // the first one stays
};
