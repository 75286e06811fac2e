/*
 * Takes the program's own update through its stages: Offer puts a package and a version number on
 * the local service, Version_Check fills utils->update, Auto_Update installs from it, and
 * SecondProgram names the program to run. The stages share one home and build on each other, so
 * their order counts.
 */
#include "WithService.h"

#include "base/FolderServices.h"
#include "files/archives/TZipWrite.h"
#include "install/Programs.h"

namespace {

class Updating : public WithService {
protected:
    // A package with a second program that says it is of this version.
    void Offer(const char* program, const char* falsify = "") {
        // falsify is pasted into the account's JSON right after the version, so it must start with
        // a comma. An ASSERT that fails here leaves only Offer, not the test that called it.
        const Path package = home / "service/files/VarnoGPSDownloader_step2.pkg";
        TZipWrite zip;
        std::filesystem::create_directories(package.parent_path());
        ASSERT_TRUE(zip.Create(package.c_str(), error));
        ASSERT_TRUE(zip.AddFile("VarnoGPSDownloader2", program, int(std::strlen(program)), error));
        ASSERT_TRUE(zip.CloseCreate(&error)) << error.c_str();
        Serve("", std::string(R"(, "version": 200)") + falsify);
    }
    const Path copy = "data/VarnoGPSDownloader/bin/VarnoGPSDownloader2";
};

TEST_F(Updating, ANewerProgramRunsInPlaceOfTheShippedOne) {
    const std::string shipped = downloader::SecondProgram().c_str();
    Serve("");
    EXPECT_FALSE(utils->Version_Check(error, nullptr));  // nothing newer is no error
    EXPECT_STREQ(error, "");

    Offer("#!/bin/sh\necho 200\n", R"(, "digest": "0123456789abcdef0123456789abcdef")");
    ASSERT_TRUE(utils->Version_Check(error, nullptr)) << error.c_str();
    EXPECT_FALSE(client->Auto_Update(utils->update, error, nullptr));
    EXPECT_FALSE(Has(copy));

    Offer("#!/bin/sh\necho 200\n");
    ASSERT_TRUE(utils->Version_Check(error, nullptr)) << error.c_str();
    // A copy, so that utils->update keeps its https address for the attempts below.
    auto overHttp = utils->update;
    overHttp.url.Sustituye("https:", "http:");
    EXPECT_FALSE(client->Auto_Update(overHttp, error, nullptr));
    {
        // Held to the end of this block; the same update is installed right after it.
        const auto other = FolderLock::TryLock((home / "cache/VarnoGPSDownloader/viwdata").c_str());
        ASSERT_TRUE(other);
        EXPECT_FALSE(client->Auto_Update(utils->update, error, nullptr));
        EXPECT_FALSE(Has(copy));
    }
    ASSERT_TRUE(client->Auto_Update(utils->update, error, nullptr)) << error.c_str();
    EXPECT_EQ(downloader::SecondProgram().c_str(), (home / copy).string());

    Offer("#!/bin/sh\nexit 1\n");
    ASSERT_TRUE(utils->Version_Check(error, nullptr)) << error.c_str();
    ASSERT_TRUE(client->Auto_Update(utils->update, error, nullptr)) << error.c_str();
    // The second program installs but ends with 1, so the choice falls back to the shipped one.
    EXPECT_EQ(downloader::SecondProgram().c_str(), shipped);
    EXPECT_FALSE(Has(copy));
}

}  // namespace
