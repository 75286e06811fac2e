#pragma once
#include <vector>

#include "base/DString.h"
#include "base/TMonitorProc.h"
#include "base/Vectors.h"
#include "devices/DeviceOrders.h"
#include "devices/TEventoGPSMonitor.h"
#include "devices/ports/TPuertoCom.h"
#include "formats/sentences/TErrorPr.h"

class TBalizas;
class TBalizasBase;
class TDatosGPSActual;
class TDatosMovilMovingMap;
class TRuta;
class TStringNomFitx;
class TVecDatosGPSActual;
class TVolGPS;

// What a device says of itself.
struct TDatosVersionGPS {
    DString version;         // name and software; empty: it hasn't answered yet
    DString name, software;  // each alone, of a device that tells them apart
    DString serial, pilot;
    DString protocol;
    int port = 0;  // as the settings have it
};

// The language of a kind of device.
//
// One object serves all connections, from any thread: it doesn't change, and what a connection remembers is a
// State of its port. Transfers throw TErrorPr, and leave what they got so far in the lists; any operation
// throws TXErrorRScom when the cable is pulled. Downloads of tracks get a list with one empty track.
// A serious error is worth another try; any other is final.
class TProtocolo {
public:
    // What the Admites_ questions answer, unless a protocol overrides them.
    enum Ability : unsigned {
        kVersion = 1 << 0,
        kLive = 1 << 1,
        kDownloadTracks = 1 << 2,
        kSendTracks = 1 << 3,
        kDownloadWaypoints = 1 << 4,
        kSendWaypoints = 1 << 5,
        kDownloadRoutes = 1 << 6,
        kSendRoutes = 1 << 7,
        kEraseTracks = 1 << 8,
        kEraseWaypoints = 1 << 9,
        kEraseRoutes = 1 << 10,
        kUserName = 1 << 11,
        kSwitchOff = 1 << 12,
        kDiagnosis = 1 << 13,
        kServer = 1 << 14,  // it answers requests
        kUsb = 1 << 15,
        kSetClock = 1 << 16,  // its own
        kAllTransfers = kDownloadTracks | kSendTracks | kDownloadWaypoints | kSendWaypoints |
                        kDownloadRoutes | kSendRoutes,
    };
    static constexpr int kAnyBaud = -1, kUsualBaud = 4800;

    explicit TProtocolo(const char* name, const char* shortName = nullptr, unsigned abilities = 0);
    TProtocolo(const TProtocolo&) = delete;
    virtual ~TProtocolo() = default;

    // ---- Connecting. `wait`: until the device is there, or the user cancels ----
    virtual bool ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                          DeviceOrder order, bool wait, TErrorPr& error);
    virtual void Desconecta(TPuertoCom&) {}  // never throws
    virtual bool Pregunta_Version(TEventoGPSMonitor& monitor, TDatosVersionGPS& version, TPuertoCom& port,
                                  bool wait, DeviceOrder order, TErrorPr& error);
    virtual UnitCode SmellDriveGPS(const char* /*volume*/, TStringNomFitx& /*file*/) { return UNIT_None; }

    // ---- Live positions ----
    // Waits for the device, and fills the last fix of the list. A cancel ends it at once.
    virtual bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool wait,
                                       TErrorPr& error, TEventoGPSMonitor& monitor);
    virtual void Fin_Pregunta_Datos_Actual() {}
    virtual void Guarda_Props_Movil(TDatosMovilMovingMap&, TPuertoCom&) {}
    virtual bool Envia_Punto(TPuertoCom&, const TDatosGPSActual&, bool = false) { return false; }

    // ---- Transfers. `split`: the device's tracks stay apart; `number`: from its list, or TRACK_All ----
    virtual void Obten_Lista_Tracks_Disponibles(TPuertoCom& port, TVectorTracksDisp& list);
    virtual void Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port,
                             bool split, int number);
    virtual void Enviar_Tracks(TEventoGPSMonitor&, const VectorP<TVolGPS>&, TPuertoCom&) {}
    virtual void Bajar_BalizasV(TEventoGPSMonitor& monitor, VectorP<TBalizas>& files, TPuertoCom& port);
    virtual void Bajar_Balizas(TEventoGPSMonitor&, TBalizas&, TPuertoCom&) {}
    virtual void Enviar_Balizas(TEventoGPSMonitor&, const TBalizasBase&, TPuertoCom&) {}
    virtual void Bajar_Rutas(TEventoGPSMonitor&, VectorP<TRuta>&, TPuertoCom&) {}
    virtual void Enviar_Ruta(TEventoGPSMonitor&, const TRuta&, TPuertoCom&) {}
    // reads back
    void Verifica_Balizas(TEventoGPSMonitor& monitor, const TBalizasBase& sent, TPuertoCom& port);

    // ---- Other orders ----
    virtual void Apaga_GPS(TPuertoCom&) {}
    virtual void Set_Nombre_Usuario(const char*, TPuertoCom&) {}
    virtual void Borra_Track(TPuertoCom&) {}
    virtual void Borra_Waypoints(TPuertoCom&) {}
    virtual void Borra_Rutas(TPuertoCom&) {}
    virtual void Enviar_Fecha(TPuertoCom& port, const TTempsUTC& time);

    // ---- What it can do. A port may be null ----
    virtual bool Admites_Preguntar_Version() { return Can(kVersion); }
    virtual bool Admites_MovingMap() { return Can(kLive); }
    virtual bool Admites_Bajar_Track() { return Can(kDownloadTracks); }
    virtual bool Admites_Enviar_Track() { return Can(kSendTracks); }
    virtual bool Admites_Bajar_Balizas(TPuertoCom*) { return Can(kDownloadWaypoints); }
    virtual bool Admites_Enviar_Balizas() { return Can(kSendWaypoints); }
    virtual bool Admites_Bajar_Rutas() { return Can(kDownloadRoutes); }
    virtual bool Admites_Enviar_Rutas() { return Can(kSendRoutes); }
    virtual bool Admites_Borrar_Track() { return Can(kEraseTracks); }
    virtual bool Admites_Borrar_Waypoints() { return Can(kEraseWaypoints); }
    virtual bool Admites_Borrar_Rutas() { return Can(kEraseRoutes); }
    virtual bool Admites_Nombre_Usuario() { return Can(kUserName); }
    virtual bool Admites_Apagar(TPuertoCom*) { return Can(kSwitchOff); }
    virtual bool Admites_Diagnostico() { return Can(kDiagnosis); }
    virtual bool Admites_PonerEnHora() { return Admites_MovingMap(); }
    virtual bool Es_Protocolo_Servidor() { return Can(kServer); }
    virtual bool Acepta_USB() { return Can(kUsb); }
    bool Admits(DeviceOrder order, TPuertoCom* port = nullptr);  // by these answers; true where none tells

    virtual bool UsarPuertoSerie() { return true; }
    virtual bool Publico() { return true; }  // offered to the user
    virtual bool Debo_Esperar_Cobertura() { return true; }
    virtual bool Preguntar_Pos_Guardar_Ruta() { return true; }
    virtual int GetNumMaxErroresAntesDeCancelar() { return -1; }
    virtual void Obten_Depende_Datums(bool& receiving, bool& sending) { receiving = sending = false; }
    virtual int Baudios(TPuertoCom*, DeviceOrder) { return kAnyBaud; }
    virtual void Obten_Velocidades(VectorS<int>& speeds, int& usual, DString& text);  // appends the choices

    // What the user is to do on the device; false: nothing.
    virtual bool Mensaje_Comanda(TPuertoCom*, DeviceOrder, DString& /*text*/) { return false; }
    virtual bool Mensaje_Comanda_Previo(TPuertoCom*, DeviceOrder, DString& /*text*/) { return false; }

    virtual DString GetNomProtocolo(TPuertoCom*) { return NomProtocolo; }
    virtual DString GetNomProtocolo3(TPuertoCom*) { return NomProtocolo3; }
    virtual DString Nom3() { return NomProtocolo3; }

    const DString NomProtocolo, NomProtocolo3;
    DStringMPcs MensajesRx, MensajesRxErroneos;  // the last that came, and the last that was of no use

protected:
    // For constructors.
    void SetAbilities(unsigned abilities) { abilities_ = abilities; }
    void SetSpeeds(std::vector<int> speeds, int usual);

    int UsableSpeed(int baud) const;  // that one if it is among the choices, else the usual one

private:
    bool Can(Ability ability) const { return abilities_ & ability; }

    unsigned abilities_;
    std::vector<int> speeds_;
    int usualSpeed_ = kUsualBaud;
};
