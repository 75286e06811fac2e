// Tracks and routes that are played as if they were receivers.
#include "document/collections/TVecVuelos.h"
#include "navigation/mobile/MobileParts.h"
#include "tracks/TDatosPuntoTrack.h"

namespace {

using Player = TDatosMovilMovingMapPlayTrack;

// A speed within this of the last reported one counts as unchanged in ReportAttachments, so small
// float differences don't call the callback again.
constexpr float kOtherSpeed = 0.1f;

// The fix is stamped with the time that the caller plays, not with one taken from the track.
TDatosGPSActual FixFrom(const TDatosPuntoTrack& there, const TTempsUTC& time) {
    TDatosGPSActual fix;
    fix.Coord = there.position;
    // An altitude of 0 or not above kLowestAltitude counts as absent, and then the altitude that
    // came with the position stays.
    if (there.gps_altitude > kLowestAltitude && there.gps_altitude != 0) fix.Coord.alt = there.gps_altitude;
    fix.Hora = time;
    fix.Velocidad = there.speed;
    fix.Rumbo = float(Normaliza_AnguloRad(there.course));
    fix.Angulo_Alabeo = there.bank;
    fix.Vario = there.vario, fix.Hay_Vario = true;
    // The barometric altitude is copied even when absent; Hay_Altura_Baro tells whether it counts,
    // by the same test as the GPS altitude.
    fix.Altura_Baro = there.baro_altitude,
    fix.Hay_Altura_Baro = there.baro_altitude > kLowestAltitude && there.baro_altitude != 0;
    fix.NumSatelites = there.flags.satellites;
    fix.Valido = fix.Simulado = true;
    fix.Estado = TDatosGPSActual::kDataReceived;
    return fix;
}

// Calls onPlayedAttachments only on a change: other attachments than those last noted in the
// player, or a speed at least kOtherSpeed away. The virtual partner and the selected mobile are
// left out.
void ReportAttachments(TControlFlota& fleet, Player& player, const TDatosPuntoTrack& there, float speed) {
    if (&player == fleet.MovilVirtualPartner() || &player == fleet.MovilSeleccionado()) return;
    if (there.attachments == player.reportedAttachments &&
        std::abs(speed - player.reportedSpeed) < kOtherSpeed)
        return;
    if (there.attachments && fleet.onPlayedAttachments)
        fleet.onPlayedAttachments(*there.attachments, there.time_in_section, speed);
    // Noted even when there were no attachments or no callback. A track that goes from A to none
    // and back to A therefore reports A twice, and the stretch between them not at all.
    player.reportedAttachments = there.attachments;
    player.reportedSpeed = speed;
}

}  // namespace

// Since the cast isn't checked, `reused` must be a Player; both callers test Tipo_Movil first.
// Without one, a new player is added at `number`, where -1 means the end.
TDatosMovilMovingMap& TControlFlota::StartPlayer(TTrackRutaBase* line, Mobile* reused, int number) {
    auto& player = static_cast<Player&>(
        reused ? *reused
               : Add(std::make_unique<Player>(document_, *this, IsPortSimulated() ? PORT_Gps : PORT_All),
                     number));
    player.played = line;
    player.Activate(player.Num_Puerto, nullptr);
    player.Tiene_Posicion = false;  // it may begin anywhere
    return player;
}

// A player already at that number is given the new line; any other mobile there is kept and moves
// up. With three mobiles and a real port, a new player becomes number 1 and the old 1 becomes 2.
TDatosMovilMovingMap* TControlFlota::Ini_Simulador_1(TTrackRutaBase* line) {
    const int number = IsPortSimulated() ? 0 : 1;
    const bool there = mobiles_.Existe(number) && mobiles_[number].Tipo_Movil == MOBILE_Player;
    return selected_ = simulator_ = &StartPlayer(line, there ? &mobiles_[number] : nullptr, number);
}

// A player that already has this line wins wherever it stands in the list, as the loop runs to its
// end. Failing that, and only when selecting, the first player without a track is taken.
TDatosMovilMovingMap* TControlFlota::Ini_Simulador_n(TTrackRutaBase* line, bool select) {
    Mobile* reused = nullptr;
    for (Mobile& mobile : mobiles_)
        if (mobile.Tipo_Movil == MOBILE_Player &&
            (mobile.GetAnimationTrack() == line || (select && !reused && !mobile.GetAnimationTrack())))
            reused = &mobile;
    Mobile& player = StartPlayer(line, reused, -1);
    if (select) selected_ = simulator_ = &player;
    return &player;
}

// Players that have stopped would only crowd the list; one that stands for the GPS stays.
void TControlFlota::Fin_Simulador() {
    simulator_ = nullptr;
    // Keeps the removed players alive until the function ends, so byId_ and members_ are rebuilt
    // before they are deleted.
    VectorP<Mobile> going;
    // Backwards, because removing number i shifts those after it, which have been seen by then.
    for (int i = mobiles_.Numero() - 1; i >= 0; i--) {
        Mobile& mobile = mobiles_[i];
        if (mobile.Tipo_Movil != MOBILE_Player) continue;
        mobile.Desactivate();
        if (selected_ == &mobile) selected_ = nullptr;
        if (i > 0 || !IsPortSimulated()) going.Anyade(mobiles_.Eliminado_Objeto(i));
    }
    // The order matters: Selecciona_Otro looks at own_ and members_, which Reindex renews, and
    // CreaMovil0 fills a list that was left empty.
    Reindex();
    CreaMovil0();
    if (!selected_) Selecciona_Otro();
}

TDatosMovilMovingMap* TControlFlota::MovilVirtualPartner() const {
    const bool racing = simulator_ && own_ && simulator_ != own_ && own_->Ruta_Nav;
    return racing && simulator_->GetAnimationTrack() == own_->Ruta_Nav ? simulator_ : nullptr;
}

// ---- The document's share

TDatosMovilMovingMap* TDatos_VarnoGPS::Ini_Simulador(bool everyTrack) {
    TTrackRutaBase* const played = GetAnimationTrack();
    if (!everyTrack) return Flota().Ini_Simulador_1(played);
    // Started first and as the selected one; the others get `select` false and leave that choice
    // alone.
    TDatosMovilMovingMap* const chosen = Flota().Ini_Simulador_n(played, true);
    // The spans must truly overlap. If the played track runs from 10:00 to 11:00, one from 10:30
    // to 12:00 joins it, but one that starts at 11:00 doesn't.
    for (TVolGPS& track : Tracks())  // those of that time
        if (&track != played && !track.en_vivo && !track.Track_sin_Fecha() &&
            track.Hora__Llegada() > played->Hora__Salida() && played->Hora__Llegada() > track.Hora__Salida())
            Flota().Ini_Simulador_n(&track, false);
    return chosen;
}

// False means that nothing is being played here: a pause, or no line. True with isNew false means
// that the player runs but has no fix for this moment.
bool TDatos_VarnoGPS::Ev_Timer_Animador(TDatosMovilMovingMap& mobile, TDatosGPSActual& fix, bool& isNew) {
    using D = TDatosPuntoTrack;
    isNew = false;
    TTrackRutaBase* const line = mobile.GetAnimationTrack();
    if (animator.paused || !line) return false;

    const TTempsUTC& now = animator.tiempo;
    const bool underWay = !(line->Hora__Salida() > now) && !(now > line->Hora__Llegada());
    // The animator's own track is exempt from this. Another one loses its position before its
    // start, after its end or while hidden; both end times still count as under way.
    if (line != animator.track && !(underWay && line->bits.visible))
        return mobile.Tiene_Posicion = false, true;

    D there;
    there.wanted = D::kPosition | D::kSmoothCourse | D::kGpsAltitude | D::kBaroAltitude | D::kBank |
                   D::kVario | D::kSpeed | D::kSection | D::kCourse | D::kAsBearing;
    isNew = line->Datos_Por_Tiempo(now, there);
    if (!isNew) return true;
    fix = FixFrom(there, now);
    // With a route to follow, Dist_Ruta is left alone here; otherwise it is the distance along the
    // played line.
    if (!mobile.Ruta_Nav) mobile.Dist_Ruta = there.distance;
    auto& player = static_cast<Player&>(mobile);
    player.TakeFigures(now);
    ReportAttachments(Flota(), player, there, animator.Get_Velocidad_Anim());
    return true;
}
