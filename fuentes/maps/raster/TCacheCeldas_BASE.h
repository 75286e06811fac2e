#pragma once
#include "maps/raster/TCeldaRaster_BASE.h"

struct TParamsSubTDib;

// Where raster levels keep their cells. Rows come before columns. A cell is handed out held by the caller's
// blocker, which must hold none. Any thread may call it.
class TCacheCeldas_BASE {
public:
    virtual ~TCacheCeldas_BASE() = default;

    // Finds the cell, or makes it and has it read. Null: outside the level, not there for a request that only
    // looks, or it couldn't be read at once, and `texto_estado` of the request tells why.
    virtual TCeldaRaster_BASE* Busca_o_Crea(TLevelRaster_BASE& level, int y, int x, TParamsSubTDib& params,
                                            TBlockerCelda& blocker) = 0;
    // Only finds it; `refresh` counts as a use.
    virtual TCeldaRaster_BASE* Busca(TLevelRaster_BASE& level, int y, int x, TBlockerCelda& blocker,
                                     bool refresh) = 0;
    virtual void OrdenFinCapa(TLevelRaster_BASE& level) = 0;  // cancels its reads
    // Drops its cells. It waits for reads of a local source, never for a server.
    virtual void VaciaCapa(TLevelRaster_BASE& level) = 0;
    virtual void ResetFiltro(const TVisorVarnoGPSFormat_BASE& viewer) = 0;  // on the painting thread
    virtual void Purge_Error_Cells() = 0;  // cells that failed are read again when they are next asked for

    // The nearest coarser cell that is read and covers this one; `factor` becomes how much larger it is. When
    // there is none, the one three levels up is asked for.
    TCeldaRaster_BASE* Busca_Madre(TLevelRaster_BASE& level, int y, int x, TParamsSubTDib& params,
                                   int& factor, TBlockerCelda& blocker);
    // The four finer cells that are there, row by row; how many.
    int Busca_Hijas(TLevelRaster_BASE& level, int y, int x, TCeldaRaster_BASE* (&cells)[4],
                    TBlockerCelda (&blockers)[4]);
    // The images above, below, left and right of it. False: one of them is still to come.
    bool Obten_Vecinos_Celda(const TCeldaRaster_BASE& cell, TDibIG** images, TBlockerCelda (&blockers)[4]);
};
