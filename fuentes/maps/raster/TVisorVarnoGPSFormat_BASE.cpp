/*
 * Holds the settings shared by viewers whose image is cut into cells, and derives what depends on
 * them. Block sides follow from tile size and border, and their logarithms from the block sides. A
 * change of filter makes the cached cells be filtered again; the filter for transparency is built
 * and owned here and is set through the same path. Static helpers turn the scale of a view into
 * the number of a zoom level.
 */
#include "maps/raster/TVisorVarnoGPSFormat_BASE.h"

#include "drawing/IDC.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "maps/raster/CellPixels.h"
#include "maps/raster/RequestModes.h"
#include "maps/raster/TCacheCeldas_BASE.h"
#include "maps/raster/TFiltroDibColorTransp.h"
#include "settings/TConfig.h"

namespace {

constexpr float kDefaultQuality3D = 2;
constexpr int kMaxPaletteColours = 256;

std::unique_ptr<TDibIG> LoadErrorImage() {
    constexpr int kSide = 64, kGrey = 0xDB;
    TStringNomFitx file = "dib_error.png";
    file.Set_Path_ExeD("symbols/internal");
    TDibIGformat read;
    DString error;
    auto image = std::make_unique<TDibIG>();
    // When the file can't be read or converted a plain grey square takes its place, so there is
    // still an image to show.
    if (!read.Lee(file, error) || !ConvertPixels(read, {}, *image)) {
        PixelFormat().Create(*image, kSide, -kSide);
        image->SetAllBytes8(kGrey);
    }
    return image;
}

// Source pixels to a pixel of the screen at that point; 0 when it can't be told.
double LocalRatio(const TMatriz3& toScreen, const TPointIG& at) {
    constexpr double kStep = 10;
    TMatriz3 toSource;
    toSource.projective = 1;
    if (!toScreen.Inversa(toSource)) return 0;
    // Ten screen pixels that span 40 source pixels give 4.
    return distancia(toSource * at.vec2D(), toSource * (at.vec2D() + vector2D(kStep, 0))) / kStep;
}

}  // namespace

TVisorVarnoGPSFormat_BASE::TVisorVarnoGPSFormat_BASE() { Calcula_Exp2BlockLen(); }
TVisorVarnoGPSFormat_BASE::~TVisorVarnoGPSFormat_BASE() = default;

const TDibIG& TVisorVarnoGPSFormat_BASE::ErrorImage() {
    // Never freed, so it stays valid for anything that still paints while the program ends.
    static const TDibIG& _dib_error = *LoadErrorImage().release();
    return _dib_error;
}

TSizeIG TVisorVarnoGPSFormat_BASE::GetTileSize(bool ofFiles) const {
    return ofFiles ? TSizeIG{} : TSizeIG{tile_ancho, tile_alto};
}

void TVisorVarnoGPSFormat_BASE::SetTileSize(int tileWidth, int tileHeight) {
    tile_ancho = tileWidth, tile_alto = tileHeight;
    // `borde` must be set before: tiles of 65 with a border of 1 give blocks of 64 and logarithms
    // of 6.
    block_ancho = tileWidth - borde, block_alto = tileHeight - borde;
    Calcula_Exp2BlockLen();
}

void TVisorVarnoGPSFormat_BASE::Calcula_Exp2BlockLen() {
    const auto isPower = [](int side) { return side > 1 && std::has_single_bit(unsigned(side)); };
    const bool both = isPower(block_ancho) && isPower(block_alto);
    exp_ancho = both ? std::countr_zero(unsigned(block_ancho)) : 0;
    exp_alto = both ? std::countr_zero(unsigned(block_alto)) : 0;
}

void TVisorVarnoGPSFormat_BASE::SetPalette(const uint32_t* colours, int count) {
    num_colores = colours ? std::clamp(count, 0, kMaxPaletteColours) : 0;
    // Room for 256 entries, the unused ones zero. The copy is complete before the old palette
    // goes, so `colours` may point into it.
    auto copy = num_colores ? std::make_unique<uint32_t[]>(kMaxPaletteColours) : nullptr;
    std::copy_n(colours, num_colores, copy.get());
    paleta = std::move(copy);
}

TFiltroDib* TVisorVarnoGPSFormat_BASE::Aplica_Filtro(TFiltroDib* filter) {
    // Setting the same filter again refilters nothing; after a change of its values ResetFiltro is
    // needed.
    if (filter != cellFilter) ResetFiltro();
    filtro = lectura_entera ? filter : nullptr;  // without cells the image filters what it gets
    return cellFilter = filter;
}

void TVisorVarnoGPSFormat_BASE::ResetFiltro() {
    if (CacheCeldas && !lectura_entera) CacheCeldas->ResetFiltro(*this);
}

void TVisorVarnoGPSFormat_BASE::SetTransparentColor(const TDibIG::TParansTransparentColor& params) {
    const int colour = int(params.color.color);
    if (colour == -1 && !params.polygon) {
        // A filter that was set from elsewhere stays in place.
        if (filtro_transp && cellFilter == filtro_transp.get()) Aplica_Filtro(nullptr);
        filtro_transp = nullptr;
        return;
    }
    auto filter = std::make_unique<TFiltroDibColorTransp>();
    filter->color = colour;
    filter->tolerancia = params.tolerance;
    filter->alpha_fuera = params.outside_alpha;
    if (params.polygon)
        for (const vector2D& p : *params.polygon)
            filter->poligono.emplace_back(p.x, height > 0 ? height - p.y : p.y);
    // The new filter is in use before the old one is freed, so cellFilter isn't left pointing to a
    // dead one.
    Aplica_Filtro(filter.get());
    filtro_transp = std::move(filter);
}

bool TVisorVarnoGPSFormat_BASE::HasTransparentColour() const {
    return filtro_transp && filtro_transp->color != -1;
}

float TVisorVarnoGPSFormat_BASE::CalculaPropZoomMatrix(float ratio, const TRectIG& dest,
                                                       const TParamsSubTDib& params) {
    if (params.modo_3d == VIEW_Scene) {
        const float quality = Config->_3D.RasterQuality3D;
        return (quality < 0 ? kDefaultQuality3D : quality) * params.factor_zoom;
    }
    if (!params.matriz_pantalla || !params.idc) return ratio;
    const float local = float(LocalRatio(*params.matriz_pantalla, dest.Centro()));
    if (!(local > 0)) return ratio;
    // Other 3D views go up to twice the local scale but not past the plain ratio: 8 with a local 3
    // gives 6.
    return params.modo_3d == VIEW_Flat ? local : std::min(ratio, 2 * local);
}

int TVisorVarnoGPSFormat_BASE::LevelForRatio(float ratio, float bias) {
    constexpr double kTolerance = 0.01;
    // Rounds up, with a little slack: without bias, 2 gives level 1 and 2.1 gives level 2. A
    // positive bias favours finer levels.
    return ratio > 0 ? std::max(TruncInt(std::log2(ratio) - bias - kTolerance + 1), 0) : 0;
}
