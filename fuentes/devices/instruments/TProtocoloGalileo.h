#pragma once
#include "devices/nmea/TProtocolo_Terminal.h"

// Brauniger's Galileo and Compeo flight instruments: "PBR" sentences at 57600 baud. A list ends with a
// silence; a flight comes as the text of an IGC file.
class TProtocoloGalileo : public TProtocolo_Terminal {
public:
    explicit TProtocoloGalileo(const char* name = "Brauniger IQ-Compeo");

    // The instrument only speaks when it is asked.
    bool ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version, DeviceOrder order,
                  bool wait, TErrorPr& error) override {
        return TProtocolo::ConectaP(monitor, port, version, order, wait, error);
    }
    bool Pregunta_Version(TEventoGPSMonitor& monitor, TDatosVersionGPS& version, TPuertoCom& port, bool wait,
                          DeviceOrder, TErrorPr& error) override;
    bool Pregunta_Datos_Actual(TVecDatosGPSActual&, TPuertoCom&, bool, TErrorPr& error,
                               TEventoGPSMonitor&) override {
        return error.Fail(UnsupportedError());
    }

    void Obten_Lista_Tracks_Disponibles(TPuertoCom& port, TVectorTracksDisp& list) override;
    void Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool,
                     int number) override;  // TRACK_All: the last flight
    void Enviar_Tracks(TEventoGPSMonitor&, const VectorP<TVolGPS>&, TPuertoCom&) override;
    void Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) override;
    void Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints, TPuertoCom& port) override;
    void Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) override;
    void Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) override;
    void Borra_Waypoints(TPuertoCom& port) override { Erase(port, "WPX"); }
    void Borra_Rutas(TPuertoCom& port) override { Erase(port, "RTX"); }
    void Apaga_GPS(TPuertoCom&) override { throw UnsupportedError(); }

    int Baudios(TPuertoCom*, DeviceOrder) override { return kBaud; }
    bool Mensaje_Comanda(TPuertoCom*, DeviceOrder order, DString& text) override;

private:
    static constexpr int kBaud = 57600;

    static void Transmite(TPuertoCom& port, const TComandaNMEA& sentence, bool awaitReply);
    static void Ask(TPuertoCom& port, const char* command, std::initializer_list<const char*> fields = {""},
                    bool awaitReply = false);
    void ReadList(TPuertoCom& port, const char* command,
                  const std::function<void(const TComandaNMEA&)>& take) const;
    int NumberOnInstrument(TPuertoCom& port, int number);
    static DString ReceiveFlight(TEventoGPSMonitor& monitor, TPuertoCom& port, int number);
    void Erase(TPuertoCom& port, const char* command) const;
};

class TProtocoloFlytech5030 : public TProtocoloGalileo {
public:
    TProtocoloFlytech5030() : TProtocoloGalileo("Flytech 5030") {}
};
