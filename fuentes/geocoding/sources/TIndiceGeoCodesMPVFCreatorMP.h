#pragma once
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"

// Builds the address index of a map in the MP text format, whose own file lists its countries, regions and
// cities. Their ids are those of TMpReader::GetNodeId, and their codes the same in decimal.
class TIndiceGeoCodesMPVFCreatorMP : public TIndiceGeoCodesMPVFCreator {
public:
    using TIndiceGeoCodesMPVFCreator::TIndiceGeoCodesMPVFCreator;

    bool HasGeocoginfInformation(TMapaVectorial&) override { return true; }
    bool CreateAdministrativeTree(TMonitorProc& monitor, TMapaVectorial* map) override;
};
