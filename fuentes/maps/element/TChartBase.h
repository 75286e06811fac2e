#pragma once
#include <memory>

#include "base/TTemps.h"
#include "elements/TElementoGPS.h"
#include "geo/plane/ControlPoints.h"
#include "geo/projections/TProyeccion.h"
#include "maps/element/TPuntoUnion.h"

class TItemXML;
class TPolilineaCoords;
struct TVecSubMapas;

// What kind of map it is; bits.
enum MapKind : int {
    MAPKIND_Routable = 0x001,  // its own routing data is to be used
    MAPKIND_Any = 0x002,
    MAPKIND_Vector = 0x004,
    MAPKIND_Raster = 0x008,
    MAPKIND_Remote = 0x040,
    MAPKIND_RoadNetwork = 0x200,
    MAPKIND_Marine = 0x400,  // a chart with depths and points of interest
};

// What turns the pixels of a map's image into places: calibration points, projection, the matrices fitted to
// them, and the usable zone, the part of the image that is map. `nombre` is the map's file.
//
// After a change of points, projection, datum or fit mode call Calcula_Proyecciones_Calibracion, Crea_Matriz
// and CreaPoligonoZonaUtil, in this order. A `pointDatum` is that of the coordinate handed in or out; -1 is
// the internal one. Conversions answer false without a result.
class TChartBase : public TElementoGPS {
public:
    TChartBase(TTipoObjetoGPS type, TElementoGPS* parent);
    ~TChartBase() override;

    // By file name without folder, then by the whole path.
    bool operator<(const TChartBase& other) const;
    bool operator==(const TChartBase& other) const { return nombre == other.nombre; }

    int GetTipoMapa() const { return kind; }
    virtual void CalcTipoMapa() {}
    bool HasSubMaps() const;  // at least one map among its layers

    // ---- The fit (Calibration.cpp) ----
    bool Calcula_Proyecciones_Calibracion(DString& error);
    bool Crea_Matriz();  // false leaves the matrices as they were

    // ---- Conversions ----
    // The same place, on the map's own turn round the world: charts go on across the 180th meridian.
    TPuntoCoord CountedFromMiddle(const TPuntoCoord& place) const;
    bool Coord_a_bitmap(const TPuntoCoord& coord, vector2D& pixel, int pointDatum = -1) const;
    bool bitmap_a_Coord(const vector2D& pixel, TPuntoCoord& coord, int pointDatum = -1) const;
    bool bitmap_a_Coord(const TRectIGd& pixels, TRectCoord& coords, int pointDatum = -1) const;
    bool Coords_a_Proyeccion(const TPuntoCoordE& coord, vector3D& projected, int pointDatum) const;
    bool Proyeccion_a_Coords(const vector3D& projected, TPuntoCoord& coord, int pointDatum = -1) const;
    bool Proy_a_bitmap(const vector2D& projected, vector2D& pixel) const;
    bool Proy_a_bitmap(const TRectIGd& projected, TRectIGd& pixels) const;
    bool bitmap_a_Proy(const vector2D& pixel, vector3D& projected) const;
    void GetMatrix_Proy_a_bitmap(TMatriz3& matrix) const;
    TMatriz3 PixelsToProjected() const;  // its inverse
    bool CVar_BMP_a_WIN(const IDCcoord& idc, const vector2D& pixel, vector2D& window) const;
    bool CVar_WIN_a_BMP(const IDCcoord& idc, const vector2D& window, vector2D& pixel) const;
    const TProyeccion& GetProyeccionView() const { return viewProjection ? *viewProjection : projection; }

    // ---- The usable zone ----
    void CreaPoligonoZonaUtil();  // the image's frame when there is none in pixels; then ZonaUtil_a_Coords
    void ZonaUtil_a_Coords();
    void ZonaUtil_a_BMP();

    // ---- The record of the map index (mapfiles/BinaryRecord.cpp) ----
    bool Lee_IMP_Binario(TFicheroZKV& file, DString& error, int depth = 0);
    bool Guarda_IMP_Binario(TFicheroZKV& file, DString& error);

    TStringNomFitx imageFile, vectorFile;   // as the map's file names them; empty: none
    int imageWidth = -1, imageHeight = -1;  // -1: not known yet
    int bitsPerPixel = 0;
    // An image that the map's file describes in XML, parsed or as text.
    std::unique_ptr<TItemXML> imageXml;
    DString imageXmlText;
    std::unique_ptr<TVecSubMapas> subMaps;  // null: no hyper map

    int datum = 0;  // of the calibration points; -1: none given
    TPuntosUnion points;
    bool projectedPoints = false;  // the points were given projected: their coordinates follow from that
    TModiTransf fitMode = MT_Turning;
    vector2D offset{0, 0};  // shifts the image, in projected units
    TProyeccion projection;
    std::unique_ptr<TProyeccion> viewProjection;  // in which it asks to be shown; may be null
    TMatriz3 projToPixel, pixelToProj;            // the pixel side is (x, -y)
    double residual = 0;  // mean error of the third and further points, as a fraction of the map's size
    bool worldMap = false;

    const std::unique_ptr<TPolilineaCoords> zoneCoords;  // never null; on the internal datum
    VectorS<vector2D> zonePixels{4, 10};
    bool explicitZone = false;  // it is more than the image's frame

    // While the user calibrates it.
    bool calibrationMode = false;     // no datum shifts, no limits, scale 1
    bool beingCalibrated = false;     // what lies outside the zone shows half transparent
    bool calibrationDisplay = false;  // the view is filled behind it

    int kind = 0;  // MapKind; 0: not computed yet
    bool remote = false;
    bool noEditableZones = false;
    long long memoryUse = -1;  // bytes that it is known to need; -1: not recorded
    TTempsUTC fileDate;        // the map index's
    int reserved[2] = {};      // of the binary record, written back as read

protected:
    mutable float cachedScale_ = -1;  // pixels per metre
};
