#pragma once
#include <array>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>

#include "plugins/common/Host.h"

// How one tag looks. Its id is "highway_primary" for a way, and the bare value, "restaurant", for a node.
struct LayerXML {
    std::string id, name, icon;
    int speedKmh = 0;
    TLineAttributesPlugIn record{.colour = 0, .fillColour = 0};  // points at the texts

    bool Hidden() const { return record.visible == -1; }
};

enum class Lookup { Line, Area, Point };

// The layers of a style file. The last one serves every tag that has none of its own.
class parserLayersXML {
public:
    bool parseLayersXML(const std::string& path, std::string& error);
    void Announce(VectorSink& sink) const;

    const LayerXML* Find(std::string_view id, Lookup lookup) const;         // null without one of its own
    const LayerXML* searchLayer(std::string_view id, Lookup lookup) const;  // null for an empty style

    void start_element(std::string_view name, const char** attributes);
    void end_element(std::string_view) {}

private:
    std::deque<LayerXML> layers_;
    std::array<std::unordered_map<std::string_view, const LayerXML*>, 3> byId_;  // for each Lookup
};
