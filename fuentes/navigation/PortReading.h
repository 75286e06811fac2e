#pragma once
#include "formats/sentences/TDatosGPSActual.h"

// A record that a port has delivered. The last one of each poll also tells the port's state.
struct PortReading {
    TDatosGPSActual record;
    bool isState = true;
};
