#pragma once
#include "devices/TProtocolo.h"

// What the search for a GPS has found.
struct TAutodetectData {
    int Puerto = 0;
    DString Protocolo;
    int Velocidad = 0;
    bool Encontrado = false;
    DString Error;
};

// What travels with an order; each uses its own members, which are the caller's.
struct OrderData {
    VectorP<TVolGPS>* tracks = nullptr;
    bool split = true;
    int* trackNumber = nullptr;
    VectorP<TBalizas>* waypointFiles = nullptr;
    VectorP<TRuta>* routes = nullptr;
    const VectorP<TVolGPS>* tracksToSend = nullptr;
    const TBalizasBase* waypoints = nullptr;
    const TRuta* route = nullptr;
    TDatosVersionGPS* version = nullptr;
    bool connecting = false;  // the version is asked for only to see whether the device answers
    const TTempsUTC* time = nullptr;
    const char* userName = nullptr;
    TAutodetectData* found = nullptr;
};

// One device job, on the thread that calls Run: it connects, does the order and closes the port. Nothing is
// thrown; the outcome is in the monitor.
class TThreadComm {
public:
    TThreadComm(TEventoGPSMonitor& monitor, DeviceOrder order, const OrderData& data, int portIndex,
                const TConfigPuerto& settings);

    void Run();
    static DString Get_Descripcion_OrdenS(DeviceOrder order, const OrderData& data);  // "" for some

private:
    void Conecta();
    void Perform();
    void DownloadTracks();
    int Pregunta_Vuelo_Descargar(int number, VectorP<TVolGPS>& tracks);
    void AskVersion();
    void SetComputerClock();
    bool ReadFix(TVecDatosGPSActual& fixes, bool wait, TErrorPr& error);
    void MovingMap_Espera_Cobertura_GPS();

    TEventoGPSMonitor& monitor_;
    const DeviceOrder order_;
    const OrderData data_;
    const int portIndex_;
    const TConfigPuerto settings_;
    TProtocolo& protocol_;
    TPuertoCom port_;
    TDatosVersionGPS version_;
};

// Asks for a Garmin disk, then listens on each serial port at the usual speeds (Autodetection.cpp).
void Autodetect_GPS(TAutodetectData& found, TEventoGPSMonitor& monitor, TPuertoCom& port);

DString UnsupportedText(const DString& protocol);  // for the user
