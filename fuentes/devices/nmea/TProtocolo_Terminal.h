#pragma once
#include "devices/TProtocolo.h"
#include "devices/nmea/NmeaStream.h"

// The base of protocols whose devices talk in lines: it frames them, and reads live NMEA positions.
//
// A line is only handed out when its line feed has come. `attempts` counts the silences, each as long as the
// protocol's time-out, that are borne meanwhile.
class TProtocolo_Terminal : public TProtocolo {
public:
    // `start`: what a message begins with, or 0.
    TProtocolo_Terminal(const char* name, char start, int timeOut, const char* shortName, unsigned abilities);

    // Waits until the device sends something, unless the order only sends.
    bool ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS&, DeviceOrder order,
                  bool wait, TErrorPr& error) override;
    bool Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool, TErrorPr& error,
                               TEventoGPSMonitor& monitor) override;

    // The next sentence, from its "$" to its line feed; without `wait` only one that has come. `ms` is how
    // long it took.
    static bool Obten_rx_NMEA_MovingMap(TRscombase& port, DString& sentence, bool wait, int& ms,
                                        TErrorPr& error);

protected:
    static constexpr int kPatient = 8;  // attempts

    // without the line feed; false: none
    bool Obten__rx(TPuertoCom& port, DString& line, int attempts) const;
    DString RequireLine(TPuertoCom& port, int attempts = kPatient) const;

    // The next sentence of an exchange; false: the device is silent. Lines that are no sentences are passed
    // over, and so are damaged ones, which the port counts as lost unless they come again. Throws when
    // nothing else comes.
    bool Obten_rx_NMEA(TPuertoCom& port, TComandaNMEA& sentence, int attempts) const;
    void RequireSentence(TPuertoCom& port, TComandaNMEA& sentence, int attempts = kPatient) const;
    static void SendSentence(TPuertoCom& port, const TComandaNMEA& sentence);
    static TErrorPr SilenceError();

    bool Usar_WPL = false;

private:
    const char start_;
    const int timeOut_;
};
