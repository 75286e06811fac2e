#pragma once
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

#include "base/TStringNomFitx.h"
#include "geo/plane/TRectIGd.h"
#include "maps/tilesets/TileNamePattern.h"

class TDibIGformat;
class TileFinder;
class TItemXML;
struct TParamsSubTDib;

// One level of a tiled set: a grid of image files. Any thread may read from it.
class TRasterFileTiles {
public:
    static constexpr int kAnyReduction = 9999;

    explicit TRasterFileTiles(TileFinder& finder);
    ~TRasterFileTiles();

    bool Abre(const TItemXML& level, const TStringNomFitx& description, DString& error);
    void Calculos0(int width, int height);          // of this level, in its own pixels
    bool IsNumbered() const { return dtx && dty; }  // else it is one file

    // From the file that holds the top left corner of `source`, which is in pixels of this level.
    bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& dest, TParamsSubTDib& params);
    void Reset_trovat();  // files that couldn't be read are tried again

    bool PixelToCell(const TPointIG& pixel, TPointIG& tile) const;  // a pixel of level 0
    bool ExisteTile(int column, int row) const;                     // as far as the description tells
    // With `check`: false unless the file is there, whose real name it gives.
    bool GetTileName(TStringNomFitx& name, int column, int row, bool check) const;
    bool IsFileMaskOk(const TStringNomFitx& file) const;
    bool GetTileFileData(const TStringNomFitx& file, int& column, int& row, TRectIGd& area) const;
    TStringNomFitx Folder() const;  // that holds all its files, with a final "/"

    int nlevel = 0;                         // its pixels are 2^nlevel of the image's
    int filetilex = 0, filetiley = 0;       // the size of a file
    int tilex = 0, tiley = 0;               // that of the cells in which files are read
    int fitx_nx = 1, fitx_ny = 1;           // whole files across and down
    int niveles_reduccion = kAnyReduction;  // the levels that a file offers below its own
    std::vector<uint8_t> matrixEx;          // a bit for each file; empty: not told
    DString filename;                       // as written

private:
    // A file that is open, or failed to.
    struct TDibIGTileFitx {
        TPointIG tile;
        std::once_flag opening;
        std::unique_ptr<TDibIGformat> imagen;
    };
    std::shared_ptr<TDibIGTileFitx> AbreFitxTile(const TPointIG& tile, const TStringNomFitx& name);

    TileFinder& finder_;
    TileNamePattern patron;
    int tx0 = 0, ty0 = 0, dtx = 0, dty = 0;
    bool rowFirst_ = false;
    int limite_reduccion = kAnyReduction;
    std::mutex crit_nivel;
    std::deque<std::shared_ptr<TDibIGTileFitx>> tiles;  // the last used first
};
