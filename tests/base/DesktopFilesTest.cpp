/*
 * Checks files written for other programs with the tools that read them: Python's plistlib for the
 * property lists, and the desktop's own commands for the address scheme. Output runs a shell
 * command and returns what it printed, so most checks compare plain text. The tests write below
 * HOME and the XDG folders, which must be set, and their steps build on the files left by earlier
 * ones.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>

#include "base/PropertyList.h"
#include "base/UrlSchemes.h"

// What other programs read of ours: the shared settings, and the entries for the desktop.

namespace {

std::string Output(const std::string& command) {
    std::string text;
    FILE* const pipe = popen(command.c_str(), "r");
    // An int, so that the end mark differs from byte FF; without a pipe the loop is skipped.
    for (int c; pipe && (c = fgetc(pipe)) != EOF;) text += char(c);
    // A failed command leaves its mark in the text, so it can't pass for one that printed nothing.
    if (pipe) text += pclose(pipe) ? "(failed)" : "";
    return text;
}

std::string Home(const char* variable) { return getenv(variable); }

TEST(PropertyList, IsReadByOthersAndReadsThem) {
    TStringNomFitx folder, file;
    ASSERT_TRUE(Apple_GetApppList_Path("Lists", folder, file));
    EXPECT_EQ(std::string(file), Home("XDG_DATA_HOME") + "/Lists/VarnoGPSDownloader-CustomInfo.plist");
    DString value;
    // Without a file both calls fail; it is Apple_InitFTPpList that creates it.
    EXPECT_FALSE(Apple_GetValuepList(file, "host", value));
    EXPECT_FALSE(Apple_SetValuepList(file, "host", "x"));

    ASSERT_TRUE(Apple_InitFTPpList("Lists", {{"host", "a.invalid"}, {"key", "b"}}));
    ASSERT_TRUE(Apple_SetValuepList(file, "key", "<&> \"ñ\""));
    ASSERT_TRUE(Apple_SetValuepList(file, "new", ""));
    // The file exists by now, so "never" must not replace the host.
    ASSERT_TRUE(Apple_InitFTPpList("Lists", {{"host", "never"}}));
    const std::string python = "python3 -c 'import plistlib,sys; f=sys.argv[1]; ";
    EXPECT_EQ(Output(python + "print(plistlib.load(open(f,\"rb\")))' " + file.c_str()),
              "{'host': 'a.invalid', 'key': '<&> \"ñ\"', 'new': ''}\n");

    Output(python + "plistlib.dump({\"n\": 7, \"t\": \" a&b \", \"yes\": True}, open(f,\"wb\"))' " +
           file.c_str());
    EXPECT_TRUE(Apple_GetValuepList(file, "t", value));
    EXPECT_EQ(value, " a&b ");
    // In a readable file an absent key is no failure: the value is just emptied.
    EXPECT_TRUE(Apple_GetValuepList(file, "absent", value));
    EXPECT_EQ(value, "");
    EXPECT_TRUE(Apple_SetValuepList(file, "t", "c"));
    // Changing one text must keep the types of the rest: 7 stays a number and True a boolean.
    EXPECT_EQ(Output(python + "print(plistlib.load(open(f,\"rb\")))' " + file.c_str()),
              "{'n': 7, 't': 'c', 'yes': True}\n");

    // One that holds more than we could write again, and a damaged one, stay as they are.
    for (const char* content :
         {"<plist><dict><key>a</key><array><string>b</string></array></dict></plist>", "<plist><di"}) {
        // The temporary stream closes at the end of the statement, so the content is on disk
        // before the next call.
        std::ofstream(file.c_str()) << content;
        EXPECT_FALSE(Apple_SetValuepList(file, "a", "c"));
        EXPECT_EQ(Output(std::string("cat ") + file.c_str()), content);
    }
}

TEST(UrlScheme, StartsTheProgramWithTheAddress) {
    // Blanks, quotes and the dollar sign have a meaning in a desktop entry's command, so the path
    // must be quoted there.
    const std::string folder = Home("HOME") + "/with an \"odd\" $name", program = folder + "/Opener",
                      entries = Home("XDG_DATA_HOME") + "/applications/", said = Home("HOME") + "/said";
    ASSERT_EQ(Output("mkdir -p '" + folder + "'"), "");
    // Writes to another name and renames it, so the waiting loop below can't read half an address.
    std::ofstream(program) << "#!/bin/sh\nprintf %s \"$1\" >'" << said << ".new'; mv '" << said << ".new' '"
                           << said << "'\n";
    ASSERT_EQ(Output("chmod +x '" + program + "'"), "");
    std::ofstream(Home("XDG_CONFIG_HOME") + "/mimeapps.list")
        << "# mine\n[Default Applications]\ntext/plain=vi.desktop\n";

    ASSERT_TRUE(RegisterUrlScheme("varnotest", "/elsewhere/Opener"));
    // The same program name gives the same entry, Opener.desktop, so the second path replaces the
    // first.
    ASSERT_TRUE(RegisterUrlScheme("varnotest", program.c_str()));
    EXPECT_EQ(Output("desktop-file-validate " + entries + "Opener.desktop 2>&1"), "");
    EXPECT_EQ(Output("xdg-mime query default x-scheme-handler/varnotest"), "Opener.desktop\n");
    // Both lines that were there before must survive the registration.
    EXPECT_EQ(Output("grep -c 'mine\\|vi.desktop' " + Home("XDG_CONFIG_HOME") + "/mimeapps.list"), "2\n");

    const std::string address = "varnotest:a+b/c==;$(touch x)&'";
    for (const char* opener : {"gio open", "XDG_CURRENT_DESKTOP= DISPLAY=:0 xdg-open"}) {
        // The backslash keeps the test's own shell from running the part in brackets, so the
        // opener gets it as text.
        EXPECT_EQ(Output(opener + std::string(" \"varnotest:a+b/c==;\\$(touch x)&'\" 2>&1")), "");
        // The opener may return before the program has run, so this waits up to 50 times 0.1
        // seconds, then removes the file for the next opener.
        EXPECT_EQ(Output("for i in $(seq 50); do [ -e " + said + " ] && break; sleep .1; done; cat " + said +
                         "; rm " + said),
                  address)
            << opener;
    }
}

}  // namespace
