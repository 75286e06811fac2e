#pragma once
#include <atomic>
#include <mutex>
#include <vector>

#include "devices/TProtocolo.h"
#include "online/tracking/TrackingReply.h"

// "Varno-Friends-V": follows the mobiles of an account at the live-tracking server, as if it were a receiver.
//
// A poll returns once something has come. The server is asked no oftener than the setting
// "GPRS_Sending_Timing" and the server itself allow, for what is new since the last time, an hour back at
// most. A lost connection is a serious error, which the reading thread tries again until the user stops it; a
// refused account is a final one. All threads share the session.
class TProtocolo_VTR : public TProtocolo {
public:
    TProtocolo_VTR() : TProtocolo_VTR("Varno-Friends-V", "Friends-V") {}

    bool ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version, DeviceOrder order,
                  bool wait, TErrorPr& error) override;
    // `markOnly`: asks for nothing.
    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool markOnly, TErrorPr& error,
                               TEventoGPSMonitor& monitor) override;
    void Guarda_Props_Movil(TDatosMovilMovingMap& mobile, TPuertoCom& port) override;
    bool Envia_Punto(TPuertoCom&, const TDatosGPSActual&, bool = false) override;

    // One for each contact and day of the last week, today's first.
    void Obten_Lista_Tracks_Disponibles(TPuertoCom& port, TVectorTracksDisp& list) override;
    void Bajar_Track(TEventoGPSMonitor& monitor, VectorP<TVolGPS>& tracks, TPuertoCom& port, bool split,
                     int number) override;

    bool Admites_Bajar_Track() override;
    bool Debo_Esperar_Cobertura() override { return false; }
    bool UsarPuertoSerie() override { return false; }
    bool Publico() override { return false; }
    int GetNumMaxErroresAntesDeCancelar() override { return INT_MAX; }

    bool Obtener_Contactos(std::vector<DString>& emails, TErrorPr& error);  // ... of the account's mobiles
    int ConnectedUsers() const { return users_; }

protected:
    TProtocolo_VTR(const char* name, const char* shortName);

    virtual DString GetStrLoginVTR() const;  // the query of a login
    void SetChannel(const DString& channel);
    static constexpr unsigned kOldestSeconds = 3600;

private:
    using Records = std::vector<std::unique_ptr<TDatosGPSActual>>;

    bool LogIn(TErrorPr& error, TMonitorProc* monitor);
    bool Transrec_Internet(const char* page, const DString& query, DString& reply, TErrorPr& error,
                           TMonitorProc* monitor);
    bool CheckStatus(const DString& reply, bool lastTry, bool& expired, TErrorPr& error) const;
    bool Request(const char* page, const DString& query, bool names, TrackingReply& reply, TErrorPr& error,
                 TMonitorProc* monitor);
    void Registra_Error_Internet(const DString& failed, const DString& reason, int received,
                                 TMonitorProc* monitor);
    bool Poll(TPuertoCom& port, Records& records, TErrorPr& error, TMonitorProc* monitor);

    DString Address(const char* page, const DString& query) const;
    DString Session() const;
    DString Channel() const;
    void SetSession(const DString& session);

    mutable std::mutex mutex_;  // for the three that follow
    DString session_, channel_;
    std::chrono::steady_clock::time_point loggedIn_{};
    std::atomic<int> users_ = 0;
};
