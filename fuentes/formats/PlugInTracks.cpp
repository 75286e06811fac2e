/*
 * Turns the point records of a plug-in into points of a track, and points back into records. The
 * loader carries the track in hostContext, where the callback finds it, appends one point and has
 * Lee_PlugIn fill it. Header texts are taken only while the track has no points, but a sport
 * whenever a header brings one.
 */
#include "formats/PlugInTracks.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "formats/SportNames.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/KeptGpx.h"
#include "tracks/TVolGPS.h"

TDataLoaderPlugIn ReceiverOfPoints(TVolGPS& track) {
    TDataLoaderPlugIn loader;
    loader.hostContext = &track;
    loader.NewPoint = VarnoPCallbackNewPointTrk;
    return loader;
}

int VarnoPCallbackNewPointTrk(TDataLoaderPlugIn* loader, TDataHeaderPlugIn* header, TDataPointPlugIn* point) {
    constexpr int kMostReserved = 1 << 20;  // the count may come from a damaged file
    TVolGPS& track = *static_cast<TVolGPS*>(loader->hostContext);
    if (track.NumeroPuntos() == 0 && header) {
        track.puntos.Num_Maximo(std::clamp(header->pointCount, 0, kMostReserved));
        track.nombre_corto = header->name;
        track.comentarios = header->secondText;
        track.despegue = header->thirdText;
    }
    if (header && header->sport) TakeSport(track, header->sport);
    // 0 is unknown, until a power meter has told something.
    const bool hasPower =
        VARNO_HAS(point, TDataPointPlugIn, power) &&
        (point->power > 0 || (track.NumeroPuntos() && !KeptText(track.puntos.Last()).empty()));
    // `hasPower` has to look at Last() before this adds a point. Powers of 0, 180 and 0 are kept
    // as none, 180 and 0, since the third finds text on the second.
    TPuntVol& added = track.puntos.Anyade();
    if (hasPower) {
        KeptPointText kept;
        kept.AddPower(point->power);
        SetKeptText(added, kept.Take());
    }
    return added.Lee_PlugIn(*point);
}

bool TPuntVol::Lee_PlugIn(const TDataPointPlugIn& record) {
    constexpr float kZeroCelsius = 273.15f;
    // NaN in either coordinate marks a point without a position; the record's distance is used for
    // such points only.
    const bool placed = !std::isnan(record.latitude) && !std::isnan(record.longitude);
    if (placed &&
        !ImportPosition(DatumShift(kWgs84, kInternalDatum), record.longitude, record.latitude, Coord))
        return false;
    SetAlturaGPS(float(record.altitude));
    AlturaBaro = float(record.secondAltitude);
    Coord.alt = Altura();
    Temps = record.time;
    // `size` tells how far the record reaches. One that ends before heartRate has none of the
    // fields below, so they must not be read; the check on speed does the same for the rest.
    if (record.size <= int(offsetof(TDataPointPlugIn, heartRate))) return true;
    SetHRMPulso(record.heartRate);
    if (record.cadence) SetRPMCadencia(record.cadence);
    if (record.temperature) SetTemperatura(float(record.temperature) + kZeroCelsius);
    if (record.size <= int(offsetof(TDataPointPlugIn, speed))) return true;
    if (!placed) DistAcum = record.distance;
    if (record.speed > 0) VelSuelo = float(record.speed);
    return true;
}

void TPuntVol::Guarda_PlugIn(TDataPointPlugIn& record) const {
    constexpr float kNoGpsAltitude = -8000;
    record.longitude = Coord.Lon();
    record.latitude = Coord.Lat();
    record.time = Temps;
    const float stored = StoredAltitude(*this);
    // Unless both altitudes are usable, the two fields get the same stored one.
    const bool both = IsAltitude(stored) && AlturaGPS > kNoGpsAltitude;
    record.altitude = both ? AlturaGPS : stored;
    record.secondAltitude = both ? AlturaBaro : stored;
}
