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

constexpr int kMaxGridSide = 128;
constexpr int kFlatGridSide = 9;  // so that an eighth of a flat cell can stand in for a finer one
constexpr int kNotAsked = -1, kUnknown = -2;

// The setting "3DRenderMode".
enum RenderMode { Textured = 0, Wires = 3, ColouredWithWires = 4, TexturedWithWires = 5 };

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
    if (imageSize.cx != imageSize_.cx || imageSize.cy != imageSize_.cy || withModels != withModels_) {
        imageSize_ = imageSize;
        withModels_ = withModels;
        dem.Deletea();
        dib_sombras.Deletea();
        alt_centro = kNotAsked;
        heightsChanged_ = true;
        dem_refresco = withModels ? 1 : 0;
    }
    if (!dem_refresco || (dem_refresco != 1 && int(dem_refresco - now) > 0)) return;

    int resolution = 0;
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
    if (server->FillAltsDem(grid, toProjected, imageSize.cx, imageSize.cy, cell.visor->tile_ancho,
                            cell.level->num_level, retry, resolution) &&
        grid.Bits_Per_Pixel() == 16) {
        dem.Swap(grid);
        dib_sombras.Deletea();
        Shade(cell, *server, toProjected, resolution);
        heightsChanged_ = true;
    }
    dem_refresco = retry;
    server->StopTimer();
}

// With the heights one step beyond each side, or a seam would show between two cells.
void CellTerrain::Shade(const TCeldaRaster_BASE& cell, TAltServer& server, const TMatriz3& toProjected,
                        int resolution) {
    const TSizeIG grid = GridSize();
    const int width = imageSize_.cx, height = imageSize_.cy;
    const int across = std::max(width / (grid.cx - 1), 1), down = std::max(height / (grid.cy - 1), 1);
    const TRectIG strips[] = {{0, -2 * down, width, -down},
                              {0, height + down, width, height + 2 * down},
                              {-2 * across, 0, -across, height},
                              {width + across, 0, width + 2 * across, height}};
    TDibIG beyond[4];
    TDibIG* neighbours[4] = {};
    for (int i = 0; i < 4; i++) {
        unsigned retry = 0;
        int metres = 0;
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

vector3D CellTerrain::Vertex(int column, int row) const {
    const TSizeIG grid = GridSize();
    const int height =
        dem.GetBits() ? reinterpret_cast<const int16_t*>(dem.mem->Row(row))[column] : std::max(alt_centro, 0);
    return {double(column) * imageSize_.cx / (grid.cx - 1), double(row) * imageSize_.cy / (grid.cy - 1),
            double(height)};
}

// On the triangles that SendTriangles makes; none outside of the quads that are drawn.
std::optional<double> CellTerrain::HeightAt(const vector2D& pixel, const TRectIG& quads) const {
    const TSizeIG grid = GridSize();
    const double x = pixel.x * (grid.cx - 1) / imageSize_.cx, y = pixel.y * (grid.cy - 1) / imageSize_.cy;
    if (!(x >= quads.left && x <= quads.right && y >= quads.top && y <= quads.bottom)) return std::nullopt;
    const int column = std::min(int(x), grid.cx - 2), row = std::min(int(y), grid.cy - 2);
    const double right = x - column, down = y - row;
    const double rightTop = Vertex(column + 1, row).z, leftBottom = Vertex(column, row + 1).z;
    if (right + down <= 1) {
        const double corner = Vertex(column, row).z;
        return corner + right * (rightTop - corner) + down * (leftBottom - corner);
    }
    const double corner = Vertex(column + 1, row + 1).z;
    return corner + (1 - right) * (leftBottom - corner) + (1 - down) * (rightTop - corner);
}

void CellTerrain::SendVertices(const Look& look) {
    const TSizeIG grid = GridSize();
    std::vector<GLMesh::Vertex> vertices;
    vertices.reserve(size_t(grid.cx * grid.cy));
    for (int row = 0; row < grid.cy; row++) {
        for (int column = 0; column < grid.cx; column++) {
            const vector3D p = Vertex(column, row);
            TColorIG colour = look.colour;
            if (look.shaded) {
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

// The far side comes first, since what is drawn later covers it.
void CellTerrain::SendTriangles(const Order& order) {
    const TRectIG& quads = order.quads;
    const int stride = GridSize().cx;
    const int outer = order.byColumns ? quads.Ancho() : quads.Alto();
    const int inner = order.byColumns ? quads.Alto() : quads.Ancho();
    std::vector<uint16_t> corners;
    corners.reserve(size_t(6 * outer * inner));
    for (int i = 0; i < outer; i++) {
        for (int j = 0; j < inner; j++) {
            const int across = order.byColumns ? i : j, down = order.byColumns ? j : i;
            const int column = order.fromRight ? quads.right - 1 - across : quads.left + across;
            const int row = order.fromBottom ? quads.bottom - 1 - down : quads.top + down;
            for (int step : {0, 1, stride, stride, 1, stride + 1})
                corners.push_back(uint16_t(row * stride + column + step));
        }
    }
    mesh_.SetTriangles(corners);
    order_ = order;
}

void CellTerrain::DrawWires(IDCOpenGL& gl, const TRectIG& quads) const {
    const TSizeIG grid = GridSize();
    std::vector<vector3D> line;
    const auto draw = [&](bool atEdge, TColorIG edgeColour) {
        gl.SetColor(atEdge ? edgeColour : TColoresIG::Gray);
        gl.Polyline(line.data(), int(line.size()));
        line.clear();
    };
    gl.LineWidth(1);
    for (int row = quads.top; row <= quads.bottom; row++) {
        for (int column = quads.left; column <= quads.right; column++) line.push_back(Vertex(column, row));
        draw(row == 0 || row == grid.cy - 1, TColoresIG::LtBlue);
    }
    for (int column = quads.left; column <= quads.right; column++) {
        for (int row = quads.top; row <= quads.bottom; row++) line.push_back(Vertex(column, row));
        draw(column == 0 || column == grid.cx - 1, TColoresIG::LtRed);
    }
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
    if (std::min(grid.cx, grid.cy) < 2 || std::max(grid.cx, grid.cy) > kMaxGridSide) return false;

    const int mode = Config->_3D._3DRenderMode;
    const bool textured = mode == Textured || mode == TexturedWithWires;
    TColorIG colour = textured ? TColoresIG::White : TColorIG(uint32_t(Config->_3D.Surface_3D_Color));
    colour.MultiplicaPor(float(255 - NightVeil(*idc)) / 255);
    colour.SetAlpha(std::min(params.alpha, 255));
    const Look look{colour.color, dib_sombras.GetBits() && WantsShading(cell)};

    const vector2D toEye = toImage * params.puntos_3d[0] - vector2D(size.cx / 2.0, size.cy / 2.0);
    const auto roundedUp = [](int pixel, int quads, int pixels) {
        return (pixel * quads + pixels - 1) / pixels;
    };
    const Order order{
        {part.left * (grid.cx - 1) / size.cx, part.top * (grid.cy - 1) / size.cy,
         roundedUp(part.right, grid.cx - 1, size.cx), roundedUp(part.bottom, grid.cy - 1, size.cy)},
        toEye.x < 0,
        toEye.y<0, std::abs(toEye.x)> std::abs(toEye.y)};

    if (auto* server = static_cast<TAltServer*>(params.AltServer); server && server->Watched())
        if (TMatriz3 toPixels; toProjected.Inversa(toPixels))
            if (const auto height = HeightAt(toPixels * *server->Watched(), order.quads))
                server->GroundPainted(*height);

    const bool anew = heightsChanged_ || !mesh_.Loaded();
    if (anew || look != look_) SendVertices(look);
    if (anew || order != order_) SendTriangles(order);

    idc->Empila_Transformacion(toProjected, false, true, 1);
    if (mode != Wires) {
        // The texture stays with the image, and changes nothing of what it shows.
        if (textured && gl->BindTexture(const_cast<TDibIG&>(image), false, true))
            gl->SetMatrixTextureInts(size.cx, size.cy);
        gl->SetBlend(params.alpha < 255 || image.Tiene_Alphas());
        mesh_.DrawOverAll();
        gl->UnBindTexture();
    }
    if (mode == Wires || mode == ColouredWithWires || mode == TexturedWithWires) DrawWires(*gl, order.quads);
    idc->Desempila_Transformacion();
    return true;
}
