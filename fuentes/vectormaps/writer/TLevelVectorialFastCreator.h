#pragma once
#include <deque>
#include <unordered_map>

#include "geo/clipping/PolygonClip.h"
#include "vectormaps/cell/TDibVect.h"
#include "vectormaps/writer/TInfoAltsBuildingsCreator.h"
#include "vectormaps/writer/TParamsCreateVect.h"

// One level of a fast map that is being written: cuts features along the borders of its cells, and keeps the
// pieces.
//
// A feature is halved again and again along cell borders, so a coast over n cells is walked log n times.
// Cells that nothing touches take no memory. Everything is in projected units.

// A feature on its way into the cells.
struct TDatosF2 {
    TPolilineaFast header;  // its kind, layer and what it says of a road
    std::string name;
    size_t vertexCount = 0;
    int pieces = 0;                   // that it was cut into so far
    std::vector<uint16_t> laneWords;  // one for each lane, or none
    std::optional<TInfoAltsBuildingsCreator> building;
};

class TLevelVectorialFastCreator {
public:
    TLevelVectorialFastCreator(const TRectIGd& mapRect, const TParamsCreateVectLevel& grid)
        : grid(grid), rect_(mapRect) {}

    struct CellRange {
        int firstColumn, lastColumn, firstRow, lastRow;
        bool IsOneCell() const { return firstColumn == lastColumn && firstRow == lastRow; }
        std::array<CellRange, 2> Halves() const;
    };
    CellRange Rows(int first, int last) const;  // negative: from the first, to the last

    // What lies in those cells.
    // or a point
    void AddLine(const TDatosF2& feature, std::span<const vector2D> line, const CellRange& cells);
    void AddPolygon(const TDatosF2& feature, const gpc_polygon& rings, const CellRange& cells);
    void Release(const CellRange& rows);  // they have been written

    // Its features by the ranks of their layers, then by name, with the pieces of a street one behind the
    // other. `textures`: the folder of the buildings' pictures. Several threads may ask at once.
    TDibVect BuildCell(int index, std::span<const int> rankOfLayer, const TStringNomFitx& textures) const;

    const TParamsCreateVectLevel grid;

private:
    struct Piece {
        int feature;  // in `features_`
        std::vector<GridPoint> shape;
    };

    CellRange Obten_Celdas_Rect(const TRectIGd& box, const CellRange& within) const;
    TRectIGd RectOf(const CellRange& range) const;
    TDibVect EmptyCell(int column, int row) const;
    void DropFeatureIfUnused();

    void CutLine(std::span<const vector2D> line, CellRange range);
    void CutPolygon(const gpc_polygon& rings, CellRange range);
    void Store(const CellRange& cell, std::vector<GridPoint> shape);  // of the last feature
    void Reordena_Por_Proximidad(std::span<const Piece*> street) const;

    TRectIGd rect_;
    std::deque<TDatosF2> features_;
    bool lastFeatureUsed_ = false;
    std::unordered_map<int, std::vector<Piece>> cells_;
};
