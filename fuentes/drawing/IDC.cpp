/*
 * Binds a context to what it paints into, a software rasterizer, an OpenGL object or both, and
 * looks after its clip and buffers. BeginPaintDBuffer stores the window and config that
 * BeginOpenGL needs later. EndPaint moves the rasterizer to `last_rasterizer`, from which
 * SavePaintDBuffer can still read the picture. Starting on another rasterizer, duplicating and
 * swapping all forget the pen, because the new back end hasn't been given it. OpenGL objects and
 * own pictures are shared between contexts, while rasterizers are plain pointers that don't keep
 * anything alive.
 */
#include "drawing/IDC.h"

#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "drawing/bitmaps/TImagenIG.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/software/TRasterizerZKV.h"

IDC::~IDC() { Cerrar(); }

// RestoreAll comes first, while the back end is still there; the assignment then lets go of it. A
// duplicate skips the restoring.
void IDC::Cerrar() {
    if (!duplicate_of) RestoreAll();
    static_cast<DcState&>(*this) = {};
}

// ---- Painting into a picture ----

bool IDC::BeginPaint(TDibIGrasterizable& dib) {
    // If this fails, the context keeps its former size and rasterizer.
    if (!dib.Prepare()) return false;
    density = 1;
    width = float(dib.Width());
    // Pictures can have a negative height, which stands for the order of their rows.
    height = float(std::abs(dib.Height()));
    ClearLabels();
    return BeginPaintRasterizer(dib.rasterizer.get());
}

// A null rasterizer is stored too, so that after a failure nothing is painted into the former one.
bool IDC::BeginPaintRasterizer(TRasterizerZKV16s* raster) {
    rasterizer = raster;
    ForgetPen();
    return raster != nullptr;
}

// Config 3 becomes mode 1 in Crea_OpenGl_Driver, which draws into the window given here. The size
// isn't set; while it is below 1, GetClientRect takes that of the rasterizer.
bool IDC::BeginPaint_iPhone(TRasterizerZKV16s* raster, void* context) {
    opengl_window = context;
    opengl_config = 3;
    return BeginPaintRasterizer(raster);
}

// A second call in a row would put null into `last_rasterizer` as well, and the last painting
// could no longer be found through it.
void IDC::EndPaint() { last_rasterizer = std::exchange(rasterizer, nullptr); }

bool IDC::BeginPaintDib(const TRectIG& rect, void*, int, int, unsigned) {
    if (!image) image = std::make_shared<TImagenIG>();
    image->rect = rect;
    // An empty rectangle still gets a picture of 1 x 1.
    return image->dib.Crea(max_i(rect.Ancho(), 1), max_i(rect.Alto(), 1)) && BeginPaint(image->dib);
}

bool IDC::EndPaintDib(TDibIG& result, bool) {
    if (!image) return false;
    EndPaint();
    // Must come before DropImage, which gives up the picture that is read here.
    const bool saved = SavePaintDBuffer(result, false);
    DropImage();
    return saved;
}

int IDC::EndPaintDib(IDC&, const TRectIG&) {
    if (!image) return 0;
    EndPaint();
    DropImage();
    return 0;
}

void IDC::DropImage() {
    image = nullptr;
    // Both may point into the picture just given up.
    rasterizer = last_rasterizer = nullptr;
}

bool IDC::BeginPaintDBuffer(unsigned, void* window, int config, bool with_image) {
    // Window and config are stored even if the picture fails, so the result speaks only of the
    // picture.
    const bool ready = !with_image || BeginPaintDib(GetClientRect());
    opengl_config = config;
    opengl_window = window;
    return ready;
}

void IDC::EndPaintDBuffer(TRectIG*) {
    // After painting into a window by OpenGL, EndPaint keeps the rasterizer for a later
    // SavePaintDBuffer. The other way, below, forgets both rasterizers and the whole clip.
    if (InOpenGL() && modo_idc_opengl == 1) {
        opengl->FinPaint();
        opengl_active = false;
        EndPaint();
        return;
    }
    if (opengl && !opengl_active && modo_idc_opengl == 1) opengl->Detach();
    // Cleared before the clip, so that ClearClipRect no longer calls the rasterizer.
    rasterizer = nullptr;
    ClearClipRect();
    last_rasterizer = nullptr;
}

bool IDC::SavePaintDBuffer(TDibIG& result, bool to_24_bits, int) {
    // In modes 2 and 3 OpenGL is asked even when it isn't active, since its picture outlasts the
    // painting. `to_24_bits` has no effect on this way.
    if (opengl && (opengl_active || modo_idc_opengl > 1)) return opengl->Exporta_Dib(result);
    const TRasterizerZKV16s* from = rasterizer ? rasterizer
                                    : image    ? image->dib.rasterizer.get()
                                               : last_rasterizer;
    // The negative height asks for the top row first, in the order in which the rows are copied.
    // They are copied one at a time because the rasterizer's stride may exceed its width.
    if (!from || !result.Crea(from->width, -from->height, 32, 321)) return false;
    for (int y = 0; y < from->height; y++)
        std::copy_n(from->pixels + int64_t{y} * from->stride, from->width,
                    reinterpret_cast<uint32_t*>(result.mem->Row(y)));
    if (to_24_bits) result.ConvertDIB_Bits(24);
    return true;
}

// ---- OpenGL ----

bool IDC::BeginOpenGL(const char* name, DString& error) {
    if (opengl_config < 2 || opengl_config > 4) {
        error = "OpenGL-IDC config error";
        return false;
    }
    if (Crea_OpenGl_Driver(opengl_config, opengl_window, name, error)) return true;
    DString line;
    line.Dsprintf("IDC::BeginOpenGL Crea driver (%d) wnd (%d) err (%s)", opengl_config,
                  opengl_window != nullptr, error.c_str());
    RegistraGPS(line);
    return false;
}

bool IDC::Crea_OpenGl_Driver(int kind, void* window, const char* name, DString& error) {
    // Config 4 becomes mode 3, 3 becomes 1, and 2 stays 2; another kind leaves the mode alone. The
    // mode is global, so this changes it for all contexts.
    if (kind >= 2 && kind <= 4) modo_idc_opengl = kind == 4 ? 3 : kind == 3 ? 1 : 2;
    const int mode = modo_idc_opengl;
    TRectIG client = GetClientRect();

    // An existing OpenGL object is used again in mode 3 always, in mode 1 for the same window, and
    // in mode 2 if it has no device context. It is only adapted when the size has changed.
    if (opengl && (mode == 3 || (mode == 1 ? opengl->window == window : !opengl->device_context))) {
        if (opengl->rect.Ancho() != client.Ancho() || opengl->rect.Alto() != client.Alto()) {
            opengl->Cambia_Tamanyo(client.Ancho(), client.Alto());
            opengl->Pop2Matrix();
            opengl->SetMatrix_IdentityPant(false);
        }
        opengl->IniPaint();
        return true;
    }

    RegistraGPS("IDC::Crea_OpenGl_Driver !idc_opengl, lo creamos");
    const TRelojTierra busy;
    // Off until the caller switches it on after success, so a failure leaves the context drawing
    // in 2D.
    opengl_active = false;
    opengl = std::make_shared<IDCOpenGL>();
    int depth = mode == 2 ? 16 : -1;
    const bool bound = mode == 1
                           ? opengl->SetWindow(window, depth, TColoresIG::Black, client, 1024, error, name)
                           : opengl->SetDC(0, depth, TColoresIG::Black, client, 1024, error, 2, mode, name);
    if (!bound) {  // and the next try starts anew
        opengl = nullptr;
        return false;
    }
    opengl->SetDepthTest(false);
    opengl->SetMatrix_IdentityPant(false);
    opengl->IniPaint();
    return true;
}

void IDC::SwapOpenGL_To_Rasterizer() {
    if (opengl && modo_idc_opengl == 3) opengl->Exporta_hBitmap(0);
}

void IDC::Flush() {
    if (IDCOpenGL* gl = InOpenGL()) gl->Flush();
}

void IDC::DebugTestOpenGL() {
    if (!InOpenGL()) return;
    RegistraGPS("DNP IDC::DebugTestOpenGL");
    IDCOpenGL::DebugTestOpenGL();
}

void IDC::Stereo3DPrepareLeft() {
    if (!InOpenGL()) return;
    opengl->view_flag = 1;
    opengl->SetViewport({0, 0, int(width * 0.5f), int(height)});
}

void IDC::Stereo3DPrepareRight() {
    if (!InOpenGL()) return;
    // Both halves get the same rounded width: of 801 columns the left one has 0 to 399, the right
    // one 400 to 799, and the last column belongs to neither.
    const int half = int(width * 0.5f);
    opengl->view_flag = 2;
    opengl->SetViewport({half, 0, 2 * half, int(height)});
}

// ---- Contexts that share a back end ----

void IDC::SetDuplicate(IDC& other) {
    if (&other == this) return;
    other.RestoreAll();
    duplicate_of = &other;
    opengl = other.opengl;
    opengl_active = other.opengl_active;
    opengl_config = other.opengl_config;
    opengl_window = other.opengl_window;
    width = other.width;
    height = other.height;
    image = other.image;
    rasterizer = other.rasterizer;
    screen_scale = other.screen_scale;
    density = other.density;
    desktop_text = other.desktop_text;
    ForgetPen();
}

// Hands OpenGL back, since the duplicate may have created or replaced it meanwhile. `other` gets
// whatever is here, even null. Its pen is forgotten because the duplicate may have set another one
// in the shared back end.
void IDC::ReleaseDuplicate(IDC& other) {
    other.opengl_active = opengl_active;
    other.opengl = std::move(opengl);
    other.ForgetPen();
    opengl = nullptr;
    image = nullptr;
    rasterizer = nullptr;
    duplicate_of = nullptr;
}

// The size goes one way only: this context takes it and `other` keeps its own. Without
// `with_opengl` the objects stay, but their active flag, config and window still change sides.
void IDC::Swap(IDC& other, bool take_size, bool with_opengl) {
    RestoreAll();
    other.RestoreAll();
    if (with_opengl) std::swap(opengl, other.opengl);
    std::swap(opengl_active, other.opengl_active);
    std::swap(opengl_config, other.opengl_config);
    std::swap(opengl_window, other.opengl_window);
    if (take_size) {
        width = other.width;
        height = other.height;
    }
    std::swap(image, other.image);
    std::swap(rasterizer, other.rasterizer);
    std::swap(screen_scale, other.screen_scale);
    std::swap(density, other.density);
    ForgetPen();
    other.ForgetPen();
}

// ---- The drawing area and its clip ----

TRectIG IDC::GetClientRect() const {
    if (rasterizer && width < 1) return {0, 0, rasterizer->width, rasterizer->height};
    return {0, 0, int(width), int(height)};
}

bool IDC::Punto_Visible(const TPointIG& p, float margin) const {
    const float x = float(p.x), y = float(p.y);
    // The borders count as inside: with a width of 100 and a margin of 5, x may run from -5 to
    // 105.
    return x + margin >= 0 && y + margin >= 0 && x - margin <= width && y - margin <= height;
}

// The stack holds the clips to return to, the first being the state without a clip. After pushing
// A and then B it holds none and A, while `clip_rect` is what A and B have in common. The first
// rectangle is taken as it is, because cutting it with the empty one would leave nothing.
void IDC::PushClipRect(const TRectIG& rect) {
    const bool within_another = !clip_stack.empty();
    clip_stack.push_back(clip_rect);
    if (within_another)
        clip_rect.ClipWith(rect);
    else
        clip_rect = rect;
    SetClipRect();
}

void IDC::SetClipRect() {
    if (IDCOpenGL* gl = InOpenGL()) {
        TRectIGd rect(TPointIG(clip_rect.left, clip_rect.top).vec2D(),
                      TPointIG(clip_rect.right, clip_rect.bottom).vec2D());
        gl->SetClipRectXY(rect);
    } else if (rasterizer) {
        rasterizer->SelectClipRect(Dense(clip_rect));
    }
}

void IDC::PopClipRect() {
    // With one entry left, the outermost clip is being popped, so clipping is switched off instead
    // of set to an empty rectangle. A pop too many does no more than that.
    if (clip_stack.size() < 2) return ClearClipRect();
    clip_rect = clip_stack.back();
    clip_stack.pop_back();
    SetClipRect();
}

void IDC::ClearClipRect() {
    clip_rect = {};
    clip_stack.clear();
    if (IDCOpenGL* gl = InOpenGL())
        gl->CancelClipRectXY();
    else if (rasterizer)
        rasterizer->Fin_SelectClipRect();
}

// ---- Buffers ----

namespace {

template <class T>
T* Room(std::vector<T>& buffer, int n) {
    if (int64_t(buffer.size()) < n) {
        // Emptied first, so that resize has no old elements to carry over. Growing therefore loses
        // the contents and makes earlier pointers invalid. The 10 extra elements save growing
        // again for slightly longer lists.
        buffer = {};
        buffer.resize(size_t(n) + 10);
    }
    return buffer.data();
}

}  // namespace

TPointIG* IDC::SetBufferPoints(int n) { return Room(point_buffer, n); }
char* IDC::SetBufferAuxW(int n) { return Room(aux_buffer, n); }
vector3D* IDC::SetBufferPointsW(int n) { return Room(point_buffer_w, n); }

const TPointIG* IDC::Dense(const TPointIG* points, int n) {
    // At density 1 the caller's own array comes back without a copy, so the result must not
    // outlive it.
    if (density == 1) return points;
    dense_points_.resize(size_t(max_i(n, 0)));
    // Points go to the middle of their unit: at density 2, (3, 5) becomes (7, 11).
    for (int i = 0; i < n; i++) dense_points_[size_t(i)] = Dense(points[i]);
    return dense_points_.data();
}

const TPointIG* IDC::Dense(const TPointIG* points, const int* counts, int parts) {
    int n = 0;
    // Adds up the points of all parts, negative counts as 0. At density 1 the sum isn't needed and
    // stays 0.
    for (int i = 0; density > 1 && i < parts; i++) n += max_i(counts[i], 0);
    return Dense(points, n);
}

// ---- What all contexts share ----

void IDC::DeleteGlobals() {
    FontsStock.Vacia();
    StandardIDCStyles.Deletea();
}

int IDC::DebugNumberStockFonts() { return FontsStock.Numero(); }
void IDC::GetIDCResourcesS(DString& text) { text << "(0+0+0+0"; }
