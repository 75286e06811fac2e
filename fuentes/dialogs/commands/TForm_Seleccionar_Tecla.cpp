/*
 * Lets the user pick a key for a command and refuses an empty or occupied one. `Ejecuta` fills the
 * controls and waits, `BotonPocketClick` can set the key in the same control from a menu, and
 * `BotOkClick` finishes the form only with a free key.
 */
#include "dialogs/commands/TForm_Seleccionar_Tecla.h"

#include <wx/menu.h>

#include "commands/Keys.h"
#include "dialogs/FormFields.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/THotKey.h"
#include "vcl/input/KeyCodes.h"

void TForm_Seleccionar_Tecla::DeclareControls() {
    Find(HotKeyTecla, "HotKeyTecla");
    Find(LabelComanda, "LabelComanda");
    Find(BotonPocket, "BotonPocket");
    DeclareEventVCL(&TForm_Seleccionar_Tecla::BotOkClick, "TForm_Seleccionar_Tecla::BotOkClick");
    DeclareEventVCL(&TForm_Seleccionar_Tecla::BotonPocketClick, "TForm_Seleccionar_Tecla::BotonPocketClick");
}

bool TForm_Seleccionar_Tecla::Ejecuta(const char* command, int& key, std::map<int, DString> keysInUse,
                                      bool deviceKeys) {
    keysInUse_ = std::move(keysInUse);
    LabelComanda->Caption = command;
    HotKeyTecla->HotKey = key;
    BotonPocket->Visible = deviceKeys;
    if (!Ask()) return false;
    key = HotKeyTecla->HotKey;
    return true;
}

void TForm_Seleccionar_Tecla::BotOkClick(TvclObject*) {
    const int key = HotKeyTecla->HotKey;
    // Key 0 means that none was entered: it gets no message, only the focus back. For a key in
    // use, the message also names the command that holds it.
    const auto other = keysInUse_.find(key);
    if (key && other == keysInUse_.end()) return Finish();
    // "This key is in use."
    if (key) forms::ShowError(DString(PtrIdiomaDef->Menu[21514]) << "\n" << other->second);
    HotKeyTecla->SetFocus();
}

void TForm_Seleccionar_Tecla::BotonPocketClick(TvclObject*) {
    using namespace keycode;
    wxMenu menu;
    // The key codes serve as the menu ids, so the id that comes back is already the key.
    for (const int key : {App1, App2, App3, App4, App5, App6, Return}) menu.Append(key, ShortCutToText(key));
    if (const int key = BotonPocket->GetPopupMenuSelectionFromUser(menu); key != wxID_NONE)
        HotKeyTecla->HotKey = key;
}
