#include "dialogs/TForm_LoginPasswordInputBox.h"

#include "files/translations/TIdiomaDef.h"
#include "online/accounts/Credentials.h"
#include "online/accounts/SlashText.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

TForm_LoginPasswordInputBox::TForm_LoginPasswordInputBox(const DString& options)
    : TForm(nullptr), options_(options), service_(SlashParam(options, "/service=")) {
    Create_wx();
    DString message = SlashParam(options_, "/msg=", kSlashEnd);
    TIdiomaDef::Sustituye_Id_Idioma(message);
    lblMessage->Caption = lblMessage2->Caption = message;
    lblServiceName->Caption = lblServiceName2->Caption = service_;
    txtLogin->Text = txtLogin2->Text = Credentials::GetLogin(service_);
    txtName->Text = SlashParam(options_, "/name=", kSlashEnd);
    txtLastName->Text = SlashParam(options_, "/surname=", kSlashEnd);
    chkNewsletter->Checked = Number("/newsletter=") == 1;
    chkRemember->Checked = service_ == Credentials::kDropbox || Config->General.MyDruvelRemember;
    btnRegister->Visible = Number("/showNewRegister:") > 0;
    btnLostPassword->Visible = Number("/showRememberPassword:") > 0;
    chkLegalConditionsClick(nullptr);

    const auto has = [this](const char* option) { return options_.strstr(option) >= 0; };
    ShowPage(has("/retryNewRegister")                                                           ? Register
             : has("/retryUserLogin") || message.strlen() || service_ != Credentials::kMyDruvel ? Login
                                                                                                : Welcome);
}

void TForm_LoginPasswordInputBox::DeclareControls() {
    Find(pages_[Welcome], "tabWelcome");
    Find(pages_[Login], "tabLogin");
    Find(pages_[Register], "tabRegister");
    Find(lblMessage, "lblMessage");
    Find(lblMessage2, "lblMessage2");
    Find(lblServiceName, "lblServiceName");
    Find(lblServiceName2, "lblServiceName2");
    Find(txtLogin, "txtLogin");
    Find(txtPassword, "txtPassword");
    Find(txtLogin2, "txtLogin2");
    Find(txtPassword2, "txtPassword2");
    Find(txtName, "txtName");
    Find(txtLastName, "txtLastName");
    Find(chkRemember, "chkRemember");
    Find(chkNewsletter, "chkNewsletter");
    Find(chkLegalConditions, "chkLegalConditions");
    Find(btnRegister, "btnRegister");
    Find(btnLostPassword, "btnLostPassword");
    Find(btnRegisterOk, "btnRegisterOk");
    Find(btnLogin, "btnLogin");
    Find(btnLoginOk, "btnLoginOk");
    using Form = TForm_LoginPasswordInputBox;
    DeclareEventVCL(&Form::btnOkClick, "TForm_LoginPasswordInputBox::btnOkClick");
    DeclareEventVCL(&Form::btnLoginClick, "TForm_LoginPasswordInputBox::btnLoginClick");
    DeclareEventVCL(&Form::btnRegisterClick, "TForm_LoginPasswordInputBox::btnRegisterClick");
    DeclareEventVCL(&Form::btnLostPasswordClick, "TForm_LoginPasswordInputBox::btnLostPasswordClick");
    DeclareEventVCL(&Form::chkLegalConditionsClick, "TForm_LoginPasswordInputBox::chkLegalConditionsClick");
}

int TForm_LoginPasswordInputBox::Number(const char* option) const {
    return options_.GetParam(option, " ").atoi();
}

void TForm_LoginPasswordInputBox::ShowPage(Page page) {
    page_ = page;
    for (int i = 0; i < kPages; i++) pages_[size_t(i)]->Visible = i == page;
    (page == Welcome ? btnLogin : page == Login ? btnLoginOk : btnRegisterOk)->SetDefault();  // for Return
    if (page == Login) (DString(txtLogin->Text).strlen() ? txtPassword : txtLogin)->SetFocus();
    if (page == Register) txtName->SetFocus();
}

bool TForm_LoginPasswordInputBox::Ejecuta(int& command, DString& answer) {
    if (!Ask()) return false;
    command = command_;
    answer = answer_;
    return true;
}

// An account is only made for who agrees to the conditions.
void TForm_LoginPasswordInputBox::chkLegalConditionsClick(TvclObject*) {
    btnRegisterOk->Enabled = bool(chkLegalConditions->Checked);
}

void TForm_LoginPasswordInputBox::btnLostPasswordClick(TvclObject* sender) {
    lostPassword_ = true;
    btnOkClick(sender);
}

void TForm_LoginPasswordInputBox::btnOkClick(TvclObject*) {
    const bool registers = page_ == Register;
    Credentials::SetLogin(service_, DString(registers ? txtLogin2->Text : txtLogin->Text));
    command_ = registers       ? Number("/showNewRegister:")
               : lostPassword_ ? Number("/showRememberPassword:")
                               : Number("/command=");
    if (command_ < 1) return;

    answer_ = "/pwd=";
    answer_ << SlashValue(DString(registers ? txtPassword2->Text : txtPassword->Text))
            << " /remember=" << bool(chkRemember->Checked);
    for (const char* key : {" /fitx=", " /providerId="})
        answer_ << key << options_.GetParam(key + 1, kSlashEnd) << kSlashEnd;
    if (registers)
        answer_ << " /newsletter=" << bool(chkNewsletter->Checked)
                << " /name=" << SlashValue(DString(txtName->Text)) << kSlashEnd
                << " /surname=" << SlashValue(DString(txtLastName->Text)) << kSlashEnd;
    Finish();
}
