#pragma once
#include "base/TTemps.h"

class TFicheroZKV;
class TValCampo;
class TVolGPS;
struct TParamsRetValCampo;
enum TEnumCampo : int;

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

    // ---- In lists and in the map index (formats/) ----
    TDifTemps Duracion() const;  // 0 unless both times are known
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) const;
    TFicheroZKV& GuardaBinIM(TFicheroZKV& file) const;  // its times are good to some two minutes
    bool LeeBinIM(TFicheroZKV& file);
};
