#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "devices/TProtocolo.h"

// All device protocols, in a fixed order: the automatic one, the built-in ones, then those of plug-ins and of
// the internet. None is ever removed. Any thread may use it, but for the direct mode.
//
// A port index counts the records of the settings (0: the GPS); a port number counts serial ports.
class TListaProtocolos {
public:
    TListaProtocolos();
    void Init();  // once the plug-ins are loaded
    void Aynade_Protocolos_PlugIns();
    // unless one has that name; answers the listed one
    TProtocolo& Anyade(std::unique_ptr<TProtocolo> protocol);

    int Numero() const;
    TProtocolo& operator[](int i) const;   // the automatic one outside the list
    int BuscaNom(const char* name) const;  // in any letter case; -1
    bool Existe(const char* name) const { return BuscaNom(name) >= 0; }
    TProtocolo* Busca_Protocolo(int unitCode) const;  // null: none is known by it
    TProtocolo& Of(const TConfigPuerto& settings) const;
    TProtocolo* Actual_Num_Puerto(int portIndex) const;  // never null
    TProtocolo* Actual() const { return Actual_Num_Puerto(0); }

    // port and speed
    void GetInfoStrDlg(const TConfigPuerto& settings, DeviceOrder order, DString& text) const;
    UnitCode SmellDriveGPS(const char* volume, TStringNomFitx& file) const;

    // Opens the port of that index, or of `settings`, and greets the device; with PORT_Automatic one port
    // after the other. Threads should give a copy of the settings. After a failure the port is closed.
    bool ConectaL(TEventoGPSMonitor& monitor, TDatosVersionGPS& version, DeviceOrder order, int portIndex,
                  TPuertoCom& port, bool handshake, TErrorPr& error, const TConfigPuerto* settings = nullptr);
    // Whether such a device tells positions on that port now. Nobody waits for it, and the port is closed
    // again.
    bool Answers(TEventoGPSMonitor& monitor, const TConfigPuerto& settings) const;
    static bool Conecta_S(int baud, int portNumber, TPuertoCom& port, int configuredBaud, TErrorPr& error,
                          const TConfigPuerto& settings);

    // While it lives, the jobs that the main thread starts go to a mounted unit, whatever the settings say.
    // Without a volume: to any unit of that kind.
    class DirectUnit {
    public:
        explicit DirectUnit(UnitCode code, const char* volume = "");
        DirectUnit(const DirectUnit&) = delete;
        ~DirectUnit();

    private:
        const int formerCode_;
        const DString formerVolume_;
    };
    bool dispositivo_directo() const { return directCode_ != UNIT_None; }
    TConfigPuerto SettingsForJob(int portIndex) const;

private:
    mutable std::mutex mutex_;
    std::vector<std::unique_ptr<TProtocolo>> protocols_;
    int directCode_ = UNIT_None;
    DString directVolume_;
};

extern TListaProtocolos* const LProtocolos;
