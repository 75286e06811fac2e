#include <cstdint>
#include <set>

#include "tools/PackData/PackData.h"
#include "tools/PackData/Words.h"

// The list of datums, and the grids that shift points between datums more exactly than its numbers do.

namespace {

using namespace words;

// Each leads from one datum of the list to WGS 84. They come with the package proj-data.
constexpr const char* kGrids[] = {"ntf_r93.gsb", "BETA2007.gsb", "nzgd2kgrid0005.gsb", "CHENYX06_etrs.gsb"};

template <class T>
void Put(std::string& out, T v) {
    out.append(reinterpret_cast<const char*>(&v), sizeof v);
}

void PutText(std::string& out, const std::string& t) {
    Put(out, static_cast<uint16_t>(t.size()));
    out.append(t).append(1, '\0');
}

const Packer packer("Datums", {"datums.txt"}, [](Packing& p) {
    const Path file = "datums.txt";
    std::string records;
    std::set<std::string> names;
    int32_t n = 0;
    for (const PackLine& l : p.Lines(file)) {
        const std::vector<std::string> f = Split(l.text, '|');
        const std::vector<std::string> shift = f.size() == 6 ? Split(f[4], ' ') : f;
        double numbers[5];
        if (f.size() != 6 || f[0].empty() || shift.size() != 3 || !Number(f[2], numbers[0]) ||
            !Number(f[3], numbers[1]) || !Number(shift[0], numbers[2]) || !Number(shift[1], numbers[3]) ||
            !Number(shift[2], numbers[4])) {
            p.Error(file, l.number, "this line isn't: name | other names | 1/f | a | dx dy dz | source");
            continue;
        }
        if ((f[0] == "WGS 84") != (n == 0))
            p.Error(file, l.number, "\"WGS 84\" is the first datum, and no other");
        if (numbers[0] < 150 || numbers[1] < 6e6 || numbers[1] > 7e6)
            p.Error(file, l.number, "no such ellipsoid");
        std::vector<std::string> all = Split(f[1], ';');
        all.push_back(f[0]);
        for (const std::string& name : all)
            if (!name.empty() && !names.insert(Small(name)).second)
                p.Error(file, l.number, name + " names another datum too");

        PutText(records, f[0]);
        Put(records, int32_t{n == 0 ? 0 : -1});  // the number that devices use
        for (const double v : numbers) Put(records, v);
        PutText(records, f[1]);
        PutText(records, "");  // its name in ECW headers, where that isn't the beginning of the first
        ++n;
    }
    if (n == 0) p.Error(file, 1, "there is no datum");
    std::string out;
    Put(out, int32_t{3});
    Put(out, n);
    p.Write("datumsb.dat", out + records);

    for (const char* grid : kGrids)
        p.Write(Path("datumgrids") / grid, p.Read(Path("/usr/share/proj") / grid));
});

}  // namespace
