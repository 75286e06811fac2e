/*
 * Copies a fix into a track point, taking an instrument's value when its flag is set. Satellites
 * told in binary are made into one text: ResetSats begins it and each AnyadeSat appends to it, so
 * the reset has to come first. The list keeps at least one fix, which Ultimo relies on.
 */
#include "formats/sentences/TDatosGPSActual.h"

#include <numbers>

#include "tracks/TPuntVol.h"

void TDatosGPSActual::Exporta_a_PuntVol(TPuntVol& point) const {
    constexpr float kNoBarometer = -1000;
    constexpr double kHeadingStepsPerRadian = 90 / std::numbers::pi;
    point.Coord = Coord;
    point.Temps = Hora;
    point.Estado.satellites = int8_t(NumSatelites);
    point.VelSuelo = Velocidad;
    point.AlturaGPS = Coord.alt;
    point.AlturaBaro = Hay_Altura_Baro ? Altura_Baro : kNoBarometer;
    if (Hay_Vario) point.Vario = Vario;
    if (Hay_Vel_Aire) point.SetAirSpeed(Vel_Aire);
    if (Hay_Temperatura) point.SetTemperatura(Temperatura);
    // A step is two degrees: 1 radian gives 28, and a full turn wraps to 0. An unknown course
    // leaves the heading as it was.
    if (Rumbo >= 0) point.Estado.heading = uint8_t(TruncInt(Rumbo * kHeadingStepsPerRadian) % 180);
}

void TDatosGPSActual::ResetSats() {
    Texto_GSA = "";
    Satelites = "$ZKVSIRFGSV,0,12,";
}

void TDatosGPSActual::AnyadeSat(int number, float elevation, float azimuth, float level, bool used) {
    Satelites << number << "," << elevation << "," << azimuth << "," << level << "," << used << ",";
}

TVecDatosGPSActual::TVecDatosGPSActual() : VectorP(20, 1000, true) {
    Anyade(std::make_unique<TDatosGPSActual>().release());
}

void TVecDatosGPSActual::Vacia() {
    while (Numero() > 1) EliminaUltim();
}
