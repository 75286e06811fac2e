#pragma once
#include "tracks/TTipoMovingMap.h"

// The numbers that the moving map shares with the settings and with the window.

// `Config->Estado_Ploteo`.
enum RecordingState : int { RECORDING_Paused = -1, RECORDING_Off = 0, RECORDING_On = 1 };

// "XX_OffRoadOnRoadMode" and "Vehicle_Type".
enum NavigationMode : int { NAVIGATION_OffRoad = 0, NAVIGATION_OnRoad = 1 };
enum VehicleType : int { VEHICLE_Foot = 0, VEHICLE_Bicycle = 1, VEHICLE_Car = 2, VEHICLE_Boat = 3 };

enum LivePort : int { PORT_All = -1, PORT_Gps = 0, PORT_SecondGps = 1, PORT_Friends = 2, PORT_Count = 3 };

// The message by which the moving map calls the main thread, and its codes. The parameter is the port.
constexpr unsigned kLiveMessage = 5178;
enum LiveCode : unsigned {
    LIVE_Error = 1,        // the port has given up
    LIVE_Position = 4,     // fixes wait, or the port's state has changed
    LIVE_DataChanged = 5,  // a mobile or a track has come
    LIVE_SaveFailed = 6,   // of a recording
    LIVE_Found = 7,        // the automatic protocol has found a receiver
};

bool IsOnRoad();
// Each mode has its own vehicle. Until one is chosen there, the one chosen for the other mode goes along;
// only boats don't, nor does it take the place of one.
void RememberVehicle();   // it has been chosen for this mode
void TakeVehicleAlong();  // this mode has just begun
bool IsRecording();       // and not paused
bool IsPortSimulated();   // the GPS is set to be a played track
