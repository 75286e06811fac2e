#include "frames/properties/ElementEditing.h"

#include "document/TDatos_VarnoGPS.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/tools/FieldEdits.h"

TDatos_VarnoGPS* DatosAbiertos() { return VentanaPrincipal ? VentanaPrincipal->Datos() : nullptr; }

TVisor_VarnoGPS* MainView() { return VentanaPrincipal ? VentanaPrincipal->Visor() : nullptr; }

void ShowError(const DString& error) {
    if (error.Vista().starts_with('@'))
        return void(ElemsIO.MessageBoxIO_Warning(error, PtrIdiomaDef->ProgramName()));
    if (error.strlen()) ElemsIO.MessageBoxIO(error, PtrIdiomaDef->ProgramName(), MB_Error);
}

void Modificado_Objetos(TElementoGPS* e) {
    if (TDatos_VarnoGPS* datos = DatosAbiertos()) datos->Modificado_Objetos(false, e);
}

void Selecciona_Objeto(TElementoGPS* e) {
    TDatos_VarnoGPS* datos = DatosAbiertos();
    if (!datos || !e || datos->seleccionado == e) return;
    if (TVisor_VarnoGPS* view = MainView()) return view->SetObjetoSeleccionado(e, -1, true);
    datos->seleccionado = e;
    VentanaPrincipal->Frames().ParaCada([e](TFrameFlotante& p) { p.Set_Seleccionado(*e, -1); });
    VentanaPrincipal->Actu_Checks_Global();
}

int Recuerda_Elemento(TElementoGPS& e) {
    TDatos_VarnoGPS* datos = DatosAbiertos();
    return datos && (&e == &datos->seleccion || datos->Verifica_Objeto(&e)) ? RememberWhole(datos->undo, e)
                                                                            : 0;
}

bool Modifica_Campo_Global3(TElementoGPS& e, TEnumCampo campo, TValCampo& val) {
    return ChangeField(DatosAbiertos(), e, campo, val);
}
