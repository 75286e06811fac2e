#include "frames/properties/TForm_Propiedades.h"

#include "elements/TElementoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/properties/TCFrame_Propiedades.h"
#include "frames/properties/TFrame_Propiedades.h"
#include "frames/shell/Menus.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"

TForm_Propiedades::TForm_Propiedades(TElementoGPS& e, TVisor_VarnoGPS* visor)
    : propiedades(new TCFrame_Propiedades) {
    Create_wx();
    DString title;
    e.Nom__Elemento(title);
    SetTitle(title);
    auto* ok = GetVCL_control<TButton>("BotOk");
    ok->Caption = PtrIdiomaDef->Windows.Aceptar;
    GetVCL_control<TButton>("BotCancel")->Caption = PtrIdiomaDef->Windows.Cancelar;
    auto* place = GetVCL_control<TPanel>("PanelProps");
    propiedades->Create(place->Window());
    propiedades->Construct();
    propiedades->DfmData.Align = 5;
    propiedades->frame->Modal(*ok);
    propiedades->EscapeCloses(*this);
    place->RelayoutVCL();
    propiedades->Init(&e, visor, true);
}

bool TForm_Propiedades::Ejecuta(TElementoGPS& e, TVisor_VarnoGPS* visor, int field) {
    TForm_Propiedades form(e, visor);
    if (field >= 0) form.propiedades->Actu_Propiedades(field);
    // What the menus here offer is for this panel first: the window doesn't know it.
    using Menus = TMenuVarnoGPSCreator;
    const auto estado = Menus::Estado;
    const auto ejecuta = Menus::Ejecuta;
    Menus::Estado = [&](int id, const char* param) {
        const int itsOwn = form.propiedades->GetCommandState(id, param);
        return itsOwn >= 0 ? itsOwn : estado ? estado(id, param) : 0;
    };
    Menus::Ejecuta = [&](int id, const char* param) {
        if (!form.propiedades->Ejecuta_Comanda(id, param) && ejecuta) ejecuta(id, param);
    };
    const bool accepted = form.ShowModal() == 1;
    Menus::Estado = estado;
    Menus::Ejecuta = ejecuta;
    form.propiedades->EndEditors();
    return accepted;
}
