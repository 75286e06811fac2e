/*
 * Keeps what is made from a cell's image (two slots for filtered images, the textures and the
 * terrain) and counts the memory it takes. Filtered images are made when first asked for, and
 * remade later if a neighbour was missing. After a change of the derived data Calc_Memory_Used
 * works out its new total, and the difference alone goes through AddMemory to MemoryChanged.
 */
#include "maps/raster/TCeldaRaster_BASE.h"

#include "geo/math/Matrices.h"
#include "maps/raster/CellTerrain.h"
#include "maps/raster/TCacheCeldas_BASE.h"
#include "maps/raster/TLevelRaster_BASE.h"
#include "maps/raster/TVisorVarnoGPSFormat_BASE.h"

namespace {
long long TextureBytes(const TDibIG& dib) { return dib.texture.name ? dib.texture.bytes : 0; }
}  // namespace

long long PixelBytes(const TDibIG& dib) {
    if (!dib.GetBits()) return 0;
    // Four bytes for each possible colour: 8 bits give 4 << 8, or 1024 bytes.
    const long long palette = dib.mem->palette ? 4 << dib.mem->bits : 0;
    return dib.mem->Size() + palette + (dib.transparency ? 1LL * dib.AlphaLineBytes() * dib.mem->Rows() : 0);
}

TCeldaRaster_BASE::TCeldaRaster_BASE(TVisorVarnoGPSFormat_BASE* viewer, TLevelRaster_BASE* level, int column,
                                     int row)
    : visor(viewer), level(level), cx(column), cy(row) {
    dib.listener = this;
}

TCeldaRaster_BASE::~TCeldaRaster_BASE() = default;

void TCeldaRaster_BASE::GetPorcentajeDescarga(float& fraction, DString& text) const {
    fraction = 1;
    text = "";
}

TDibIG* TCeldaRaster_BASE::GetDibFiltered(TMonitorProc* monitor, int type) {
    if (!leida) return nullptr;
    if (type == kUnfiltered || !visor->cellFilter) return &dib;
    FilteredImage& slot = filtered_[type == kFiltered ? 0 : 1];
    // A stale image is tried again at each request, while NotAvailable lasts until ResetFiltro, so
    // a filter that refused isn't run for every painting.
    if (slot.state == FilteredImage::Missing || slot.state == FilteredImage::Stale)
        ApplyFilter(slot, monitor, type);
    if (slot.dib) return slot.dib.get();
    return visor->cellFilter->PuedePintarNoFiltrados() ? &dib : nullptr;
}

void TCeldaRaster_BASE::ApplyFilter(FilteredImage& slot, TMonitorProc* monitor, int type) {
    TFiltroDib& filter = *visor->cellFilter;
    TDibIG* neighbours[8] = {};  // only the four at its sides are given
    TBlockerCelda blockers[4];
    const bool withNeighbours = filter.Requiere_Vecinos(type);
    const bool complete =
        !withNeighbours || visor->CacheCeldas->Obten_Vecinos_Celda(*this, neighbours, blockers);
    // A stale image is already the best that can be made while a neighbour is missing. Without
    // this return it would be filtered again, with the same gap, at each request.
    if (!complete && slot.state == FilteredImage::Stale) return;

    TMatriz3 sourceToImage;
    const bool withMatrix = filter.Requiere_Matrix(type) && ImageToSource().Inversa(sourceToImage);
    slot.dib = std::make_unique<TDibIG>();
    if (filter.Aplica_Filtro(dib, *slot.dib, withNeighbours ? neighbours : nullptr, level->escala, monitor,
                             type, withMatrix ? &sourceToImage : nullptr)) {
        // From here on, changes of the filtered image reach DibIGModified too, and so the memory
        // count.
        slot.dib->listener = this;
        slot.state = complete ? FilteredImage::Computed : FilteredImage::Stale;
    } else {
        slot = {FilteredImage::NotAvailable, nullptr};
    }
    Calc_Memory_Used();
}

void TCeldaRaster_BASE::ResetFiltro() {
    for (FilteredImage& slot : filtered_) slot = {};
    terrain_ = nullptr;
    Calc_Memory_Used();
}

CellTerrain& TCeldaRaster_BASE::Terrain() {
    if (!terrain_) terrain_ = std::make_unique<CellTerrain>();
    return *terrain_;
}

void TCeldaRaster_BASE::Cierra_OpenGL() {
    // Until `leida` is set the image isn't ready, so it is left alone.
    if (leida) dib.Deletea_Textura();
    for (FilteredImage& slot : filtered_)
        if (slot.dib) slot.dib->Deletea_Textura();
    terrain_ = nullptr;
    Calc_Memory_Used();
}

TMatriz3 TCeldaRaster_BASE::ImageToSource() const {
    return level->CalculaSubmatrizCelda(cx, cy, leida ? pixelSize : vector2D(1, 1));
}

TPointIG TCeldaRaster_BASE::ImagePixel(int levelX, int levelY) const {
    // In blocks 256 wide, with image pixels 2 level pixels wide, level column 600 in cell column 2
    // gives (600 - 512) / 2 = 44.
    return {int((levelX - cx * visor->block_ancho) / pixelSize.x),
            int((levelY - cy * visor->block_alto) / pixelSize.y)};
}

bool TCeldaRaster_BASE::GetMaxMin(int& min, int& max) {
    if (!leida || dib.Bits_Per_Pixel() != 16) return false;
    if (alt_max < 0) {
        int low = INT16_MAX, high = 0;
        for (int y = 0; y < dib.mem->Rows(); y++)
            for (int sample :
                 std::span(reinterpret_cast<const int16_t*>(dib.mem->Row(y)), size_t(dib.Width())))
                if (sample > 0) low = std::min(low, sample), high = std::max(high, sample);
        // `alt_max` goes last because it tells that the scan is done: whoever sees it set also
        // finds `alt_min`. Without positive samples it becomes 0, so the answer is false and the
        // cell isn't scanned again.
        alt_min = low;
        alt_max = high;
    }
    max = alt_max;
    min = alt_min;
    return max > 0;
}

void TCeldaRaster_BASE::Calc_Memory_Used() {
    long long bytes = (leida ? TextureBytes(dib) : 0) + (terrain_ ? terrain_->Bytes() : 0);
    for (const FilteredImage& slot : filtered_)
        if (slot.dib) bytes += PixelBytes(*slot.dib) + TextureBytes(*slot.dib);
    // If the derived data took 300 bytes and now take 500, 200 are added. The pixels of `dib`
    // itself aren't in this sum.
    AddMemory(bytes - std::exchange(derivedBytes_, bytes));
}

void TCeldaRaster_BASE::AddMemory(long long bytes) {
    memoria += bytes;
    MemoryChanged(bytes);
}
