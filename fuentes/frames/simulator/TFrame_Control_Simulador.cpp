/*
 * Runs the panel that steers the 3D simulator. Toggle opens it, binds it with Activa and starts
 * the simulator, or closes the one that is open, and Closing then stops the simulator through
 * Cierra. The readouts hold pointers straight into the simulator, so a drag there takes effect
 * without a callback, and each painting of the map calls Actualiza_Datos to show what the
 * simulation itself has changed. The button handlers use simulator_ and view_ unchecked, so Activa
 * has to come before them.
 */
#include "frames/simulator/TFrame_Control_Simulador.h"

#include "base/TRegistroUsuario.h"
#include "dem3d/scene/TSimulador3D.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/map/TFrame_2D.h"
#include "frames/simulator/TFrame_Control_Parametro_Sim.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/CameraFollow.h"
#include "view/commands/Edits.h"
#include "view/terrain/SceneCommands.h"

namespace {

// Its name holds the date, which it takes from a point.
std::unique_ptr<TVolGPS> NewRecording() {
    auto track = std::make_unique<TVolGPS>();
    TTempsUTC now;
    now.Set_Ahora();
    // A helper point with the present time, there for the name alone.
    TPuntVol point(track.get());
    point.SetTime(now, false);
    track->Anyade_Punto_cp(point);
    track->Set_Nombre_Nuevo(0, PtrIdiomaDef->Vuelos[20217]);  // "simulation"
    // The name is carried over Vacia in a copy, and the recording then starts without the helper
    // point.
    const TStringNomFitx name = track->nombre;
    track->Vacia();
    track->nombre = name;
    // The activity is settled here, from the mode at this moment; CheckBoxSimCochesClick later
    // changes the setting, not the track.
    const bool drives = Config->_3D.ModoSimulador3D == SIMULATOR_Driving;
    track->Category(CAMPO_CategoryActivity)->valor = drives ? kActivityCar : kActivityFlying;
    return track;
}

}  // namespace

TFrame_Control_Simulador::TFrame_Control_Simulador(TControl* parent) : TFrame(parent) { Create_wx(parent); }

void TFrame_Control_Simulador::DeclareControls() {
    using Self = TFrame_Control_Simulador;
    Embed(Frame_Control_Parametro_Sim_Speed, "Frame_Control_Parametro_Sim_Speed");
    Embed(Frame_Control_Parametro_Sim_Altura, "Frame_Control_Parametro_Sim_Altura");
    Embed(Frame_Control_Parametro_Vario, "Frame_Control_Parametro_Vario");
    Find(BotIzquierda, "BotIzquierda");
    Find(BotDerecha, "BotDerecha");
    Find(BotCentrar, "BotCentrar");
    Find(CheckBoxCrearTrack, "CheckBoxCrearTrack");
    Find(CheckBoxSimCoches, "CheckBoxSimCoches");
    Find(CheckBoxCentrado, "CheckBoxCentrado");
    Find(LabelJoystick, "LabelJoystick");
    DeclareEventVCL(&Self::BotIzquierdaClick, "TFrame_Control_Simulador::BotIzquierdaClick");
    DeclareEventVCL(&Self::BotDerechaClick, "TFrame_Control_Simulador::BotDerechaClick");
    DeclareEventVCL(&Self::BotCrearTrackClick, "TFrame_Control_Simulador::BotCrearTrackClick");
    DeclareEventVCL(&Self::CheckBoxSimCochesClick, "TFrame_Control_Simulador::CheckBoxSimCochesClick");
    DeclareEventVCL(&Self::CheckBoxCentradoClick, "TFrame_Control_Simulador::CheckBoxCentradoClick");
    DeclareEventVCL(&Self::BotCentrarClick, "TFrame_Control_Simulador::BotCentrarClick");
}

void TFrame_Control_Simulador::Activa(TSimulador3D& simulator, TVisor_VarnoGPS& view) {
    simulator_ = &simulator;
    view_ = &view;
    // Hands over addresses, not values. The variant in Activate takes float and double fields
    // alike.
    Frame_Control_Parametro_Sim_Speed->Activate(CAMPO_Speed, &simulator.speed);
    Frame_Control_Parametro_Sim_Altura->Activate(CAMPO_LiveAltitude, &simulator.position.alt);
    Frame_Control_Parametro_Vario->Activate(CAMPO_LiveVerticalSpeed, &simulator.verticalSpeed);
    CheckBoxSimCoches->Checked = Config->_3D.ModoSimulador3D == SIMULATOR_Driving;
    CheckBoxCentrado->Checked = simulator.centred != 0;
    CheckBoxCentrado->Visible = Registro.EsModoProto();
    BotCentrar->Visible = Registro.EsModoProto();
    Actualiza_Datos();
}

void TFrame_Control_Simulador::Actualiza_Datos() {
    // Null until Activa; the map may be painted before that.
    if (!simulator_) return;
    for (TFrame_Control_Parametro_Sim* readout :
         {Frame_Control_Parametro_Sim_Speed, Frame_Control_Parametro_Sim_Altura,
          Frame_Control_Parametro_Vario})
        readout->Actualiza();
    // Runs with each painting of the map, so the label is touched just when the joystick has come
    // or gone.
    if (LabelJoystick->Visible != simulator_->hasJoystick) LabelJoystick->Visible = simulator_->hasJoystick;
}

void TFrame_Control_Simulador::Cierra() {
    // view_ is null if the panel closes without having been activated; then there is nothing to
    // stop.
    if (view_ && view_->DatosC) StopSimulator3D(*view_);
}

void TFrame_Control_Simulador::BotIzquierdaClick(TvclObject*) {
    // The left button adds and the right one subtracts, so heading grows anticlockwise, against
    // the sense of a compass.
    simulator_->heading += TSimulador3D::kTurnStep;
}

void TFrame_Control_Simulador::BotDerechaClick(TvclObject*) {
    simulator_->heading -= TSimulador3D::kTurnStep;
}

// A track that the user has closed meanwhile isn't continued.
void TFrame_Control_Simulador::BotCrearTrackClick(TvclObject*) {
    simulator_->recording = CheckBoxCrearTrack->Checked;
    // Unticking leaves the track pointer in place, so ticking again goes on with the same track as
    // long as the view still has it. Otherwise a new one is added to the view, and its pointer
    // kept.
    if (simulator_->recording && !view_->Verifica_Objeto(simulator_->track))
        simulator_->track = AddNewFile(*view_, NewRecording());
}

void TFrame_Control_Simulador::CheckBoxSimCochesClick(TvclObject*) {
    // Kept in the settings, from where Activa ticks the box again at the next opening.
    Config->_3D.ModoSimulador3D = int(CheckBoxSimCoches->Checked ? SIMULATOR_Driving : SIMULATOR_Flying);
}

void TFrame_Control_Simulador::CheckBoxCentradoClick(TvclObject*) {
    // Written just when the two disagree, so a nonzero centred isn't replaced by 1 while the box
    // already says the same.
    if (CheckBoxCentrado->Checked != (simulator_->centred != 0))
        simulator_->centred = CheckBoxCentrado->Checked;
}

void TFrame_Control_Simulador::BotCentrarClick(TvclObject*) {
    view_->Datos().cameraAnchor = simulator_;
    view_->Tool<CameraFollow>().Click_Command_MovingMap_CenterGPS_Recenter();
}

// ---- The panel

void TCFrame_Control_Simulador::Toggle(TGestorFormsPpal& panels, TVisor_VarnoGPS& view) {
    if (auto* open = panels.Find<TCFrame_Control_Simulador>()) {
        // The manager deletes the panel, so open must not be used after this.
        panels.Cierra_Frame_new(open);
    } else if (auto* panel = view.Visor2DVacio() ? nullptr : new TCFrame_Control_Simulador;
               panel && panels.Muestra_Frame(panel, CMD_Simulator3D)) {
        // The panel is ours to touch only after Muestra_Frame has returned true: a refused one is
        // already deleted. An empty view gives a null panel, and nothing opens.
        panel->frame->Activa(view.Datos().Simulator3D(), view);
        StartSimulator3D(view);
        if (TFrame_2D* map = TFrame_2D::Of(view)) map->PaintBoxGPS->SetFocus();  // the keys steer
    }
    // Done whichever way it went, so that the checks follow opening, closing and refusal alike.
    view.Actu_Checks_Global();
}

void TCFrame_Control_Simulador::GetTitle(DString& title) {
    title = PtrIdiomaDef->Section3D[9];  // "Simulator"
}

void TCFrame_Control_Simulador::GetRecomendedSizes(int& width, int& height) {
    constexpr int kWidth = 500, kHeight = 80;
    width = kWidth;
    // The height follows the text size, as the fonts of the readouts do; the width stays fixed.
    height = ScaledForText(kHeight);
}
