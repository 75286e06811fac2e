#pragma once
#include <vector>

#include "maps/raster/TVisorVarnoGPSFormat_BASE.h"

class TLevelRaster_BASE;
struct CellCacheParams;
struct TRectIGd;

// Shows any big image through zoom levels of cells, which are read on threads and kept in one cache for the
// whole program. Level 0 is the image itself, each next one has half its size.
//
// A request paints what is there, coarser cells standing in for those still being read; with `multithread`
// off it waits for them. One thread at a time paints; any may ask for unfiltered pixels and samples.
class TVisorVarnoGPSFormat_Cache : public TVisorVarnoGPSFormat_BASE {
public:
    static constexpr int kNoSample = -32767;

    TVisorVarnoGPSFormat_Cache(std::unique_ptr<TVisorGrandesBitmaps> source, const CellCacheParams& params,
                               int border = 0);
    ~TVisorVarnoGPSFormat_Cache() override;

    // "/forcetiles": in cells, however small it is.
    bool Abre(const TStringNomFitx& name, DString& error, bool readOnly, const char* options,
              TMonitorProc* monitor) override;
    void Deletea() override;
    bool Lee_Zona_Ex(const TRectIG& source, const TRectIG& dest, TParamsSubTDib& params) override;
    bool RecellImage(int tileWidth, int tileHeight) override;
    void SetTransparentColor(const TDibIG::TParansTransparentColor& params) override;
    void VaciaCache();
    void Purge_Error_Cells();

    // ---- Single pixels. `zoom`: source pixels to one of the answer. ----
    TColorIG GetPixel(int x, int y, int zoom) override;
    TColorIG GetPixelL(int x, int y, TParamsSubTDib& params) override;
    // A palette index or height from the finest level that has it, or kNoSample. With `tries` it never waits
    // for a cell, and counts the levels that were passed over.
    int GetPixelIndex(int x, int y, int zoom, int* tries, TBlockerCeldaCelda* memo,
                      TMonitorProc* monitor) override;
    bool GetExtremIndexes(const TRectIG& rect, int& min, int& max) override;

    // ---- Its cells ----
    int GetNumLevels() const override { return int(niveles.size()); }
    TLevelRaster_BASE* Level(int number) const;  // the last one for those beyond; null without any
    TSizeIG GetTileSize(bool ofFiles) const override;
    TSizeIG GetNumTiles(bool ofFiles) const override;
    bool BordesRecortados() const override;
    void Rect_Proy_a_Cells_i(const TRectIGd& pixels, TRectIG& cells) const;
    void GetMatrix_Bmp_Cell01(int x, int y, TMatriz3& matrix) const;

    // ---- What its source answers ----
    bool Abierto() const override;
    bool RecomendableLeerloTodo() const override;
    bool ReadsInParallel() const override { return !lectura_entera && !cellFilter; }
    bool Lee_Extra_Texto(DString& text, DString& error) override;
    bool TieneCopyright(int& n, DString& text, TCopyrightData** data, int& count) override;
    bool BuscarEnMadreTambien(int level, int ancestor) override;
    bool Coords_a_Geocode(const TPuntoCoord& point, double radius, TGeoCode& address, int mode) override;
    int Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results, int flags) override;
    int ModoChartRemoto() override;
    bool EstadoProcesos(double& progress, DString& text) override;
    bool EsTransparente() const override;
    TVisorGrandesBitmaps* TieneTilesPublic() override;
    int GetPixel_Level(const TPointIG& pixel) override;
    void GetHint_Pixel(const TPointIG& pixel, DString& text) override;
    void GetCompresionStr(DString& text) const override;
    void GetVersionStr(DString& text) const override;
    long long MemoriaUsada() const override;

    // ---- The cache of the whole program ----
    // Called on a reader's thread after each cell. Once this returns, the former one is no longer running.
    static void SetCallbackNewCell(void (*callback)(void*), void* data);
    static bool isBusy();
    static bool isDownloadsOk();  // no read has been running for ten seconds
    static long long Memoria_Usada_Cache();
    static int Tiempo_Carga_Celda();  // milliseconds of the last read
    static int Total_Celdas_Descargadas();
    static void Get_Debug_Status(DString& text);
    static DString GetStatusString();
    static void ClearCache();  // the cells that nobody uses
    static void Vacia_Debug();
    static void Vacia_Disk_Cache();
    static void Cierra_OpenGL();  // drops textures and meshes; on the painting thread
    static void Cierra_Cache();   // stops the readers; the next request starts them again
    static void DeleteGlobals();

private:
    void BuildLevels();
    void DropLevels();
    int ChooseLevel(const TRectIG& source, const TRectIG& dest, TParamsSubTDib& params) const;
    void PaintCoarseUnderlay(int level, const TRectIG& source, const TRectIG& dest, TParamsSubTDib& params);
    bool Lee_Zona_Ex_2(int level, const TRectIG& source, const TRectIG& dest, TParamsSubTDib& params);

    std::vector<std::unique_ptr<TLevelRaster_BASE>> niveles;
    float sesgo_zoom;  // the more, the finer the level that is chosen
    bool bordes_cortados;
};
