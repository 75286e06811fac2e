/*
 * Shows the properties of an element in a modal dialog. The constructor builds the form, sets a
 * properties panel inside it and then loads the element; Ejecuta runs the dialog and tells whether
 * it was accepted.
 */
#include "frames/TForm_Propiedades.h"

#include "elements/TElementoGPS.h"
#include "files/TIdiomaDef.h"
#include "frames/TCFrame_Propiedades.h"
#include "frames/TFrame_Propiedades.h"
#include "vcl/Buttons.h"
#include "vcl/Panels.h"

TForm_Propiedades::TForm_Propiedades(TElementoGPS& e, TVisor_VarnoGPS* visor)
    : propiedades(new TCFrame_Propiedades) {
    Create_wx();
    DString titulo;
    e.Nom__Elemento(titulo);
    SetTitle(titulo);
    auto* ok = GetVCL_control<TButton>("BotOk");
    ok->Caption = PtrIdiomaDef->Windows.Aceptar;
    GetVCL_control<TButton>("BotCancel")->Caption = PtrIdiomaDef->Windows.Cancelar;
    auto* sitio = GetVCL_control<TPanel>("PanelProps");
    propiedades->Create(sitio->Ventana());
    propiedades->Construct();
    propiedades->DatosDFM.Align = 5;
    propiedades->frame->Modal(*ok);
    sitio->RelayoutVCL();
    propiedades->Init(&e, visor, true);
}

bool TForm_Propiedades::Ejecuta(TElementoGPS& e, TVisor_VarnoGPS* visor) {
    TForm_Propiedades form(e, visor);
    const bool aceptado = form.ShowModal() == 1;
    // Done after either answer, while the form and its panel still exist.
    form.propiedades->EndEditors();
    return aceptado;
}
