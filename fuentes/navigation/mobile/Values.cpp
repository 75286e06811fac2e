// The data fields of a mobile.
#include "base/Pace.h"
#include "base/Platform.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TDatosExtraCampos.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/TListaGeoCodes.h"
#include "maps/mapset/TCjtoCharts.h"
#include "navigation/mobile/MobileParts.h"
#include "routing/guidance/NavigationSymbols.h"
#include "tracks/TDatosPuntoTrack.h"
#include "waypoints/routes/TRuta.h"
#include "waypoints/routes/TRutaOnRoad.h"

namespace {

constexpr double kDay = 86400;
constexpr unsigned kBetweenDepthsMs = 3000;
// Floors for what is believed: a depth or a slope under -2 counts as unknown, while slightly
// negative ones are still shown.
constexpr double kLowestDepth = -2, kSteepestDescent = -2;
// Shown as the glide ratio when the height difference is under 1, where the division would give
// huge or infinite numbers.
constexpr double kLevelGlide = 100;
constexpr double kErrorPerHdop = 3;
constexpr int kSatellitesOfFullSignal = 6;
constexpr int kNightInTunnels = 2;  // a bit of "Vision_Nocturna__Auto"
constexpr const char* kNoTime = "--:--:--";

// These numbers are themselves the answer of the night vision field, as value and as text, so
// changing them changes what its readers get.
enum Daylight { LIGHT_Day = 1, LIGHT_Night = 2, LIGHT_Tunnel = 3 };

// Standing() reads this table before it matters whether the mobile is active. The table below is
// read by Counters(), hence for an active mobile alone. Moving a row from one to the other changes
// when its field has an answer.
constexpr std::pair<TEnumCampo, ETiposOdometro> kStandingOdometers[] = {
    {CAMPO_TripDistance, ODO_Trip},
    {CAMPO_TotalDistance, ODO_Total},
    {CAMPO_NavTripDistance2, ODO_TotalB},
    {CAMPO_NavEnergySpent, ODO_Energy},
    {CAMPO_NavEnergySpentClimbing, ODO_EnergyB},
};
constexpr std::pair<TEnumCampo, ETiposOdometro> kOdometers[] = {
    {CAMPO_TrackTotalClimb, ODO_Climb},
    {CAMPO_TrackTotalDescent, ODO_Descent},
    {CAMPO_NavCO2, ODO_Co2},
    {CAMPO_NavCO2SinceStart, ODO_Co2B},
    {CAMPO_CurrentSectionDistance, ODO_Section},
    {CAMPO_CurrentSectionClimb, ODO_SectionClimb},
    {CAMPO_CurrentSectionDescent, ODO_SectionDescent},
};

// They follow from where it is now, and how it moves.
constexpr TEnumCampo kOfThisMoment[] = {
    CAMPO_NavDistanceToNextPoint,
    CAMPO_NavDistanceToDestination,
    CAMPO_PanelDistanceToDestination,
    CAMPO_NavDistMade,
    CAMPO_NavDistanceToRoute,
    CAMPO_NavRouteDone,
    CAMPO_NavTimeToNextPoint,
    CAMPO_NavTimeToDestination,
    CAMPO_NavTimeToNextPointAtCruiseSpeed,
    CAMPO_NavTimeToDestinationAtCruiseSpeed,
    CAMPO_NavArrivalAtNextPoint,
    CAMPO_NavArrivalAtDestination,
    CAMPO_NavBearingOfNextPoint,
    CAMPO_NavDirectionOfNextPoint,
    CAMPO_NavSlopeToDestination,
    CAMPO_NavSlopeToNextWaypoint,
    CAMPO_NavSlopeOfRouteAhead,
    CAMPO_NavDistanceToNextNotice,
    CAMPO_NavDistanceToPoi1,
    CAMPO_NavDistanceToPoi2,
    CAMPO_NavDistanceToPoi3,
    CAMPO_NavDistanceToPoi4,
    CAMPO_NavDistanceToPoi5,
    CAMPO_NavAltitudeOverNextPoint,
    CAMPO_NavClimbToNextPoint,
    CAMPO_NavClimbToDestination,
    CAMPO_NavGlideRatioToNextPoint,
    CAMPO_NavGlideRatioToDestination,
    CAMPO_DistanceToCursor,
    CAMPO_BearingToCursor,
    CAMPO_NavSpeedDeltaMax,
    CAMPO_Acceleration,
    CAMPO_SidewaysAcceleration,
    CAMPO_TurningRadius,
    CAMPO_Slope,
    CAMPO_LivePower,
    CAMPO_LiveGroundAltitude,
    CAMPO_LiveGlideRatio,
    CAMPO_GlidingRange,
    CAMPO_LiveAirSpeed,
    CAMPO_LiveSpeedToFlyDifference,
    CAMPO_NavWaterDepth,
    CAMPO_NavWaterDepthAhead,
};

// Tens of percent less four, held between 0 and 5: 45 gives 0, 72 gives 7 - 4 = 3, and 100 gives
// 6, cut to 5. A negative share stays -1, for unknown.
int HeartRateZone(double percent) { return percent < 0 ? -1 : std::clamp(int(percent / 10) - 4, 0, 5); }

}  // namespace

// With `rest` zero this is the share of the highest pulse, otherwise that of the reserve between
// rest and highest. For a highest pulse of 190 and a pulse of 125, a rest of 60 gives 65 / 130,
// which is 50 percent.
float GetPorcentajeHRM(float pulse, float rest) {
    const auto& live = Config->TiempoReal;
    const float age = float(live.Edad_Piloto);
    // A highest pulse entered by hand goes before the estimate from age. At 40 the two formulas
    // give 177.3 and 179.5.
    const float highest = live.HRM_Manual_MaxRest ? float(live.HRM_Max_Piloto)
                          : live.Sexo_Piloto      ? 208.1f - 0.77f * age
                                                  : 208.7f - 0.73f * age;
    // The test keeps the division from zero or a negative reserve. A pulse below rest also gives a
    // negative share, which the callers treat like the unknown -1.
    return highest > rest ? (pulse - rest) / (highest - rest) * 100 : -1;
}

// One question. Each group answers nothing for a field that isn't its own.
class TDatosMovilMovingMap::Values {
public:
    using Answer = std::optional<bool>;

    // References to the caller's data, valid for the length of one question. The groups write
    // straight into `value`, so a group that declines a field should leave it untouched.
    TDatosMovilMovingMap& m;
    const TEnumCampo field;
    TValCampo& value;
    TParamsRetValCampo& p;

    // An empty answer means "not my field" and the next group is asked. True and false both end
    // the search: true even when there is just a "no value" text to show, false when the field has
    // no answer at all.
    Answer Standing();  // also while it isn't active
    Answer Silence();   // of the receiver
    Answer Place();
    bool FindArea(TGeoCode& address) const;
    bool StreetAndTown();
    Answer Reception();
    Answer Motion();
    Answer Altitudes();
    Answer Water();
    Answer Way();
    Answer Target();
    Answer Counters();
    Answer Properties();

private:
    // Callers may divide without checking first, as an infinite or undefined result ends up as no
    // value.
    bool Number(double number) {
        if (!std::isfinite(number)) return Empty();
        if (::Magnitud_Campo(field) == MAG_Speed2) {  // a pace, as tracks tell it
            // A pace is time for a distance, so standing still has none.
            if (number <= 0) return Empty();
            value.unidad = UnitOfPace();
        }
        value.valor = number;
        // The text is made from the number and the unit, so both must be set before.
        m.Prepara_String_Campo(field, value, p);
        return true;
    }
    // This counts as an answer, so it returns true. The number stays in `valor` for readers that
    // don't look at the text, which is why several callers pass -1 or lower.
    bool Empty(double number = 0) { return value.valor = number, Text(kNoValue); }
    // Both numbers are worked out before `known` is looked at. They may be nonsense when it is
    // false, but a caller mustn't follow a null pointer in them.
    bool NumberIf(bool known, double number, double unknown = 0) {
        return known ? Number(number) : Empty(unknown);
    }
    // Nothing is counted before the first recording.
    bool AverageSpeed(bool whileMoving) {
        const TOdometro& counted = m.Odometros[ODO_AverageSpeed];
        return NumberIf(counted.total.Seconds() > 0, counted.Speed(whileMoving));
    }
    // The negative number is kept in `valor` while the text says that there is no value, so -1
    // remains distinguishable from a true zero.
    bool NotNegative(double number) { return NumberIf(number >= 0, number, number); }
    // Leaves `valor` alone; a field that has a number as well sets it itself.
    bool Text(const char* text) { return value.texto = text, true; }
    // Null is also an answer. A caller that wants "no element" to count as no answer must test the
    // pointer itself.
    bool Element(TElementoGPS* e) { return value.objeto = e, true; }
    bool Span(TDifTemps span) {
        value.valor = span;
        span.A_str_Hora(value.texto, true, true, true, false);
        return true;
    }
    // Zero counts as unknown too, since a time that is still to come must be positive.
    bool SpanAhead(TDifTemps span) { return span > 0 ? Span(span) : Empty(-1); }
    bool LocalClock(const TTempsUTC& time) {
        if (time.Es_NULL()) return Empty();
        const TTempsLocal local = time;
        value.valor = local.Segs1970();
        local.A_str_Hora(value.texto, true, true, false, false);
        return true;
    }
    // The moment is computed from the clock at each question, so it moves on while the estimate
    // stays the same. Zero, negative times and those from 1000 days on show no value.
    bool Arrival(TDifTemps in) { return in > 0 && in < 1000 * kDay ? LocalClock(UtcNow() + in) : Empty(-1); }

    Answer Odometer(std::span<const std::pair<TEnumCampo, ETiposOdometro>> table);
    double HeartRateShare(bool ofReserve) const;
    bool Coordinates();
    bool LastTime();
    bool Sun();
    bool Speed();
    bool MagneticCourse();
    double PermittedSpeed() const;
    bool Depth(float& kept, const TPuntoCoord& place);
    bool TargetDescription(const TBaliza& target);
    bool TargetHeights(const TBaliza* target);
    // What an itinerary still holds after the present leg. Zeros mean nothing to add, so the
    // callers add it without asking.
    struct Rest {
        double metres = 0, seconds = 0;
    };
    Rest BeyondThisLeg() const;
    std::optional<Rest> RestByRoad() const;
    DString NameOf(const TBaliza& target) const;
    const TWptOverRoute* NoticeAhead(int slot) const;
    bool DistanceToNotice(int slot);
    bool NavigatingTo();

    float Altitude() const { return m.UltimoV().Altura(); }
    float Ground() const { return m.Datos.Altura_Suelo(m.Ultimo(), false, TDatosGPSActual::kNoAltitude); }
    const TDatosGPSActual& Fix() const { return m.Ultimo_Fix; }
};

using Answer = std::optional<bool>;

bool TDatosMovilMovingMap::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value,
                                                     TParamsRetValCampo& p) {
    Values values{*this, field, value, p};
    // Must come before the test of Activo, as these fields are also told for a mobile that isn't
    // active. An inactive one answers nothing beyond these and its name.
    if (const Answer answer = values.Standing()) return *answer;
    if (field == CAMPO_Name || field == CAMPO_ShownName) return Nom__Elemento(value.texto), true;
    if (!Activo) return false;
    // The groups that write just a text then leave 0 behind, and not a number from an earlier
    // question.
    value.valor = 0;
    // The first group with an answer wins, so the order counts. Silence must stand before the
    // groups that would show positions, speeds and distances left over from the last fix.
    for (const auto group :
         {&Values::Silence, &Values::Motion, &Values::Way, &Values::Target, &Values::Place,
          &Values::Altitudes, &Values::Counters, &Values::Reception, &Values::Water, &Values::Properties})
        if (const Answer answer = (values.*group)()) return *answer;
    // Asked when no group knew the field: first the extra fields, then the recorded track. Either
    // may be absent, and then it is passed over.
    return (Campos_Extra && Campos_Extra->Retorna_Val_Campo_Global2(field, value, p)) ||
           (Track_Grabacion && Track_Grabacion->Retorna_Val_Campo_Global2(field, value, p));
}

// ---- Counters and sensors

Answer TDatosMovilMovingMap::Values::Odometer(std::span<const std::pair<TEnumCampo, ETiposOdometro>> table) {
    // A field that isn't in the table gives an empty answer, so the caller can end with this as
    // its last resort.
    for (const auto& [shown, kind] : table)
        if (shown == field) return Number(m.Odometros[kind].GetValue());
    return {};
}

double TDatosMovilMovingMap::Values::HeartRateShare(bool ofReserve) const {
    // An inactive mobile has no pulse to tell. A pulse of zero is also taken as unknown below.
    const int pulse = m.Activo ? m.UltimoV().GetHRMPulso() : -1;
    return pulse > 0
               ? GetPorcentajeHRM(float(pulse), ofReserve ? float(Config->TiempoReal.HRM_Rest_Piloto) : 0)
               : -1;
}

// Fields of the sensors pass -1 for an inactive mobile, so they show no value instead of the last
// reading. Temperature and the counters are told regardless.
Answer TDatosMovilMovingMap::Values::Standing() {
    const TPuntVol& last = m.UltimoV();
    switch (int(field)) {
        case CAMPO_TripTime:
            return Span(m.Odometros[ODO_Trip].total.Seconds());
        case CAMPO_NavAveragePower:
            return Number(m.Odometros[ODO_AveragePower].Speed(false));
        case CAMPO_NavHighestPower:
            return Number(m.Max_Potencia);
        case CAMPO_NavNavigatingTo:
            return NavigatingTo();
        case CAMPO_Temperature:
            return NumberIf(last.TieneTemperatura(), last.GetTemperatura());
        case CAMPO_HeartRate:
            return NotNegative(m.Activo ? last.GetHRMPulso() : -1);
        case CAMPO_Cadence:
            return NotNegative(m.Activo ? last.GetRPMCadencia() : -1);
        case CAMPO_WheelSpeed:
            return NotNegative(m.Activo ? last.GetRPMVelocidad() : -1);
        case CAMPO_NavHeartRatePercentOfMaximum:
            return NotNegative(HeartRateShare(false));
        case CAMPO_NavHeartRatePercentOfReserve:
            return NotNegative(HeartRateShare(true));
        case CAMPO_TrackHeartRateZonePercentOfMaximum:
            return NotNegative(HeartRateZone(HeartRateShare(false)));
        case CAMPO_NavHeartRateZonePercentOfReserve:
            return NotNegative(HeartRateZone(HeartRateShare(true)));
        case CAMPO_NavRoute:
            return Element(m.Ruta_Nav);
        case CAMPO_NavRecordedTrack:
            // Differs from the route above: without a track the element is set to null and the
            // answer is false.
            return Element(m.Track_Grabacion) && m.Track_Grabacion;
    }
    return Odometer(kStandingOdometers);
}

// It moves on, nobody knows how far. In a tunnel the way ahead is estimated.
Answer TDatosMovilMovingMap::Values::Silence() {
    const bool isWayAhead = field == CAMPO_NavDistanceToNextPoint ||
                            field == CAMPO_NavDistanceToDestination ||
                            field == CAMPO_PanelDistanceToDestination;
    const bool isEstimated = isWayAhead && IsOnRoad() && m.Extrapolado_Timer;
    // The groups that follow may answer if there is a fix, if the way ahead is estimated, or if
    // the field isn't one of this moment. In the remaining case -1 replaces the outdated number.
    if (m.HasFix() || isEstimated || !std::ranges::count(kOfThisMoment, field)) return {};
    return Empty(-1);
}

Answer TDatosMovilMovingMap::Values::Counters() {
    TVolGPS* const track = m.Track_Grabacion;
    // Zero without a track, so the cases below can index the sections after testing this count
    // alone.
    const int sections = track ? track->tramos->Numero() : 0;
    TOdometros& odometers = m.Odometros;
    switch (int(field)) {
        case CAMPO_CurrentSectionTime:
            return Span(odometers[ODO_Section].total.Seconds());
        case CAMPO_CurrentSectionAverageSpeed:
        case CAMPO_CurrentSectionAveragePace:
            return Number(odometers[ODO_Section].Speed(true));
        case CAMPO_StoppedTime:
            return Span(std::max(odometers[ODO_Times].GetTiempoParado(), 0.0));
        case CAMPO_TimeInMovement:
            return Span(odometers[ODO_Times].moving.Seconds());
        case CAMPO_Duration:
            // Without a recorded track the time of the trip stands in for its duration.
            return Span(track ? track->Duracion() : TDifTemps(odometers[ODO_Trip].total.Seconds()));
        case CAMPO_NumberOfPoints:
            // Three parts are added: the points in memory, those counted as saved already, and one
            // more while `head_` holds a point.
            return Number(track ? track->NumeroPuntos() + track->puntos_guardados + m.head_.has_value() : 0);
        case CAMPO_CurrentSectionName:
            if (!sections) return Empty();
            // With three sections the value is 2. The lap alarm of Trainings.cpp waits for this
            // number to grow.
            value.valor = sections - 1;  // so many have ended
            return (*track->tramos)[sections - 1].Nom__Elemento(value.texto), true;
        case CAMPO_PreviousSection:
            // Takes at least two sections; the last in the list is the current one.
            return Element(sections >= 2 ? &(*track->tramos)[sections - 2] : nullptr);
        case CAMPO_TrackStart:
        case CAMPO_TrackEnd:
            return track ? track->Retorna_Val_Campo_Global2(field, value, p) : Empty();
    }
    return Odometer(kOdometers);
}

// ---- Place, time and reception

bool TDatosMovilMovingMap::Values::Coordinates() {
    // A copy, since the conversion below changes it in place and the mobile's own position must
    // keep its datum.
    TPuntoCoord place = m.Ultimo();
    if (!Fix().Valido || !place.Rellenado()) return Empty();
    // Returns before the conversion: the text is made from the position as it is stored, while the
    // single latitude and longitude are converted to the display datum here.
    if (field == CAMPO_Coordinates) return place.Coord_a_String(value.texto), true;
    place.Convierte_Datum(Config->Coordenadas.Datum, Config->Coordenadas.DatumDisplay);
    return Number(field == CAMPO_TrackLatitude ? place.Lat() : place.Lon());
}

bool TDatosMovilMovingMap::Values::Sun() {
    if (field == CAMPO_NavNightVision && m.Tipo_Movil == MOBILE_Player) return false;
    // The sun's times follow from both date and place, so one of them missing leaves nothing to
    // compute.
    if (!Fix().Hora.Es_Valido() || !m.Ultimo().Rellenado()) return Empty();
    // Must run first, as the sunrise, the sunset and the test for daylight below all read what it
    // leaves in `sun_`.
    m.sun_.calcSun(m.Ultimo(), Fix().Hora);
    if (TTempsUTC time; field != CAMPO_NavNightVision) {
        field == CAMPO_NavSunrise ? m.sun_.getSunRise(time) : m.sun_.getSunSet(time);
        return LocalClock(time);
    }
    const bool tunnel = m.Direccion->road_flag && Config->Windows.Vision_Nocturna__Auto & kNightInTunnels;
    // Night goes before the tunnel: in a tunnel at night the answer is 2, by day it is 3, and
    // without the tunnel option the same day gives 1.
    const int light = !m.sun_.IsSunOn(Fix().Hora) ? LIGHT_Night : tunnel ? LIGHT_Tunnel : LIGHT_Day;
    value.valor = light;
    return Text(DString() << light);
}

bool TDatosMovilMovingMap::Values::FindArea(TGeoCode& address) const {
    const auto radius = float(Config->TiempoReal.OnRoadMagnet_StreetDist);
    return m.Datos.Coords_a_Geocode(m.Ultimo(), radius, address, REVERSE_WithArea);
}

// The search that keeps the mobile on its road doesn't ask for the town; off the roads there is none.
bool TDatosMovilMovingMap::Values::StreetAndTown() {
    // Two sources are joined: on the roads the street comes from the road that the mobile is held
    // to, and the town from this new search. Off the roads both come from the search.
    TGeoCode here;
    const bool found = FindArea(here);
    // A copy, because the lines below strip and change it, and `Direccion` is read by other fields
    // too.
    TGeoCode road = IsOnRoad() ? *m.Direccion : here;
    // whatever lies near: only its own name
    if (road.bearing < 0) road.street = road.name, road.position = TPuntoCoord();
    road.country = road.postcode = "", road.streetnum = -1;
    // A town is added just to a street. This has to precede the next line: once the marker is
    // cleared, a road without a name would no longer get its town.
    if (found && road.street.strlen()) road.city = here.city;
    if (road.street == TGeoCode::kMoreMarker) road.street = "";  // it has no name
    road.A_StrTot(value.texto);
    return true;
}

Answer TDatosMovilMovingMap::Values::Place() {
    const TGeoCode& road = *m.Direccion;
    const bool withMouse = m.mousePlace.Rellenado() && m.Tiene_Posicion;
    switch (int(field)) {
        case CAMPO_MouseCoordinates:
            // The answer is true even without a mouse position; the text is then left as the
            // caller gave it.
            if (m.mousePlace.Rellenado()) m.mousePlace.Coord_a_String(value.texto);
            return true;
        case CAMPO_DistanceToCursor:
            // The distance is stored as it is in `valor`, and the text gets whichever unit suits
            // its size. Without a mouse position or one of the mobile nothing is written.
            if (TEnumUnidades unit{}; withMouse)
                Unidades.Convierte_a_Longitud_Oportuna(value.valor = Distancia(m.Ultimo(), m.mousePlace),
                                                       unit, value.texto, true, 0, true);
            return true;
        case CAMPO_BearingToCursor:
            return withMouse ? Number(Demora_Coords(m.Ultimo(), m.mousePlace, false)) : Empty();
        case CAMPO_Coordinates:
        case CAMPO_TrackLatitude:
        case CAMPO_TrackLongitude:
            return Coordinates();
        case CAMPO_Address2:
            // Without a fix this gives an empty text, not the "no value" sign that the numbers
            // use.
            return m.HasFix() ? StreetAndTown() : Text("");
        case CAMPO_CurrentRoad:
            return Text(road.street == TGeoCode::kMoreMarker ? "" : road.street.c_str());
        case CAMPO_CurrentKilometrePost:
            return road.A_StrPk(value.texto), true;
        case CAMPO_RoadCategory:
            return NumberIf(road.poi_type >= 0, road.poi_type);
        case CAMPO_NavTown: {
            TGeoCode address;
            // False, thus no answer, if the search finds no area. The search runs at each
            // question, unlike the street, which is kept in `Direccion`.
            return FindArea(address) && Text(address.city);
        }
        case CAMPO_NavSunrise:
        case CAMPO_NavSunset:
        case CAMPO_NavNightVision:
            return Sun();
    }
    return {};
}

bool TDatosMovilMovingMap::Values::LastTime() {
    const TTemps64_UTC last = m.UltimoV().Temps;
    // Stands for a mobile that has had no position yet: an age counted from zero would be one of
    // decades.
    if (last < 1) return Text(kNoTime);
    const double age = UtcNow().Segs1970() - last;
    if (field == CAMPO_FleetTimeSinceLastPosition) {
        // The span is written first, as it also sets the number. From two days on the text alone
        // is replaced: 302400 seconds, three and a half days, show as 3 days, and the number stays
        // 302400.
        Span(age);
        // "days"
        return age < 2 * kDay || Text(DString() << int(age / kDay) << " " << PtrIdiomaDef->DudazUZI[138]);
    }
    const TTemps shown = field == CAMPO_FleetTimeOfLastPosition ? TTemps(TTempsLocal(last)) : TTemps(last);
    value.valor = shown.Segs1970();
    // A position from the last 24 hours is told by its time; an older one needs the date to be
    // understood.
    age < kDay ? shown.A_str_Hora(value.texto, true, true, true, false)
               : shown.A_str_aaaa_mm_dd_hora(value.texto);
    return true;
}

Answer TDatosMovilMovingMap::Values::Reception() {
    const TDatosGPSActual& fix = Fix();
    switch (int(field)) {
        case CAMPO_SatellitesInView:
            return Text(DString(fix.Satelites) << fix.Texto_GSA);
        case CAMPO_LiveSatellites:
            return NotNegative(m.UltimoV().Estado.satellites);
        case CAMPO_NavGpsStat:
            // The order decides: the state of the connection is looked at before the validity of
            // the fix, so a fix that is still marked valid doesn't hide that the receiver is
            // silent.
            return Number(fix.Estado == TDatosGPSActual::kNotKnownYet ? GPS_Connecting
                          : fix.Estado == TDatosGPSActual::kNoData    ? GPS_Silent
                          : fix.Valido                                ? GPS_Position
                                                                      : GPS_NoPosition);
        case CAMPO_NavSignalQuality:
            // The receiver's own figure is used when it isn't negative. Otherwise six satellites
            // make a full signal: four give 400 / 6 = 66, and eight give 133, cut to 100.
            value.valor = fix.Valor_Entero1 >= 0
                              ? fix.Valor_Entero1
                              : std::clamp(fix.NumSatelites * 100 / kSatellitesOfFullSignal, 0, 100);
            return Text(DString() << int(value.valor));
        case CAMPO_Hdop:
            return NotNegative(fix.HDOP);
        case CAMPO_Vdop:
            return NotNegative(fix.VDOP);
        case CAMPO_Pdop:
            return NotNegative(fix.PDOP);
        case CAMPO_TrackPositionError:
            // An HDOP of 1.5 shows an error of 4.5. A negative HDOP stays negative after the
            // product and so remains unknown.
            return NotNegative(fix.HDOP * kErrorPerHdop);
        case CAMPO_DifferentialCorrection:
            return value.valor = fix.Diferencial, Text(fix.Diferencial ? "YES" : "NO");
        case CAMPO_Stress:
            return value.valor = fix.Valor_Entero2, Text(DString() << fix.Valor_Entero2);
        case CAMPO_ProcessingTime:
            return value.valor = m.processingMs_, Text(DString() << m.processingMs_);
        case CAMPO_GpsBattery:
        case CAMPO_SendStatus:
            // An answer, though without a value: it ends the search, so neither the extra fields
            // nor the recorded track are asked for these two.
            return Empty();
        case CAMPO_FleetAprsMessage:
            return Text(m.Ultimo_Mensaje);
        case CAMPO_FleetTimeSinceLastPosition:
        case CAMPO_FleetTimeOfLastPositionUtc:
        case CAMPO_FleetTimeOfLastPosition:
            return LastTime();
    }
    return {};
}

// ---- Speed and course

bool TDatosMovilMovingMap::Values::Speed() {
    TDatosPuntoTrack then;
    // The speed of the delayed point is preferred where there is one, so that it belongs to the
    // same moment as the altitude, which is chosen in the same way.
    const float speed = m.Datos_Tiempo_Retardado(then) ? then.speed : m.Velocidad;
    const bool moving = speed >= Config->TiempoReal.MinSpeed_Moving2;
    // Below the speed that counts as moving, the speed shows 0, but a pace shows no value. With a
    // threshold of 1, a drift of 0.4 is told as standing still.
    return NumberIf(m.HasFix() && (moving || field == CAMPO_Speed), moving ? speed : 0);
}

// The same course as the true one, which stays while the mobile hardly moves.
bool TDatosMovilMovingMap::Values::MagneticCourse() {
    const float magnetic = Fix().Rumbo_Magnetico, course = Fix().Rumbo;
    if (!m.HasFix() || !m.knowsCourse || magnetic < 0) return Empty();
    // With no true course in the fix there is no difference to apply, so the magnetic one is told
    // as received.
    if (course < 0) return Number(magnetic);
    // The difference between both courses of the fix is applied to the steadier one. With 1.5
    // magnetic, 1.4 true and a delayed course of 1.0, the result is 1.1.
    return Number(Normaliza_AnguloRad(m.DelayedCourse() + magnetic - course));
}

double TDatosMovilMovingMap::Values::PermittedSpeed() const {
    const double ofRoad = m.Direccion->speed_limit, ofUser = Config->TiempoReal.UserMaxSpeed / kKmhPerMs;
    // The lower limit wins. A user limit of 90 km/h is 25 m/s: on a road of 30 it gives 25, on one
    // of 20 it gives 20. If the road's limit is unknown the user's counts, and a user limit of
    // zero is none.
    return ofUser > 0 && (ofRoad < 0 || ofRoad > ofUser) ? ofUser : ofRoad;
}

Answer TDatosMovilMovingMap::Values::Motion() {
    const auto& live = Config->TiempoReal;
    TVolGPS* const track = m.Track_Grabacion;
    // Null unless the mobile plays a track; such a mobile takes its recent speed from its own
    // method.
    auto* const player = dynamic_cast<TDatosMovilMovingMapPlayTrack*>(&m);
    // Asking for one of these fields has a side effect: it switches Modo_Vuelo on.
    const auto turning = [&](double number) { return m.Modo_Vuelo = true, Number(number); };
    switch (int(field)) {
        case CAMPO_Speed:
        case CAMPO_NavCurrentPace:
            return Speed();
        case CAMPO_Course:
        case CAMPO_Compass:
            return NumberIf(m.HasFix() && m.knowsCourse, m.DelayedCourse());
        case CAMPO_NavMagneticCourse:
            return MagneticCourse();
        case CAMPO_SeaApparentCourse:
            return NumberIf(Fix().Hay_Rumbo_Proa, m.Rumbo_Proa);
        case CAMPO_HighestSpeed:
            // The mobile and its track each keep a highest speed, and the greater is told. Without
            // a track the mobile's own remains.
            return Number(std::max(m.Max_Velocidad, track ? track->Velocidad_Maxima() : 0));
        case CAMPO_TrackRecentAverageSpeed:
            if (player) return NotNegative(player->RecentSpeed(live.Velocidad_Media_Intervalo));
            return NotNegative(track ? m.Calcula_Velocidad_Media_UltimosSegs(live.Velocidad_Media_Intervalo)
                                     : 0);
        case CAMPO_NavAverageContestSpeed:
            return Number(m.Trail.Velocidad_Varno_Media(m.Trail.NumeroPuntos() - 1));
        case CAMPO_NavAverageSpeed:
        case CAMPO_NavAveragePace:
            return AverageSpeed(false);
        case CAMPO_NavAverageSpeedInMovement:
        case CAMPO_NavAveragePaceInMovement:
            return AverageSpeed(true);
        case CAMPO_SpeedLimit:
            return NotNegative(PermittedSpeed());
        case CAMPO_NavSpeedDeltaMax:
            // Positive when driving faster than permitted: 30 against 25 gives 5. Shown where the
            // road's own limit is known, though the user's lower one may be what is compared.
            return NumberIf(m.Direccion->speed_limit >= 0, m.Velocidad - PermittedSpeed());
        case CAMPO_Acceleration:
            return turning(m.Acel_Longitudinal);
        case CAMPO_SidewaysAcceleration:
            return turning(m.Acel_Lateral);
        case CAMPO_TurningRadius:
            return turning(m.Radios_Giro[0]);
        case CAMPO_ThermalTurnDirection:
            value.valor = m.Sentido_Giro;
            return Text(m.Sentido_Giro > 0 ? "+" : m.Sentido_Giro < 0 ? "-" : " ");
    }
    return {};
}

// ---- Altitude and flight

Answer TDatosMovilMovingMap::Values::Altitudes() {
    const TPuntVol& last = m.UltimoV();
    // Altitudes under the lowest possible one mark an unknown value, and without a fix none is
    // told.
    const auto altitude = [&](float metres) {
        return NumberIf(m.HasFix() && metres >= kLowestAltitude, metres);
    };
    // If the wanted source has no altitude, the mobile's general one takes its place, so the field
    // isn't blank just because one sensor is missing.
    const auto orShown = [&](float metres) {
        return altitude(metres >= kLowestAltitude ? metres : Altitude());
    };
    // The wind may be measured by instruments or estimated from the movement. The measured one is
    // preferred in each of the wind fields below.
    const bool knowsWind = Fix().Hay_Viento || m.Viento_Movil_Vel > 0;
    switch (int(field)) {
        case CAMPO_LiveAltitude: {
            TDatosPuntoTrack then;
            return altitude(m.Datos_Tiempo_Retardado(then) ? then.position.alt : Altitude());
        }
        case CAMPO_LiveGpsAltitude:
            return orShown(last.AlturaGPS);
        case CAMPO_LiveBarometricAltitude:
            return orShown(last.AlturaBaro);
        case CAMPO_LiveGroundAltitude:
            return NumberIf(Ground() >= kLowestAltitude, Ground());
        case CAMPO_HeightAboveGround2:
            // The lower of the two is tested, so both must be known. With an altitude of 850 over
            // ground at 600 it shows 250.
            return NumberIf(m.HasFix() && std::min(Ground(), Altitude()) >= kLowestAltitude,
                            Altitude() - Ground());
        case CAMPO_HighestAltitude:
            return Number(m.Max_Altura);
        case CAMPO_Slope:
            return NumberIf(m.Velocidad > Config->TiempoReal.MinSpeed_Moving2, m.Calcula_Pendiente());
        case CAMPO_LivePower:
            return Number(
                m.Trail.Potencia_Estimada_Punto(m.Trail.NumeroPuntos() - 1, -1, m.Calcula_Pendiente()));
        case CAMPO_LiveVerticalSpeed:
            return NumberIf(m.HasFix(), m.Vario());
        case CAMPO_LiveGlideRatio:
            return Number(m.Calcula_Fineza_Inst());
        case CAMPO_GlidingRange:
            // Must come before Corte_DEM is read, as it brings the reach and the ground up to
            // date.
            m.Calcula_Planeos_DEM();
            NotNegative(m.Corte_DEM.reach);
            // The sign is put before a text that is already written, so this has to follow
            // NotNegative. An unknown reach doesn't get it.
            if (m.Corte_DEM.ground < 0 && m.Corte_DEM.reach >= 0)  // it ends beyond the known ground
                value.texto = DString("> ") << value.texto;
            return true;
        case CAMPO_LiveAirSpeed:
            return NotNegative(m.Calcula_Velocidad_Aire());
        case CAMPO_LiveSpeedToFly:
            return NotNegative(m.HasFix() ? m.Calcula_Speed_To_Fly() : -1);
        case CAMPO_LiveSpeedToFlyDifference: {
            const float wanted = m.Calcula_Speed_To_Fly(), flown = m.Calcula_Velocidad_Aire();
            // Both speeds are needed; the difference with an unknown -1 would look like a real
            // number.
            if (wanted < 0 || flown < 0) return Empty();
            Number(wanted - flown);
            // A word is added when the difference passes 1 either way. With 30 wanted and 27 flown
            // it shows 3 and "faster"; between -1 and 1 the number stands alone.
            if (wanted - flown > 1) value.texto << " " << PtrIdiomaDef->Vuelos[268];   // "faster"
            if (wanted - flown < -1) value.texto << " " << PtrIdiomaDef->Vuelos[269];  // "slower"
            return true;
        }
        case CAMPO_LiveWindSpeed:
            return NumberIf(knowsWind, Fix().Hay_Viento ? Fix().Viento_Vel : m.Viento_Movil_Vel);
        case CAMPO_SeaWindFromBow:  // as instruments tell it
            // The two winds have different origins: the measured one is counted from the bow, the
            // estimated one from north. An estimated 1.5 with a heading of 1.0 is 0.5 from the
            // bow. The next case turns the measured one back by adding the heading.
            return NumberIf(knowsWind, Fix().Hay_Viento
                                           ? Fix().Viento_Dir
                                           : Normaliza_AnguloRad(m.Viento_Movil_Dir - m.Rumbo_Aparente()));
        case CAMPO_LiveWindDirection:
            return NumberIf(knowsWind, Fix().Hay_Viento
                                           ? Normaliza_AnguloRad(Fix().Viento_Dir + m.Rumbo_Aparente())
                                           : m.Viento_Movil_Dir);
    }
    return {};
}

// ---- Water

// Charts are slow to ask, so all mobiles share a clock for each field.
bool TDatosMovilMovingMap::Values::Depth(float& kept, const TPuntoCoord& place) {
    static std::array<unsigned, 3> asked{};
    // Relies on the three depth fields following one another in the enumeration, from this first
    // one on; the array has just that many places.
    unsigned& last = asked[field - CAMPO_NavWaterDepth];
    const unsigned now = GetTickCountAdv();
    // Zero means not asked yet. The unsigned difference stays right when the tick counter wraps
    // round: from 4294967000 to 3000 it is 3296, so the chart is asked again.
    if (Config->TiempoReal.Vehicle_Type == VEHICLE_Boat && (!last || now - last >= kBetweenDepthsMs)) {
        last = now;
        double shallowest = 0, deepest = 0;
        const bool known =
            place.Rellenado() && m.Datos.Mapas().Lee_Profundidad_En_Coord(place, shallowest, deepest);
        // The shallower bound is kept, the cautious one for a boat. If the chart knows nothing the
        // old depth is overwritten, so it doesn't linger at a new place.
        kept = known ? float(std::min(shallowest, deepest)) : kNoDepth;
    }
    // Between two readings of the chart this shows the kept depth, which is why the caller passes
    // a field of the mobile and not a local variable.
    return NumberIf(kept >= kLowestDepth, kept, kept);
}

Answer TDatosMovilMovingMap::Values::Water() {
    const TDatosGPSActual& fix = Fix();
    switch (int(field)) {
        case CAMPO_SeaLogSpeed:
            return NumberIf(fix.Hay_Vel_Agua, fix.Vel_Agua);
        case CAMPO_SeaWaterTemperature:
            return NumberIf(fix.Hay_Temp_Agua, fix.Temp_Agua);
        case CAMPO_SeaDepth:
            return NumberIf(fix.Hay_Profundidad, fix.Profundidad);
        case CAMPO_SeaApparentWindSpeed:
            return NumberIf(fix.Hay_Viento_Rel, fix.Viento_Rel_Vel);
        case CAMPO_SeaApparentWindFromBow:
            return NumberIf(fix.Hay_Viento_Rel, fix.Viento_Rel_Ang);
        case CAMPO_SeaApparentWindDirection:
            return NumberIf(fix.Hay_Viento_Rel, Normaliza_AnguloRad(m.Rumbo_Aparente() + fix.Viento_Rel_Ang));
        case CAMPO_SeaCurrentSpeed:
        case CAMPO_SeaCurrentDirection:
            // The current has no value here, but it is answered, so the search ends.
            return Empty();
        case CAMPO_NavWaterDepth:
            return Depth(m.depth, m.Ultimo());
        case CAMPO_NavWaterDepthAtNextPoint:
            // With no waypoint ahead the chart isn't asked, and its clock isn't touched.
            return m.WaypointAhead() ? Depth(m.depthsAhead_[0], m.WaypointAhead()->Coord) : Empty(kNoDepth);
        case CAMPO_NavWaterDepthAhead:
            return Config->TiempoReal.Usar_Linea_Proa2 ? Depth(m.depthsAhead_[1], m.Fin_Linea_Proa)
                                                       : Empty(kNoDepth);
    }
    return {};
}

// ---- Navigation

// A slot keeps its place for a while after that has been passed.
const TWptOverRoute* TDatosMovilMovingMap::Values::NoticeAhead(int slot) const {
    const TWptOverRoute* const notice = m.GetWptOverRoute(slot);
    // Both distances are measured along the route, so a notice at 5200 is ahead at 4900 made and
    // is dropped at 5201.
    return notice && notice->distance >= m.Dist_Ruta ? notice : nullptr;
}

bool TDatosMovilMovingMap::Values::DistanceToNotice(int slot) {
    // Far below zero, so that readers of the number can tell "no notice" from a distance.
    constexpr double kNone = -1000;
    if (const TWptOverRoute* ahead = NoticeAhead(slot)) return Number(ahead->distance - m.Dist_Ruta);
    // Slot 0, the next notice, falls back on the distance of the proximity warning. The slots of
    // the five points of interest have no such fallback.
    return NumberIf(slot == 0 && m.Dist_Proximidad >= 0, m.Dist_Proximidad, kNone);
}

// A route that only the navigation has made says nothing to the user: he knows where he is going. The
// distance to the destination is that to the end of all.
bool TDatosMovilMovingMap::Values::NavigatingTo() {
    // From here the widest goal goes first: the itinerary, then the route or its destination, then
    // a single waypoint, and a training when nothing is navigated to.
    if (m.Ruta_Nav && m.Itinerario) return m.Itinerario->Nom__Elemento(value.texto), true;
    // The destination belongs to the fleet and is used for the selected mobile alone. If its
    // address can't be had or gives no text, the route's own name follows.
    if (TGeoCode end; m.Ruta_Nav && m.Ruta_Nav->nombre == TRuta::kNavigationName &&
                      m.fleet.MovilSeleccionado() == &m && m.fleet.GetDestination(end) &&
                      end.A_StrTot(value.texto))
        return true;
    if (m.Ruta_Nav) return m.Ruta_Nav->Nom__Elemento(value.texto), true;
    if (m.Wpt_Destino) return m.Wpt_Destino->Nom__Elemento(value.texto), true;
    switch (int(m.GetTrainingCampo())) {
        case CAMPO_None:
            return Text(PtrIdiomaDef->Menu[1007]);  // "Free training"
        case CAMPO_TripTime:
            return Text(PtrIdiomaDef->Menu[1008]);  // "Training by time"
        case CAMPO_TripDistance:
            return Text(PtrIdiomaDef->Menu[1009]);  // "Training by distance"
        case CAMPO_NavEnergySpent:
            return Text(PtrIdiomaDef->Menu[1010]);  // "Training by calories"
        case CAMPO_NavDistanceToDestination:
            return Text("Trackattack");
    }
    return Text(PtrIdiomaDef->Menu[958]);  // "No destination"
}

// Empty until the roads after this leg are known.
auto TDatosMovilMovingMap::Values::RestByRoad() const -> std::optional<Rest> {
    const int count = m.laterStops ? m.laterStops->Numero() : 0;
    const TBalizasBase& all = *m.Itinerario->waypoint_holder;
    // The later stops are those after the leg for which they were made. What the itinerary still
    // has after the present step is taken from their number, which leaves those already passed.
    const int passed = count - StopsAfter(all, m.Itinerario_Paso);
    if (!count || passed < 0 || passed > count) return {};
    const TGeoCode &end = *m.laterStops->ElemN(count - 1), *const here = m.laterStops->ElemN(passed - 1);
    // The roads are believed when the last stop has a time and still lies where the itinerary
    // ends. After a change of the end they no longer fit, and the estimate is used.
    if (end.itinerary_time < 0 || end.position != all[all.Numero() - 1].Coord) return {};
    // Distances and times run on from stop to stop, so the rest is a difference. With 50000 and
    // 3600 at the end, and 20000 and 1500 here, 30000 and 2100 remain. Before the first stop
    // nothing is taken off.
    return Rest{end.distance - (here ? here->distance : 0),
                double(end.itinerary_time - (here ? here->itinerary_time : 0))};
}

// Of an itinerary, what follows on the waypoint that is driven to. Until its roads are known they are taken
// to wind, and to be as fast, as those of this leg. A leg without a road has the pace of the journey.
auto TDatosMovilMovingMap::Values::BeyondThisLeg() const -> Rest {
    constexpr double kWindingMost = 2;
    const TTrackRutaBase* const whole = m.Itinerario;
    const auto* const leg = dynamic_cast<const TRuta*>(m.Ruta_Nav.get());
    // The cast gives null when there is no route or it is of another kind. Two waypoints are the
    // least from which a straight distance can be measured below.
    if (!whole || !leg || leg->Numero() < 2) return {};
    if (const std::optional<Rest> byRoad = RestByRoad()) return *byRoad;
    const double straight = Distancia((*leg)[0].Coord, (*leg)[leg->Numero() - 1].Coord);
    // A leg of 15 km over 10 km as the crow flies gives 1.5, so 20 km still to come count as 30. A
    // track already has its true length, and a leg under 1 has no useful ratio; both take 1.
    const double winding = whole->EsTrack() || straight < 1
                               ? 1
                               : std::clamp(leg->Distancia_Total() / straight, 1.0, kWindingMost);
    const double metres = std::max(whole->Distancia_desde_wpt(m.Itinerario_Paso), 0.0) * winding;
    if (!leg->roadPath)
        return {metres, m.Dist_Destino > 0 ? metres * m.Tiempo_Destino.segs / m.Dist_Destino : 0};
    const double length = leg->roadPath->DistanciaTotal();
    // The pace of the whole road of the leg, not of what is left of it, so the estimate doesn't
    // jump about near the end of the leg.
    return {metres, length > 0 ? metres * leg->roadPath->DuracionTotal() / length : 0};
}

Answer TDatosMovilMovingMap::Values::Way() {
    const TTrackRutaBase* const line = m.Ruta_Nav;
    const auto slope = [&](float rise) { return NumberIf(line && rise >= kSteepestDescent, rise, rise); };
    switch (int(field)) {
        case CAMPO_NavDistanceToNextPoint:
            // Here -1 alone means unknown; other negative distances are told as 0, and so is the
            // distance after turning back.
            return NumberIf(m.Dist_Siguiente != -1, m.turnsBack ? 0 : std::max(m.Dist_Siguiente, 0.0));
        case CAMPO_NavDistanceToDestination:
        case CAMPO_PanelDistanceToDestination:
            // The rest is added to a known distance alone. Added to -1, it would turn "unknown"
            // into a plausible number.
            return NotNegative(m.Dist_Destino < 0 ? m.Dist_Destino : m.Dist_Destino + BeyondThisLeg().metres);
        case CAMPO_NavDistMade:
            return NotNegative(m.Dist_Ruta);
        case CAMPO_NavDistanceToRoute:
            return NotNegative(line ? m.Dist_A_Ruta : -1);
        case CAMPO_NavRouteDone:
            // The limit also guards the division below for a line with hardly any length.
            if (!line || line->Distancia_Total() <= 0.001) return Empty();
            // With 2500 of 10000 made this is 25. The number keeps its fraction, while the text
            // cuts it off.
            value.valor = std::max(m.Dist_Ruta, 0.0) / line->Distancia_Total() * 100;
            return Text(DString() << int(value.valor) << "%");
        case CAMPO_NavRoutePositionDebug:
            return value.valor = m.Indice_Ruta, Text(DString() << m.Indice_Ruta);
        case CAMPO_NavTimeToNextPoint:
            return SpanAhead(m.Tiempo_Siguiente);
        case CAMPO_NavTimeToDestination:
            // The same rest goes into the arrival time further down, so both fields tell of the
            // same end. They must be changed together.
            return SpanAhead(m.Tiempo_Destino > 0 ? m.Tiempo_Destino.segs + BeyondThisLeg().seconds : -1);
        case CAMPO_NavTimeToNextPointAtCruiseSpeed:
            return SpanAhead(m.Tiempo_Crucero_Siguiente);
        case CAMPO_NavTimeToDestinationAtCruiseSpeed:
            return SpanAhead(m.Tiempo_Crucero_Destino);
        case CAMPO_NavArrivalAtNextPoint:
            return Arrival(m.Tiempo_Siguiente);
        case CAMPO_NavArrivalAtDestination:
            return Arrival(m.Tiempo_Destino > 0 ? m.Tiempo_Destino.segs + BeyondThisLeg().seconds : -1);
        case CAMPO_NavBearingOfNextPoint:
            return NotNegative(m.Demora);
        case CAMPO_NavSlopeToDestination:
            return slope(m.Pendiente_1);
        case CAMPO_NavSlopeToNextWaypoint:
            return slope(m.Pendiente_2);
        case CAMPO_NavSlopeOfRouteAhead:
            return slope(m.Pendiente_3);
        case CAMPO_NavDistanceToNextNotice:
            return DistanceToNotice(0);
        case CAMPO_NavSpeedLimitOfNextNotice: {
            const TWptOverRoute* const camera = NoticeAhead(0);
            // The waypoint of a notice may be gone by now, so it is verified before it is
            // followed. The last test drops a notice that has no speed of its own.
            if (!camera || !m.Datos.Verifica_Objeto(camera->waypoint) || !camera->waypoint->Modo.Velocidad)
                return Empty(-100);
            return Number(camera->waypoint->Modo.Velocidad * TModoPresentacion::kKmhPerSpeed / kKmhPerMs);
        }
    }
    // Slots 1 to 5 belong to the points of interest and 0 to the next notice. The subtraction
    // needs the five fields to follow one another in the enumeration.
    if (field >= CAMPO_NavDistanceToPoi1 && field <= CAMPO_NavDistanceToPoi5)
        return DistanceToNotice(field - CAMPO_NavDistanceToPoi1 + 1);
    return {};
}

// To its road a stop on the way is the destination.
DString TDatosMovilMovingMap::Values::NameOf(const TBaliza& target) const {
    const int stop = m.Itinerario_Paso;
    // True while the itinerary has a stop after the present one, so the end of this leg isn't the
    // end of the journey.
    const bool goesOn = m.Itinerario && !m.Itinerario->EsTrack() && m.Itinerario->Existe(stop + 1);
    // The waypoint's own name serves unless it is the last one ahead on a leg that leads to an
    // intermediate stop. In that case the stop's name is told.
    if (!goesOn || m.turnsBack || !m.Ruta_Nav || !m.WaypointAhead() || m.WaypointAhead(1)) {
        const DString name = target.GetSubString(TBaliza::Name);
        const bool isOfRoute = m.Ruta_Nav && !m.Itinerario && m.Ruta_Nav->EsRuta() &&
                               !m.Ruta_Nav->EsRutaOnRoad() && m.WaypointAhead();
        // A waypoint of a plain route without a name gets its number. At index 3.4 the waypoint
        // ahead has index 4, which is the fifth counted from one: 3 + 2.
        return name.strlen() || !isOfRoute ? name : DString() << int(std::floor(m.Indice_Ruta)) + 2;
    }
    const DString name = (*m.Itinerario->waypoint_holder)[stop].nombre;
    // The step counts from zero, so an unnamed stop at step 1 is told as 2.
    return name.strlen() ? name : DString() << stop + 1;
}

// On the roads a description is the instruction, then "#" and the signpost.
bool TDatosMovilMovingMap::Values::TargetDescription(const TBaliza& target) {
    const DString description = TextOfHtml(target.GetSubString(TBaliza::Description));
    const int mark = description.strchr('#');
    // Without a route it depends on the way of travelling.
    const bool onRoad = m.Ruta_Nav ? m.Ruta_Nav->EsRutaOnRoad() : IsOnRoad();
    if (field == CAMPO_NavSignpost)
        return Text(m.Ruta_Nav && onRoad && mark >= 0 ? description.SubString(mark) : "");
    // With "Keep right#A-2" the instruction is "Keep right". A description without the mark is an
    // instruction as a whole, and then the signpost is empty.
    if (onRoad) return Text(mark < 0 ? description : description.SubString(0, mark));
    value.texto = DString(":") << target.GetSubString(TBaliza::Name);
    if (description.strlen()) value.texto << ":   " << description;
    return true;
}

bool TDatosMovilMovingMap::Values::TargetHeights(const TBaliza* target) {
    const bool toEnd = field == CAMPO_NavClimbToDestination || field == CAMPO_NavGlideRatioToDestination;
    // Without a target the altitude is set to unknown, so the next test ends it before anything is
    // compared.
    const float there = !target ? TBaliza::kNoAltitude : toEnd ? m.Destino().alt : target->Coord.alt;
    // Testing the lower of the two covers both: if either altitude is unknown there is no
    // difference to tell.
    if (std::min(there, Altitude()) < kLowestAltitude) return Empty();
    const double above = Altitude() - there;
    if (field == CAMPO_NavAltitudeOverNextPoint) return Number(above);
    // A climb is the height above with its sign turned. At 800 with the target at 1000, the height
    // over it is -200 and the climb 200.
    if (field == CAMPO_NavClimbToNextPoint || field == CAMPO_NavClimbToDestination) return Number(-above);
    // Distance for each unit of height: 10000 away and 500 above gives 20. The distance must be
    // the one that goes with the chosen altitude, to the end or to the next point.
    return Number(std::abs(above) < 1 ? kLevelGlide : (toEnd ? m.Dist_Destino : m.Dist_Siguiente) / above);
}

Answer TDatosMovilMovingMap::Values::Target() {
    TBaliza* const target = m.Wpt_Destino;
    switch (int(field)) {
        case CAMPO_NavDirectionOfNextPoint:
            // A difference of courses may well be negative, so -1 could be a real one; -1000
            // can't.
            return NumberIf(target && m.Demora >= 0, Diferencia_Rumbos(m.Demora, m.Rumbo_Real), -1000);
        case CAMPO_NavNextPoint:
            // Without a target this is true and the text is left as it was. The same holds for the
            // description and the signpost.
            return !target || Text(NameOf(*target));
        case CAMPO_NavDescriptionOfNextPoint:
        case CAMPO_NavSignpost:
            return !target || TargetDescription(*target);
        case CAMPO_NavAltitudeOverNextPoint:
        case CAMPO_NavClimbToNextPoint:
        case CAMPO_NavClimbToDestination:
        case CAMPO_NavGlideRatioToNextPoint:
        case CAMPO_NavGlideRatioToDestination:
            return TargetHeights(target);
        case CAMPO_NavSymbol:
            // The waypoint answers for its own symbol, and without one the answer is false, so no
            // symbol is drawn.
            return target && target->Retorna_Val_Campo_Global2(CAMPO_NavSymbol, value, p);
        case CAMPO_NavSymbolOfSecondNextPoint: {
            // When the way leads back, the first waypoint ahead takes the place of the second.
            TBaliza* const second = m.WaypointAhead(m.turnsBack ? 0 : 1);
            return second && second->Retorna_Val_Campo_Global2(CAMPO_NavSymbol, value, p);
        }
        case CAMPO_NavWaypointAhead:
            // On a road route no element is given, as its waypoints are manoeuvres, and the answer
            // below is then false.
            Element(!m.Ruta_Nav ? target : m.Ruta_Nav->EsRutaOnRoad() ? nullptr : m.WaypointAhead());
            return value.objeto != nullptr;
    }
    return {};
}

// ---- What is said about it

Answer TDatosMovilMovingMap::Values::Properties() {
    const TVolGPS* const track = m.Track_Grabacion;
    switch (int(field)) {
        // In a fleet of more than one, the primary mobile goes by the name that the user has in
        // the settings. Alone, it keeps its own identifier.
        case CAMPO_FleetId:
            return Text(m.EsPrimario() && m.fleet.Numero() > 1 ? Config->GPRS.GPRS_User_Name.d_str()
                                                               : m.Id_Movil);
        case CAMPO_MobileAlias:
            return Text(m.EsPrimario() ? Config->GPRS.GPRS_Sending_Nick.d_str() : m.Alias);
        case CAMPO_MobileIcon: {
            // GetIcon fills these two as well, but just the picture it returns is passed on.
            int index = -1;
            TStringNomFitx file;
            value.dib = m.GetIcon(index, file);
            return Text(m.Nom_Icono);
        }
        case CAMPO_MobileRegistration:
            return Text(m.Matricula);
        case CAMPO_MobileEmail:
            return Text(m.Email);
        case CAMPO_FleetChannel:
            return Text(m.Canal);
        case CAMPO_Fleet:
            return Text(m.Flota);
        case CAMPO_Picture:
            return Text(m.Fichero_Foto);
        case CAMPO_MobileTrackColour:
            return Number(track ? track->color.color : 0);
        case CAMPO_MobileTrackVisible:
            // Told as a number, 1 or 0, and 0 also when there is no track.
            return Number(track && track->bits.visible);
        case CAMPO_Attachments:
        case CAMPO_LiveAlwaysZero:
            return Number(0);
    }
    // This is the last group, so a field that it doesn't know goes on to the extra fields and the
    // recorded track.
    return {};
}
