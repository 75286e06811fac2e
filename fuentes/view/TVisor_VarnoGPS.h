#pragma once
#include <functional>

#include "canvas/IDC_VarnoGPS.h"
#include "view/tools/TRejilla.h"
#include "view/TVisor_VarnoGPS_Comun.h"

// The controller of a map view: what the mouse, the keys and the commands do to it, what is painted, and what
// moves by itself. The frame that shows the view hands its events over.
//
// So far it shows the coordinate grids of the world. Data joins in Pinta_Elementos_Fijos (what is painted),
// Extension_Datos (what there is to be seen) and the mouse operations (what lies under a press).
// Main thread only.
class TVisor_VarnoGPS : public TVisor_VarnoGPS_Comun {
public:
    using TVisor_VarnoGPS_Comun::TVisor_VarnoGPS_Comun;
    void Inicializa();  // once datums and projections are there: the whole world

    // ---- Mouse. Points in pixels of the view; buttons: 1 left, 2 right, 16 middle ----

    void LButtonDown(const TPointIG& p);
    void CntrButtonDown(const TPointIG& p);                                  // with Ctrl a drag never pans
    void MouseMove(const TPointIG& p, int buttons, bool ctrl, int& cursor);  // cursor: one that is wanted
    void LButtonUp(const TPointIG& p);
    void Anula_ZoomPan();  // puts the tool away
    void Aborta2() { Anula_ZoomPan(); }

    // ---- Zoom and keys ----

    // A negative factor: one step, or as much as suits the milliseconds that a key has been held (above 0).
    // `push`: Zoom_Previo comes back here. The point stays where it is; null: the middle.
    void ZoomDins(const TPointIG* p, bool push, float factor, int ms);
    void ZoomFora(const TPointIG* p, bool push, float factor, int ms);
    void ZoomWheel(int steps, const TPointIG& p, float factor);
    void Empila_Vista_Previa();
    void Click_Command_Vistas_Zoom_Previo();
    void VerTodo();
    void Cambio_Tamanyo();                      // of the window: the middle stays, or all that was in sight
    bool CursorFlechas_KeyUp(int key, int ms);  // 37 to 40; ms since the last one, -1: a fixed step

    // ---- Commands ----

    bool Ejecuta_Comanda(int id, const char* param, int ms = -1);  // false: not one of the view's
    int Estado_Comanda(int id) const;  // ComandaActiva ...; -1: not one of the view's

    // ---- Painting and time ----

    void Pinta2();  // into the view's drawing context
    void Invalidate(const TTipoInvalidate* kind) override;
    bool EvTimer(int);  // one step of what moves; false: nothing does any more

    TRejilla rejilla;
    void* ventana_opengl = nullptr;  // of the frame

    // The window's part; may be empty.
    std::function<void()> onActuChecks;             // menus and toolbars show other marks
    std::function<void(bool on)> onStartTimerPlay;  // EvTimer is to be called again and again

private:
    void Pinta_Elementos_Fijos();
    void Pinta_Objs_Encima();
    bool Inicia_Vista_3D_OpenGL();
    TRectCoord Extension_Datos() const;
    void Ajusta_Todo();
    void Usa_Herramienta(int tool);
    void Zoom(bool in, const TPointIG* p, bool push, float factor, int ms);
    void Anima() {
        if (idc.inertia_active && onStartTimerPlay) onStartTimerPlay(true);
    }
    void Actu_Checks() {
        if (onActuChecks) onActuChecks();
    }

    vector3D all_target_;  // the view that showed everything
    double all_scale_ = 0;
    TPointIG press_, mouse_;
    bool pending_pan_ = false;  // the press may become a pan
    double last_tick_ = 0;
    struct TZoomPrevio {
        TPuntoCoord centre;
        float scale;
    };
    std::vector<TZoomPrevio> previous_;
};
