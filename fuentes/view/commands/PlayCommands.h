#pragma once

class TVisor_VarnoGPS;

// Playing tracks back: the document's play clock runs, and a mobile moves along each track of that time.
//
// A track that the user's receiver follows is his virtual partner. Its clock goes with his fixes, second for
// second, and needs no timer.

// "Modo_Animacion": what is painted of the tracks meanwhile.
enum PlayShows : int {
    PLAY_WholeTracks = 0,
    PLAY_NoTracks = 1,
    PLAY_WhatWasPlayed = 2,
    PLAY_WhatIsToCome = 3
};

void StartPlay(TVisor_VarnoGPS& view);  // the animator's track, from its time on
void PausePlay(TVisor_VarnoGPS& view, bool paused);
void Click_Command_Vuelos_Stop(TVisor_VarnoGPS& view);
bool AdvancePlay(TVisor_VarnoGPS& view, double elapsedMs);  // true: it goes on

void AdvanceVirtualPartner(TVisor_VarnoGPS& view);  // after a fix of the user's receiver
void Click_Command_MovingMap_Restart_Virtual_Partner(TVisor_VarnoGPS& view);  // beside him
