/*
 * Gives each test its own settings and plug-ins, and a folder that shell commands fill with maps.
 * The constructor replaces the global Config before it initialises ListaMapasPlugIn, and the
 * destructor puts a new TConfig in its place, so that settings do not leak into later tests. In,
 * Write, Run and MakeGeoTiff work in that folder, and ExpectExtent measures an element that a test
 * has read.
 */
#pragma once
#include <gmock/gmock.h>

#include <fstream>

#include "geo/positions/TRectCoord.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "settings/TConfig.h"
#include "support/WithProjections.h"

// The twelve plug-ins, fresh settings, and maps that GDAL makes in the test's folder.
class WithPlugIns : public WithProjections {
protected:
    WithPlugIns() {
        delete std::exchange(Config, new TConfig);
        Config->Init();
        Config->Directorios.Temporal = folder.c_str();
        ListaMapasPlugIn->Init("", "", error);
        EXPECT_STREQ(error, "");
    }
    ~WithPlugIns() override { delete std::exchange(Config, new TConfig); }

    TStringNomFitx In(const std::string& name) const { return (folder + "/" + name).c_str(); }
    void Write(const std::string& name, const std::string& text) const {
        std::ofstream(In(name).c_str(), std::ios::binary) << text;
    }

    // What the command prints.
    std::string Run(const std::string& command) const {
        // The parentheses make the redirection cover a whole chain of commands, so output.log
        // holds what each of them prints, errors included.
        EXPECT_EQ(std::system(("cd " + folder + " && (" + command + ") >output.log 2>&1").c_str()), 0)
            << command;
        std::ifstream output(In("output.log").c_str());
        return {std::istreambuf_iterator<char>(output), {}};
    }

    // 64 x 64 pixels of (200, 100, 20); the edges are "west north east south" in degrees.
    void MakeGeoTiff(const std::string& name, const std::string& edges) const {
        Run("gdal_create -outsize 64 64 -bands 3 -burn 200 -burn 100 -burn 20 -a_srs EPSG:4326 -a_ullr " +
            edges + " " + name);
    }

    static TPuntoCoord At(double longitude, double latitude) {
        return TPuntoCoord(TPuntoGrados(longitude, latitude));
    }

    // The order differs from that of MakeGeoTiff: here south comes second and north last.
    static void ExpectExtent(TElementoGPS& element, std::array<double, 4> westSouthEastNorth,
                             double tolerance = 1e-4) {
        TRectCoord extent;
        std::array<double, 4> found;
        ASSERT_TRUE(element.Incre_Extremos(extent));
        extent.Exporta_LatLon84(found[0], found[1], found[2], found[3]);
        EXPECT_THAT(found, testing::Pointwise(testing::DoubleNear(tolerance), westSouthEastNorth));
    }

    DString error;
};
