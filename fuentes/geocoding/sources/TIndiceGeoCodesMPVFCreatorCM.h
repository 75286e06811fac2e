#pragma once
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"

// Builds an address index whose areas come from polygon maps beside the road map, one for each level. Their
// templates bind "lareaId" to an area's id and "rareaId" to its parent's.
class TIndiceGeoCodesMPVFCreatorCM : public TIndiceGeoCodesMPVFCreator {
public:
    using TIndiceGeoCodesMPVFCreator::TIndiceGeoCodesMPVFCreator;

    bool HasGeocoginfInformation(TMapaVectorial& map) override {
        return administrativeTree.strlen() || TIndiceGeoCodesMPVFCreator::HasGeocoginfInformation(map);
    }
    bool CreateAdministrativeTree(TMonitorProc& monitor, TMapaVectorial* map) override;

    DString administrativeTree;  // the names of the maps with their levels, from the top: "land|0,towns|8"
    DString cityCenter;          // the name of a map that gives the areas postcodes; may be empty

private:
    bool ReadAreas(const TStringNomFitx& file, int level, TMonitorProc& monitor);
    void GetSMInformation(const TStringNomFitx& file, TMonitorProc& monitor);
};
