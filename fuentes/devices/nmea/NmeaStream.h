#pragma once
#include <map>
#include <string>

#include "base/Platform.h"
#include "formats/sentences/TComandaNMEA.h"

// Turns the sentences of one receiver into fixes, and remembers what they need of each other. All talkers
// count alike. Its memory is bounded.
class NmeaStream {
public:
    // Reads it into the fix. True: the fix is complete. One with a wrong checksum is passed over while the
    // settings ask for checksums.
    bool Trata_Sentencia_NMEA(const char* sentence, TDatosGPSActual& fix, const TConfigPuerto& port,
                              TErrorPr& error);

    // It talks, but for some seconds, and so many sentences of no use, it has given no position.
    bool LacksPosition(int sentences) const;

    bool Usar_GLL = true;     // until a better sentence has given a fix
    bool Usar_WPL = false;    // a radio tells of others' positions so
    int withoutPosition = 0;  // sentences that were of no use; the reader resets it

private:
    struct Cycle {
        DString gathering, complete;
    };

    bool ReadPosition(TDatosGPSActual& fix, const TConfigPuerto& port, bool& complete);
    bool ReadInstrument(TDatosGPSActual& fix, bool& complete);
    void GatherSatellites(TDatosGPSActual& fix);
    void GatherActiveSatellites(TDatosGPSActual& fix);

    TComandaNMEA sentence_;
    double lastPosition_ = GetTickCountAdvD();  // also one that a sentence declares invalid
    float depth_ = -1;                          // of a sounder; it stands for the altitude
    std::map<std::string, Cycle> cycles_;       // of GSV sentences, by talker
    unsigned activeTick_ = 0;                   // of the last GSA sentence
};
