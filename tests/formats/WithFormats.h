/*
 * Takes a track through files and back in single calls: text becomes a file in the test's folder,
 * the file becomes a track, and a saved track comes back as the text of its file. Opening and
 * saving empty the shared error first, so that it tells about that call alone.
 */
#pragma once
#include <gmock/gmock.h>

#include <cstdio>

#include "support/TestFolder.h"
#include "tracks/WithTracks.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// A track, a folder for its files, and the text that the last reading or saving left.
class WithFormats : public WithTracks {
protected:
    std::unique_ptr<TVolGPS> Open(const TStringNomFitx& file) {
        auto read = std::make_unique<TVolGPS>();
        error = "";
        EXPECT_TRUE(read->Lee(file, error)) << error.c_str();
        return read;
    }
    std::unique_ptr<TVolGPS> Open(const std::string& name, const std::string& text) {
        return Open(files.Set(name, text));
    }

    std::string Save(TVolGPS& saved, const std::string& name) {
        error = "";
        EXPECT_TRUE(saved.GravateComo(files / name, error)) << error.c_str();
        return files.Lee(name);
    }

    // Gives the index of the first point after a gap; point 0 has none before it and is not looked
    // at.
    static std::vector<int> Breaks(const TVolGPS& of) {
        std::vector<int> breaks;
        for (int i = 1; i < of.NumeroPuntos(); i++)
            if (!of.puntos[i].Estado.joined) breaks.push_back(i);
        return breaks;
    }

    // What another program prints, run in the folder.
    std::string Run(const std::string& command) const {
        EXPECT_EQ(std::system(("cd " + files.Ruta() + " && (" + command + ") >output 2>&1").c_str()), 0)
            << files.Lee("output");
        return files.Lee("output");
    }

    std::string Error() const { return error.c_str(); }

    TestFolder files;
    DString error;
};

// 2e-6 degrees are about 0.2 m of latitude, so positions rounded to six decimals still match.
MATCHER_P2(LiesAt, latitude, longitude, "") {
    *result_listener << arg.Lat() << ", " << arg.Lon();
    return std::abs(arg.Lat() - latitude) < 2e-6 && std::abs(arg.Lon() - longitude) < 2e-6;
}
