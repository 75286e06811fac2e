// The alarms that a mobile sets for itself: arrival, laps and trainings; and what it says at a waypoint.
#include "commands/Commands.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "navigation/mobile/MobileParts.h"
#include "navigation/services/TKelmLogger.h"
#include "navigation/services/TThreadPitidos.h"
#include "routing/guidance/NavigationSymbols.h"

namespace {

// A driver's distances.
constexpr double kAtTheTurn = 100;       // nearer than this no distance is spoken
constexpr double kFollowsClosely = 250;  // the next manoeuvre is told with this one
constexpr double kFollowsAtOnce = 100;   // there is no time to tell it by itself

// A waypoint without attachments gives an empty file name, which the callers recognise by strlen()
// being zero.
TStringNomFitx SoundOf(TBaliza& waypoint) {
    TContenedor* const attached = waypoint.GetContenedor();
    return attached ? attached->Busca(ATTACHMENT_ArrivalSound) : TStringNomFitx();
}

// The voice's words, which a road route from a file still has.
bool IsInstruction(const TStringNomFitx& sound) { return TStringNomFitx(sound.npath()).es_extension("tar"); }

// "Then turn left".
void AddFollowing(TBaliza& following, bool onRoad, VectorS<TStringNomFitx>& sounds) {
    // Gathered apart from `sounds`, so that "then" is added just when something follows it.
    // Written straight into `sounds`, the word could be left hanging at the end.
    VectorS<TStringNomFitx> more;
    if (onRoad && following.Codigo)
        GetNavigateSounds(following.Codigo, more, following.SubCodigo);
    else if (SoundOf(following).strlen())
        more.Anyade(SoundOf(following));
    if (TStringNomFitx then; more.Numero() && GetNavigateSound(NAV_Then, then)) sounds.Anyade(then);
    for (const TStringNomFitx& sound : more) sounds.Anyade(sound);
}

}  // namespace

// The alarm is the mobile's own for that field, so arming it again replaces the former settings.
// The reference stays useful to the trainings, which keep its address to reset it later.
TAlarmaCampo& TDatosMovilMovingMap::Anyade_Alarma(TEnumCampo field, int command,
                                                  std::optional<double> minimum,
                                                  std::optional<double> maximum) {
    TAlarmaCampo& alarm = fleet.OwnAlarm(field);
    alarm.Reset();
    alarm.minimumOn = minimum.has_value(), alarm.minimum = minimum.value_or(-1);
    alarm.maximumOn = maximum.has_value(), alarm.maximum = maximum.value_or(-1);
    // The value of this field is the number of sections that have ended (see Counters in
    // Values.cpp), so its growth means a new lap. That is why this alarm needs no limits.
    alarm.onIncrease = field == CAMPO_CurrentSectionName;
    alarm.command = command;
    alarm.popupOn = false;

    // True for the alarms on the distance or time of a section, false for the one on its name. The
    // first kind starts a new lap without a sound; the beep comes from the second when the new
    // section appears, so one lap doesn't sound twice.
    const bool onlyCutsLaps = command == CMD_NewLap && !alarm.onIncrease;
    alarm.repeatSeconds = onlyCutsLaps ? 1 : 0;
    if (command == CMD_NewLap) {  // thermals and glides end in silence
        alarm.soundOn = !onlyCutsLaps && Config->Tracks.TrackLegMode != TVolGPS::kThermals;
        alarm.sound = "beep.wav";
    } else {
        // Without a recording for the end of a journey the alarm stays armed, but mute.
        alarm.soundOn = GetNavigateSound(NAV_End, alarm.sound);
    }
    return alarm;
}

// The former training must be reset before the new alarm is armed: both may use the same field,
// hence the same alarm, and a later reset would wipe the new limits. Arming the plain arrival
// therefore also ends a training.
TAlarmaCampo& TDatosMovilMovingMap::Ini_Alarma_Navegacion(TEnumCampo field, std::optional<double> minimum,
                                                          std::optional<double> maximum) {
    if (Alarma_Entrenamiento) std::exchange(Alarma_Entrenamiento, nullptr)->Reset();
    return Anyade_Alarma(field, CMD_Arrival, minimum, maximum);
}

// A track that is only played arrives nowhere.
bool TDatosMovilMovingMap::MayArrive() const {
    return EsPrimario() && (Tipo_Movil != MOBILE_Player || this == fleet.MovilPropio());
}

// On the roads the route's last manoeuvre tells of it.
void TDatosMovilMovingMap::ArmArrival() {
    // Leaving here changes nothing: an arrival alarm that was armed before stays as it is.
    if ((IsOnRoad() && Ruta_Nav && Ruta_Nav->EsRutaOnRoad()) || !MayArrive()) return;
    Ini_Alarma_Navegacion(CAMPO_NavDistanceToDestination, double(Config->Rutas.End_Navigation_Dist), {});
}

// May be called again and again: while mode and size are unchanged the alarms are left alone, so
// their state isn't lost by a reset.
void TDatosMovilMovingMap::KeepLapAlarms() {
    const auto& tracks = Config->Tracks;
    const int mode = tracks.TrackLegMode;
    const double size = mode == TVolGPS::kDistanceLegs ? double(tracks.TrackLegDistanceInterval)
                                                       : double(tracks.TrackLegTimeInterval);
    // Stores the new pair and compares the old one in a single step. After a change of size from
    // 1000 to 500 the first call goes on and arms; the next finds 500 and returns.
    if (std::exchange(armedLaps_, {mode, size}) == std::pair(mode, size)) return;
    const auto watch = [&](TEnumCampo field, int kind) {
        if (mode == kind)
            Anyade_Alarma(field, CMD_NewLap, {}, size);
        else
            fleet.OwnAlarm(field).Reset();
    };
    // Armed in all modes, and again when the mode changes, because its sound depends on the mode.
    Anyade_Alarma(CAMPO_CurrentSectionName, CMD_NewLap, {}, {});
    watch(CAMPO_CurrentSectionDistance, TVolGPS::kDistanceLegs);
    watch(CAMPO_CurrentSectionTime, TVolGPS::kTimeLegs);
}

// ---- Trainings

void TDatosMovilMovingMap::Ini_Training_ByDist(double metres) {
    // The call clears Alarma_Entrenamiento on its way, so the pointer is stored from its result,
    // afterwards. The other trainings with a limit do the same.
    Alarma_Entrenamiento = &Ini_Alarma_Navegacion(CAMPO_TripDistance, {}, metres);
}

void TDatosMovilMovingMap::Ini_Training_ByCalories(double joules) {
    Alarma_Entrenamiento = &Ini_Alarma_Navegacion(CAMPO_NavEnergySpent, {}, joules);
}

void TDatosMovilMovingMap::Ini_Training_ByTime(const TDifTemps& time) {
    Alarma_Entrenamiento = &Ini_Alarma_Navegacion(CAMPO_TripTime, {}, time.segs);
}

// Uses the same alarm as ArmArrival, but without asking MayArrive. Keeping its address is what
// makes it a training.
void TDatosMovilMovingMap::Ini_Training_TrackAttack() {
    Alarma_Entrenamiento =
        &Ini_Alarma_Navegacion(CAMPO_NavDistanceToDestination, double(Config->Rutas.End_Navigation_Dist), {});
}

void TDatosMovilMovingMap::Ini_Training_Free() { Alarma_Entrenamiento = &fleet.OwnAlarm(CAMPO_None); }

void TDatosMovilMovingMap::End_Training() {
    if (Alarma_Entrenamiento) std::exchange(Alarma_Entrenamiento, nullptr)->Reset();
    // A track attack and a plain arrival share this alarm, so ending a training of whatever kind
    // also disarms the arrival.
    fleet.OwnAlarm(CAMPO_NavDistanceToDestination).Reset();
    // With a destination these values belong to the navigation and must stay. Without one, -1
    // makes the fields show that nothing is known.
    if (!Wpt_Destino) Dist_Siguiente = Dist_Destino = -1, Tiempo_Siguiente = Tiempo_Destino = -1;
}

TEnumCampo TDatosMovilMovingMap::GetTrainingCampo() const {
    return Alarma_Entrenamiento ? Alarma_Entrenamiento->field : TEnumCampo(0);
}

// ---- At a waypoint

// `now`: whatever the distance; else when one of the waypoint's warnings is due.
void TDatosMovilMovingMap::Alarma_Pasando_Baliza(TBaliza& waypoint, bool now, double distance) {
    const auto& live = Config->TiempoReal;
    const bool onRoad = Ruta_Nav && Ruta_Nav->EsRutaOnRoad();
    const int manoeuvre = onRoad ? waypoint.Codigo : NAV_None;
    TContenedor* const attached = waypoint.GetContenedor();
    if (!EsPrimario() || (attached && attached->ya_ejecutado && !onRoad)) return;

    VectorS<TStringNomFitx> sounds;
    bool near = false;
    float warnedAt = float(distance);
    if (!now && (!attached || !attached->Avisar_Proximidad(warnedAt, near, Velocidad))) return;
    if (warnedAt > AtPaceOfTravel(kAtTheTurn)) GetDistanceSounds(warnedAt, sounds);
    // Suppose AtPaceOfTravel left 100 as it is: a warning set for 100 that comes at 140 would
    // count as 100, thus as being at the turn.
    distance = std::min<double>(distance, warnedAt);  // it comes early, the faster the earlier
    const bool atTheTurn = distance <= AtPaceOfTravel(kAtTheTurn);

    TStringNomFitx own = SoundOf(waypoint);
    if (const bool isBehind = now && WaypointAhead() && WaypointAhead(-1) == &waypoint;
        isBehind && IsInstruction(own))
        own = "";  // "turn left" would mean the next street
    if (!own.strlen() && live.Change_Waypoint_Alarm) own = live.Nombre_Fitx_Alarma2.d_str();
    if (manoeuvre) {
        // A manoeuvre without words leaves before the waypoint is marked as done and before the
        // end of the journey is logged.
        if (!GetNavigateSounds(manoeuvre, sounds, waypoint.SubCodigo)) return;
        if (attached && atTheTurn) attached->ya_ejecutado = true;
        if (manoeuvre == NAV_End && atTheTurn) KelmLogger->LogJourneyEnd(live.Journey_Identifier);
    } else if (own.strlen()) {
        sounds.Anyade(own);
    } else {
        return;
    }

    TBalizasBase& all = *Ruta_Nav->waypoint_holder;
    // How close the next waypoint must be to be told along with this one. Zero skips the search,
    // and then `i` is -1 and nothing is added.
    const double joined = AtPaceOfTravel(near ? kFollowsClosely : onRoad && atTheTurn ? kFollowsAtOnce : 0);
    const int i = joined > 0 ? all.Busca(&waypoint) : -1;
    int next = i + 1;
    if (onRoad && all.Existe(next) && all[next].Codigo == NAV_RoundaboutExitTaken) next++;  // without words
    if (i >= 0 && all.Existe(next) && Ruta_Nav->Distancia_entre_wpt(i, next) < joined)
        AddFollowing(all[next], onRoad, sounds);
    ThreadPitidos->Ejecuta_WAVs(sounds, WAV_Voice);
}
