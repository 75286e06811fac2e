/*
 * Gives each test a temporary home, a client and a manager working on it, and steers them away
 * from the user's own folders by environment variables. A test calls Serve first, which writes the
 * account, starts the server and stores its address; Login, Search and Install then work through
 * utils and leave their message in error. Fetched tells from the server's log what was downloaded
 * in between.
 */
#pragma once
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "install/BuildRecord.h"
#include "install/SharedSettings.h"
#include "install/TManagerUtils.h"
#include "install/Texts.h"
#include "support/TestFolder.h"
#include "support/TestServer.h"

// An installation service of its own, and a home with the main program, for each test.
class WithService : public testing::Test {
protected:
    using Path = std::filesystem::path;
    static constexpr char kMap[] = "/documents/Maps/";

    WithService() {
        for (const auto& [name, folder] : {std::pair("XDG_DATA_HOME", "data"),
                                           {"XDG_CACHE_HOME", "cache"},
                                           {"XDG_CONFIG_HOME", "config"},
                                           {"VARNOGPS_VOLUMES", "volumes"}}) {
            std::filesystem::create_directories(home / folder);
            setenv(name, (home / folder).c_str(), true);
        }
        Put("config/user-dirs.dirs", "XDG_DOCUMENTS_DIR=\"" + (home / "documents").string() + "\"\n");
        Put("data/VarnoGPS/gps.ini", "");
        setenv("SSL_CERT_FILE", (home / "service/cert").c_str(), true);
        Log();
        // Must come after Log(), whose first call sets the folders to those of the log; the other
        // way round, the first test would run with them.
        TStringNomFitx::SetFolders("", BUILD_DATA, (home / "data/VarnoGPSDownloader").c_str(), "", "", "");
        // A text is its key and two places for arguments, "key %s %s", so no test depends on a
        // language.
        downloader::Catalog = [](const char* key) { return DString(key) << " %s %s"; };
        downloader::varnogpsdownloader_version = "113";
        downloader::InitSharedSettings();
        client = std::make_unique<downloader::TManagerComm>();
        utils = std::make_unique<downloader::TManagerUtils>(*client);
    }
    ~WithService() override {
        // utils was built on *client, so it goes first, and while the folders are still set.
        utils.reset();
        TStringNomFitx::SetFolders("", "", "", "", "", "");
        for (const char* name : {"VARNOGPS_VOLUMES", "SSL_CERT_FILE"}) unsetenv(name);
    }

    void Put(const Path& file, const std::string& text) const {
        std::filesystem::create_directories((home / file).parent_path());
        std::ofstream(home / file, std::ios::binary) << text;
    }
    std::string Text(const Path& file) const {
        // A file that is missing or empty gives an empty string.
        return (std::stringstream() << std::ifstream(home / file).rdbuf()).str();
    }
    bool Has(const Path& file) const { return std::filesystem::exists(home / file); }

    // Of all tests: the program opens it once.
    static std::string Log() {
        static const TestFolder folder;
        // The log is opened at the first call only, while its text is read from disk again at each
        // call.
        static const bool kOpen = [] {
            TStringNomFitx::SetFolders("", "", folder.Ruta().c_str(), "", "", "");
            return RegistraComun("Tests"), true;
        }();
        return kOpen ? folder.Lee("varnogps.log") : "";
    }

    // The account, as standin/service.py describes it: its products' links, and what else stands there.
    void Serve(const std::string& links, const std::string& more = "") {
        // more follows the products directly, so it is empty or starts with a comma. The password
        // is Login's default one, its quote escaped for JSON.
        Put("service/account.json",
            R"({"user": "anna@example.org", "password": "a\"b&c", "products": [{"Id": 7, "Name":
            "TERROR PEAK", "Description": "", "Links": [)" +
                links + "]}]" + more + "}");
        // A later call only rewrites the account; the running server and its port stay.
        if (service) return;
        service = std::make_unique<ServerProcess>(
            std::vector<std::string>{"/usr/bin/python3", TEST_STANDIN "/service.py",
                                     (home / "service").string(), std::to_string(port),
                                     ServerProgram("usr/sbin/nginx")},
            port);
        ASSERT_TRUE(service->Ready());
        const DString host = DString("https://localhost:") << port;
        ASSERT_TRUE(downloader::SetSharedValue(downloader::keys::SERVIDOR_WWW_COM, host));
    }
    static std::string Link(const std::string& file, const std::string& path = kMap,
                            const std::string& more = "") {
        // Link("a.vmap") gives {"File": "a.vmap", "Path": "/documents/Maps/"}. As in Serve, more
        // brings its own comma.
        return R"({"File": ")" + file + R"(", "Path": ")" + path + "\"" + more + "}";
    }

    bool Login(const char* password = "a\"b&c", TMonitorProc* monitor = nullptr) {
        utils->session = "page", utils->token = "of the page";
        error = "";
        // GetProducts runs only after an accepted login, so after a refusal error is as the login
        // left it.
        return client->Server_Login_Check("anna@example.org", password, utils->token, utils->session, "en",
                                          error, monitor) &&
               utils->GetProducts(error, monitor);
    }
    // Ticks all that is found, the desktop's installation among it.
    bool Search(const downloader::TargetSearch::Phone* phone = nullptr) {
        utils->search.Prepare(phone);
        // Returned only at the end: the rows are taken over and ticked even if the search reports
        // a failure.
        const bool found = utils->search.Run(error, nullptr);
        utils->search.TakeOver();
        utils->GetDevices();
        for (auto& row : utils->devices) row.selected = true;
        return found;
    }
    bool Install(TMonitorProc* monitor = nullptr) {
        error = "";
        return utils->GetDevicesToInstall(optionalKb, error, monitor) &&
               utils->DoInstallProducts(error, monitor);
    }
    // What was fetched since the last call, a file a line.
    std::string Fetched() {
        std::string names;
        std::istringstream log(Text("service/access.log").substr(seen));
        // seen is a byte offset into the log, and the 1 counts the newline that getline drops.
        // Each line is expected to hold "/files/"; the name ends at a question mark or space, so
        // "GET /files/a.pkg?x=1 HTTP/1.1" gives "a.pkg".
        for (std::string line; std::getline(log, line); seen += line.size() + 1) {
            const size_t start = line.find("/files/") + std::strlen("/files/");
            names += line.substr(start, line.find_first_of("? ", start) - start) + "\n";
        }
        return names;
    }

    // The order of these members matters: home is made from folder, and as destruction runs
    // backwards, the server ends before its folder goes.
    const TestFolder folder;
    const Path home = folder.Ruta();
    const int port = FreePort();
    std::unique_ptr<ServerProcess> service;
    std::unique_ptr<downloader::TManagerComm> client;
    std::unique_ptr<downloader::TManagerUtils> utils;
    DString error;
    long long optionalKb = 0;
    size_t seen = 0;
};
