/*
 * Turns the arguments of single drawing commands into points and sizes, and paints them with
 * OpenGL. Lee of a shape splits its text into fields, throws when there are too few and keeps the
 * geometry, so Pinta never goes back to the text. Flat faces get one colour from their normal,
 * while cones and ellipsoids hand IDCOpenGL a shaded mode. Push and pop pieces draw nothing: they
 * change the modelview matrix for what is painted after them, so the pieces must be painted in the
 * order of reading. Both phases count the open pushes in the owner.
 */
#include "dem3d/objects/TElementoObj3D.h"

#include <GL/gl.h>

#include <numbers>

#include "base/TLectorFormulas.h"
#include "dem3d/objects/TObjeto3D.h"
#include "dem3d/objects/TTexturas3Di.h"
#include "drawing/opengl/IDCOpenGL.h"

namespace {

enum RenderMode { RENDER_Filled = 0, RENDER_Shaded = 2, RENDER_Wires = 3 };
constexpr int kSelectedWidening = 3, kSphereSteps = 8, kRimPoints = 16;
constexpr double kAround = 1.05;  // wires lie just outside their solid
constexpr double kTurn = 2 * std::numbers::pi;

// Works on a copy, because the first point is added again at the end to close the ring. There must
// be at least one point.
void PaintOutline(IDCOpenGL& gl, std::vector<vector3D> points, int width) {
    points.push_back(points.front());
    gl.LineWidth(float(width));
    gl.Polyline(points.data(), int(points.size()));
}

}  // namespace

vector3D TElementoObj3D::Lee_Punto(const DString& text) {
    vector3D point(0, 0, 0);
    TLectorFormulas::Lee_Vector(text, point);
    return point;
}

std::vector<DString> TElementoObj3D::Fields(const DString& text, const char* separator, int most) {
    VectorS<DString> words;
    text.Separa_En_Palabras(separator, words, most, true);
    std::vector<DString> fields;
    for (const DString& word : words) fields.push_back(word);
    // The last field takes the rest, so a closing separator would stay in it: with at most two
    // fields, "a:b:" leaves "b:", which is cut to "b" here.
    if (!fields.empty() && fields.back().View().ends_with(separator)) fields.back().Ultimo_Caracter() = 0;
    return fields;
}

std::vector<DString> TElementoObj3D::Exactly(int count, const DString& text, const char* complaint) {
    std::vector<DString> fields = Fields(text, ":", count);
    // Too many fields don't fail, they stay joined in the last one: for a count of 3, "a:b:c:d"
    // gives "a", "b" and "c:d".
    if (std::ssize(fields) != count) throw TXErrorObjeto3D{complaint};
    return fields;
}

bool TElementoObj3D::Busca_punts(IDCOpenGL& gl, const vector2D& pixel, int& point) const {
    constexpr double kReach = 8;
    for (size_t i = 0; i < points.size(); i++) {
        vector2D at;
        bool visible;
        gl.cvar_a2D(points[i], at, visible, true);
        // Adds the horizontal and vertical distances: 5 across and 2 down make 7 and hit, 4 and 4
        // make 8 and miss. The first point within reach wins, even if a later one is nearer, and
        // `point` keeps its value on a miss.
        if (std::abs(at.x - pixel.x) + std::abs(at.y - pixel.y) < kReach) return point = int(i), true;
    }
    return false;
}

void TElementoObj3D::Pinta_Punt_Select(IDCOpenGL& gl, int point) const {
    constexpr double kAxisLength = 30;
    if (point < 0 || point >= std::ssize(points)) return;
    // Black and a width of 1 stay set afterwards, so a piece draws its own lines before it calls
    // this.
    gl.SetColor(TColoresIG::Black);
    gl.LineWidth(1);
    gl.PintaEjes(points[size_t(point)], kAxisLength);
}

void TElementoObj3D::SetShadedColour(IDCOpenGL& gl, const vector3D& normal, bool twoSided) const {
    // Shades a copy. `colour` is the starting point of each painting and would drift from one to
    // the next if it were changed itself.
    TColorIG shaded = colour;
    luz2.Modifica_Color_Luz(shaded, normal, twoSided);
    gl.SetColor(shaded);
}

TTexturaIG* TElementoObj3D::Texture(IDCOpenGL& gl) const {
    // Loading needs the drawing context, so it is asked for while painting and not in Lee. A
    // picture without size counts as none, and the piece is then painted plain.
    if (texture) texture->CargaTextura(gl);
    return texture && texture->texture.size > 0 ? &texture->texture : nullptr;
}

void TElementoObj3D::PaintFace(IDCOpenGL& gl, const std::vector<vector2D>& textureCoordinates) const {
    // Texture is called only when the coordinates suffice, so a triangle, which passes none,
    // doesn't load its picture.
    TTexturaIG* picture = textureCoordinates.size() >= points.size() ? Texture(gl) : nullptr;
    if (picture)
        gl.Polygon_Textura(points.data(), textureCoordinates.data(), int(points.size()), *picture, false);
    else
        gl.Polygon(points.data(), int(points.size()), nullptr, RENDER_Filled, false);
}

// ---- Faces

void TElementoTriang3D::ReadCorners(int count, const DString& arguments, const char* complaint) {
    for (const DString& field : Exactly(count, arguments, complaint)) points.push_back(Lee_Punto(field));
    // Two successive edges give the normal: (0,0,0), (1,0,0), (1,1,0) have the edges (1,0,0) and
    // (0,1,0), and so the normal (0,0,1). Reversing the corners turns it round. A fourth corner
    // has no say in it.
    normal = Producto_Vectorial(points[1] - points[0], points[2] - points[1]);
    normal.Normalizate();
}

// A quad shows its texture whole, with the picture's top left corner at its first one.
void TElementoTriang3D::Pinta(IDCOpenGL& gl, bool selected, int selectedPoint) {
    SetShadedColour(gl, normal, true);
    PaintFace(gl, points.size() == 4 ? std::vector<vector2D>{{0, 1}, {1, 1}, {1, 0}, {0, 0}}
                                     : std::vector<vector2D>());
    if (!selected) return;
    gl.SetColor(TColoresIG::Black);
    // Drawn after the face, so that it lies over the filled colour; a width of 1 becomes 4.
    PaintOutline(gl, points, width + kSelectedWidening);
    Pinta_Punt_Select(gl, selectedPoint);
}

void TElementoPolygon3D::Pinta(IDCOpenGL& gl, bool, int) {
    SetShadedColour(gl, normal, true);
    PaintFace(gl, textureCoordinates);
}

// ---- Solids

void TElementoCono3D::ReadTube(const std::vector<DString>& fields) {
    points = {Lee_Punto(fields[0]), Lee_Punto(fields[1])};
    // With three fields back() is fields[2] again, which gives a cylinder the same radius at both
    // ends; a cone's fourth field is its second radius.
    radius[0] = fields[2].atof(), radius[1] = fields.back().atof();
}

void TElementoCono3D::Pinta(IDCOpenGL& gl, bool selected, int selectedPoint) {
    gl.SetColor(colour);
    if (owner->solid)
        gl.Cilindro(points[0], points[1], radius[0], radius[1], colour, RENDER_Shaded, Texture(gl));
    // When the owner isn't solid the wires are all there is to see; on a solid they only mark the
    // selection.
    if (owner->solid && !selected) return;
    selected ? gl.SetColor(TColoresIG::Black) : gl.LineWidth(float(width));
    gl.Cilindro(points[0], points[1], radius[0] * kAround, radius[1] * kAround,
                selected ? TColoresIG::Black : colour, RENDER_Wires, nullptr);
    Pinta_Punt_Select(gl, selectedPoint);
}

void TElementoElipsoide3D::Lee(const DString& arguments, DString&) {
    const std::vector<DString> fields = Exactly(6, arguments, "Error reading Ellipsoid");
    points = {Lee_Punto(fields[0])};
    firstAxis = Lee_Punto(fields[1]), secondAxis = Lee_Punto(fields[2]);
    radii = {fields[3].atof(), fields[4].atof(), fields[5].atof()};
}

void TElementoEsfera3D::Lee(const DString& arguments, DString&) {
    const std::vector<DString> fields = Exactly(2, arguments, "Error reading Sphere");
    points = {Lee_Punto(fields[0])};
    // Three equal radii let the inherited Pinta draw a ball with the default axes.
    radii = vector3D(1, 1, 1) * fields[1].atof();
}

void TElementoElipsoide3D::Pinta(IDCOpenGL& gl, bool selected, int) {
    gl.SetColor(colour);
    gl.Esfera3(points[0], firstAxis, radii.x, secondAxis, radii.y, radii.z, colour, RENDER_Shaded,
               Texture(gl), true, kSphereSteps, nullptr);
    if (!selected) return;
    gl.SetColor(TColoresIG::Black);
    gl.Esfera(points[0], radii.x * kAround, TColoresIG::Black, RENDER_Wires, kSphereSteps);
}

void TElementoPrisma3D::SetBox(const vector3D& centre, const vector3D& size) {
    // Points 0 to 3 go round the lower side and 4 to 7 lie above them in the same order. Around
    // the origin with size (2,4,6), point 0 is (-1,-2,-3) and point 6 is (1,2,3).
    for (const double z : {-0.5, 0.5})
        for (const vector2D& corner :
             {vector2D(-0.5, -0.5), vector2D(0.5, -0.5), vector2D(0.5, 0.5), vector2D(-0.5, 0.5)})
            points.push_back(centre + vector3D(corner.x * size.x, corner.y * size.y, z * size.z));
}

void TElementoPrisma3D::Lee(const DString& arguments, DString&) {
    const std::vector<DString> fields = Exactly(3, arguments, "Error reading Prism");
    SetBox(Lee_Punto(fields[0]), Lee_Punto(fields[1]));
}

void TElementoCubo3D::Lee(const DString& arguments, DString&) {
    const std::vector<DString> fields = Exactly(3, arguments, "Error reading CUBE");
    SetBox(Lee_Punto(fields[0]), vector3D(1, 1, 1) * fields[1].atof());
}

void TElementoPrisma3D::Pinta(IDCOpenGL& gl, bool, int) {
    // The indices depend on the order in SetBox, where adding 4 to a lower corner gives the one
    // above it. The normals can be constants because the edges run parallel to the axes.
    static constexpr struct {
        size_t a, b, c, d;
        vector3D normal;
    } kFaces[] = {{0, 1, 2, 3, {0, 0, -1}}, {4, 5, 6, 7, {0, 0, 1}}, {0, 1, 5, 4, {0, -1, 0}},
                  {1, 2, 6, 5, {1, 0, 0}},  {2, 3, 7, 6, {0, 1, 0}}, {0, 3, 7, 4, {-1, 0, 0}}};
    for (const auto& face : kFaces) {
        SetShadedColour(gl, face.normal, true);
        gl.Rectangle(points[face.a], points[face.b], points[face.c], points[face.d]);
    }
}

// ---- Lines and circles

void TElementoLinea::Lee(const DString& arguments, DString&) {
    for (const DString& field : Exactly(2, arguments, "Error reading LINE"))
        points.push_back(Lee_Punto(field));
}

void TElementoLinea::Pinta(IDCOpenGL& gl, bool selected, int selectedPoint) {
    gl.SetColor(colour);
    gl.LineWidth(float(width + (selected ? kSelectedWidening : 0)));
    gl.Line(points[0], points[1]);
    // Takes the widening back even when no point is marked, so that it doesn't carry over to what
    // is drawn next.
    gl.LineWidth(float(width));
    Pinta_Punt_Select(gl, selectedPoint);
}

void TElementoCircle::Lee(const DString& arguments, DString&) {
    const std::vector<DString> fields = Exactly(3, arguments, "Error reading CIRCLE");
    centre = Lee_Punto(fields[0]), normal = Lee_Punto(fields[1]);
    // Where the rim starts doesn't matter, as long as the spoke is perpendicular to the normal. It
    // must have length 1 before the radius multiplies it.
    vector3D spoke = normal.Una_Perpendicular();
    spoke.Normalizate();
    // Sixteen steps of 22.5 degrees, so point 4 is a quarter turn from point 0. The start isn't
    // repeated at the end; PaintOutline closes the ring.
    for (int i = 0; i < kRimPoints; i++)
        points.push_back(centre + TMatriz4Giro(normal, i * kTurn / kRimPoints) * (spoke * fields[2].atof()));
}

void TElementoCircle::Pinta(IDCOpenGL& gl, bool selected, int) {
    gl.SetColor(colour);
    PaintOutline(gl, points, width + (selected ? kSelectedWidening : 0));
}

void TElementoDisco::Pinta(IDCOpenGL& gl, bool selected, int) {
    SetShadedColour(gl, normal, false);
    // A selected disc is shown as a wheel of rim and spokes, without its face or picture.
    if (selected) {
        PaintOutline(gl, points, width);
        for (const vector3D& rim : points) gl.Line(centre, rim);
        return;
    }
    std::vector<vector2D> textureCoordinates;
    // Must use the same angles as the rim in Lee. Point 0 gets (1, 0.5) and point 4 gets (0.5, 0):
    // the disc shows the circle that just fits in the picture.
    for (int i = 0; i < kRimPoints; i++)
        textureCoordinates.push_back(
            vector2D(1 + std::cos(i * kTurn / kRimPoints), 1 - std::sin(i * kTurn / kRimPoints)) / 2);
    PaintFace(gl, textureCoordinates);
}

// ---- Matrices

void TElementoPush::SetPushMatrix(const TMatriz4& value) {
    constexpr int kDeepestNesting = 24;  // OpenGL promises 32, and the view needs some
    // With 24 levels open the next one is refused. Levels that were closed by a POP don't count.
    if (owner->pushes >= kDeepestNesting) throw TXErrorObjeto3D{"Too many PUSH commands"};
    matrix = value;
    owner->pushes++;
}

void TElementoPushScale::Lee(const DString& arguments, DString&) {
    constexpr double kLeastScale = 0.00001;
    // Zero and negative values count as 1 too; a scale of zero would shrink all that follows to
    // one point.
    SetPushMatrix(TMatriz4Escala(arguments.atof() < kLeastScale ? 1 : arguments.atof()));
}

void TElementoPushTurn::Lee(const DString& arguments, DString&) {
    const std::vector<DString> fields = Fields(arguments, "|", 2);
    if (fields.size() != 2) throw TXErrorObjeto3D{"Error PUSHTURN command"};
    // The text is an axis and degrees: "[0,0,1]|90" gives 90 * kTurn / 360, a quarter turn in
    // radians.
    SetPushMatrix(TMatriz4Giro(Lee_Punto(fields[0]), fields[1].atof() * kTurn / 360));
}

void TElementoPush::Pinta(IDCOpenGL&, bool, int) {
    double columns[16];
    matrix.llena16(columns);
    // The matrix mode decides which stack is pushed. TElementoPop doesn't set it again, so what is
    // painted in between must leave it on the modelview.
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    glMultMatrixd(columns);
    owner->pushes++;
}

void TElementoPop::Lee(const DString&, DString&) {
    // A POP without an open push would undo a matrix that isn't the object's own, so reading
    // stops.
    if (owner->pushes == 0) throw TXErrorObjeto3D{"Error invalid POP command"};
    owner->pushes--;
}

void TElementoPop::Pinta(IDCOpenGL&, bool, int) {
    // The same rule while painting: glPopMatrix runs only for a level that the counter says is
    // open.
    if (owner->pushes <= 0) return;
    glPopMatrix();
    owner->pushes--;
}
