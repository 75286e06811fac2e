#include "maps/raster/ZonePainter.h"

#include <deque>
#include <map>

#include "base/TMonitorProc.h"
#include "base/threads/Parallel.h"
#include "drawing/IDC.h"
#include "drawing/MapNames.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/software/BlitsTogether.h"
#include "drawing/software/TRasterizerZKV.h"
#include "drawing/symbols/TCacheBMP.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/raster/CellPixels.h"
#include "maps/raster/CellTerrain.h"
#include "maps/raster/RequestModes.h"
#include "maps/raster/TCacheCeldas_BASE.h"
#include "maps/raster/TLevelRaster_BASE.h"
#include "maps/raster/TVisorVarnoGPSFormat_BASE.h"
#include "settings/NightColours.h"
#include "settings/TConfig.h"

namespace {

// What a place adds to the progress when the cache gives neither a cell nor a text for it.
constexpr float kFractionUnasked = 0.02f;
constexpr double kLeastProportion = 0.05;
constexpr int kOpaque = 255;
constexpr int kSmoothedFrom = 2;  // pixels of the screen to one of the image
constexpr int kDefaultCells3D = 8, kSmallTile = 256, kLeastSideForMark = 50;

// What is shown in the place of one cell: its own image, a part of a coarser one, or the error image.
struct Picture {
    TPointIG place;                     // column and row
    TCeldaRaster_BASE* cell = nullptr;  // whose image it is; for the error image, the one that is missing
    const TDibIG* image = nullptr;
    TMatriz3 toSource;  // from the image's pixels to those of level 0
    TRectIG part;       // of the image
    // True only if the cell of this very level gave the image; these are the pictures that `Paint`
    // may hold back and `JoinPixels` may join.
    bool own = false;
    bool marked = false;  // something went wrong here
    TBlockerCelda blocker, coarserBlocker;
    std::unique_ptr<TDibIG> joined;  // the image with the nearest pixels of the cells around it
};

bool IsBlank(const DString& text) { return text.View().find_first_not_of(' ') == std::string_view::npos; }

TRectIG WholeOf(const TDibIG& image) { return {0, 0, image.Width(), std::abs(image.Height())}; }

// Samples the middle pixel of each square instead of reading the whole part. A part of 256 x 256
// gives 16 x 16 squares, and the first sample lies 256 * 1 / 32 = 8 pixels in. A part 4096 wide
// stops at 128 columns, so its squares are 32 pixels wide. An image without alphas keeps the
// default result.
MapNames::Opaqueness OpaquenessOf(const TDibIG& image, const TRectIG& part) {
    constexpr int kSquare = 16, kMostSquares = 128;
    MapNames::Opaqueness result;
    if (!image.GetBits() || !image.Tiene_Alphas()) return result;
    result.columns = std::clamp(part.Ancho() / kSquare, 1, kMostSquares);
    result.rows = std::clamp(part.Alto() / kSquare, 1, kMostSquares);
    result.squares.clear();
    for (int row = 0; row < result.rows; row++)
        for (int column = 0; column < result.columns; column++) {
            uint32_t middle;
            ReadColours(image, part.left + part.Ancho() * (2 * column + 1) / (2 * result.columns),
                        part.top + part.Alto() * (2 * row + 1) / (2 * result.rows), {&middle, 1});
            result.squares.push_back(middle >> 24 == kOpaque);
        }
    return result;
}

// Serves a single request. `zone_` is in pixels of the level and `toSource` gives pixels of level
// 0, so `level_.escala` has to be applied wherever the two meet.
class ZonePainter {
public:
    ZonePainter(TLevelRaster_BASE& level, const TRectIGd& zone, const TRectIG& dest, TParamsSubTDib& params)
        : level_(level), viewer_(*level.visor), zone_(zone), dest_(dest), params_(params) {}

    bool Paint() {
        const std::vector<TPointIG> places = params_.idc && params_.modo_3d ? FarToNear() : RowByRow();
        TMonitorProc::Start(params_.monitor, int(places.size()));
        // A stand-in spills over its place by a coarse pixel, so on the screen it goes first.
        const bool sharpLast = params_.idc && !params_.modo_3d && (params_.multithread || enlarged_);
        // A deque grows at its end without moving the pictures already in it, so references to
        // them stay valid.
        std::deque<Picture> sharp;
        for (const TPointIG& place : places) {
            Picture& picture = sharp.emplace_back();
            picture.place = place;
            if (!Trata_Celda(picture)) return false;
            if (sharpLast && picture.own) continue;
            if (!Pinta_Celda(picture)) return false;
            sharp.pop_back();
        }
        PaintTogether(sharp);
        return Finish(places.size());
    }

private:
    // Measures on the screen how far apart two neighbouring pixels of the level land. With
    // `escala` 4 and a matrix that halves, the distance is 4 * 0.5 = 2, which just counts as
    // enlarged.
    bool IsEnlarged() const {
        if (!params_.idc || params_.modo_3d || !params_.matriz || params_.idc->InOpenGL()) return false;
        const vector2D centre(zone_.left + zone_.Ancho() / 2, zone_.bottom + zone_.Alto() / 2);
        return distancia(*params_.matriz * (centre * level_.escala),
                         *params_.matriz * ((centre + vector2D(1, 0)) * level_.escala)) >= kSmoothedFrom;
    }

    std::vector<TPointIG> RowByRow() const {
        TRectIGd zone = zone_;
        if (enlarged_) zone.Inflate(1, 1);  // the last pixel in sight fades into the next one
        const TRectIG range = level_.CellRange(zone);
        std::vector<TPointIG> places;
        for (int y = range.top; y <= range.bottom; y++)
            for (int x = range.left; x <= range.right; x++) places.emplace_back(x, y);
        return places;
    }

    // The cells come back in the order in which they are to be painted, which is the reverse of
    // the list that the level decides on: its first cell is painted last, over the others.
    std::vector<TPointIG> FarToNear() const {
        // The limit doubles for tiles of up to 256 pixels: with the setting at 0 they get 8 * 2 =
        // 16.
        int limit = Config->_3D.MaxTilesDrawing3D;
        if (limit <= 0) limit = kDefaultCells3D;
        if (viewer_.tile_ancho <= kSmallTile) limit *= 2;

        // Turned from pixels of level 0 into columns and rows of cells: with blocks of 256 and
        // `escala` 4, x = 2048 becomes 2.0.
        vector2D points[5];
        for (int i = 0; i < 5; i++)
            points[i] = {params_.puntos_3d[i].x / (viewer_.block_ancho * level_.escala),
                         params_.puntos_3d[i].y / (viewer_.block_alto * level_.escala)};
        // The cross product of the diagonals 1-3 and 2-4 tells which way round the four corners
        // run.
        const int sign = Producto_Vectorial(points[3] - points[1], points[4] - points[2]) >= 0 ? 1 : -1;
        const TRectIG range = level_.CellRange(zone_);
        std::vector<TCapaDeCeldas_BASE::TCeldaPorPintar> cells;
        level_.DecideCeldasPintar3D(range.top, range.bottom, range.left, range.right, cells, points, sign,
                                    limit);

        std::vector<TPointIG> places;
        for (auto cell = cells.rbegin(); cell != cells.rend(); ++cell) places.emplace_back(cell->x, cell->y);
        return places;
    }

    // Finds what to show. False ends the request.
    bool Trata_Celda(Picture& picture) {
        // The status text is emptied so that whatever stands there after the lookup belongs to
        // this cell. The former text is put back below if the cell has none.
        const DString formerText = std::exchange(params_.texto_estado, {});
        picture.cell = viewer_.CacheCeldas->Busca_o_Crea(level_, picture.place.y, picture.place.x, params_,
                                                         picture.blocker);
        if (params_.monitor && !params_.monitor->Incre()) {
            params_.texto_error = PtrIdiomaDef->DudazUZI[81];  // "Cancelled by the user"
            return false;
        }
        DString text = params_.texto_estado;
        float fraction = picture.cell || text.strlen() ? 1 : kFractionUnasked;
        // Asked before `leida`, so that a read which ends between the two is found as read. The
        // other way round, the cell could seem both unread and no longer awaited, and would be
        // missing from `pending`.
        const bool coming = picture.cell && picture.cell->EsperandoThread();
        if (picture.cell && picture.cell->leida) {
            picture.own = Show(picture, *picture.cell);
        } else {
            if (picture.cell) picture.cell->GetPorcentajeDescarga(fraction, text);
            // A cell still awaited never counts as complete, even if its download says 100 %.
            if (coming) params_.pending++, fraction = std::min(fraction, 0.97f);
            if (params_.usar_madre) ShowStandIn(picture);
        }
        fractions_ += fraction;
        picture.marked = !IsBlank(text) && text != "Overzoom";
        params_.texto_estado = text.strlen() ? text : formerText;

        // A bitmap that is asked for without stand-ins must be right.
        if (!picture.marked || params_.idc || params_.usar_madre) return true;
        params_.texto_error = text;
        return false;
    }

    // Changes the picture only if there is an image. After a failure `picture.cell` is still the
    // cell that was looked up, which `ShowStandIn` relies on when it falls back to the error
    // image.
    bool Show(Picture& picture, TCeldaRaster_BASE& cell) {
        picture.image = cell.GetDibFiltered(params_.monitor, params_.tipo_filtro);
        if (!picture.image) return false;
        picture.cell = &cell;
        picture.toSource = cell.ImageToSource();
        picture.part = WholeOf(*picture.image);
        return true;
    }

    // Cuts out of the coarser cell the part that covers this place. With factor 4, blocks of 256
    // and a `pixelSize` of 1, column 6 starts at 6 % 4 * 256 = 512, so the part runs from 512 / 4
    // = 128 to 768 / 4 = 192. The far edges are rounded up, so that no strip of the place stays
    // bare.
    void ShowStandIn(Picture& picture) {
        const TSizeIG size = level_.SizeInside(picture.place.x, picture.place.y);
        int factor = 0;
        TCeldaRaster_BASE* coarser = viewer_.CacheCeldas->Busca_Madre(
            level_, picture.place.y, picture.place.x, params_, factor, picture.coarserBlocker);
        if (coarser && Show(picture, *coarser)) {
            const double left = picture.place.x % factor * double(viewer_.block_ancho);
            const double top = picture.place.y % factor * double(viewer_.block_alto);
            const vector2D pixel = coarser->pixelSize * factor;
            picture.part.ClipWith({int(left / pixel.x), int(top / pixel.y),
                                   int(std::ceil((left + size.cx) / pixel.x)),
                                   int(std::ceil((top + size.cy) / pixel.y))});
        } else if (viewer_.muestra_error && (params_.idc || viewer_.bits_pixel != 16)) {  // no heights
            picture.image = &viewer_.ErrorImage();
            picture.part = WholeOf(*picture.image);
            // Stretches the whole error image over the cell, using its size inside the level,
            // which may be less than a full block at the edge.
            picture.toSource = level_.CalculaSubmatrizCelda(
                picture.place.x, picture.place.y,
                {double(size.cx) / picture.part.right, double(size.cy) / picture.part.bottom});
        }
    }

    void JoinPixels(std::deque<Picture>& pictures) const {
        std::map<std::pair<int, int>, const TDibIG*> images;
        for (const Picture& picture : pictures) images[{picture.place.x, picture.place.y}] = picture.image;
        const auto at = [&](int x, int y) {
            const auto found = images.find({x, y});
            return found == images.end() ? nullptr : found->second;
        };
        ParallelFor(pictures.size(), [&](size_t i) {
            Picture& picture = pictures[i];
            const auto [x, y] = picture.place;
            CellsAround around;
            // Goes through the 3 x 3 cells row by row: 4 is the cell itself, 5 the one to its
            // right.
            for (int i = 0; i < int(around.size()); i++) around[size_t(i)] = at(x - 1 + i % 3, y - 1 + i / 3);
            picture.joined = WithPixelsAround(around);
            if (!picture.joined) return;
            picture.image = picture.joined.get();
            // The joined image has one more pixel on each side, so the old pixel (0, 0) is now (1,
            // 1). The part moves by one, and the matrix takes that one off again before anything
            // else.
            picture.part.Desplaza(1, 1);
            picture.toSource = picture.toSource * TMatriz3Desp({-1, -1});
        });
    }

    // `pictures` belongs to the caller, so the joined images outlast `together`. The results of
    // `Pinta_Celda` can be ignored, since pictures are only held back for a context, and there it
    // returns true.
    void PaintTogether(std::deque<Picture>& pictures) {
        if (enlarged_) JoinPixels(pictures);
        const BlitsTogether together(params_.idc ? params_.idc->rasterizer : nullptr);
        for (const Picture& picture : pictures) Pinta_Celda(picture);
    }

    // False ends the request.
    bool Pinta_Celda(const Picture& picture) {
        // Having nothing to show is no failure; the place is just left as it is.
        if (!picture.image || picture.part.Ancho() <= 0 || picture.part.Alto() <= 0) return true;
        if (!params_.idc) return CopyToBitmap(picture);
        if (params_.modo_3d == VIEW_Scene) {
            if (picture.cell) DrawTerrain(picture);
        } else {
            // Read from right to left: image to level 0, then level 0 to the screen.
            const TMatriz3 toScreen = *params_.matriz * picture.toSource;
            DrawImage(*params_.idc, dest_, picture.part, *picture.image, toScreen, params_.alpha,
                      !picture.place.x || !picture.place.y);
            if (picture.marked && params_.mostrar_estado) DrawMark(toScreen, picture.part);
        }
        params_.pintado = PAINTED_Context;
        return true;
    }

    void DrawTerrain(const Picture& picture) {
        CellTerrain& terrain = picture.cell->Terrain();
        terrain.Pinta_Celda_OpenGL(*picture.cell, params_, picture.part, *picture.image, picture.toSource);
        picture.cell->Calc_Memory_Used();
        // Zero means that no refresh is due, so the least of the others is kept: 500, 0 and 200
        // give 200.
        const int due = int(terrain.dem_refresco);
        if (due && (!params_.dem_refresco_min || due < params_.dem_refresco_min))
            params_.dem_refresco_min = due;
    }

    void DrawMark(const TMatriz3& toScreen, const TRectIG& part) {
        const vector2D a = toScreen * vector2D(part.left, part.top),
                       b = toScreen * vector2D(part.right, part.bottom);
        const TDibIG* mark = CacheBMP ? CacheBMP->Carga_DIB_symbols_internal("error.png") : nullptr;
        // Compares diagonals, so the mark needs about 71 pixels from corner to corner, as in a
        // square with sides of 50.
        if (!mark || distancia(a, b) < kLeastSideForMark * std::sqrt(2.0)) return;
        TRectIG place = WholeOf(*mark);
        place.Set_Center(TPointIG((a + b) / 2));
        params_.idc->StretchDIBits_Transparent(place, WholeOf(*mark), *mark);
    }

    // Takes the format of the viewer, drops it for the default one if it can't be used, and lets a
    // cell filter with an output depth of its own have the last word. `first` may be an empty
    // image, when `Finish` wants a blank bitmap.
    bool CreateBitmap(const TDibIG& first) {
        format_ = {viewer_.bits_pixel, viewer_.GetPallete(), viewer_.num_colores};
        if ((format_.bits < 16 && !format_.palette) || format_.bits > 32) format_ = {};
        if (format_.bits == 16 && first.Bits_Per_Pixel() != 16) format_ = {};  // tiled sets only claim 16
        if (viewer_.cellFilter && params_.tipo_filtro >= 0)
            if (const int bits = viewer_.cellFilter->Bits_Per_Pixel_Salida(first); bits > 0)
                format_ = {bits, first.GetPallete(), first.GetNumColorsPallete()};

        // The sign of the height follows that of the viewer, so the bitmap keeps the same row
        // order.
        const int width = dest_.Ancho(), height = viewer_.height < 0 ? -dest_.Alto() : dest_.Alto();
        if (!params_.dib || !format_.Create(*params_.dib, width, height)) {
            // "An image of %d x %d pixels can't be made."
            params_.texto_error.Dsprintf(PtrIdiomaDef->Mapas[21903], width, std::abs(height));
            return false;
        }
        FillWhite(*params_.dib);
        params_.pintado = PAINTED_Bitmap;
        return dib_creado = true;
    }

    // The bitmap is made only when the first image arrives, because its format can depend on that
    // image.
    bool CopyToBitmap(const Picture& picture) {
        if (!dib_creado && !CreateBitmap(*picture.image)) return false;

        // The cell's place within the zone, in pixels of the level.
        const TSizeIG size = level_.SizeInside(picture.place.x, picture.place.y);
        // Multiplied as doubles: column 10,000,000 with blocks of 256 would already overflow an
        // int.
        const vector2D corner(double(picture.place.x) * viewer_.block_ancho,
                              double(picture.place.y) * viewer_.block_alto);
        const vector2D from(std::max(corner.x, zone_.left), std::max(corner.y, zone_.bottom));
        const vector2D to(std::min(corner.x + size.cx, zone_.right), std::min(corner.y + size.cy, zone_.top));
        // Rounds edges rather than sizes. Two adjoining cells share an edge and so round it to the
        // same pixel, without a gap or an overlap: with a zone of 1000 shown in 500, the edge at
        // 256 is 128 for both.
        const auto inBitmap = [&](const vector2D& p) {
            return TPointIG(int(std::lround((p.x - zone_.left) * dest_.Ancho() / zone_.Ancho())),
                            int(std::lround((p.y - zone_.bottom) * dest_.Alto() / zone_.Alto())));
        };
        TMatriz3 toImage;
        if (from.x >= to.x || from.y >= to.y || !picture.toSource.Inversa(toImage)) return true;
        // Absorbs rounding errors of the matrices. Without it 255.9999999 would be cut to 255 and
        // 256.0000001 raised to 257, which would bring in a row or column too many.
        constexpr double kSlack = 1e-6;
        const vector2D a = toImage * (from * level_.escala), b = toImage * (to * level_.escala);
        TRectIG part(int(a.x + kSlack), int(a.y + kSlack), int(std::ceil(b.x - kSlack)),
                     int(std::ceil(b.y - kSlack)));
        part.ClipWith(WholeOf(*picture.image));

        TDibIG converted;
        const bool asItIs = format_.Matches(*picture.image);
        // If the conversion fails, the cell stays white and the request goes on.
        if (asItIs || ConvertPixels(*picture.image, format_, converted))
            params_.dib->StretchDIBits({inBitmap(from), inBitmap(to)}, part,
                                       asItIs ? *picture.image : converted);
        return true;
    }

    // The proportion is the mean of the cells' fractions, but at least 0.05: four places at 0.02
    // report 0.05. Without cells it is 1. In 3D the request counts as painted even if no cell was
    // drawn.
    bool Finish(size_t cellCount) {
        params_.proporcion = cellCount ? std::max(fractions_ / double(cellCount), kLeastProportion) : 1;
        params_.dato_fuente = viewer_.dato_fuente;
        if (params_.idc && params_.modo_3d) params_.pintado = PAINTED_Context;
        if (params_.pintado) return true;
        // Where a set of tiles has none, a bitmap is blank.
        if (!params_.idc && cellCount && viewer_.EsTransparente()) return CreateBitmap(TDibIG());
        // An error set earlier is kept; otherwise the status text is the only explanation there
        // is.
        if (!params_.texto_error.strlen()) params_.texto_error = params_.texto_estado;
        return false;
    }

    TLevelRaster_BASE& level_;
    TVisorVarnoGPSFormat_BASE& viewer_;
    const TRectIGd zone_;  // `bottom` is its first row
    const TRectIG dest_;
    TParamsSubTDib& params_;
    // Its initializer reads `level_`, `zone_` and `params_`, so it must stay declared after them.
    const bool enlarged_ = IsEnlarged();
    double fractions_ = 0;
    PixelFormat format_;
    bool dib_creado = false;
};

}  // namespace

// A bright map would blind.
int NightVeil(const IDC& idc) {
    constexpr int kOpacity = 136;
    return NightColours() && !idc.IsPrinter() ? kOpacity : 0;
}

bool DrawImage(IDC& idc, const TRectIG& bounds, const TRectIG& part, const TDibIG& image,
               const TMatriz3& toScreen, int alpha, bool atBorder) {
    TAdvStetchDIBitsData options;
    options.flags = TAdvStetchDIBitsData::Alpha;
    if (Config->Mapa.UseTrapezoidMatrix) options.flags |= TAdvStetchDIBitsData::Projective;
    options.alpha = alpha;
    options.matriz = &toScreen;
    // An image that only darkens what lies below, as relief shading does, gets no veil.
    const int veil = alpha <= 255 ? NightVeil(idc) : 0;
    // Only an image drawn at full opacity can hide names, and then only in the squares that are
    // opaque themselves.
    if (idc.map_names && idc.map_names->AnyWaits() && alpha == kOpaque)
        idc.map_names->Hide(part, toScreen, bounds, OpaquenessOf(image, part));
    const bool opengl = idc.InOpenGL();
    if (veil && opengl) {
        // OpenGL gets the veil as a grey tint: 255 - 136 = 119 for each channel. In software the
        // rasterizer is given the veil itself.
        const int light = 255 - veil;
        options.flags |= TAdvStetchDIBitsData::Colour;
        options.color = TColorIG(light, light, light);
    }
    // In software it is drawn by the same steps: at a seam of two tiles a gap or an overlap would show as a
    // line.
    TRasterizerZKV16s* const software = opengl ? nullptr : idc.rasterizer;
    if (software) software->veil = veil, software->ground = true, software->at_border = atBorder;
    const bool drawn = idc.StretchDIBits_Adv(bounds, part, image, &options);
    // These settings live on in the context's rasterizer, so they are reset whether or not the
    // drawing succeeded; otherwise whatever is drawn next would be veiled too.
    if (software) software->veil = 0, software->ground = software->at_border = false;
    return drawn;
}

bool PaintZone(TLevelRaster_BASE& level, const TRectIGd& zone, const TRectIG& dest, TParamsSubTDib& params) {
    return ZonePainter(level, zone, dest, params).Paint();
}
