/*
 * Computes sizes and positions for the controls of a form from the layout data in their DfmData. A
 * Container splits its children into lines of cells; it is measured from the inside out, first the
 * least width and then the height at a width, and placed from the outside in. RequestLayout defers
 * the work to the event loop, where FitForm sizes a whole form and Arrange fills a container whose
 * size is given. Containers are built anew for each measurement and cache nothing. The shared
 * being_sized and fitting tell Arrange when a call is to be ignored or let through.
 */
#include "vcl/forms/AutoLayout.h"

#include <wx/display.h>

#include <algorithm>
#include <vector>

#include "base/Meanwhile.h"
#include "vcl/controls/BitmapButton.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/DateRichColour.h"
#include "vcl/controls/TScrollBox.h"
#include "vcl/forms/Forms.h"
#include "vcl/forms/Layout.h"
#include "vcl/lists/Lists.h"
#include "vcl/tabs/PageControl.h"

namespace {

constexpr int kMargin = 12, kGap = 6;
// Where the description gives no Width or Height; in its units.
constexpr int kEditWidth = 160, kButtonWidth = 68, kMessageWidth = 380, kWidestCombo = 300;
constexpr int kListWidth = 240, kListHeight = 100, kPickerWidth = 110;
constexpr int kLeastWidth = 40;                   // in pixels, of what gives up room
constexpr int kLeastLines = 3;                    // of text, that a list keeps then
constexpr int kSideBorders = 10, kTitleBar = 40;  // in pixels, the window manager's

// Derived classes count as well: Is<TEdit> holds for a TMemo, too.
template <class... Classes>
bool Is(const TControl& control) {
    return (dynamic_cast<const Classes*>(&control) || ...);
}

wxSize Pixels(const TControl& control, int width, int height) {
    return TRectwxDlg(width, height, control).Size();
}
wxSize Given(const TControl& control) {
    return Pixels(control, control.DfmData.LeastWidth, control.DfmData.LeastHeight);
}

bool Wraps(const TControl& control) { return control.DfmData.WordWrap && Is<TLabel>(control); }

// Lists, previews and containers take any height; the others are as high as a line.
bool IsTall(const TControl& control) {
    // A memo is an edit, so edits are settled first. Below, whatever isn't listed is tall, which a
    // new kind of control must be added to if it has the height of a line.
    if (Is<TEdit>(control)) return Is<TMemo>(control);
    return !Is<TLabel, wxAnyButton, TCheckBox, TRadioButton, TComboBox, TTrackBar, TProgressBar,
               TDateTimePicker>(control);
}

bool IsWindow(const TControl& control) {
    return control.Window() && control.Window()->GetHandle() && !control.Window()->IsTopLevel();
}

// Hidden controls, empty messages and containers with nothing to show take no room.
bool TakesRoom(TControl& control) {
    // Asks the children in turn, so a group whose controls are all hidden vanishes with its title
    // and margins.
    if (!IsWindow(control) || !control.Window()->IsShown()) return false;
    // An empty message with a Height in the description keeps its place, so nothing jumps when its
    // text comes.
    if (Wraps(control)) return control.DfmData.Caption.strlen() > 0 || control.DfmData.LeastHeight > 0;
    if (!HasLayout(control)) return true;
    for (TControl& child : control.ChildControls())
        if (TakesRoom(child)) return true;
    return false;
}

// Breaks at blanks, and within a word that is longer than a line.
wxString Wrapped(const TControl& label, int width) {
    const wxWindow& window = *label.Window();
    wxString result;
    for (wxString rest : wxSplit(label.DfmData.Caption, '\n', '\0')) {
        rest.Replace("\r", "");
        // A single letter is accepted however wide it is. Each round takes at least one letter
        // away, so this ends even for a width of 0.
        while (rest.size() > 1 && window.GetTextExtent(rest).x > width) {
            size_t fits = 1, too_long = rest.size();
            // Halves the range between a length that fits and one that doesn't, until they are
            // neighbours. This measures few texts even when the line is long.
            while (too_long - fits > 1) {
                const size_t middle = (fits + too_long) / 2;
                (window.GetTextExtent(rest.Left(middle)).x <= width ? fits : too_long) = middle;
            }
            // The search includes the letter just after those that fit. If 8 letters of "Save the
            // changes?" fit, the blank at 8 is found and the line is "Save the", with no word lost
            // to the next one.
            const size_t blank = rest.rfind(' ', fits);
            // A blank at the very start would give an empty line, so then the text is cut where
            // the room ends.
            const bool at_blank = blank != wxString::npos && blank > 0;
            result << rest.Left(at_blank ? blank : fits) << '\n';
            rest.erase(0, at_blank ? blank + 1 : fits);
        }
        result << rest << '\n';
    }
    return result.RemoveLast(result.empty() ? 0 : 1);
}

wxSize BestSize(const TControl& control) {
    wxWindow& window = *control.Window();
    // it was made with another size
    if (window.GetMinSize() != wxDefaultSize) window.SetMinSize(wxDefaultSize);
    return window.GetBestSize();
}

// With letters 18 pixels high a field gets 18 + 12 = 30.
int FieldHeight(const TControl& control) { return control.Window()->GetCharHeight() + 2 * kGap; }

// Measuring hundreds of items would be slow: only those that are nearly as long as the longest count.
wxSize ComboSize(const TComboBox& combo) {
    // With a longest item of 20 characters, those from 16 on are measured. Fewer characters may
    // still be wider, which is why it isn't just the longest one.
    size_t longest = 0;
    for (unsigned i = 0; i < combo.GetCount(); i++) longest = std::max(longest, combo.GetString(i).size());
    int width = 0;
    for (unsigned i = 0; i < combo.GetCount(); i++)
        if (const wxString item = combo.GetString(i); item.size() * 5 >= longest * 4)
            width = std::max(width, combo.GetTextExtent(item).x);
    const int height = FieldHeight(combo);  // and about the width of its arrow
    return {std::min(width, Pixels(combo, kWidestCombo, 0).x) + 2 * kGap + height, height};
}

// Of a control that places no others, before its Width and Height count.
wxSize OwnSize(TControl& control) {
    // A direction that the description gives yields 0 here, and the callers take the larger of
    // this and the given size. So an edit with a Width of 50 gets 50, not the usual 160.
    const wxSize given = Given(control);
    const auto unless_given = [&](int width, int height) {
        const wxSize usual = Pixels(control, width, height);
        return wxSize(given.x > 0 ? 0 : usual.x, given.y > 0 ? 0 : usual.y);
    };
    if (Wraps(control)) {
        const int text = control.Window()->GetTextExtent(control.DfmData.Caption).x;
        // The height is left at 0, because it depends on the width; HeightOf finds it by wrapping
        // the text.
        return {std::min(text, unless_given(kMessageWidth, 0).x), 0};
    }
    if (const auto* combo = dynamic_cast<TComboBox*>(&control)) return ComboSize(*combo);
    if (Is<TDateTimePicker>(control)) return {unless_given(kPickerWidth, 0).x, FieldHeight(control)};
    if (auto* pages = dynamic_cast<TPageControl*>(&control)) {
        wxSize page(0, 0);
        // Large enough for the largest sheet in each direction, so the control needn't change its
        // size with the page.
        for (TControl& sheet : control.ChildControls()) page.IncTo(LeastSize(sheet));
        return pages->CalcSizeFromPage(page);
    }
    if (Is<TScrollBar>(control)) return BestSize(control);
    if (Is<TToolBar>(control)) return {0, BestSize(control).y};  // it has a menu for what doesn't fit
    // A plain panel counts only with its given size. wxVListBox is derived from wxPanel, but is
    // measured as a list below.
    if (Is<wxPanel>(control) && !Is<wxVListBox>(control)) return {0, 0};
    if (IsTall(control)) return unless_given(kListWidth, kListHeight);
    if (Is<TEdit>(control)) return {unless_given(kEditWidth, 0).x, FieldHeight(control)};
    // Until it is shown the toolkit measures a label with the usual letters.
    if (auto* label = dynamic_cast<TLabel*>(&control))
        return label->GetTextExtent(label->GetLabelText()) + wxSize(1, 0);
    if (Is<TTrackBar, TProgressBar>(control)) return {unless_given(kEditWidth, 0).x, BestSize(control).y};
    return BestSize(control);
}

// In the order of the desktop's own boxes: the others, Cancel, OK.
void OrderButtons(std::vector<TControl*>& buttons) {
    // OK, Cancel, Help becomes Help, Cancel, OK. A button marked Behind goes to the end with OK,
    // and the stable sort keeps buttons of equal place in the order of the description.
    const auto place = [](const TControl* button) {
        const int kind = button->DfmData.ButtonKind;
        return kind == bkCancel ? 1 : kind == bkOK || button->DfmData.Behind ? 2 : 0;
    };
    if (std::ranges::is_sorted(buttons, {}, place)) return;
    std::ranges::stable_sort(buttons, {}, place);
    // The Tab key has to follow what is seen.
    for (size_t i = 1; i < buttons.size(); i++)
        buttons[i]->Window()->MoveAfterInTabOrder(buttons[i - 1]->Window());
}

const TControl* being_sized = nullptr;  // its container arranges it next: the size event need not
// True while FitForm places a form's controls. Without it Arrange would turn away the containers
// of a form that is still hidden.
bool fitting = false;

// A container as lines of cells. A column has one cell in each line, a row one line.
class Container {
public:
    // `labels`: the width of the label column that it shares with the containers around it.
    Container(TControl& control, int labels) : control_(control), kind_(control.DfmData.Layout) {
        // The order matters: the widest label is looked for in the finished lines.
        SplitIntoLines();
        SetMargins();
        labels_ = labels > 0 ? labels : WidestLabel();
    }

    int LeastWidth() const {
        int width = 0;
        for (const Line& line : lines_) {
            const std::vector<int> cells = CellWidths(line, 0);
            // Starts one gap short because the loop adds one for each cell: three cells of 50 need
            // -6 + 3 * 56 = 162.
            int sum = Indent(line) - kGap;
            for (const int cell : cells) sum += cell + kGap;
            // A row that may break can put each cell in a line of its own, so the widest one is
            // enough.
            width = std::max(width, Breaks() ? std::ranges::max(cells) : sum);
        }
        return std::max({width + left_ + side_, title_.x, Given(control_).x});
    }

    // The first line is told by its address, so GapAbove must be skipped for an element of this
    // very vector, not for a copy.
    int HeightAt(int width, bool squeezed = false) const {
        int height = top_ + side_;
        const std::vector<Line> lines = LinesAt(width);
        for (const Line& line : lines)
            height += (&line == &lines.front() ? 0 : GapAbove(line)) +
                      LineHeight(line, CellWidths(line, width), squeezed && Grows(line));
        // The given Height is no lower limit when lists are squeezed, or they could not give way.
        return squeezed && HasGrowingLine() ? height : std::max(height, Given(control_).y);
    }

    // Measures all lines first, then deals out the height that is left over or lacking from top to
    // bottom.
    void Place(const wxRect& area) const {
        std::vector<std::vector<int>> widths;
        std::vector<int> heights;
        const std::vector<Line> lines = LinesAt(area.width);
        const auto gap = [&](const Line& line) { return &line == &lines.front() ? 0 : GapAbove(line); };
        int spare = area.height - top_ - side_;
        for (const Line& line : lines) {
            heights.push_back(LineHeight(line, widths.emplace_back(CellWidths(line, area.width))));
            spare -= gap(line) + heights.back();
        }
        if (!HasGrowingLine()) spare = std::max(spare, 0);  // else its lists give way
        auto growing =
            static_cast<int>(std::ranges::count_if(lines, [&](const Line& l) { return Grows(l); }));
        int y = area.y + top_;
        for (size_t i = 0; i < lines.size(); i++) {
            const Line& line = lines[i];
            // Dividing by the lines still to come loses no pixel: 10 for three lines is dealt out
            // as 3, 3 and 4.
            int share = Grows(line) ? spare / growing-- : 0;
            // A line shrinks no further than its squeezed height, and the rest passes to the next
            // growing line. With 200 lacking for two lines, of which the first can lose only 50,
            // the second is asked for 150.
            if (share < 0) share = std::max(share, LineHeight(line, widths[i], true) - heights[i]);
            spare -= share;
            y += gap(line);
            // Once no growing line follows, the row of buttons takes the remaining height as a gap
            // above it and so sits at the bottom.
            if (!growing && line.cells[0]->DfmData.Layout == loButtons) y += std::exchange(spare, 0);
            PlaceLine(line, widths[i], {area.x + left_, y, area.width - left_ - side_, heights[i] + share});
            y += heights[i] + share;
        }
        // Without any size GTK would sometimes leave them as they were made, over the others.
        for (TControl& child : control_.ChildControls())
            if (IsWindow(child) && child.Window()->IsShown() && !TakesRoom(child))
                SetRectVCL(*child.Window(), {0, 0, 1, 1});
    }

    bool HasGrowingLine() const {
        return std::ranges::any_of(lines_, [&](const Line& line) { return Grows(line); });
    }

    static int LeastWidthOf(TControl& control, int labels) {
        // A scroll box isn't measured by its contents, since it can scroll them.
        if (HasLayout(control) && !Is<TScrollBox>(control)) return Container(control, labels).LeastWidth();
        return std::max(OwnSize(control).x, Given(control).x);
    }

    // `squeezed`: with lists and the like as low as they may get.
    static int HeightOf(TControl& control, int width, int labels, bool squeezed = false) {
        if (HasLayout(control) && !Is<TScrollBox>(control))
            return Container(control, labels).HeightAt(width, squeezed);
        const int own =
            Wraps(control) ? control.Window()->GetTextExtent(Wrapped(control, width)).y : OwnSize(control).y;
        const int height = std::max(own, Given(control).y);
        // With letters 18 pixels high, a list of 200 may go down to 54. One that is lower already
        // stays as it is.
        const bool gives_way =
            squeezed && IsTall(control) && (control.DfmData.Grow || !control.ChildControls().Numero());
        return gives_way ? std::min(height, kLeastLines * control.Window()->GetCharHeight()) : height;
    }

private:
    struct Line {
        TControl* label = nullptr;  // null also while it is hidden
        bool indented = false;      // its cells begin in the column of the fields
        std::vector<TControl*> cells;
    };

    // Among fields, a label that doesn't wrap opens a line and the next control joins it. Label,
    // edit, a button marked Behind and a check box give one line with a label and two cells, then
    // one with the check box.
    void SplitIntoLines() {
        bool wants_field = false;
        for (TControl& child : control_.ChildControls()) {
            if (!IsWindow(child)) continue;
            const bool goes_on = wants_field || child.DfmData.Behind || kind_ == loRow || kind_ == loButtons;
            if (lines_.empty() || !goes_on) lines_.emplace_back();
            Line& line = lines_.back();
            wants_field = !goes_on && kind_ == loFields && Is<TLabel>(child) && !Wraps(child);
            line.indented |= wants_field;
            // Hidden controls are dropped only here, after they had their effect on the line. So a
            // field keeps its indent while its label is hidden.
            if (!TakesRoom(child)) continue;
            if (wants_field)
                line.label = &child;
            else
                line.cells.push_back(&child);
        }
        for (Line& line : lines_)
            if (line.label && line.cells.empty()) line = {nullptr, false, {line.label}};
        // From here on each line has at least one cell; the code that reads cells[0] or takes the
        // largest width relies on it.
        std::erase_if(lines_, [](const Line& line) { return line.cells.empty(); });
        if (kind_ == loButtons && !lines_.empty()) OrderButtons(lines_[0].cells);
    }

    bool Breaks() const { return kind_ == loRow && control_.DfmData.WordWrap; }

    // A row that may break goes on in the next line with what the width has no room for.
    std::vector<Line> LinesAt(int width) const {
        if (!Breaks() || lines_.empty()) return lines_;
        std::vector<Line> lines(1);
        int left = width - left_ - side_;
        for (TControl* cell : lines_[0].cells) {
            const int needed = LeastWidthOf(*cell, 0);
            // Cells of 90, 80 and 60 in a width of 200 without margins leave 104 and then 18, so
            // the third begins a new line. A cell that is too wide even for an empty line stays
            // there, so no line is empty.
            if (needed > left && !lines.back().cells.empty()) {
                lines.emplace_back();
                left = width - left_ - side_;
            }
            lines.back().cells.push_back(cell);
            left -= needed + kGap;
        }
        return lines;
    }

    void SetMargins() {
        const int asked = control_.DfmData.Margin;
        // A negative Margin means that none was asked for; then forms and tab sheets get 12 and
        // others 0.
        left_ = top_ = side_ = asked >= 0 ? asked : Is<TForm, TTabSheet>(control_) ? kMargin : 0;
        if (const auto* group = dynamic_cast<TGroupBox*>(&control_)) title_ = group->TitleSize();
        // Only a group box with a title gets more at the left and above. With a title 18 pixels
        // high and no Margin that is 12 and 24, while the right and the bottom stay at 0.
        if (title_.y == 0) return;
        left_ += kMargin;
        top_ += title_.y + kGap;
    }

    // The labels of a column or of fields inside another line up with that one's.
    bool SharesLabels(const Line& line, const TControl& cell) const {
        const int inner = cell.DfmData.Layout;
        // Fields line up only if both containers start at the same left edge. So the inner one
        // must be alone in its line, not indented, and have no margin, frame or scrolling of its
        // own.
        return (kind_ == loColumn || kind_ == loFields) && !line.indented && line.cells.size() == 1 &&
               (inner == loColumn || inner == loFields) && cell.DfmData.Margin <= 0 &&
               !Is<TGroupBox, TScrollBox>(cell);
    }
    int LabelsOf(const Line& line, const TControl& cell) const {
        return SharesLabels(line, cell) ? labels_ : 0;
    }

    int WidestLabel() const {
        int width = 0;
        for (const Line& line : lines_) {
            if (line.label) width = std::max(width, LeastWidthOf(*line.label, 0));
            // The inner container is built with 0, so that it reports the widest label of its own
            // and of those within it. The result is handed down again by LabelsOf.
            if (SharesLabels(line, *line.cells[0]))
                width = std::max(width, Container(*line.cells[0], 0).labels_);
        }
        return width;
    }

    // With a label column of 80 the fields begin at 92; without labels nothing is indented.
    int Indent(const Line& line) const { return line.indented && labels_ ? labels_ + 2 * kGap : 0; }

    int GapAbove(const Line& line) const {
        return line.cells[0]->DfmData.Layout == loButtons || Is<TGroupBox>(*line.cells[0]) ? kMargin : kGap;
    }

    bool Stretches(const Line& line, const TControl& cell) const {
        if (cell.DfmData.Grow) return true;
        // In a column only the first cell of a line stretches by itself; those behind it, and
        // cells in rows, need Grow.
        if (kind_ == loRow || kind_ == loButtons || &cell != line.cells[0]) return false;
        return IsTall(cell) || Wraps(cell) ||
               (!cell.DfmData.LeastWidth && Is<TEdit, TComboBox, TTrackBar, TProgressBar, TLabel>(cell));
    }

    bool Grows(const Line& line) const {
        return std::ranges::any_of(line.cells, [&](const TControl* cell) {
            // In a row that can't break, a tall cell makes the line grow even without Grow.
            return IsTall(*cell) && (cell->DfmData.Grow || (kind_ == loRow && !Breaks()));
        });
    }

    // In a container of that width; the least ones when it is too narrow.
    std::vector<int> CellWidths(const Line& line, int width) const {
        std::vector<int> widths;
        for (TControl* cell : line.cells) widths.push_back(LeastWidthOf(*cell, LabelsOf(line, *cell)));
        // Buttons in a row all get the width of the widest, but at least the usual one.
        if (kind_ == loButtons)
            std::ranges::fill(widths,
                              std::max(std::ranges::max(widths), Pixels(control_, kButtonWidth, 0).x));
        if (width <= 0) return widths;
        // One gap is added because the loop takes one off for the last cell, too.
        int spare = width - left_ - side_ - Indent(line) + kGap;
        for (const int cell : widths) spare -= cell + kGap;
        // What stretches takes the spare room. On a small screen, or in a narrow panel, lists, fields and
        // sliders give up what lacks.
        const bool lacks = spare < 0;
        // A lone list takes the whole lack, even below kLeastWidth. Nothing is then left for the
        // loop.
        if (lacks && widths.size() == 1 && Grows(line)) widths[0] += std::exchange(spare, 0);
        const auto shares = [&](const TControl* cell) {
            return Stretches(line, *cell) && (!lacks || IsTall(*cell) || Is<TEdit, TTrackBar>(*cell));
        };
        auto sharing = static_cast<int>(std::ranges::count_if(line.cells, shares));
        for (size_t i = 0; i < widths.size() && spare && sharing; i++) {
            if (!shares(line.cells[i])) continue;
            const int share = spare / sharing--;
            // A cell of 100 that should lose 80 stops at 40, and one that has only 30 keeps its
            // 30.
            widths[i] = std::max(widths[i] + share, std::min(widths[i], kLeastWidth));
            spare -= share;
        }
        return widths;
    }

    int LineHeight(const Line& line, const std::vector<int>& widths, bool squeezed = false) const {
        int height = line.label ? HeightOf(*line.label, labels_, 0) : 0;
        for (size_t i = 0; i < widths.size(); i++)
            height = std::max(height,
                              HeightOf(*line.cells[i], widths[i], LabelsOf(line, *line.cells[i]), squeezed));
        return height;
    }

    void PlaceLine(const Line& line, const std::vector<int>& widths, const wxRect& area) const {
        const auto place = [&](TControl& cell, int x, int width, bool at_top) {
            // Tall cells fill the line and the others are centred: 18 pixels in a line of 30 begin
            // 6 below its top.
            const int height = IsTall(cell) ? area.height : HeightOf(cell, width, 0);
            // Set before the cell is placed, because Arrange reads it when the cell arranges its
            // own contents.
            cell.DfmData.LabelColumn = LabelsOf(line, cell);
            Put(cell, {x, area.y + (at_top ? 0 : (area.height - height) / 2), width, height});
        };
        // Beside a list that grows, the label stays at the top instead of moving to the middle.
        if (line.label) place(*line.label, area.x, labels_, Grows(line));
        int x = area.x + Indent(line);
        // Aligns the buttons to the right; their widths are equal, so the first stands for all.
        // Two of 80 in a width of 300 begin at 300 + 6 - 172 = 134 and end at 300. If they don't
        // fit, they begin at the left edge.
        if (kind_ == loButtons)
            x = std::max(x,
                         area.x + area.width + kGap - static_cast<int>(widths.size()) * (widths[0] + kGap));
        for (size_t i = 0; i < widths.size(); i++) {
            place(*line.cells[i], x, widths[i], false);
            x += widths[i] + kGap;
        }
    }

    static void Put(TControl& control, const wxRect& rect) {
        // The label gets its line breaks for the final width, and is left alone if they are the
        // same as before.
        if (auto* label = dynamic_cast<TLabel*>(&control); label && Wraps(control))
            if (const wxString text = Wrapped(control, rect.width); text != label->GetLabelText())
                label->SetLabelText(text);
        {
            // Covers only the change of size. It must be over before the relayout below, or
            // Arrange would turn that away as well.
            const Meanwhile sized(being_sized, &control);
            SetRectVCL(*control.Window(), rect);
        }
        control.RelayoutVCL();
        if (Is<TPageControl>(control))
            for (TControl& sheet : control.ChildControls()) sheet.RelayoutVCL();
    }

    TControl& control_;
    const int kind_;
    std::vector<Line> lines_;
    int labels_ = 0;
    int left_ = 0, top_ = 0, side_ = 0;  // the margins; `side_` at the right and below
    wxSize title_{0, 0};
};

// A dialog that isn't shown is arranged once, when it comes.
bool WaitsForShowing(const TControl& control) {
    // Only a form with a layout of its own is waited for, since FitForm will arrange it.
    const auto* form = dynamic_cast<TForm*>(wxGetTopLevelParent(control.Window()));
    return form && HasLayout(*form) && !form->IsShown() && !fitting;
}

}  // namespace

wxSize LeastSize(TControl& control) {
    if (HasLayout(control)) {
        const Container container(control, 0);
        // The width comes first: what wraps or breaks gets its height from it.
        const int width = container.LeastWidth();
        return {width, container.HeightAt(width)};
    }
    const int width = Container::LeastWidthOf(control, 0);
    return {width, Container::HeightOf(control, width, 0)};
}

int HeightWithoutScrolling(TControl& frame, int width) {
    for (TControl& child : frame.ChildControls())
        if (Is<TScrollBox>(child) && HasLayout(child)) return Container(child, 0).HeightAt(width);
    return 0;
}

void Arrange(TControl& control) {
    if (&control == being_sized || WaitsForShowing(control)) return;
    const Container container(control, control.DfmData.LabelColumn);
    wxRect area = control.Window()->GetClientSize();
    if (auto* box = dynamic_cast<TScrollBox*>(&control)) {
        const int width = container.LeastWidth();
        const wxSize needed(width, container.HeightAt(std::max(width, area.width)));
        // Set before the client size is read again, since scroll bars that come or go with it
        // change that size.
        box->SetVirtualSize(needed);
        // The origin is negative when the box is scrolled, so the controls land where the user has
        // scrolled them to.
        area = {box->CalcScrolledPosition({0, 0}), box->GetClientSize()};
        // Contents of 250 x 500 in a box of 300 x 200 are placed in 300 x 500: stretched in width,
        // scrolled in height.
        area.SetSize({std::max(area.width, needed.x), std::max(area.height, needed.y)});
    }
    container.Place(area);
}

// Room for a title of some words, beside the buttons that window managers put there.
static int TitleWidth(const wxWindow& window) {
    constexpr int kButtons = 120, kMostLetters = 40;
    const auto* form = dynamic_cast<const wxTopLevelWindow*>(&window);
    return form ? form->GetTextExtent(form->GetTitle().Left(kMostLetters)).x + kButtons : 0;
}

void FitForm(TControl& form) {
    wxWindow& window = *form.Window();
    const Container container(form, 0);
    const wxSize screen = wxDisplay(&window).GetClientArea().GetSize() - wxSize(kSideBorders, kTitleBar);
    const int least_width = std::min(std::max(container.LeastWidth(), TitleWidth(window)), screen.x);
    // While it is shown it doesn't get narrower, and keeps the height that the user gave its lists.
    wxSize size = window.IsShown() ? window.GetClientSize() : wxSize(0, 0);
    size.x = std::max(size.x, least_width);
    // Measured at the real width, not the least one, because messages need fewer lines in a wider
    // form.
    const int least_height = std::min(container.HeightAt(size.x), screen.y);
    // Without a growing line the form follows its contents exactly, and so gets lower again when
    // something is hidden.
    size.y = std::max(container.HasGrowingLine() ? size.y : 0, least_height);
    // The new minimum goes first, or an older and larger one could keep the form from shrinking.
    window.SetMinClientSize({least_width, least_height});
    {
        const Meanwhile sized(being_sized, &form);
        window.SetClientSize(size);
    }
    const Meanwhile fits(fitting, true);
    container.Place(size);
}

void RequestLayout(TControl& control) {
    TControl* top = &control;
    // Climbs to the outermost container, because a new size of one control can move everything
    // around it.
    while (top->Parent && !Is<TForm>(*top) && (HasLayout(*top->Parent) || Is<TPageControl>(*top->Parent)))
        top = top->Parent;
    if (!HasLayout(*top) || !top->Window() || WaitsForShowing(*top)) return;
    // Many changes in a row lead to one layout: only the first request is posted.
    if (std::exchange(top->DfmData.LayoutPending, true)) return;
    top->Window()->CallAfter([top] {
        // Cleared before the work, so a request that comes up during it is posted anew and not
        // lost.
        top->DfmData.LayoutPending = false;
        Is<TForm>(*top) ? FitForm(*top) : Arrange(*top);
    });
}
