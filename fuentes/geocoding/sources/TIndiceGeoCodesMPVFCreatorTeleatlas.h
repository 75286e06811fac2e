#pragma once
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"

// Builds an address index from the TeleAtlas files in `folder`: a polygon map for each level ("a0.imp" to
// "a9.imp"), the source's own index areas, further names, and submunicipalities. A file that isn't there is
// passed over, and so is an area outside `mapRect`.
class TIndiceGeoCodesMPVFCreatorTeleatlas : public TIndiceGeoCodesMPVFCreator {
public:
    using TIndiceGeoCodesMPVFCreator::TIndiceGeoCodesMPVFCreator;

    bool HasGeocoginfInformation(TMapaVectorial&) override { return true; }
    bool CreateAdministrativeTree(TMonitorProc& monitor, TMapaVectorial*) override;

    bool useSubmunicipalities = true;

private:
    struct IndexAreas;

    int StoredLevel(int level) const;
    bool OnTheMap(const AreaDescription& area) const;
    void Anyade_Areas_Nivel(int level, TMonitorProc& monitor);
    void AddAreasOtherNames(const char* table, bool ofIndexAreas, TMonitorProc& monitor);
    void Anyade_SM_como_A9(TMonitorProc& monitor);

    void Anyade_Index_Areas(TMonitorProc& monitor);
    void LeeFicheroIndexAreas(IndexAreas& found, TMonitorProc& monitor);
    bool PlaceOrphan(const AreaDescription& area, const IndexAreas& found);
};
