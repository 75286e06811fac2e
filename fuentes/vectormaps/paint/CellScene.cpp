#include "vectormaps/paint/CellScene.h"

#include <numeric>

#include "canvas/IDCcoord.h"
#include "canvas/TAltServer.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "geo/clipping/PolygonClip.h"

namespace {

using Mesh = TPantCoordsFast::Mesh;

constexpr float StoreyMetres = 5, AboveGround = 0.5f, CentimetresPerMetre = 100;
constexpr int GlFloat = 0x1406, GlLines = 1, GlTriangles = 4;

// True: the heights have changed.
bool CalculaAlts(IDCcoord& dc, TPantCoordsFast& shown) {
    shown.ground.resize(shown.points.size());
    TAltServer* server = dc.alt_server;
    if (shown.groundKnown || !server || !server->FillAltsHayDems() || !server->RestartTimer()) return false;
    shown.groundKnown = true;
    for (size_t i = 0; i < shown.points.size(); i++) {
        TPuntoCoord place;
        int pending = 0;
        if (dc.Proyeccion()->Proyeccion_a_Coords(shown.points[i], place, -1) &&
            server->FillAltsCoord(place, pending))
            shown.ground[i] = place.alt;
        shown.groundKnown &= pending <= 0;
    }
    server->StopTimer();
    return true;
}

size_t KeyOfStyles(const TDibVect& cell, const LayerStyles& styles) {
    size_t key = 1;
    int previous = -1;
    for (const TPolilineaFast& f : cell.features) {
        if (std::exchange(previous, f.TipoCapa) == f.TipoCapa) continue;
        const LayerStyle& style = styles[f.TipoCapa];
        const float height = style.layer ? style.layer->altura : 0;
        for (const size_t part :
             {size_t(style.shows), size_t(style.line.color), size_t(style.fill.color),
              size_t(style.fillOptions), std::hash<float>()(height), std::hash<float>()(style.metres)})
            key = key * 1099511628211u + part;
    }
    return key | 1;
}

class SceneBuilder {
public:
    SceneBuilder(const IDCOpenGL& gl, const TDibVect& cell, TPantCoordsFast& shown)
        : gl_(gl), cell_(cell), shown_(shown) {}

    void Add(int index, const LayerStyle& style) {
        const TPolilineaFast& f = cell_.features[index];
        points_ = shown_.Points(index);
        first_ = shown_.shapes[index].first;
        if (!style.shows || points_.size() < 2) return;
        if (f.IsLine()) return AddLine(f, style);

        const std::span<const float> below = std::span(shown_.ground).subspan(first_, points_.size());
        const float ground = std::accumulate(below.begin(), below.end(), 0.f) / float(below.size());
        if (f.building >= 0) {
            const CellBuilding& building = cell_.buildings[f.building];
            const float zero = cell_.absoluteHeights ? 0 : ground;
            const TColorIG colour = BuildingColour(building);
            AddBuilding(building.base ? zero + building.base / CentimetresPerMetre : std::ranges::min(below),
                        zero + building.top / CentimetresPerMetre, colour, colour);
        } else if (style.layer && style.layer->altura > 0) {
            AddBuilding(std::ranges::min(below), ground + style.layer->altura, style.line, style.fill);
        } else if (style.fillOptions & LayerStyle::In3D) {
            AddRoof(ground, style.fill);
        }
    }

private:
    void Put(Mesh& mesh, const vector2D& p, float height, TColorIG colour) const {
        colour.SetAlpha(255);
        mesh.vertices.push_back({float(p.x - shown_.origin.x), float(p.y - shown_.origin.y), height});
        mesh.colours.push_back(colour.color);
    }

    // Bridges and tunnels run from the storey of one end to that of the other.
    float HeightOfLine(const TPolilineaFast& f, size_t i) const {
        const float share = float(i) / float(points_.size() - 1);
        const bool deck = f.H1 == 1 && f.H2 == 1;
        const float ground =
            deck ? std::lerp(shown_.ground[first_], shown_.ground[first_ + points_.size() - 1], share)
                 : shown_.ground[first_ + i];
        return ground + AboveGround + std::lerp(float(f.H1), float(f.H2), share) * StoreyMetres;
    }

    void AddLine(const TPolilineaFast& f, const LayerStyle& style) {
        const TColorIG colour = style.IsCased() ? style.fill : style.line;
        const auto side = [&](size_t i) {
            vector2D along = points_[std::min(i + 1, points_.size() - 1)] - points_[i ? i - 1 : 0];
            along.Normalizate();
            return along.perpendicular() * (style.metres / 2);
        };
        for (size_t i = 1; i < points_.size(); i++) {
            for (const size_t end : {i - 1, i}) Put(shown_.lines, points_[end], HeightOfLine(f, end), colour);
            if (style.metres <= 0) continue;
            for (const auto& [end, sign] :
                 {std::pair(i - 1, -1), {i - 1, 1}, {i, 1}, {i - 1, -1}, {i, 1}, {i, -1}})
                Put(shown_.faces, points_[end] + side(end) * sign, HeightOfLine(f, end), colour);
        }
    }

    void AddBuilding(float base, float top, TColorIG walls, TColorIG roof) {
        for (size_t i = 0; i < points_.size() && top > base; i++) {
            const vector2D a = points_[i], b = points_[(i + 1) % points_.size()];
            vector2D outwards = (b - a).perpendicular();
            if (shown_.cutFollows[first_ + i] || !outwards.Normalizate()) continue;
            TColorIG lit = walls;
            gl_.Modifica_Color_Luz(lit, {outwards.x, outwards.y, 0}, false);
            for (const auto& [corner, height] :
                 {std::pair(a, base), {b, base}, {b, top}, {a, base}, {b, top}, {a, top}})
                Put(shown_.faces, corner, height, lit);
        }
        AddRoof(top, roof);
    }

    void AddRoof(float height, TColorIG colour) {
        gpc_tristrip strips;
        gpc_polygon_to_tristrip({{{points_.begin(), points_.end()}}}, strips);
        for (const std::vector<vector2D>& strip : strips)
            for (size_t i = 2; i < strip.size(); i++)
                for (const size_t corner : {i - 2, i - 1, i})
                    Put(shown_.faces, strip[corner], height, colour);
    }

    const IDCOpenGL& gl_;
    const TDibVect& cell_;
    TPantCoordsFast& shown_;
    std::span<const vector2D> points_;  // of the feature at hand
    int first_ = 0;
};

void Draw(IDCOpenGL& gl, Mesh& mesh, int kind) {
    if (mesh.vertices.empty()) return;
    gl.DrawElementsV_c(mesh.vertices.data(), GlFloat, reinterpret_cast<int*>(mesh.colours.data()),
                       int(mesh.vertices.size()), kind);
}

}  // namespace

TColorIG BuildingColour(const CellBuilding& building) {
    return {building.colour >> 8 & 0xF8, building.colour >> 3 & 0xFC, (building.colour & 0x1F) << 3};
}

void PaintCellInScene(IDCcoord& dc, const TDibVect& cell, TPantCoordsFast& shown, const LayerStyles& styles) {
    if (shown.points.empty()) return;
    IDCOpenGL& gl = *dc.EnOpenGL();
    const size_t key = KeyOfStyles(cell, styles);
    if (CalculaAlts(dc, shown) || key != shown.sceneKey) {
        shown.sceneKey = key;
        shown.origin = shown.points[0];
        shown.faces = shown.lines = {};
        SceneBuilder builder(gl, cell, shown);
        for (int i = 0; i < int(cell.features.size()); i++) builder.Add(i, styles[cell.features[i].TipoCapa]);
    }
    dc.SetPen(TColoresIG::Black);
    gl.UnBindTexture();
    gl.SetDepthTest(true);
    gl.CullFace(0);
    gl.Push2MatrixMult(TMatriz4Desp({shown.origin.x, shown.origin.y, 0}));
    Draw(gl, shown.faces, GlTriangles);
    Draw(gl, shown.lines, GlLines);
    gl.Pop2Matrix();
}
