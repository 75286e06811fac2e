/*
 * Tests registering, signing in and signing out against a Python service that is started for each
 * test. The fixture writes the service's address and key into the host settings, answers every
 * message box with yes and records its text, while the view records the commands that would open
 * windows. The tests read their results from these two lists, the settings and the client's state.
 * Options empties the command list, so a second call shows only what came since.
 */
#include "WithServices.h"
#include "commands/Commands.h"
#include "net/TInternetZKV.h"
#include "online/accounts/Credentials.h"
#include "online/accounts/MyDruvelClient.h"
#include "online/accounts/SlashText.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::Pair;

namespace {

class Accounts : public WithServices {
protected:
    void SetUp() override {
        WithServices::SetUp();
        ASSERT_TRUE(server.Ready());
        SetHost("Web", address);
        // The same text is passed to services.py below, so both have to be changed together.
        SetHost("ServiceKey", "Bad parcel code, send us later.");
        Config->General.MyDruvelUser = "ana";
        ElemsIO.SetCallbackMessageBox([this](const char* text, const char*, int) {
            boxes.push_back(text);
            return ANSWER_Yes;
        });
    }
    std::string Options() {  // of the window that is to open
        const std::string options = view.commands.empty() ? "" : view.commands.back().second;
        view.commands.clear();
        return options;
    }

    // Members are initialised in the order of declaration: address and server need the number, and
    // account needs clients.
    const int number = FreePort();
    const std::string address = "http://127.0.0.1:" + std::to_string(number);
    ServerProcess server{{"/usr/bin/python3", TEST_FIXTURES "/services.py", std::to_string(number),
                          "Bad parcel code, send us later."},
                         number};
    DownloadRemoteData clients{&view};
    Credentials account{Credentials::kMyDruvel, clients};
    std::vector<std::string> boxes;
};

TEST_F(Accounts, APersonRegistersSignsInAndOut) {
    // Holds the characters that matter in an option string or an encoded form, such as the blank,
    // the slash, & and %, to show that SlashValue carries them through.
    const DString password = "a b&c%26!@ /x";
    Config->General.MyDruvelUser = "pau & co";
    // The password ends at a blank and the names at "!@". The first name contains that mark
    // itself, so it would be cut short without SlashValue.
    const DString answer = DString("/pwd=") << SlashValue(password)
                                            << " /remember=1 /newsletter=1 /name=" << SlashValue("Pau!@")
                                            << "!@ /surname=" << SlashValue("d'en Roca") << "!@";
    account.Register(answer);
    EXPECT_THAT(boxes, ElementsAre("Welcome, Pau!@"));
    EXPECT_TRUE(account.IsLogIn());
    EXPECT_STREQ(clients.Account().GetToken(), "T1");

    EXPECT_TRUE(account.Logout());
    EXPECT_FALSE(account.IsLogIn());
    EXPECT_STREQ(Config->General.MyDruvelPass, "");
    DString error;
    // Signing in with the original text proves that the service received the password unchanged at
    // registration.
    EXPECT_TRUE(clients.Account().ClientAuth("pau & co", password, error)) << error.c_str();
}

TEST_F(Accounts, ARefusalIsShownAndStoresNothing) {
    EXPECT_FALSE(account.ServiceAuth(CMD_SignInToMyDruvel, "/pwd=wrong /remember=1"));
    const std::string options = Options();
    EXPECT_THAT(options, AllOf(HasSubstr("/command=200 "), HasSubstr("/showNewRegister:50003 "),
                               HasSubstr("/service=MyDruvel "), Not(HasSubstr("wrong"))));
    EXPECT_STREQ(SlashParam(options.c_str(), "/msg=", "!@"), "Wrong password");
    EXPECT_STREQ(Config->General.MyDruvelPass, "");

    // A server's message stays a message.
    account.Register("/pwd=x /name=A!@ /surname=B!@");
    const std::string again = Options();
    // The service's message contains the end mark and a command of its own. SlashParam must return
    // all of it as text, and the window's real command must still be 200.
    EXPECT_STREQ(SlashParam(again.c_str(), "/msg=", "!@"), "This login is taken & gone!@ /command=7");
    EXPECT_STREQ(DString(again.c_str()).GetParam("/command=", " "), "200");
}

TEST_F(Accounts, AStoredPasswordSignsInInTheBackgroundOnceTheServiceAgrees) {
    const auto signIn = [&](const char* password) {
        Config->General.MyDruvelPass = password;
        // Drops the login of the previous round, which would otherwise end the wait below at once.
        clients.Account().Logout();
        // True means only that the sign-in has begun; the wrong password gets it too.
        EXPECT_TRUE(account.ServiceAuth(CMD_SignInToMyDruvel, "", true));
        // Waits at most 100 * 50 ms = 5 s, and stops early once the login is there or a refusal
        // has asked for a window.
        for (int i = 0; i < 100 && !account.IsLogIn() && view.commands.empty(); i++)
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        return account.IsLogIn();
    };
    EXPECT_TRUE(signIn("sesame"));
    EXPECT_FALSE(signIn("sesam"));
    EXPECT_STREQ(SlashParam(Options().c_str(), "/msg=", "!@"), "Wrong password");
}

TEST_F(Accounts, WithoutHostOrKeyTheMissingSettingIsNamedAtOnce) {
    SetHost("ServiceKey", "");
    EXPECT_FALSE(account.ServiceAuth(CMD_SignInToMyDruvel, "/pwd=x"));
    // The key is still empty at this point, yet the second message names the host.
    SetHost("Web", "www.varnogps.invalid");
    account.Forgot();
    EXPECT_THAT(boxes, ElementsAre(HasSubstr("[Hosts] ServiceKey"), HasSubstr("[Hosts] Web")));
    EXPECT_THAT(view.commands, ElementsAre());
}

TEST_F(Accounts, ALogOutWithoutANameLeavesEachServiceThatTheUserIsSignedInTo) {
    Config->GPRS.GPRS_Sending_Email = "ana@example.org";
    Config->GPRS.GPRS_Sending_Config_Ok = true;
    ASSERT_TRUE(account.ServiceAuth(CMD_SignInToMyDruvel, "/pwd=sesame"));
    // An empty service name stands for all services in use: the account is logged out here, and
    // the friends service is left through a command.
    EXPECT_TRUE(Credentials("", clients).Logout());
    EXPECT_FALSE(account.IsLogIn());
    EXPECT_EQ(boxes.size(), 1u);  // no question about the cloud storage
    EXPECT_THAT(view.commands, ElementsAre(Pair(CMD_LeaveFriendsService, "")));
}

TEST_F(Accounts, TokensAreStoredEncipheredAndAClearOneIsStillRead) {
    InitSettings("[General]\nDropBoxToken=clear\n");
    EXPECT_STREQ(Config->General.DropBoxToken, "clear");
    Config->General.MyDruvelToken = "secret";
    Config->Flush();
    // The token that was read in clear must not be written back that way either.
    EXPECT_THAT(Ini(), AllOf(Not(HasSubstr("=clear")), Not(HasSubstr("secret"))));
    // Reads the flushed settings again, so the token has to survive being enciphered and
    // deciphered.
    InitSettings();
    EXPECT_STREQ(Config->General.MyDruvelToken, "secret");
}

}  // namespace
