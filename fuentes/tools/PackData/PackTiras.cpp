#include <algorithm>
#include <charconv>

#include "tools/PackData/PackData.h"

// Strips of small pictures: the drawings of a folder side by side, each in the place that its name begins
// with
// ("012-pan.svg" is number 12). The folder's name ends with the size of a picture in pixels.

namespace {

const std::vector<Path> folders = {
    "symbols/skins/buttons24",
};

// The drawings nested in one, which needs one conversion only.
std::string Join(Packing& p, const Path& folder, int side) {
    std::string inner;
    int n = 0;
    for (const Path& file : p.Files(folder, ".svg")) {
        const std::string name = file.stem(), drawing = p.Read(file);
        int number = -1;
        std::from_chars(name.data(), name.data() + name.size(), number);
        if (number != n) p.Error(file, 1, "this drawing should be number " + std::to_string(n));
        const size_t tag = drawing.find("<svg ");
        if (tag == drawing.npos || drawing.find("viewBox") == drawing.npos) {
            p.Error(file, 1, "no drawing with a viewBox");
            continue;
        }
        const std::string size = std::to_string(side);
        inner += "<svg x=\"" + std::to_string(side * n++) + "\" width=\"" + size + "\" height=\"" + size +
                 "\" " + drawing.substr(tag + 5) + "\n";
    }
    if (!n) return "";
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" + std::to_string(side * n) + "\" height=\"" +
           std::to_string(side) + "\">\n" + inner + "</svg>\n";
}

const Packer packer("Tiras", folders, [](Packing& p) {
    for (const Path& folder : folders) {
        const std::string name = folder.filename();
        const size_t digits = name.find_last_not_of("0123456789") + 1;
        const int side = std::stoi(name.substr(digits));
        const std::string strip = Join(p, folder, side);
        if (strip.empty()) continue;
        p.Write(Path(folder) += ".png", p.Convert(strip, {"rsvg-convert"}));
        if (name == "buttons24")  // for dense screens
            p.Write("symbols/skins/buttons48.png", p.Convert(strip, {"rsvg-convert", "-z", "2"}));
    }
});

}  // namespace
