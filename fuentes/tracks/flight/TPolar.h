#pragma once
#include <memory>
#include <vector>

#include "elements/TElementoGPS.h"
#include "geo/math/Vector2D.h"

struct TPuntPolar {
    double sink = 0;    // m/s, negative downwards
    double speed = 0;   // km/h
    bool flag = false;  // only kept
};

// A formula for the sink at a speed.
class TFuncionMatP {
public:
    virtual ~TFuncionMatP() = default;
    virtual double Eval(double speed) const = 0;
    // The speed at which the tangent from (-tail_wind, -m) touches it; 0: none does.
    virtual double VelMcCready(double m, double tail_wind) const = 0;
};

class TFormulaParabolica : public TFuncionMatP {
public:
    double a = 0, b = 0, c = 0;

    double Eval(double speed) const override { return (a * speed + b) * speed + c; }
    double VelMcCready(double m, double tail_wind) const override;
};

// How fast a glider sinks at each airspeed: measured points, and the parabola through them.
//
// It has no formula with fewer than three different speeds, or when the curve doesn't bend downwards. A name
// that isn't a file is looked for in the user's folder "polars", then in the program's, in any letter case.
class TPolar : public TElementoGPS {
public:
    TPolar() : TElementoGPS(OBJ_Polar, nullptr) {}

    std::vector<TPuntPolar> points;                       // by speed
    std::unique_ptr<TFuncionMatP> formula;                // may be null; these four are then -1
    double least_sink_speed = -1, best_glide_speed = -1;  // km/h
    double least_sink = -1;                               // m/s, negative
    double best_glide_ratio = -1;

    void Reordena_Puntos();  // these two after changing the points
    void Calcula_Grafica();

    // The airspeed to fly towards a climb of that rate, in m/s; 0: none. Directions are radians, the wind's
    // is where it comes from.
    double Vel_McCready(double climb, double course, double wind_speed, double wind_direction, double = 0,
                        double = 0) const;
    void CalculaPuntos(VectorS<vector2D>& curve) const;  // appends speed and sink, for a graph

    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* = nullptr) override;
    bool GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc* = nullptr,
                     const char* = nullptr) override;
    void Set_Default_New_Name() override;
};

// The one that the setting Default_Polar names, shared by all and valid until the program ends. With `create`
// it is read when it is due. May be null.
TPolar* GetDefaultPolar(bool create);
