#pragma once
#include <deque>
#include <mutex>
#include <optional>

#include "base/TMonitorProc.h"
#include "base/threads/TThreadZKV.h"
#include "formats/sentences/TErrorPr.h"
#include "navigation/PortReading.h"
#include "settings/TConfigPuertos.h"

class TEventoGPS;
class TProtocolo;
class TPuertoCom;
struct TEventoGPSMonitor;

// Reads the live positions of one port.
//
// The thread only reads and decodes. Its records, valid fixes or not, wait in order until the main thread
// takes them; the sink is told by kLiveMessage when the first one waits, and when an error has ended the
// reading. The port is closed however it ends. All calls here are the main thread's.
//
// With the automatic protocol no error ends it: it looks for a receiver until one is there. Any receiver on a
// cable that has once been heard is looked for again when it is lost, also on a port that has appeared since;
// so is one whose port isn't there at the start.
class TThreadTiempoReal : public TThreadZKV {
public:
    explicit TThreadTiempoReal(int port);
    ~TThreadTiempoReal() override { Parate(); }

    bool Inicia(TEventoGPS* sink);  // with the port's settings as they are now; the sink may be null
    void Parate();                  // wakes it, and waits for its end

    std::deque<PortReading> TakeReadings();
    std::optional<TErrorPr> TakeError();
    DString TakeFound();                       // "A GPS has been found: ...", once
    bool Get_Status_Downloads(DString& text);  // true: something is amiss, or takes long

    static bool GetStaticNavigation();  // who stands keeps his place

    void Run() override;

    const int Num_Puerto;

private:
    bool Searches() const;
    void NoteHeard(const TPuertoCom& port);
    void TellPort(int number);
    bool IsPortBack(TEventoGPSMonitor& monitor);
    void ReadOnce();
    void Read(TPuertoCom& port);
    void NoteFound(const TPuertoCom& port, const char* protocol);
    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, TEventoGPSMonitor& monitor);
    void PostMessagePunt(TVecDatosGPSActual& fixes);
    void PostState(TDatosGPSActual record, int state);
    void Queue(PortReading reading);
    void PostMessageErrorGrave(const TErrorPr& error);

    void Locked(const auto& change) {
        const std::scoped_lock lock(mutex_);
        change();
    }

    TConfigPuerto settings_;
    DString heardOn_;                  // the path of the serial port that has brought data, or is missing
    std::vector<std::string> beside_;  // the ports that were there then
    double besideSince_ = -INFINITY;   // tick count
    int knownPort_ = -1;               // the number that the settings have for it
    bool moved_ = false;               // to a port of another name
    std::vector<int> othersNumbers_;   // of the ports that are set up for something else,
    std::vector<std::string> others_;  // ... and their paths
    TProtocolo* Protocolo = nullptr;
    TEventoGPS* Sink = nullptr;
    TMonitorProc stop_;  // cancelled, it ends every wait of the protocol

    std::mutex mutex_;  // for all that follows
    std::deque<PortReading> readings_;
    std::optional<TErrorPr> error_;
    DString Texto_Error;  // of the last poll
    TTempsUTC Inicio_Pregunta;
    TTempsUTC lookingSince_;  // null: it isn't looking for a receiver
    DString refusal_;         // why it could open no port, while it looks for one
    DString found_;
};
