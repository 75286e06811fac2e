#pragma once
#include "devices/mlr/TPaqueteMLR.h"
#include "devices/mlr/TProtocolo_MLR_Nmea.h"

// MLR receivers with their fast binary downloads: a command switches the device and the port to the user's
// speed, and both return to NMEA at 4800 baud afterwards. Uploads and routes stay in sentences.
class TProtocoloMLR : public TProtocolo_MLR_Nmea {
public:
    TProtocoloMLR() : TProtocoloMLR("MLR", kVersion | kLive | kAllTransfers) {}

    void Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool,
                     int number) override;
    void Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) override;
    void Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints, TPuertoCom& port) override;
    void Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) override;
    void Apaga_GPS(TPuertoCom&) override { throw UnsupportedError(); }
    bool Admites_Bajar_Balizas(TPuertoCom* port) override;  // only one model does

protected:
    TProtocoloMLR(const char* name, unsigned abilities);
    virtual int Total_Paquetes(TPuertoCom&, int /*track*/) { return 8000; }  // the points to expect

    bool Altura_Barometrica = false;

private:
    void DownloadRecords(TEventoGPSMonitor& monitor, TPuertoCom& port, TPaqueteMLR::Kind kind,
                         const std::function<void(const TDatoMLR&)>& take) const;
};
