#pragma once
#include <vector>

#include "base/TStringNomFitx.h"
#include "geo/plane/TRectIGd.h"
#include "geo/projections/TProyeccion.h"
#include "mapindex/import/FilesToMake.h"

class TBalizasBase;
class TMapa;
class TMapaVectorial;
class TMonitorProc;

// Turns outside files into the program's maps. Nothing here asks or shows anything, or touches the document,
// so a worker may do it.

// In which system a file's coordinates stand, as it or one beside it tells; without projection: none does.
struct CoordinateSystem {
    TProyeccion projection;
    int datum = -1;

    bool operator==(const CoordinateSystem& other) const {
        return projection == other.projection && datum == other.datum;
    }
    static CoordinateSystem Degrees();  // on WGS 84
    // Of the files that are imported together the user is asked only about the first. `chosen` goes for those
    // that tell the same as it, or nothing.
    const CoordinateSystem& For(const CoordinateSystem& first, const CoordinateSystem& chosen) const {
        return projection.Es_NULL() || *this == first ? chosen : *this;
    }
};

// The file, followed by the others of its folder that have its extension.
std::vector<TStringNomFitx> FilesLike(const TStringNomFitx& file);

// ---- Images with a world file or another calibration beside them

// The map file that it has or will get, never that of "x.jpg" for "x.png".
TStringNomFitx MapFileFor(const TStringNomFitx& image);
// For a map whose Busca_Calibraciones has succeeded: it becomes the unsaved map MapFileFor(image).
bool PlaceImage(TMapa& map, const TStringNomFitx& image, const TProyeccion& projection, int datum,
                DString& error);
// Writes MapFileFor(image), over one that is there.
bool Importa_Mapa_Raster(const TStringNomFitx& image, const TProyeccion& projection, int datum,
                         DString& error);

// ---- Drawings that a plug-in reads

// The targets are MPVs; or IMPs, which only name their drawing.
struct VectorImport : FilesToMake {
    TProyeccion projection;  // of the sources' coordinates, unless another source tells another
    int datum = -1;
    CoordinateSystem told;                    // by the first
    TRectIGd extent;                          // of the first source, in them
    bool join = false, layerPerFile = false;  // join: all into the first one's MPV
};

// Slow processes on a VectorImport. The first finds the extent, and projection and datum where a file tells
// them.
bool func_Lee_Rect_Vectorial(void* import, DString& error, TMonitorProc* monitor);
bool func_Guarda_MPV(void* import, DString& error, TMonitorProc* monitor);

// ---- Speed cameras

// Each waypoint becomes a point on the layer of its symbol's number.
void AddSpeedCameras(TMapaVectorial& map, const std::vector<TBalizasBase*>& files);
