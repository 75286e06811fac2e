/*
 * Finds cells that can stand in for a raster cell or lie beside it, by means of the lookups that a
 * derived cache provides. Coarser cells are searched from the nearest level up, finer ones just
 * one level down. What is found stays held by the caller's blockers.
 */
#include "maps/raster/TCacheCeldas_BASE.h"

#include "maps/raster/TLevelRaster_BASE.h"
#include "maps/raster/TVisorVarnoGPSFormat_BASE.h"

namespace {

constexpr int kPreviewFactor = 8;  // one coarse cell stands in for so many each way

// Lets go of a cell that isn't read, since the search uses the same blocker for the next level and
// it must hold none by then.
TCeldaRaster_BASE* IfRead(TCeldaRaster_BASE* cell, TBlockerCelda& blocker) {
    if (cell && cell->leida) return cell;
    blocker.UnBlock();
    return nullptr;
}

}  // namespace

TCeldaRaster_BASE* TCacheCeldas_BASE::Busca_Madre(TLevelRaster_BASE& level, int y, int x,
                                                  TParamsSubTDib& params, int& factor,
                                                  TBlockerCelda& blocker) {
    TLevelRaster_BASE* preview = nullptr;
    factor = 2;
    // Row 13, column 6 is covered by 6, 3 at factor 2 and by 3, 1 at factor 4.
    for (TLevelRaster_BASE* coarser = level.madre; coarser; coarser = coarser->madre, factor *= 2) {
        if (factor == kPreviewFactor) preview = coarser;
        TCeldaRaster_BASE* cell = level.visor->BuscarEnMadreTambien(level.num_level, coarser->num_level)
                                      ? Busca_o_Crea(*coarser, y / factor, x / factor, params, blocker)
                                      : Busca(*coarser, y / factor, x / factor, blocker, false);
        if (IfRead(cell, blocker)) return cell;
    }
    factor = kPreviewFactor;
    return preview ? IfRead(Busca_o_Crea(*preview, y / factor, x / factor, params, blocker), blocker)
                   : nullptr;
}

int TCacheCeldas_BASE::Busca_Hijas(TLevelRaster_BASE& level, int y, int x, TCeldaRaster_BASE* (&cells)[4],
                                   TBlockerCelda (&blockers)[4]) {
    int found = 0;
    for (int i = 0; i < 4 && level.hija; i++) {
        cells[i] = Busca(*level.hija, 2 * y + i / 2, 2 * x + i % 2, blockers[i], false);
        found += cells[i] != nullptr;
    }
    return found;
}

bool TCacheCeldas_BASE::Obten_Vecinos_Celda(const TCeldaRaster_BASE& cell, TDibIG** images,
                                            TBlockerCelda (&blockers)[4]) {
    static constexpr TPointIG kSides[] = {{0, -1}, {0, 1}, {-1, 0}, {1, 0}};
    bool complete = true;
    for (int i = 0; i < 4; i++) {
        TParamsSubTDib params;
        TCeldaRaster_BASE* other =
            Busca_o_Crea(*cell.level, cell.cy + kSides[i].y, cell.cx + kSides[i].x, params, blockers[i]);
        if (!other) continue;
        // Asked before `leida`: if the read ended between the two questions in the other order,
        // the image would be missing and the answer still be complete.
        const bool coming = other->EsperandoThread();
        images[i] = other->leida ? &other->dib : nullptr;
        if (coming && !images[i]) complete = false;
    }
    return complete;
}
