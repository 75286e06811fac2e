/*
 * Lists a device's tracks by name and turns the user's choice into one number for the caller. Both
 * buttons close the dialog through Finish, and all_ tells Ejecuta which of them it was.
 */
#include "dialogs/tracks/TForm_Select_Track_Descargar.h"

#include "devices/TTracksDisp.h"
#include "vcl/controls/Buttons.h"
#include "vcl/lists/Lists.h"

void TForm_Select_Track_Descargar::DeclareControls() {
    Find(ListBoxTracks, "ListBoxTracks");
    Find(BotDescargarTodos, "BotDescargarTodos");
    DeclareEventVCL(&TForm_Select_Track_Descargar::BotDescargarClick,
                    "TForm_Select_Track_Descargar::BotDescargarClick");
    DeclareEventVCL(&TForm_Select_Track_Descargar::BotDescargarTodosClick,
                    "TForm_Select_Track_Descargar::BotDescargarTodosClick");
}

void TForm_Select_Track_Descargar::Ejecuta(int& answer, const TVectorTracksDisp& tracks) {
    ListBoxTracks->Items->Clear();
    ListBoxTracks->Items->BeginUpdate();
    for (int i = 0; i < tracks.Numero(); i++) ListBoxTracks->Items->Add(tracks[i].Nombre);
    ListBoxTracks->Items->EndUpdate();
    // With no tracks nothing is selected, and BotDescargarClick then leaves the dialog open.
    ListBoxTracks->ItemIndex = tracks.Numero() ? 0 : -1;
    ListBoxTracks->SetFocus();
    BotDescargarTodos->Visible = tracks.Permite_Todos && tracks.Numero() > 1;
    // The form can be used again, and a former "all" would otherwise still hold.
    all_ = false;
    // Rows stand in the order of `tracks`, so the row finds the track, whose Numero may differ
    // from it.
    answer = !Ask() ? kCancelled : all_ ? kAll : tracks[ListBoxTracks->ItemIndex].Numero;
}

void TForm_Select_Track_Descargar::BotDescargarClick(TvclObject*) {
    if (ListBoxTracks->ItemIndex >= 0) Finish();
}

void TForm_Select_Track_Descargar::BotDescargarTodosClick(TvclObject*) {
    all_ = true;
    Finish();
}
