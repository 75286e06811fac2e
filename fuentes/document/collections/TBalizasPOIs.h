#pragma once
#include "elements/lifetime/RefElemento.h"
#include "waypoints/TBalizas.h"

class TCapaPolilineas;

// A file of points of interest or of speed cameras. Its layer says whether it is shown and gives alarms.
class TBalizasPOIs : public TBalizas {
public:
    explicit TBalizasPOIs(bool cameras) : cameras_(cameras) {}

    TCapaPolilineas* Layer() const;  // null until it has one, and when the user has deleted it
    void SetLayer(TCapaPolilineas& layer);
    bool IsSwitchedOn() const;
    // adds its nearest, and sorts all
    void GetProximityPOIS(const TPuntoCoord& point, VectorP<TGeoCode>& places);

    bool IsRadar() override { return cameras_; }
    bool AlarmsAreOn() override { return IsSwitchedOn(); }

private:
    const bool cameras_;
    RefElemento layer_;
};
