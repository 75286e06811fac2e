#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <sstream>

#include "base/TStringNomFitx.h"
#include "support/Output.h"
#include "support/TestFolder.h"

// Small terrains in degrees, as files written by hand and by GDAL.

inline std::string ShellOutput(const std::string& command) { return Output(command + " 2>&1"); }

struct Terrain {
    double west = 2, north = 41.1, cell = 0.001;  // of the first node
    int columns = 101, rows = 101;
    int noData = -9999;
    // A slope that rises eastwards from below the sea.
    std::function<double(int column, int row)> height = [](int column, int row) {
        return 7 * column + row - 50;
    };

    std::string Ascii() const {
        std::ostringstream text;
        text.precision(12);
        text << "ncols " << columns << "\nnrows " << rows << "\nxllcenter " << west << "\nyllcenter "
             << north - (rows - 1) * cell << "\ncellsize " << cell << "\nNODATA_value " << noData << "\n";
        for (int row = 0; row < rows; row++, text << "\n")
            for (int column = 0; column < columns; column++) text << " " << height(column, row);
        return text.str();
    }

    // BASE.hdr with its .bil and .prj.
    TStringNomFitx ByGdal(const std::string& base, const std::string& type = "Int16", int epsg = 4326) const {
        std::ofstream(base + ".asc") << Ascii();
        ShellOutput("gdal_translate -q -of EHdr -ot " + type + " -a_srs EPSG:" + std::to_string(epsg) + " " +
                    base + ".asc " + base + ".bil");
        return (base + ".hdr").c_str();
    }
};
