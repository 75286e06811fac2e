#pragma once
#include <vector>

#include "navigation/ElementRef.h"

class DString;
class TBaliza;
class TContenedor;
class TDatosMovilMovingMap;
class TTrackRutaBase;
class TVisor_VarnoGPS;
struct TPuntoCoord;

// Tells the user when he comes near a waypoint or a speed camera: once, with a sound, its text and what is
// attached to it. Nothing here waits for him.
class ProximityAlarms {
public:
    explicit ProximityAlarms(TVisor_VarnoGPS& view) : view_(view) {}

    // After a fix: for all waypoints in range, or only for the nearest speed camera, the nearest other one
    // and that of the followed route. Whichever warns does so until it is out of range, or a new
    // way leads elsewhere.
    void Verifica_Proximidad_Moving_Map_Ex(const TPuntoCoord& place, TDatosMovilMovingMap& mobile);
    void Verifica_Proximidad_Moving_Map(const TPuntoCoord& place, TDatosMovilMovingMap& mobile);

    void EndWithPosition();  // each second: once no position comes any more, nothing is near

    // One that the user has just made tells him nothing before he comes back to it.
    void Knows(TBaliza& waypoint);

    void ShowAgain();  // what is attached shows once on a walk, but in each replay

    bool IsCameraNear() const;  // its picture keeps the panel, whatever else comes near

private:
    std::vector<TBaliza*> Search(const TPuntoCoord& place, TDatosMovilMovingMap& mobile);
    bool MayWarn(const TDatosMovilMovingMap& mobile, const TBaliza& camera) const;
    double MetresWhenPassedOver(const TBaliza& camera) const;  // infinite: it wasn't
    // Without a mobile there is nothing in range.
    void Update(const std::vector<TBaliza*>& inRange, const TDatosMovilMovingMap* mobile);
    void Entra_Proximidad_Moving_Map(const TDatosMovilMovingMap& mobile, TBaliza& waypoint);
    void AskAndPlay(TContenedor& attached, bool withoutSounds, bool camera);

    TVisor_VarnoGPS& view_;
    struct PassedOver {
        ElementRef<TBaliza> camera;
        double metres;  // away, when the guidance ended
    };

    std::vector<ElementRef<TBaliza>> near_;
    std::vector<ElementRef<TContenedor>> shown_;
    std::vector<PassedOver> passedOver_;  // in range, but not on the way that he was guided
    ElementRef<TTrackRutaBase> way_;      // that he was on then
    bool live_ = false;                   // positions come
};
