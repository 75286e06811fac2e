// Which fields each place of the program offers, and which it shows at first.
#include <initializer_list>

#include "base/TRegistroUsuario.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "settings/TConfig.h"

namespace {

// Fills TCampos lists with the fields that each place of the program offers: moving map, bar,
// track and section lists, graphs, track colouring, flight book, waypoints and maps. A list keeps
// the order in which its fields are written, save that of the moving map, which is sorted at the
// end. What goes in depends on the questions put to Registro, on the settings for the moving map,
// and on the fields registered at run time for a type of element. Some methods empty the list
// first and others append to what it holds, so check which before calling one after another.
void Add(TCampos& c, std::initializer_list<TEnumCampo> fields) {
    for (TEnumCampo field : fields) c.Anyade(field);
}
// Lets a condition stand in the middle of a chain of Add calls, so that a conditional field keeps
// its place in the order. With wanted false the list stays as it was.
void AddIf(bool wanted, TCampos& c, std::initializer_list<TEnumCampo> fields) {
    if (wanted) Add(c, fields);
}
// Asks the catalogue at each call, so a field registered after one list was filled turns up in the
// next list that is filled.
void AddRegistered(TCampos& c, TTipoObjetoGPS type) { RegisteredFields().Anyade_CamposR_tipo(c, type); }

// Asked of Registro each time and not kept, so a list follows the state at the moment it is
// filled.
bool Ulsen() { return Registro.EsVarnoGPS_Ulsen(); }
bool Perdo() { return Registro.EsVarnoGPS_Perdo(); }
// Can be true together with the two above: some fields ask for Ulsen and Proto at once, and
// CAMPO_Power in the bar asks for Perdo and Proto.
bool Proto() { return Registro.EsModoProto(); }

// Adds exactly one field in either case, so the bar and both graphs have one of the two in the
// same place.
void AddGlideOrSlope(TCampos& c) { Add(c, {Ulsen() ? CAMPO_GlideRatio : CAMPO_LiveSlope}); }

}  // namespace

// Walks the whole catalogue, so the fields come out in the order of their numbers. Only grupo
// decides; mostrar plays no part here. The cast is needed because registered fields have a number
// but no constant of their own.
void TCamposRegistrados::Anyade_CamposR_tipo(TCampos& fields, TTipoObjetoGPS type) {
    for (const TCampoRegistrado& r : *this)
        if (r.grupo == type) fields.Anyade(TEnumCampo(r.id));
}

// ---- Moving map

void TCampos::Set_Campos_Disponibles_MovingMap(int selector) {
    // The list is made anew each time, so nothing that the caller had in it survives.
    Vacia();
    // The value 4 is compared as a whole, while 1 and 2 are tested as bits further down. So 3
    // gives both built-in groups, 5 gives just the first, and 4 gives the panels alone, untouched
    // by the stored list and by the removals at the end.
    if (selector == 4) {
        Add(*this, {CAMPO_PanelNavigation, CAMPO_PanelScaleBar, CAMPO_PanelZoomButtons, CAMPO_PanelCompass,
                    CAMPO_PanelGpsState, CAMPO_PanelDataFields});
        ReordenaAlpha();
        return;
    }
    // A list stored in the settings takes the place of both built-in groups, and selector then no
    // longer matters. An empty one means that the groups apply.
    const DString chosen = Config->Campos.Fields_List_MovingMap;
    if (chosen.strlen()) {
        *this << chosen;
        // The stored list replaces the second group, which would otherwise bring the registered
        // fields, so they are added here as well.
        AddRegistered(*this, OBJ_Mobile);
    } else {
        // With this bit alone no registered field is offered, since those come with the second
        // group.
        if (selector & 1)
            Add(*this,
                {CAMPO_Speed, CAMPO_LiveAltitude, CAMPO_NavClimbToNextPoint, CAMPO_NavClimbToDestination,
                 CAMPO_Compass, CAMPO_NavDistanceToNextPoint, CAMPO_NavDistanceToDestination,
                 CAMPO_NavArrivalAtNextPoint, CAMPO_NavArrivalAtDestination, CAMPO_TotalDistance,
                 CAMPO_TripDistance, CAMPO_Slope, CAMPO_Clock, CAMPO_DateAndTime,
                 CAMPO_NavDirectionOfNextPoint, CAMPO_NavMessage, CAMPO_NavTown});
        // The conditions below cut this group into many pieces. Where a field stands among them
        // has no effect on the result, because the whole list is sorted at the end; only the
        // condition around it counts.
        if (selector & 2) {
            Add(*this, {CAMPO_NavTimeToNextPoint,
                        CAMPO_NavTimeToDestination,
                        CAMPO_NavBearingOfNextPoint,
                        CAMPO_NavAverageSpeed,
                        CAMPO_Course,
                        CAMPO_TrackPositionError,
                        CAMPO_Hdop,
                        CAMPO_HighestSpeed,
                        CAMPO_NavAverageContestSpeed,
                        CAMPO_Event,
                        CAMPO_Coordinates,
                        CAMPO_LiveVerticalSpeed,
                        CAMPO_Temperature,
                        CAMPO_NavNextPoint,
                        CAMPO_NavDistanceToRoute,
                        CAMPO_BearingToCursor,
                        CAMPO_DistanceToCursor,
                        CAMPO_NavMagneticCourse,
                        CAMPO_DifferentialCorrection,
                        CAMPO_LiveSatellites,
                        CAMPO_NavSignalQuality,
                        CAMPO_LiveGpsAltitude,
                        CAMPO_LiveBarometricAltitude,
                        CAMPO_Acceleration,
                        CAMPO_SidewaysAcceleration,
                        CAMPO_TurningRadius,
                        CAMPO_Address2});
            AddIf(Proto(), *this,
                  {CAMPO_CurrentRoad, CAMPO_CurrentKilometrePost, CAMPO_NavDistMade,
                   CAMPO_NavRoutePositionDebug});
            Add(*this, {CAMPO_NavRouteDone, CAMPO_NavSymbol, CAMPO_NavSymbolOfSecondNextPoint,
                        CAMPO_NavDescriptionOfNextPoint, CAMPO_NavRadarIcon, CAMPO_FleetTimeWithoutPackets,
                        CAMPO_FleetTimeSinceLastPosition, CAMPO_FleetTimeOfLastPositionUtc,
                        CAMPO_FleetTimeOfLastPosition, CAMPO_FleetSelectedMoving, CAMPO_FleetId,
                        CAMPO_FleetAprsMessage, CAMPO_LiveGroundAltitude});
            // Either of the two is enough here, unlike the nested cases below, which need both.
            AddIf(Ulsen() || Proto(), *this, {CAMPO_HeightAboveGround2, CAMPO_LiveGlideRatio});
            Add(*this, {CAMPO_SatellitesInView});
            AddIf(Proto(), *this,
                  {CAMPO_View3DWhileMoving, CAMPO_NavigationBar, CAMPO_ScalePercent,
                   CAMPO_ScaleMetresPerPixel, CAMPO_LivePower});
            Add(*this, {CAMPO_NavTripDistance2});
            // CAMPO_GpsBattery and CAMPO_ThermalTurnDirection sit inside this block under a second
            // condition, so they need Ulsen and Proto together. The others need Ulsen alone.
            if (Ulsen()) {
                Add(*this, {CAMPO_GlidingRange, CAMPO_LiveWindSpeed, CAMPO_LiveWindDirection,
                            CAMPO_LiveAirSpeed, CAMPO_LiveSpeedToFly, CAMPO_LiveSpeedToFlyDifference});
                AddIf(Proto(), *this, {CAMPO_GpsBattery});
                Add(*this, {CAMPO_NavAltitudeOverNextPoint, CAMPO_NavGlideRatioToNextPoint,
                            CAMPO_NavGlideRatioToDestination});
                AddIf(Proto(), *this, {CAMPO_ThermalTurnDirection});
            }
            Add(*this, {CAMPO_MouseCoordinates, CAMPO_NavHighestSpeedAllowed, CAMPO_NumberOfPoints,
                        CAMPO_HighestAltitude, CAMPO_NavChronometer, CAMPO_TrackTotalClimb,
                        CAMPO_TrackTotalDescent, CAMPO_StoppedTime, CAMPO_TimeInMovement, CAMPO_SpeedLimit});
            AddIf(Proto(), *this,
                  {CAMPO_ProcessingTime, CAMPO_SendStatus, CAMPO_Stress, CAMPO_ProgramAllocMemory});
            // The fields of the sea depend on a question of their own, asked only here, and not on
            // Proto.
            AddIf(Registro.EsVarnoGPS_Vuz(), *this,
                  {CAMPO_SeaApparentCourse, CAMPO_SeaLogSpeed, CAMPO_SeaWaterTemperature, CAMPO_SeaDepth,
                   CAMPO_SeaApparentWindSpeed, CAMPO_SeaApparentWindDirection, CAMPO_SeaBoatWindPicture});
            Add(*this, {CAMPO_Picture});
            AddIf(
                Proto(), *this,
                {CAMPO_FleetChannel, CAMPO_FleetConnectedUsers, CAMPO_MapCacheMemory, CAMPO_MapTimeLastCell,
                 CAMPO_MapCacheMapsStatus, CAMPO_MapVectorCacheMemory, CAMPO_Fleet, CAMPO_NavGpsStat,
                 CAMPO_MapsDownloadPercent, CAMPO_NavSpeedDeltaMax, CAMPO_NavNightVision, CAMPO_NavSignpost});
            Add(*this,
                {CAMPO_NavSunrise, CAMPO_NavSunset, CAMPO_NavCO2, CAMPO_NavCO2SinceStart, CAMPO_TrackFile,
                 CAMPO_HeartRate, CAMPO_NavSpeedLimitOfNextNotice, CAMPO_NavDistanceToNextNotice});
            // One distance field for each type of point in the settings. The number is worked out
            // from the first constant, so those that follow it must stay consecutive: with three
            // types the loop adds CAMPO_NavDistanceToPoi1 and the next two numbers. With no types
            // it adds nothing.
            const int types = Config->TiempoReal.DistToNext_Poi_Types.Numero();
            for (int i = 0; i < types; i++) Add(*this, {TEnumCampo(CAMPO_NavDistanceToPoi1 + i)});
            AddRegistered(*this, OBJ_Mobile);
        }
    }
    // Runs after both branches, so it also trims a list that came from the settings. Of these
    // fields the built-in groups bring only CAMPO_HeartRate; the others can come only from the
    // stored list or the registered fields.
    if (!Config->General.IsANTPlus)  // what only sensors tell
        for (TEnumCampo field :
             {CAMPO_HeartRate, CAMPO_Cadence, CAMPO_WheelSpeed, CAMPO_NavHeartRatePercentOfMaximum,
              CAMPO_NavHeartRatePercentOfReserve, CAMPO_NavHeartRateZonePercentOfReserve,
              CAMPO_TrackHeartRateZonePercentOfMaximum})
            Elimina(field);
    // These go whatever the settings say. The step must follow all that adds fields, since
    // CAMPO_Temperature comes with the second group and a stored list may name any of the four.
    for (TEnumCampo field : {CAMPO_Alarm, CAMPO_Temperature, CAMPO_BarometricAltitude, CAMPO_AirPressure})
        Elimina(field);
    // Last, so that built-in, stored and registered fields are sorted together and not group by
    // group.
    ReordenaAlpha();
}

// Depends on neither the variant, the settings nor the registered fields, and is not sorted: the
// order written here is the order of the list.
void TCampos::Set_Campos_Disponibles_Lista_MovingMap() {
    Vacia();
    Add(*this, {CAMPO_FleetId,
                CAMPO_Coordinates,
                CAMPO_DifferentialCorrection,
                CAMPO_LiveAltitude,
                CAMPO_FleetAprsMessage,
                CAMPO_FleetTimeSinceLastPosition,
                CAMPO_MobileAlias,
                CAMPO_MobileIcon,
                CAMPO_MobileRegistration,
                CAMPO_Address2,
                CAMPO_FleetTimeOfLastPositionUtc,
                CAMPO_FleetTimeOfLastPosition,
                CAMPO_Speed,
                CAMPO_NavAverageSpeed,
                CAMPO_HighestSpeed,
                CAMPO_LiveAltitude,
                CAMPO_LiveVerticalSpeed,
                CAMPO_StoppedTime,
                CAMPO_TimeInMovement,
                CAMPO_Duration,
                CAMPO_MobileEmail,
                CAMPO_NumberOfPoints,
                CAMPO_TripDistance,
                CAMPO_Clock,
                CAMPO_DateAndTime,
                CAMPO_MobileTrackColour,
                CAMPO_MobileTrackVisible});
}

// Fields of the point, of the whole track and of the program stand together here. Registered
// fields are not offered in this place.
void TCampos::Set_Campos_Disponibles_Barra() {
    Vacia();
    Add(*this, {CAMPO_MouseCoordinates, CAMPO_Address, CAMPO_NavHighestSpeedAllowed,
                CAMPO_GroundAltitudeUnderCursor, CAMPO_LocalDate, CAMPO_LocalTime, CAMPO_GroundSpeed,
                CAMPO_AirSpeed, CAMPO_Altitude, CAMPO_GroundAltitude, CAMPO_HeightAboveGround});
    // Wind stands between the altitudes and the vertical speed; moving this call would change the
    // order that the user sees.
    AddIf(Ulsen(), *this, {CAMPO_WindSpeed, CAMPO_WindDirection});
    Add(*this, {CAMPO_VerticalSpeed, CAMPO_Temperature, CAMPO_Satellites, CAMPO_DistanceFromStart,
                CAMPO_PointNumber, CAMPO_Heading});
    AddGlideOrSlope(*this);
    // Needs both conditions, whereas the list for graphs offers CAMPO_Power without any.
    AddIf(Perdo() && Proto(), *this, {CAMPO_Power});
    Add(*this, {CAMPO_HeartRate,
                CAMPO_Cadence,
                CAMPO_WheelSpeed,
                CAMPO_TrackName,
                CAMPO_TrackPilot,
                CAMPO_TrackDate,
                CAMPO_TrackStart,
                CAMPO_TrackDuration,
                CAMPO_TrackStraightDistance,
                CAMPO_TrackDistance,
                CAMPO_TrackHighestSpeed,
                CAMPO_TrackAverageSpeed,
                CAMPO_TrackPace,
                CAMPO_TrackWithAltitudes,
                CAMPO_TrackHighestAltitude,
                CAMPO_TrackLowestAltitude,
                CAMPO_TrackAltitudeOfFirstPoint,
                CAMPO_TrackAltitudeOfSecondPoint,
                CAMPO_TrackAltitudeGainedOverStart,
                CAMPO_TrackAltitudeFromStartToEnd,
                CAMPO_TrackAltitudeRange,
                CAMPO_TrackTotalClimb,
                CAMPO_TrackTotalDescent,
                CAMPO_TrackHighestClimbRate,
                CAMPO_TrackHighestSinkRate,
                CAMPO_TrackArea,
                CAMPO_ProgramDatumOfDisplay,
                CAMPO_ProgramDatumOfFiles});
    AddIf(Proto(), *this,
          {CAMPO_FleetConnectedUsers, CAMPO_MapCacheMemory, CAMPO_MapTimeLastCell, CAMPO_MapCacheMapsStatus,
           CAMPO_View3DFramesPerSecond, CAMPO_View3DMsFrame, CAMPO_View3DTurn, CAMPO_View3DTilt,
           CAMPO_View3DEyeHeight, CAMPO_View3DDistanceToTarget});
}

// ---- Tracks

void TCampos::Set_Campos_Disponibles_ListaPuntosTrack(bool withAttachments, bool withoutGpsAltitudes) {
    // The list is not emptied first, because Set_Campos_Disponibles_HintPuntTracks puts fields of
    // its own in front. A caller who wants these alone must pass an empty list.
    Add(*this, {CAMPO_PointNumber, CAMPO_PointCoordinates, CAMPO_LocalDate, CAMPO_LocalTime, CAMPO_DateUtc,
                CAMPO_TimeUtc, CAMPO_GroundSpeed, CAMPO_AirSpeed, CAMPO_Joined, CAMPO_Altitude});
    // The flag is a negative one: true leaves out both the GPS and the barometric altitude, while
    // CAMPO_Altitude stays.
    AddIf(!withoutGpsAltitudes, *this, {CAMPO_GpsAltitude, CAMPO_BarometricAltitude});
    Add(*this, {CAMPO_GroundAltitude, CAMPO_HeightAboveGround});
    AddIf(Ulsen(), *this,
          {CAMPO_WindSpeed, CAMPO_WindDirection, CAMPO_SpeedToFly, CAMPO_SpeedToFlyDifference});
    Add(*this, {CAMPO_Power, CAMPO_VerticalSpeed, CAMPO_Temperature, CAMPO_Satellites,
                CAMPO_DistanceFromStart, CAMPO_Heading});
    AddIf(Proto(), *this, {CAMPO_ValidXyPoint});
    Add(*this, {CAMPO_HeartRate, CAMPO_Cadence, CAMPO_WheelSpeed});
    AddIf(Perdo(), *this, {CAMPO_LiveSlope});
    Add(*this, {CAMPO_Description, CAMPO_NavIcon, CAMPO_NavNextSymbol, CAMPO_LegDistanceFromPreviousWaypoint,
                CAMPO_DistanceFromPreviousPoint});
    // Registered fields go before the attachments and the turning radius, so the list does not end
    // with them.
    AddRegistered(*this, OBJ_TrackPoint);
    AddIf(withAttachments, *this, {CAMPO_NavAttachmentNumber, CAMPO_WaypointAttachedFiles});
    Add(*this, {CAMPO_SignedTurningRadius});
}

// Puts the name and the pilot before the fields of the point, and two more after them. This works
// only as long as the method called in between does not empty the list. The arguments leave out
// attachments and keep the GPS altitudes.
void TCampos::Set_Campos_Disponibles_HintPuntTracks() {
    Add(*this, {CAMPO_TrackName, CAMPO_TrackPilot});
    Set_Campos_Disponibles_ListaPuntosTrack(false, false);
    Add(*this, {CAMPO_Section, CAMPO_DistanceFromSelectedPoint});
}

// Appends without emptying, as do the three section methods that follow.
void TCampos::Set_Campos_Disponibles_Lista_Tramos_Ulsen() {
    Add(*this,
        {CAMPO_SectionIcon, CAMPO_SectionKind, CAMPO_TrackVerticalSpeed, CAMPO_TrackTurns,
         CAMPO_TrackTurnsToLeft, CAMPO_TrackTurnsToRight, CAMPO_TrackGlideRatioInStraightLine,
         CAMPO_TrackDuration, CAMPO_TrackDistance, CAMPO_TrackAverageSpeed, CAMPO_TrackAltitudeFromStartToEnd,
         CAMPO_TrackHeading, CAMPO_TrackRadiusOfThermal, CAMPO_TrackDriftDirection, CAMPO_TrackDriftSpeed,
         CAMPO_TrackInclination, CAMPO_SectionHighestClimbRate, CAMPO_SectionHighestSinkRate});
}

// The same fields in the same order as the available ones, less the turns to left and to right. A
// field added here should be among the available ones too.
void TCampos::Set_Campos_Default_Lista_Tramos_Ulsen() {
    Add(*this, {CAMPO_SectionIcon, CAMPO_SectionKind, CAMPO_TrackVerticalSpeed, CAMPO_TrackTurns,
                CAMPO_TrackGlideRatioInStraightLine, CAMPO_TrackDuration, CAMPO_TrackDistance,
                CAMPO_TrackAverageSpeed, CAMPO_TrackAltitudeFromStartToEnd, CAMPO_TrackHeading,
                CAMPO_TrackRadiusOfThermal, CAMPO_TrackDriftDirection, CAMPO_TrackDriftSpeed,
                CAMPO_TrackInclination, CAMPO_SectionHighestClimbRate, CAMPO_SectionHighestSinkRate});
}

void TCampos::Set_Campos_Disponibles_Lista_Tramos_Perdo() {
    Add(*this, {CAMPO_ShownName, CAMPO_SectionNumber, CAMPO_TrackDistance, CAMPO_DistanceFromStart,
                CAMPO_TrackTotalClimb, CAMPO_TrackAverageSpeed, CAMPO_TrackPace, CAMPO_TrackDuration,
                CAMPO_LiveSlope, CAMPO_TrackAverageHeartRate, CAMPO_TrackAverageCadence, CAMPO_TrackNotes});
}

// Shows at first all that is available, so a field added to that list also appears by default.
void TCampos::Set_Campos_Default_Lista_Tramos_Perdo() { Set_Campos_Disponibles_Lista_Tramos_Perdo(); }

// Differs from the list for GraficaX in that it has CAMPO_Power and the registered fields of track
// points, but not CAMPO_DistanceFromStart.
void TCampos::Set_Campos_Disponibles_Grafica() {
    Vacia();
    Add(*this, {CAMPO_Altitude, CAMPO_GroundAltitude, CAMPO_GpsAltitude, CAMPO_BarometricAltitude,
                CAMPO_HeightAboveGround, CAMPO_LocalTime, CAMPO_TimeUtc, CAMPO_GroundSpeed, CAMPO_AirSpeed});
    AddIf(Ulsen(), *this, {CAMPO_WindDirection, CAMPO_WindSpeed});
    Add(*this, {CAMPO_VerticalSpeed, CAMPO_Temperature});
    AddGlideOrSlope(*this);
    // The speed to fly is offered whatever the variant, although the list of track points offers
    // it only with Ulsen.
    Add(*this, {CAMPO_Heading, CAMPO_SpeedToFly, CAMPO_SpeedToFlyDifference, CAMPO_Power, CAMPO_HeartRate,
                CAMPO_Cadence});
    AddRegistered(*this, OBJ_TrackPoint);
}

// Puts times and distance first. Registered fields are left out, so one registered for track
// points can be chosen in the other graph list but not in this one.
void TCampos::Set_Campos_Disponibles_GraficaX() {
    Vacia();
    Add(*this, {CAMPO_LocalTime, CAMPO_TimeUtc, CAMPO_DistanceFromStart, CAMPO_Altitude, CAMPO_GroundAltitude,
                CAMPO_GpsAltitude, CAMPO_BarometricAltitude, CAMPO_HeightAboveGround, CAMPO_GroundSpeed,
                CAMPO_AirSpeed});
    AddIf(Ulsen(), *this, {CAMPO_WindDirection, CAMPO_WindSpeed});
    Add(*this, {CAMPO_VerticalSpeed, CAMPO_Temperature});
    AddGlideOrSlope(*this);
    Add(*this, {CAMPO_Heading, CAMPO_SpeedToFly, CAMPO_SpeedToFlyDifference, CAMPO_HeartRate, CAMPO_Cadence});
}

// Appends to what the caller has. The fields are tested one condition at a time to hold their
// order, so the same question is asked more than once.
void TCampos::Set_Campos_Disponibles_Colorv() {
    Add(*this, {CAMPO_Altitude, CAMPO_GroundSpeed, CAMPO_VerticalSpeed});
    AddIf(Ulsen(), *this,
          {CAMPO_AirSpeed, CAMPO_GroundAltitude, CAMPO_HeightAboveGround, CAMPO_WindSpeed,
           CAMPO_WindDirection});
    Add(*this, {CAMPO_Temperature});
    AddIf(Proto(), *this, {CAMPO_Power});
    AddIf(Ulsen(), *this, {CAMPO_GlideRatio, CAMPO_SpeedToFly, CAMPO_SpeedToFlyDifference});
    // Does not go through AddGlideOrSlope, since both fields may be wanted: with Ulsen and Proto
    // true the list gets CAMPO_GlideRatio above and CAMPO_LiveSlope here.
    AddIf(Perdo() || Proto(), *this, {CAMPO_LiveSlope});
    AddIf(Proto(), *this, {CAMPO_ValidXyPoint});
    Add(*this, {CAMPO_LocalTime, CAMPO_TimeUtc, CAMPO_Satellites, CAMPO_GpsAltitude, CAMPO_BarometricAltitude,
                CAMPO_HeartRate, CAMPO_Cadence, CAMPO_WheelSpeed});
    AddRegistered(*this, OBJ_TrackPoint);
}

// The full choice for the flight book, from which the default below takes its fields.
void TCampos::Set_Campos_Libro_Vuelo_Total() {
    Vacia();
    Add(*this, {CAMPO_TrackTitle,
                CAMPO_TrackFlightNumber,
                CAMPO_TrackStartingPlace,
                CAMPO_TrackDate,
                CAMPO_TrackStart,
                CAMPO_TrackDuration,
                CAMPO_TrackAircraft,
                CAMPO_TrackNotes,
                CAMPO_TrackPilot,
                CAMPO_FleetId,
                CAMPO_TrackHighestClimbRate,
                CAMPO_TrackHighestSinkRate,
                CAMPO_TrackSecondCrewMember,
                CAMPO_TrackStraightDistance,
                CAMPO_TrackDistanceOfTask,
                CAMPO_TrackEnd,
                CAMPO_TrackDistance,
                CAMPO_TrackHighestAltitude,
                CAMPO_TrackLowestAltitude,
                CAMPO_TrackAltitudeFromStartToEnd,
                CAMPO_TrackAltitudeRange,
                CAMPO_TrackTotalClimb,
                CAMPO_TrackAltitudeGainedOverStart,
                CAMPO_TrackHighestSpeed,
                CAMPO_TrackAverageSpeed,
                CAMPO_TrackPace,
                CAMPO_TrackAverageHeartRate,
                CAMPO_TrackAverageCadence,
                CAMPO_TrackAverageWheelSpeed,
                CAMPO_TrackTypeOfAircraft,
                CAMPO_TrackWebPage});
    AddIf(Proto(), *this, {CAMPO_TrackDistanceWithClimbs, CAMPO_TrackContestScore, CAMPO_TrackStoppedTime});
}

// Every field in either branch is also in the total list, and outside its Proto part, so a default
// column can always be found among those offered. Keep it so when adding one.
void TCampos::Set_Campos_Libro_Vuelo_Defecto() {
    Vacia();
    if (Ulsen())
        Add(*this, {CAMPO_TrackFlightNumber, CAMPO_TrackStartingPlace, CAMPO_TrackDate, CAMPO_TrackStart,
                    CAMPO_TrackDuration, CAMPO_TrackAircraft, CAMPO_TrackHighestClimbRate,
                    CAMPO_TrackHighestSinkRate, CAMPO_TrackNotes, CAMPO_TrackAltitudeFromStartToEnd,
                    CAMPO_TrackAltitudeGainedOverStart});
    else
        Add(*this,
            {CAMPO_TrackStartingPlace, CAMPO_TrackDate, CAMPO_TrackStart, CAMPO_TrackDuration,
             CAMPO_TrackDistance, CAMPO_TrackTotalClimb, CAMPO_TrackAverageSpeed, CAMPO_TrackAverageHeartRate,
             CAMPO_TrackAverageCadence, CAMPO_TrackAverageWheelSpeed, CAMPO_TrackAircraft, CAMPO_TrackNotes});
}

// The same for all variants: CAMPO_TrackDistanceWithClimbs, which the flight book offers only in
// Proto, is here without a condition.
void TCampos::Set_Campos_ListaTracks() {
    Vacia();
    Add(*this, {CAMPO_TrackIcon,
                CAMPO_TrackFile,
                CAMPO_TrackPilot,
                CAMPO_TrackStartingPlace,
                CAMPO_TrackDuration,
                CAMPO_TrackDate,
                CAMPO_TrackStart,
                CAMPO_TrackEnd,
                CAMPO_TrackHighestAltitude,
                CAMPO_TrackLowestAltitude,
                CAMPO_TrackHighestClimbRate,
                CAMPO_TrackHighestSinkRate,
                CAMPO_TrackHighestSpeed,
                CAMPO_TrackStraightDistance,
                CAMPO_TrackDistance,
                CAMPO_TrackDistanceWithClimbs,
                CAMPO_TrackNumberOfPoints,
                CAMPO_TrackRecordingInterval,
                CAMPO_TrackColour,
                CAMPO_TrackStartingPlace,
                CAMPO_TrackPlaceOfArrival,
                CAMPO_TrackNotes,
                CAMPO_WaypointDistance});
}

// ---- Waypoints and maps

void TCampos::Set_Campos_ListaWP(bool brief, bool isEmpty) {
    // True asks for the list to be emptied; it does not tell that it is empty. With false the
    // fields are appended, on which the list for routes relies.
    if (isEmpty) Vacia();
    Add(*this,
        {CAMPO_WaypointIcon, CAMPO_WaypointName, CAMPO_WaypointDescription, CAMPO_WaypointCoordinates});
    // Ends the short form at five fields. Add returns nothing, so its call may stand in the return
    // of a void method.
    if (brief) return Add(*this, {CAMPO_WaypointAltitude});
    Add(*this,
        {CAMPO_WaypointLatitude, CAMPO_WaypointLongitude, CAMPO_WaypointAltitude, CAMPO_WaypointDate,
         CAMPO_WaypointTime, CAMPO_WaypointDistance, CAMPO_WaypointBearingToIt, CAMPO_WaypointBearing});
    AddIf(Proto(), *this,
          {CAMPO_WaypointZoomLevel, CAMPO_WaypointTextColour, CAMPO_WaypointBackgroundColour,
           CAMPO_WaypointTextPosition, CAMPO_WaypointSymbolName, CAMPO_ProximityRadius});
    // Reached only by the long form, so the short one never has registered fields.
    AddRegistered(*this, OBJ_Waypoint);
}

// The short form holds six fields, or seven with the glide ratio. The long one has the leg fields
// first and then the whole long list of waypoints.
void TCampos::Set_Campos_ListaWP_Ruta(bool brief, bool isEmpty) {
    if (isEmpty) Vacia();
    Add(*this, {CAMPO_LegWptNumber});
    // Only for the short form, since the long one gets icon and name from Set_Campos_ListaWP and
    // would otherwise add them twice.
    AddIf(brief, *this, {CAMPO_WaypointIcon, CAMPO_WaypointName});
    Add(*this, {CAMPO_LegDistanceFromPreviousWaypoint, CAMPO_LegDistanceFromStart, CAMPO_LegBearing});
    AddIf(Ulsen() || Proto(), *this, {CAMPO_LegGlideRatio});
    // The second argument must be false here, or the leg fields just added would be lost.
    if (!brief) Set_Campos_ListaWP(false, false);
}

void TCampos::Set_Campos_ListaMapas() {
    Vacia();
    Add(*this, {CAMPO_MapFile, CAMPO_MapScale, CAMPO_MapIsMain, CAMPO_MapMemoryInUse});
}

// Unlike the list of maps above, this one appends to what the caller already has.
void TCampos::Set_Campos_Disponibles_Hint_Mapas() {
    Add(*this, {CAMPO_FileName, CAMPO_MapScale, CAMPO_MapAltitude, CAMPO_MapInformation,
                CAMPO_MapShowFromScale, CAMPO_MapShowUpToScale, CAMPO_MapDescription});
}
