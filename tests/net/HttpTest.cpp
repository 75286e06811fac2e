/*
 * Tests downloads, uploads, the download queue and OAuth signing against small servers run by the
 * tests, and certificate checks against an nginx. The Http fixture holds the client, a temporary
 * folder and the strings for replies and errors, and Fetch always downloads to the same name in
 * that folder. Several tests therefore put old content there first, or count the folder's entries
 * afterwards, to see what a failed or finished download leaves behind.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "base/TMonitorProc.h"
#include "drawing/DrawingHooks.h"
#include "files/TFicheroZKV.h"
#include "net/NetOptions.h"
#include "net/TInternetZKV.h"
#include "net/TThreadFileDownload.h"
#include "net/http/OAuth.h"
#include "support/KillWriter.h"
#include "support/TestFolder.h"
#include "support/TestServer.h"

namespace {

using testing::HasSubstr;

class Http : public testing::Test {
protected:
    TestFolder folder;
    TInternetZKV client;
    DString text, error;

    // Clears the error first, since the member would otherwise still hold the text of an earlier
    // failure. The fixed target lets a resumable fetch continue what the previous one began.
    bool Fetch(const std::string& url, bool resumable = false, TMonitorProc* monitor = nullptr) {
        error = "";
        return client.DescargaHTTP_ZKV_File(url.c_str(), folder / "file", error, monitor, nullptr, nullptr,
                                            resumable, &text);
    }
};

TEST_F(Http, DownloadsOverOneConnectionAndTellsNameAndKind) {
    // The body repeats the requested path, so the saved file shows how the client encoded the
    // address: é becomes its two UTF-8 bytes, %C3%A9, and the blank %20.
    HttpServer server([](const HttpRequest& r) {
        return HttpReply{r.target,
                         200,
                         {"Content-Type: Text/XML; charset=utf-8",
                          "Content-Disposition: attachment; filename=\"../a b.gpx\""}};
    });
    DString name, kind;
    ASSERT_TRUE(client.DescargaHTTP_ZKV_File(server.Url("/é x").c_str(), folder / "file", error, nullptr,
                                             &name, &kind));
    EXPECT_EQ(folder.Lee("file"), "/%C3%A9%20x");
    // The folder part of the name the server proposes is dropped, so it cannot point outside the
    // target folder. The kind is put in lower case and loses its charset.
    EXPECT_STREQ(name, "a b.gpx");
    EXPECT_STREQ(kind, "text/xml");

    InstallNetHooks();
    TFicheroZKV file;
    const std::string address = server.Url("/four");
    const int mode = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;
    TMonitorProc monitor;
    ASSERT_TRUE(file.Abre(address.c_str(), mode, &error, &monitor));
    // The body is the path "/four", which has five characters.
    EXPECT_EQ(file.FileSize(), 5);
    // The main thread has windows to serve.
    EXPECT_FALSE(TFicheroZKV().Abre(address.c_str(), mode, &error));
    EXPECT_FALSE(DrawingHooks.HttpDownload(address.c_str(), folder / "picture", error, nullptr));
    // The two requests are the download and the Abre with a monitor, which share one connection
    // although different objects made them. The two refused calls sent nothing.
    EXPECT_EQ(server.Requests().size(), 2u);
    EXPECT_EQ(server.Connections(), 1);
}

TEST_F(Http, FailuresLeaveTheOldFileAndAreTriedAgainWhereThatHelps) {
    // The status decides, not the body, as the 503 with the text "404" shows: 404 is final after
    // one request, while 503 is tried three times. The redirect to itself ends after 21 requests,
    // the first and 20 more. An address of another scheme is not followed, and the last reply is
    // too big for the limited disk.
    const struct {
        HttpReply reply;
        size_t requests;
        const char* error;
    } cases[] = {{{"no", 404}, 1, "HTTP 404"},
                 {{"404", 503}, 3, "HTTP 503"},
                 {{"", 302, {"Location: /again"}}, 21, "redirects"},
                 {{"", 302, {"Location: file:///etc/passwd"}}, 1, "file"},
                 {{std::string(1 << 20, 'x')}, 1, "Error saving local file"}};
    for (const auto& c : cases)
        for (bool resumable : {false, true}) {
            HttpServer server([&](const HttpRequest&) { return c.reply; });
            folder.Set("file", "old");
            // Made after the old content is stored, so that the limit on writing meets only the
            // download.
            const FullDisk full(1000);
            EXPECT_FALSE(Fetch(server.Url(), resumable));
            EXPECT_THAT(error.c_str(), HasSubstr(c.error));
            EXPECT_EQ(server.Requests().size(), c.requests);
            EXPECT_EQ(folder.Lee("file"), "old");
        }
    // Names under .invalid do not resolve, so the fetch fails, and the error then has to contain
    // the setting that this hook returns for the host.
    NetOptions.SettingOfHost = [](const char*) { return DString("[Hosts] Web"); };
    EXPECT_FALSE(Fetch("https://www.example.invalid/x"));
    EXPECT_THAT(error.c_str(), HasSubstr("[Hosts] Web"));
}

// Each case breaks off a download after "abc" and then asks a second server for the rest. A range
// starting at byte 3 is appended, and a full 200 reply replaces what was there. A range starting
// at 4 would leave a gap, and 416 gives nothing, so in both cases the client asks again without a
// range and gets "anew".
TEST_F(Http, ResumesOnlyWithTheRestOfTheSameFile) {
    const struct {
        HttpReply toRange;
        const char* result;
    } cases[] = {{{"def", 206, {"Content-Range: bytes 3-5/6"}}, "abcdef"},
                 {{"whole"}, "whole"},
                 {{"ef", 206, {"Content-Range: bytes 4-5/6"}}, "anew"},
                 {{"", 416}, "anew"}};
    for (const auto& c : cases) {
        const TcpServer cut([](Connection& connection) {
            connection.ReadUntil("\r\n\r\n");
            // Promises six bytes and sends three, so the fetch fails with a part worth keeping.
            // The ETag is what later identifies the version it belongs to.
            connection.Write("HTTP/1.1 200 OK\r\nETag: \"v1\"\r\nContent-Length: 6\r\n\r\nabc");
        });
        EXPECT_FALSE(Fetch("http://127.0.0.1:" + std::to_string(cut.Port()), true));
        HttpServer server([&](const HttpRequest& r) {
            return r.headers.contains("range") ? c.toRange : HttpReply{"anew"};
        });
        // This server has another port, so the kept part is found by the local file and not by the
        // address.
        ASSERT_TRUE(Fetch(server.Url(), true)) << error.c_str();
        EXPECT_EQ(folder.Lee("file"), c.result);
        // With If-Range, a server whose file has changed sends it whole instead of a part that
        // would not fit. The header values are joined here, hence the quoted tag directly after
        // "bytes=3-".
        EXPECT_EQ(server.Requests()[0].headers["range"] + server.Requests()[0].headers["if-range"],
                  "bytes=3-\"v1\"");
        // Whatever was kept for resuming must be gone once the file is complete.
        EXPECT_EQ(folder.HowMany(), 1);
    }
}

TEST_F(Http, WhatHostsKeepPackedIsUnpackedUnlessItsNameSaysSo) {
    // The length is given because the bytes contain zeros, at which a C string would end.
    const std::string packed(
        "\x1F\x8B\x08\x00\x00\x00\x00\x00\x02\xFF\xCB\x48\xCD\xC9\xC9\x07\x00\x86\xA6\x10\x36\x05\x00\x00"
        "\x00",
        25);  // "hello"
    HttpServer server([&](const HttpRequest&) { return HttpReply{packed, 200, {"Content-Encoding: gzip"}}; });
    for (const bool resumable : {false, true}) {
        // Only the path counts as the name: the .gz in this query does not stop the unpacking,
        // whereas /a.gpx.gz?b stays packed although a query follows it.
        ASSERT_TRUE(Fetch(server.Url("/a.gpx?b=c.gz"), resumable)) << error.c_str();
        EXPECT_EQ(folder.Lee("file"), "hello");
        ASSERT_TRUE(Fetch(server.Url("/a.gpx.gz?b"), resumable)) << error.c_str();
        EXPECT_EQ(folder.Lee("file"), packed);
        EXPECT_EQ(folder.HowMany(), 1);
    }
}

TEST_F(Http, PostsAndUploads) {
    HttpServer server([](const HttpRequest& r) { return HttpReply{r.body}; });
    ASSERT_TRUE(client.Post_HTTP_ZKV_Str(server.Url().c_str(), "a=1&b=2", text, error));
    EXPECT_STREQ(text, "a=1&b=2");

    const std::string content(200'000, 'x'), opening = "--MULTI-PARTS-FORM-DATA-BOUNDARY";
    // The field is split at its first equals sign, so "a=1=2" sends the name a with the value
    // "1=2".
    ASSERT_TRUE(client.Sube_Fichero_HTTP(server.Url().c_str(), folder.Set("t.gpx", content), "a=1=2", "track",
                                         text, error));
    EXPECT_EQ(text.View(), opening + "\nContent-Disposition: form-data; name=\"a\"\n\n1=2\n" + opening +
                               "\nContent-Disposition: form-data; name=\"track\"; filename=\"t.gpx\"\n"
                               "Content-Type: application/octet-stream\n\n" +
                               content + "\n" + opening + "--\n");
    // The missing file is noticed before anything is sent, so the server has still seen only two
    // requests.
    EXPECT_FALSE(
        client.Sube_Fichero_HTTP(server.Url().c_str(), folder / "missing", "", "track", text, error));
    EXPECT_EQ(server.Requests().size(), 2u);
}

TEST_F(Http, ServersThatNeverEndCanBeCancelledOrReachALimit) {
    // Silent sends no reply at all and Endless one without an end; both are cancelled from the
    // handler once the request has arrived. EndlessForATile is not cancelled and has to be stopped
    // by the client's limit.
    enum Kind { Silent, Endless, EndlessForATile };
    for (const Kind kind : {Silent, Endless, EndlessForATile}) {
        TMonitorProc monitor;
        const TcpServer server([&](Connection& connection) {
            connection.ReadUntil("\r\n\r\n");
            if (kind != Silent) connection.Write("HTTP/1.1 200 OK\r\n\r\n");
            if (kind != EndlessForATile) monitor.Cancelar();
            // The loop ends when a write fails, which happens once the client has closed. For
            // Silent it does not run, and ReadSome holds the connection open instead.
            while (kind != Silent && connection.Write(std::string(100'000, 'x'))) {
            }
            connection.ReadSome();
        });
        // Pieces of 100,000 bytes pass this limit with the eleventh; 0 sets no limit.
        client.longestFile = kind == EndlessForATile ? 1'000'000 : 0;
        EXPECT_FALSE(Fetch("http://127.0.0.1:" + std::to_string(server.Port()), false, &monitor));
        // Cancelling gives false with an empty error, so a caller can tell it from a failure.
        EXPECT_STREQ(error, kind == EndlessForATile ? "The server's reply is too long" : "");
        EXPECT_EQ(folder.HowMany(), 0);
    }
}

TEST_F(Http, ChecksCertificatesAndNeverFallsBackToPlainText) {
    const std::string root = folder.Ruta();
    ASSERT_EQ(system(("cd " + root +
                      " && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout key "
                      "-out cert -subj /CN=localhost -addext subjectAltName=DNS:localhost 2>/dev/null")
                         .c_str()),
              0);
    const int port = FreePort();
    // Relative paths keep nginx's temporary folders under the prefix given with -p, which is the
    // test's own folder.
    std::string paths;
    for (const char* kind : {"client_body", "proxy", "fastcgi", "uwsgi", "scgi"})
        paths += std::string(kind) + "_temp_path temp;";
    folder.Set("conf", "daemon off; master_process off; pid pid; events {} http { access_log off; " + paths +
                           " server { listen 127.0.0.1:" + std::to_string(port) +
                           " ssl; ssl_certificate cert; "
                           "ssl_certificate_key key; location /ok.php { return 200 'ok\\n'; } "
                           "location /down { return 302 http://localhost/; } } }");
    const ServerProcess nginx({ServerProgram("usr/sbin/nginx"), "-p", root, "-c", "conf", "-e", "log"}, port);
    ASSERT_TRUE(nginx.Ready()) << folder.Lee("log");
    const std::string host = "localhost:" + std::to_string(port);

    // The certificate is signed by itself, so it is refused until SSL_CERT_FILE names it as a
    // known issuer.
    EXPECT_FALSE(IsInternetAlvailable(host.c_str(), error));
    EXPECT_THAT(error.c_str(), HasSubstr("certificate"));
    setenv("SSL_CERT_FILE", (root + "/cert").c_str(), 1);
    EXPECT_TRUE(IsInternetAlvailable(host.c_str(), error)) << error.c_str();
    // The issuer is known by now, but the certificate is made out to localhost only, so the same
    // server reached by its number still fails.
    EXPECT_FALSE(IsInternetAlvailable(("127.0.0.1:" + std::to_string(port)).c_str(), error));
    EXPECT_FALSE(Fetch("https://" + host + "/down"));
    EXPECT_THAT(error.c_str(), HasSubstr("from https to http"));
    // The environment belongs to the whole process, so the setting would otherwise reach the tests
    // that follow.
    unsetenv("SSL_CERT_FILE");
}

TEST_F(Http, GoesThroughTheProxyOfTheSettings) {
    // A proxy receives the complete address as the request's target. It answers by itself here, so
    // the host maps.test need not exist. The at() throws if the client sends no credentials with
    // its request.
    HttpServer proxy(
        [](const HttpRequest& r) { return HttpReply{r.target + " " + r.headers.at("proxy-authorization")}; });
    NetOptions.Proxy = [&] { return ProxySettings{proxy.Url().c_str(), 0, "me", "secret"}; };
    EXPECT_TRUE(client.DescargaHTTP_ZKV_Str("http://maps.test/x", text, error));
    // The function refers to the local proxy, so it must be taken out before that goes out of
    // scope.
    NetOptions.Proxy = nullptr;
    EXPECT_STREQ(text, "http://maps.test/x Basic bWU6c2VjcmV0");
}

TEST_F(Http, TheQueueCallsBackInOrderButNotAfterACancel) {
    struct Owner {
        std::vector<std::string> calls;
        std::promise<void> finished;
    } owner, gone;
    // These two hold the first download midway: the server reports that /slow has arrived and then
    // waits until the cancel is done. Cancel thus meets one download that is running and one still
    // in the queue.
    std::promise<void> asked, cancelled;
    HttpServer server([&](const HttpRequest& r) {
        if (r.target == "/slow") asked.set_value(), cancelled.get_future().wait();
        return HttpReply{r.target.substr(1)};
    });
    // The form field steers the callback: "throws" makes it throw, after which the queue must
    // carry on with the next record, and "last" releases the waiting test.
    const auto note = [](void* o, TDownloadData& record, DString& reason, bool done) {
        static_cast<Owner*>(o)->calls.push_back(done ? record.reply.c_str() : reason.c_str());
        if (record.form == "throws") throw std::runtime_error("callback");
        if (record.form == "last") static_cast<Owner*>(o)->finished.set_value();
    };
    TThreadFileDownload& queue = *TThreadFileDownload::GetInst();
    const DString onlyIfMissing = "x,ignoreIfFileExists";
    queue.DownLoadFile({}, server.Url("/slow").c_str(), "", note, &gone);
    queue.DownLoadFile({}, server.Url("/one").c_str(), "throws", note, &owner);
    queue.DownLoadFile({}, server.Url("/never").c_str(), "", note, &gone);
    queue.DownLoadFile(folder.Set("kept", "old"), server.Url("/new").c_str(), "", note, &owner,
                       &onlyIfMissing);
    queue.DownLoadFile(folder.Set("file", "old"), server.Url("/new").c_str(), "", note, &owner);
    // A body that starts with ERROR= counts as a failure even with status 200, and the rest of it,
    // "closed", arrives as the reason.
    queue.DownLoadFile({}, server.Url("/ERROR=closed").c_str(), "last", note, &owner);
    asked.get_future().wait();
    queue.Cancel(&gone);
    cancelled.set_value();
    owner.finished.get_future().wait();
    // The promise is fulfilled inside the callback, so the queue may still be busy with that
    // record. The cancel comes before the calls are read and the owner goes out of scope.
    queue.Cancel(&owner);
    EXPECT_THAT(owner.calls, testing::ElementsAre("one", "", "closed"));
    EXPECT_TRUE(gone.calls.empty());
    // The existing file named kept stays as it is because of ignoreIfFileExists, while the other
    // is replaced.
    EXPECT_EQ(folder.Lee("kept") + folder.Lee("file"), "oldnew");
    EXPECT_EQ(folder.HowMany(), 2);
}

TEST(OAuth, SignsAsTheStandardsSay) {
    DString code, base = "GET?https://h/1/a%20b?oauth_consumer_key=k";
    SHA1::ToString("Jefe", "what do ya want for nothing?", 28, code);  // RFC 2202
    EXPECT_STREQ(code, "7/zfauXrL6LSdBbV8YTfnCWafHk=");
    // Works in place and turns the two question marks into the separators between method, address
    // and parameters. The %20 in the path becomes %2520, since its percent sign is encoded again.
    OAuth::CodecBaseString(base);
    EXPECT_STREQ(base, "GET&https%3A%2F%2Fh%2F1%2Fa%2520b&oauth_consumer_key%3Dk");

    OAuth signer("key", "secret");
    signer.SetToken("token", "hidden");
    DString address = "https://h/é?";
    signer.CompleteRequest(address, "GET", false);
    // Nonce and signature differ from run to run, so only their shape is compared. The final %3D
    // is the encoded equals sign that pads the Base64 text of a 20-byte hash.
    EXPECT_THAT(address.c_str(),
                testing::MatchesRegex("https://h/%C3%A9.oauth_consumer_key=key&oauth_nonce=.{16}&.*"
                                      "&oauth_token=token&oauth_version=1.0&oauth_signature=.*%3D"));
}

}  // namespace
