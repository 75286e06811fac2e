/*
 * Loads each plug-in by name and checks what the program relies on: version, start, file types,
 * exported names and a header that C can read.
 */
#include "PlugInTest.h"

TEST(Contract, EveryPlugInLoadsAndExportsOnlyEntryPoints) {
    const std::pair<const char*, const char*> extensions[] = {
        {"TIFF", "TIF"},    {"TTQV", "cal"},    {"SHP", "shp"},     {"FIT", "fit"},
        {"MP", "mp"},       {"OSMVect", "osm"}, {"WMS", "vwms"},    {"WMTS", "vwmts"},
        {"Google", "wgom"}, {"OSM", "vosm"},    {"HGT_DEM", "HGT"}, {"DEMp", "VWDEM"}};
    for (const auto& [name, extension] : extensions) {
        SCOPED_TRACE(name);
        const PlugIn plugIn(name);
        int out = 0;
        EXPECT_EQ(ENTRY(plugIn, Version)(), 5);
        EXPECT_TRUE(ENTRY(plugIn, Init)(&out));
        EXPECT_THAT(ENTRY(plugIn, GetTipoArchivos)(), HasSubstr(std::string("|") + extension));
        // nm lists the symbols the library defines for others and sed deletes the entry points, so
        // whatever is left is an export too many, and is printed.
        EXPECT_EQ(Shell(".", "nm -D --defined-only '" + plugIn.file + "' | sed '/ VarnoPlugIn_/d'"), "");
    }
}

TEST(Contract, TheHeaderIsPlainC) {
    // The header is forced in before an empty source, and 2>&1 makes even a warning count as
    // output.
    EXPECT_EQ(Shell(".", "cc -x c -std=c99 -Wall -Wextra -pedantic -fsyntax-only -include '" +
                             std::filesystem::path(TEST_FIXTURES).parent_path().string() +
                             "/../../fuentes/plugins/Include_DLL_PlugInMapas.h' /dev/null 2>&1"),
              "");
}
