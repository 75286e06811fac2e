/*
 * Declares the receiver of XML element events and the flat arrays it fills. parse takes an open
 * file, and start_element and end_element have the form that ParseXml calls on a handler. A way
 * doesn't own its nodes or keys: it holds a start and a count into arrays that the ways share, and
 * names are offsets into one text buffer. Since these are positions and not pointers, they stay
 * right while the arrays grow.
 */
#pragma once
#include <cstdint>
#include <cstdio>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "plugins/common/Host.h"

// What an OpenStreetMap file holds, in flat arrays; relations are left out.

struct PointXML {
    // Coordinates are whole numbers of this fraction of a degree: 2.5 degrees is 25000000, and 180
    // degrees, 1800000000, still fits an int32_t.
    static constexpr double kPerDegree = 1e7;

    int64_t id = 0;
    int32_t longitude = 0, latitude = 0;
};

using TextOffset = size_t;   // into OsmData::texts; 0: none
using KeyNumber = uint32_t;  // into OsmData::keys

struct TypedNode {
    PointXML place;
    TextOffset name = 0;
    KeyNumber type = 0;
};

struct WayXML {
    static constexpr int8_t kNotGiven = -1;

    int64_t id = 0;
    size_t firstNode = 0, firstKey = 0;  // into wayNodes and wayKeys
    uint32_t nodeCount = 0, keyCount = 0;
    TextOffset name = 0;
    uint8_t speedKmh = 0;  // 0: not given
    int8_t direction = 0;  // 1: along its nodes only; -1: against them
    int8_t mtbScale = kNotGiven, mtbUphillScale = kNotGiven, sacScale = kNotGiven;
    bool roundabout = false, tunnel = false, area = false, toll = false;
};

struct OsmData {
    std::vector<PointXML> nodes;  // by rising id
    std::vector<TypedNode> typedNodes;
    std::vector<WayXML> ways;
    std::vector<int64_t> wayNodes;
    std::vector<KeyNumber> wayKeys;
    std::deque<std::string> keys;  // the ids by which layers are sought, each once
    std::string texts{'\0'};

    // The null byte that texts starts with keeps offset 0 free to mean no text. The pointer is
    // void once texts grows.
    const char* Text(TextOffset offset) const { return offset ? texts.data() + offset : nullptr; }
};

class parser {
public:
    explicit parser(OsmData& data) : data_(data) {}

    bool parse(std::FILE* file, Progress& progress, std::string& error);

    void start_element(std::string_view name, const char** attributes);
    void end_element(std::string_view name);

private:
    void parse_point(const char** attributes);
    void parse_line(const char** attributes);
    void parse_tagNode(std::string_view key, std::string_view value);
    void parse_tagWay(std::string_view key, std::string_view value);
    TextOffset Keep(std::string_view text);
    KeyNumber NumberOf(std::string_view key);

    OsmData& data_;
    enum class Inside { Nothing, Node, Way } inside_ = Inside::Nothing;
    TextOffset nodeName_ = 0;
    bool nodeHasType_ = false;
    // The map holds views, so the characters behind an entry must stay where they are as long as
    // the entry does.
    std::unordered_map<std::string_view, KeyNumber> keyNumbers_;
    std::string key_;
};
