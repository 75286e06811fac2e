#pragma once
#include <span>
#include <vector>

#include "drawing/bitmaps/TDibIG.h"
#include "maps/raster/CellPixels.h"

// How the record of a cell holds its pixels; the numbers stand in the files.
enum RmapCellKind : int {
    CELL_Automatic = -1,  // asked of a writer: JPEG for large pictures in full colour, else zlib
    CELL_Bmp = 1,
    CELL_Zlib = 2,
    CELL_ZlibShuffled = 4,
    CELL_Jpeg = 7,
    CELL_Ecw = 8,  // named by some files, never readable
    CELL_Dem9 = 9,
};

// What all cells of one rmap file have in common.
struct RmapCellFormat {
    PixelFormat pixels;
    TSizeIG tile;
    bool bottomUp = false;
    bool forceTopDown = false;  // old elevation files tell the wrong order of rows
};

// One cell of an rmap file, between its record and its pixels. It shares nothing: any thread may code one.
class TCeldaRaster {
public:
    bool Lee_Raster(const RmapCellFormat& format, DString& error);  // `dib` from `datos_crudos`
    // `datos_crudos` from `dib`, which is first brought to the file's depth.
    bool Guarda_Raster(int kind, const RmapCellFormat& format, DString& error);

    // `dib` at half the size of what the four cells hold (top left, top right, bottom left, bottom right; an
    // empty one is absent). `covered` is their joint size; an odd side repeats its last pixel. Heights of 16
    // bits are sampled, colours averaged.
    bool CreaSubCelda(const TDibIG* const (&upper)[4], TSizeIG covered, const RmapCellFormat& format);
    // One elevation tile of four (top left, bottom left, top right, bottom right), at half their size.
    static void CreaSubCelda2(const TDibIG* const (&tiles)[4], TDibIG& result);

    TDibIG dib;
    std::vector<uint8_t> datos_crudos;  // the whole record, from its kind on
};
