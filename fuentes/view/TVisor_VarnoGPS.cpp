#include "view/TVisor_VarnoGPS.h"

#include <GL/gl.h>

#include "frames/shell/TGestorFormsPpal.h"
#include "base/Platform.h"
#include "base/TRegistra.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "files/Warning_VarnoGPS.h"
#include "settings/TConfig.h"

namespace {

constexpr size_t kMostPrevious = 100;
constexpr int kStartsPan = 2;  // pixels
constexpr double kTimerStep = 1;

enum TTecla { Izquierda = 37, Arriba, Derecha, Abajo };

}  // namespace

void TVisor_VarnoGPS::Inicializa() {
    TProyeccion world;
    world.Set_Proyeccion(PROY_LatLon);
    idc.Set_Proyeccion(world);
    idc.image_extent_coord = Extension_Datos();
    Ajusta_Todo();
}

TRectCoord TVisor_VarnoGPS::Extension_Datos() const {
    TRectCoord world;
    world.SetAllWorld();
    return world;
}

// ---- Mouse ----

void TVisor_VarnoGPS::LButtonDown(const TPointIG& p) {
    press_ = p;
    pending_pan_ = idc.default_mode == TZoomScrolls::NADA;
    idc.LButtonDown(0, p, 0, 0);
}

void TVisor_VarnoGPS::CntrButtonDown(const TPointIG& p) {
    Anula_ZoomPan();
    press_ = p;
}

void TVisor_VarnoGPS::MouseMove(const TPointIG& p, int buttons, bool ctrl, int&) {
    mouse_ = p;
    const bool held = buttons & 1;
    if (pending_pan_ && held && std::abs(p.x - press_.x) + std::abs(p.y - press_.y) > kStartsPan) {
        idc.default_mode = TZoomScrolls::PAN;
        Actu_Checks();
        LButtonDown(press_);  // the place that was pressed follows the mouse
    }
    if (ctrl) return;
    idc.MouseMove(0, p, held, 0, Config->Vistas.Use_Inertial_Panning_p2);
    Anima();
}

void TVisor_VarnoGPS::LButtonUp(const TPointIG& p) {
    pending_pan_ = false;
    idc.LButtonUp(0, p, 0, Config->Vistas.Use_Inertial_Panning_p2);
    Anima();
}

void TVisor_VarnoGPS::Usa_Herramienta(int tool) {
    if (idc.default_mode == tool) return Anula_ZoomPan();
    idc.default_mode = tool;
    if (tool == TZoomScrolls::ZOOM) idc.DesactivaTemp_ModoDesplaza_MovingMap(3);
    Actu_Checks();
}

void TVisor_VarnoGPS::Anula_ZoomPan() {
    if (idc.default_mode == TZoomScrolls::NADA) return;
    idc.default_mode = TZoomScrolls::NADA;
    Actu_Checks();
}

// ---- Zoom and keys ----

void TVisor_VarnoGPS::Empila_Vista_Previa() {
    TZoomPrevio now;
    if (!idc.cvar_inv(idc.GetClientRect().Centro(), now.centre)) return;
    now.scale = float(idc.Escala());
    if (previous_.size() >= kMostPrevious) previous_.erase(previous_.begin());
    previous_.push_back(now);
    if (previous_.size() == 1) Actu_Checks();
}

void TVisor_VarnoGPS::Click_Command_Vistas_Zoom_Previo() {
    if (previous_.empty()) return;
    const TZoomPrevio to = previous_.back();
    previous_.pop_back();
    idc.Posiciona_Centro_y_Escala(to.centre, to.scale);
}

void TVisor_VarnoGPS::Zoom(bool in, const TPointIG* p, bool push, float factor, int ms) {
    if (push) Empila_Vista_Previa();
    if (factor < 0 && ms > 0) factor = std::max(1 - ms / 1000.0f, 0.5f);
    if (factor < 1e-6) factor = 0.8f;
    const auto at_limit = [this] { return !idc.Is_Zoom_In_Enabled() || !idc.Is_Zoom_Out_Enabled(); };
    const bool was = at_limit();
    idc.ZoomProp(in ? factor : 1 / factor, idc.modo == 0 ? p : nullptr, false);
    idc.Actualiza_Scrolls();
    if (was || at_limit()) Actu_Checks();
    idc.DesactivaTemp_ModoDesplaza_MovingMap(2);
}

void TVisor_VarnoGPS::ZoomDins(const TPointIG* p, bool push, float factor, int ms) {
    Zoom(true, p, push, factor, ms);
}

void TVisor_VarnoGPS::ZoomFora(const TPointIG* p, bool push, float factor, int ms) {
    Zoom(false, p, push, factor, ms);
}

void TVisor_VarnoGPS::ZoomWheel(int amount, const TPointIG& p, float factor) {
    const int steps = TruncInt(amount * double(Config->Vistas.Wheel_Scale));
    Zoom(steps >= 1, &p, false, factor, -1);
}

void TVisor_VarnoGPS::VerTodo() {
    Anula_ZoomPan();
    Empila_Vista_Previa();
    Ajusta_Todo();
}

void TVisor_VarnoGPS::Ajusta_Todo() {
    idc.SetRumboVista(0);
    idc.roll = 0;
    idc.Set_Rect_Vista(Extension_Datos(), false);
    all_target_ = idc.target;
    all_scale_ = idc.Escala();
}

void TVisor_VarnoGPS::Cambio_Tamanyo() {
    if (!idc.Proyeccion() || idc.modo == 2) return;
    if (idc.Escala() == all_scale_ && distancia(idc.target, all_target_) == 0)
        Ajusta_Todo();
    else
        idc.PosicionaP(idc.target, nullptr, -1, &InvTodo);
}

bool TVisor_VarnoGPS::CursorFlechas_KeyUp(int key, int ms) {
    const double step = ms < 0 ? -1 : ms * 0.25 / 300;
    switch (key) {
        case Izquierda:
            idc.Tecla_Left(step);
            break;
        case Arriba:
            idc.Tecla_Up(step);
            break;
        case Derecha:
            idc.Tecla_Right(step);
            break;
        case Abajo:
            idc.Tecla_Down(step);
            break;
    }
    idc.InvalidateAll(nullptr);
    return true;
}

// ---- Commands ----

bool TVisor_VarnoGPS::Ejecuta_Comanda(int id, const char* param, int ms) {
    auto& map = Config->Mapa;
    const auto toggle = [&](TboolConfig& grid, TfloatConfig& step, float usual) {
        grid = !grid;
        if (grid && step < 0.00001) step = usual;
        Invalidate(&InvTodo);
        Actu_Checks();
    };
    const auto arrows = [&](std::initializer_list<int> keys) {
        for (int key : keys) CursorFlechas_KeyUp(key, ms);
    };
    switch (id) {
        case 101:
        case 1324:
            ZoomDins(nullptr, true, -1, ms);
            break;
        case 102:
        case 1325:
            ZoomFora(nullptr, true, -1, ms);
            break;
        case 104:
            Usa_Herramienta(TZoomScrolls::ZOOM);
            break;
        case 105:
            Usa_Herramienta(TZoomScrolls::PAN);
            break;
        case 106:
            VerTodo();
            break;
        case 113:
            toggle(map.Pinta_Rejilla_UTM, map.Escala_Rejilla_UTM, 25);
            break;
        case 114:
            toggle(map.Pinta_Rejilla_Grados, map.Escala_Rejilla_Grados, 1);
            break;
        case 127:
            Click_Command_Vistas_Zoom_Previo();
            break;
        case 129: {
            auto& night = Config->Windows.Vision_Nocturna;  // the window follows it
            night = param && *param ? std::atoi(param) : night == 0;
            Invalidate(&InvTodo);
            Actu_Checks();
            break;
        }
        case 132:
            arrows({Arriba});
            break;
        case 133:
            arrows({Abajo});
            break;
        case 134:
            arrows({Izquierda});
            break;
        case 135:
            arrows({Derecha});
            break;
        case 158:
            arrows({Arriba, Izquierda});
            break;
        case 159:
            arrows({Abajo, Izquierda});
            break;
        case 160:
            arrows({Arriba, Derecha});
            break;
        case 161:
            arrows({Abajo, Derecha});
            break;
        default:
            return false;
    }
    return true;
}

int TVisor_VarnoGPS::Estado_Comanda(int id) const {
    const auto state = [](bool active, bool marked = false) {
        return ComandaVisible | (active ? ComandaActiva : 0) | (marked ? ComandaMarcada : 0);
    };
    switch (id) {
        case 101:
        case 1324:
            return state(idc.Is_Zoom_In_Enabled());
        case 102:
        case 1325:
            return state(idc.Is_Zoom_Out_Enabled());
        case 104:
            return state(true, idc.default_mode == TZoomScrolls::ZOOM);
        case 105:
            return state(true, idc.default_mode == TZoomScrolls::PAN);
        case 113:
            return state(true, Config->Mapa.Pinta_Rejilla_UTM);
        case 114:
            return state(true, Config->Mapa.Pinta_Rejilla_Grados);
        case 127:
            return state(!previous_.empty());
        case 129:
            return state(true, Config->Windows.Vision_Nocturna != 0);
        case 106:
        case 132:
        case 133:
        case 134:
        case 135:
        case 158:
        case 159:
        case 160:
        case 161:
            return state(true);
        default:
            return -1;
    }
}

// ---- Painting and time ----

void TVisor_VarnoGPS::Invalidate(const TTipoInvalidate* kind) {
    idc.base_image_old = true;
    idc.InvalidateAll(kind);
}

void TVisor_VarnoGPS::Pinta2() {
    idc.Calcula_Matrices();
    idc.miniature = false;
    // Where the window can't do OpenGL it has begun a picture in software.
    if (!idc.rasterizer && idc.IsOpenGLRequired() && !Inicia_Vista_3D_OpenGL())
        return idc.Invalidate(nullptr);
    idc.Clear(Config->ColorFondoMapa());
    Pinta_Elementos_Fijos();
    Pinta_Objs_Encima();
}

void TVisor_VarnoGPS::Pinta_Elementos_Fijos() {
    if (idc.modo == 0) rejilla.Pinta(idc, -1);
}

void TVisor_VarnoGPS::Pinta_Objs_Encima() {
    idc.Pinta_Elementos_ZoomScrooll(Config->Windows.Vision_Nocturna ? TColoresIG::White : TColoresIG::Black);
}

// After a failure the view is flat, and painted in software.
bool TVisor_VarnoGPS::Inicia_Vista_3D_OpenGL() {
    static bool told = false;
    DString error;
    idc.BeginPaintDBuffer(0, ventana_opengl, 3, false);
    if (!idc.BeginOpenGL("VarnoGPS", error)) {
        idc.opengl_active = false;
        idc.modo = 0;
        Config->General.View2DOpenGL = false;
        if (!std::exchange(told, true)) {
            RegistraGPS(error);
            Warning_VarnoGPS(26001, "canceling OpenGL.2D, BeginOpenGL error", 0);
        }
        return false;
    }
    idc.opengl_active = true;
    idc.opengl->SetDepthTest(idc.modo == 2);
    // Without a graphics card the program's own way of painting is faster.
    const auto* driver = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    if (idc.modo == 0 && driver && (std::strstr(driver, "llvmpipe") || std::strstr(driver, "softpipe"))) {
        RegistraGPS("canceling OpenGL.2D, generic driver.");
        Config->General.View2DOpenGL = false;
    }
    return true;
}

bool TVisor_VarnoGPS::EvTimer(int) {
    const double now = GetTickCountAdvD();
    if (now - last_tick_ < kTimerStep) return true;
    last_tick_ = now;
    if (!idc.inertia_active) return false;
    idc.TimerPanningInercia(now, kTimerStep);
    Invalidate(&InvTodo);
    return idc.inertia_active;
}
