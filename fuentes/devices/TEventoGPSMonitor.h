#pragma once
#include <atomic>
#include <functional>
#include <vector>

#include "base/TStringNomFitx.h"

class TEventoGPS;
class TMonitorProc;
struct TVectorTracksDisp;

// What a sink is told. Only numbers travel with a message: its text is in the progress monitor.
enum DeviceMessage : unsigned {
    DEVICE_LiveState = 5178,  // with DEVICE_StateChanged
    DEVICE_Connected = 5660,
    DEVICE_Failed = 5661,
    DEVICE_Ended = 5662,     // with 1 after a success
    DEVICE_Started = 5663,   // with the number of steps
    DEVICE_Progress = 5664,  // with a DeviceStep and the position
    DEVICE_Error = 5665,
    DEVICE_Text = 5673,
    DEVICE_ElementReceived = 5674,
    DEVICE_RoutesBegin = 5676,
    DEVICE_Satellites = 5677,
};
inline constexpr unsigned DEVICE_StateChanged = 4;
enum DeviceStep : int { STEP_Plain = 0, STEP_Record = 2, STEP_TrackPoint = 3 };

// A file that has been put on a unit. `known`: the one there that has its name, so that it got another.
struct SentFile {
    TStringNomFitx file, known;
};

// The progress, messages and cancel of one talk with a device. It belongs to the thread that talks; any
// thread may cancel.
struct TEventoGPSMonitor {
    static constexpr int kUnknownTotal = -1, kNextStep = -1;

    TEventoGPS* Sink = nullptr;  // either may be null
    TMonitorProc* Proc = nullptr;
    DString Texto_Fin = {};  // why it failed
    std::atomic<bool> Cancelado = false;
    std::function<int(const TVectorTracksDisp&)> FuncLista = {};  // asks the user for a track
    bool succeeded = false;
    DString notes = {};  // what he is to know after a success, one a line
    std::vector<SentFile> sentFiles = {};

    bool Cancelled() const;  // here, or in the progress monitor
    void ThrowIfCancelled() const;
    void TakeBackCancel();

    void Start(int total);
    void Progress2(DeviceStep step, int position = kNextStep);
    void Actu_Str_Paquetes();
    void Mensaje_Usuario(const char* text);
    void Mensaje_Error(const char* text);
    void AddNote(const char* text);
    void Post(DeviceMessage message, int a = 0, int b = 0);

    void PostInitOkVersion(const char* version);
    void PostSetErrMessage(const char* text);
    void Mensaje_Fin(bool ok, const char* text);

    int Syncro_Ejecuta_Lista_Tracks_Descargar(const TVectorTracksDisp& tracks);  // a number or a TrackChoice
};
