// What the controller has the window show.
#include "base/Meanwhile.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "frames/shell/TGestorFormsPpal.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/WindowCallbacks.h"
#include "view/commands/Web.h"

bool TVisor_VarnoGPS::Muestra_Propiedades(TElementoGPS* e, bool modal, int field) {
    return Window().onMuestraProps && Window().onMuestraProps(e, modal, field);
}

bool TVisor_VarnoGPS::Muestra_Lista(TElementoGPS* e, TCampos* fields, const char* title, int kind, int mode) {
    return Window().onMuestraLista && Window().onMuestraLista(e, fields, title, kind, mode);
}

// The caller hands the panel over for good. Without a hook it is deleted here, so the pointer must
// not be used after this returns.
bool TVisor_VarnoGPS::Muestra_Frame(TFrameFlotante* panel, int command) {
    if (Window().onMuestraFrame) return Window().onMuestraFrame(panel, command);
    delete panel;
    return false;
}

bool TVisor_VarnoGPS::isFrameOn(int command, TFrameFlotante* panel, TElementoGPS* e) {
    return Window().onisFrameOn && Window().onisFrameOn(command, panel, e);
}

// Re-entry guard: a call that comes while the hook is still running returns at once and changes
// nothing. The flag is static, so all views share it.
void TVisor_VarnoGPS::Activa_Frame_Campos(bool show, int mode) {
    constexpr int kWithoutList = -2;
    static bool entered = false;
    if (entered) return;
    const Meanwhile noOther(entered, true);
    // Only showing with mode -2 passes a null fleet; hiding with -2 still passes the collection.
    TElementoGPS* const fleet = show && mode == kWithoutList ? nullptr : Datos().Collection(OBJ_Fleet);
    if (Window().OnMuestraVisorCampos) Window().OnMuestraVisorCampos(show, fleet, mode);
}

// Without a hook the address goes to the command that opens it externally.
void TVisor_VarnoGPS::Start_Web_Navigator(const char* address) {
    if (Window().onStartWebNav)
        Window().onStartWebNav(address);
    else
        Click_Command_Archivo_Abrir_Web_Externo(address);
}

void TVisor_VarnoGPS::Cierra_Frame_Web() { Start_Web_Navigator(""); }

void TVisor_VarnoGPS::Actu_Botones_Configurables() {
    if (Window().onActu_Botones_Configurables) Window().onActu_Botones_Configurables();
}

// The result tells whether a hook exists, not whether the timer runs: StartTimerPlay(false) also
// returns true when there is one.
bool TVisor_VarnoGPS::StartTimerPlay(bool on) {
    if (Window().onStartTimerPlay) Window().onStartTimerPlay(on);
    return bool(Window().onStartTimerPlay);
}
