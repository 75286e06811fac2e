/*
 * Checks the login window through the strings it is given and gives back. A test first hands
 * InForm the steps to take in the window, then calls Ask, which runs the window with the options
 * and leaves the command and the answer in the fixture. The steps must be set before Ask.
 */
#include "dialogs/TForm_LoginPasswordInputBox.h"

#include "online/accounts/SlashText.h"
#include "settings/TConfig.h"
#include "support/WithForms.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

namespace {

using Login = TForm_LoginPasswordInputBox;
// A login returns the 200 of /command=, while the two numbers below come back for a registration
// and a lost password. The closing blank keeps an appended option apart from the last number.
constexpr char kAccount[] =
    " /service=MyDruvel /command=200 /showNewRegister:50003 /showRememberPassword:50004 ";

class LoginWindow : public WithForms {
protected:
    static void Type(Login& form, const char* field, const char* text) {
        form.GetVCL_control<TEdit>(field)->Text = DString(text);
    }
    static bool Shows(Login& form, const char* control) {
        return form.Busca_Control(control)->IsShownOnScreen();
    }
    bool Ask(const std::string& options) {
        return Login((kAccount + options).c_str()).Ejecuta(command, answer);
    }

    int command = 0;
    DString answer;
};

TEST_F(LoginWindow, AnswersWithTheLoginAndStoresWho) {
    InForm<Login>([](Login& form) {
        EXPECT_TRUE(Shows(form, "btnRegister"));
        Press(form, "btnLogin");
        Wait();
        ExpectWellLaidOut(form);
        Type(form, "txtLogin", "ana & co");
        // The password holds a blank, the mark !@ and a slash, which otherwise divide the options,
        // and must still come back whole.
        Type(form, "txtPassword", "a b!@ /c");
        EXPECT_EQ(form.GetDefaultItem(), form.Busca_Control("btnLoginOk"));  // for Return
        Press(form, "btnLoginOk");
    });
    ASSERT_TRUE(Ask("/fitx=a b.gpx!@"));
    EXPECT_EQ(command, 200);
    EXPECT_STREQ(SlashParam(answer, "/pwd="), "a b!@ /c");
    EXPECT_STREQ(answer.GetParam("/fitx=", "!@"), "a b.gpx");
    EXPECT_STREQ(Config->General.MyDruvelUser, "ana & co");
}

TEST_F(LoginWindow, RegistersOnlyWhoAgreesToTheConditions) {
    InForm<Login>([](Login& form) {
        EXPECT_TRUE(Shows(form, "txtLastName"));
        EXPECT_EQ(TextOf(form.GetVCL_control<TEdit>("txtName")), "Ana M.");
        // The button stays disabled until the conditions are ticked, so the order of the presses
        // below matters.
        EXPECT_FALSE(form.GetVCL_control<TButton>("btnRegisterOk")->Enabled);
        Press(form, "chkLegalConditions");
        Type(form, "txtPassword2", "x");
        Press(form, "btnRegisterOk");
    });
    ASSERT_TRUE(Ask("/retryNewRegister=1 /name=Ana%20M.!@ /surname=B!@ /newsletter=1 "));
    EXPECT_EQ(command, 50003);
    EXPECT_STREQ(SlashParam(answer, "/name=", "!@"), "Ana M.");
    EXPECT_STREQ(answer.GetParam("/newsletter=", " "), "1");
}

TEST_F(LoginWindow, AMessageOpensTheLoginWhereALostPasswordIsAskedFor) {
    InForm<Login>([](Login& form) {
        EXPECT_TRUE(Shows(form, "txtPassword"));
        EXPECT_STREQ(DString(form.GetVCL_control<TLabel>("lblMessage")->Caption),
                     "The login or the password is wrong.");
        Press(form, "btnLostPassword");
    });
    // The window replaces the key in braces by its text.
    ASSERT_TRUE(Ask("/msg={H548}!@"));
    EXPECT_EQ(command, 50004);
}

}  // namespace
