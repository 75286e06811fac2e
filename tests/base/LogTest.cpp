/*
 * Writes through the log classes into a file in a temporary folder and reads the file back as
 * text. The cases cover line ends and dates, several threads at once, hiding of keys and
 * passwords, the change to a new file and the limit on communication errors. The fixture makes the
 * folder before each test and removes it after.
 */
#include "base/TRegistra.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <string>
#include <thread>

namespace fs = std::filesystem;

namespace {

std::string Lee(const fs::path& p) {
    std::ostringstream t;
    // A missing or empty file simply gives an empty string.
    t << std::ifstream(p).rdbuf();
    return t.str();
}

class LogTest : public testing::Test {
protected:
    // The process number keeps test programs that run at the same time out of each other's folder.
    const fs::path carpeta = fs::temp_directory_path() / ("registra" + std::to_string(getpid()));
    const fs::path fichero = carpeta / "prueba.log";
    void SetUp() override { fs::create_directories(carpeta); }
    void TearDown() override { fs::remove_all(carpeta); }
};

TEST_F(LogTest, WritesOneLineACall) {
    TRegistra log(fichero.c_str());
    log("uno");
    // The newline in the text is not doubled, true puts date and time in front, and an empty text
    // still makes a line.
    log("dos\n", true);
    log << "";
    EXPECT_THAT(Lee(fichero),
                testing::MatchesRegex("uno\n[0-9]+-[0-9]+-[0-9]+ [0-9]+:[0-9]+:[0-9]+ dos\n\n"));
}

TEST_F(LogTest, KeepsLinesOfManyThreadsWhole) {
    TRegistra log(fichero.c_str());
    std::vector<std::thread> threads;
    for (int h = 0; h < 4; h++)
        threads.emplace_back([&, h] {
            for (int i = 0; i < 200; i++) log(std::string(50, char('a' + h)).c_str());
        });
    for (auto& h : threads) h.join();
    std::ifstream f(fichero);
    // The order between threads is open, so lines are counted and not compared in sequence. Four
    // threads with 200 lines make 800, and one mixed line would spoil a count.
    std::multiset<std::string> lineas;
    for (std::string l; std::getline(f, l);) lineas.insert(l);
    EXPECT_EQ(lineas.size(), 800u);
    EXPECT_EQ(lineas.count(std::string(50, 'c')), 200u);
}

// Hidden are the login before '@', the values of keys such as api_key and token, and a long key
// within the path. An empty value stays, as do map tile numbers and a plain path with "key=1".
TEST_F(LogTest, HidesWhatOpensAccountsInAddresses) {
    const std::pair<const char*, const char*> lines[] = {
        {"HTTP 404 http://a/0/1/0.png", "HTTP 404 http://a/0/1/0.png"},
        {"x https://ana:sesame@a:80/m?BBOX=1,2&api_key=5f&z=3 y",
         "x https://***@a:80/m?BBOX=1,2&api_key=***&z=3 y"},
        {"\"ftp://a/v4/pk0eyJ1IjoiYWJjZGVmIn0/1.png\" https://b?Token=",
         "\"ftp://a/v4/***/1.png\" https://b?Token="},
        {"MessageBox walk.gpx?token=5f: HTTP 404", "MessageBox walk.gpx?token=*** HTTP 404"},
        {"Save /home/ana/key=1? a@b", "Save /home/ana/key=1? a@b"},
        {"://", "://"}};
    for (const auto& [line, logged] : lines) {
        TRegistra(fichero.c_str())(line);
        EXPECT_EQ(Lee(fichero), std::string(logged) + "\n");
        // Each row then finds a file with its own line alone.
        fs::remove(fichero);
    }
}

TEST_F(LogTest, BeginsANewFileWhenItIsLong) {
    // The file starts with 499991 bytes. "todavia" and its newline bring it to 499999, while
    // "nuevo" would make 500005, so it begins a new file and the old one becomes prueba.OLD.
    std::ofstream(fichero) << std::string(499990, 'x') << '\n';
    TRegistra log(fichero.c_str());
    log("todavia");
    log("nuevo");
    EXPECT_EQ(Lee(fichero), "nuevo\n");
    EXPECT_TRUE(Lee(carpeta / "prueba.OLD").ends_with("x\ntodavia\n"));
}

TEST_F(LogTest, LimitsCommunicationErrors) {
    TRegistraGPS log(fichero.c_str());
    log.ErrorComm("", "nada");
    log.ErrorComm("Time-out", "COM1");
    log.ErrorComm("Time-out", "COM1");
    // An empty error is not logged, and neither is the same error repeated with the same detail.
    EXPECT_EQ(Lee(fichero), "COMM Error: Time-out COM1\n");
    for (int i = 0; i < 50; i++) log.ErrorComm("Error", std::to_string(i).c_str());
    const std::string t = Lee(fichero);
    // The 50 further errors all differ, so it is the limit that stops them: 19 lines in total, the
    // first one included.
    EXPECT_EQ(std::count(t.begin(), t.end(), '\n'), 19);
}

}  // namespace
