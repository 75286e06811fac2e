#pragma once
#include "elements/fields/FieldNumber.h"
#include "tracks/TPuntVol.h"

// The values of a track or route at one moment, between its points (Datos_Por_Tiempo).
//
// The caller sets `wanted`; what he doesn't want may stay as it was. Metres, m/s, seconds and radians.
struct TDatosPuntoTrack {
    enum : unsigned {
        kPosition = 0x01,  // with its altitude, and the distance from the start
        kSmoothCourse = 0x02,
        kAirSpeed = 0x04,
        kGroundAltitude = 0x08,
        kGpsAltitude = 0x10,
        kBaroAltitude = 0x20,
        kBank = 0x40,
        kVario = 0x100,
        kSpeed = 0x200,
        kHeartRate = 0x400,
        kSection = 0x800,
        kField = 0x1000,
        kCourse = 0x2000,
        kAsBearing = 0x4000,  // the course clockwise from north, not counter-clockwise from east
    };
    unsigned wanted = kPosition;
    TEnumCampo field = kNoField;  // for kField

    TPuntoCoord position;
    double distance = 0;
    float course = 0, bank = 0;
    float speed = 0, air_speed = 0, vario = 0;
    float ground_altitude = 0, gps_altitude = 0, baro_altitude = 0;
    float heart_rate = 0;
    double field_value = 0;
    TContenedor* attachments = nullptr;  // of the point ahead, else of its section; the track's
    double time_in_section = 0;
    bool beyond_end = false;    // more than a second after the last point
    bool interpolated = false;  // false: at or before the first point
    TFlagsPunt flags;           // of the point ahead
};
