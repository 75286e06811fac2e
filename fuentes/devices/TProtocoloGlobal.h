/*
 * Poses as a single protocol while passing device calls on to the one that ConectaP detected. The
 * choice is kept in the port and looked up by Found on each call, so one object can serve several
 * ports with different devices. Until something is detected, calls land on none_, a plain
 * TProtocolo without abilities, and get its default results. ConectaP therefore has to succeed
 * before transfers mean anything.
 */
#pragma once
#include <memory>
#include <span>

#include "devices/TProtocolo.h"

// "Auto-Detect": lets a few protocols try in turn on the open port, and hands all that follows to the one
// that got an answer. Live positions come from Garmin, NMEA and SiRF; data from Garmin, MLR and Magellan.
class TProtocoloGlobal : public TProtocolo {
public:
    TProtocoloGlobal();

    // Without `wait` each has one turn, and the answer is true with an empty version when none was heard.
    bool ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version, DeviceOrder order,
                  bool wait, TErrorPr& error) override;
    bool Envia_Punto(TPuertoCom& port, const TDatosGPSActual& fix, bool) override;
    void Obten_Velocidades(VectorS<int>&, int& usual, DString& text) override;
    void Obten_Depende_Datums(bool& receiving, bool& sending) override { receiving = false, sending = true; }
    DString Nom3() override;  // of the last one found

    // ---- Handed on ----
    void Desconecta(TPuertoCom& p) override { Found(&p).Desconecta(p); }
    // Before detection this yields the placeholder version of TProtocolo and true, so it doesn't
    // prove that a device is there.
    bool Pregunta_Version(TEventoGPSMonitor& m, TDatosVersionGPS& version, TPuertoCom& p, bool wait,
                          DeviceOrder order, TErrorPr& error) override {
        return Found(&p).Pregunta_Version(m, version, p, wait, order, error);
    }
    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& p, bool wait, TErrorPr& error,
                               TEventoGPSMonitor& m) override {
        return Found(&p).Pregunta_Datos_Actual(fixes, p, wait, error, m);
    }
    void Obten_Lista_Tracks_Disponibles(TPuertoCom& p, TVectorTracksDisp& list) override {
        Found(&p).Obten_Lista_Tracks_Disponibles(p, list);
    }
    void Bajar_Track(TEventoGPSMonitor& m, VectorP<TVolGPS>& tracks, TPuertoCom& p, bool split,
                     int number) override {
        Found(&p).Bajar_Track(m, tracks, p, split, number);
    }
    void Enviar_Tracks(TEventoGPSMonitor& m, const VectorP<TVolGPS>& tracks, TPuertoCom& p) override {
        Found(&p).Enviar_Tracks(m, tracks, p);
    }
    // The inherited Bajar_BalizasV and Verifica_Balizas aren't overridden; they run on this object
    // and reach the detected protocol through this call.
    void Bajar_Balizas(TEventoGPSMonitor& m, TBalizas& file, TPuertoCom& p) override {
        Found(&p).Bajar_Balizas(m, file, p);
    }
    void Enviar_Balizas(TEventoGPSMonitor& m, const TBalizasBase& file, TPuertoCom& p) override {
        Found(&p).Enviar_Balizas(m, file, p);
    }
    void Bajar_Rutas(TEventoGPSMonitor& m, VectorP<TRuta>& routes, TPuertoCom& p) override {
        Found(&p).Bajar_Rutas(m, routes, p);
    }
    void Enviar_Ruta(TEventoGPSMonitor& m, const TRuta& route, TPuertoCom& p) override {
        Found(&p).Enviar_Ruta(m, route, p);
    }
    void Apaga_GPS(TPuertoCom& p) override { Found(&p).Apaga_GPS(p); }
    void Set_Nombre_Usuario(const char* name, TPuertoCom& p) override {
        Found(&p).Set_Nombre_Usuario(name, p);
    }
    void Borra_Track(TPuertoCom& p) override { Found(&p).Borra_Track(p); }
    void Enviar_Fecha(TPuertoCom& p, const TTempsUTC& time) override { Found(&p).Enviar_Fecha(p, time); }
    // With a null port this gives "Auto-Detect", the name that none_ copies.
    DString GetNomProtocolo(TPuertoCom* p) override { return Found(p).GetNomProtocolo(p); }
    DString GetNomProtocolo3(TPuertoCom* p) override { return Found(p).GetNomProtocolo3(p); }
    int Baudios(TPuertoCom* p, DeviceOrder order) override { return Found(p).Baudios(p, order); }
    // Without a port the answer is yes, as the device may turn out to be able. With a port where
    // nothing was detected it is no, because none_ has no abilities.
    bool Admites_Bajar_Balizas(TPuertoCom* p) override { return !p || Found(p).Admites_Bajar_Balizas(p); }
    bool Admites_Apagar(TPuertoCom* p) override { return !p || Found(p).Admites_Apagar(p); }
    bool Mensaje_Comanda(TPuertoCom* p, DeviceOrder order, DString& text) override {
        return Found(p).Mensaje_Comanda(p, order, text);
    }

private:
    using Candidates = std::vector<std::unique_ptr<TProtocolo>>;

    TProtocolo& Found(const TPuertoCom* port) { return port && port->detected ? *port->detected : none_; }

    // These own the protocols that ports point to in `detected`, so this object has to outlive the
    // use of those ports.
    Candidates live_, transferring_;
    // Declared before lastFound_, which starts with its address. The names it takes belong to the
    // base class and are already built.
    TProtocolo none_{NomProtocolo, NomProtocolo3};
    // Atomic because connections on different threads may store here; the latest one wins.
    std::atomic<TProtocolo*> lastFound_ = &none_;
};
