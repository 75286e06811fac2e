/*
 * Tests the FTP session against a real vsftpd, a scripted server that keeps its files in a map,
 * and one that ends the connection after the login; the last tests cover listing lines and the
 * time-outs of the plain socket. Each session goes through Init before its other commands. Where
 * the server is scripted, the map shows what the client's sequence of commands would leave on a
 * disk.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <map>

#include "net/TInternetZKV.h"
#include "net/TZKVSesionFTP.h"
#include "support/TestFolder.h"
#include "support/TestServer.h"

namespace {

TEST(Ftp, WorksWithARealServer) {
    const TestFolder folder;
    // Eight mebibytes follow the ten digits, so a read of three bytes is over long before the file
    // is.
    const std::string big(8 << 20, 'x');
    folder.Set("root/big", "0123456789" + big);
    const int port = FreePort();
    const TStringNomFitx settings = folder.Set(
        "conf", "listen=YES\nlisten_address=127.0.0.1\nlisten_port=" + std::to_string(port) +
                    "\nanon_root=" + folder.Ruta() +
                    "/root\nrun_as_launching_user=YES\nftp_username=nobody\nanonymous_enable=YES\nwrite_"
                    "enable=YES\nanon_upload_enable=YES\n"
                    "anon_mkdir_write_enable=YES\nanon_other_write_enable=YES\nanon_world_readable_only=NO\n"
                    "seccomp_sandbox=NO\nisolate=NO\nisolate_network=NO\n");
    const ServerProcess server({ServerProgram("usr/sbin/vsftpd"), settings.c_str()}, port);
    ASSERT_TRUE(server.Ready());

    TInternetZKV net;
    TZKVSesionFTP ftp;
    DString error;
    ASSERT_TRUE(ftp.Init(net, "127.0.0.1", nullptr, nullptr, error, true, port)) << error.c_str();
    for (int offset : {2, 5}) {  // each is cut short, and the next command still gets its own reply
        std::string range(3, ' ');
        ASSERT_TRUE(ftp.Descarga_Archivo_Mem("big", range.data(), 3, offset, error, nullptr));
        // Offset 2 gives "234" and offset 5 gives "567". The size asked for next would be wrong if
        // a late reply to the broken transfer were taken for its answer.
        EXPECT_EQ(range, std::string("0123456789").substr(offset, 3));
        EXPECT_EQ(ftp.GetFileSize("big", false), std::ssize(big) + 10);
    }
    EXPECT_TRUE(ftp.CreateDir("a folder", error, false));
    EXPECT_TRUE(ftp.Envia_Archivo(folder.Set("local", big), "a folder/sent", error, nullptr, false));
    // Sent as it is, the line break would end the first DELE and start a second one that deletes
    // big. The two names listed below show that big is still there beside the new folder.
    EXPECT_FALSE(ftp.Delete("x\r\nDELE big", error));
    VectorS<DString> names;
    ASSERT_TRUE(ftp.ListaArchivos(names));
    ASSERT_EQ(names.Numero(), 2);
    EXPECT_STREQ(names[0], "/a folder");

    TStringNomFitx copy = folder.Set("copy", "old"), where;
    EXPECT_TRUE(ftp.ChangeDir("a folder", error, false) && ftp.GetCurrentDir(where, error, false));
    EXPECT_TRUE(where.View().ends_with("/a folder"));
    // A download that fails must leave the local file as it was; the successful one below replaces
    // it.
    EXPECT_FALSE(ftp.Descarga_Archivo("missing", copy, error, nullptr, nullptr));
    EXPECT_EQ(folder.Lee("copy"), "old");
    EXPECT_TRUE(ftp.Descarga_Archivo("sent", copy, error, nullptr, nullptr));
    EXPECT_TRUE(folder.Lee("copy") == big);
}

// How the scripted server treats a rename: Over replaces an existing target, Beside refuses with
// 553 while the target exists, and Never refuses RNFR with 502.
enum class Renames { Over, Beside, Never };

struct Upload {
    Renames renames;
    bool full;  // the server's disk
};

// Data goes to the server's own address, whatever it says.
class Uploads : public testing::TestWithParam<Upload> {};

// Uploads over a file that holds "old" and compares the whole map afterwards, so a temporary name
// left behind fails the test too. With room on the disk the result is "new" however the server
// renames; with a full disk the old content must survive alone.
TEST_P(Uploads, ReplaceAFileOnlyByAWholeOne) {
    const auto [renames, full] = GetParam();
    std::map<std::string, std::string> files = {{"map", "old"}};
    {
        // Takes in the uploaded data until the client closes, as the awaited word does not occur
        // in it.
        const TcpServer data([](Connection& c) { c.ReadUntil("never"); });
        const TcpServer control([&, renames = renames, full = full](Connection& c) {
            std::string from;
            // Only a line with the greeting's own code followed by a blank ends a multi-line
            // reply, so the client has to read past the 230 line to the last one.
            c.Write("220-Hello\r\n230 is no end\r\n220 Ready\r\n");
            for (std::string line; !(line = c.ReadUntil("\r\n")).empty();) {
                // Cuts off the verb with its blank and the line end: "STOR map\r\n" has 10
                // characters, and 10 - 7 = 3 leaves "map". For a bare "PASV\r\n" the length wraps
                // round and the name is a stray line feed, which goes unused.
                const std::string verb = line.substr(0, 4), name = line.substr(5, line.size() - 7);
                std::string reply = "200 Yes";
                if (verb == "USER") reply = "230 In";
                // The address belongs to a range reserved for documentation, so data arrives only
                // if the client connects to the control connection's host instead. The port is
                // sent as two numbers, high byte first: 50000 = 195 * 256 + 80 becomes 195,80.
                if (verb == "PASV")
                    reply = "227 (192,0,2,1," + std::to_string(data.Port() / 256) + "," +
                            std::to_string(data.Port() % 256) + ")";
                if (verb == "STOR") {
                    // The full server keeps the half under the name it was given, so storing
                    // straight into map would already have destroyed the old content when the 452
                    // arrives.
                    files[name] = full ? "half" : "new";
                    reply = full ? "150 Go\r\n452 Full" : "150 Go\r\n226 Done";
                }
                if (verb == "DELE" && !files.erase(name)) reply = "550 No";
                if (verb == "RNFR")
                    reply = renames == Renames::Never ? "502 No" : "350 To what?", from = name;
                // With Beside, the client has to delete the target before the rename can succeed.
                if (verb == "RNTO" && renames == Renames::Beside && files.contains(name))
                    reply = "553 It is there";
                else if (verb == "RNTO")
                    files[name] = files[from], files.erase(from);
                c.Write(reply + "\r\n");
            }
        });
        const TestFolder folder;
        TInternetZKV net;
        TZKVSesionFTP ftp;
        DString error;
        ASSERT_TRUE(ftp.Init(net, ("127.0.0.1:" + std::to_string(control.Port())).c_str(), "me", "", error));
        EXPECT_EQ(ftp.Envia_Archivo(folder.Set("local", "bytes"), "map", error, nullptr, false), !full);
        EXPECT_STREQ(error, full ? "Error sending to the FTP server" : "");
        while (!data.Connections()) std::this_thread::yield();
    }
    // The servers, whose handler writes the map, went out of scope with the block above.
    EXPECT_EQ(files, (std::map<std::string, std::string>{{"map", full ? "old" : "new"}}));
}

INSTANTIATE_TEST_SUITE_P(Ftp, Uploads,
                         testing::Values(Upload{Renames::Over, false}, Upload{Renames::Beside, false},
                                         Upload{Renames::Never, false}, Upload{Renames::Over, true}));

TEST(Ftp, LogsInAgainAfterTheServerEndedASilentConnection) {
    // The handler sends a greeting and two replies for each connection and then returns. The 230
    // to the user name completes the login without a password, and the next command meets the 421.
    const TcpServer server([](Connection& c) {
        c.Write("220 Ready\r\n");
        for (const char* reply : {"230 In\r\n", "421 You were silent\r\n"}) {
            c.ReadUntil("\r\n");
            c.Write(reply);
        }
    });
    TInternetZKV net;
    TZKVSesionFTP ftp;
    TStringNomFitx where;
    DString error;
    // The second round reuses the session object, so Init has to open a new connection instead of
    // keeping the one that ended.
    for (int login = 0; login < 2; login++) {
        EXPECT_TRUE(ftp.Init(net, "127.0.0.1", "me", "", error, true, server.Port()));
        EXPECT_FALSE(ftp.GetCurrentDir(where, error, false));
    }
}

// A folder's name comes back with a leading slash, a link's without its target, and the entry ..
// and the total line give an empty string. The first case has a size beyond 32 bits and a name
// that itself looks like a date; the fourth has no blanks to split at, and its name starts after
// 62 characters.
TEST(Ftp, FindsTheNamesInListings) {
    const std::pair<std::string, const char*> cases[] = {
        {"-rw-r--r--    1 0        0        12345678901 Jan  5 12:00 May 5 2020 trip.gpx\r",
         "May 5 2020 trip.gpx"},
        {"drwxr-xr-x 2 owner 4096 Dec 24  2023 Tracks", "/Tracks"},
        {"lrwxrwxrwx 1 a b 4 Dec 24  2023 link -> ../x", "link"},
        {"d" + std::string(61, '-') + "Maps", "/Maps"},
        {"drwxr-xr-x 2 a b 4096 Dec 24  2023 ..", ""},
        {"total 12", ""}};
    for (const auto& [line, name] : cases) EXPECT_STREQ(NameInFtpListing(line), name);
}

TEST(Socket, ShortTimeOutsHoldAndTheEndIsTold) {
    const TcpServer server([](Connection& c) { c.Write(c.ReadUntil("\n")); });
    TSocketZKV socket;
    socket.host = "127.0.0.1";
    socket.port = server.Port();
    DString text, error;
    EXPECT_FALSE(socket.Send("x", 1, error, 0));
    ASSERT_TRUE(socket.Connect(error));
    int count = 10;
    // A wait that runs out is no error: Recv returns true and sets the count to 0. The end of the
    // connection returns true as well, so PeerClosed is needed to tell the two apart.
    EXPECT_TRUE(socket.Recv(text, count, error, 20) && !count && !socket.PeerClosed());
    EXPECT_TRUE(socket.Send("hello\n", 6, error, 1000) && socket.RecibeTodo(text, count, error, 0));
    EXPECT_STREQ(text, "hello\n");
    EXPECT_TRUE(socket.Recv(text, count, error, 0) && socket.PeerClosed());
}

}  // namespace
