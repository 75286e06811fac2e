/*
 * Reads an OpenStreetMap file in one run into the flat arrays of data_. ParseXml reports the start
 * and end of elements; inside_ remembers whether a usable node or way is open, so that nd and tag
 * elements reach the right method or are dropped. A way keeps the start and count of its runs in
 * wayNodes and wayKeys, which stay unbroken because additions go to the latest way. Texts are kept
 * as offsets and tags as key numbers, and the nodes are sorted by id at the end for the search in
 * Elements.cpp.
 */
#include "plugins/OpenStreetMapVectorial/Parser.h"

#include <cstring>
#include <optional>

#include "plugins/OpenStreetMapVectorial/Xml.h"
#include "plugins/common/Text.h"

namespace {

enum class WayTag {
    Layer,
    Name,
    Number,
    MtbScale,
    MtbUphillScale,
    SacScale,
    OneWay,
    Junction,
    Area,
    Tunnel,
    Toll,
    MaxSpeed
};

const std::unordered_map<std::string_view, WayTag> kWayTags = [] {
    std::unordered_map<std::string_view, WayTag> tags = {
        {"name", WayTag::Name},          {"ref", WayTag::Number},
        {"mtb:scale", WayTag::MtbScale}, {"mtb:scale:uphill", WayTag::MtbUphillScale},
        {"sac_scale", WayTag::SacScale}, {"oneway", WayTag::OneWay},
        {"junction", WayTag::Junction},  {"area", WayTag::Area},
        {"tunnel", WayTag::Tunnel},      {"toll", WayTag::Toll},
        {"maxspeed", WayTag::MaxSpeed}};
    // For these keys the value matters too: together they make the id of a layer, such as
    // highway_primary.
    for (const char* key :
         {"aerialway",  "aeroway", "amenity",  "barrier", "boundary",         "building", "craft",
          "geological", "highway", "historic", "landuse", "leisure",          "man_made", "military",
          "natural",    "office",  "place",    "power",   "public_transport", "railway",  "route",
          "shop",       "sport",   "tourism",  "waterway"})
        tags.emplace(key, WayTag::Layer);
    return tags;
}();

// Held to -1 to 127, so that the number fits the int8_t.
int8_t Grade(std::string_view value) { return int8_t(std::clamp(text::Integer(value), -1, INT8_MAX)); }

int8_t HikingGrade(std::string_view value) {
    constexpr std::string_view kWords[] = {
        "hiking",        "mountain_hiking",         "demanding_mountain_hiking",
        "alpine_hiking", "demanding_alpine_hiking", "difficult_alpine_hiking"};
    // The words count from 1: hiking is 1, alpine_hiking 4. Another value is read as a number.
    const auto word = std::ranges::find(kWords, value);
    return word == std::end(kWords) ? Grade(value) : int8_t(word - kWords + 1);
}

uint8_t SpeedKmh(std::string_view value) {
    constexpr double kKmPerMile = 1.609344;
    // 30 mph is 48.28 and becomes 48; 200 mph is over 321 and becomes 255. A result of 0 has the
    // same effect as no speed, as the layer's is then used.
    return uint8_t(
        std::clamp(std::round(text::Decimal(value) * (value.ends_with("mph") ? kKmPerMile : 1)), 0., 255.));
}

const char* Attribute(const char** attributes, const char* name) {
    // The list is pairs of name and value with a null at its end. Comparing the first letters
    // saves most calls of strcmp. A missing attribute gives an empty text and not null, so callers
    // can use the result as it is.
    for (; *attributes; attributes += 2)
        if (name[0] == attributes[0][0] && std::strcmp(name, attributes[0]) == 0) return attributes[1];
    return "";
}

int64_t Id(const char** attributes, const char* name) {
    return text::Leading<int64_t>(Attribute(attributes, name));
}

// Editors keep what was deleted in a file that they save.
bool IsDeleted(const char** attributes) {
    return std::strcmp(Attribute(attributes, "action"), "delete") == 0 ||
           std::strcmp(Attribute(attributes, "visible"), "false") == 0;
}

// Nothing for a node without a place, as a deleted one is.
std::optional<int32_t> Angle(std::string_view degrees, double limit) {
    const double value = text::Decimal(degrees);
    if (degrees.empty() || std::abs(value) > limit) return {};
    // Adding a half with the value's own sign before the cut rounds to the nearest on both sides
    // of zero: 12.7 becomes 13 and -12.7 becomes -13.
    return int32_t(value * PointXML::kPerDegree + std::copysign(0.5, value));
}

}  // namespace

bool parser::parse(std::FILE* file, Progress& progress, std::string& error) {
    // Room that is never written takes no memory, while growing would need the old array and the new one.
    constexpr int64_t kBytesOfShortNode = 48;
    std::fseek(file, 0, SEEK_END);
    // ftell gives -1 when it fails; that becomes 0 and reserves nothing.
    const int64_t size = std::max(std::ftell(file), 0L);
    // A guess from the size: 480 MB make room for 10 million nodes. A file with more still works,
    // as the vector then grows.
    data_.nodes.reserve(size_t(std::min<int64_t>(size / kBytesOfShortNode, INT32_MAX / sizeof(PointXML))));
    progress.Text("Reading map");
    progress.Start(size);
    if (!ParseXml(file, *this, progress, error)) return false;
    // A file already in order costs one pass and no sort.
    if (!std::ranges::is_sorted(data_.nodes, {}, &PointXML::id))
        std::ranges::sort(data_.nodes, {}, &PointXML::id);
    return true;
}

void parser::start_element(std::string_view name, const char** attributes) {
    if (name == "node") {
        parse_point(attributes);
    } else if (name == "nd" && inside_ == Inside::Way) {
        data_.wayNodes.push_back(Id(attributes, "ref"));
        // wayNodes and nodeCount must grow together, as Nodes in Elements.cpp cuts the run by this
        // count.
        data_.ways.back().nodeCount++;
    } else if (name == "tag" && inside_ == Inside::Node) {
        parse_tagNode(Attribute(attributes, "k"), Attribute(attributes, "v"));
    } else if (name == "tag" && inside_ == Inside::Way) {
        parse_tagWay(Attribute(attributes, "k"), Attribute(attributes, "v"));
    } else if (name == "way") {
        parse_line(attributes);
    }
}

void parser::end_element(std::string_view name) {
    // The end of a tag or nd changes nothing, as its node or way is still open.
    if (name == "node" || name == "way") inside_ = Inside::Nothing;
}

void parser::parse_point(const char** attributes) {
    const auto longitude = Angle(Attribute(attributes, "lon"), 180),
               latitude = Angle(Attribute(attributes, "lat"), 90);
    // A node that is left out also closes inside_, so its tags don't land on the node before it.
    inside_ = longitude && latitude && !IsDeleted(attributes) ? Inside::Node : Inside::Nothing;
    if (inside_ != Inside::Node) return;
    data_.nodes.push_back({Id(attributes, "id"), *longitude, *latitude});
    // Both belong to the open node and must start afresh, or it would take over the last one's
    // name and type. 0 stands for no name.
    nodeName_ = 0;
    nodeHasType_ = false;
}

void parser::parse_line(const char** attributes) {
    // inside_ stays Nothing for a deleted way, so its nodes and tags are passed over.
    if (IsDeleted(attributes)) return;
    inside_ = Inside::Way;
    // The current sizes are where this way's runs of nodes and keys will begin.
    data_.ways.push_back({Id(attributes, "id"), data_.wayNodes.size(), data_.wayKeys.size()});
}

void parser::parse_tagNode(std::string_view key, std::string_view value) {
    constexpr std::string_view kTypeKeys[] = {"amenity", "highway", "tourism", "atm", "place", "natural"};
    // A name replaces a ref, while a ref is taken only if there is no name yet, so the name wins
    // in either order.
    if (key == "name" || (key == "ref" && !nodeName_)) {
        nodeName_ = Keep(value);
    } else if (std::ranges::find(kTypeKeys, key) != std::end(kTypeKeys)) {
        if (nodeHasType_ && key == "atm") return;  // a bank with "atm=yes" stays a bank
        // A node has at most one entry in typedNodes; a second type key replaces its type. With
        // atm=yes first and amenity=bank after it, the type ends up as bank.
        if (!nodeHasType_) data_.typedNodes.push_back({data_.nodes.back()});
        nodeHasType_ = true;
        data_.typedNodes.back().type = NumberOf(value);
    }
    // Repeated after each tag that gets here, since the name may come before or after the type.
    if (nodeHasType_) data_.typedNodes.back().name = nodeName_;
}

void parser::parse_tagWay(std::string_view key, std::string_view value) {
    constexpr size_t kLongestKey = 4095;
    const auto tag = kWayTags.find(key);
    if (tag == kWayTags.end()) return;
    WayXML& way = data_.ways.back();
    const bool yes = value == "yes";
    switch (tag->second) {
        case WayTag::Layer:
            // highway=primary becomes highway_primary. key_ is a member, so its memory serves
            // again for the next tag.
            key_.assign(key).append("_").append(value);
            data_.wayKeys.push_back(NumberOf(std::string_view(key_).substr(0, kLongestKey)));
            way.keyCount++;
            break;
        case WayTag::Name:
            way.name = Keep(value);
            break;
        case WayTag::Number:  // of a road, which is known by its name if it has one
            // A name that comes later replaces this.
            if (!way.name) way.name = Keep(value);
            break;
        case WayTag::MtbScale:
            way.mtbScale = Grade(value);
            break;
        case WayTag::MtbUphillScale:
            way.mtbUphillScale = Grade(value);
            break;
        case WayTag::SacScale:
            way.sacScale = HikingGrade(value);
            break;
        case WayTag::OneWay:
            // yes gives 1, no gives 0 and -1 gives -1. Any other value leaves the direction as it
            // was.
            if (yes || value == "no" || value == "-1") way.direction = yes ? 1 : value == "no" ? 0 : -1;
            break;
        case WayTag::Junction:
            // A roundabout is one-way even without a oneway tag.
            if (value == "roundabout") way.roundabout = true, way.direction = 1;
            break;
        case WayTag::Area:
            // Just the exact value yes counts, here and for tunnel and toll.
            way.area |= yes;
            break;
        case WayTag::Tunnel:
            way.tunnel |= yes;
            break;
        case WayTag::Toll:
            way.toll |= yes;
            break;
        case WayTag::MaxSpeed:
            way.speedKmh = SpeedKmh(value);
            break;
    }
}

TextOffset parser::Keep(std::string_view text) {
    // An offset stays right when texts grows and moves, as a pointer would not. The zero at the
    // end lets the text be read as a C string.
    const TextOffset offset = data_.texts.size();
    data_.texts.append(text) += '\0';
    return offset;
}

KeyNumber parser::NumberOf(std::string_view key) {
    if (const auto known = keyNumbers_.find(key); known != keyNumbers_.end()) return known->second;
    // Taken before the key is added, so it is the key's place in data_.keys, by which Sender
    // indexes its layers. If highway_primary is first it gets 0, a new restaurant then 1, and
    // highway_primary again 0. Ways and nodes share the numbers.
    const auto number = KeyNumber(data_.keys.size());
    keyNumbers_.emplace(data_.keys.emplace_back(key), number);
    return number;
}
