/*
 * Shared limits, units and small helpers for the mobile's sources: angles are in radians, speeds
 * in metres per second, and an altitude below the lowest one counts as missing.
 */
#pragma once
#include <numbers>

#include "document/TDatos_VarnoGPS.h"
#include "geo/positions/Distances.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "settings/TConfig.h"

// What the sources of the mobile share.

constexpr double kRightAngle = std::numbers::pi / 2;
constexpr double kKmhPerMs = 3.6;
enum RecordedAltitude : int { ALTITUDE_Ground = 4, ALTITUDE_Depth = 5 };  // "Modo_Altura_Grabacion"

constexpr float kLowestAltitude = -999;  // below it there is none

inline TTempsUTC UtcNow() {
    TTempsUTC now;
    now.Set_Ahora();
    return now;
}

inline bool AreOpposed(double course, double other) {
    return std::abs(Diferencia_Rumbos(course, other)) > kRightAngle;
}

// Climbs the parents; an element lies in itself, too.
inline bool LiesIn(const TElementoGPS* e, const TElementoGPS* holder) {
    while (e && e != holder) e = e->padre;
    return e;
}
