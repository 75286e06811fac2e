#pragma once
#include "files/ini/TvarConfig.h"

// The devices that the program talks to, up to four, in section "Com" of the settings. Numbers have a meaning
// (0 the GPS, 1 a second one, 2 the friends), and some may be free.
//
// Main thread. A job that runs a device works on a copy of its record; what it changes comes back through the
// main thread.

// What "puerto" means beside a serial port counted from 0 (COM1).
enum SpecialPort { PORT_Automatic = -101, PORT_USB = -102, PORT_Internet = -103, PORT_Track = -104 };

struct TConfigPuerto {
    TConfiguracion* store;
    int puerto = 0;
    int protocol = 0;           // place in the list of protocols, used without `protocolName`
    int firstPort = -1;         // where the automatic search begins
    int velocidad = -1;         // bits a second; -1: 4800
    DString texto;              // while the port is open; not stored
    int auxPort = -2;           // read, too, when 0 or more
    int auxPort2 = -2;          // the same, at the main speed
    int datum = 0;              // of the positions that come and go
    double altitudeOffset = 0;  // metres, added to the altitudes received
    DString protocolName;
    bool ellipsoidAltitude = false;  // altitudes are above the ellipsoid
    int auxSpeed = -1;               // 0 or less: as the main port

    explicit TConfigPuerto(TConfiguracion* store = nullptr) : store(store) {}

    bool Lee(int i);  // false: nothing usable is stored under that number
    void Guarda(int i);
    DString Descripcion() const;  // "NMEA COM1", in the user's language

    // Filled by the devices. -1, "": unknown.
    static inline int (*FindProtocol)(const char* name) = nullptr;
    static inline const char* (*ProtocolName)(int protocol) = nullptr;
};

class TConfigPuertos {
public:
    TintConfig Num_Puerto_Extra;
    TboolConfig ConfigReadOnly;
    TintConfig total_puertos;

    explicit TConfigPuertos(TConfiguracion& store);

    void Lee();
    void Guarda();
    TConfigPuerto& operator[](int i);  // a new record where there was none
    bool Existe(int i) const { return ports_.Existe(i); }
    int Numero() const { return total_puertos; }

    // All of these store the list.
    int Anyade(TConfigPuerto& port, int i);  // takes it over, in place of the one that was there
    void Elimina(int i);
    void Solo_1_Puerto(TConfigPuerto& port);                                 // a copy of it
    void SetConfigComm(int i, DString& port, DString& protocol, int speed);  // "COM3", "USB"

private:
    TConfiguracion& store_;
    VectorP<TConfigPuerto> ports_;
};
