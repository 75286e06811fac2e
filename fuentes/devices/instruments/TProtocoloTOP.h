#pragma once
#include "devices/nmea/TProtocolo_Terminal.h"

// Aircotec's flight instruments. The pilot starts each transfer on the instrument: it sends a flight as lines
// of hexadecimal fields, and waypoints and routes as short binary messages, each answered with "@@OK".
class TProtocoloTOP : public TProtocolo_Terminal {
public:
    explicit TProtocoloTOP(const char* name = "Aircotec TOP Navigator TNCOM");

    bool Pregunta_Version(TEventoGPSMonitor&, TDatosVersionGPS&, TPuertoCom&, bool, DeviceOrder,
                          TErrorPr& error) override {
        return error.Fail(UnsupportedError());
    }
    void Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool,
                     int) override;  // in AircotecFlights.cpp
    void Enviar_Tracks(TEventoGPSMonitor&, const VectorP<TVolGPS>&, TPuertoCom&) override;
    // until cancelled
    void Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) override;
    void Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints, TPuertoCom& port) override;
    void Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) override;
    void Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) override;
    void Apaga_GPS(TPuertoCom&) override { throw UnsupportedError(); }

    int Baudios(TPuertoCom*, DeviceOrder order) override {
        return DownloadsTracks(order) ? kAnyBaud : kMessageBaud;
    }
    bool Mensaje_Comanda(TPuertoCom*, DeviceOrder order, DString& text) override;

private:
    static constexpr int kMessageBaud = 9600;
};

// Newer ones: a header with the number of points, then a line for each.
class TProtocoloTOP_Rapido : public TProtocoloTOP {
public:
    explicit TProtocoloTOP_Rapido(const char* name = "Aircotec Top Navigator PWC");

    void Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool,
                     int) override;
    bool Mensaje_Comanda(TPuertoCom* port, DeviceOrder order, DString& text) override;

protected:
    bool Version_Larga = false;  // four characters in the header
};

class TProtocoloAircotec_XC_MXP : public TProtocoloTOP_Rapido {
public:
    TProtocoloAircotec_XC_MXP();

    bool Mensaje_Comanda(TPuertoCom* port, DeviceOrder order, DString& text) override {
        return DownloadsTracks(order) || TProtocoloTOP::Mensaje_Comanda(port, order, text);
    }
};
