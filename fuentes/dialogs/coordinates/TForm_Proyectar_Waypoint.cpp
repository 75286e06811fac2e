/*
 * Places a new waypoint at a typed distance and bearing from an existing one, from a window that
 * stays open over the map. Inicia must come first, as it sets the view, the file and the origin.
 * Each change of the fields recomputes target_ and repaints the view, where Pinta_Proy draws the
 * arrow; OK puts the waypoint at that same target_. Closing merely hides the window.
 */
#include "dialogs/coordinates/TForm_Proyectar_Waypoint.h"

#include <numbers>

#include "base/TUnidades.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/FormFields.h"
#include "dialogs/WindowOfView.h"
#include "document/TDatos_VarnoGPS.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "settings/TConfig.h"
#include "vcl/controls/TextControls.h"
#include "view/TVisor_VarnoGPS.h"
#include "waypoints/TBalizas.h"

void TForm_Proyectar_Waypoint::DeclareControls() {
    Find(EditDistancia, "EditDistancia");
    Find(EditRumbo, "EditRumbo");
    Find(LabelUnitDist, "LabelUnitDist");
    DeclareEventVCL(&TForm_Proyectar_Waypoint::EditDistanciaChange,
                    "TForm_Proyectar_Waypoint::EditDistanciaChange");
    DeclareEventVCL(&TForm_Proyectar_Waypoint::BotOkClick, "TForm_Proyectar_Waypoint::BotOkClick");
    DeclareEventVCL(&TForm_Proyectar_Waypoint::BotCancelClick, "TForm_Proyectar_Waypoint::BotCancelClick");
    DeclareEventVCL(&TForm_Proyectar_Waypoint::FormCloseQuery, "TForm_Proyectar_Waypoint::FormCloseQuery");
}

TForm_Proyectar_Waypoint* TForm_Proyectar_Waypoint::Of(TVisor_VarnoGPS& view, bool create) {
    return WindowOfView<TForm_Proyectar_Waypoint>(view, create);
}

void TForm_Proyectar_Waypoint::Inicia(const TBaliza& origin, TBalizas& file, TVisor_VarnoGPS& view) {
    view_ = &view;
    file_ = &file;
    // These are set before the fields are cleared, because the change handler works with them. The
    // target starts on the origin.
    origin_ = target_ = origin.Coord;
    EditDistancia->Text = "";
    EditRumbo->Text = "";
    TranslateCaptions();
    LabelUnitDist->Caption = Unidades.Nombre_Unidad_Mag(MAG_Radio);
    Show();
    EditDistancia->SetFocus();
}

void TForm_Proyectar_Waypoint::EditDistanciaChange(TvclObject*) {
    if (!view_) return;
    // A text that is no number yet counts as 0, so the arrow follows half-typed figures without a
    // message. A bearing of 90 is passed on as pi / 2.
    const double distance = forms::ParseNumber(DString(EditDistancia->Text)).value_or(0);
    const double degrees = forms::ParseNumber(DString(EditRumbo->Text)).value_or(0);
    Calcula_Punto_con_Rumbo_y_Dist(origin_, target_, degrees * std::numbers::pi / 180,
                                   Unidades.Convierte_a_Metrico(distance, MAG_Radio));
    view_->Repaint();
}

void TForm_Proyectar_Waypoint::Pinta_Proy() {
    constexpr int kHead = 10, kHeadWidth = 20;
    TPointIG from, to;
    // The target's longitude is counted from the origin's, so an arrow over the date line, from
    // 179 to -179 degrees, runs on to 181 and not back across the map.
    if (!IsShown() || !view_ || !view_->idc.cvar(origin_, from) ||
        !view_->idc.cvar(CountedFrom(target_, origin_.lon), to))
        return;
    view_->idc.SetBrush(TColoresIG::Black);
    view_->idc.SetPen(TColoresIG::Black, 2);
    view_->idc.Flecha(from, to, kHead, kHeadWidth, true);
}

void TForm_Proyectar_Waypoint::BotOkClick(TvclObject*) {
    double distance = 0, bearing = 0;
    // The figures are only checked here; target_ already comes from the last change of the fields.
    if (!forms::ReadNumber(*EditDistancia, distance) || !forms::ReadNumber(*EditRumbo, bearing)) return;
    if (distance == 0) return void(forms::Refuse(*EditDistancia));  // it would lie on the old one
    Hide();
    // The file may have gone while the window floated, so it is checked before the cast below uses
    // it.
    if (!view_->Verifica_Objeto(file_)) return view_->Repaint();
    auto& file = static_cast<TBalizas&>(*file_);
    auto waypoint = std::make_unique<TBaliza>(&file);
    waypoint->Coord = target_;
    waypoint->Coord.alt = view_->Datos().Altura_Suelo(target_, true, origin_.alt);
    waypoint->SetSubString(TBaliza::Symbol, Config->Balizas.Simbolo);
    file.Set_Nombre_porDefecto(*waypoint);
    // The pointer gives up the waypoint here, and Anyade hands it to the file.
    TBaliza& made = *waypoint.release();
    // It lives to the end of the method, so the adding and its undo entry both fall within it.
    const CompleteEdit complete(view_->Datos().undo, file);
    file.Anyade(made);
    view_->Datos().undo.Empila(made, TUndoEditElementoGPS::CREATES, false);
    view_->idc.Posiciona_Coord_Visible(target_);
    view_->Modificado_Objetos(false, &file);
    view_->SetObjetoSeleccionado(&made, -1, true);
}

void TForm_Proyectar_Waypoint::BotCancelClick(TvclObject*) {
    // Hiding goes first, since Pinta_Proy draws while the window is shown; the repaint then
    // removes the arrow.
    Hide();
    view_->Repaint();
}

void TForm_Proyectar_Waypoint::FormCloseQuery(TvclObject*, bool& canClose) {
    canClose = false;  // it is kept for the next time
    BotCancelClick(nullptr);
}
