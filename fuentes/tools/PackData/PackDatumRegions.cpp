#include <proj.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <map>
#include <memory>

#include "tools/PackData/PackData.h"
#include "tools/PackData/Words.h"

// The shift of large old datums to WGS 84 differs from region to region, and one shift for all leaves maps up
// to 100 m beside their place. Geographic information systems take the one that is published for the place;
// here it goes into one NTv2 grid for each such datum. From region to region it changes gradually, over the
// width of a cell, so that no map is torn.

namespace {

using namespace words;

// By the names that a .prj has for them after "GCS_". Each is a name in datums.txt too. Indian 1975
// isn't here: what counts as its best set leads 190 m away from all others.
constexpr std::pair<const char*, const char*> kDatums[] = {{"European_1950", "EPSG:4230"},
                                                           {"North_American_1927", "EPSG:4267"},
                                                           {"RT_1990", "EPSG:4124"},
                                                           {"S_JTSK", "EPSG:4156"},
                                                           {"Pulkovo_1942", "EPSG:4284"},
                                                           {"Pulkovo_1942_Adj_1958", "EPSG:4179"},
                                                           {"MGI", "EPSG:4312"},
                                                           {"South_American_1969", "EPSG:4618"},
                                                           {"Provisional_S_American_1956", "EPSG:4248"},
                                                           {"Arc_1950", "EPSG:4209"},
                                                           {"Arc_1960", "EPSG:4210"},
                                                           {"Egypt_1907", "EPSG:4229"},
                                                           {"Israel", "EPSG:4141"},
                                                           {"Ain_el_Abd_1970", "EPSG:4204"},
                                                           {"Luzon_1911", "EPSG:4253"},
                                                           {"Australian_1966", "EPSG:4202"}};

using System = std::unique_ptr<PJ, decltype(&proj_destroy)>;

System Own(PJ* p) { return {p, proj_destroy}; }

// Of two sets for mainland Portugal the one that counts as better (EPSG:1989) leads 9 m north of all others
// for that place and for Spain, into which its box reaches. The other takes its place.
constexpr const char *kDatumOfPortugal = "European_1950", *kBetterForPortugal = "1985";

// From longitude and latitude to those of WGS 84, by what is published for the place.
System Published(PJ* datum) {
    const char* options[] = {"ALLOW_BALLPARK=NO", nullptr};
    const System wgs84 = Own(proj_create(nullptr, "EPSG:4326"));
    const System shift = Own(proj_create_crs_to_crs_from_pj(nullptr, datum, wgs84.get(), nullptr, options));
    return Own(shift ? proj_normalize_for_visualization(nullptr, shift.get()) : nullptr);
}

System Operation(const char* code) {
    const System shift = Own(
        proj_create_from_database(nullptr, "EPSG", code, PJ_CATEGORY_COORDINATE_OPERATION, false, nullptr));
    return Own(shift ? proj_normalize_for_visualization(nullptr, shift.get()) : nullptr);
}

// The same by the one shift of the list of datums, which holds where nothing is published.
System Usual(const std::vector<std::string>& datum) {
    const std::vector<std::string> shift = Split(datum[4], ' ');
    const std::string degrees = " +step +proj=unitconvert +xy_in=deg +xy_out=rad",
                      steps = "+proj=pipeline" + degrees + " +step +proj=cart +a=" + datum[3] +
                              " +rf=" + datum[2] + " +step +proj=helmert +x=" + shift[0] + " +y=" + shift[1] +
                              " +z=" + shift[2] + " +step +inv +proj=cart +ellps=WGS84" +
                              " +step +inv +proj=unitconvert +xy_in=deg +xy_out=rad";
    return Own(proj_create(nullptr, steps.c_str()));
}

// A grid's box, in whole cells around an area; it ends at the 180th meridian.
struct Box {
    double cell, west, south;
    int columns, rows;

    Box(const double (&area)[4], double size) : cell(size) {
        constexpr double kMargin = 2;  // cells
        double w = area[0], e = area[2];
        const double s = area[1], n = area[3];
        const bool isAmerican = e + 180 > 180 - w;
        if (e < w) (isAmerican ? w : e) = isAmerican ? -180 : 180;
        const auto from = [&](double v, double least) {
            return std::max(std::floor(v / cell - kMargin) * cell, least);
        };
        west = from(w, -180), south = from(s, -89);
        columns = static_cast<int>(std::lround((-from(-e, -180) - west) / cell)) + 1;
        rows = static_cast<int>(std::lround((-from(-n, -89) - south) / cell)) + 1;
    }
    int Nodes() const { return columns * rows; }
};

struct Shift {
    double lon = 0, lat = 0;
    bool published = false;
};

// `better` is none, or takes the place of what is published in its area.
std::vector<Shift> Shifts(const Box& box, PJ* published, PJ* better, PJ* usual) {
    std::vector<Shift> shifts;
    double west = 0, south = 0, east = 0, north = 0;
    if (better) proj_get_area_of_use(nullptr, better, &west, &south, &east, &north, nullptr);
    for (int row = 0; row < box.rows; row++)
        for (int column = 0; column < box.columns; column++) {
            const PJ_COORD from = proj_coord(box.west + column * box.cell, box.south + row * box.cell, 0, 0);
            const bool there = from.xy.x > west && from.xy.x < east && from.xy.y > south && from.xy.y < north;
            PJ_COORD to = proj_trans(there ? better : published, PJ_FWD, from);
            const bool known = std::isfinite(to.xy.x);
            if (!known) to = proj_trans(usual, PJ_FWD, from);
            shifts.push_back({std::remainder(to.xy.x - from.xy.x, 360), to.xy.y - from.xy.y, known});
        }
    // What is published holds up to the end of its area, so the first nodes beyond it have it too.
    const std::vector<Shift> exact = shifts;
    for (int row = 1; row < box.rows - 1; row++)
        for (int column = 1; column < box.columns - 1; column++)
            for (const int beside : {-1, 1, -box.columns, box.columns, -box.columns - 1, -box.columns + 1,
                                     box.columns - 1, box.columns + 1})
                if (const int node = row * box.columns + column;
                    !shifts[node].published && exact[node + beside].published)
                    shifts[node] = exact[node + beside];
    return shifts;
}

template <class T>
void Record(std::string& out, const char* key, T value) {
    char bytes[8] = {};
    std::memcpy(bytes, &value, sizeof value);
    out.append(key, 8).append(bytes, sizeof bytes);
}

// NTv2: seconds of arc, longitudes positive to the west, nodes from the south-east.
std::string Grid(const Box& box, const std::vector<Shift>& shifts) {
    constexpr double kSeconds = 3600;
    std::string out;
    Record(out, "NUM_OREC", int32_t{6});
    Record(out, "NUM_SREC", int32_t{8});
    Record(out, "NUM_FILE", int32_t{1});
    out += "GS_TYPE SECONDS SYSTEM_FREGIONS SYSTEM_TWGS84   SUB_NAMEALL     ";
    Record(out, "S_LAT   ", box.south * kSeconds);
    Record(out, "N_LAT   ", (box.south + (box.rows - 1) * box.cell) * kSeconds);
    Record(out, "E_LONG  ", -(box.west + (box.columns - 1) * box.cell) * kSeconds);
    Record(out, "W_LONG  ", -box.west * kSeconds);
    Record(out, "LAT_INC ", box.cell * kSeconds);
    Record(out, "LONG_INC", box.cell * kSeconds);
    Record(out, "GS_COUNT", int32_t{box.Nodes()});
    for (int row = 0; row < box.rows; row++)
        for (int column = box.columns; column-- > 0;) {
            const Shift& shift = shifts[row * box.columns + column];
            for (const double v : {shift.lat, -shift.lon, 0.0, 0.0}) {
                const auto seconds = static_cast<float>(v * kSeconds);
                out.append(reinterpret_cast<const char*>(&seconds), sizeof seconds);
            }
        }
    return out;
}

// As fine as fits into a megabyte or so.
std::string Grid(PJ* datum, PJ* published, PJ* better, PJ* usual) {
    constexpr int kMostNodes = 80000;
    double area[4];
    if (!proj_get_area_of_use(nullptr, datum, &area[0], &area[1], &area[2], &area[3], nullptr)) return {};
    double cell = 0.1;
    while (Box(area, cell).Nodes() > kMostNodes) cell += 0.05;
    const Box box(area, cell);
    return Grid(box, Shifts(box, published, better, usual));
}

const Packer packer("DatumRegions", {"datums.txt"}, [](Packing& p) {
    const Path file = "datums.txt";
    std::map<std::string, std::vector<std::string>> datums;  // by all names
    for (const PackLine& l : p.Lines(file))
        if (const std::vector<std::string> f = Split(l.text, '|'); f.size() == 6)
            for (const std::string& name : Split(f[0] + ';' + f[1], ';')) datums[Small(name)] = f;
    proj_log_level(nullptr, PJ_LOG_NONE);
    for (const auto& [name, code] : kDatums) {
        std::string known = Small(name);
        std::ranges::replace(known, '_', ' ');
        const auto listed = datums.find(known);
        const System datum = Own(proj_create(nullptr, code));
        const System published = datum ? Published(datum.get()) : Own(nullptr);
        const System usual = listed != datums.end() ? Usual(listed->second) : Own(nullptr);
        const System better =
            std::string_view(name) == kDatumOfPortugal ? Operation(kBetterForPortugal) : Own(nullptr);
        const std::string grid =
            published && usual ? Grid(datum.get(), published.get(), better.get(), usual.get()) : "";
        if (grid.empty())
            p.Error(file, 1, std::string("no datum ") + name + ", here or in the package proj-data");
        else
            p.Write(Path("datumgrids/regions") / (std::string(name) + ".gsb"), grid);
    }
});

}  // namespace
