/*
 * Turns arrow keys into movement of a cross hair or of the map. CursorFlechas_KeyUp chooses who
 * takes the key: the simulator if the camera is anchored to it, then the cross hair if it is
 * active, else the map, which turns in TURN mode and pans otherwise. The cross hair keeps a pixel
 * and the place under it, and a key moves the first and computes the second again. MoveCursor then
 * selects what lies there and scrolls the map near an edge.
 */
#include "view/tools/TCursorFlechas.h"

#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/scene/TSimulador3D.h"
#include "document/TDatos_VarnoGPS.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

constexpr int kStep = 5, kEdge = 10;  // pixels
constexpr double kHeldMs = 300;

TPointIG Direction(int key) {
    return {(key == ARROW_Right) - (key == ARROW_Left), (key == ARROW_Down) - (key == ARROW_Up)};
}

int AwayFromEdges(int position, int size) {
    // With a size of 800, position 4 gives 10, 795 gives -10 and 400 gives 0.
    return position < kEdge ? kEdge : size - position < kEdge ? -kEdge : 0;
}

bool MoveCursor(TVisor_VarnoGPS& view, TCursorFlechas& cursor, int key) {
    if (view.Visor2DVacio() || !cursor.KeyUp(view.idc, key)) return false;
    long long part = -1;
    if (TElementoGPS* e = view.Busca_Objeto_en(cursor.pixel, part); e != view.GetObjetoSeleccionado())
        view.SetObjetoSeleccionado(e, -1, true);
    const TRectIG client = view.idc.GetClientRect();
    const TPointIG shift(AwayFromEdges(cursor.pixel.x, client.Ancho()),
                         AwayFromEdges(cursor.pixel.y, client.Alto()));
    if (shift != TPointIG(0, 0)) {
        // The pixel goes along with the map's shift; place isn't computed again.
        cursor.pixel = cursor.pixel + shift;
        view.idc.Desplaza(shift);
    }
    return true;
}

}  // namespace

bool TCursorFlechas::Start(IDCcoord& dc) {
    pixel = dc.GetClientRectV().Centro();
    // Active only if the middle of the view converts to a place.
    return active = dc.cvar_inv(pixel, place);
}

void TCursorFlechas::Pinta(IDCcoord& dc) const {
    if (!active) return;
    const TRectIG client = dc.GetClientRectV();
    dc.SetPen(TColoresIG::Gray);
    dc.Line(client.left, pixel.y, client.right, pixel.y);
    dc.Line(pixel.x, client.top, pixel.x, client.bottom);
    dc.SetPen(TColoresIG::Black);
    dc.SetBrush(TColoresIG::Black);
    dc.Rectangle(TRectIG(pixel.x - 1, pixel.y - 1, pixel.x + 2, pixel.y + 2));
}

bool TCursorFlechas::KeyUp(IDCcoord& dc, int key) {
    const TPointIG direction = Direction(key);
    if (direction == TPointIG(0, 0)) return false;
    pixel = pixel + TPointIG(direction.x * kStep, direction.y * kStep);
    dc.cvar_inv(pixel, place);
    return true;
}

bool CursorFlechas_KeyUp(TVisor_VarnoGPS& view, int key, int ms) {
    IDC_VarnoGPS& camera = view.idc;
    if (TSimulador3D& simulator = view.Datos().Simulator3D(); view.Datos().cameraAnchor == &simulator)
        return simulator.CursorFlechas_KeyUp(key, ms);
    const TPointIG direction = Direction(key);
    if (direction == TPointIG(0, 0)) return false;
    if (TCursorFlechas& cursor = view.Tool<TCursorFlechas>(); cursor.active) {
        if (!MoveCursor(view, cursor, key)) return false;
    } else if (camera.default_mode == TZoomScrolls::TURN) {
        // A key held for 100 ms gives 5.01 pixels, tripled for left and right.
        const double pixels = ms < 0 ? 15 : ms * 15.03 / kHeldMs;
        camera.Realizando_GirosA({3 * pixels * direction.x, pixels * direction.y}, false);
    } else {
        // 60 ms give 0.05; -1 is passed on unchanged.
        const double share = ms < 0 ? -1 : ms * 0.25 / kHeldMs;  // of the window
        // In the order of the key codes 37 to 40. Direction has already turned other keys away, so
        // the index stays within 0 to 3.
        constexpr void (TZoomScrolls::*kPans[])(double) = {&TZoomScrolls::Tecla_Left, &TZoomScrolls::Tecla_Up,
                                                           &TZoomScrolls::Tecla_Right,
                                                           &TZoomScrolls::Tecla_Down};
        (camera.*kPans[key - ARROW_Left])(share);
    }
    view.Repaint();
    return true;
}
