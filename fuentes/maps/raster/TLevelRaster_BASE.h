#pragma once
#include "geo/colours/TColorIG.h"
#include "geo/math/Matrices.h"
#include "geo/plane/TRectIGd.h"
#include "maps/raster/TBlockedCell.h"
#include "maps/raster/TCapaDeCeldas_BASE.h"

class TCeldaRaster_BASE;
class TMonitorProc;
class TVisorVarnoGPSFormat_BASE;
struct TParamsSubTDib;

// Keeps the last cell of a run of questions for single pixels, which spares looking it up. For one thread.
class TBlockerCeldaCelda {
public:
    TCeldaRaster_BASE* celda = nullptr;
    unsigned id_level = 0;
    bool guardar = true;  // off: nothing is kept
    TBlockerCelda blocker;
};

// One zoom level of a raster image: a grid of cells of its viewer's block size.
class TLevelRaster_BASE : public TCapaDeCeldas_BASE {
public:
    static constexpr int kMaxCellsPainted = 1024;  // in one flat picture that doesn't wait for them

    // `height` has the sign of the viewer's.
    TLevelRaster_BASE(TVisorVarnoGPSFormat_BASE& viewer, int number, int width, int height);
    virtual ~TLevelRaster_BASE();
    TLevelRaster_BASE(const TLevelRaster_BASE&) = delete;
    TLevelRaster_BASE& operator=(const TLevelRaster_BASE&) = delete;

    // Paints a zone, in pixels of this level, through the request's matrix into its context, or else makes
    // its bitmap of the size of `dest`. The request's 3D points are in pixels of level 0.
    bool Lee_Zona_Ex(const TRectIGd& zone, const TRectIG& dest, TParamsSubTDib& params);
    bool TooManyCells(const TRectIGd& zone, const TParamsSubTDib& params) const;

    TColorIG GetPixel(int x, int y);  // waits for the cell; black without it
    // The raw sample, or -32767. A missing cell is waited for, or left to the readers, or not asked for.
    enum class Missing { Wait, Request, Ignore };
    int GetPixelIndex(int x, int y, Missing missing, TBlockerCeldaCelda* memo, TMonitorProc* monitor);

    TRectIG CellRange(const TRectIGd& zone) const;  // columns and rows, both ends included; may be empty
    TSizeIG SizeInside(int column, int row) const;  // of the part of a tile that lies within the image
    // From the pixels of a cell's image, each so many of this level's, to those of level 0.
    TMatriz3 CalculaSubmatrizCelda(int column, int row, const vector2D& pixelSize) const;

    TVisorVarnoGPSFormat_BASE* const visor;
    const unsigned id_level;  // no two levels of a run share it
    const int num_level;      // 0: the image itself
    const double escala;      // its pixels to one of this level
    const int width, height;
    const int ncells_x, ncells_y;
    TLevelRaster_BASE *madre = nullptr, *hija = nullptr;  // the next coarser and finer one
};
