/*
 * Lets a test write sources, run jobs or outside programs on them and open the maps that result.
 * Names are relative to the test's folder, raiz, and In makes full paths of them. Jobs whose
 * edition is ed1 leave their maps in output_ed1, where MadeMaps and OpenNewest look.
 */
#pragma once
#include <fstream>

#include "mapimport/TMapImport.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "routing/WithRoads.h"

using testing::HasSubstr;

// Runs jobs of the map factory in the test's folder, and opens their maps.
class WithFactory : public WithRoads {
protected:
    void SetUp() override {
        WithRoads::SetUp();
        ListaMapasPlugIn->Init("", "", error);
    }

    TStringNomFitx In(const std::string& name) const { return (raiz / name).c_str(); }
    void Write(const std::string& name, const std::string& text) const {
        create_directories((raiz / name).parent_path());
        std::ofstream(raiz / name, std::ios::binary) << text;
    }
    std::string Read(const std::string& name) const {
        std::ifstream file(raiz / name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // What the command prints.
    std::string Shell(const std::string& command) const {
        // The parentheses gather the output of a whole list of commands. The exit code is dropped,
        // so tests judge by the text, which the next command overwrites.
        const int ignored [[maybe_unused]] =
            std::system(("cd " + raiz.string() + " && (" + command + ") >output 2>&1").c_str());
        return Read("output");
    }

    // Its error; "" when it succeeds.
    std::string Job(const std::string& file, bool mayDelete = false) {
        DString reason;
        return TMapImport::MapImport(In(file), monitor, reason, close, mayDelete) ? "" : reason.c_str();
    }
    FileNames MadeMaps(const std::string& folder = ".") const {
        return FilesLike(In(folder + "/output_ed1"), "*.vmap");
    }
    void OpenNewest(const std::string& folder = ".") {
        const FileNames maps = MadeMaps(folder);
        ASSERT_FALSE(maps.empty());
        // Closes the maps opened before, so that routes use the newest one alone.
        Maps().Vacia();
        OpenMap(std::ranges::max(maps, {},
                                 [](const TStringNomFitx& file) { return last_write_time(PathOf(file)); }));
    }
    static bool HasChecksum(const TStringNomFitx& file) {
        unsigned checksum;
        return file.FileCrc32(checksum, FCA_Check);
    }

    bool close = false;
};
