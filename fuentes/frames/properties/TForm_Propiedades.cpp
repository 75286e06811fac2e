/*
 * Shows a properties panel for one element in a dialog and tells whether the user accepted. The
 * constructor builds the panel and ties the OK button and Escape to it; Ejecuta then puts the
 * panel in front of the menus' handlers while the dialog is open, and restores them afterwards.
 */
#include "frames/properties/TForm_Propiedades.h"

#include "elements/TElementoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/TCFrame_Propiedades.h"
#include "frames/properties/TFrame_Propiedades.h"
#include "frames/shell/Menus.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"

TForm_Propiedades::TForm_Propiedades(TElementoGPS& e, TVisor_VarnoGPS* view)
    : properties(new TCFrame_Propiedades) {
    Create_wx();
    DString title;
    e.Nom__Elemento(title);
    SetTitle(title);
    auto* ok = GetVCL_control<TButton>("BotOk");
    ok->Caption = PtrIdiomaDef->Windows.Accept;
    GetVCL_control<TButton>("BotCancel")->Caption = PtrIdiomaDef->Windows.Cancel;
    auto* place = GetVCL_control<TPanel>("PanelProps");
    properties->Create(place->Window());
    properties->Construct();
    properties->DfmData.Align = 5;
    // Construct has made the frame, so this can't come earlier.
    properties->frame->Modal(*ok);
    properties->EscapeCloses(*this);
    place->RelayoutVCL();
    properties->Init(&e, view, true);
}

bool TForm_Propiedades::Ejecuta(TElementoGPS& e, TVisor_VarnoGPS* view, int field) {
    TForm_Propiedades form(e, view);
    if (field >= 0) form.properties->Actu_Propiedades(field);
    // What the menus here offer is for this panel first: the window doesn't know it.
    using Menus = TMenuVarnoGPSCreator;
    // Copies of what was there, put back below. The new handlers refer to locals of this call and
    // mustn't outlive it.
    const auto state = Menus::Estado;
    const auto run = Menus::Ejecuta;
    Menus::Estado = [&](int id, const char* param) {
        const int itsOwn = form.properties->GetCommandState(id, param);
        // 0 is an answer too; only a negative one passes the question on.
        return itsOwn >= 0 ? itsOwn : state ? state(id, param) : 0;
    };
    Menus::Ejecuta = [&](int id, const char* param) {
        if (!form.properties->Ejecuta_Comanda(id, param) && run) run(id, param);
    };
    const bool accepted = form.ShowModal() == 1;
    Menus::Estado = state;
    Menus::Ejecuta = run;
    form.properties->EndEditors();
    return accepted;
}
