/*
 * Turns a list of icon names and drawings into finished picture files, and rows of X and . into
 * small grey PNG pictures. The packer at the end reads the drawings' svg and hands it to Icons,
 * whose constructor sorts the whole list into groups of icons of one size. Each Write then draws a
 * group as one svg sheet, has it converted once, cuts it into icons and stores these as files or
 * zip entries, with an index of their friendly names. Colours must be defined before the first
 * group of the list. WriteStyles works apart from the icons and shares only the packing with them.
 */
#include <png.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <regex>
#include <sstream>
#include <stdexcept>

#include "base/DString.h"
#include "charts/web/GifWriter.h"
#include "tools/PackData/PackData.h"
#include "tools/PackData/Words.h"
#include "tools/PackData/XmlSource.h"

// The program's icons, put together as icons.txt says from the drawings of drawings.svg, and the line styles
// of LineStyles.txt.

namespace {

using namespace words;

// The packer at the end takes these paths while it is constructed. Objects of one source file are
// constructed in the order they stand in, so these must stay above it.
const Path kIcons = "symbols/icons.txt", kDrawings = "symbols/drawings.svg",
           kStyles = "symbols/LineStyles.txt";
constexpr const char* kIndex = "index.csv";

// The search goes on behind the inserted text, so a replacement that contains the searched text
// isn't replaced again. The searched text must not be empty, or the loop would never end.
std::string Replace(std::string t, const std::string& what, const std::string& by) {
    for (size_t i = 0; (i = t.find(what, i)) != t.npos; i += by.size()) t.replace(i, what.size(), by);
    return t;
}

// ---- Pictures ----

struct Picture {
    int width = 0, height = 0;
    std::string pixels;  // red, green, blue, alpha

    // Copies a rectangle row by row, with four bytes to a pixel. The rectangle must lie within the
    // picture: substr would shorten a row at the end of the pixels, and throws beyond it.
    Picture Part(int x, int y, int w, int h) const {
        Picture part{w, h, ""};
        for (int row = y; row < y + h; row++)
            part.pixels += pixels.substr(size_t(row * width + x) * 4, size_t(w) * 4);
        return part;
    }
};

Picture ReadPng(const std::string& file) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_memory(&png, file.data(), file.size()))
        throw std::runtime_error(png.message);
    // Must stand between the two calls: the first only reads the header, and the second converts
    // to the format set here. PNG_IMAGE_SIZE below depends on it too.
    png.format = PNG_FORMAT_RGBA;
    Picture p{int(png.width), int(png.height), std::string(PNG_IMAGE_SIZE(png), '\0')};
    if (!png_image_finish_read(&png, nullptr, p.pixels.data(), 0, nullptr))
        throw std::runtime_error(png.message);
    return p;
}

// The pixels must fill width times height in the given format without gaps between rows, since the
// row stride is passed as 0. The buffer starts with the largest size the PNG could need; libpng
// puts the real size in n, and the rest is cut off.
std::string WritePng(int width, int height, png_uint_32 format, const std::string& pixels) {
    png_image png{};
    png.version = PNG_IMAGE_VERSION;
    png.width = png_uint_32(width);
    png.height = png_uint_32(height);
    png.format = format;
    std::string file(PNG_IMAGE_PNG_SIZE_MAX(png), '\0');
    png_alloc_size_t n = file.size();
    if (!png_image_write_to_memory(&png, file.data(), &n, 0, pixels.data(), 0, nullptr))
        throw std::runtime_error(png.message);
    file.resize(n);
    return file;
}

// With 32 bits, so that it keeps its soft edges.
std::string WriteBmp(const Picture& p) {
    // The header has 14 + 40 = 54 bytes, numbers with their lowest byte first. A picture of 16 by
    // 16 has 1024 bytes of pixels and a file size of 1078, written as 36 04 00 00 in hexadecimal.
    // Rows need no padding, because four bytes to a pixel always end on the multiple of four that
    // BMP asks for.
    std::string file = "BM";
    const auto put = [&](int value, int bytes) {
        for (int i = 0; i < bytes; i++) file += char(value >> 8 * i);
    };
    const int size = p.width * p.height * 4;
    for (const int value : {54 + size, 0, 54, 40, p.width, p.height}) put(value, 4);
    put(1, 2);
    put(32, 2);
    for (const int value : {0, size, 2835, 2835, 0, 0}) put(value, 4);
    // A positive height in the header means that the bottom row comes first, and BMP wants blue,
    // green, red, alpha.
    for (int y = p.height - 1; y >= 0; y--)
        for (int x = 0; x < p.width; x++) {
            const char* c = &p.pixels[size_t(y * p.width + x) * 4];
            file += {c[2], c[1], c[0], c[3]};
        }
    return file;
}

// Expects the extension in small letters. Whatever is neither gif nor bmp becomes a PNG.
std::string Encoded(const Picture& p, const std::string& extension) {
    if (extension == "gif") return EncodeGif(p.width, p.height, p.pixels);
    return extension == "bmp" ? WriteBmp(p) : WritePng(p.width, p.height, PNG_FORMAT_RGBA, p.pixels);
}

// ---- Icons ----

struct Icon {
    std::string name, drawing, friendly;
    int line;
};

// The target is a folder, or one or more zips with ";" between them. Width and height are those
// before zooming.
struct Group {
    Path target;
    int width, height;
    std::string extension;
    std::vector<Icon> icons;
};

class Icons {
public:
    Icons(Packing& p, const std::string& svg) : p_(p), drawings_(svg) {
        for (const PackLine& l : p.Lines(kIcons)) Line(l);
    }

    // Small PNG icons also get twice their size, under the same name below the folder "twice".
    void Write(int zoom) {
        constexpr int kLargestDoubled = 48;
        const Path folder = zoom > 1 ? "symbols/twice" : "symbols";
        std::map<Path, std::vector<std::pair<std::string, std::string>>> zips;
        std::map<Path, std::string> indexes;  // what the user reads
        for (const Group& g : groups_) {
            if (g.icons.empty() || (zoom > 1 && (g.width > kLargestDoubled || g.extension != "png")))
                continue;
            const int columns = 16, n = int(g.icons.size()), width = g.width * zoom, height = g.height * zoom;
            const Picture sheet =
                ReadPng(p_.Convert(Sheet(g, columns), {"rsvg-convert", "--zoom=" + std::to_string(zoom)}));
            // Groups with the same target share one list of entries and one index. For a folder
            // the list stays empty, and the last loop passes over it.
            auto& zip = zips[g.target];
            std::string& index = indexes[g.target];
            for (int i = 0; i < n; i++) {
                // Icons run through the sheet in rows of 16. At 24x24 and zoom 2, icon 18 is in
                // column 2 of row 1, so its part begins at x = 96, y = 48.
                const Picture part = sheet.Part(i % columns * width, i / columns * height, width, height);
                const std::string& name = g.icons[size_t(i)].name;
                const std::string bytes = Encoded(part, Small(g.extension));
                if (g.target.extension() == ".zip")
                    zip.emplace_back(name + "." + g.extension, bytes);
                else
                    p_.Write(folder / g.target / (name + "." + g.extension), bytes);
                if (!g.icons[size_t(i)].friendly.empty())
                    index += name + ",," + g.icons[size_t(i)].friendly + ",\n";
            }
        }
        const std::string head = "File,,Name,\nicon,,what the user reads,\n";
        // An index is written only if an icon has a friendly name. Folders get theirs here, zips
        // as an entry below.
        for (const auto& [target, index] : indexes)
            if (!index.empty() && target.extension() != ".zip")
                p_.Write(folder / target / kIndex, head + index);
        // With "a.zip;b.zip" as target both zips get the same entries. The extension of such a
        // target is that of its last name, so it counts as a zip above.
        for (const auto& [target, entries] : zips)
            for (const std::string& pack : Split(target.string(), ';')) {
                if (entries.empty()) continue;
                auto all = entries;
                const bool isListed = !pack.starts_with("..");  // others only draw with it
                if (isListed && !indexes[target].empty()) all.emplace_back(kIndex, head + indexes[target]);
                p_.WriteZip(folder / pack, all);
            }
    }

private:
    // Sorts a line by its form: "[" begins a group, a line without "|" before the first group
    // defines a colour, and all others name icons of the latest group.
    void Line(const PackLine& l) {
        if (l.text[0] == '[') {
            std::istringstream in(l.text.substr(1, l.text.find(']') - 1));
            Group g;
            char x = 0;
            std::string target;
            // Reading "24x24" stops the first number at the "x", which is then read as a character
            // of its own. A bad line adds no group.
            if (!(in >> target >> g.width >> x >> g.height >> g.extension) || x != 'x' || g.width < 1 ||
                g.height < 1)
                return p_.Error(kIcons, l.number, "this line isn't: [PACK WIDTHxHEIGHT EXTENSION]");
            // Only reported: the group is still added, so that the icons below it don't fall into
            // the group before.
            if (Small(g.extension) != "png" && Small(g.extension) != "bmp" && Small(g.extension) != "gif")
                p_.Error(kIcons, l.number, "icons are png, bmp or gif");
            g.target = target;
            groups_.push_back(g);
            return;
        }
        const std::vector<std::string> parts = Split(l.text, '|');
        if (parts.size() == 1 && groups_.empty()) {
            const std::vector<std::string> colour = Split(l.text, '=');
            if (colour.size() != 2 || !std::regex_match(colour[1], std::regex("#[0-9a-fA-F]{6}")))
                return p_.Error(kIcons, l.number, "this line isn't: colour = #rrggbb");
            colours_[colour[0]] = colour[1];
            return;
        }
        if (parts.size() < 2 || parts.size() > 3 || parts[0].empty() || parts[1].empty() || groups_.empty())
            return p_.Error(kIcons, l.number, "this line isn't: names | drawing | what the user reads");
        const std::string friendly = parts.size() > 2 ? parts[2] : "";
        // Rows of the index are separated by commas, so a friendly name must hold none. The icon
        // is added all the same.
        if (friendly.find_first_of(",;") != friendly.npos)
            p_.Error(kIcons, l.number, "index.csv would end the name at its \",\" or \";\"");
        for (const std::string& name : Split(parts[0], ';')) {
            if (name.find('*') == name.npos)
                Add({name, parts[1], friendly, l.number});
            else
                AddColours(name, parts[1], friendly, l.number);
        }
    }

    // Makes three icons of one line. The name "Car*" with the drawing "* car" gives CarRed from
    // "red car", CarGreen from "green car" and CarBlue from "blue car", each with its own part of
    // the friendly text.
    void AddColours(const std::string& name, const std::string& drawing, const std::string& friendly,
                    int line) {
        const std::vector<std::string> texts = Split(friendly, '/');
        const char* const colours[] = {"Red", "Green", "Blue"};
        if (texts.size() != std::size(colours))
            return p_.Error(kIcons, line, "a \"*\" needs a text for red, green and blue, with \"/\" between");
        for (size_t i = 0; i < std::size(colours); i++) {
            std::string small = colours[i];
            // Adding 32 turns an ASCII capital into its small letter, as "Red" into "red".
            small[0] = char(small[0] + 32);
            Add({Replace(name, "*", colours[i]), Replace(drawing, "*", small), texts[i], line});
        }
    }

    // Needs a group, which Line has checked. The set covers all groups and holds target, name and
    // extension in small letters, so "Shop" and "shop" clash in one target even from different
    // groups. The first one stays.
    void Add(const Icon& icon) {
        Group& g = groups_.back();
        if (files_.insert(Small(g.target / (icon.name + "." + g.extension))).second)
            g.icons.push_back(icon);
        else
            p_.Error(kIcons, icon.line, icon.name + " stands twice");
    }

    // Builds the svg of an icon from words, from the bottom layer to the top. A colour holds for
    // the drawings after it until the next colour; before that they are black.
    std::string Drawing(const Icon& icon) {
        std::string svg, colour = "#000";
        for (const std::string& word : Split(icon.drawing, ' ')) {
            if (word.empty()) continue;
            if (colours_.contains(word)) {
                colour = colours_[word];
            } else if (word[0] == '\'') {
                // The size counts both quotes: 'P' has 3 and stands lower at 17.4, while 'AB' has
                // 4 and gets the class for two letters. The text goes into the svg as it is, so it
                // must be valid there.
                const bool two = word.size() > 3;
                svg += std::string("<text x=\"12\" y=\"") + (two ? "16" : "17.4") + "\" fill=\"#fff\"" +
                       (two ? " class=\"two\">" : ">") + word.substr(1, word.size() - 2) + "</text>";
            } else if (word[0] == '"') {
                // Here "12" has 4 with its quotes and keeps the size of its class; "123" has 5 and
                // is set smaller to fit.
                svg += std::string("<text x=\"12\" y=\"15.3\" class=\"figure\"") +
                       (word.size() > 4 ? " style=\"font-size:7.2px\" dy=\"-0.7\">" : ">") +
                       word.substr(1, word.size() - 2) + "</text>";
            } else if (drawings_.find("<g id=\"" + word + "\">") != drawings_.npos) {
                // Parts of the drawing that use currentColor take the chosen colour; those without
                // a fill of their own are white.
                svg += "<g color=\"" + colour + "\" fill=\"#fff\"><use xlink:href=\"#" + word + "\"/></g>";
            } else {
                p_.Error(kIcons, icon.line, "neither a colour nor a drawing: " + word);
            }
        }
        return svg;
    }

    // All icons of a group, side by side.
    std::string Sheet(const Group& g, int columns) {
        // Rounds up: 18 icons need (18 + 15) / 16 = 2 rows.
        const int rows = (int(g.icons.size()) + columns - 1) / columns;
        std::ostringstream svg;
        // The styles and drawings are copied in, from "<style>" to the last closing tag, so that
        // the references of the icons find them. The packer has made sure that "<style>" exists;
        // without it substr would throw.
        svg << "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" "
               "width=\""
            << columns * g.width << "\" height=\"" << rows * g.height << "\">\n"
            << drawings_.substr(drawings_.find("<style>"),
                                drawings_.rfind("</svg>") - drawings_.find("<style>"));
        // Each icon has its own coordinates, always 24 wide, so one drawing serves every size. An
        // icon of 16x24 pixels gets a height of 24 * 24 / 16 = 36 units.
        for (int i = 0; i < int(g.icons.size()); i++)
            svg << "<svg x=\"" << i % columns * g.width << "\" y=\"" << i / columns * g.height
                << "\" width=\"" << g.width << "\" height=\"" << g.height << "\" viewBox=\"0 0 24 "
                << 24.0 * g.height / g.width << "\">" << Drawing(g.icons[size_t(i)]) << "</svg>\n";
        svg << "</svg>\n";
        return svg.str();
    }

    Packing& p_;
    std::string drawings_;
    std::map<std::string, std::string> colours_;
    std::vector<Group> groups_;
    std::set<std::string> files_;
};

// ---- Line styles ----

void WriteStyles(Packing& p) {
    // A style begins with a line that starts with a digit, and the rows below belong to it. Rows
    // of different length or a repeated name end the work without a zip, while other errors skip
    // only the line or style.
    struct Style {
        int line;
        std::string name;  // "9 RAIL"
        std::vector<std::string> rows;
    };
    std::vector<Style> all;
    for (const PackLine& l : p.Lines(kStyles)) {
        if (l.text[0] >= '0' && l.text[0] <= '9')
            all.push_back({l.number, l.text, {}});
        else if (all.empty() || l.text.find_first_not_of("X.") != l.text.npos)
            p.Error(kStyles, l.number, "neither a number and a name nor a row of X and .");
        else if (!all.back().rows.empty() && l.text.size() != all.back().rows[0].size())
            return p.Error(kStyles, l.number, "rows of different length");
        else
            all.back().rows.push_back(l.text);
    }
    std::vector<std::pair<std::string, std::string>> entries;
    for (const Style& s : all) {
        // A power of two has a single bit set, so height & (height - 1) is 0 for 8 but 4 for 6.
        const size_t height = s.rows.size(), blank = s.name.find(' ');
        if (!height || height > 32 || (height & (height - 1)) || blank == s.name.npos) {
            p.Error(kStyles, s.line, "a style needs a name and 1, 2, 4, 8, 16 or 32 rows");
            continue;
        }
        // One byte to a pixel, as PNG_FORMAT_GRAY needs it: X is black, . is white.
        std::string pixels;
        for (const std::string& row : s.rows)
            for (const char c : row) pixels += c == 'X' ? '\0' : '\xff';
        // "9 RAIL" becomes "9-RAIL.png". With several rows and a number below 14 it also gets
        // "09-RAIL.png", a black line of 8 by 1 pixels.
        const std::string name = s.name.substr(0, blank) + "-" + s.name.substr(blank + 1) + ".png";
        if (std::ranges::any_of(entries, [&](const auto& entry) { return entry.first == name; }))
            return p.Error(kStyles, s.line, s.name + " stands twice");
        entries.emplace_back(name, WritePng(int(s.rows[0].size()), int(height), PNG_FORMAT_GRAY, pixels));
        // Built-in styles may be thinner than their picture; they are solid then.
        if (height > 1 && std::stoi(s.name) < 14)
            entries.emplace_back("0" + name, WritePng(8, 1, PNG_FORMAT_GRAY, std::string(8, '\0')));
    }
    p.WriteZip("symbols/LineStyles.zip", entries);
}

const Packer packer("Symbols", {kIcons, kDrawings, kStyles}, [](Packing& p) {
    const XmlSource svg(p, kDrawings);
    if (!svg.good) return;
    // Sheet cuts the svg at this tag and would lose what stands before it.
    if (svg.bytes.find("<style>") == svg.bytes.npos)
        return svg.Error(svg.root, "<style> must stand before the drawings");
    Icons all(p, svg.bytes);
    for (const int zoom : {1, 2}) all.Write(zoom);
    WriteStyles(p);
});

}  // namespace
