/*
 * Turns each section of the text into records and points for the sink. Read gathers a section's
 * lines in body_, SplitBody cuts them into keys and values, and Trata_Seccion picks a reader by
 * the header. For an object, ReadObject collects the attributes, then CreaLineas finds the layer,
 * builds the label and sends the pieces through SendPiece. The views in entries_, nodes_, numbers_
 * and Object point into body_, so it must not change until the section is done. words_ is shared
 * scratch space: a call that splits text overwrites what its caller had there.
 */
#include "plugins/MP/MapReader.h"

#include <optional>

#include "base/TCodePageHelper.h"
#include "plugins/common/Text.h"

namespace {

constexpr int kLongestLine = 10'000'000, kNoNode = -1;

// A class outside the table counts as class 0, 10 km/h, so no value can index past the end.
int GetSpeed(int speedClass) {
    constexpr int kKmh[] = {10, 20, 40, 56, 72, 93, 108, 128};
    return kKmh[speedClass >= 0 && speedClass < std::ssize(kKmh) ? speedClass : 0];
}

// Without the codes for road signs and line breaks.
std::string_view PlainLabel(std::string_view value) {
    return text::Trim(text::Before(text::Before(value, '['), '~'));
}

// -1 for a key that gives no coordinates.
int LevelOf(std::string_view key) {
    if (key == "Origin0") return 0;
    // "Data2" gives 2, while "Data4" gives -1 and so goes to ReadAttribute, which passes over it.
    return key.size() == 5 && key.starts_with("Data") && key[4] >= '0' && key[4] <= '3' ? key[4] - '0' : -1;
}

}  // namespace

bool MapReader::Read(TFicheroZKV& file, Progress progress, std::string& error) {
    DString line;
    const auto next = [&] {
        file.get_linea(line, kLongestLine);
        return line.View();
    };
    progress.Start(file.FileSize64());
    // A copy, because the view from next() lasts only until the following read, and the header is
    // needed after the whole body.
    std::string header;
    do header = next();
    while (!header.empty() && header[0] != '[');

    for (int64_t done = 0; !header.empty(); header = next()) {
        if (header[0] != '[') return Fail(error, "Error: Line with not [");
        body_.clear();
        std::string_view current;
        while (!(current = next()).empty() && current[0] != '[') body_.append(current) += '\n';
        if (current.empty()) return Fail(error, "EOF not expected");
        // Only the start is compared, so "[END]" and "[END-POI]" both close a section, whatever
        // its header was.
        if (!text::StartsInAnyCase(current, "[END")) return Fail(error, "[END] expected in block " + header);
        SplitBody();
        Trata_Seccion(header);
        if (!progress.Advance(file.PosActual64() - done)) return Fail(error, "Stop");
        done = file.PosActual64();
    }
    Trata_Capas(sink_);
    return true;
}

// The first '=' separates, so "Label=A=B" has the value "A=B"; lines without '=' or with nothing
// before it are dropped. nodes_ and numbers_ are emptied here because ReadAttribute only adds to
// them.
void MapReader::SplitBody() {
    entries_.clear();
    nodes_.clear();
    numbers_.clear();
    text::Split(body_, '\n', words_);
    for (const std::string_view line : words_)
        if (const size_t equals = line.find('='); equals != 0 && equals != line.npos)
            entries_.push_back({line.substr(0, equals), line.substr(equals + 1)});
}

void MapReader::Trata_Seccion(std::string_view header) {
    if (header == "[POLYLINE]" || header == "[RGN40]")
        ReadObject(PLUGIN_KIND_Line);
    else if (header == "[POLYGON]" || header == "[RGN80]")
        ReadObject(PLUGIN_KIND_Polygon);
    else if (header == "[POI]" || header == "[RGN10]" || header == "[RGN20]")
        ReadObject(PLUGIN_KIND_Point);
    else if (header == "[IMG ID]")
        ReadMapHeader();
    else if (header == "[Restrict]")
        ReadRestrictions();
}

void MapReader::ReadMapHeader() {
    maps_++;
    for (const auto& [key, value] : entries_) {
        if (text::Capitals(key) != "CODEPAGE") continue;
        const int page = text::Integer(value);
        // Many files that call themselves Western are UTF-8.
        if (page > 0 && TCodePageHelper::AbreCodepage(page))
            codePage_ = page == kWestern ? kWesternOrUtf8 : page;
    }
}

// Puts the map's count above the 23 bits of the node: node 5 is 8388613 in map 1 and 16777221 in
// map 2. With 255 maps the highest id is exactly 2147483647, the most an int holds. The number is
// read as 64 bits so that the range is checked before it is narrowed. On failure id keeps its
// value.
bool MapReader::UniqueNode(std::string_view number, int& id) const {
    constexpr int kNodeBits = 23, kMostMaps = 255;
    const auto node = text::Leading<int64_t>(number);
    if (node < 0 || node >= 1 << kNodeBits || maps_ > kMostMaps) return false;
    id = maps_ << kNodeBits | int(node);
    return true;
}

void MapReader::ReadRestrictions() {
    for (const auto& [key, value] : entries_) {
        if (text::Capitals(key) != "TRAFFPOINTS") continue;
        text::Split(value, ',', words_);
        int from, via, to;
        if (words_.size() < 3 || !UniqueNode(words_[0], from) || !UniqueNode(words_[1], via) ||
            !UniqueNode(words_[2], to))
            return;
        // These ids match those of the road points, since both come from UniqueNode under the same
        // maps_.
        sink_.Restriction({.from = from, .via = via, .to = to});
    }
}

// Of a line only the finest level is taken; each level of an area or a point is an object of its own.
void MapReader::ReadObject(int kind) {
    Object object;
    object.record.kind = uint8_t(kind);
    std::optional<Object> chosen;
    for (const Entry& entry : entries_) {
        const int level = LevelOf(entry.key);
        if (level < 0) {
            if (!ReadAttribute(entry, object)) return;
            continue;
        }
        object.record.level = level;
        object.coordinates = entry.value;
        if (kind != PLUGIN_KIND_Line) {
            // Sent at once, with the attributes read up to here; if it fails, the levels already
            // sent stay with the host.
            if (!CreaLineas(object)) return;
        } else if (!chosen || level < chosen->record.level) {
            // The copy freezes the attributes read so far, but nodes_ and numbers_ still grow with
            // later entries, as the line is sent after the loop. Between equal levels the first
            // stays.
            chosen = object;
        }
    }
    if (chosen) CreaLineas(*chosen);
}

bool MapReader::ReadAttribute(const Entry& entry, Object& object) {
    constexpr int kMostCities = 0xFFFF, kCityMark = 0x20000, kCityBits = 18;
    const auto& [key, value] = entry;
    if (key == "Type") {
        object.typeCode = value.starts_with("0x") ? text::Hexadecimal(value) : Object().typeCode;
    } else if (key == "Label") {
        object.label = PlainLabel(value);
    } else if (key == "Phone") {
        object.phone = PlainLabel(value);
    } else if (key == "StreetDesc") {
        object.street = PlainLabel(value);
    } else if (key == "HouseNumber") {
        object.houseNumber = PlainLabel(value);
    } else if (key == "DirIndicator") {
        object.record.direction = text::Integer(value);
    } else if (key == "CityIdx") {
        const auto city = text::Leading<int64_t>(value);
        if (city > kMostCities) return false;
        // City 5 of map 1 becomes 262144 + 131072 + 5 = 393221. The limit of 0xFFFF keeps the city
        // below the mark, and the map's count starts above it.
        object.record.leftCity = object.record.rightCity = int64_t(maps_) << kCityBits | kCityMark | city;
    } else if (key == "RouteParam") {
        ReadRouting(value, object.record);
    } else if (text::StartsInAnyCase(key, "Nod")) {
        nodes_.push_back(value);
    } else if (text::StartsInAnyCase(key, "Numbers")) {
        numbers_.push_back(value);
    }
    return true;
}

void MapReader::ReadRouting(std::string_view parameters, TLineAttributesPlugIn& record) {
    enum { SpeedClass, RoadClass, OneWay, Toll, FirstBan };
    constexpr int kHighestRoadClass = 4;
    text::Split(parameters, ',', words_);
    // A parameter missing from a short list reads as 0. "3,2,1" thus gives 56 km/h, 4 - 2 = 2 for
    // the road class, one way, no toll and no bans.
    const auto field = [this](size_t i) { return i < words_.size() ? text::Leading<int16_t>(words_[i]) : 0; };
    record.hasRouting = true;
    record.maxSpeed = GetSpeed(field(SpeedClass));
    record.usableForRouting = kHighestRoadClass - field(RoadClass);
    record.oneWay = field(OneWay) == 1;
    record.toll = field(Toll) == 1;
    for (int ban = 0; ban < PLUGIN_BAN_Count; ban++) record.banned[ban] = field(FirstBan + ban) == 1;
}

// "name|phone|street number"
void MapReader::Trata_Label(const Object& object) {
    // An address keeps the place of an empty phone: "Cafe" on "Main" at "5" gives "Cafe||Main 5",
    // while a phone alone gives "Cafe|123".
    const bool address = !object.street.empty() || !object.houseNumber.empty();
    label_ = object.label;
    if (address || !object.phone.empty()) label_.append("|").append(object.phone);
    if (address) label_.append("|").append(object.street).append(" ").append(object.houseNumber);
    // Plain ASCII is already UTF-8. Other text keeps its original bytes if the conversion fails.
    if (std::ranges::all_of(label_, [](char c) { return uint8_t(c) < 0x80; })) return;
    if (std::string utf8; TCodePageHelper::Convierte(label_, codePage_, PLUGIN_CodePageUtf8, utf8))
        label_ = utf8;
}

// "(latitude,longitude),(latitude,longitude)..."
bool MapReader::ReadPoints(std::string_view coordinates) {
    text::Split(coordinates, ',', words_);
    // Splitting at every comma leaves "(40.1" and "-3.5)" as separate words, so a whole list has
    // an even number of them.
    if (words_.empty() || words_.size() % 2) return false;
    points_.clear();
    for (size_t i = 0; i < words_.size(); i += 2) {
        const std::string_view latitude = text::Trim(words_[i]);
        // substr(1), which drops the bracket, would throw on an empty view.
        if (latitude.empty()) return false;
        points_.push_back({.x = text::Decimal(words_[i + 1]), .y = text::Decimal(latitude.substr(1))});
    }
    return true;
}

// False makes ReadObject give up the section; an object without a layer, or with a hidden one, is
// just skipped with true. Of points 0 to 4 with nodes at 0, 2 and 4, the pieces are 0-2 and 2-4,
// sharing point 2.
bool MapReader::CreaLineas(const Object& object) {
    if (!ReadPoints(object.coordinates)) return false;
    const TCapaMP* layer = layers_.BuscaPtr(object.record.kind, object.typeCode);
    if (!layer || layer->record.visible == -1) return true;
    Trata_Label(object);
    TLineAttributesPlugIn record = object.record;
    // Points into label_, which must stay unchanged until the last piece is sent.
    record.name = label_.c_str();
    record.layerId = layer->record.layerId;
    record.pixelWidth = -1;

    const int lastPoint = int(points_.size()) - 1;
    int start = 0, node = kNoNode;
    for (const std::string_view line : nodes_) {
        text::Split(line, ',', words_);
        if (words_.empty()) continue;
        // Clamping keeps the pieces in order and inside points_. Its bounds are valid because
        // ReadPoints leaves at least one point and start never passes lastPoint.
        const int end = std::clamp(text::Integer(words_[0]), start, lastPoint);
        int endNode = node;
        if (words_.size() > 1 && !UniqueNode(words_[1], endNode)) return false;
        // Both words of the node must be read by now, as the search for house numbers splits into
        // words_ again.
        if (end > start) SendPiece(record, start, end, node, endNode);
        start = end;
        node = endNode;
    }
    // Sends what follows the last node, or the whole object if it has none. A single point has
    // start equal to lastPoint and needs the second test.
    if (start < lastPoint || lastPoint == 0) SendPiece(record, start, lastPoint, node, node);
    return true;
}

// The record is a copy, so house numbers found for one piece don't pass to the next. Both ends
// count: 2 to 4 is three points.
void MapReader::SendPiece(TLineAttributesPlugIn record, int first, int last, int startNode, int endNode) {
    record.number = ++lines_;
    record.pointCount = last - first + 1;
    Asocia_Numeros_Calle(record, first);
    sink_.Element(record);
    for (int i = first; i <= last; i++) {
        points_[i].id = i == last ? endNode : startNode;
        sink_.Point(points_[i], i == last);
    }
}

// Only a line whose first field is the piece's first point applies: "2,E,10,20,O,11,21" gives 10,
// 20, 11 and 21 to the piece from point 2. Lines with fewer than seven fields are passed over.
void MapReader::Asocia_Numeros_Calle(TLineAttributesPlugIn& record, int firstPoint) {
    enum { Point, LeftStyle, LeftFirst, LeftLast, RightStyle, RightFirst, RightLast };
    for (const std::string_view line : numbers_) {
        if (text::Integer(line) != firstPoint) continue;
        text::Split(line, ',', words_);
        if (words_.size() <= RightLast) continue;
        int place = PLUGIN_HOUSE_LeftFirst;
        for (const int field : {LeftFirst, LeftLast, RightFirst, RightLast})
            record.houseNumbers[place++] = text::Integer(words_[field]);
        return;
    }
}
