#pragma once
#include "devices/TProtocolo.h"

// Receivers that speak SiRF's binary protocol. It only listens, for live positions and satellites.
class TProtocolo_Sirf : public TProtocolo {
public:
    TProtocolo_Sirf();

    bool ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version, DeviceOrder,
                  bool wait, TErrorPr& error) override;
    bool Pregunta_Version(TEventoGPSMonitor&, TDatosVersionGPS& version, TPuertoCom& port, bool trust,
                          DeviceOrder, TErrorPr& error) override;
    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool, TErrorPr& error,
                               TEventoGPSMonitor& monitor) override;
};
