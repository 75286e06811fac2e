#pragma once
#include <array>

#include "vcl/forms/Forms.h"

class TButton;
class TCheckBox;
class TEdit;
class TLabel;

// Asks for the login of an online service, or for the data of a new account. It knows no service: its options
// say which command is to get the answer. Both are slash texts (online/accounts/SlashText.h).
//
//     /service=MyDruvel          its name, up to a blank; only this one has the page of welcome
//     /command=200               gets the answer
//     /showNewRegister:50003     ... of the page that registers, /showRememberPassword:50004 for a lost
//     password /msg=No%20such%20user!@    shown above the fields; "{H548}" in it is a text of the program
//     /retryUserLogin            opens on the login's page
//     /retryNewRegister          ... on the other one, with /name=A!@ /surname=B!@ /newsletter=1
//     /fitx=A!@ /providerId=B!@  go into the answer as they are
//
// The answer is "/pwd=P /remember=1 /fitx=A!@ /providerId=B!@", then of the page that registers
// "/newsletter=1 /name=A!@ /surname=B!@". The login itself is stored (Credentials::SetLogin).
class TForm_LoginPasswordInputBox : public TForm {
public:
    explicit TForm_LoginPasswordInputBox(const DString& options);
    void DeclareControls() override;

    bool Ejecuta(int& command, DString& answer);  // false: cancelled

private:
    enum Page { Welcome, Login, Register, kPages };
    void ShowPage(Page page);
    int Number(const char* option) const;

    void btnOkClick(TvclObject*);
    void btnLostPasswordClick(TvclObject*);
    void btnLoginClick(TvclObject*) { ShowPage(Login); }
    void btnRegisterClick(TvclObject*) { ShowPage(Register); }
    void chkLegalConditionsClick(TvclObject*);

    const DString options_, service_;
    int command_ = 0;
    bool lostPassword_ = false;
    DString answer_;
    Page page_ = Welcome;

    std::array<TControl*, kPages> pages_{};
    TLabel *lblMessage = nullptr, *lblMessage2 = nullptr, *lblServiceName = nullptr,
           *lblServiceName2 = nullptr;
    TEdit *txtLogin = nullptr, *txtPassword = nullptr, *txtLogin2 = nullptr, *txtPassword2 = nullptr;
    TEdit *txtName = nullptr, *txtLastName = nullptr;
    TCheckBox *chkRemember = nullptr, *chkNewsletter = nullptr, *chkLegalConditions = nullptr;
    TButton *btnRegister = nullptr, *btnLostPassword = nullptr;
    TButton *btnLogin = nullptr, *btnLoginOk = nullptr, *btnRegisterOk = nullptr;
};
