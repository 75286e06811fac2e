/*
 * Tells at what time another track or route is shown while `track` is played.
 */
#include "document/TDatos_VarnoGPS.h"
#include "settings/TConfig.h"
#include "tracks/TTrackRutaBase.h"

TTempsUTC TAnimador09::TempsVol(const TTrackRutaBase& other) const {
    if (Config->Play.Animation_Time_Mode == 0 || !track || track == &other) return tiempo;
    // Started at 10:00 and now at 10:20, `track` puts one that started at 14:00 at 14:20.
    return other.Hora__Salida() + (tiempo - track->Hora__Salida());
}
