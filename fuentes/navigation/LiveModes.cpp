/*
 * Answers from Config which mode is in use and whether recording or a played track is set, and
 * carries the vehicle over from one mode to the other.
 */
#include "navigation/LiveModes.h"

#include <algorithm>

#include "settings/TConfig.h"

static constexpr char kSection[] = "TiempoReal";
static const char* KeyOfChoice(bool onRoad) {
    return onRoad ? "Vehicle_Chosen_OnRoad" : "Vehicle_Chosen_OffRoad";
}

bool IsOnRoad() { return Config->TiempoReal.XX_OffRoadOnRoadMode != NAVIGATION_OffRoad; }

void RememberVehicle() { Config->SetValorStr(kSection, KeyOfChoice(IsOnRoad()), "1"); }

void TakeVehicleAlong() {
    const auto isChosen = [](bool onRoad) { return Config->IsChosen(kSection, KeyOfChoice(onRoad)); };
    auto& vehicle = Config->TiempoReal.Vehicle_Type;
    const int other = vehicle.GetValor(!IsOnRoad(), 0);
    // The larger number must stay below VEHICLE_Boat: car 2 and foot 0 pass, boat 3 and foot 0
    // don't.
    if (isChosen(!IsOnRoad()) && !isChosen(IsOnRoad()) && std::max<int>(vehicle, other) < VEHICLE_Boat)
        vehicle = other;
}

bool IsRecording() { return Config->Estado_Ploteo == RECORDING_On; }

bool IsPortSimulated() {
    return Config->puertos.Existe(PORT_Gps) && Config->puertos[PORT_Gps].puerto == PORT_Track;
}
