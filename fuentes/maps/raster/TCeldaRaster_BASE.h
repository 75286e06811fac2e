#pragma once
#include <memory>

#include "drawing/bitmaps/TDibIG.h"
#include "maps/raster/TBlockedCell.h"

class CellTerrain;
class TLevelRaster_BASE;
class TVisorVarnoGPSFormat_BASE;
struct TMatriz3;

// One cell of a raster level.
//
// Its image is set once, before `leida`, and covers no more than the whole image does. What is derived from
// it (filtered images, textures, terrain) belongs to the painting thread.
class TCeldaRaster_BASE : public TBlockedCell, public TDibIGModifyEvent {
public:
    // Kinds of filtered images; filters know more.
    static constexpr int kUnfiltered = -2, kFilteredKeepingDepth = -1, kFiltered = 1, kReliefShading = 2;

    TCeldaRaster_BASE(TVisorVarnoGPSFormat_BASE* viewer, TLevelRaster_BASE* level, int column, int row);
    ~TCeldaRaster_BASE() override;

    // How much of it has come, from 0 to 1, and what went wrong.
    virtual void GetPorcentajeDescarga(float& fraction, DString& text) const;
    virtual bool EsperandoThread() const { return false; }

    TDibIG* GetDibFiltered(TMonitorProc* monitor, int type);  // null: nothing to show
    void ResetFiltro();
    CellTerrain& Terrain();
    void Cierra_OpenGL();  // drops textures and terrain

    TMatriz3 ImageToSource() const;  // from pixels of its image to those of level 0
    TPointIG ImagePixel(int levelX, int levelY) const;
    bool GetMaxMin(int& min, int& max);  // the lowest and highest positive sample of a read 16-bit cell

    long long Memory_Used() const { return memoria; }
    void Calc_Memory_Used();  // after a change of what is derived
    void DibIGModified(TDibIG&) override { Calc_Memory_Used(); }

    TVisorVarnoGPSFormat_BASE* const visor;
    TLevelRaster_BASE* const level;
    const int cx, cy;
    TDibIG dib;
    std::atomic<bool> leida = false;
    vector2D pixelSize{1, 1};      // of the image, in pixels of the level: a source may give it another size
    bool textura_directa = false;  // a whole block of 16-bit samples, whose sides are powers of two

protected:
    virtual void MemoryChanged(long long /*bytes*/) {}
    void AddMemory(long long bytes);

private:
    struct FilteredImage {
        enum { Missing, Computed, Stale, NotAvailable } state = Missing;  // stale: made without a neighbour
        std::unique_ptr<TDibIG> dib;
    };
    void ApplyFilter(FilteredImage& slot, TMonitorProc* monitor, int type);

    FilteredImage filtered_[2];
    std::unique_ptr<CellTerrain> terrain_;
    std::atomic<long long> memoria = 0;
    long long derivedBytes_ = 0;
    std::atomic<int> alt_min = -1, alt_max = -1;
};

long long PixelBytes(const TDibIG& dib);  // without its texture
