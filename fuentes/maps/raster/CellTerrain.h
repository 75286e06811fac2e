#pragma once
#include <optional>

#include "drawing/bitmaps/TDibIG.h"
#include "drawing/opengl/GLMesh.h"

class IDCOpenGL;
class TAltServer;
class TCeldaRaster_BASE;
struct TMatriz3;
struct TParamsSubTDib;

// A raster cell laid on the ground of the 3D view: its grid of heights, and the mesh made of it.
//
// Heights come from the request's server while that has time; until then the cell is flat. The mesh stays in
// the graphics card, and is drawn by one call. On the painting thread.
class CellTerrain {
public:
    // `part` of `image` is drawn; `toSource` takes its pixels to those of level 0, and `matriz_gl` of the
    // request those to the view's projection.
    bool Pinta_Celda_OpenGL(const TCeldaRaster_BASE& cell, TParamsSubTDib& params, const TRectIG& part,
                            const TDibIG& image, const TMatriz3& toSource);
    long long Bytes() const;

    unsigned dem_refresco = 1;  // the tick count from which the heights are asked for again; 0: never

private:
    // What the vertices and the triangles of the mesh were made for.
    struct Look {
        uint32_t colour = 0;
        bool shaded = false;
        float rimDepth = 0;  // metres
        bool operator==(const Look&) const = default;
    };
    struct Order {
        TRectIG quads;
        TPointIG eye;         // the quad nearest to it
        int eyeDiagonal = 0;  // column + row of the eye itself
        bool operator==(const Order&) const = default;
    };

    void Calcula_DibDem(const TCeldaRaster_BASE& cell, TParamsSubTDib& params, const TMatriz3& toProjected,
                        TSizeIG imageSize);
    void Shade(const TCeldaRaster_BASE& cell, TAltServer& server, const TMatriz3& toProjected,
               int resolution);
    TSizeIG GridSize() const;
    int MeshStride() const;
    TRectIG WithRim(const TCeldaRaster_BASE& cell, TRectIG quads) const;
    static Order OrderFor(const TRectIG& quads, const vector2D& eye);
    vector3D Vertex(int column, int row) const;
    std::optional<double> HeightAt(const vector2D& pixel, const TRectIG& quads) const;
    void SendVertices(const TCeldaRaster_BASE& cell, const Look& look);
    void SendTriangles(const Order& order);
    void DrawWires(IDCOpenGL& gl, const TRectIG& quads) const;

    TDibIG dem;          // 16-bit heights; empty: flat
    TDibIG dib_sombras;  // how bright each sample is, 8 bits; may be empty
    TSizeIG imageSize_;
    bool withModels_ = false;
    int alt_centro = -1;  // of a flat cell; -1: not asked for, -2: unknown
    GLMesh mesh_;
    Look look_;
    Order order_;
    bool heightsChanged_ = true;
};
