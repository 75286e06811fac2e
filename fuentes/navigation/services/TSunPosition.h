#pragma once
#include "base/TTemps.h"
#include "geo/positions/TPuntoCoord.h"

enum SunPositionAlgotithm : int { SUN_Noaa = 0, SUN_NoaaFull = 1, SUN_Serviastro = 2 };

// Sunrise and sunset (UTC) at a place and date; with the full NOAA formulas also where the sun stands.
//
// The sunset always follows the sunrise. Where the sun stays up or down all day both are empty times. A
// question close to the last one in place and time keeps its answer. Angles are degrees.
class TSunPosition {
public:
    TSunPosition() = default;
    TSunPosition(const TPuntoCoord& place, int day, int month, int year) { calcSun(place, day, month, year); }
    TSunPosition(const TPuntoCoord& place, const TTempsUTC& time) { calcSun(place, time); }

    void calcSun(const TPuntoCoord& place, int day, int month, int year);
    void calcSun(const TPuntoCoord& place, const TTempsUTC& time);
    void SetAlgorithm(SunPositionAlgotithm algorithm);

    void getSunRise(TTempsUTC& time) const { time = Salida; }
    void getSunSet(TTempsUTC& time) const { time = Puesta; }
    bool IsSunOn(const TTempsUTC& time) const;  // also some days before or after

    // Of the NOAA formulas. The first two are in minutes, solar noon from 0:00 UTC.
    double Mediodia = 0, Ecuacion_Tiempo = 0, Declinacion = 0;
    double Azimut = -1, Elevacion = -1;  // -1 at night
    double Cenit = 0, Cos_Cenit = 0;

private:
    bool MustRecalculate(const TPuntoCoord& place, bool withTime, const TTempsUTC& time);
    void CalSunNOAA();
    void CalSunNOAAFull();
    void CalSunServiastro();
    void SetDay(double riseHours, double setHours, double declination);

    SunPositionAlgotithm Algoritmo = SUN_Serviastro;
    TTempsUTC asked_;
    double Longitud = 0, Latitud = 0;
    TTempsUTC Salida, Puesta;
    bool polarDay_ = false;
};
