#include "vcl/lists/PaintableList.h"

#include <wx/dc.h>
#include <wx/settings.h>

#include <algorithm>

#include "vcl/input/KeyCodes.h"

namespace {
constexpr int kMargin = 3;
constexpr long kSameWord = 1000;  // milliseconds
}  // namespace

// Always with the toolkit's multiple selection, which can't be chosen later.
bool PaintableList::Create(wxWindow* parent, wxWindowID id, const wxPoint& pos, const wxSize& size,
                           const wxString& name) {
    if (!wxVListBox::Create(parent, id, pos, size, wxLB_MULTIPLE | wxBORDER_THEME, name)) return false;
    SetOwnFont(GetFont());  // without one of its own it would ask the toolkit for each row that is measured
    // The toolkit would select a row that isn't there.
    Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& event) {
        constexpr int kMoves[] = {WXK_HOME, WXK_END, WXK_UP, WXK_DOWN, WXK_PAGEUP, WXK_PAGEDOWN};
        const int key = event.GetKeyCode();
        // A blank between typed words goes on with them; else it selects the row.
        if (key == WXK_SPACE && !typed_.empty() && event.GetTimestamp() - typedAt_ <= kSameWord)
            return OnLetter(event);
        const bool nothing = key == WXK_SPACE ? IsCurrent(size_t(wxNOT_FOUND))
                                              : rows_.empty() && std::ranges::count(kMoves, key) > 0;
        if (MultiSelect && key == 'A' && event.GetModifiers() == wxMOD_CONTROL) {
            if (!SelectAll()) return;
            if (IsCurrent(size_t(wxNOT_FOUND))) DoSetCurrent(int(GetVisibleRowsBegin()));
            SendSelectedEvent();
            return;
        }
        event.Skip(!nothing);
    });
    Bind(wxEVT_CHAR, &PaintableList::OnLetter, this);
    return true;
}

// Goes to the next row that begins with what is being typed.
void PaintableList::OnLetter(wxKeyEvent& event) {
    const wxChar letter = TypedLetter(event);
    if (!letter) return event.Skip();
    if (event.GetTimestamp() - typedAt_ > kSameWord) typed_.clear();
    typedAt_ = event.GetTimestamp();
    const auto goTo = [this](const wxString& start, int from) {
        const int count = static_cast<int>(rows_.size());
        for (int i = 0; i < count; i++) {
            const int row = (from + i) % count;
            if (!rows_[static_cast<size_t>(row)].text.Lower().StartsWith(start)) continue;
            DoHandleItemClick(row, ItemClick_Kbd);
            return true;
        }
        return false;
    };
    const wxString last = wxString(letter).Lower();
    typed_ += last;
    if (typed_.size() > 1 && goTo(typed_, std::max(GetSelection(), 0))) return;
    goTo(typed_ = last, GetSelection() + 1);  // a new word, or the same letter again
}

// Comes before the handlers of a selection.
void PaintableList::InitEvent(wxCommandEvent& event, int n) {
    if (!MultiSelect && GetSelectedCount() != 1) SetSelection(n);
    wxVListBox::InitEvent(event, n);
}

void PaintableList::SetString(unsigned int n, const wxString& text) {
    rows_.at(n).text = text;
    RefreshRow(n);
}

int PaintableList::GetSelection() const {
    unsigned long cookie;
    const int first = GetFirstSelected(cookie);
    for (int i = first; i != wxNOT_FOUND; i = GetNextSelected(cookie))
        if (IsCurrent(static_cast<size_t>(i))) return i;
    return first;
}

void PaintableList::SetSelection(int n) {
    if (n >= static_cast<int>(rows_.size())) return;
    DeselectAll();
    wxVListBox::SetSelection(std::max(n, wxNOT_FOUND));
}

void PaintableList::OnDrawItem(wxDC& dc, const wxRect& rect, size_t n) const {
    const auto colour = !IsThisEnabled() ? wxSystemSettings::GetColour(wxSYS_COLOUR_GRAYTEXT)
                        : IsSelected(n)  ? wxSystemSettings::GetColour(wxSYS_COLOUR_LISTBOXHIGHLIGHTTEXT)
                                         : GetForegroundColour();
    dc.SetFont(GetFont());
    dc.SetTextForeground(colour);
    wxRect place = wxRect(rect).Deflate(kMargin, 0);
    const auto write = [&](const wxString& text, int width) {
        dc.DrawLabel(wxControl::Ellipsize(text, dc, wxELLIPSIZE_END, width), place,
                     wxALIGN_LEFT | wxALIGN_CENTRE_VERTICAL);
        place.x += width, place.width -= width;
    };
    // What follows a tab stands in a second column, behind the longest first part in sight.
    wxString second;
    const wxString first = rows_.at(n).text.BeforeFirst('\t', &second);
    if (second.empty()) return write(first, place.width);
    int longest = 0;
    for (size_t i = GetVisibleRowsBegin(); i < std::min(GetVisibleRowsEnd(), rows_.size()); i++)
        longest = std::max(longest, dc.GetTextExtent(rows_[i].text.BeforeFirst('\t')).x);
    const int gap = 2 * GetCharWidth();
    write(first, std::min(longest, place.width / 2));
    place.x += gap, place.width -= gap;
    write(second, place.width);
}

wxCoord PaintableList::OnMeasureItem(size_t) const { return GetCharHeight() + kMargin; }

int PaintableList::DoInsertItems(const wxArrayStringsAdapter& items, unsigned int pos, void** data,
                                 wxClientDataType type) {
    const unsigned count = items.GetCount();
    rows_.insert(rows_.begin() + pos, count, {});
    for (unsigned i = 0; i < count; i++) {
        rows_[pos + i].text = items[i];
        AssignNewItemClientData(pos + i, data, i, type);
    }
    Reselect(static_cast<int>(pos), static_cast<int>(count));
    return static_cast<int>(pos + count) - 1;
}

void PaintableList::DoClear() {
    rows_.clear();
    DeselectAll();
    SetItemCount(0);
    RefreshAll();
}

void PaintableList::DoDeleteOneItem(unsigned int n) {
    rows_.erase(rows_.begin() + n);
    Reselect(static_cast<int>(n), -1);
}

void PaintableList::Reselect(int from, int shift) {
    std::vector<int> selected;
    unsigned long cookie;
    for (int i = GetFirstSelected(cookie); i != wxNOT_FOUND; i = GetNextSelected(cookie)) {
        if (i >= from && i < from - shift) continue;  // it is gone
        selected.push_back(i < from ? i : i + shift);
    }
    DeselectAll();
    SetItemCount(rows_.size());
    for (const int i : selected) wxVListBox::Select(static_cast<size_t>(i));
    RefreshAll();
}
