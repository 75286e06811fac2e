/*
 * Declares the driver through which the program connects to Garmin units and exchanges waypoints,
 * routes and tracks with them. The class adds no data members: what is learnt about a unit stays
 * in the state of the port that is passed to each call. A connection therefore has to come before
 * the transfers, which otherwise assume a serial unit with the oldest records.
 */
#pragma once
#include "devices/TProtocolo.h"

// Garmin units: over a serial line at 9600 baud with the records that the unit announces, or, on the USB
// link, as a disk (GarminDisk). Courses and laps aren't exchanged.
class TProtocoloGarmin : public TProtocolo {
public:
    static constexpr const char* kName = "Garmin";
    TProtocoloGarmin();

    // ---- TProtocoloGarmin.cpp ----
    bool ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version, DeviceOrder order,
                  bool wait, TErrorPr& error) override;
    // Call it while the port is open; on a closed one it only forgets the stream.
    void Desconecta(TPuertoCom& port) override;  // stops the stream of positions
    bool Pregunta_Version(TEventoGPSMonitor&, TDatosVersionGPS& version, TPuertoCom& port, bool, DeviceOrder,
                          TErrorPr&) override;
    UnitCode SmellDriveGPS(const char* volume, TStringNomFitx& file) override;
    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool, TErrorPr& error,
                               TEventoGPSMonitor& monitor) override;
    // Throws UnsupportedError on USB, where Pregunta_Datos_Actual reports the same through its
    // error argument.
    void Enviar_Fecha(TPuertoCom& port, const TTempsUTC& time) override;
    void Apaga_GPS(TPuertoCom& port) override;
    // A null port gets true. Ask this before Apaga_GPS, which sends its command without looking at
    // the kind of port.
    bool Admites_Apagar(TPuertoCom* port) override { return !port || port->NumPuerto != PORT_USB; }
    int Baudios(TPuertoCom*, DeviceOrder) override { return kBaud; }

    // ---- Transfers.cpp ----
    void Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool split,
                     int) override;
    void Enviar_Tracks(TEventoGPSMonitor& monitor, const VectorP<TVolGPS>& tracks, TPuertoCom& port) override;
    void Bajar_BalizasV(TEventoGPSMonitor& monitor, VectorP<TBalizas>& files, TPuertoCom& port) override;
    void Bajar_Balizas(TEventoGPSMonitor& monitor, TBalizas& file, TPuertoCom& port) override;
    void Enviar_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& waypoints, TPuertoCom& port) override;
    void Bajar_Rutas(TEventoGPSMonitor& monitor, VectorP<TRuta>& routes, TPuertoCom& port) override;
    void Enviar_Ruta(TEventoGPSMonitor& monitor, const TRuta& route, TPuertoCom& port) override;

private:
    static constexpr int kBaud = 9600;

    bool ConectaP_Files(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                        TErrorPr& error);
};
