// What stands over the lines of a chart: waypoints, the cursor, the pointed and the selected point.
#include "charts/graphs/ChartInk.h"
#include "charts/graphs/TVarnoCharts.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "settings/TConfig.h"

using namespace chart_ink;

namespace {

// Paints what lies over the finished lines, from the mouse, slider and selection kept in state_.
// Positions come from the chart's scales, and a position along a series travels as a "place": a
// point number plus the share of the way to the next. PlaceOf finds it on one abscissa and ValueAt
// reads it on either, so that one cursor can tell both distance and time. Cursor tags are noted in
// layout_.tags, which PaintEndLabels reads to keep clear of them, so it has to run after the
// cursor.
constexpr TColorIG kTag(119, 119, 119);
constexpr int kMargin = 5, kPadding = 3, kSmaller = 2;
constexpr int kVeil = 100, kThickVeil = 200, kHintAlpha = 220;
// Five steps of 0.05 take a raised icon from 0.75 to its full size.
constexpr double kIconAtRest = 0.75, kIconGrowth = 0.05;
constexpr int kGrowthSteps = 5, kPinHeight = 8, kLargestIcon = 32;
constexpr float kHighlightRadius = 4, kDotRadius = 5;
enum IconBackground { NoPlate, Plate, PinPlate };

void Draw(IDC& dc, const TDibIG& picture, const TRectIG& target) {
    // The height of a bitmap can be negative, which tells the order of its rows, so its absolute
    // value is used.
    dc.StretchDIBits_Transparent(target, {0, 0, picture.Width(), std::abs(picture.Height())}, picture);
}

TRectIG IconBox(const TDibIG& icon, int x, int plotTop, double factor) {
    TRectIG own(0, 0, icon.Width(), std::abs(icon.Height()));
    own.Reduce_A(kLargestIcon, kLargestIcon, false);
    // The bottom is fixed, so an icon grows upwards. One of 32 by 32 at 0.75 reaches 12 pixels to
    // each side and 24 up.
    const int half = int(own.Ancho() / 2 * factor), bottom = plotTop - kMargin;
    return {x - half, bottom - int(own.Alto() * factor), x + half, bottom};
}

// The widest line gives the width, and the heights add up.
TSizeIG SizeOfLines(IDC& dc, const std::vector<DString>& lines) {
    TSizeIG all{0, 0};
    for (const DString& line : lines) {
        const TSizeIG size = dc.GetTextExtent(line);
        all = {std::max(all.cx, size.cx), all.cy + size.cy};
    }
    return all;
}

void WriteLines(IDC& dc, const std::vector<DString>& lines, const TRectIG& box, int format) {
    // There must be at least one line, as the height is divided by their number. The box is
    // expected to come from SizeOfLines.
    const int height = box.Alto() / int(lines.size());
    TRectIG row(box.left - 1, box.top, box.right + 1, box.top + height);
    for (const DString& line : lines) {
        Write(dc, line, row, format | TextFormat::kMiddleVertical);
        row.Desplaza(0, height);
    }
}

// A grey box that points up at column x. Gives half its width.
int PaintTag(IDC& dc, const std::vector<DString>& lines, int x, int bottom, bool shadow, TColorIG ink) {
    const TSizeIG size = SizeOfLines(dc, lines);
    const TRectIG text(TPointIG(x - size.cx / 2, bottom - kMargin - size.cy), size),
        box = Inflated(text, kPadding);
    UseColour(dc, kTag);
    // Two paler copies make the shadow, moved by (2, 1) and (3, 2) with alpha 100 and 50. They
    // come first, so that the box covers them.
    for (int step = 1; shadow && step <= 2; step++) {
        TRectIG moved = box;
        moved.Desplaza(step + 1, step);
        dc.Rectangle_Arrodonit_Alpha(moved, kCornerRadius, kVeil / step);
    }
    const TPointIG tip[] = {{x - kMargin, box.top}, {x + kMargin, box.top}, {x, box.top - kMargin}};
    dc.Polygon(tip, std::ssize(tip));
    dc.Rectangle_Arrodonit(box, kCornerRadius);
    dc.SetTextColor(TColoresIG::White);
    WriteLines(dc, lines, text, TextFormat::kCenter);
    // The colour belongs to the shared context, so the caller's ink is put back after the white
    // text.
    dc.SetTextColor(ink);
    return size.cx / 2 + kPadding;
}

// Where a series has that value, as a point and the share of the way to the next one, in the first such run
// or in the last; -1: nowhere.
double PlaceOf(const GraphAbscissas& xs, double value, bool last) {
    double found = -1;
    for (const auto [first, end] : xs.Runs()) {
        // A run of one point has no line to stand on and is passed over.
        if (end - first < 2 || value < xs[first] || value > xs[end - 1]) continue;
        const int i = xs.FirstAtLeast(first, end, value);
        // With points 4 and 5 at 10 and 20, a value of 15 gives 4.5. The exact match is tested
        // first, because the first point of a run has none before it to measure from.
        found = xs[i] == value ? i : i - 1 + (value - xs[i - 1]) / (xs[i] - xs[i - 1]);
        if (!last) break;
    }
    return found;
}

// The place must not be negative. At the last point there is no next one, so its own value is
// given.
double ValueAt(const GraphAbscissas& xs, double place) {
    const int i = int(place);
    const bool goes_on = i + 1 < xs.Size() && xs[i + 1] >= xs[i];  // not so where a clock was put back
    return goes_on ? std::lerp(xs[i], xs[i + 1], place - i) : xs[i];
}

// Right and bottom are tested last, so they decide for a box too large for the room.
void KeepWithin(TRectIG& box, const TRectIG& room) {
    if (box.left < room.left) box.Align_Left(room);
    if (box.right > room.right) box.Align_Right(room);
    if (box.top < room.top) box.Align_Top(room);
    if (box.bottom > room.bottom) box.Align_Bottom(room);
}

// To be asked before a point number is used as an index: the number may be -1 or belong to another
// element.
bool Holds(const Grafica& series, const TElementoGPS* element, int point) {
    return series.type == Grafica::kLine && series.element == element && point >= 0 &&
           point < series.getNumPuntos();
}

}  // namespace

// ---- Waypoints

// At most one for each column of pixels.
std::vector<TVarnoCharts::Icon> TVarnoCharts::IconsOf(const Grafica& series) const {
    std::vector<Icon> icons;
    for (const auto& [point, mark] : series.Marks()) {
        const int x = x_.WholePixel(XOf(series)[point]);
        // Only the previous icon is compared, so the first mark of a column wins. An icon points
        // to the mark of its series and is valid only as long as that mark is.
        if (mark.icon && InPlotColumns(x) && (icons.empty() || icons.back().x != x))
            icons.push_back({&mark, x, point});
    }
    return icons;
}

// The selected series has the last word where it runs: what others passed, perhaps on another day, stands
// beside it.
bool TVarnoCharts::PaintWaypoints(IDC& dc) {
    const TRectIG& plot = layout_.plot;
    const Grafica* const selected = Has(state_.selectedSeries) ? &(*this)[state_.selectedSeries] : nullptr;
    // Reads the selected series without a test, so callers check that there is one.
    const auto runsAt = [this, selected](int x) {
        const GraphAbscissas& xs = XOf(*selected);
        return xs.Size() && x >= x_.WholePixel(xs[0]) && x <= x_.WholePixel(xs[xs.Size() - 1]);
    };
    std::vector<Icon> all;
    int raised = -1;
    for (const Grafica& series : series_) {
        if (series.type != Grafica::kLine) continue;
        for (const Icon& icon : IconsOf(series)) {
            const bool pointed =
                series.element == state_.pointed.element && icon.point == state_.pointed.point;
            if (selected && &series != selected && !pointed && runsAt(icon.x)) continue;
            // The pointed waypoint takes precedence, even over one already chosen. Otherwise the
            // first within kReach of the mouse is raised.
            if (state_.raiseIcons && (pointed || (raised < 0 && std::abs(icon.x - state_.mouse.x) <= kReach)))
                raised = int(all.size());
            all.push_back(icon);
        }
    }
    // All lines come before the icons, and the raised icon after both, so that no neighbour covers
    // it.
    for (const Icon& icon : all) {
        const TRectIG line(icon.x - 1, plot.top - layout_.LabelSize(), icon.x + 1,
                           plot.bottom + 2 * layout_.LabelSize());
        UseColour(dc, colours.paper);
        dc.RectangleA(line, kVeil);
        dc.SetPen(colours.waypointLine);
        dc.Line(icon.x, line.top, icon.x, line.bottom);
    }
    for (int i = 0; i < std::ssize(all); i++)
        if (const Icon& icon = all[size_t(i)]; i != raised)
            Draw(dc, *icon.mark->icon, IconBox(*icon.mark->icon, icon.x, plot.top, kIconAtRest));
    if (raised >= 0) PaintRaisedIcon(dc, all[size_t(raised)]);
    const bool growing = raised >= 0 && state_.iconGrowth < kGrowthSteps;
    // Counted after painting: the sizes go from 0.75 with growth 0 to 1 with growth 5, where the
    // result turns false. With nothing raised, the growth starts over.
    state_.iconGrowth = raised < 0 ? 0 : state_.iconGrowth + growing;
    return growing;
}

void TVarnoCharts::PaintRaisedIcon(IDC& dc, const Icon& icon) const {
    const TRectIG& plot = layout_.plot;
    const TDibIG& picture = *icon.mark->icon;
    TRectIG box = IconBox(picture, icon.x, plot.top, kIconAtRest + kIconGrowth * state_.iconGrowth);
    UseColour(dc, colours.paper);
    // Five veils, each a pixel narrower at both sides, add up towards the middle, so the
    // surroundings fade out gradually behind the icon.
    for (int wider = kPadding; wider >= -1; wider--)
        dc.RectangleA({box.left - wider, box.top, box.right + wider, box.bottom},
                      wider < 0 ? kThickVeil : kVeil);

    TFontIG font = layout_.fonts.titles;
    font.lfWeight = 0;
    dc.SetFont(font);
    const int width = std::min(dc.GetTextExtent(icon.mark->legend).cx + kPadding, plot.Ancho());
    // The lower edge is taken from the icon at full size, so the legend stands still while the
    // icon grows.
    TRectIG legend(icon.x - width / 2, layout_.whole.top, icon.x + (width + 1) / 2,
                   IconBox(picture, 0, plot.top, 1).top);
    // The room has the legend's own top and bottom, so it moves only sideways.
    KeepWithin(legend, {plot.left, legend.top, plot.right, legend.bottom});
    Write(dc, icon.mark->legend, legend, kCentred | TextFormat::kEllipsis);

    const int background = Config->Balizas.WptBackgroundMode;
    // Taken before the icon moves up. For a pin only the top is raised, so its lower part reaches
    // down to where the icon stood.
    TRectIG plate = Inflated(box, kPadding);
    if (background == PinPlate) {
        box.Desplaza(0, -kPinHeight);
        plate.top -= kPinHeight;
    }
    if (const TDibIG* behind = background == PinPlate ? pinPlate_ : plate_; behind && background >= Plate)
        Draw(dc, *behind, plate);
    Draw(dc, picture, box);
}

void TVarnoCharts::PaintHighlights(IDC& dc, const Grafica& series) const {
    for (const auto& [point, mark] : series.Marks()) {
        if (!mark.highlight) continue;
        const TPointIG p(x_.WholePixel(XOf(series)[point]), y_.WholePixel(series.y[point]));
        UseColour(dc, TColoresIG::Yellow);
        dc.CircleSolid(p, kHighlightRadius, true);
        UseColour(dc, TColoresIG::Black);
        dc.Circle(p, kHighlightRadius);
    }
}

// What the other X axis says at both ends of the selected series: of several, all would begin with "0 km".
// The cursor's tag has the same place, and comes first.
void TVarnoCharts::PaintEndLabels(IDC& dc) {
    if (!state_.showTime || !state_.showMarker || layout_.labels != WithTitle || !Has(state_.selectedSeries))
        return;
    const Grafica& series = (*this)[state_.selectedSeries];
    if (series.type != Grafica::kLine || series.getNumPuntos() < 2) return;
    // With distance on the axis the ends tell the time, which needs a series that has times.
    if (state_.x1Shown && !HasTimes(series)) return;
    dc.SetFont(layout_.fonts.titles);
    // The title is noted as a tag too, so that a label which would run into it is left out.
    layout_.tags.emplace_back(layout_.xTitle.Centro().x, dc.GetTextExtent(XTitleText()).cx / 2);
    UseLabelFont(dc, kSmaller, true);
    for (const int point : {series.getNumPuntos() - 1, 0}) {  // the length says more
        const DString text =
            state_.x1Shown ? TimeOfDayText(series.x2[point]) : axisX1.WithUnit(series.x[point]);
        const int x = x_.WholePixel(XOf(series)[point]), half = dc.GetTextExtent(text).cx / 2 + kPadding;
        // With the title at 300 and half widths of 60 and 25, a label has to be at least 85 pixels
        // away.
        if (InPlotColumns(x) && std::ranges::none_of(layout_.tags, [&](const Layout::Tag& other) {
                return std::abs(x - other.middle) < half + other.half;
            }))
            layout_.tags.emplace_back(x, PaintTag(dc, {text}, x, layout_.whole.bottom, false, colours.ink));
    }
}

// ---- The cursor

// The line at a point, or between two, with its distance and time.
void TVarnoCharts::pintaBolaEntre(IDC& dc, const Grafica& series, double place) {
    const int x = x_.WholePixel(ValueAt(XOf(series), place));
    if (!InPlotColumns(x)) return;
    const int top = layout_.plot.top - kMargin, bottom = layout_.plot.bottom + 2 * layout_.LabelSize();
    // A strip of paper, wider than the red line, sets it off from the chart.
    UseColour(dc, colours.paper);
    dc.Rectangle({x - kAxisWidth / 4 - 1, top, x + kAxisWidth / 4 + 1, bottom});
    dc.SetPen(TColoresIG::LtRed, kAxisWidth / 2);
    dc.Line(x, top, x, bottom);
    // The other layouts have no room below the plot for a tag.
    if (layout_.labels != WithTitle) return;
    std::vector<DString> lines{axisX1.WithUnit(ValueAt(series.x, place))};
    if (state_.showTime && HasTimes(series)) lines.push_back(TimeOfDayText(ValueAt(series.x2, place)));
    UseLabelFont(dc, kSmaller, true);
    // The tag is recorded with its half width for PaintEndLabels.
    layout_.tags.emplace_back(x, PaintTag(dc, lines, x, layout_.whole.bottom, true, colours.ink));
}

void TVarnoCharts::PaintSlider(IDC& dc) {
    const auto& slider = state_.slider;
    for (const Grafica& series : series_) {
        if (!slider.element || series.element != slider.element || series.type != Grafica::kLine) continue;
        // The slider's value may be on the axis that isn't shown. Where the series has it more
        // than once, the last run counts.
        const double place = PlaceOf(slider.onX2 ? series.x2 : series.x, slider.value, true);
        if (place >= 0) pintaBolaEntre(dc, series, place);
    }
}

double TVarnoCharts::PlaceAt(int x, const Grafica& series, const PointOfElement& near) const {
    // Within kReach of a known point the cursor snaps to it, giving a whole number. Holds has to
    // come first, as it guards the index.
    const bool onPoint = Holds(series, near.element, near.point) &&
                         std::abs(x_.WholePixel(XOf(series)[near.point]) - x) <= kReach;
    return onPoint ? near.point : PlaceOf(XOf(series), x_.Value(x), false);
}

double TVarnoCharts::PlaceAt(int x, TElementoGPS* element, int point) const {
    for (const Grafica& series : series_)
        if (Holds(series, element, point)) return PlaceAt(x, series, {element, point});
    return -1;
}

// All lines coincide, and the selected series has the last word. It tells of the pointed point where that is
// near, as the status bar does.
void TVarnoCharts::pintaBolita(IDC& dc) {
    const Grafica* shown = nullptr;
    double place = -1;
    for (int i = 0; i < Numero(); i++) {
        const Grafica& series = (*this)[i];
        const double under = PlaceAt(state_.mouse.x, series, state_.pointed);
        if (under < 0 || series.type != Grafica::kLine) continue;
        shown = &series, place = under;
        // The same choice as in findPuntoCoords: the selected series if it has a place here, or
        // else the last one.
        if (i == state_.selectedSeries) break;
    }
    if (shown) pintaBolaEntre(dc, *shown, place);
}

void TVarnoCharts::pintaSeleccion(IDC& dc) const {
    constexpr int kBandAlpha = 176;
    UseColour(dc, TColoresIG::LtRed);
    dc.RectangleA({state_.bandStart, state_.bandEnd}, kBandAlpha);
}

// ---- The pointed and the selected point

void TVarnoCharts::PaintDots(IDC& dc, const Grafica& series, int point, TDibIGyMask* picture,
                             TColorIG plain) const {
    const int x = x_.WholePixel(XOf(series)[point]);
    const auto paint = [&](const GraphValues& values, const ChartScale& scale) {
        const int y = scale.WholePixel(values[point]);
        // An unknown value gets no dot, nor does a point that a zoom has moved out of the plot.
        if (!values.Knows(point) || !InPlotColumns(x) || y < layout_.plot.top || y > layout_.plot.bottom)
            return;
        UseColour(dc, plain);
        if (!picture) return dc.CircleSolid({x, y}, kDotRadius, true);
        const TSizeIG size{picture->Width(), std::abs(picture->Height())};
        Draw(dc, *picture, {TPointIG(x - size.cx / 2, y - size.cy / 2), size});
    };
    paint(series.y, y_);
    if (HasY2()) paint(series.y2, y2_);
}

void TVarnoCharts::PaintPointed(IDC& dc) {
    const auto [element, point] = state_.pointed;
    for (const Grafica& series : series_) {
        if (!Holds(series, element, point)) continue;
        // With the mouse line on, the cursor is pintaBolita's task, and a second line here would
        // compete with it.
        if (!state_.mouseLine) pintaBolaEntre(dc, series, point);
        PaintDots(dc, series, point, pointedDot_, colours.ink);
    }
}

void TVarnoCharts::pintaSeleccionado(IDC& dc) const {
    const auto [element, point] = state_.selected;
    for (const Grafica& series : series_) {
        if (!Holds(series, element, point)) continue;
        PaintDots(dc, series, point, selectedDot_, TColoresIG::White);
        pintaHint(dc, series, point);
    }
}

void TVarnoCharts::pintaHint(IDC& dc, const Grafica& series, int point) const {
    const TPointIG anchor(x_.WholePixel(XOf(series)[point]), y_.WholePixel(series.y[point]));
    // One pixel more, because Inside leaves out the right and bottom edges, where the last or
    // lowest point can stand.
    if (!Inside(Inflated(layout_.clip, 1), anchor.x, anchor.y)) return;
    std::vector<DString> lines;
    const auto add = [&](const ChartQuantity& axis, const GraphValues& values) {
        // The name is written straight into the new line, and lines.back() then adds to it. A
        // value that isn't known shows as "-".
        Nombre_Campo(axis.field, lines.emplace_back());
        lines.back() << ": ";
        if (!values.Knows(point))
            lines.back() << "-";
        else
            lines.back() << (axis.IsTime() ? TimeOfDayText(values[point]) : axis.WithUnit(values[point]));
    };
    add(axisX1, series.x);
    if (state_.showTime && HasTimes(series)) add(axisX2, series.x2);
    add(axisY1, series.y);
    if (HasY2()) add(axisY2, series.y2);

    UseLabelFont(dc, 0, true);
    const TSizeIG size = SizeOfLines(dc, lines);
    TRectIG box(TPointIG(anchor.x + 2 * kMargin, anchor.y - size.cy), size);
    // Fits the text itself into the plot; the frame around it can reach kMargin further.
    KeepWithin(box, layout_.plot);
    UseColour(dc, colours.hint);
    dc.Rectangle_Arrodonit_Alpha(Inflated(box, kMargin), kCornerRadius, kHintAlpha);
    dc.SetPen(colours.hintEdge);
    dc.Rectangle_Arrodonit_Vacio(Inflated(box, kMargin), kCornerRadius);
    WriteLines(dc, lines, box, 0);
}
