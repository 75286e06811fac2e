#pragma once

class TVisor_VarnoGPS;
class TVolGPS;

// Starting, pausing and stopping the recording of the trip. Its track stays open until the next one begins.

enum RecordingOrder : int {
    RECORD_Toggle = -10,   // between recording and the pause
    RECORD_OnlyStop = -2,  // the navigation goes on
    RECORD_Pause = -1,     // also a toggle
    RECORD_Stop = 0,
    RECORD_Start = 1,
    RECORD_StartQuietly = 2,
};

// Ending the navigation also ends a recording that began with it, but not one that the user had started.
struct TripOrigin {
    bool navigation = true;
};

// Not while it only stands by, without live positions.
bool IsTripRecorded(TVisor_VarnoGPS& view);

// `interactive`: the user has asked for it, and is told.
void Click_Command_MovingMap_Activar_Ploteo(TVisor_VarnoGPS& view, RecordingOrder order, bool interactive);
void Click_Command_MovingMap_StopTrackSaveClose(TVisor_VarnoGPS& view, bool off);
void Click_Command_MovingMap_Resetear_Todos(TVisor_VarnoGPS& view);

// A navigation or training begins: its preview is shown and the trip recorded, as the settings say.
// `restart`: as a new trip.
void CheckStartTripLog(TVisor_VarnoGPS& view, bool navigating, bool restart);
void CheckStopTripLog(TVisor_VarnoGPS& view, bool show);
void Moving_Map_Save_TripLog(TVisor_VarnoGPS& view);

// Where the user names his recordings himself he is asked now; if he cancels, nothing is recorded.
void Carga_Track_Movingmap(TVisor_VarnoGPS& view);
