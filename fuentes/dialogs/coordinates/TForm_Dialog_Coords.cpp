/*
 * Asks for a position through an embedded coordinates frame, with a kilometre post and an address
 * search as extras. The search and the OK handler both write to the window's own copy of the
 * point, and Ejecuta hands that copy out once Ask succeeds. A document that is to supply ground
 * altitudes must be given before Ejecuta runs.
 */
#include "dialogs/coordinates/TForm_Dialog_Coords.h"

#include "base/TRegistroUsuario.h"
#include "dialogs/coordinates/TFrame_Coordenadas.h"
#include "dialogs/search/TFrame_GeoCodes.h"
#include "document/TDatos_VarnoGPS.h"
#include "frames/properties/ElementEditing.h"
#include "geocoding/TGeoCode.h"
#include "vcl/controls/Buttons.h"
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
    Find(BotGeoCodeToCoords, "BotGeoCodeToCoords");
    DeclareEventVCL(&TForm_Dialog_Coords::BotGeoCodeToCoordsClick,
                    "TForm_Dialog_Coords::BotGeoCodeToCoordsClick");
}

void TForm_Dialog_Coords::Calcula_Alturas_Con(TDatos_VarnoGPS& document) {
    document_ = &document;
    // The function holds a reference, so the document must outlive the window.
    Frame_Coordenadas1->Calcula_Alturas_Con([&document](const TPuntoCoord& point) {
        return document.Altura_Suelo(point, true, TFrame_Coordenadas::kNoAltitude);
    });
}

bool TForm_Dialog_Coords::Ejecuta(TPuntoCoord& point, const char* subject, bool, bool, bool focusAltitude,
                                  int datum, const char* postCaption, DString* post) {
    point_ = point;
    datum_ = datum;
    BotGeoCodeToCoords->Visible = Registro.EsModoProto();
    DString title = subject;
    title.Elimina_Umpersand();
    // A title that the window's caption already shows isn't repeated in the label.
    LabelPunto->Caption = DString(Caption) == title ? "" : title.c_str();
    const bool withPost = postCaption && post;
    LabelPk->Visible = EditPk->Visible = withPost;
    if (withPost) {
        LabelPk->Caption = postCaption;
        EditPk->Text = *post;
    }
    Frame_Coordenadas1->Activa(TPuntoCoordE(point), PROY_None, focusAltitude, datum);
    if (!focusAltitude) Frame_Coordenadas1->FocusPosition();

    if (!Ask()) return false;
    point = point_;
    if (withPost) *post = DString(EditPk->Text);
    return true;
}

void TForm_Dialog_Coords::BotGeoCodeToCoordsClick(TvclObject*) {
    TGeoCode address;
    // The window's own document goes before the open data. A cancelled search leaves the position
    // as it was.
    if (!TFrame_GeoCodes::Ejecuta(document_ ? document_ : OpenData(), address)) return;
    // The caller's point isn't touched yet, so cancelling the window still undoes the search.
    point_ = address.position;
    Frame_Coordenadas1->Activa(TPuntoCoordE(point_), PROY_None, false, datum_);
}

void TForm_Dialog_Coords::BotOkClick(TvclObject*) {
    // While a field can't be read, the window stays open.
    if (Frame_Coordenadas1->Lee(point_, true)) Finish();
}
