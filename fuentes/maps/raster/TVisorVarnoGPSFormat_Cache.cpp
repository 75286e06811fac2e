/*
 * Shows a large image through a pyramid of zoom levels whose cells lie in one cache for the whole
 * program. Opening hands the name to the source, copies its size and colours, and builds levels
 * that halve in size, unless the source is read whole and answers by itself. A request picks a
 * level from its scale, is converted to that level's pixels and painted there; single pixels and
 * extremes are looked up in the same levels. Levels point back to this viewer, so they are dropped
 * before the cell size changes or the source goes.
 */
#include "maps/raster/TVisorVarnoGPSFormat_Cache.h"

#include "canvas/TAltServer.h"
#include "drawing/DrawingHooks.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "maps/raster/RequestModes.h"
#include "maps/raster/TCacheCeldas_GENERAL.h"
#include "maps/raster/TDiskCacheRaster.h"
#include "maps/raster/TLevelRaster_BASE.h"
#include "settings/TConfig.h"

namespace {

constexpr int kSmallestLevelLog2 = 6;  // the coarsest level has 128 to 255 pixels along its longer side
// The highest level number is then 30, and 1 << 30 still fits an int.
constexpr int kMaxLevels = 31;

// Rounds down, 255 giving 7; 0 and negative numbers count as 1.
int Log2(int n) { return int(std::bit_width(unsigned(std::max(n, 1)))) - 1; }

TRectIGd ZoneAt(const TLevelRaster_BASE& level, const TRectIG& source) {
    return {vector2D(source.left, source.top) / level.escala,
            vector2D(source.right, source.bottom) / level.escala};
}

// Rows that are stored from the bottom up are turned over.
TMatriz3 RectToRect(const TRectIG& source, const TRectIG& dest, bool bottomUp) {
    // Both sides of `source` must be more than zero; Lee_Zona_Ex turns other requests away first.
    const double across = double(dest.Ancho()) / source.Ancho(), down = double(dest.Alto()) / source.Alto();
    TMatriz3 matrix;
    matrix.Set_Fila(0, {across, 0, dest.left - across * source.left});
    // Bottom up, the first source row lands on the lower edge: rows 0 to 100 stretched to a height
    // of 200 send row 0 to 200 and row 100 to 0.
    matrix.Set_Fila(1, bottomUp ? vector3D(0, -down, dest.bottom + down * source.top)
                                : vector3D(0, down, dest.top - down * source.top));
    return matrix;
}

}  // namespace

TVisorVarnoGPSFormat_Cache::TVisorVarnoGPSFormat_Cache(std::unique_ptr<TVisorGrandesBitmaps> source,
                                                       const CellCacheParams& params, int border)
    : sesgo_zoom(float(params.quality)), bordes_cortados(params.bordes_cortados) {
    fuente = std::move(source);
    CacheCeldas = &_CacheCeldas_GENERAL;
    // The border comes before SetTileSize, which takes it off the tiles to get the blocks.
    borde = border;
    SetTileSize(params.celda_ancho, params.celda_alto);
    usa_threads = params.useThreads;
    max_threads = params.max_threads;
    usa_cache_disco = params.usa_cache_disco && Config->Directorios.use_cache_webmaps;
    muestra_error = params.muestra_error;
}

TVisorVarnoGPSFormat_Cache::~TVisorVarnoGPSFormat_Cache() { TVisorVarnoGPSFormat_Cache::Deletea(); }

// ---- Opening and closing

bool TVisorVarnoGPSFormat_Cache::Abre(const TStringNomFitx& name, DString& error, bool readOnly,
                                      const char* options, TMonitorProc* monitor) {
    // A viewer can be opened again: the levels of the former image go before its name and size
    // change.
    DropLevels();
    nombre = name;
    if (usa_cache_disco) sourceMark = TDiskCacheRaster::SourceMark(name);
    if (!fuente || !fuente->Abre(name, error, readOnly, options, monitor)) return false;
    width = fuente->width, height = fuente->height;
    bits_pixel = fuente->Bits_Per_Pixel();
    SetPalette(bits_pixel <= 8 ? fuente->GetPallete() : nullptr, fuente->GetNumColorsPallete());
    lectura_entera = !(options && std::strstr(options, "/forcetiles")) && fuente->RecomendableLeerloTodo();
    if (lectura_entera) return true;
    // A tile no larger than its border leaves no block, and counting the cells divides by the
    // block.
    if (block_ancho < 1 || block_alto < 1) {
        error = "Error in blockLen value";
        return false;
    }
    BuildLevels();
    return true;
}

void TVisorVarnoGPSFormat_Cache::BuildLevels() {
    // A longer side of 10000 has log2 13, which gives at most 7 levels, the last 156 pixels long.
    // Small images can yield 0 or less here and still get level 0.
    int count = Log2(std::max(width, std::abs(height))) - kSmallestLevelLog2;
    if (max_niveles > 0) count = std::min(count, max_niveles);
    // A number stated by the source overrides the limit of max_niveles too.
    if (const int stated = fuente->RetornaNumeroNiveles(); stated > 0) count = std::min(stated, kMaxLevels);

    niveles.push_back(std::make_unique<TLevelRaster_BASE>(*this, 0, width, height));
    // Keeps the sign, which tells the order of the rows, and stops at 1 so that no side becomes 0.
    const auto half = [](int side) { return std::abs(side) > 1 ? side / 2 : side; };
    for (int number = 1; number < count; number++) {
        // A reference to the level itself, which stays put when the vector grows.
        TLevelRaster_BASE& finer = *niveles.back();
        niveles.push_back(
            std::make_unique<TLevelRaster_BASE>(*this, number, half(finer.width), half(finer.height)));
        finer.madre = niveles.back().get();
        finer.madre->hija = &finer;
        if (finer.madre->ncells_x == 1 && finer.madre->ncells_y == 1) break;
    }
}

// Needed before anything the levels depend on is changed. Their destructor empties the cache of
// their cells once more, so the cache pointer must still hold here.
void TVisorVarnoGPSFormat_Cache::DropLevels() {
    for (const auto& level : niveles) CacheCeldas->OrdenFinCapa(*level);
    VaciaCache();  // no level goes while another can still be found
    niveles.clear();
}

// A second call finds nothing left to do, which the destructor relies on.
void TVisorVarnoGPSFormat_Cache::Deletea() {
    DropLevels();
    SetPalette(nullptr, 0);
    // Ends this viewer's share; a reader thread may still hold the source.
    fuente = nullptr;
    filtro = cellFilter = nullptr;
}

bool TVisorVarnoGPSFormat_Cache::RecellImage(int tileWidth, int tileHeight) {
    // The source is asked last, after the viewer's own checks; on a refusal the old levels remain
    // in use.
    if (niveles.empty() || std::min(tileWidth, tileHeight) <= borde ||
        !fuente->RecellImage(tileWidth, tileHeight))
        return false;
    DropLevels();
    SetTileSize(tileWidth, tileHeight);
    BuildLevels();
    return true;
}

// Cells whose source mixes colours are read anew: the transparent one must be found in them.
void TVisorVarnoGPSFormat_Cache::SetTransparentColor(const TDibIG::TParansTransparentColor& params) {
    // Read before the call that changes it. Going from one colour to another keeps the cells and
    // just filters them again; the levels are rebuilt when a colour comes or goes, unless the
    // cells come from a server or use the disk cache.
    const bool had = HasTransparentColour();
    TVisorVarnoGPSFormat_BASE::SetTransparentColor(params);
    const bool fromServer = max_threads > 0 || usa_cache_disco;
    if (HasTransparentColour() == had || niveles.empty() || fromServer) return;
    DropLevels();
    BuildLevels();
}

void TVisorVarnoGPSFormat_Cache::VaciaCache() {
    for (const auto& level : niveles) CacheCeldas->VaciaCapa(*level);
}

void TVisorVarnoGPSFormat_Cache::Purge_Error_Cells() { CacheCeldas->Purge_Error_Cells(); }

// ---- Painting

TLevelRaster_BASE* TVisorVarnoGPSFormat_Cache::Level(int number) const {
    // Numbers out of range give the nearest level, so null means that there are no levels.
    return niveles.empty() ? nullptr : niveles[size_t(std::clamp(number, 0, GetNumLevels() - 1))].get();
}

int TVisorVarnoGPSFormat_Cache::ChooseLevel(const TRectIG& source, const TRectIG& dest,
                                            TParamsSubTDib& params) const {
    const float ratio = CalculaPropZoomMatrix(float(source.Ancho()) / float(dest.Ancho()), dest, params);
    const bool forced = params.nivel_forzado && *params.nivel_forzado >= 0;
    // Even a forced level gives way to a coarser one when it would take too many cells.
    const TLevelRaster_BASE* level =
        Level(forced ? *params.nivel_forzado : LevelForRatio(ratio, sesgo_zoom + params.sesgo_nivel));
    while (level->madre && level->TooManyCells(ZoneAt(*level, source), params)) level = level->madre;
    // Reports the level without forcing it: level 3 is written as -4, which a later request
    // doesn't take as forced, and ~ turns it back into 3.
    if (params.nivel_forzado && !forced) *params.nivel_forzado = ~level->num_level;
    return level->num_level;
}

bool TVisorVarnoGPSFormat_Cache::Lee_Zona_Ex(const TRectIG& source, const TRectIG& dest,
                                             TParamsSubTDib& params) {
    if (lectura_entera) return fuente && fuente->Lee_Zona_Ex(source, dest, params);
    if (niveles.empty() || std::min({dest.Ancho(), dest.Alto(), source.Ancho(), source.Alto()}) <= 0)
        return false;
    params.pintado = PAINTED_Nothing;
    const int level = ChooseLevel(source, dest, params);
    if (!params.idc) {
        // The bitmap is never larger than the source zone: 100 source pixels for 400 wanted give
        // 100.
        const TRectIG bitmap(0, 0, std::min(dest.Ancho(), source.Ancho()),
                             std::min(dest.Alto(), source.Alto()));
        return Lee_Zona_Ex_2(level, source, bitmap, params);
    }
    if (params.usar_matriz && params.matriz) {
        // Done before the chosen level, so that finer cells are painted over the coarse ones.
        if (params.modo_3d) PaintCoarseUnderlay(level, source, dest, params);
        return Lee_Zona_Ex_2(level, source, dest, params);
    }

    const TMatriz3 stretch = RectToRect(source, dest, height > 0);
    // `stretch` ends with this call, so the caller's pointer is put back before returning.
    const TMatriz3* given = std::exchange(params.matriz, &stretch);
    params.idc->PushClipRect(dest);
    const bool painted = Lee_Zona_Ex_2(level, source, dest, params);
    params.idc->PopClipRect();
    params.matriz = given;
    return painted;
}

// Only the nearest cells of a level are painted in 3D: coarser levels reach farther.
void TVisorVarnoGPSFormat_Cache::PaintCoarseUnderlay(int level, const TRectIG& source, const TRectIG& dest,
                                                     TParamsSubTDib& params) {
    if (params.idc->InOpenGL()) IDCOpenGL::CancelClipRectXY();
    auto* server = static_cast<TAltServer*>(params.AltServer);
    // With level 1, steps of 2, 3 passes and 6 as the coarsest, levels 6, 5 and 3 are painted in
    // turn, and the caller adds level 1. The first pass asks for 7, which Level brings back to 6.
    const int step = std::max<int>(Config->_3D.MultiResolution3DProp, 1), last = GetNumLevels() - 1;
    for (int pass = std::min<int>(Config->_3D.MultiResolution3DLevels, kMaxLevels); pass > 0; pass--) {
        if (level + step * (pass - 1) >= last) continue;  // the next pass shows the coarsest one
        if (server) server->SetMultiResLevelTimer(pass);
        Lee_Zona_Ex_2(level + step * pass, source, dest, params);
    }
    if (server) server->SetMultiResLevelTimer(0);
}

bool TVisorVarnoGPSFormat_Cache::Lee_Zona_Ex_2(int number, const TRectIG& source, const TRectIG& dest,
                                               TParamsSubTDib& params) {
    TLevelRaster_BASE& level = *Level(number);
    return level.Lee_Zona_Ex(ZoneAt(level, source), dest, params);
}

// ---- Single pixels

TColorIG TVisorVarnoGPSFormat_Cache::GetPixel(int x, int y, int zoom) {
    // A zoom of 5 means level 2. The shift uses the level found, not the one asked for, so a zoom
    // past the coarsest still hits the right spot.
    TLevelRaster_BASE* level = Level(Log2(zoom));
    if (!level) return fuente ? fuente->GetPixel(x, y, zoom) : TColorIG();
    return level->GetPixel(x >> level->num_level, y >> level->num_level);
}

TColorIG TVisorVarnoGPSFormat_Cache::GetPixelL(int x, int y, TParamsSubTDib& params) {
    return GetPixel(x, y, 1 << std::clamp(params.nivel, 0, kMaxLevels - 1));
}

int TVisorVarnoGPSFormat_Cache::GetPixelIndex(int x, int y, int zoom, int* tries, TBlockerCeldaCelda* memo,
                                              TMonitorProc* monitor) {
    using Missing = TLevelRaster_BASE::Missing;
    constexpr int kMaxTries = 3;
    if (niveles.empty()) return fuente ? fuente->GetPixelIndex(x, y, zoom, tries, memo, monitor) : kNoSample;
    int ownCount;
    int& count = tries ? *tries : ownCount;
    count = 0;
    // Goes from fine to coarse, halving point and zoom together. At zoom 4, levels 0 and 1 answer
    // just from cells already in the cache, and level 2 is the first that may ask for a missing
    // one.
    for (const auto& level : niveles) {
        const bool fits = zoom < 2 || !level->madre;
        // With `tries` the caller doesn't wait: missing cells are requested, and the count tells
        // how many fitting levels had no sample.
        const Missing missing = !fits ? Missing::Ignore : tries ? Missing::Request : Missing::Wait;
        if (const int sample = level->GetPixelIndex(x, y, missing, memo, monitor); sample != kNoSample)
            return sample;
        // The fourth fitting level without a sample ends the search.
        if (fits && ++count > kMaxTries) break;
        x >>= 1, y >>= 1, zoom >>= 1;
    }
    return kNoSample;
}

// `min` and `max` are widened, not set, so the caller must give them starting values. They cover
// whole cells, also the parts outside `rect`.
bool TVisorVarnoGPSFormat_Cache::GetExtremIndexes(const TRectIG& rect, int& min, int& max) {
    constexpr int kFewCells = 4, kMostCells = 10;
    if (niveles.empty()) return false;
    TLevelRaster_BASE* level = Level(0);
    TRectIG cells = level->CellRange(ZoneAt(*level, rect));
    if (cells.Ancho() < 0 || cells.Alto() < 0) return false;
    const auto count = [&] { return (cells.Ancho() + 1.0) * (cells.Alto() + 1.0); };
    // One level up, two cells become one each way: 8 by 4 cells from the corner become 4 by 2,
    // then 2 by 1, and the loop ends.
    for (; count() > kFewCells && level->madre; level = level->madre)
        cells = {cells.left >> 1, cells.top >> 1, cells.right >> 1, cells.bottom >> 1};
    if (count() > kMostCells) return false;

    bool found = false;
    for (int y = cells.top; y <= cells.bottom; y++) {
        for (int x = cells.left; x <= cells.right; x++) {
            TParamsSubTDib params;
            TBlockerCelda blocker;
            TCeldaRaster_BASE* cell = CacheCeldas->Busca_o_Crea(*level, y, x, params, blocker);
            int low, high;
            if (!cell || !cell->GetMaxMin(low, high)) continue;
            min = std::min(min, low), max = std::max(max, high);
            found = true;
        }
    }
    return found;
}

// ---- Its cells

TSizeIG TVisorVarnoGPSFormat_Cache::GetTileSize(bool ofFiles) const {
    const TSizeIG size = fuente ? fuente->GetTileSize(ofFiles) : TSizeIG{};
    return size.cx > 0 || ofFiles ? size : TSizeIG{tile_ancho, tile_alto};
}

TSizeIG TVisorVarnoGPSFormat_Cache::GetNumTiles(bool ofFiles) const {
    const TSizeIG count = fuente ? fuente->GetNumTiles(ofFiles) : TSizeIG{};
    return count.cx > 0 || ofFiles || niveles.empty() ? count
                                                      : TSizeIG{Level(0)->ncells_x, Level(0)->ncells_y};
}

bool TVisorVarnoGPSFormat_Cache::BordesRecortados() const {
    return bordes_cortados || nombre.es_extension("ECW");
}

void TVisorVarnoGPSFormat_Cache::Rect_Proy_a_Cells_i(const TRectIGd& pixels, TRectIG& cells) const {
    // Right and bottom of -1 make an empty range, which loops with both ends included skip.
    cells = niveles.empty() ? TRectIG(0, 0, -1, -1) : Level(0)->CellRange(pixels);
}

void TVisorVarnoGPSFormat_Cache::GetMatrix_Bmp_Cell01(int x, int y, TMatriz3& matrix) const {
    matrix = {};
    // From image pixels to 0..1 within the cell: with blocks of 64, pixel 160 in column 2 gives
    // 2.5 - 2 = 0.5.
    matrix.Set_Fila(0, {1.0 / block_ancho, 0, -double(x)});
    matrix.Set_Fila(1, {0, 1.0 / block_alto, -double(y)});
}

// ---- What its source answers

bool TVisorVarnoGPSFormat_Cache::Abierto() const { return fuente && fuente->Abierto(); }
bool TVisorVarnoGPSFormat_Cache::EsTransparente() const { return fuente && fuente->EsTransparente(); }
int TVisorVarnoGPSFormat_Cache::ModoChartRemoto() {
    return usa_threads && fuente ? fuente->ModoChartRemoto() : 0;
}

bool TVisorVarnoGPSFormat_Cache::RecomendableLeerloTodo() const {
    return !fuente || fuente->RecomendableLeerloTodo();
}

bool TVisorVarnoGPSFormat_Cache::Lee_Extra_Texto(DString& text, DString& error) {
    return fuente && fuente->Lee_Extra_Texto(text, error);
}

bool TVisorVarnoGPSFormat_Cache::TieneCopyright(int& n, DString& text, TCopyrightData** data, int& count) {
    count = 0;
    return fuente && fuente->TieneCopyright(n, text, data, count);
}

bool TVisorVarnoGPSFormat_Cache::BuscarEnMadreTambien(int level, int ancestor) {
    return fuente && fuente->BuscarEnMadreTambien(level, ancestor);
}

bool TVisorVarnoGPSFormat_Cache::Coords_a_Geocode(const TPuntoCoord& point, double radius, TGeoCode& address,
                                                  int mode) {
    return fuente && fuente->Coords_a_Geocode(point, radius, address, mode);
}

int TVisorVarnoGPSFormat_Cache::Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results,
                                                 int flags) {
    return fuente ? fuente->Geocode_a_Coords(address, results, flags) : 0;
}

bool TVisorVarnoGPSFormat_Cache::EstadoProcesos(double& progress, DString& text) {
    if (!usa_threads) return false;
    // A fixed value, not a measured one.
    progress = 0.5;
    text = nombre.nom_fitx_ext();
    return true;
}

TVisorGrandesBitmaps* TVisorVarnoGPSFormat_Cache::TieneTilesPublic() {
    return fuente ? fuente->TieneTilesPublic() : nullptr;
}

int TVisorVarnoGPSFormat_Cache::GetPixel_Level(const TPointIG& pixel) {
    return fuente ? fuente->GetPixel_Level(pixel) : 0;
}

void TVisorVarnoGPSFormat_Cache::GetHint_Pixel(const TPointIG& pixel, DString& text) {
    if (fuente) fuente->GetHint_Pixel(pixel, text);
}

void TVisorVarnoGPSFormat_Cache::GetCompresionStr(DString& text) const {
    if (fuente) fuente->GetCompresionStr(text);
}

void TVisorVarnoGPSFormat_Cache::GetVersionStr(DString& text) const {
    if (fuente) fuente->GetVersionStr(text);
}

long long TVisorVarnoGPSFormat_Cache::MemoriaUsada() const {
    // Cells aren't included; Memoria_Usada_Cache asks the shared cache about those.
    return static_cast<long long>(sizeof *this) + (fuente ? fuente->MemoriaUsada() : 0);
}

// ---- The cache of the whole program

void TVisorVarnoGPSFormat_Cache::SetCallbackNewCell(void (*callback)(void*), void* data) {
    // Here and below the caches are shared, so a call concerns the cells of all viewers.
    _CacheCeldas_GENERAL.SetCallbackNewCell(callback, data);
}

bool TVisorVarnoGPSFormat_Cache::isBusy() { return _CacheCeldas_GENERAL.isBusy(); }
bool TVisorVarnoGPSFormat_Cache::isDownloadsOk() { return _CacheCeldas_GENERAL.isDownloadsOk(); }
long long TVisorVarnoGPSFormat_Cache::Memoria_Usada_Cache() { return _CacheCeldas_GENERAL.Memoria_Usada(); }
int TVisorVarnoGPSFormat_Cache::Tiempo_Carga_Celda() { return _CacheCeldas_GENERAL.tiempo_lectura; }
int TVisorVarnoGPSFormat_Cache::Total_Celdas_Descargadas() { return _CacheCeldas_GENERAL.celdas_leidas; }
void TVisorVarnoGPSFormat_Cache::Get_Debug_Status(DString& text) {
    _CacheCeldas_GENERAL.Get_Debug_Status(text);
}
DString TVisorVarnoGPSFormat_Cache::GetStatusString() { return _CacheCeldas_GENERAL.GetStatusString(); }
void TVisorVarnoGPSFormat_Cache::ClearCache() { _CacheCeldas_GENERAL.Vacia(true); }
void TVisorVarnoGPSFormat_Cache::Vacia_Debug() { _CacheCeldas_GENERAL.Vacia(false); }
void TVisorVarnoGPSFormat_Cache::Vacia_Disk_Cache() { DiskCacheRaster.Vacia_Disk_Cache(); }
void TVisorVarnoGPSFormat_Cache::Cierra_OpenGL() { _CacheCeldas_GENERAL.Cierra_OpenGL(); }
void TVisorVarnoGPSFormat_Cache::Cierra_Cache() { _CacheCeldas_GENERAL.Cierra(); }

void TVisorVarnoGPSFormat_Cache::DeleteGlobals() {
    // The callback goes first, so that closing the cache can't call into what is being taken down.
    SetCallbackNewCell(nullptr, nullptr);
    Cierra_Cache();
    Vacia_Debug();
}
