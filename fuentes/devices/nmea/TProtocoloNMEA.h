#pragma once
#include "devices/nmea/TProtocolo_Terminal.h"

// Any receiver that speaks NMEA 0183. It takes waypoints and positions, at the pace of a slow plotter.
class TProtocoloNMEA : public TProtocolo_Terminal {
public:
    TProtocoloNMEA() : TProtocoloNMEA("NMEA", "NMEA", kLive | kSendWaypoints) {}

    // Listens for a position or for satellites, unless told to take it on trust.
    bool Pregunta_Version(TEventoGPSMonitor& monitor, TDatosVersionGPS& version, TPuertoCom& port, bool trust,
                          DeviceOrder, TErrorPr& error) override;
    bool Envia_Punto(TPuertoCom& port, const TDatosGPSActual& fix, bool) override;
    // plays them
    void Enviar_Tracks(TEventoGPSMonitor& monitor, const VectorP<TVolGPS>& tracks, TPuertoCom& port) override;
    void Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints, TPuertoCom& port) override;
    void Enviar_Ruta(TEventoGPSMonitor&, const TRuta&, TPuertoCom&) override { throw UnsupportedError(); }

    bool Admites_Enviar_Track() override;
    void Obten_Depende_Datums(bool& receiving, bool& sending) override { receiving = sending = true; }
    int GetNumMaxErroresAntesDeCancelar() override { return INT_MAX; }

protected:
    static constexpr int kPauseAfterSentence = 500;

    TProtocoloNMEA(const char* name, const char* shortName, unsigned abilities);
    virtual void Enviar_Baliza(TPuertoCom& port, const TBaliza& waypoint);
    virtual size_t LongestName() const { return std::string::npos; }
};

// A radio that tells the positions of other stations as waypoints.
class TProtocolo_Kenwood_Nmea : public TProtocoloNMEA {
public:
    TProtocolo_Kenwood_Nmea() : TProtocoloNMEA("Kenwood nmea", "NMEA", kLive) { Usar_WPL = true; }

    bool Admites_Enviar_Track() override { return false; }
    void Obten_Depende_Datums(bool& receiving, bool& sending) override { receiving = true, sending = false; }
};
