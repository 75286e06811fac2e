#pragma once
#include <atomic>
#include <memory>

#include "drawing/imagefiles/TVisorGrandesBitmaps.h"

class TCacheCeldas_BASE;
class TFiltroDibColorTransp;

// What the readers of images made of cells share: the size of the cells, the filter, the choice of a level.
//
// Rows count in the order in which they are stored: from the top while `height` is negative. Filters are set
// and applied on the painting thread only.
class TVisorVarnoGPSFormat_BASE : public TVisorGrandesBitmaps {
public:
    TVisorVarnoGPSFormat_BASE();
    ~TVisorVarnoGPSFormat_BASE() override;

    bool AdmitesLecturasOffset() const override { return true; }
    int Bits_Per_Pixel() const override { return bits_pixel; }
    int GetNumColorsPallete() const override { return num_colores; }
    TSizeIG GetTileSize(bool ofFiles) const override;
    TFiltroDib* Aplica_Filtro(TFiltroDib* filter) override;
    void ResetFiltro() override;  // what was filtered is filtered anew
    void SetTransparentColor(const TDibIG::TParansTransparentColor& params) override;
    bool HasTransparentColour() const;
    virtual bool BordesRecortados() const { return false; }  // cells at the edges are cut to the image

    // Source pixels to a pixel of the screen, for the choice of a level.
    static float CalculaPropZoomMatrix(float ratio, const TRectIG& dest, const TParamsSubTDib& params);
    static int LevelForRatio(float ratio, float bias);
    static const TDibIG& ErrorImage();  // stands in for missing cells

    void SetTileSize(int tileWidth, int tileHeight);
    void SetPalette(const uint32_t* colours, int count);

    TStringNomFitx nombre;
    int bits_pixel = 0, num_colores = 0;
    int tile_ancho = 64, tile_alto = 64;    // of the cells' images
    int block_ancho = 64, block_alto = 64;  // from one cell to the next
    int borde = 0;                          // the difference
    int exp_ancho = 0, exp_alto = 0;        // log2 of the blocks' sides; 0 unless both are powers of two

    TCacheCeldas_BASE* CacheCeldas = nullptr;
    TFiltroDib* cellFilter = nullptr;  // not owned
    bool lectura_entera = false;       // the source is read whole: there are no cells
    bool usa_cache_disco = false;
    unsigned sourceMark = 0;  // for the disk cache
    bool usa_threads = false;
    int max_threads = 0;  // 0: the shared readers; else readers that wait for a server, so many at first
    int max_niveles = 0;  // 0 and less: no limit
    bool muestra_error = true;
    bool sombreado_3d = true;
    std::atomic<double> dato_fuente = -1;  // what the source reported with its last read

    // What cells are read from. A reader thread that waits for a server keeps it after the viewer is gone.
    std::shared_ptr<TVisorGrandesBitmaps> fuente;

private:
    void Calcula_Exp2BlockLen();

    std::unique_ptr<TFiltroDibColorTransp> filtro_transp;
};
