// What a user has told to services stands in no file that others, or a copy of his folders, could show.
#include "WithServices.h"
#include "commands/Commands.h"
#include "online/accounts/Credentials.h"
#include "online/cloud/CloudAccount.h"

namespace {

// Searches the whole data tree for a secret after the program has written its files. FilesWith
// returns one line for each file and form found, so a failed expectation tells where the secret
// stands and how it was coded.
class Secrets : public WithServices {
protected:
    static ServerProcess Start(const char* service, int port, const char* key = "") {
        return ServerProcess(
            {"/usr/bin/python3", std::string(TEST_FIXTURES "/") + service, std::to_string(port), key}, port);
    }
    // Each byte becomes two digits with before in front: "=s" gives 3D73, or %3D%73 with a percent
    // sign. The loop takes unsigned bytes, since a negative char would print as eight digits.
    static std::string Hexadecimal(std::string_view text, bool capitals, const char* before = "") {
        std::string digits;
        for (const unsigned char c : text)
            digits += DString().Dsprintf(capitals ? "%s%02X" : "%s%02x", before, c).c_str();
        return digits;
    }
    // The files that hold it, as it is or coded as services do.
    std::string FilesWith(const std::string& secret) const {
        std::vector<std::string> forms = {secret, Hexadecimal(secret, true), Hexadecimal(secret, false),
                                          Hexadecimal(secret, true, "%")};
        for (const std::string before :
             {"", "1", "12"}) {  // Base64 has three forms, by the place in the text
            constexpr size_t kGroup = 4, kLeast = 6;
            const std::string coded = Coded64(before + secret);
            // the first and the last digits depend on the neighbours
            const size_t start = before.empty() ? 0 : kGroup;
            // For parcel-code, 11 bytes: alone it gives 16 digits, of which the first 12 are kept;
            // after "1" again 16, cut at both ends to 8; after "12" 20, cut to 12. A rest of fewer
            // than six digits is left out, as it could match by chance.
            if (coded.size() >= start + kGroup + kLeast)
                forms.push_back(coded.substr(start, coded.size() - start - kGroup));
        }
        std::string found;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(raiz))
            for (const std::string& form : forms)
                if (entry.is_regular_file() && Lee(entry.path()).find(form) != std::string::npos)
                    found += entry.path().filename().string() + ": " + form + "\n";
        return found;
    }
    // The text goes to a shell within single quotes, so it must hold none itself. printf adds no
    // line end that would be coded too, and -w0 keeps the result on the one line that fgets reads,
    // up to 199 digits.
    static std::string Coded64(const std::string& text) {
        FILE* const pipe = popen(("printf %s '" + text + "' | base64 -w0").c_str(), "r");
        char coded[200] = {};
        EXPECT_TRUE(std::fgets(coded, sizeof coded, pipe));
        pclose(pipe);
        return coded;
    }
};

TEST_F(Secrets, StandInNoFileAfterLoggingInEverywhere) {
    constexpr char kServiceKey[] = "parcel-code";
    const int accountPort = FreePort(), cloudPort = FreePort();
    const ServerProcess accounts = Start("services.py", accountPort, kServiceKey),
                        cloud = Start("cloud.py", cloudPort);
    ASSERT_TRUE(accounts.Ready() && cloud.Ready());
    const std::string services = "http://127.0.0.1:" + std::to_string(accountPort),
                      storage = "http://127.0.0.1:" + std::to_string(cloudPort);
    InitSettings(
        "[Hosts]\nServiceKey=" + std::string(kServiceKey) +
        "\nCloudKey=key\nCloudSecret=secret\nWeatherKey=weather-key\nWeb=" + services + "\nLive=" + services +
        "\nCloudApi=" + storage + "\nCloudContent=" + storage + "\nCloudWeb=" + storage +
        "\n[PlugIns]\nAccessKey=access-key\n[Internet]\nProxy_Password=proxy-pass\n[Com]\nConn_iPhone_"
        "Password=phone-pass\n"
        "[GPRS]\nGPRS_User_Password=mobile-pass\nPassword_Private_Channel=channel-pass\n[General]"
        "\nMyDruvelUser=ana\n");

    DownloadRemoteData clients(&view);
    Credentials account(Credentials::kMyDruvel, clients);
    EXPECT_TRUE(account.ServiceAuth(CMD_SignInToMyDruvel, "/pwd=sesame /remember=1"));
    DString error;
    CloudAccount storageAccount;
    EXPECT_TRUE(storageAccount.ServiceAuth(view, error)) << error.c_str();
    EXPECT_STREQ(Config->General.MyDruvelPass, "sesame");
    EXPECT_TRUE(CloudAccount::IsLogIn());
    // Without this the search could run before the new passwords are written, and find nothing for
    // that reason alone.
    Config->Flush();

    for (const char* secret : {kServiceKey, "=secret", "weather-key", "access-key", "proxy-pass",
                               "phone-pass", "mobile-pass", "channel-pass", "sesame", "granted", "whole"})
        EXPECT_EQ(FilesWith(secret), "") << secret;
    // The server address is no secret and must be found. This proves that the search reads the
    // files that were written; without it the empty results above would say little.
    EXPECT_NE(FilesWith("127.0.0.1"), "");
}

}  // namespace
