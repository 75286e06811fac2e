#include "view/TVisor_VarnoGPS.h"

#include <GL/gl.h>

#include "base/Platform.h"
#include "base/TRegistra.h"
#include "commands/Commands.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "files/Warning_VarnoGPS.h"
#include "frames/shell/TGestorFormsPpal.h"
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
        case CMD_ZoomIn:
        case CMD_ComeCloser:
            ZoomDins(nullptr, true, -1, ms);
            break;
        case CMD_ZoomOut:
        case CMD_GoFartherAway:
            ZoomFora(nullptr, true, -1, ms);
            break;
        case CMD_ZoomToWindow:
            Usa_Herramienta(TZoomScrolls::ZOOM);
            break;
        case CMD_Pan:
            Usa_Herramienta(TZoomScrolls::PAN);
            break;
        case CMD_ShowAllData:
            VerTodo();
            break;
        case CMD_UtmGrid:
            toggle(map.Pinta_Rejilla_UTM, map.Escala_Rejilla_UTM, 25);
            break;
        case CMD_GridOfDegrees:
            toggle(map.Pinta_Rejilla_Grados, map.Escala_Rejilla_Grados, 1);
            break;
        case CMD_PreviousView:
            Click_Command_Vistas_Zoom_Previo();
            break;
        case CMD_NightColours: {
            auto& night = Config->Windows.Vision_Nocturna;  // the window follows it
            night = param && *param ? std::atoi(param) : night == 0;
            Invalidate(&InvTodo);
            Actu_Checks();
            break;
        }
        case CMD_CursorUp:
            arrows({Arriba});
            break;
        case CMD_CursorDown:
            arrows({Abajo});
            break;
        case CMD_CursorLeft:
            arrows({Izquierda});
            break;
        case CMD_CursorRight:
            arrows({Derecha});
            break;
        case CMD_CursorUpAndLeft:
            arrows({Arriba, Izquierda});
            break;
        case CMD_CursorDownAndLeft:
            arrows({Abajo, Izquierda});
            break;
        case CMD_CursorUpAndRight:
            arrows({Arriba, Derecha});
            break;
        case CMD_CursorDownAndRight:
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
        case CMD_ZoomIn:
        case CMD_ComeCloser:
            return state(idc.Is_Zoom_In_Enabled());
        case CMD_ZoomOut:
        case CMD_GoFartherAway:
            return state(idc.Is_Zoom_Out_Enabled());
        case CMD_ZoomToWindow:
            return state(true, idc.default_mode == TZoomScrolls::ZOOM);
        case CMD_Pan:
            return state(true, idc.default_mode == TZoomScrolls::PAN);
        case CMD_UtmGrid:
            return state(true, Config->Mapa.Pinta_Rejilla_UTM);
        case CMD_GridOfDegrees:
            return state(true, Config->Mapa.Pinta_Rejilla_Grados);
        case CMD_PreviousView:
            return state(!previous_.empty());
        case CMD_NightColours:
            return state(true, Config->Windows.Vision_Nocturna != 0);
        case CMD_ShowAllData:
        case CMD_CursorUp:
        case CMD_CursorDown:
        case CMD_CursorLeft:
        case CMD_CursorRight:
        case CMD_CursorUpAndLeft:
        case CMD_CursorDownAndLeft:
        case CMD_CursorUpAndRight:
        case CMD_CursorDownAndRight:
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
