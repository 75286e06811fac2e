#pragma once
#include <wx/ctrlsub.h>
#include <wx/vlbox.h>

#include <vector>

// A list box of texts that a derived class may paint, which the toolkit's own doesn't allow everywhere.
class PaintableList : public wxWindowWithItems<wxVListBox, wxItemContainer> {
public:
    bool Create(wxWindow* parent, wxWindowID id, const wxPoint& pos, const wxSize& size,
                const wxString& name);

    bool MultiSelect = false;  // with Ctrl and Shift

    unsigned int GetCount() const override { return static_cast<unsigned>(rows_.size()); }
    wxString GetString(unsigned int n) const override { return rows_.at(n).text; }
    void SetString(unsigned int n, const wxString& text) override;
    int GetSelection() const override;  // where several are selected, the last one chosen; -1: none
    void SetSelection(int n) override;  // the only one
    void Clear() override { wxItemContainer::Clear(); }

protected:
    void OnDrawItem(wxDC& dc, const wxRect& rect, size_t n) const override;
    wxCoord OnMeasureItem(size_t n) const override;
    void InitEvent(wxCommandEvent& event, int n) override;

    int DoInsertItems(const wxArrayStringsAdapter& items, unsigned int pos, void** data,
                      wxClientDataType type) override;
    void DoSetItemClientData(unsigned int n, void* data) override { rows_.at(n).data = data; }
    void* DoGetItemClientData(unsigned int n) const override { return rows_.at(n).data; }
    void DoClear() override;
    void DoDeleteOneItem(unsigned int n) override;

private:
    struct Row {
        wxString text;
        void* data = nullptr;
    };
    void OnLetter(wxKeyEvent& event);
    void Reselect(int from, int shift);  // after rows have come or gone there

    std::vector<Row> rows_;
    wxString typed_;
    long typedAt_ = 0;
};
