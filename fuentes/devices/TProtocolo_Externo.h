/*
 * Lets a device protocol that lives in a plug-in take its place among the others: the code that
 * runs jobs knows only TProtocolo, and these overrides stand between the two. Sending tracks and
 * switching the device off throw UnsupportedError whatever the plug-in offers, and the clock query
 * always answers false.
 */
#pragma once
#include "devices/TProtocolo.h"

class TFormatMapaPlugIn;
struct TProtocolDataPlugIn;

// A protocol that a plug-in offers. The program opens the port; each operation is a call of the plug-in,
// which reaches the port through two callbacks. Without its plug-in it can do nothing.
class TProtocolo_Externo : public TProtocolo {
public:
    explicit TProtocolo_Externo(const DString& offer);  // "name|identifier"

    bool ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version, DeviceOrder order,
                  bool, TErrorPr& error) override;
    void Desconecta(TPuertoCom& port) override;
    bool Pregunta_Version(TEventoGPSMonitor&, TDatosVersionGPS& version, TPuertoCom& port, bool, DeviceOrder,
                          TErrorPr& error) override;
    // TThreadComm looks at the last element of `fixes` after a true result, so true must come with
    // at least one fix.
    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool, TErrorPr& error,
                               TEventoGPSMonitor& monitor) override;
    // A list left empty is no failure: TThreadComm then goes on with TRACK_All and asks the user
    // nothing.
    void Obten_Lista_Tracks_Disponibles(TPuertoCom& port, TVectorTracksDisp& list) override;
    // TThreadComm calls this with at least one element in `tracks`, adding an empty one if need
    // be.
    void Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool,
                     int number) override;
    void Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) override;
    void Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) override;
    void Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints, TPuertoCom& port) override;
    void Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) override;
    void Enviar_Tracks(TEventoGPSMonitor&, const VectorP<TVolGPS>&, TPuertoCom&) override {
        throw UnsupportedError();
    }
    void Borra_Track(TPuertoCom& port) override;
    void Borra_Waypoints(TPuertoCom& port) override;
    void Borra_Rutas(TPuertoCom& port) override;
    void Apaga_GPS(TPuertoCom&) override { throw UnsupportedError(); }

    bool UsarPuertoSerie() override { return usesSerialPort_; }
    bool Admites_PonerEnHora() override { return false; }
    void Obten_Velocidades(VectorS<int>& speeds, int& usual, DString& text) override;

private:
    void InitProt();
    // The result has to be tested at each use.
    TFormatMapaPlugIn* PlugIn() const;  // null: it isn't loaded

    DString protocolId_, speedText_;
    bool usesSerialPort_ = false;
    char endOfMessage_ = 0;
};
