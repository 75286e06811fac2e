/*
 * Feeds the parser's events into blocks of points, so that long coordinate lists needn't pass
 * through the item tree. Opening a line, ring or track makes a Line, and opening its "coordinates"
 * sends the text that follows to Lee_Grados_GML, piece by piece. `filling_` is the state that
 * links these steps: Open sets it, AddTuple adds to its line, and Take clears it when the element
 * is complete. Times are joined to points only after parsing.
 */
#include "formats/kml/KmlDocument.h"

#include <algorithm>

#include "files/markup/TGestorXML.h"
#include "formats/RecordText.h"

namespace {

bool IsLine(const TItemXML& item) {
    const std::string_view name = WithoutPrefix(item.Nombre.View());
    return name == "LineString" || name == "LinearRing" || name == "Track";
}

bool IsBlank(char c) { return static_cast<unsigned char>(c) <= ' '; }

}  // namespace

// The parser's object is the Line of such an item, and the document itself for its "coordinates".
XmlOutcome KmlDocument::Read(const TStringNomFitx& file, DString& error, TMonitorProc* monitor) {
    TGestorXML parser;
    parser.User = this;
    parser.KeepCut = true;
    parser.EvNewItem = [](void* self, void* parent, const TItemXML& tag) {
        return static_cast<KmlDocument*>(self)->Open(parent, tag);
    };
    parser.EvNewProp = [](void* self, void* object, TItemXML& child, bool&, long long, long long) {
        if (object != self) static_cast<KmlDocument*>(self)->Take(*static_cast<Line*>(object), child);
        return 0;
    };
    parser.EvNewText = [](void* self, void* object, std::string_view piece) {
        if (object == self) static_cast<KmlDocument*>(self)->Lee_Grados_GML(piece);
        return true;
    };
    const XmlOutcome outcome = ParseXml(parser, file, "kml", root, error, monitor);
    for (const std::unique_ptr<Line>& line : lines) {
        // Times and positions of a track come as separate lists, matched by index. With 5 times
        // and 3 points, the last 2 times are dropped; points beyond the times keep the Temps they
        // have.
        const size_t timed = std::min(line->times.size(), line->points.Block().size());
        for (size_t i = 0; i < timed; i++) line->points[int(i)].Temps = line->times[i];
        line->times = {};
    }
    return outcome;
}

KmlDocument::Line* KmlDocument::LineOf(const TItemXML& item) {
    const auto found = byItem_.find(&item);
    return found != byItem_.end() && IsLine(item) && !item.IsAttribute ? found->second : nullptr;
}

void* KmlDocument::Open(void* parent, const TItemXML& tag) {
    if (filling_) return nullptr;
    if (!parent)
        return IsLine(tag) ? byItem_[&tag] = lines.emplace_back(std::make_unique<Line>()).get() : nullptr;
    if (tag.Nombre != "coordinates") return nullptr;
    filling_ = static_cast<Line*>(parent);
    return this;
}

void KmlDocument::Take(Line& line, const TItemXML& child) {
    const std::string_view name = WithoutPrefix(child.Nombre.View());
    if (filling_) {
        // The last tuple may have no blank behind it, so one is supplied to complete it.
        // `filling_` must still be set here, as AddTuple writes to it.
        Lee_Grados_GML(" ");
        std::exchange(filling_, nullptr)->points.Compacta();
    } else if (name == "when") {
        line.times.push_back(ParseIsoTime(child.Value));
    } else if (name == "coord") {
        TPuntoCoord& position = line.points.Anyade().Coord;
        // A position that can't be read still takes up a point, or the later ones would get the
        // times of their predecessors.
        if (!ReadTuple(child.Value.View(), position)) position.alt = kMissingAltitude;
    }
}

// A piece may end within a tuple. From "8.5,47.1 8.6,4" and then "7.2 ", the first call adds
// "8.5,47.1" and keeps "8.6,4"; the second completes it to "8.6,47.2".
void KmlDocument::Lee_Grados_GML(std::string_view piece) {
    for (;;) {
        const size_t end = size_t(std::ranges::find_if(piece, IsBlank) - piece.begin());
        if (end == piece.size()) return void(unfinished_ += piece);
        AddTuple(unfinished_.empty() ? piece.substr(0, end)
                                     : std::string_view(unfinished_ += piece.substr(0, end)));
        unfinished_.clear();
        piece.remove_prefix(end + 1);
    }
}

void KmlDocument::AddTuple(std::string_view tuple) {
    if (!HasDigits(tuple) || filling_->badTuple) return;  // some write a heading
    TPuntoCoord position;
    filling_->badTuple = !ReadTuple(tuple, position);
    if (!filling_->badTuple) filling_->points.Anyade().Coord = position;
}

bool KmlDocument::ReadTuple(std::string_view tuple, TPuntoCoord& position) const {
    double numbers[3] = {0, 0, kMissingAltitude};
    size_t count = 0;
    while (count < std::size(numbers) && !tuple.empty()) {
        const size_t end = size_t(std::ranges::find_if(tuple, [](char c) { return c == ',' || IsBlank(c); }) -
                                  tuple.begin());
        const std::string_view number = tuple.substr(0, end);
        // Commas and blanks both separate, so "8.5 47.1 400" reads like "8.5,47.1,400". Empty
        // parts are skipped; words fail the tuple in place of longitude or latitude, but are
        // ignored in place of the altitude, which then stays missing.
        if (HasDigits(number))
            numbers[count++] = ParseReal(number);
        else if (!number.empty() && count < 2)
            return false;
        tuple = From(tuple, end + 1);
    }
    position.alt = float(numbers[2]);
    return count >= 2 && ImportPosition(shift_, numbers[0], numbers[1], position);
}
