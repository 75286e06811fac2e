#pragma once
#include <chrono>
#include <memory>
#include <typeindex>
#include <vector>

#include "devices/ports/TRscombase.h"
#include "settings/TConfigPuertos.h"

class TErrorPr;
class TProtocolo;
struct TEventoGPSMonitor;

// One connection with a device: its line, its auxiliary ports, and all that a protocol remembers about it.
// Whoever talks to the device owns it, on one thread; TListaProtocolos::ConectaL opens it.
class TPuertoCom : public TRscombase {
public:
    ~TPuertoCom() override { Cierra(); }

    // Nothing is opened for PORT_USB. Throws TErrorPr when the auxiliary input can't be opened.
    bool ConectaM(int baud, int port, int configuredBaud, TErrorPr& error, const TConfigPuerto& settings);
    void Cierra();                                 // and forgets the states
    bool Cambia_Velocidad(int baud, bool = true);  // once what was sent has left
    void MarkSilent(TEventoGPSMonitor& monitor);   // tells the live reader that nothing comes yet

    // The connection's only object of a class, made at first need.
    template <class T>
    T& State() {
        for (const auto& [type, state] : states_)
            if (type == typeid(T)) return *static_cast<T*>(state.get());
        return *static_cast<T*>(states_.emplace_back(typeid(T), std::make_shared<T>()).second.get());
    }

    // While it lives, a cancel of the monitor ends the port's waits; so does the end of `limit` milliseconds.
    class Watch {
    public:
        Watch(TPuertoCom& port, const TEventoGPSMonitor& monitor, int limit = 0);
        Watch(const Watch&) = delete;
        ~Watch() { port_.watch_ = outer_; }

    private:
        friend TPuertoCom;
        TPuertoCom& port_;
        const TEventoGPSMonitor& monitor_;
        const Watch* const outer_;
        std::chrono::steady_clock::time_point end_;
    };
    bool Interrupted() const override;

    int NumPuerto = 0;          // from 0, or a SpecialPort
    int Velocidad_Config = -1;  // as the user set it
    TConfigPuerto Config_Puerto;
    std::unique_ptr<TRscombase> PuertoAuxIn, PuertoAuxOut;  // more sentences come in; all go out again
    int* Ptr_Estado = nullptr;  // the live reader's TDatosGPSActual::Estado, while it connects
    DString Version_Dispositivo;
    TProtocolo* detected = nullptr;  // by the automatic protocol
    int lostSentences = 0;           // of a download: they came damaged, and not again

private:
    std::vector<std::pair<std::type_index, std::shared_ptr<void>>> states_;
    const Watch* watch_ = nullptr;
};
