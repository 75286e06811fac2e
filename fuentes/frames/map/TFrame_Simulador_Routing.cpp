/*
 * Gathers two places, has the road router connect them, and shows the resulting route in the view.
 * Each place starts from a configured text and is replaced by an element dropped on its button, or
 * handed over when the panel is opened; both ways end in SetWpt, which also refreshes the
 * captions. The simulate button reads the two places as they stand, and on success reports the new
 * route to the view, zooms to it and can start its animation.
 */
#include "frames/map/TFrame_Simulador_Routing.h"

#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "dialogs/FormFields.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/input/DragAndDrop.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/navigation/RoadRequests.h"
#include "waypoints/routes/TRuta.h"

namespace {

void ShowPlace(TButton& button, const char* role, const TGeoCode& place) {
    DString text;
    // The place's name is used only when A_StrCurt returns false.
    if (!place.A_StrCurt(text)) text = place.name;
    button.Caption = DString(role) << ": " << text;
}

}  // namespace

TFrame_Simulador_Routing::TFrame_Simulador_Routing(TControl* parent, TVisor_VarnoGPS& view)
    : TFrame(parent), view_(view) {
    Create_wx(parent);
    start_.Lee_Str_wptg(Config->Rutas.Simulator_Starts.GetValor());
    end_.Lee_Str_wptg(Config->Rutas.Simulator_Ends.GetValor());
    // Dereferences both buttons and reads both places, so it comes after Create_wx and the two
    // reads.
    ShowPlaces();
}

void TFrame_Simulador_Routing::DeclareControls() {
    Find(BotStart, "BotStart");
    Find(BotEnd, "BotEnd");
    Find(CheckBoxNoRetrys, "CheckBoxNoRetrys");
    Find(CheckBoxPlay, "CheckBoxPlay");
    DeclareEventVCL(&TFrame_Simulador_Routing::BotStartClick, "TFrame_Simulador_Routing::BotStartClick");
    DeclareEventVCL(&TFrame_Simulador_Routing::BotStartDragOver,
                    "TFrame_Simulador_Routing::BotStartDragOver");
    DeclareEventVCL(&TFrame_Simulador_Routing::BotSimularClick, "TFrame_Simulador_Routing::BotSimularClick");
}

void TFrame_Simulador_Routing::ShowPlaces() {
    ShowPlace(*BotStart, PtrIdiomaDef->Menu[21506], start_);  // "Start"
    ShowPlace(*BotEnd, PtrIdiomaDef->Menu[191], end_);        // "Destination"
}

void TFrame_Simulador_Routing::SetWpt(bool isStart, TElementoGPS& element) {
    TGeoCode& place = isStart ? start_ : end_;
    if (const auto* address = dynamic_cast<TGeoCode*>(&element)) {
        place = *address;
    } else if (const TPuntoCoord* position = element.CoordPtr(-1)) {
        // Starts from a blank TGeoCode, so no address part of the previous place survives beside
        // the new position.
        place = TGeoCode();
        place.position = *position;
        place.kind = TGeoCode::MapPosition;
        element.Nom__Elemento(place.name);
    }
    ShowPlaces();
}

// Serves hovering and dropping alike: the answer is the same, but a place changes only when the
// kind isn't Over. Once the second test has passed, a false onStart means the end button.
bool TFrame_Simulador_Routing::TakeDrag(TDragDropDataZKV& drag) {
    const bool onStart = BotStart->GetScreenRect().Contains(drag.X, drag.Y);
    TElementoGPS* const element = view_.LeeElementoDrag_VCL(drag.source);
    if (!element || !(onStart || BotEnd->GetScreenRect().Contains(drag.X, drag.Y))) return false;
    if (drag.kind != TDragDropDataZKV::Over) SetWpt(onStart, *element);
    return true;
}

// "Drag a waypoint or an address onto..."
void TFrame_Simulador_Routing::BotStartClick(TvclObject*) { forms::ShowNote(PtrIdiomaDef->Menu[757]); }

void TFrame_Simulador_Routing::BotSimularClick(TvclObject*) {
    constexpr float kSmallestShown = 100;  // metres
    // A filled position is enough; without one, A_StrCurt must both succeed and give some text.
    const auto isGiven = [](const TGeoCode& place) {
        DString address;
        return place.position.Rellenado() || (place.A_StrCurt(address) && address.strlen());
    };
    if (!isGiven(start_) || !isGiven(end_)) return BotStartClick(nullptr);
    // The box is worded as a refusal, so it is negated: ticked passes false.
    TRuta* const route = CreaRutaOnRoadVer(view_, start_, end_, true, !CheckBoxNoRetrys->Checked, true);
    if (!route) return;
    route->nombre = "SimulatedRoute.rte";
    view_.Datos_Modificados(route);
    view_.Zoom_To_it(route, TVisor_VarnoGPS::kKeepScale, kSmallestShown, true, false);
    if (CheckBoxPlay->Checked) StartSimutedRouteAnimation(view_, *route);
}

// ---- The panel

void TCFrame_Simulador::Muestra_Simulador_OnRoad(TVisor_VarnoGPS& view, TElementoGPS* element, bool isStart) {
    if (!Registro.EsModoProto() || !MainWindow) return;
    TGestorFormsPpal& panels = MainWindow->Frames();
    if (auto* open = panels.Find<TCFrame_Simulador>(); !open)
        panels.Muestra_Frame(new TCFrame_Simulador(view), CMD_RouteSimulator);
    else if (!element)
        panels.Cierra_Frame_new(open);
    // Looked up again, because the lines above may have opened or closed the panel. The element is
    // given only now, as `frame` is null until Construct has run.
    if (auto* open = panels.Find<TCFrame_Simulador>(); open && element)
        open->frame->SetWpt(isStart, *element);
    view.Actu_Checks_Global();
}

void TCFrame_Simulador::GetTitle(DString& title) { title = PtrIdiomaDef->Rutas[38]; }  // "Simulate the route"
