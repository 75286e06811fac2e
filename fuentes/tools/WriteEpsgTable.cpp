// WriteEpsgTable FILE: every projected system of the EPSG data set, as a line "EPSG=code" and one of WKT.
#include <proj.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <string>

namespace {

// A system that this version of WKT can't describe gets a name only, and so an unknown projection.
std::string Description(const char* code) {
    const char* options[] = {"MULTILINE=NO", "OUTPUT_AXIS=NO", nullptr};
    PJ* system = proj_create_from_database(nullptr, "EPSG", code, PJ_CATEGORY_CRS, false, nullptr);
    const char* wkt = system ? proj_as_wkt(nullptr, system, PJ_WKT1_GDAL, options) : nullptr;
    std::string line = wkt ? wkt : R"(PROJCS["unknown",PROJECTION["unknown"]])";
    proj_destroy(system);
    std::ranges::replace(line, ';', ',');  // would start a comment
    return line;
}

}  // namespace

int main(int count, char** arguments) {
    proj_log_level(nullptr, PJ_LOG_NONE);
    const PROJ_STRING_LIST codes = proj_get_codes_from_database(nullptr, "EPSG", PJ_TYPE_PROJECTED_CRS, true);
    if (count != 2 || !codes) {
        std::cerr << "error: WriteEpsgTable needs a file name, and the package proj-data\n";
        return 1;
    }
    const std::filesystem::path table = arguments[1];
    std::filesystem::create_directories(table.parent_path());
    std::ofstream file(table, std::ios::binary);
    for (char** code = codes; *code; code++) file << "EPSG=" << *code << '\n' << Description(*code) << '\n';
    proj_string_list_destroy(codes);
    return file.flush() ? 0 : 1;
}
