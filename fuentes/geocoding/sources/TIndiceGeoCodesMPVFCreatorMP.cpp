/*
 * Reads the map's own file with TMpReader and adds the areas listed there, each with its parentId.
 * If the reader fails, its error goes out as a warning and no area is added.
 */
#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorMP.h"

#include "base/TMonitorProc.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/sources/TMpReader.h"
#include "vectormaps/TMapaVectorial.h"

bool TIndiceGeoCodesMPVFCreatorMP::CreateAdministrativeTree(TMonitorProc& monitor, TMapaVectorial* map) {
    if (!map) return false;
    monitor.Detail = PtrIdiomaDef->Fendrilo[0];  // "Making the tree of areas"
    TMpReader reader(map->nombre, sourceCodepage_, monitor);
    std::vector<TMpReader::Area> areas;
    if (!reader.GetAdminAreas(areas)) {
        Warning_VarnoGPS(kSourceWarning, DString(map->nombre) << ": " << reader.error, 1);
        return false;
    }
    for (const TMpReader::Area& area : areas) Anyade_Area(area, area.parentId);
    return true;
}
