/*
 * Turns parsed OpenStreetMap data into elements and points for the host, using the layers of a
 * style file. SendElements runs three passes with one Sender, whose constructor looks up the
 * layers of every key beforehand, so that a pass needs just an index. For a way, Locate puts the
 * places of its nodes into places_, WayElement builds the record and Send passes both on. These
 * steps share places_, and searchNode needs the nodes sorted by id, which parser::parse sees to.
 */
#include "plugins/OpenStreetMapVectorial/Elements.h"

#include <span>

namespace {

using Places = std::span<const PointXML>;

constexpr std::string_view kRoads[] = {
    "highway_motorway",     "highway_trunk", "highway_primary", "highway_secondary", "highway_tertiary",
    "highway_unclassified", "highway_road",  "highway_track",   "highway_service",   "highway_residential"};
constexpr std::string_view kOtherTunnels[] = {"highway_path", "highway_drain", "highway_pedestrian",
                                              "highway_footway"};

// The layers of one key, sought once. Null: not shown.
struct KeyLayers {
    const LayerXML *area, *line, *roundabout, *tunnel, *point;
    bool isRoad;
};

// searchLayer may answer with the style's last layer, whatever its kind. The test of the kind
// keeps, say, a polygon layer at the end of the style from being used for a point.
const LayerXML* Shown(const LayerXML* layer, std::initializer_list<int> kinds) {
    return layer && !layer->Hidden() && std::ranges::count(kinds, layer->record.kind) ? layer : nullptr;
}

// A tagged area becomes a plain polygon for the host. The speed is in km/h here, held to 0 to 255,
// while the layer's own record has metres per second. The caller adds the name, number and places.
TLineAttributesPlugIn ElementOf(const LayerXML& layer) {
    const TLineAttributesPlugIn& l = layer.record;
    return {.kind = uint8_t(l.kind == PLUGIN_KIND_TaggedArea ? int(PLUGIN_KIND_Polygon) : l.kind),
            .layerId = l.layerId,
            .maxSpeed = std::clamp(layer.speedKmh, 0, UINT8_MAX),
            .hasRouting = l.hasRouting,
            .usableForRouting = l.usableForRouting,
            .tunnel = l.tunnel,
            .roundabout = l.roundabout,
            .ramp = l.ramp,
            .unpaved = l.unpaved};
}

class Sender {
public:
    Sender(const OsmData& data, const parserLayersXML& style, VectorSink& sink)
        : data_(data), style_(style), sink_(sink) {
        // A key's number is its place in data.keys, so layers_ must be filled in that order.
        for (const std::string& key : data.keys) layers_.push_back(LayersOf(key));
    }

    void Areas(const WayXML& way) {
        for (const KeyNumber key : Keys(way)) {
            const LayerXML* layer = layers_[key].area;
            // A tagged area needs area=yes even if the way is closed; the other area kinds take
            // any closed way.
            if (!layer || (layer->record.kind == PLUGIN_KIND_TaggedArea && !way.area)) continue;
            if (!isLine(way) && Locate(way)) Send(WayElement(*layer, way), places_);
        }
    }

    void Lines(const WayXML& way) {
        for (const KeyNumber key : Keys(way)) {
            const KeyLayers& of = layers_[key];
            // A road's roundabout comes before its tunnel: with both, highway_primary takes
            // round_highway_primary. A roundabout that isn't a road goes on to the tunnel or plain
            // layer.
            const LayerXML* layer = way.roundabout && of.isRoad ? of.roundabout
                                    : way.tunnel                ? of.tunnel
                                                                : of.line;
            // A closed way with area=yes is left to Areas, while an open one is still a line.
            // Locate runs again for each key because Difficulty may have turned places_ around for
            // the key before.
            if (!layer || (way.area && !isLine(way)) || !Locate(way)) continue;
            const TLineAttributesPlugIn element = WayElement(*layer, way);
            // In two pieces: a road of the network can't end where it starts.
            if (way.roundabout && places_.size() > 2 && places_.front().id == places_.back().id) {
                // The ring A B C D A goes out as A B C D and D A. The test for more than two
                // places leaves the first piece at least two.
                Send(element, Places(places_).first(places_.size() - 1));
                Send(element, Places(places_).last(2));
            } else {
                Send(element, places_);
                Difficulty(way);
            }
        }
    }

    void Point(const TypedNode& node) {
        const LayerXML* layer = layers_[node.type].point;
        if (!layer) return;
        TLineAttributesPlugIn element = ElementOf(*layer);
        element.name = data_.Text(node.name);
        Send(element, {&node.place, 1});
    }

private:
    const LayerXML* LineLayer(const std::string& id) const {
        return Shown(style_.searchLayer(id, Lookup::Line), {PLUGIN_KIND_Line});
    }

    KeyLayers LayersOf(const std::string& key) const {
        const bool road = std::ranges::count(kRoads, key),
                   mayTunnel = road || std::ranges::count(kOtherTunnels, key);
        // Where a style has no round_ or tunnel_ layer for a road, searchLayer falls back to the
        // last layer of the style, not to the road's plain one.
        return {Shown(style_.searchLayer(key, Lookup::Area),
                      {PLUGIN_KIND_Polygon, PLUGIN_KIND_TaggedArea, PLUGIN_KIND_Building}),
                LineLayer(key),
                LineLayer("round_" + key),
                LineLayer(mayTunnel ? "tunnel_" + key : key),
                Shown(style_.searchLayer(key, Lookup::Point), {PLUGIN_KIND_Point, PLUGIN_KIND_Label}),
                road};
    }

    std::span<const KeyNumber> Keys(const WayXML& way) const {
        // A way without nodes counts as having no keys, so isLine and WayElement never ask an
        // empty span for its front or back.
        return std::span(data_.wayKeys).subspan(way.firstKey, way.nodeCount ? way.keyCount : 0);
    }
    std::span<const int64_t> Nodes(const WayXML& way) const {
        return std::span(data_.wayNodes).subspan(way.firstNode, way.nodeCount);
    }

    // The nodes of a way mostly have neighbouring ids.
    const PointXML* searchNode(int64_t id) {
        const std::vector<PointXML>& nodes = data_.nodes;
        // When lastFound_ is 0 the second guess wraps to the largest size_t, which the bound turns
        // away.
        for (const size_t guess : {lastFound_ + 1, lastFound_ - 1})
            if (guess < nodes.size() && nodes[guess].id == id) return &nodes[lastFound_ = guess];
        const auto found = std::ranges::lower_bound(nodes, id, {}, &PointXML::id);
        if (found == nodes.end() || found->id != id) return nullptr;
        lastFound_ = size_t(found - nodes.begin());
        return &*found;
    }

    bool isLine(const WayXML& way) {
        // Two different nodes at one spot close a way as well. If an end isn't among the nodes,
        // the way counts as open.
        if (Nodes(way).front() == Nodes(way).back()) return false;
        const PointXML *first = searchNode(Nodes(way).front()), *last = searchNode(Nodes(way).back());
        return !first || !last || first->longitude != last->longitude || first->latitude != last->latitude;
    }

    // Fills places_; false when that makes no line.
    bool Locate(const WayXML& way) {
        places_.clear();
        // The line runs straight across a missing node: for the ids 1, 2, 3 without a node 2 it
        // goes from 1 to 3.
        for (const int64_t id : Nodes(way))
            if (const PointXML* node = searchNode(id)) places_.push_back(*node);
        return places_.size() >= 2;
    }

    TLineAttributesPlugIn WayElement(const LayerXML& layer, const WayXML& way) const {
        TLineAttributesPlugIn element = ElementOf(layer);
        element.number = int32_t(way.id);
        element.name = data_.Text(way.name);
        element.oneWay = way.direction;
        element.firstNode = int32_t(Nodes(way).front());
        element.lastNode = int32_t(Nodes(way).back());
        element.toll = way.toll;
        // 0 means that the way gives no speed, and the layer's stays.
        if (way.speedKmh) element.maxSpeed = way.speedKmh;
        return element;
    }

    // A second line over a path, for its grade.
    void Difficulty(const WayXML& way) {
        const LayerXML* layer = nullptr;
        // The uphill grade comes first, then mtbScale, then sacScale, and at most one line is
        // sent.
        if (way.mtbUphillScale != WayXML::kNotGiven) {
            layer = LineLayer("highway_mtb:scale:uphill_" + std::to_string(way.mtbUphillScale));
            if (way.mtbScale != WayXML::kNotGiven) std::ranges::reverse(places_);
        } else if (way.mtbScale != WayXML::kNotGiven) {
            layer = LineLayer("highway_mtb:scale_" + std::to_string(way.mtbScale));
        } else if (way.sacScale != WayXML::kNotGiven) {
            const std::string id = "highway_sac_scale_" + std::to_string(way.sacScale);
            // Find sees just a layer with that very id, so a hiking grade without one uses the id
            // for grade 0 before any fallback to the style's last layer.
            layer = LineLayer(style_.Find(id, Lookup::Line) ? id : "highway_sac_scale_0");
        }
        if (layer) Send(ElementOf(*layer), places_);
    }

    void Send(TLineAttributesPlugIn element, Places places) {
        // Set on a copy, as the pieces of a ring differ in their counts: 4 and 2 for A B C D A.
        element.pointCount = int32_t(places.size());
        sink_.Element(element);
        // The end is told by address and not by value, since a closed way has the same place at
        // both ends.
        for (const PointXML& place : places)
            sink_.Point({.x = place.longitude / PointXML::kPerDegree,
                         .y = place.latitude / PointXML::kPerDegree,
                         .id = -1},
                        &place == &places.back());
    }

    const OsmData& data_;
    const parserLayersXML& style_;
    VectorSink& sink_;
    std::vector<KeyLayers> layers_;  // by KeyNumber
    std::vector<PointXML> places_;
    size_t lastFound_ = 0;
};

}  // namespace

bool SendElements(const OsmData& data, const parserLayersXML& style, VectorSink& sink, Progress& progress) {
    Sender sender(data, style, sink);
    const auto pass = [&](const char* title, const auto& items, auto send) {
        progress.Text(title);
        progress.Start(std::ssize(items));
        for (const auto& item : items) {
            (sender.*send)(item);
            // Asked after the item is sent, so a cancel here doesn't leave an element without its
            // points.
            if (!progress.Advance()) return false;
        }
        return true;
    };
    return pass("Creating Layers", data.ways, &Sender::Areas) &&
           pass("Creating map", data.ways, &Sender::Lines) &&
           pass("Creating map points", data.typedNodes, &Sender::Point);
}
