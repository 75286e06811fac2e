#pragma once
#include <string>
#include <vector>

#include "base/DString.h"

class TBaliza;
class TPuertoCom;
class TPuntVol;
struct TEventoGPSMonitor;

// One record of a binary transfer: big-endian, in WGS 84.
struct TDatoMLR {
    std::string bytes;

    void Lee_Punto_Track(TPuntVol& point, bool barometric) const;
    void Lee_Baliza(TBaliza& waypoint) const;
};

// One packet of an MLR receiver's binary transfer, which is a start, packets of records, and an end. Reading
// throws TErrorPr.
class TPaqueteMLR {
public:
    enum Kind : char { kTracks = 'T', kWaypoints = 'W', kRoutes = 'R' };
    enum Type { kStart = 1, kData = 2, kEnd = 3 };

    // Waits for the start of that kind until the user cancels; bytes before it are passed over.
    void Lee_Inicio(TPuertoCom& port, Kind wanted, const TEventoGPSMonitor& monitor);
    void Lee(TPuertoCom& port, const TEventoGPSMonitor& monitor, bool resynchronise = false);
    DString StrInfo() const;

    int number = 0;
    char kind = 0;
    Type type = kData;
    std::vector<TDatoMLR> records;

private:
    void Lee_Datos(TPuertoCom& port, int count);
};
