/*
 * Reads the rows of styles.txt into one table and writes it out in three formats. The
 * OpenStreetMap files get an element for each tag, with added variants for roads; the
 * Polish-format file gets one for each type code; the map factory's files take their ids and
 * nesting from lists of their own and borrow looks from the table by name. A look is a map of
 * checked words, and the defaults for what it lacks are filled in where each format is written.
 * Colours are kept as pairs for day and night and are turned blue first for most outputs.
 */
#include <algorithm>
#include <cstdio>
#include <regex>

#include "tools/PackData/PackData.h"
#include "tools/PackData/Words.h"

// The layer tables of the OpenStreetMap and Polish-format plug-ins, in one look, from the rows of styles.txt;
// and in the same look the layer files of the map factory.
namespace {

using namespace words;
const Path kSource = "plugins/styles.txt";
// The numbers are written as the "type" of a layer, so they can't be reordered. No group of
// styles.txt yields TaggedArea; it replaces the row's kind in OpenStreetMap layers whose look has
// "tagged".
enum Kind { Line = 0, Area = 1, TaggedArea = 2, Point = 3 };
constexpr int kTunnelIdOffset = 1000, kHiddenId = 9999, kFirstPlaceId = 0x1000;
const std::map<std::string, Kind> kGroups = {{"[areas]", Area}, {"[lines]", Line}, {"[points]", Point}};

std::vector<std::string> Words(const std::string& text) {
    std::vector<std::string> all = Split(text, ' ');
    // Without this, several blanks in a row would give empty words.
    std::erase(all, "");
    return all;
}

// "key=value" and bare flags.
struct Look : std::map<std::string, std::string> {
    std::string Get(const char* key, const char* absent) const { return contains(key) ? at(key) : absent; }
    std::string Flag(const char* key) const { return contains(key) ? "true" : "false"; }

    // 0xRRGGBB. An area without a line colour has its fill's, and the other way round.
    unsigned Colour(const char* key, bool night) const {
        // Tries the key itself, then line, then fill, then black by day and white by night. The
        // index is false or true, so 0 takes the part before the slash and 1 the one after: with
        // only fill=aabbcc/112233, the line colour at night is 0x112233.
        const std::string both = Get(key, Get("line", Get("fill", "000000/ffffff").c_str()).c_str());
        return unsigned(std::stoul(Split(both, '/')[night], nullptr, 16));
    }
};

struct Row {
    int id;
    Kind kind;
    std::string name, spanish;
    Look look, hiking;
    std::vector<std::string> tags;
    std::vector<unsigned> codes;

    // Gives "|Road, tunnel|Carretera, túnel" for a row Road / Carretera with both suffixes.
    std::string Names(const char* suffix = "", const char* spanishSuffix = "") const {
        return "|" + name + suffix + "|" + spanish + spanishSuffix;
    }
};

Look ReadLook(Packing& p, const Path& file, const PackLine& l, const std::string& text) {
    static const std::regex kKnown(
        "(line|fill)=[0-9a-f]{6}/[0-9a-f]{6}|(id|px|m|near|style|hatch|far|speed|opacity|visible)=[0-9.]+|"
        "class=(street|highway|roundabout|ferry|walking|back)|icon=[a-z_]+|tagged|label|road|ramp|"
        "unpaved|in3d");
    Look look;
    // A bare flag has no "=", so it becomes its own value, and only its presence counts. The
    // pattern also guarantees that a colour has both halves in hexadecimal digits, on which
    // Look::Colour relies. An unknown word is reported and left out.
    for (const std::string& word : Words(text)) {
        if (std::regex_match(word, kKnown))
            look[Split(word, '=').front()] = Split(word, '=').back();
        else
            p.Error(file, l.number, "this says nothing of a look: " + word);
    }
    return look;
}

class Table {
public:
    explicit Table(Packing& p) : p_(p) {
        for (const PackLine& l : p.Lines(kSource)) Read(l);
    }

    std::vector<Row> rows;

private:
    int IdOf(const Look& look) const {
        // Without an id of its own a row is numbered by its place among the rows of all groups, so
        // a row inserted above shifts the ids below. The eighth row gets 8, or 0x1000 + 8 = 4104
        // if it is a point. The count must be taken before the row is added.
        return look.contains("id") ? std::stoi(look.at("id"))
                                   : int(rows.size()) + 1 + (kind_ == Point ? kFirstPlaceId : 0);
    }

    // A heading sets the kind for the rows that follow. An indented line adds to the last row: osm
    // and mp lines accumulate, while a second hiking line replaces the first. Names with <, & or a
    // double quote are refused because they are later put into XML attributes as they stand.
    void Read(const PackLine& l) {
        if (kGroups.contains(l.text)) {
            kind_ = kGroups.at(l.text);
            return;
        }
        const std::vector<std::string> parts = Split(l.text, '|');
        const bool goesOn = l.text[0] == ' ' && !rows.empty() && parts.size() == 2;
        if (goesOn && parts[0] == "osm")
            std::ranges::copy(Words(parts[1]), std::back_inserter(rows.back().tags));
        else if (goesOn && parts[0] == "mp")
            ReadCodes(l, parts[1], rows.back().codes);
        else if (goesOn && parts[0] == "hiking")
            rows.back().hiking = ReadLook(p_, kSource, l, parts[1]);
        else if (const std::vector<std::string> names = Split(parts[0], '/');
                 !goesOn && parts.size() == 2 && names.size() == 2 &&
                 parts[0].find_first_of("<&\"") == parts[0].npos)
            rows.push_back({IdOf(ReadLook(p_, kSource, l, parts[1])),
                            kind_,
                            names[0],
                            names[1],
                            ReadLook(p_, kSource, l, parts[1]),
                            {},
                            {},
                            {}});
        else
            p_.Error(kSource, l.number,
                     "neither NAME / SPANISH NAME | LOOK nor an indented osm, mp or hiking line");
    }

    void ReadCodes(const PackLine& l, const std::string& text, std::vector<unsigned>& codes) {
        for (const std::string& word : Words(text)) {
            unsigned first = 0, last = 0, step = 1;
            // "10-1c/4" gives 10, 14, 18 and 1c, all hexadecimal. For a single code last stays 0,
            // and the max below makes the loop run once.
            const int numbers = std::sscanf(word.c_str(), "%x-%x/%x", &first, &last, &step);
            if (numbers < 1 || step < 1) return p_.Error(kSource, l.number, "this is no type code: " + word);
            for (unsigned code = first; code <= std::max(first, last); code += step) {
                // The kind is part of the entry, so a line and an area may share a code, but two
                // rows of one kind may not.
                if (!taken_.emplace(kind_, code).second)
                    p_.Error(kSource, l.number, "a code stands twice: " + word);
                codes.push_back(code);
            }
        }
    }

    Packing& p_;
    Kind kind_ = Area;
    std::set<std::pair<Kind, unsigned>> taken_;
};

std::string Hex(unsigned value, int digits) {
    char text[16];
    // The digits are a minimum, filled up with zeros; a longer number isn't cut.
    std::snprintf(text, sizeof text, "%0*x", digits, value);
    return text;
}

using Attributes = std::vector<std::pair<std::string, std::string>>;

// Writes the attributes in the order given and escapes nothing, so values must already be fit for
// XML.
std::string LayerElement(const Attributes& attributes) {
    std::string element = "  <layer";
    for (const auto& [name, value] : attributes) element += " " + name + "=\"" + value + "\"";
    return element + "/>\n";
}

std::string Document(const std::string& body) {
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<layers>\n" + body + "</layers>\n";
}

std::string IconOf(const Look& look) { return look.contains("icon") ? look.at("icon") + ".png" : ""; }

// As a layer's properties number them.
std::string RoutingClass(const std::string& name) {
    // The place in this list is the number: "none" gives 0, "highway" 2. A class added to the
    // pattern in ReadLook needs its place here too, or it would get the number after the last.
    const std::string names[] = {"none",  "street",  "highway", "roundabout",
                                 "ferry", "walking", "toll",    "back"};
    return std::to_string(std::ranges::find(names, name) - names);
}

// ---- OpenStreetMap ----

enum class Variant { Plain, Roundabout, Tunnel };

// Blue first. A tunnel fades halfway into the ground.
std::string OsmColour(const Look& look, const char* key, bool night, Variant variant) {
    const unsigned ground = night ? 0x1c2026 : 0xf4f2ec;
    unsigned c = look.Colour(key, night);
    // Halves each channel of both colours and adds them. The mask removes the bit that the shift
    // carries over from the neighbouring channel, and the sum of two halves can't exceed 0xfe. By
    // day ff0000 becomes 7f0000 + 7a7976 = f97976, written as "7679f9".
    if (variant == Variant::Tunnel) c = (c >> 1 & 0x7f7f7f) + (ground >> 1 & 0x7f7f7f);
    return Hex(c & 0xff, 2) + Hex(c >> 8 & 0xff, 2) + Hex(c >> 16, 2);
}

// Builds the attributes once and repeats them for each tag, so a row without tags yields nothing.
std::string OsmLayers(const Row& row, Variant variant) {
    const Look& look = row.look;
    const bool tunnel = variant == Variant::Tunnel, roundabout = variant == Variant::Roundabout;
    // The id has to stay first: the loop over the tags fills it in through all[0].
    Attributes all = {{"id", ""},
                      {"name", tunnel ? row.Names(", tunnel", ", túnel") : row.Names()},
                      {"layerid", std::to_string(row.id + (tunnel ? kTunnelIdOffset : 0))},
                      {"type", std::to_string(look.contains("tagged") ? TaggedArea : row.kind)},
                      {"visible", look.Get("visible", "1")},
                      {"color", OsmColour(look, "line", false, variant)},
                      {"fill_color", OsmColour(look, "fill", false, variant)},
                      {"night_color", OsmColour(look, "line", true, variant)},
                      {"night_fill_color", OsmColour(look, "fill", true, variant)},
                      {"fill_type", look.Get("hatch", "0")},
                      {"line_type", look.Get("style", "0")},
                      {"pixel_thickness", look.Get("px", "1")},
                      {"real_thickness", look.Get("m", "0")},
                      {"far_zoom", look.Get("far", "0")},
                      {"draw_texts", look.Flag("label")}};
    if (look.contains("icon")) all.emplace_back("icon", IconOf(look));
    if (look.contains("opacity")) all.emplace_back("transparency", look.at("opacity"));
    // Only a row with a speed gets the attributes for routing. In the roundabout variant the class
    // of the look is overruled.
    if (look.contains("speed"))
        all.insert(all.end(),
                   {{"route_param", "true"},
                    {"max_speed", look.at("speed")},
                    {"usable_routing", RoutingClass(roundabout ? "roundabout" : look.Get("class", "none"))},
                    {"ramp", look.Flag("ramp")},
                    {"unpaved", look.Flag("unpaved")}});
    if (variant != Variant::Plain) all.emplace_back(tunnel ? "tunnel" : "roundabout", "true");

    std::string elements;
    for (const std::string& tag : row.tags) {
        // The prefix keeps the variants of a tag apart: "tunnel_" or "round_" before it, nothing
        // for the plain layer.
        all[0].second = (tunnel ? "tunnel_" : roundabout ? "round_" : "") + tag;
        elements += LayerElement(all);
    }
    return elements;
}

// Layers are painted in their order: all tunnels come before the first road.
std::string OsmStyle(std::vector<Row> rows, bool hiking) {
    // The rows are a copy, so these changes don't reach the other files. A hiking look replaces or
    // adds single words; it can't take a flag away.
    if (hiking)
        for (Row& row : rows)
            for (const auto& [key, value] : row.hiking) row.look[key] = value;
    const auto isRoad = [](const Row& row) { return row.look.contains("road"); };
    const auto firstRoad = std::ranges::find_if(rows, isRoad);
    std::string body;
    for (auto row = rows.begin(); row != rows.end(); ++row) {
        // Puts the tunnels of all roads here, in the order of the rows. Without any road firstRoad
        // is the end and this never happens.
        if (row == firstRoad)
            for (const Row& road : rows)
                if (isRoad(road)) body += OsmLayers(road, Variant::Tunnel);
        body += OsmLayers(*row, Variant::Plain);
        // Follows its own road directly, and so is painted over it.
        if (isRoad(*row)) body += OsmLayers(*row, Variant::Roundabout);
    }
    return Document(
        body + "  <!-- The last layer serves all tags that have none. -->\n" +
        LayerElement({{"id", "other"}, {"layerid", std::to_string(kHiddenId)}, {"visible", "-1"}}));
}

// ---- Polish format: the attributes count by their place ----

std::string PolishLayer(const Row& row, unsigned code) {
    // the map factory knows a type by its id
    constexpr unsigned kFirstAreaId = 0x100000, kFirstPointId = 0x300000;
    const Look& look = row.look;
    // The code is written in hexadecimal and the layerid in decimal. The area 0x4e gets 0x100000 +
    // 0x4e = 1048654, a line just its code, so that equal codes of different kinds don't meet.
    Attributes all = {{"type_name", row.name},
                      {"code", "0x" + Hex(code, 2)},
                      {"layerid", std::to_string(code + (row.kind == Area    ? kFirstAreaId
                                                         : row.kind == Point ? kFirstPointId
                                                                             : 0))},
                      {"type", std::to_string(row.kind)},
                      {"visible", look.Get("visible", "1")}};
    // Gives line_r, line_g, line_b and then the same for fill, by shifts of 16, 8 and 0: 336699
    // becomes 51, 102 and 153.
    for (const std::string key : {"line", "fill"})
        for (int shift = 16; const char* part : {"_r", "_g", "_b"}) {
            all.emplace_back(key + part, std::to_string(look.Colour(key.c_str(), false) >> shift & 0xff));
            shift -= 8;
        }
    // Constant attributes can't be dropped, nor new ones put between, without moving those behind
    // them. The night colours are single hexadecimal values with blue first, unlike the day
    // colours above.
    all.insert(all.end(), {{"near_zoom", "0"},
                           {"far_zoom", look.Get("far", "0")},
                           {"pixel_thickness", look.Get("px", "1")},
                           {"real_thickness", look.Get("m", "0")},
                           {"name", row.Names()},
                           {"icon", IconOf(look)},
                           {"line_type", look.Get("style", "0")},
                           {"transparency", "-1"},
                           {"usable_routing", RoutingClass(look.Get("class", "none"))},
                           {"max_speed", look.Get("speed", "0")},
                           {"height", "0"},
                           {"route_param", look.Flag("speed")},
                           {"parent_layer_id", "-1"},
                           {"tunnel", "false"},
                           {"roundabout", look.Get("class", "") == "roundabout" ? "true" : "false"},
                           {"ramp", look.Flag("ramp")},
                           {"unpaved", look.Flag("unpaved")},
                           {"draw_texts", look.Flag("label")},
                           {"night_color", OsmColour(look, "line", true, Variant::Plain)},
                           {"night_fill_color", OsmColour(look, "fill", true, Variant::Plain)}});
    return LayerElement(all);
}

std::string PolishStyle(const std::vector<Row>& rows) {
    std::string body;
    // Goes through the rows once for each kind, so the groups come in this fixed order whatever
    // the order in styles.txt. A group without layers is still written.
    for (const auto& [kind, id] :
         {std::pair(Area, "Polygon"), std::pair(Line, "Polyline"), std::pair(Point, "POI")}) {
        body += " <group id=\"" + std::string(id) + "\">\n";
        for (const Row& row : rows)
            for (const unsigned code : row.codes)
                if (row.kind == kind) body += PolishLayer(row, code);
        body += " </group>\n";
    }
    return Document(body);
}

// ---- The map factory: rows "IDS | NAMES | NAME IN styles.txt | LOOK", indented below their group ----

const Path kRoadLayers = "mapfactory/layers.txt", kSheetLayers = "mapfactory/sheets.txt";

std::string LayerLine(const std::string& id, std::string name, const Look& look) {
    constexpr double kKmhPerMetreSecond = 3.6;
    // The comma separates the values of the line, so a name can't contain one.
    std::ranges::replace(name, ',', '^');
    const auto colour = [&](const char* key, bool night) {
        // Reads the hexadecimal text back as a number with blue in the highest byte: pure red,
        // ff0000, turns into "0000ff" and is written as 255.
        return std::to_string(std::stoul(OsmColour(look, key, night, Variant::Plain), nullptr, 16));
    };
    std::string line = "Layer=" + id;
    // Values are told apart by place alone. The piece for in3d holds four commas and so fills five
    // places at once. Speeds are converted from km/h to metres per second: 90 becomes 25.000000.
    for (const std::string& value : std::vector<std::string>{
             name, colour("line", false), colour("fill", false), look.Get("visible", "1"),
             look.Get("far", "0"), look.Get("opacity", "1"), look.Get("hatch", "0"), look.Get("px", "1"),
             look.Get("m", "0"), look.Get("near", "0"), IconOf(look), look.Get("style", "0"),
             RoutingClass(look.Get("class", "none")),
             std::to_string(std::stod(look.Get("speed", "0")) / kKmhPerMetreSecond), "-1",
             look.contains("label") ? "1" : "0", look.contains("in3d") ? "0,1,,1,0" : "0,1,,0,0",
             colour("line", true), colour("fill", true)})
        line += "," + value;
    return line + "\r\n";
}

std::string LayerFile(Packing& p, const Path& file, const std::vector<Row>& styles) {
    std::string text = "<Layers>\r\n<Style>\r\nLanguages=English,Español\r\n</Style>\r\n";
    size_t depth = 0;
    // Opens or closes as many groups as lie between the present depth and the wanted one; at the
    // same depth it writes nothing.
    const auto goTo = [&](size_t wanted) {
        for (; depth < wanted; depth++) text += "<Layers>\r\n";
        for (; depth > wanted; depth--) text += "</Layers>\r\n";
    };
    Kind kind = Area;
    for (const PackLine& l : p.Lines(file)) {
        if (kGroups.contains(l.text)) {
            kind = kGroups.at(l.text);
            continue;
        }
        std::vector<std::string> parts = Split(l.text, '|');
        // Parts missing at the end become empty, so a row needs neither a model nor a look of its
        // own.
        parts.resize(4);
        // Compares the kind as well, since an area and a line may have the same name in
        // styles.txt. The name is the first of the two there.
        const auto model = std::ranges::find_if(
            styles, [&](const Row& row) { return row.kind == kind && row.name == parts[2]; });
        if (model == styles.end() && !parts[2].empty())
            p.Error(file, l.number, "styles.txt has no layer " + parts[2]);
        Look look = ReadLook(p, file, l, parts[3]);
        // insert leaves existing keys alone, so what the row says itself goes before the look of
        // its model.
        if (model != styles.end()) look.insert(model->look.begin(), model->look.end());
        // Two blanks make one level: a row indented by four stands in the second nested group.
        goTo(l.text.find_first_not_of(' ') / 2);
        const std::vector<std::string> names = Split(parts[1], '/');
        // A row may list several ids; each gets a line with the same names and look.
        for (const std::string& id : Words(parts[0]))
            text += LayerLine(id, names.size() == 2 ? names[0] + "|" + names[1] : parts[1], look);
    }
    // Closes the nested groups that are still open before the outermost one is closed.
    goTo(0);
    return text + "</Layers>\r\n";
}

const Packer packer("MapStyles", {kSource, kRoadLayers, kSheetLayers}, [](Packing& p) {
    // Read once for all five outputs, so an error in styles.txt isn't reported again for each.
    const Table table(p);
    p.Write("mapfactory/vlay/layers.vlay", LayerFile(p, kRoadLayers, table.rows));
    p.Write("mapfactory/sheets/default_cnig.vlay", LayerFile(p, kSheetLayers, table.rows));
    p.Write("plugins/OSM/LayersOSMPlugin.xml", OsmStyle(table.rows, false));
    p.Write("plugins/OSM/LayersOSMHiking.xml", OsmStyle(table.rows, true));
    p.Write("plugins/Garmin/LayersGarminPlugin.xml", PolishStyle(table.rows));
});

}  // namespace
