/*
 * Collects the names of several maps while they are painted and writes them afterwards, front map
 * first. BeginMap opens a map, WhenAllIsPainted queues its writers, Hide records pictures, and
 * Write runs the queues from the last map to the first. Writers ask MayStand before they place a
 * name and report it with Note. Names of lines go through Keep to the outermost object instead,
 * where WriteAgain and WriteOn find them later.
 */
#include "drawing/MapNames.h"

#include "base/TCodePageHelper.h"
#include "drawing/IDC.h"
#include "geo/plane/Segments.h"

namespace {

// Names are compared by this key, so "Main|A1" and "Main|B2" both count as "Main".
std::u16string KeyOf(const DString& name) {  // its first line
    std::u16string text = DUString(name, -1, name.GetCodepage()).c_str();
    if (const size_t end = text.find_first_of(u"|\r\n"); end != text.npos) text.resize(end);
    return text;
}

}  // namespace

// Objects on one context form a chain through `outer_`. They must end in the reverse order of
// their creation, or the destructor would put back the wrong one.
MapNames::MapNames(IDC& dc) : dc_(dc), outer_(std::exchange(dc.map_names, this)) {}
MapNames::~MapNames() { dc_.map_names = outer_; }

void MapNames::BeginMap(double vagueness) { maps_.push_back({vagueness, pictures_.size(), {}}); }

bool MapNames::AnyWaits() const {
    return std::ranges::any_of(maps_, [](const Map& map) { return !map.writers.empty(); });
}

void MapNames::Hide(const TRectIG& part, const TMatriz3& toScreen, const TRectIG& bounds, Opaqueness opaque) {
    TMatriz3 fromScreen;
    // Without a waiting writer no name could be hidden, and a matrix without an inverse couldn't
    // lead a screen point back into the picture; both cases record nothing.
    if (AnyWaits() && toScreen.Inversa(fromScreen))
        pictures_.push_back({part, bounds, fromScreen, std::move(opaque)});
}

bool MapNames::Picture::Hides(const vector2D& p) const {
    if (!bounds.Touches({TPointIG(p), TPointIG(p)})) return false;
    const vector2D pixel = fromScreen * p;
    // Position within the part, scaled to the grid: 75 pixels from the left of a part 200 wide,
    // with 4 columns, is 1.5 and so column 1.
    const double column = (pixel.x - part.left) * opaque.columns / part.Ancho(),
                 row = (pixel.y - part.top) * opaque.rows / part.Alto();
    return column >= 0 && column < opaque.columns && row >= 0 && row < opaque.rows &&
           opaque.squares[size_t(row) * size_t(opaque.columns) + size_t(column)];
}

void MapNames::Write() {
    for (; !maps_.empty(); maps_.pop_back()) {
        for (const std::function<void()>& write : maps_.back().writers) write();
        // The names join `named_` only after the map's writers have run, so MayStand doesn't
        // compare a map's names with each other, only with those of maps in front.
        for (auto& [name, places] : ownNamed_) {
            std::vector<vector2D>& all = named_[name];
            all.insert(all.end(), places.begin(), places.end());
        }
        ownNamed_.clear();
    }
}

void MapNames::WhenAllIsPainted(IDC& dc, std::function<void()> write) {
    if (!dc.map_names || dc.map_names->maps_.empty()) return write();
    dc.map_names->maps_.back().writers.push_back(std::move(write));
}

bool MapNames::IsHidden(const IDC& dc, const vector2D& at) {
    const MapNames* const names = dc.map_names;
    if (!names || names->maps_.empty()) return false;
    // From outside a name reaches into the view, and no picture was painted there.
    const TRectIG view = dc.GetClientRect();
    // The last pixel inside is right - 1: in a view from 0 to 800, x = 805 is tested at 799. The
    // inner max keeps the bounds of clamp in order when the view is empty.
    const vector2D seen(std::clamp<double>(at.x, view.left, std::max(view.left, view.right - 1)),
                        std::clamp<double>(at.y, view.top, std::max(view.top, view.bottom - 1)));
    return std::any_of(names->pictures_.begin() + ptrdiff_t(names->maps_.back().hiddenFrom),
                       names->pictures_.end(), [&](const Picture& picture) { return picture.Hides(seen); });
}

bool MapNames::MayStand(const IDC& dc, const DString& name, const vector2D& at, double spacing) {
    if (IsHidden(dc, at)) return false;
    const MapNames* const names = dc.map_names;
    if (!names || names->named_.empty()) return true;
    const auto found = names->named_.find(KeyOf(name));
    const double least = spacing > 0 ? spacing : names->maps_.back().vagueness;
    return found == names->named_.end() || std::ranges::none_of(found->second, [&](const vector2D& other) {
               return distancia(other, at) < least;
           });
}

void MapNames::Note(IDC& dc, const DString& name, const vector2D& at) {
    // For the last remaining map nothing is noted, since no map behind it would ask.
    if (dc.map_names && dc.map_names->maps_.size() > 1)  // others follow
        dc.map_names->ownNamed_[KeyOf(name)].push_back(at);
}

void MapNames::Keep(IDC& dc, std::vector<vector2D> letters, WriteName writeAgain) {
    MapNames* names = dc.map_names;
    while (names && names->outer_) names = names->outer_;
    if (!names || letters.empty()) return;
    // The flag is set on the inner object, and only when an outer one takes the name;
    // LinesAreNamed reads it there.
    names->mapsNameLines_ |= names != dc.map_names;
    names->lineNames_.push_back({std::move(letters), std::move(writeAgain)});
}

bool MapNames::LinesAreNamed(const IDC& dc) { return dc.map_names && dc.map_names->mapsNameLines_; }

// Notes which letters are, besides those that are noted already.
bool MapNames::LineName::FindNear(std::span<const TPointIG> path, double reach,
                                  std::vector<bool>& near) const {
    // Rounded up to whole pixels, so that the box never cuts off a letter within reach: 7.5 gives
    // 8.
    const int margin = int(reach) + 1;
    TRectIG around{TPointIG(letters.front()), TPointIG(letters.back())};
    for (const vector2D& letter : letters) around.Crece_Incluyendo(TPointIG(letter), false);
    around.Inflate(margin, margin);
    bool any = false;
    for (size_t i = 1; i < path.size(); i++) {
        // Cheap test by boxes, before the distance to each letter is computed.
        if (!around.Touches({path[i - 1], path[i]})) continue;
        const segmento2D segment(path[i - 1].vec2D(), (path[i] - path[i - 1]).vec2D());
        for (size_t k = 0; k < letters.size(); k++)
            if (Distancia_Punto_Segmento_X(letters[k], segment) < reach) any = near[k] = true;
    }
    // Entries of `near` are only set, never cleared, so WriteOn can gather the letters of several
    // paths in one vector.
    return any;
}

void MapNames::WriteAgain(const IDC& dc, std::span<const TPointIG> path, double reach) {
    if (!dc.map_names) return;
    // Reads the context's current object, while Keep stores in the outermost one; the names are
    // found once the inner objects have ended.
    for (const LineName& name : dc.map_names->lineNames_)
        if (std::vector<bool> near(name.letters.size()); name.FindNear(path, reach, near))
            name.write(nullptr, {});
}

void MapNames::WriteOn(const IDC& dc, std::span<const Path> paths, double reach, TColorIG line) {
    if (!dc.map_names) return;
    for (const LineName& name : dc.map_names->lineNames_) {
        std::vector<bool> near(name.letters.size());
        bool any = false;
        for (const Path& path : paths) any |= name.FindNear(path, reach, near);
        if (any) name.write(&near, line);
    }
}
