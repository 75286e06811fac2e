#pragma once
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>

#include "base/DString.h"
#include "geo/GeoHooks.h"
#include "geo/datums/TListaDatums.h"

// The datums of the build, and an empty folder for what the user stores. Settings come back afterwards.
class WithDatums : public testing::Test {
protected:
    WithDatums() {
        char name[] = "/tmp/varno-geo-XXXXXX";
        folder = mkdtemp(name);
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, folder.c_str(), folder.c_str(), folder.c_str(),
                                   folder.c_str());
        DString error;
        EXPECT_TRUE(Datums->Lee(error)) << error.c_str();
    }
    ~WithDatums() override {
        GeoHooks.Datum = GeoHooks.DatumDisplay = 0;
        GeoHooks.Sistema = 1;
        GeoHooks.Modo_Grados_Min_Seg = 2;
        std::filesystem::remove_all(folder);
    }
    static int Datum(const char* name) { return Datums->Obten_Datum_Str(name); }

    std::string folder;
};
