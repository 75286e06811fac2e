#include "vectormaps/paint/CellScene.h"

#include <numeric>

#include "canvas/IDCcoord.h"
#include "canvas/TAltServer.h"
#include "dem3d/objects/TCache3DI.h"
#include "dem3d/objects/TObjeto3D.h"
#include "drawing/bitmaps/TDibIG.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "files/folders/SafePaths.h"
#include "geo/clipping/PolygonClip.h"
#include "settings/TConfig.h"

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
    size_t key = 1 + Config->_3D.DrawBuildingTexture;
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
    SceneBuilder(const IDCOpenGL& gl, const TDibVect& cell, TPantCoordsFast& shown,
                 const TStringNomFitx& mapFolder)
        : gl_(gl), cell_(cell), shown_(shown), mapFolder_(mapFolder) {}

    void Add(int index, const LayerStyle& style) {
        const TPolilineaFast& f = cell_.features[index];
        points_ = shown_.Points(index);
        first_ = shown_.shapes[index].first;
        if (!style.shows || points_.empty()) return;
        const std::span<const float> below = std::span(shown_.ground).subspan(first_, points_.size());
        const float ground = std::accumulate(below.begin(), below.end(), 0.f) / float(below.size());
        if (f.building >= 0 && AddStored(f, cell_.buildings[f.building], ground, std::ranges::min(below)))
            return;
        if (points_.size() < 2) return;
        if (f.IsLine()) return AddLine(f, style);

        if (style.layer && style.layer->altura > 0) {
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

    // A building with a record of its own. False: it is a line without a wall.
    bool AddStored(const TPolilineaFast& f, const CellBuilding& building, float ground, float lowest) {
        if (building.landmark && AddLandmark(f, ground)) return true;
        const float zero = cell_.absoluteHeights ? 0 : ground,
                    top = zero + building.top / CentimetresPerMetre,
                    base = building.base ? zero + building.base / CentimetresPerMetre : lowest;
        // Along long edges the view adds points that the record doesn't know.
        const size_t count = points_.size();
        const bool known = count == f.NumPunts,
                   textured = known && building.texelCount >= count && CanShowTextures();
        std::vector<float> tops(count, top);
        for (size_t i = 0; known && building.firstHeight >= 0 && i < count; i++)
            tops[i] = zero + cell_.heights[building.firstHeight + i] / CentimetresPerMetre;
        const TColorIG colour = BuildingColour(building);
        if (f.IsLine()) {
            if (count != 2) return false;
            AddWall(building, base, tops, colour, textured && building.texelCount == 4);
            return true;
        }
        if (count < 3) return false;
        const bool sloping = building.roofType == CellBuilding::SlopingRoof && known && count == 4;
        if (sloping) tops[2] = tops[3] = base;
        AddWalls(base, tops, colour);
        if (!textured && std::ranges::count(tops, tops[0]) == std::ssize(tops))
            return AddRoof(tops[0], colour), true;
        for (size_t i = 2; i < count; i++)
            for (const size_t corner : {size_t{0}, i - 1, i})
                textured
                    ? PutTextured(points_[corner], tops[corner], cell_.texels[building.firstTexel + corner])
                    : Put(shown_.faces, points_[corner], tops[corner], colour);
        return true;
    }

    bool CanShowTextures() const { return cell_.texture && Config->_3D.DrawBuildingTexture; }

    void PutTextured(const vector2D& p, float height, const vector2Df& texel) {
        shown_.textured.vertices.push_back(
            {float(p.x - shown_.origin.x), float(p.y - shown_.origin.y), height});
        shown_.textured.texels.push_back(texel);
    }

    // Its picture runs along the top, and back along the base.
    void AddWall(const CellBuilding& building, float base, const std::vector<float>& tops, TColorIG colour,
                 bool textured) {
        const std::pair<vector2D, float> corners[] = {
            {points_[0], tops[0]}, {points_[1], tops[1]}, {points_[1], base}, {points_[0], base}};
        for (const int i : {0, 1, 2, 0, 2, 3})
            textured ? PutTextured(corners[i].first, corners[i].second, cell_.texels[building.firstTexel + i])
                     : Put(shown_.faces, corners[i].first, corners[i].second, colour);
    }

    bool AddLandmark(const TPolilineaFast& f, float ground) {
        TStringNomFitx file;
        TObjeto3D* object =
            JoinInside(mapFolder_, cell_.NombrePolilinea(f), file) ? Cache3DI.Carga_DIB(file) : nullptr;
        if (object) shown_.landmarks.push_back({object, vector3D(points_[0], ground)});
        return object;
    }

    void AddBuilding(float base, float top, TColorIG walls, TColorIG roof) {
        AddWalls(base, std::vector(points_.size(), top), walls);
        AddRoof(top, roof);
    }

    void AddWalls(float base, const std::vector<float>& tops, TColorIG walls) {
        for (size_t i = 0; i < points_.size(); i++) {
            const size_t next = (i + 1) % points_.size();
            const vector2D a = points_[i], b = points_[next];
            vector2D outwards = (b - a).perpendicular();
            if (shown_.cutFollows[first_ + i] || std::max(tops[i], tops[next]) <= base ||
                !outwards.Normalizate())
                continue;
            TColorIG lit = walls;
            gl_.Modifica_Color_Luz(lit, {outwards.x, outwards.y, 0}, false);
            for (const auto& [corner, height] :
                 {std::pair(a, base), {b, base}, {b, tops[next]}, {a, base}, {b, tops[next]}, {a, tops[i]}})
                Put(shown_.faces, corner, height, lit);
        }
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
    const TStringNomFitx& mapFolder_;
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

void PaintCellInScene(IDCcoord& dc, const TDibVect& cell, TPantCoordsFast& shown, const LayerStyles& styles,
                      const TStringNomFitx& mapFolder) {
    if (shown.points.empty()) return;
    IDCOpenGL& gl = *dc.EnOpenGL();
    const size_t key = KeyOfStyles(cell, styles);
    if (CalculaAlts(dc, shown) || key != shown.sceneKey) {
        shown.sceneKey = key;
        shown.origin = shown.points[0];
        shown.faces = shown.lines = {};
        shown.textured = {};
        shown.landmarks.clear();
        SceneBuilder builder(gl, cell, shown, mapFolder);
        for (int i = 0; i < int(cell.features.size()); i++) builder.Add(i, styles[cell.features[i].TipoCapa]);
    }
    dc.SetPen(TColoresIG::Black);
    gl.UnBindTexture();
    gl.SetDepthTest(true);
    gl.CullFace(0);
    gl.Push2MatrixMult(TMatriz4Desp({shown.origin.x, shown.origin.y, 0}));
    Draw(gl, shown.faces, GlTriangles);
    Draw(gl, shown.lines, GlLines);
    if (!shown.textured.vertices.empty() && gl.BindTexture(*cell.texture, false, false)) {
        gl.SetMatrixTextureInts(1, 1);
        gl.DrawElementsV_t(shown.textured.vertices.data(), GlFloat, shown.textured.texels.data(), GlFloat,
                           int(shown.textured.vertices.size()), GlTriangles, 0);
        gl.UnBindTexture();
    }
    gl.Pop2Matrix();
    for (const TPantCoordsFast::Landmark& landmark : shown.landmarks)
        landmark.object->Pinta(landmark.place, gl, 0, 1, 0, 1, 0);
}
