// The mobiles of played tracks and of friends.
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/io/TFicheroZKVdatos.h"
#include "navigation/mobile/MobileParts.h"
#include "navigation/mobile/PlayedFigures.h"
#include "online/friends/TFriend.h"
#include "tracks/TDatosPuntoTrack.h"

// ---- A played track

TDatosMovilMovingMapPlayTrack::TDatosMovilMovingMapPlayTrack(TDatos_VarnoGPS& document, TControlFlota& owner,
                                                             int port)
    : TDatosMovilMovingMap(document, owner, port, "", MOBILE_Player) {}

TDatosMovilMovingMapPlayTrack::~TDatosMovilMovingMapPlayTrack() = default;

// Brings the totals on display up to the moment being played. The figures object is kept between
// calls and moved to the point reached, and it is built afresh only when there is none or when it
// belongs to another track. With nothing played, or something that is not a TVolGPS, the figures
// are dropped and the odometers and maxima cleared, so nothing of an earlier track stays on show.
void TDatosMovilMovingMapPlayTrack::TakeFigures(const TTempsUTC& now) {
    auto* const track = dynamic_cast<TVolGPS*>(played.get());
    if (!track) {
        figures_.reset();
        Odometros.Show({}, {});
        Max_Velocidad = Max_Altura = Max_Potencia = 0;
        return;
    }
    // Held until the method returns, because both the search for the position and the figures read
    // the points of the track.
    const TThreadBlockElem block(*track, false, "TDatosMovilMovingMapPlayTrack::TakeFigures");
    const double position = track->Posicion_TiempoF(now, true);
    // A negative position means no place for this time: the figures of the last call stay as they
    // were.
    if (position < 0) return;
    if (!figures_ || !figures_->IsOf(*track)) figures_ = std::make_unique<PlayedFigures>(*track);
    // The position has a fraction, which the cast cuts off: at 12.7 the figures go to point 12,
    // the last one reached.
    figures_->GoTo(*track, int(position));
    Odometros.Show(figures_->Journey(), figures_->Section());
    Max_Velocidad = figures_->HighestSpeed();
    Max_Altura = figures_->HighestAltitude();
    Max_Potencia = figures_->HighestPower();
}

// Mean speed over the last stretch of the track: the metres covered between two times, divided by
// the seconds between them. Asked for 60 seconds when only 20 have been played, it measures those
// 20; 300 metres in them give 15.
float TDatosMovilMovingMapPlayTrack::RecentSpeed(double seconds) {
    if (!played) return 0;
    TTempsUTC end = Ultimo_Fix.Hora;
    const double span = std::min<double>(seconds, end - played->Hora__Salida());  // it may have just begun
    TTempsUTC start = end - TDifTemps(span);
    // Also keeps the division below from a zero span, as when the fix is at the very start of the
    // track.
    if (span <= 0) return 0;
    return float((played->Posicion_Metros_Tiempo(end, true) - played->Posicion_Metros_Tiempo(start, true)) /
                 span);
}

// The pilot's name goes first, and the track's own name stands in when that is missing or empty.
// False tells the caller to supply its own text.
bool TDatosMovilMovingMapPlayTrack::NameOfPlayed(DString& text) {
    if (!played) return false;
    if (!played->GetPilotName(text) || !text.strlen()) played->Nom__Elemento(text);
    return text.strlen() > 0;
}

void TDatosMovilMovingMapPlayTrack::Nom__Elemento(DString& text) {
    if (!NameOfPlayed(text)) text = "Animation";
}

void TDatosMovilMovingMapPlayTrack::Nom__Elemento_InMap(DString& text) {
    if (!NameOfPlayed(text)) TDatosMovilMovingMap::Nom__Elemento_InMap(text);
}

DString TDatosMovilMovingMapPlayTrack::GetIconName_2D() {
    const DString own = played ? played->GetIconName_2D() : nullptr;
    return own.strlen() ? own : TDatosMovilMovingMap::GetIconName_2D();
}

void TDatosMovilMovingMapPlayTrack::GetIconName_3D(TStringNomFitx& file) {
    // Emptied first, so that a name left in the caller's buffer is not taken for the track's icon.
    file = "";
    if (played) played->GetIconName_3D(file);
    file.strlen() ? Find3DIcon(file) : TDatosMovilMovingMap::GetIconName_3D(file);
}

// Looks ahead along the track instead of extrapolating from the last fix. The screen's
// milliseconds are scaled by the speed of the animation: 500 ms at speed 10 is 5 seconds further
// on in the track. With no look-ahead asked for, or no data at that time, the base class answers.
// On the track's own path, stopped and zoom keep the caller's values.
bool TDatosMovilMovingMapPlayTrack::GetCoordsView(int mode, TPuntoCoord& p, float& course, bool& stopped,
                                                  float& speed, EPreferedPosView& place, int ms,
                                                  float& zoom) {
    using D = TDatosPuntoTrack;
    const TAnimador09& play = Datos.animator;
    D ahead;
    ahead.wanted = D::kPosition | D::kCourse | D::kAsBearing | D::kSpeed;
    if (!played || !ms ||
        !played->Datos_Por_Tiempo(play.tiempo + TDifTemps(ms * play.Get_Velocidad_Anim() / 1000), ahead))
        return TDatosMovilMovingMap::GetCoordsView(mode, p, course, stopped, speed, place, ms, zoom);
    p = ahead.position, course = ahead.course, speed = ahead.speed;
    place = POSV_Bottom;
    return true;
}

// ---- A friend

TDatosMovilMovingMapFriend::TDatosMovilMovingMapFriend(TDatos_VarnoGPS& document, TControlFlota& owner,
                                                       int port, const char* id, TElementoGPS* element)
    : TDatosMovilMovingMap(document, owner, port, id, MOBILE_Friend),
      person(dynamic_cast<TFriend*>(element)) {}

// A friend is hidden by his own flag or by that of his parent element. Without a person only the
// base class decides.
bool TDatosMovilMovingMapFriend::IsVisible() {
    const bool hidden = person && (!person->bits.visible || (person->padre && !person->padre->bits.visible));
    return !hidden && TDatosMovilMovingMap::IsVisible();
}

// A friend's icon is his face.
DString TDatosMovilMovingMapFriend::GetIconName_2D() {
    const DString face = person ? person->FaceOnMap(nullptr) : DString();
    return face.strlen() ? face : TDatosMovilMovingMap::GetIconName_2D();
}

void TDatosMovilMovingMapFriend::Init_Bitmaps() {
    // Unlike GetIconName_2D, this passes face_ to be filled along with getting the name.
    const DString name = person ? person->FaceOnMap(&face_) : DString();
    if (!name.strlen()) return TDatosMovilMovingMap::Init_Bitmaps();
    face_.turnable = false;
    // Points at a member, so the icon is valid only as long as this mobile lives.
    Icono_2D = &face_;
    Nom_Icono_Cargado = name;
}

void TDatosMovilMovingMapFriend::Crea_Track_Movil() {
    // A second call keeps the recording already under way.
    if (Track_Grabacion) return;
    TStringNomFitx name;
    bool created = false;
    SetNomTrackAPRS(name);
    // Must leave Track_Grabacion set, since the next line uses it at once.
    Configura_Vuelo_Moving_Map(Datos.Crea_Track_MovingMap(name, created));
    Track_Grabacion->otra_parte = true;
}

// The service sends the tracks of friends, but of who sends to a live channel only his positions come.
void TDatosMovilMovingMapFriend::FollowWithTrack(const TPuntVol& point) {
    constexpr int kContinuity = 120;
    if (!person && Track_Grabacion) Track_Grabacion->Anyade_Punto_Temps_cp(point, kContinuity);
}

// Wraps the received lines in a header and a closing record, so that the normal track reader can
// parse them from memory. Lines arrive separated by ";|": "a;|b" becomes two lines. They are read
// into a temporary track first, so text that fails to parse or holds no points leaves the
// recording untouched. It returns false until a recording exists.
bool TDatosMovilMovingMapFriend::AppendTrackLog(const DString& log) {
    if (!Track_Grabacion) return false;
    DString text = DString("B  UTF-8\r\nG  WGS 84\r\nU  1\r\n") << log << "\r\nF";
    text.Sustituye(";|", "\r\n");
    TVolGPS sent;
    DString error;
    TFicheroZKVdatos file(TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, text.c_str(), text.strlen());
    if (!sent.LeeFitx(file, error, nullptr) || !sent.NumeroPuntos()) return false;
    // Taken only after the parsing, so the recording is blocked just for the merge.
    const TThreadBlockElem block(Track_Grabacion, true, "TDatosMovilMovingMapFriend::AppendTrackLog");
    Track_Grabacion->Importa_Puntos_Merge(sent);
    return true;
}
