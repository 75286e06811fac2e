/*
 * Tests the exchange with the service and the settings shared with the main program. Serve fixes
 * the replies beforehand; Login then asks for a session and, with it, for the products. The
 * outcome is read from utils, from the error text and from the service's log of requests.
 */
#include "WithService.h"

#include "net/NetOptions.h"
#include "settings/TConfig.h"

namespace {

using testing::HasSubstr;
using testing::Not;

TEST_F(WithService, LogsInAndListsWhatWasBought) {
    Put("service/files/Alps_2026.vmap", "the Alps");
    Serve(Link("Alps_2026.vmap") + "," + Link("index.imp", kMap, R"(, "Optional": true)") + "," +
          Link("none.map", kMap, R"(, "Url": "")") + "," +
          Link("World.zip", kMap, R"(, "Size": 5000000000)"));
    ASSERT_TRUE(Login()) << error.c_str();
    EXPECT_STREQ(utils->session, "S&1");
    EXPECT_STREQ(utils->user.name, "Anna");
    ASSERT_EQ(utils->products.size(), 1u);
    const auto& links = utils->products[0].links;
    // The link with an empty Url is left out, so three of four remain.
    ASSERT_EQ(links.size(), 3u);
    // The length of "the Alps". The size of World.zip below does not fit into 32 bits.
    EXPECT_EQ(links[0].size, 8);
    EXPECT_FALSE(links[1].optional);  // such a file never is
    EXPECT_EQ(links[2].size, 5'000'000'000);
    // The & in the password goes out as %26, or it would end the field.
    EXPECT_THAT(Text("service/requests.log"), HasSubstr("&pwd=a\"b%26c&lang=en&version=113&"));

    EXPECT_FALSE(Login("wrong"));
    EXPECT_THAT(error.c_str(), HasSubstr("Txt.MgrComm.Err.Login.KO"));
    const std::string log = Log();
    EXPECT_THAT(log, HasSubstr("TERROR PEAK"));
    // The session is looked for both as it is and as it is written in an address.
    for (const char* secret : {"a\"b", "of the page", "S&1", "S%261", "par="})
        EXPECT_THAT(log, Not(HasSubstr(secret)));
}

TEST_F(WithService, TellsWhyARequestFailed) {
    // An empty login or products leaves the usual reply in place, so the later cases get past the
    // login. An errorMsg counts even beside a true loginOK, and a reply may be a string that
    // itself holds JSON.
    const struct {
        const char *login, *products, *error;
    } cases[] = {
        {R"({"errorMsg": "Closed today", "loginOK": true})", "", "Closed today"},
        {R"("{\"error\": \"ERROR 12 no such account\"}")", "",
         "DownloadData.BadResponse ERROR 12 no such account"},
        {R"("<html>")", "", "Txt.MgrComm.Err.Login.BadResponse"},
        {R"({"loginOK": true, "SessionId": ""})", "", "Txt.MgrComm.Err.Login.BadResponse"},
        {"", R"({"sessionOK": false})", "Txt.MgrComm.Err.Products.KO"},
        {"", R"({"sessionOK": true, "Products": []})", "Txt.MgrComm.Err.Login.NoProducts"},
        {"", R"("[1")", "Txt.MgrComm.Err.Products.BadResponse"},
    };
    for (const auto& c : cases) {
        const std::string login = *c.login ? c.login : "null", products = *c.products ? c.products : "null";
        Serve("", R"(, "replies": {"LOGINCHECK": )" + login + R"(, "PRODUCTSTOINSTALL": )" + products + "}");
        EXPECT_FALSE(Login());
        EXPECT_THAT(error.c_str(), HasSubstr(c.error));
    }
    // Names under .invalid are reserved and do not resolve.
    downloader::SetSharedValue(downloader::keys::SERVIDOR_WWW_COM, "www.nobody.invalid");
    EXPECT_FALSE(Login());
    EXPECT_THAT(error.c_str(), HasSubstr("SERVIDOR_WWW_COM"));
}

TEST_F(WithService, ASilentServiceCanBeLeft) {
    Serve("", R"(, "replies": {"LOGINCHECK": 300})");
    // Runs beside the test, which waits for the request to arrive before it lets go of utils. No
    // request for products may follow.
    utils->StartSlowProcess([this](DString&, TMonitorProc& monitor) { return Login("x", &monitor); });
    while (Text("service/requests.log").empty()) usleep(1000);
    utils.reset();  // waits for the job
    EXPECT_THAT(Text("service/requests.log"), Not(HasSubstr("PRODUCTS")));
}

TEST_F(WithService, KeepsThePhonesPasswordAndTakesTheProgramsProxyAndColours) {
    using namespace downloader;
    ASSERT_TRUE(SetSharedValue(keys::kPhonePassword, "HUSH"));
    EXPECT_STREQ(SharedValue(keys::kPhonePassword), "HUSH");
    // The password must be kept somewhere other than in this readable file.
    EXPECT_THAT(Text("data/VarnoGPSDownloader/VarnoGPSDownloader-CustomInfo.plist"), Not(HasSubstr("HUSH")));

    delete std::exchange(Config, new TConfig);  // stands for a start of the main program
    TStringNomFitx::SetFolders("", BUILD_DATA, (home / "data/VarnoGPS").c_str(), "", "", "");
    Config->Init();
    Config->Internet.Proxy_Name = "proxy.test";
    Config->Internet.Proxy_Password = "hush";
    EXPECT_FALSE(HasNightColours());
    Config->Windows.Vision_Nocturna = 1;
    // A new object replaces the one that held the values, so what follows can come only from what
    // was stored.
    delete std::exchange(Config, new TConfig);
    InitSharedSettings();
    EXPECT_STREQ(NetOptions.Proxy().host, "proxy.test");
    EXPECT_STREQ(NetOptions.Proxy().password, "hush");
    EXPECT_TRUE(HasNightColours());
    // NetOptions is global, and later tests must not go through this proxy.
    NetOptions.Proxy = nullptr;
}

}  // namespace
