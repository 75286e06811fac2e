#pragma once
#include "base/TTemps.h"

class TVolGPS;

inline constexpr float kUnknownTotal = -999.9321f;  // a figure of a track that isn't known yet

// The figures of a track file, kept by lists of files without the points. Metres, m/s and seconds.
class TVolGPSresum {
public:
    TTempsUTC salida, llegada;
    float distancia = kUnknownTotal, distancia_3d = kUnknownTotal, velocidad_max = kUnknownTotal;
    float ascenso = kUnknownTotal, ascenso2 = kUnknownTotal;      // climb, descent
    float vel_media = kUnknownTotal, vel_media2 = kUnknownTotal;  // while moving, over all the time
    double tiempo_parado = 0;
    int ancho_resumen = 0;

    TVolGPSresum() = default;
    explicit TVolGPSresum(const TVolGPS& track) { *this = track; }
    TVolGPSresum& operator=(const TVolGPS& track);  // its summary members as they are
};
