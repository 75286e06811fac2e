/*
 * Reads the style file into layers and finds them again by id. ParseXml calls start_element, which
 * fills a LayerXML from its attributes through ReadColour and attributeReaders and then enters it
 * in the index that LookupOf picks for its kind. Find asks that index alone, while searchLayer
 * adds the fallback to the last layer. The index holds views and pointers into layers_, so a layer
 * must keep its id and address once it is entered.
 */
#include "plugins/OpenStreetMapVectorial/Layers.h"

#include <optional>

#include "plugins/OpenStreetMapVectorial/Xml.h"
#include "plugins/common/Text.h"

namespace {

// Any other character counts as the digit 0.
int32_t HexToInt(std::string_view digits) {
    uint32_t value = 0;
    // The text ff8000 gives 0xFF8000, and #1f gives 31, as the # adds a zero in front. Past eight
    // digits the first ones are shifted out.
    for (const char digit : digits) value = value << 4 | text::Leading<uint32_t>({&digit, 1}, 16);
    return int32_t(value);
}

// `suffix` is what follows the colour's name: "" for all of it in hexadecimal, "_r", "_g" or "_b".
int32_t WithColourPart(int32_t colour, std::string_view suffix, std::string_view value) {
    if (suffix.empty()) return HexToInt(value);
    // The place in "rgb" is the number of the byte, so red is the lowest. Another suffix leaves
    // the colour as it was.
    const size_t part = suffix.size() == 2 ? std::string_view("rgb").find(suffix[1]) : suffix.npos;
    if (part == suffix.npos) return colour;
    // The parts are added up and may come in any order: 255 for _r and 128 for _g give 255 + 32768
    // = 33023. A negative colour starts from 0. XML allows an attribute once per element, so no
    // part is added twice.
    return int32_t(uint32_t(std::max(colour, 0)) + (uint32_t(text::Integer(value)) << 8 * part));
}

bool ReadColour(TLineAttributesPlugIn& r, std::string_view name, std::string_view value) {
    // For night_fill_color_g, which is "night_fill_" and suffix is "_g".
    const size_t at = name.find("color");
    if (at == name.npos) return false;
    const std::string_view which = name.substr(0, at), suffix = text::After(name, "color");
    if (which.empty()) r.colour = WithColourPart(r.colour, suffix, value);
    if (which == "fill_") r.fillColour = WithColourPart(r.fillColour, suffix, value);
    if (which == "night_") r.nightColour = WithColourPart(r.nightColour, suffix, value);
    if (which == "night_fill_") r.nightFillColour = WithColourPart(r.nightFillColour, suffix, value);
    // Also true for an unknown word before "color", so that start_element looks for no other
    // reader.
    return true;
}

struct Value {
    std::string_view text;

    int Integer() const { return text::Integer(text); }
    float Decimal() const { return float(text::Decimal(text)); }
    bool Flag() const { return text == "true"; }
};

// name and icon set the layer's own text first and then point the record at it, which holds as
// long as the layer isn't moved or its text changed. max_speed goes to speedKmh, from which
// start_element works out the record's speed.
const std::unordered_map<std::string_view, void (*)(LayerXML&, Value)> attributeReaders = {
    {"id", [](LayerXML& l, Value v) { l.id = v.text; }},
    {"name", [](LayerXML& l, Value v) { l.record.name = (l.name = v.text).c_str(); }},
    {"icon", [](LayerXML& l, Value v) { l.record.icon = (l.icon = v.text).c_str(); }},
    {"layerid", [](LayerXML& l, Value v) { l.record.layerId = v.Integer(); }},
    {"type", [](LayerXML& l, Value v) { l.record.kind = uint8_t(v.Integer()); }},
    {"visible", [](LayerXML& l, Value v) { l.record.visible = v.Integer(); }},
    {"draw_texts", [](LayerXML& l, Value v) { l.record.drawTexts = v.Flag(); }},
    {"fill_type", [](LayerXML& l, Value v) { l.record.fillType = uint8_t(v.Integer()); }},
    {"near_zoom", [](LayerXML& l, Value v) { l.record.nearZoom = v.Decimal(); }},
    {"far_zoom", [](LayerXML& l, Value v) { l.record.farZoom = v.Decimal(); }},
    {"pixel_thickness", [](LayerXML& l, Value v) { l.record.pixelWidth = v.Decimal(); }},
    {"real_thickness", [](LayerXML& l, Value v) { l.record.realWidth = v.Decimal(); }},
    {"line_type", [](LayerXML& l, Value v) { l.record.lineType = int16_t(v.Integer()); }},
    {"transparency", [](LayerXML& l, Value v) { l.record.opacity = v.Decimal(); }},
    {"usable_routing", [](LayerXML& l, Value v) { l.record.usableForRouting = v.Integer(); }},
    {"max_speed", [](LayerXML& l, Value v) { l.speedKmh = v.Integer(); }},
    {"parent_layer_id", [](LayerXML& l, Value v) { l.record.parentLayerId = v.Integer(); }},
    {"route_param", [](LayerXML& l, Value v) { l.record.hasRouting = v.Flag(); }},
    {"tunnel", [](LayerXML& l, Value v) { l.record.tunnel = v.Flag(); }},
    {"roundabout", [](LayerXML& l, Value v) { l.record.roundabout = v.Flag(); }},
    {"ramp", [](LayerXML& l, Value v) { l.record.ramp = v.Flag(); }},
    {"unpaved", [](LayerXML& l, Value v) { l.record.unpaved = v.Flag(); }},
};

// Kinds with the same Lookup share their ids: if a polygon and a building have one id, the first
// in the file wins. A layer of any other kind can't be found by id.
std::optional<Lookup> LookupOf(int kind) {
    switch (kind) {
        case PLUGIN_KIND_Line:
            return Lookup::Line;
        case PLUGIN_KIND_Polygon:
        case PLUGIN_KIND_TaggedArea:
        case PLUGIN_KIND_Building:
            return Lookup::Area;
        case PLUGIN_KIND_Point:
        case PLUGIN_KIND_Label:
            return Lookup::Point;
        default:
            return {};
    }
}

}  // namespace

bool parserLayersXML::parseLayersXML(const std::string& path, std::string& error) {
    const OpenFile file(std::fopen(path.c_str(), "rb"));
    if (!file) return Fail(error, "File LayersOSMPlugin.xml Not Found");
    // After an error layers_ keeps what was read up to it.
    Progress none(nullptr);
    return ParseXml(file.get(), *this, none, error) || Fail(error, WithFile(error, path));
}

void parserLayersXML::start_element(std::string_view name, const char** attributes) {
    constexpr double kKmhPerMetreSecond = 3.6;
    if (name != "layer") return;
    LayerXML& layer = layers_.emplace_back();
    for (; *attributes; attributes += 2) {
        if (ReadColour(layer.record, attributes[0], attributes[1])) continue;
        if (const auto reader = attributeReaders.find(attributes[0]); reader != attributeReaders.end())
            reader->second(layer, {attributes[1]});
    }
    // Whole metres per second, cut down: 100 km/h becomes 27. This and the entry in the index wait
    // until the loop is done, since the speed, type and id may come in any order.
    layer.record.maxSpeed = int(layer.speedKmh / kKmhPerMetreSecond);
    if (const std::optional<Lookup> lookup = LookupOf(layer.record.kind); lookup && !layer.id.empty())
        byId_[size_t(*lookup)].emplace(layer.id, &layer);
}

const LayerXML* parserLayersXML::Find(std::string_view id, Lookup lookup) const {
    const auto found = byId_[size_t(lookup)].find(id);
    return found == byId_[size_t(lookup)].end() ? nullptr : found->second;
}

// The fallback may be hidden or of another kind than was asked for, so the caller must test both,
// as Shown does in Elements.cpp.
const LayerXML* parserLayersXML::searchLayer(std::string_view id, Lookup lookup) const {
    const LayerXML* own = Find(id, lookup);
    return own || layers_.empty() ? own : &layers_.back();
}

// In the order of the file, which is the order of painting; not those that an earlier one of their id hides.
void parserLayersXML::Announce(VectorSink& sink) const {
    for (const LayerXML& layer : layers_) {
        const std::optional<Lookup> lookup = LookupOf(layer.record.kind);
        // The last layer counts even without an id, because searchLayer falls back to it.
        const bool reachable = &layer == &layers_.back() || (lookup && Find(layer.id, *lookup) == &layer);
        if (reachable && !layer.Hidden()) sink.Layer(layer.record);
    }
}
