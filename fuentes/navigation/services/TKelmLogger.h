#pragma once
#include <memory>
#include <mutex>

#include "base/TTemps.h"

class TDatos_VarnoGPS;
class TRegistra;

// The journey log: what happened while navigating, one line each, in a file "log/dataYYYYMMDD.txt" for each
// day. It holds the user's positions, so it is only opened in prototype mode; until then nothing is written.
// Any thread may log events; NewTrackPoint and LogRouteData belong to the main one.
class TKelmLogger {
public:
    TKelmLogger();
    ~TKelmLogger();

    void InitLogger();  // opens today's file
    void Close();
    bool UsaBoolLogger();
    void SetNDIdentifier(const DString& serialNumber);
    void SetWarningCode(char letter, int number);  // of the translated text that was last looked up

    void LogNavigationMode(int viewMode);
    void LogJourneyStart(bool searched, bool fastest, int journey);
    void LogJourneyEnd(int journey);
    void LogFunctionOnOff(bool on, int command, bool internal);
    void LogRouteRecalculated(int count);
    void LogWarningMessage();
    void LogWarningMessage(const DString& text);
    void LogRouteData(TDatos_VarnoGPS& document);
    void NewTrackPoint(TDatos_VarnoGPS& document);  // LogRouteData, every ten seconds

private:
    void Open(const TTempsLocal& day);
    DString Head();
    void Write(const DString& record);

    std::mutex mutex_;
    std::unique_ptr<TRegistra> Registro;
    TTempsLocal Ultimo_Punto, Fecha_Log;
    DString Identificador = "0001", Codigo_Aviso;
};

extern TKelmLogger* const KelmLogger;
