#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "base/TTemps.h"
#include "elements/TElementoGPS.h"
#include "elements/lifetime/RefElemento.h"
#include "geo/positions/TPuntoCoord.h"

class IDC_VarnoGPS;
class TJoystickVarno;
class TObjeto3D;

// The setting "ModoSimulador3D"; any other value drives too.
enum SimulatorMode : int { SIMULATOR_Flying = 1, SIMULATOR_Driving = 2 };

// A vehicle that the user steers over the terrain: it flies and keeps clear of the ground, or drives on it.
//
// Metres, seconds and radians. `heading` counts counter-clockwise from east. The view's timer advances it;
// keys, the panel and a joystick change its members between the steps. Main thread only.
class TSimulador3D : public TElementoGPS {
public:
    static constexpr double kTurnStep = 0.17453292519943295;  // of one key

    TSimulador3D();
    ~TSimulador3D() override;

    void Empieza_3Dp(const TTempsUTC& now, IDC_VarnoGPS& view);  // in its middle, heading up the screen
    void Empieza(const TTempsUTC& now, const TPuntoCoord& place, double direction);  // standing still
    void Avanza(const TTempsUTC& now, TAltServer* ground);
    void GetNextPoint(double seconds, TPuntoCoord& next, double& distance);  // it also changes the speed
    void Avanza_Zoom(const TPuntoCoord& place, double elevation, double bearing, double distance);

    void Trata_Eje_Joystick(int command, double value);
    // Appends the commands of the buttons that it doesn't handle itself.
    void Lee_Joystick(TJoystickVarno& joystick, std::vector<int>& pressed, std::vector<int>& released);
    bool CursorFlechas_KeyUp(int key, int ms);

    void Pinta(IDCcoord& idc);
    void Load_3DI_icon();
    void Nom__Elemento(DString& text) override;
    bool GetCoordsView(int mode, TPuntoCoord& place, float& bearing, bool& withoutTurning, float& size,
                       EPreferedPosView& onScreen, int aheadMs, float& zoom) override;

    TPuntoCoord position;
    double speed = 0, verticalSpeed = 0, acceleration = 0;
    double heading = 0, climbAngle = 0, bankAngle = 0;
    double turnRadius = 0;  // positive to the left; 0: straight on
    bool active = false;
    bool climbsByAngle = false;  // else by `verticalSpeed`
    bool hasJoystick = false;
    int centred = 2;  // 0: it is shown low on the screen
    RefElemento track;
    bool recording = false;  // a point each second goes into `track`
    // Sends such a point to the receiver, while the settings want that.
    std::function<void(const TPuntoCoord&, const TTempsUTC&)> onRecorded;
    TPuntoCoord predicted;  // the last look ahead; may be empty

private:
    TPuntoCoord Ahead(double seconds, double atSpeed) const;
    void MeetGround(float ground, double seconds);
    void Record();
    void PaintFlat(IDCcoord& idc);

    TTempsUTC lastTime_;
    double leftBrake_ = -1, rightBrake_ = -1;
    float paintedAbove_ = 0;              // metres, where the painted ground lies higher than the models
    std::unique_ptr<TObjeto3D> vehicle_;  // null: not tried yet
    std::optional<TDibIGyMask*> icon_;    // the cache's
};
