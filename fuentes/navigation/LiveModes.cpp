#include "navigation/LiveModes.h"

#include "settings/TConfig.h"

bool IsOnRoad() { return Config->TiempoReal.XX_OffRoadOnRoadMode != NAVIGATION_OffRoad; }

bool IsRecording() { return Config->Estado_Ploteo == RECORDING_On; }

bool IsPortSimulated() {
    return Config->puertos.Existe(PORT_Gps) && Config->puertos[PORT_Gps].puerto == PORT_Track;
}
