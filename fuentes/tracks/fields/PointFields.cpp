// The fields of a point: what it knows itself, and what its track knows of it.
#include "base/DecimalMark.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/TThreadZKV.h"
#include "elements/TCoordsManager.h"
#include "elements/attachments/TContenedorManager.h"
#include "elements/fields/FieldFormat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TDatosExtraCampos.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"

namespace {

using Number = std::optional<double>;

// Altitudes below this count as missing, and the GPS and barometric fields give it as their number
// when they have none.
constexpr double kNoAltitude = -1000;

// Both arguments are worked out before the call, so the value is read even when it is missing and
// then dropped.
Number Unless(bool missing, double value) { return missing ? Number() : value; }

// These live in the waypoint attached to a point, not in the point. Reading and editing both
// branch on this list, so a new waypoint field belongs here.
bool IsOfWaypoint(TEnumCampo field) {
    return IsOneOf(field, {CAMPO_Description, CAMPO_NavIcon, CAMPO_NavNextSymbol, CAMPO_WaypointAttachedFiles,
                           CAMPO_WaypointLink});
}

// False: it is no number that a point keeps. `number` stays empty when this one has none.
bool StoredNumber(const TPuntVol& point, TEnumCampo field, Number& number) {
    // An altitude counts if it isn't below -1000 m, the point's altitude is valid and the source
    // isn't marked unknown. Failing any of these gives an empty number, never a 0.
    const auto altitude = [&](double metres, AltitudeSource source) {
        const bool known = IsAltitudeValid(point) && !IsAltitudeUnknown(point, source);
        return Unless(metres < kNoAltitude || !known, metres);
    };
    // Tells whether AlturaGPS is filled. If it isn't, the GPS and barometric fields both start
    // from the altitude that Altura() gives.
    const bool has_both = point.AlturaGPS > -8000;
    // Without satellites a fix is invalid, but a barometer beside them still tells the altitude.
    const auto barometric = [&](double metres) {
        // The same number in both places is no sign of a barometer, so it must pass the stricter
        // test of altitude(). With 500 m by GPS and 480 m by barometer an invalid fix still gives
        // 480; with 500 in both it gives none.
        const bool measured = has_both && point.AlturaBaro > -999 && point.AlturaBaro != point.AlturaGPS &&
                              !IsAltitudeUnknown(point, AltitudeSource::Barometric);
        return measured ? Number(point.AlturaBaro) : altitude(metres, AltitudeSource::Barometric);
    };
    // Follows the source chosen by the user, and gives barometric altitudes their more lenient
    // test.
    const auto shown_altitude = [&] {
        const AltitudeSource source = ChosenAltitudeSource();
        const double metres = point.Altura(source);
        return source == AltitudeSource::Barometric ? barometric(metres) : altitude(metres, source);
    };
    switch (field) {
        case CAMPO_AirSpeed:
            number = Unless(point.VelAire() <= 0, point.VelAire());
            break;
        case CAMPO_Joined:
            number = point.Estado.joined;
            break;
        case CAMPO_Altitude:
            number = shown_altitude();
            // What has no altitudes lies on the ground; one that is missing among others is unknown.
            if (!number && !AltitudeFromOthers(point))
                if (const auto ground = GroundBelow(point); ground > 0) number = ground;
            break;
        case CAMPO_GroundAltitude:
            number = GroundBelow(point);
            break;
        case CAMPO_Satellites:
            // Zero satellites is a real count; only negative numbers stand for unknown.
            number = Unless(point.Estado.satellites < 0, point.Estado.satellites);
            break;
        case CAMPO_DistanceFromStart:
            number = Unless(point.DistAcum < 0, point.DistAcum);
            break;
        case CAMPO_HeightAboveGround:
            number = shown_altitude();
            // Needs both altitudes: 850 m over ground at 600 m gives 250. If either is missing
            // there is no height, as a difference from an assumed 0 would look like a real one.
            if (const auto ground = GroundBelow(point); number && ground)
                *number -= *ground;
            else
                number.reset();
            break;
        case CAMPO_ValidXyPoint:
            number = point.Estado.valid_fix;
            break;
        case CAMPO_GpsAltitude:
            number = altitude(has_both ? point.AlturaGPS : point.Altura(), AltitudeSource::Gps);
            break;
        case CAMPO_BarometricAltitude:
            number = barometric(has_both ? point.AlturaBaro : point.Altura());
            break;
        case CAMPO_AccelerationX:
        case CAMPO_AccelerationY:
        case CAMPO_AccelerationZ:
            // The fields for X, Y and Z must stay consecutive, since their distance from the first
            // one is the index into the vector.
            number = point.Aceleraciones()[field - CAMPO_AccelerationX];
            break;
        case CAMPO_Temperature:
            number = Unless(!point.TieneTemperatura(), point.GetTemperatura());
            break;
        case CAMPO_HeartRate:
            number = Unless(!point.TieneHRMPulso(), point.GetHRMPulso());
            break;
        case CAMPO_Cadence:
            number = Unless(!point.TieneRPMCadencia(), point.GetRPMCadencia());
            break;
        case CAMPO_WheelSpeed:
            number = Unless(!point.TieneRPMVelocidad(), point.GetRPMVelocidad());
            break;
        // Leaves the field to the other sources. This differs from returning true with an empty
        // number, which ends the search.
        default:
            return false;
    }
    return true;
}

// The number that goes with the text "-". Since 0 and -1 can also be real values for some fields,
// callers have to look at `comun` to tell whether there was one.
double NumberForNone(TEnumCampo field) {
    if (IsOneOf(field, {CAMPO_GpsAltitude, CAMPO_BarometricAltitude})) return kNoAltitude;
    return IsOneOf(field, {CAMPO_Altitude, CAMPO_HeightAboveGround, CAMPO_Temperature}) ? 0 : -1;
}

// False: the track has to answer.
bool StoredField(TPuntVol& point, TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    value.valor = 0, value.texto = "";
    if (Number number; StoredNumber(point, field, number)) {
        value.valor = number.value_or(NumberForNone(field));
        // False here marks a field that is known but has no value at this point.
        value.comun = number.has_value();
        if (!number)
            value.texto = "-";
        else if (field == CAMPO_Satellites || field == CAMPO_ValidXyPoint)
            value.texto << int(*number);
        else
            point.Prepara_String_Campo(field, value, p);
        return true;
    }
    if (field == CAMPO_PointCoordinates) {
        if (point.Coord.Rellenado())
            point.Coord.Coord_a_String(value.texto, false,
                                       p.internacional ? int(Config->Coordenadas.Datum) : -1);
        // Points into the point itself, so it must not be used once the point is gone or has moved
        // in memory.
        value.objeto = &point.Coord;
        return true;
    }
    // Without a waypoint the answer is true with an empty text, so that the track isn't asked for
    // something that belongs to the point.
    if (IsOfWaypoint(field))
        return !point.Baliza() || point.Baliza()->Retorna_Val_Campo_Global2(field, value, p);
    TDatosExtraCampos* extra = point.ExtraCampos();
    return extra && extra->Busca(field) >= 0 && extra->Retorna_Val_Campo_Global2(field, value, p);
}

// One call works out the radius and both accelerations, and the field picks one of them. Any field
// other than the first two gets the sideways one.
double Acceleration(const TVolGPS& track, int i, TEnumCampo field) {
    float radius, sideways, forward;
    vector3D all;
    track.AceleracionesRadios_Punto(i, radius, sideways, forward, false, all);
    return field == CAMPO_SignedTurningRadius  ? radius
           : field == CAMPO_AccelerationVector ? forward
                                               : sideways;
}

// Those of the list before or at the point.
int WaypointsUpTo(const TVolGPS& track, int i) {
    // A binary search, so the list must be in order of Codigo. With waypoints at points 3, 10 and
    // 25, point 10 gives 2 and point 2 gives 0.
    const auto all = std::views::iota(0, track.Numero());
    return int(std::ranges::partition_point(all, [&](int k) { return track[k].Codigo <= i; }) - all.begin());
}

// Works out what a point can't tell alone, from its neighbours or from the track. The index must
// exist, as it isn't checked here; an empty result means that the field isn't one of these, or
// that there is no wind.
Number ComputedNumber(TVolGPS& track, TEnumCampo field, int i) {
    const TPuntVol& point = track.puntos[i];
    switch (int(field)) {
        case CAMPO_DateUtc:
        case CAMPO_TimeUtc:
            return point.Temps;
        case CAMPO_LocalDate:
        case CAMPO_LocalTime:
            // The track holds what is added to come to UTC, so it is subtracted here: with -3600
            // held, 12:00 UTC becomes 13:00.
            return point.Temps - track.Hora_Local_Vol();
        case CAMPO_GroundSpeed:
            return track.Velocidad_Punto(i);
        case CAMPO_WindSpeed:
            return Unless(track.Vel_Viento_Punto(i) <= 0, track.Vel_Viento_Punto(i));
        case CAMPO_WindDirection:
            // A direction means nothing without wind, so it depends on the speed. Degrees become
            // radians here, and EditStored turns them back.
            return Unless(track.Vel_Viento_Punto(i) <= 0, track.Dir_Viento_Punto(i) * kRadiansPerDegree);
        case CAMPO_VerticalSpeed:
            return track.Vario(i);
        case CAMPO_PointNumber:
            return i;
        case CAMPO_Heading:
            return track.Rumbo_Punto(i);
        case CAMPO_SignedTurningRadius:
        case CAMPO_AccelerationVector:
        case CAMPO_PointSidewaysAcceleration:
            return Acceleration(track, i, field);
        case CAMPO_Power:
            return track.Potencia_Punto(i);
        case CAMPO_DistanceFromPreviousPoint:
            // The first point is compared with itself, which gives 0 rather than reading before
            // the start.
            return point.DistAcum - track.puntos[std::max(i - 1, 0)].DistAcum;
        case CAMPO_GlideRatio:
            return track.Calcula_Fineza_Punto(i);
        case CAMPO_SpeedToFly:
            return track.Calcula_VelocidadMcCready(i);
        case CAMPO_SpeedToFlyDifference:
            // Compares with the speed through the air, or over the ground where no air speed is
            // stored. Advised 30 and flown 25 gives 5, to which FormatComputed adds "faster".
            return track.Calcula_VelocidadMcCready(i) -
                   (point.VelAire() > 0 ? point.VelAire() : track.Velocidad_Punto(i));
        case CAMPO_LiveSlope:
            return track.Calcula_Pendiente_Punto(i);
        case CAMPO_NavAttachmentNumber:
            return WaypointsUpTo(track, i);
        case CAMPO_LegDistanceFromPreviousWaypoint:
            // The search stops short of the point itself, so a waypoint there still shows the leg
            // that led to it. A negative result becomes point 0, which measures the first leg from
            // the start.
            return point.DistAcum -
                   track.puntos[std::max(FindPoint(track, TrackBox::kWaypoint, 1, i - 1, true), 0)].DistAcum;
        default:
            break;
    }
    // A registered field has no fixed number, so it is looked up by its key. The cheap comparison
    // comes first and spares ordinary fields that search.
    if (field < CAMPO_FirstRegistered || field != BuscaCampoRegistrado(kSpeedPerCadenceKey)) return {};
    // From metres per second to km/h: 9 m/s is 32.4 km/h, which at a cadence of 90 gives 0.36. At
    // 1 or below on either side the result is 0, so coasting doesn't divide by next to nothing.
    const double kmh = track.Velocidad_Punto(i) * 3.6, cadence = point.GetRPMCadencia();
    return kmh > 1 && cadence > 1 ? kmh / cadence : 0;
}

// Of a planned line, say: neither the time of its points is known, nor a speed.
bool LacksTime(const TVolGPS& track, const TPuntVol& point, TEnumCampo field) {
    // A track without a date can still have times, so the point must lack one as well. Dates
    // aren't listed here, as FormatComputed has its own text for them.
    if (!track.sin_fecha || point.Temps > 1) return false;
    return IsOneOf(field, {CAMPO_TimeUtc, CAMPO_LocalTime}) ||
           (field == CAMPO_GroundSpeed && point.VelSuelo <= 0);
}

// Expects the number in value.valor and an empty text, since some branches append to it.
void FormatComputed(TVolGPS& track, TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    const double number = value.valor;
    if (field == CAMPO_DateUtc || field == CAMPO_LocalDate) {
        // "No date"
        value.texto = track.sin_fecha ? DString(PtrIdiomaDef->Vuelos[102]) : DateText(TTemps(number));
        // Clears the number too, or a date that the track doesn't have would remain behind the
        // text.
        if (track.sin_fecha) value.valor = 0, value.comun = false;
    } else if (field == CAMPO_TimeUtc || field == CAMPO_LocalTime) {
        value.texto = MomentText(TTemps(number));
    } else if (field == CAMPO_PointNumber || field == CAMPO_NavAttachmentNumber) {
        value.texto << int(number);
    } else if (field >= CAMPO_FirstRegistered) {
        value.texto.Dsprintf("%.2f", number);
        if (!p.internacional) value.texto = WithDecimalMark(std::move(value.texto));
    } else {
        value.texto << number;  // for fields without a magnitude
        if (!p.internacional) value.texto = WithDecimalMark(std::move(value.texto));
        track.Prepara_String_Campo(field, value, p);
    }
    // The word replaces the sign: -5 is written as 5 with "slower" after it. An exact 0 gets no
    // word.
    if (field == CAMPO_SpeedToFlyDifference && number != 0) {
        if (value.texto.View().starts_with('-')) value.texto = value.texto.SubString(1);
        value.texto << " " << PtrIdiomaDef->Vuelos[number > 0 ? 268 : 269];  // "faster", "slower"
    }
}

// The other part of the moment stays.
void EditTime(TPuntVol& point, const TValCampo& value, bool date, bool local) {
    // Starts as a copy of the current moment, so that a part which the typed text doesn't set
    // keeps its value.
    TTemps time = point.GetTime(local), typed = time;
    // A text that can't be read leaves the point as it was. Without a text the number counts: a
    // date must be above 1, while a time of day may be 0, which is midnight.
    if (value.texto.strlen() ? !(date ? typed.Lee_Fecha_X(value.texto) : typed.Lee_Hora(value.texto))
                             : date && value.valor <= 1)
        return;
    if (!value.texto.strlen()) typed.SetSegs1970(value.valor);
    date ? time.Set_Fecha(typed) : time.Set_Hora(typed);
    // A time given to a point that has no date yet would leave the year at 0; the first day of
    // 1970 stands in for it.
    if (!time.Anyo) time.Set_Fecha(TTemps(1970, 1, 1, 0, 0, 0));
    // Must use the same `local` as the reading above, or the moment would shift by the time zone.
    point.SetTime(time, local);
}

// True means that the field is dealt with, not that something changed. False sends the caller on
// to the extra fields.
bool EditStored(TPuntVol& point, TEnumCampo field, const TValCampo& value) {
    // Emptying the box removes an altitude; without this case it would be stored as a number like
    // any other.
    const float number = float(value.valor), altitude = value.IsEmptied() ? TPuntVol::kNoAltitude : number;
    const int whole = TruncInt(value.valor);
    // Turns radians into whole degrees from 0 to 359. The second step is needed as % keeps the
    // sign: -90 becomes 270, and 360 becomes 0.
    const int degrees = (RoundIntI(value.valor / kRadiansPerDegree) % 360 + 360) % 360;
    switch (field) {
        case CAMPO_DateUtc:
        case CAMPO_LocalDate:
            EditTime(point, value, true, field == CAMPO_LocalDate);
            break;
        case CAMPO_TimeUtc:
        case CAMPO_LocalTime:
            EditTime(point, value, false, field == CAMPO_LocalTime);
            break;
        case CAMPO_GroundSpeed:
            point.VelSuelo = number;
            break;
        case CAMPO_AirSpeed:
            point.SetAirSpeed(number);
            break;
        case CAMPO_Joined:
            point.Estado.joined = whole & 1;
            break;
        case CAMPO_Altitude:
        case CAMPO_GpsAltitude:
        case CAMPO_NavAltitudeAboveSeaLevel:
            point.SetAlturaGPS(altitude);
            break;
        case CAMPO_WindSpeed:
            point.SetWindSpeed(number);
            break;
        case CAMPO_WindDirection:
            point.SetWindDirection(degrees);
            break;
        case CAMPO_VerticalSpeed:
            point.Vario = number;
            break;
        case CAMPO_Satellites:
            point.Estado.satellites = int8_t(whole);
            break;
        case CAMPO_Heading:
            // Kept in steps of two degrees, so that a full circle fits in a byte: 270 is stored as
            // 135, and 271 as 135 too.
            point.Estado.heading = uint8_t(degrees / 2);
            break;
        case CAMPO_ValidXyPoint:
            point.Estado.valid_fix = whole & 1;
            break;
        case CAMPO_BarometricAltitude:
            point.SetAlturaBaro(altitude);
            break;
        case CAMPO_AccelerationX:
        case CAMPO_AccelerationY:
        case CAMPO_AccelerationZ: {
            // The three are stored together, so the other two are read first and written back
            // unchanged.
            vector3D acceleration = point.Aceleraciones();
            acceleration[field - CAMPO_AccelerationX] = value.valor;
            point.SetAccelerations(acceleration);
            break;
        }
        case CAMPO_Temperature:
            point.SetTemperatura(number);
            break;
        case CAMPO_HeartRate:
            point.SetHRMPulso(whole);
            break;
        case CAMPO_Cadence:
            point.SetRPMCadencia(whole);
            break;
        case CAMPO_WheelSpeed:
            point.SetRPMVelocidad(number);
            break;
        default:
            // These follow from other data or are set elsewhere. Returning true for them keeps the
            // caller from creating extra fields under their numbers.
            return IsOneOf(field, {CAMPO_GroundAltitude, CAMPO_DistanceFromStart, CAMPO_PointNumber,
                                   CAMPO_PointCoordinates, CAMPO_NavAttachmentNumber});
    }
    return true;
}

// What doesn't follow from an invalid fix, nor speeds from a point without a place.
bool IsUnknown(const TVolGPS& track, const TPuntVol& point, TEnumCampo field) {
    const PointBlock& points = track.puntos;
    // The quick way out for ordinary points, as this is asked for each point that is read. It
    // holds only while the track has no points to pass over.
    if (points.IsFix(point) && points.IsAltitudeValid(point) && !points.passes_some_over) [[likely]]
        return false;
    // The two fields that name a source are judged by it; the rest follow the source that the user
    // chose.
    const AltitudeSource source = field == CAMPO_GpsAltitude          ? AltitudeSource::Gps
                                  : field == CAMPO_BarometricAltitude ? AltitudeSource::Barometric
                                                                      : ChosenAltitudeSource();
    // Height above ground and vertical speed follow from an altitude, so they are unknown along
    // with it.
    if (IsOneOf(field, {CAMPO_Altitude, CAMPO_GpsAltitude, CAMPO_BarometricAltitude, CAMPO_HeightAboveGround,
                        CAMPO_VerticalSpeed}))
        return !points.AltitudeCounts(point, source);
    const bool moves =
        IsOneOf(field, {CAMPO_GroundSpeed, CAMPO_Heading, CAMPO_SignedTurningRadius, CAMPO_AccelerationVector,
                        CAMPO_SidewaysAcceleration, CAMPO_Power, CAMPO_GlideRatio, CAMPO_SpeedToFly,
                        CAMPO_SpeedToFlyDifference, CAMPO_LiveSlope});
    // A track that has no positions at all isn't judged by them. Elsewhere a point without a place
    // keeps these values if it stores a ground speed of its own, unless its fix is marked invalid.
    return moves && track.con_posiciones && !points.IsFix(point) &&
           (points.IsInvalidFix(point) || point.VelSuelo <= 0);
}

// A sensor row repeats the place of the fix before it, and what follows from that.
int RowThatTells(const TVolGPS& track, int i, TEnumCampo field) {
    const PointBlock& points = track.puntos;
    // Most of the cost is spared here, as without such points each row speaks for itself.
    if (!points.passes_some_over) return i;
    while (i > 0 && points.IsSensorRow(points[i]) && IsUnknown(track, points[i], field)) i--;
    // Say rows 7 and 8 come from a sensor and follow a fix at 6: the heading of 8 is read at 6,
    // its heart rate at 8 itself. The walk may end at a point that knows nothing either, so
    // PointValue tests the result again.
    return i;
}

// Stretches the range over the points from `first` up to but not including `end`. Points without a
// value are passed over, and a range that met none stays empty.
void Widen(std::optional<std::pair<double, double>>& range, TVolGPS& track, TEnumCampo field, int first,
           int end) {
    for (int i = first; i < end; i++) {
        const Number value = track.PointValue(field, i);
        if (!value) continue;
        if (!range) range = {*value, *value};
        range = {std::min(range->first, *value), std::max(range->second, *value)};
    }
}

// Kept until the track changes, and carried on over appended points.
std::optional<std::pair<double, double>> WholeRange(TVolGPS& track, TEnumCampo field) {
    constexpr int kUnsettled = 64;  // the last points, whose values later ones may still change
    TrackCache& cache = track.Cache();
    auto kept = std::ranges::find(cache.ranges, field, &TrackCache::FieldRange::field);
    // Inserting may move the entries, so the iterator is taken anew from the result.
    if (kept == cache.ranges.end()) kept = cache.ranges.insert(kept, TrackCache::FieldRange());
    const unsigned long long epoch = EpochOf(track, field);
    // A new entry, another epoch or a track shorter than the settled part makes what is kept
    // useless, and the count starts again from the first point.
    if (kept->field != field || kept->epoch != epoch || kept->settled > track.NumeroPuntos())
        *kept = TrackCache::FieldRange(), kept->field = field, kept->epoch = epoch;
    if (kept->version == cache.version) return kept->of_all;
    // With 1000 points 936 are settled. After ten more, 936 to 945 join them and just the last 64
    // are read again. The maximum keeps the mark from moving back when points were removed, and
    // from going below 0 in a short track.
    const int settled = std::max(track.NumeroPuntos() - kUnsettled, kept->settled);
    // exchange() hands over the old mark as the start and stores the new one, so no settled point
    // is read twice.
    Widen(kept->of_settled, track, field, std::exchange(kept->settled, settled), settled);
    // The assignment yields of_all itself, which is then widened. The unsettled points never get
    // into of_settled, where a value that changes later could not be taken out.
    Widen(kept->of_all = kept->of_settled, track, field, settled, track.NumeroPuntos());
    kept->version = cache.version;
    return kept->of_all;
}

}  // namespace

// May be called often: once the key is found, nothing more happens. Away from the main thread
// nothing is registered, so the field may be missing until the main thread has called this.
void RegisterTrackFields() {
    // "Speed per cadence"
    if (TThreadZKV::InMainThreadNow() && BuscaCampoRegistrado(kSpeedPerCadenceKey) < 0)
        RegistraCampo(kSpeedPerCadenceKey, "{I291}", MAG_Scalar, OBJ_TrackPoint, -1, 1);
}

// ---- Asked of the point

bool TPuntVol::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    // Answered before the rest because it is measured now and is neither stored in the point nor
    // known to the track.
    if (field == CAMPO_ElementMemoryInUse) {
        value.valor = double(MemoriaUsada());
        return Prepara_String_Campo(field, value, p), true;
    }
    if (StoredField(*this, field, value, p)) return true;
    // The track needs the index, which the point doesn't know and has to ask for. A point without
    // a track, or one that the track doesn't find, can't answer and returns false.
    const int index = padre ? padre->Indice_Subobjeto(this) : -1;
    return index >= 0 && padre->Retorna_Val_Campo_Punto(field, index, value, p);
}

bool TPuntVol::Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) {
    if (IsOfWaypoint(field)) {
        // Creates the waypoint if there is none yet, as the edit needs somewhere to go.
        const bool accepted = CreateWaypoint().Modifica_Campo_Global2(field, value, error);
        if (!Baliza()->Es_Vacio()) return accepted;
        // An edit that leaves the waypoint empty, such as clearing its one text, takes it off the
        // point again. The point then reports the change itself, below.
        QuitaContenedor();
    } else if (EditStored(*this, field, value) ||
               CreateExtraFields().Modifica_Campo_Global2(field, value, error)) {
        // A signature vouches for the recorded data, so it can't outlive an edit of the point.
        // Edits of the waypoint don't come through here.
        if (padre) padre->Cancela_Firma(TVolGPS::kDropAnySignature);
    } else {
        return false;
    }
    TeModifiqueParam later{TVolGPS::kRecalculateLater};
    TeModifique(&later);
    return true;
}

bool TPuntVol::Campo_Global_Editable(TEnumCampo field) const {
    // A moment of 1 or less stands for none. The local date and time stay open to editing even
    // then, which is how such a point can be given a moment.
    if (field == CAMPO_DateUtc || field == CAMPO_TimeUtc) return Temps > 1;
    return IsOfWaypoint(field) ||
           IsOneOf(field, {CAMPO_AirSpeed, CAMPO_Joined, CAMPO_Altitude, CAMPO_WindSpeed, CAMPO_WindDirection,
                           CAMPO_VerticalSpeed, CAMPO_PointCoordinates, CAMPO_LocalDate, CAMPO_LocalTime,
                           CAMPO_ValidXyPoint, CAMPO_GpsAltitude, CAMPO_BarometricAltitude, CAMPO_Temperature,
                           CAMPO_HeartRate, CAMPO_Cadence, CAMPO_WheelSpeed});
}

// Gives the object behind a field for the two fields that have one, open to changes only if the
// point isn't read-only. Others give null.
TElementoGPS* TPuntVol::Retorna_Val_Campo_Elemento(TEnumCampo field) {
    if (field == CAMPO_WaypointAttachedFiles)
        return TContenedorManager::GetGlobalContenedorManager(this, !EsSoloLectura());
    if (field != CAMPO_PointCoordinates) return nullptr;
    return TCoordsManager::GetGlobalCoordsManager(Coord, this, !EsSoloLectura(),
                                                  Coord.alt > TBaliza::kNoAltitude);
}

void TPuntVol::Obten_Campos_Props(TCampos& fields) {
    AddFields(fields, {CAMPO_TrackGroupGeneral, CAMPO_PointCoordinates, CAMPO_WaypointGroupPosition,
                       CAMPO_TrackGroupAltitudes, CAMPO_TrackGroupSpeeds, CAMPO_TrackSensors,
                       CAMPO_WaypointAttachedFiles});
    InflaSubCampos(fields);
}

bool TPuntVol::AnyadeSubCampos(TCampos& fields, TEnumCampo group) {
    switch (group) {
        case CAMPO_TrackGroupGeneral:
            AddFields(fields, {CAMPO_PointNumber, CAMPO_Description, CAMPO_LocalDate, CAMPO_LocalTime,
                               CAMPO_DateUtc, CAMPO_TimeUtc, CAMPO_Joined, CAMPO_NavIcon});
            // The order of the test matters: the link can be asked for only once there is a
            // waypoint.
            AddFields(fields, {CAMPO_WaypointLink}, Baliza() && *Baliza()->GetURL());
            AddFields(fields, {CAMPO_ValidXyPoint, CAMPO_NavAttachmentNumber}, EsModoProto());
            return true;
        case CAMPO_TrackGroupSpeeds:
            AddFields(fields, {CAMPO_GroundSpeed, CAMPO_AirSpeed, CAMPO_VerticalSpeed});
            AddFields(fields,
                      {CAMPO_SpeedToFlyDifference, CAMPO_WindSpeed, CAMPO_WindDirection, CAMPO_SpeedToFly},
                      Registro.EsVarnoGPS_Ulsen());
            return true;
        case CAMPO_TrackGroupAltitudes:
            AddFields(fields, {CAMPO_Altitude, CAMPO_GpsAltitude, CAMPO_BarometricAltitude,
                               CAMPO_GroundAltitude, CAMPO_HeightAboveGround});
            return true;
        case CAMPO_TrackSensors:
            AddFields(fields, {CAMPO_Temperature, CAMPO_HeartRate, CAMPO_Cadence, CAMPO_WheelSpeed});
            return true;
        case CAMPO_WaypointGroupPosition:
            AddFields(fields, {CAMPO_DistanceFromStart, CAMPO_Heading});
            AddFields(fields, {CAMPO_LiveSlope}, Registro.EsVarnoGPS_Perdo());
            AddFields(fields, {CAMPO_Satellites});
            return true;
        default:
            return false;
    }
}

// ---- Asked of the track

std::optional<double> TVolGPS::PointValue(TEnumCampo field, int i) {
    // An index outside the track is no error here, just no value; Retorna_Val_Campo_Punto clamps
    // it instead.
    if (!puntos.Existe(i)) return {};
    if (IsOneOf(field, {CAMPO_DateUtc, CAMPO_TimeUtc, CAMPO_LocalDate, CAMPO_LocalTime}) &&
        std::abs(puntos.TimeAt(i) - puntos[i].Temps) > kWrongDate)
        return *ComputedNumber(*this, field, i) + (puntos.TimeAt(i) - puntos[i].Temps);
    // From here on `i` may be an earlier row, so the moment had to be dealt with before this line:
    // a sensor row has its own time.
    i = RowThatTells(*this, i, field);
    if (IsUnknown(*this, puntos[i], field)) return {};
    if (field == CAMPO_GroundSpeed && LacksTime(*this, puntos[i], field)) return {};
    // A stored field ends the search even when it is empty; asking further could find some other
    // number for what is in fact unknown. Then come the extra fields, and last what has to be
    // worked out.
    if (Number number; StoredNumber(puntos[i], field, number)) return number;
    if (const TDatosExtraCampos* extra = puntos[i].ExtraCampos())
        if (const int at = extra->Busca(field); at >= 0) return extra->datos[at].valor;
    return ComputedNumber(*this, field, i);
}

// Writes a field of one point with its text, going from the point to what the track computes from
// it and at last to the track's own fields.
bool TVolGPS::Retorna_Val_Campo_Punto(TEnumCampo field, int i, TValCampo& value, TParamsRetValCampo& p) {
    value.valor = 0, value.texto = "";
    if (!puntos.Numero()) return false;
    // In a track of 200 points, 500 gives the last one, 199. The empty track had to be ruled out
    // first, as there would be no such index.
    i = std::clamp(i, 0, puntos.Numero() - 1);
    if (field != CAMPO_WaypointAttachedFiles && StoredField(puntos[i], field, value, p)) return true;
    if (field == CAMPO_Section) {
        // The data of a section hang on its first point, so that one is looked up. A section
        // without data gives an empty name but still counts as answered.
        if (const TDatosTramoTrack* section = puntos[Punto_Inicio_Tramo(i)].DatosTramo())
            value.texto = section->Nombre;
        return true;
    }
    // The row before may answer for a sensor row here, whereas stored fields were read above from
    // the point itself.
    const Number number = ComputedNumber(*this, field, RowThatTells(*this, i, field));
    if (!number && (field == CAMPO_WindSpeed || field == CAMPO_WindDirection)) {
        value.valor = -1, value.texto = "-", value.comun = false;
        return true;
    }
    if (LacksTime(*this, puntos[i], field)) {
        value.texto = "-", value.comun = false;
        return true;
    }
    // Reached by fields that belong to the track as a whole, and by attached files, which were
    // kept from the point above so that the track's are shown.
    if (!number) return Retorna_Val_Campo_Global2(field, value, p);
    value.valor = *number;
    FormatComputed(*this, field, value, p);
    return true;
}

bool TVolGPS::Retorna_Val_Campo_Punto_2(TEnumCampo field, int, int i, TValCampo& value,
                                        TParamsRetValCampo& p) {
    return Retorna_Val_Campo_Punto(field, i, value, p);
}

bool TVolGPS::Retorna_Extremos_Campo(TEnumCampo field, double& min, double& max, bool international,
                                     int first, int last) {
    // Gives up rather than use the cache while a job has it; to the caller this looks like a field
    // without a range.
    if (cache_->in_job) return false;
    // Held to the end of the method, since the points and the kept ranges are read under it.
    TThreadBlockElem block(*this, false, "TVolGPS::Retorna_Extremos_Campo");
    std::optional<std::pair<double, double>> range;
    // Either bound makes it a partial range, which isn't kept. A negative `first` means from the
    // start, and a `last` that doesn't exist means to the end; otherwise `last` is included, hence
    // the + 1.
    if (first >= 0 || last >= 0)
        Widen(range, *this, field, std::max(first, 0), puntos.Existe(last) ? last + 1 : puntos.Numero());
    else if (field == CAMPO_Altitude && Vuelo_con_Alturas() && CurrentSums(*this))
        range = {altura_min, altura_max};
    else
        range = WholeRange(*this, field);
    // In a track without altitudes a range of exactly 0 to 0 is not a measurement but the lack of
    // one.
    const std::pair unknown(0.0, 0.0);
    if (!range || (field == CAMPO_Altitude && range == unknown && !Vuelo_con_Alturas())) return false;

    const auto shown = [&](double number) {
        return international
                   ? number
                   : Unidades.Convierte_a_Usuario(number, MagnitudeShown(field, Magnitud_Campo(field)));
    };
    // Put in order after the conversion, as a unit may run the other way: 2 and 4 m/s are about
    // 8:20 and 4:10 minutes per kilometre, so the slower speed has the larger number.
    std::tie(min, max) = std::minmax({shown(range->first), shown(range->second)});
    return true;
}

// The mean over the steps between two points, each weighted by its seconds or its metres. A
// cadence of 80 for 10 s and 90 for 30 s gives (800 + 2700) / 40 = 87.5.
bool TVolGPS::Retorna_Valor_Tramo(int first, int last, TEnumCampo field, TValCampo& value,
                                  TParamsRetValCampo& p, bool by_time) {
    // Taken before the next line, which may turn by_time off for a track without durations. Low
    // readings are then still left out, though distances are the weights.
    const bool of_sensor = by_time;
    by_time &= !duracion_nula;
    const bool known_at_end = by_time || Magnitud_Campo(field) == MAG_Slope;  // of each step
    double sum = 0, weights = 0;
    bool rests = false;  // such readings are left out, as in the mean of the whole track
    for (int i = std::max(first, 0); i < last && puntos.Existe(i + 1); i++) {
        const TPuntVol &a = puntos[i], &b = puntos[i + 1];
        // The point that ends a step must be joined to the one before it, so gaps in the track add
        // neither a value nor a weight.
        const Number number = b.Estado.joined ? PointValue(field, known_at_end ? i + 1 : i) : Number();
        if (!number) continue;
        if (of_sensor && *number <= 1) {
            rests = true;
            continue;
        }
        const double weight = by_time ? SecondsOfReading(a, b) : b.DistAcum - a.DistAcum;
        sum += weight * *number, weights += weight;
    }
    // If nothing was measured there is no answer, but a stretch spent wholly at rest has one,
    // which is 0. The test also keeps the division from a weight of nothing.
    if (weights < 0.000001 && !rests) return false;
    value.valor = weights < 0.000001 ? 0 : sum / weights;
    Prepara_String_Campo(field, value, p);
    return true;
}

void TVolGPS::Genera_String_Info_Campos(const TCampos& fields, int i, DString& text, int reference) {
    text = "";
    for (const TDatosCampo& entry : fields) {
        TValCampo value;
        TParamsRetValCampo with_unit{.con_unidad = true};
        if (entry.campo != CAMPO_DistanceFromSelectedPoint) {
            Retorna_Val_Campo_Punto(entry.campo, i, value, with_unit);
        } else if (i != reference && puntos.Existe(reference)) {
            // Signed: a point before the selected one gives a negative distance.
            value.valor = Distancia_Total_Hasta(i) - Distancia_Total_Hasta(reference);
            // The number is formatted as a distance from the start, which has the same magnitude.
            Prepara_String_Campo(CAMPO_DistanceFromStart, value, with_unit);
        } else {
            // At the selected point itself, or without one, the line is left out, name and all.
            continue;
        }
        DString name;
        Nombre_Campo(entry.campo, name);
        text.AddCommaSical("\r\n");
        text << name << (name.View().ends_with(':') ? " " : ": ") << value.texto;
    }
}

void TVolGPS::Hint_Elemento(THintElementoParams& p) {
    p.texto = "";
    // The text was emptied first, so a pointer that is over no point shows no hint.
    if (p.indice >= 0 && p.indice < puntos.Numero())
        Genera_String_Info_Campos(FieldList(Config->Campos.Campos_Hint_Track), int(p.indice), p.texto,
                                  int(p.selIndex));
}

DString TVolGPS::Comentario_Tramo_2(int, int i) {
    if (!puntos.Existe(i)) return {};
    const DString comment = PointComment(puntos[i]);
    // The point's own comment goes first; the name of the section shows only at the point that
    // holds its data.
    return !comment.strlen() && puntos[i].DatosTramo() ? puntos[i].DatosTramo()->Nombre : comment;
}

// A waypoint found ahead on the route takes precedence over the point's own icon, and
// from_waypoint tells the caller which of the two it got.
TDibIG* TVolGPS::Imagen_Tramo_2(int i, int, int& from_waypoint) {
    constexpr float kReach = 10000;
    int index;
    TStringNomFitx file;
    from_waypoint = 0;
    if (TWptsOverRoute* ahead = GetWptsOverRoute(false)) {
        for (TWptOverRoute& slot : *ahead) {
            if (slot.state != TWptOverRoute::Found || !slot.waypoint) continue;
            if (slot.point == TWptOverRoute::kNotSearched)
                slot.point = Localiza_Punto(0, slot.waypoint->Coord, kReach);
            // Any failure gets the one mark for it, so that it can't be taken for a slot still to
            // be searched.
            if (slot.point < 0) slot.point = TWptOverRoute::kNotOnTrack;
            if (slot.point == i) return from_waypoint = 1, slot.waypoint->GetIcon(index, file);
        }
    }
    return puntos.Existe(i) ? puntos[i].GetIcon(index, file) : nullptr;
}
