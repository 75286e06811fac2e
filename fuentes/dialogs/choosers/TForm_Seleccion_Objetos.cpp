/*
 * Lets the user pick one element, either among the open routes and tracks of a view or from a
 * vector of the caller. AddLine adds to lines_ and to the list box together, so the selected index
 * leads straight to the element. ChooseOpen stores the view and the wanted kinds first, because
 * both Actu_ListBox and the button that opens another file read them.
 */
#include "dialogs/choosers/TForm_Seleccion_Objetos.h"

#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "tracks/fields/FieldTexts.h"
#include "vcl/controls/Buttons.h"
#include "vcl/lists/Lists.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

// Compares addresses, not contents. A null element, as after cancelling, gives -1.
int IndexIn(TElementoGPS& collection, const TElementoGPS* element) {
    for (int i = 0; element && i < collection.Numero(); i++)
        if (collection.ElemN(i) == element) return i;
    return -1;
}

}  // namespace

void TForm_Seleccion_Objetos::DeclareControls() {
    Find(ListBoxObjetos, "ListBoxObjetos");
    Find(BotAbrirOtro, "BotAbrirOtro");
    DeclareEventVCL(&TForm_Seleccion_Objetos::BotAbrirOtroClick,
                    "TForm_Seleccion_Objetos::BotAbrirOtroClick");
    DeclareEventVCL(&TForm_Seleccion_Objetos::BotOkClick, "TForm_Seleccion_Objetos::BotOkClick");
}

int TForm_Seleccion_Objetos::EjecutaTracks(TVisor_VarnoGPS& view) {
    // The row can't serve as the index, because growing tracks have no row. If the first of two
    // tracks is growing, the second stands in row 0, but its index is 1.
    return IndexIn(view.Datos().Tracks(), ChooseOpen(view, false, true));
}

TElementoGPS* TForm_Seleccion_Objetos::EjecutaTrackRutas(TVisor_VarnoGPS& view) {
    return ChooseOpen(view, true, true);
}

int TForm_Seleccion_Objetos::EjecutaObjs(VectorP<TElementoGPS>& elements, const char* caption) {
    Caption = caption;
    // Opening another file needs view_, which this way of asking doesn't set.
    BotAbrirOtro->Visible = false;
    lines_.clear();
    ListBoxObjetos->Items->Clear();
    for (TElementoGPS& element : elements) AddLine(element);
    if (!lines_.empty()) ListBoxObjetos->ItemIndex = 0;
    // Each element has got its line in order, so the row is also the index in `elements`.
    return Ask() ? int(ListBoxObjetos->ItemIndex) : -1;
}

TElementoGPS* TForm_Seleccion_Objetos::ChooseOpen(TVisor_VarnoGPS& view, bool routes, bool tracks) {
    view_ = &view;
    routes_ = routes;
    tracks_ = tracks;
    Caption = routes ? PtrIdiomaDef->Rutas[20] : PtrIdiomaDef->Vuelos[279];  // "Choose a ..."
    // "Open another ..."
    BotAbrirOtro->Caption = routes ? PtrIdiomaDef->Rutas[21] : PtrIdiomaDef->Vuelos[280];
    Actu_ListBox();
    TElementoGPS* chosen = Ask() ? lines_[size_t(int(ListBoxObjetos->ItemIndex))] : nullptr;
    // The view is asked once more whether it knows the element before a pointer to it leaves the
    // dialog.
    return view.Verifica_Objeto(chosen) ? chosen : nullptr;
}

void TForm_Seleccion_Objetos::AddLine(TElementoGPS& element) {
    DString name;
    element.Nom__Elemento(name);
    lines_.emplace_back(&element);
    ListBoxObjetos->Items->Add(name);
    // From the second line on this clears the selection; the callers select the first line once
    // all are in.
    ListBoxObjetos->ItemIndex = lines_.size() == 1 ? 0 : -1;  // the only one needn't be picked
}

void TForm_Seleccion_Objetos::Actu_ListBox() {
    const auto add = [this](TElementoGPS& collection) {
        for (int i = 0; i < collection.Numero(); i++) {
            // Routes fail the cast and are added without further question; a track is left out
            // while it is growing.
            const auto* const track = dynamic_cast<TVolGPS*>(collection.ElemN(i));
            if (!track || !IsGrowing(*track)) AddLine(*collection.ElemN(i));  // nobody follows himself
        }
    };
    lines_.clear();
    ListBoxObjetos->Items->Clear();
    ListBoxObjetos->Items->BeginUpdate();
    if (routes_) add(view_->Datos().Rutas());
    if (tracks_) add(view_->Datos().Tracks());
    ListBoxObjetos->Items->EndUpdate();
    if (!lines_.empty()) ListBoxObjetos->ItemIndex = 0;
    GetVCL_control<TButton>("BotOk")->Enabled = !lines_.empty();
}

void TForm_Seleccion_Objetos::BotAbrirOtroClick(TvclObject*) {
    // With routes and tracks both wanted, the file may hold either; with one kind wanted, the file
    // dialog asks for that kind.
    const ETipoArchivo kind = !routes_ ? TA_Vuelos : tracks_ ? TA_RutasVuelos : TA_Rutas;
    TStringNomFitx file;
    // "Open route", "Open track"
    if (!Get_Nombre_Archivo(kind, file, GNA_Abrir, routes_ ? PtrIdiomaDef->Menu[18] : PtrIdiomaDef->Menu[6]))
        return;
    const TElementoGPS* opened = view_->Abre_Archivo(file, nullptr, "/mayrun");
    // The list is built again before the search, since a new route moves the tracks further down.
    // If the opened element gets no line, the first one stays selected.
    Actu_ListBox();
    for (size_t line = 0; line < lines_.size(); line++)
        if (lines_[line] == opened) ListBoxObjetos->ItemIndex = int(line);
    if (opened) ListBoxObjetos->SetFocus();  // Return takes it
}

void TForm_Seleccion_Objetos::BotOkClick(TvclObject*) {
    // ChooseOpen uses the selected index unchecked after OK, so the dialog mustn't finish without
    // a selection.
    if (ListBoxObjetos->ItemIndex >= 0) Finish();
}
