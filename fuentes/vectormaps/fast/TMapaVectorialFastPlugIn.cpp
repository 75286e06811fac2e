/*
 * Turns the features a plug-in delivers into a map in the program's own cell format, then opens
 * that through the base class. OpenCells holds the plug-in's map for the length of one conversion.
 * The features pass through an editable map, which is written out in Mercator, and the first step
 * that fails ends the opening.
 */
#include "vectormaps/fast/TMapaVectorialFastPlugIn.h"

#include <numbers>

#include "files/folders/TGestorArchivosTemporales.h"
#include "geo/index/QuadKeys.h"
#include "mapindex/host/FeatureReceiver.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "mapindex/host/TPlugInVectorMapLoader.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/writer/Conversion.h"

namespace {

// Open fills map_, so it comes before Read and Extent. The destructor closes what was opened,
// whichever way Lee_Cabecera returns.
class OpenCells {
public:
    ~OpenCells() {
        if (open_) ListaMapasPlugIn->Close_F_Vector_Map(map_);
    }
    bool Open(const TStringNomFitx& file, DString& error) {
        return open_ = ListaMapasPlugIn->Open_F_Vector_Map(file, map_, error);
    }
    bool Read(TCjtoPolilineasCoords& features, DString& error) {
        const TProyeccion degrees = InFileUnits({});
        FeatureReceiver receiver(features, degrees, -1);
        return ListaMapasPlugIn->ReadCell_F_Vector_Map(map_, receiver, error);
    }
    TRectCoord Extent() const {
        constexpr double kRadius = 6378137;
        TRectIGd r;
        TRectCoord extent;
        if (!map_.extents || !QuadTreeStr_to_Rect(map_.extents, r)) return extent;
        // The inverse of Mercator on a sphere: x = 0 gives longitude 0, x = pi * kRadius gives 180
        // degrees.
        const auto longitude = [](double x) { return x / kRadius * 180 / std::numbers::pi; };
        const auto latitude = [](double y) {
            return std::atan(std::sinh(y / kRadius)) * 180 / std::numbers::pi;
        };
        // Either edge may be the southern one, so the smaller y goes first.
        extent.Importa_LatLon84(longitude(r.left), latitude(std::min(r.bottom, r.top)), longitude(r.right),
                                latitude(std::max(r.bottom, r.top)));
        return extent;
    }

private:
    TVectorMapFastPlugIn map_;
    bool open_ = false;
};

}  // namespace

bool TMapaVectorialFastPlugIn::Lee_Cabecera(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                                            TPolilineaCoords& border, bool forIndex) {
    // With levels loaded already, a further call leaves map, error and border alone.
    if (GetNumLevels()) return true;
    OpenCells cells;
    TMapaVectorial source(nullptr);
    if (!cells.Open(file, error) || !cells.Read(source.features, error)) return false;
    source.Crea_Rects(monitor);
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    const TStringNomFitx made = GestorArchivosTemporales.Nuevo("mpvf");
    if (!Crea_Vectorial_Fast(source, made, mercator, {}, cells.Extent(), error, monitor) ||
        !TMapaVectorialFast::Lee_Cabecera(made, error, monitor, border, forIndex))
        return false;
    nombre = file;
    return true;
}
