#pragma once
#include <string>

#include "formats/sentences/TErrorPr.h"

class TPuertoCom;

// Garmin's packets on a serial line (link protocol L001): DLE, id, size, data, checksum, DLE, ETX, with each
// DLE in between doubled. Each packet is acknowledged before the next one goes. Failures are thrown as
// TErrorPr.
namespace garmin {

enum Pid : int {
    PID_Ack = 6,
    PID_Command = 10,
    PID_TransferComplete = 12,
    PID_DateTime = 14,
    PID_Position = 17,
    PID_Refusal = 21,
    PID_Records = 27,
    PID_RouteHeader = 29,
    PID_RouteWaypoint = 30,
    PID_TrackPoint = 34,
    PID_Waypoint = 35,
    PID_RouteWaypointL002 = 39,
    PID_WaypointL002 = 43,
    PID_Pvt = 51,
    PID_RouteLink = 98,
    PID_TrackHeader = 99,
    PID_Satellites = 114,
    PID_MoreProductData = 248,
    PID_Capabilities = 253,
    PID_ProductRequest = 254,
    PID_ProductData = 255,
};

enum Command : int {
    COMMAND_Position = 2,
    COMMAND_Routes = 4,
    COMMAND_Time = 5,
    COMMAND_Tracks = 6,
    COMMAND_Waypoints = 7,
    COMMAND_PowerOff = 8,
    COMMAND_StartPvt = 49,
    COMMAND_StopPvt = 50,
};

struct TPaqueteDatosGarmin {
    int pid = 0;
    std::string datos;

    static TPaqueteDatosGarmin OfNumber(Pid pid, int value);  // in two bytes
    int Number() const;                                       // ... of the first two, without a sign
    bool operator==(const TPaqueteDatosGarmin&) const = default;
    DString StrInfo() const;

    std::string Genera_Str() const;           // its frame, as it is sent
    void Rellena_Rx(std::string_view frame);  // from one whose doubled bytes are single again
};

void Transmite(TPuertoCom& port, const TPaqueteDatosGarmin& packet);
void Acknowledge(TPuertoCom& port, int pid);
// A time-out below 1 is that of the settings. Recibe answers false for silence, noise and refusals; it too
// throws for a damaged frame.
bool Recibe(TPuertoCom& port, TPaqueteDatosGarmin& packet, TErrorPr& error, int timeOut = 0);
TPaqueteDatosGarmin RecibeTh(TPuertoCom& port, int timeOut = 0);
// Sends, and waits for the acknowledgement. `skip`: one other packet may come before it.
void TransrecACK(TPuertoCom& port, const TPaqueteDatosGarmin& packet, bool skip = false);
void SendCommand(TPuertoCom& port, Command command, bool skip = true);

}  // namespace garmin
