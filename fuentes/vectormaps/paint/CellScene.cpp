/*
 * Draws one cell in the 3D view in two stages. CalculaAlts brings the terrain heights of the
 * cell's points up to date; if these or the styles have changed, a SceneBuilder turns the features
 * one by one into triangles and lines. The results stay in the cell's TPantCoordsFast, so that
 * later pictures need only send them to OpenGL. The caller's budget of faces shrinks by the
 * buildings drawn, so cells that come first are served first.
 */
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

constexpr float kStoreyMetres = 5, kAboveGround = 0.5f, kCentimetresPerMetre = 100;
constexpr double kFollowsHills = 50'000;  // metres: the corners of wider areas lie too far apart
constexpr int kGlFloat = 0x1406, kGlLines = 1, kGlTriangles = 4;

// Contour lines and heights are named by the height on which they lie.
void TakeNamedHeights(const TDibVect& cell, TPantCoordsFast& shown) {
    constexpr int kLayersOfHeights[] = {63, 1061, 1062};
    for (size_t i = 0; i < cell.features.size(); i++) {
        if (!std::ranges::count(kLayersOfHeights, cell.features[i].TipoCapa)) continue;
        const TPantCoordsFast::Shape& shape = shown.shapes[i];
        // All points of the feature get the one height; atoi makes 0 of a name that doesn't begin
        // with a number.
        std::fill_n(shown.ground.begin() + shape.first, shape.count,
                    float(std::atoi(std::string(cell.NombrePolilinea(cell.features[i])).c_str())));
    }
}

// True: the heights have changed.
bool CalculaAlts(IDCcoord& dc, const TDibVect& cell, TPantCoordsFast& shown) {
    // Heights found earlier stay, and new points start at 0, so the array can be indexed like the
    // points even before a model answers.
    shown.ground.resize(shown.points.size());
    TAltServer* server = dc.alt_server;
    if (!server || !server->FillAltsHayDems()) {
        // Only the first picture after the models have gone reports a change: the ground becomes
        // flat once, and is asked for again when they return.
        const bool closed = std::exchange(shown.withModels, false);
        if (closed) shown.ground.assign(shown.points.size(), 0), shown.groundKnown = false;
        return closed;
    }
    shown.withModels = true;
    if (shown.groundKnown || !server->RestartTimer()) return false;
    // This must precede the loop below, which overwrites a height only where the server has one.
    TakeNamedHeights(cell, shown);  // where no model knows better
    shown.groundKnown = true;
    for (size_t i = 0; i < shown.points.size(); i++) {
        TPuntoCoord place;
        int pending = 0;
        if (dc.Proyeccion()->Proyeccion_a_Coords(shown.points[i], place, -1) &&
            server->FillAltsCoord(place, pending))
            shown.ground[i] = place.alt;
        // A single pending point keeps the whole cell unknown, so a later picture asks for all its
        // points again. A point that can't be unprojected leaves `pending` at 0 and doesn't hold
        // the cell back.
        shown.groundKnown &= pending <= 0;
    }
    server->StopTimer();
    return true;
}

bool ShowsLines() {
    constexpr int kWithoutLines = 2;
    return Config->_3D.RasterizationMode != kWithoutLines;
}

// Sums up whatever of the styles goes into the meshes; a style property that SceneBuilder comes to
// use must be added here, or its changes won't show. The start value tells the four modes apart: 1
// for neither texture nor lines, 2 for texture, 3 for lines, 4 for both.
size_t KeyOfStyles(const TDibVect& cell, const LayerStyles& styles, bool textured) {
    size_t key = 1 + textured + 2 * ShowsLines();
    int previous = -1;
    for (const TPolilineaFast& f : cell.features) {
        // Neighbouring features of one layer count once, which saves looking up the same style for
        // each.
        if (std::exchange(previous, f.TipoCapa) == f.TipoCapa) continue;
        const LayerStyle& style = styles[f.TipoCapa];
        const float height = style.layer ? style.layer->altura : 0;
        for (const size_t part :
             {size_t(style.shows), size_t(style.line.color), size_t(style.fill.color),
              size_t(style.fillOptions), std::hash<float>()(height), std::hash<float>()(style.metres)})
            key = key * 1099511628211u + part;
    }
    // The lowest bit is set, so a key is never 0.
    return key | 1;
}

// Appends the features of one cell to its meshes. These must be empty and the heights filled in
// before the first Add, since the totals of faces and vertices are counted from 0.
class SceneBuilder {
public:
    SceneBuilder(const IDCOpenGL& gl, const TDibVect& cell, TPantCoordsFast& shown,
                 const TStringNomFitx& mapFolder, bool textured)
        : gl_(gl),
          cell_(cell),
          shown_(shown),
          mapFolder_(mapFolder),
          textured_(textured),
          vast_(std::ranges::any_of(shown.shapes, [](const TPantCoordsFast::Shape& shape) {
              // Shapes without points are passed over, as their boxes mean nothing. One wide
              // feature is enough to lay all terrain areas of the cell flat.
              return shape.count && shape.box.Ancho() > kFollowsHills;
          })) {}

    void Add(int index, const LayerStyle& style) {
        const TPolilineaFast& f = cell_.features[index];
        points_ = shown_.Points(index);
        first_ = shown_.shapes[index].first;
        // An empty feature must leave here, since the mean and the minimum below need at least one
        // height.
        if (!style.shows || points_.empty()) return;
        const std::span<const float> below = std::span(shown_.ground).subspan(first_, points_.size());
        // Roofs stand on the mean height of the corners, but walls reach down to the lowest, so
        // that no gap opens on a slope. With corners at 10, 12, 14 and 12 and a layer height of 6,
        // the roof lies at 18 and the walls start at 10.
        const float ground = std::accumulate(below.begin(), below.end(), 0.f) / float(below.size());
        // If AddStored declines, the feature goes on as if it had no record and is drawn by its
        // layer's style.
        if (f.building >= 0 && AddStored(f, cell_.buildings[f.building], ground, std::ranges::min(below)))
            return EndBuilding();
        if (points_.size() < 2) return;
        if (f.IsLine()) return ShowsLines() ? AddLine(f, style) : void();

        if (style.layer && style.layer->altura > 0) {
            const float top = ground + style.layer->altura;
            AddWalls(std::ranges::min(below), std::vector(points_.size(), top), style.line);
            AddRoof(top, style.fill);
            EndBuilding();
        } else if (style.fillOptions & LayerStyle::In3D) {
            if (vast_)
                AddArea(shown_.plain, style.fill, [](const vector2D&) { return 0; });
            else
                AddArea(shown_.faces, style.fill, [&](const vector2D& p) { return GroundAt(p); });
        }
    }

private:
    // The origin is taken off while the numbers are still doubles: near 5,000,000 a float can only
    // step by 0.5, which would make corners jump. PaintCellInScene adds it again by its matrix.
    void Put(Mesh& mesh, const vector2D& p, float height, TColorIG colour) const {
        colour.SetAlpha(255);
        mesh.vertices.push_back({float(p.x - shown_.origin.x), float(p.y - shown_.origin.y), height});
        mesh.colours.push_back(colour.color);
    }

    // Stores running totals, not the size of this building. TakeBuildings can therefore search
    // them and use them directly as counts of vertices to draw. A landmark adds an entry with
    // unchanged totals.
    void EndBuilding() {
        shown_.buildingEnds.push_back(
            {int(shown_.buildings.vertices.size()), int(shown_.textured.vertices.size()), facesOfBuildings_});
    }

    // At a place on the outline, also between its points.
    float GroundAt(const vector2D& p) const {
        // Finds the nearest place on any edge and interpolates between the heights of its ends: a
        // quarter of the way from 10 to 20 it gives 12.5. An edge without length counts as its
        // first point.
        double nearest = INFINITY;
        float height = 0;
        for (size_t i = 0; i < points_.size(); i++) {
            const size_t next = (i + 1) % points_.size();
            const vector2D along = points_[next] - points_[i];
            const double length2 = along.norma2(),
                         share = length2 > 0 ? std::clamp((p - points_[i]) * along / length2, 0.0, 1.0) : 0,
                         away = Distancia2(p, points_[i] + along * share);
            if (away >= nearest) continue;
            nearest = away;
            height = std::lerp(shown_.ground[first_ + i], shown_.ground[first_ + next], float(share));
        }
        return height;
    }

    // Bridges and tunnels run from the storey of one end to that of the other.
    float HeightOfLine(const TPolilineaFast& f, size_t i) const {
        // Needs at least two points, which Add has checked.
        const float share = float(i) / float(points_.size() - 1);
        // With both ends on the first storey the ground between them is ignored, so a bridge runs
        // straight over its valley.
        const bool deck = f.H1 == 1 && f.H2 == 1;
        const float ground =
            deck ? std::lerp(shown_.ground[first_], shown_.ground[first_ + points_.size() - 1], share)
                 : shown_.ground[first_ + i];
        // At the middle of three points, with H1 = 0 and H2 = 1, this is half a storey and the
        // clearance: 2.5 + 0.5 = 3 metres above the ground.
        return ground + kAboveGround + std::lerp(float(f.H1), float(f.H2), share) * kStoreyMetres;
    }

    void AddLine(const TPolilineaFast& f, const LayerStyle& style) {
        const TColorIG colour = style.IsCased() ? style.fill : style.line;
        const auto side = [&](size_t i) {
            // The direction runs from the previous point to the next, so both segments that meet
            // at a bend share the same two corners and the ribbon has no gap there.
            vector2D along = points_[std::min(i + 1, points_.size() - 1)] - points_[i ? i - 1 : 0];
            along.Normalizate();
            return along.perpendicular() * (style.metres / 2);
        };
        // Each segment gives two vertices of a line and, if the road has a width in metres, six of
        // two triangles. Four points thus make 6 vertices in `lines` and 18 in `faces`.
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
        // Stored heights are centimetres, above the mean ground unless the cell says they are
        // absolute. On ground at 100, a top of 1250 and a base of 300 give 112.5 and 103. A base
        // of 0 means down to the lowest corner.
        const float zero = cell_.absoluteHeights ? 0 : ground,
                    top = zero + building.top / kCentimetresPerMetre,
                    base = building.base ? zero + building.base / kCentimetresPerMetre : lowest;
        const size_t count = points_.size();
        // Without a texel for every corner the building is drawn in its plain colour.
        const bool textured = textured_ && building.texelCount >= count;
        std::vector<float> tops(count, top);
        for (size_t i = 0; building.firstHeight >= 0 && i < count; i++)
            tops[i] = zero + cell_.heights[building.firstHeight + i] / kCentimetresPerMetre;
        const TColorIG colour = BuildingColour(building);
        if (f.IsLine()) {
            if (count != 2) return false;
            // A wall has two points but four corners, hence the stricter count of texels.
            AddWall(building, base, tops, colour, textured && building.texelCount == 4);
            return true;
        }
        if (count < 3) return false;
        const bool sloping = building.roofType == CellBuilding::SlopingRoof && count == 4;
        // The roof falls from the edge between corners 0 and 1 to the opposite one at the base.
        // AddWalls then leaves out the wall there, and those at the sides become triangles.
        if (sloping) tops[2] = tops[3] = base;
        AddWalls(base, tops, colour);
        // A level roof goes through AddRoof, which copes with concave outlines. The others need a
        // height or texel for each corner, which the strips don't carry, so they become a fan
        // around corner 0: five corners make three triangles.
        if (!textured && std::ranges::count(tops, tops[0]) == std::ssize(tops))
            return AddRoof(tops[0], colour), true;
        for (size_t i = 2; i < count; i++)
            for (const size_t corner : {size_t{0}, i - 1, i})
                textured
                    ? PutTextured(points_[corner], tops[corner], cell_.texels[building.firstTexel + corner])
                    : Put(shown_.buildings, points_[corner], tops[corner], colour);
        facesOfBuildings_++;
        return true;
    }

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
        for (const int i : {0, 1, 2, 0, 2, 3, 2, 1, 0, 3, 2, 0})  // it has two sides
            textured ? PutTextured(corners[i].first, corners[i].second, cell_.texels[building.firstTexel + i])
                     : Put(shown_.buildings, corners[i].first, corners[i].second, colour);
        facesOfBuildings_++;
    }

    // The feature's name is the path of the file below the map's folder. If no object comes of it,
    // AddStored builds the house from its record.
    bool AddLandmark(const TPolilineaFast& f, float ground) {
        TStringNomFitx file;
        TObjeto3D* object =
            JoinInside(mapFolder_, cell_.NombrePolilinea(f), file) ? Cache3DI.Carga_DIB(file) : nullptr;
        if (object) shown_.landmarks.push_back({object, vector3D(points_[0], ground)});
        return object;
    }

    void AddWalls(float base, const std::vector<float>& tops, TColorIG walls) {
        for (size_t i = 0; i < points_.size(); i++) {
            const size_t next = (i + 1) % points_.size();
            const vector2D a = points_[i], b = points_[next];
            vector2D outwards = (b - a).perpendicular();
            // No wall stands where the edge of a cell cuts a building, or it would show inside the
            // whole one. Edges that don't rise above the base, or have no length, are left out
            // too.
            if (shown_.cutFollows[first_ + i] || std::max(tops[i], tops[next]) <= base ||
                !outwards.Normalizate())
                continue;
            // A copy, because the light changes the colour in place and the next wall must start
            // from the original.
            TColorIG lit = walls;
            gl_.Modifica_Color_Luz(lit, {outwards.x, outwards.y, 0}, false);
            for (const auto& [corner, height] :
                 {std::pair(a, base), {b, base}, {b, tops[next]}, {a, base}, {b, tops[next]}, {a, tops[i]}})
                Put(shown_.buildings, corner, height, lit);
            // These counts feed the budget: a house with four walls and a roof takes 4 * 2 + 1 = 9
            // faces, however many triangles its roof has.
            facesOfBuildings_ += 2;
        }
    }

    void AddRoof(float height, TColorIG colour) {
        AddArea(shown_.buildings, colour, [&](const vector2D&) { return height; });
        facesOfBuildings_++;
    }

    // Its triangles turn like the rings of polygons, so that their upper sides are the front.
    template <class HeightAt>
    void AddArea(Mesh& mesh, TColorIG colour, HeightAt heightAt) const {
        gpc_tristrip strips;
        gpc_polygon_to_tristrip({{{points_.begin(), points_.end()}}}, strips);
        for (const std::vector<vector2D>& strip : strips)
            for (size_t i = 2; i < strip.size(); i++) {
                const vector2D one = strip[i - 1] - strip[i - 2], other = strip[i] - strip[i - 2];
                // Triangles of a strip turn alternately, so the clockwise ones have two corners
                // swapped. For (0,0), (0,1), (1,0) the test is 0 < 1, and they are put as (0,0),
                // (1,0), (0,1).
                const bool turned = one.x * other.y < one.y * other.x;
                for (const size_t corner : {i - 2, turned ? i : i - 1, turned ? i - 1 : i})
                    Put(mesh, strip[corner], heightAt(strip[corner]), colour);
            }
    }

    const IDCOpenGL& gl_;
    const TDibVect& cell_;
    TPantCoordsFast& shown_;
    const TStringNomFitx& mapFolder_;
    const bool textured_, vast_;
    std::span<const vector2D> points_;  // of the feature at hand
    // Where `points_` begins in the cell's arrays; `ground` and `cutFollows` are read from here.
    int first_ = 0;
    int facesOfBuildings_ = 0;
};

void Draw(IDCOpenGL& gl, Mesh& mesh, int vertexCount, int kind) {
    if (vertexCount)
        gl.DrawElementsV_c(mesh.vertices.data(), kGlFloat, reinterpret_cast<int*>(mesh.colours.data()),
                           vertexCount, kind);
}

// The buildings up to the one that uses up the budget.
TPantCoordsFast::BuildingEnd TakeBuildings(const TPantCoordsFast& shown, int& facesLeft) {
    // The totals ascend, so a binary search finds the first that reaches the budget. With totals
    // of 9, 18 and 27 and 12 faces left it takes 18 and leaves -6, and later cells get no
    // buildings.
    if (facesLeft <= 0 || shown.buildingEnds.empty()) return {};
    const auto last =
        std::ranges::lower_bound(shown.buildingEnds, facesLeft, {}, &TPantCoordsFast::BuildingEnd::faces);
    const auto& taken = last == shown.buildingEnds.end() ? shown.buildingEnds.back() : *last;
    facesLeft -= taken.faces;
    return taken;
}

}  // namespace

TColorIG BuildingColour(const CellBuilding& building) {
    // The colour has 16 bits: five of red, six of green, five of blue. The low bits stay 0, so
    // 0xFFFF becomes 248, 252, 248.
    return {building.colour >> 8 & 0xF8, building.colour >> 3 & 0xFC, (building.colour & 0x1F) << 3};
}

void PaintCellInScene(IDCcoord& dc, const TDibVect& cell, TPantCoordsFast& shown, const LayerStyles& styles,
                      const TStringNomFitx& mapFolder, TDibIG* texture, int& facesLeft) {
    if (shown.points.empty()) return;
    IDCOpenGL& gl = *dc.InOpenGL();
    const bool textured = texture && Config->_3D.DrawBuildingTexture;
    const size_t key = KeyOfStyles(cell, styles, textured);
    // CalculaAlts must stand first: behind the comparison it would be skipped whenever a style has
    // changed, and the builder would work without current heights.
    if (CalculaAlts(dc, cell, shown) || key != shown.sceneKey) {
        shown.sceneKey = key;
        shown.origin = shown.points[0];
        shown.plain = shown.faces = shown.lines = shown.buildings = {};
        shown.textured = {};
        shown.buildingEnds.clear();
        shown.landmarks.clear();
        SceneBuilder builder(gl, cell, shown, mapFolder, textured);
        for (int i = 0; i < int(cell.features.size()); i++) builder.Add(i, styles[cell.features[i].TipoCapa]);
    }
    dc.SetPen(TColoresIG::Black);
    gl.UnBindTexture();
    gl.CullFace(0);
    gl.Push2MatrixMult(TMatriz4Desp({shown.origin.x, shown.origin.y, 0}));
    gl.SetDepthTest(false);  // it is the lowest of all, and its areas lie in one plane
    Draw(gl, shown.plain, int(shown.plain.vertices.size()), kGlTriangles);
    gl.SetDepthTest(true);
    Draw(gl, shown.faces, int(shown.faces.vertices.size()), kGlTriangles);
    Draw(gl, shown.lines, int(shown.lines.vertices.size()), kGlLines);
    // One end serves both the plain and the textured mesh, so a building's walls and its roof are
    // drawn or left out together.
    const TPantCoordsFast::BuildingEnd end = TakeBuildings(shown, facesLeft);
    gl.CullFace(-1);  // no back wall shines through the rim of a roof
    Draw(gl, shown.buildings, end.vertices, kGlTriangles);
    gl.CullFace(0);
    // Textured vertices exist only if there was a texture when the meshes were made. The key
    // includes that, so `texture` isn't null here.
    if (end.texturedVertices && gl.BindTexture(*texture, false, false)) {
        gl.SetMatrixTextureInts(1, 1);
        gl.DrawElementsV_t(shown.textured.vertices.data(), kGlFloat, shown.textured.texels.data(), kGlFloat,
                           end.texturedVertices, kGlTriangles, 0);
        gl.UnBindTexture();
    }
    // Landmarks hold full coordinates of the plane, so the shift by the origin must end before
    // they are drawn.
    gl.Pop2Matrix();
    for (const TPantCoordsFast::Landmark& landmark : shown.landmarks)
        landmark.object->Pinta(landmark.place, gl, 0, 1, 0, 1, 0);
}
