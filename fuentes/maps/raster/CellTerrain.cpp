/*
 * Draws one raster cell as a piece of relief in OpenGL. Pinta_Celda_OpenGL first lets
 * Calcula_DibDem bring the heights and their shading up to date, then sends to the mesh only what
 * has changed, and draws the surface, the wires or both. Vertices are in pixels of the image with
 * the height as z, so a moved view needs another matrix but no new vertices. `heightsChanged_`,
 * `look_` and `order_` remember what the mesh holds. The triangles are sorted by the place of the
 * eye, and are sent again when that sorting changes.
 */
#include "maps/raster/CellTerrain.h"

#include "canvas/TAltServer.h"
#include "dem3d/grid/TFiltroDibDem.h"
#include "drawing/IDCvar.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "maps/raster/TCeldaRaster_BASE.h"
#include "maps/raster/TLevelRaster_BASE.h"
#include "maps/raster/TVisorVarnoGPSFormat_BASE.h"
#include "maps/raster/ZonePainter.h"
#include "settings/TConfig.h"

namespace {

// With the rim this makes at most 130 * 130 = 16900 vertices, which the 16-bit corner numbers of
// SendTriangles can hold.
constexpr int kMaxGridSide = 128;
constexpr int kFlatGridSide = 9;  // so that an eighth of a flat cell can stand in for a finer one
// States of `alt_centro` before a height is known. Both are negative, so Vertex draws the flat
// cell at height 0.
constexpr int kNotAsked = -1, kUnknown = -2;
constexpr int kRim = 1;            // quads
constexpr double kRimDepth = 0.1;  // of the side of a quad

// The setting "3DRenderMode".
enum RenderMode { Textured = 0, Wires = 3, ColouredWithWires = 4, TexturedWithWires = 5 };

// The numbers from `first` on and below `end`, the one nearest to `eye` last.
std::vector<int> FarToNear(int first, int end, int eye) {
    // Takes the farther end each time: from 0 to below 5 with the eye at 1 the result is 4, 3, 2,
    // 0, 1. The eye has to lie within the range to come last.
    std::vector<int> result;
    result.reserve(size_t(std::max(end - first, 0)));
    for (int last = end - 1; first <= last;) result.push_back(eye - first > last - eye ? first++ : last--);
    return result;
}

bool WantsShading(const TCeldaRaster_BASE& cell) {
    return Config->_3D.Shading != 0 && cell.visor->sombreado_3d;
}

}  // namespace

long long CellTerrain::Bytes() const {
    return static_cast<long long>(sizeof *this) + PixelBytes(dem) + PixelBytes(dib_sombras) + mesh_.Bytes();
}

void CellTerrain::Calcula_DibDem(const TCeldaRaster_BASE& cell, TParamsSubTDib& params,
                                 const TMatriz3& toProjected, TSizeIG imageSize) {
    const unsigned now = GetTickCount();
    auto* server = static_cast<TAltServer*>(params.AltServer);
    const bool withModels = server && server->FillAltsHayDems();
    // Another image size, or models that come or go, make the old grid useless. `dem_refresco`
    // then says when to ask: 0 is not at all, 1 at once, and any other value is the tick from
    // which to try again.
    if (imageSize.cx != imageSize_.cx || imageSize.cy != imageSize_.cy || withModels != withModels_) {
        imageSize_ = imageSize;
        withModels_ = withModels;
        dem.Deletea();
        dib_sombras.Deletea();
        alt_centro = kNotAsked;
        heightsChanged_ = true;
        dem_refresco = withModels ? 1 : 0;
    }
    // The signed difference survives the wrap of the tick count: due at 5 with now at 0xFFFFFFF0
    // gives 21, so it waits. Without models the 0 set above ends the call here, before `server` is
    // used.
    if (!dem_refresco || (dem_refresco != 1 && int(dem_refresco - now) > 0)) return;

    int resolution = 0;
    // No grid is asked for in this painting. The cell gets one height for its centre, asked for
    // once, even when the answer is that there is none, and tries for a grid again from the next
    // tick on.
    if (!server->RestartTimer()) {
        if (alt_centro == kNotAsked) {
            vector3D centre(toProjected * vector2D(imageSize.cx / 2.0, imageSize.cy / 2.0), 0);
            alt_centro = server->FillAltsProys(&centre, 1, resolution) ? int(centre.z) : kUnknown;
            heightsChanged_ = true;
        }
        dem_refresco = now + 1;
        return;
    }

    TDibIG grid;
    unsigned retry = 0;
    // Vertex reads the rows as 16-bit numbers, so a grid of another depth is refused. The old
    // grid, if there is one, stays in use until a new one has arrived.
    if (server->FillAltsDem(grid, toProjected, imageSize.cx, imageSize.cy, cell.visor->tile_ancho,
                            cell.level->num_level, retry, resolution) &&
        grid.Bits_Per_Pixel() == 16) {
        dem.Swap(grid);
        dib_sombras.Deletea();
        Shade(cell, *server, toProjected, resolution);
        heightsChanged_ = true;
    }
    // The server chooses the next time through `retry`; 0 ends the asking until the size or the
    // models change.
    dem_refresco = retry;
    server->StopTimer();
}

// With the heights one step beyond each side, or a seam would show between two cells.
void CellTerrain::Shade(const TCeldaRaster_BASE& cell, TAltServer& server, const TMatriz3& toProjected,
                        int resolution) {
    const TSizeIG grid = GridSize();
    const int width = imageSize_.cx, height = imageSize_.cy;
    // Pixels from one grid point to the next: a width of 256 with 65 points gives 4. The limit of
    // 1 keeps the strips from being empty when the grid is finer than the image.
    const int across = std::max(width / (grid.cx - 1), 1), down = std::max(height / (grid.cy - 1), 1);
    // Above, below, left and right, each one step thick. With steps of 4 the strip above reaches
    // from -8 to -4.
    const TRectIG strips[] = {{0, -2 * down, width, -down},
                              {0, height + down, width, height + 2 * down},
                              {-2 * across, 0, -across, height},
                              {width + across, 0, width + 2 * across, height}};
    TDibIG beyond[4];
    TDibIG* neighbours[4] = {};
    for (int i = 0; i < 4; i++) {
        unsigned retry = 0;
        int metres = 0;
        // Each strip is asked for as an image of its own, whose pixel (0, 0) lies at the strip's
        // corner. A side without an answer stays null.
        const TMatriz3 place = toProjected * TMatriz3Desp(vector2D(strips[i].left, strips[i].top));
        if (server.FillAltsDem(beyond[i], place, strips[i].Ancho(), strips[i].Alto(), cell.visor->tile_ancho,
                               cell.level->num_level, retry, metres))
            neighbours[i] = &beyond[i];
    }
    TFiltroDibDemSombras(2 * resolution).Aplica_Filtro(dem, dib_sombras, neighbours, 1, nullptr, 0, nullptr);
}

TSizeIG CellTerrain::GridSize() const {
    return dem.GetBits() ? TSizeIG{dem.Width(), std::abs(dem.Height())}
                         : TSizeIG{kFlatGridSide, kFlatGridSide};
}

int CellTerrain::MeshStride() const { return GridSize().cx + 2 * kRim; }

vector3D CellTerrain::Vertex(int column, int row) const {
    const TSizeIG grid = GridSize();
    const int height =
        dem.GetBits() ? reinterpret_cast<const int16_t*>(dem.mem->Row(row))[column] : std::max(alt_centro, 0);
    // The points reach from edge to edge: 9 points over 256 pixels stand 32 apart, the last one at
    // 256 itself.
    return {double(column) * imageSize_.cx / (grid.cx - 1), double(row) * imageSize_.cy / (grid.cy - 1),
            double(height)};
}

// On the triangles that SendTriangles makes; none outside of the quads that are drawn.
std::optional<double> CellTerrain::HeightAt(const vector2D& pixel, const TRectIG& quads) const {
    const TSizeIG grid = GridSize();
    const double x = pixel.x * (grid.cx - 1) / imageSize_.cx, y = pixel.y * (grid.cy - 1) / imageSize_.cy;
    // Written as a negation so that a NaN is turned away, too.
    if (!(x >= quads.left && x <= quads.right && y >= quads.top && y <= quads.bottom)) return std::nullopt;
    // A place on the far edge belongs to the last quad: with 9 points, x = 8 gives column 7 and
    // `right` = 1.
    const int column = std::min(int(x), grid.cx - 2), row = std::min(int(y), grid.cy - 2);
    const double right = x - column, down = y - row;
    const double rightTop = Vertex(column + 1, row).z, leftBottom = Vertex(column, row + 1).z;
    // The diagonal runs from the right top to the left bottom corner, and each side of it is a
    // plane of its own. With heights 10, 20 at the right and 30 below, a place at 0.25 and 0.5
    // gets 10 + 2.5 + 10 = 22.5.
    if (right + down <= 1) {
        const double corner = Vertex(column, row).z;
        return corner + right * (rightTop - corner) + down * (leftBottom - corner);
    }
    const double corner = Vertex(column + 1, row + 1).z;
    return corner + (1 - right) * (leftBottom - corner) + (1 - down) * (rightTop - corner);
}

// Around the grid runs a rim that hangs down from its edge, as wide as nothing: rounding leaves slits between
// two cells, which show it instead of what lies behind them.
void CellTerrain::SendVertices(const TCeldaRaster_BASE& cell, const Look& look) {
    const TSizeIG grid = GridSize();
    const TRectIG drawn = WithRim(cell, {0, 0, grid.cx - 1, grid.cy - 1});
    // WithRim leaves a side at 0 or at the last point only where the map ends, so a match means
    // there is no cell beyond. Elsewhere the sides lie outside the grid, which no clamped number
    // reaches.
    const auto atMapEdge = [&](int column, int row) {
        return column == drawn.left || column == drawn.right || row == drawn.top || row == drawn.bottom;
    };
    std::vector<GLMesh::Vertex> vertices;
    vertices.reserve(size_t(MeshStride() * (grid.cy + 2 * kRim)));
    for (int meshRow = -kRim; meshRow < grid.cy + kRim; meshRow++) {
        const int row = std::clamp(meshRow, 0, grid.cy - 1);
        for (int meshColumn = -kRim; meshColumn < grid.cx + kRim; meshColumn++) {
            const int column = std::clamp(meshColumn, 0, grid.cx - 1);
            vector3D p = Vertex(column, row);
            // A rim vertex has the x and y of its edge point and only hangs lower. At the map's
            // edge it isn't lowered, so the rims of the adjoining sides taper off there.
            if ((column != meshColumn || row != meshRow) && !atMapEdge(column, row)) p.z -= look.rimDepth;
            TColorIG colour = look.colour;
            if (look.shaded) {
                // A light of 255 leaves the colour as it is; 128 turns 200 into 100. Alpha isn't
                // shaded.
                const int light = dib_sombras.GetPixelIndex(column, row);
                colour = TColorIG(colour.Red() * light / 255, colour.Green() * light / 255,
                                  colour.Blue() * light / 255, colour.Alpha());
            }
            vertices.push_back({float(p.x), float(p.y), float(p.z), colour.color});
        }
    }
    mesh_.SetVertices(vertices);
    look_ = look;
    heightsChanged_ = false;
}

// What is drawn later covers what was drawn before, so the quads come from all sides towards the one below
// the eye, and the farther triangle of a quad comes first.
void CellTerrain::SendTriangles(const Order& order) {
    const TRectIG& quads = order.quads;
    const int stride = MeshStride();
    // Offsets from the left top corner of a quad. Both triangles share the diagonal between 1 and
    // `stride`, the one that HeightAt assumes.
    const int first[] = {0, 1, stride}, second[] = {stride, 1, stride + 1};
    const std::vector<int> columns = FarToNear(quads.left, quads.right, order.eye.x),
                           rows = FarToNear(quads.top, quads.bottom, order.eye.y);
    std::vector<uint16_t> corners;
    corners.reserve(6 * columns.size() * rows.size());
    for (const int row : rows)
        for (const int column : columns) {
            const int corner = (row + kRim) * stride + column + kRim;
            // The diagonal of quad (3, 2) is the line x + y = 6. An eye at 5.4 is rounded down to
            // 5, which is not above 3 + 2, so the left top triangle is the nearer one and is drawn
            // last.
            const bool firstIsNearer = order.eyeDiagonal <= column + row;
            for (const int step : firstIsNearer ? second : first) corners.push_back(uint16_t(corner + step));
            for (const int step : firstIsNearer ? first : second) corners.push_back(uint16_t(corner + step));
        }
    mesh_.SetTriangles(corners);
    order_ = order;
}

void CellTerrain::DrawWires(IDCOpenGL& gl, const TRectIG& quads) const {
    const TSizeIG grid = GridSize();
    std::vector<vector3D> line;
    // Sends the collected points as one line and empties it for the next. The edges of the cell
    // get their own colours, the lines inside are gray.
    const auto draw = [&](bool atEdge, TColorIG edgeColour) {
        gl.SetColor(atEdge ? edgeColour : TColoresIG::Gray);
        gl.Polyline(line.data(), int(line.size()));
        line.clear();
    };
    gl.LineWidth(1);
    // The ends are included, as n quads lie between n + 1 grid points.
    for (int row = quads.top; row <= quads.bottom; row++) {
        for (int column = quads.left; column <= quads.right; column++) line.push_back(Vertex(column, row));
        draw(row == 0 || row == grid.cy - 1, TColoresIG::LtBlue);
    }
    for (int column = quads.left; column <= quads.right; column++) {
        for (int row = quads.top; row <= quads.bottom; row++) line.push_back(Vertex(column, row));
        draw(column == 0 || column == grid.cx - 1, TColoresIG::LtRed);
    }
}

// Only towards other cells: at the map's own edge the rim would be seen.
TRectIG CellTerrain::WithRim(const TCeldaRaster_BASE& cell, TRectIG quads) const {
    const TSizeIG grid = GridSize();
    // A side is widened only when the painted part reaches it; a part that ends inside the grid
    // has no seam to hide.
    if (cell.cx > 0 && quads.left == 0) quads.left -= kRim;
    if (cell.cy > 0 && quads.top == 0) quads.top -= kRim;
    if (cell.cx < cell.level->ncells_x - 1 && quads.right == grid.cx - 1) quads.right += kRim;
    if (cell.cy < cell.level->ncells_y - 1 && quads.bottom == grid.cy - 1) quads.bottom += kRim;
    return quads;
}

CellTerrain::Order CellTerrain::OrderFor(const TRectIG& quads, const vector2D& eye) {
    const auto within = [](double value, int first, int end) {
        return int(std::floor(std::clamp<double>(value, first, end)));
    };
    // Rounding to whole quads keeps the order equal while the eye moves within one, so nothing is
    // sent again. An eye outside is moved to the nearest quad, from which the sorting comes out
    // the same.
    return {quads,
            {within(eye.x, quads.left, quads.right - 1), within(eye.y, quads.top, quads.bottom - 1)},
            within(eye.x + eye.y, quads.left + quads.top, quads.right + quads.bottom)};
}

bool CellTerrain::Pinta_Celda_OpenGL(const TCeldaRaster_BASE& cell, TParamsSubTDib& params,
                                     const TRectIG& part, const TDibIG& image, const TMatriz3& toSource) {
    auto* idc = dynamic_cast<IDCvar*>(params.idc);
    IDCOpenGL* gl = idc ? idc->InOpenGL() : nullptr;
    const TSizeIG size{image.Width(), std::abs(image.Height())};
    TMatriz3 toImage;
    if (!gl || !params.matriz_gl || size.cx <= 0 || size.cy <= 0 || !toSource.Inversa(toImage)) return false;

    const TMatriz3 toProjected = *params.matriz_gl * toSource;
    Calcula_DibDem(cell, params, toProjected, size);
    const TSizeIG grid = GridSize();
    // Fewer than two points a side make no quad, and the steps divide by the number of points less
    // one.
    if (std::min(grid.cx, grid.cy) < 2 || std::max(grid.cx, grid.cy) > kMaxGridSide) return false;

    const int mode = Config->_3D._3DRenderMode;
    const bool textured = mode == Textured || mode == TexturedWithWires;
    // White lets the texture keep its own colours; the night veil and the alpha then work on
    // either kind of surface through this one colour.
    TColorIG colour = textured ? TColoresIG::White : TColorIG(uint32_t(Config->_3D.Surface_3D_Color));
    colour.MultiplicaPor(float(255 - NightVeil(*idc)) / 255);
    colour.SetAlpha(std::min(params.alpha, 255));
    const bool blended = params.alpha < 255 || image.Tiene_Alphas();
    // The side of a quad in projected units, from which the depth of the rim is taken.
    const double step =
        distancia(toProjected * vector2D(0, 0), toProjected * vector2D(size.cx, 0)) / (grid.cx - 1);
    const Look look{colour.color, dib_sombras.GetBits() && WantsShading(cell), float(step * kRimDepth)};

    const auto roundedUp = [](int pixel, int quads, int pixels) {
        return (pixel * quads + pixels - 1) / pixels;
    };
    // Quads that are only partly covered are drawn whole: of 256 pixels in 8 quads, the part from
    // 33 to 100 takes the quads from 1 to below 4, which are the pixels 32 to 128.
    const TRectIG quads(part.left * (grid.cx - 1) / size.cx, part.top * (grid.cy - 1) / size.cy,
                        roundedUp(part.right, grid.cx - 1, size.cx),
                        roundedUp(part.bottom, grid.cy - 1, size.cy));
    const vector2D eye = toImage * params.puntos_3d[0];
    // When blending, the rim is left out, as it would show through the surface.
    const Order order = OrderFor(blended ? quads : WithRim(cell, quads),
                                 {eye.x * (grid.cx - 1) / size.cx, eye.y * (grid.cy - 1) / size.cy});

    // The height is taken from the same triangles that are painted, and reported only if the
    // watched place lies on the quads of this part.
    if (auto* server = static_cast<TAltServer*>(params.AltServer); server && server->Watched())
        if (TMatriz3 toPixels; toProjected.Inversa(toPixels))
            if (const auto height = HeightAt(toPixels * *server->Watched(), quads))
                server->GroundPainted(*height);

    // Has to be settled before SendVertices, which clears `heightsChanged_`. A new grid may have
    // another stride, so the corner numbers must follow the vertices.
    const bool anew = heightsChanged_ || !mesh_.Loaded();
    if (anew || look != look_) SendVertices(cell, look);
    if (anew || order != order_) SendTriangles(order);

    // Puts the pixel coordinates of the mesh and of the wires in their place, so both are drawn
    // before it is taken back.
    idc->Empila_Transformacion(toProjected, false, true, 1);
    if (mode != Wires) {
        // The texture stays with the image, and changes nothing of what it shows.
        if (textured && gl->BindTexture(const_cast<TDibIG&>(image), false, true))
            gl->SetMatrixTextureInts(size.cx, size.cy);
        gl->SetBlend(blended);
        mesh_.DrawOverAll();
        gl->UnBindTexture();
    }
    if (mode == Wires || mode == ColouredWithWires || mode == TexturedWithWires) DrawWires(*gl, quads);
    idc->Desempila_Transformacion();
    return true;
}
