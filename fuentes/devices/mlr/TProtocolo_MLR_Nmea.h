#pragma once
#include "devices/nmea/TProtocoloNMEA.h"

class TCjtoPolilineasCoords;

// MLR receivers while they speak NMEA: "PMLR" commands, and data packed into "WPL" and "RTE" sentences. The
// receiver sends its lists round and round, so a download ends where one begins again.
class TProtocolo_MLR_Nmea : public TProtocoloNMEA {
public:
    TProtocolo_MLR_Nmea();

    bool ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version, DeviceOrder order,
                  bool wait, TErrorPr& error) override {
        return TProtocolo::ConectaP(monitor, port, version, order, wait, error);
    }
    bool Pregunta_Version(TEventoGPSMonitor& monitor, TDatosVersionGPS& version, TPuertoCom& port, bool wait,
                          DeviceOrder, TErrorPr& error) override;
    void Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool,
                     int) override;
    void Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) override;
    void Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) override;
    // Both as lines on its map.
    void Enviar_Tracks(TEventoGPSMonitor& monitor, const VectorP<TVolGPS>& tracks, TPuertoCom& port) override;

    bool Admites_Enviar_Track() override { return TProtocolo::Admites_Enviar_Track(); }
    void Obten_Depende_Datums(bool& receiving, bool& sending) override { receiving = true, sending = false; }
    int Baudios(TPuertoCom*, DeviceOrder) override { return kUsualBaud; }
    bool Mensaje_Comanda(TPuertoCom*, DeviceOrder order, DString& text) override;
    bool Mensaje_Comanda_Previo(TPuertoCom* port, DeviceOrder order, DString& text) override;

protected:
    TProtocolo_MLR_Nmea(const char* name, unsigned abilities) : TProtocoloNMEA(name, "MLR", abilities) {}

    void Enviar_Baliza(TPuertoCom& port, const TBaliza& waypoint) override;
    size_t LongestName() const override { return 6; }
    static DString Anyade_CS_mlr4(DString command);                 // with its check field and the line's end
    static void SendCommand(TPuertoCom& port, const char* fields);  // "58,00,"
    static void Restaura_NMEA(TPuertoCom& port);                    // after a binary transfer, too
    void RequireReply(TPuertoCom& port, TComandaNMEA& reply) const;  // the next "PMLR" sentence
    bool NextWaypoint(TEventoGPSMonitor& monitor, TPuertoCom& port, TComandaNMEA& sentence) const;

private:
    static void SendLines(TEventoGPSMonitor& monitor, const TCjtoPolilineasCoords& lines, TPuertoCom& port);
};
