#pragma once
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"

// Builds an address index from the Navteq files in `folder`: the areas of "MtdArea.dbf", with their outlines
// from the five boundary files or else from the named places. Ids are AREA_ID.
class TIndiceGeoCodesMPVFCreatorNavteq : public TIndiceGeoCodesMPVFCreator {
public:
    using TIndiceGeoCodesMPVFCreator::TIndiceGeoCodesMPVFCreator;

    bool HasGeocoginfInformation(TMapaVectorial&) override { return true; }
    bool CreateAdministrativeTree(TMonitorProc& monitor, TMapaVectorial*) override;
    static int NumeroNivelesAdminPais(int countryCode);
};
