// What a pilot wants to know: climb, speed to fly, and how far he can glide over the ground ahead.
#include "base/TRegistroUsuario.h"
#include "navigation/mobile/MobileParts.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "tracks/TDatosPuntoTrack.h"
#include "tracks/flight/TPolar.h"
#include "waypoints/routes/TRuta.h"

namespace {

// With both ends included, 12000 / 240 gives 51 samples, the last of them right at the full
// length.
constexpr double kCutLength = 12000, kCutStep = 240;
constexpr double kSecondsBetweenCuts = 3, kSecondsBetweenGlides = 10;
// Twenty degrees in radians, about 0.35.
constexpr double kTurnForNewCut = 20.0 / 90 * kRightAngle;
constexpr double kLevelFlight = 100;  // the glide ratio of who doesn't sink
constexpr double kLowClearance = 300, kLeastReach = 100;

}  // namespace

// A delayed record, if there is one, answers first. Otherwise the trail gives its stored climb, or
// one worked out over several points when nothing was measured.
float TDatosMovilMovingMap::Vario() {
    constexpr int kSteadyPoints = 5;
    if (TDatosPuntoTrack then; Datos_Tiempo_Retardado(then)) return then.vario;
    // Altitudes are rounded, and wander: from one second to the next they tell a pilot something, and nobody
    // else.
    const int last = Trail.NumeroPuntos() - 1;
    // A stored climb of -100 or less stands for "not measured". The test of last keeps an empty
    // trail from being indexed.
    const bool measured = last >= 0 && Trail.puntos[last].Vario > -100;
    return measured || last < 2 || Registro.EsVarnoGPS_Ulsen() || Tipo_Movil != MOBILE_Receiver
               ? Trail.Vario(last)
               : Trail.Calcula_Vario(last, std::min(last, kSteadyPoints));
}

float TDatosMovilMovingMap::Calcula_Velocidad_Aire() const {
    return Ultimo_Fix.Hay_Vel_Aire || UltimoV().VelAire() > 0 ? UltimoV().VelAire() : -1;
}

// The instrument's own figure wins. Otherwise the recorded track's polar is asked, then the
// default one; without either the answer is -1.
float TDatosMovilMovingMap::Calcula_Speed_To_Fly() {
    if (Ultimo_Fix.Hay_Instr_B) return Ultimo_Fix.Instr_D;
    const TPolar* polar = Track_Grabacion ? Track_Grabacion->Abre_Polar() : nullptr;
    if (!polar && !(polar = GetDefaultPolar(true))) return -1;
    const bool measured = Ultimo_Fix.Hay_Viento;
    const float expected = std::max(Vario(), 0.f);  // sinking is no reason to fly slower
    return float(polar->Vel_McCready(expected, Rumbo_Real,
                                     measured ? Ultimo_Fix.Viento_Vel : Viento_Movil_Vel,
                                     measured ? Ultimo_Fix.Viento_Dir : Viento_Movil_Dir));
}

float TDatosMovilMovingMap::Calcula_Fineza_Inst() const {
    // An instrument's ratio also answers for the mean below, so with it both figures are equal.
    return Ultimo_Fix.Hay_Instr_G ? Ultimo_Fix.Instr_G : Trail.Calcula_Fineza_Punto(Trail.NumeroPuntos() - 1);
}

float TDatosMovilMovingMap::Calcula_Fineza_Media() const {
    const int last = Trail.NumeroPuntos() - 1;
    return Ultimo_Fix.Hay_Instr_G ? Ultimo_Fix.Instr_G : Trail.Calcula_Fineza_Punto_Media(last, last);
}

// ---- The ground ahead

void TDatosMovilMovingMap::Recalcula_Corte_DEM() {
    // Without a position the former cut stays as it is.
    const TPuntoCoord here = Ultimo();
    if (!here.Rellenado()) return;
    auto ground = std::make_unique<TPolilineaCoords>();
    for (double distance = 0; distance <= kCutLength; distance += kCutStep) {
        TPuntoCoord& point = ground->puntos.Anyade();
        Calcula_Punto_con_Rumbo_y_Dist(here, point, Rumbo_Real, distance);
        // Where the ground isn't known the sample keeps kNoAltitude, and the glide calculation
        // ends there.
        point.alt = Datos.Altura_Suelo(point, false, TDatosGPSActual::kNoAltitude);
    }
    ground->VerticesChanged();

    TDatosTransDEM& cut = Corte_DEM;
    cut.route = std::make_unique<TRuta>();
    // Both ends are read before the line is handed over: release() leaves ground empty.
    cut.route->Anyade_coord(ground->puntos[0], "");
    cut.route->Anyade_coord(ground->puntos[ground->puntos.Numero() - 1], "");
    cut.route->Inserta_Polilinea(ground.release(), 0, false);
    cut.step = kCutStep;
    // Course and start are those of this moment. Calcula_Navegacion later moves position along the
    // cut as the mobile goes on.
    cut.course = Rumbo_Real;
    cut.position = 0;
    cut.cutTime = UtcNow();
    // An empty time lifts the ten-second limit, so the next question is answered from this new
    // cut.
    cut.glideTime = {};
    cut.requested = true;
}

void TDatosMovilMovingMap::Recalcula_Corte_DEM_Sical() {
    const TDatosTransDEM& cut = Corte_DEM;
    // Sentido_Giro is 0 in straight flight, and also while the last radii disagree. In a steady
    // turn the course changes too fast for a cut to be of use.
    if (!cut.automatic || !Registro.EsVarnoGPS_Ulsen() || Sentido_Giro != 0) return;
    if (!cut.cutTime.Es_NULL() && UtcNow() - cut.cutTime < kSecondsBetweenCuts) return;
    // A new cut is due after a turn of 20 degrees, after 3000 of the 12000 are used up, or when
    // the glide met no ground within the old one.
    if (!cut.route || std::abs(Diferencia_Rumbos(Rumbo_Real, cut.course)) >= kTurnForNewCut ||
        cut.position > kCutLength / 4 || cut.ground < 0)
        Recalcula_Corte_DEM();
}

void TDatosMovilMovingMap::Calcula_Planeos_DEM() {
    TDatosTransDEM& cut = Corte_DEM;
    // Within the ten seconds the former results stand, and requested stays set, so the work is put
    // off and not lost.
    if (!cut.requested || (!cut.glideTime.Es_NULL() && UtcNow() - cut.glideTime < kSecondsBetweenGlides))
        return;
    cut.glideTime = UtcNow();
    // Cleared before the test of the route, so a missing cut leaves no old result valid.
    cut.valid = cut.requested = false;
    if (!cut.route || !cut.route->HayPolilinea_Tras_wpt(0)) return;

    // The mean ratio is zero or negative for one who climbs; dividing by it would turn the glide
    // upwards.
    cut.glideRatio = Calcula_Fineza_Media() >= 0.01f ? Calcula_Fineza_Media() : kLevelFlight;
    // -1 means "not met" in all three.
    cut.lowClearance = cut.ground = cut.reach = -1;
    cut.groundPoint = TPuntoCoord();
    const auto& points = (*cut.route)[0].Polilinea->puntos;
    double ahead = 0;
    const auto known = [&](int i) { return points[i].alt > TDatosGPSActual::kNoAltitude; };
    // Sample 0 is the start of the cut and is left out. The search ends at the first contact or at
    // the first sample without a height.
    for (int i = 1; i < points.Numero() && known(i) && cut.ground < 0; i++) {
        // Sample 20 lies at 4800; with 1000 already flown it is 3800 ahead. What lies behind is
        // skipped.
        ahead = i * cut.step - cut.position;
        if (ahead <= 0) continue;
        // From 1500 at ratio 10, 3800 ahead costs 380; over ground of 900 that leaves 220. This is
        // below 300, so low clearance begins there, but the ground isn't met yet.
        const double clearance = UltimoV().Altura() - ahead / cut.glideRatio - points[i].alt;
        if (clearance < kLowClearance && cut.lowClearance < 0) cut.lowClearance = ahead;
        if (clearance >= 0) continue;
        cut.ground = cut.reach = ahead;
        Calcula_Punto_con_Rumbo_y_Dist(Ultimo(), cut.groundPoint, Rumbo_Real, ahead);
        cut.groundPoint.alt = points[i].alt;
    }
    // If the clearance stayed sufficient, it holds as far as the samples were looked at.
    if (cut.lowClearance < 0) cut.lowClearance = ahead;
    if (cut.ground < 0 && ahead > 0) cut.reach = ahead;
    cut.valid = cut.reach > kLeastReach;
}

// On false the three outputs are left untouched.
bool TDatosMovilMovingMap::Obten_Parametros_Planeo(double& ratio, double& lowClearance, double& reach) {
    Calcula_Planeos_DEM();
    if (!Corte_DEM.valid) return false;
    ratio = Corte_DEM.glideRatio, lowClearance = Corte_DEM.lowClearance, reach = Corte_DEM.reach;
    return true;
}
