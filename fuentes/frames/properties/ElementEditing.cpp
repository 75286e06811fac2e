#include "frames/properties/ElementEditing.h"

#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/MainWindow.h"
#include "frames/shell/TGestorFormsPpal.h"

TDatos_VarnoGPS* DatosAbiertos() { return VentanaPrincipal ? VentanaPrincipal->Datos() : nullptr; }

void ShowError(const DString& error) {
    if (error.strlen()) ElemsIO.MessageBoxIO(error, PtrIdiomaDef->DudazUZI[1], MB_Error);
}

void Modificado_Objetos(TElementoGPS* e) {
    if (TDatos_VarnoGPS* datos = DatosAbiertos()) datos->Modificado_Objetos(false, e);
}

void Selecciona_Objeto(TElementoGPS* e) {
    TDatos_VarnoGPS* datos = DatosAbiertos();
    if (!datos || !e || datos->seleccionado == e) return;
    datos->seleccionado = e;
    VentanaPrincipal->Frames().ParaCada([e](TFrameFlotante& p) { p.Set_Seleccionado(*e, -1); });
    VentanaPrincipal->Actu_Checks_Global();
}

// What undo needs to know before the field changes.
static void Empila(TDatos_VarnoGPS& datos, TElementoGPS& e, TEnumCampo campo) {
    switch (e.PuedeEmpilarPropUndo(campo)) {
        case 0:
            return;
        case 1:
            datos.undo.Empila_Propiedad(e, campo);
            return;
        case 3:
            if (TElementoGPS* padre = e.GetPadre())
                datos.undo.Empila(*padre, TUndoEditElementoGPS::MODIFICA, false);
            return;
        default:
            datos.undo.Empila(e, TUndoEditElementoGPS::MODIFICA, false);
    }
}

bool Recuerda_Elemento(TElementoGPS& e) {
    TDatos_VarnoGPS* datos = DatosAbiertos();
    return datos && datos->Verifica_Objeto(&e) &&
           datos->undo.Empila(e, TUndoEditElementoGPS::MODIFICA, false);
}

bool Modifica_Campo_Global3(TElementoGPS& e, TEnumCampo campo, TValCampo& val) {
    TDatos_VarnoGPS* datos = DatosAbiertos();
    const bool abierto = datos && datos->Verifica_Objeto(&e);
    if (abierto && campo == CAMPO_FileName && e.IsFile()) {
        if (!datos->Renombra_Elemento(&e, val.texto)) return false;
        Modificado_Objetos(&e);
        return true;
    }
    TValCampo antes;
    e.Retorna_Val_Campo_Global1(campo, antes, false, true);
    if (abierto && !val.objeto && !(antes.texto == val.texto)) Empila(*datos, e, campo);
    val.Cambia_Unidades_SI(campo);
    DString error;
    if (!e.Modifica_Campo_Global2(campo, val, error) && error.strlen()) {
        ShowError(error);
        return false;
    }
    Modificado_Objetos(&e);
    return true;
}
