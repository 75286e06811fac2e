#include <cstdlib>
#include <map>

#include "tools/PackData/PackData.h"
#include "tools/PackData/XmlSource.h"

// The pictures of windows. A drawing becomes a picture of its own size, and those of a folder one strip of
// icons: side by side, each in a square cell. Their names begin with the number of the cell, the folder's
// ends with the size in pixels: buttons24/007-paste.svg.

// The same drawings in another size.
static constexpr std::pair<std::string_view, std::string_view> kCopies[] = {
    {"buttons24", "buttons48"}, {"buttonsCampos16", "buttonsCampos24"}};

static int Number_At_End(std::string_view name) {
    const size_t digits = name.find_last_not_of("0123456789") + 1;
    return digits < name.size() ? std::stoi(std::string(name.substr(digits))) : 0;
}

// Each picture also in twice its size, "name@2x.png", for dense screens.
static void WritePictures(Packing& p, const Path& name, const std::string& svg) {
    p.Write(Path(name).concat(".png"), p.Convert(svg, {"rsvg-convert"}));
    p.Write(Path(name).concat("@2x.png"), p.Convert(svg, {"rsvg-convert", "--zoom=2"}));
}

static void Pack(Packing& p, std::string_view name, const std::vector<Path>& drawings) {
    const int size = Number_At_End(name), cells = static_cast<int>(drawings.size());
    const auto attribute = [](const char* key, int value) {
        return std::string(" ") + key + "=\"" + std::to_string(value) + "\"";
    };
    std::string strip = "<svg xmlns=\"http://www.w3.org/2000/svg\"" + attribute("width", size * cells) +
                        attribute("height", size) + ">\n";
    for (int i = 0; i < cells; ++i) {
        const Path& file = drawings[static_cast<size_t>(i)];
        const XmlSource source(p, file);
        if (!source.good) return;
        if (*source.root["x"] || *source.root["width"] || *source.root["height"])
            return source.Error(source.root, "the strip gives a drawing its x, width and height");
        std::string svg = source.bytes;
        const size_t start = svg.find("<svg");
        if (std::atoi(file.filename().c_str()) != i || start == svg.npos)
            return p.Error(file, 1, "cell " + std::to_string(i) + " of the strip is missing or no drawing");
        svg.insert(start + 4,
                   attribute("x", i * size) + attribute("width", size) + attribute("height", size));
        strip += svg.substr(start);
    }
    strip += "</svg>\n";
    const Path file = Path("symbols/skins") / name;
    if (name.starts_with("buttons"))  // these have their copies
        p.Write(Path(file).concat(".png"), p.Convert(strip, {"rsvg-convert"}));
    else
        WritePictures(p, file, strip);
}

static const Packer kPacker("Strips", {"symbols/skins", "title.svg", "icon.svg"}, [](Packing& p) {
    for (const Path name : {"title", "icon"})
        if (const XmlSource picture(p, Path(name).concat(".svg")); picture.good)
            p.Write(Path(name).concat(".png"), p.Convert(picture.bytes, {"rsvg-convert"}));
    std::map<std::string, std::vector<Path>> strips;
    for (const Path& file : p.Files("symbols/skins", ".svg")) {
        const std::string folder = file.parent_path().filename();
        if (Number_At_End(folder))
            strips[folder].push_back(file);
        else if (const XmlSource svg(p, file); svg.good)
            WritePictures(p, Path(file).replace_extension(), svg.bytes);
    }
    for (const auto& [name, drawings] : strips) {
        Pack(p, name, drawings);
        for (const auto& [from, to] : kCopies)
            if (from == name) Pack(p, to, drawings);
    }
});
