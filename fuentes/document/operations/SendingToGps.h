#pragma once
#include <vector>

class TBaliza;
class TDatos_VarnoGPS;
class TElementoGPS;

// What the GPS gets of a file, or of null. Those of a track hang on its points; the flags at its start and
// end are none.
std::vector<const TBaliza*> WaypointsIn(TElementoGPS* file);

struct FileWithWaypoints {
    TElementoGPS* file;
    std::vector<const TBaliza*> waypoints;
};
std::vector<FileWithWaypoints> FilesWithWaypoints(TDatos_VarnoGPS& document);  // the open ones
