#pragma once
#include "devices/nmea/TProtocolo_Terminal.h"

// Magellan's handheld receivers: "PMGN" sentences over a serial line, or, on the USB link, the files of a
// unit that mounts as a disk (MagellanDisk).
class TProtocoloMagellan : public TProtocolo_Terminal {
public:
    static constexpr const char* kName = "Magellan";
    TProtocoloMagellan();

    bool ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version, DeviceOrder order,
                  bool wait, TErrorPr& error) override;
    bool Pregunta_Version(TEventoGPSMonitor& monitor, TDatosVersionGPS& version, TPuertoCom& port, bool wait,
                          DeviceOrder order, TErrorPr& error) override;
    UnitCode SmellDriveGPS(const char* volume, TStringNomFitx& file) override;
    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool wait, TErrorPr& error,
                               TEventoGPSMonitor& monitor) override;

    void Obten_Lista_Tracks_Disponibles(TPuertoCom& port, TVectorTracksDisp& list) override;  // of a disk
    void Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool,
                     int number) override;
    void Enviar_Tracks(TEventoGPSMonitor& monitor, const VectorP<TVolGPS>& tracks, TPuertoCom& port) override;
    void Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) override;
    void Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints, TPuertoCom& port) override;
    void Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) override;
    void Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) override;
    void Borra_Track(TPuertoCom& port) override { Erase(port, "TRACK"); }
    void Borra_Waypoints(TPuertoCom& port) override { Erase(port, "WAYPOINT"); }
    void Borra_Rutas(TPuertoCom& port) override { Erase(port, "ROUTE"); }

private:
    struct Transfer;

    static void Comanda_Enviar(TPuertoCom& port, const char* name, const char* argument = nullptr);
    static void Envia_Checksum(TPuertoCom& port, const TComandaNMEA& received);
    static void Erase(TPuertoCom& port, const char* what);
    void Download(TEventoGPSMonitor& monitor, TPuertoCom& port, const Transfer& transfer,
                  const std::function<void(const TComandaNMEA&)>& take) const;
};
