#pragma once
#include "polylines/feature/TPolilineaCoords.h"
#include "polylines/paint/ScreenPath.h"
#include "polylines/paint/TStackLabelStreets.h"
#include "vectormaps/fast/TCacheCeldas_MPVF.h"
#include "vectormaps/paint/LayerStyles.h"
#include "vectormaps/paint/RoofPictures.h"
#include "vectormaps/paint/TPantCoordsFast.h"

// Paints cells of a fast map into one picture of a view, which must have a projection.
//
// The features of all cells are painted together, layer by layer, so that no border between cells shows: the
// polygons, then the lines, with the outlines of all roads below their insides, then symbols and names.
class CellPainter {
public:
    // `mapFolder`: where the files of landmarks are.
    CellPainter(IDCcoord& dc, const MapPlane& plane, const TCapasPolilineas& layers, int codepage,
                const TStringNomFitx& mapFolder);

    // In the map's plane. Across the 180th meridian it is a box at either edge of a world map.
    std::vector<TRectIGd> MapInSight(const TRectIGd& wholeMap) const;
    vector2D ViewerOnMap(const vector2D& otherwise) const;

    bool InScene() const;  // in 3D, with OpenGL
    // In a scene the nearest ones come first, and `pictureOf` may give the picture of a cell's buildings.
    using PictureOf = std::function<TDibIG*(size_t cell, TBlockerCelda& holder)>;
    void Paint(std::span<const HeldCell> cells, const PictureOf& pictureOf = nullptr);
    void PaintNames();                                        // of the same cells
    void PintaSelect(TCeldaMapaVectFast& cell, int feature);  // with the other pieces of its street

private:
    enum class Stroke { Casing, Inside };
    struct Item {
        const TDibVect* cell;
        const TPantCoordsFast* shown;
        const LayerStyle* style;
        int index;

        const TPolilineaFast& Feature() const { return cell->features[index]; }
        std::span<const vector2D> Points() const { return shown->Points(index); }
    };

    bool IsStale(const TCeldaMapaVectFast& cell) const;
    TPantCoordsFast& InView(TCeldaMapaVectFast& cell) const;
    void Gather(TCeldaMapaVectFast& cell);
    bool ShowsAtItsDistance(const LayerStyle& style, const TRectIGd& box) const;

    void Pinta_Poligono(const Item& item);
    void Fill(const Item& item, int opacity);
    void Outline(const Item& item, int width);
    void PaintLines();
    void PaintLine(const Item& item, Stroke stroke);
    void StrokePath(int width, float metres = 0);
    void PaintTunnelMouths(const Item& item);
    int IconWidth(const LayerStyle& style, const TPointIG& at) const;
    void PaintSymbol(const Item& item);
    void PaintName(const Item& item);

    IDCcoord& dc_;
    const MapPlane plane_;
    const LayerStyles styles_;
    const int codepage_;
    const TStringNomFitx mapFolder_;
    const bool smooth_, night_;
    ScreenPath path_;
    std::vector<Item> polygons_, lines_, points_;
    TStackLabelStreets streets_;
    std::vector<vector2D> stretch_;
};
