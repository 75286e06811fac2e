/*
 * Runs a two-page dialog that asks for an address and a password, tries the connection through the
 * device list, and then tells that it worked. Ejecuta fills the controls from Config and waits in
 * Ask, while the button handlers turn the pages through Set_Frame, which keeps the page in
 * connected_.
 */
#include "dialogs/TForm_Connect_iPhone.h"

#include "StorageElements/TListStorageElements.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/TextControls.h"
#include "vcl/dialogs/MessageBox.h"

TForm_Connect_iPhone::TForm_Connect_iPhone(TListStorageElements& devices, bool canDiscover)
    : TForm(nullptr), devices_(devices), canDiscover_(canDiscover) {
    Create_wx();
}

void TForm_Connect_iPhone::DeclareControls() {
    Find(LabelHelp, "LabelHelp");
    Find(PanelAddress, "PanelAddress");
    Find(EditIPAddress, "EditIPAddress");
    Find(EditPassword, "EditPassword");
    Find(CheckBoxReconectBonjour, "CheckBoxReconectBonjour");
    Find(BotBack, "BotBack");
    Find(BotNext, "BotNext");
    Find(BotCancel, "BotCancel");
    DeclareEventVCL(&TForm_Connect_iPhone::BotNextClick, "TForm_Connect_iPhone::BotNextClick");
    DeclareEventVCL(&TForm_Connect_iPhone::BotBackClick, "TForm_Connect_iPhone::BotBackClick");
}

void TForm_Connect_iPhone::Ejecuta() {
    Caption = PtrIdiomaDef->ProgramName();
    BotBack->Caption = PtrIdiomaDef->Windows.Back;
    EditIPAddress->Text = Config->Com.Conn_iPhone_IP.d_str();
    EditPassword->Text = Config->Com.Conn_iPhone_Password.d_str();
    // "Connect it automatically from now on"
    CheckBoxReconectBonjour->Caption = PtrIdiomaDef->Comunicaciones[100];
    // Has to be set before Set_Frame, which reads the box to choose the help text and whether the
    // address can be typed.
    CheckBoxReconectBonjour->Checked = canDiscover_ && Config->Com.Conn_iPhone_Bonjour;
    Set_Frame(false);
    Ask();
    // Stored however the dialog ended. Without discovery the box was forced off, and storing that
    // would lose the user's setting.
    if (canDiscover_) Config->Com.Conn_iPhone_Bonjour = bool(CheckBoxReconectBonjour->Checked);
}

void TForm_Connect_iPhone::Set_Frame(bool connected) {
    const bool discovered = CheckBoxReconectBonjour->Checked;
    connected_ = connected;
    // "The phone is connected. It shows in the...", "The phone's address is found by itself....",
    // "Start the connection in the phone's app,..."
    LabelHelp->Caption = PtrIdiomaDef->Comunicaciones[connected ? 99 : discovered ? 97 : 96];
    PanelAddress->Visible = BotCancel->Visible = !connected;
    EditIPAddress->Enabled = !discovered;
    // The box stands on the second page, so a change to it shows on the address page once Back
    // calls this method again.
    CheckBoxReconectBonjour->Visible = connected && canDiscover_;
    BotBack->Visible = connected;
    BotNext->Caption = connected ? PtrIdiomaDef->Windows.Close : PtrIdiomaDef->Windows.Next;
}

void TForm_Connect_iPhone::BotNextClick(TvclObject*) {
    if (connected_) return Finish();
    // Stored before the attempt, which is passed neither value; they stay in Config when it fails,
    // too.
    Config->Com.Conn_iPhone_IP = DString(EditIPAddress->Text);
    Config->Com.Conn_iPhone_Password = DString(EditPassword->Text);
    if (DString error; devices_.Click_Command_Comm_Connect_Druvel_byIP(error))
        Set_Frame(true);
    else
        Application_MessageBox(error, PtrIdiomaDef->ProgramName(), MB_Error);
}
