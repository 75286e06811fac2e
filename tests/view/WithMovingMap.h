/*
 * Drives the moving map as a receiver would, without a port. Stand and Go turn places in metres
 * into fixes, FixAt stamps them with a clock that it moves on, and Feed takes them through the
 * fleet and the calculations for a new point, then runs what was posted. Place, altitude and time
 * carry over from one call to the next, so a test reads as one journey.
 */
#pragma once
#include <gmock/gmock.h>

#include "elements/fields/TValCampo.h"
#include "navigation/mobile/MobileParts.h"
#include "view/WithController.h"
#include "view/commands/PlayCommands.h"
#include "view/navigation/LiveInput.h"

// A controller that is fed fixes, one a second, at places in metres east of a meridian and north of 47.1 N.
class WithMovingMap : public WithController {
protected:
    using Spot = vector2D;

    void SetUp() override {
        WithController::SetUp();
        // The meridian is static because At is, so a test that moved it must not leave it so for
        // the next one.
        meridian = 9.5;
        Config->Estado_Ploteo = RECORDING_Off;
        Config->Directorios.Recorded_Tracks4 = (docs / "trips").c_str();
        Config->TiempoReal.NavigateWhenTriplogStart = false;
        Config->TiempoReal.Intervalo_Grabacion = 0;
        Config->Vistas.Volumen_Mute = true;
        Config->Vistas.Smooth_Camera_Pannings = false;
    }

    static TPuntoCoord At(Spot spot, float altitude = 500) {
        constexpr double kMetresPerDegree = 111194.93, kCosine = 0.68072;
        // 1000 m east are 0.0132 degrees here. The remainder folds the longitude at the date line:
        // 180.0122 becomes -179.9878.
        const double longitude = meridian + spot.x / kMetresPerDegree / kCosine;
        TPuntoCoord place(TPuntoGrados(std::remainder(longitude, 360), 47.1 + spot.y / kMetresPerDegree));
        place.alt = altitude;
        return place;
    }
    TControlFlota& Fleet() { return document->Flota(); }
    TDatosMovilMovingMap& Own() { return *Fleet().MovilPropio(); }
    void Run(int command, const char* param = nullptr) {
        view->Ejecuta_Comanda_ObjD(command, param);
        RunPosted();
    }

    TDatosGPSActual FixAt(const TPuntoCoord& place, float speed, float course) {
        TDatosGPSActual fix;
        fix.Coord = place, fix.Velocidad = speed, fix.Rumbo = course;
        fix.Hora = now += 1;
        fix.Valido = true, fix.NumSatelites = 8, fix.Estado = TDatosGPSActual::kDataReceived;
        return fix;
    }
    void Feed(const TDatosGPSActual& fix) {
        bool repaint = false, changed = false;
        TDatosMovilMovingMap& mobile = Fleet()[Fleet().AnyadePuntos(PORT_Gps, fix, repaint, changed)];
        if (&mobile == &Own()) AdvanceVirtualPartner(*view);
        Calculos_Nuevo_Punto_MovingMap(*view, mobile);
        RunPosted();
    }
    void Stand(Spot spot) { Feed(FixAt(At(here = spot, altitude), 0, 0)); }
    void Go(Spot to, float speed = 5, float climb = 0) {
        const Spot from = here, way = to - from;
        // 100 m at 5 m/s make 20 fixes, 5 m apart. Less than half a second's way rounds to no
        // step: nothing is fed and the place stays. The speed must be above 0.
        const int steps = int(std::lround(way.norma() / speed));
        for (int i = 1; i <= steps; i++) {
            here = from + way * (double(i) / steps), altitude += climb / float(steps);
            // With x before y, atan2 counts clockwise from north: a way due east has the course
            // pi/2.
            Feed(FixAt(At(here, altitude), speed, float(Normaliza_AnguloRad(std::atan2(way.x, way.y)))));
        }
    }

    TValCampo Field(TEnumCampo field) {
        TValCampo value;
        TParamsRetValCampo metric;
        metric.internacional = true;
        view->Retorna_Val_Campo_Global2(field, value, metric);
        return value;
    }
    int Told(const char* part) const {
        return int(std::ranges::count_if(
            messages, [&](const std::string& text) { return text.find(part) != text.npos; }));
    }

    TTempsUTC now = TTemps(2021, 7, 14, 10, 0, 0);
    static inline double meridian = 9.5;
    Spot here{0, 0};
    float altitude = 500;
};
