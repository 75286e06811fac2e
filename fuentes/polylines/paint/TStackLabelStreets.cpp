/*
 * Collects the visible lines of streets with their names, and later writes the names along them,
 * letter by letter. Push_Pants_StreetName joins pieces that continue each other; Pinta_StreetName
 * then goes through them, the named and wide ones first, and empties the stack. For each street a
 * MeasuredPath turns distances into places, a StreetLabel sets its letters there, and TakenPlaces
 * tells whether others stand in the way. A name that was placed is also reported to MapNames, with
 * a closure that can paint it again.
 */
#include "polylines/paint/TStackLabelStreets.h"

#include <optional>

#include "base/TCodePageHelper.h"
#include "drawing/IDC.h"
#include "drawing/MapNames.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/text/RightToLeft.h"
#include "polylines/paint/RoadMarks.h"
#include "settings/TConfig.h"

namespace {

constexpr int kSmallestFont = 13, kLargestFont = 18;  // turned, smaller letters lose their dots
constexpr double kJoiningGap = 2, kSlidingStep = 30;  // pixels
// Neighbouring letters may differ by about 32 degrees.
constexpr double kLeastStraightness = 0.85;           // the cosine between two letters
// About 75 degrees, so that many small bends can't turn a name around.
constexpr double kLeastAccord = 0.25;                 // the same between the first and any other
constexpr double kLeastSpread = 0.8;                  // of the letters, as a share of that on a straight line
constexpr int kArrowRoom = 22;
// Serves two rules: cased streets up to this width get no name, and other lines up to it are
// interrupted under theirs.
constexpr int kWidestThinLine = 3;

// A polyline addressed by the distance from its start. It refers to the points without owning
// them, so they must outlive it, and there must be at least two.
class MeasuredPath {
public:
    explicit MeasuredPath(std::span<const vector2D> points)
        : points_(points), reached_(points.size()), ends_(points.size(), points.size() - 1) {
        for (size_t i = 1; i < points.size(); i++)
            reached_[i] = reached_[i - 1] + distancia(points[i - 1], points[i]);
        // Spreads as many table entries as there are points evenly over the length. The lower
        // limit of 1 avoids a division by zero.
        perPixel_ = double(points.size() - 1) / std::max(Length(), 1.0);
        // Each entry gets the first vertex at or beyond its distance. Points at 0, 10 and 100 give
        // 0.02 entries per pixel and the table 1, 2, 2.
        for (size_t i = 1, k = 0; i < points.size(); i++)
            while (k < ends_.size() && double(k) <= reached_[i] * perPixel_) ends_[k++] = i;
    }
    double Length() const { return reached_.back(); }
    vector2D At(double distance) const {
        // The table gives a start and the two loops find the exact segment. The clamp concerns the
        // table alone: a distance outside the path continues the first or last segment in a
        // straight line, which SquaresAlong needs.
        size_t i = ends_[size_t(std::clamp(distance, 0.0, Length()) * perPixel_)];
        while (i > 1 && reached_[i - 1] > distance) i--;
        while (i + 1 < reached_.size() && reached_[i] <= distance) i++;
        // Repeated points make a segment without length, which can't be divided.
        const double length = reached_[i] - reached_[i - 1];
        return length > 0
                   ? points_[i - 1] + (points_[i] - points_[i - 1]) * ((distance - reached_[i - 1]) / length)
                   : points_[i];
    }
    vector2D Direction(double distance, double reach) const {  // smoothed over that much to both sides
        // The chord between two places on the path, so a small kink hardly turns a letter. If they
        // coincide, the letter stands upright.
        vector2D along = At(distance + reach) - At(distance - reach);
        return along.Normalizate() ? along : vector2D(1, 0);
    }

private:
    std::span<const vector2D> points_;
    std::vector<double> reached_;
    std::vector<size_t> ends_;  // where to look for a segment: about those at even distances
    double perPixel_;
};

// Where texts stand. A street's name takes a row of small squares instead of the box around it, in which
// others would have room.
class TakenPlaces {
public:
    // Starts with the symbols of this picture and the labels that the context knows already.
    TakenPlaces(IDC& dc, const std::vector<TRectIG>& symbols) : dc_(dc) {
        for (const TRectIG& symbol : symbols) Note(symbol);
        for (int i = 0; i < dc.labels.Numero(); i++) Note(dc.labels[i]);
    }
    bool AreFree(const std::vector<TRectIG>& squares) const {
        // Looks just into the tiles that the square touches. Any rectangle that overlaps it is
        // listed in at least one of them.
        const auto taken = [&](const TRectIG& square) {
            bool touched = false;
            EachTile(square, [&](const std::pair<int, int>& tile) {
                const auto found = tiles_.find(tile);
                touched |= found != tiles_.end() &&
                           std::ranges::any_of(found->second,
                                               [&](const TRectIG& rect) { return rect.Touches(square); });
            });
            return touched;
        };
        return std::ranges::none_of(squares, taken);
    }
    void Take(const std::vector<TRectIG>& squares) {
        // The context learns of the squares too, so that labels placed later by others can avoid
        // them.
        for (const TRectIG& square : squares) dc_.InsertLabel(square), Note(square);
    }

private:
    // Tiles of 64 pixels.
    static constexpr int kTileBits = 6;

    template <class Visit>
    static void EachTile(const TRectIG& rect, Visit visit) {
        // The shift rounds down for negative coordinates too, so -1 falls into tile -1 and not 0.
        // Both borders count: x from 60 to 70 is noted in tiles 0 and 1.
        for (int y = rect.top >> kTileBits; y <= rect.bottom >> kTileBits; y++)
            for (int x = rect.left >> kTileBits; x <= rect.right >> kTileBits; x++) visit(std::pair(x, y));
    }
    void Note(const TRectIG& rect) {
        EachTile(rect, [&](const std::pair<int, int>& tile) { tiles_[tile].push_back(rect); });
    }

    IDC& dc_;
    std::map<std::pair<int, int>, std::vector<TRectIG>> tiles_;
};

// A name in the context's font, and perhaps an arrow behind it.
class StreetLabel {
public:
    // Measures with the font that is set at this moment, so the caller has to choose it first. The
    // height is that of a text with an ascender and a descender, and thus doesn't depend on the
    // name.
    StreetLabel(IDC& dc, std::string_view name, int codepage, int oneWay)
        : dc_(dc), oneWay_(oneWay), height_(dc.GetTextExtent("Ag").cy) {
        for (const char16_t code : ShownLetters(DUString(name.data(), int(name.size()), codepage).c_str())) {
            Letter& letter = letters_.emplace_back();
            // Control characters become spaces, which keep their advance.
            letter.mask =
                dc.GetFontCharBitmap(std::max(code, u' '), letter.source, letter.advance, letter.drop);
            width_ += letter.advance;
        }
        if (oneWay) width_ += kArrowRoom;
    }

    int Width() const { return width_; }
    // The arrow comes last; PaintOnly reads its choice in the same order.
    std::vector<vector2D> Centres() const {
        std::vector<vector2D> centres;
        for (const Letter& letter : letters_) centres.push_back(letter.centre);
        if (oneWay_) centres.push_back(arrowCentre_);
        return centres;
    }

    // Around that place of the path, so that it reads from left to right. False: there is no room.
    bool Place(const MeasuredPath& path, double middle, TakenPlaces& places) {
        // -1 where the path runs to the left: then the letters start at its farther end. With the
        // middle at 100 and a width of 40, the pen goes from 120 down to 80.
        const int sense = path.At(middle + width_ / 2.0).x >= path.At(middle - width_ / 2.0).x ? 1 : -1;
        double pen = middle - sense * width_ / 2.0;
        const vector2D ends[] = {path.At(pen), path.At(pen + sense * width_)};
        if (MapNames::IsHidden(dc_, ends[0]) || MapNames::IsHidden(dc_, ends[1])) return false;
        TRectIG room = dc_.GetClientRectV();
        room.Inflate(-height_ / 2, -height_ / 2 - dc_.shared_rows);  // a neighbour would place it otherwise
        TRectIG box{TPointIG(ends[0]), TPointIG(ends[1])};
        // A quick refusal before the letters are computed. A bend may still carry some of them
        // outside, hence the second test at the end.
        if (!room.Contains(box)) return false;
        const std::vector<TRectIG> squares = SquaresAlong(path, middle);
        if (!places.AreFree(squares)) return false;
        const Letter* previous = nullptr;
        for (Letter& letter : letters_) {
            const double at = pen + sense * letter.advance / 2.0;
            letter.centre = path.At(at);
            // Multiplied by the sense, as letters face the reading direction and not that of the
            // points.
            letter.along = path.Direction(at, height_ * 0.7) * sense;
            // Both are unit vectors, so their product is the cosine of the angle between them.
            // Returning here leaves the letters half placed, and the label mustn't be painted
            // until a later call succeeds.
            if (previous && previous->along * letter.along < kLeastStraightness) return false;
            if (letters_.front().along * letter.along < kLeastAccord) return false;
            // Two letters with an advance of 10 lie 10 pixels apart along the path, and must be at
            // least 8 apart as the crow flies.
            if (previous && distancia(previous->centre, letter.centre) <
                                kLeastSpread * (previous->advance + letter.advance) / 2)
                return false;  // a zigzag
            box.Crece_Incluyendo(TPointIG(letter.centre), false);
            pen += sense * letter.advance;
            previous = &letter;
        }
        arrowCentre_ = path.At(pen + sense * kArrowRoom / 2.0);
        const vector2D onwards = path.Direction(pen + sense * kArrowRoom / 2.0, kArrowRoom / 2.0);
        // `onwards` follows the points, so the sense is needed to compare it with a letter.
        if (oneWay_ && previous && previous->along * onwards * sense < kLeastStraightness) return false;
        // The sign of `oneWay_` turns the arrow with or against the order of the points. The
        // reading direction has no part in it.
        arrowAlong_ = onwards * oneWay_;
        if (!room.Contains(box)) return false;
        // Places are taken last, when nothing can fail any more, so a refused attempt blocks
        // nobody.
        places.Take(squares);
        return true;
    }

    void Paint(TColorIG ink, TColorIG halo) const {
        if (gapInLine && !letters_.empty()) InterruptLine(halo);
        // The halos of all letters go before the ink of the first, or a halo would eat into the
        // letter before it.
        PaintLetters(halo, true);
        PaintLetters(ink, false);
        PaintArrow(halo, 3);
        PaintArrow(ink, 1);
    }
    void PaintOnly(const std::vector<bool>& chosen, TColorIG line) const {  // in the order of Centres()
        PaintLetters(line, true, &chosen);
        PaintLetters(line.OppositeBW(), false, &chosen);
        // Without an arrow the last entry belongs to a letter, and PaintArrow returns without
        // drawing.
        if (chosen.back()) PaintArrow(line, 3), PaintArrow(line.OppositeBW(), 1);
    }

    int gapInLine = 0;  // a thin line of this width gives way to its name, which it would strike out

private:
    // The mask is borrowed and may be null. `source` is the letter's part of it, and `along` the
    // unit vector in which it reads.
    struct Letter {
        const TDibIGyMask* mask = nullptr;
        TRectIG source;
        int advance = 0, drop = 0;
        vector2D centre, along;
    };

    std::vector<TRectIG> SquaresAlong(const MeasuredPath& path, double middle) const {
        std::vector<TRectIG> squares;
        // With squares one height apart and two thirds of a height wide, a gap remains even on a
        // slope.
        const int reach = height_ / 3;  // so that neighbours don't touch, whatever the direction
        // A height of 15 and a width of 100 give 7 steps, so the centres go from 52.5 pixels
        // before the middle to 52.5 behind it, past the 50 that the name needs.
        const int steps = width_ / std::max(height_, 1) + 1;
        for (int i = 0; i <= steps; i++) {  // beyond both ends: the next name on the same line keeps away
            const TPointIG centre(path.At(middle + (i - steps / 2.0) * height_));
            squares.emplace_back(centre.x - reach, centre.y - reach, centre.x + reach, centre.y + reach);
        }
        return squares;
    }

    void InterruptLine(TColorIG paper) const {
        constexpr int kBeside = 2;  // smooth lines are wider than their pen
        std::vector<TPointIG> points;
        // The start and end of each letter's advance, so that the gap follows the bends of the
        // name.
        for (const Letter& letter : letters_)
            for (const double side : {-0.5, 0.5})
                points.emplace_back(letter.centre + letter.along * (side * letter.advance));
        dc_.SetPen(paper, gapInLine + kBeside);
        dc_.Polyline(points.data(), int(points.size()), nullptr, gapInLine + kBeside, true);
    }

    void PaintArrow(TColorIG colour, int width) const {
        if (!oneWay_) return;
        // For a centre at (0, 0) and the direction (1, 0) the tail lies at -6, the tip at 6, and
        // the corners of the head at x = 1, three pixels to either side.
        const vector2D tip = arrowCentre_ + arrowAlong_ * 6, neck = tip - arrowAlong_ * 5,
                       side = arrowAlong_.perpendicular() * 3;
        // One stroke draws the shaft, goes around the head and closes it at the tip.
        const TPointIG strokes[] = {TPointIG(arrowCentre_ - arrowAlong_ * 6), TPointIG(tip),
                                    TPointIG(neck + side), TPointIG(neck - side), TPointIG(tip)};
        dc_.SetPen(colour, width);
        dc_.Polyline(strokes, std::size(strokes), nullptr, width, true);
    }

    void PaintLetters(TColorIG colour, bool halos, const std::vector<bool>* only = nullptr) const {
        for (size_t i = 0; i < letters_.size(); i++) {
            const Letter& letter = letters_[i];
            TRectIG source = letter.source;
            if (only && !(*only)[i]) continue;
            // Spaces, for example, may have nothing to paint.
            if (!letter.mask || source.Ancho() <= 0 || source.Alto() <= 0) continue;
            // `along` turned by a quarter: (1, 0) gives (0, 1), which is down on the screen.
            const vector2D along = letter.along, down(-along.y, along.x);
            // Where pixel (0, 0) of the mask would fall. The left edge of the letter then comes to
            // lie half an advance before its centre, and its top `drop` pixels below the upper
            // edge of the row.
            vector2D origin = letter.centre + down * (letter.drop - source.top - height_ / 2.0) -
                              along * (source.left + letter.advance / 2.0);
            if (halos) {
                const TRectIG halo = IDC::HaloOfLetter(source);
                // The halo is another picture in the same mask, with a border of one pixel. The
                // shift puts its pixel (1, 1) where the letter's first pixel goes, so the two stay
                // aligned.
                origin = origin - along * (halo.left + 1 - source.left) - down * (halo.top + 1 - source.top);
                source = halo;
            }
            TMatriz3 placing;
            // The columns are `along`, `down` and the origin: a turn and a move, without scaling.
            placing.Set_Fila(0, {along.x, down.x, origin.x});
            placing.Set_Fila(1, {along.y, down.y, origin.y});
            const TAdvStetchDIBitsData how{
                .flags = TAdvStetchDIBitsData::Colour, .color = colour, .matriz = &placing};
            // A turned letter reaches out of its upright box, so a whole height is allowed on each
            // side.
            TRectIG bounds{TPointIG(letter.centre), TPointIG(letter.centre)};
            bounds.Inflate(height_, height_);
            dc_.StretchDIBits_Adv(bounds, source, *letter.mask, &how);
        }
    }

    IDC& dc_;
    const int oneWay_, height_;
    int width_ = 0;
    std::vector<Letter> letters_;
    vector2D arrowCentre_, arrowAlong_;
};

// From the middle outwards, until it fits. `taken`: where that name stands already.
void WriteAlong(IDC& dc, const MeasuredPath& path, const DString& name, StreetLabel& label, TColorIG ink,
                TColorIG halo, std::vector<vector2D>& taken, TakenPlaces& places) {
    // Repeats keep this far apart from centre to centre; the label's width is added so that long
    // names don't close up.
    const double spacing = MapNames::kSameNameSpacing + label.Width();
    const double play = (path.Length() - label.Width()) / 2;
    // A path of 300 and a label of 100 leave a play of 100: the middles are 150, 180, 120, 210,
    // 90, 240 and 60. A path that isn't longer than its label gets no attempt. Success doesn't end
    // the search, so a long street can carry its name several times.
    for (double shift = 0; shift < play; shift += kSlidingStep)
        for (const double middle : {path.Length() / 2 + shift, path.Length() / 2 - shift}) {
            const vector2D centre = path.At(middle);
            const auto near = [&](const vector2D& other) { return distancia(other, centre) < spacing; };
            if (std::ranges::none_of(taken, near) && MapNames::MayStand(dc, name, centre, spacing) &&
                label.Place(path, middle, places)) {
                label.Paint(ink, halo);
                MapNames::Note(dc, name, centre);
                MapNames::Keep(dc, label.Centres(),
                               [label, ink, halo](const std::vector<bool>* only, TColorIG line) {
                                   only ? label.PaintOnly(*only, line) : label.Paint(ink, halo);
                               });
                taken.push_back(centre);
            }
            if (!(shift > 0)) break;  // the same place
        }
}

}  // namespace

void TStackLabelStreets::Push_Pants_StreetName(std::span<const TPointIG> points, std::string_view name,
                                               double width, int oneWay, TColorIG line, bool cased,
                                               bool whole) {
    constexpr size_t kMostCandidates = 32;
    constexpr int kNarrowestRoadWithArrows = 7, kNarrowestLineWithArrows = 3;
    // A river or a path is as thin as its name is welcome; among thin streets names would only be in the way.
    if (cased && width <= kWidestThinLine) return;
    // With names switched off, streets with arrows are still collected, under the empty name.
    if (!Config->Mapa.DrawStreetNames) name = {};
    if (!Config->Mapa.DrawStreetArrows ||
        width < (cased ? kNarrowestRoadWithArrows : kNarrowestLineWithArrows))
        oneWay = 0;
    if (points.size() < 2 || (name.empty() && !oneWay)) return;
    Street added{{}, int(width), oneWay, cased ? NameInk() : Legible(line), NameHalo()};
    // Here the line's own colour becomes the halo, and the letters contrast with it.
    if (whole) added.ink = line.OppositeBW(), added.halo = line;
    added.points.reserve(points.size());
    for (const TPointIG& p : points) added.points.push_back(p.vec2D());

    std::vector<Street>& streets = byName_[name];
    // Compares with the latest 32 streets of that name, which bounds the cost: of 50, those from
    // 18 on.
    const size_t oldest = streets.size() - std::min(streets.size(), kMostCandidates);
    for (size_t i = streets.size(); i-- > oldest;) {
        std::vector<vector2D>& other = streets[i].points;
        // Joined pieces share one arrow direction, so they must agree in it.
        if (streets[i].oneWay != oneWay) continue;
        // If the older piece ends where the new one starts, the swap puts the older points first.
        // Either way `other` then holds the part that follows, and its first point, the joint, is
        // left out below.
        if (distancia(other.back(), added.points.front()) <= kJoiningGap)
            added.points.swap(other);
        else if (distancia(added.points.back(), other.front()) > kJoiningGap)
            continue;
        added.points.insert(added.points.end(), other.begin() + 1, other.end());
        // Erasing is harmless to the loop, which goes on to lower indices. It does go on, as the
        // new piece may close a gap between two older ones.
        streets.erase(streets.begin() + i);
    }
    streets.push_back(std::move(added));
}

void TStackLabelStreets::Pinta_StreetName(IDC& dc, int codepage) {
    if (byName_.empty()) return symbols_.clear();
    std::vector<std::pair<std::string_view, const Street*>> order;
    for (const auto& [name, streets] : byName_)
        for (const Street& street : streets) order.emplace_back(name, &street);
    // Named streets come before bare arrows, and wide ones before narrow. Equal ones keep their
    // order, so the same input gives the same picture.
    std::ranges::stable_sort(order, std::greater(), [](const auto& entry) {
        return std::pair(!entry.first.empty(), entry.second->penWidth);
    });

    std::map<std::string_view, std::vector<vector2D>> taken;
    TakenPlaces places(dc, symbols_);
    for (const auto& [name, street] : order) {
        const MeasuredPath path(street->points);
        if (path.Length() < kArrowRoom + street->penWidth) continue;
        // Two thirds of the pen: a width of 24 gives 16, 6 gives the smallest size and 30 the
        // largest. It has to be set before the label measures its letters.
        dc.SetFont("Arial", int(std::clamp(street->penWidth * 2 / 3, kSmallestFont, kLargestFont) *
                                dc.GetFontScreenScale()));
        StreetLabel label(dc, name, codepage, street->oneWay);
        // A pen of width 0 still needs a gap, as 0 would mean none.
        if (street->penWidth <= kWidestThinLine) label.gapInLine = std::max(street->penWidth, 1);
        std::vector<vector2D> arrows;
        // Streets of one name share the list of places, so the name isn't repeated close by on
        // another piece. Arrows without a name get a fresh list for each street, as those of one
        // street say nothing about the next.
        WriteAlong(dc, path, DString(name.data(), int(name.size()), codepage), label, street->ink,
                   street->halo, name.empty() ? arrows : taken[name], places);
    }
    // Cleared after the loop, since `order` points into the map.
    byName_.clear();
    symbols_.clear();
}
