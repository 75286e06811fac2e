/*
 * Tests the cloud storage client against a local Python service, from authorisation through
 * listing and transfers to logging out. The fixture points the three cloud hosts at that service,
 * while Web leads to a second server that answers with an empty JSON object. In the first test the
 * order matters, because listing the provider's children brings about the authorisation that the
 * later transfers rely on.
 */
#include "WithServices.h"
#include "online/cloud/CloudAccount.h"
#include "online/remote/TRemoteData.h"

using testing::ElementsAre;

namespace {

class Cloud : public WithServices {
protected:
    void SetUp() override {
        WithServices::SetUp();
        ASSERT_TRUE(server.Ready());
        for (const char* host : {"CloudApi", "CloudContent", "CloudWeb"}) SetHost(host, address);
        SetHost("CloudKey", "key");
        SetHost("CloudSecret", "secret");
        SetHost("Web", maker.Url());
    }

    const int port = FreePort();
    const std::string address = "http://127.0.0.1:" + std::to_string(port);
    ServerProcess server{{"/usr/bin/python3", TEST_FIXTURES "/cloud.py", std::to_string(port)}, port};
    HttpServer maker{[](const HttpRequest&) { return HttpReply{"{}"}; }};
    DString error;
};

TEST_F(Cloud, IsAuthorisedListedReadAndWritten) {
    TRemoteData root(&view);
    TElementoGPS& provider = Children(root)[0];
    EXPECT_FALSE(provider.CanDoObtenHijos_Adv_Delayed());
    ASSERT_THAT(Names(provider), ElementsAre("Montaña alta", "a.gpx"));
    EXPECT_THAT(view.shown, ElementsAre(address + "/1/oauth/authorize?oauth_token=asking"));
    EXPECT_TRUE(CloudAccount::IsLogIn());

    ASSERT_TRUE(Children(Children(provider)[0])[0].Load());
    EXPECT_EQ(Lee(Folder("$(VarnoGPSTracks)") / "cim ü.gpx"), "<gpx></gpx>");

    // A zero byte and a line break would betray a transfer that treats the content as text. The
    // length of 6 keeps the constructor from stopping at the zero.
    const std::string bytes("a\0b\r\nc", 6);
    PutFile(raiz / "año & día.trk", bytes);
    CloudAccount& account = root.client.Cloud();
    ASSERT_TRUE(account.SendFile(view, (raiz / "año & día.trk").c_str(), error)) << error.c_str();
    ASSERT_TRUE(account.Client()->GetFile("/año & día.trk", (raiz / "back").c_str(), error)) << error.c_str();
    EXPECT_EQ(Lee(raiz / "back"), bytes);

    EXPECT_TRUE(account.Logout());
    EXPECT_TRUE(account.Client()->Unauthorised());
}

TEST_F(Cloud, AnAuthorisationThatTheUserDeniesIsNoLogin) {
    // Replaces the fixture's answer, so that the question about the authorisation is answered with
    // no.
    ElemsIO.SetCallbackMessageBox([](const char*, const char*, int) { return ANSWER_No; });
    CloudAccount account;
    EXPECT_FALSE(account.ServiceAuth(view, error));
    EXPECT_TRUE(account.Client()->Unauthorised());
}

TEST_F(Cloud, RetriesAndLogOutsGoByTheStatus) {
    DropBoxClient client("granted", "whole");
    DropBoxAccountInfo account;
    ASSERT_TRUE(client.GetAccountInfo(account, error)) << error.c_str();
    // This quota does not fit in 32 bits.
    EXPECT_EQ(account.quota, 5'000'000'000);

    DropBoxFileInfo file;
    EXPECT_FALSE(client.GetMedadata("/missing", file, error));
    // The message contains 401 but the status is 404, so the client must not take it for a lost
    // authorisation.
    EXPECT_STREQ(error, "HTTP 404 No file 401");
    EXPECT_FALSE(client.Unauthorised());

    // The token is the same but its secret is wrong. This refusal does concern the login, so
    // Unauthorised has to be true.
    DropBoxClient forger("granted", "guess");
    EXPECT_FALSE(forger.GetMedadata("", file, error));
    EXPECT_TRUE(forger.Unauthorised());
}

}  // namespace
