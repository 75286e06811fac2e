/*
 * Moves a steered vehicle over the terrain step by step and paints it. Empieza_3Dp or Empieza
 * places it; then Lee_Joystick and the keys change speed, angles and turning radius, and Avanza
 * applies them for the time since its last call, corrects the altitude by the ground and records
 * the track. Pinta draws the result and notes how far the painted ground lifts the vehicle;
 * GetCoordsView adds that to the place that the view follows.
 */
#include "dem3d/scene/TSimulador3D.h"

#include <numbers>

#include "canvas/IDC_VarnoGPS.h"
#include "canvas/TAltServer.h"
#include "dem3d/objects/TObjeto3D.h"
#include "dem3d/scene/TJoystickVarno.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "maps/raster/RequestModes.h"
#include "settings/TConfig.h"
#include "settings/TConfigJoystick.h"
#include "tracks/TVolGPS.h"

namespace {

constexpr double kDegree = std::numbers::pi / 180, kQuarterTurn = std::numbers::pi / 2;

bool Flies() { return Config->_3D.ModoSimulador3D == SIMULATOR_Flying; }

float Clearance() { return Flies() ? float(Config->_3D.Minimum_Altitide_MovingMap) : 0; }

std::optional<float> GroundAt(TAltServer* server, TPuntoCoord place) {
    // `place` is a copy, so the altitude that is filled in doesn't touch the caller's. The result
    // is empty without a server or when it has no height.
    int pending = 0;
    return server && server->FillAltsCoord(place, pending) ? std::optional(place.alt) : std::nullopt;
}

TStringNomFitx SymbolFile(TStringNomFitx name) {
    if (!name.Path_Absoluto()) name.Set_Path_ExeD("symbols/3D");
    return name;
}

// By metres towards the true east and north.
TPuntoCoord Moved(const TPuntoCoord& from, const vector2D& metres) {
    TPuntoCoord to = from;
    // A null vector has no bearing, so the place then stays as it is. atan2 with x first counts
    // clockwise from north: (1, 0) gives 90 degrees.
    if (metres.norma2() > 0)
        Calcula_Punto_con_Rumbo_y_Dist(from, to, std::atan2(metres.x, metres.y), metres.norma());
    to.alt = from.alt;
    return to;
}

}  // namespace

TSimulador3D::TSimulador3D() : TElementoGPS(OBJ_Simulator3D, nullptr) {}
TSimulador3D::~TSimulador3D() = default;

void TSimulador3D::Nom__Elemento(DString& text) { text = PtrIdiomaDef->Section3D[9]; }  // "Simulator"

// ---- Moving

void TSimulador3D::Empieza(const TTempsUTC& now, const TPuntoCoord& place, double direction) {
    lastTime_ = now;
    position = place;
    heading = direction;
    // Clears what an earlier run left behind. Empieza_3Dp therefore sets its starting speed after
    // this call.
    speed = verticalSpeed = turnRadius = acceleration = climbAngle = bankAngle = 0;
    recording = climbsByAngle = false;
    track = nullptr;
    active = true;
    paintedAbove_ = 0;
}

void TSimulador3D::Empieza_3Dp(const TTempsUTC& now, IDC_VarnoGPS& view) {
    constexpr float kTooLow = 100, kStartingHeight = 500;
    constexpr double kStartingSpeed = 50 / 3.6;
    if (!vehicle_) Load_3DI_icon();
    TPuntoCoord centre = view.GetCoordCenter();
    // A driver starts on the ground. A flyer less than 100 above it is lifted to 500: over ground
    // at 800, a centre at 850 becomes 1300 and one at 950 stays. Without a known height the centre
    // keeps its own.
    if (const std::optional<float> ground = GroundAt(view.alt_server, centre))
        centre.alt = !Flies()                         ? *ground
                     : *ground + kTooLow > centre.alt ? *ground + kStartingHeight
                                                      : centre.alt;
    Empieza(now, centre, view.Rumbo() - view.map_angle + kQuarterTurn);
    speed = kStartingSpeed;
}

TPuntoCoord TSimulador3D::Ahead(double seconds, double atSpeed) const {
    vector2D own, wind;
    // The wind is added as a second movement, so it carries the vehicle sideways without changing
    // its heading or speed.
    own.Set_Polar(atSpeed * seconds, heading);
    wind.Set_Polar(Config->_3D.VelocidadViento * seconds, Config->_3D.RumboViento);
    return Moved(position, own + wind);
}

void TSimulador3D::GetNextPoint(double seconds, TPuntoCoord& next, double& distance) {
    // Braking ends at a standstill and can't turn into reversing: 10 with an acceleration of -10
    // is 0 after two seconds, not -10. `distance` leaves out the wind.
    speed = std::max(speed + acceleration * seconds, 0.0);
    distance = speed * seconds;
    next = Ahead(seconds, speed);
}

void TSimulador3D::Avanza(const TTempsUTC& now, TAltServer* ground) {
    constexpr double kLongestStep = 100;
    // The clock is taken over even when the step is refused, so a pause or a clock set back costs
    // one step and isn't made up for later. With 0 seconds the ground is still checked.
    double seconds = now - std::exchange(lastTime_, now), distance;
    if (!(seconds >= 0 && seconds <= kLongestStep)) seconds = 0;
    GetNextPoint(seconds, position, distance);
    if (climbsByAngle) verticalSpeed = speed * climbAngle;
    position.alt += float(verticalSpeed * seconds);
    // Arc over radius: 14 metres on a radius of 70 turn it by 0.2. Zero means straight on and
    // mustn't be divided by.
    if (turnRadius != 0) heading += distance / turnRadius;
    // Asked at the new position, so this has to follow the movement. If the height isn't known,
    // the altitude stands.
    if (const std::optional<float> height = GroundAt(ground, position)) MeetGround(*height, seconds);
    if (recording) Record();
}

void TSimulador3D::MeetGround(float ground, double seconds) {
    constexpr double kGravity = 9.8, kAirborne = 10;
    // A flyer is just lifted to its clearance. A driver more than 10 above the ground falls,
    // gaining 9.8 of downward speed a second; the next step turns that into altitude. Nearer than
    // that it is set on the ground, so it follows small dips without falling.
    if (Flies()) {
        position.alt = std::max(position.alt, ground + Clearance());
    } else if (position.alt > ground + kAirborne) {
        verticalSpeed -= kGravity * seconds;
    } else {
        position.alt = ground;
        verticalSpeed = 0;
    }
}

void TSimulador3D::Record() {
    // The cast gives null when there is no track or it is of another kind, and then nothing is
    // recorded. Points carry the present time, not the one passed to Avanza.
    auto* recorded = dynamic_cast<TVolGPS*>(static_cast<TElementoGPS*>(track));
    TTempsUTC now;
    now.Set_Ahora();
    if (!recorded ||
        (recorded->NumeroPuntos() && now - recorded->Temps_Punt_UTC(recorded->NumeroPuntos() - 1) < 1.0))
        return;
    TPuntVol point(recorded);
    point.Coord = position;
    point.SetAltura(position.alt);
    point.SetTime(now, false);
    recorded->Anyade_Punto_cp(point);
    if (onRecorded && Config->Play.Enviar_Pos_Animacion) onRecorded(position, now);
}

void TSimulador3D::Avanza_Zoom(const TPuntoCoord& place, double elevation, double bearing, double distance) {
    // `bearing` runs clockwise from north, unlike `heading`. A distance of 300 at an elevation of
    // 30 degrees moves it about 260 across and 50 up, a third of the true rise.
    position =
        Moved(place, vector2D(std::sin(bearing), std::cos(bearing)) * (distance * std::cos(elevation)));
    position.alt += float(distance * std::sin(elevation) / 3);
}

bool TSimulador3D::GetCoordsView(int, TPuntoCoord& place, float& bearing, bool& withoutTurning, float& size,
                                 EPreferedPosView& onScreen, int aheadMs, float&) {
    if (!active) return false;
    onScreen = centred ? POSV_Centre : POSV_Bottom;
    size = -1;
    withoutTurning = false;
    bearing = float(std::remainder(AnguloMat_a_Rumbo(heading), 360 * kDegree));
    const double seconds = aheadMs / 1000.0;
    // The same speed rule as in GetNextPoint, but without changing the vehicle. With no look ahead
    // `predicted` is emptied.
    predicted = aheadMs ? Ahead(seconds, std::max(speed + acceleration * seconds, 0.0)) : TPuntoCoord();
    place = aheadMs ? predicted : position;
    place.alt += paintedAbove_;  // else it climbs out of the picture
    return true;
}

// ---- Steering

bool TSimulador3D::CursorFlechas_KeyUp(int key, int) {
    constexpr int kLeftArrow = 37, kRightArrow = 39;
    if (key == kLeftArrow) heading += kTurnStep;
    if (key == kRightArrow) heading -= kTurnStep;
    return true;
}

void TSimulador3D::Trata_Eje_Joystick(int command, double value) {
    constexpr double kFullTurn = 10 * kDegree, kLeastTurn = 0.001, kWheelbase = 4, kWideningSpeed = 30;
    constexpr double kFullThrottle = 4, kFullBrake = 10, kFullClimb = 40 * kDegree;
    // An axis at 1 is a released pedal and at -1 a fully pressed one; the middle gives 0.5.
    const double pedal = (1 - value) / 2;
    if (command == CJ_Turn) {
        const double angle = value * kFullTurn;
        // Half an axis is 5 degrees and a radius of about -46, which is to the right. Near the
        // middle 0 stands for straight on, as the sine would come close to zero.
        turnRadius = std::abs(angle) < kLeastTurn ? 0 : -kWheelbase / std::sin(angle);
        bankAngle = Flies() ? angle : 0;
        // At twice this speed the radius doubles.
        if (Flies() && speed > kWideningSpeed) turnRadius *= speed / kWideningSpeed;
    }
    if (command == CJ_Accelerate) acceleration += pedal * kFullThrottle;
    if (command == CJ_Brake) acceleration -= pedal * kFullBrake;
    if (command == CJ_Tilt) climbsByAngle = true, climbAngle = value * kFullClimb;
    if (command == CJ_LeftBrake) leftBrake_ = value;
    if (command == CJ_RightBrake) rightBrake_ = value;
}

void TSimulador3D::Lee_Joystick(TJoystickVarno& joystick, std::vector<int>& pressed,
                                std::vector<int>& released) {
    constexpr size_t kAxesUsed = 3;
    constexpr double kDrag = 0.05, kButtonBrake = 10;
    constexpr float kButtonClimb = 10;
    // the view's buttons move the ground; here the vehicle moves
    constexpr int kRaises = CJB_Lower, kLowers = CJB_Raise;
    TJoystickVarno::State state;
    joystick.Init();
    // Set back before the joystick is asked: the axes below add to it, and without a joystick the
    // vehicle then keeps its speed.
    acceleration = 0;
    hasJoystick = joystick.GetStateEx(state);
    if (!hasJoystick) return;

    TConfigJoystick& assigned = ConfigJoystickSiml3D;
    assigned.Init();
    climbsByAngle = assigned.ComandaActivada(CJ_Tilt);
    // The drag grows with the speed, so a full throttle of 4 is balanced at 80 metres a second.
    if (assigned.ComandaActivada(CJ_Accelerate)) acceleration = -kDrag * speed;
    leftBrake_ = rightBrake_ = -1;
    for (size_t i = 0; i < kAxesUsed; i++) Trata_Eje_Joystick(assigned.Axes[i], state.axes[i]);
    // The difference of the brakes replaces what a turning axis gave. It runs from -2 to 2, so it
    // can turn twice as sharply.
    if (assigned.ComandaActivada(CJ_LeftBrake) && assigned.ComandaActivada(CJ_RightBrake))
        Trata_Eje_Joystick(CJ_Turn, leftBrake_ - rightBrake_);

    for (size_t i = 0; i < assigned.PressedButtons.size(); i++) {
        // Height and brake buttons act at each reading while they are held; the other commands are
        // passed on when the button changes.
        const bool down = state.buttons >> i & 1, before = state.buttonsBefore >> i & 1;
        const int command = assigned.PressedButtons[i];
        if (down && (command == kRaises || command == kLowers))
            position.alt += command == kRaises ? kButtonClimb : -kButtonClimb;
        else if (down && command == CJB_Brake)
            acceleration -= kButtonBrake;
        else if (down != before)
            (down ? pressed : released).push_back(command);
    }
}

// ---- Painting

void TSimulador3D::Load_3DI_icon() {
    constexpr int kVehicleWarning = 38001;
    vehicle_ = std::make_unique<TObjeto3D>();
    if (DString error; !vehicle_->Lee(SymbolFile(Config->Iconos.Nom_Icono_Simulador_3D.d_str()), error)) {
        Warning_VarnoGPS(kVehicleWarning, error, 1);
        // An empty object replaces the one that failed, so the reading and its warning aren't
        // repeated at each painting.
        vehicle_ = std::make_unique<TObjeto3D>();
    }
}

void TSimulador3D::Pinta(IDCcoord& idc) {
    if (!active) return;
    if (idc.modo != VIEW_Scene || !idc.opengl) return PaintFlat(idc);
    vector3D at;
    if (!vehicle_) Load_3DI_icon();
    const bool inScene = idc.modo3D;
    // The place is converted first, so a failure there leaves no matrix switched on; the one
    // switched on here is taken off at the end.
    if (!idc.Coord_a_Proy(position, at) || !(inScene || idc.Activa_Matrix4x4_OpenGL(0, true))) return;
    // The painted ground is coarser than the models, so it may lie above them.
    if (const auto painted = idc.alt_server ? idc.alt_server->PaintedAtWatched() : std::nullopt)
        at.z = std::max(at.z, *painted + Clearance());
    // A driver at 800 on ground painted at 812 gives 12.
    paintedAbove_ = float(at.z - position.alt);
    vehicle_->Pinta(at, *idc.InOpenGL(), float(heading), Config->_3D.Escala_Objetos3D, float(bankAngle),
                    1 / Config->_3D.Z_Proportion, float(climbAngle));
    if (!inScene) idc.Desactiva_Matrix4x4_OpenGL();
}

// The picture has its nose up; it is turned to where the vehicle is heading on the screen.
void TSimulador3D::PaintFlat(IDCcoord& idc) {
    paintedAbove_ = 0;
    if (!icon_) icon_ = CacheBMP->Carga_DIB_nomfitx(SymbolFile("Helicoptero2D.png"), false, false);
    TPointIG at;
    if (!*icon_ || !idc.cvar(position, at)) return;
    const TDibIG& picture = **icon_;
    const TRectIG whole(0, 0, picture.Width(), std::abs(picture.Height()));
    TRectIG target;
    // Heading north on a view with north up gives 0, heading east a quarter turn. The constructor
    // also fills `target`, so it must run before that is enlarged.
    const TMatriz3RodAvd2 turn(at, whole, float(kQuarterTurn - heading + idc.Rumbo()),
                               Config->TiempoReal.Cursor_Size * idc.screen_scale, target);
    TAdvStetchDIBitsData options;
    options.flags = TAdvStetchDIBitsData::Transparent;
    options.matriz = &turn;
    target.Inflate(target.Ancho() / 2, target.Alto() / 2);
    idc.StretchDIBits_Adv(target, whole, picture, &options);
}
