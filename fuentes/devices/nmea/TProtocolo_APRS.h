#pragma once
#include "devices/nmea/TProtocolo_Terminal.h"

// A radio modem that prints each APRS packet as a line. It only gives live positions, of many stations.
class TProtocolo_APRS : public TProtocolo_Terminal {
public:
    TProtocolo_APRS();

    bool ConectaP(TEventoGPSMonitor&, TPuertoCom& port, TDatosVersionGPS&, DeviceOrder, bool,
                  TErrorPr&) override;
    bool Pregunta_Version(TEventoGPSMonitor&, TDatosVersionGPS&, TPuertoCom&, bool, DeviceOrder,
                          TErrorPr&) override {
        return true;
    }
    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool, TErrorPr& error,
                               TEventoGPSMonitor& monitor) override;
    void Obten_Depende_Datums(bool& receiving, bool& sending) override { receiving = true, sending = false; }
};
