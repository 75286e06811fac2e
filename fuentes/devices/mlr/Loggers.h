/*
 * Narrows the MLR protocol to track downloads by refusing waypoints in a common base. The transfer
 * itself stays in TProtocoloMLR::Bajar_Track, which calls back into Total_Paquetes for the
 * expected number of points and reads Altura_Barometrica to place the altitudes. The derived
 * classes therefore vary the total, the speeds, the list of tracks and the prompts, not the
 * reading of packets.
 */
#pragma once
#include "devices/mlr/TProtocoloMLR.h"

// Track loggers and a flight recorder that speak a part of MLR's protocol: they only give their tracks.

class MlrRecorder : public TProtocoloMLR {
public:
    void Bajar_Balizas(TEventoGPSMonitor&, TBalizas&, TPuertoCom&) override { throw UnsupportedError(); }
    void Obten_Depende_Datums(bool& receiving, bool& sending) override { receiving = sending = false; }

protected:
    MlrRecorder(const char* name, unsigned more) : TProtocoloMLR(name, kVersion | kDownloadTracks | more) {}
};

class TProtocolo_Log_It : public MlrRecorder {
public:
    explicit TProtocolo_Log_It(const char* name = "Log_It", bool withTrackInfo = false);

    void Set_Nombre_Usuario(const char* name, TPuertoCom& port) override;
    void Borra_Track(TPuertoCom& port) override;

protected:
    int Total_Paquetes(TPuertoCom& port, int track) override;
    void AskTrackInfo(TPuertoCom& port, int track, TComandaNMEA& reply) const;

private:
    const bool Con_Info_Tracks;  // it tells how many points it has
};

class TProtocolo_Tracklogger : public TProtocolo_Log_It {
public:
    TProtocolo_Tracklogger();
};

class TProtocolo_MuzzyLogger : public TProtocolo_Log_It {
public:
    TProtocolo_MuzzyLogger() : TProtocolo_Log_It("Muzzy Logger", true) {}

    // of two or more
    void Obten_Lista_Tracks_Disponibles(TPuertoCom& port, TVectorTracksDisp& list) override;
};

class TProtocolo_Renschler : public MlrRecorder {
public:
    // Makes Lee_Punto_Track store the altitude in AlturaBaro instead of AlturaGPS.
    TProtocolo_Renschler() : MlrRecorder("Renschler SOL", 0) { Altura_Barometrica = true; }

    bool Mensaje_Comanda(TPuertoCom*, DeviceOrder order, DString& text) override;

protected:
    // A fixed total for the progress; the recorder isn't asked.
    int Total_Paquetes(TPuertoCom&, int) override { return 50000; }
};
