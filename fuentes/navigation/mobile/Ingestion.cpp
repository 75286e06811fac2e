// How a mobile takes a fix.
#include "base/Platform.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TDatosExtraCampos.h"
#include "geocoding/TGeoCode.h"
#include "navigation/TThreadTiempoReal.h"
#include "navigation/mobile/MobileParts.h"
#include "navigation/services/TKelmLogger.h"
#include "navigation/services/TThreadPitidos.h"
#include "online/friends/TProtocolo_cPosServer.h"
#include "tracks/analysis/EnergyPass.h"
#include "tracks/flight/TCalcVientoDir.h"

namespace {

// AddToTrail drops the oldest point at this length, so work on the trail stays short.
constexpr int kTrailLength = 8;
// Seconds. A point closer in time to the last one is not appended unless the caller forces it.
constexpr double kShortestStep = 0.05;
constexpr int kContinuity = 120;          // seconds without a point after which a line is broken
constexpr double kOldestOfFriend = 3600;  // ... after which a friend's position begins no track
constexpr float kLeastReportedSpeed = 0.1f, kSlowestMoving = 1;
constexpr float kStraight = 2000;                 // a turning radius beyond it
constexpr int kChipWithWildFixes = 2;             // "ChipGPS"
constexpr int kSoundOnly = 3, kSoundAndSign = 4;  // "SpeedAlertType"
constexpr int kMagnetToStreet = 2;                // a bit of "OnRoadMagnet"
constexpr int kAverageOf8 = 3, kAverageOf16 = 4;  // levels of the averager
constexpr unsigned kBetweenSpeedWarningsMs = 30000;
constexpr int kWindColumns = 3;
constexpr double kFarthestWandering = 15;  // metres: a receiver that stands gives places within them

// The last places lie together, but for the noise of a receiver.
bool HasHardlyMoved(const TVolGPS& trail) {
    // Looks back three points, or to the first one of a shorter trail. A trail of fewer than two
    // points counts as not moved.
    constexpr int kSteps = 3;
    constexpr double kNoise = 3;  // metres
    const int last = trail.NumeroPuntos() - 1;
    return last < 1 ||
           Distancia(trail.puntos[last].Coord, trail.puntos[std::max(last - kSteps, 0)].Coord) < kNoise;
}

// Who plays a track has the figures of that.
bool Counts(const TDatosMovilMovingMap& mobile) {
    return IsRecording() && mobile.Tipo_Movil != MOBILE_Player;
}

// Tracks show rounded figures. Like the live field this one has never more water than there was.
float RecordedDepth(float metres) {
    // Scaled to tenths and cut off: 3.27 m becomes 3.2. The addition is a hundredth of a tenth,
    // one millimetre, so that a 3.2 stored as slightly less than that doesn't fall to 3.1.
    constexpr float kTenths = 10, kMillimetre = 0.01f;
    return std::floor(metres * kTenths + kMillimetre) / kTenths;
}

// What the recording gets; the boat's own stays what it is.
void ChooseAltitude(const TDatosGPSActual& fix, TPuntVol& recorded) {
    // In the other modes the point keeps its altitude. Without a depth the altitude is marked as
    // missing, so that no height above the sea gets among the depths.
    if (Config->TiempoReal.Modo_Altura_Grabacion == ALTITUDE_Depth)
        recorded.SetAltura(fix.Hay_Profundidad ? RecordedDepth(fix.Profundidad)
                                               : TDatosGPSActual::kNoAltitude);
}

// Who stands keeps his place, though the receiver's wander about it.
void KeepPlaceWhileStanding(const TPuntoCoord& place, float speed, TPuntoCoord& received) {
    // A real speed or a distance beyond the wander means that he has left, and the received place
    // stands.
    if (speed >= Config->TiempoReal.MinSpeed_Moving2 || Distancia(place, received) > kFarthestWandering)
        return;
    // Put aside because copying the place brings its old altitude along.
    const float altitude = received.alt;
    received = place;
    received.alt = altitude;
}

}  // namespace

void TDatosMovilMovingMap::Activate(int port, TVolGPS* track) {
    Configura_Vuelo_Moving_Map(track);
    Num_Puerto = port;
    Velocidad = Rumbo_Real = Acel_Longitudinal = Acel_Lateral = Viento_Movil_Dir = Viento_Movil_Vel = 0;
    Radios_Giro = {};
    // Zero keeps TimerPlay_Extrapola quiet until FollowLine has placed the mobile on a line.
    Tick_Extrapolacion = 0;
    Rumbo_Proa = -1;
    // Fixes set these two with |= and don't take them back, so a new run has to begin with both
    // cleared.
    knowsCourse = measuresSpeed_ = false;
    Activo = true;
    Modo_Vuelo = Registro.EsVarnoGPS_Ulsen();
}

void TDatosMovilMovingMap::Desactivate() {
    // Done while the mobile still counts as active.
    if (Activo) RestRecording();
    interrupted_ = true;
    Activo = false;
    // An empty time makes UpdateMotion set it at the next fix even if the mobile stands.
    Hora_Movimiento = {};
    Ultimo_Fix.Estado = TDatosGPSActual::kNoData;
    Odometros.StopCronos();
}

// Checks a fix, puts it into the trail, derives speed and motion from there, then navigates and
// records. The order matters, since each step reads what the former one left. The result is true
// if a point was appended and navigation asks for a repaint.
bool TDatosMovilMovingMap::Anyade(bool force, const TDatosGPSActual& received) {
    const auto& live = Config->TiempoReal;
    Fix_Procesado = false;
    // Taken before anything can be refused, so a refused fix still shows that packets arrive. The
    // processing time at the end counts from here too.
    Tick_Ultimo_Paquete = GetTickCountAdv();

    // A copy, because the altitudes, speed and course may be corrected.
    TDatosGPSActual fix = received;
    Verifica_Alturas(fix);
    if (live.ChipGPS == kChipWithWildFixes && Tipo_Movil == MOBILE_Receiver && fix.HDOP > live.Umbral_HDOP)
        return false;
    TPuntVol point;
    fix.Exporta_a_PuntVol(point);
    // Comes before the test for a position, so that a sentence without one still delivers its
    // other readings.
    LeeAtributosEntradasGPS(fix);
    if (!fix.Es_Posicion || !Verifica_NoAberrante(point)) return false;
    // Parado is still that of the fix before, as UpdateMotion runs later.
    if (Parado && IsOwnReceiver() && TThreadTiempoReal::GetStaticNavigation())
        KeepPlaceWhileStanding(UltimoV().Coord, fix.Velocidad >= 0 ? fix.Velocidad : Velocidad, point.Coord);
    Envia_Puntos_Servidor(point);

    // From the second fix on, the trail holds places of this run; a speed reckoned from where the
    // last run ended would be nonsense.
    const bool hadPosition = std::exchange(Tiene_Posicion, true);
    if (!hadPosition) Trail.puntos.Vacia();  // it only knew where the last run ended
    Activo = true;
    if (Tipo_Movil == MOBILE_Friend && !Track_Grabacion && UtcNow() - fix.Hora < kOldestOfFriend)
        Crea_Track_Movil();

    // True when the data went into the trail's last point instead of making a new one.
    bool merged = Trail.Anyade_Datos_Ultimo_Punto(point);
    if (merged && Gravar_Track_MovingMap() && Track_Grabacion) {
        if (head_ && head_->Temps <= UltimoV().Temps) {  // else this one comes late
            // The recorded point holds a depth where the trail's has an altitude. Copying the
            // whole point would lose it, so it is put aside and set again.
            const float depth = head_->Altura();
            *head_ = UltimoV();
            if (live.Modo_Altura_Grabacion == ALTITUDE_Depth) head_->SetAltura(depth);
        }
        TPuntVol more = point;
        ChooseAltitude(fix, more);
        if (!head_) Track_Grabacion->Anyade_Datos_Ultimo_Punto(more);
    }
    // Has to be settled here: the next call may clear merged when an average is complete, although
    // nothing more is appended to the trail.
    const bool appended = !merged && AddToTrail(point, force);
    // Sets Velocidad, on which the motion, the maxima and the wind below depend.
    const bool usable = Updatea_Velocidad_No_Aberrante(point, merged);
    UpdateMotion(hadPosition, merged);
    if (usable && Counts(*this)) UpdateMaxima(point);
    if (Modo_Vuelo) Updatea_Aceleraciones();
    GuardaDatosExtra(point);
    // A supplement to a known point moves nobody along his line and makes no new point in a track.
    if (merged) return false;

    // Comes before the recording, so that the recorded point carries the wind.
    Calcula_Viento(point);
    const bool repaint = Calcula_Navegacion();
    // Gets the point before its altitude may be exchanged for a depth.
    if (Track_Extra) Track_Extra->Anyade_Punto_Temps_cp(point, kContinuity);
    KelmLogger->NewTrackPoint(Datos);
    ChooseAltitude(fix, point);
    // Even when the trail took no new point, a completed average gets this far and is recorded.
    Gravar_Track_MovingMap() ? Anyadir_y_Grabar_Track_MovingMap(point, usable) : FollowWithTrack(point);
    if (appended) Updatea_Iman();
    processingMs_ = int(GetTickCountAdv() - Tick_Ultimo_Paquete);
    return appended && repaint;
}

// Brings unusable readings to the values that mean "missing", then fills in the altitude where it
// can. It compares with Ultimo_Fix, the fix before.
void TDatosMovilMovingMap::Verifica_Alturas(TDatosGPSActual& fix) {
    constexpr float kNone = TDatosGPSActual::kNoAltitude;
    // NaN fails every comparison, so it would slip through the later tests.
    if (!std::isfinite(fix.Coord.alt)) fix.Coord.alt = kNone;
    for (float* measured : {&fix.Velocidad, &fix.Rumbo})
        if (!std::isfinite(*measured)) *measured = -1;
    // Recording the ground's height replaces whatever altitude the receiver gave, but only where
    // the terrain is known.
    if (Config->TiempoReal.Modo_Altura_Grabacion == ALTITUDE_Ground && fix.Coord.Rellenado())
        if (const float ground = Datos.Altura_Suelo(fix.Coord, false, kNone); ground > kLowestAltitude)
            fix.Coord.alt = ground;
    // Nothing to reconcile if this fix has an altitude, or if the one before had none either.
    if (fix.Coord.alt >= kLowestAltitude || Ultimo_Fix.Coord.alt < kLowestAltitude) return;
    // The former altitude is carried over, or it would vanish with each of these sentences between
    // two that have it.
    if (fix.Sentencia.strstr("RMC") >= 0)  // which never has one
        fix.Coord.alt = Ultimo_Fix.Coord.alt;
    else
        fix.Altura_Baro = fix.Altura_Extra = kNone;
}

// A jump is believed once the next fix lies near it.
bool TDatosMovilMovingMap::Verifica_NoAberrante(const TPuntVol& point) {
    // An impossible place is refused at once and doesn't become the candidate.
    if (!point.Coord.Verifica_NoAberrante()) return false;
    const auto jumpsFrom = [&](const TPuntVol& before) {
        TTipoAberracion kind = ABERR_None;
        return Trail.Aberracion_2_Puntos(before, point, kind, Tipo_Movil);
    };
    // A fix far from the trail is refused but remembered. If the next one lies near it, the jump
    // is real; if that lies near the trail again, it is accepted as usual and the candidate
    // forgotten.
    if (Tiene_Posicion && jumpsFrom(UltimoV())) {
        if (!Candidato || jumpsFrom(*Candidato)) return Candidato = point, false;
        Trail.puntos.Vacia();  // no speed or course follows from the jump
        interrupted_ = true;
    }
    Candidato.reset();
    return true;
}

void TDatosMovilMovingMap::Envia_Puntos_Servidor(const TPuntVol& point) {
    // Friends, played tracks, other ports and simulated fixes are not reported as one's own
    // position.
    const bool mine = IsOwnReceiver() && Num_Puerto == PORT_Gps && !Ultimo_Fix.Simulado;
    if (mine) TProtocolo_cPosServer::Get().Post_MyPosition(point);
}

bool TDatosMovilMovingMap::AddToTrail(TPuntVol& point, bool force) {
    const double step = point.Temps - UltimoV().Temps;
    // Receivers write 0 for an altitude that they don't know, and a boat comes through it again and again.
    if (point.Altura() < kLowestAltitude && Trail.NumeroPuntos() && UltimoV().Altura() >= kLowestAltitude)
        point.SetAltura(UltimoV().Altura());
    // Once in each minute of the clock. The receiver is tested first, so other mobiles leave
    // Minuto_Guardado alone.
    if (const int minute = TTemps(point.Temps).Minuto;
        IsOwnReceiver() && std::exchange(Minuto_Guardado, minute) != minute)
        Config->TiempoReal.LastGPSPosition = point.Coord;

    // The size of the step counts, so a time that went back is appended as well.
    const bool appended = force || std::abs(step) > kShortestStep;
    if (appended) {
        // Speeds over a negative time would be meaningless, so the trail begins anew with this
        // point.
        if (step < 0) Trail.puntos.Vacia();  // the time has gone back
        if (Trail.NumeroPuntos() >= kTrailLength) Trail.puntos.Elimina(0);
        Trail.Anyade_Punto_cp(point, -1, false);
        Trail.Recalculate(false);
        // The mobile has moved, so the glide over the cut may be reckoned again when somebody
        // asks.
        Corte_DEM.requested = true;
    }
    // Follows even a fix that was too close in time to be appended.
    if (Wpt_Posicion) Wpt_Posicion->Coord = Ultimo();
    if (!Wpt_Home && IsOwnReceiver() && Config->TiempoReal.Mark_Home_WPT) Crea_Wpt_Home();
    return appended;
}

// False: the point is in doubt, and only counts towards an average. Once that is complete it takes the
// point's place, as a new one.
bool TDatosMovilMovingMap::Updatea_Velocidad_No_Aberrante(TPuntVol& point, bool& merged) {
    const int last = Trail.NumeroPuntos() - 1;
    // A reported speed below 0.1 is first treated as none, and the trail's own takes its place.
    Velocidad =
        Ultimo_Fix.Velocidad >= kLeastReportedSpeed ? Ultimo_Fix.Velocidad : Trail.Velocidad_Punto(last);
    // Some always say 0.
    measuresSpeed_ |= Ultimo_Fix.Velocidad >= kLeastReportedSpeed;
    // Whether a reported 0 is meant has to be judged. It is believed if this receiver has given
    // real speeds before, or if the trail is slow or hardly moves. If it has only ever said 0 and
    // the trail shows 5 m/s over 20 m, the 5 stand.
    if (Ultimo_Fix.Velocidad >= 0 && Ultimo_Fix.Velocidad < kLeastReportedSpeed &&
        (measuresSpeed_ || Velocidad < kSlowestMoving || HasHardlyMoved(Trail)))
        Velocidad = Ultimo_Fix.Velocidad;
    TTipoAberracion aberration = ABERR_None;
    // While averaging, or for a merged point, there is no new pair of places to judge.
    if (!Promedio.isAveraging() && !merged)
        Trail.Cache_Aberracion_Calcula_Velocidad(Velocidad, last, aberration, Tipo_Movil);
    // the filter is still filling
    if (Velocidad == 0 && aberration == ABERR_None) Velocidad = Ultimo_Fix.Velocidad;
    // Written as a negation so that NaN becomes 0 too.
    if (!(Velocidad >= 0)) Velocidad = 0;
    // Played tracks and friends come with points that aren't filtered here.
    if (!Config->TiempoReal.Proteccion_Aberrantes || Tipo_Movil != MOBILE_Receiver) return true;

    const int satellites = point.Estado.satellites;
    // The worse the doubt, the longer the average: 16 for a jump or three satellites, 8 for four.
    if (aberration != ABERR_None || satellites == 3) Promedio.Increase(kAverageOf16);
    if (satellites == 4) Promedio.Increase(kAverageOf8);
    if (aberration != ABERR_None || satellites < 3)
        RegistraComun(DString(" ABERRACION ")
                      << int(aberration) << " v: " << Velocidad << " a: " << Acel_Longitudinal);
    else if (Promedio.isAveraging())
        Promedio << point;
    if (!Promedio.isAveraging()) return true;
    // Until the average is full, the caller keeps these points out of the maxima.
    if (!Promedio.isFull()) return false;
    point = Promedio.point;
    Promedio.Init();
    // The average counts as a new point, even if the fix that completed it was merged; otherwise
    // Anyade would stop before recording it.
    merged = false;
    return true;
}

void TDatosMovilMovingMap::UpdateMotion(bool hadPosition, bool merged) {
    using enum TOdometros::Way;
    const int last = Trail.NumeroPuntos() - 1;
    // One point alone has no way behind it, so the chosen speed serves.
    const float speed = last > 0 ? SpeedOfWay(Trail.puntos[last - 1], Trail.puntos[last]) : Velocidad;
    const TVolGPS* const track = Track_Grabacion;
    // Tells whether the time between the last two points was a rest, seen against the recorded
    // track.
    const bool rested =
        last > 0 && track &&
        HasRested(Trail.puntos[last - 1], Trail.puntos[last], track->puntos, track->NumeroPuntos() - 1);
    // The interval of a merged point has been counted already. After a rest or a gap the time
    // isn't one of travel, and otherwise it counts whole.
    if (Counts(*this))
        Odometros.StartCronos(speed, merged ? Known : rested || IsAfterGap(UltimoV()) ? Rested : Whole);
    else
        Odometros.StopCronos();
    // The first fix doesn't count as a stop, since nothing is known from before it.
    Parado = hadPosition && Velocidad < kSlowestMoving;

    // One who walks slowly counts as stopped, but his receiver still knows where to.
    const bool reported = Config->TiempoReal.Use_GPS_bearing && Ultimo_Fix.Rumbo >= 0;
    // Down to half the speed that counts as moving, a reported course is still followed. Below
    // that it tends to spin, so the last course stays.
    if (reported && (!Parado || Velocidad > kSlowestMoving / 2))
        Rumbo_Real = Ultimo_Fix.Rumbo;
    else if (!Parado && last > 0 && Config->TiempoReal.Use_GPS_bearing)
        Rumbo_Real = Trail.Rumbo_Punto(last);
    else if (!Parado && last > 0 && !Extrapolado_Timer)
        Rumbo_Real = Trail.Calcula_Rumbo_Punto(last);
    // Once set it stays until the next Activate: one who stops still has the course that he came
    // with.
    knowsCourse |= Velocidad > kSlowestMoving / 2 && (reported || (!Parado && last > 0));
    Rumbo_Proa = Ultimo_Fix.Hay_Rumbo_Proa ? Ultimo_Fix.Rumbo_Proa : -1;

    // Keeps the time of the last movement while he stands, and begins with the first fix.
    if (!Parado || Hora_Movimiento.Es_NULL()) Hora_Movimiento = UtcNow();
    if (!Parado && EsPrimario()) Verificar_Limite_Velocidad();
    if (EsPrimario()) Stats_Parado.Anyade(UltimoV().Coord, Velocidad);
}

void TDatosMovilMovingMap::UpdateMaxima(const TPuntVol& point) {
    Max_Velocidad = std::max(Max_Velocidad, Velocidad);
    Max_Altura = std::max(Max_Altura, point.Altura());
    // Calls for the trail's newest point, so this has to follow AddToTrail.
    Max_Potencia = std::max(Max_Potencia,
                            Trail.Potencia_Estimada_Punto(Trail.NumeroPuntos() - 1, -1, Calcula_Pendiente()));
}

void TDatosMovilMovingMap::Updatea_Aceleraciones() {
    vector3D acceleration;
    // Frees the first place for the newest radius; the oldest falls out.
    std::shift_right(Radios_Giro.begin(), Radios_Giro.end(), 1);
    Trail.AceleracionesRadios_Punto(Trail.NumeroPuntos() - 1, Radios_Giro[0], Acel_Lateral, Acel_Longitudinal,
                                    false, acceleration);
    const auto all = [this](auto test) { return std::ranges::all_of(Radios_Giro, test); };
    // A turn is reported when all the kept radii agree, so one noisy fix makes none. Radii of 500,
    // 600 and 3000 give -1, while 500 and -600 together give 0. Straight flight is tested first,
    // because wide radii of one sign would pass for a turn. Radii still 0 after Activate give 0.
    Sentido_Giro = all([](float r) { return std::abs(r) > kStraight; }) ? 0
                   : all([](float r) { return r > 0; })                 ? -1
                   : all([](float r) { return r < 0; })                 ? 1
                                                                        : 0;
}

void TDatosMovilMovingMap::Calcula_Viento(TPuntVol& point) {
    if (!Registro.EsVarnoGPS_Ulsen() || !EsPrimario()) return;
    // A measured wind comes relative to the mobile, so the course is added to make it a direction
    // over the ground. Nothing has to be estimated then.
    if (Ultimo_Fix.Hay_Viento) {
        Viento_Movil_Vel = Ultimo_Fix.Viento_Vel;
        Viento_Movil_Dir = float(Normaliza_AnguloRad(Ultimo_Fix.Viento_Dir + Rumbo_Aparente()));
        return;
    }
    if (!Calc_Viento) Calc_Viento = std::make_unique<TCalcVientoDir>();
    // The estimate is fed by speed and course alone and brings the wind up to date in both
    // members.
    Calc_Viento->Recalcula(Velocidad, Rumbo_Real, Viento_Movil_Vel, Viento_Movil_Dir, point.Temps);
    point.SetWindSpeed(Viento_Movil_Vel);
    // From radians to whole degrees: half of pi becomes 90.
    point.SetWindDirection(int(Viento_Movil_Dir * 90 / kRightAngle));
    if (!Track_Grabacion) return;
    // The track has to know of the fields before its points can show them.
    for (const TEnumCampo field : {CAMPO_WindSpeed, CAMPO_WindDirection})
        Track_Grabacion->campos_punto.Anyade(field, kWindColumns);
}

void TDatosMovilMovingMap::GuardaDatosExtra(TPuntVol& point) {
    constexpr int kColumns = 6;
    // Without a track nobody would read the fields.
    if (!Campos_Extra || !Track_Grabacion) return;
    point.CreateExtraFields() = *Campos_Extra;
    for (const auto& entry : Campos_Extra->datos) Track_Grabacion->campos_punto.Anyade(entry.campo, kColumns);
}

void TDatosMovilMovingMap::Verificar_Limite_Velocidad() {
    const auto& live = Config->TiempoReal;
    if (live.SpeedAlertType != kSoundOnly && live.SpeedAlertType != kSoundAndSign) return;
    // The user's limit is given in km/h and comes before the road's: 130 becomes 36.1 m/s, the
    // unit of Velocidad.
    const double limit = live.UserMaxSpeed > 0 ? live.UserMaxSpeed / kKmhPerMs : Direccion->speed_limit;
    const unsigned now = GetTickCountAdv();
    // A limit of 0 or less means that none is known.
    if (limit <= 0 || Velocidad <= limit) return;
    // The unsigned difference stays right when the tick counter wraps round.
    if (Tick_Aviso_Velocidad && now - Tick_Aviso_Velocidad <= kBetweenSpeedWarningsMs) return;
    // 0 means "not warned yet", so a counter that happens to be 0 is stored as 1.
    Tick_Aviso_Velocidad = std::max(now, 1u);
    ThreadPitidos->Ejecuta_WAV("current/splimit.wav", WAV_Alarm);
}

// The nearest street, and the place on it.
void TDatosMovilMovingMap::Updatea_Iman() {
    const auto& live = Config->TiempoReal;
    TGeoCode& road = *Direccion;
    // Emptied first, so that each early return below leaves no street from the last place.
    Pos_Calle = TPuntoCoord();
    road.Vacia();
    if (!IsOnRoad()) return;
    // Who stops at a corner is still on the street that he came along.
    const float course = !knowsCourse || live.Vehicle_Type == VEHICLE_Foot ? -1 : Rumbo_Real;
    // The street is looked up even when the magnet's bit is off, since its speed limit is needed
    // for the warning. Without the bit the mobile just isn't drawn to it.
    if (!Datos.Coords_a_Geocode(Ultimo(false, SNAP_Route), float(live.OnRoadMagnet_StreetDist), road, 0, 0, 0,
                                course) ||
        !(live.OnRoadMagnet & kMagnetToStreet))
        return;
    if (road.bearing < 0) return;  // some maps answer with whatever lies near
    Pos_Calle = road.position;
    // The map gives degrees, the mobile keeps radians: 180 becomes pi.
    if (live.OnRoadMagnet_Bearing) Rumbo_Calle = float(road.bearing / 90 * kRightAngle);
}
