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

constexpr double Degree = std::numbers::pi / 180, QuarterTurn = std::numbers::pi / 2;

bool Flies() { return Config->_3D.ModoSimulador3D == SIMULATOR_Flying; }

std::optional<float> GroundAt(TAltServer* server, TPuntoCoord place) {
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
    if (metres.norma2() > 0)
        Calcula_Punto_con_Rumbo_y_Dist(from, to, std::atan2(metres.x, metres.y), metres.norma());
    to.alt = from.alt;
    return to;
}

}  // namespace

TSimulador3D::TSimulador3D() : TElementoGPS(OBJ_Simulador3D, nullptr) {}
TSimulador3D::~TSimulador3D() = default;

void TSimulador3D::Nom__Elemento(DString& text) { text = PtrIdiomaDef->Seccion3D[9]; }  // "Simulator"

// ---- Moving

void TSimulador3D::Empieza(const TTempsUTC& now, const TPuntoCoord& place, double direction) {
    lastTime_ = now;
    position = place;
    heading = direction;
    speed = verticalSpeed = turnRadius = acceleration = climbAngle = bankAngle = 0;
    recording = climbsByAngle = false;
    track = nullptr;
    active = true;
}

void TSimulador3D::Empieza_3Dp(const TTempsUTC& now, IDC_VarnoGPS& view) {
    constexpr float TooLow = 100, StartingHeight = 500;
    constexpr double StartingSpeed = 50 / 3.6;
    if (!vehicle_) Load_3DI_icon();
    TPuntoCoord centre = view.GetCoordCenter();
    if (const std::optional<float> ground = GroundAt(view.alt_server, centre))
        centre.alt = !Flies()                        ? *ground
                     : *ground + TooLow > centre.alt ? *ground + StartingHeight
                                                     : centre.alt;
    Empieza(now, centre, view.Rumbo() - view.map_angle + QuarterTurn);
    speed = StartingSpeed;
}

TPuntoCoord TSimulador3D::Ahead(double seconds, double atSpeed) const {
    vector2D own, wind;
    own.Set_Polar(atSpeed * seconds, heading);
    wind.Set_Polar(Config->_3D.VelocidadViento * seconds, Config->_3D.RumboViento);
    return Moved(position, own + wind);
}

void TSimulador3D::GetNextPoint(double seconds, TPuntoCoord& next, double& distance) {
    speed = std::max(speed + acceleration * seconds, 0.0);
    distance = speed * seconds;
    next = Ahead(seconds, speed);
}

void TSimulador3D::Avanza(const TTempsUTC& now, TAltServer* ground) {
    constexpr double LongestStep = 100;
    double seconds = now - std::exchange(lastTime_, now), distance;
    if (!(seconds >= 0 && seconds <= LongestStep)) seconds = 0;
    GetNextPoint(seconds, position, distance);
    if (climbsByAngle) verticalSpeed = speed * climbAngle;
    position.alt += float(verticalSpeed * seconds);
    if (turnRadius != 0) heading += distance / turnRadius;
    if (const std::optional<float> height = GroundAt(ground, position)) MeetGround(*height, seconds);
    if (recording) Record();
}

void TSimulador3D::MeetGround(float ground, double seconds) {
    constexpr double Gravity = 9.8, Airborne = 10;
    if (Flies()) {
        position.alt = std::max(position.alt, ground + Config->_3D.Minimum_Altitide_MovingMap);
    } else if (position.alt > ground + Airborne) {
        verticalSpeed -= Gravity * seconds;
    } else {
        position.alt = ground;
        verticalSpeed = 0;
    }
}

void TSimulador3D::Record() {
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
    position =
        Moved(place, vector2D(std::sin(bearing), std::cos(bearing)) * (distance * std::cos(elevation)));
    position.alt += float(distance * std::sin(elevation) / 3);
}

bool TSimulador3D::GetCoordsView(int, TPuntoCoord& place, float& bearing, bool& withoutTurning, float& size,
                                 EPreferedPosView& onScreen, int aheadMs, float&) {
    if (!active) return false;
    onScreen = centred ? POSV_Centro : POSV_Abajo;
    size = -1;
    withoutTurning = false;
    bearing = float(std::remainder(AnguloMat_a_Rumbo(heading), 360 * Degree));
    const double seconds = aheadMs / 1000.0;
    predicted = aheadMs ? Ahead(seconds, std::max(speed + acceleration * seconds, 0.0)) : TPuntoCoord();
    place = aheadMs ? predicted : position;
    return true;
}

// ---- Steering

bool TSimulador3D::CursorFlechas_KeyUp(int key, int) {
    constexpr int LeftArrow = 37, RightArrow = 39;
    if (key == LeftArrow) heading += TurnStep;
    if (key == RightArrow) heading -= TurnStep;
    return true;
}

void TSimulador3D::Trata_Eje_Joystick(int command, double value) {
    constexpr double FullTurn = 10 * Degree, LeastTurn = 0.001, Wheelbase = 4, WideningSpeed = 30;
    constexpr double FullThrottle = 4, FullBrake = 10, FullClimb = 40 * Degree;
    const double pedal = (1 - value) / 2;
    if (command == CJ_Giro) {
        const double angle = value * FullTurn;
        turnRadius = std::abs(angle) < LeastTurn ? 0 : -Wheelbase / std::sin(angle);
        bankAngle = Flies() ? angle : 0;
        if (Flies() && speed > WideningSpeed) turnRadius *= speed / WideningSpeed;
    }
    if (command == CJ_Acelerar) acceleration += pedal * FullThrottle;
    if (command == CJ_Frenar) acceleration -= pedal * FullBrake;
    if (command == CJ_Inclinacion) climbsByAngle = true, climbAngle = value * FullClimb;
    if (command == CJ_Freno_Izquierdo) leftBrake_ = value;
    if (command == CJ_Freno_Derecho) rightBrake_ = value;
}

void TSimulador3D::Lee_Joystick(TJoystickVarno& joystick, std::vector<int>& pressed,
                                std::vector<int>& released) {
    constexpr size_t AxesUsed = 3;
    constexpr double Drag = 0.05, ButtonBrake = 10;
    constexpr float ButtonClimb = 10;
    // the view's buttons move the ground; here the vehicle moves
    constexpr int Raises = CJB_Bajar, Lowers = CJB_Subir;
    TJoystickVarno::State state;
    joystick.Init();
    acceleration = 0;
    hasJoystick = joystick.GetStateEx(state);
    if (!hasJoystick) return;

    TConfigJoystick& assigned = ConfigJoystickSiml3D;
    assigned.Init();
    climbsByAngle = assigned.ComandaActivada(CJ_Inclinacion);
    if (assigned.ComandaActivada(CJ_Acelerar)) acceleration = -Drag * speed;
    leftBrake_ = rightBrake_ = -1;
    for (size_t i = 0; i < AxesUsed; i++) Trata_Eje_Joystick(assigned.Ejes[i], state.axes[i]);
    if (assigned.ComandaActivada(CJ_Freno_Izquierdo) && assigned.ComandaActivada(CJ_Freno_Derecho))
        Trata_Eje_Joystick(CJ_Giro, leftBrake_ - rightBrake_);

    for (size_t i = 0; i < assigned.Bots.size(); i++) {
        const bool down = state.buttons >> i & 1, before = state.buttonsBefore >> i & 1;
        const int command = assigned.Bots[i];
        if (down && (command == Raises || command == Lowers))
            position.alt += command == Raises ? ButtonClimb : -ButtonClimb;
        else if (down && command == CJB_Frenar)
            acceleration -= ButtonBrake;
        else if (down != before)
            (down ? pressed : released).push_back(command);
    }
}

// ---- Painting

void TSimulador3D::Load_3DI_icon() {
    constexpr int VehicleWarning = 38001;
    vehicle_ = std::make_unique<TObjeto3D>();
    if (DString error; !vehicle_->Lee(SymbolFile(Config->Iconos.Nom_Icono_Simulador_3D.d_str()), error)) {
        Warning_VarnoGPS(VehicleWarning, error, 1);
        vehicle_ = std::make_unique<TObjeto3D>();
    }
}

void TSimulador3D::Pinta(IDCcoord& idc) {
    if (!active) return;
    if (idc.modo != VIEW_Scene || !idc.opengl) return PaintFlat(idc);
    vector3D at;
    if (!vehicle_) Load_3DI_icon();
    const bool inScene = idc.modo3D;
    if (!idc.Coord_a_Proy(position, at) || !(inScene || idc.Activa_Matrix4x4_OpenGL(0, true))) return;
    vehicle_->Pinta(at, *idc.EnOpenGL(), float(heading), Config->_3D.Escala_Objetos3D, float(bankAngle),
                    1 / Config->_3D.Z_Proportion, float(climbAngle));
    if (!inScene) idc.Desactiva_Matrix4x4_OpenGL();
}

// The picture has its nose up; it is turned to where the vehicle is heading on the screen.
void TSimulador3D::PaintFlat(IDCcoord& idc) {
    if (!icon_) icon_ = CacheBMP->Carga_DIB_nomfitx(SymbolFile("Helicoptero2D.png"), false, false);
    TPointIG at;
    if (!*icon_ || !idc.cvar(position, at)) return;
    const TDibIG& picture = **icon_;
    const TRectIG whole(0, 0, picture.Width(), std::abs(picture.Height()));
    TRectIG target;
    const TMatriz3RodAvd2 turn(at, whole, float(QuarterTurn - heading + idc.Rumbo()),
                               Config->TiempoReal.Cursor_Size * idc.screen_scale, target);
    TAdvStetchDIBitsData options;
    options.flags = TAdvStetchDIBitsData::Transparente;
    options.matriz = &turn;
    target.Inflate(target.Ancho() / 2, target.Alto() / 2);
    idc.StretchDIBits_Adv(target, whole, picture, &options);
}
