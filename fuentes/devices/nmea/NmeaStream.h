#pragma once
#include <array>
#include <map>
#include <string>

#include "base/Platform.h"
#include "formats/sentences/TComandaNMEA.h"
#include "formats/sentences/TDatosGPSActual.h"

// Turns the sentences of one cable into fixes, and remembers what they need of each other. Its memory is
// bounded.
class NmeaStream {
public:
    // Reads it into the fix. True: the fix is complete. One with a wrong checksum is passed over while the
    // settings ask for checksums.
    bool Trata_Sentencia_NMEA(const char* sentence, TDatosGPSActual& fix, const TConfigPuerto& port,
                              TErrorPr& error);

    // It has instruments that may repeat the other one's places.
    void StandBehind(const NmeaStream& receiver) {
        lastOfReceiver_ = std::max(lastOfReceiver_, receiver.lastOfReceiver_);
    }

    // What its instruments have told isn't known any more once they are silent.
    void ForgetOldValues(TDatosGPSActual& fix);

    // It talks, but for some seconds, and so many sentences of no use, it has given no position.
    bool LacksPosition(int sentences) const;

    // Instruments on the same cable go on, but the receiver has given no position for some seconds. True once
    // a second.
    bool OnlyInstrumentsTalk();

    bool Usar_GLL = true;     // until a better sentence has given a fix
    bool Usar_WPL = false;    // a radio tells of others' positions so
    int withoutPosition = 0;  // sentences that were of no use; the reader resets it

private:
    struct Cycle {
        DString gathering, complete;
    };

    static constexpr std::array kValues = {
        &TDatosGPSActual::Hay_Vario,       &TDatosGPSActual::Hay_Altura_Baro,
        &TDatosGPSActual::Hay_Vel_Aire,    &TDatosGPSActual::Hay_Temperatura,
        &TDatosGPSActual::Hay_Viento,      &TDatosGPSActual::Hay_Instr_F,
        &TDatosGPSActual::Hay_Vel_Agua,    &TDatosGPSActual::Hay_Temp_Agua,
        &TDatosGPSActual::Hay_Profundidad, &TDatosGPSActual::Hay_Viento_Rel,
        &TDatosGPSActual::Hay_Rumbo_Proa};

    static bool IsOld(double tick);
    bool ReadPosition(TDatosGPSActual& fix, const TConfigPuerto& port, bool& complete);
    bool ReadInstrument(TDatosGPSActual& fix, bool& complete);
    bool ReadValues(TDatosGPSActual& fix, bool& complete);
    bool ReadDepth(TDatosGPSActual& fix);
    void GatherSatellites(TDatosGPSActual& fix);
    void GatherActiveSatellites(TDatosGPSActual& fix);

    TComandaNMEA sentence_;
    double lastPosition_ = GetTickCountAdvD();  // also one that a sentence declares invalid
    double lastOfReceiver_ = 0;                 // tick count: a valid one, not repeated by an instrument
    bool lastWasInstrument_ = false;
    double toldAlone_ = 0;                        // tick count: OnlyInstrumentsTalk was true
    std::array<double, kValues.size()> heard_{};  // tick counts; 0: not from this stream
    double depthWithOffset_ = 0;                  // tick count: the last one
    std::map<std::string, Cycle> cycles_;         // of GSV sentences, by talker
    unsigned activeTick_ = 0;                     // of the last GSA sentence
};
