/*
 * Reads a 3D object by its file extension, paints it and looks up the vertex under a pixel.
 * Painting goes from Pinta, which places the object, to Record and Pinta_Elementos when there is
 * no usable display list; otherwise the list is just played. So list_ stands between the elements
 * and the screen, and Clear drops both together. Objects that wait for painting are kept sorted by
 * depth in a separate list.
 */
#include "dem3d/objects/TObjeto3D.h"

#include <GL/gl.h>

#include <algorithm>
#include <numbers>

#include "base/MessageBoxCodes.h"
#include "base/threads/TProcesosLentos.h"
#include "dem3d/objects/TElementoObj3D.h"
#include "dem3d/objects/TObjeto3Dmatrix.h"
#include "dem3d/objects/TTexturas3Di.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"

namespace {

constexpr double kDegree = std::numbers::pi / 180, kSteepestPitch = 60;

// Once in a run, when the painting is over.
void TellFailure(int step, const TStringNomFitx& file) {
    // The exchange marks the failure as told before the message goes out, so an object that fails
    // at each repaint doesn't bring up a box each time.
    static bool told = false;
    if (std::exchange(told, true) || !TProcesosLentosCB::Publish) return;
    const DString text = DString("Undefined critical in TObjeto3D::Pinta tr=") << step << " " << file;
    TProcesosLentosCB::Publish([text] { ElemsIO.MessageBoxIO(text, "VarnoGPS", MB_Information); });
}

}  // namespace

TObjeto3D::TObjeto3D() : textures(std::make_unique<TTexturas3Di>()) {}
TObjeto3D::~TObjeto3D() = default;

void TObjeto3D::Clear() {
    elements.clear();
    *textures = {};
    // Without a list the next Pinta records the new elements.
    list_ = nullptr;
    scale = 1;
    pushes = 0;
    transparent_ = false;
}

bool TObjeto3D::Lee(const TStringNomFitx& name, DString& error, TMonitorProc* monitor) {
    if (!name.es_extension("3di") && !name.es_extension("wrl") && !name.es_extension("kml")) {
        error = DString("Format unknown: ") << name;
        return false;
    }
    const bool read = name.es_extension("3di")   ? Lee_3DI(name, error, monitor)
                      : name.es_extension("wrl") ? Lee_WRL(name, error, monitor)
                                                 : Lee_KML(name, error, monitor);
    if (!read) return false;
    // A missing matrix file is no failure of the reading: the pointer goes back to null and Pinta
    // leaves out the multiplication.
    matrix = std::make_unique<TObjeto3Dmatrix>();
    if (!matrix->Lee(name)) matrix = nullptr;
    return true;
}

bool TObjeto3D::Lee_KML(const TStringNomFitx& name, DString& error, TMonitorProc*) {
    // Success means only that the file could be opened as text; no line of it is read.
    error = "";
    return TFicheroZKV().Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error);
}

// Loaded at the first call and owned by the object. After a failure icon_ is null again, so the
// next call tries the file once more.
TDibIGyMask* TObjeto3D::GetIcon2D() {
    if (icon_) return icon_.get();
    TStringNomFitx name = DString(file) << ".bmp";
    FindInAnyCase(TStringNomFitx(name), name);
    icon_ = std::make_unique<TDibIGyMask>();
    if (DString ignored; !icon_->Lee(name, ignored)) icon_ = nullptr;
    return icon_.get();
}

void TObjeto3D::IncreInfoEstado(TEstadoTexturas& state) const {
    for (const auto& texture : textures->all) texture->texture.IncreInfoEstado(state);
}

// ---- Painting

void TObjeto3D::Pinta(const vector3D& position, IDCOpenGL& gl, float heading, float size, float pitch,
                      float verticalScale, float roll) {
    constexpr int kDrawingStep = 4;
    const TLuzNormals light = std::exchange(gl.light, luz2);
    const double s = size * scale;
    glMatrixMode(GL_MODELVIEW);
    glPushMatrix();
    // OpenGL applies the last call first: a vertex goes through the object's own matrix, then the
    // centre moves to the origin, then come pitch, roll, heading, scale and position. Another
    // order would turn the object about a point other than its centre.
    glTranslated(position.x, position.y, position.z);
    // With size 2, scale 1.5 and verticalScale 2, x and y grow 3 times and z 6 times.
    glScaled(s, s, verticalScale * s);
    glRotated(heading / kDegree, 0, 0, 1);
    // A roll of 60 degrees gives -30 about y, which turns +x towards +z.
    glRotated(roll * -0.5 / kDegree, 0, 1, 0);
    glRotated(std::clamp(pitch / kDegree, -kSteepestPitch, kSteepestPitch), 1, 0, 0);
    glTranslated(-centre.x, -centre.y, -centre.z);
    gl.UnBindTexture();
    gl.SetDepthTest(true);
    gl.SetBlend(false);
    if (matrix) glMultMatrixd(matrix->columns);
    try {
        if (!list_ || !list_->Has()) Record(gl);
        gl.PlayLista(*list_);
    } catch (...) {
        // Record ends the list only on its normal way out. After an exception from an element it
        // is ended here, or the GL calls that follow would go into the list too.
        if (list_) gl.EndRecLista(*list_);
        TellFailure(kDrawingStep, file);
    }
    // glPopMatrix acts on the current mode, so the mode is set again before the push from above is
    // undone.
    glMatrixMode(GL_MODELVIEW);
    glPopMatrix();
    gl.light = light;
}

// The textures come first: inside the list they would be sent again with each picture.
void TObjeto3D::Record(IDCOpenGL& gl) {
    list_ = std::make_unique<TListaIG>();
    for (const auto& texture : textures->all) texture->CargaTextura(gl);
    gl.StartRecLista(*list_, false);
    Pinta_Elementos(gl);
    gl.EndRecLista(*list_);
}

void TObjeto3D::Pinta_Elementos(IDCOpenGL& gl) {
    glMatrixMode(GL_TEXTURE);
    glPushMatrix();
    glLoadIdentity();
    glMatrixMode(GL_MODELVIEW);
    pushes = 0;
    for (const auto& element : elements) {
        const bool selected = selectedLine >= 0 && selectedLine == element->line;
        element->Pinta(gl, selected, selected ? selectedPoint : -1);
    }
    // Undoes what the elements left pushed. It must come before the switch to the texture matrix,
    // whose stack has just one push to undo.
    for (; pushes > 0; pushes--) glPopMatrix();
    glMatrixMode(GL_TEXTURE);
    glPopMatrix();
    glMatrixMode(GL_MODELVIEW);
}

// The first element in painting order that answers true wins and gives the line; the elements
// themselves fill in the point.
void TObjeto3D::Busca(IDCOpenGL& gl, const vector2D& pixel, int& line, int& point) const {
    line = point = -1;
    const auto found =
        std::ranges::find_if(elements, [&](const auto& element) { return element->Busca(gl, pixel, point); });
    if (found != elements.end()) line = (*found)->line;
}

// Needs a list that is already sorted. Equal depths keep their order of arrival: 2 added to 1, 2,
// 2, 5 gets index 3. A later insertion in front of an entry shifts its index.
int TListaObjetosZ::Anyade(TObjeto3D* object, const vector3D& position, double a, double b, double c,
                           double depth, const vector3D* labelPosition, const char* label) {
    TObjetoZ entry{object, position, a, b, c, {}, {}, depth};
    if (labelPosition && label) entry.labelPosition = *labelPosition, entry.label = label;
    const auto place = insert(std::ranges::upper_bound(*this, depth, {}, &TObjetoZ::depth), entry);
    return int(place - begin());
}
