// The mobile's life, where it is, and what it is called.
#include "base/Platform.h"
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/TDatosExtraCampos.h"
#include "files/folders/TFitxUtils.h"
#include "geocoding/TListaGeoCodes.h"
#include "navigation/mobile/MobileParts.h"
#include "tracks/TDatosPuntoTrack.h"
#include "tracks/fields/FieldTexts.h"
#include "tracks/flight/TCalcVientoDir.h"
#include "tracks/painting/ScreenTransform.h"
#include "waypoints/routes/TRuta.h"

namespace {

// A delay of up to half a second counts as none.
constexpr double kLeastDelay = 0.5;
constexpr unsigned kViewedForMs = 900;
constexpr float kOnTheGround = 100;  // metres above it, for all but aircraft
constexpr int kLeastPositionsForMean = 10;
constexpr double kFarthestFromFirst = 50;  // metres: a receiver that stands wanders less
constexpr double kSilenceWorthTelling = 5;
constexpr int kFollowsIn3D = 2;  // a bit of the view's mode
constexpr const char *kSection = "TiempoReal", *kHighestPower = "Append_HighestPower";

}  // namespace

// Collects the positions of a stop for their mean. A speed above the limit for moving empties the
// sums, so only the present stop is in them.
void TStatsPuntoParado::Anyade(const TPuntoCoord& position, float speed) {
    if (speed > Config->TiempoReal.MinSpeed_Moving2) return Vacia();
    if (count && Distancia(first, position) > kFarthestFromFirst) Vacia();  // the receiver was off on the way
    if (!count++) first = position;
    // Longitudes are summed as differences from the first, or a stop at the date line would
    // average to the other side of the earth. From 179.9999 to -179.9999 is 0.0002, and the mean
    // of the two is 180.
    lonSum += std::remainder(position.Lon() - first.Lon(), 360);
    latSum += position.Lat();
}

// With fewer than 10 positions it returns false and leaves the place as it came. Otherwise only
// longitude and latitude change, and the caller's altitude stays.
bool TStatsPuntoParado::GetCoordsParado(TPuntoCoord& mean) const {
    if (count < kLeastPositionsForMean) return false;
    const float altitude = mean.alt;
    mean.SetDegrees(std::remainder(first.Lon() + lonSum / count, 360), latSum / count);
    mean.alt = altitude;
    return true;
}

TDatosMovilMovingMap::TDatosMovilMovingMap(TDatos_VarnoGPS& document, TControlFlota& owner, int port,
                                           const char* id, TTipoMovingMap kind)
    : TElementoGPS(OBJ_Mobile, &owner),
      Datos(document),
      fleet(owner),
      Tipo_Movil(kind),
      Id_Movil(id),
      Num_Puerto(port),
      Modo_Vuelo(Registro.EsVarnoGPS_Ulsen()),
      Odometros(IsOwnReceiver() && port == PORT_Gps),
      Direccion(std::make_unique<TGeoCode>()) {
    bits.visible = true;
    Trail.en_vivo = true;
    // Only where totals are kept do the highest values go on from the last run. SaveTotals writes
    // the same three under the same condition.
    if (!Odometros.AreKept()) return;
    DString power;
    Config->GetValorStr(kSection, kHighestPower, power);
    Max_Potencia = float(Datof(power));
    Max_Altura = Config->TiempoReal.Append_Altura_Maxima;
    Max_Velocidad = Config->TiempoReal.Append_Velocidad_Maxima;
}

void TDatosMovilMovingMap::SaveTotals() {
    Odometros.Guarda();
    if (!Odometros.AreKept()) return;
    Config->SetValorStr(kSection, kHighestPower, DString() << Max_Potencia);
    Config->TiempoReal.Append_Altura_Maxima = Max_Altura;
    Config->TiempoReal.Append_Velocidad_Maxima = Max_Velocidad;
}

TDatosMovilMovingMap::~TDatosMovilMovingMap() {
    SaveTotals();
    // The track may live on, and must not point back to a mobile that is gone.
    if (TVolGPS* track = Track_Grabacion) track->datos_movil = nullptr;
}

// The target goes: on a route the one after it takes its place. When all have gone others are about to come,
// as undo changes the route.
void TDatosMovilMovingMap::GoOnWithout(const TElementoGPS& target) {
    if (Ruta_Nav && !Ruta_Nav->waypoint_holder->Numero()) return void(Wpt_Destino = nullptr);
    // If the target is the waypoint ahead, the one behind it is next; if another one goes, the
    // waypoint ahead remains the aim. With none left navigation ends.
    TBaliza* const next = WaypointAhead() == &target ? WaypointAhead(1) : WaypointAhead();
    if (!next) return Reset_Navegacion();
    Wpt_Destino = next;
}

// Lets go of whatever is about to vanish, be it the element itself or something that lies in it.
// The route comes first, as its loss ends the whole navigation and leaves no target to replace.
void TDatosMovilMovingMap::Cancela_Referencias_A(const TElementoGPS* e) {
    if (LiesIn(Ruta_Nav, e))
        Reset_Navegacion();
    else if (LiesIn(Wpt_Destino, e))
        GoOnWithout(*e);
    if (LiesIn(Itinerario, e)) Ini_Navegacion_Itinerario(nullptr, -1);
    if (LiesIn(Track_Grabacion, e)) Configura_Vuelo_Moving_Map(nullptr);
    // Read only now, since the reset above may have dropped the route.
    TWptsOverRoute* const ahead = Ruta_Nav ? Ruta_Nav->GetWptsOverRoute(false) : nullptr;
    // Entries are blanked and not erased, so the others keep their places in the list.
    for (size_t i = 0; ahead && i < ahead->size(); i++)
        if (LiesIn((*ahead)[i].waypoint, e)) (*ahead)[i] = {};
}

bool TDatosMovilMovingMap::Uses(const TElementoGPS* e) const {
    return LiesIn(Ruta_Nav, e) || LiesIn(Wpt_Destino, e) || LiesIn(Itinerario, e) ||
           LiesIn(Track_Grabacion, e);
}

// ---- Where it is

const TPuntVol& TDatosMovilMovingMap::UltimoV() const {
    // Callers get a reference, so an empty trail needs a point that outlives the call.
    static const TPuntVol none;
    return Trail.NumeroPuntos() ? Trail.puntos.Last() : none;
}

// Looks up where the mobile was some time ago, in the recorded track. False if no delay is set,
// nothing is recorded or the track has no data for that time; callers then take the present
// values.
bool TDatosMovilMovingMap::Datos_Tiempo_Retardado(TDatosPuntoTrack& data) {
    const TDifTemps delay = Config->TiempoReal.Animacion_Retardada;
    using D = TDatosPuntoTrack;
    data.wanted = D::kPosition | D::kCourse | D::kAsBearing | D::kSpeed | D::kVario | D::kBank;
    return delay > kLeastDelay && Track_Grabacion &&
           Track_Grabacion->Datos_Por_Tiempo(UtcNow() - delay, data);
}

// Finds the place to show, in this order: the one last painted, if asked for and younger than 900
// ms; the delayed one; the one on the route or street; the receiver's own. A delayed place isn't
// drawn to the road.
TPuntoCoord TDatosMovilMovingMap::Ultimo(bool delayed, Snap snap, bool viewed, bool onGround) {
    if (viewed && viewedTick_ && GetTickCountAdv() - viewedTick_ < kViewedForMs) return Pos_Vista;
    TPuntoCoord place = UltimoV().Coord;
    if (const float chosen = UltimoV().Altura(); chosen > kLowestAltitude) place.alt = chosen;  // as tracks
    const float altitude = place.alt;
    if (TDatosPuntoTrack then; delayed && Datos_Tiempo_Retardado(then)) {
        place = then.position;
    } else if (snap != SNAP_None && IsOnRoad()) {
        // The route attracts only if its distance and course are known, it is near enough, and he
        // doesn't go against it. Who stands has no reliable course, so that last test is left out.
        const bool onRoute = Ruta_Nav && Dist_A_Ruta >= 0 && Rumbo_Tramo >= 0 && Pos_Ruta.Coord.Rellenado() &&
                             Dist_A_Ruta < Config->TiempoReal.OnRoadMagnet_RouteDist &&
                             (Parado || !AreOpposed(Rumbo_Real, Rumbo_Tramo));
        if (snap & SNAP_Route && onRoute)
            place = Pos_Ruta.Coord;
        else if (snap & SNAP_Street && Pos_Calle.Rellenado())
            place = Pos_Calle;
        // A point of the road brings its own altitude, so the receiver's is put back.
        place.alt = altitude;
    }
    if (!onGround || !place.Rellenado()) return place;
    const float ground = Datos.Altura_Suelo(place, false, TDatosGPSActual::kNoAltitude);
    auto* const played = dynamic_cast<TVolGPS*>(GetAnimationTrack());
    if (ground <= kLowestAltitude) {  // unknown, and painted as a plain at 0 with the roads on it
        if (StaysOnGround(played ? *played : GetCurrentTrack())) place.alt = 0;
        return place;
    }
    // Who is played is on his line. Others are near the ground, but for aircraft, only by their GPS's error.
    const bool flies = played ? StandsAtAltitudes(*played)
                              : Registro.EsVarnoGPS_Ulsen() || place.alt >= ground + kOnTheGround;
    // With the ground at 300 m, a fix at 320 m is put down to 300 and one at 450 m stays. Who
    // flies is only lifted if he would be below the ground.
    place.alt = flies ? std::max(place.alt, ground) : ground;
    return place;
}

TPuntoCoord TDatosMovilMovingMap::CoordParadoMedio() {
    TPuntoCoord place = Ultimo(true, SNAP_None);  // he may walk beside the roads
    // The result isn't needed: if the stop has too few positions yet, the place stays the one from
    // Ultimo.
    Stats_Parado.GetCoordsParado(place);
    return place;
}

float TDatosMovilMovingMap::DelayedCourse() {
    TDatosPuntoTrack then;
    return Datos_Tiempo_Retardado(then) ? then.course : Rumbo_Real;
}

float TDatosMovilMovingMap::Alabeo() {
    TDatosPuntoTrack then;
    return Datos_Tiempo_Retardado(then) ? then.bank : Ultimo_Fix.Angulo_Alabeo;
}

float TDatosMovilMovingMap::Rumbo_Aparente() {
    if (TDatosPuntoTrack then; Datos_Tiempo_Retardado(then)) return then.course;
    // A negative heading means that there is none, and the course of travel stands in; the small
    // margin lets a rounded 0 pass as north.
    const float course = Rumbo_Proa >= -0.1f ? Rumbo_Proa : Rumbo_Real;
    if (!IsOnRoad() || !Config->TiempoReal.OnRoadMagnet_Bearing) return course;

    float road = Pos_Calle.Rellenado() ? Rumbo_Calle : -1;
    const bool alongRoute = Ruta_Nav && Dist_A_Ruta < Config->TiempoReal.OnRoadMagnet_RouteDist;
    // Near a route its course replaces that of the street. A negative distance is an unknown one,
    // which also passes the test above, and so gives no road at all.
    if (alongRoute) road = Dist_A_Ruta < 0 ? -1 : Rumbo_Tramo;
    if (road < 0) return course;
    // Who hasn't moved yet looks where the route leads; who has stopped, where he was going.
    const bool mayFaceBack = knowsCourse || !Parado || !alongRoute;
    // On a road that leads east, who travels west gets the road's line turned by half a circle, so
    // that he still looks west.
    return mayFaceBack && AreOpposed(road, course) ? float(Normaliza_AnguloRad(road - std::numbers::pi))
                                                   : road;
}

// The own receiver is measured by the computer's ticks, which don't depend on its date. For others
// the time of their last position counts, and without one the silence is 0.
double TDatosMovilMovingMap::TiempoSinPaquete() const {
    if (EsPrimario()) return (GetTickCountAdv() - Tick_Ultimo_Paquete) / 1000;
    return UltimoV().Temps < 1 ? 0 : UtcNow().Segs1970() - UltimoV().Temps;
}

// The recorded track serves only while it is being recorded and has points. So the result can
// change from one call to the next, and a caller shouldn't keep the reference.
TVolGPS& TDatosMovilMovingMap::GetCurrentTrack() {
    TVolGPS* const track = IsRecording() ? Track_Grabacion.get() : nullptr;
    return track && track->NumeroPuntos() ? *track : Trail;
}

float TDatosMovilMovingMap::Calcula_Pendiente() {
    // While depths are recorded the slope is taken from the trail and not from the recorded track.
    const TVolGPS& track =
        Config->TiempoReal.Modo_Altura_Grabacion == ALTITUDE_Depth ? Trail : GetCurrentTrack();
    return track.Calcula_Pendiente_Punto(track.NumeroPuntos() - 1);
}

// More than 8 s are averaged over the current track, cut to its duration: 60 s asked of a track 20
// s old give 20. Shorter spans use the last five points of the trail, and give 0 until there are
// five.
float TDatosMovilMovingMap::Calcula_Velocidad_Media_UltimosSegs(double seconds) {
    constexpr double kLongestOfTrail = 8;
    constexpr int kPoints = 5;
    if (seconds > kLongestOfTrail) {
        TVolGPS& track = GetCurrentTrack();
        const double span = std::min<double>(seconds, track.Duracion());  // it may not be that old yet
        return span > 0 ? track.Velocidad_Media(nullptr, float(span)) : 0;
    }
    return Trail.NumeroPuntos() < kPoints ? 0 : Trail.Velocidad_Punto_Inst(Trail.NumeroPuntos() - 1, kPoints);
}

float TDatosMovilMovingMap::TravellingSpeed() {
    const double window = Config->TiempoReal.Velocidad_Media_Intervalo;
    const double speed = recentWay_.Speed(GetCurrentTrack(), window, Config->TiempoReal.MinSpeed_Moving2);
    // If no step in the window was fast enough, the plain mean is given, with the stop in it.
    return speed >= 0 ? float(speed) : Calcula_Velocidad_Media_UltimosSegs(window);
}

// The pointer leads to a member that the next call overwrites, so it serves only until then.
TPuntoCoord* TDatosMovilMovingMap::CoordPtr(int) {
    position_ = Ultimo();
    return position_.Rellenado() ? &position_ : nullptr;
}

bool TDatosMovilMovingMap::Incre_Extremos(TRectCoord& r) {
    if (!Activo || !Tiene_Posicion) return false;
    r.Incrementa(Ultimo());
    return true;
}

// Tells the view where to look. False, with no place to go to, if there are no data or the
// position is empty.
bool TDatosMovilMovingMap::GetCoordsView(int mode, TPuntoCoord& p, float& course, bool& stopped, float& speed,
                                         EPreferedPosView& place, int, float&) {
    constexpr double kSteadySeconds = 5;
    constexpr float kNoHeading = -10;
    place = POSV_Bottom;
    if (Ultimo_Fix.Estado == TDatosGPSActual::kNoData) return false;
    // The place painted last loses its force until SetViewedPos gives a new one.
    viewedTick_ = 0;
    p = Ultimo(true, SNAP_Both, false, mode & kFollowsIn3D);
    if (!p.Rellenado()) return false;
    p.alt = std::max(p.alt, 0.0f);
    course = knowsCourse || Ruta_Nav ? Rumbo_Aparente() : kNoHeading;  // north stays up until it moves
    stopped = Parado;
    // The lower of the two, so that a single high value doesn't show: 20 m/s now and 12 on average
    // give 12.
    speed = Tipo_Movil == MOBILE_Player
                ? Velocidad
                : std::min(Velocidad, Calcula_Velocidad_Media_UltimosSegs(kSteadySeconds));
    return true;
}

void TDatosMovilMovingMap::SetViewedPos(const TPuntoCoord& p) {
    Pos_Vista = p;
    viewedTick_ = GetTickCountAdv();
}

// ---- Names, icons and its menu

void TDatosMovilMovingMap::Nom__Elemento(DString& text) {
    if (!EsPrimario()) return void(text = Alias.strlen() ? Alias : Id_Movil);
    text = fleet.Numero() > 1 ? "MyGPS" : "GPS";
    if (const DString nick = Config->GPRS.GPRS_Sending_Nick.d_str(); fleet.Numero() > 1 && nick.strlen())
        text << ": " << nick;
}

void TDatosMovilMovingMap::Nom__Elemento_InMap(DString& text) {
    if (EsPrimario()) {
        text = Tipo_Movil == MOBILE_Player ? "Sim" : "MyGPS";
        if (const DString nick = Config->GPRS.GPRS_Sending_Nick.d_str(); nick.strlen()) text << ":" << nick;
        return;
    }
    text = Alias.strlen() ? Alias : Id_Movil;
    // Only a friend silent for more than 5 s gets the age of his position behind the name.
    if (Tipo_Movil != MOBILE_Friend || TiempoSinPaquete() <= kSilenceWorthTelling) return;
    DString age;
    TDifTemps(TiempoSinPaquete()).A_str_Simple(age);
    text << " (" << age << ")";
}

void TDatosMovilMovingMap::Find3DIcon(TStringNomFitx& file) {
    // A name without a folder is first tried in the folder of symbols, then searched for from
    // there. If nothing is found, the name stays with that folder.
    file.Anyade_dir_sinotiene(Config->symbols3DFolder);
    if (TStringNomFitx found; !TFitxUtils::Verifica_Existencia_Archivo(file) &&
                              Busca_Archivo_Carpetas(Config->symbols3DFolder, file.nom_fitx_ext(), found))
        file = found;
}

void TDatosMovilMovingMap::GetIconName_3D(TStringNomFitx& file) {
    auto& live = Config->TiempoReal;
    file = (Tipo_Movil == MOBILE_Player ? live.Nom_3DIcon_MovingMap_Anim : live.Nom_3DIcon_MovingMap).d_str();
    Find3DIcon(file);
}

// Compares addresses: it finds only the mobile itself and the elements that it holds, not equal
// ones elsewhere.
bool TDatosMovilMovingMap::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this || &e == &Pos_Ruta || &e == Wpt_Home.get() || &e == Wpt_Posicion.get();
}

int TDatosMovilMovingMap::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) {
    const bool several = fleet.Numero() > 1, selected = fleet.MovilSeleccionado() == this;
    // A single own receiver has a menu only in the tree.
    if (flags & CME_OnlyElement || (!several && EsPrimario() && !(flags & CME_Tree))) return false;
    if (several) menu.Anyade_Comanda(CMD_SelectThisMobile, !selected);
    menu.Anyade_Comanda(CMD_PropertiesOfMobile, selected);
    menu.Anyade_Comanda(CMD_ListOfMobiles);
    if (!EsPrimario()) menu.Anyade_Comanda(CMD_DeleteThisMobile);
    menu.Anyade_Comanda(CMD_AnchorHere);
    if (!EsPrimario()) menu.Anyade_Comanda(CMD_GoToMobile);
    return true;
}

float Angulo_Rotacion_Pantalla() {
    // The setting counts quarter turns, so 2 gives half a turn, and anything above 3 is taken as
    // 3.
    return float(std::min<int>(Config->Windows.WindowsScreenRotation, 3) * kRightAngle);
}
