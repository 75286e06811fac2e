/*
 * Hosts the frame of graphs in a floating panel and keeps it in step with the document. Opening
 * the panel, or a change in the document, leads to Activate, which gathers the tracks,
 * recalculates the waypoints near them and hands both to the frame. Selection, pointing, commands
 * and repaints are passed straight on to the frame, which exists only once Construct has run.
 */
#include "frames/graphs/TCFrame_Graficas_2011.h"

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecVuelos.h"
#include "files/Warning_VarnoGPS.h"
#include "frames/graphs/TFrame_Graficas_2011B.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/terrain/Elevations.h"

namespace {
constexpr int kWarningNotGraphed = 19002;
constexpr int kHeight = 250;  // leaves room for the X title, by which one switches the axis

bool WantsGround() { return Config->Tracks.Draw_LandAltitude_Graph || Registro.EsVarnoGPS_Ulsen(); }
}  // namespace

void TCFrame_Graficas_2011::EvMuestraGraficas(TGestorFormsPpal& panels, TVisor_VarnoGPS& view,
                                              TElementoGPS* element) {
    auto* panel = panels.Find<TCFrame_Graficas_2011>();
    if (panel && !element) {
        panels.Cierra_Frame_new(panel);
    } else if (view.Datos().Tracks().Numero()) {
        // The elevations are loaded before Activate, which builds the graphs.
        if (WantsGround()) Carga_DEM_Para_Altura_Suelo_Track(view);
        // An open panel is reused. A new one is activated only if the shell reports that it was
        // shown.
        if (panel || panels.Muestra_Frame(panel = new TCFrame_Graficas_2011(view), CMD_Graphs))
            panel->Activate(element);
    }
    view.Actu_Checks_Global();
}

TCFrame_Graficas_2011::TCFrame_Graficas_2011(TVisor_VarnoGPS& view) : view_(view) {
    // The table needs its document before Activate first recalculates it.
    waypoints_.document = &view.Datos();
}

// The try covers the whole function: whatever is thrown while building leaves empty graphs and a
// warning instead of half a set.
void TCFrame_Graficas_2011::Activate(TElementoGPS* wanted) try {
    std::vector<TTrackRutaBase*> tracks;
    // Hidden tracks are passed too; the frame leaves them out itself.
    for (TVolGPS& track : view_.Datos().Tracks()) tracks.push_back(&track);
    waypoints_.Recalculate();
    frame->Crea_DetallesVuelos(tracks, view_, &waypoints_);
    if (wanted) frame->ShowAlone(*wanted);
    if (tracks.empty()) CloseFrame8_delay();
} catch (...) {
    frame->Borra_Graficas();
    Warning_VarnoGPS(kWarningNotGraphed,
                     "VarnoGPS Undefined Exception (...) in TCFrame_Graficas_2011::Activate", 1);
}

void TCFrame_Graficas_2011::Construct() { frame = new TFrame_Graficas_2011B(this); }
void TCFrame_Graficas_2011::GetTitle(DString& title) { NomComanda(CMD_Graphs, title); }
TFrame* TCFrame_Graficas_2011::GetFrame() { return frame; }
void TCFrame_Graficas_2011::GetRecomendedSizes(int& width, int& height) {
    width = 0, height = ScaledForText(kHeight);
}
void TCFrame_Graficas_2011::SetFocus() { frame->PaintBoxGraficas->SetFocus(); }
void TCFrame_Graficas_2011::Pinta_2D(IDCcoord&) { frame->FollowTracks(); }
void TCFrame_Graficas_2011::Actu_Botones() { frame->Actu_Botones(); }

int TCFrame_Graficas_2011::GetCommandState(int command, const char*) {
    // Commands outside this range get -1 instead of a state.
    return command >= CMD_ZoomBothAxes && command <= CMD_SaveGraphAsImage ? CommandActive | CommandVisible
                                                                          : -1;
}

bool TCFrame_Graficas_2011::Ejecuta_Comanda(int command, const char* param) {
    return frame->Ejecuta_Comanda(command, param);
}

void TCFrame_Graficas_2011::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados what) {
    // A mere change of what lies on top leaves the graphs alone. Other changes rebuild without
    // singling out a track, so the zoom isn't moved to one.
    if (what != DM_OnlyOnTop) Activate();
}

void TCFrame_Graficas_2011::Set_Seleccionado(TElementoGPS& element, long long point) {
    // The frame counts points in int, so the wider index is narrowed here.
    frame->Set_Seleccionado(&element, int(point));
}

void TCFrame_Graficas_2011::Set_Senyalado(TElementoGPS* element, long long point) {
    frame->Set_Senyalado(element, int(point));
}
