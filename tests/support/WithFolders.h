/*
 * Sets up a directory tree under HOME, named after the running test, and points TStringNomFitx at
 * it. SetUp creates the folders before naming them to the program, and TearDown clears the names
 * before deleting the tree. Derived fixtures that override either method have to call it here too.
 */
#pragma once
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "base/TStringNomFitx.h"

// Gives each test empty folders of its own, which the program takes for its data and application-data
// folders.
class WithFolders : public testing::Test {
protected:
    using Path = std::filesystem::path;

    static const char* TestName() {
        // There is no current test outside a running one, hence the fixed name.
        const testing::TestInfo* const test = testing::UnitTest::GetInstance()->current_test_info();
        return test ? test->name() : "benchmark";
    }
    // Set while the fixture is constructed, so HOME must exist by then. datos and appdata build on
    // raiz, which therefore has to be declared first.
    const Path raiz = Path(getenv("HOME")) / TestName();
    const Path datos = raiz / "data", appdata = raiz / "appdata";

    void SetUp() override {
        std::filesystem::create_directories(datos);
        std::filesystem::create_directories(appdata);
        TStringNomFitx::SetFolders(raiz.c_str(), datos.c_str(), appdata.c_str(), "", "", "");
    }
    void TearDown() override {
        TStringNomFitx::SetFolders("", "", "", "", "", "");
        std::filesystem::remove_all(raiz);
    }

    static void PutFile(const Path& f, const std::string& texto) {
        std::filesystem::create_directories(f.parent_path());
        std::ofstream(f, std::ios::binary) << texto;
    }
    static std::string Lee(const Path& f) {
        std::ifstream i(f, std::ios::binary);
        return {std::istreambuf_iterator<char>(i), {}};
    }
};
