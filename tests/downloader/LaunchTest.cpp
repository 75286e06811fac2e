/*
 * Checks how an address yields its parameters, how the enciphered record in them is read, and what
 * the log archive and the support mail hold. The records are made by a Python script, so the
 * reading is tested against something other than its own counterpart. The last test writes logs,
 * packs them and then shortens them.
 */
#include "WithService.h"
#include "files/archives/Zip.h"
#include "window/LaunchParameters.h"
#include "window/SupportReport.h"

// What comes in by the link, and what goes out to the maker's support.

namespace {

using namespace downloader;
using testing::HasSubstr;

class Launch : public WithService {
protected:
    // As the maker's page enciphers it.
    DString Enciphered(const std::string& text) const {
        // Goes through a file, so that quotes and backslashes in the record do not meet the shell.
        // The text is compressed, enciphered and put into base64, which Read has to undo from the
        // end.
        Put("record", text);
        const std::string command =
            "PYTHONPATH=" TEST_STANDIN
            " python3 -Bc 'import base64, sys, twofish, zlib; packed = "
            "zlib.compress(open(sys.argv[1], \"rb\").read()); print(base64.b64encode(twofish.encipher("
            "\"Bad parcel code, send us later.\", packed)).decode(), end=\"\")' " +
            (home / "record").string() + " >" + (home / "link").string();
        EXPECT_EQ(std::system(command.c_str()), 0);
        return Text("link").c_str();
    }
};

TEST_F(Launch, TheLinkTellsWhoFollowsIt) {
    const std::string record =
        R"({"loginOK": true, "sessionId": "S", "Idioma": "de", "Email": "a@b", "Pwd": "q\"x",
                                   "Token": "T"})";
    const std::string escaped = R"({\"loginOK\": true, \"Idioma\": \"fr\"})";
    // The second record still has its quotes escaped and is accepted. In the third, loginOK is a
    // string and not a boolean: the record is refused, yet its language is read. The last is a
    // good record behind 9000 blanks, which is too long.
    for (const auto& [text, accepted, language, password] :
         {std::tuple(record, true, "de", "q\"x"),
          {escaped, true, "fr", ""},
          {R"({"loginOK": "true", "Idioma": "it"})", false, "it", ""},
          {"[1", false, "", ""},
          {std::string(9000, ' ') + record, false, "", ""}}) {
        LaunchRecord read;
        EXPECT_EQ(read.Read(Enciphered(text), error), accepted) << text.substr(0, 40);
        EXPECT_EQ(error.strlen() == 0, accepted);
        EXPECT_EQ(read.Idioma, language);
        EXPECT_EQ(read.Pwd, password);
    }
    for (const char* garbage : {"", "AAAA", "%s%n", "$(id)"})
        EXPECT_FALSE(LaunchRecord().Read(garbage, error));
}

TEST_F(Launch, TheAddressHoldsTheRecordUpToABlank) {
    // The address with a 2 yields its parameters only in a build whose step is 2, and nothing
    // elsewhere.
    for (const auto& [url, parameters] : {std::pair("varnoinstallwizard:ab+/= more", "ab+/="),
                                          {"varnoinstallwizard:", ""},
                                          {"varnoinstallwizard2:ab", kBuild.step == 2 ? "ab" : ""},
                                          {"", ""}})
        EXPECT_EQ(GetInstallParams(url), parameters) << url;
}

TEST_F(Launch, TheReportHoldsTheLogsAlone) {
    const Path own = "data/VarnoGPSDownloader";
    Put(own / "varnogps.log", "one\ntwo\nthree\n");
    Put(own / "varnogps.OLD", "zero\n");
    const TStringNomFitx archive = ZipLogs((home / "cache/reports/").c_str());
    VectorS<DString> names;
    ASSERT_TRUE(GetListaZip(archive, names));
    EXPECT_EQ(names.Numero(), 2);

    TProduct map;
    map.name = "Alps";
    map.links.resize(1);
    map.links[0].url = "https://x/a?key=1";
    map.links[0].installPath = "/documents/Maps/";
    // The address is cut at its question mark, so "key=1" stays out of the mail.
    const std::string mail = SupportMail("It broke", {map, map});
    EXPECT_THAT(mail, HasSubstr("Error:It broke\r\n"));
    EXPECT_THAT(mail, HasSubstr("\turl:https://x/a\r\n\tinstallPath:/documents/Maps/\r\n"));
    // However many products there are, the mail has to stay short.
    EXPECT_LT(SupportMail("", std::vector(1000, map)).size(), 30000u);

    // Three lines fit a limit of 3 and stay; a limit of 2 drops the oldest, "one".
    EXPECT_TRUE(PurgeFile(3));
    EXPECT_EQ(Text(own / "varnogps.log"), "one\ntwo\nthree\n");
    EXPECT_TRUE(PurgeFile(2));
    EXPECT_EQ(Text(own / "varnogps.log"), "two\nthree\n");
}

}  // namespace
