#include "dialogs/coordinates/TForm_Dialog_Coords.h"

#include "dialogs/coordinates/TFrame_Coordenadas.h"
#include "document/TDatos_VarnoGPS.h"
#include "vcl/controls/TextControls.h"

bool Ejecuta_TDialogUTM(TPuntoCoord& point, const char* subject, bool, bool, bool focusAltitude, int datum,
                        const char* postCaption, DString* post, TDatos_VarnoGPS* document) {
    TForm_Dialog_Coords dialog;
    if (document) dialog.Calcula_Alturas_Con(*document);
    return dialog.Ejecuta(point, subject, false, false, focusAltitude, datum, postCaption, post);
}

void TForm_Dialog_Coords::DeclareControls() {
    Find(LabelPunto, "LabelPunto");
    Find(LabelPk, "LabelPk");
    Find(EditPk, "EditPk");
    DeclareEventVCL(&TForm_Dialog_Coords::BotOkClick, "TForm_Dialog_Coords::BotOkClick");
    Embed(Frame_Coordenadas1, "Frame_Coordenadas1");
    // TODO(geocoding): in prototype mode a button BotGeoCodeToCoords shows the position that
    // TFrame_GeoCodes::Ejecuta finds
}

void TForm_Dialog_Coords::Calcula_Alturas_Con(TDatos_VarnoGPS& document) {
    Frame_Coordenadas1->Calcula_Alturas_Con([&document](const TPuntoCoord& point) {
        return document.Altura_Suelo(point, true, TFrame_Coordenadas::NoAltitude);
    });
}

bool TForm_Dialog_Coords::Ejecuta(TPuntoCoord& point, const char* subject, bool, bool, bool focusAltitude,
                                  int datum, const char* postCaption, DString* post) {
    point_ = point;
    DString title = subject;
    title.Elimina_Umpersand();
    LabelPunto->Caption = DString(Caption) == title ? "" : title.c_str();
    const bool withPost = postCaption && post;
    LabelPk->Visible = EditPk->Visible = withPost;
    if (withPost) {
        LabelPk->Caption = postCaption;
        EditPk->Text = *post;
    }
    Frame_Coordenadas1->Activa(TPuntoCoordE(point), PROY_Ninguna, focusAltitude, datum);
    if (!focusAltitude) Frame_Coordenadas1->FocusPosition();

    if (!Ask()) return false;
    point = point_;
    if (withPost) *post = DString(EditPk->Text);
    return true;
}

void TForm_Dialog_Coords::BotOkClick(TvclObject*) {
    if (Frame_Coordenadas1->Lee(point_, true)) Finish();
}
