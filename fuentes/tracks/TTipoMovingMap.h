#pragma once

// What a mobile of the moving map stands for.
enum TTipoMovingMap : int {
    MOBILE_Receiver = 0,  // the user's own, or a unit of a fleet
    MOBILE_Player = 3,    // a track or route that is played
    MOBILE_Friend = 4,
};
