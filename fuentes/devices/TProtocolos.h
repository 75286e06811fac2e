#pragma once
#include <optional>
#include "base/DString.h"
#include "base/Vectors.h"
#include "devices/DeviceOrders.h"

class ReceiverHost;
class TBalizas;
class TBalizasBase;
class TDatosGPSActual;
class TMonitorProc;
class TRuta;
class TVolGPS;
struct TDatosVersionGPS;
struct TTempsUTC;
struct OrderData;

// All that the user does with a receiver. Each operation is a job: the wait window shows while a worker
// connects, does the work and closes the port. The live reading of the GPS rests meanwhile. True: it
// succeeded; else the user has been told why not. Main thread.
class TProtocolos {
public:
    ReceiverHost* host = nullptr;  // the view, while there is one

    // Keeps the live reading suspended over several jobs.
    class LivePause {
    public:
        LivePause();
        LivePause(const LivePause&) = delete;
        ~LivePause();

    private:
        bool wasReading_;
    };

    // Several jobs that are one to the user; a receiver's live reading rests meanwhile. What he sends may
    // have the name of files that a unit's disk holds already: he is asked once, at the end, whether to
    // replace them or to keep both.
    class Sending {
    public:
        Sending();
        Sending(const Sending&) = delete;
        ~Sending() { End(); }
        bool End();  // false: they can't be replaced

    private:
        std::optional<LivePause> pause_;
        bool open_ = true;
    };

    // Downloads append to lists that own their elements. `number` is a track's or a TrackChoice, and becomes
    // the user's choice; TRACK_ListOnly gives empty tracks that bear their names and numbers
    // (`device_index`).
    bool Bajar_Track(VectorP<TVolGPS>& tracks, bool split, int& number, TMonitorProc* parent = nullptr);
    bool Bajar_Balizas(VectorP<TBalizas>& files, TMonitorProc* parent = nullptr);
    bool Bajar_Ruta(VectorP<TRuta>& routes, TMonitorProc* parent = nullptr);
    bool Envia_Vuelos(const VectorP<TVolGPS>& tracks);
    bool Enviar_Balizas(const TBalizasBase& waypoints, int portIndex = 0);
    bool Enviar_Ruta(const TRuta& route);

    // `connecting`: it is asked only to see whether the device answers, and the wait window says so.
    bool Pregunta_Version(TDatosVersionGPS& version, bool connecting = false);
    bool Poner_en_Hora();  // the computer's clock
    bool Enviar_Fecha(const TTempsUTC& time);
    bool Set_Nombre_Usuario(const char* name);
    bool Borra_Track();
    bool Borra_Waypoints();
    bool Borra_Rutas();
    bool Apagar_GPS();

    bool Activa_TiempoReal(int portIndex);  // waits for a valid fix, before the live reader starts
    bool Envia_Posicion_NMEA(const VectorP<TDatosGPSActual>&, DString&, bool) {
        return false;
    }  // no output port

    // Looks for a Garmin disk, and for NMEA and SiRF receivers on the serial ports.
    bool Autodetect(int& portNumber, DString& protocol, int& baud, DString& error);
    bool AutodetectAndSave(int portIndex,
                           DString& text);  // the text tells the outcome; of a cancelled one nothing

    // ---- Of the GPS's protocol, without a job ----
    bool Admits(DeviceOrder order) const;
    bool Admites_Nombre_Usuario() const { return Admits(ORDER_SetUserName); }
    bool Admites_Borrar_Track() const { return Admits(ORDER_EraseTracks); }
    bool Admites_Borrar_Waypoints() const { return Admits(ORDER_EraseWaypoints); }
    bool Admites_Borrar_Rutas() const { return Admits(ORDER_EraseRoutes); }
    bool Admites_Apagar() const { return Admits(ORDER_SwitchOff); }
    void UltimosMensajesRx(DString& text) const;
    void UltimosMensajesRxErroneos(DString& text) const;

private:
    bool Comanda(DeviceOrder order, const OrderData& data, int portIndex = 0, TMonitorProc* parent = nullptr);
};

extern TProtocolos Protocolo;
