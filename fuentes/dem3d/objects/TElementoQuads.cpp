/*
 * Builds surfaces as a grid of quads by sweeping a profile, either along a path with a scale at
 * each point or round an axis. Lee makes one moved copy of the profile for each step, and
 * Crea_Quads joins neighbouring copies and works out normals and texture coordinates. Pinta then
 * draws from that stored grid alone. The texture must be known before Lee, since the coordinates
 * that Pinta looks up for a picture are made only then. Input that can't be used adds to `error`
 * and leaves the grid empty.
 */
#include "dem3d/objects/TElementoQuads.h"

#include <GL/gl.h>

#include <algorithm>
#include <numbers>

#include "drawing/opengl/IDCOpenGL.h"

namespace {

int MostInserted(double ratio) {
    return ratio < 0.2 ? 5 : ratio < 0.3 ? 4 : ratio < 0.4 ? 3 : ratio < 0.6 ? 2 : 1;
}

// Turns a running length into a texture coordinate from 0 to 1. When all points coincide the total
// is 0, and 0 is returned instead of dividing by it.
double Share(const std::vector<double>& distances, size_t i) {
    return distances.back() > 0 ? distances[i] / distances.back() : 0;
}

}  // namespace

// ---- Profiles and paths

void TElementoPolilinea::Lee(const DString& text, DString& error) {
    const std::vector<DString> fields = Fields(text, ":");
    // Leaves `points` empty on failure, which is how the callers notice it.
    if (fields.size() < 2) return void(error << "Error reading POLYLINE \r\n");
    for (const DString& field : fields) points.push_back(Lee_Punto(field));
}

bool TElementoPolilinea::LeeEscalar(const DString& text, std::vector<double>& scales, DString& error) {
    const std::vector<DString> fields = Fields(text, ":");
    if (fields.size() < 4) return error << "Error reading POLYLINE Number \r\n", false;
    // Points and scales take turns: "[0,0,0]:1:[0,0,5]:0.5" gives two points with the scales 1 and
    // 0.5. A last point without a scale is dropped, so both lists stay equally long.
    for (size_t i = 0; i + 1 < fields.size(); i += 2) {
        points.push_back(Lee_Punto(fields[i]));
        scales.push_back(fields[i + 1].atof_formula());
    }
    return true;
}

void TElementoPolilinea::Pinta(IDCOpenGL& gl, bool, int selectedPoint) {
    gl.SetColor(colour);
    gl.Polyline(points.data(), int(points.size()));
    Pinta_Punt_Select(gl, selectedPoint);
}

// Running lengths from the first point: gaps of 3 and 4 give 0, 3, 7.
std::vector<double> TElementoPolilinea::Calcula_Distancias() const {
    std::vector<double> distances(points.size());
    for (size_t i = 1; i < points.size(); i++)
        distances[i] = distances[i - 1] + distancia(points[i - 1], points[i]);
    return distances;
}

// Adds the cross products of neighbouring points, seen from the origin, so the direction tells
// which way round the profile runs. It isn't brought to length 1; Lee needs only the sign of a
// product with it.
vector3D TElementoPolilinea::Calcula_Normal() const {
    vector3D normal(0, 0, 0);
    for (size_t i = 1; i < points.size(); i++) normal = normal + Producto_Vectorial(points[i - 1], points[i]);
    return normal;
}

void TElementoPolilinea::Deforma(const vector3D& origin, const vector3D& offset, double factor) {
    // The scale works about the profile's own origin, before the shifts: (2,0,0) at 0.5 with
    // origin (1,1,1) and offset (0,0,10) becomes (2,1,11).
    for (vector3D& point : points) point = origin + point * factor + offset;
}

void TElementoPolilinea::Inserta_Interpolando(int first, int count, std::vector<double>& scales) {
    if (first < 1 || first >= std::ssize(points) || scales.size() != points.size()) return;
    const size_t at = size_t(first);
    // Copies, because the inserts below move the elements and may reallocate the vectors.
    const vector3D from = points[at - 1], to = points[at];
    const double fromScale = scales[at - 1], toScale = scales[at];
    // Runs backwards since each insert goes in at the same place and pushes the earlier ones
    // behind it. A count of 3 ends with the shares 0.25, 0.5, 0.75 in that order.
    for (int i = count; i >= 1; i--) {
        const double share = double(i) / (count + 1);
        points.insert(points.begin() + first, from + (to - from) * share);
        scales.insert(scales.begin() + first, std::lerp(fromScale, toScale, share));
    }
}

// ---- The grid of quads

void TElementoQuads::Anyade_Puntos_AntiTrapecios(TElementoPolilinea& line, std::vector<double>& scales) {
    // Splits segments whose scale changes sharply, so that each quad tapers less and its texture
    // is spread more evenly. `scales` must have one entry for each point, and grows along with
    // them.
    constexpr double kShortestShare = 0.2, kLeastLength = 0.00001, kLeastScale = 0.001, kSharpRatio = 0.7;
    if (line.points.size() < 2) return;
    // A fifth of the average segment length, worked out once before any point is added.
    const double shortest =
        line.Calcula_Distancias().back() * kShortestShare / double(line.points.size() - 1);
    // Written as a negation so that a NaN length is refused too, along with zero and infinite
    // ones.
    if (!(shortest >= kLeastLength && std::isfinite(shortest))) return;
    for (size_t i = 1; i < line.points.size(); i++) {
        const double smaller = std::min(scales[i - 1], scales[i]),
                     larger = std::max(scales[i - 1], scales[i]);
        if (!(larger > kLeastScale && smaller / larger < kSharpRatio)) continue;
        // A segment cut by n points has n + 1 pieces, hence the - 1: one that is 4 times the
        // shortest length has room for 3. Rounding down keeps the pieces from being shorter than
        // that.
        const double room = distancia(line.points[i - 1], line.points[i]) / shortest - 1;
        const int count = int(std::clamp<double>(room, 0, MostInserted(smaller / larger)));
        line.Inserta_Interpolando(int(i), count, scales);
        // Steps over the new points, which would otherwise be looked at, and perhaps split, again.
        i += size_t(count);
    }
}

// Each section must have as many points as profile_, and `along` one entry for each section.
void TElementoQuads::Crea_Quads(const std::vector<TElementoPolilinea>& sections,
                                const std::vector<double>& along) {
    constexpr double kLeastNormal = 0.001;
    const std::vector<double> across = profile_.Calcula_Distancias();
    const size_t perSection = across.size();
    for (size_t j = 0; j < sections.size(); j++) {
        points.insert(points.end(), sections[j].points.begin(), sections[j].points.end());
        for (size_t i = 0; i < perSection; i++) {
            // The grid is stored section by section. With 3 points in each, point 1 of section 0
            // starts the quad 1, 2, 5, 4.
            const size_t corner = j * perSection + i;
            if (texture) textureCoordinates.emplace_back(Share(along, j), Share(across, i));
            if (j + 1 < sections.size() && i + 1 < perSection)
                quads.push_back({corner, corner + 1, corner + perSection + 1, corner + perSection});
        }
    }

    normals.assign(points.size(), vector3D(0, 0, 0));
    for (const TQuadExtr& quad : quads) {
        // Neighbouring quads share their corners, so adding up the face normals there gives a
        // rounded look.
        vector3D face =
            Producto_Vectorial(points[quad[1]] - points[quad[0]], points[quad[2]] - points[quad[1]]);
        // A nearly flat quad keeps its tiny normal: it hardly weighs in the sum, and scaling it up
        // would magnify rounding errors.
        if (face.norma() > kLeastNormal) face.Normalizate();
        for (const size_t corner : quad)
            normals[corner] = invertedNormals ? normals[corner] - face : normals[corner] + face;
    }
    for (vector3D& normal : normals) normal.Normalizate();
}

void TElementoQuads::Pinta(IDCOpenGL& gl, bool selected, int) {
    TTexturaIG* picture = Texture(gl);
    if (picture) gl.Enable_Textura(*picture);
    // Has to come before glBegin, like the texture; up to glEnd OpenGL accepts only vertex data.
    gl.glShadeModel_Smooth(true);
    glBegin(GL_QUADS);
    for (const TQuadExtr& quad : quads) {
        for (const size_t corner : quad) {
            TColorIG shaded = colour;
            luz2.Modifica_Color_Luz(shaded, normals[corner], false);
            glColor3ub(GLubyte(shaded.Red()), GLubyte(shaded.Green()), GLubyte(shaded.Blue()));
            if (picture) glTexCoord2d(textureCoordinates[corner].x, textureCoordinates[corner].y);
            gl.AddVertex(points[corner]);
        }
    }
    glEnd();
    if (picture) gl.Disable_Textura(*picture);
    if (!selected) return;
    gl.SetColor(TColoresIG::White);
    for (size_t i = 0; i < points.size(); i++) gl.Line(points[i], points[i] + normals[i]);
}

// ---- Along a path

void TElementoXtrusion::Lee(const DString& arguments, DString& error) {
    enum { Origin, Profile, Path, Orientation, Count };
    constexpr size_t kMostPoints = 4'000'000;
    const std::vector<DString> fields = Fields(arguments, "|", Count);
    std::vector<double> scales;
    if (fields.size() > Profile) profile_.Lee(fields[Profile], error);
    // Checked after the profile is read, so that one reading can report both errors.
    if (fields.size() <= Path) return void(error << "XTRUSION: Needs three fields separated by | \r\n");
    if (profile_.points.size() < 2 || !path_.LeeEscalar(fields[Path], scales, error)) return;
    origin_ = Lee_Punto(fields[Origin]);
    if (texture) Anyade_Puntos_AntiTrapecios(path_, scales);
    // Counts the inserted path points too, and stops before the sections are allocated.
    if (profile_.points.size() * path_.points.size() > kMostPoints)
        return void(error << "XTRUSION: Too many points\r\n");
    // An explicit orientation wins, and 0 or less inverts. Otherwise a profile that runs
    // counterclockwise, seen against the direction of the path's first step, has its normals
    // outside already; any other is inverted.
    invertedNormals = fields.size() > Orientation
                          ? fields[Orientation].atoi() <= 0
                          : !((path_.points[1] - path_.points[0]) * profile_.Calcula_Normal() > 0);

    // profile_ itself stays undeformed: Crea_Quads measures it and Pinta shows it.
    std::vector<TElementoPolilinea> sections(scales.size(), profile_);
    for (size_t i = 0; i < sections.size(); i++) sections[i].Deforma(origin_, path_.points[i], scales[i]);
    Crea_Quads(sections, path_.Calcula_Distancias());
}

// The selected point counts the fields of its line: the origin, the profile, the path with its scales.
void TElementoXtrusion::Pinta(IDCOpenGL& gl, bool selected, int selectedPoint) {
    if (texture) colour = TColoresIG::White;
    TElementoQuads::Pinta(gl, selected, -1);
    if (!selected) return;
    // With 4 profile points, field 5 gives 0 and field 6, its scale, gives 1; halved, both mark
    // path point 0. Negative values are sorted out below, because -1 / 2 is 0 in C++ and would
    // mark that point as well.
    const int onPath = selectedPoint - int(profile_.points.size()) - 1;
    TElementoPolilinea origin(owner);
    origin.points = {vector3D(0, 0, 0)};
    glPushMatrix();
    // Profile and path are stored relative to the origin, unlike the grid, which already includes
    // it.
    glTranslated(origin_.x, origin_.y, origin_.z);
    origin.Pinta(gl, true, selectedPoint);
    profile_.Pinta(gl, true, selectedPoint - 1);
    path_.Pinta(gl, true, onPath < 0 ? -1 : onPath / 2);
    glPopMatrix();
}

// ---- Round an axis

void TElementoRevolution::Lee(const DString& arguments, DString& error) {
    enum { From, To, Profile, Count };
    constexpr int kSteps = 16;
    const std::vector<DString> fields = Fields(arguments, "|", Count);
    if (fields.size() < Count) return void(error << "REVOLUTION: Needs three fields separated by | \r\n");
    axisFrom_ = Lee_Punto(fields[From]), axisTo_ = Lee_Punto(fields[To]);
    profile_.Lee(fields[Profile], error);
    if (profile_.points.size() < 2) return;
    // With an axis of length 1, the norm of the cross product is the distance from the axis, which
    // serves as the scale here.
    if (vector3D axis = axisTo_ - axisFrom_; texture && axis.Normalizate()) {
        std::vector<double> radii;
        for (const vector3D& point : profile_.points)
            radii.push_back(Producto_Vectorial(point - axisFrom_, axis).norma());
        Anyade_Puntos_AntiTrapecios(profile_, radii);
    }

    // One section more than there are steps. The last lies on the first but is separate, so that
    // its texture coordinate can be 1 where the first has 0.
    std::vector<TElementoPolilinea> sections(kSteps + 1, profile_);
    std::vector<double> along;
    for (TElementoPolilinea& section : sections) {
        along.push_back(double(along.size()));
        // The step number doubles as the angle: section 4 of 16 is turned by 90 degrees.
        const TMatriz4Giro turn(axisFrom_, axisTo_, along.back() * 2 * std::numbers::pi / kSteps);
        for (vector3D& point : section.points) point = turn * point;
    }
    Crea_Quads(sections, along);
}

void TElementoRevolution::Pinta(IDCOpenGL& gl, bool selected, int) {
    TElementoQuads::Pinta(gl, selected, -1);
    if (selected) gl.Line(axisFrom_, axisTo_);
}
